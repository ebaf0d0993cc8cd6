// Fonts that packages bring along. They are not used, only their names are.
#pragma once

#include <vector>

#include "kit/runtime/OdString.h"

struct DWFFontFace {
  OdString family;                    // empty when it can't be told
  bool bold = false, italic = false;  // of TrueType fonts
};

// Of an embedded font in the form of DWF packages (its content packed and scrambled behind a plain
// header) or of DWFx packages (TrueType).
DWFFontFace dwfFontFace(const std::vector<uint8_t>& font);
