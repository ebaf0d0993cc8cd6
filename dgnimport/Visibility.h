// Whether an element is seen, by itself, by its level, and by the view that the import follows.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"

class OdDbDatabase;
class OdDbEntity;
class OdDgCellHeader;

namespace TD_DGN_IMPORT {

// The first part, at any depth, that is drawn and is no cell; may be null.
OdDgGraphicsElementPtr findFirstGraphicChild(const OdDgElement& element);
// A solid, or an area with holes: it is seen as its first part is.
bool isJudgedAsWhole(const OdDgCellHeader& cell);

// By its own settings, or those that a reference has for it, and by the mask.
bool isLevelShown(OdDgDatabase* design, uint32_t entryId);
// For elements that are imported only when they are seen: with the levels' own settings.
bool isElementVisible(const OdDgGraphicsElement& element);
// For those that are imported anyhow: layers hide what levels hide, so only masks count.
bool isVisibleOnItsLayer(const OdDgGraphicsElement& element);
void applyElementVisibility(const OdDgGraphicsElement& element, OdDbEntity& entity);
void setSeen(OdDbEntity& entity, bool isSeenItself, bool isLevelSeen);

// Where a mask hides all that a layer holds, the layer is switched off instead, and can be switched
// on again. For the finished drawing.
void switchOffHiddenLayers(OdDbDatabase& drawing);

}  // namespace TD_DGN_IMPORT
