/*
 * Packs numbers into as few bits as their value allows and unpacks them again. Short prefixes,
 * byte counts or continuation bits say how much follows, so each reading method and its writing
 * counterpart must keep the same cases. The fixed-width calls of the header move the position,
 * check the end when reading and make room when writing. The stream has no type marks: values must
 * be read in the order and with the codes they were written.
 */
#include "kit/dwg/OdDwgBits.h"

#include <cmath>

int16_t OdDwgBitReader::bs() {
  switch (bb()) {
    case 0:
      return int16_t(rs());
    case 1:
      // The byte has no sign, so negative numbers come in full under code 0.
      return rc();
    case 2:
      return 0;
    default:
      return 256;
  }
}

int32_t OdDwgBitReader::bl() {
  switch (bb()) {
    case 0:
      return int32_t(rl());
    case 1:
      return rc();
    default:
      return 0;
  }
}

uint64_t OdDwgBitReader::bll() {
  const unsigned n = bits(3);
  uint64_t v = 0;
  for (unsigned i = 0; i < n; ++i) v |= uint64_t(rc()) << 8 * i;
  return v;
}

double OdDwgBitReader::bd() {
  switch (bb()) {
    case 0:
      return rd();
    case 1:
      return 1;
    default:
      return 0;
  }
}

double OdDwgBitReader::dd(double near) {
  const unsigned code = bb();
  if (code == 0) return near;
  if (code == 3) return rd();
  uint64_t v;
  std::memcpy(&v, &near, sizeof v);
  // Code 2 brings bytes 4 and 5 ahead of the low four, code 1 only the low four; the rest stays
  // from near.
  if (code == 2) v = (v & ~0x0000FFFF00000000ull) | uint64_t(rs()) << 32;
  v = (v & ~0xFFFFFFFFull) | rl();
  std::memcpy(&near, &v, sizeof v);
  return near;
}

uint64_t OdDwgBitReader::mc() {
  uint64_t v = 0;
  // Ten groups of seven bits, the lowest first, cover 64 bits. 300 is stored as 0xAC 0x02.
  for (unsigned shift = 0; shift < 70; shift += 7) {
    const uint8_t byte = rc();
    v |= uint64_t(byte & 0x7F) << shift;
    if (!(byte & 0x80)) return v;
  }
  throw OdError(eDwgObjectImproperlyRead);
}

int64_t OdDwgBitReader::mcs() {
  uint64_t v = 0;
  for (unsigned shift = 0; shift < 70; shift += 7) {
    const uint8_t byte = rc();
    if (byte & 0x80) {
      v |= uint64_t(byte & 0x7F) << shift;
    } else {
      v |= uint64_t(byte & 0x3F) << shift;
      // The last byte holds six bits and the sign: -100 is stored as 0xE4 0x40.
      return int64_t(byte & 0x40 ? 0 - v : v);
    }
  }
  throw OdError(eDwgObjectImproperlyRead);
}

OdDwgHandle OdDwgBitReader::h() {
  OdDwgHandle v;
  v.code = uint8_t(bits(4));
  const unsigned n = bits(4);
  if (n > 8) throw OdError(eDwgObjectImproperlyRead);
  for (unsigned i = 0; i < n; ++i) v.value = v.value << 8 | rc();
  return v;
}

void OdDwgBitReader::bytes(void* into, uint64_t n) {
  // Dividing keeps a huge n from overflowing, and nothing is copied when the data are too short.
  if (n > left() / 8) throw OdError(eEndOfFile);
  auto* out = static_cast<uint8_t*>(into);
  if ((pos_ & 7) == 0) {
    if (n) std::memcpy(out, data_ + (pos_ >> 3), n);
    pos_ += n * 8;
  } else {
    for (uint64_t i = 0; i < n; ++i) out[i] = rc();
  }
}

std::vector<uint8_t> OdDwgBitWriter::take() {
  // Cuts off the spare room and leaves the writer empty for the next stream.
  bytes_.resize((std::exchange(bits_, 0) + 7) / 8);
  return std::exchange(bytes_, {});
}

void OdDwgBitWriter::bs(int16_t v) {
  if (v == 0) {
    bb(2);
  } else if (v == 256) {
    bb(3);
  } else if (v > 0 && v < 256) {
    bb(1), rc(uint8_t(v));
  } else {
    bb(0), rs(uint16_t(v));
  }
}

void OdDwgBitWriter::bl(int32_t v) {
  if (v == 0) {
    bb(2);
  } else if (v > 0 && v < 256) {
    bb(1), rc(uint8_t(v));
  } else {
    bb(0), rl(uint32_t(v));
  }
}

void OdDwgBitWriter::bll(uint64_t v) {
  unsigned n = 0;
  while (n < 8 && v >> 8 * n) ++n;
  // The count has three bits, so values from 2^56 on can't be stored.
  if (n > 7) throw OdError(eOutOfRange);
  bits(n, 3);
  for (unsigned i = 0; i < n; ++i) rc(uint8_t(v >> 8 * i));
}

void OdDwgBitWriter::bd(double v) {
  if (v == 1) {
    bb(1);
  } else if (v == 0 && !std::signbit(v)) {
    // Negative zero equals zero but is written in full, or its sign would be lost.
    bb(2);
  } else {
    bb(0), rd(v);
  }
}

void OdDwgBitWriter::dd(double v, double near) {
  uint64_t a, b;
  std::memcpy(&a, &v, sizeof a);
  std::memcpy(&b, &near, sizeof b);
  // Compares bit patterns, not values; the reader must be given the same near.
  const uint64_t differs = a ^ b;
  if (!differs) {
    bb(0);
  } else if (!(differs >> 32)) {
    bb(1), rl(uint32_t(a));
  } else if (!(differs >> 48)) {
    bb(2), rs(uint16_t(a >> 32)), rl(uint32_t(a));
  } else {
    bb(3), rd(v);
  }
}

void OdDwgBitWriter::mc(uint64_t v) {
  for (; v > 0x7F; v >>= 7) rc(uint8_t(v | 0x80));
  rc(uint8_t(v));
}

void OdDwgBitWriter::mcs(int64_t v) {
  // Negating without sign also works for the smallest int64_t.
  uint64_t u = v < 0 ? 0 - uint64_t(v) : uint64_t(v);
  for (; u > 0x3F; u >>= 7) rc(uint8_t(u | 0x80));
  rc(uint8_t(u | (v < 0 ? 0x40 : 0)));
}

void OdDwgBitWriter::ms(uint32_t v) {
  // 0x12345 becomes the words 0xA345 and 0x0002.
  for (; v > 0x7FFF; v >>= 15) rs(uint16_t(v | 0x8000));
  rs(uint16_t(v));
}

void OdDwgBitWriter::h(OdDwgHandle v) {
  unsigned n = 0;
  while (n < 8 && v.value >> 8 * n) ++n;
  bits(v.code, 4);
  bits(n, 4);
  while (n--) rc(uint8_t(v.value >> 8 * n));
}

void OdDwgBitWriter::bytes(const void* data, uint64_t n) {
  append(static_cast<const uint8_t*>(data), n * 8);
}

void OdDwgBitWriter::append(const uint8_t* data, uint64_t n) {
  // Works at any bit position of the target; the bits of a last partial byte are taken from its
  // top.
  for (; n >= 32; n -= 32, data += 4) {
    uint32_t word;
    std::memcpy(&word, data, 4);
    rl(word);
  }
  for (; n >= 8; n -= 8) rc(*data++);
  if (n) bits(*data >> (8 - n), unsigned(n));
}

void OdDwgBitWriter::patchRl(uint64_t at, uint32_t v) {
  if (at + 32 > bits_) throw OdError(eInvalidIndex);
  const unsigned behind = 32 - (at & 7);  // bits of the eight bytes that are replaced
  uint64_t word;
  std::memcpy(&word, &bytes_[at >> 3], 8);
  // For at = 13 the number starts five bits into byte 1; those five bits and the 27 behind it are
  // kept.
  word = __builtin_bswap64(word) & ~(uint64_t(0xFFFFFFFF) << behind);
  word = __builtin_bswap64(word | uint64_t(__builtin_bswap32(v)) << behind);
  std::memcpy(&bytes_[at >> 3], &word, 8);
}
