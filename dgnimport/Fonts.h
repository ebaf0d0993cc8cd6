// Fonts and text styles.
#pragma once

#include "kit/database/OdDbRecords.h"
#include "kit/graphics/OdGiTextStyle.h"

namespace TD_DGN_IMPORT {

// What a text style of a drawing says of the font and the shape of its texts, and back.
OdGiTextStyle giTextStyleOf(const OdDbTextStyleTableRecord& record);
void applyGiTextStyle(const OdGiTextStyle& style, OdDbTextStyleTableRecord& record);

// A text style of the drawing that draws alike; the one with the style's name comes first. Null
// when there is none. Width factor and slant belong to the texts.
OdDbObjectId findTextStyle(const OdDbDatabase& drawing, const OdGiTextStyle& style);
// Or else a new one, called "Style_0" and so on.
OdDbObjectId getOrCreateTextStyle(OdDbDatabase& drawing, const OdGiTextStyle& style);

// The code that begins a run of multi-line text in the style's font; empty without one.
OdString fontCode(const OdGiTextStyle& style);
// Text as it must stand between such codes.
OdString escapeMText(const OdString& text);

}  // namespace TD_DGN_IMPORT
