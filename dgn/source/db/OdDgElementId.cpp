/*
 * Opens the elements that ids stand for; the throwing form builds on the one that answers null.
 */
#include "dgn/source/elements/OdDgOverrules.h"

OdDgStub::~OdDgStub() = default;

OdDgElementPtr OdDgElementId::openElement(OdDgOpenMode mode, bool openErased) const {
  if (!stub_) return nullptr;
  const OdDgStub* s = target();
  if (!s->element || (s->erased && !openErased)) return nullptr;
  OdDgElementPtr e = s->element;
  // True from the overrule refuses the opening, and the throwing form then reports it as an erased
  // element.
  if (OdRxOverrule::of<OdDgElementOverrule>(*e)->open(*e, mode)) return nullptr;
  // Marks the element itself, so everybody who holds it sees it as writable.
  if (mode == kOdDgForWrite) e->writable_ = true;
  return e;
}

OdDgElementPtr OdDgElementId::openElementOrThrow(OdDgOpenMode mode, bool openErased) const {
  if (!stub_) throw OdError(eNullObjectId);
  if (OdDgElementPtr e = openElement(mode, openErased)) return e;
  throw OdError(openErased ? ePermanentlyErased : eWasErased);
}
