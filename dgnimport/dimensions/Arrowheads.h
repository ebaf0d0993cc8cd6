// Terminators of designs as arrowheads of drawings.
#pragma once

#include "dgn/source/dimensions/OdDgDimension.h"
#include "kit/database/OdDbObjectId.h"

class OdDbDatabase;

namespace TD_DGN_IMPORT {

// The block for a terminator of a dimension, null for the filled arrow. The size is that of the
// dimension's terminators; it becomes that of the arrowhead.
OdDbObjectId getDimensionArrowBlock(uint32_t terminator, const OdDgDimension& dimension,
                                    OdDbDatabase& drawing, double& size);

}  // namespace TD_DGN_IMPORT
