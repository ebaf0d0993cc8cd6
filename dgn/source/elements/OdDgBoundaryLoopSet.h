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
  OdDgBoundaryLoop& addLoop() { return loops.emplace_back(); }
  void appendLoop(const OdGePoint3dArray& points) { loops.push_back({points, false}); }
  void clear() { loops.clear(); }

  // Adds the loops of an element, in the world; of a multiline those between two of its lines.
  void collectLoops(const OdDgGraphicsElement& element, double deviation,
                    OdDgMultilineRange between = {}, int depth = 0);

  // The loops of a closed element or a multiline, flat in a plane: its Y axis is B, its Z axis the
  // opposite of A. eNotThatKindOfClass for other elements and for an axis without length,
  // eInvalidInput for axes that aren't at right angles.
  void initInPlane(const OdDgGraphicsElement& element, double deviation, const OdGePoint3d& origin,
                   const OdGeVector3d& axisA, const OdGeVector3d& axisB,
                   OdDgMultilineRange between = {});
  // In the plane that they span; eInvalidInput when there is none.
  void initInOwnPlane(const OdDgGraphicsElement& element, double deviation);
  // From now on the loops are told in the coordinate system of a plane, and lie flat in it.
  void projectToPlane(const OdGeMatrix3d& plane);
  OdGeMatrix3d plane;
  OdGeVector3d axisA() const { return -plane.axis(2); }
  OdGeVector3d axisB() const { return plane.axis(1); }
  OdGePoint3d origin() const { return plane.origin(); }
  OdGeExtents3d extents;  // in the plane

  // All loops become one, with a bridge from the first to each other.
  void mergeHoles();
  void densifyFirstLoop();  // its long sides are cut in three

  void getClipBoundary(OdGiClipBoundary& boundary) const;
};
