/*
 * Turns elements into flat outlines that can clip. First collectLoops gathers the loops in world
 * coordinates, then one of the two project methods replaces their points by plane coordinates, and
 * getClipBoundary hands them over together with the plane. Project once only: a second pass would
 * take plane coordinates for world ones.
 */
#include "dgn/source/linestyles/OdDgBoundaryLoopSet.h"

#include "dgn/source/curves/OdDgCurveElement.h"
#include "dgn/source/curves/OdDgMultiline.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "kit/graphics/OdGiGeometry.h"

void OdDgBoundaryLoopSet::collectLoops(const OdDgGraphicsElement& e, double deviation,
                                       OdDgMultilineRange between) {
  // A cell has no outline itself; its graphic parts are collected one by one, nested cells
  // included, with the default range for multilines.
  if (e.getElementType() == 2) {
    e.components()->forEach(kOdDgForRead, [&](OdDgElement& part) {
      if (const auto shape = OdDgGraphicsElement::cast(&part)) collectLoops(*shape, deviation);
    });
    return;
  }
  OdDgBoundaryLoop loop;
  if (const auto multiline = OdDgMultiline::cast(&e)) {
    loop.points = multiline->getPatternBoundary(deviation, int(between.low), int(between.high));
  } else if (const auto curve = OdDgCurveElement::cast(&e)) {
    loop.isHole = e.getPropertyBit15Flag();
    curve->getStrokePoints(loop.points, deviation);
  }
  // Fewer than three points enclose nothing. Elements that are neither multiline nor curve end
  // here too, with an empty loop.
  if (loop.points.size() > 2) loops.push_back(loop);
}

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
  // The mean height is known only after all points are transformed, hence the second pass: heights
  // of 1 and 2 both become 1.5. Without points the division is never reached.
  extents = {};
  for (OdDgBoundaryLoop& loop : loops)
    for (OdGePoint3d& point : loop.points) {
      point.z = height / count;
      extents.addPoint(point);
    }
}

// Needs at least one point, since the first one becomes the origin of the plane.
void OdDgBoundaryLoopSet::projectToOwnPlane() {
  OdGePoint3dArray all;
  for (const OdDgBoundaryLoop& loop : loops) all.append(loop.points);
  const OdGeVector3d normal = computePointsNormal(all, true);
  projectToPlane(OdGeMatrix3d::translation(all[0].asVector()) * OdGeMatrix3d::planeToWorld(normal));
}

void OdDgBoundaryLoopSet::getClipBoundary(OdGiClipBoundary& boundary) const {
  boundary = {};
  boundary.inverseBlockTransform = plane;
  boundary.normal = plane.axis(2);
  boundary.point = plane.origin();
  for (const OdDgBoundaryLoop& loop : loops) {
    for (const OdGePoint3d& p : loop.points) boundary.points.append(p.convert2d());
    // The points of all loops stand in one list, and the counts divide it, negative for a hole: a
    // square with a triangular hole gives 4 and -3 for 7 points.
    boundary.loops.push_back(loop.isHole ? -loop.points.size() : loop.points.size());
  }
}
