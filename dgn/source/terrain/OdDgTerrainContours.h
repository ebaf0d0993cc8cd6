// The lines along which a triangulated surface has the elevations that are multiples of an
// interval.
#pragma once

#include "dgn/source/terrain/OdDgTerrainSurface.h"

struct OdDgTerrainContours {
  // From the lowest up. Open ones begin at their end with the lower x; closed ones begin and end at
  // their point with the lowest x, and run clockwise.
  OdArray<OdGePoint3dArray> lines;
  OdArray<uint8_t> depressions;  // 1 for a closed one around nothing but lower ground
  bool areTooMany = false;       // to tell them apart: there are none then
};

// The points stand for the vertices; eInvalidIndex where there are too few. Elevations that are
// multiples of the last interval as well are left out, unless it is 0.
OdDgTerrainContours odDgTerrainContours(const OdGePoint3dArray& points,
                                        const std::vector<OdDgTerrainTriangle>& triangles,
                                        double interval, double leftOutInterval = 0);
