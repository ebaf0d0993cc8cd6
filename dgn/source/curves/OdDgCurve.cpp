#include "dgn/source/curves/OdDgCurve.h"

ODDG_DEFINE_2D_AND_3D(OdDgCurve)

namespace {
// The direction at each point by Akima's rule: of the two slopes beside it, the one counts more
// whose own side bends less.
OdGeVector3dArray tangents(const OdGePoint3dArray& p) {
  OdGeVector3dArray slopes, result;
  for (int i = 0; i + 1 < p.size(); ++i) {
    const double chord = p[i].distanceTo(p[i + 1]);
    slopes.append(chord > 0 ? (p[i + 1] - p[i]) / chord : OdGeVector3d());
  }
  for (int i = 2; i + 2 < p.size(); ++i) {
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

OdGeCurve3dPtr OdDgCurve::getGeCurve() const {
  const auto curve = std::make_shared<OdGeNurbCurve3d>();
  return getNurbCurve(*curve) ? curve : nullptr;
}

// No curve tells the vertices beyond its ends.
OdResult OdDgCurve::setFromGeCurve(const OdGeCurve3d&) { return eWrongObjectType; }

bool OdDgCurve::getStrokePoints(OdGePoint3dArray& points, double deviation) const {
  if (vertices().size() != 5) return OdDgCurveElement::getStrokePoints(points, deviation);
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

OdResult OdDgCurve::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  extents = {};
  for (const OdGePoint3d& p : getCurvePoints()) extents.addPoint(p);
  return eOk;
}
