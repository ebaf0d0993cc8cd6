// Fonts and text styles.
#pragma once

#include "kit/database/OdDbRecords.h"
#include "kit/graphics/OdGiTextStyle.h"

class OdDbBaseHostAppServices;
class OdDgDatabase;

namespace TD_DGN_IMPORT {

// The name of the shape font that stands for a resource font; empty for other fonts. Unless the
// services find it, it is written into the folder, or without one into the services' font folder.
OdString resolveDgnFontToShx(const OdString& fontName, OdDgDatabase* design,
                             OdDbBaseHostAppServices& services, const OdString& folder);

// What a text style of a drawing says of the font and the shape of its texts, and back.
OdGiTextStyle giTextStyleOf(const OdDbTextStyleTableRecord& record);
void applyGiTextStyle(const OdGiTextStyle& style, OdDbTextStyleTableRecord& record);

// A text style of the drawing that draws alike; the one with the style's name comes first. Null
// when there is none. Width factor and slant belong to the texts.
OdDbObjectId findTextStyle(const OdDbDatabase& drawing, const OdGiTextStyle& style);
OdDbObjectId findTextStyleOfAnySize(const OdDbDatabase& drawing, const OdGiTextStyle& style);
// One that draws alike, or else a new one, called "Style_0" and so on.
OdDbObjectId getOrCreateTextStyle(OdDbDatabase& drawing, const OdGiTextStyle& style);

// The code that begins a run of multi-line text in the style's font; empty without one.
OdString fontCode(const OdGiTextStyle& style, int charsetDigits = 1);

}  // namespace TD_DGN_IMPORT
