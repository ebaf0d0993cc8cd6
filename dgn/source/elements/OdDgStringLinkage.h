// Linkages of a few fixed values.
#pragma once

#include "dgn/source/elements/OdDgAttributeLinkage.h"

// A text of an element under a number: its name, a label, a unit.
class OdDgStringLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgStringLinkage, OdDgAttributeLinkage, 0x56D2)
  uint32_t stringId = 0;
  OdString text;
  void fields(OdDgFiler& f) override;
};

// Stands beside the data of a smart solid.
class OdDgBrepLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgBrepLinkage, OdDgAttributeLinkage, 0x522E)
  uint16_t firstWord = 4, secondWord = 0;
  double value = 0;
  void fields(OdDgFiler& f) override {
    if (endsBefore(f, 12)) return;
    f.u16(firstWord);
    f.u16(secondWord);
    f.real(value);
  }
};

class OdDgThicknessLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgThicknessLinkage, OdDgAttributeLinkage, 0x56D4)
  double thickness = 0;
  void fields(OdDgFiler& f) override {
    uint32_t reserved = 0;
    f.u32(reserved);
    f.real(thickness);
  }
  bool transformBy(const OdGeMatrix3d& m, const OdGeVector3d* normal) override;
};

// On a line that goes on beyond its two points.
class OdDgInfiniteLineLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgInfiniteLineLinkage, OdDgAttributeLinkage, 0x56E9)
  uint32_t value = 3;
  void fields(OdDgFiler& f) override { f.u32(value); }
};

// The attachments that lead to an element of a reference.
class OdDgReferenceAttachPathLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgReferenceAttachPathLinkage, OdDgAttributeLinkage, 0x56F1)
  uint32_t pathWord1 = 0, pathWord2 = 1;
  OdDgValueList<uint64_t> path;
  void fields(OdDgFiler& f) override;
  void references(OdDgReferenceVisitor& v) override;
};

// A row of a database table, in the oldest form: the only linkage without a primary id.
class OdDgDMRSLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgDMRSLinkage, OdDgAttributeLinkage, 0)
  uint16_t tableId = 0;
  uint8_t linkType = 0;
  uint32_t getRowId() const { return rowId_; }
  void setRowId(uint32_t row);  // 5 above 0xFFFFFF
  void fields(OdDgFiler& f) override;

 private:
  uint32_t rowId_ = 0;
};

// A row of a table of one of ten database products; the product is in the primary id.
class OdDgDBLinkage : public OdDgAttributeLinkage {
  ODRX_DECLARE(OdDgDBLinkage, OdDgAttributeLinkage)
  static constexpr uint16_t kIds[10] = {0x0F81, 0x0020, 0x3948, 0x3A77, 0x5E62,
                                        0x5800, 0x6091, 0x71FB, 0x4F58, 0x1971};
  explicit OdDgDBLinkage(int kind = 0);  // 25 for another kind than 0 to 9
  int getKind() const { return kind_; }
  uint16_t getPrimaryId() const override { return kIds[kind_]; }
  uint16_t tableId = 0;
  int32_t getRowId() const { return rowId_; }
  void setRowId(int32_t row);          // 5 below 0
  void fields(OdDgFiler& f) override;  // 5 for other content under the same id

 private:
  int kind_;
  int32_t rowId_ = 0;
  uint32_t extra_ = 0;  // carried
};
