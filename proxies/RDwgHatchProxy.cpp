#include "proxies/RDwgHatchProxy.h"

#include "host/shapes/RArc.h"
#include "host/shapes/RPolyline.h"

namespace {
constexpr double kShortestSegment = 0.0001, kMaxStepsPerArc = 10000;

bool isInside(const RPolyline& inner, const RBox& innerBox, const RPolyline& outer,
              const RBox& outerBox) {
  constexpr double kNear = 0.001;
  if (innerBox.isValid() && outerBox.isValid() &&
      (innerBox.c1.x < outerBox.c1.x - kNear || innerBox.c1.y < outerBox.c1.y - kNear ||
       innerBox.c2.x > outerBox.c2.x + kNear || innerBox.c2.y > outerBox.c2.y + kNear))
    return false;
  for (int i = 0; i < inner.countSegments(); ++i)
    if (!outer.contains(inner.getVertexAt(i), true, kNear)) return false;
  return true;
}

RPolyline withoutArcs(const RPolyline& polyline, double segmentLength) {
  if (!polyline.hasArcSegments()) return polyline;
  RPolyline result;
  result.appendVertex(polyline.getStartPoint());
  for (int i = 0; i < polyline.countSegments(); ++i) {
    const QSharedPointer<RShape> segment = polyline.getSegmentAt(i);
    if (segment->getShapeType() == RShape::Arc) {
      const double length = segment->getLength(),
                   step = std::max(segmentLength, length / kMaxStepsPerArc);
      for (int k = 1; k * step < length; ++k)
        result.appendVertex(segment->getPointsWithDistanceToEnd(k * step, KV::FromStart).value(0));
    }
    result.appendVertex(segment->getEndPoint());
  }
  return result;
}
}  // namespace

QList<RPolyline> RDwgHatchProxy::getBoundaryAsPolylines(const RHatchData& hatch,
                                                        double segmentLength) try {
  QList<RPolyline> loops;
  QList<RBox> boxes;
  for (const RHatchData::Loop& shapes : hatch.getBoundary()) {
    RPolyline loop;
    for (const QSharedPointer<RShape>& shape : shapes) loop.appendShape(*shape);
    boxes.append(loop.getBoundingBox());
    loops.append(loop);
  }
  QList<RPolyline> result;
  for (int i = 0; i < loops.size(); ++i) {
    int depth = 0;
    for (int k = 0; k < loops.size(); ++k)
      if (k != i && isInside(loops[i], boxes[i], loops[k], boxes[k])) ++depth;
    RPolyline loop = withoutArcs(loops[i], std::max(segmentLength, kShortestSegment));
    const KV::Orientation wanted = depth % 2 == 0 ? KV::CounterClockwise : KV::Clockwise;
    if (!loop.isEmpty() && loop.getOrientation(true) != wanted) loop.reverse();
    result.append(loop);
  }
  return result;
} catch (...) {
  return {};
}
