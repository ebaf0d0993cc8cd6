// Reading and writing little-endian binary data. All parsers of binary formats read through
// OdByteReader: it compares every request with the bytes that are really there.
#pragma once

#include <cstdint>
#include <cstring>
#include <string_view>
#include <vector>

#include "kit/runtime/OdError.h"

// A view of bytes that somebody else owns, with a position. Reading past the end raises
// eEndOfFile and leaves the position where it was.
class OdByteReader {
 public:
  OdByteReader() = default;
  OdByteReader(const void* data, uint64_t size)
      : data_(static_cast<const uint8_t*>(data)), size_(size) {}
  explicit OdByteReader(const std::vector<uint8_t>& v) : OdByteReader(v.data(), v.size()) {}
  explicit OdByteReader(const QByteArray& v) : OdByteReader(v.constData(), uint64_t(v.size())) {}

  const uint8_t* data() const { return data_; }
  uint64_t size() const { return size_; }
  uint64_t tell() const { return pos_; }
  uint64_t left() const { return size_ - pos_; }
  bool atEnd() const { return pos_ == size_; }
  void seek(uint64_t pos) {
    if (pos > size_) throw OdError(eEndOfFile);
    pos_ = pos;
  }
  void skip(uint64_t n) { take(n); }

  uint8_t u8() { return *take(1); }
  int8_t i8() { return int8_t(u8()); }
  uint16_t u16() { return number<uint16_t>(); }
  int16_t i16() { return number<int16_t>(); }
  uint32_t u32() { return number<uint32_t>(); }
  int32_t i32() { return number<int32_t>(); }
  uint64_t u64() { return number<uint64_t>(); }
  int64_t i64() { return number<int64_t>(); }
  float f32() { return number<float>(); }
  double f64() { return number<double>(); }

  // A pointer to the next n bytes, which are consumed.
  const uint8_t* take(uint64_t n) {
    if (n > left()) throw OdError(eEndOfFile);
    const uint8_t* p = data_ + pos_;
    pos_ += n;
    return p;
  }
  // The next n bytes as a reader of their own, which are consumed.
  OdByteReader part(uint64_t n) {
    const uint8_t* p = take(n);
    return {p, n};
  }
  // n bytes from a position, without moving.
  OdByteReader slice(uint64_t from, uint64_t n) const {
    if (from > size_ || n > size_ - from) throw OdError(eEndOfFile);
    return {data_ + from, n};
  }
  // A count of items that take at least itemSize bytes each; eEndOfFile when they can't be there.
  uint64_t checkedCount(uint64_t count, uint64_t itemSize) const {
    if (itemSize && count > left() / itemSize) throw OdError(eEndOfFile);
    return count;
  }

 private:
  template <class T>
  T number() {
    T v;
    std::memcpy(&v, take(sizeof v), sizeof v);
    return v;
  }
  const uint8_t* data_ = nullptr;
  uint64_t size_ = 0;
  uint64_t pos_ = 0;
};

class OdByteWriter {
 public:
  std::vector<uint8_t> bytes;

  uint64_t tell() const { return bytes.size(); }
  void u8(uint8_t v) { bytes.push_back(v); }
  void u16(uint16_t v) { put(&v, sizeof v); }
  void i16(int16_t v) { put(&v, sizeof v); }
  void u32(uint32_t v) { put(&v, sizeof v); }
  void i32(int32_t v) { put(&v, sizeof v); }
  void u64(uint64_t v) { put(&v, sizeof v); }
  void i64(int64_t v) { put(&v, sizeof v); }
  void f32(float v) { put(&v, sizeof v); }
  void f64(double v) { put(&v, sizeof v); }
  void put(const void* data, size_t n) {
    if (!n) return;
    const size_t at = bytes.size();
    bytes.resize(at + n);
    std::memcpy(bytes.data() + at, data, n);
  }
  void zeros(size_t n) { bytes.insert(bytes.end(), n, 0); }
  // Overwrites what was written earlier, such as a size that is known only now.
  template <class T>
  void patch(uint64_t at, T v) {
    if (at > bytes.size() || sizeof v > bytes.size() - at) throw OdError(eInvalidIndex);
    std::memcpy(bytes.data() + at, &v, sizeof v);
  }
};
