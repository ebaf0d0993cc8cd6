/*
 * Stores and scales a coordinate system; its type shares a word with other bits.
 */
#include "dgn/source/tables/OdDgACS.h"

ODRX_DEFINE(OdDgACS)

void OdDgACS::setType(int type) {
  prepareWrite();
  // Kept one higher: -1 becomes 0, 6 becomes 7.
  typeWord_ = uint16_t((typeWord_ & ~kTypeMask) | ((unsigned(type) + 1) & kTypeMask));
}

void OdDgACS::fields(OdDgFiler& f) {
  if (f.reading()) rotation_ = {};
  f.rotationMatrix3d(rotation_);
  f.point3d(origin_);
  f.u16(typeWord_);
  f.kept(carried_);
}

void OdDgACS::scaleOwn(double factor) { origin_ = OdGePoint3d() + origin_.asVector() * factor; }
