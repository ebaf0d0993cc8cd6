// The fonts of resource files, which designs know by the numbers 0 to 255. Their letters are
// strokes; drawings can use them as shape fonts.
#pragma once

#include <QStringList>
#include <array>

#include "kit/runtime/OdBytes.h"

struct OdRscFontChar {
  uint16_t code = 0, advance = 0;
  using Stroke = std::vector<std::array<int16_t, 2>>;
  std::vector<Stroke> strokes;
};

// Letters are measured in glyph units; `glyphUnits` of them are drawn as high as `ascent`.
struct OdRscFontRecord {
  uint32_t fontNumber = 0;
  OdString name;
  uint16_t cellHeight = 0, glyphUnits = 0, ascent = 0, charWidth = 0, spaceWidth = 0;
  std::vector<OdRscFontChar> chars;

  double getAbove() const { return ascent ? ascent : glyphUnits ? glyphUnits : cellHeight; }
  double getBelow() const;
};

// None of a file that is damaged. A font that is only listed has just its number and its name.
std::vector<OdRscFontRecord> readRscFontResources(OdByteReader file);
// The plain font that is always there.
OdRscFontRecord makeFastFontRecord();
// False, and the file stays as it was, when it can't be written or the font doesn't fit into one.
bool writeRscFontAsShx(const OdRscFontRecord& font, const OdString& path);

class OdDgRscFontMap {
 public:
  // A font of a later file takes the place of an earlier one. There is always one with the default
  // name.
  OdDgRscFontMap(const QStringList& paths, const OdString& defaultFontName);

  // Null for a font that isn't there.
  const OdRscFontRecord* find(uint32_t number) const;
  const OdRscFontRecord* find(const OdString& name) const;  // whatever the letters' case

 private:
  std::array<OdRscFontRecord, 256> slots_;  // those without a name are empty
};
