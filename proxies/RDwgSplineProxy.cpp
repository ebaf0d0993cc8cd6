/*
 * Fits, splits and measures splines by turning each host spline into a curve of the geometry kit
 * for a single call. The queries and the cutting go through ask, which trades an exception for a
 * fallback value, while split only works out parameters and hands them to splitAtParams. Fitting
 * runs the other way: a curve is built from the fit points and setShape writes it into a copy of
 * the spline.
 */
#include "proxies/RDwgSplineProxy.h"

#include <QDebug>

#include "host/shapes/RPolyline.h"
#include "plugin/services/RDwgServices.h"
#include "proxies/SplineCurve.h"

namespace {
OdGeVector3d toTangent(const RVector& v) {
  return v.isValid() ? RDwgServices::toOdGeVector3d(v) : OdGeVector3d();
}

// What a question about a spline answers; the fallback where there is no curve, or whatever else
// goes wrong: the host expects no exception.
template <class T, class Question>
T ask(const RSpline& spline, T fallback, Question question) {
  try {
    return question(toCurve(spline));
  } catch (...) {
    return fallback;
  }
}

// Gives the spline the shape of a curve. A periodic one keeps the point where the curve closes
// once, as a joint of the full number of knots.
void setShape(RSpline& spline, const OdGeNurbCurve3d& curve) {
  QList<RVector> points;
  for (const OdGePoint3d& p : curve.controlPoints()) points.append(RVector(p.x, p.y, 0));
  const OdGeKnotVector& knots = curve.knots();
  const int degree = curve.degree(), last = knots.size() - 1;
  QList<double> inner;
  if (spline.isPeriodic()) {
    points.removeLast();
    const int period = points.size();
    const double length = knots.last() - knots.first();
    // After the first period the knots repeat, shifted by the length of the range. With degree 3,
    // four points left and curve knots 0 0 0 0 0.5 1 1 1 1, this gives 0 0 0 0.5 1 1 1 1.5 2,
    // which is 4 + 2 * 3 - 1 values.
    for (int i = 1; i < period + 2 * degree; ++i) {
      const int turn = i > period ? 1 : 0;
      inner.append(knots[i - turn * period] + turn * length);
    }
  } else {
    for (int i = 1; i < last; ++i) inner.append(knots[i]);
  }
  spline.setDegree(degree);
  spline.setControlPoints(points);
  spline.setKnotVector(inner);
}
}  // namespace

RSpline RDwgSplineProxy::updateFromFitPoints(const RSpline& spline, bool tangentsFixed) {
  RSpline result = spline;
  result.setDegree(3);
  OdGeNurbCurve3d::FitData fit;
  fit.tolerance = KV::PointTolerance;
  for (const RVector& p : spline.getFitPoints()) fit.points.append(RDwgServices::toOdGePoint3d(p));
  if (fit.points.isEmpty()) return result;
  // Only the fit data gets the closing point, so a second pass can append it again without
  // doubling it.
  if (spline.isPeriodic()) fit.points.append(fit.points.first());
  fit.startTangent = toTangent(spline.getTangentAtStart());
  fit.endTangent = toTangent(spline.getTangentAtEnd());
  try {
    // The curve is complete before setShape touches the result, so a failed fit keeps the old
    // points and knots, though the degree is already 3.
    const OdGeNurbCurve3d curve(fit);
    setShape(result, curve);
  } catch (const OdError& e) {
    qDebug() << "OdError caught:" << e.description();
    return result;
  } catch (...) {
    return result;
  }
  // The first pass supplies the curve that the tangents are taken from, the second fits again with
  // them. Passing true ends the recursion, and if the second fit fails, the first shape remains.
  if (spline.isPeriodic() && !tangentsFixed) {
    result.updateTangentsPeriodic();
    return updateFromFitPoints(result, true);
  }
  return result;
}

QList<RSpline> RDwgSplineProxy::splitAtParams(const RSpline& spline, const QList<double>& params) {
  return ask(spline, QList<RSpline>(), [&](const OdGeNurbCurve3d& curve) {
    QList<RSpline> pieces;
    for (const OdGeNurbCurve3d& piece : curve.splitAt(RDwgServices::toOdGeDoubleArray(params))) {
      const RSpline shape = toSpline(piece);
      if (shape.isValid()) pieces.append(shape);
    }
    return pieces;
  });
}

QList<RSpline> RDwgSplineProxy::split(const RSpline& spline, int pieces) {
  if (pieces == 1) return {spline};
  const QList<double> params = ask(spline, QList<double>(), [&](const OdGeNurbCurve3d& curve) {
    QList<double> at;
    const double length = curve.length();
    double t = curve.interval().lower;
    // Each cut is measured from the one before: a length of 12 in 3 pieces gives two parameters, 4
    // apart in length.
    for (int i = 1; i < pieces; ++i) at.append(t = curve.paramAtLength(t, length / pieces));
    return at;
  });
  return splitAtParams(spline, params);
}

double RDwgSplineProxy::getTAtPoint(const RSpline& spline, const RVector& point) {
  return ask(spline, 0.0, [&](const OdGeNurbCurve3d& curve) {
    return curve.paramOf(RDwgServices::toOdGePoint3d(point));
  });
}

double RDwgSplineProxy::getTAtDistance(const RSpline& spline, double distance) {
  return ask(spline, 0.0, [&](const OdGeNurbCurve3d& curve) {
    const OdGeInterval range = curve.interval();
    // Negated so that NaN also ends up at the start.
    if (!(distance > 0)) return range.lower;
    return std::min(range.upper, curve.paramAtLength(range.lower, distance));
  });
}

double RDwgSplineProxy::getDistanceAtT(const RSpline& spline, double t) {
  return ask(spline, 0.0, [&](const OdGeNurbCurve3d& curve) {
    const OdGeInterval range = curve.interval();
    return curve.length(range.lower, std::max(range.lower, std::min(range.upper, t)));
  });
}

RVector RDwgSplineProxy::getVectorTo(const RSpline& spline, const RVector& point, bool, double) {
  return ask(spline, RVector::invalid, [&](const OdGeNurbCurve3d& curve) {
    // Leads from the closest point on the curve to the given one.
    const OdGeVector3d way = RDwgServices::toOdGePoint3d(point) -
                             curve.evalPoint(curve.paramOf(RDwgServices::toOdGePoint3d(point)));
    return RDwgServices::toRVector(way);
  });
}
