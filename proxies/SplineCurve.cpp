/*
 * Converts splines between the host's form and the kit's, wrapping periodic control points on the
 * way in.
 */
#include "proxies/SplineCurve.h"

#include "plugin/services/RDwgServices.h"

OdGeNurbCurve3d toCurve(const RSpline& spline) {
  return {spline.getDegree(),
          RDwgServices::toOdGeKnotVector(spline),
          RDwgServices::toOdGePoint3dArray(spline.getControlPointsWrapped()),
          {},
          spline.isPeriodic()};
}

RSpline toSpline(const OdGeNurbCurve3d& curve) {
  RSpline spline(RDwgServices::toRVectorList(curve.controlPoints()), curve.degree());
  // The outermost knots are dropped: 8 knots for 4 cubic points become 6.
  spline.setKnotVector(RDwgServices::toDoubleList(curve.knots()).mid(1, curve.knots().size() - 2));
  return spline;
}
