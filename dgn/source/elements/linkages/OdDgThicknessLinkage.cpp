/*
 * Multiplies the thickness by the length of the transformed normal, which presumes a unit normal;
 * without one, nothing changes.
 */
#include "dgn/source/elements/linkages/OdDgThicknessLinkage.h"

ODRX_DEFINE(OdDgThicknessLinkage)

bool OdDgThicknessLinkage::transformBy(const OdGeMatrix3d& m, const OdGeVector3d* normal) {
  if (!normal) return false;
  thickness_ *= (m * *normal).length();
  return true;
}
