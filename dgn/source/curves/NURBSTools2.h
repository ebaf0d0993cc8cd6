// Knots as designs keep them. They run from 0 to 1; only the inner ones are stored, and none at all
// when they are even. A closed B-spline goes on from its last pole to its first.
#pragma once

#include "kit/geometry/OdGeNurbCurve3d.h"

namespace NURBSTools2 {

// One direction of a curve or surface.
struct Direction {
  int order = 0;
  int poles = 0;
  bool closed = false;
  OdGeKnotVector knots;  // as stored
};

// What a design stores for a whole vector of any range, or for inner knots alone. Those that don't
// fit to the number of poles count as even. Raises eInvalidInput when there are too few poles for
// the order, or for a vector that descends.
OdGeKnotVector makeStoredKnots(const OdGeKnotVector& knots, int order, int poles, bool closed);

// The whole vector for the geometry library: for a closed direction that of a curve whose first
// `order - 1` poles are repeated at the end.
OdGeKnotVector makeFullKnots(const Direction& direction);

// The knots may be of any kind that makeStoredKnots takes. No weights: not rational. Raises
// eInvalidInput or eGeneralModelingFailure.
OdGeNurbCurve3d makeCurve(int order, bool closed, const OdGePoint3dArray& poles,
                          const OdGeKnotVector& knots, const OdGeDoubleArray& weights);

}  // namespace NURBSTools2
