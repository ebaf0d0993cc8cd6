// Cells that are one thing, whatever priorities their components have.
#pragma once

#include "dgn/source/cells/OdDgCellHeader.h"

// Whether the cell's pattern fills the area that its components bound.
bool cellHasAreaPattern(const OdDgCellHeader& cell);
