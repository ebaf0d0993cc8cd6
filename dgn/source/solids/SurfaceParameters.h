// A trimmed B-spline surface in the plane of its parameters, which run from 0 to 1: its outlines,
// its triangles, and its rules, which are lines of one constant parameter.
#pragma once

#include "dgn/source/solids/OdDgBSplineSurface.h"

namespace NURBSTools2 {

// What lies within an odd number of them is the surface. A loop closes by itself.
using TrimLoops = OdArray<OdGePoint2dArray>;

TrimLoops collectTrimLoops(const OdDgBSplineSurface& element);
OdGeExtents2d boxOf(const TrimLoops& loops);
bool isPointInLoop(const OdGePoint2d& point, const OdGePoint2dArray& loop);

// Even lines over a box, and a line at every knot within it; in rising order. Their number is the
// host's, unless a density of 0 or more is given or the element's rules are to count.
struct GridLine {
  double at = 0;
  bool mayBeCrease = false;  // at a knot, and at both ends
};
struct Grid {
  std::vector<GridLine> u, v;
};
Grid computeGridLines(const OdDgBSplineSurface& element, const OdGeNurbSurface& surface,
                      const OdGeExtents2d& box, int density = -1, bool useRuleLines = false);

// No triangle crosses a grid line. Loops without an area stand for their box.
struct Triangulation {
  OdGePoint2dArray points;
  std::vector<bool> mayBeOnCrease;  // for each point
  std::vector<int> triangles;       // as a shell takes them
};
Triangulation triangulateSurface(const OdDgBSplineSurface& element, const OdGeNurbSurface& surface);

// The pieces of rules that lie within the loops. The loops get a point where a rule meets them.
struct RulePiece {
  double at = 0;       // the constant parameter
  OdGeInterval along;  // the other one
};
std::vector<RulePiece> clipIsoLines(TrimLoops& loops, const OdGeDoubleArray& params,
                                    bool constantU);
// Cuts them where a knot of their direction occurs more than once.
std::vector<RulePiece> splitAtCreaseKnots(const OdGeNurbSurface& surface,
                                          const std::vector<RulePiece>& pieces, bool constantU);

}  // namespace NURBSTools2
