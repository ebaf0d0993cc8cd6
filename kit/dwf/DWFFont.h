// Fonts that packages bring along. They are not used, only their names are.
#pragma once

#include <vector>

#include "kit/runtime/OdString.h"

// The family name of an embedded font, in the form of DWF packages (its content packed and
// scrambled behind a plain header) or of DWFx packages (TrueType); empty when it can't be told.
OdString dwfFontFamily(const std::vector<uint8_t>& font);
