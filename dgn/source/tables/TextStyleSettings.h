// A text style in parts: records that hold only some of its settings, and a mask that tells which.
#pragma once

#include <cmath>

#include "dgn/source/tables/TextStyleData.h"

// The settings that a mask can name, in the order of its bits.
template <class Visit>
void eachSetting(TextStyleData& d, Visit visit) {
  int bit = 0;
  for (uint32_t* v : {&d.fontEntryId, &d.bigFontEntryId}) visit(bit++, *v);
  for (double* v : {&d.width, &d.height, &d.slant, &d.lineSpacing, &d.characterSpacing,
                    &d.underlineOffset, &d.overlineOffset, &d.reservedDoubleA})
    visit(bit++, *v);
  visit(bit++, d.textOffset);
  for (uint16_t* v : {&d.justification, &d.auxiliaryShort, &d.textNodeShort, &d.textDirection})
    visit(bit++, *v);
  for (uint32_t* v : {&d.backgroundBorder.lineStyle, &d.backgroundBorder.lineWeight,
                      &d.backgroundBorder.color, &d.backgroundFillColor})
    visit(bit++, *v);
  visit(bit++, d.backgroundBorderPadding);
  for (uint32_t* v :
       {&d.underline.lineStyle, &d.underline.lineWeight, &d.underline.color, &d.overline.lineStyle,
        &d.overline.lineWeight, &d.overline.color, &d.parentTextStyleEntryId, &d.textFlags})
    visit(bit++, *v);
  visit(bit++, d.overrideFlags);
  visit(bit++, d.color);
}

inline void settingField(OdDgFiler& f, double& v) { f.real(v); }
inline void settingField(OdDgFiler& f, OdGePoint2d& v) {
  f.real(v.x);
  f.real(v.y);
}
template <class Integer>
void settingField(OdDgFiler& f, Integer& v) {
  f.kept(v);
}

inline bool isUsualSetting(double v) { return std::fabs(v) <= kGeTol; }
inline bool isUsualSetting(const OdGePoint2d& v) {
  return isUsualSetting(v.x) && isUsualSetting(v.y);
}
template <class Integer>
bool isUsualSetting(Integer v) {
  return !v;
}
