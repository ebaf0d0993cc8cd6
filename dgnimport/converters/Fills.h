// What lies inside of closed elements.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "kit/database/OdDbBlockTableRecord.h"

namespace TD_DGN_IMPORT {

// The colour and the pattern of lines within an outline. They come before the outline, so that this
// is seen.
void importFill(const OdDgGraphicsElement& element, const OdGePoint3dArray& outline,
                OdDbBlockTableRecord& owner);

// Gradients and patterns of symbols are seen only where the element is drawn.
bool hasFillToDraw(const OdDgGraphicsElement& element);

}  // namespace TD_DGN_IMPORT
