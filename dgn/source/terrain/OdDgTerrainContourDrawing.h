// Contours as they are shown: smoothed, and with their elevation written into gaps.
#pragma once

#include "dgn/source/terrain/OdDgTerrain.h"

// With the traits that the options have given. One that needs more labels than are left gets none,
// and answers false.
bool odDgDrawContour(const OdDgTerrain& terrain, const OdDgTerrainContourOptions& options,
                     const OdGePoint3dArray& contour, bool isDepression, OdGiWorldDraw& draw,
                     size_t& labelsLeft);
