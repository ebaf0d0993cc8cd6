// How a transformation acts on an entity that keeps its data in the coordinate system of its
// normal. The new normal is the one that leaves turning directions as they are, so a mirrored
// entity faces the other way.
#pragma once

#include "kit/geometry/OdGeValues.h"
#include "kit/runtime/OdError.h"

struct OdDbOwnPlane {
  OdGeVector3d normal;   // of the transformed entity
  OdGeMatrix3d toOwn;    // from its old coordinates to its new ones
  double scale = 1;      // of lengths along X
  double thickness = 1;  // of lengths along the normal

  // False for a transformation that flattens the plane to a line.
  bool set(const OdGeVector3d& oldNormal, const OdGeMatrix3d& m);

  // Circles stay circles.
  bool isUniform() const;
  double turned(double angle) const;  // the new angle of a direction
};

// The end angle of an arc within one turn of its start: damaged ones go around thousands of times.
inline double odWithinOneTurn(double start, double end) {
  return std::fabs(end - start) <= k2Pi + 1e-9 ? end : start + std::fmod(end - start, k2Pi);
}
