// Flat outlines made of points, and of chains of curves.
#pragma once

#include <optional>

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbPolyline.h"

namespace TD_DGN_IMPORT {

using OdDbPolylinePtr = OdSmartPtr<OdDbPolyline>;

// The coordinate system of the plane through points.
struct DgnPlane {
  OdGeVector3d normal;
  OdGeMatrix3d fromWorld;
  double elevation = 0;
  OdGePoint2d operator()(const OdGePoint3d& p) const { return (fromWorld * p).convert2d(); }
};
// None for points that lie in no plane or in many. Coordinates far from the origin may be less
// exact.
std::optional<DgnPlane> findPlane(const OdGePoint3dArray& points);

// Both null for points without a plane.
OdDbPolylinePtr createPolyline(const OdGePoint3dArray& points, bool closed, double thickness);
OdSmartPtr<OdDbHatch> createSolidHatch(const OdGePoint3dArray& outline);

// A complex string or shape as one polyline with arcs, put into the block; each of its curves is
// recorded with the vertices that are its own. Null when the chain isn't flat, or an open one has
// gaps.
OdDbPolylinePtr importComplexChainAsPolyline(const OdDgGraphicsElement& element,
                                             OdDbBlockTableRecord& owner, bool closed);

// The curves that outline a cell, without its fills and texts.
std::vector<OdDbObjectId> importCellComponentsAsCurves(const OdDgElement& cell,
                                                       OdDbBlockTableRecord& into);

// Makes the axes perpendicular, each as long as it was; with `uniform` all as long as the first.
void orthogonalizeTransform(OdGeMatrix3d& m, bool uniform);

}  // namespace TD_DGN_IMPORT
