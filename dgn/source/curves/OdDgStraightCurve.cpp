/*
 * Measures and evaluates curves made of straight pieces, with the length from the start as
 * parameter. Each query that needs geometry asks getCurvePoints anew and walks the pieces from the
 * first one, so nothing is cached that a change of the points could make stale. evaluate goes from
 * parameter to point, getParamAtPoint the other way.
 */
#include "dgn/source/curves/OdDgStraightCurve.h"

OdResult OdDgStraightCurve::getStartParam(double& param) const {
  param = 0;
  return eOk;
}

OdResult OdDgStraightCurve::getEndParam(double& param) const {
  const OdGePoint3dArray points = getCurvePoints();
  param = 0;
  // Points (0,0), (3,0), (3,4) give 3 + 4 = 7. Fewer than two points give 0.
  for (int i = 1; i < points.size(); ++i) param += points[i].distanceTo(points[i - 1]);
  return eOk;
}

OdResult OdDgStraightCurve::getDistAtParam(double param, double& distance) const {
  distance = param;
  return eOk;
}

OdResult OdDgStraightCurve::getParamAtDist(double distance, double& param) const {
  param = distance;
  return eOk;
}

// The first derivative is a whole piece, from one point to the next.
OdResult OdDgStraightCurve::evaluate(double param, Wanted wanted, Place& place) const {
  const OdGePoint3dArray points = getCurvePoints();
  // Straight pieces have no second derivative to compute, so that request succeeds even here, and
  // place stays as it came.
  if (points.size() < 2) return wanted == kSecondDeriv ? eOk : eDegenerateGeometry;
  if (double length = 0; isClosed() && getEndParam(length) == eOk) param = wrapped(param, length);
  int i = 1;
  // With pieces of 3 and 4, parameter 5 leaves 2 on the second piece. The last piece is never
  // stepped over, so 9 leaves 6 and runs past the end; a negative value runs backwards from the
  // start. A parameter exactly on a corner belongs to the next piece.
  for (; i + 1 < points.size() && param >= points[i].distanceTo(points[i - 1]); ++i)
    param -= points[i].distanceTo(points[i - 1]);
  place.first = points[i] - points[i - 1];
  place.point = points[i - 1] + place.first.normal() * param;
  return eOk;
}

OdResult OdDgStraightCurve::getParamAtPoint(const OdGePoint3d& point, double& param) const {
  const OdGePoint3dArray points = getCurvePoints();
  if (points.isEmpty()) return eDegenerateGeometry;
  param = 0;
  for (int i = 1; i < points.size(); ++i) {
    // The first piece that holds the point wins, so the start of a closed curve gives 0 and not
    // the full length.
    const bool isOn = OdGeLineSeg3d(points[i - 1], points[i]).isOn(point, toleranceAt(point));
    param += points[i - 1].distanceTo(isOn ? point : points[i]);
    if (isOn) return eOk;
  }
  param = 0;
  return eInvalidInput;
}

OdResult OdDgStraightCurve::getArea(double& area) const {
  const OdGePoint3dArray points = getCurvePoints();
  if (points.isEmpty()) return eDegenerateGeometry;
  // One or two points enclose nothing and have area 0. More points need a polyline that can tell
  // its area, otherwise the answer is eNotApplicable.
  if (points.size() > 2) return OdGePolyline3d(points).area(0, 0, area) ? eOk : eNotApplicable;
  area = 0;
  return eOk;
}
