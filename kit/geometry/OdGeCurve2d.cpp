/*
 * Carries plane curves over to their 3D kinds and back. Constructors lift points and axes to z = 0
 * and hand them to the 3D curve, which does the work; results come back through flat(). A plane
 * transformation is widened to a 3D one for the same reason. Apart from that, a polyline segment
 * with a bulge is turned into a line or an arc.
 */
#include "kit/geometry/OdGeCurve2d.h"

namespace {
OdGePoint3dArray lifted(const OdGePoint2dArray& points) {
  OdGePoint3dArray result;
  result.reserve(points.size());
  for (const OdGePoint2d& p : points) result.append(OdGePoint3d(p));
  return result;
}

OdGePoint2dArray flat(const OdGePoint3dArray& points) {
  OdGePoint2dArray result;
  result.reserve(points.size());
  for (const OdGePoint3d& p : points) result.append(p.convert2d());
  return result;
}

OdGeVector3d lifted(const OdGeVector2d& v) { return {v.x, v.y, 0}; }
}  // namespace

void OdGeCurve2d::transformBy(const OdGeMatrix2d& m) {
  OdGeMatrix3d in3d;
  // The shift stands at index 2 of the plane's matrix but at index 3 of the 3D one, so entry[0][2]
  // goes to (0, 3). The row and column of z are not written.
  const int at[] = {0, 1, 3};
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column) in3d(at[row], at[column]) = m.entry[row][column];
  curve().transformBy(in3d);
}

void OdGeCurve2d::samplePoints(double deviation, OdGePoint2dArray& points) const {
  OdGePoint3dArray sampled;
  in3d().samplePoints(deviation, sampled);
  points.append(flat(sampled));
}

OdGePolyline2d::OdGePolyline2d(const OdGePoint2dArray& points)
    : OdGeCurve2dOf(OdGePolyline3d(lifted(points))) {}
OdGePoint2dArray OdGePolyline2d::points() const { return flat(curve_.points()); }

// A clockwise arc gets its normal pointing down, and isClockWise() reads the direction back from
// there.
OdGeCircArc2d::OdGeCircArc2d(const OdGePoint2d& center, double radius, double startAng,
                             double endAng, bool clockwise, const OdGeVector2d& refVec)
    : OdGeCurve2dOf({OdGePoint3d(center), OdGeVector3d(0, 0, clockwise ? -1 : 1), lifted(refVec),
                     radius, startAng, endAng}) {}

OdGeEllipArc2d::OdGeEllipArc2d(const OdGePoint2d& center, const OdGeVector2d& majorAxis,
                               const OdGeVector2d& minorAxis, double majorRadius,
                               double minorRadius, double startAng, double endAng)
    : OdGeCurve2dOf({OdGePoint3d(center), lifted(majorAxis), lifted(minorAxis), majorRadius,
                     minorRadius, startAng, endAng}) {}

OdGeNurbCurve2d::OdGeNurbCurve2d(int degree, const OdGeKnotVector& knots,
                                 const OdGePoint2dArray& controlPoints,
                                 const OdGeDoubleArray& weights, bool periodic)
    : OdGeCurve2dOf({degree, knots, lifted(controlPoints), weights, periodic}) {}

OdGeNurbCurve2d::OdGeNurbCurve2d(const OdGeNurbCurve3d& curve) : OdGeCurve2dOf(curve) {
  // Flattens the copy itself, so that in3d() too lies in the plane.
  curve_.transformBy(OdGeMatrix3d::projection({}, OdGeVector3d::kZAxis));
}
OdGePoint2dArray OdGeNurbCurve2d::controlPoints() const { return flat(curve_.controlPoints()); }

std::unique_ptr<OdGeCurve2d> odGeSegment(const OdGePoint2d& start, const OdGePoint2d& end,
                                         double bulge) {
  const OdGeVector2d chord = end - start;
  // Without a bulge the centre would be infinitely far away, and without a chord there is no
  // radius.
  if (std::fabs(bulge) <= kGeTol || chord.isZeroLength(0))
    return std::make_unique<OdGeLineSeg2d>(start, end);
  // From (0, 0) to (2, 0) a bulge of 1 gives the centre (1, 0) and a half turn. Beyond 1 the
  // factor changes sign: the centre crosses the chord and the arc is longer than a half circle.
  const OdGeVector2d toCenter =
      chord / 2 + chord.perpVector() * ((1 - bulge * bulge) / (4 * bulge));
  const bool clockwise = bulge < 0;
  // Clockwise angles count the other way, so the start's angle is negated; the sweep is then added
  // as a positive number in both directions.
  const double from = clockwise ? -(-toCenter).angle() : (-toCenter).angle();
  return std::make_unique<OdGeCircArc2d>(start + toCenter, toCenter.length(), from,
                                         from + 4 * std::atan(std::fabs(bulge)), clockwise);
}
