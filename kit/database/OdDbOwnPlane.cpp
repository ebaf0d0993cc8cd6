/*
 * Works out how a transformation acts within an entity's own plane; set() has to succeed first,
 * because isUniform() and turned() read the matrix it leaves in toOwn.
 */
#include "kit/database/OdDbOwnPlane.h"

bool OdDbOwnPlane::set(const OdGeVector3d& oldNormal, const OdGeMatrix3d& m) {
  const OdGeVector3d x = oldNormal.perpVector();
  // Two directions of the plane are moved and crossed; moving the normal itself would go wrong
  // under a shear, which tilts it off the perpendicular.
  normal = (m * x).cross(m * oldNormal.cross(x));
  if (!normal.normalizeSafe(1e-100)) return false;
  toOwn = OdGeMatrix3d::worldToPlane(normal) * m * OdGeMatrix3d::planeToWorld(oldNormal);
  scale = toOwn.axis(0).length();
  thickness = toOwn.axis(2).length();
  return true;
}

bool OdDbOwnPlane::isUniform() const {
  const OdGeVector3d x = toOwn.axis(0), y = toOwn.axis(1);
  // Both tolerances grow with the scale, so tiny and huge transformations are judged alike.
  return std::fabs(scale - y.length()) <= 1e-9 * scale &&
         std::fabs(x.dot(y)) <= 1e-9 * scale * scale;
}

double OdDbOwnPlane::turned(double angle) const {
  const OdGeVector3d v = toOwn * OdGeVector3d(std::cos(angle), std::sin(angle), 0);
  return v.convert2d().angle();
}
