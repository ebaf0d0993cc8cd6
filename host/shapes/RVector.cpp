/*
 * Does the longer vector work: fuzzy comparison, turning, scaling, mirroring and searching lists.
 * Most of the changing functions return the vector itself, so they can also be applied to a
 * temporary, as the rotation about a centre does. Turning, mirroring and QTransform act on x and y
 * only.
 */
#include "host/shapes/RVector.h"

#include <algorithm>

#include "host/shapes/RLine.h"
#include "host/shapes/RMath.h"

const RVector RVector::invalid(0, 0, 0, false);

bool RVector::isZero() const {
  return std::fabs(x) < KV::PointTolerance && std::fabs(y) < KV::PointTolerance &&
         std::fabs(z) < KV::PointTolerance;
}

// Each coordinate is compared by itself, and a difference equal to the tolerance is already too
// much. An invalid vector matches nothing, not even another invalid one, unlike with ==.
bool RVector::equalsFuzzy(const RVector& v, double tolerance) const {
  return valid && v.valid && std::fabs(x - v.x) < tolerance && std::fabs(y - v.y) < tolerance &&
         std::fabs(z - v.z) < tolerance;
}

void RVector::setMagnitude2D(double length) {
  const double now = getMagnitude2D();
  if (now == 0) return;
  x *= length / now;
  y *= length / now;
}

double RVector::getAngle() const { return RMath::getNormalizedAngle(std::atan2(y, x)); }

RVector RVector::getUnitVector() const {
  const double length = getMagnitude();
  return length > 0 ? *this / length : invalid;
}

RVector& RVector::rotate(double angle) {
  const double c = std::cos(angle), s = std::sin(angle);
  // y still needs the old x, so the new one waits in a local.
  const double newX = x * c - y * s;
  y = x * s + y * c;
  x = newX;
  return *this;
}

RVector& RVector::rotate(double angle, const RVector& center) {
  return *this = center + (*this - center).rotate(angle);
}

RVector& RVector::scale(const RVector& factors, const RVector& center) {
  const RVector d = *this - center;
  return *this = center + RVector(d.x * factors.x, d.y * factors.y, d.z * factors.z, valid);
}

RVector& RVector::mirror(const RLine& axis) {
  const RVector p = axis.getStartPoint(), d = axis.getEndPoint() - p;
  const double lengthSquare = d.x * d.x + d.y * d.y;
  if (lengthSquare == 0) return *this;
  // The foot of the perpendicular, as a fraction of the axis. With an axis from (0, 0) to (4, 0),
  // the point (1, 2) gives 0.25, the foot (1, 0) and the image (1, -2).
  const double along = ((x - p.x) * d.x + (y - p.y) * d.y) / lengthSquare;
  x = 2 * (p.x + along * d.x) - x;
  y = 2 * (p.y + along * d.y) - y;
  return *this;
}

RVector RVector::getTransformed2D(const QTransform& transform) const {
  RVector result = *this;
  transform.map(x, y, &result.x, &result.y);
  return result;
}

bool RVector::containsFuzzy(const QList<RVector>& list, const RVector& v, double tolerance) {
  return std::any_of(list.begin(), list.end(),
                     [&](const RVector& item) { return item.equalsFuzzy(v, tolerance); });
}

RVector RVector::getClosest(const QList<RVector>& list) const {
  // Of equally near points the first wins.
  const auto closest = std::min_element(
      list.begin(), list.end(),
      [this](const RVector& a, const RVector& b) { return getDistanceTo(a) < getDistanceTo(b); });
  return closest == list.end() ? invalid : *closest;
}
