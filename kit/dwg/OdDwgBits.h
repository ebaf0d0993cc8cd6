// The bit codes of DWG: numbers packed to whatever bits they need. Both classes name the codes as
// the format's description does, so that a field list reads like it:
//
//   b 1 bit            bs 16-bit number    bd double               rc rs rl rd  plain numbers
//   bb 2 bits          bl 32-bit number    dd double near another  mc ms        7 and 15 bits a
//   step bits n bits        bll 64-bit number   h handle
#pragma once

#include <cstring>

#include "kit/runtime/OdBytes.h"

// A reference as it is stored: the code says what the offset counts from.
struct OdDwgHandle {
  uint8_t code = 0;
  uint64_t value = 0;

  // The handle that is meant, for a reference stored in the object with the handle `owner`.
  uint64_t absolute(uint64_t owner) const {
    switch (code) {
      case 6:
        return owner + 1;
      case 8:
        return owner - 1;
      case 10:
        return owner + value;
      case 12:
        return owner - value;
      default:
        return value;
    }
  }
};

// Reads from a view of bytes. Reading past the end raises eEndOfFile and doesn't move.
class OdDwgBitReader {
 public:
  OdDwgBitReader() = default;
  explicit OdDwgBitReader(const OdByteReader& bytes)
      : data_(bytes.data()), size_(bytes.size()), end_(bytes.size() * 8) {}

  uint64_t tell() const { return pos_; }  // in bits, like all positions here
  uint64_t end() const { return end_; }
  uint64_t left() const { return end_ - pos_; }
  void seek(uint64_t pos) {
    if (pos > end_) throw OdError(eEndOfFile);
    pos_ = pos;
  }
  // Hides what follows; the end can only be lowered.
  void setEnd(uint64_t end) {
    if (end > end_ || end < pos_) throw OdError(eEndOfFile);
    end_ = end;
  }
  void skip(uint64_t n) { need(n), pos_ += n; }
  void alignToByte() { seek((pos_ + 7) & ~uint64_t(7)); }

  uint32_t bits(unsigned n) {  // 1 to 32
    need(n);
    const uint32_t v = uint32_t(window() >> (64 - n));
    pos_ += n;
    return v;
  }
  bool b() { return bits(1); }
  uint8_t bb() { return uint8_t(bits(2)); }

  uint8_t rc() { return uint8_t(bits(8)); }
  uint16_t rs() { return __builtin_bswap16(uint16_t(bits(16))); }
  uint32_t rl() { return __builtin_bswap32(bits(32)); }
  uint64_t rll() {
    need(64);
    const uint64_t low = rl();
    return low | uint64_t(rl()) << 32;
  }
  double rd() {
    const uint64_t v = rll();
    double d;
    std::memcpy(&d, &v, sizeof d);
    return d;
  }

  int16_t bs();
  int32_t bl();
  uint64_t bll();
  double bd();
  double dd(double near);
  uint64_t mc();  // without sign
  int64_t mcs();  // with sign
  OdDwgHandle h();
  void bytes(void* into, uint64_t n);

 private:
  void need(uint64_t n) const {
    if (n > end_ - pos_) throw OdError(eEndOfFile);
  }
  // The bits from here on, the next one on top; at least 57 of them where the data goes on.
  uint64_t window() const {
    const uint64_t byte = pos_ >> 3;
    uint64_t v = 0;
    if (size_ - byte >= 8) {
      std::memcpy(&v, data_ + byte, 8);
    } else {
      std::memcpy(&v, data_ + byte, size_ - byte);
    }
    return __builtin_bswap64(v) << (pos_ & 7);
  }

  const uint8_t* data_ = nullptr;
  uint64_t size_ = 0;
  uint64_t end_ = 0;
  uint64_t pos_ = 0;
};

class OdDwgBitWriter {
 public:
  uint64_t tell() const { return bits_; }
  OdByteReader bytes() const { return {bytes_.data(), (bits_ + 7) / 8}; }  // filled up with zeros
  std::vector<uint8_t> take();
  void clear() { bits_ = 0; }

  void bits(uint32_t v, unsigned n) {  // 1 to 32
    const uint64_t byte = bits_ >> 3;
    const unsigned used = bits_ & 7;
    if (bytes_.size() < byte + 8) bytes_.resize(2 * byte + 64);
    const uint64_t before = used ? uint64_t(bytes_[byte]) << 56 : 0;
    const uint64_t word = __builtin_bswap64(before | (uint64_t(v) << (64 - n)) >> used);
    std::memcpy(&bytes_[byte], &word, 8);
    bits_ += n;
  }
  void b(bool v) { bits(v, 1); }
  void bb(unsigned v) { bits(v, 2); }
  void rc(uint8_t v) { bits(v, 8); }
  void rs(uint16_t v) { bits(__builtin_bswap16(v), 16); }
  void rl(uint32_t v) { bits(__builtin_bswap32(v), 32); }
  void rll(uint64_t v) { rl(uint32_t(v)), rl(uint32_t(v >> 32)); }
  void rd(double v) {
    uint64_t u;
    std::memcpy(&u, &v, sizeof u);
    rll(u);
  }

  void bs(int16_t v);
  void bl(int32_t v);
  void bll(uint64_t v);
  void bd(double v);
  void dd(double v, double near);
  void mc(uint64_t v);
  void mcs(int64_t v);
  void ms(uint32_t v);
  void h(OdDwgHandle v);
  void h(uint8_t code, uint64_t value) { h(OdDwgHandle{code, value}); }
  void bytes(const void* data, uint64_t n);
  // The first n bits of another stream.
  void append(const uint8_t* data, uint64_t n);
  void append(const OdDwgBitWriter& o) { append(o.bytes_.data(), o.bits_); }
  void alignToByte() { bits_ = (bits_ + 7) & ~uint64_t(7); }
  // Overwrites a plain 32-bit number written before.
  void patchRl(uint64_t at, uint32_t v);

 private:
  std::vector<uint8_t> bytes_;  // with room behind the last one
  uint64_t bits_ = 0;
};
