// Cells that are one thing, whatever priorities their components have.
#pragma once

#include "dgn/source/cells/OdDgCellHeader.h"

// That its pattern fills the area which its components bound.
bool cellHasAreaPattern(const OdDgCellHeader& cell);
