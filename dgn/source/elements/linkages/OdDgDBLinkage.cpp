/*
 * Reads and writes the two linkages that point to a database row. Both refuse a row number out of
 * range with eInvalidInput, and a refusal while reading makes the factory fall back to a proxy.
 */
#include "dgn/source/elements/linkages/OdDgDBLinkage.h"

ODRX_DEFINE(OdDgDMRSLinkage)
ODRX_DEFINE(OdDgDBLinkage)

void OdDgDMRSLinkage::setRowId(uint32_t row) {
  if (row > 0xFFFFFF) throw OdError(eInvalidInput);
  rowId_ = row;
}

void OdDgDMRSLinkage::fields(OdDgFiler& f) {
  f.u16(tableId_);
  // The 24-bit row is split into a word and a byte: 0x123456 is stored as 0x3456, then 0x12.
  uint32_t low = rowId_ & 0xFFFF, high = rowId_ >> 16;
  f.u16(low);
  f.u8(high);
  rowId_ = low | high << 16;
  f.u8(linkType_);
}

OdDgDBLinkage::OdDgDBLinkage(int kind) : kind_(kind) {
  if (kind < 0 || kind >= int(std::size(kIds))) throw OdError(eIllegalEntityType);
}

void OdDgDBLinkage::setRowId(int32_t row) {
  if (row < 0) throw OdError(eInvalidInput);
  rowId_ = row;
}

void OdDgDBLinkage::fields(OdDgFiler& f) {
  uint16_t signature = 0x0F81;
  f.u16(signature);
  if (signature != 0x0F81) throw OdError(eInvalidInput);
  f.u16(tableId_);
  f.i32(rowId_);
  // Sends a row just read through the setter, so that a negative one is refused.
  setRowId(rowId_);
  f.u32(extra_);
}
