#include "kit/geometry/OdGePlane.h"

OdGePlane::FitResult OdGePlane::fit(const OdGePoint3dArray& points, double tol) {
  if (points.isEmpty()) return kCoincident;
  const OdGePoint3d& origin = points.first();
  // Far from the world's origin coordinates are not more exact than this.
  for (const OdGePoint3d& p : points) tol = std::max(tol, 2e-15 * p.asVector().length());
  // The longest way from the first point and what lies farthest beside it span the plane.
  OdGeVector3d along, across;
  for (const OdGePoint3d& p : points)
    if ((p - origin).lengthSqrd() > along.lengthSqrd()) along = p - origin;
  if (!along.normalizeSafe(tol)) return kCoincident;
  for (const OdGePoint3d& p : points) {
    const OdGeVector3d beside = (p - origin) - along * (p - origin).dot(along);
    if (beside.lengthSqrd() > across.lengthSqrd()) across = beside;
  }
  if (!across.normalizeSafe(tol)) return kCollinear;
  OdGeVector3d normal = along.cross(across);
  if (normal.isParallelTo(OdGeVector3d::kZAxis)) normal = OdGeVector3d::kZAxis;
  for (const OdGePoint3d& p : points)
    if (std::fabs((p - origin).dot(normal)) > tol) return kNotCoplanar;
  origin_ = origin;
  normal_ = normal;
  return kFitted;
}

OdGePoint3d OdGePlane::project(const OdGePoint3d& p, const OdGeVector3d& direction) const {
  const double slope = direction.normal().dot(normal_);
  if (std::fabs(slope) <= kGeTol) throw OdError(eInvalidInput);
  return p - direction.normal() * (signedDistanceTo(p) / slope);
}
