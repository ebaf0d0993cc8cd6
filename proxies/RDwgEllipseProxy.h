// Ellipses and their arcs as splines and as circular arcs.
#pragma once

#include "host/shapes/REllipse.h"

class RDwgEllipseProxy : public REllipseProxy {
 public:
  // A cubic spline for each eighth of a turn, in the direction of the ellipse.
  QList<RSpline> approximateWithSplines(const REllipse& ellipse) override;
  // segments: for a whole turn, in steps of four; too few for one arc per quadrant give nothing.
  RPolyline approximateWithArcs(const REllipse& ellipse, int segments) override;
};
