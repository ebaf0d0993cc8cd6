#include "proxies/SplineCurve.h"

OdGeNurbCurve3d toCurve(const RSpline& spline) {
  OdGePoint3dArray points;
  for (const RVector& p : spline.getControlPointsWrapped()) points.append({p.x, p.y, p.z});
  OdGeKnotVector knots;
  const QList<double> inner = spline.getActualKnotVector();
  if (!inner.isEmpty()) {
    knots.append(inner.first());
    for (double k : inner) knots.append(k);
    knots.append(inner.last());
  }
  return {spline.getDegree(), knots, points, {}, spline.isPeriodic()};
}

RSpline toSpline(const OdGeNurbCurve3d& curve) {
  QList<RVector> points;
  for (const OdGePoint3d& p : curve.controlPoints()) points.append({p.x, p.y, p.z});
  QList<double> knots;
  for (int i = 1; i < curve.knots().size() - 1; ++i) knots.append(curve.knots()[i]);
  RSpline spline(points, curve.degree());
  spline.setKnotVector(knots);
  return spline;
}
