// What one object changes about the DGN line style that it is drawn in. Goes with the traits.
#pragma once

#include <optional>

#include "kit/runtime/OdRxObject.h"

// As designs and drawings store them: a word of these, then a number for each of the first seven.
struct OdGiDgLineStyleOptions {
  enum Option : uint32_t {
    kScale = 0x1,
    kDashScale = 0x2,
    kGapScale = 0x4,
    kStartWidth = 0x8,
    kEndWidth = 0x10,
    kShift = 0x20,
    kFraction = 0x40,
    kCentered = 0x80,
    kMultilineTarget = 0x1800,  // only in designs
    kAbsoluteWidths = 0x2000,   // not multiplied by the scale
    kCorner1 = 0x40000000,
    kCorner2 = 0x80000000
  };
  static constexpr int kOptionsWithValues = 7;
};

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
