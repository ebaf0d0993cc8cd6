// The fonts of resource files, as they are stored. Their letters are strokes.
#pragma once

#include <array>

#include "kit/runtime/OdBytes.h"

struct OdRscFontChar {
  uint16_t code = 0, advance = 0;
  uint16_t leftExtent = 0, rightExtent = 0;
  std::array<uint8_t, 12> charBytes{};  // these mean nothing to us
  using Stroke = std::vector<std::array<int16_t, 2>>;
  std::vector<Stroke> strokes;
};

// Letters are measured in glyph units; `glyphUnits` of them are drawn as high as `ascent`.
struct OdRscFontRecord {
  uint32_t fontNumber = 0, headerIndex = 0;
  OdString name;
  uint16_t fontFlags = 0;
  uint16_t firstCharCode = 0, lastCharCode = 0;
  uint16_t defaultCharCode = 0;  // stands for those that the font lacks
  uint16_t cellHeight = 0, glyphUnits = 0, ascent = 0, charWidth = 0, spaceWidth = 0;
  std::array<uint8_t, 96> header{};  // as stored, with all that means nothing to us
  std::vector<OdRscFontChar> chars;

  double getAbove() const { return ascent ? ascent : glyphUnits ? glyphUnits : cellHeight; }
  double getBelow() const;
  // From glyph units to those that are drawn.
  double ratio() const { return ascent && glyphUnits ? double(ascent) / glyphUnits : 1; }
  double lineAdvance() const { return ascent ? ascent : cellHeight; }
  double missingWidth() const {
    return spaceWidth ? spaceWidth : charWidth ? charWidth : glyphUnits;
  }
  bool isFilled() const { return (fontFlags & 0xC000) == 0x4000; }
};

// None of a file that is damaged. A font that is only listed has just its number and its name.
std::vector<OdRscFontRecord> readRscFontResources(OdByteReader file);
// The plain font that is always there.
OdRscFontRecord makeFastFontRecord();
