// A line that a pattern is laid out on: its places are told by the length from its start. Curves
// come as the points that stand for them. Beyond its ends a line goes straight on.
#pragma once

#include "kit/geometry/OdGeValues.h"

class OdGiDgLinePath {
 public:
  // Lines with corners turn at their points; others bend.
  OdGiDgLinePath(const OdGePoint3dArray& points, bool hasCorners, const OdGeVector3d& normal);

  double length() const { return at_.empty() ? 0 : at_.back(); }
  bool hasCorners() const { return hasCorners_; }
  const OdGeVector3d& normal() const { return normal_; }
  const std::vector<OdGePoint3d>& points() const { return points_; }  // no two equal ones in a row
  const std::vector<double>& places() const { return at_; }           // of the points

  OdGePoint3d point(double at) const;
  OdGeVector3d direction(double at) const;
  // The place that lies as far from a place as the straight line between them is long.
  double chordEnd(double from, double length) const;
  OdGePoint3dArray part(double from, double to) const;

  // How a point moves when the line moves to its left by 1.
  OdGeVector3d aside(size_t point) const;
  OdGiDgLinePath offset(double toLeft) const;  // empty when nothing is left of it

 private:
  size_t segmentAt(double at) const;
  OdGeVector3d segment(size_t i) const { return (points_[i + 1] - points_[i]).normal(); }
  OdGeVector3d sideOf(const OdGeVector3d& direction) const;
  bool isClosed() const { return points_.size() > 2 && points_.front().isEqualTo(points_.back()); }

  std::vector<OdGePoint3d> points_;
  std::vector<double> at_;
  OdGeVector3d normal_;
  bool hasCorners_;
};
