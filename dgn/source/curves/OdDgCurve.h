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
  // The parameters are those of its spline. A spline of five vertices has the parameter 0 alone,
  // and no derivatives.
  OdResult getStartParam(double& param) const override;
  OdResult getEndParam(double& param) const override;
  OdResult getParamAtPoint(const OdGePoint3d& point, double& param) const override;
  OdResult getDistAtParam(double param, double& distance) const override;
  OdResult getParamAtDist(double distance, double& param) const override;
  OdResult evaluate(double param, Wanted wanted, Place& place) const override;
  OdResult getArea(double& area) const override;
  OdResult setFromGeCurve(const OdGeCurve3d& curve, double tolerance = 0) override;
  bool getStrokePoints(OdGePoint3dArray& points, double deviation) const override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;

 protected:
  OdResult makeGeCurve(OdGeCurve3dPtr& curve, double tolerance) const override;

 private:
  bool isPoint() const { return vertices().size() == 5; }
  // The spline of the last query, and the vertices that it was made of.
  mutable OdGeCurve3dPtr asked_;
  mutable OdGePoint3dArray askedOf_;
};
ODDG_2D_AND_3D(OdDgCurve, OdDgType::kCurve)
