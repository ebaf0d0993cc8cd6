/*
 * Does the geometry of points and of the straight shapes. The shared part works on two points and
 * asks isOpenAtStart and isOpenAtEnd how far the shape reaches, which decides where a closest
 * point is clamped and which ends can be trimmed. Trimming projects the trim point onto the
 * unlimited line, so the same step shortens and lengthens. Lines, construction lines and rays copy
 * and transform themselves, so that their type is kept.
 */
#include "host/shapes/RLine.h"

#include <algorithm>
#include <limits>

#include "host/shapes/RMath.h"

RVector RPoint::getClosestPointOnShape(const RVector& point, bool, double strictRange) const {
  return (point - position).getMagnitude2D() <= strictRange ? position : RVector::invalid;
}

QList<RVector> RPoint::getPointsWithDistanceToEnd(double, int) const { return {}; }

void RPoint::rotate(double angle, const RVector& center) { position.rotate(angle, center); }

void RPoint::scale(const RVector& factors, const RVector& center) {
  position.scale(factors, center);
}

void RPoint::mirror(const RLine& axis) { position.mirror(axis); }

QSharedPointer<RShape> RPoint::getTransformed(const QTransform& transform) const {
  return QSharedPointer<RShape>(new RPoint(position.getTransformed2D(transform)));
}

RVector RStraight::getClosestPointOnShape(const RVector& point, bool limited,
                                          double strictRange) const {
  const RVector d = p2_ - p1_;
  const double lengthSquare = d.x * d.x + d.y * d.y;
  // Two equal points leave nothing to divide by, so p1_ is the answer.
  double along = 0;
  if (lengthSquare > 0) {
    // From (0, 0) to (10, 0) the point (12, 3) gives 1.2: when limited, a line stops at 1, while a
    // ray goes on to (12, 0).
    along = ((point.x - p1_.x) * d.x + (point.y - p1_.y) * d.y) / lengthSquare;
    if (limited && !isOpenAtStart()) along = std::max(along, 0.0);
    if (limited && !isOpenAtEnd()) along = std::min(along, 1.0);
  }
  // Taking p2_ itself avoids the rounding of p1_ + d, so the end point comes back exactly.
  const RVector closest = along == 1 ? p2_ : p1_ + d * along;
  return (point - closest).getMagnitude2D() <= strictRange ? closest : RVector::invalid;
}

QList<RVector> RStraight::getPointsWithDistanceToEnd(double distance, int from) const {
  const RVector step = (p2_ - p1_).getUnitVector() * distance;
  QList<RVector> points;
  if (from & KV::FromStart && !isOpenAtStart()) points.append(p1_ + step);
  if (from & KV::FromEnd && !isOpenAtEnd()) points.append(p2_ - step);
  return points;
}

bool RStraight::trimStartPoint(const RVector& trimPoint, const RVector&, bool) {
  if (isOpenAtStart()) return false;
  // A ray keeps its direction only if p2_ moves along. Trimmed at (5, 0), a ray from (0, 0)
  // through (1, 0) would otherwise point back.
  const RVector direction = p2_ - p1_;
  p1_ = getClosestPointOnShape(trimPoint, false);
  if (isOpenAtEnd()) p2_ = p1_ + direction;
  return true;
}

bool RStraight::trimEndPoint(const RVector& trimPoint, const RVector&, bool) {
  if (isOpenAtEnd()) return false;
  p2_ = getClosestPointOnShape(trimPoint, false);
  return true;
}

bool RStraight::trimStartPoint(double distance) {
  return trimStartPoint(p1_ + RVector::createPolar(distance, getAngle()), RVector::invalid, false);
}

bool RStraight::trimEndPoint(double distance) {
  // Counted from p1_, so on a line a positive distance is the new length.
  return trimEndPoint(p1_ + RVector::createPolar(distance, getAngle()), RVector::invalid, false);
}

KV::Ending RStraight::getTrimEnd(const RVector& trimPoint, const RVector& clickPoint) const {
  // Points from the click to the trim point. On a line from 0 to 10 with the click at 2 and the
  // trim point at 6 it runs forwards, so the clicked part stays and the end moves.
  const RVector way =
      getClosestPointOnShape(trimPoint, false) - getClosestPointOnShape(clickPoint, false);
  return RVector::getDotProduct(way, p2_ - p1_) > 0 ? KV::EndingEnd : KV::EndingStart;
}

void RStraight::move(const RVector& offset) {
  p1_ += offset;
  p2_ += offset;
}

void RStraight::rotate(double angle, const RVector& center) {
  p1_.rotate(angle, center);
  p2_.rotate(angle, center);
}

void RStraight::scale(const RVector& factors, const RVector& center) {
  p1_.scale(factors, center);
  p2_.scale(factors, center);
}

void RStraight::mirror(const RLine& axis) {
  const RLine fixedAxis = axis;  // it may be this line
  p1_.mirror(fixedAxis);
  p2_.mirror(fixedAxis);
}

QSharedPointer<RShape> RLine::clone() const { return QSharedPointer<RShape>(new RLine(*this)); }

bool RLine::isVertical(double tolerance) const { return std::fabs(p1_.x - p2_.x) < tolerance; }

bool RLine::reverse() {
  std::swap(p1_, p2_);
  return true;
}

QSharedPointer<RShape> RLine::getTransformed(const QTransform& transform) const {
  return QSharedPointer<RShape>(
      new RLine(p1_.getTransformed2D(transform), p2_.getTransformed2D(transform)));
}

QSharedPointer<RShape> RXLine::clone() const { return QSharedPointer<RShape>(new RXLine(*this)); }

double RXLine::getLength() const { return std::numeric_limits<double>::infinity(); }

bool RXLine::reverse() {
  // The base point stays where it is; swapping the points as RLine does would move it.
  p2_ = p1_ - getDirectionVector();
  return true;
}

QSharedPointer<RShape> RXLine::getTransformed(const QTransform& transform) const {
  // By way of RLine, because the constructor with two vectors takes the second one as a direction,
  // not as a point.
  return QSharedPointer<RShape>(
      new RXLine(RLine(p1_.getTransformed2D(transform), p2_.getTransformed2D(transform))));
}

QSharedPointer<RShape> RRay::clone() const { return QSharedPointer<RShape>(new RRay(*this)); }

// The version inherited from RXLine would return a construction line, open at both sides.
QSharedPointer<RShape> RRay::getTransformed(const QTransform& transform) const {
  return QSharedPointer<RShape>(
      new RRay(RLine(p1_.getTransformed2D(transform), p2_.getTransformed2D(transform))));
}
