/*
 * Serves unpacked bytes from memory and raises the damage behind them only when a reader gets
 * there. dwfReadAll relies on that to tell a whole part from a broken one.
 */
#include "kit/dwf/DWFStream.h"

#include <algorithm>
#include <cstring>

#include "kit/runtime/OdLimits.h"

uint64_t DWFBufferInputStream::read(void* buffer, uint64_t n) {
  if (available() == 0 && n && !damage_.isEmpty()) throw DWFException(DWFException::kIO, damage_);
  n = std::min(n, available());
  if (n) std::memcpy(buffer, bytes_.data() + pos_, n);
  pos_ += n;
  return n;
}

int64_t DWFBufferInputStream::seek(int origin, int64_t offset) {
  // Origins other than 0 and 1 count from the end. Clamping keeps the position inside: at 4 of 10
  // bytes, -9 becomes -4 and leads to 0.
  const int64_t base = origin == 0 ? 0 : origin == 1 ? int64_t(pos_) : int64_t(bytes_.size());
  const int64_t room = int64_t(bytes_.size()) - base;
  pos_ = uint64_t(base + std::clamp(offset, -base, room));
  return int64_t(pos_);
}

std::vector<uint8_t> dwfReadAll(DWFInputStream& stream) {
  if (stream.available() > OdLimits::kDwfUnpacked)
    throw DWFException(DWFException::kIO, "a part of the package is too large");
  std::vector<uint8_t> all(stream.available());
  all.resize(stream.read(all.data(), all.size()));
  uint8_t more;
  stream.read(&more, 1);  // raises where the part is damaged
  return all;
}
