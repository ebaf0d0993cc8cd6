// What the symbol of a pattern becomes in a hatch.
#pragma once

#include <optional>
#include <vector>

#include "kit/graphics/OdHatchPatternLine.h"

namespace TD_DGN_IMPORT {

struct SymbolHatchPattern {
  std::vector<OdHatchPatternLine> lines;  // none: lines can't show it
  double size = 1;                // their scale: the longer side of the symbol with its gaps
  std::optional<uint32_t> color;  // that most of the symbol has, unless it has many
  OdGeVector2d gaps;              // between columns and between rows
};

}  // namespace TD_DGN_IMPORT
