/*
 * Keeps up to 1460 bytes of the data in the element itself and the rest in components; getData
 * joins both again, in that order.
 */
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
  // Of 2000 bytes, 1460 stay here and 540 are left for the components.
  first_.assign(data.begin(), data.begin() + long(std::min(kPieceSize, data.size())));
  storeFurtherDgnStorePieces(*this, data, kPieceSize);
  words_.dataSize = uint32_t(first_.size());
  words_.totalSize = uint32_t(data.size());
  words_.checksum = dgnStoreChecksum(data.data(), data.size());
}
