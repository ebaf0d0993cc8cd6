// How much room text takes. One set of measures stands for every typeface: where texts and tables
// lie must not depend on the fonts that a machine has.
#pragma once

#include "kit/geometry/OdGeValues.h"

struct OdGiTextStyle;

class OdFont {
 public:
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
