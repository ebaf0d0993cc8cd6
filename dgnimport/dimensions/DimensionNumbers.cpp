#include "dgnimport/dimensions/DimensionNumbers.h"

#include <cmath>

#include "dgn/source/db/OdDgDatabase.h"

namespace TD_DGN_IMPORT {

namespace {

// How many of the one make the other.
double ratio(const OdDgModelUnitDescription& of, const OdDgModelUnitDescription& in) {
  const auto length = [](const OdDgModelUnitDescription& u) { return u.denominator / u.numerator; };
  const double r = length(of) / length(in);
  return std::isfinite(r) && r > 0 ? r : 1;
}

int log2(uint32_t bit) {
  int n = 0;
  while (bit >>= 1) ++n;
  return n;
}

}  // namespace

UnitFormat dgnAccuracyToUnitFormat(uint32_t accuracy) {
  enum { kScientific = 1, kDecimal = 2, kFractional = 5 };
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
  return own ? own->convertUORsToWorkingUnits(uors) : uors;
}

OdString characterText(uint16_t character) {
  return character ? OdString(QChar(character)) : OdString();
}

void DimensionNumbers::applyPrimary(OdDbDimVars& vars) const {
  const UnitFormat format = dgnAccuracyToUnitFormat(accuracy);
  vars.DIMLUNIT = format.format;
  vars.DIMDEC = format.precision;
  vars.DIMLFAC = scale * ratio(model, unit);
  vars.DIMMZF = ratio(unit, sub);
  vars.DIMRND = 0;
  vars.DIMZIN = (leadingZero ? 0 : 4) + (trailingZeros ? 0 : 8);
  vars.DIMPOST = before + "<>" + (hasLabels ? unit.label : OdString()) + after;
  vars.DIMMZS = (hasLabels ? sub.label : OdString()) + after;
}

void DimensionNumbers::applySecondary(OdDbDimVars& vars) const {
  const UnitFormat format = dgnAccuracyToUnitFormat(accuracy);
  vars.DIMALTU = format.format == 5 ? 7 : format.format;
  vars.DIMALTD = format.precision;
  vars.DIMALTF = scale * ratio(model, unit);
  vars.DIMALTMZF = ratio(unit, sub);
  vars.DIMALTRND = 0;
  vars.DIMALTZ = (leadingZero ? 0 : 4) + (trailingZeros ? 0 : 8);
  vars.DIMAPOST = before + "[]" + (hasLabels ? unit.label : OdString()) + after;
  vars.DIMALTMZS = (hasLabels ? sub.label : OdString()) + after;
}

}  // namespace TD_DGN_IMPORT
