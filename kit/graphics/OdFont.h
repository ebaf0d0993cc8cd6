// How much room text takes. One set of measures stands for every typeface: where texts and tables
// lie must not depend on the fonts that a machine has.
#pragma once

#include <cmath>
#include <map>

#include "kit/geometry/OdGeValues.h"
#include "kit/runtime/OdRxObject.h"

class OdGiCommonDraw;
class OdGiGeometry;
struct OdGiTextStyle;

struct OdTextProperties {
  bool vertical = false;
  double tracking = 1;  // of the advances along a line
};

// A font that knows its own letters derives from it.
class OdFont : public OdRxObject {
  ODRX_DECLARE(OdFont, OdRxObject)
  OdString fileName;
  uint32_t flags = 0;

  // Above and below the baseline, in the font's own units.
  virtual double getAbove() const { return kCapital; }
  virtual double getBelow() const { return kDescent; }
  double getHeight() const { return getAbove() + getBelow(); }
  virtual bool hasCharacter(uint16_t code) const { return true; }
  virtual int getAvailableChars(std::vector<uint16_t>& codes) const;  // and how many they are
  // At the origin, in the font's own units; `moved` tells where the next one begins. A font without
  // outlines draws nothing.
  virtual OdResult drawCharacter(uint16_t code, OdGePoint2d& moved, OdGiGeometry& out,
                                 const OdTextProperties& properties = {}) const;
  // The same without any fill.
  virtual OdResult drawCharacter(uint16_t code, OdGePoint2d& moved, const OdGiCommonDraw& draw,
                                 const OdTextProperties& properties = {}) const;
  // From the origin along X, in the room that the measures below give it. Unless it is raw, codes
  // such as "%%d" stand for their signs.
  void drawText(const OdString& text, bool raw, const OdGiTextStyle& style,
                OdGiGeometry& out) const;
  static OdString withSigns(OdString text);  // in the place of their codes

  // --- the measures that stand for every typeface
  // In parts of the em square.
  static constexpr double kCapital = 0.718;  // height of a capital letter: the height of a text
  static constexpr double kDescent = 0.207;
  static constexpr double kHeight = 1.117, kInternalLeading = 0.117;

  static double advance(QChar c);
  // Where the text goes on behind a tab at x: at the next multiple of four text heights from the
  // line's start.
  static double afterTab(double x, double height) {
    const double stop = 4 * height;
    return (std::floor(x / stop + 1e-9) + 1) * stop;
  }
  // Of one plain line that starts at the origin, with capital letters of the given height.
  static OdGeExtents2d textExtents(const OdString& text, double height);

  // The same of a text as a style draws it, before it is mirrored. Vertical text runs down from the
  // origin, its characters centred below one another.
  struct TextBox {
    OdGeExtents2d ink;
    OdGePoint2d end;  // where the next character would begin
  };
  static TextBox textExtents(const OdString& text, const OdGiTextStyle& style);
};

// Fonts by their names, whatever the letters' case.
class OdFontTable {
 public:
  OdSmartPtr<OdFont> getFont(const OdString& name) const;  // null for one that isn't there
  void addFont(const OdString& name, OdFont* font) { fonts_[name.toCaseFolded()] = font; }

 private:
  std::map<OdString, OdSmartPtr<OdFont>> fonts_;
};
