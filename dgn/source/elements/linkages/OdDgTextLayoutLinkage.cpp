/*
 * Passes two text linkages through one routine each for reading and writing. The white space codes
 * are packed two bits apiece into 16-bit words, the first code in the lowest bits.
 */
#include "dgn/source/elements/linkages/OdDgTextLayoutLinkage.h"

ODRX_DEFINE(OdDgTextWhiteSpaceLinkage)
ODRX_DEFINE(OdDgTextIndentationLinkage)

void OdDgTextWhiteSpaceLinkage::fields(OdDgFiler& f) {
  uint32_t type = 6;
  uint64_t bits = codes_.size() * 2, words = (bits + 15) / 16;
  f.u32(type);
  f.u32(bits);
  f.u32(words);
  std::vector<uint8_t> packed(f.reading() ? 0 : words * 2);
  if (!f.reading())
    for (size_t i = 0; i < codes_.size(); ++i)
      if (codes_[i] <= kLineBreak) packed[i / 4] |= uint8_t(codes_[i] << i % 4 * 2);
  f.bytes(packed, words * 2);
  if (!f.reading()) return;
  // A 16-bit word holds eight codes, so a bit count that promises more than the words contain is
  // cut down: 40 bits with 1 word give 8 codes, not 20.
  codes_.resize(size_t(std::min(bits / 2, words * 8)));
  for (size_t i = 0; i < codes_.size(); ++i) codes_[i] = Code(packed[i / 4] >> i % 4 * 2 & 3);
}

OdString OdDgTextWhiteSpaceLinkage::getWhiteSpaceString() const {
  OdString text;
  for (Code code : codes_)
    if (code <= kLineBreak) text += OdString('\\') + "tpn"[code];
  return text;
}

void OdDgTextIndentationLinkage::fields(OdDgFiler& f) {
  f.u32(carried1_);
  f.real(firstIndent_);
  f.real(secondIndent_);
  uint64_t count = tabStops_.size();
  f.u32(count);
  f.u32(carried2_);
  f.list(tabStops_, count, 8, [&f](double& stop) { f.real(stop); });
  if (!count && !endsBefore(f, 8)) f.real(withoutStops_);
}
