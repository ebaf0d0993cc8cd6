// What a sheet model keeps beside the record that it shares with design models.
#pragma once

#include <array>

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

// Lengths are in the units of the file.
class OdDgSheetModelLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgSheetModelLinkage, OdDgAttributeLinkage, 0x56ED)
  enum SheetFlag : uint32_t { kShowPrintArea = 0x1, kShowSheetBorder = 0x10000 };
  uint32_t sheetFlags = kShowPrintArea | kShowSheetBorder;
  double originX = 0, originY = 0, rotation = 0;
  double width = 2970, height = 2100;
  OdDgModelUnitDescription paperUnit{1, 1, 10000, 254, "in"};
  double topMargin = 0, leftMargin = 0, bottomMargin = 0, rightMargin = 0;
  double sheetFactor = 1;
  void fields(OdDgFiler& f) override;  // older files end after one or two thirds of it

 private:
  uint32_t carried_[4] = {0, 0xFFFFFF00, 0, 0};
  uint32_t unitWord_ = 9;
  std::array<uint8_t, 184> carriedDoubles_{};
};

class OdDgSheetAnnotationScaleLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgSheetAnnotationScaleLinkage, OdDgAttributeLinkage, 0x56EE)
  double annotationScale = 1;
  void fields(OdDgFiler& f) override {
    for (double* v : {&carried_[0], &carried_[1], &carried_[2], &annotationScale, &carried_[3]})
      f.real(*v);
  }

 private:
  double carried_[4] = {0, 1, 1, 0};
};

class OdDgSheetModelExtensionLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgSheetModelExtensionLinkage, OdDgAttributeLinkage, 0x5701)
  uint32_t sheetNumber = 0;
  void fields(OdDgFiler& f) override {
    f.u32(sheetNumber);
    for (uint32_t& word : carried_) f.u32(word);
  }

 private:
  uint32_t carried_[4] = {0, 0xFFFF, 0xFFFF, 0};
};
