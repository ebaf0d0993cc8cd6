// The boundary of a hatch as polylines.
#pragma once

#include "host/entities/RHatchEntity.h"

class RDwgHatchProxy : public RHatchProxy {
 public:
  // One for each loop, in their order and without arcs: these become steps of the segment length.
  // Outer boundaries run counter-clockwise, holes clockwise, islands in holes counter-clockwise
  // again.
  QList<RPolyline> getBoundaryAsPolylines(const RHatchData& hatch, double segmentLength) override;
};
