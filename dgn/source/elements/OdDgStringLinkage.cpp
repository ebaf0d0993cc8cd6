/*
 * The contents of simple linkages pass through fields methods that serve reading and writing
 * alike. Where a record packs a value differently from its member, a local copy is passed and then
 * assigned back, which changes nothing when writing. Row ids have their ranges checked in the
 * setters.
 */
#include "dgn/source/elements/OdDgStringLinkage.h"

#include "dgn/source/elements/OdDgReferenceVisitor.h"

ODRX_DEFINE(OdDgStringLinkage)
ODRX_DEFINE(OdDgBrepLinkage)
ODRX_DEFINE(OdDgThicknessLinkage)
ODRX_DEFINE(OdDgInfiniteLineLinkage)
ODRX_DEFINE(OdDgReferenceAttachPathLinkage)
ODRX_DEFINE(OdDgDMRSLinkage)
ODRX_DEFINE(OdDgDBLinkage)

// Here the mark of UTF-16 has more forms than in other texts, and may stand alone.
static OdString decodeString(std::vector<uint8_t>& bytes) {
  // FF FE, for example, becomes FF FD before decoding, and a mark with nothing behind it gives an
  // empty text.
  if (bytes.size() >= 2 && bytes[0] == 0xFF && bytes[1] > 0xF0) {
    if (bytes.size() == 2) return {};
    bytes[1] = 0xFD;
  }
  return decodeDgnTextBytes(bytes.data(), bytes.size());
}

void OdDgStringLinkage::fields(OdDgFiler& f) {
  f.u32(stringId);
  std::vector<uint8_t> bytes;
  if (!f.reading()) bytes = encodeDgnTextBytes(text, true);
  uint64_t length = bytes.size();
  f.u32(length);
  f.bytes(bytes, length);
  if (f.reading()) text = decodeString(bytes);
}

bool OdDgThicknessLinkage::transformBy(const OdGeMatrix3d& m, const OdGeVector3d* normal) {
  if (!normal) return false;
  // The normal should be of unit length: doubling all sizes then turns a thickness of 3 into 6.
  thickness *= (m * *normal).length();
  return true;
}

void OdDgReferenceAttachPathLinkage::fields(OdDgFiler& f) {
  f.u32(pathWord1);
  f.u32(pathWord2);
  uint64_t count = path.size();
  f.u32(count);
  f.list(path, count, 8, [&f](uint64_t& id) { f.u64(id); });
}

void OdDgReferenceAttachPathLinkage::references(OdDgReferenceVisitor& v) {
  for (uint64_t& id : path) v.element(id);
}

void OdDgDMRSLinkage::setRowId(uint32_t row) {
  if (row > 0xFFFFFF) throw OdError(eInvalidInput);
  rowId_ = row;
}

void OdDgDMRSLinkage::fields(OdDgFiler& f) {
  f.u16(tableId);
  // The 24 bits are split: row 0x012345 goes as 0x2345 and then 0x01.
  uint32_t low = rowId_ & 0xFFFF, high = rowId_ >> 16;
  f.u16(low);
  f.u8(high);
  rowId_ = low | high << 16;
  f.u8(linkType);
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
  f.u16(tableId);
  f.i32(rowId_);
  // Passes the value just read through the setter's check, so a negative row in a file throws.
  setRowId(rowId_);
  f.u32(extra_);
}
