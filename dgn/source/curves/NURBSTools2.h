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
  OdGeKnotVector knots;   // a whole vector of any range, the inner ones alone, or none
  bool endsMeet = false;  // the last pole, or row of them, lies on the first
};

bool meet(const OdGePoint3d& a, const OdGePoint3d& b);  // but for rounding

// Circles and cylinders are called closed, but their poles come round by themselves and their knots
// are those of an open B-spline.
bool isClosedByPoles(const Direction& direction);

// Whether their number fits that of the poles, in one of the forms.
bool knotsFit(const Direction& direction);

// What follows raises eInvalidInput when there are too few poles for the order, and for knots that
// descend. Knots that don't fit count as even.

// What a design stores.
OdGeKnotVector makeStoredKnots(const Direction& direction);

// The whole vector for the geometry library. It is longer by `order - 1` where as many of the first
// poles have to be repeated at the end.
OdGeKnotVector makeFullKnots(const Direction& direction);

// No weights: not rational. Raises eGeneralModelingFailure as well.
OdGeNurbCurve3d makeCurve(const Direction& direction, const OdGePoint3dArray& poles,
                          const OdGeDoubleArray& weights);

}  // namespace NURBSTools2
