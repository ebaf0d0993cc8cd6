// What lies inside of closed elements: a colour, a gradient, a pattern. Each becomes a hatch.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "kit/database/OdDbBlockTableRecord.h"

namespace TD_DGN_IMPORT {

// It has one, and the view that the import follows shows fills.
bool hasShownFillColor(const OdDgGraphicsElement& element);

// Puts the hatches of an element into a block, and then the free-standing curve, face or region
// that is their boundary, so that it lies above them. From now on that stands for the element.
OdDbObjectId importElementFill(const OdDgGraphicsElement& element, const OdDbEntityPtr& boundary,
                               OdDbBlockTableRecord& block);

// The colour of an area that lies in no plane, laid into the nearest one. Drawing shows the rest.
void importFillOfBentArea(const OdDgGraphicsElement& element, OdDbBlockTableRecord& block);

// The hatches of a cell whose closed components are one area with holes, and their outlines. Where
// the block has the components already, those bring their own colours: only the pattern is added.
void importGroupFill(const OdDgGraphicsElement& cell, OdDbBlockTableRecord& block,
                     bool componentsImported);

}  // namespace TD_DGN_IMPORT
