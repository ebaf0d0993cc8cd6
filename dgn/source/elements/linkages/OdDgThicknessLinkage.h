// How far an element reaches along its normal.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

// A linkage of one length, which transformBy() can adapt only when it is given the normal.
class OdDgThicknessLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgThicknessLinkage, OdDgAttributeLinkage, 0x56D4)
  ODDG_PLAIN(double, Thickness, thickness_)
  void fields(OdDgFiler& f) override {
    // The flags come before the thickness in the record; swapping the two would misread existing
    // data.
    f.u32(flags_);
    f.real(thickness_);
  }
  bool transformBy(const OdGeMatrix3d& m, const OdGeVector3d* normal) override;

 private:
  uint32_t flags_ = 0;  // carried
  double thickness_ = 0;
};
