// Shape fonts for East Asian scripts. Their letters have the double-byte codes of a code page.
#pragma once

#include "kit/runtime/OdString.h"

// By the name of its file, with or without folder and extension; undefined for other fonts.
OdCodePageId odBigFontCodePage(const OdString& fileName);
// The first byte is the high one. What is no code of that page is taken as Unicode.
QChar odDecodeBigFontUnit(uint16_t unit, OdCodePageId codePage);
