/*
 * Works out points, lengths, directions and trims of an ellipse arc kept as centre, major axis
 * vector, axis ratio and two parameters. Points follow directly from a parameter, but arc lengths
 * have no elementary formula, so they are integrated from the speed along the curve and searched
 * backwards to find the parameter at a distance. Scaling goes through the general transformation,
 * which builds new axes. Approximations by splines and arcs come from one proxy shared by all
 * ellipses, which has to be set beforehand.
 */
#include "host/shapes/REllipse.h"

#include <algorithm>

#include "host/core/ROwnedProxy.h"
#include "host/shapes/RCurveMath.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RPolyline.h"
#include "host/shapes/RSpline.h"

namespace {

ROwnedProxy<REllipseProxy> proxy;

// Into how many parts a length is cut: the flatter the ellipse, the quicker it turns at its tips.
int lengthParts(const REllipse& ellipse) {
  // A circle gives 12, raised to 16; a ratio of 0.1 gives 120, and 0.01 gives 1200, cut to 256.
  // The limits apply before the conversion to int, which an infinite quotient would not survive.
  return int(std::min(std::max(12 / ellipse.getRatio(), 16.0), 256.0));
}

}  // namespace

void REllipse::setEllipseProxy(REllipseProxy* newProxy) { proxy.set(newProxy); }

QList<RSpline> REllipse::approximateWithSplines() const {
  return proxy.get() ? proxy.get()->approximateWithSplines(*this) : QList<RSpline>();
}

RPolyline REllipse::approximateWithArcs(int segments) const {
  return proxy.get() ? proxy.get()->approximateWithArcs(*this, segments) : RPolyline();
}

bool REllipse::isValid() const {
  return center_.valid && majorPoint_.valid && getMajorRadius() > 0 && ratio_ > 0 &&
         std::isfinite(startParam_) && std::isfinite(endParam_);
}

// A quarter turn counter-clockwise from the major axis: (4, 0) with ratio 0.5 gives (0, 2). With a
// positive ratio the minor axis cannot lie on the other side, so mirroring has to show in the
// parameters and in reversed_.
RVector REllipse::getMinorPoint() const { return RVector(-majorPoint_.y, majorPoint_.x) * ratio_; }

bool REllipse::isFullEllipse(double tolerance) const {
  return std::fabs(RMath::getAngleDifference180(startParam_, endParam_)) < tolerance;
}

bool REllipse::isCircular(double tolerance) const {
  return std::fabs(getMajorRadius() - getMinorRadius()) < tolerance;
}

bool REllipse::isParamWithinArc(double param) const {
  return isFullEllipse() || RMath::isAngleBetween(param, startParam_, endParam_, reversed_);
}

double REllipse::getSweep() const {
  if (isFullEllipse()) return reversed_ ? -RMath::TwoPi : RMath::TwoPi;
  return reversed_ ? -RMath::getAngleDifference(endParam_, startParam_)
                   : RMath::getAngleDifference(startParam_, endParam_);
}

RVector REllipse::getPointAt(double param) const {
  return center_ + majorPoint_ * std::cos(param) + getMinorPoint() * std::sin(param);
}

double REllipse::getParamTo(const RVector& point) const {
  return angleToParam(center_.getAngleTo(point) - getAngle());
}

double REllipse::paramToAngle(double param) const {
  return RVector(std::cos(param), std::sin(param) * ratio_).getAngle();
}

double REllipse::angleToParam(double angle) const {
  // The inverse of paramToAngle: with ratio 0.5, parameter pi / 4 is seen at an angle of about
  // 0.464, which leads back to pi / 4 here. Scaling x by the ratio instead of dividing y needs no
  // division and keeps the quadrant.
  return RVector(std::cos(angle) * ratio_, std::sin(angle)).getAngle();
}

RBox REllipse::getBoundingBox() const {
  RBox box(getStartPoint(), getEndPoint());
  const RVector minor = getMinorPoint();
  // A coordinate is extreme where the tangent of the parameter is minor / major in that
  // coordinate, and again half a turn on. For major (4, 0), ratio 0.5 and parameters 0 to pi the
  // ends give a flat box; pi / 2 adds (0, 2), while 3 pi / 2 lies outside the arc.
  for (const double extreme :
       {std::atan2(minor.x, majorPoint_.x), std::atan2(minor.y, majorPoint_.y)}) {
    for (const double param : {extreme, extreme + RMath::Pi}) {
      if (isParamWithinArc(param)) box.growToInclude(getPointAt(param));
    }
  }
  return box;
}

// The speed at which a point travels when the parameter grows by one.
static auto speedOf(const REllipse& ellipse) {
  return [a = ellipse.getMajorRadius(), b = ellipse.getMinorRadius()](double t) {
    return std::hypot(a * std::sin(t), b * std::cos(t));
  };
}

// Not endParam_, which may be smaller than the start: from 3 pi / 2 to pi / 2 the integral has to
// run on to 5 pi / 2.
double REllipse::getLength() const { return getDistanceAtParam(startParam_ + getSweep()); }

double REllipse::getDistanceAtParam(double param) const {
  return std::fabs(RCurveMath::integrate(speedOf(*this), startParam_, param, lengthParts(*this)));
}

double REllipse::getParamAtDistance(double distance) const {
  const auto speed = speedOf(*this);
  // The search runs over the way travelled, from 0 upwards, so a reversed arc needs its parameters
  // taken downwards from the start.
  const double direction = reversed_ ? -1 : 1;
  return startParam_ + direction * RCurveMath::paramAtLength(
                                       [&](double t) { return speed(startParam_ + direction * t); },
                                       0, std::fabs(getSweep()), distance, lengthParts(*this));
}

static RVector tangentAt(const REllipse& ellipse, double t) {
  return ellipse.getMinorPoint() * std::cos(t) - ellipse.getMajorPoint() * std::sin(t);
}

double REllipse::getDirection1() const {
  const RVector tangent = tangentAt(*this, startParam_);
  return (reversed_ ? -tangent : tangent).getAngle();
}

double REllipse::getDirection2() const {
  const RVector tangent = tangentAt(*this, endParam_);
  // Looks from the end back into the arc, so the signs are the opposite of those in getDirection1.
  return (reversed_ ? tangent : -tangent).getAngle();
}

RVector REllipse::getClosestPointOnShape(const RVector& point, bool limited,
                                         double strictRange) const {
  const double sweep = limited ? getSweep() : RMath::TwoPi;
  const double way = RCurveMath::minimize(
      [&](double t) { return (getPointAt(startParam_ + sweep * t) - point).getMagnitude2D(); }, 0,
      1, 32);
  const RVector closest = getPointAt(startParam_ + sweep * way);
  return (point - closest).getMagnitude2D() <= strictRange ? closest : RVector::invalid;
}

QList<RVector> REllipse::getPointsWithDistanceToEnd(double distance, int from) const {
  QList<RVector> points;
  if (from & KV::FromStart) points.append(getPointAt(getParamAtDistance(distance)));
  if (from & KV::FromEnd) points.append(getPointAt(getParamAtDistance(getLength() - distance)));
  return points;
}

bool REllipse::trimStartPoint(const RVector& trimPoint, const RVector&, bool) {
  // Only the direction from the centre counts, so the trim point need not lie on the ellipse. If
  // it falls on the other end, the arc becomes a full ellipse.
  startParam_ = getParamTo(trimPoint);
  return true;
}

bool REllipse::trimEndPoint(const RVector& trimPoint, const RVector&, bool) {
  endParam_ = getParamTo(trimPoint);
  return true;
}

bool REllipse::trimStartPoint(double distance) {
  startParam_ = getParamAtDistance(distance);
  return true;
}

bool REllipse::trimEndPoint(double distance) {
  // The distance counts from the start, so it is the length that remains, not the length cut off.
  endParam_ = getParamAtDistance(distance);
  return true;
}

KV::Ending REllipse::getTrimEnd(const RVector& trimPoint, const RVector& clickPoint) const {
  // How far the arc travels from its start to a point. With start 0, trim point at pi / 2 and
  // click at pi / 4, the clicked part lies before the trim point, so the end is the one to move.
  const auto way = [this](const RVector& point) {
    const double param = getParamTo(point);
    return reversed_ ? RMath::getAngleDifference(param, startParam_)
                     : RMath::getAngleDifference(startParam_, param);
  };
  return way(clickPoint) < way(trimPoint) ? KV::EndingEnd : KV::EndingStart;
}

bool REllipse::reverse() {
  // Swapping alone would select the rest of the ellipse; with the direction flipped too, the same
  // points remain.
  std::swap(startParam_, endParam_);
  reversed_ = !reversed_;
  return true;
}

void REllipse::rotate(double angle, const RVector& center) {
  center_.rotate(angle, center);
  majorPoint_.rotate(angle);
}

void REllipse::scale(const RVector& factors, const RVector& center) {
  // Taken first, as the assignment below replaces the centre and the transformation is flat.
  const double z = center_.z * factors.z;
  QTransform transform(factors.x, 0, 0, factors.y, center.x * (1 - factors.x),
                       center.y * (1 - factors.y));
  *this = static_cast<const REllipse&>(*getTransformed(transform));
  center_.z = z;
}

void REllipse::mirror(const RLine& axis) {
  const double twice = 2 * axis.getAngle();
  center_.mirror(axis);
  majorPoint_ = RVector(majorPoint_.x * std::cos(twice) + majorPoint_.y * std::sin(twice),
                        majorPoint_.x * std::sin(twice) - majorPoint_.y * std::cos(twice),
                        majorPoint_.z, majorPoint_.valid);
  // The mirrored minor axis lies on the other side of the major one, so a point at t is now found
  // at -t.
  if (!isFullEllipse()) {
    startParam_ = RMath::getNormalizedAngle(-startParam_);
    endParam_ = RMath::getNormalizedAngle(-endParam_);
  }
  reversed_ = !reversed_;
}

QSharedPointer<RShape> REllipse::getTransformed(const QTransform& transform) const {
  const RVector center = center_.getTransformed2D(transform);
  // The axes become two conjugate radii; the new axes lie this parameter further on.
  const RVector u = (center_ + majorPoint_).getTransformed2D(transform) - center;
  const RVector v = (center_ + getMinorPoint()).getTransformed2D(transform) - center;
  // Makes the new axes perpendicular and the longer one the major. With u (2, 0) and v (0, 4) the
  // shift is pi / 2, so v becomes the major axis and a start parameter of pi / 2 becomes 0.
  const double shift =
      0.5 * std::atan2(2 * RVector::getDotProduct(u, v),
                       RVector::getDotProduct(u, u) - RVector::getDotProduct(v, v));
  const RVector major = u * std::cos(shift) + v * std::sin(shift);
  const RVector minor = v * std::cos(shift) - u * std::sin(shift);
  // getMinorPoint turns counter-clockwise from the major axis, so if the minor axis comes out
  // clockwise here, the arc has to run the other way.
  const bool flips = major.x * minor.y - major.y * minor.x < 0;
  auto* result = new REllipse(center, major, minor.getMagnitude2D() / major.getMagnitude2D(),
                              startParam_, endParam_, reversed_ != flips);
  if (!isFullEllipse()) {
    const double sign = flips ? -1 : 1;
    result->startParam_ = RMath::getNormalizedAngle(sign * (startParam_ - shift));
    result->endParam_ = RMath::getNormalizedAngle(sign * (endParam_ - shift));
  }
  return QSharedPointer<RShape>(result);
}
