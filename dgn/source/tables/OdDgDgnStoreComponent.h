// Bytes that belong to another element and are too many for its record: cut into pieces, which are
// components of that element.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/OdDgElement.h"

class OdStreamBuf;

class OdDgDgnStoreComponent : public OdDgElement {
  ODDG_ELEMENT(OdDgDgnStoreComponent, OdDgElement, OdDgType::kDgnStoreComponent, 0)

  // The first piece, 0, tells what the data is and how much there is of it.
  ODDG_VALUE(uint32_t, PieceIndex, pieceIndex_)
  ODDG_VALUE(uint32_t, PieceSize, pieceSize_)  // of the first piece: how many follow it
  ODDG_VALUE(uint32_t, TypeTag, typeTag_)
  ODDG_VALUE(uint32_t, SubTypeTag, subTypeTag_)
  ODDG_VALUE(uint32_t, Checksum, checksum_)  // 0: found when it is written
  ODDG_VALUE(uint32_t, TotalSize, totalSize_)
  ODDG_VALUE(uint32_t, FirstPieceSize, firstPieceSize_)  // that of its data, once it is written
  uint32_t getDataSize() const { return uint32_t(data_.size()); }
  const std::vector<uint8_t>& getData() const { return data_; }
  void setData(const uint8_t* bytes, size_t size);
  void setFromStream(OdStreamBuf& stream);  // all of it, as the only piece of a solid's body

 protected:
  void fields(OdDgFiler& f) override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;

 private:
  uint32_t pieceSize_ = 0, pieceIndex_ = 0;
  uint32_t typeTag_ = 0, subTypeTag_ = 0, checksum_ = 0, totalSize_ = 0, firstPieceSize_ = 0;
  std::vector<uint8_t> data_, trailing_;
};

constexpr uint32_t kDgnStoreSolidType = 0x64537472, kDgnStoreSolidSubType = 0x42526570;

constexpr size_t kDgnStorePieceSize = 130870;  // nearly all that a record can hold

uint32_t dgnStoreChecksum(const uint8_t* bytes, size_t size);

// Replaces the data that a complex element has, and puts it together again.
void storeDgnStoreData(OdDgElement& owner, const std::vector<uint8_t>& data, uint32_t typeTag,
                       uint32_t subTypeTag);
std::vector<uint8_t> getDgnStoreData(const OdDgElement& owner);
// The same for an element that holds the first piece itself: all but that one is stored.
void storeFurtherDgnStorePieces(OdDgElement& owner, const std::vector<uint8_t>& data,
                                size_t pieceSize);
