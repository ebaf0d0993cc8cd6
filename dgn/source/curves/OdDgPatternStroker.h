// The patterns within closed elements, as they are drawn.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"

// The patterns of the element or, where it has none, of the cell that it belongs to. Nothing where
// the view shows no patterns.
void drawElementPatterns(const OdDgGraphicsElement& element, OdGiWorldDraw& draw);

// The pattern of an element, and who has it: the element or the cell that it belongs to. Null for
// both when there is none.
std::pair<OdDgGraphicsElementPtr, OdSmartPtr<OdDgPatternLinkage>> findPattern(
    const OdDgGraphicsElement& element);
// Where the lines of a pattern begin, in the element's units.
OdGePoint3d getPatternOrigin(const OdDgGraphicsElement& holder, const OdDgPatternLinkage& pattern,
                             double unit);
