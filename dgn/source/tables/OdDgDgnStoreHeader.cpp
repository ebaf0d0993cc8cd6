#include "dgn/source/tables/OdDgDgnStoreHeader.h"

#include <algorithm>

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/tables/OdDgDgnStoreComponent.h"

ODRX_DEFINE(OdDgDgnStoreHeader)

void OdDgDgnStoreHeader::fields(OdDgFiler& f) {
  words_.fields(f);
  f.bytes(first_, words_.dataSize);
}

std::vector<uint8_t> OdDgDgnStoreHeader::getData() const {
  std::vector<uint8_t> data = getDgnStoreData(*this);
  data.insert(data.begin(), first_.begin(), first_.end());
  return data;
}

void OdDgDgnStoreHeader::setData(const std::vector<uint8_t>& data) {
  prepareWrite();
  components()->eraseAll(OdDgDgnStoreComponent::rxClass());
  first_.assign(data.begin(), data.begin() + long(std::min(kPieceSize, data.size())));
  for (size_t from = kPieceSize; from < data.size(); from += kPieceSize) {
    const auto piece = OdDgDgnStoreComponent::createObject();
    piece->setPieceIndex(uint32_t(from / kPieceSize));
    piece->setData(data.data() + from, std::min(kPieceSize, data.size() - from));
    components()->append(piece);
  }
  words_.dataSize = uint32_t(first_.size());
  words_.totalSize = uint32_t(data.size());
  words_.checksum = dgnStoreChecksum(data.data(), data.size());
}
