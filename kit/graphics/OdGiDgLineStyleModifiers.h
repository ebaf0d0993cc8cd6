// What one object changes about the DGN line style that it is drawn in. Goes with the traits.
#pragma once

#include <optional>

#include "kit/runtime/OdRxObject.h"

class OdGiDgLineStyleModifiers : public OdRxObject {
  ODRX_DECLARE(OdGiDgLineStyleModifiers, OdRxObject)
  std::optional<double> dashScale, gapScale;
  std::optional<double> startWidth, endWidth;  // with both, the width changes along the curve
  bool absoluteWidths = false;                 // not multiplied by the scale
  enum ShiftMode { kNoShift, kDistance, kFraction, kCentered };
  ShiftMode shiftMode = kNoShift;
  double shift = 0;
  int cornerMode = 0;  // 1; 2: the pattern runs on over the vertices

  bool isEmpty() const {
    return !dashScale && !gapScale && !startWidth && !shiftMode && !cornerMode;
  }
};
