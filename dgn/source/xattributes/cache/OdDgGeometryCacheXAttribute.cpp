// Behind a header word, records up to the end: a type, a size that counts itself, and the data.
#include "dgn/source/xattributes/cache/OdDgGeometryCacheXAttribute.h"

ODRX_DEFINE(OdDgGeometryCacheXAttribute)

static constexpr uint32_t kSizeOfSize = 4;

void OdDgGeometryCacheXAttribute::readData(OdByteReader payload, OdDgDatabase*) {
  actions_.clear();
  tail_.clear();
  headerWord_ = payload.u16();
  while (!payload.atEnd()) {
    // Remembered before the type is read, so that a tail starts with the type and size of the
    // record that couldn't be split off.
    const uint8_t* const record = payload.data() + payload.tell();
    const uint16_t type = payload.u16();
    const uint32_t size = payload.u32();
    if (size < kSizeOfSize) return tail_.assign(record, payload.data() + payload.size());
    // A polyline of one 3d point has 4 + 24 = 28 bytes of data, so its size says 32, and the
    // record takes 34 with its type.
    const uint8_t* const data = payload.take(size - kSizeOfSize);
    actions_.push_back(createGeometryCacheAction(type));
    actions_.back()->setRawData({data, data + (size - kSizeOfSize)});
  }
}

void OdDgGeometryCacheXAttribute::writeData(OdByteWriter& payload) {
  payload.u16(headerWord_);
  for (const OdDgGeometryCacheActionPtr& action : actions_) {
    if (!action) continue;
    const std::vector<uint8_t>& data = action->getRawData();
    payload.u16(uint16_t(action->getType()));
    payload.u32(uint32_t(data.size()) + kSizeOfSize);
    payload.put(data.data(), data.size());
  }
  // Must come last: nothing behind an impossible size can be told apart as records.
  payload.put(tail_.data(), tail_.size());
}
