/*
 * Packs the state of each level into two bits, eight levels to a word, and grows the list as
 * levels are set.
 */
#include "dgn/source/elements/linkages/OdDgLevelIndexBitsLinkage.h"

#include "dgn/source/OdDgLimits.h"

ODRX_DEFINE(OdDgLevelIndexBitsLinkage)

OdDgLevelIndexBitsLinkage::State OdDgLevelIndexBitsLinkage::get(uint32_t index) const {
  // Index 0 wraps round to the largest size_t and so fails the range test below. Index 10 is entry
  // 9: word 1, shift 2.
  const size_t entry = size_t(index) - 1;
  if (entry >= entryCount_ || entry / 8 >= bits_.size()) return kNotStored;
  const int bits = bits_[entry / 8] >> entry % 8 * 2 & 3;
  return bits & 2 ? kNotStored : bits ? kVisible : kHidden;
}

void OdDgLevelIndexBitsLinkage::grow(uint32_t count) {
  entryCount_ = std::max(entryCount_, count);
  // 0xAAAA is eight entries of 2, which get reports as kNotStored.
  if (bits_.size() < (size_t(count) + 7) / 8) bits_.resize((size_t(count) + 7) / 8, 0xAAAA);
}

void OdDgLevelIndexBitsLinkage::set(uint32_t index, bool visible) {
  if (!index || index > OdDgLimits::kLevelEntryId) return;
  grow(index);
  uint16_t& word = bits_[(index - 1) / 8];
  const int shift = int(index - 1) % 8 * 2;
  word = uint16_t((word & ~(3 << shift)) | int(visible) << shift);
}

void OdDgLevelIndexBitsLinkage::fields(OdDgFiler& f) {
  uint32_t words = uint32_t(bits_.size());
  f.u16(format1_);
  f.u16(format2_);
  f.u32(format3_);
  f.u32(entryCount_);
  f.u32(words);
  f.list(bits_, words, 2, [&f](uint16_t& word) { f.u16(word); });
}
