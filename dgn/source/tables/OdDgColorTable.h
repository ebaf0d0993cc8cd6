// The palette of a design, and the colours that go beyond it. A colour index below 256 is an entry
// of the palette; the others name an entry of the database's extended colours, (index / 256) - 1.
// Palettes hold 0x00BBGGRR; entry 255 is the background.
#pragma once

#include <array>

#include "dgn/source/elements/OdDgElement.h"
#include "kit/graphics/OdCmColor.h"

using OdDgPalette = std::array<uint32_t, 256>;

class OdDgColorTable : public OdDgElement {
  ODDG_ELEMENT(OdDgColorTable, OdDgElement, OdDgType::kGroupData, OdDgKind::kColorTable)
  OdDgColorTable() { header_.set(CDGDispHeader::kControl, true); }
  bool isOneOfItsKind() const override { return true; }
  const OdDgPalette& getPalette() const { return palette_; }
  void setPalette(const OdDgPalette& palette) {
    prepareWrite();
    palette_ = palette;
  }

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint16_t leadingWord_ = 0, nameSize_ = 0;
  OdDgPalette palette_{};
  std::array<uint8_t, 64> name_{};
};

// Of a database without a colour table, and without a database.
const OdDgPalette& getDefaultColorTable();
// Replaces it by a file of 768 bytes; anything else leaves it as it was, an empty name restores it.
void loadDefaultColorTable(const OdString& path);

const OdDgPalette& getColorPalette(const OdDgDatabase* database);
bool isValidColorIndex(const OdDgDatabase* database, uint32_t index);
// As red, green and blue. An index that means nothing counts as that of its lowest byte.
OdCmColor getColorByIndex(const OdDgDatabase* database, uint32_t index);
uint32_t getColorRgbByIndex(const OdDgDatabase* database, uint32_t index);  // as palettes have it
// An exact entry of the palette, else one of the extended colours, where it is added if need be.
// Without a database the nearest of the palette. By layer and by block become by level and by cell.
uint32_t getColorIndexByRgb(OdDgDatabase* database, const OdCmColor& color);

// White can't be seen on a white background: there it becomes black. False on others.
bool clearWhiteEntriesForWhiteBackground(OdDgPalette& palette);
