// The patterns within closed elements, as they are drawn.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"

// Those of the element or, where it has none, of the cell that it belongs to. Nothing where the
// view shows no patterns.
void drawElementPatterns(const OdDgGraphicsElement& element, OdGiWorldDraw& draw);
