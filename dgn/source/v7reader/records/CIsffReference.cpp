/*
 * Converts an attached design between its stored form and memory. One layout serves both
 * directions, and the stream tells whether it reads or writes. The override flags share a single
 * word.
 */
#include "dgn/source/v7reader/records/CIsffReference.h"

CIsffReference::Overrides CIsffReference::getSymbologyOverrideFlags() const {
  return {(overrides_ & 0xFF00) != 0, (overrides_ & 0x00F8) != 0, (overrides_ & 0x0007) != 0};
}

// Fills the whole bit field of each flag, so colour with style gives 0xFF07. In the getter one set
// bit of a field is enough.
void CIsffReference::setSymbologyOverrideFlags(const Overrides& o) {
  overrides_ = uint16_t((o.color ? 0xFF00 : 0) | (o.weight ? 0x00F8 : 0) | (o.style ? 0x0007 : 0));
}

void CIsffReference::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  file_.layout(s, 65);
  s.byte(referenceNumber_);
  s.word(word1_);
  s.word(word2_);
  s.raw(reserved_);
  s.raw(levelMasks_);
  s.point3d(referenceOrigin_);  // first, as in V8 designs
  s.vaxMatrix(transformation_);
  s.vaxDouble(scale_);
  s.point3d(masterOrigin_);
  logicalName_.layout(s, 22);
  description_.layout(s, 42);
  s.word(overrides_);
  s.raw(levelSymbology_);
  s.longInt(reserved2_);
  const double far = INT32_MAX;
  OdGePoint2dArray clip = clipPoints_;
  // An empty list goes out as a closed rectangle of five points. It is put in a copy, so writing
  // leaves clipPoints_ empty.
  if (clip.isEmpty()) clip = {{-far, -far}, {far, -far}, {far, far}, {-far, far}, {-far, -far}};
  s.count<int16_t>(clip, 8);
  for (OdGePoint2d& p : clip) {
    s.scaledLong(p.x);
    s.scaledLong(p.y);
  }
  if (s.isReading()) clipPoints_ = clip;
}
