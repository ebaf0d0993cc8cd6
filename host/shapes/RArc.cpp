/*
 * Geometry of circles and arcs: making them from points, bulges or tangents, measuring, trimming
 * and transforming them. An arc is a centre, a radius, two angles in radians and a flag for
 * clockwise. Most arc methods go through getSweep, the signed angle from start to end, so the
 * direction is settled in one place. Equal angles stand for a full circle, which many methods have
 * to treat on its own. Transforms that don't keep circles round are passed on to REllipse.
 */
#include "host/shapes/RArc.h"

#include <algorithm>

#include "host/shapes/REllipse.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RPolyline.h"

namespace {

// Whether a transform keeps circles round, and by how much it makes them larger.
bool isSimilarity(const QTransform& t, double& scale) {
  // The rows of the matrix are the images of the two axes; this is the length of the first.
  scale = std::hypot(t.m11(), t.m12());
  // The second image must be as long as the first and at right angles to it. The tolerances grow
  // with the scale, so tiny and huge transforms are judged alike.
  return t.isAffine() && scale > 0 &&
         std::fabs(std::hypot(t.m21(), t.m22()) - scale) < 1e-9 * scale &&
         std::fabs(t.m11() * t.m21() + t.m12() * t.m22()) < 1e-9 * scale * scale;
}

}  // namespace

RCircle RCircle::createFrom3Points(const RVector& a, const RVector& b, const RVector& c) {
  const RVector ab = b - a, ac = c - a;
  const double d = 2 * (ab.x * ac.y - ab.y * ac.x);
  const double abSquare = ab.x * ab.x + ab.y * ab.y, acSquare = ac.x * ac.x + ac.y * ac.y;
  // d is twice the cross product and vanishes for points on a line or points that coincide. The
  // limit is relative to the distances, so the size of the drawing doesn't matter.
  if (std::fabs(d) <= 1e-12 * std::max(abSquare, acSquare)) return {RVector::invalid, 0};
  // Worked out relative to a, which keeps precision far from the origin. For (0,0), (2,0) and
  // (0,2), d is 8 and the centre (1,1).
  const RVector toCenter((ac.y * abSquare - ab.y * acSquare) / d,
                         (ab.x * acSquare - ac.x * abSquare) / d);
  return {a + toCenter, toCenter.getMagnitude2D()};
}

RBox RCircle::getBoundingBox() const {
  const RVector r(radius_, radius_);
  return {center_ - r, center_ + r};
}

RVector RCircle::getClosestPointOnShape(const RVector& point, bool, double strictRange) const {
  const RVector closest = center_ + RVector::createPolar(radius_, center_.getAngleTo(point));
  return (point - closest).getMagnitude2D() <= strictRange ? closest : RVector::invalid;
}

// A circle has no ends to measure from.
QList<RVector> RCircle::getPointsWithDistanceToEnd(double, int) const { return {}; }

void RCircle::rotate(double angle, const RVector& center) { center_.rotate(angle, center); }

void RCircle::scale(const RVector& factors, const RVector& center) {
  center_.scale(factors, center);
  // Only the x factor counts, so both factors should have the same size. A sign has no effect on a
  // radius.
  radius_ *= std::fabs(factors.x);
}

void RCircle::mirror(const RLine& axis) { center_.mirror(axis); }

QSharedPointer<RShape> RCircle::getTransformed(const QTransform& transform) const {
  double scale;
  if (isSimilarity(transform, scale)) {
    return QSharedPointer<RShape>(
        new RCircle(center_.getTransformed2D(transform), radius_ * scale));
  }
  // As an ellipse with equal axes and a full turn, which can take on any shape the transform gives
  // it.
  return REllipse(center_, RVector(radius_, 0), 1, 0, RMath::TwoPi, false)
      .getTransformed(transform);
}

RArc RArc::createFrom3Points(const RVector& start, const RVector& onArc, const RVector& end) {
  const RCircle circle = RCircle::createFrom3Points(start, onArc, end);
  const RVector a = onArc - start, b = end - onArc;
  const RVector& center = circle.getCenter();
  // The last argument makes the arc clockwise if the way over the middle point turns right. From
  // (1,0) over (0,1) to (-1,0) the cross product is 2, so it runs counter-clockwise.
  const RArc arc(center, circle.getRadius(), center.getAngleTo(start), center.getAngleTo(end),
                 a.x * b.y - a.y * b.x < 0);
  // An arc too flat for its angles to differ would be taken for a full circle.
  return arc.isFullCircle() ? RArc(RVector::invalid, 0, 0, 0) : arc;
}

RArc RArc::createFrom2PBulge(const RVector& start, const RVector& end, double bulge) {
  const RVector chord = end - start;
  // The bulge is the tangent of a quarter of the sweep and must not be 0. With 1, a half circle,
  // the centre is in the middle of the chord; a chord of 2 then gives radius 1.
  const double toCenter = (1 - bulge * bulge) / (4 * bulge);  // in chords, to the left
  const RVector center = (start + end) * 0.5 + RVector(-chord.y, chord.x) * toCenter;
  const double radius = chord.getMagnitude2D() * (1 + bulge * bulge) / (4 * std::fabs(bulge));
  return {center, radius, center.getAngleTo(start), center.getAngleTo(end), bulge < 0};
}

QList<RArc> RArc::createBiarc(const RVector& start, double startDirection, const RVector& end,
                              double endDirection, bool reversed) {
  const RVector t1 = RVector::createPolar(1, startDirection);
  const RVector t2 = RVector::createPolar(1, endDirection);
  const RVector v(end.x - start.x, end.y - start.y), t = t1 + t2;
  const double vv = RVector::getDotProduct(v, v), vt = RVector::getDotProduct(v, t);
  if (vv == 0) return {};

  // The join lies the same way d along both tangents.
  const double a = 2 * (1 - RVector::getDotProduct(t1, t2));
  RVector join;
  if (a > 1e-12) {
    const double root = std::sqrt(vt * vt + a * vv);
    const double d = (reversed ? -vt - root : -vt + root) / a;
    // From (0,0) heading along x to (2,2) heading along y, d is about 0.83 and the join
    // (1.41,0.59), in the middle of a quarter circle of radius 2.
    join = (start + end + (t1 - t2) * d) * 0.5;
  } else {
    join = (start + end) * 0.5;  // parallel tangents: the middle, two arcs of the same size
  }
  const auto arc = [](const RVector& from, const RVector& to, double turn) {
    // A straight half becomes an arc too flat to tell from one, a full turn one that isn't endless.
    const double bulge = std::min(std::max(std::tan(turn / 2), -1e3), 1e3);
    return createFrom2PBulge(from, to, std::fabs(bulge) < 1e-8 ? 1e-8 : bulge);
  };
  const double turn1 = RMath::getAngleDifference180(startDirection, start.getAngleTo(join));
  const double turn2 = RMath::getAngleDifference180(join.getAngleTo(end), endDirection);
  // Both halves would be straight, so there are no arcs to return.
  if (std::fabs(turn1) < 1e-9 && std::fabs(turn2) < 1e-9) return {};
  return {arc(start, join, turn1), arc(join, end, turn2)};
}

bool RArc::isValid() const {
  return center_.valid && radius_ > 0 && std::isfinite(radius_) && std::isfinite(startAngle_) &&
         std::isfinite(endAngle_);
}

bool RArc::isFullCircle(double tolerance) const {
  return std::fabs(RMath::getAngleDifference180(startAngle_, endAngle_)) < tolerance;
}

double RArc::getAngleLength(bool allowForZeroLength) const {
  // Measured in the direction of travel, so a clockwise arc is taken from its end to its start.
  const double length = reversed_ ? RMath::getAngleDifference(endAngle_, startAngle_)
                                  : RMath::getAngleDifference(startAngle_, endAngle_);
  if (!isFullCircle()) return length;
  // Angles of 0 and 2 pi are a full turn, equal ones may also mean an arc of no length. Only
  // callers that allow for it get 0.
  const bool isTurn = std::fabs(endAngle_ - startAngle_) > RMath::Pi;
  return allowForZeroLength && !isTurn ? 0 : RMath::TwoPi;
}

double RArc::getSweep() const { return reversed_ ? -getAngleLength() : getAngleLength(); }

void RArc::setSweep(double sweep) {
  reversed_ = sweep < 0;
  // A sweep of a full turn brings the end back to the start, which is read as a full circle again.
  endAngle_ = RMath::getNormalizedAngle(startAngle_ + sweep);
}

double RArc::getBulge() const { return std::tan(getSweep() / 4); }

RPolyline RArc::approximateWithLines(double segmentLength) const {
  constexpr double kMaxSegments = 10000;
  // Rounded up, so no piece is longer than asked: length 10 in pieces of 3 gives 4 segments and 5
  // vertices. Lengths of 0 or less ask for the maximum.
  const double wanted = segmentLength > 0 ? std::ceil(getLength() / segmentLength) : kMaxSegments;
  // Limited before the conversion, since a huge value wouldn't fit into an int.
  const int segments = wanted > 1 ? int(std::min(wanted, kMaxSegments)) : 1;
  RPolyline polyline;
  polyline.reserve(segments + 1);
  for (int i = 0; i <= segments; ++i) {
    polyline.appendVertex(getPointAtAngle(startAngle_ + getSweep() * i / segments));
  }
  return polyline;
}

RBox RArc::getBoundingBox() const {
  // The ends alone aren't enough: an arc reaches furthest where it crosses an axis direction, so
  // those of the four points that lie on it are added.
  RBox box(getStartPoint(), getEndPoint());
  for (int quarter = 0; quarter < 4; ++quarter) {
    const double angle = quarter * RMath::Pi / 2;
    if (isFullCircle() || RMath::isAngleBetween(angle, startAngle_, endAngle_, reversed_)) {
      box.growToInclude(getPointAtAngle(angle));
    }
  }
  return box;
}

RVector RArc::getMiddlePoint() const { return getPointAtAngle(startAngle_ + getSweep() / 2); }

double RArc::getDirection1() const {
  // The tangent is at right angles to the radius, on the side the arc travels to.
  return RMath::getNormalizedAngle(startAngle_ + (reversed_ ? -RMath::Pi : RMath::Pi) / 2);
}

double RArc::getDirection2() const {
  // Looks back into the arc from its end. Counter-clockwise from 0 to pi / 2 it is 0, though the
  // arc arrives there heading for pi.
  return RMath::getNormalizedAngle(endAngle_ - (reversed_ ? -RMath::Pi : RMath::Pi) / 2);
}

RVector RArc::getClosestPointOnShape(const RVector& point, bool limited, double strictRange) const {
  const double angle = center_.getAngleTo(point);
  RVector closest = getPointAtAngle(angle);
  if (limited && !isFullCircle() &&
      !RMath::isAngleBetween(angle, startAngle_, endAngle_, reversed_)) {
    // Beyond the ends of the arc the nearest point is one of the ends.
    closest = point.getClosest({getStartPoint(), getEndPoint()});
  }
  return (point - closest).getMagnitude2D() <= strictRange ? closest : RVector::invalid;
}

QList<RVector> RArc::getPointsWithDistanceToEnd(double distance, int from) const {
  if (radius_ <= 0) return {};
  // Distances are measured along the arc, so dividing by the radius gives the angle. Positive ones
  // lead into the arc from either end.
  const double turn = (reversed_ ? -distance : distance) / radius_;
  QList<RVector> points;
  if (from & KV::FromStart) points.append(getPointAtAngle(startAngle_ + turn));
  if (from & KV::FromEnd) points.append(getPointAtAngle(endAngle_ - turn));
  return points;
}

bool RArc::trimStartPoint(const RVector& trimPoint, const RVector&, bool) {
  // Only the direction of the point from the centre counts; it needn't lie on the arc.
  startAngle_ = center_.getAngleTo(trimPoint);
  return true;
}

bool RArc::trimEndPoint(const RVector& trimPoint, const RVector&, bool) {
  endAngle_ = center_.getAngleTo(trimPoint);
  return true;
}

bool RArc::trimStartPoint(double distance) {
  if (radius_ <= 0) return false;
  startAngle_ =
      RMath::getNormalizedAngle(startAngle_ + (reversed_ ? -distance : distance) / radius_);
  return true;
}

bool RArc::trimEndPoint(double distance) {
  if (radius_ <= 0) return false;
  // The distance is measured from the start here as well: radius 2, start 0 and distance 2 put the
  // end at 1 radian.
  endAngle_ = RMath::getNormalizedAngle(startAngle_ + (reversed_ ? -distance : distance) / radius_);
  return true;
}

KV::Ending RArc::getTrimEnd(const RVector& trimPoint, const RVector& clickPoint) const {
  const auto way = [this](const RVector& point) {
    const double angle = center_.getAngleTo(point);
    return reversed_ ? RMath::getAngleDifference(angle, startAngle_)
                     : RMath::getAngleDifference(startAngle_, angle);
  };
  // The clicked part stays. With the start at 0, a trim point at 2 and a click at 1, the click
  // comes first and the end is trimmed.
  return way(clickPoint) < way(trimPoint) ? KV::EndingEnd : KV::EndingStart;
}

bool RArc::reverse() {
  std::swap(startAngle_, endAngle_);
  // Needed along with the swap: otherwise the arc would become the rest of its circle.
  reversed_ = !reversed_;
  return true;
}

void RArc::rotate(double angle, const RVector& center) {
  center_.rotate(angle, center);
  if (isFullCircle()) return;  // 0 to 2 pi stays that
  startAngle_ = RMath::getNormalizedAngle(startAngle_ + angle);
  endAngle_ = RMath::getNormalizedAngle(endAngle_ + angle);
}

void RArc::scale(const RVector& factors, const RVector& center) {
  center_.scale(factors, center);
  radius_ *= std::fabs(factors.x);
  const auto turn = [&factors](double& angle) {
    // A negative x factor mirrors left and right, a negative y factor up and down. With both, the
    // angle is turned by pi.
    if (factors.x < 0) angle = RMath::Pi - angle;
    if (factors.y < 0) angle = -angle;
    angle = RMath::getNormalizedAngle(angle);
  };
  if (factors.x < 0 || factors.y < 0) {
    turn(startAngle_);
    turn(endAngle_);
  }
  // One mirroring changes the direction of travel, two cancel out.
  if ((factors.x < 0) != (factors.y < 0)) reversed_ = !reversed_;
}

void RArc::mirror(const RLine& axis) {
  center_.mirror(axis);
  // Mirroring takes an angle to twice the axis angle minus itself: at an axis of pi / 4, 0 becomes
  // pi / 2.
  const double twice = 2 * axis.getAngle();
  startAngle_ = RMath::getNormalizedAngle(twice - startAngle_);
  endAngle_ = RMath::getNormalizedAngle(twice - endAngle_);
  reversed_ = !reversed_;
}

QSharedPointer<RShape> RArc::getTransformed(const QTransform& transform) const {
  double scale;
  if (!isSimilarity(transform, scale)) {
    return REllipse(center_, RVector(radius_, 0), 1, startAngle_, endAngle_, reversed_)
        .getTransformed(transform);
  }
  const RVector center = center_.getTransformed2D(transform);
  // A negative determinant means that the transform mirrors, which reverses the direction of
  // travel.
  const bool flips = transform.determinant() < 0;
  // The angles are taken from the transformed end points, so rotation and mirroring need no
  // formulas of their own.
  return QSharedPointer<RShape>(new RArc(
      center, radius_ * scale, center.getAngleTo(getStartPoint().getTransformed2D(transform)),
      center.getAngleTo(getEndPoint().getTransformed2D(transform)), reversed_ != flips));
}
