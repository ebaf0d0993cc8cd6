// One element of every kind that is made of geometry.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"

struct Kind {
  const char* name;
  OdDgGraphicsElementPtr element;
  int fieldBytes;        // between header and linkages, by the description of the format
  double strays = 1e-9;  // how far the shape may follow other ways in another direction or form
  bool is2dAsWell = true;
};
std::vector<Kind> oneOfEachKind(bool is3d);
void addCells(std::vector<Kind>& kinds, bool is3d);
