// Texts of a segment that have a look of their own, in one or more lines.
#pragma once

#include "dgn/source/dimensions/text/OdDgDimTextBlock.h"

// A * in a text stands for the value.
OdDgDimTextBlock layoutItems(const OdDgDimension& dimension,
                             const std::vector<OdSmartPtr<OdDgDimensionTextItemLinkage>>& items,
                             const OdString& value);
