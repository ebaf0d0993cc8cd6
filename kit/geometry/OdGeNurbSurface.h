// B-spline surfaces, rational or not.
#pragma once

#include "kit/geometry/OdGeNurbCurve3d.h"

class OdGeNurbSurface {
 public:
  OdGeNurbSurface() = default;
  // One direction of the net of control points; the knots as for a curve.
  struct Direction {
    int degree = 0;
    int controlPoints = 0;
    OdGeKnotVector knots;
  };
  // In the net v runs fastest. No weights: not rational. Raises eGeneralModelingFailure for a
  // definition that is no surface.
  OdGeNurbSurface(const Direction& u, const Direction& v, const OdGePoint3dArray& controlPoints,
                  const OdGeDoubleArray& weights = {});

  bool isEmpty() const { return !kernel_; }
  const Direction& u() const { return u_; }
  const Direction& v() const { return v_; }
  const OdGePoint3dArray& controlPoints() const { return controlPoints_; }
  const OdGeDoubleArray& weights() const { return weights_; }
  OdGeInterval uInterval() const;
  OdGeInterval vInterval() const;

  // Parameters outside count as the nearest edge. The normal is a unit vector, zero where there is
  // none.
  OdGePoint3d evalPoint(double u, double v, OdGeVector3d* normal = nullptr) const;
  // The curve along v at a constant u, and the other way round.
  OdGeNurbCurve3d curveAtU(double u) const;
  OdGeNurbCurve3d curveAtV(double v) const;

 private:
  struct Kernel;
  const Kernel& kernel() const;

  Direction u_, v_;
  OdGePoint3dArray controlPoints_;
  OdGeDoubleArray weights_;
  std::shared_ptr<const Kernel> kernel_;
};
