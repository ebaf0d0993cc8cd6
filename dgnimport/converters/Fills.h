// What lies inside of closed elements.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "kit/database/OdDbBlockTableRecord.h"

namespace TD_DGN_IMPORT {

// The colour, the gradient and the pattern of lines in a closed element, as hatches. They come
// before the outline, so that this is seen.
void importFill(const OdDgGraphicsElement& element, OdDbBlockTableRecord& owner);

// Patterns of symbols are seen only where the element is drawn.
bool hasSymbolsToDraw(const OdDgGraphicsElement& element);

}  // namespace TD_DGN_IMPORT
