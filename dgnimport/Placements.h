// How cells and frames stand.
#pragma once

#include "dgn/source/cells/OdDgCellHeader.h"

namespace TD_DGN_IMPORT {

// How far a cell or a frame is turned, as seen from above: from -pi to pi. 0 for one in space whose
// X axis stands upright.
double getFrame2dRotation(const OdDgCellHeader& frame);
double getFrame3dRotation(const OdDgCellHeader& frame);

// Makes the axes perpendicular, each as long as it was; with `uniform` all as long as the first.
void orthogonalizeTransform(OdGeMatrix3d& m, bool uniform);

}  // namespace TD_DGN_IMPORT
