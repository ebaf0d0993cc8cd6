// A gradient as triangles whose corners have colours.
#pragma once

#include "dgn/source/elements/linkages/OdDgFillLinkage.h"
#include "kit/graphics/OdGiDrawable.h"

class OdDgGraphicsElement;

struct OdDgGradientShell {
  OdGePoint3dArray vertices;
  std::vector<int> faces;        // as those of OdGiGeometry::shell
  std::vector<uint32_t> colors;  // of the vertices, as values of OdCmColor
};

// False for an element without an area. No edge is longer than the given length, unless that would
// make more than 30 of them side by side.
bool buildGradientShell(const OdDgGradientFill& gradient, const OdDgGraphicsElement& element,
                        double deviation, double longestEdge, OdDgGradientShell& shell);

// At a point of the unit square around the area.
OdCmColor gradientColorAt(const OdDgGradientFill& gradient, double u, double v);
