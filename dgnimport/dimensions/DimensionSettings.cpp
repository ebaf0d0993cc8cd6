/*
 * Turns one segment of a design's dimension into the variables, text and text position of a
 * drawing's dimension. applyDgnDimensionSettings takes a copy of the entity's variables, has
 * applyDgnDimensionVars overwrite them group by group, and writes them back at the end. The order
 * matters: the text is built from the style and colour that have just been put into the variables,
 * and textInTwoUnits compares against the number that those variables would give.
 * applyDgnDimensionVars also works without an entity and without a length, which is how dimension
 * styles use it.
 */
#include "dgnimport/dimensions/DimensionSettings.h"

#include <cmath>

#include "dgn/source/dimensions/text/OdDgDimValueText.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/dimensions/Arrowheads.h"
#include "dgnimport/dimensions/DimensionNumbers.h"
#include "dgnimport/dimensions/DimensionTexts.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDimensionText.h"
#include "kit/database/OdDbMText.h"

namespace TD_DGN_IMPORT {

namespace {

bool isOrdinate(const OdDgDimension& d) { return d.getDimensionType() == d.kOrdinate; }
bool isRadial(const OdDgDimension& d) {
  return d.getDimensionType() == d.kRadius || d.getDimensionType() == d.kRadiusExtended;
}

bool isBesideCircle(const OdDgDimension& d) {
  return d.getDimensionType() == d.kDiameterParallel ||
         d.getDimensionType() == d.kDiameterPerpendicular;
}
bool isDiameter(const OdDgDimension& d) {
  return isBesideCircle(d) || d.getDimensionType() == d.kDiameter ||
         d.getDimensionType() == d.kDiameterExtended;
}

// Codes index the table, so 5 gives "S%%c", a sphere's diameter with %%c as the drawing's code for
// the diameter sign. Codes past its end give nothing.
OdString dimensionSymbolString(uint32_t symbol) {
  static constexpr const char* kSymbols[] = {"", "%%c", "R", "", "SR", "S%%c"};
  return symbol < std::size(kSymbols) ? kSymbols[symbol] : "";
}

// Takes over only the form of the number. Units, scale, length and labels stay as they are, so
// that one DimensionNumbers can serve first for the primary and then for the secondary value.
void takeForm(const OdDgDimLinearTextData& from, DimensionNumbers& to) {
  to.formatMode = from.formatMode;
  to.accuracy = from.accuracy;
  to.leadingZero = from.leadingZero;
  to.trailingZeros = from.trailingZeros;
  to.showZeroMaster = from.showZeroMaster;
  to.showZeroSub = from.showZeroSub;
}

// Fills one DimensionNumbers twice: for the primary value, and if the dimension shows two, again
// for the secondary one. Model, length and scale are shared by both.
void applyNumbers(const DimensionSegment& s, std::optional<double> length, OdDbDimVars& vars) {
  const OdDgDimension& d = s.dimension;
  const OdDgDimValueText text(d, s.measure.textPoint, OdDgDimTextDraw::kLinear);
  const OdDgModelPtr model = dimensionModel(d);
  const auto characters = d.getOption<OdDgDimOptionPrefixSuffix>();
  const auto secondaryUnits = d.getOption<OdDgDimOptionSecondaryUnits>();
  // Takes both the option and the flag. Past the early return below, secondaryUnits is therefore
  // known to be there.
  const bool isDual = secondaryUnits && d.getFlag(kDimShowSecondaryUnits);

  DimensionNumbers numbers;
  // The units fall back step by step: those of the dimension's own option, else those of its
  // model, else the defaults of DimensionNumbers.
  if (model) numbers.model = model->getMasterUnit();
  numbers.unit = numbers.model;
  numbers.sub = model ? model->getSubUnit() : numbers.model;
  if (const auto units = d.getOption<OdDgDimOptionPrimaryUnits>()) {
    numbers.unit = units->getMasterUnit();
    numbers.sub = units->getSubUnit();
  }
  numbers.length = length;
  numbers.scale = d.getScaleFactor();
  // What lies in a shared cell is measured in UORs.
  if (model && !d.ownerId().isNull() && !odDgModelOf(d))
    numbers.scale *= model->convertUORsToWorkingUnits(1);
  // Without a length, as for a style, the form is the one that a value of 0 would get.
  takeForm(text.settingsOf(length.value_or(0), false), numbers);
  if (characters) {
    numbers.before =
        characterText(isDual ? characters->getPrimaryPrefixChar() : characters->getPrefixChar());
    numbers.after =
        characterText(isDual ? characters->getPrimarySuffixChar() : characters->getSuffixChar());
  }
  // The symbols stand outside the characters: symbol 2 with the prefix "(" gives "R(".
  numbers.before.prepend(dimensionSymbolString(d.getTool(kDimPrefixSymbol)));
  numbers.after += dimensionSymbolString(d.getTool(kDimSuffixSymbol));
  // \X sends what follows below the dimension line. The underline is switched on again there;
  // buildDimensionText does it for the start of the text.
  if (isDual) numbers.after += d.getFlag(kDimUnderlineText) ? "\\X\\L" : "\\X";
  numbers.applyPrimary(vars);
  // Labels of lengths have no place on an angle. This has to come after applyPrimary, or they
  // could be set again.
  if (d.showsAngle()) vars.DIMPOST = vars.DIMMZS = OdString();
  vars.DIMDSEP = d.getTextFormat().flags[OdDgDimTextFormat::kDecimalComma] ? ',' : '.';

  vars.DIMALT = isDual;
  if (!isDual) return;
  // From here on the object describes the secondary value. The symbols are not repeated, as both
  // labels are replaced.
  numbers.unit = secondaryUnits->getMasterUnit();
  numbers.sub = secondaryUnits->getSubUnit();
  takeForm(text.settingsOf(length.value_or(0), true), numbers);
  numbers.before = characterText(characters ? characters->getSecondaryPrefixChar() : 0);
  numbers.after = characterText(characters ? characters->getSecondarySuffixChar() : 0);
  numbers.applySecondary(vars);
}

void applyAngles(const OdDgDimension& d, OdDbDimVars& vars) {
  const OdDgDimTextFormat& format = d.getTextFormat();
  // The order is that of the values of DIMAUNIT, 0 to 3.
  enum { kDegrees, kDegreesMinutesSeconds, kGradians, kRadians };
  // Accuracies 0 to 7 are numbers of decimals as they stand; all others become 4 decimals.
  vars.DIMADEC = format.primaryAccuracy < 8 ? int(format.primaryAccuracy) : 4;
  // More than one of the flags may be set; the first in this chain wins.
  vars.DIMAUNIT = format.flags[format.kAngleFormat25]  ? kRadians
                  : d.getFlag(kDimAngleFormat28)       ? kGradians
                  : format.flags[format.kAngleFormat1] ? kDegreesMinutesSeconds
                                                       : kDegrees;
  // DIMAZIN names what is left out: 1 for leading and 2 for trailing zeros. With only the leading
  // zero wanted the sum is 2, and 0.50 is written 0.5.
  vars.DIMAZIN = (d.getFlag(kDimLeadingZero) ? 0 : 1) + (d.getFlag(kDimTrailingZeros) ? 0 : 2);
}

void applyTolerance(const DimensionSegment& s, OdDbDimVars& vars) {
  const OdDgDimension& d = s.dimension;
  const OdDgDimValueText text(d, s.measure.textPoint, OdDgDimTextDraw::kLinear);
  vars.DIMTOL = text.hasTolerance();
  if (!vars.DIMTOL) return;
  const auto tolerance = d.getOption<OdDgDimOptionTolerance>();
  vars.DIMLIM = d.getFlag(kDimToleranceAsLimits);
  vars.DIMTP = tolerance->getUpperValue();
  vars.DIMTM = tolerance->getLowerValue();
  // Drawings write no sign before a zero, and values that are equal as one. What makes them differ
  // is too little to be seen.
  constexpr double kUnseen = 1e-9;
  // Twice the unseen amount, so that something positive is left if the next step takes one away: 0
  // and 0 become 2e-9 each, then 1e-9 and 2e-9, which both get a sign and still differ.
  if (tolerance->getShowSignForZero())
    for (double* value : {&vars.DIMTP, &vars.DIMTM})
      if (*value == 0) *value = 2 * kUnseen;
  // Equal values would be merged into a single one with a plus-minus sign. 0.5 and 0.5 become
  // 0.499999999 and 0.5, and stay stacked.
  if (tolerance->getStackEqual() && std::fabs(vars.DIMTP - vars.DIMTM) <= kGeTol)
    vars.DIMTP -= kUnseen;
  // Of DIMTOLJ only middle (1) and top (2) are used: 0 becomes 1, and 3 becomes 2.
  vars.DIMTOLJ = std::clamp(int(tolerance->getFlagBits1And2()), 1, 2);
  const double height = d.getTextInfo().textHeight;
  // DIMTFAC is relative to the height of the main text: 1.5 beside 3 gives 0.5. Without a text
  // height there is nothing to divide by, and the tolerance gets the full size.
  vars.DIMTFAC = std::fabs(height) > kGeTol ? std::fabs(tolerance->getTextHeight() / height) : 1;
  // A tolerance without an accuracy of its own takes that of the primary value, and the secondary
  // tolerance in turn takes what was found here.
  const uint32_t accuracy =
      d.getToleranceAccuracy(false).value_or(d.getTextFormat().primaryAccuracy);
  vars.DIMTDEC = dgnAccuracyToUnitFormat(accuracy).precision;
  vars.DIMALTTD =
      dgnAccuracyToUnitFormat(d.getToleranceAccuracy(true).value_or(accuracy)).precision;
  // Leaves out trailing zeros only: 0.500 becomes 0.5.
  vars.DIMTZIN = 8;
}

void applyPlacement(const DimensionSegment& s, OdDbDimVars& vars) {
  const OdDgDimension& d = s.dimension;
  const OdDgDimGeometry geometry = d.getGeometry();
  vars.DIMTOFL = d.getFlag(kDimLineBetween);
  applyFitMode(d.getFitMode(), vars);
  // Has to follow applyFitMode, whose choice it overrides for ordinates.
  if (isOrdinate(d)) vars.DIMTIX = false;
  // In the order of the values of DIMTMOVE: the line moves with the text, a leader is added, or
  // the text moves alone.
  enum { kWithLine, kWithLeader, kFreely };
  const auto offset = d.getOption<OdDgDimOptionOffset>();
  vars.DIMTMOVE = !offset ? kWithLine : offset->getChainType() ? kWithLeader : kFreely;
  vars.DIMTIH = vars.DIMTOH = d.getFlag(kDimTextHorizontal) && !isOrdinate(d);
  const bool isFramed = d.getFlag(kDimTextBox) || d.getFlag(kDimTextCapsule);
  // A negative DIMGAP draws a box around the text, so a capsule becomes a box, too. A margin of 2
  // gives -1 with a frame and 2 without.
  vars.DIMGAP = geometry.textMargin * (isFramed ? -0.5 : 1);
  const double textHeight = std::fabs(d.getTextInfo().textHeight);
  // DIMTVP counts in text heights: a lift of 3 at a height of 2 gives 1.5.
  vars.DIMTVP = textHeight > kGeTol ? geometry.textLift / textHeight : 0;
  vars.DIMTAD = d.getTextLocation();
  const auto justification = d.getPoint(s.measure.textPoint).getModeCode();
  // 0 is the middle, 1 beside the first extension line, 2 beside the second.
  vars.DIMJUST = 0;
  if (justification == OdDgDimPoint::kLeft) vars.DIMJUST = 1;
  if (justification == OdDgDimPoint::kRight) vars.DIMJUST = 2;
  // Without room: before the start, or behind the end.
  const auto outside = d.isAngular() ? OdDgDimPoint::kCenterOrEnd : OdDgDimPoint::kCenter;
  // Texts set to the left or right have their side already, so only the default mode of each kind
  // of dimension is moved.
  if (!s.text.isInside && justification == outside) vars.DIMJUST = 1;

  vars.DIMCEN = d.getTool(kDimCenterMark) ? geometry.centerMarkSize : 0;
  vars.DIMARCSYM = d.getTool(kDimArcSymbol) ? 0 : 2;
  vars.DIMEXE = std::fabs(geometry.extensionExtension);
  vars.DIMEXO = std::fabs(geometry.extensionOffset);
  // The flag and the variable both mean that the line is missing, so the value is taken as it is.
  // Each end has its own.
  for (int i = 0; i < 2; ++i)
    (i ? vars.DIMSE2 : vars.DIMSE1) =
        d.getPoint(s.measure.points[i]).flags[OdDgDimPoint::kNoExtensionLine];
}

// Colour, weight and line type in the drawing's terms, after lookOf has translated them.
struct Look {
  OdCmColor color;
  int weight;
  OdDbObjectId linetype;
};
// The symbology comes by value, as the level may replace parts of it here. That happens before the
// translation, while colour, weight and style are still the design's numbers.
Look lookOf(const OdDgDimension& d, SymbologyRecord symbology, const OdDbDatabase& drawing) {
  if (OdDgnImportContext::current().look.shows(kLevelSymbology))
    applyLevelOverrideSymbology(d.getLevelId(), symbology.color, symbology.lineWeight,
                                symbology.lineStyle);
  return {dgnColorIndexToCmColor(d.database(), symbology.color),
          dgnWeightToLineWeight(symbology.lineWeight),
          lineStyleToLinetypeId(drawing, d.database(), symbology.lineStyle)};
}

void applySymbology(const DimensionSegment& s, OdDbDimVars& vars, const OdDbDatabase& drawing) {
  const OdDgDimension& d = s.dimension;
  SymbologyRecord own;
  own.color = d.getColorIndex();
  own.lineWeight = d.getLineWeight();
  own.lineStyle = d.getLineStyleEntryId();
  const Look line = lookOf(d, own, drawing);
  // Starts as a copy, so that extension lines look like the dimension line wherever no alternate
  // value is given. The point at the segment's end decides whether there are any.
  SymbologyRecord other = own;
  if (!isBesideCircle(d) && d.getPoint(s.measure.points[1]).flags[OdDgDimPoint::kAltSymbology]) {
    // Each may be left to the dimension.
    if (d.getAltColor()) other.color = d.getAltColor();
    if (d.getAltLineWeight()) other.lineWeight = d.getAltLineWeight();
    if (d.getAltLineStyle()) other.lineStyle = d.getAltLineStyle();
  }
  const Look extension = lookOf(d, other, drawing);
  // From here on own is for the text. The change must stay below the lines that use it for the
  // dimension line and as the base of the extension lines.
  own.color = d.getTextInfo().color;
  vars.DIMCLRT = lookOf(d, own, drawing).color;
  vars.DIMCLRD = line.color;
  vars.DIMLWD = line.weight;
  vars.DIMLTYPE = line.linetype;
  vars.DIMCLRE = extension.color;
  vars.DIMLWE = extension.weight;
  vars.DIMLTEX1 = vars.DIMLTEX2 = extension.linetype;
}

// The terminators at the start and the end of a segment.
std::pair<uint32_t, uint32_t> getSegmentTerminators(const DimensionSegment& s) {
  const OdDgDimension& d = s.dimension;
  if (isOrdinate(d)) return {0, 0};
  if (isRadial(d)) {
    // A radius knows one terminator only. With the same at both ends it doesn't matter which of
    // them gets drawn.
    const uint32_t end = d.getToolSetting(kDimRightTerminator);
    return {end, end};
  }
  // Diameters have one segment, whatever the number of their points, and nothing that is special to
  // the first.
  return segmentTerminators(
      d, s.measure.segment == 0 && !isDiameter(d),
      isDiameter(d) || d.getSegmentAt(d.getPointsCount() - 1) == s.measure.segment);
}

void applyArrowheads(const DimensionSegment& s, OdDbDimVars& vars, OdDbDatabase& drawing) {
  const OdDgDimGeometry geometry = s.dimension.getGeometry();
  // Each end looks up its block with a size of its own. As DIMASZ is one for both, the larger is
  // taken.
  double size1 = std::max(geometry.terminatorWidth, geometry.terminatorHeight), size2 = size1;
  const auto [start, end] = getSegmentTerminators(s);
  vars.DIMBLK1 = getDimensionArrowBlock(start, s.dimension, drawing, size1);
  vars.DIMBLK2 = getDimensionArrowBlock(end, s.dimension, drawing, size2);
  // Without DIMSAH the two blocks would be ignored in favour of DIMBLK.
  vars.DIMSAH = true;
  vars.DIMASZ = std::fabs(std::max(size1, size2));
  // Any other value would draw ticks in place of the blocks.
  vars.DIMTSZ = 0;
}

// A text that is to be placed by hand, and never was. All others keep their place, or whoever draws
// the dimension anew would move them.
bool isTextUnplaced(const DimensionSegment& s) {
  const OdDgDimPoint& point = s.dimension.getPoint(s.measure.textPoint);
  return s.measure.textPoint > 0 && !isOrdinate(s.dimension) && !isRadial(s.dimension) &&
         point.getModeCode() == point.kManual && std::fabs(point.offset1) <= kGeTol &&
         std::fabs(point.offset2) <= kGeTol;
}

// A length in two units, "1m 460mm", which no variables of a drawing tell; else nothing.
OdString textInTwoUnits(const DimensionSegment& s, double length, const OdDbDimVars& vars) {
  // These two values of DIMLUNIT write feet and inches by themselves.
  enum { kEngineering = 3, kArchitectural = 4 };
  if (s.dimension.showsAngle() || vars.DIMALT || vars.DIMLUNIT == kEngineering ||
      vars.DIMLUNIT == kArchitectural)
    return {};
  using Text = OdDgDimLinearTextData;
  const OdDgDimValueText text(s.dimension, s.measure.textPoint, OdDgDimTextDraw::kLinear);
  const int mode = text.settingsOf(length, false).formatMode;
  const bool isInSubUnits = vars.DIMMZF == 1;
  if (!isInSubUnits || (mode != Text::kMasterLabelSubLabel && mode != Text::kMasterDashSub &&
                        mode != Text::kMasterLabelDashSubLabel))
    return {};
  // Escaped, as it ends up in the contents of an MText, where backslashes and braces are codes.
  const OdString shown = escapeMText(text.format(length));
  // A blank between thousands isn't worth a number that no longer follows its dimension.
  const auto isSame = [](OdString a, OdString b) { return a.remove(' ') == b.remove(' '); };
  // If the variables write the same but for blanks, as "1 200" and "1200", nothing is returned and
  // the number stays live. Otherwise it becomes fixed text, and the tolerance must be written out
  // with it, since "<>" would have brought it along.
  return isSame(shown, odDbLengthText({}, length, {}, vars)) ? OdString()
                                                             : shown + odDbFormatTolerance(vars);
}

}  // namespace

// The variables come in filled, from a style or an entity, so what a design has no word for is set
// to fixed values here rather than left as it was.
void applyDgnDimensionVars(const DimensionSegment& s, std::optional<double> length,
                           OdDbDatabase& drawing, OdDbDimVars& vars) {
  applyNumbers(s, length, vars);
  if (s.dimension.isAngular()) applyAngles(s.dimension, vars);
  applyTolerance(s, vars);
  applyPlacement(s, vars);
  applySymbology(s, vars, drawing);
  applyArrowheads(s, vars, drawing);
  // The sizes are already final; any other scale would multiply them again.
  vars.DIMSCALE = 1;
  vars.DIMTFILL = 0;
  vars.DIMSD1 = vars.DIMSD2 = vars.DIMTXTDIRECTION = false;
  // In the order of the values of DIMFRAC.
  enum { kLevel, kSlanting, kInLine };
  const bool isLevel = s.dimension.getTextInfo().flags[OdDgDimTextInfo::kFractionType] == 1;
  vars.DIMFRAC = s.dimension.getFlag(kDimFractionInText) ? kInLine : isLevel ? kLevel : kSlanting;
  vars.DIMTXT = std::fabs(s.dimension.getTextInfo().textHeight);
  vars.DIMTXSTY = getDimensionTextStyle(s.dimension, drawing);
}

void applyDgnDimensionSettings(const DimensionSegment& s, OdDbDimension& entity) {
  OdDbDatabase& drawing = *entity.database();
  OdDbDimVars vars = entity.dimVars();
  applyDgnDimensionVars(s, entity.measurement(), drawing, vars);
  OdString text = buildDimensionText(s.dimension, s.measure.textPoint, vars.DIMTXSTY, vars.DIMCLRT);
  // Only the placeholder gives way: "ca. <>" becomes "ca. 1m 460mm", while a text without "<>"
  // stays as it is.
  if (const OdString number = textInTwoUnits(s, entity.measurement(), vars); !number.isEmpty())
    text = text.isEmpty() ? number : text.replace("<>", number);
  entity.setDimensionText(text);
  entity.setDimVars(vars);

  const uint32_t forced = s.dimension.getFlag(kDimFitOverride);
  // An override of the dimension goes before its fit mode; 0 means that there is none.
  const int fit = forced ? int(forced) : s.dimension.getFitMode();
  for (bool second : {false, true})
    entity.setArrowFlipped(second,
                           fit == kDimFitReverseTerminators || fit == kDimFitTerminatorsOutside);
  // With a negative number there is no text position to take over, and the entity keeps its own.
  if (s.text.number < 0) return;
  entity.setTextPosition(s.text.middle);
  isTextUnplaced(s) ? entity.useDefaultTextPosition() : entity.useSetTextPosition();
}

}  // namespace TD_DGN_IMPORT
