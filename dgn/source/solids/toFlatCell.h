// What solid things become in a 2D design.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"

// A cell of curves, as they are seen from above.
OdDgElementPtr toFlatCell(const OdDgGraphicsElement& solid,
                          const std::vector<OdDgElementPtr>& curves);
inline OdDgElementPtr toFlatCell(const OdDgGraphicsElement& solid) {
  std::vector<OdDgElementPtr> curves;
  solid.explode(curves);
  return toFlatCell(solid, curves);
}
