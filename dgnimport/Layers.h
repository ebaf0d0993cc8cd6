// The layers that levels have become.
#pragma once

#include "dgn/source/tables/OdDgLevelTable.h"
#include "kit/database/OdDbDatabase.h"

namespace TD_DGN_IMPORT {

// What the reference that is being imported has in place of a level of its design, else that level.
OdDgElementId shownLevel(OdDgElementId level);
// The same text for levels that give their elements the same look.
OdString describeLevel(const OdDgLevelTableRecord& level);

// Layer "0" for a level that hasn't been imported. A level that a reference shows otherwise than
// its design does gets a further layer, one for each look.
OdDbObjectId layerOfLevel(OdDgElementId level, OdDbDatabase& drawing);

}  // namespace TD_DGN_IMPORT
