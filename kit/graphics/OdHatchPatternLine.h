// What patterns of drawings and of designs are made of.
#pragma once

#include "kit/geometry/OdGeValues.h"

// One family of parallel lines, at scale 1 and angle 0 of its pattern.
struct OdHatchPatternLine {
  double angle = 0;
  OdGePoint2d basePoint;
  OdGeVector2d offset;     // from one line to the next, in the pattern's axes
  OdGeDoubleArray dashes;  // negative: gaps; none: solid
};
