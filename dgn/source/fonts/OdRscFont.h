// The fonts of resource files, which designs know by the numbers 0 to 255. They draw their letters,
// and drawings can have them as shape fonts.
#pragma once

#include <QStringList>

#include "dgn/source/fonts/OdRscFontRecord.h"
#include "kit/graphics/OdFont.h"
#include "kit/graphics/OdGlyphOutline.h"

class OdRscFont : public OdFont {
  ODRX_DECLARE(OdRscFont, OdFont)
  OdRscFont() { flags |= kIsResourceFont; }
  void initFromRecord(const OdRscFontRecord& record);

  double getAbove() const override { return above_; }
  double getBelow() const override { return below_; }
  double getScaleFactor() const { return 1; }  // of the heights of its texts
  bool hasCharacter(uint16_t code) const override { return places_.count(code); }
  int getAvailableChars(std::vector<uint16_t>& codes) const override;
  // The font's default character stands for one that it lacks.
  OdResult drawCharacter(uint16_t code, OdGePoint2d& moved, OdGiGeometry& out,
                         const OdTextProperties& properties = {}) const override;
  OdResult drawCharacter(uint16_t code, OdGePoint2d& moved, const OdGiCommonDraw& draw,
                         const OdTextProperties& properties = {}) const override;

  // False, and the file stays as it was, when it can't be written or the font doesn't fit into one.
  bool writeRscFontAsShx(const OdString& path) const;

 private:
  static constexpr uint32_t kIsResourceFont = 0x200;
  void drawGlyph(uint16_t code, OdGePoint2d& moved, OdGiGeometry& out,
                 const OdTextProperties& properties, bool isFilled) const;

  OdRscFontRecord record_;
  double above_ = 1, below_ = 0;
  std::map<uint16_t, size_t> places_;  // of the characters, by their codes
  mutable std::map<uint16_t, OdGlyphOutline> outlines_;
};

class OdDgRscFontMap {
 public:
  // A font of a later file takes the place of an earlier one. There is always one with the default
  // name.
  void rebuild(const QStringList& paths, const OdString& defaultFontName);

  OdString getRscFontName(uint32_t number) const;              // empty for one that isn't there
  void setRscFontName(uint32_t number, const OdString& name);  // eInvalidIndex from 256 on
  int findRscFontNumber(const OdString& name) const;  // whatever the letters' case; -1 for none
  OdSmartPtr<OdRscFont> getRscFontObject(const OdString& name) const;  // likewise; null for none

 private:
  std::array<OdString, 256> names_;
  OdFontTable fonts_;
};
