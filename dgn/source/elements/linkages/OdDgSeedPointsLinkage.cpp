/*
 * Stores a 32-bit count and then the points, 24 bytes for each one's three reals.
 */
#include "dgn/source/elements/linkages/OdDgSeedPointsLinkage.h"

ODRX_DEFINE(OdDgSeedPointsLinkage)

void OdDgSeedPointsLinkage::fields(OdDgFiler& f) {
  uint64_t count = points_.size();
  f.u32(count);
  f.list(points_, count, 24, [&f](OdGePoint3d& p) { f.real(p.x), f.real(p.y), f.real(p.z); });
}
