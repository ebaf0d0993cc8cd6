// What a plot style tells a plotter.
#pragma once

#include "kit/graphics/OdCmColor.h"

struct OdPsPlotStyleData {
  OdCmColor color = OdCmColor::rgb(255, 255, 255);
  enum ColorPolicy : uint32_t { kGrey = 2, kOwnColor = 4 };
  uint32_t colorPolicy = 0;
  double lineWeight = -1;                                   // mm; -1: that of the object
  int screening = 100;                                      // percent
  int fillStyle = 73, lineEndStyle = 4, lineJoinStyle = 5;  // each that of the object

  void set(ColorPolicy policy, bool on) {
    colorPolicy = on ? colorPolicy | policy : colorPolicy & ~uint32_t(policy);
  }
};
