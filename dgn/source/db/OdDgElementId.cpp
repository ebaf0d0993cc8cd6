#include "dgn/source/elements/OdDgElement.h"

OdDgStub::~OdDgStub() = default;

OdDgElementPtr OdDgElementId::openElement(OdDgOpenMode mode, bool openErased) const {
  if (!stub_) return nullptr;
  const OdDgStub* s = target();
  if (!s->element || (s->erased && !openErased)) return nullptr;
  if (mode == kOdDgForWrite) s->element->writable_ = true;
  return s->element;
}

OdDgElementPtr OdDgElementId::openElementOrThrow(OdDgOpenMode mode, bool openErased) const {
  if (!stub_) throw OdError(eNullObjectId);
  if (OdDgElementPtr e = openElement(mode, openErased)) return e;
  throw OdError(openErased ? ePermanentlyErased : eWasErased);
}
