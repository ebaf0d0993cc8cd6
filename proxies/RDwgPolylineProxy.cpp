#include "proxies/RDwgPolylineProxy.h"

#include <algorithm>
#include <vector>

#include "host/shapes/RArc.h"
#include "host/shapes/RLine.h"
#include "proxies/PolylineParts.h"

RPolyline opened(const RPolyline& polyline) {
  RPolyline open = polyline;
  if (!polyline.isClosed()) return open;
  open.setClosed(false);
  if (!polyline.isEmpty()) open.appendVertex(polyline.getStartPoint());
  return open;
}

void appendSegment(RPolyline& part, const RPolyline& polyline, int segment) {
  const int count = polyline.countVertices();
  if (!part.isEmpty()) part.removeLastVertex();
  part.appendVertex(polyline.getVertexAt(segment), polyline.getBulgeAt(segment),
                    polyline.getStartWidthAt(segment), polyline.getEndWidthAt(segment));
  part.appendVertex(polyline.getVertexAt((segment + 1) % count));
}

double turnBetween(const RShape& segment, const RShape& next) {
  return RMath::getAngleDifference180(segment.getDirection2() + RMath::Pi, next.getDirection1());
}

namespace {
// The length from a segment's start to a point on it or on its extension, negative before the
// start.
double distanceWithin(const RShape& segment, const RVector& point) {
  if (segment.getShapeType() != RShape::Arc) {
    const RVector start = segment.getStartPoint(), way = segment.getEndPoint() - start;
    const double length = way.getMagnitude2D();
    return length > 0 ? RVector::getDotProduct(point - start, RVector(way.x, way.y)) / length : 0;
  }
  const RArc& arc = static_cast<const RArc&>(segment);
  const double angle = arc.getCenter().getAngleTo(point), start = arc.getStartAngle();
  const double turn = arc.isReversed() ? RMath::getAngleDifference(angle, start)
                                       : RMath::getAngleDifference(start, angle);
  // What lies off the arc belongs to its nearer end.
  const double sweep = arc.getAngleLength();
  return arc.getRadius() * (turn > (sweep + RMath::TwoPi) / 2 ? turn - RMath::TwoPi : turn);
}

RVector pointWithin(const RShape& segment, double distance) {
  return segment.getPointsWithDistanceToEnd(distance, KV::FromStart).value(0, RVector::invalid);
}

// The bulge of a share of an arc.
double partOfBulge(double bulge, double share) {
  return bulge == 0 ? 0 : std::tan(std::atan(bulge) * share);
}

double widthWithin(const RPolyline& polyline, int segment, double share) {
  const double start = polyline.getStartWidthAt(segment), end = polyline.getEndWidthAt(segment);
  return start + (end - start) * std::min(1.0, std::max(0.0, share));
}

// Both work on an open polyline with a segment of that index.
void cutBefore(RPolyline& polyline, int index, double within) {
  polyline.removeVerticesBefore(index);
  const QSharedPointer<RShape> segment = polyline.getFirstSegment();
  const double length = segment->getLength();
  if (length - within <= KV::PointTolerance) {
    polyline.removeFirstVertex();
    return;
  }
  const double share = length > 0 ? within / length : 0;
  if (polyline.hasWidths()) polyline.setStartWidthAt(0, widthWithin(polyline, 0, share));
  if (polyline.getBulgeAt(0) != 0)
    polyline.setBulgeAt(0, partOfBulge(polyline.getBulgeAt(0), 1 - share));
  polyline.setVertexAt(0, pointWithin(*segment, within));
}

void cutAfter(RPolyline& polyline, int index, double within) {
  polyline.removeVerticesAfter(index + 1);
  polyline.reverse();
  cutBefore(polyline, 0, polyline.getFirstSegment()->getLength() - within);
  polyline.reverse();
}

bool relocate(RPolyline& polyline, int index, double within) {
  const QSharedPointer<RShape> segment = polyline.getSegmentAt(index);
  if (!segment) return false;
  const double length = segment->getLength(),
               share = length > 0 ? std::min(1.0, std::max(0.0, within / length)) : 0;
  const RVector start = pointWithin(*segment, share * length);
  const double bulge = polyline.getBulgeAt(index), width = widthWithin(polyline, index, share);
  const int count = polyline.countSegments();
  RPolyline result;
  result.appendVertex(start, partOfBulge(bulge, 1 - share), width, polyline.getEndWidthAt(index));
  for (int k = 1; k < count; ++k) {
    const int i = (index + k) % count;
    result.appendVertex(polyline.getVertexAt(i), polyline.getBulgeAt(i),
                        polyline.getStartWidthAt(i), polyline.getEndWidthAt(i));
  }
  result.appendVertex(polyline.getVertexAt(index), partOfBulge(bulge, share),
                      polyline.getStartWidthAt(index), width);
  result.appendVertex(start);
  result.normalize();
  if (polyline.isClosed()) result.toLogicallyClosed();
  polyline = std::move(result);
  return true;
}
}  // namespace

KV::Ending RDwgPolylineProxy::getTrimEnd(const RPolyline& polyline, const RVector& trimPoint,
                                         const RVector& clickPoint) try {
  const QSharedPointer<RShape> segment =
      polyline.getSegmentAt(polyline.getClosestSegment(clickPoint));
  return segment ? segment->getTrimEnd(trimPoint, clickPoint) : KV::EndingNone;
} catch (...) {
  return KV::EndingNone;
}

bool RDwgPolylineProxy::trimStartPoint(RPolyline& polyline, double distance) try {
  const int i = getSegmentAtDistance(polyline, distance);
  if (i < 0) return false;
  RPolyline rest = opened(polyline);
  cutBefore(rest, i, distance - polyline.getSegmentsLength(0, i));
  polyline = std::move(rest);
  return true;
} catch (...) {
  return false;
}

bool RDwgPolylineProxy::trimStartPoint(RPolyline& polyline, const RVector& trimPoint,
                                       const RVector& clickPoint, bool extend) try {
  const int i =
      extend ? 0 : polyline.getClosestSegment(clickPoint.isValid() ? clickPoint : trimPoint);
  if (i < 0 || i >= polyline.countSegments()) return false;
  RPolyline rest = opened(polyline);
  cutBefore(rest, i, distanceWithin(*polyline.getSegmentAt(i), trimPoint));
  polyline = std::move(rest);
  return true;
} catch (...) {
  return false;
}

bool RDwgPolylineProxy::trimEndPoint(RPolyline& polyline, double distance) try {
  const int i = getSegmentAtDistance(polyline, distance);
  if (i < 0) return false;
  RPolyline rest = opened(polyline);
  cutAfter(rest, i, distance - polyline.getSegmentsLength(0, i));
  polyline = std::move(rest);
  return true;
} catch (...) {
  return false;
}

bool RDwgPolylineProxy::trimEndPoint(RPolyline& polyline, const RVector& trimPoint,
                                     const RVector& clickPoint, bool extend) try {
  const int i = extend ? polyline.countSegments() - 1
                       : polyline.getClosestSegment(clickPoint.isValid() ? clickPoint : trimPoint);
  if (i < 0) return false;
  RPolyline rest = opened(polyline);
  cutAfter(rest, i, distanceWithin(*polyline.getSegmentAt(i), trimPoint));
  polyline = std::move(rest);
  return true;
} catch (...) {
  return false;
}

bool RDwgPolylineProxy::relocateStartPoint(RPolyline& polyline, double distance) try {
  if (!polyline.isGeometricallyClosed()) return false;
  const int i = getSegmentAtDistance(polyline, distance);
  return relocate(polyline, i, distance - polyline.getSegmentsLength(0, i));
} catch (...) {
  return false;
}

bool RDwgPolylineProxy::relocateStartPoint(RPolyline& polyline, const RVector& point) try {
  if (!polyline.isGeometricallyClosed()) return false;
  const int i = polyline.getClosestSegment(point);
  return i >= 0 && relocate(polyline, i, distanceWithin(*polyline.getSegmentAt(i), point));
} catch (...) {
  return false;
}

int RDwgPolylineProxy::getSegmentAtDistance(const RPolyline& polyline, double distance) {
  const int count = polyline.countSegments();
  double sum = 0;
  for (int i = 0; i < count; ++i)
    if (distance < (sum += polyline.getSegmentsLength(i, i + 1))) return i;
  return count - 1;
}

QList<RVector> RDwgPolylineProxy::getCornerPoints(const RPolyline& polyline, double minAngle,
                                                  double maxAngle) try {
  const QList<QSharedPointer<RShape>> segments = polyline.getExploded();
  const int count = segments.size();
  QList<RVector> corners;
  for (int i = 0; i < (polyline.isGeometricallyClosed() ? count : count - 1); ++i) {
    const double turn = std::fabs(turnBetween(*segments[i], *segments[(i + 1) % count]));
    if (turn >= minAngle && turn <= maxAngle) corners.append(segments[i]->getEndPoint());
  }
  return corners;
} catch (...) {
  return {};
}

double RDwgPolylineProxy::getArea(const RPolyline& polyline, double segmentLength) try {
  if (polyline.isEmpty()) return 0;
  // Seen from the first vertex, so that outlines far from the origin keep their digits.
  const RVector origin = polyline.getStartPoint();
  RVector last;
  double doubled = 0;
  const auto advance = [&](const RVector& point) {
    const RVector next = point - origin;
    doubled += last.x * next.y - next.x * last.y;
    last = next;
  };
  for (int i = 0; i < polyline.countSegments(); ++i) {
    if (!RPolyline::isStraight(polyline.getBulgeAt(i))) {
      const QSharedPointer<RShape> segment = polyline.getSegmentAt(i);
      if (segment->getShapeType() == RShape::Arc)
        for (const RVector& p :
             static_cast<const RArc&>(*segment).approximateWithLines(segmentLength).getVertices())
          advance(p);
    }
    advance(polyline.getVertexAt((i + 1) % polyline.countVertices()));
  }
  return std::fabs(doubled) / 2;
} catch (...) {
  return 0;
}

RVector RDwgPolylineProxy::getPointInside(const RPolyline& polyline) try {
  if (!polyline.isGeometricallyClosed()) return RVector::invalid;
  // A vertical line in the widest gap between vertices meets none of them.
  std::vector<double> xs;
  for (int i = 0; i < polyline.countVertices(); ++i) xs.push_back(polyline.getVertexAt(i).x);
  if (polyline.hasArcSegments()) {
    const RBox box = polyline.getBoundingBox();
    xs.push_back(box.c1.x);
    xs.push_back(box.c2.x);
  }
  std::sort(xs.begin(), xs.end());
  double x = 0, widest = 0;
  for (size_t i = 1; i < xs.size(); ++i) {
    if (xs[i] - xs[i - 1] <= widest) continue;
    widest = xs[i] - xs[i - 1];
    x = (xs[i] + xs[i - 1]) / 2;
  }
  QList<RVector> crossings = RLine(x, 0, x, 1).getIntersectionPoints(polyline, false);
  if (crossings.size() < 2) return RVector::invalid;
  std::sort(crossings.begin(), crossings.end(),
            [](const RVector& a, const RVector& b) { return a.y < b.y; });
  return (crossings[0] + crossings[1]) * 0.5;
} catch (...) {
  return RVector::invalid;
}

QList<RPolyline> RDwgPolylineProxy::splitAtCorners(const RPolyline& polyline,
                                                   double tolerance) try {
  const RPolyline line = opened(polyline);
  const QList<QSharedPointer<RShape>> segments = line.getExploded();
  QList<RPolyline> parts;
  for (int i = 0; i < segments.size(); ++i) {
    if (i == 0 || std::fabs(turnBetween(*segments[i - 1], *segments[i])) > tolerance)
      parts.append(RPolyline());
    appendSegment(parts.last(), line, i);
  }
  return parts;
} catch (...) {
  return {};
}
