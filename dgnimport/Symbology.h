// Colours, weights, line styles and the other properties of elements, as drawings have them.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/graphics/OdGiDgLineStyleModifiers.h"

class OdDgModel;

namespace TD_DGN_IMPORT {

// An index where one shows exactly the same colour, else red, green and blue.
OdCmColor dgnColorIndexToCmColor(const OdDgDatabase* design, uint32_t color);
// The same for a colour that an element is drawn in.
OdCmColor entityColorToCmColor(const OdCmColor& color, const OdDgDatabase* design);
// With what the governing view lets its level say.
OdCmColor getTextColor(const OdDgGraphicsElement& text);

// By the option "LineWeightsMap": what a drawing stores, not the width that a design is drawn in.
int dgnWeightToLineWeight(uint32_t weight);

// Continuous for a style that hasn't been imported.
OdDbObjectId lineStyleToLinetypeId(const OdDbDatabase& drawing, OdDgDatabase* design,
                                   uint32_t lineStyle);

// What the governing view makes of the symbology of an element's part.
SymbologyRecord shownSymbology(const OdDgGraphicsElement& element, SymbologyRecord ofPart);

// In views that show it, the symbology that a level gives to its elements whatever they say.
void applyLevelOverrideSymbology(OdDgElementId level, uint32_t& color, uint32_t& weight,
                                 uint32_t& style);

uint32_t getElementLevelLineStyle(const OdDgGraphicsElement& element);  // by level without a level

// Keeps in the entity what its element, which lies in the model, changes about its line style. Both
// may be null.
void setEntityLineStyleModifiers(OdDbEntity& entity, const OdGiDgLineStyleModifiers* modifiers,
                                 double scale, const OdDgModel* model);

// In place of 0 that of the design, or else 1.
double usableLineStyleScale(double scale, OdDgDatabase* design);
// The factor of the line styles of an element's model; never 0.
double getElementLineStyleScale(const OdDgGraphicsElement& element);
// The master unit, in which line styles are, in the element's own coordinates: those of shared cell
// definitions are UORs.
double lineStyleUnitAt(const OdDgElement& element);

// Gives an entity that is in a drawing the layer, symbology, material and visibility of an element.
void copyEntityProperties(const OdDgGraphicsElement& element, OdDbEntity& entity);

// Puts a new entity into a block, with the element's properties. From now on it stands for the
// element.
OdDbObjectId appendImportedEntity(const OdDgGraphicsElement& element, const OdDbEntityPtr& entity,
                                  OdDbBlockTableRecord& owner);

}  // namespace TD_DGN_IMPORT
