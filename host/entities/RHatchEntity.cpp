#include "host/entities/RHatchEntity.h"

#include <algorithm>

#include "host/core/ROwnedProxy.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RMath.h"
#include "host/shapes/RPolyline.h"

namespace {

constexpr double kGap = 0.01;           // that a loop may have, as a part of its size
constexpr double kMissedCorner = 0.1;   // how far lines may pass it, or end before it
constexpr int kMaxShapesToSort = 2000;  // of loops that don't come in order
ROwnedProxy<RHatchProxy> proxy;

using Loop = RHatchData::Loop;

double gapBetween(const RVector& a, const RVector& b) { return (a - b).getMagnitude2D(); }

double sizeOf(const Loop& loop) {
  RBox box;
  for (const auto& shape : loop) box.growToInclude(shape->getBoundingBox());
  return box.isValid() ? std::max(box.getWidth(), box.getHeight()) : 0;
}

double allowedGap(const Loop& loop) { return std::max(kGap * sizeOf(loop), KV::PointTolerance); }

bool isClosedShape(const QSharedPointer<RShape>& shape) {
  return shape->getShapeType() == RShape::Circle ||
         gapBetween(shape->getStartPoint(), shape->getEndPoint()) <= allowedGap({shape});
}

// Turns the shape so that it starts where the last one ended. False if it is too far away.
bool follow(RShape& shape, const RVector& end, double gap) {
  const double toStart = gapBetween(end, shape.getStartPoint());
  const double toEnd = gapBetween(end, shape.getEndPoint());
  if (std::min(toStart, toEnd) > gap) return false;
  return toStart <= toEnd || shape.reverse();
}

// For a loop whose shapes are in order, as they nearly always are.
bool orderInPlace(const Loop& loop, double gap) {
  if (loop.size() == 1) return isClosedShape(loop[0]);
  // The first shape ends where the second one is nearer.
  RShape& first = *loop[0];
  const RShape& second = *loop[1];
  const auto toSecond = [&second](const RVector& point) {
    return std::min(gapBetween(point, second.getStartPoint()),
                    gapBetween(point, second.getEndPoint()));
  };
  if (toSecond(first.getStartPoint()) < toSecond(first.getEndPoint())) first.reverse();
  for (int i = 1; i < loop.size(); ++i) {
    if (!follow(*loop[i], loop[i - 1]->getEndPoint(), gap)) return false;
  }
  return gapBetween(loop.last()->getEndPoint(), first.getStartPoint()) <= gap;
}

// Two lines end where they cross, and a line that leads to another shape's end ends there. False if
// a line has no such corner: there a side is missing. Two curves stay as they are.
bool joinAtCorner(RShape& shape, RShape& next, double gap, double reach) {
  auto* line = dynamic_cast<RLine*>(&shape);
  auto* nextLine = dynamic_cast<RLine*>(&next);
  if (!line && !nextLine) return true;
  RVector corner = line ? next.getStartPoint() : shape.getEndPoint();
  if (line && nextLine) {
    const QList<RVector> crossing = shape.getIntersectionPoints(next, false);
    if (crossing.isEmpty() || gapBetween(crossing[0], corner) > reach) return false;
    corner = crossing[0];
  } else if ((line ? line : nextLine)->getDistanceTo(corner, false) > gap) {
    return false;
  }
  if (line) line->setEndPoint(corner);
  if (nextLine) nextLine->setStartPoint(corner);
  return true;
}

// The shape with an end that is nearest to a point.
Loop::iterator nearestTo(const RVector& point, Loop& shapes) {
  const auto distance = [&point](const RShape& shape) {
    return std::min(gapBetween(point, shape.getStartPoint()),
                    gapBetween(point, shape.getEndPoint()));
  };
  return std::min_element(shapes.begin(), shapes.end(),
                          [&](auto& a, auto& b) { return distance(*a) < distance(*b); });
}

// Takes the loop that the first of the shapes belongs to out of them; empty if it doesn't close.
Loop takeLoop(Loop& shapes, double gap) {
  Loop loop = {shapes.takeFirst()};
  if (isClosedShape(loop[0])) return loop;
  for (;;) {
    const RVector end = loop.last()->getEndPoint();
    const double toStart = gapBetween(end, loop[0]->getStartPoint());
    const auto next = nearestTo(end, shapes);
    const bool found = next != shapes.end() && follow(**next, end, gap);
    if (loop.size() > 1 && toStart <= gap &&
        (!found || toStart <= gapBetween(end, (*next)->getStartPoint())))
      return loop;
    if (!found) return {};
    loop.append(*next);
    shapes.erase(next);
  }
}

// Puts together whatever closed loops the shapes form. Unless all of them close, none is added.
bool sortIntoLoops(Loop shapes, QList<Loop>& ordered) {
  if (shapes.size() > kMaxShapesToSort) return false;
  const double gap = allowedGap(shapes);
  QList<Loop> loops;
  while (!shapes.isEmpty()) {
    loops.append(takeLoop(shapes, gap));
    if (loops.last().isEmpty()) return false;
  }
  ordered += loops;
  return true;
}

// Whether the two are the same line or curve, in either direction.
bool isSameSide(const RShape& a, const RShape& b, double gap) {
  const auto meet = [gap](const RVector& p, const RVector& q) { return gapBetween(p, q) <= gap; };
  const RVector start = a.getStartPoint(), end = a.getEndPoint();
  return ((meet(start, b.getStartPoint()) && meet(end, b.getEndPoint())) ||
          (meet(start, b.getEndPoint()) && meet(end, b.getStartPoint()))) &&
         meet(a.getMiddlePoint(), b.getMiddlePoint());
}

Loop withoutRepeatedSides(const Loop& loop) {
  if (loop.size() > kMaxShapesToSort) return loop;
  Loop sides;
  for (const auto& shape : loop) {
    const double gap = allowedGap({shape});
    if (std::none_of(sides.begin(), sides.end(),
                     [&](const auto& side) { return isSameSide(*shape, *side, gap); }))
      sides.append(shape);
  }
  return sides;
}

}  // namespace

void RHatchData::setHatchProxy(RHatchProxy* newProxy) { proxy.set(newProxy); }

QList<RPolyline> RHatchData::getBoundaryAsPolylines(double segmentLength) const {
  return proxy.get() ? proxy.get()->getBoundaryAsPolylines(*this, segmentLength)
                     : QList<RPolyline>();
}

void RHatchData::addBoundary(const QSharedPointer<RShape>& shape) {
  if (boundary_.isEmpty()) newLoop();
  boundary_.last().append(shape);
}

bool RHatchData::order() {
  QList<Loop> ordered;
  Loop open, openWithoutStrays;
  for (const Loop& loop : boundary_) {
    if (loop.isEmpty()) continue;
    if (orderInPlace(loop, allowedGap(loop))) {
      ordered.append(loop);
    } else if (!sortIntoLoops(loop, ordered) &&
               !sortIntoLoops(withoutRepeatedSides(loop), ordered)) {
      open += loop;
      if (loop.size() > 1 || loop[0]->getShapeType() != RShape::Line) openWithoutStrays += loop;
    }
  }
  // Some programs spread one border over several loops, or leave single lines behind, which bound
  // nothing.
  if (!sortIntoLoops(open, ordered) &&
      (ordered.isEmpty() || !sortIntoLoops(openWithoutStrays, ordered)))
    return false;
  boundary_ = ordered;
  return true;
}

void RHatchData::trimCorners() {
  for (Loop& loop : boundary_) {
    const double usual = allowedGap(loop), reach = kMissedCorner * sizeOf(loop);
    if (loop.size() < 2) continue;
    // Beside a missing side it can't be told how the first shape runs: then the next one begins.
    if (!orderInPlace(loop, reach)) {
      std::rotate(loop.begin(), loop.begin() + 1, loop.end());
      if (!orderInPlace(loop, reach)) continue;
    }
    for (int i = 0; i < loop.size(); ++i) {
      RShape &shape = *loop[i], &next = *loop[(i + 1) % loop.size()];
      const RVector end = shape.getEndPoint(), start = next.getStartPoint();
      if (gapBetween(end, start) > usual && !joinAtCorner(shape, next, usual, reach))
        loop.insert(++i, QSharedPointer<RLine>::create(end, start));
    }
  }
}

void RHatchData::mirror(const RLine& axis) {
  for (const Loop& loop : boundary_) {
    for (const auto& shape : loop) shape->mirror(axis);
  }
  const double twice = 2 * axis.getAngle();
  const RLine throughOrigin(RVector(), axis.getEndPoint() - axis.getStartPoint());
  RPattern pattern;
  for (RPatternLine line : pattern_.getPatternLines()) {
    line.angle = RMath::getNormalizedAngle(twice - line.angle);
    line.basePoint.mirror(throughOrigin);
    line.offset.mirror(throughOrigin);
    pattern.addPatternLine(line);
  }
  pattern_ = pattern;
  angle_ = RMath::getNormalizedAngle(twice - angle_);
  originPoint_.mirror(axis);
}

RBox RHatchData::getBoundingBox() const {
  RBox box;
  for (const Loop& loop : boundary_) {
    for (const auto& shape : loop) box.growToInclude(shape->getBoundingBox());
  }
  return box;
}
