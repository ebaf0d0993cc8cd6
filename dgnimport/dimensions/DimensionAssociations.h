// Points of dimensions that follow other elements go on doing so in the drawing.
#pragma once

#include <map>

#include "dgn/source/elements/linkages/OdDgAssociation.h"
#include "dgnimport/dimensions/DimensionSettings.h"

namespace TD_DGN_IMPORT {

using DimensionAssociations = std::map<int, OdDgAssocPointRootPtr>;  // by the dimension's point
DimensionAssociations collectDimensionAssociations(const OdDgDimension& dimension);

// The tie is made when all elements have arrived: what is measured may come behind its dimension.
// What can't be found then is left out without a word.
void addDimensionAssociation(const DimensionSegment& segment,
                             const DimensionAssociations& associations,
                             const OdDbDimension& entity);

}  // namespace TD_DGN_IMPORT
