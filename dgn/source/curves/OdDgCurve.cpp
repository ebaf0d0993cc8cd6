/*
 * Makes a spline through the inner vertices, with tangents that also take in the two outer
 * vertices at each end, and keeps it until the vertices change. Five vertices leave a single fit
 * point, which can't make a spline, so the queries answer for that case themselves and pass the
 * others to the base class.
 */
#include "dgn/source/curves/OdDgCurve.h"

ODDG_DEFINE_2D_AND_3D(OdDgCurve)

namespace {
// The direction at each point by Akima's rule: of the two slopes beside it, the one counts more
// whose own side bends less.
OdGeVector3dArray tangents(const OdGePoint3dArray& p) {
  // For n vertices there are n - 1 slopes and n - 4 tangents, one for each point of
  // getCurvePoints. A repeated vertex gets a zero slope, which avoids a division by zero.
  OdGeVector3dArray slopes, result;
  for (int i = 0; i + 1 < p.size(); ++i) {
    const double chord = p[i].distanceTo(p[i + 1]);
    slopes.append(chord > 0 ? (p[i + 1] - p[i]) / chord : OdGeVector3d());
  }
  for (int i = 2; i + 2 < p.size(); ++i) {
    // Each axis is weighed by itself. Slopes of 0, 0, 1 and 3 give after = 2 and before = 0, so
    // the result is 0: the straight side before the point wins. When neither side bends, both
    // weights are zero and the mean is taken instead.
    const auto along = [&](double OdGeVector3d::*axis) {
      const auto m = [&](int k) { return slopes.at(k).*axis; };
      const double after = std::fabs(m(i + 1) - m(i)), before = std::fabs(m(i - 1) - m(i - 2));
      return after + before == 0 ? (m(i - 1) + m(i)) / 2
                                 : (after * m(i - 1) + before * m(i)) / (after + before);
    };
    result.append({along(&OdGeVector3d::x), along(&OdGeVector3d::y), along(&OdGeVector3d::z)});
  }
  return result;
}
}  // namespace

bool OdDgCurve::getNurbCurve(OdGeNurbCurve3d& curve) const {
  // Six vertices leave two fit points, the fewest that make a curve. A break among the vertices
  // rules the spline out.
  if (vertices().size() < 6 || std::any_of(vertices().begin(), vertices().end(), isBreak))
    return false;
  OdGeNurbCurve3d::FitData fit;
  fit.points = getCurvePoints();
  fit.tangents = tangents(vertices());
  try {
    curve = OdGeNurbCurve3d(fit);
  } catch (const OdError&) {
    return false;  // all points are one
  }
  return true;
}

OdGePoint3dArray OdDgCurve::getCurvePoints() const {
  OdGePoint3dArray points;
  for (int i = 2; i + 2 < vertices().size(); ++i) points.append(vertices()[i]);
  return points;
}

OdResult OdDgCurve::makeGeCurve(OdGeCurve3dPtr& curve, double) const {
  // The vertices are compared by value, so no setter has to reset the cache. A failure is kept as
  // null and isn't tried again for the same vertices.
  if (!std::equal(askedOf_.begin(), askedOf_.end(), vertices().begin(), vertices().end())) {
    const auto spline = std::make_shared<OdGeNurbCurve3d>();
    asked_ = getNurbCurve(*spline) ? spline : nullptr;
    askedOf_ = vertices();
  }
  if (asked_)
    curve = asked_;
  else if (isPoint())
    curve = std::make_shared<OdGeLineSeg3d>(vertices()[2], vertices()[2]);
  else
    return eDegenerateGeometry;
  return eOk;
}

// A curve doesn't tell the vertices beyond its ends, so that with its fit points as vertices this
// one would be shorter by two at each end: no curve can be taken.
OdResult OdDgCurve::setFromGeCurve(const OdGeCurve3d&, double) {
  prepareWrite();
  return eWrongObjectType;
}

// What a curve that is a point answers.
static OdResult zeroIf(bool isThere, double& answer) {
  if (isThere) answer = 0;
  return isThere ? eOk : eInvalidInput;
}

OdResult OdDgCurve::getStartParam(double& param) const {
  return isPoint() ? zeroIf(true, param) : OdDgCurveElement::getStartParam(param);
}

OdResult OdDgCurve::getEndParam(double& param) const {
  return isPoint() ? zeroIf(true, param) : OdDgCurveElement::getEndParam(param);
}

// The base class sets the parameter before it refuses a point off the curve, so the answer can be
// used here. Whoever must know whether the point is on the curve has to evaluate and compare, as
// OdDgComplexCurve does.
OdResult OdDgCurve::getParamAtPoint(const OdGePoint3d& point, double& param) const {
  if (isPoint()) return zeroIf(point.isEqualTo(vertices()[2], toleranceAt(point)), param);
  const OdResult status = OdDgCurveElement::getParamAtPoint(point, param);
  return status == eInvalidInput ? eOk : status;  // that of the nearest one
}

OdResult OdDgCurve::getDistAtParam(double param, double& distance) const {
  if (isPoint()) return zeroIf(std::fabs(param) <= kGeTol, distance);
  return OdDgCurveElement::getDistAtParam(param, distance);
}

OdResult OdDgCurve::getParamAtDist(double distance, double& param) const {
  if (isPoint()) return zeroIf(std::fabs(distance) <= kGeTol, param);
  return OdDgCurveElement::getParamAtDist(distance, param);
}

OdResult OdDgCurve::evaluate(double param, Wanted wanted, Place& place) const {
  if (isPoint()) {
    place.point = vertices()[2];
    return wanted != kPoint             ? eDegenerateGeometry
           : std::fabs(param) <= kGeTol ? eOk
                                        : eInvalidInput;
  }
  // Only a plain point passes the base class's range check; derivatives are taken at the parameter
  // as given.
  if (wanted == kPoint) return OdDgCurveElement::evaluate(param, wanted, place);
  const OdGeCurve3dPtr curve = getGeCurve();
  if (curve) place = placeOn(*curve, param);
  return curve ? eOk : eDegenerateGeometry;
}

OdResult OdDgCurve::getArea(double& area) const {
  return isPoint() ? eDegenerateGeometry : OdDgCurveElement::getArea(area);
}

bool OdDgCurve::getStrokePoints(OdGePoint3dArray& points, double deviation) const {
  if (!isPoint()) return OdDgCurveElement::getStrokePoints(points, deviation);
  // The point goes in twice, so that the strokes still form a line, though one without length.
  // worldDrawOwn draws it as such.
  points.append(vertices()[2]);
  points.append(vertices()[2]);
  return true;
}

bool OdDgCurve::worldDrawOwn(OdGiWorldDraw& draw) const {
  OdGeNurbCurve3d curve;
  OdGePoint3dArray points;
  if (getNurbCurve(curve))
    draw.geometry().nurbs(curve);
  else if (getStrokePoints(points, 0))
    draw.geometry().polyline(points.size(), points.getPtr());
  return true;
}

// The outer vertices don't widen the box, since the curve doesn't pass through them.
OdResult OdDgCurve::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  extents = {};
  for (const OdGePoint3d& p : getCurvePoints()) extents.addPoint(p);
  return eOk;
}
