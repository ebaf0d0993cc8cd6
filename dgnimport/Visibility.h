// Whether an element is seen, by itself, by its level, and by the view that the import follows.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"

class OdDbEntity;

namespace TD_DGN_IMPORT {

// For elements that are imported only when they are seen: with the levels' own settings.
bool isElementVisible(const OdDgGraphicsElement& element);
// For those that are imported anyhow: layers hide what levels hide, so only masks count.
void applyElementVisibility(const OdDgGraphicsElement& element, OdDbEntity& entity);

}  // namespace TD_DGN_IMPORT
