// The content of a record, written down value by value.
#pragma once

#include <cstdint>
#include <cstring>
#include <vector>

// Little-endian values behind each other.
struct Bytes : std::vector<uint8_t> {
  template <class T>
  Bytes& add(std::initializer_list<T> values) {
    for (T v : values) {
      // Copies the bytes as they lie in memory, so the result is little-endian on a little-endian
      // machine. The element type sets the width: u16({1}) adds 01 00.
      const auto* raw = reinterpret_cast<const uint8_t*>(&v);
      insert(end(), raw, raw + sizeof v);
    }
    return *this;
  }
  Bytes& u8(std::initializer_list<uint8_t> v) { return add(v); }
  Bytes& u16(std::initializer_list<uint16_t> v) { return add(v); }
  Bytes& u32(std::initializer_list<uint32_t> v) { return add(v); }
  Bytes& u64(std::initializer_list<uint64_t> v) { return add(v); }
  Bytes& f64(std::initializer_list<double> v) { return add(v); }
  // The terminating zero is left out; where a record needs one, zeros(1) adds it.
  Bytes& text(const char* v) {
    insert(end(), v, v + strlen(v));
    return *this;
  }
  Bytes& zeros(size_t n) {
    insert(end(), n, 0);
    return *this;
  }
};
