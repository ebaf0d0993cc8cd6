// A dimension style of a design as one of a drawing. Its texts, marks and tolerances have sizes in
// UORs; most distances are factors of the size of a letter.
#include <algorithm>
#include <cmath>

#include "dgn/source/tables/OdDgDimStyleTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/Tables.h"
#include "dgnimport/TextContents.h"
#include "dgnimport/dimensions/Arrowheads.h"
#include "dgnimport/dimensions/DimensionNumbers.h"
#include "dgnimport/dimensions/DimensionTexts.h"
#include "kit/database/OdDbArrowheads.h"
#include "kit/database/OdDbRecords.h"

namespace TD_DGN_IMPORT {

namespace {

using Style = OdDgDimStyleTableRecord;

struct Letter {
  double width = 1, height = 1;
};

double fromUors(const DgnTables& t, double length) {
  return t.model ? length / Style::uorsPerUnitOf(*t.model) : length;
}

OdDgTextStyleTableRecordPtr textStyleOf(const DgnTables& t, const Style& style) {
  const uint32_t entryId = style.getTextStyleEntryId();
  return entryId ? t.design.getTextStyleTable()->openRecord(entryId) : nullptr;
}

Letter letterOf(const DgnTables& t, const Style& style) {
  Letter letter;
  const auto take = [&t](double& size, double uors) {
    if (std::fabs(uors) > kGeTol) size = std::fabs(fromUors(t, uors));
  };
  if (const auto textStyle = textStyleOf(t, style)) {
    take(letter.width, textStyle->getWidth());
    take(letter.height, textStyle->getHeight());
  }
  if (style.getUseTextWidthFlag()) take(letter.width, style.getTextWidth());
  if (style.getUseTextHeightFlag()) take(letter.height, style.getTextHeight());
  return letter;
}

OdDbObjectId getDimensionStyleTextStyle(const DgnTables& t, const Style& style, Letter letter) {
  const auto textStyle = textStyleOf(t, style);
  const bool hasOwnFont = style.getDisplayBit14Flag();
  const uint32_t font = hasOwnFont  ? style.getTextFont()
                        : textStyle ? textStyle->getFontEntryId()
                                    : 0;
  return getSizelessTextStyle(
      textStyleFor(&t.design, style.getTextStyleEntryId(), font, {}, t.drawing()), letter.width,
      letter.height, false);
}

void applyAngles(const Style& style, OdDbDimVars& vars) {
  enum { kDegrees, kDegreesMinutesSeconds, kGradians, kRadians };
  enum { kMeasuresMinutes = 2, kMeasuresGradians = 3, kMeasuresRadians = 4 };
  vars.DIMADEC = dgnAccuracyToUnitFormat(uint32_t(style.getAngleAccuracy())).precision;
  vars.DIMAUNIT = style.getAngleMeasure() == kMeasuresRadians    ? kRadians
                  : style.getAngleMeasure() == kMeasuresGradians ? kGradians
                  : style.getAngleMeasure() == kMeasuresMinutes  ? kDegreesMinutesSeconds
                                                                 : kDegrees;
  vars.DIMAZIN =
      (style.getAngleLeadingZeroFlag() ? 0 : 1) + (style.getAngleTrailingZerosFlag() ? 0 : 2);
}

void applyNumbers(const DgnTables& t, const Style& style, OdDbDimVars& vars) {
  const bool isDual = style.getSecondaryUnitsPresentFlag();
  DimensionNumbers numbers;
  if (t.model) {
    numbers.unit = numbers.model = t.model->getMasterUnit();
    numbers.sub = t.model->getSubUnit();
  }
  if (style.hasOwnUnits()) {
    numbers.unit = style.getPrimaryMasterUnit();
    numbers.sub = style.getPrimarySubUnit();
  }
  if (style.getUnitScale() > 0) numbers.scale = style.getUnitScale();
  numbers.accuracy = style.getPrimaryAccuracy();
  numbers.leadingZero = style.getPrimaryLeadingZeroFlag();
  numbers.trailingZeros = style.getPrimaryTrailingZerosFlag();
  numbers.formatMode = style.getPrimaryFormat();
  numbers.showZeroMaster = style.getOptionBit6Flag();
  numbers.showZeroSub = !style.getOptionBit4Flag();
  numbers.before = characterText(isDual ? style.getDualPrefixChar() : style.getPrefixChar());
  numbers.after = characterText(isDual ? style.getDualSuffixChar() : style.getSuffixChar());
  if (isDual) numbers.after += style.getUnderlineTextFlag() ? "\\X\\L" : "\\X";
  numbers.applyPrimary(vars);
  vars.DIMDSEP = style.getDecimalCommaFlag() ? ',' : '.';
  vars.DIMFRAC = style.getStackedFractionsFlag() ? std::max(0, 2 - style.getFractionKind()) : 2;

  vars.DIMALT = isDual;
  if (!isDual) return;
  numbers.unit = style.getSecondaryMasterUnit();
  numbers.sub = style.getSecondarySubUnit();
  numbers.accuracy = style.getSecondaryAccuracy();
  numbers.leadingZero = style.getSecondaryLeadingZeroFlag();
  numbers.trailingZeros = style.getSecondaryTrailingZerosFlag();
  numbers.formatMode = style.getSecondaryFormat();
  numbers.showZeroMaster = style.getOptionBit5Flag();
  numbers.showZeroSub = !style.getOptionBit3Flag();
  numbers.before = characterText(style.getSecondaryPrefixChar());
  numbers.after = characterText(style.getSecondarySuffixChar());
  numbers.applySecondary(vars);
}

void applyTolerance(const DgnTables& t, const Style& style, OdDbDimVars& vars) {
  const double scale = std::fabs(style.getToleranceTextScale());
  vars.DIMTOL = style.getTolerancePresentFlag() && scale > kGeTol;
  if (!vars.DIMTOL) return;
  vars.DIMLIM = style.getToleranceAsLimitsFlag();
  vars.DIMTP = fromUors(t, style.getUpperTolerance());
  vars.DIMTM = fromUors(t, style.getLowerTolerance());
  // Values that are equal would be written as one.
  const bool stacksEqualValues = style.getToleranceBit15Flag();
  if (stacksEqualValues && std::fabs(vars.DIMTP - vars.DIMTM) <= kGeTol) vars.DIMTM -= 1e-9;
  vars.DIMTOLJ = 1;
  vars.DIMTFAC = scale;
  vars.DIMTDEC = dgnAccuracyToUnitFormat(uint32_t(style.getToleranceAccuracy())).precision;
  vars.DIMALTTD =
      dgnAccuracyToUnitFormat(uint32_t(style.getSecondaryToleranceAccuracy())).precision;
  vars.DIMTZIN = 8;
}

void applyText(const Style& style, Letter letter, OdDbDimVars& vars) {
  vars.DIMTXT = letter.height;
  vars.DIMTFILL = 0;
  vars.DIMTXTDIRECTION = false;
  vars.DIMTIH = vars.DIMTOH = style.getTextHorizontalFlag();
  const bool isFramed = style.getTextFrameFirstFlag() || style.getTextFrameSecondFlag();
  vars.DIMGAP = style.getTextSpacingB() * letter.width * (isFramed ? -0.5 : 1);
  vars.DIMTVP = style.getTextVerticalOffset();
  vars.DIMTAD = style.getTextVerticalPlacement();
  const int justification = style.getTextJustification();
  vars.DIMJUST = justification == OdDgDimPoint::kLeft    ? 1
                 : justification == OdDgDimPoint::kRight ? 2
                                                         : 0;
  const bool hasLeader = style.getLeaderField4();
  vars.DIMTMOVE = !style.getLeaderOnFlag() ? 0 : hasLeader ? 1 : 2;
}

void applyLines(const DgnTables& t, const Style& style, Letter letter, OdDbDimVars& vars) {
  vars.DIMCEN = fromUors(t, style.getCenterMarkSize());
  vars.DIMARCSYM = 0;
  vars.DIMSE1 = vars.DIMSE2 = !style.getExtensionLinesOnFlag();
  vars.DIMSD1 = vars.DIMSD2 = false;
  vars.DIMTOFL = style.getJoinExtensionLinesFlag();
  vars.DIMEXE = std::fabs(style.getExtensionExtend() * letter.height);
  vars.DIMEXO = std::fabs(style.getExtensionOffset() * letter.height);
  applyFitMode(style.getFitOption(), vars);

  vars.DIMSAH = true;
  vars.DIMBLK1 = vars.DIMBLK2 =
      odDbArrowhead(t.drawing(), arrowheadName(uint32_t(style.getArrowheadKind())));
  vars.DIMASZ = std::max(std::fabs(style.getTerminatorWidth() * letter.width),
                         std::fabs(style.getTerminatorHeight() * letter.height));
  vars.DIMTSZ = 0;
}

void applySymbology(const DgnTables& t, const Style& style, OdDbDimVars& vars) {
  vars.DIMCLRT = vars.DIMCLRE = vars.DIMCLRD =
      dgnColorIndexToCmColor(&t.design, style.getDimensionColor());
  vars.DIMLWE = vars.DIMLWD = dgnWeightToLineWeight(style.getDimensionWeight());
  vars.DIMLTEX1 = vars.DIMLTYPE =
      lineStyleToLinetypeId(t.drawing(), &t.design, style.getDimensionLineStyle());
  if (style.getUseTextColorFlag())
    vars.DIMCLRT = dgnColorIndexToCmColor(&t.design, style.getTextColor());
  if (style.getOverrideExtensionColorFlag())
    vars.DIMCLRE = dgnColorIndexToCmColor(&t.design, style.getExtensionLineColor());
  if (style.getOverrideExtensionWeightFlag())
    vars.DIMLWE = dgnWeightToLineWeight(style.getExtensionLineWeight());
  if (style.getOverrideExtensionStyleFlag())
    vars.DIMLTEX1 = lineStyleToLinetypeId(t.drawing(), &t.design, style.getExtensionLineStyle());
  vars.DIMLTEX2 = vars.DIMLTEX1;
}

}  // namespace

void DgnImporter::copyDimensionStyle(const DgnTables& t, const OdDgDimStyleTableRecord& style,
                                     OdDbDimVars& vars) {
  const Letter letter = letterOf(t, style);
  applyAngles(style, vars);
  applyNumbers(t, style, vars);
  applyTolerance(t, style, vars);
  applyText(style, letter, vars);
  applyLines(t, style, letter, vars);
  applySymbology(t, style, vars);
  vars.DIMTXSTY = getDimensionStyleTextStyle(t, style, letter);
}

}  // namespace TD_DGN_IMPORT
