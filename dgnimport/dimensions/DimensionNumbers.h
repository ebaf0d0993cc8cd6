// How the measured values of dimensions are written, and where.
#pragma once

#include <optional>

#include "dgn/source/dimensions/text/OdDgDimTextData.h"
#include "dgn/source/models/OdDgModel.h"
#include "kit/database/OdDbHeader.h"

namespace TD_DGN_IMPORT {

struct DimensionNumbers {
  OdDgModelUnitDescription model;      // in which lengths are measured
  OdDgModelUnitDescription unit, sub;  // in which they are written
  double scale = 1;                    // of all of them
  int formatMode = OdDgDimLinearTextData::kMaster;
  uint32_t accuracy = 0;
  bool leadingZero = false, trailingZeros = false;
  bool showZeroMaster = false, showZeroSub = false;
  std::optional<double> length;  // that is written; none: any
  // Around the number with its label.
  OdString before, after;

  void applyPrimary(OdDbDimVars& vars) const;
  void applySecondary(OdDbDimVars& vars) const;

 private:
  struct Form;
  Form form() const;
};

// A drawing's code of a number's format, and the number of decimals, for an accuracy.
struct UnitFormat {
  int format = 2, precision = 0;
};
UnitFormat dgnAccuracyToUnitFormat(uint32_t accuracy);

// How arrows and text make do with little room, by the fit mode of the design.
void applyFitMode(int mode, OdDbDimVars& vars);

// Whose units a dimension counts in: its own, or for one in a shared cell the active one. May be
// null.
OdDgModelPtr dimensionModel(const OdDgElement& dimension);

// A size in UORs in the units of a dimension's points. Within a shared cell those are UORs, too.
double dimensionLength(const OdDgElement& dimension, double uors);

// As text; 0 is no character.
OdString characterText(uint16_t character);

}  // namespace TD_DGN_IMPORT
