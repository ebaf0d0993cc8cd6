/*
 * Finds the place where reading can go on after damage. It tries each byte as the start of an
 * element and accepts the first from which three plausible elements follow each other without a
 * gap.
 */
#include "dgn/source/v7reader/isff/IsffElementSearch.h"

#include <array>

#include "dgn/source/v7reader/isff/CIsffInStream.h"

uint64_t IsffElementSearch::soundLength(uint64_t at) const {
  constexpr uint64_t kDisplayHeader = 36;
  // The position must not lie behind the end, or the unsigned difference wraps round.
  if (bytes_.size() - at < kDisplayHeader) return 0;
  OdByteReader head = bytes_.slice(at, kDisplayHeader);
  const int type = isffType(head.u16());
  // The second word counts the 16-bit words behind the first four bytes, so 16 is the least that
  // passes.
  const uint64_t length = 4 + 2 * uint64_t(head.u16());
  if (type < OdDgType::kCell || type > OdDgType::kTag || length < kDisplayHeader ||
      length > bytes_.size() - at)
    return 0;
  std::array<uint32_t, 6> range{};
  for (uint32_t& v : range) {
    // The high half of each number comes first.
    v = uint32_t(head.u16()) << 16;
    v |= head.u16();
  }
  head.skip(2);
  const uint64_t attributes = 32 + 2 * uint64_t(head.u16());
  // Only x and y of the range are compared; z may be anything.
  return range[0] <= range[3] && range[1] <= range[4] && attributes <= length ? length : 0;
}

uint64_t IsffElementSearch::from(uint64_t start) {
  constexpr int kEnough = 3;
  // Remembers the last search only; another start replaces it.
  if (start == start_) return found_;
  start_ = start;
  for (found_ = start; found_ < bytes_.size(); ++found_) {
    uint64_t at = found_;
    for (int i = 0; i < kEnough; ++i) {
      const uint64_t length = soundLength(at);
      if (!length) break;
      at += length;
      if (i + 1 == kEnough) return found_;
    }
  }
  return found_;
}
