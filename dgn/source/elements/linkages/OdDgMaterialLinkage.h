// A material by its name.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgMaterialLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgMaterialLinkage, OdDgAttributeLinkage, 0x4F5A)
  OdString name;  // at most 29 bytes of it are stored
  uint16_t materialValue = 0;
  void fields(OdDgFiler& f) override;

 private:
  uint16_t carried_ = 0;
  uint32_t carried1_ = 0x4F5A1017, carried2_ = 0x0020EBA0;
};
