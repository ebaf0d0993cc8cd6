// Angles and comparisons. Angles are radians.
#pragma once

#include <cmath>

#include "host/core/KV.h"

namespace RMath {

constexpr double Pi = 3.14159265358979323846;
constexpr double TwoPi = 2 * Pi;

inline bool fuzzyCompare(double a, double b, double tolerance = KV::PointTolerance) {
  return std::fabs(a - b) < tolerance;
}
int mround(double value);  // the nearest integer, halves upwards

double getNormalizedAngle(double angle);               // 0 to 2 pi, 2 pi itself excluded
double getAngleDifference(double from, double to);     // counter-clockwise way, 0 to 2 pi
double getAngleDifference180(double from, double to);  // shortest way, above -pi to pi
// Whether the angle lies on the way from start to end (clockwise if reversed), ends included.
bool isAngleBetween(double angle, double start, double end, bool reversed);
bool isSameDirection(double a, double b, double tolerance = KV::AngleTolerance);

}  // namespace RMath
