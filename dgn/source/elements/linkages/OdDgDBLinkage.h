// Linkages that name a row in a table of a database outside of the design.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

// A row of a database table, in the oldest form: the only linkage without a primary id.
class OdDgDMRSLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgDMRSLinkage, OdDgAttributeLinkage, 0)
  ODDG_PLAIN(uint16_t, TableId, tableId_)
  ODDG_PLAIN(uint8_t, LinkType, linkType_)
  uint32_t getRowId() const { return rowId_; }
  void setRowId(uint32_t row);  // eInvalidInput above 0xFFFFFF
  void fields(OdDgFiler& f) override;

 private:
  uint16_t tableId_ = 0;
  uint8_t linkType_ = 0;
  uint32_t rowId_ = 0;
};

// A row of a table of one of ten database products; the product is in the primary id.
class OdDgDBLinkage : public OdDgAttributeLinkage {
  ODRX_DECLARE(OdDgDBLinkage, OdDgAttributeLinkage)
  static constexpr uint16_t kIds[10] = {0x0F81, 0x0020, 0x3948, 0x3A77, 0x5E62,
                                        0x5800, 0x6091, 0x71FB, 0x4F58, 0x1971};
  explicit OdDgDBLinkage(int kind = 0);  // eIllegalEntityType for another kind than 0 to 9
  int getDatabaseKind() const { return kind_; }
  uint16_t getPrimaryId() const override { return kIds[kind_]; }
  ODDG_PLAIN(uint16_t, TableId, tableId_)
  int32_t getRowId() const { return rowId_; }
  void setRowId(int32_t row);          // eInvalidInput below 0
  void fields(OdDgFiler& f) override;  // eInvalidInput for other content under the same id

 private:
  uint16_t tableId_ = 0;
  int kind_;
  int32_t rowId_ = 0;
  uint32_t extra_ = 0;  // carried
};
