// A smooth curve through its vertices, but for the outer two at each end: these only give it its
// direction there.
#pragma once

#include "dgn/source/curves/OdDgMultiVertex.h"
#include "kit/geometry/OdGeNurbCurve3d.h"

class OdDgCurve : public OdDgMultiVertex {
  ODRX_DECLARE(OdDgCurve, OdDgMultiVertex)
  // False for fewer than six vertices; five are a single point.
  bool getNurbCurve(OdGeNurbCurve3d& curve) const;

  OdGePoint3dArray getCurvePoints() const override;
  OdGeCurve3dPtr getGeCurve() const override;
  OdResult setFromGeCurve(const OdGeCurve3d& curve) override;
  bool getStrokePoints(OdGePoint3dArray& points, double deviation) const override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;

 protected:
  bool paramIsLength() const override { return false; }
};
ODDG_2D_AND_3D(OdDgCurve, OdDgType::kCurve)
