// On a line that goes on beyond its two points.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgInfiniteLineLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgInfiniteLineLinkage, OdDgAttributeLinkage, 0x56E9)
  uint32_t value = 3;
  void fields(OdDgFiler& f) override { f.u32(value); }
};
