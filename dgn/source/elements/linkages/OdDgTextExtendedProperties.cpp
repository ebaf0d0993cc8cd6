/*
 * Stores text properties together with the bits that make them count. The value setters go through
 * change(), which first marks the listed properties by setOverride() and then returns the data to
 * write to. Where a flag switches the value on, the setter sets that flag too, either by the
 * flag's own setter, which may mark a further property, or directly in the data.
 */
#include "dgn/source/elements/linkages/OdDgTextExtendedProperties.h"

using Overrides = OdDgTextStyleOverrideFlags;

TextExtendedPropertiesData& OdDgTextExtendedProperties::change(
    std::initializer_list<int> ownProperties) {
  for (int property : ownProperties) setOverride(property, true);
  return editExtendedProperties();
}

void OdDgTextExtendedProperties::setOverride(int property, bool on) {
  Data& data = editExtendedProperties();
  data.setOverride(property, on);
  // This flag is set whichever way the property goes, and nothing here clears it again. Properties
  // from 32 on don't touch it.
  if (property < 32) data.set(Data::kStyleOverrides, true);
}

double OdDgTextExtendedProperties::getCharacterSpacing(int* type) const {
  if (type)
    *type = getAbsoluteSpacingFlag()     ? kAbsolute
            : getFixedWidthSpacingFlag() ? kFixedWidth
            : getSpacingFactorFlag()     ? kFactor
                                         : kNormalSpacing;
  return extendedProperties().characterSpacing;
}

void OdDgTextExtendedProperties::setCharacterSpacing(double value, int type) {
  Data& data = change({});
  data.characterSpacing = value;
  // With an unknown type the value is already stored, and the flags keep the former type.
  if (type < kNormalSpacing || type > kFactor) return;
  data.set(Data::kAbsoluteSpacing, type == kAbsolute);
  data.set(Data::kFixedWidthSpacing, type == kFixedWidth);
  data.set(Data::kSpacingFactor, type == kFactor);
  // kNormalSpacing clears the three flags above but doesn't count as an override.
  if (type) data.set(Data::kStyleOverrides, true);
}

void OdDgTextExtendedProperties::setLineSpacingType(int type) {
  change({Overrides::kLineSpacingType}).set(Data::kLineSpacingType, uint32_t(type));
}

void OdDgTextExtendedProperties::setSlant(double angle) {
  change({Overrides::kSlant}).slant = angle;
  // An angle within kGeTol of 0 leaves kSlanted as it was; setSlantFlag(false) is what switches it
  // off.
  if (std::fabs(angle) > kGeTol) change({kSlantFlag}).set(Data::kSlanted, true);
}

void OdDgTextExtendedProperties::setUnderlineOffset(double offset) {
  setUnderlineFlag(true);
  change({Overrides::kUnderlineOffset}).underlineOffset = offset;
}

void OdDgTextExtendedProperties::setOverlineOffset(double offset) {
  setOverlineFlag(true);
  change({Overrides::kOverlineOffset}).overlineOffset = offset;
}

void OdDgTextExtendedProperties::setOffset(const OdGePoint2d& offset) {
  Data& data = change({Overrides::kOffset});
  data.offset = offset;
  data.set(Data::kOffset, true);
}

void OdDgTextExtendedProperties::setCodePage(uint32_t windowsNumber) {
  change({}).codePage = windowsNumber;
  setCodePageFlag(true);
}

void OdDgTextExtendedProperties::setExtLength(double length) {
  change({}).extLength = length;
  setExtLengthFlag(true);
}

void OdDgTextExtendedProperties::setBigFont(uint32_t font) {
  change({}).bigFont = font;
  setBigFontFlag(font);
}

void OdDgTextExtendedProperties::setTextStyleId(uint32_t entryId) {
  change({}).textStyleId = entryId;
  setTextStyleFlag(true);
}

void OdDgTextExtendedProperties::setUnderlineStyle(const SymbologyRecord& style) {
  setUnderlineStyleFlag(true);
  // The flag's setter has marked kUnderlineStyle by now, so only weight and colour are left to
  // mark.
  change({kUnderlineWeight, kUnderlineColor}).underline = style;
}

void OdDgTextExtendedProperties::setOverlineStyle(const SymbologyRecord& style) {
  setOverlineStyleFlag(true);
  change({kOverlineWeight, kOverlineColor}).overline = style;
}

void OdDgTextExtendedProperties::setBackground(const SymbologyRecord& border, uint32_t fillColor,
                                               const OdGePoint2d& padding) {
  // Marks six properties at once and then fills the data directly, so that border, fill and
  // padding change together.
  Data& data = change({Overrides::kBackground, kBackgroundLineStyle, kBackgroundWeight,
                       kBackgroundBorderColor, kBackgroundFillColor, kBackgroundPadding});
  data.set(Data::kBackground, true);
  data.backgroundBorder = border;
  data.backgroundFillColor = fillColor;
  data.backgroundPaddingX = padding.x;
  data.backgroundPaddingY = padding.y;
}
