/*
 * Gets from an id to its element through the stub that equal ids share, and parts the two again.
 * Opening tests the erased flag, then lets an overrule or the element's own hook refuse, and only
 * then makes the element writable. Detaching and unloading empty the stub before the element gives
 * up its id.
 */
#include "dgn/source/elements/OdDgOverrules.h"

OdDgStub::~OdDgStub() = default;

OdDgElementPtr OdDgElementId::openElement(OdDgOpenMode mode, bool openErased) const {
  if (!stub_) return nullptr;
  OdDgStub* s = stub_;
  // From here on isErased() agrees with the null that is returned.
  if (!s->element) s->erased = true;  // until it comes
  if (!s->element || (s->erased && !openErased)) return nullptr;
  OdDgElementPtr e = s->element;
  // This is the way to every element: it should cost nothing more while nobody overrules.
  const OdResult refused = OdRxOverrule::isAnyRegistered()
                               ? OdRxOverrule::of<OdDgElementOverrule>(*e)->open(*e, mode)
                               : e->openHookOwn(mode);
  if (refused) return nullptr;
  if (mode != kOdDgForRead) e->state_.writable = true;
  return e;
}

void OdDgElementId::detachElement() const {
  // One reference is the stub's own, so a count above 1 means that somebody else holds the
  // element.
  if (stub_ && stub_->element && stub_->element->numRefs() > 1)
    std::exchange(stub_->element, nullptr)->giveUpId();
}

void OdDgElementId::markErasedAndUnload() const {
  stub_->erased = true;
  if (const OdDgElementPtr e = std::exchange(stub_->element, nullptr)) e->giveUpId();
}

OdDgElementPtr OdDgElementId::openElementOrThrow(OdDgOpenMode mode, bool openErased) const {
  if (!stub_) throw OdError(eNullObjectId);
  if (OdDgElementPtr e = openElement(mode, openErased)) return e;
  throw OdError(openErased ? ePermanentlyErased : eWasErased);
}
