// The part of a cell or a reference that is seen.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgBoundaryClipLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgBoundaryClipLinkage, OdDgAttributeLinkage, 0x56DC)
  OdGeMatrix3d rotation;
  OdGePoint3d origin;
  OdDgValueList<OdGePoint2d> points;
  void fields(OdDgFiler& f) override;

 private:
  double distance1_ = 1e300, distance2_ = 1e300;
  uint32_t carried_ = 0;
};
