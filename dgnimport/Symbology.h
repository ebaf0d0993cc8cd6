// Colours, weights, line styles and the other properties of elements, as drawings have them.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/graphics/OdGiDgLineStyleModifiers.h"

namespace TD_DGN_IMPORT {

// An index where one shows exactly the same colour, else red, green and blue.
OdCmColor dgnColorIndexToCmColor(const OdDgDatabase* design, uint32_t color);

int dgnWeightToLineWeight(uint32_t weight);

// Continuous for a style that hasn't been imported.
OdDbObjectId lineStyleToLinetypeId(const OdDbDatabase& drawing, OdDgDatabase* design,
                                   uint32_t lineStyle);

// In views that show it, the symbology that a level gives to its elements whatever they say.
void applyLevelOverrideSymbology(OdDgElementId level, uint32_t& color, uint32_t& weight,
                                 uint32_t& style);

// The factor of the line styles of an element's model; never 0.
double getElementLineStyleScale(const OdDgGraphicsElement& element);

// Gives an entity that is in a drawing the layer, symbology, material and visibility of an element.
void copyEntityProperties(const OdDgGraphicsElement& element, OdDbEntity& entity);

// Puts a new entity into a block, with the element's properties. From now on it stands for the
// element.
OdDbObjectId appendImportedEntity(const OdDgGraphicsElement& element, const OdDbEntityPtr& entity,
                                  OdDbBlockTableRecord& owner);

}  // namespace TD_DGN_IMPORT
