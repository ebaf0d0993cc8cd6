/*
 * Holds the place, size, font and look that texts have in common, and lets them be set one by one
 * or together from a text style. Setters of font, size, justification and colour store a value and
 * mark its property as the element's own. takeSettings sends a style's settings through those same
 * setters and takes marks off again at its end, so its order matters. Transforming and scaling
 * both go through the virtual scaleLengths, which changes multipliers counted in kMultiplierUnit.
 * getGiTextStyle reads the resulting state and makes the description that letters are drawn with.
 */
#include "dgn/source/text/OdDgTextExtendedProperties.h"

#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/text/OdDgTextStyleUnit.h"
#include "kit/graphics/OdGiTextStyle.h"

ODRX_DEFINE(OdDgTextExtendedProperties)

OdDgTextAnchor::OdDgTextAnchor(int code) {
  // Base line codes lie four apart, so 16, 20 and 24 give 0, 0.5 and 1 along the text.
  isBaseline = code == 16 || code == 20 || code == 24;
  isKnown = isBaseline || (code >= 0 && code < 15);
  // An unknown code, such as 15 or a negative one, keeps the defaults of the members: left and
  // bottom.
  if (!isKnown) return;
  // The other codes come in threes. Codes 0 to 5 are at the left, 6 to 8 in the centre, 9 to 14 at
  // the right.
  along = isBaseline ? (code - 16) / 8.0 : code < 6 ? 0 : code < 9 ? 0.5 : 1;
  // Within each three the order is top, middle, bottom. Code 7 gives 7 % 3 = 1, so up is 1 - 1 /
  // 2.0 = 0.5; the division must stay one of doubles.
  up = isBaseline ? 0 : 1 - code % 3 / 2.0;
}

// --- place

void OdDgTextExtendedProperties::setOrigin(const OdGePoint3d& origin) {
  prepareWrite();
  origin_ = inOwnForm(origin);
}

// The orientation is an angle in the 2D form and a quaternion in the 3D form, so each setter
// passes on which form this element has.
void OdDgTextExtendedProperties::setAxes(const OdGeMatrix3d& axes) {
  prepareWrite();
  orientation_.setAxes(axes, is3dForm());
}

void OdDgTextExtendedProperties::setRotation(double angle) {
  prepareWrite();
  orientation_.setAngle(angle, is3dForm());
}

void OdDgTextExtendedProperties::setRotation(const OdGeQuaternion& rotation) {
  prepareWrite();
  orientation_.setQuaternion(rotation, is3dForm());
}

bool OdDgTextExtendedProperties::getElementNormal(OdGeVector3d& normal) const {
  normal = getAxes().axis(2);
  return true;
}

// Works on the stored multipliers directly. Unlike setMultiplier it marks nothing as the element's
// own and doesn't ask acceptsMultiplier, so a scaled text goes on following its style as before.
void OdDgTextExtendedProperties::scaleLengths(double along, double across) {
  lengthMultiplier_ *= along;
  heightMultiplier_ *= across;
  properties_.scaleXY(along, across);
}

void OdDgTextExtendedProperties::scaleOwn(double factor) {
  prepareWrite();
  origin_ = {origin_.x * factor, origin_.y * factor, origin_.z * factor};
  scaleLengths(factor, factor);
}

OdResult OdDgTextExtendedProperties::transformByOwn(const OdGeMatrix3d& m) {
  const OdGeMatrix3d axes = getAxes();
  // The text's own directions are carried through m. How long they come out is how much the text
  // grows along and across, whatever its rotation was.
  OdGeVector3d x = m * axes.axis(0), y = m * axes.axis(1);
  origin_ = inOwnForm(m * origin_);
  if (is3dForm()) {
    // In 3D each direction has its own factor: an unrotated text under a matrix that doubles x
    // gets twice the width and keeps its height.
    scaleLengths(x.length(), y.length());
    setAxes(rotationFromAxes(x, y));
    return eOk;
  }
  x.z = y.z = 0;
  // A 2D text keeps its proportions. The larger factor counts for both directions, so a matrix
  // that scales x by 2 and y by 3 makes width and height three times as large.
  const double size = std::max(m.axis(0).convert2d().length(), m.axis(1).convert2d().length());
  scaleLengths(size, size);
  // The sign of the cross product tells a mirrored pair of axes. Mirroring x of an unrotated text
  // gives x = (-1, 0) and y = (0, 1), hence -1. Turning x round again leaves the angle at 0, and
  // the toggled flag carries the mirroring.
  if (x.x * y.y - x.y * y.x < 0) {  // mirrored: the letters are, and the line keeps its direction
    x = -x;
    properties_.set(Data::kBackwards, !getBackwardsFlag());
  }
  // A direction that m reduces to a point has no angle, so the text keeps the one it had.
  if (x.length() > kGeTol) setAxes(rotationFromAxes(x, x.perpVector()));
  return eOk;
}

OdGeVector2d OdDgTextExtendedProperties::storedMultipliers(const OdDgFiler& f) const {
  // True for a 3D element whose filer has no room for 3D, which is when the text gets projected
  // onto the plane.
  const bool isLaidFlat = is3dForm() && !f.holds3d(true);
  const auto seen = [&](int axis) {
    // The share of an axis that is left in the plane. A text tilted by 60 degrees about its own
    // base line keeps half its height, as the cosine is 0.5.
    const double flat = isLaidFlat ? getAxes().axis(axis).convert2d().length() : 1;
    // An axis that stands upright on the plane would give a size of zero. It counts as 1 instead,
    // so the text keeps that multiplier.
    return flat > kGeTol ? flat : 1;
  };
  return {lengthMultiplier_ * seen(0), heightMultiplier_ * seen(1)};
}

void OdDgTextExtendedProperties::multiplierFields(OdDgFiler& f) {
  OdGeVector2d stored = storedMultipliers(f);
  f.real(stored.x);
  f.real(stored.y);
  // When writing, stored may be the flattened size. Copying it back then would shrink the 3D
  // element each time it is filed.
  if (!f.reading()) return;
  lengthMultiplier_ = stored.x;
  heightMultiplier_ = stored.y;
}

// --- properties

void OdDgTextExtendedProperties::setFontEntryId(uint32_t font) {
  prepareWrite();
  // Numbers up to 255 are taken without a lookup. Higher ones must be in the font table, unless
  // there is no database to ask. The check comes before the override is set, so that a refused
  // font leaves the mark alone too.
  if (font > 255 && database() && !database()->getFontTable()->getFontByNumber(font)) return;
  beforeChange();
  fontEntryId_ = font;
  setFontOverride(true);
}

void OdDgTextExtendedProperties::setBigFont(uint32_t font) {
  prepareWrite();
  // Zero passes without a lookup, unlike other numbers where there is a database.
  if (font && database() && !database()->getFontTable()->getFontByNumber(font)) return;
  OdDgTextProperties::setBigFont(font);
}

void OdDgTextExtendedProperties::setTextStyleId(uint32_t entryId) {
  prepareWrite();
  if (database() && database()->getTextStyleTable()->getAt(entryId).isNull()) return;
  OdDgTextProperties::setTextStyleId(entryId);
}

void OdDgTextExtendedProperties::setJustification(uint32_t code) {
  prepareWrite();
  justification_ = uint16_t(code);
  setJustificationOverride(true);
}

void OdDgTextExtendedProperties::setMultiplier(double& member, double value, int property) {
  prepareWrite();
  // A width of 6 is kept as 6 / 0.006 = 1000. A value that acceptsMultiplier refuses leaves the
  // member as it was, but the property is marked as own all the same.
  if (acceptsMultiplier(value)) member = value / kMultiplierUnit;
  setOverride(property, true);
}

uint32_t OdDgTextExtendedProperties::getColorIndex() const {
  return getColorFlag() ? properties_.color : OdDgGraphicsElement::getColorIndex();
}

bool OdDgTextExtendedProperties::keepsOwnColor() const {
  return properties_.textStyleId && properties_.textStyleId != UINT32_MAX;
}

void OdDgTextExtendedProperties::setColorIndex(uint32_t index) {
  prepareWrite();
  // A text with a colour of its own or with a text style gets the colour among its text
  // properties, marked as own. Other texts have it from the element alone.
  if (getColorFlag() || keepsOwnColor()) {
    change({OdDgTextStyleOverrideFlags::kColor}).color = index;
    setColorFlag(true);
  }
  // The element's colour is set in either case, so getColorIndex gives the same index even if the
  // colour flag is switched off later.
  OdDgGraphicsElement::setColorIndex(index);
}

// --- text styles

double odDgTextStyleUnit(const OdDgModel& model) {
  OdDgModelPtr first = &model;
  // The visit has no early end, so found keeps the first model and lets the later ones pass. An
  // empty table leaves the given model in place.
  model.database()->getModelTable()->forEach(kOdDgForRead,
                                             [&first, found = false](OdDgModel& m) mutable {
                                               if (!found) first = &m;
                                               found = true;
                                             });
  const auto perMeter = [](const OdDgModelUnitDescription& u) {
    return u.numerator / u.denominator;
  };
  // From UORs of the first model to its master units, from there to those of this model, then to
  // its working units. With factors of 0.001 and 1 at the ends and 1000 against 1 unit per metre,
  // this gives 0.001 * 1000 / 1 * 1 = 1.
  const double unit = first->getUnitConversionFactor(kUors, kMasterUnits) *
                      perMeter(model.getMasterUnit()) / perMeter(first->getMasterUnit()) *
                      model.getUnitConversionFactor(kMasterUnits, model.getWorkingUnit());
  // A zero or missing unit would make sizes infinite, zero or NaN; such texts are left unscaled.
  return std::isfinite(unit) && unit > 0 ? unit : 1;
}

bool OdDgTextExtendedProperties::applyTextStyle(OdDgElementId id) {
  OdDgTextStyleTableRecordPtr style;
  if (!id.isNull()) {
    const OdDgElementPtr e = id.openElementOrThrow();
    // The kind must be tested before the static_cast below, which checks nothing itself.
    if (!e->isKindOf(OdDgTextStyleTableRecord::rxClass()))
      throw OdError_NotThatKindOfClass(e->isA(), OdDgTextStyleTableRecord::rxClass());
    style = static_cast<OdDgTextStyleTableRecord*>(e.get());
  } else if (database()) {
    style = database()->getTextStyleTable()->getActiveTextStyle();
  }
  if (!style) return false;
  OdDgModelPtr model = odDgModelOf(*this);
  // A text that is in no model yet is measured in the active one. Up to here nothing has been
  // changed, so false means an untouched element.
  if (!model && database()) model = database()->getActiveModelId().open<OdDgModel>();
  if (!model) return false;
  applyTextStyle(*style, odDgTextStyleUnit(*model));
  return true;
}

void OdDgTextExtendedProperties::applyTextStyle(const OdDgTextStyleTableRecord& style,
                                                double lengthOfUor) {
  // A copy, so that scaling leaves the style's own settings as they are.
  TextStyleData settings = style.getSettings();
  settings.scale(lengthOfUor);
  prepareWrite();
  // The setter of this class would look the entry up and drop a number that the table doesn't
  // have, hence the qualified call.
  OdDgTextProperties::setTextStyleId(style.getEntryId());  // that of new texts is in no table
  takeSettings(settings);
}

void OdDgTextExtendedProperties::takeSettings(const TextStyleData& s) {
  using Style = TextStyleData;
  const auto flag = [&s](uint32_t f) { return bool(s.textFlags & f); };
  setFontEntryId(s.fontEntryId);
  setJustification(s.justification);
  setLengthMultiplier(s.width);
  setHeightMultiplier(s.height);
  // Fixed width goes before factor where a style has both flags.
  setCharacterSpacing(s.characterSpacing, flag(Style::kFixedWidthSpacing) ? kFixedWidth
                                          : flag(Style::kSpacingIsFactor) ? kFactor
                                                                          : kNormalSpacing);
  setSlant(s.slant);
  setOffset(s.textOffset);
  setBigFont(s.bigFontEntryId);
  setBackground(s.backgroundBorder, s.backgroundFillColor, s.backgroundBorderPadding);
  setUnderlineOffset(s.underlineOffset);
  setOverlineOffset(s.overlineOffset);
  setUnderlineStyle(s.underline);
  setOverlineStyle(s.overline);
  // A style without a colour must leave the element's colour alone, so its number isn't even
  // looked at.
  if (flag(Style::kColorFlag)) setColorIndex(s.color);

  // The flags follow the values because setting a value can switch on what it belongs to. The
  // style's own flags have the last word.
  setExtFlag20(flag(Style::kFullJustification));
  setSlantFlag(flag(Style::kItalic));
  setBackgroundFlag(flag(Style::kBackground));
  setUnderlineFlag(flag(Style::kUnderline));
  setUnderlineStyleFlag(flag(Style::kUnderlineSymbology));
  setOverlineFlag(flag(Style::kOverline));
  setOverlineStyleFlag(flag(Style::kOverlineSymbology));
  setColorFlag(flag(Style::kColorFlag));
  setSubscriptFlag(flag(Style::kSubscript));
  setSuperscriptFlag(flag(Style::kSuperscript));
  setBoldFlag(flag(Style::kBold));
  setVerticalFlag(s.textDirection & Style::kVertical);
  setBackwardsFlag(s.textDirection & Style::kBackwards);
  setUpsideDownFlag(s.textDirection & Style::kUpsideDown);

  // From here on these follow the style. The size stays the element's own.
  using Flags = OdDgTextStyleOverrideFlags;
  // Must stay the last step: the setters above have marked these properties as own, and a mark
  // left here would cut the text off from later changes of its style.
  for (Flags::Property property : {Flags::kFont,
                                   Flags::kBigFont,
                                   Flags::kSlant,
                                   Flags::kCharacterSpacing,
                                   Flags::kUnderlineOffset,
                                   Flags::kOverlineOffset,
                                   Flags::kJustification,
                                   Flags::kUnderline,
                                   Flags::kOverline,
                                   Flags::kFixedWidthSpacing,
                                   Flags::kBackground,
                                   Flags::kBackgroundLineStyle,
                                   Flags::kBackgroundWeight,
                                   Flags::kBackgroundBorderColor,
                                   Flags::kBackgroundFillColor,
                                   Flags::kBackgroundPadding,
                                   Flags::kUnderlineStyle,
                                   Flags::kUnderlineWeight,
                                   Flags::kUnderlineColor,
                                   Flags::kOverlineStyle,
                                   Flags::kOverlineWeight,
                                   Flags::kOverlineColor,
                                   Flags::kOffset,
                                   Flags::kColor,
                                   Flags::kExtFlag20,
                                   Flags::kSpacingFactor})
    setOverride(property, false);
}

OdGiTextStyle OdDgTextExtendedProperties::getGiTextStyle() const {
  OdGiTextStyle style;
  const double width = getLengthMultiplier(), height = getHeightMultiplier();
  // A slant flag with an angle leans the letters by that angle. With an angle of zero, the flag is
  // passed to the text style table instead, so the two never add up.
  const bool leans = getSlantFlag() && std::fabs(getSlant()) > kGeTol;
  if (database())
    style = database()->getTextStyleTable()->getGiTextStyle(
        getTextStyleFlag() ? getTextStyleId() : 0, fontEntryId_, getBoldFlag(),
        getSlantFlag() && !leans);
  style.textSize = std::fabs(height);
  // A width of 3 and a height of 2 give 1.5. Sizes of zero give 1, which also avoids the division.
  style.widthFactor = std::fabs(height) > kGeTol && width ? std::fabs(width / height) : 1;
  int spacing = 0;
  const double value = getCharacterSpacing(&spacing);
  // A factor goes into tracking, held between 0.75 and 4, so 5 becomes 4. Other types go into
  // characterSpacing, which changes its sign with a negative width.
  style.tracking = spacing == kFactor ? std::clamp(value, 0.75, 4.0) : 1;
  style.characterSpacing = spacing == kFactor ? 0 : width < 0 ? -value : value;
  style.fixedWidth = spacing == kFixedWidth;
  style.vertical = getVerticalFlag();
  style.backwards = isBackwards();
  style.upsideDown = isUpsideDown();
  // One mirroring reverses the lean, while two together amount to a half turn and keep it.
  // Vertical text doesn't lean.
  style.obliquingAngle = !leans || style.vertical              ? 0
                         : style.backwards != style.upsideDown ? -getSlant()
                                                               : getSlant();
  style.underlined = style.overlined = false;  // they are drawn as lines
  return style;
}

void OdDgTextExtendedProperties::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgGraphicsElement::copySymbologyTo(v);
  v.font(fontEntryId_);
  properties_.references(v);
}
