// The boundaries of hatches, made of the curves that outline an area.
#pragma once

#include "kit/database/OdDbHatch.h"

namespace TD_DGN_IMPORT {

using Boundaries = std::vector<OdDbEntityPtr>;  // curves, faces and regions, in a drawing or not

// The normal of the first boundary with a plane; false when none has one.
bool getCurvesNormal(const Boundaries& boundaries, OdGeVector3d& normal);

// A free-standing solid hatch with a loop for each closed boundary, in the plane of the first. Arcs
// and splines stay what they are. Null without a loop.
OdSmartPtr<OdDbHatch> createHatchFromCurves(const Boundaries& boundaries);

// From now on a hatch with one loop follows that entity. Both are in a drawing.
void associateHatch(OdDbHatch& hatch, OdDbObjectId boundary);

}  // namespace TD_DGN_IMPORT
