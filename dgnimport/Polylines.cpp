/*
 * Fits planes to points in space and builds flat polylines and hatches in the coordinates of those
 * planes. A DgnPlane links the steps: it gives the new entity its normal and elevation, and turns
 * points into the 2D vertices that go with them. Complex chains are read in full before the first
 * vertex is made, because their plane depends on the points of all their curves. Only then are the
 * curves joined, handed to the caller's `append` and recorded in the current import context.
 */
#include "dgnimport/Polylines.h"

#include <algorithm>
#include <cmath>

#include "dgn/source/curves/OdDgCurveElement.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgnimport/OdDgnImportContext.h"
#include "kit/geometry/OdGePlane.h"

namespace TD_DGN_IMPORT {

namespace {

// Grows with the largest coordinate but not below kGeTol: a point at x = 5000 is allowed 5000
// times kGeTol, one at x = 0.2 just kGeTol.
double toleranceAt(const OdGePoint3d& p) {
  return kGeTol * std::max({1.0, std::fabs(p.x), std::fabs(p.y), std::fabs(p.z)});
}

// The point farthest out sets the tolerance for the whole set.
OdGePlane::FitResult fit(const OdGePoint3dArray& points, OdGePlane& plane) {
  double tolerance = kGeTol;
  for (const OdGePoint3d& p : points) tolerance = std::max(tolerance, toleranceAt(p));
  return plane.fit(points, tolerance);
}

}  // namespace

// A normal parallel to Z leaves the defaults, so such planes share the world's X and Y and differ
// in elevation alone.
DgnPlane::DgnPlane(const OdGeVector3d& planeNormal, const OdGePoint3d& through) {
  if (!planeNormal.isParallelTo(OdGeVector3d::kZAxis)) {
    normal = planeNormal;
    fromWorld = OdGeMatrix3d::worldToPlane(normal);
  }
  elevation = (fromWorld * through).z;
}

bool isSamePoint(const OdGePoint3d& a, const OdGePoint3d& b) {
  return a.isEqualTo(b, toleranceAt(a));
}

std::optional<OdGeEllipArc3d> roundArcOf(const OdGeCurve3d& curve, double tolerance) {
  if (curve.type() != OdGe::kCircArc3d && curve.type() != OdGe::kEllipArc3d) return {};
  const auto& arc = static_cast<const OdGeEllipArc3d&>(curve);
  const double radius = std::fabs(arc.majorRadius());
  if (std::fabs(radius - std::fabs(arc.minorRadius())) > tolerance * radius ||
      std::fabs(arc.majorAxis().dot(arc.minorAxis())) > tolerance)
    return {};
  // The minor axis is made anew from the normal, so that it is exactly perpendicular. The minor
  // radius takes the size of the major one but keeps its own sign.
  return OdGeEllipArc3d(arc.center(), arc.majorAxis(), arc.normal().cross(arc.majorAxis()),
                        arc.majorRadius(), std::copysign(radius, arc.minorRadius()), arc.startAng(),
                        arc.endAng());
}

std::optional<DgnPlane> findPlane(const OdGePoint3dArray& points) {
  OdGePlane plane;
  if (fit(points, plane) != OdGePlane::kFitted) return {};
  return DgnPlane(plane.normal(), points.first());
}

std::optional<DgnPlane> findAnyPlane(const OdGePoint3dArray& points) {
  OdGePlane plane;
  const OdGePlane::FitResult result = fit(points, plane);
  // Testing for no points here lets the rest use the first one freely.
  if (points.isEmpty() || result == OdGePlane::kNotCoplanar) return {};
  if (result == OdGePlane::kFitted) return DgnPlane(plane.normal(), points.first());
  OdGeVector3d along;
  for (const OdGePoint3d& p : points)
    if ((p - points.first()).lengthSqrd() > along.lengthSqrd()) along = p - points.first();
  // What is left are points on one line or in one place. For the latter `along` is zero and ends
  // here as level, so the normalizing below gets a vector with length.
  if (std::fabs(along.z) <= toleranceAt(points.first()))
    return DgnPlane(OdGeVector3d::kZAxis, points.first());
  along = along.normal();
  // Both factors are perpendicular to the line or along it, so their product is a normal of a
  // plane that contains the line.
  return DgnPlane(along.cross(along.perpVector()), points.first());
}

OdDbPolylinePtr createPolyline(const OdGePoint3dArray& points, const DgnPlane& plane,
                               double thickness) {
  const auto polyline = odNew<OdDbPolyline>();
  polyline->setNormal(plane.normal);
  polyline->setElevation(plane.elevation);
  polyline->setThickness(thickness);
  polyline->reserveVertices(points.size());
  // Whatever distance a point has from the plane is lost here: a vertex has two coordinates, and
  // the elevation serves for all.
  for (const OdGePoint3d& p : points) polyline->addVertexAt(polyline->numVerts(), plane(p));
  return polyline;
}

OdDbPolylinePtr createClosedPolyline(const OdGePoint3dArray& points, double thickness) {
  const auto plane = findPlane(points);
  if (!plane) return nullptr;
  const OdDbPolylinePtr polyline = createPolyline(points, *plane, thickness);
  // The flag adds the edge from the last point back to the first, so the points needn't repeat the
  // first one.
  polyline->setClosed(true);
  return polyline;
}

OdSmartPtr<OdDbHatch> createHatchFromPoints(const OdGePoint3dArray& outline) {
  const auto plane = findPlane(outline);
  if (!plane) return nullptr;
  const auto hatch = odNew<OdDbHatch>();
  hatch->setNormal(plane->normal);
  hatch->setElevation(plane->elevation);
  hatch->setPattern(OdDbHatch::kPreDefined, "SOLID");
  OdDbHatch::Loop loop;
  loop.type = OdDbHatch::kPolyline | OdDbHatch::kOutermost;
  for (const OdGePoint3d& p : outline) loop.vertices.push_back({(*plane)(p), 0});
  hatch->appendLoop(loop);
  return hatch;
}

// --- chains

namespace {

struct ChainSegment {
  OdDgElementId element;
  OdGePoint3dArray points;
  OdGePoint3dArray onArcs;  // where arcs lead from each point to the next, their middles
};

// Written as a negated test so that NaN, which fails every comparison, counts as a gap like
// infinite and huge coordinates do.
bool isGap(const OdGePoint3d& p) {
  return !(std::fabs(p.x) <= 1e100 && std::fabs(p.y) <= 1e100 && std::fabs(p.z) <= 1e100);
}

// Fills a segment in one of two ways: round arcs become one or two exact arcs with a middle for
// each, other curves become strokes and leave `onArcs` empty. False for elements that aren't
// curves and for those with fewer than two points.
bool extractChainSegment(const OdDgElement& element, double deviation, ChainSegment& segment) {
  if (!element.isKindOf(OdDgCurveElement::rxClass())) return false;
  const auto& curve = static_cast<const OdDgCurveElement&>(element);
  segment.element = element.elementId();
  const OdGeCurve3dPtr shape = curve.getGeCurve();
  constexpr double kRoundness = 1e-4;
  if (shape && roundArcOf(*shape, kRoundness)) {
    // The bulge of a whole circle would be infinite.
    const OdGeInterval i = shape->interval();
    // A bulge is the tangent of a quarter of the arc's angle, so it grows fast beyond 270 degrees.
    // A whole circle gets points at 0, 180 and 360 degrees and middles at 90 and 270.
    const int arcs = i.length() > kPi * 3 / 2 ? 2 : 1;
    segment.points.append(shape->startPoint());
    for (int part = 1; part <= arcs; ++part) {
      segment.onArcs.append(shape->evalPoint(i.lower + i.length() * (part - 0.5) / arcs));
      segment.points.append(shape->evalPoint(i.lower + i.length() * part / arcs));
    }
  } else {
    curve.getStrokePoints(segment.points, deviation);
  }
  return segment.points.size() > 1;
}

// Of the arc from one point of a plane to another through a third.
double bulgeOf(const OdGePoint2d& start, const OdGePoint2d& onArc, const OdGePoint2d& end) {
  // The height of the arc above its chord, by half the chord.
  const OdGeVector2d chord = end - start;
  // From (0,0) through (1,-1) to (2,0) the cross product is -2 and the result -2 * -2 / 4 = 1, a
  // half circle counterclockwise. A chord without length gives 0 in place of a division by zero.
  const double length = chord.length();
  return length <= kGeTol ? 0 : -2 * chord.cross(onArc - (start + chord / 2)) / (length * length);
}

}  // namespace

bool importComplexChainAsPolyline(
    const OdDgGraphicsElement& element, bool closed,
    const std::function<OdDbObjectId(const OdDbPolylinePtr&)>& append) {
  OdGeExtents3d extents;
  element.getGeomExtents(extents);
  // Strokes may stray from a curve by a 500th of the chain's diagonal, so the number of vertices
  // doesn't depend on its size.
  const double deviation =
      extents.isValidExtents() ? extents.min.distanceTo(extents.max) / 500 : 1e-6;
  std::vector<ChainSegment> segments;
  OdGePoint3dArray all;
  for (OdDgElementId id : element.components()->ids()) {
    const OdDgElementPtr part = id.openElement();
    ChainSegment segment;
    if (!part || !extractChainSegment(*part, deviation, segment)) continue;
    const int count = segment.points.size();
    // Backwards, so that a removal doesn't shift the points still to be looked at.
    for (int i = count; i-- > 0;)
      if (isGap(segment.points[i])) segment.points.removeAt(i);
    // In a closed chain the points on both sides of a gap are joined by a straight edge instead.
    if (!closed && segment.points.size() < count) return false;
    if (segment.points.isEmpty()) continue;
    all.append(segment.points);
    // The two ends of a single arc lie on a line and leave its plane open; the middle settles it.
    all.append(segment.onArcs);
    segments.push_back(std::move(segment));
  }
  const auto plane = findAnyPlane(all);
  if (!plane) return false;

  const OdDbPolylinePtr polyline = createPolyline({}, *plane, element.getThickness());
  std::vector<ImportedObjects::Vertices> ranges;
  OdGePoint3d last;
  for (const ChainSegment& s : segments) {
    const int before = polyline->numVerts();
    // The shared vertex is made again as the first of the new segment, which then can give it a
    // bulge. It belongs to both ranges: segments of 3 and 2 points that meet get 0 to 2 and 2 to
    // 3. Where they don't meet, a straight edge joins them.
    if (before && isSamePoint(last, s.points.first())) polyline->removeVertexAt(before - 1);
    const int first = polyline->numVerts();
    last = s.points.last();
    for (const OdGePoint3d& p : s.points) polyline->addVertexAt(polyline->numVerts(), (*plane)(p));
    for (int i = 0; i < s.onArcs.size(); ++i)
      polyline->setBulgeAt(first + i, bulgeOf((*plane)(s.points[i]), (*plane)(s.onArcs[i]),
                                              (*plane)(s.points[i + 1])));
    ranges.push_back({first, polyline->numVerts() - 1});
  }
  // An open chain that returns to its start becomes a closed polyline, whose closing edge makes
  // the repeated last vertex needless.
  const bool meets = polyline->numVerts() > 2 && isSamePoint(last, segments[0].points.first());
  if (meets) polyline->removeVertexAt(polyline->numVerts() - 1);
  polyline->setClosed(closed || meets);

  // The id exists once the polyline has been appended, so recording comes last. Every false return
  // is above this line and leaves the block as it was.
  const OdDbObjectId id = append(polyline);
  for (size_t i = 0; i < segments.size(); ++i)
    OdDgnImportContext::current().registerImportedObjects(segments[i].element, {{id}, ranges[i]});
  return true;
}

}  // namespace TD_DGN_IMPORT
