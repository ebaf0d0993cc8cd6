// The work on splines that the host leaves to the plug-in.
#pragma once

#include "host/shapes/RSpline.h"

class RDwgSplineProxy : public RSplineProxy {
 public:
  void init() override {}  // the geometry needs no start
  void uninit() override {}

  // The cubic spline through the fit points. A periodic one closes smoothly; unless its tangents
  // are fixed they are taken from the curve around the joint.
  RSpline updateFromFitPoints(const RSpline& spline, bool tangentsFixed) override;

  // Pieces in the order of the spline, whatever the order of the parameters.
  QList<RSpline> splitAtParams(const RSpline& spline, const QList<double>& params) override;
  QList<RSpline> split(const RSpline& spline, int pieces) override;

  // Points off the spline count as their closest point on it, lengths and parameters beyond an end
  // as that end. A spline that is none answers 0, or an invalid vector.
  double getTAtPoint(const RSpline& spline, const RVector& point) override;
  double getTAtDistance(const RSpline& spline, double distance) override;
  double getDistanceAtT(const RSpline& spline, double t) override;
  RVector getVectorTo(const RSpline& spline, const RVector& point, bool limited,
                      double strictRange) override;
  RSpline copySpline(const RSpline& spline, double) override { return spline; }

  // Smoothly joined arcs, with lines where the spline is straight.
  RPolyline approximateWithArcs(const RSpline& spline, double tolerance) override;

  // With a spline, a straight line, a circle, an arc or an ellipse, in the plane. Splines of a
  // degree above 3 meet nothing. same: the other shape is this spline; a crossing is then met
  // twice.
  QList<RVector> getIntersectionPoints(const RSpline& spline, const RShape& other, bool limited,
                                       bool same) override;
};
