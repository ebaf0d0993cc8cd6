// Patterns of designs as those of hatches.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbHatch.h"

namespace TD_DGN_IMPORT {

struct AreaPattern {
  const OdDgGraphicsElement& area;
  const OdDgGraphicsElement& source;  // that has the linkage: the area, a part of it, or its cell
  const OdDgPatternLinkage& linkage;
};

// False when the hatch can't show the pattern. Symbols are then drawn into a block of their own, to
// which this block gets a reference.
bool setPattern(OdDbHatch& hatch, const AreaPattern& pattern, OdDbBlockTableRecord& block);

}  // namespace TD_DGN_IMPORT
