// How a layout is plotted. Lengths are in millimetres.
#pragma once

#include "kit/runtime/OdString.h"

struct OdDbPageSetup {
  enum Rotation : int { kNoRotation = 0, kQuarterTurn = 1, kHalfTurn = 2, kThreeQuarterTurn = 3 };
  enum PlotType : int { kView = 0, kExtents = 1, kSheet = 2 };

  OdString paperName = "ISO_A4_(210.00_x_297.00_MM)";
  double paperWidth = 210, paperHeight = 297;
  double margins[4] = {20, 20, 7.5, 7.5};  // bottom, top, left, right
  Rotation rotation = kNoRotation;
  PlotType plotType = kView;
  bool isCentered = false;
  bool usesScale = true;  // else the first length of the pair is plotted for the second one
  double scale = 1;
  double scalePair[2] = {1, 1};
  double window[4] = {0, 0, 100, 100};
  double offset[2] = {};
  OdString plotStyleTable;  // its file
  // These mean nothing here.
  bool optionA = true, optionB = false, optionC = false;
  int integerB = 1;
};
