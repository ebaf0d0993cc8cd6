// How much room text takes. One set of measures stands for every typeface: where texts and tables
// lie must not depend on the fonts that a machine has.
#pragma once

#include "kit/geometry/OdGeValues.h"
#include "kit/runtime/OdRxObject.h"

class OdGiGeometry;
struct OdGiTextStyle;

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
  virtual OdResult drawCharacter(uint16_t code, OdGePoint2d& moved, OdGiGeometry& out) const;

  // --- the measures that stand for every typeface
  // In parts of the em square.
  static constexpr double kCapital = 0.718;  // height of a capital letter: the height of a text
  static constexpr double kDescent = 0.207;
  static constexpr double kHeight = 1.117, kInternalLeading = 0.117;

  static double advance(QChar c);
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
