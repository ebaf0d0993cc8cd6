// The loops around the area of a closed element: what its fill and its pattern are cut to.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "kit/graphics/OdGiGeometry.h"

struct OdDgBoundaryLoop {
  OdGePoint3dArray points;
  bool isHole = false;
};

class OdDgBoundaryLoopSet {
 public:
  std::vector<OdDgBoundaryLoop> loops;

  // Adds the loops of an element, in the world; of a multiline those between two of its lines.
  void collectLoops(const OdDgGraphicsElement& element, double deviation,
                    OdDgMultilineRange between = {});

  // From now on the loops are told in the coordinate system of a plane, and lie flat in it.
  void projectToPlane(const OdGeMatrix3d& plane);
  void projectToOwnPlane();  // eInvalidIndex without any loops
  OdGeMatrix3d plane;
  OdGeExtents3d extents;  // in the plane

  void getClipBoundary(OdGiClipBoundary& boundary) const;
};
