/*
 * Collects the outlines of an element in world coordinates, then moves them into the coordinates
 * of a plane and flattens them there. The two init methods do both steps and differ in where the
 * plane comes from: given axes, or the points themselves. After that the loops can be merged into
 * one or handed over as a clip boundary, which needs them in the plane already. The loops and the
 * plane are shared state, and each init starts by emptying the loops.
 */
#include "dgn/source/elements/OdDgBoundaryLoopSet.h"

#include <algorithm>
#include <map>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "kit/graphics/OdGiGeometry.h"

void OdDgBoundaryLoopSet::collectLoops(const OdDgGraphicsElement& e, double deviation,
                                       OdDgMultilineRange between, int depth) {
  if (e.getElementType() == OdDgType::kCell) {
    // Cells within cells are followed down to this depth; what lies deeper adds no loops.
    if (depth >= OdDgLimits::kElementDepth) return;
    e.components()->forEach(kOdDgForRead, [&](OdDgElement& part) {
      if (const auto shape = OdDgGraphicsElement::cast(&part))
        collectLoops(*shape, deviation, {}, depth + 1);
    });
    return;
  }
  // A multiline is not asked whether it is a hole, and its loop counts as solid.
  const bool isHole = e.getElementType() != OdDgType::kMultiline && e.getIsHole();
  const OdDgBoundaryLoop loop{e.getAreaBoundary(deviation, between), isHole};
  // Fewer than three points enclose no area.
  if (loop.points.size() > 2) loops.push_back(loop);
}

// Overwrites the points, so a second call would take plane coordinates for world ones. Collect the
// loops anew before projecting again.
void OdDgBoundaryLoopSet::projectToPlane(const OdGeMatrix3d& p) {
  plane = p;
  const OdGeMatrix3d toPlane = plane.inverse();
  double height = 0;
  int count = 0;
  for (OdDgBoundaryLoop& loop : loops)
    for (OdGePoint3d& point : loop.points) {
      point = toPlane * point;
      height += point.z;
      ++count;
    }
  extents = {};
  for (OdDgBoundaryLoop& loop : loops)
    for (OdGePoint3d& point : loop.points) {
      // All points get the mean height: heights of 0, 0 and 3 all become 1. Without any points the
      // count is 0, but then this division is never reached.
      point.z = height / count;
      extents.addPoint(point);
    }
}

static void requireArea(const OdDgGraphicsElement& e) {
  if (!e.isClosedElement() && e.getElementType() != OdDgType::kMultiline)
    throw OdError(eNotThatKindOfClass);
}

void OdDgBoundaryLoopSet::initInPlane(const OdDgGraphicsElement& element, double deviation,
                                      const OdGePoint3d& origin, const OdGeVector3d& axisA,
                                      const OdGeVector3d& axisB, OdDgMultilineRange between) {
  constexpr double kGreatestCosine = 0.01;
  requireArea(element);
  OdGeVector3d a = axisA, b = axisB;
  if (!a.normalizeSafe() || !b.normalizeSafe()) throw OdError(eNotThatKindOfClass);
  // Negated so that NaN is refused as well. A cosine of 0.01 allows the axes to be about half a
  // degree off a right angle.
  if (!(std::fabs(a.dot(b)) <= kGreatestCosine)) throw OdError(eInvalidInput);
  clear();
  collectLoops(element, deviation, between);
  // With A = (0, 0, -1) and B = (0, 1, 0), the cross product is (1, 0, 0) and the plane has the
  // axes of the world.
  projectToPlane(OdGeMatrix3d::coordSystem(origin, a.cross(b), b, -a));
}

void OdDgBoundaryLoopSet::initInOwnPlane(const OdDgGraphicsElement& element, double deviation) {
  clear();
  collectLoops(element, deviation);
  OdGePoint3dArray all;
  for (const OdDgBoundaryLoop& loop : loops) all.append(loop.points);
  if (all.isEmpty()) throw OdError(eInvalidInput);
  // Finds the plane in two passes: the point farthest from the first gives one direction, and the
  // point that spans the largest triangle with it gives the normal. Large distances keep small
  // errors in the points from tilting the plane much.
  const OdGePoint3d first = all[0];
  OdGeVector3d longest;
  for (const OdGePoint3d& p : all)
    if ((p - first).length() > longest.length()) longest = p - first;
  // Across the largest triangle that these two make with a third.
  OdGeVector3d normal;
  for (const OdGePoint3d& p : all)
    if (const OdGeVector3d across = longest.cross(p - first); across.length() > normal.length())
      normal = across;
  // The normal has no length when all points lie on one line or coincide, and then there is no
  // plane.
  if (!normal.normalizeSafe()) throw OdError(eInvalidInput);
  // A horizontal direction within the plane, at right angles to the normal. For a vertical normal
  // it has no length, and the X axis is taken.
  OdGeVector3d level(normal.y, -normal.x, 0);
  if (!level.normalizeSafe()) level = OdGeVector3d::kXAxis;
  requireArea(element);
  projectToPlane(OdGeMatrix3d::coordSystem(first, normal.cross(level), level, -normal));
}

static int nearestVertex(const OdGePoint3dArray& points, const OdGePoint3d& to) {
  const auto isNearer = [&to](const OdGePoint3d& a, const OdGePoint3d& b) {
    return a.distanceTo(to) < b.distanceTo(to);
  };
  return int(std::min_element(points.begin(), points.end(), isNearer) - points.begin());
}

// Walks along the first loop and, at the vertex nearest to the first point of a hole, goes over to
// the hole, around it and back. Both ways along a bridge cover the same line, so it encloses no
// area.
void OdDgBoundaryLoopSet::mergeHoles() {
  constexpr int kFewVertices = 20;  // bridges from the same one would cross
  if (loops.size() < 2) return;
  if (loops.size() > 2 && loops[0].points.size() < kFewVertices) densifyFirstLoop();
  const OdGePoint3dArray outer = loops[0].points;
  // Points into the loops, which must therefore not be resized before the merged loop is built.
  std::multimap<int, const OdGePoint3dArray*> bridges;
  for (size_t i = 1; i < loops.size(); ++i)
    if (loops[i].points.size() > 1)
      bridges.emplace(nearestVertex(outer, loops[i].points[0]), &loops[i].points);

  OdGePoint3dArray merged;
  for (int v = 0; v < outer.size(); ++v) {
    merged.append(outer[v]);
    for (auto [bridge, end] = bridges.equal_range(v); bridge != end; ++bridge) {
      const OdGePoint3dArray& hole = *bridge->second;
      const int start = nearestVertex(hole, outer[v]);
      // A closing point that repeats the first is not counted, or it would come twice in the
      // round.
      const int corners = hole.size() - hole.first().isEqualTo(hole.last());
      // One step more than there are corners, to close the hole where it began: with 4 corners and
      // start 2 the order is 2, 3, 0, 1, 2.
      for (int i = 0; i <= corners; ++i) merged.append(hole[(start + i) % corners]);
      merged.append(outer[v]);
    }
  }
  loops.resize(1);
  loops[0].points = merged;
}

void OdDgBoundaryLoopSet::densifyFirstLoop() {
  constexpr double kLong = 1.0 / 20;  // of the whole
  if (loops.empty() || loops[0].points.isEmpty()) return;
  const OdGePoint3dArray& points = loops[0].points;
  double length = 0;
  for (int i = 1; i < points.size(); ++i) length += points[i].distanceTo(points[i - 1]);
  OdGePoint3dArray dense;
  for (int i = 1; i < points.size(); ++i) {
    const OdGeVector3d side = points[i] - points[i - 1];
    // A closed square with sides of 10 is 40 long, so sides over 2 are cut: its 5 points become
    // 13.
    const int pieces = side.length() > length * kLong ? 3 : 1;
    for (int k = 0; k < pieces; ++k) dense.append(points[i - 1] + side * k / pieces);
  }
  dense.append(points.last());
  loops[0].points = dense;
}

void OdDgBoundaryLoopSet::getClipBoundary(OdGiClipBoundary& boundary) const {
  boundary = {};
  boundary.inverseBlockTransform = plane;
  boundary.normal = plane.axis(2);
  boundary.point = plane.origin();
  for (const OdDgBoundaryLoop& loop : loops) {
    for (const OdGePoint3d& p : loop.points) boundary.points.append(p.convert2d());
    // The sign marks a hole: an outline of 5 points and a hole of 4 give 5 and -4, with their nine
    // points in one row.
    boundary.loops.push_back(loop.isHole ? -loop.points.size() : loop.points.size());
  }
}
