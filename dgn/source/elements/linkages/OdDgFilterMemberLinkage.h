// One criterion of a level filter table.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgFilterMemberLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgFilterMemberLinkage, OdDgAttributeLinkage, 0x56DD)
  uint32_t memberId = 0;
  int memberType = 0;
  OdString memberName, secondString;
  void fields(OdDgFiler& f) override;
};
