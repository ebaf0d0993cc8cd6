// The linkages of an element: small records behind its fields, each with a header that tells its
// size and, for most, a primary id. They are kept as the bytes that the file holds.
#pragma once

#include <vector>

#include "kit/runtime/OdBytes.h"
#include "kit/runtime/OdRxObject.h"

// The first four bytes of a linkage.
class OdDgAttributeLinkageHeader {
 public:
  explicit OdDgAttributeLinkageHeader(uint32_t word = 0) : word_(word) {}
  OdDgAttributeLinkageHeader(uint16_t linkageId, uint64_t size) { setIdAndSize(linkageId, size); }
  void setIdAndSize(uint16_t linkageId, uint64_t size) {
    setLinkageId(linkageId);
    setDataSize(size);
  }

  uint32_t getRawWord() const { return word_; }
  void setRawWord(uint32_t word) { word_ = word; }
  bool isLargeSize() const { return word_ & 0x4000; }
  bool hasLinkageId() const { return word_ & 0x1000; }
  uint16_t getLinkageId() const { return hasLinkageId() ? uint16_t(word_ >> 16) : 0; }
  void setLinkageId(uint16_t id) {
    word_ = (word_ & 0xEFFF) | (id ? 0x1000 | uint32_t(id) << 16 : 0);
  }

  uint64_t getOwnSize() const { return hasLinkageId() ? 4 : 2; }
  // In bytes, header included. Setting rounds up to what a header can tell; eInvalidInput for more
  // than that. One without an id has eight, whatever is set.
  uint64_t getDataSize() const;
  void setDataSize(uint64_t size);

  bool isModified() const { return word_ & 0x2000; }
  void setModifiedBit(bool on) { word_ = on ? word_ | 0x2000 : word_ & ~0x2000u; }
  bool getBit15() const { return word_ & 0x8000; }
  void setBit15(bool on) { word_ = on ? word_ | 0x8000 : word_ & ~0x8000u; }

 private:
  uint32_t word_ = 0;
};

class LinkageMap {
 public:
  struct Linkage {
    uint16_t id;  // 0 for those without
    std::vector<uint8_t> bytes;
    mutable OdRxObjectPtr decoded = nullptr;  // see LinkageFactoryMap::decoded
    OdDgAttributeLinkageHeader header() const;
    OdByteReader payload() const;  // without the header
  };

  // Splits an attribute area; what follows a linkage that doesn't fit is dropped.
  void loadAttributeArea(OdByteReader area);
  // In the order of their ids, equal ones in the order that they came in.
  void serialize(OdByteWriter& out) const;

  bool isEmpty() const { return all_.empty(); }
  const std::vector<Linkage>& all() const { return all_; }
  std::pair<size_t, size_t> equalRange(uint16_t id) const;  // [first, last)

  // Adds a payload under a header of its own, padded with zeros and marked as modified.
  // eInvalidInput for one that no header can tell.
  void insert(uint16_t id, const std::vector<uint8_t>& payload, bool bit15 = false);
  void replace(size_t index, const std::vector<uint8_t>& payload);
  // Whole linkages as they are. eInvalidInput when the header tells another size.
  void insertRaw(std::vector<uint8_t> linkage);
  void replaceRaw(size_t index, std::vector<uint8_t> linkage);
  void erase(size_t first, size_t last) {
    all_.erase(all_.begin() + long(first), all_.begin() + long(last));
  }
  void clear() { all_.clear(); }
  void clearModifiedBits();

 private:
  static std::vector<uint8_t> record(uint16_t id, const std::vector<uint8_t>& payload, bool bit15);
  std::vector<Linkage> all_;
};
