// A material by name, the clipped part of a reference, and an embedded object's place on the
// drawing.
#pragma once

#include "dgn/source/elements/OdDgAttributeLinkage.h"

class OdDgMaterialLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgMaterialLinkage, OdDgAttributeLinkage, 0x4F5A)
  OdString name;  // at most 29 bytes of it are stored
  uint16_t materialValue = 0;
  void fields(OdDgFiler& f) override;

 private:
  uint16_t carried_ = 0;
  uint32_t carried1_ = 0x4F5A1017, carried2_ = 0x0020EBA0;
};

class OdDgBoundaryClipLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgBoundaryClipLinkage, OdDgAttributeLinkage, 0x56DC)
  OdGeMatrix3d rotation;
  OdGePoint3d origin;
  OdDgValueList<OdGePoint2d> points;
  void fields(OdDgFiler& f) override;

 private:
  double distance1_ = 1e300, distance2_ = 1e300;
  uint32_t carried_ = 0;
};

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
