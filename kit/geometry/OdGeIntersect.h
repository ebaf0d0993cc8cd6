// Where lines, planes and curves meet.
#pragma once

#include "kit/geometry/OdGeCurve3d.h"
#include "kit/geometry/OdGePlane.h"

namespace OdGe {

enum Extent { kUnbounded, kWithinSegments };

// Two lines, endless or only as long as their segments. False where they are parallel or pass each
// other by more than the tolerance.
bool intersect(const OdGeLineSeg3d& a, const OdGeLineSeg3d& b, Extent extent, OdGePoint3d& point,
               double tol = kGeTol);
// The points where two endless lines are nearest to each other. False for parallel ones.
bool closestPoints(const OdGeLineSeg3d& a, const OdGeLineSeg3d& b, OdGePoint3d& onA,
                   OdGePoint3d& onB);

bool intersect(const OdGeLineSeg3d& endlessLine, const OdGePlane& plane, OdGePoint3d& point);

// None to two points on the arc, in the direction of the line.
OdGePoint3dArray intersect(const OdGeLineSeg3d& endlessLine, const OdGeEllipArc3d& arc,
                           double tol = kGeTol);

// Two curves in one plane, in the order of the first one.
OdGePoint3dArray intersect(const OdGeCurve3d& a, const OdGeCurve3d& b, const OdGePlane& plane);

}  // namespace OdGe
