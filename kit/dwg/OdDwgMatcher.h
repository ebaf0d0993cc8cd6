// Finds earlier occurrences of the bytes at a position, for both compressions.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <vector>

class OdDwgMatcher {
 public:
  struct Match {
    size_t length = 0;
    size_t distance = 0;
  };

  OdDwgMatcher(const uint8_t* data, size_t size, size_t window)
      : data_(data), size_(size), window_(window), heads_(kHeads, kNone), previous_(size) {}

  // The longest match within the window, from the candidates tried; also enters the position.
  Match find(size_t at) {
    Match best;
    if (size_ - at < 4) return best;
    unsigned tries = 32;
    for (uint32_t from = heads_[hash(at)]; from != kNone && at - from <= window_ && tries--;
         from = previous_[from]) {
      if (best.length && data_[from + best.length] != data_[at + best.length]) continue;
      size_t n = 0;
      while (at + n < size_ && data_[from + n] == data_[at + n]) ++n;
      if (n > best.length) best = {n, at - from};
      if (at + best.length == size_ || best.length > 1024) break;
    }
    enter(at);
    return best;
  }
  // The rest of a match that began there: of a long one, which is mostly a run, only its end.
  void enterRest(size_t at, size_t length) {
    for (size_t i = length > 64 ? length - 32 : 1; i < length; ++i) enter(at + i);
  }
  void enter(size_t at) {
    if (size_ - at < 4) return;
    uint32_t& head = heads_[hash(at)];
    previous_[at] = head;
    head = uint32_t(at);
  }

 private:
  static constexpr uint32_t kNone = 0xFFFFFFFF;
  static constexpr size_t kHeads = 1 << 13;
  size_t hash(size_t at) const {
    uint32_t v;
    std::memcpy(&v, data_ + at, 4);
    return (v * 2654435761u) >> 19;
  }
  const uint8_t* data_;
  size_t size_;
  size_t window_;
  std::vector<uint32_t> heads_;
  std::vector<uint32_t> previous_;
};
