/*
 * Holds three coordinates and a flag that says whether they mean anything. Operators pass the flag
 * on: a sum or difference is valid only if both sides were, so a failed step still shows at the
 * end of a chain. Lengths, angles and dot products are plain numbers and don't look at the flag,
 * so callers must check it themselves.
 */
#pragma once

#include <QList>
#include <QMetaType>
#include <QTransform>
#include <algorithm>
#include <cmath>

#include "host/core/KV.h"

class RLine;

// A point or vector. Where there is no answer, functions return the invalid one.
class RVector {
 public:
  double x, y, z;
  bool valid;

  static const RVector invalid;

  RVector() : x(0), y(0), z(0), valid(true) {}
  RVector(double ax, double ay, double az = 0, bool isValid = true)
      : x(ax), y(ay), z(az), valid(isValid) {}
  // The angle is in radians, and z becomes 0.
  static RVector createPolar(double radius, double angle) {
    return {radius * std::cos(angle), radius * std::sin(angle)};
  }

  bool isValid() const { return valid; }
  bool isZero() const;  // within the point tolerance
  bool equalsFuzzy(const RVector& v, double tolerance = KV::PointTolerance) const;

  double getMagnitude() const { return std::sqrt(x * x + y * y + z * z); }
  double getMagnitude2D() const { return std::hypot(x, y); }
  void setMagnitude2D(double length);  // keeps the direction; a vector without one stays
  double getAngle() const;             // 0 to 2 pi
  // The direction from this point to v, not the angle between two vectors: from (1, 1) to (1, 3)
  // it is half pi.
  double getAngleTo(const RVector& v) const { return (v - *this).getAngle(); }
  double getDistanceTo(const RVector& v) const { return (v - *this).getMagnitude(); }
  RVector getUnitVector() const;

  RVector& move(const RVector& offset) { return *this += offset; }
  RVector& rotate(double angle);
  RVector& rotate(double angle, const RVector& center);
  // One factor for each axis; without a centre the origin stays in place.
  RVector& scale(const RVector& factors, const RVector& center = RVector());
  RVector& mirror(const RLine& axis);
  RVector getTransformed2D(const QTransform& transform) const;  // z stays

  RVector operator+(const RVector& v) const {
    return {x + v.x, y + v.y, z + v.z, valid && v.valid};
  }
  RVector operator-(const RVector& v) const {
    return {x - v.x, y - v.y, z - v.z, valid && v.valid};
  }
  RVector operator-() const { return {-x, -y, -z, valid}; }
  RVector operator*(double f) const { return {x * f, y * f, z * f, valid}; }
  // The caller rules out zero, as getUnitVector does.
  RVector operator/(double f) const { return {x / f, y / f, z / f, valid}; }
  RVector& operator+=(const RVector& v) { return *this = *this + v; }
  RVector& operator-=(const RVector& v) { return *this = *this - v; }
  // Exact, without a tolerance. Two invalid vectors are equal whatever their coordinates, so
  // comparing with RVector::invalid works.
  bool operator==(const RVector& v) const {
    return valid == v.valid && (!valid || (x == v.x && y == v.y && z == v.z));
  }
  bool operator!=(const RVector& v) const { return !(*this == v); }

  static double getDotProduct(const RVector& a, const RVector& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
  }
  // Of each coordinate.
  static RVector getMinimum(const RVector& a, const RVector& b) {
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z), a.valid && b.valid};
  }
  static RVector getMaximum(const RVector& a, const RVector& b) {
    return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z), a.valid && b.valid};
  }

  static bool containsFuzzy(const QList<RVector>& list, const RVector& v,
                            double tolerance = KV::PointTolerance);
  RVector getClosest(const QList<RVector>& list) const;  // invalid for an empty list
};
// Lets Qt's containers move elements as raw memory, which holds as long as the class owns nothing
// and keeps no pointer into itself.
Q_DECLARE_TYPEINFO(RVector, Q_MOVABLE_TYPE);
Q_DECLARE_METATYPE(RVector)
