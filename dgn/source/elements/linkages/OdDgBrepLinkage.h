// Stands beside the data of a smart solid.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgBrepLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgBrepLinkage, OdDgAttributeLinkage, 0x522E)
  explicit OdDgBrepLinkage(uint16_t first = 4, uint16_t second = 0, double given = 0)
      : firstWord(first), secondWord(second), value(given) {}
  uint16_t firstWord, secondWord;
  double value;
  void fields(OdDgFiler& f) override {
    if (endsBefore(f, 12)) return;
    f.u16(firstWord);
    f.u16(secondWord);
    f.real(value);
  }
};
