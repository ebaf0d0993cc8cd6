// Stands beside the data of a smart solid.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgBrepLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgBrepLinkage, OdDgAttributeLinkage, 0x522E)
  uint16_t firstWord = 4, secondWord = 0;
  double value = 0;
  void fields(OdDgFiler& f) override {
    if (endsBefore(f, 12)) return;
    f.u16(firstWord);
    f.u16(secondWord);
    f.real(value);
  }
};
