#include "dgn/source/elements/OdDgBoundaryLoopSet.h"

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "kit/graphics/OdGiGeometry.h"

void OdDgBoundaryLoopSet::collectLoops(const OdDgGraphicsElement& e, double deviation,
                                       OdDgMultilineRange between) {
  if (e.getElementType() == OdDgType::kCell) {
    e.components()->forEach(kOdDgForRead, [&](OdDgElement& part) {
      if (const auto shape = OdDgGraphicsElement::cast(&part)) collectLoops(*shape, deviation);
    });
    return;
  }
  const bool isHole = e.getElementType() != OdDgType::kMultiline && e.getPropertyBit15();
  const OdDgBoundaryLoop loop{e.getAreaBoundary(deviation, between), isHole};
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
  extents = {};
  for (OdDgBoundaryLoop& loop : loops)
    for (OdGePoint3d& point : loop.points) {
      point.z = height / count;
      extents.addPoint(point);
    }
}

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
    boundary.loops.push_back(loop.isHole ? -loop.points.size() : loop.points.size());
  }
}
