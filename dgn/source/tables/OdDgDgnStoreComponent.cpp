/*
 * Keeps a block of data with an element as a row of components, cut into pieces of limited size.
 * Piece 0 also carries the types, the checksum and the total size; later ones have only their size
 * and index. storeDgnStoreData cuts and getDgnStoreData joins, going by the piece index.
 */
#include "dgn/source/tables/OdDgDgnStoreComponent.h"

#include <map>

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "kit/runtime/OdStreamBuf.h"

ODRX_DEFINE(OdDgDgnStoreComponent)

uint32_t dgnStoreChecksum(const uint8_t* bytes, size_t size) {
  uint32_t sum = 0;
  // XORs the data as little-endian words of four bytes: 1, 2, 3, 4, 5 gives 0x04030201 ^ 5 =
  // 0x04030204.
  for (size_t i = 0; i < size; ++i) sum ^= uint32_t(bytes[i]) << i % 4 * 8;
  return sum;
}

void OdDgDgnStoreComponent::setData(const uint8_t* bytes, size_t size) {
  prepareWrite();
  data_.assign(bytes, bytes + size);
  // One zero byte pads data of odd length.
  trailing_.assign(size % 2, 0);
  checksum_ = 0;  // that of other data
}

void OdDgDgnStoreComponent::setFromStream(OdStreamBuf& stream) {
  const std::vector<uint8_t> all = stream.readAll();
  setData(all.data(), all.size());
  pieceSize_ = pieceIndex_ = 0;
  typeTag_ = kDgnStoreSolidType;
  subTypeTag_ = kDgnStoreSolidSubType;
  totalSize_ = firstPieceSize_ = getDataSize();
}

void OdDgDgnStoreComponent::prepareRecordOwn(OdDgFiler::Kind) {
  (pieceIndex_ ? pieceSize_ : firstPieceSize_) = getDataSize();
  // Only a missing checksum is computed, so one set over all pieces is kept.
  if (!pieceIndex_ && !checksum_) checksum_ = dgnStoreChecksum(data_.data(), data_.size());
}

void OdDgDgnStoreComponent::fields(OdDgFiler& f) {
  f.u32(pieceSize_);
  f.u32(pieceIndex_);
  // The index decides which fields follow, so it has to be read before them.
  if (!pieceIndex_) {
    f.u32(typeTag_);
    f.u32(subTypeTag_);
    f.u32(checksum_);
    f.u32(totalSize_);
    f.u32(firstPieceSize_);
  }
  f.bytes(data_, pieceIndex_ ? pieceSize_ : firstPieceSize_);
  f.rest(trailing_);
}

void storeDgnStoreData(OdDgElement& owner, const std::vector<uint8_t>& data, uint32_t typeTag,
                       uint32_t subTypeTag) {
  constexpr size_t kPieceSize = kDgnStorePieceSize;
  // Old pieces would otherwise be joined with the new ones.
  owner.components()->eraseAll(OdDgDgnStoreComponent::rxClass());

  // Rounded up; empty data gives no pieces and so just removes the old ones.
  const size_t pieces = (data.size() + kPieceSize - 1) / kPieceSize;
  for (size_t i = 0; i < pieces; ++i) {
    const auto piece = OdDgDgnStoreComponent::createObject();
    const size_t from = i * kPieceSize, size = std::min(kPieceSize, data.size() - from);
    piece->setPieceIndex(uint32_t(i));
    piece->setData(data.data() + from, size);
    if (!i) {
      // In piece 0 this field holds the number of further pieces, not a size.
      piece->setPieceSize(uint32_t(pieces - 1));
      piece->setTypeTag(typeTag);
      piece->setSubTypeTag(subTypeTag);
      piece->setTotalSize(uint32_t(data.size()));
      // After setData, which clears the checksum.
      piece->setChecksum(dgnStoreChecksum(data.data(), data.size()));
    }
    owner.components()->append(piece);
  }
}

void storeFurtherDgnStorePieces(OdDgElement& owner, const std::vector<uint8_t>& data,
                                size_t pieceSize) {
  owner.components()->eraseAll(OdDgDgnStoreComponent::rxClass());
  // Starts with piece 1; the first pieceSize bytes get no component here. With 250 bytes and a
  // pieceSize of 100, pieces 1 and 2 hold 100 and 50. The pieceSize must not be 0.
  for (size_t from = pieceSize; from < data.size(); from += pieceSize) {
    const auto piece = OdDgDgnStoreComponent::createObject();
    piece->setPieceIndex(uint32_t(from / pieceSize));
    piece->setData(data.data() + from, std::min(pieceSize, data.size() - from));
    owner.components()->append(piece);
  }
}

std::vector<uint8_t> getDgnStoreData(const OdDgElement& owner) {
  // Sorts by index, whatever the order of the components.
  std::multimap<uint32_t, OdSmartPtr<OdDgDgnStoreComponent>> pieces;
  owner.components()->forEachOf<OdDgDgnStoreComponent>(
      kOdDgForRead,
      [&pieces](OdDgDgnStoreComponent& piece) { pieces.emplace(piece.getPieceIndex(), &piece); });
  std::vector<uint8_t> data;
  for (const auto& [index, piece] : pieces)
    data.insert(data.end(), piece->getData().begin(), piece->getData().end());
  return data;
}
