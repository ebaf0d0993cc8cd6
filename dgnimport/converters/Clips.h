#pragma once

#include "kit/database/OdDbBlockReference.h"
#include "kit/graphics/OdGiGeometry.h"

namespace TD_DGN_IMPORT {

// Cuts a block reference that has been placed off where its element is cut off.
void applyClip(const OdGiClipBoundary& boundary, OdDbBlockReference& reference);

}  // namespace TD_DGN_IMPORT
