// A material by its name.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgMaterialLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgMaterialLinkage, OdDgAttributeLinkage, 0x4F5A)
  void setMaterialName(const OdString& name) { name_ = name.left(29); }
  const OdString& getMaterialName() const { return name_; }  // at most 29 bytes of it are stored
  ODDG_PLAIN(uint16_t, MaterialValue, materialValue_)
  void fields(OdDgFiler& f) override;

 private:
  OdString name_;
  uint16_t materialValue_ = 0;
  uint16_t carried_ = 0;
  uint32_t carried1_ = 0x4F5A1017, carried2_ = 0x0020EBA0;
};
