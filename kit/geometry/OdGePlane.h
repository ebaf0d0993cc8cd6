// Planes, through a point or fitted to many.
#pragma once

#include "kit/geometry/OdGeValues.h"

class OdGePlane {
 public:
  OdGePlane() = default;  // z = 0
  // Raises eInvalidInput for a normal without length.
  OdGePlane(const OdGePoint3d& origin, const OdGeVector3d& normal)
      : origin_(origin), normal_(normal.normal()) {}
  OdGePlane(const OdGePoint3d& origin, const OdGeVector3d& u, const OdGeVector3d& v)
      : OdGePlane(origin, u.cross(v)) {}

  enum FitResult { kFitted, kNotCoplanar, kCollinear, kCoincident };
  // The plane through points; a normal along Z comes out as exactly Z. Only kFitted changes the
  // plane.
  FitResult fit(const OdGePoint3dArray& points, double tol = kGeTol);

  const OdGePoint3d& origin() const { return origin_; }
  const OdGeVector3d& normal() const { return normal_; }
  double signedDistanceTo(const OdGePoint3d& p) const { return (p - origin_).dot(normal_); }
  OdGePoint3d closestPointTo(const OdGePoint3d& p) const {
    return p - normal_ * signedDistanceTo(p);
  }
  // Along a direction onto the plane; eInvalidInput when they are parallel.
  OdGePoint3d project(const OdGePoint3d& p, const OdGeVector3d& direction) const;

 private:
  OdGePoint3d origin_;
  OdGeVector3d normal_{0, 0, 1};
};
