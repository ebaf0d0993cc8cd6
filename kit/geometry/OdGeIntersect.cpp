/*
 * Finds where lines, planes, ellipse arcs and general curves meet. The line cases are solved
 * directly with vector products. General curves are turned into splines, flattened into the
 * coordinates of the plane and met by the Open CASCADE 2d intersector; each hit is then taken back
 * to the given curves and refined there. closestPoints serves both ends of this: the meeting of
 * two lines, and each refining step of approach().
 */
#include "kit/geometry/OdGeIntersect.h"

#include <Geom2dAPI_InterCurveCurve.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Standard_Failure.hxx>

#include "kit/geometry/KernelSplines.h"

bool OdGe::closestPoints(const OdGeLineSeg3d& a, const OdGeLineSeg3d& b, OdGePoint3d& onA,
                         OdGePoint3d& onB) {
  const OdGeVector3d u = a.direction(), v = b.direction(), gap = b.startPoint() - a.startPoint();
  const OdGeVector3d across = u.cross(v);
  const double square = across.lengthSqrd();
  // The squared length of the cross product holds the squared sine of the angle, so lines count as
  // parallel below a sine of 1e-12. Written as a negation, the test also turns away NaN and
  // segments of no length.
  if (!(square > 1e-24 * u.lengthSqrd() * v.lengthSqrd())) return false;
  // With a from (0,0,0) along (2,0,0) and b from (1,-1,0) along (0,1,0), across is (0,0,2) and
  // square 4; the parameters come out as 2/4 and 4/4, both at (1,0,0).
  onA = a.evalPoint(gap.cross(v).dot(across) / square);
  onB = b.evalPoint(gap.cross(u).dot(across) / square);
  return true;
}

bool OdGe::intersect(const OdGeLineSeg3d& a, const OdGeLineSeg3d& b, Extent extent,
                     OdGePoint3d& point, double tol) {
  OdGePoint3d onA, onB;
  if (!closestPoints(a, b, onA, onB) || !onA.isEqualTo(onB, tol)) return false;
  // isOn measures to the nearest point of the segment, so a meeting up to tol past an end still
  // counts.
  if (extent == kWithinSegments && (!a.isOn(onA, tol) || !b.isOn(onB, tol))) return false;
  point = onA;
  return true;
}

bool OdGe::intersect(const OdGeLineSeg3d& line, const OdGePlane& plane, OdGePoint3d& point) {
  const double climb = line.direction().dot(plane.normal());
  if (!(std::fabs(climb) > 1e-12 * line.direction().length())) return false;
  // A line that starts 3 above the plane and climbs by -6 over its length crosses it at parameter
  // -3 / -6 = 0.5.
  point = line.evalPoint(-plane.signedDistanceTo(line.startPoint()) / climb);
  return true;
}

OdGePoint3dArray OdGe::intersect(const OdGeLineSeg3d& line, const OdGeEllipArc3d& arc, double tol) {
  OdGePoint3dArray points;
  const auto addIfOn = [&](const OdGePoint3d& p) {
    // The tolerance grows with the arc, as coordinates of a large one carry larger rounding
    // errors: a radius of 1e6 allows at least 1e-3.
    if (arc.isOn(p, std::max(tol, 1e-9 * std::fabs(arc.majorRadius())))) points.append(p);
  };
  const OdGeVector3d normal = arc.normal();
  if (normal.isZeroLength() || arc.majorRadius() == 0 || arc.minorRadius() == 0) return points;
  OdGePoint3d crossing;
  if (intersect(line, OdGePlane(arc.center(), normal), crossing)) {
    addIfOn(crossing);
    return points;
  }
  // From here on the line is parallel to the plane of the arc, so the offset of one point speaks
  // for the whole line.
  if (std::fabs((line.startPoint() - arc.center()).dot(normal)) > tol) return points;
  // In units of its radii along its axes the ellipse is the unit circle.
  const OdGeVector3d a = arc.majorAxis() * arc.majorRadius(),
                     b = arc.minorAxis() * arc.minorRadius();
  const double size = a.cross(b).dot(normal);
  // Solves v = x * a + y * b by cross products, which works for skewed axes too. With
  // perpendicular half axes of 4 and 2, the vector (2,1) becomes (0.5,0.5).
  const auto toCircle = [&](const OdGeVector3d& v) {
    return OdGeVector2d(v.cross(b).dot(normal) / size, a.cross(v).dot(normal) / size);
  };
  const OdGeVector2d from = toCircle(line.startPoint() - arc.center()),
                     way = toCircle(line.direction());
  const double square = way.lengthSqrd();
  if (!(square > 0)) return points;
  const double nearest = -from.dot(way) / square;
  const double off = from.cross(way) / std::sqrt(square);  // of the line from the centre
  // A line that misses by a small d, in units of the radius, has room of about -2d. With tol 0.001
  // and a smaller radius of 2 the band is 0.001 wide on either side of zero; within it the line
  // touches, and half stays 0 to give one point instead of two nearly equal ones.
  const double room = 1 - off * off, touching = 2 * tol / std::min(a.length(), b.length());
  if (room < -touching) return points;
  const double half = room > touching ? std::sqrt(room / square) : 0;
  addIfOn(line.evalPoint(nearest - half));
  if (half > 0) addIfOn(line.evalPoint(nearest + half));
  return points;
}

namespace {
OdGeNurbCurve3d toNurbs(const OdGeCurve3d& c) {
  if (auto* nurbs = dynamic_cast<const OdGeNurbCurve3d*>(&c)) return *nurbs;
  if (auto* arc = dynamic_cast<const OdGeEllipArc3d*>(&c)) return OdGeNurbCurve3d(*arc);
  if (auto* line = dynamic_cast<const OdGeLineSeg3d*>(&c)) return OdGeNurbCurve3d(*line);
  OdGePoint3dArray points;
  // Other kinds become a polyline within the default deviation. Its parameters are not those of
  // the curve, so intersect() asks paramOf for them anew.
  c.samplePoints(0, points);
  return {1, OdGeKnotVector(), points};
}

Handle(Geom2d_BSplineCurve) inPlane(const OdGeCurve3d& c, const OdGeMatrix3d& toPlane) {
  OdGeNurbCurve3d flat = toNurbs(c);
  flat.transformBy(toPlane);
  const KernelKnots knots(flat.knots());
  const int n = flat.controlPoints().size();
  TColgp_Array1OfPnt2d poles(1, n);
  TColStd_Array1OfReal weights(1, n);
  // Kernel arrays count from 1. The z coordinate is dropped, which leaves the shape intact only
  // for a curve parallel to the plane.
  for (int i = 0; i < n; ++i) {
    poles(i + 1) = gp_Pnt2d(flat.controlPoints().at(i).x, flat.controlPoints().at(i).y);
    weights(i + 1) = flat.isRational() ? flat.weights().at(i) : 1;
  }
  return new Geom2d_BSplineCurve(poles, weights, knots.values(), knots.counts(), flat.degree());
}

// Moves both parameters to where the tangents meet, until the curves do.
void approach(const OdGeCurve3d& a, const OdGeCurve3d& b, double& t, double& s) {
  const OdGeInterval rangeA = a.interval(), rangeB = b.interval();
  for (int i = 0; i < 4; ++i) {
    OdGeVector3d da, db;
    const OdGePoint3d pa = a.evalPoint(t, &da), pb = b.evalPoint(s, &db);
    OdGePoint3d onA, onB;
    // Tangents that are parallel or of no length give no meeting point, so the parameters stay as
    // they are.
    if (!OdGe::closestPoints({pa, da}, {pb, db}, onA, onB)) return;
    // Turns the way along the tangent into a parameter step: 0.5 along a derivative of length 2 is
    // a step of 0.25. The limits keep it on the curve.
    t = std::min(rangeA.upper, std::max(rangeA.lower, t + (onA - pa).dot(da) / da.lengthSqrd()));
    s = std::min(rangeB.upper, std::max(rangeB.lower, s + (onB - pb).dot(db) / db.lengthSqrd()));
  }
}
}  // namespace

OdGePoint3dArray OdGe::intersect(const OdGeCurve3d& a, const OdGeCurve3d& b,
                                 const OdGePlane& plane) {
  // The translation stands on the right and so acts first: the plane's origin goes to zero before
  // the axes are turned.
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(plane.normal()) *
                               OdGeMatrix3d::translation(-plane.origin().asVector());
  std::vector<std::pair<double, OdGePoint3d>> found;
  try {
    const Geom2dAPI_InterCurveCurve meetings(inPlane(a, toPlane), inPlane(b, toPlane), 1e-7);
    for (int i = 1; i <= meetings.NbPoints(); ++i) {
      const gp_Pnt2d p = meetings.Point(i);
      const OdGePoint3d near = toPlane.inverse() * OdGePoint3d(p.X(), p.Y(), 0);
      double t = a.paramOf(near), s = b.paramOf(near);
      approach(a, b, t, s);
      found.emplace_back(t, a.evalPoint(t));
    }
  } catch (const Standard_Failure&) {
    throw OdError(eGeneralModelingFailure);
  }
  std::sort(found.begin(), found.end(),
            [](const auto& x, const auto& y) { return x.first < y.first; });
  OdGePoint3dArray points;
  // Several hits may settle on the same point, for instance at a corner. Sorting has put those of
  // equal parameter side by side, so comparing with the last point kept finds them.
  for (const auto& meeting : found)
    if (points.isEmpty() || !points.last().isEqualTo(meeting.second, 1e-7))
      points.append(meeting.second);
  return points;
}
