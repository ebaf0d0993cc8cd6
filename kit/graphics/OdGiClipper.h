// Cuts lines and areas at a clip boundary. All points are in the world.
#pragma once

#include "kit/geometry/OdGePolygon.h"
#include "kit/graphics/OdGiGeometry.h"

class OdGiClipper {
 public:
  OdGiClipper(const OdGiClipBoundary& boundary, const OdGeMatrix3d& modelToWorld);

  enum Location { kInside, kOutside, kAcross };  // the last may be said of others too
  Location locate(int count, const OdGePoint3d* points) const;

  // The parts of a line that are seen.
  std::vector<OdGePoint3dArray> clipLine(int count, const OdGePoint3d* points) const;

  // Of a planar area: each outline is followed by its holes. An area that stands upright on the
  // boundary's plane has no parts.
  struct Loop {
    OdGePoint3dArray points;
    bool isHole = false;
  };
  std::vector<Loop> clipArea(const std::vector<Loop>& area) const;

 private:
  bool isInside(const OdGePoint3d& inPlane) const;

  OdGeMatrix3d toPlane_, toWorld_;
  OdArray<OdGePoint2dArray> loops_;
  double front_ = 1e300, back_ = -1e300;  // along the normal
};
