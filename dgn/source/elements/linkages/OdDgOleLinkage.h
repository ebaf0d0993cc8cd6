// An embedded object's place on the drawing.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgOleLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgOleLinkage, OdDgAttributeLinkage, 0xB01E)
  uint32_t drawAspect = 1;
  int32_t width = 1, height = 1;  // in the units of the file
  uint32_t firstProperty = 3;
  uint32_t flags = 2;
  void fields(OdDgFiler& f) override;  // short ones leave the rest as it is

 private:
  uint32_t carried_[12] = {2};
};
