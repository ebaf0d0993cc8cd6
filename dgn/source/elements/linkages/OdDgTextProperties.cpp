/*
 * Changes how a text looks by writing to its extended properties. The setters of values go through
 * change(), which marks the listed properties as set by the text itself. Where a value is an
 * optional part of the record, its flag has to be on as well, since
 * TextExtendedPropertiesData::fields() passes over values whose flag is off. A new setter has to
 * take care of both.
 */
#include "dgn/source/elements/linkages/OdDgTextProperties.h"

using Overrides = OdDgTextStyleOverrideFlags;

// With an empty list nothing is marked, and the caller only gets the data to edit.
TextExtendedPropertiesData& OdDgTextProperties::change(std::initializer_list<int> ownProperties) {
  for (int property : ownProperties) setOverride(property, true);
  return editExtendedProperties();
}

// Properties below 32 turn on kStyleOverrides even when their bit is cleared, so a mask of zero is
// still written; for the higher ones save() turns it on if any bit is left.
void OdDgTextProperties::setOverride(int property, bool on) {
  Data& data = editExtendedProperties();
  data.setOverride(property, on);
  if (property < 32) data.set(Data::kStyleOverrides, true);
}

double OdDgTextProperties::getCharacterSpacing(int* type) const {
  if (type)
    *type = getAbsoluteSpacingFlag()     ? kAbsolute
            : getFixedWidthSpacingFlag() ? kFixedWidth
            : getSpacingFactorFlag()     ? kFactor
                                         : kNormalSpacing;
  return extendedProperties().characterSpacing;
}

void OdDgTextProperties::setCharacterSpacing(double value, int type) {
  Data& data = change({});
  data.characterSpacing = value;
  // A type out of range leaves the spacing flags as they are, but the value is already stored.
  if (type < kNormalSpacing || type > kFactor) return;
  data.set(Data::kAbsoluteSpacing, type == kAbsolute);
  data.set(Data::kFixedWidthSpacing, type == kFixedWidth);
  data.set(Data::kSpacingFactor, type == kFactor);
  if (type) data.set(Data::kStyleOverrides, true);
}

// The field has two bits, so a type of 5 would be kept as 1.
void OdDgTextProperties::setLineSpacingType(int type) {
  change({Overrides::kLineSpacingType}).set(Data::kLineSpacingType, uint32_t(type));
}

void OdDgTextProperties::setSlant(double angle) {
  change({Overrides::kSlant}).slant = angle;
  // An angle of practically zero doesn't turn kSlanted on, but doesn't turn it off either; if it
  // was on, the angle is still written.
  if (std::fabs(angle) > kGeTol) change({kSlantFlag}).set(Data::kSlanted, true);
}

void OdDgTextProperties::setUnderlineOffset(double offset) {
  setUnderlineFlag(true);
  change({Overrides::kUnderlineOffset}).underlineOffset = offset;
}

void OdDgTextProperties::setOverlineOffset(double offset) {
  setOverlineFlag(true);
  change({Overrides::kOverlineOffset}).overlineOffset = offset;
}

void OdDgTextProperties::setOffset(const OdGePoint2d& offset) {
  Data& data = change({Overrides::kOffset});
  data.offset = offset;
  data.set(Data::kOffset, true);
}

void OdDgTextProperties::setCodePage(uint32_t windowsNumber) {
  change({}).codePage = windowsNumber;
  setCodePageFlag(true);
}

void OdDgTextProperties::setExtLength(double length) {
  change({}).extLength = length;
  setExtLengthFlag(true);
}

void OdDgTextProperties::setBigFont(uint32_t font) {
  change({}).bigFont = font;
  // Font 0 becomes false here and so takes the flag back.
  setBigFontFlag(font);
}

void OdDgTextProperties::setTextStyleId(uint32_t entryId) {
  change({}).textStyleId = entryId;
  setTextStyleFlag(true);
}

void OdDgTextProperties::setUnderlineStyle(const SymbologyRecord& style) {
  setUnderlineStyleFlag(true);
  change({kUnderlineWeight, kUnderlineColor}).underline = style;
}

void OdDgTextProperties::setOverlineStyle(const SymbologyRecord& style) {
  setOverlineStyleFlag(true);
  change({kOverlineWeight, kOverlineColor}).overline = style;
}

void OdDgTextProperties::setBackground(const SymbologyRecord& border, uint32_t fillColor,
                                       const OdGePoint2d& padding) {
  Data& data = change({Overrides::kBackground, kBackgroundLineStyle, kBackgroundWeight,
                       kBackgroundBorderColor, kBackgroundFillColor, kBackgroundPadding});
  data.set(Data::kBackground, true);
  data.backgroundBorder = border;
  data.backgroundFillColor = fillColor;
  data.backgroundPaddingX = padding.x;
  data.backgroundPaddingY = padding.y;
}
