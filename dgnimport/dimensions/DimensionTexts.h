// The texts of dimensions in the form that drawings have for them.
#pragma once

#include "dgn/source/dimensions/OdDgDimension.h"
#include "kit/database/OdDbObjectId.h"
#include "kit/graphics/OdCmColor.h"

class OdDbDatabase;

namespace TD_DGN_IMPORT {

OdDbObjectId getDimensionTextStyle(const OdDgDimension& dimension, OdDbDatabase& drawing);

// What stands in place of the measured value, with "<>" for that value; empty for the value alone.
// Style and colour are those that the dimension has in the drawing.
OdString buildDimensionText(const OdDgDimension& dimension, int point, OdDbObjectId style,
                            const OdCmColor& color);

}  // namespace TD_DGN_IMPORT
