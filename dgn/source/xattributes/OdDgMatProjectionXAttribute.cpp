/*
 * Reads and writes the projection settings behind a stored size; fields beyond that size keep the
 * values they had.
 */
#include "dgn/source/xattributes/OdDgMatProjectionXAttribute.h"

ODRX_DEFINE(OdDgMatProjectionXAttribute)

// It has as many of its fields as its size covers.
void OdDgMatProjectionXAttribute::fields(OdDgFiler& f) {
  // 8 bytes up to the mode's padding, 8 for the flags and 3 times 24 for the vectors.
  uint32_t size = 88;
  f.constant<uint32_t>(1);
  f.u32(size);
  const uint64_t end = f.tell() + size;
  const auto covers = [&](uint64_t bytes) { return f.tell() + bytes <= end; };
  if (!covers(8)) return;
  f.constant<uint32_t>(0);
  f.i16(mode_);
  f.constant<uint16_t>(0);
  if (!covers(8)) return;
  uint32_t flags = flag_;
  f.u32(flags);
  flag_ = flags & 1;
  f.constant<uint32_t>(0);
  for (OdGeVector3d& vector : vectors_)
    if (covers(24)) f.vector3d(vector);
}
