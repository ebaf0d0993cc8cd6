// What a sheet model keeps beside the record that it shares with design models.
#pragma once

#include <array>

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

// The setter ignores a value that doesn't meet the condition.
#define ODDG_SHEET_VALUE(Name, member, condition) \
  double get##Name() const { return member; }     \
  void set##Name(double value) {                  \
    if (condition) member = value;                \
  }

// Lengths are in the units of the file.
class OdDgSheetModelLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgSheetModelLinkage, OdDgAttributeLinkage, 0x56ED)
  enum SheetFlag : uint32_t { kShowPrintArea = 0x1, kShowSheetBorder = 0x10000 };
  ODDG_PLAIN(uint32_t, SheetFlags, sheetFlags_)
  ODDG_PLAIN_BIT(ShowPrintArea, sheetFlags_, kShowPrintArea)
  ODDG_PLAIN_BIT(ShowSheetBorder, sheetFlags_, kShowSheetBorder)
  ODDG_PLAIN(double, OriginX, originX_)
  ODDG_PLAIN(double, OriginY, originY_)
  ODDG_PLAIN(double, Rotation, rotation_)
  ODDG_SHEET_VALUE(Width, width_, value > kGeTol)
  ODDG_SHEET_VALUE(Height, height_, value > kGeTol)
  ODDG_PLAIN(OdDgModelUnitDescription, SheetUnits, paperUnit_)
  ODDG_SHEET_VALUE(TopMargin, topMargin_, value >= 0)
  ODDG_SHEET_VALUE(LeftMargin, leftMargin_, value >= 0)
  ODDG_SHEET_VALUE(BottomMargin, bottomMargin_, value >= 0)
  ODDG_SHEET_VALUE(RightMargin, rightMargin_, value >= 0)
  ODDG_SHEET_VALUE(SheetFactor, sheetFactor_, value > kGeTol)
  bool isNonDefault() const;  // has a flag, or is other than a plain sheet of no or the usual size
  void fields(OdDgFiler& f) override;  // older files end after one or two thirds of it

 private:
  uint32_t sheetFlags_ = kShowPrintArea | kShowSheetBorder;
  double originX_ = 0, originY_ = 0, rotation_ = 0;
  double width_ = 2970, height_ = 2100;
  OdDgModelUnitDescription paperUnit_{1, 1, 10000, 254, "in"};
  double topMargin_ = 0, leftMargin_ = 0, bottomMargin_ = 0, rightMargin_ = 0;
  double sheetFactor_ = 1;
  uint32_t carried_[4] = {0, 0xFFFFFF00, 0, 0};
  uint32_t unitWord_ = 9;
  std::array<uint8_t, 184> carriedDoubles_{};
};

class OdDgSheetAnnotationScaleLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgSheetAnnotationScaleLinkage, OdDgAttributeLinkage, 0x56EE)
  ODDG_SHEET_VALUE(AnnotationScale, annotationScale_, value > kGeTol)
  bool hasAnnotationScale() const { return std::fabs(annotationScale_ - 1) > kGeTol; }
  void fields(OdDgFiler& f) override {
    for (double* v : {&carried_[0], &carried_[1], &carried_[2], &annotationScale_, &carried_[3]})
      f.real(*v);
  }

 private:
  double annotationScale_ = 1;
  double carried_[4] = {0, 1, 1, 0};
};

class OdDgSheetModelExtensionLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgSheetModelExtensionLinkage, OdDgAttributeLinkage, 0x5701)
  ODDG_PLAIN(uint32_t, SheetNumber, sheetNumber_)
  bool hasExtension() const { return sheetNumber_ || carried_[3]; }
  void fields(OdDgFiler& f) override {
    f.u32(sheetNumber_);
    for (uint32_t& word : carried_) f.u32(word);
  }

 private:
  uint32_t sheetNumber_ = 0;
  uint32_t carried_[4] = {0, 0xFFFF, 0xFFFF, 0};
};

#undef ODDG_SHEET_VALUE
