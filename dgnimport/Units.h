// Units and paper sizes as drawings name them.
#pragma once

#include <optional>

#include "kit/runtime/OdString.h"

namespace TD_DGN_IMPORT {

// As the header variable INSUNITS counts units; 0 for one that drawings don't know.
int insertionUnitOfMeters(double meters);
std::optional<double> metersOfInsertionUnit(int unit);

struct PaperSize {
  OdString name;
  double width, height;  // millimetres
};
// Of the standard sizes, upright or lying.
PaperSize closestPaperSize(double width, double height);

}  // namespace TD_DGN_IMPORT
