// Curves of straight pieces. Their parameters are lengths from the start; beyond its ends an open
// one goes straight on, and a closed one once more around.
#pragma once

#include "dgn/source/curves/OdDgCurveElement.h"

class OdDgStraightCurve : public OdDgCurveElement {
 public:
  // What the curve goes through: no point twice in a row, and closed where the element is.
  virtual OdGePoint3dArray getCurvePoints() const = 0;

  OdResult getStartParam(double& param) const override;
  OdResult getEndParam(double& param) const override;
  OdResult getParamAtPoint(const OdGePoint3d& point, double& param) const override;
  OdResult getDistAtParam(double param, double& distance) const override;
  OdResult getParamAtDist(double distance, double& param) const override;
  OdResult evaluate(double param, Wanted wanted, Place& place) const override;
  OdResult getArea(double& area) const override;
};
