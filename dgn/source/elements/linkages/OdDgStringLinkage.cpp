#include "dgn/source/elements/linkages/OdDgStringLinkage.h"

ODRX_DEFINE(OdDgStringLinkage)

// Here the mark of UTF-16 has more forms than in other texts, and may stand alone.
static OdString decodeString(std::vector<uint8_t>& bytes) {
  if (bytes.size() >= 2 && bytes[0] == 0xFF && bytes[1] > 0xF0) {
    if (bytes.size() == 2) return {};
    bytes[1] = 0xFD;
  }
  return decodeDgnTextBytes(bytes.data(), bytes.size());
}

void OdDgStringLinkage::fields(OdDgFiler& f) {
  f.u32(stringId_);
  std::vector<uint8_t> bytes;
  if (!f.reading()) bytes = encodeDgnTextBytes(text_, true);
  uint64_t length = bytes.size();
  f.u32(length);
  f.bytes(bytes, length);
  if (f.reading()) text_ = decodeString(bytes);
}
