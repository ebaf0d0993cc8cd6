#include "kit/dwg/OdDwgChecksums.h"

#include <zlib.h>

#include <algorithm>
#include <array>

namespace {

constexpr std::array<uint16_t, 256> crc16Table() {
  std::array<uint16_t, 256> table{};
  for (unsigned i = 0; i < 256; ++i) {
    unsigned v = i;
    for (int bit = 0; bit < 8; ++bit) v = v & 1 ? v >> 1 ^ 0xA001 : v >> 1;
    table[i] = uint16_t(v);
  }
  return table;
}
constexpr std::array<uint16_t, 256> kCrc16 = crc16Table();

constexpr std::array<uint64_t, 256> crc64Table() {
  std::array<uint64_t, 256> table{};
  for (unsigned i = 0; i < 256; ++i) {
    uint64_t v = i;
    for (int bit = 0; bit < 8; ++bit) v = v & 1 ? v >> 1 ^ 0x95AC9329AC4BC9B5ull : v >> 1;
    table[i] = v;
  }
  return table;
}
constexpr std::array<uint64_t, 256> kCrc64 = crc64Table();

// Row n: what a byte adds when n more bytes follow it, so that eight are taken at a time.
constexpr std::array<std::array<uint16_t, 256>, 8> crc16Rows() {
  std::array<std::array<uint16_t, 256>, 8> rows{};
  rows[0] = kCrc16;
  for (size_t n = 1; n < 8; ++n)
    for (size_t b = 0; b < 256; ++b)
      rows[n][b] = uint16_t(rows[n - 1][b] >> 8 ^ kCrc16[uint8_t(rows[n - 1][b])]);
  return rows;
}
constexpr std::array<std::array<uint16_t, 256>, 8> kCrc16Rows = crc16Rows();

// What becomes of a sum when zeros follow. After 32,767 of them it is the same again.
constexpr size_t kCrc16Cycle = 32767;
uint16_t behindZeros(unsigned crc, size_t zeros) {
  static const std::vector<uint16_t> ofHighest = [] {
    std::vector<uint16_t> sums{0x8000};
    while (sums.size() < kCrc16Cycle)
      sums.push_back(uint16_t(sums.back() >> 8 ^ kCrc16[uint8_t(sums.back())]));
    return sums;
  }();
  unsigned sum = 0;
  unsigned part = ofHighest[zeros % kCrc16Cycle];
  for (unsigned bit = 0x8000; bit; bit >>= 1) {
    if (crc & bit) sum ^= part;
    part = part & 1 ? part >> 1 ^ 0xA001 : part >> 1;
  }
  return uint16_t(sum);
}

// The checks of 2007 start from a number made of the size, and take the bytes by pairs from back
// to front: eight at a time, then four, then the rest as it stands.
constexpr uint64_t scramble(uint64_t v) { return v * 0x343FD + 0x269EC3; }

template <class Take>
void inPairs(const uint8_t* p, size_t size, Take take) {
  for (; size >= 8; p += 8, size -= 8)
    for (int i : {6, 7, 4, 5, 2, 3, 0, 1}) take(p[i]);
  if (size >= 4) {
    for (int i : {2, 3, 0, 1}) take(p[i]);
    p += 4, size -= 4;
  }
  for (size_t i = 0; i < size; ++i) take(p[i]);
}

}  // namespace

OdDwgPartSums::OdDwgPartSums(const uint8_t* data, size_t size) : upTo_(size + 1) {
  for (size_t i = 0; i < size; ++i)
    upTo_[i + 1] = uint16_t(upTo_[i] >> 8 ^ kCrc16[uint8_t(upTo_[i] ^ data[i])]);
}

uint16_t OdDwgPartSums::sum(uint16_t seed, size_t from, size_t to) const {
  // What stands in front adds as much as if zeros followed it.
  return upTo_[to] ^ behindZeros(upTo_[from] ^ seed, to - from);
}

uint16_t odDwgCrc16(uint16_t crc, const void* data, size_t size) {
  auto* p = static_cast<const uint8_t*>(data);
  for (; size >= 8; p += 8, size -= 8) {
    const uint8_t first = uint8_t(crc ^ p[0]), second = uint8_t(crc >> 8 ^ p[1]);
    crc = uint16_t(kCrc16Rows[7][first] ^ kCrc16Rows[6][second]);
    for (size_t i = 2; i < 8; ++i) crc ^= kCrc16Rows[7 - i][p[i]];
  }
  for (size_t i = 0; i < size; ++i) crc = uint16_t(crc >> 8 ^ kCrc16[uint8_t(crc ^ p[i])]);
  return crc;
}

// Both are zlib's functions with another seed.
uint32_t odDwgPageSum(uint32_t seed, const void* data, size_t size) {
  return size ? uint32_t(adler32_z(seed, static_cast<const Bytef*>(data), size)) : seed;
}

uint32_t odDwgCrc32(uint32_t seed, const void* data, size_t size) {
  return size ? uint32_t(crc32_z(seed, static_cast<const Bytef*>(data), size)) : seed;
}

uint32_t odDwgPageSum21(const void* data, size_t size) {
  const uint32_t seed = uint32_t(scramble(size));
  uint64_t low = seed & 0xFFFF, high = seed >> 16;
  auto* p = static_cast<const uint8_t*>(data);
  for (size_t done = 0; done < size;) {
    const size_t part = std::min<size_t>(size - done, 0x15B0);  // a multiple of eight
    inPairs(p + done, part, [&](uint8_t b) { high += low += b; });
    low %= 0xFFF1, high %= 0xFFF1;
    done += part;
  }
  return uint32_t(high << 16 | low);
}

uint64_t odDwgCrc64(const void* data, size_t size) {
  // From 20 kB on the first step reaches into the upper half, where the second one is laid over it.
  const uint64_t first = scramble(size);
  uint64_t crc = ~(scramble(first) << 32 | first);
  inPairs(static_cast<const uint8_t*>(data), size,
          [&](uint8_t b) { crc = crc >> 8 ^ kCrc64[uint8_t(crc ^ b)]; });
  return crc;
}

uint64_t odDwgHeaderCrc64(const void* data, size_t size) {
  constexpr uint64_t kPolynomial = 0x42F0E1EBA9EA3693;
  const uint64_t first = scramble(size);
  uint64_t crc = ~(scramble(first) + (first << 32) + size);
  inPairs(static_cast<const uint8_t*>(data), size, [&](uint8_t b) {
    crc ^= uint64_t(b) << 56;
    for (int bit = 0; bit < 8; ++bit) crc = crc >> 63 ? crc << 1 ^ kPolynomial : crc << 1;
  });
  return ~crc;
}
