// What a dimension of a drawing needs beside its points to look and read as it did in the design.
#pragma once

#include <optional>

#include "dgn/source/dimensions/OdDgDimensionLayout.h"
#include "kit/database/OdDbDimension.h"

namespace TD_DGN_IMPORT {

// One segment of a dimension, which becomes a dimension of its own.
struct DimensionSegment {
  const OdDgDimension& dimension;
  const OdDgDimDrawListener::Measure& measure;
  const OdDgDimDrawListener::Text text;
};

// The variables alone; for a style without a length.
void applyDgnDimensionVars(const DimensionSegment& segment, std::optional<double> length,
                           OdDbDatabase& drawing, OdDbDimVars& vars);
// Variables and text, with the text in its place. The entity must be in the drawing.
void applyDgnDimensionSettings(const DimensionSegment& segment, OdDbDimension& entity);

}  // namespace TD_DGN_IMPORT
