/*
 * Places and sizes the letters of texts and text nodes, flattens them on the way from the 3D form
 * to the 2D form, and puts together the style they are drawn in. Setters call prepareWrite before
 * they touch a member, and those for font, justification and size also raise an override flag, so
 * that the value stops following the text style. Applying a style runs the other way: a copy of
 * its settings is scaled to the model, goes through the same setters, and then many of the
 * override flags are lowered again.
 */
#include "dgn/source/text/OdDgTextBase.h"

#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/text/OdDgTextStyleUnit.h"
#include "kit/graphics/OdGiTextStyle.h"

ODRX_DEFINE(OdDgTextBase)

OdDgTextAnchor::OdDgTextAnchor(int code) {
  isBaseline = code == 16 || code == 20 || code == 24;
  isKnown = isBaseline || (code >= 0 && code < 15);
  // An unknown code keeps the defaults, left and bottom, so callers have to look at isKnown to
  // tell it from a real anchor.
  if (!isKnown) return;
  // Codes 16, 20 and 24 give 0, 0.5 and 1. Below 15, codes 0 to 5 are left, 6 to 8 centre and 9 to
  // 14 right.
  along = isBaseline ? (code - 16) / 8.0 : code < 6 ? 0 : code < 9 ? 0.5 : 1;
  // The remainder by 3 picks the row: code 6 is top (1), 7 middle (0.5) and 8 bottom (0).
  up = isBaseline ? 0 : 1 - code % 3 / 2.0;
}

// --- place

void OdDgTextBase::setOrigin(const OdGePoint3d& origin) {
  prepareWrite();
  origin_ = inOwnForm(origin);
}

void OdDgTextBase::setAxes(const OdGeMatrix3d& axes) {
  prepareWrite();
  orientation_.setAxes(axes, is3dForm());
}

void OdDgTextBase::setRotation(double angle) {
  prepareWrite();
  orientation_.setAngle(angle, is3dForm());
}

void OdDgTextBase::setRotation(const OdGeQuaternion& rotation) {
  prepareWrite();
  orientation_.setQuaternion(rotation, is3dForm());
}

bool OdDgTextBase::getElementNormal(OdGeVector3d& normal) const {
  normal = getAxes().axis(2);
  return true;
}

void OdDgTextBase::scaleLengths(double along, double across) {
  lengthMultiplier_ *= along;
  heightMultiplier_ *= across;
  properties_.scaleXY(along, across);
}

void OdDgTextBase::scaleOwn(double factor) {
  origin_ = {origin_.x * factor, origin_.y * factor, origin_.z * factor};
  // The call is virtual, so a derived class can scale lengths of its own in the same step.
  scaleLengths(factor, factor);
}

OdResult OdDgTextBase::transformByOwn(const OdGeMatrix3d& m) {
  const OdGeMatrix3d axes = getAxes();
  OdGeVector3d x = m * axes.axis(0), y = m * axes.axis(1);
  origin_ = inOwnForm(m * origin_);
  if (is3dForm()) {
    scaleLengths(x.length(), y.length());
    setAxes(rotationFromAxes(x, y));
    return eOk;
  }
  // The 2D form has one size factor for both directions, the larger of the two seen from above: a
  // matrix that scales by 2 along X and 3 along Y makes the letters 3 times as wide and as high.
  x.z = y.z = 0;
  const double size = std::max(m.axis(0).convert2d().length(), m.axis(1).convert2d().length());
  scaleLengths(size, size);
  // Mirroring X on an unturned text gives x = (-1, 0) and y = (0, 1), a cross product of -1.
  // Turning x round again keeps the angle at 0, and the flipped flag mirrors the letters instead.
  if (x.x * y.y - x.y * y.x < 0) {  // mirrored: the letters are, and the line keeps its direction
    x = -x;
    properties_.set(Data::kBackwards, !getBackwardsFlag());
  }
  // Where the base line has shrunk to a point from above, there is no direction to take, and the
  // old angle stays.
  if (x.length() > kGeTol) setAxes(rotationFromAxes(x, x.perpVector()));
  return eOk;
}

// An axis that leans out of the plane counts by its length in XY: letters tilted by 60 degrees
// about their base line become half as high. One that points straight up counts as 1, or the size
// would be lost altogether.
void OdDgTextBase::layFlat() {
  const auto seen = [this](int axis) {
    const double flat = getAxes().axis(axis).convert2d().length();
    return flat > kGeTol ? flat : 1;
  };
  lengthMultiplier_ *= seen(0);
  heightMultiplier_ *= seen(1);
}

OdDgElementPtr OdDgTextBase::convertTo(bool is3d) const {
  if (is3d || !is3dForm()) return OdDgGraphicsElement::convertTo(is3d);
  // The work is done on a clone, since layFlat changes the multipliers. It has to come before the
  // conversion, while the 3D axes are still there to measure.
  const OdSmartPtr<OdDgTextBase> copy = clone();
  copy->layFlat();
  // The base class is named because a virtual call would come back here, with the clone still in
  // its 3D form, and never end.
  return copy->OdDgGraphicsElement::convertTo(false);
}

// --- properties

void OdDgTextBase::setFontEntryId(uint32_t font) {
  prepareWrite();
  // Numbers up to 255 are taken without a look at the font table, and so is any number while there
  // is no database.
  if (font > 255 && database() && !database()->getFontTable()->getFontByNumber(font)) return;
  // A text may still hold undecoded bytes that are read with the help of its font, so they are
  // decoded before the font changes.
  beforeChange();
  fontEntryId_ = font;
  setFontOverride(true);
}

void OdDgTextBase::setBigFont(uint32_t font) {
  prepareWrite();
  if (font && database() && !database()->getFontTable()->getFontByNumber(font)) return;
  OdDgTextExtendedProperties::setBigFont(font);
}

void OdDgTextBase::setTextStyleId(uint32_t entryId) {
  prepareWrite();
  if (database() && database()->getTextStyleTable()->getRecordIdByEntryId(entryId).isNull()) return;
  OdDgTextExtendedProperties::setTextStyleId(entryId);
}

void OdDgTextBase::setJustification(uint32_t code) {
  prepareWrite();
  justification_ = uint16_t(code);
  setJustificationOverride(true);
}

void OdDgTextBase::setMultiplier(double& member, double value, int property) {
  prepareWrite();
  // Members are kept in units of 0.006, so a width of 3 is stored as 500. A derived class can
  // refuse a value through acceptsMultiplier.
  if (acceptsMultiplier(value)) member = value / kMultiplierUnit;
  setOverride(property, true);
}

uint32_t OdDgTextBase::getColorIndex() const {
  return getColorFlag() ? properties_.color : OdDgGraphicsElement::getColorIndex();
}

// --- text styles

double odDgTextStyleUnit(const OdDgModel& model) {
  OdDgModelPtr first = &model;
  // The first model that the table hands out is the one whose units count; without one, the model
  // itself stands in.
  model.database()->getModelTable()->forEach(kOdDgForRead,
                                             [&first, found = false](OdDgModel& m) mutable {
                                               if (!found) first = &m;
                                               found = true;
                                             });
  const auto perMeter = [](const OdDgModelUnitDescription& u) {
    return u.numerator / u.denominator;
  };
  // The path is from UORs to master units of the first model, then to those of this model, then to
  // its working unit. With unit ratios of 1 and 1000, the middle step multiplies by 1000.
  const double unit = first->getUnitConversionFactor(kUors, kMasterUnits) *
                      perMeter(model.getMasterUnit()) / perMeter(first->getMasterUnit()) *
                      model.getUnitConversionFactor(kMasterUnits, model.getWorkingUnit());
  return std::isfinite(unit) && unit > 0 ? unit : 1;
}

bool OdDgTextBase::applyTextStyle(OdDgElementId id) {
  OdDgTextStyleTableRecordPtr style;
  if (!id.isNull()) {
    const OdDgElementPtr e = id.openElementOrThrow();
    if (!e->isKindOf(OdDgTextStyleTableRecord::rxClass()))
      throw OdError_NotThatKindOfClass(e->isA(), OdDgTextStyleTableRecord::rxClass());
    style = static_cast<OdDgTextStyleTableRecord*>(e.get());
  } else if (database()) {
    style = database()->getTextStyleTable()->getActiveTextStyle();
  }
  if (!style) return false;
  // An element that is in no model yet is measured in the active one.
  OdDgModelPtr model = odDgModelOf(*this);
  if (!model && database()) model = database()->getActiveModelId().open<OdDgModel>();
  if (!model) return false;
  applyTextStyle(*style, odDgTextStyleUnit(*model));
  return true;
}

void OdDgTextBase::applyTextStyle(const OdDgTextStyleTableRecord& style, double lengthOfUor) {
  TextStyleData settings = style.getSettings();
  settings.scale(lengthOfUor);
  prepareWrite();
  // The base class is named to get past the table lookup in this class's own setter, which would
  // refuse such an id.
  OdDgTextExtendedProperties::setTextStyleId(
      style.getEntryId());  // that of new texts is in no table
  takeSettings(settings);
}

void OdDgTextBase::takeSettings(const TextStyleData& s) {
  setFontEntryId(s.fontEntryId);
  setJustification(s.justification);
  setLengthMultiplier(s.width);
  setHeightMultiplier(s.height);
  setBigFont(s.bigFontEntryId);
  if (s.textFlags & s.kColorFlag) setColorIndex(s.color);
  s.applyTo(editExtendedProperties());

  // From here on most of it follows the style. The size stays the element's own.
  using Own = OdDgTextStyleOverrideFlags;
  // This must follow the setters above, which raise some of these flags. The loop relies on the
  // order of the enum: a value put between these two is lowered as well.
  for (int property = Own::kFixedWidthSpacing; property <= Own::kOffset; ++property)
    setOverride(property, false);
  for (int property :
       {Own::kFont, Own::kBigFont, Own::kSlant, Own::kCharacterSpacing, Own::kUnderlineOffset,
        Own::kOverlineOffset, Own::kJustification, Own::kUnderline, Own::kOverline, Own::kColor,
        Own::kFullJustification, Own::kSpacingFactor})
    setOverride(property, false);
  for (int property : {Own::kBold, Own::kSuperscript, Own::kSubscript, Own::kColorFlag,
                       Own::kBackwards, Own::kUpsideDown})
    setOverride(property, true);
  if (std::fabs(s.slant) > kGeTol) setSlantFlagOverride(true);
}

OdDgTextStyleTableRecordPtr OdDgTextBase::openTextStyle() const {
  return database() && getTextStyleFlag()
             ? database()->getTextStyleTable()->openRecord(getTextStyleId())
             : nullptr;
}

bool OdDgTextBase::isUnderlined() const {
  // The style is only opened where the text doesn't override it; without a style the text's own
  // flag decides.
  const auto style = getUnderlineOverride() ? nullptr : openTextStyle();
  return style ? style->getUnderline() : getUnderlineFlag();
}

bool OdDgTextBase::isOverlined() const {
  const auto style = getOverlineOverride() ? nullptr : openTextStyle();
  return style ? style->getOverline() : getOverlineFlag();
}

OdGiTextStyle OdDgTextBase::getGiTextStyle() const { return getGiTextStyle(getVerticalFlag()); }

OdGiTextStyle OdDgTextBase::getGiTextStyle(bool vertical) const {
  OdGiTextStyle style;
  const double width = getLengthMultiplier(), height = getHeightMultiplier();
  // A slant flag with no angle is passed to the style table as a mere flag, while a real angle
  // becomes the obliquing angle below.
  const bool leans = getSlantFlag() && std::fabs(getSlant()) > kGeTol;
  if (database())
    style = database()->getTextStyleTable()->getGiTextStyle(
        getTextStyleFlag() ? getTextStyleId() : 0, fontEntryId_, getBoldFlag(),
        getSlantFlag() && !leans);
  style.textSize = std::fabs(height);
  // A width of 3 and a height of 4 give 0.75. Where either is missing the factor is 1, which
  // avoids a division by zero.
  style.widthFactor = std::fabs(height) > kGeTol && width ? std::fabs(width / height) : 1;
  // Files mark every spacing as absolute, and the other kinds besides.
  const double spacing = getCharacterSpacing();
  if (getSpacingFactorFlag()) {
    constexpr double kLeast = 0.75, kMost = 4;  // along a line
    const double inColumn = std::fabs(spacing) > kGeTol ? spacing : 1;
    // Along a line, a factor of 0.5 is raised to 0.75 and one of 6 lowered to 4. In a column it
    // isn't limited, but 0 counts as 1.
    style.tracking = vertical ? inColumn : std::clamp(spacing, kLeast, kMost);
    style.characterSpacing = 0;
    style.fixedWidth = false;
  } else {
    style.tracking = 1;
    style.characterSpacing = width < 0 ? -spacing : spacing;
    style.fixedWidth = getFixedWidthSpacingFlag();
  }
  style.vertical = vertical;
  style.backwards = isBackwards();
  style.upsideDown = isUpsideDown();
  // Mirroring in one direction turns the lean round; mirroring in both is half a turn, which
  // leaves it as it was.
  style.obliquingAngle = !leans || style.vertical              ? 0
                         : style.backwards != style.upsideDown ? -getSlant()
                                                               : getSlant();
  style.underlined = style.overlined = false;  // they are drawn as lines
  return style;
}

void OdDgTextBase::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgGraphicsElement::copySymbologyTo(v);
  v.font(fontEntryId_);
  properties_.references(v);
}
