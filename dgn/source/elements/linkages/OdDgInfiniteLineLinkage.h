// On a line that goes on beyond its two points.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgInfiniteLineLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgInfiniteLineLinkage, OdDgAttributeLinkage, 0x56E9)
  ODDG_PLAIN(uint32_t, Value, value_)
  void fields(OdDgFiler& f) override { f.u32(value_); }

 private:
  uint32_t value_ = 3;
};
