/*
 * Reduces angles to a single turn and builds the directed, shortest and tolerant comparisons on
 * that, so callers may pass angles beyond one turn.
 */
#include "host/shapes/RMath.h"

#include <utility>

int RMath::mround(double value) { return int(std::floor(value + 0.5)); }

double RMath::getNormalizedAngle(double angle) {
  // fmod keeps the sign of its input, so -pi / 2 stays negative and needs a turn added.
  const double a = std::fmod(angle, TwoPi);
  const double positive = a < 0 ? a + TwoPi : a;
  return positive >= TwoPi ? 0 : positive;  // a tiny negative angle rounds to 2 pi
}

double RMath::getAngleDifference(double from, double to) { return getNormalizedAngle(to - from); }

double RMath::getAngleDifference180(double from, double to) {
  const double difference = getNormalizedAngle(to - from);
  return difference > Pi ? difference - TwoPi : difference;
}

bool RMath::isAngleBetween(double angle, double start, double end, bool reversed) {
  if (reversed) std::swap(start, end);
  const double way = getAngleDifference(start, angle);
  // An angle just before start has a way near 2 pi, yet counts as lying on it.
  return way <= getAngleDifference(start, end) + KV::AngleTolerance ||
         way >= TwoPi - KV::AngleTolerance;
}

bool RMath::isSameDirection(double a, double b, double tolerance) {
  return std::fabs(getAngleDifference180(a, b)) <= tolerance;
}
