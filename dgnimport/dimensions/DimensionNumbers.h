// How dimensions write measured values, for dimensions and their styles alike.
#pragma once

#include "dgn/source/DgDefsInternal.h"
#include "kit/database/OdDbHeader.h"

namespace TD_DGN_IMPORT {

struct DimensionNumbers {
  OdDgModelUnitDescription model;      // in which lengths are measured
  OdDgModelUnitDescription unit, sub;  // in which they are written
  double scale = 1;                    // of all of them
  uint32_t accuracy = 0;
  bool leadingZero = false, trailingZeros = false;
  bool hasLabels = false;  // of the units
  // Around the number with its label.
  OdString before, after;

  void applyPrimary(OdDbDimVars& vars) const;
  void applySecondary(OdDbDimVars& vars) const;
};

// A drawing's code of a number's format, and the number of decimals, for an accuracy.
struct UnitFormat {
  int format = 2, precision = 0;
};
UnitFormat dgnAccuracyToUnitFormat(uint32_t accuracy);

// As text; 0 is no character.
OdString characterText(uint16_t character);

}  // namespace TD_DGN_IMPORT
