/*
 * Reads or writes one of two sets of settings, chosen by the XAttribute's id. The mask goes first,
 * as it decides which values follow; one whose bit is off takes no bytes and keeps what its member
 * held. The order isn't that of the bits: 0x4 comes before 0x2.
 */
#include "dgn/source/xattributes/OdDgDetailingSymbolXAttribute.h"

ODRX_DEFINE(OdDgDetailingSymbolXAttribute)

void OdDgDetailingSymbolXAttribute::fields(OdDgFiler& f) {
  if (getXAttributeId() == kSymbolId) {
    f.u32(symbolMask_);
    if (symbolMask_ & 0x1) f.u16(symbolFlags_);
    if (symbolMask_ & 0x4) f.u32(symbolWords_[1]);
    if (symbolMask_ & 0x2) f.real(symbolValue_);
    if (symbolMask_ & 0x8) f.u32(symbolWords_[2]);
    if (symbolMask_ & 0x10) f.u32(symbolWords_[0]);
    if (symbolMask_ & 0x20) f.u32(symbolWords_[3]);
  } else if (getXAttributeId() == kViewId) {
    f.u32(viewMask_);
    if (viewMask_ & 0x1) f.u16(viewFlags_);
    if (viewMask_ & 0x2) f.u64(viewElementId_);
    if (viewMask_ & 0x4) f.real(annotationScale_);
    if (viewMask_ & 0x8) f.real(viewValue2_);
    if (viewMask_ & 0x10) f.real(detailRadius_);
    if (viewMask_ & 0x20) f.u16(viewShort_);
    if (viewMask_ & 0x40) f.real(viewValues_[0]);
    if (viewMask_ & 0x100) f.real(viewValues_[1]);
    if (viewMask_ & 0x200) f.real(viewValues_[2]);
  }
  f.rest(rest_);
}
