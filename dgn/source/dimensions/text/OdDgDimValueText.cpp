/*
 * Turns a measured value into the block of text that a dimension shows, or into a plain string.
 * The constructor settles what holds for the segment: angle or length, one unit or two, the kind
 * of tolerance, the model's units and the symbols. layOut scales a length and builds a row for
 * each unit; a row writes its number and lets withTolerance or limits add the rest. Numbers stay
 * in master units of the model up to the formatting, where the settings of a side convert them.
 * The separator's ends are set by layOut alone, and only for two units.
 */
#include "dgn/source/dimensions/text/OdDgDimValueText.h"

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/models/OdDgModel.h"
#include "kit/graphics/OdFont.h"

namespace {

OdString letter(uint16_t c) { return c ? OdString(QChar(c)) : OdString(); }

// Without the first bit only the label bit counts. Format 7 gives 7, or 11 with isSub; format 5
// gives 5, or 9 with isSub.
int formatMode(uint32_t format, bool isSub) {
  const bool isOwn = format & 1, hasLabel = format & 2, isDashed = format & 4;
  if (!isOwn) return hasLabel ? 2 : 0;
  if (isSub) return hasLabel ? 11 : 9;
  return hasLabel ? (isDashed ? 7 : 3) : (isDashed ? 5 : 0);
}

// A zero on either side gives 1, so what is divided by the result later never meets a zero.
double ratio(double a, double b) { return a && b ? a / b : 1; }

}  // namespace

// chooseTolerance reads use_, option_, isAngle_ and isDoubleUnit_, so these must stay declared
// before tolerance_ in the class: members are initialized in the order of their declaration.
OdDgDimValueText::OdDgDimValueText(const OdDgDimension& dimension, int pointIndex,
                                   OdDgDimTextDraw::Use use)
    : dimension_(dimension),
      point_(dimension.getPoint(pointIndex)),
      info_(dimension.getTextInfo()),
      format_(dimension.getTextFormat()),
      use_(use),
      option_(dimension.getOption<OdDgDimOptionTolerance>()),
      isAngle_(use == OdDgDimTextDraw::kLabelLineAngle ||
               (use == OdDgDimTextDraw::kLinear && dimension.showsAngle())),
      isDoubleUnit_(use == OdDgDimTextDraw::kLinear && !isAngle_ &&
                    dimension.getFlag(kDimShowSecondaryUnits) &&
                    dimension.getOption<OdDgDimOptionSecondaryUnits>()),
      tolerance_(chooseTolerance()),
      face_(OdDgDimTextFace::of(dimension, info_.font, info_.textWidth, info_.textHeight)) {
  OdDgModelPtr model = odDgModelOf(dimension);
  // Shared cells are kept in UORs.
  const OdDgModelUnitKind kind = model ? model->getWorkingUnit() : kUors;
  // The active model lends its units only; the kind chosen above stays at UORs. With no model at
  // all, unit_ stays 1.
  if (!model && !dimension.ownerId().isNull() && dimension.database())
    model = dimension.database()->getActiveModelId().open<OdDgModel>();
  if (model) {
    unit_ = model->getUnitConversionFactor(kind, kMasterUnits);
    masterUnit_ = model->getMasterUnit();
    subUnit_ = model->getSubUnit();
  }
  // The length on a label line goes without symbols, so hasSymbols() is false for it.
  if (use == OdDgDimTextDraw::kLabelLineLength) return;
  prefixSymbol_ = makeSymbolText(dimension.getToolSetting(kDimPrefixSymbol));
  suffixSymbol_ = makeSymbolText(dimension.getToolSetting(kDimSuffixSymbol));
}

// Settles the tolerance once, for getKind as well as for the layout. A tolerance text with no
// width or height counts as none.
OdDgDimValueText::Tolerance OdDgDimValueText::chooseTolerance() const {
  if (use_ != OdDgDimTextDraw::kLinear || !option_) return kNone;
  if (std::fabs(option_->getTextWidth()) <= kGeTol || std::fabs(option_->getTextHeight()) <= kGeTol)
    return kNone;
  // With two units, the tolerance has no switch of its own.
  if (!isDoubleUnit_ && !dimension_.getFlag(kDimShowTolerance)) return kNone;
  // Limits come before the comparison of the values, and an angle set to limits shows no tolerance
  // at all.
  if (dimension_.getFlag(kDimToleranceAsLimits)) return isAngle_ ? kNone : kLimits;
  // Upper 0.2 and lower 0.1 are stacked. Twice 0.1 is one equal tolerance unless stacking is asked
  // for, and twice zero is none.
  if (option_->getStackEqual() ||
      std::fabs(option_->getUpperValue() - option_->getLowerValue()) > kGeTol)
    return kStacked;
  return std::fabs(option_->getUpperValue()) > kGeTol ? kEqual : kNone;
}

OdDgDimTextDraw::Kind OdDgDimValueText::getKind() const {
  using Draw = OdDgDimTextDraw;
  if (use_ == Draw::kLabelLineAngle) return Draw::kLabelLineAngular;
  const Draw::Kind simple = isAngle_        ? Draw::kSimpleAngular
                            : isDoubleUnit_ ? Draw::kSimpleDoubleUnit
                                            : Draw::kSimpleOneUnit;
  // Works because the kinds of each group follow the order of Tolerance: kSimpleOneUnit is 4, and
  // kStacked adds 2 to make kStackToleranceOneUnit. The angles have no kind for limits; adding 3
  // there would give kSimpleOneUnit, which chooseTolerance prevents.
  return Draw::Kind(simple + tolerance_);
}

// The first of the given texts that the point has wins, so their order matters. With none of them,
// the star leaves just the value.
OdString OdDgDimValueText::templateOf(std::initializer_list<int> texts, bool isSecondary) const {
  for (const int text : texts) {
    const auto t = OdDgDimPoint::Text(text + (isSecondary ? OdDgDimPoint::kSecondary : 0));
    if (point_.hasText(t)) return point_.texts[t];
  }
  return "*";
}

// --- how numbers are written

OdDgDimValueText::Side OdDgDimValueText::side(bool isSecondary) const {
  using Format = OdDgDimTextFormat;
  Side side{isSecondary, {}, 1};
  OdDgDimLinearTextData& s = side.settings;

  // Units of dimensions count from the metre, as do those of their model.
  OdSmartPtr<OdDgDimOptionUnits> units = dimension_.getOption<OdDgDimOptionPrimaryUnits>();
  if (isSecondary) units = dimension_.getOption<OdDgDimOptionSecondaryUnits>();
  s.masterUnit = units ? units->getMasterUnit() : masterUnit_;
  s.subUnit = units ? units->getSubUnit() : subUnit_;
  for (OdDgModelUnitDescription* u : {&s.masterUnit, &s.subUnit}) {
    // Dividing by the model's own ratio makes this a count for each master unit of the model. With
    // a side of 1000 to the metre in a model of 1 to the metre, the numerator becomes 1000 and
    // unitFactor 0.001. Without an option the master unit is the model's, and both become 1.
    u->numerator =
        ratio(u->numerator, u->denominator) / ratio(masterUnit_.numerator, masterUnit_.denominator);
    u->denominator = 1;
  }
  side.unitFactor = 1 / s.masterUnit.numerator;

  const auto& flags = format_.flags;
  s.formatMode =
      formatMode(flags[isSecondary ? Format::kSecondaryFormat : Format::kPrimaryFormat],
                 info_.flags[isSecondary ? info_.kSecondaryFormatBit : info_.kPrimaryFormatBit]);
  s.accuracy = isSecondary ? format_.secondaryAccuracy : format_.primaryAccuracy;
  s.noFractionReduction =
      dimension_.getInfoFlag(isSecondary ? kDimSecondaryNoReduction : kDimPrimaryNoReduction);
  s.leadingZero = dimension_.getFlag(isSecondary ? kDimSecondaryLeadingZero : kDimLeadingZero);
  s.trailingZeros =
      dimension_.getFlag(isSecondary ? kDimSecondaryTrailingZeros : kDimTrailingZeros);
  s.showZeroMaster =
      flags[isSecondary ? Format::kSecondaryShowZeroMaster : Format::kShowZeroMaster];
  // The flag for the sub unit hides its zero while the one for the master unit shows it, hence the
  // negation here only.
  s.showZeroSub = !flags[isSecondary ? Format::kSecondaryHideZeroSub : Format::kHideZeroSub];
  s.decimalComma = flags[Format::kDecimalComma];
  s.thousandsSeparator = !flags[Format::kThousands]              ? s.kNoSeparator
                         : dimension_.getFlag(kDimThousandsMark) ? s.kMark
                                                                 : s.kSpace;
  s.stackedFraction = !dimension_.getFlag(kDimFractionInText);
  s.spaceBeforeLabel = !flags[Format::kNoSpaceBeforeLabel];
  return side;
}

OdDgDimLinearTextData OdDgDimValueText::toleranceSettings(const Side& side) const {
  OdDgDimLinearTextData s = side.settings;
  if (isAngle_) {
    // The units of length mean nothing for an angle. The settings start afresh with a unit of one
    // to one, and only the choices on zeros, fractions and labels are taken over.
    s = {};
    s.masterUnit = s.subUnit = {1, 2, 1, 1, ""};
    const bool isInMinutes = format_.flags[OdDgDimTextFormat::kAngleFormat1] &&
                             format_.flags[OdDgDimTextFormat::kAngleFormat30];
    s.accuracy = isInMinutes ? 0 : odDgAccuracyOfDecimals(int8_t(format_.primaryAccuracy));
    s.leadingZero = side.settings.leadingZero;
    s.trailingZeros = side.settings.trailingZeros;
    s.stackedFraction = side.settings.stackedFraction;
    s.spaceBeforeLabel = side.settings.spaceBeforeLabel;
  }
  if (!isDoubleUnit_) s.showZeroMaster = s.showZeroSub = false;
  // An accuracy of the tolerance's own goes before that of the value, for angles too, so this must
  // come after the block above.
  s.accuracy = dimension_.getToleranceAccuracy(side.isSecondary).value_or(s.accuracy);
  s.noFractionReduction = dimension_.getInfoFlag(
      side.isSecondary ? kDimSecondaryToleranceNoReduction : kDimToleranceNoReduction);
  return s;
}

// Swaps the format when the value lies on the chosen side of the threshold. If that comes to 10, a
// value of 12 takes the other format only with getGreaterThan, 8 only without it, and 10 itself,
// within kGeTol, only with getOrEqual. Angles and dimensions without the option keep their
// settings.
void OdDgDimValueText::applyAlternateFormat(OdDgDimLinearTextData& s, const Side& side,
                                            double value) const {
  OdSmartPtr<OdDgDimOptionAltFormat> option = dimension_.getOption<OdDgDimOptionPrimaryAltFormat>();
  if (side.isSecondary) option = dimension_.getOption<OdDgDimOptionSecondaryAltFormat>();
  if (!option || isAngle_) return;
  const double beyond = value - option->getThreshold() * unit_ * side.unitFactor;
  const bool applies =
      std::fabs(beyond) <= kGeTol ? option->getOrEqual() : (beyond > 0) == option->getGreaterThan();
  if (!applies) return;
  s.formatMode = formatMode(option->getFormat(), option->getFormatBit());
  s.accuracy = option->getAccuracy();
  s.noFractionReduction =
      dimension_.getInfoFlag(side.isSecondary ? kDimSecondaryAltNoReduction : kDimAltNoReduction);
  s.showZeroMaster = option->getShowZeroMaster();
  s.showZeroSub = !option->getHideZeroSub();
}

// --- the parts of the text

OdDgDimTextBlock OdDgDimValueText::symbol(const OdString& text) const {
  // The width is counted instead of measured: one text width for each character that withSigns
  // returns.
  return {text, face_, OdFont::withSigns(text).size() * info_.textWidth};
}

// Takes the settings by value, so an alternate format chosen for one number doesn't reach the next
// one made from the same settings. The choice must come before formatValue, which writes by it.
OdDgDimTextBlock OdDgDimValueText::number(OdDgDimLinearTextData s, const Side& side, double value,
                                          double testValue, const OdDgDimTextFace& face) const {
  applyAlternateFormat(s, side, testValue);
  s.formatValue(value);
  OdDgDimTextFace measured = face;
  // Only a single number, with no tolerance, second unit or stacked fraction, is measured by its
  // ink.
  if (!isDoubleUnit_ && tolerance_ == kNone && s.numeratorText.isEmpty())
    measured.measuring = face.kInk;
  return {s, measured, int(info_.flags[info_.kFractionType]),
          int(info_.flags[info_.kFractionAlignment]), dimension_.getInfoValue(kDimFractionScale)};
}

OdDgDimAngularTextData OdDgDimValueText::angleSettings() const {
  using Format = OdDgDimTextFormat;
  OdDgDimAngularTextData s;
  // The first match wins: radians, then centesimal, then the forms of degrees. kAngleFormat30
  // counts only together with kAngleFormat1, and the two give degrees and minutes.
  s.angleMode = format_.flags[Format::kAngleFormat25]    ? s.kRadians
                : dimension_.getFlag(kDimAngleFormat28)  ? s.kCentesimal
                : !format_.flags[Format::kAngleFormat1]  ? s.kDegrees
                : !format_.flags[Format::kAngleFormat30] ? s.kDegreesMinutesSeconds
                                                         : s.kDegreesMinutes;
  // The angle of a label line has no fields of its own: it takes the accuracy of the second unit
  // and the text of the first tolerance.
  const bool isLabel = use_ == OdDgDimTextDraw::kLabelLineAngle;
  s.accuracy =
      odDgAccuracyOfDecimals(int8_t(isLabel ? format_.secondaryAccuracy : format_.primaryAccuracy));
  s.leadingZero = dimension_.getFlag(kDimLeadingZero);
  s.trailingZeros = dimension_.getFlag(kDimTrailingZeros);
  s.templateText = templateOf({isLabel ? OdDgDimPoint::kFirstTolerance : OdDgDimPoint::kPrimary});
  return s;
}

// The value and what stands beside it. Symbols that belong to both units, or stand beside numbers
// above each other, are not part of it.
OdDgDimTextBlock OdDgDimValueText::row(const Side& side, double value) const {
  if (tolerance_ == kLimits) return limits(side, value);
  OdDgDimLinearTextData s = side.settings;
  s.templateText = templateOf({OdDgDimPoint::kPrimary}, side.isSecondary);
  const auto marks = dimension_.getOption<OdDgDimOptionPrefixSuffix>();
  // With two units each has a prefix and suffix of its own, and layOut sets the common symbols
  // beside both rows.
  if (isDoubleUnit_) {
    if (marks) {
      s.prefix = letter(side.isSecondary ? marks->getSecondaryPrefixChar()
                                         : marks->getPrimaryPrefixChar());
      s.suffix = letter(side.isSecondary ? marks->getSecondarySuffixChar()
                                         : marks->getPrimarySuffixChar());
    }
  } else {
    s.prefix = prefixSymbol_;
    // With a tolerance the suffix symbol belongs behind it: withTolerance adds it to an equal one,
    // layOut to a stacked one.
    if (tolerance_ == kNone) s.suffix = suffixSymbol_;
    if (marks && use_ != OdDgDimTextDraw::kLabelLineLength) {
      s.valuePrefix = letter(marks->getPrefixChar());
      s.valueSuffix = letter(marks->getSuffixChar());
    }
  }
  return withTolerance(number(s, side, value, value, face_), side);
}

OdDgDimTextBlock OdDgDimValueText::withTolerance(OdDgDimTextBlock value, const Side& side) const {
  if (tolerance_ == kNone) return value;
  // Keeps the extent of the value alone before the tolerance widens the block.
  value.valueBox = value.box;
  const OdDgDimTextFace face = OdDgDimTextFace::of(
      dimension_, option_->getToleranceFont() ? option_->getToleranceFont() : info_.font,
      option_->getTextWidth(), option_->getTextHeight());
  // Brings the tolerance to the units of the value: 5 in a unit with factor 0.001 becomes 0.005
  // when unit_ is 1. For angles toleranceUnit_ stays 1, as layOut returns before it sets it.
  const double upper = option_->getUpperValue() * toleranceUnit_,
               lower = option_->getLowerValue() * toleranceUnit_;
  const OdString before = letter(option_->getPrefixChar()),
                 behind = letter(option_->getSuffixChar());
  OdDgDimLinearTextData s = toleranceSettings(side);
  if (tolerance_ == kEqual) {
    s.templateText = templateOf({OdDgDimPoint::kFirstTolerance, OdDgDimPoint::kSecondTolerance},
                                side.isSecondary);
    s.prefix = before + (option_->getPlusMinusChar() ? letter(option_->getPlusMinusChar()) : "%%p");
    // With two units layOut places the suffix symbol; with an angle this tolerance goes without
    // it.
    s.suffix = behind + (isDoubleUnit_ || isAngle_ ? OdString() : suffixSymbol_);
    return OdDgDimTextBlock::inRow({value, number(s, side, upper, upper, face)},
                                   option_->getHorizontalSeparation());
  }
  const auto part = [&](int text, double v, double testValue, int zeroSign) {
    s.templateText = templateOf({text}, side.isSecondary);
    s.showSign = std::fabs(v) > kGeTol || option_->getShowSignForZero();
    s.zeroSign = zeroSign;
    return number(s, side, v, testValue, face);
  };
  // Two lines of height 2 with a separation of 1 put the upper one at 3 and make the column 5
  // high, which is also the height of the signs around it.
  const double high = option_->getTextHeight() + option_->getVerticalSeparation(),
               whole = high + option_->getTextHeight();
  OdDgDimTextBlock column;
  column.add(part(OdDgDimPoint::kFirstTolerance, upper, upper, 1), 0, high);
  // The lower value is stored as a distance downwards: 0.1 is written as -0.1, but it is 0.1 that
  // is compared with the threshold of the alternate format.
  column.add(part(OdDgDimPoint::kSecondTolerance, -lower, lower, -1), 0, 0);

  const double width = whole * face_.style.widthFactor;
  const auto bracket = [&](const OdString& text) -> OdDgDimTextBlock {
    if (text.isEmpty()) return {};
    return {text,
            OdDgDimTextFace::of(
                dimension_, option_->getToleranceFont() ? option_->getToleranceFont() : info_.font,
                width, whole),
            width};
  };
  return OdDgDimTextBlock::inRow({value, bracket(before), column, bracket(behind)},
                                 option_->getHorizontalSeparation());
}

// Replaces the value by its two limits, the larger above: 10 with upper 0.2 and lower 0.1 gives
// 10.2 over 9.9 when toleranceUnit_ is 1. The upper one takes the primary text, the lower one a
// text of the tolerance. Symbols are left to layOut.
OdDgDimTextBlock OdDgDimValueText::limits(const Side& side, double value) const {
  const double upper = value + option_->getUpperValue() * toleranceUnit_,
               lower = value - option_->getLowerValue() * toleranceUnit_;
  OdDgDimLinearTextData s = side.settings;
  OdDgDimTextBlock column;
  s.templateText = templateOf({OdDgDimPoint::kPrimary}, side.isSecondary);
  column.add(number(s, side, upper, upper, face_), 0,
             info_.textHeight + option_->getVerticalSeparation());
  s.templateText =
      templateOf({OdDgDimPoint::kFirstTolerance, OdDgDimPoint::kSecondTolerance}, side.isSecondary);
  column.add(number(s, side, lower, lower, face_), 0, 0);
  return column;
}

// --- the whole text

OdDgDimTextBlock OdDgDimValueText::layOut(double value) {
  const Side first = side(false);
  if (isAngle_) {
    OdDgDimAngularTextData s = angleSettings();
    s.formatValue(value);
    // The face is copied because face_ is const and its measuring must change for the angle only.
    OdDgDimTextFace face = face_;
    face.measuring = face.kCenteredInk;
    return withTolerance({s.valueText, face}, first);
  }
  value *= dimension_.getScaleFactor() * unit_;
  // Must be set before the rows are made, since withTolerance and limits read it. Both rows use
  // the factor of the first unit.
  toleranceUnit_ = first.unitFactor * unit_;
  const OdDgDimTextBlock upper = row(first, value);
  OdDgDimTextBlock prefix = symbol(prefixSymbol_), suffix = symbol(suffixSymbol_);
  // A row with a tolerance has a valueBox, so the symbol that joins it as a block of its own gets
  // one too.
  if (tolerance_ == kEqual || tolerance_ == kStacked)
    (isDoubleUnit_ ? prefix : suffix).valueBox = (isDoubleUnit_ ? prefix : suffix).box;
  if (!isDoubleUnit_) {
    if (tolerance_ == kStacked) return OdDgDimTextBlock::inRow({upper, suffix});
    if (tolerance_ == kLimits) return OdDgDimTextBlock::inRow({prefix, upper, suffix});
    return upper;
  }
  const OdDgDimTextBlock lower = row(side(true), value);
  // The narrower row is centred on the wider. With a prefix 2 wide and rows of 8 and 6, the
  // separator runs from 2 to 10 and the lower row starts at 3. The rows keep the gap above and
  // below Y 0, and symbols are moved down by half the text height to sit across it.
  const double width = std::max(upper.getWidth(), lower.getWidth()),
               gap = dimension_.getGeometry().textLift, symbolY = -info_.textHeight / 2;
  separatorStart = prefix.getWidth();
  separatorEnd = separatorStart + width;
  OdDgDimTextBlock text;
  text.add(upper, separatorStart + (width - upper.getWidth()) / 2, gap);
  text.add(lower, separatorStart + (width - lower.getWidth()) / 2, -gap - lower.getHeight());
  text.add(prefix, 0, symbolY);
  text.add(suffix, separatorEnd, symbolY);
  return text;
}

OdDgDimLinearTextData OdDgDimValueText::settingsOf(double length, bool isSecondary) const {
  const Side shown = side(isSecondary);
  OdDgDimLinearTextData s = shown.settings;
  // Scales the length as layOut does, so that both decide alike about the alternate format.
  // Callers pass the length unscaled.
  applyAlternateFormat(s, shown, length * dimension_.getScaleFactor() * unit_);
  return s;
}

OdString OdDgDimValueText::format(double value) const {
  if (isAngle_) {
    OdDgDimAngularTextData s = angleSettings();
    // Leaves out the text stored with the point, as the result goes into a text that the caller
    // has.
    s.templateText = "*";
    s.formatValue(value);
    return s.valueText;
  }
  OdDgDimLinearTextData s = settingsOf(value, false);
  // A plain string has one line, so numerator and denominator must stay in it. The string has the
  // first unit only and no tolerance, whatever the dimension shows.
  s.stackedFraction = false;
  s.prefix = prefixSymbol_;
  s.suffix = suffixSymbol_;
  if (const auto marks = dimension_.getOption<OdDgDimOptionPrefixSuffix>()) {
    s.valuePrefix = letter(marks->getPrefixChar());
    s.valueSuffix = letter(marks->getSuffixChar());
  }
  s.formatValue(value * dimension_.getScaleFactor() * unit_);
  return s.valueText;
}
