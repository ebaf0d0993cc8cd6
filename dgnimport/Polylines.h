// Flat outlines made of points, and of chains of curves.
#pragma once

#include <functional>
#include <optional>

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbPolyline.h"

namespace TD_DGN_IMPORT {

using OdDbPolylinePtr = OdSmartPtr<OdDbPolyline>;

// The coordinate system of the plane through points.
struct DgnPlane {
  DgnPlane() = default;  // z = 0
  DgnPlane(const OdGeVector3d& normal, const OdGePoint3d& through);
  OdGePoint2d operator()(const OdGePoint3d& p) const { return (fromWorld * p).convert2d(); }

  OdGeVector3d normal{0, 0, 1};
  OdGeMatrix3d fromWorld;
  double elevation = 0;
};

// Coordinates far from the origin are less exact: these three allow for that.
bool isSamePoint(const OdGePoint3d& a, const OdGePoint3d& b);
// None for points that lie in no plane or in many.
std::optional<DgnPlane> findPlane(const OdGePoint3dArray& points);
// Also for points on one line: a level plane where the line is level.
std::optional<DgnPlane> findAnyPlane(const OdGePoint3dArray& points);

// A curve whose two radii differ by no more than that part of them, as one with a single radius:
// programs round them.
std::optional<OdGeEllipArc3d> roundArcOf(const OdGeCurve3d& curve, double tolerance);

OdDbPolylinePtr createPolyline(const OdGePoint3dArray& points, const DgnPlane& plane,
                               double thickness);
// Both null for points without a plane. The hatch is a solid one.
OdDbPolylinePtr createClosedPolyline(const OdGePoint3dArray& points, double thickness);
OdSmartPtr<OdDbHatch> createHatchFromPoints(const OdGePoint3dArray& outline);

// A complex string or shape as one polyline with arcs, which `append` puts into a block; each of
// its curves is recorded with the vertices that are its own. False when the chain isn't flat, or an
// open one has gaps.
bool importComplexChainAsPolyline(
    const OdDgGraphicsElement& element, bool closed,
    const std::function<OdDbObjectId(const OdDbPolylinePtr&)>& append);

}  // namespace TD_DGN_IMPORT
