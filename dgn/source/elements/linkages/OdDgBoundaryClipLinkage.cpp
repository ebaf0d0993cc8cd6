/*
 * Reads and writes a clip as rotation, origin, two distances, a carried word and a counted list of
 * 2D points.
 */
#include "dgn/source/elements/linkages/OdDgBoundaryClipLinkage.h"

ODRX_DEFINE(OdDgBoundaryClipLinkage)

void OdDgBoundaryClipLinkage::fields(OdDgFiler& f) {
  f.rotationMatrix3d(rotation_);
  f.point3d(origin_);
  f.real(distance1_);
  f.real(distance2_);
  f.u32(carried_);
  uint64_t count = points_.size();
  f.u32(count);
  f.list(points_, count, 16, [&f](OdGePoint2d& p) { f.point2d(p); });
}
