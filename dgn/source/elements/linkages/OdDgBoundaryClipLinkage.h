// The part of a cell or a reference that is seen.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgBoundaryClipLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgBoundaryClipLinkage, OdDgAttributeLinkage, 0x56DC)
  ODDG_PLAIN(OdGeMatrix3d, Rotation, rotation_)
  ODDG_LINKAGE_LIST(OdGePoint2d, Point, Point, points)
  ODDG_PLAIN(OdGePoint3d, Origin, origin_)
  void fields(OdDgFiler& f) override;

 private:
  OdGeMatrix3d rotation_;
  OdGePoint3d origin_;
  OdDgValueList<OdGePoint2d> points_;
  double distance1_ = 1e300, distance2_ = 1e300;
  uint32_t carried_ = 0;
};
