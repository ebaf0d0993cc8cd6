// Where the areas lie that a pattern found by flooding fills.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgSeedPointsLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgSeedPointsLinkage, OdDgAttributeLinkage, 0x56DA)
  OdDgValueList<OdGePoint3d> points;
  void fields(OdDgFiler& f) override;
};
