/*
 * Translates how a design writes its dimension numbers into the variables of a drawing's dimension
 * style. applyPrimary and applySecondary both start from form(), which settles unit, format,
 * precision, labels and zeros, and differ in the variables they fill. The functions beside them
 * translate accuracy codes and fit modes, find the model of a dimension and turn its lengths into
 * working units.
 */
#include "dgnimport/dimensions/DimensionNumbers.h"

#include <algorithm>
#include <cmath>

#include "dgn/source/db/OdDgDatabase.h"

namespace TD_DGN_IMPORT {

namespace {

// In metres: numerator 1000 and denominator 1 give 0.001, a millimetre.
double lengthOf(const OdDgModelUnitDescription& u) { return u.denominator / u.numerator; }

// How many of the one make the other.
double ratio(const OdDgModelUnitDescription& of, const OdDgModelUnitDescription& in) {
  const double r = lengthOf(of) / lengthOf(in);
  // Units without a usable length count as equal, so that form() can take a logarithm of the
  // result and divide by it.
  return std::isfinite(r) && r > 0 ? r : 1;
}

bool areFeetAndInches(const OdDgModelUnitDescription& unit, const OdDgModelUnitDescription& sub) {
  constexpr double kInch = 0.0254, kNear = 1e-6;  // also of surveyors
  return std::fabs(lengthOf(sub) - kInch) < kNear && std::fabs(ratio(unit, sub) - 12) < kNear;
}

enum { kScientific = 1, kDecimal, kEngineering, kArchitectural, kFractional };  // of lengths
enum { kArchitecturalInRow = 6, kFractionalInRow };                             // of second ones

int log2(uint32_t bit) {
  int n = 0;
  while (bit >>= 1) ++n;
  return n;
}

}  // namespace

// Up to 32, a single bit stands for fractions: 8 gives log2 3, plus 1, so precision 4. 64 to 71
// are scientific with 1 to 8 places. Above 128 one further bit gives the decimals: 132 leaves 4,
// so 3 places. Anything else, 0 too, gives the default format.
UnitFormat dgnAccuracyToUnitFormat(uint32_t accuracy) {
  const auto isBit = [](uint32_t v) { return v && !(v & (v - 1)); };
  if (accuracy <= 32 && isBit(accuracy)) return {kFractional, log2(accuracy) + 1};
  if (accuracy >= 64 && accuracy < 72) return {kScientific, int(accuracy) - 63};
  if (accuracy == 128) return {kDecimal, 8};
  if (accuracy > 128 && accuracy < 256 && isBit(accuracy - 128))
    return {kDecimal, log2(accuracy - 128) + 1};
  return {};
}

void applyFitMode(int mode, OdDbDimVars& vars) {
  enum { kArrowsFirst = 0, kTextInside = 4, kTextFirst = 5, kBoth = 6 };
  vars.DIMSOXD = true;
  // kTextInside and modes not named here get 3.
  vars.DIMATFIT = mode == kBoth ? 0 : mode == kArrowsFirst ? 1 : mode == kTextFirst ? 2 : 3;
  if (mode == kTextInside) vars.DIMTIX = true;
}

OdDgModelPtr dimensionModel(const OdDgElement& dimension) {
  if (const OdDgModelPtr own = odDgModelOf(dimension)) return own;
  OdDgDatabase* design = dimension.database();
  return design ? design->getActiveModelId().open<OdDgModel>() : nullptr;
}

double dimensionLength(const OdDgElement& dimension, double uors) {
  const OdDgModelPtr own = odDgModelOf(dimension);
  // Without a model of its own the length comes back unscaled.
  return own ? own->convertUORsToWorkingUnits(uors) : uors;
}

OdString characterText(uint16_t character) {
  return character ? OdString(QChar(character)) : OdString();
}

// As a drawing can write it.
struct DimensionNumbers::Form {
  UnitFormat format;
  OdDgModelUnitDescription unit;
  bool hasLabels = true;
  int zeros = 0;
};

// One number has one unit, but for feet and inches.
DimensionNumbers::Form DimensionNumbers::form() const {
  using Text = OdDgDimLinearTextData;
  Form f{dgnAccuracyToUnitFormat(accuracy), unit};
  int& places = f.format.precision;
  f.hasLabels =
      formatMode != Text::kMaster && formatMode != Text::kMasterDashSub && formatMode != Text::kSub;
  // Bits of DIMZIN: 4 drops leading zeros, 8 trailing ones.
  f.zeros = (leadingZero ? 0 : 4) + (trailingZeros ? 0 : 8);
  if (formatMode == Text::kSub || formatMode == Text::kSubLabel) f.unit = sub;
  if (f.format.format == kScientific ||
      (formatMode != Text::kMasterLabelSubLabel && formatMode != Text::kMasterDashSub &&
       formatMode != Text::kMasterLabelDashSubLabel))
    return f;

  const double subs = ratio(unit, sub);
  if (areFeetAndInches(unit, sub)) {
    f.unit = sub;
    f.hasLabels = false;  // they are part of the format
    f.format.format = f.format.format == kFractional ? kArchitectural : kEngineering;
    // Rows are zero feet hidden or shown, columns zero inches. Hidden feet with shown inches add
    // 3, so with leading zeros dropped as well the sum is 4 + 3 = 7.
    constexpr int kZeros[2][2] = {{0, 3}, {2, 1}};  // of feet and of inches
    f.zeros += kZeros[showZeroMaster][showZeroSub];
  } else if (!length) {
    // No length is known, so the larger unit stays and takes on the decimals of the smaller: with
    // metres and millimetres, 2 places become 2 + log10 1000 = 5. Trailing zeros are then dropped.
    places = std::clamp(places + int(std::lround(std::log10(subs))), 0, 8);
    f.zeros |= 8;
  } else {
    // The smaller unit tells all, and is needed unless it would tell nothing.
    const double step = std::pow(10, -places), rest = *length * scale * ratio(model, sub);
    // For 2.5 m with millimetres, rest is 2500 and its remainder by 1000 is 500, so millimetres
    // are written. At 3 m the remainder is 0 and metres stay.
    if (std::fabs(std::remainder(rest, subs)) >= step / 2) f.unit = sub;
  }
  return f;
}

void DimensionNumbers::applyPrimary(OdDbDimVars& vars) const {
  const Form f = form();
  vars.DIMLUNIT = f.format.format;
  vars.DIMDEC = f.format.precision;
  vars.DIMLFAC = scale * ratio(model, f.unit);
  // Becomes 1 if form() has chosen the smaller unit already.
  vars.DIMMZF = ratio(f.unit, sub);
  vars.DIMRND = 0;
  vars.DIMZIN = f.zeros;
  vars.DIMPOST = before + "<>" + (f.hasLabels ? f.unit.label : OdString()) + after;
  vars.DIMMZS = (f.hasLabels ? sub.label : OdString()) + after;
}

void DimensionNumbers::applySecondary(OdDbDimVars& vars) const {
  const Form f = form();
  // Second units have numbers of their own for the two formats with fractions; the others share
  // those of the first.
  vars.DIMALTU = f.format.format == kFractional      ? kFractionalInRow
                 : f.format.format == kArchitectural ? kArchitecturalInRow
                                                     : f.format.format;
  vars.DIMALTD = f.format.precision;
  vars.DIMALTF = scale * ratio(model, f.unit);
  vars.DIMALTMZF = ratio(f.unit, sub);
  vars.DIMALTRND = 0;
  vars.DIMALTZ = f.zeros;
  vars.DIMAPOST = before + "[]" + (f.hasLabels ? f.unit.label : OdString()) + after;
  vars.DIMALTMZS = (f.hasLabels ? sub.label : OdString()) + after;
}

}  // namespace TD_DGN_IMPORT
