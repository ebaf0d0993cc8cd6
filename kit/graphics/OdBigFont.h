// Shape fonts for East Asian scripts. Their letters have the double-byte codes of a code page.
#pragma once

#include <set>

#include "kit/runtime/OdBytes.h"
#include "kit/runtime/OdString.h"

// By the name of its file, with or without folder and extension; undefined for other fonts.
OdCodePageId odBigFontCodePage(const OdString& fileName);

// The letters that a file holds, without their shapes.
class OdBigFont {
 public:
  // Raises for a file that is no big font.
  OdBigFont(OdByteReader file, OdCodePageId codePage);

  bool hasCharacter(QChar letter) const;
  // Texts mix Unicode with the font's own codes, the first byte being the high one. What is no
  // letter of the font is taken as a code, and what is no code either as Unicode.
  QChar letterOf(uint16_t unit) const;

 private:
  std::set<uint16_t> codes_;
  OdCodePageId codePage_;
};
