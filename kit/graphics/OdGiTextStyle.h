// The font and the shape of drawn text.
#pragma once

#include "kit/graphics/OdFont.h"

struct OdGiTextStyle {
  OdString name;  // of the style that it comes from; may be empty

  // Either the typeface of an outline font, or the file of a shape font with a second one for the
  // characters that need two bytes.
  OdString typeface;
  bool bold = false, italic = false;
  int charset = 0, pitchAndFamily = 0;
  OdString fileName, bigFontFileName;
  bool isShapeFont() const { return typeface.isEmpty() && !fileName.isEmpty(); }
  OdSmartPtr<OdFont> font;  // that draws its letters, where one is at hand

  double textSize = 1;
  double widthFactor = 1;
  double tracking = 1;  // of the distance between characters
  // A length that is added behind each character, or with fixedWidth the distance from the start of
  // one to that of the next.
  double characterSpacing = 0;
  bool fixedWidth = false;
  double obliquingAngle = 0;  // radians
  bool vertical = false, upsideDown = false, backwards = false;
  bool underlined = false, overlined = false;
};
