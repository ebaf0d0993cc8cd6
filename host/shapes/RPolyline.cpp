/*
 * Keeps a path as vertices with optional bulges and widths, and answers geometric questions by
 * building a line or an arc for a segment on demand. The bulge and width arrays are either empty
 * or cover each vertex, so code that adds or removes vertices has to change them together. Other
 * shapes are first turned into polylines and then joined on vertex by vertex. Transforms work on
 * the vertices directly, but rebuild the path from its transformed segments when an arc becomes an
 * ellipse. Trimming, outlines and similar work go to one shared proxy object.
 */
#include "host/shapes/RPolyline.h"

#include <algorithm>
#include <limits>

#include "host/core/ROwnedProxy.h"
#include "host/shapes/RArc.h"
#include "host/shapes/REllipse.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RMath.h"
#include "host/shapes/RSpline.h"

namespace {

constexpr double kGap = 1e-6;  // a wider one between appended shapes is bridged by a line
// Shared by all polylines. The forwarding methods look it up on each call, so it can be replaced
// while polylines exist.
ROwnedProxy<RPolylineProxy> proxy;

// Replaces a curve by arcs, each through three of its points.
template <class PointAt>
void appendCurve(RPolyline& polyline, PointAt pointAt, double from, double to, int pieces) {
  // Pieces are equal in parameter, not in length: from 0 to 1 in 16 pieces the step is 1/16 and
  // the first middle lies at 1/32.
  const double step = (to - from) / pieces;
  RVector start = pointAt(from);
  for (int i = 0; i < pieces; ++i) {
    const RVector middle = pointAt(from + (i + 0.5) * step), end = pointAt(from + (i + 1) * step);
    // The chords turn by half the arc's sweep, wherever on it the middle point lies.
    const double turn =
        RMath::getAngleDifference180(start.getAngleTo(middle), middle.getAngleTo(end));
    // A bulge is the tangent of a quarter of the sweep, and turn is half the sweep. On a quarter
    // circle the chords turn by 45 degrees, which gives tan(22.5 degrees) = 0.414.
    polyline.appendVertex(start, std::tan(turn / 2));
    start = end;
  }
  // The last point starts no piece, so it goes in without a bulge.
  polyline.appendVertex(start);
}

// A closed shape gets its way back spelled out as a final vertex, since appendShape copies
// vertices, bulges and widths but not the closed flag.
RPolyline toPolyline(const RShape& shape) {
  RPolyline polyline;
  switch (shape.getShapeType()) {
    case RShape::Polyline: {
      polyline = static_cast<const RPolyline&>(shape);
      if (polyline.isClosed() && !polyline.isEmpty()) {
        // The last vertex already holds the bulge and widths of the closing segment. Repeating the
        // start gives that segment an explicit end: a closed triangle becomes four vertices with
        // three segments.
        polyline.setClosed(false);
        polyline.appendVertex(polyline.getStartPoint());
      }
      break;
    }
    case RShape::Circle:
    case RShape::Arc: {
      RArc arc;
      if (shape.getShapeType() == RShape::Arc) {
        arc = static_cast<const RArc&>(shape);
      } else {
        const RCircle& circle = static_cast<const RCircle&>(shape);
        arc = RArc(circle.getCenter(), circle.getRadius(), 0, 0);
      }
      const bool full = arc.isFullCircle();  // its bulge would be endless
      // The divisor is 4 for one arc and 8 when two share the sweep. A full turn of 2 pi gives
      // tan(pi / 4) = 1 for each half.
      const double bulge = std::tan(arc.getSweep() / (full ? 8 : 4));
      polyline.appendVertex(arc.getStartPoint(), bulge);
      if (full) polyline.appendVertex(arc.getMiddlePoint(), bulge);
      polyline.appendVertex(arc.getEndPoint());
      break;
    }
    case RShape::Ellipse: {
      const REllipse& ellipse = static_cast<const REllipse&>(shape);
      const double start = ellipse.getStartParam(), sweep = ellipse.getSweep();
      // Ten pieces per radian of parameter, but at least four: a full ellipse gets 63. A negative
      // sweep makes the step negative and so keeps its direction.
      appendCurve(
          polyline, [&](double t) { return ellipse.getPointAt(t); }, start, start + sweep,
          std::max(4, int(std::ceil(std::fabs(sweep) * 10))));
      break;
    }
    case RShape::Spline:
      for (const RSpline& segment : static_cast<const RSpline&>(shape).getBezierSegments()) {
        // The next segment adds the shared point again, this time with its own bulge. Two segments
        // thus give 33 vertices, not 34.
        if (!polyline.isEmpty()) polyline.removeLastVertex();
        appendCurve(
            polyline, [&](double t) { return segment.getPointAt(t); }, 0, 1, 16);
      }
      break;
    default:
      polyline.appendVertex(shape.getStartPoint());
      polyline.appendVertex(shape.getEndPoint());
  }
  return polyline;
}

// Twice the area between the segment, the origin's rays to its ends, and its arc.
double doubleArea(const RVector& a, const RVector& b, double bulge) {
  // The cross product is positive when the way from a to b runs counter-clockwise around the
  // origin.
  double area = a.x * b.y - a.y * b.x;
  if (!RPolyline::isStraight(bulge)) {
    const double angle = 4 * std::atan(bulge);
    // With bulge 1 and a chord of 2 the angle is pi and the radius 1, so pi is added, twice the
    // area of the half disc. The angle keeps the sign of the bulge, so a clockwise arc subtracts.
    const double radius = (b - a).getMagnitude2D() / (2 * std::sin(std::fabs(angle) / 2));
    area += radius * radius * (angle - std::sin(angle));
  }
  return area;
}

}  // namespace

void RPolyline::setPolylineProxy(RPolylineProxy* newProxy) { proxy.set(newProxy); }

RPolyline::RPolyline(const QList<RVector>& vertices, bool closed)
    : vertices_(vertices.begin(), vertices.end()), closed_(closed) {}

// Tiny bulges count as straight because the arc formulas divide by the sine of half the sweep,
// which goes to 0 with the bulge.
bool RPolyline::isStraight(double bulge) { return std::fabs(bulge) <= KV::PointTolerance; }

void RPolyline::appendVertex(const RVector& vertex, double bulge, double startWidth,
                             double endWidth) {
  vertices_.push_back(vertex);
  const int index = countVertices() - 1;
  // The vertex has to be stored first, as the setters size their arrays by the vertex count. Once
  // an array exists, each new vertex gets an entry, even a zero one.
  if (!bulges_.empty() || bulge != 0) setBulgeAt(index, bulge);
  if (!widths_.empty() || startWidth != 0 || endWidth != 0) {
    setStartWidthAt(index, startWidth);
    setEndWidthAt(index, endWidth);
  }
}

void RPolyline::removeFirstVertex() { removeVerticesBefore(1); }
// With one vertex left the index is -1 and the polyline becomes empty. The new last vertex keeps
// its bulge, which toLogicallyClosed relies on.
void RPolyline::removeLastVertex() { removeVerticesAfter(countVertices() - 2); }

void RPolyline::removeVerticesBefore(int index) {
  index = std::min(index, countVertices());
  if (index <= 0) return;
  vertices_.erase(vertices_.begin(), vertices_.begin() + index);
  if (!bulges_.empty()) bulges_.erase(bulges_.begin(), bulges_.begin() + index);
  if (!widths_.empty()) widths_.erase(widths_.begin(), widths_.begin() + 2 * index);
}

void RPolyline::removeVerticesAfter(int index) {
  // Index 2 keeps three vertices and, where there are widths, six width entries. A negative index
  // keeps none.
  const size_t count = std::max(0, index + 1);
  if (count >= vertices_.size()) return;
  vertices_.resize(count);
  if (!bulges_.empty()) bulges_.resize(count);
  if (!widths_.empty()) widths_.resize(2 * count);
}

QList<RVector> RPolyline::getVertices() const { return {vertices_.begin(), vertices_.end()}; }

RVector RPolyline::getVertexAt(int index) const {
  return index >= 0 && index < countVertices() ? vertices_[index] : RVector::invalid;
}
double RPolyline::getBulgeAt(int index) const {
  // Checked against the bulge array, not the vertices, so an empty array reads as straight
  // segments.
  return index >= 0 && size_t(index) < bulges_.size() ? bulges_[index] : 0;
}
double RPolyline::getStartWidthAt(int index) const {
  return index >= 0 && size_t(index) < widths_.size() / 2 ? widths_[2 * index] : 0;
}
double RPolyline::getEndWidthAt(int index) const {
  return index >= 0 && size_t(index) < widths_.size() / 2 ? widths_[2 * index + 1] : 0;
}

void RPolyline::setBulgeAt(int index, double bulge) {
  // Creates the missing entries as zeros on first use. After that, at() throws for an index
  // without a vertex.
  bulges_.resize(vertices_.size());
  bulges_.at(index) = bulge;
}
void RPolyline::setStartWidthAt(int index, double width) {
  // The two widths of vertex 3 are at 6 and 7. Setting one on a polyline without widths creates
  // both, the other as 0.
  widths_.resize(2 * vertices_.size());
  widths_.at(2 * index) = width;
}
void RPolyline::setEndWidthAt(int index, double width) {
  widths_.resize(2 * vertices_.size());
  widths_.at(2 * index + 1) = width;
}

bool RPolyline::hasWidths() const {
  // The array may exist and hold only zeros, so the values decide.
  return std::any_of(widths_.begin(), widths_.end(), [](double width) { return width > 0; });
}

bool RPolyline::hasArcSegments() const {
  // Runs over segments, so a bulge at the last vertex of an open polyline doesn't count.
  for (int i = 0; i < countSegments(); ++i) {
    if (isArcAt(i)) return true;
  }
  return false;
}

bool RPolyline::isGeometricallyClosed(double tolerance) const {
  return closed_ ||
         (countVertices() > 1 && vertices_.front().equalsFuzzy(vertices_.back(), tolerance));
}

void RPolyline::toLogicallyClosed(double tolerance) {
  if (closed_ || !isGeometricallyClosed(tolerance)) return;
  // The vertex before it now leads back to the first one with its own bulge, so the closing
  // segment keeps its form.
  removeLastVertex();
  closed_ = true;
}

void RPolyline::normalize(double tolerance) {
  RPolyline result;
  for (int i = 0; i < countVertices(); ++i) {
    const bool isLast = i == countVertices() - 1;
    // A vertex goes when the segment starting there has no length, so A, A, B keeps the second A,
    // with the bulge and widths of the segment that really leaves it. The last vertex of an open
    // polyline starts no segment and stays.
    const bool hasLength =
        isLast ? !closed_ || i == 0 || !vertices_[i].equalsFuzzy(vertices_[0], tolerance)
               : !vertices_[i].equalsFuzzy(vertices_[i + 1], tolerance);
    if (hasLength) {
      result.appendVertex(vertices_[i], getBulgeAt(i), getStartWidthAt(i), getEndWidthAt(i));
    }
  }
  result.closed_ = closed_;
  *this = result;
}

int RPolyline::countSegments() const {
  // Three vertices give two segments, or three when closed. A single vertex has none, even when
  // closed.
  return closed_ && countVertices() > 1 ? countVertices() : std::max(0, countVertices() - 1);
}

QSharedPointer<RShape> RPolyline::getSegmentAt(int index) const {
  if (index < 0 || index >= countSegments()) return {};
  const RVector& start = vertices_[index];
  const RVector& end = vertices_[(index + 1) % countVertices()];
  // A chord without length defines no circle, so coinciding ends give a line whatever the bulge.
  if (isArcAt(index) && !start.equalsFuzzy(end)) {
    return QSharedPointer<RShape>(new RArc(RArc::createFrom2PBulge(start, end, getBulgeAt(index))));
  }
  return QSharedPointer<RShape>(new RLine(start, end));
}

QList<QSharedPointer<RShape>> RPolyline::getExploded() const {
  QList<QSharedPointer<RShape>> segments;
  segments.reserve(countSegments());
  for (int i = 0; i < countSegments(); ++i) segments.append(getSegmentAt(i));
  return segments;
}

int RPolyline::getClosestSegment(const RVector& point) const {
  int closest = -1;
  double distance = std::numeric_limits<double>::infinity();
  for (int i = 0; i < countSegments(); ++i) {
    const double d = getSegmentAt(i)->getDistanceTo(point);
    // Of equally distant segments the first one wins.
    if (d < distance) {
      distance = d;
      closest = i;
    }
  }
  return closest;
}

double RPolyline::getSegmentsLength(int from, int to) const {
  double length = 0;
  for (int i = std::max(0, from); i < std::min(to, countSegments()); ++i) {
    const double chord = (vertices_[(i + 1) % countVertices()] - vertices_[i]).getMagnitude();
    const double angle = 4 * std::atan(std::fabs(getBulgeAt(i)));
    // Radius times sweep, with the radius taken from the chord. Bulge 1 over a chord of 2 gives 2
    // * pi / 2 / 1 = pi, half a circle of radius 1.
    length += isArcAt(i) ? chord * angle / 2 / std::sin(angle / 2) : chord;
  }
  return length;
}

void RPolyline::appendShape(const RShape& shape) {
  // This is a separate copy, so a polyline can be appended to itself.
  const RPolyline more = toPolyline(shape);
  if (!isEmpty() && !more.isEmpty() && vertices_.back().equalsFuzzy(more.vertices_.front(), kGap)) {
    // The first vertex of the new shape takes the place of the old end, because it carries the
    // bulge and widths of the segment that goes on.
    removeLastVertex();
  }
  for (int i = 0; i < more.countVertices(); ++i) {
    appendVertex(more.vertices_[i], more.getBulgeAt(i), more.getStartWidthAt(i),
                 more.getEndWidthAt(i));
  }
}

bool RPolyline::contains(const RVector& point, bool borderIsInside, double tolerance) const {
  if (isEmpty()) return false;
  // Points near the border are settled here, before rounding could sway the crossing count.
  if (getDistanceTo(point) <= tolerance) return borderIsInside;
  // A ray to the right crosses the border an odd number of times from inside.
  bool inside = false;
  const auto cross = [&](double fromY, double toY, double x) {
    // A vertex level with the point counts as not above it. Two edges that pass through the ray
    // there are thus counted once, not twice.
    if ((fromY > point.y) != (toY > point.y) && point.x < x) inside = !inside;
  };
  for (int i = 0; i < countVertices(); ++i) {
    RVector a = vertices_[i], b = vertices_[(i + 1) % countVertices()];
    if (i >= countSegments() || !isArcAt(i)) {
      // A level edge divides by 0 here, but cross finds both its ends on the same side and ignores
      // the x.
      cross(a.y, b.y, a.x + (point.y - a.y) * (b.x - a.x) / (b.y - a.y));
      continue;
    }
    // An arc is cut at its highest and lowest points into parts that lie right and left of them.
    if (getBulgeAt(i) < 0) std::swap(a, b);
    // Direction doesn't matter for counting, so a clockwise arc is handled as the
    // counter-clockwise one between swapped ends.
    const RArc arc = RArc::createFrom2PBulge(a, b, std::fabs(getBulgeAt(i)));
    const RVector center = arc.getCenter();
    const double radius = arc.getRadius(), up = point.y - center.y;
    const double across = std::sqrt(std::max(0.0, radius * radius - up * up));
    // The quarter turn puts the highest and lowest points at multiples of pi; even parts lie right
    // of the center, odd ones left. A half circle from (1, 0) over (0, 1) to (-1, 0) runs from pi
    // / 2 to 3 pi / 2, so it has parts 0 and 1. Seen from (0, 0.5) they cross at x = 0.87 and
    // -0.87. Only the first is to the right, so the point is inside.
    const double start = (a - center).getAngle() + RMath::Pi / 2;
    const double end = start + 4 * std::atan(std::fabs(getBulgeAt(i)));
    const int last = int(end / RMath::Pi);
    for (int part = int(start / RMath::Pi); part <= last; ++part) {
      const double side = part % 2 == 0 ? 1 : -1;
      // The last part ends at the height of the vertex itself, not a computed one, so the
      // neighbouring edge joins without a gap.
      const double partEnd = part == last ? b.y : center.y + side * radius;
      cross(a.y, partEnd, center.x + side * across);
      a.y = partEnd;
    }
  }
  return inside;
}

KV::Orientation RPolyline::getOrientation(bool implicitlyClosed) const {
  if (isEmpty()) return KV::UnknownOrientation;
  if (!implicitlyClosed) {
    // Boundaries of real drawings close with small gaps.
    const RBox box = getBoundingBox();
    // An outline 100 wide and 50 high may have a gap of 0.1.
    const double gap = 1e-3 * std::max(box.getWidth(), box.getHeight());
    if (!isGeometricallyClosed(std::max(gap, KV::PointTolerance))) return KV::UnknownOrientation;
  }
  double area = 0;
  for (int i = 0; i < countVertices(); ++i) {
    // Near the first vertex, so that far away outlines keep their digits.
    const RVector& origin = vertices_[0];
    area += doubleArea(vertices_[i] - origin, vertices_[(i + 1) % countVertices()] - origin,
                       getBulgeAt(i));
  }
  // An area of exactly 0, as from a single vertex, is reported as counter-clockwise.
  return area < 0 ? KV::Clockwise : KV::CounterClockwise;
}

RBox RPolyline::getBoundingBox() const {
  RBox box;
  for (const RVector& vertex : vertices_) box.growToInclude(vertex);
  // Straight segments stay within the box of their ends, but an arc can reach beyond its two
  // vertices.
  if (!bulges_.empty()) {
    for (int i = 0; i < countSegments(); ++i) {
      if (isArcAt(i)) box.growToInclude(getSegmentAt(i)->getBoundingBox());
    }
  }
  return box;
}

double RPolyline::getLength() const { return getSegmentsLength(0, countSegments()); }

RVector RPolyline::getMiddlePoint() const {
  const QList<RVector> points =
      getPointsWithDistanceToEnd(getLength() / 2, KV::FromStart | KV::AlongPolyline);
  // Without segments there are no points, so even a single vertex has no valid middle.
  return points.value(0, RVector::invalid);
}

double RPolyline::getDirection1() const {
  const auto segment = getFirstSegment();
  return segment ? segment->getDirection1() : 0;
}

double RPolyline::getDirection2() const {
  // On a closed polyline this is the segment back to the first vertex. Without segments the index
  // is -1 and the pointer null.
  const auto segment = getSegmentAt(countSegments() - 1);
  return segment ? segment->getDirection2() : 0;
}

RVector RPolyline::getClosestPointOnShape(const RVector& point, bool limited,
                                          double strictRange) const {
  // A single vertex has no segment to search, so it is the answer itself.
  RVector closest = countVertices() == 1 ? vertices_[0] : RVector::invalid;
  double distance = std::numeric_limits<double>::infinity();
  for (int i = 0; i < countSegments(); ++i) {
    const RVector candidate = getSegmentAt(i)->getClosestPointOnShape(point, limited, strictRange);
    const double d = (point - candidate).getMagnitude2D();
    if (candidate.valid && d < distance) {
      distance = d;
      closest = candidate;
    }
  }
  return closest;
}

QList<RVector> RPolyline::getPointsWithDistanceToEnd(double distance, int from) const {
  QList<RVector> points;
  if (!(from & KV::AlongPolyline)) {
    // Without the flag the distance is measured on each segment separately, so one call can return
    // points from several.
    for (const auto& segment : getExploded()) {
      points += segment->getPointsWithDistanceToEnd(distance, from);
    }
    return points;
  }
  const auto addPoint = [&](double left) {
    for (int i = 0; i < countSegments(); ++i) {
      const double length = getSegmentsLength(i, i + 1);
      // With segments of length 3 and 4, a distance of 5 leaves 2 for the second. The last segment
      // also takes a distance beyond the whole length.
      if (left <= length || i == countSegments() - 1) {
        points += getSegmentAt(i)->getPointsWithDistanceToEnd(left, KV::FromStart);
        return;
      }
      left -= length;
    }
  };
  if (from & KV::FromStart) addPoint(distance);
  if (from & KV::FromEnd) addPoint(getLength() - distance);
  return points;
}

bool RPolyline::reverse() {
  const int count = countVertices();
  RPolyline result;
  result.reserve(count);
  for (int i = 0; i < count; ++i) {
    // A closed one keeps its start. The segment from here on is the one that led here.
    const int vertex = closed_ ? (count - i) % count : count - 1 - i;
    // Open vertices 0, 1, 2 become 2, 1, 0 with the data of segments 1, 0 and 2, where the last is
    // no real segment. Closed ones become 0, 2, 1 with segments 2, 1, 0. Walked backwards, an arc
    // turns the other way and its start and end widths trade places.
    const int segment = (vertex + count - 1) % count;
    result.appendVertex(vertices_[vertex], -getBulgeAt(segment), getEndWidthAt(segment),
                        getStartWidthAt(segment));
  }
  result.closed_ = closed_;
  *this = std::move(result);
  return true;
}

void RPolyline::move(const RVector& offset) {
  for (RVector& vertex : vertices_) vertex += offset;
}

void RPolyline::rotate(double angle, const RVector& center) {
  for (RVector& vertex : vertices_) vertex.rotate(angle, center);
}

void RPolyline::scale(const RVector& factors, const RVector& center) {
  for (RVector& vertex : vertices_) vertex.scale(factors, center);
  // One negative factor mirrors the shape, so arcs turn the other way. Two amount to a half turn
  // and leave the bulges alone.
  if (factors.x * factors.y < 0) {
    for (double& bulge : bulges_) bulge = -bulge;
  }
  for (double& width : widths_) width *= std::fabs(factors.x);
}

void RPolyline::mirror(const RLine& axis) {
  for (RVector& vertex : vertices_) vertex.mirror(axis);
  for (double& bulge : bulges_) bulge = -bulge;
}

QSharedPointer<RShape> RPolyline::getTransformed(const QTransform& transform) const {
  auto* result = new RPolyline;
  // Owns the result from here on, so the early return below frees it.
  const QSharedPointer<RShape> shared(result);
  // The determinant is the factor for areas, its root the one for lengths: doubling both axes
  // gives 4 and 2. A negative one means a mirrored image.
  const double determinant = transform.determinant(), scale = std::sqrt(std::fabs(determinant));
  result->reserve(countVertices());
  for (int i = 0; i < countVertices(); ++i) {
    if (isArcAt(i) && i < countSegments()) {
      const auto arc = getSegmentAt(i)->getTransformed(transform);
      // A bulge can't describe an ellipse, so one such arc is enough to have the entire polyline
      // rebuilt.
      if (arc->getShapeType() == Ellipse) return getBent(transform);
    }
    result->appendVertex(vertices_[i].getTransformed2D(transform),
                         determinant < 0 ? -getBulgeAt(i) : getBulgeAt(i),
                         getStartWidthAt(i) * scale, getEndWidthAt(i) * scale);
  }
  result->closed_ = closed_;
  return shared;
}

QSharedPointer<RShape> RPolyline::getBent(const QTransform& transform) const {
  auto* result = new RPolyline;
  for (const auto& segment : getExploded()) {
    result->appendShape(*segment->getTransformed(transform));
  }
  // The closing segment has ended at the first vertex again. That repeated vertex goes, and the
  // closed flag takes over its role.
  if (closed_) result->removeLastVertex();
  result->closed_ = closed_;
  return QSharedPointer<RShape>(result);
}

bool RPolyline::trimStartPoint(const RVector& trimPoint, const RVector& clickPoint, bool extend) {
  // The proxy gets the polyline itself and changes it in place; its answer is passed on.
  return proxy.get() && proxy.get()->trimStartPoint(*this, trimPoint, clickPoint, extend);
}
bool RPolyline::trimEndPoint(const RVector& trimPoint, const RVector& clickPoint, bool extend) {
  return proxy.get() && proxy.get()->trimEndPoint(*this, trimPoint, clickPoint, extend);
}
bool RPolyline::trimStartPoint(double distance) {
  return proxy.get() && proxy.get()->trimStartPoint(*this, distance);
}
bool RPolyline::trimEndPoint(double distance) {
  return proxy.get() && proxy.get()->trimEndPoint(*this, distance);
}
KV::Ending RPolyline::getTrimEnd(const RVector& trimPoint, const RVector& clickPoint) const {
  // EndingNone also stands for a missing proxy, so it doesn't prove that the points were examined.
  return proxy.get() ? proxy.get()->getTrimEnd(*this, trimPoint, clickPoint) : KV::EndingNone;
}
bool RPolyline::relocateStartPoint(double distance) {
  return proxy.get() && proxy.get()->relocateStartPoint(*this, distance);
}
bool RPolyline::relocateStartPoint(const RVector& point) {
  return proxy.get() && proxy.get()->relocateStartPoint(*this, point);
}
int RPolyline::getSegmentAtDistance(double distance) const {
  return proxy.get() ? proxy.get()->getSegmentAtDistance(*this, distance) : -1;
}
QList<RPolyline> RPolyline::getOutline() const {
  return proxy.get() ? proxy.get()->getOutline(*this) : QList<RPolyline>();
}
QList<RVector> RPolyline::getCornerPoints(double minAngle, double maxAngle) const {
  return proxy.get() ? proxy.get()->getCornerPoints(*this, minAngle, maxAngle) : QList<RVector>();
}
double RPolyline::getArea(double segmentLength) const {
  return proxy.get() ? proxy.get()->getArea(*this, segmentLength) : 0;
}
RVector RPolyline::getPointInside() const {
  // Without a proxy the point is invalid, so check it before using its coordinates.
  return proxy.get() ? proxy.get()->getPointInside(*this) : RVector::invalid;
}
QList<RPolyline> RPolyline::splitAtCorners(double tolerance) const {
  return proxy.get() ? proxy.get()->splitAtCorners(*this, tolerance) : QList<RPolyline>();
}
