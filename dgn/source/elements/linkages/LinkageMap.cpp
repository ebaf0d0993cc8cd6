/*
 * Cuts an attribute area into linkages, keeps them sorted by id and puts them out again. The
 * sorting lets equalRange find a run of equal ids and insertRaw add behind it, so whatever changes
 * the list has to keep that order. Payloads get their header in record, and like whole linkages
 * they pass checkedHeader before they are stored.
 */
#include "dgn/source/elements/linkages/LinkageMap.h"

#include <algorithm>

uint64_t OdDgAttributeLinkageHeader::getDataSize() const {
  const uint64_t count = word_ & 0xFF;
  if (!hasLinkageId()) return 8;
  if (isLargeSize()) return count * (uint64_t(2) << (word_ >> 8 & 15));
  return count * 2 + 2;
}

// Up to 255 bytes the size is rounded up to a multiple of 8: 20 gives the count 11, which
// getDataSize reads as 11 * 2 + 2 = 24. Above that the smallest unit is taken whose count fits in
// a byte: 1021 would need 256 units of 4, so it becomes 128 units of 8, or 1024.
void OdDgAttributeLinkageHeader::setDataSize(uint64_t size) {
  word_ &= ~0x4FFFu;
  if (!hasLinkageId()) return;
  if (size <= 255) {
    word_ |= uint32_t((std::max<uint64_t>(size, 8) + 7) / 8 * 4 - 1);
    return;
  }
  for (uint32_t exponent = 1; exponent < 16; ++exponent) {
    const uint64_t unit = uint64_t(2) << exponent, count = (size + unit - 1) / unit;
    if (count > 255) continue;
    word_ |= 0x4000 | exponent << 8 | uint32_t(count);
    return;
  }
  throw OdError(eInvalidInput);
}

OdDgAttributeLinkageHeader LinkageMap::Linkage::header() const {
  return OdDgAttributeLinkageHeader(OdByteReader(bytes).u32());
}

OdByteReader LinkageMap::Linkage::payload() const {
  const uint64_t start = header().getOwnSize();
  return OdByteReader(bytes).slice(start, bytes.size() - start);
}

void LinkageMap::loadAttributeArea(OdByteReader area) {
  all_.clear();
  while (area.left() >= 4) {
    const OdDgAttributeLinkageHeader header(area.slice(area.tell(), 4).u32());
    uint64_t size = header.getDataSize();
    // A large size with count 0 tells nothing, so the linkage takes all that is left.
    if (!size) size = area.left();
    if (size < 4 || size > area.left()) break;
    const uint8_t* bytes = area.take(size);
    all_.push_back({header.getLinkageId(), {bytes, bytes + size}});
  }
  std::stable_sort(all_.begin(), all_.end(),
                   [](const Linkage& a, const Linkage& b) { return a.id < b.id; });
}

void LinkageMap::serialize(OdByteWriter& out) const {
  // One that tells no size reaches as far as the area, so it comes last.
  for (const bool hasSize : {true, false})
    for (const Linkage& l : all_)
      if (bool(l.header().getDataSize()) == hasSize) out.put(l.bytes.data(), l.bytes.size());
}

std::pair<size_t, size_t> LinkageMap::equalRange(uint16_t id) const {
  size_t first = 0;
  while (first < all_.size() && all_[first].id < id) ++first;
  size_t last = first;
  while (last < all_.size() && all_[last].id == id) ++last;
  return {first, last};
}

std::vector<uint8_t> LinkageMap::record(uint16_t id, const std::vector<uint8_t>& payload,
                                        bool bit15) {
  const uint64_t start = id ? 4 : 2;
  OdDgAttributeLinkageHeader header(id, payload.size() + start);
  // Without an id the size is fixed at 8, two of them header, so a payload over 6 bytes ends here.
  if (header.getDataSize() < payload.size() + start) throw OdError(eInvalidInput);
  header.setModifiedBit(true);
  header.setBit15(bit15);
  std::vector<uint8_t> bytes(header.getDataSize());
  const uint32_t word = header.getRawWord();
  std::memcpy(bytes.data(), &word, start);
  std::copy(payload.begin(), payload.end(), bytes.begin() + long(start));
  return bytes;
}

static OdDgAttributeLinkageHeader checkedHeader(const std::vector<uint8_t>& linkage) {
  OdDgAttributeLinkageHeader header;
  // Fewer than 4 bytes leave the empty header, which tells 8 and so never matches.
  if (linkage.size() >= 4) header = OdDgAttributeLinkageHeader(OdByteReader(linkage).u32());
  if (header.getDataSize() != linkage.size()) throw OdError(eInvalidInput);
  return header;
}

void LinkageMap::insertRaw(std::vector<uint8_t> linkage) {
  const uint16_t id = checkedHeader(linkage).getLinkageId();
  all_.insert(all_.begin() + long(equalRange(id).second), {id, std::move(linkage)});
}

void LinkageMap::replaceRaw(size_t index, std::vector<uint8_t> linkage) {
  checkedHeader(linkage);
  // The entry keeps its place and id, so the new bytes need the same id. The decoded object
  // belonged to the old ones.
  all_[index].bytes = std::move(linkage);
  all_[index].decoded = nullptr;
}

void LinkageMap::insert(uint16_t id, const std::vector<uint8_t>& payload, bool bit15) {
  insertRaw(record(id, payload, bit15));
}

void LinkageMap::replace(size_t index, const std::vector<uint8_t>& payload) {
  const Linkage& l = all_[index];
  replaceRaw(index, record(l.id, payload, l.header().getBit15()));
}

void LinkageMap::clearModifiedBits() {
  // Bit 0x2000 of the little-endian word is 0x20 in the second byte.
  for (Linkage& l : all_) l.bytes[1] &= uint8_t(~0x20);
}
