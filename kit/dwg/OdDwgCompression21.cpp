#include "kit/dwg/OdDwgCompression.h"
#include "kit/dwg/OdDwgMatcher.h"

// Like its older sister, a run of plain bytes, then matches. The last byte of a match counts up to
// seven plain bytes after it in its low bits; more are announced by a run code, which has a high
// half of zero. A match whose code has a high half of zero too is therefore written with 0xF there
// when it follows another match directly.

namespace {

// Plain bytes stand in the stream by pieces from back to front; for each length up to 31 the sizes
// of the pieces as they come out. Longer runs are cut into 32 bytes of four pieces.
constexpr const char* kPieces[32] = {"",     "1",     "11",     "111",    "4",    "14",    "141",
                                     "1141", "8",     "18",     "181",    "1181", "48",    "148",
                                     "1481", "11481", "88",     "818",    "1881", "11188", "488",
                                     "1488", "11488", "111488", "888",    "8188", "18188", "118188",
                                     "4888", "14888", "114888", "1488811"};

// Copies a run and turns its pieces round, on the way in or out.
void copyRun(uint8_t* to, const uint8_t* from, uint64_t n, bool packing) {
  while (n) {
    const uint64_t part = n < 32 ? n : 32;
    uint64_t front = 0, back = part;
    for (const char* p = part == 32 ? "8888" : kPieces[part]; *p; ++p) {
      const uint64_t size = uint64_t(*p - '0');
      back -= size;
      if (packing) {
        std::memcpy(to + back, from + front, size);
      } else {
        std::memcpy(to + front, from + back, size);
      }
      front += size;
    }
    to += part, from += part, n -= part;
  }
}

uint64_t readRun(OdByteReader& in, uint8_t op) {
  uint64_t n = op + 8u;
  if (op != 0x0F) return n;
  uint16_t more = in.u8();
  n += more;
  if (more == 0xFF) {
    do n += more = in.u16();
    while (more == 0xFFFF);
  }
  return n;
}

void writeRunCode(OdByteWriter& out, size_t n) {
  if (n < 0x17) {
    out.u8(uint8_t(n - 8));
    return;
  }
  out.u8(0x0F);
  n -= 0x17;
  if (n < 0xFF) {
    out.u8(uint8_t(n));
    return;
  }
  out.u8(0xFF);
  for (n -= 0xFF; n >= 0xFFFF; n -= 0xFFFF) out.u16(0xFFFF);
  out.u16(uint16_t(n));
}

void writeRun(OdByteWriter& out, const uint8_t* data, size_t n, size_t countAt) {
  if (!n) return;
  if (n < 8 && countAt) {
    out.bytes[countAt] |= uint8_t(n);
  } else if (n < 8) {  // only at the very start
    out.u8(0x20), out.u16(0), out.u8(uint8_t(n));
  } else {
    writeRunCode(out, n);
  }
  const size_t at = out.tell();
  out.zeros(n);
  copyRun(out.bytes.data() + at, data, n, true);
}

// Returns where the count of plain bytes belongs: always the last byte.
size_t writeMatch(OdByteWriter& out, size_t length, size_t distance, bool afterMatch) {
  const size_t offset = distance - 1;
  if (length <= 14 && distance <= 0x200) {
    out.u8(uint8_t(length << 4 | (offset & 15)));
    out.u8(uint8_t(offset >> 1 & 0xF8));
  } else if (length <= 18 && distance <= 0x2000) {
    out.u8(uint8_t(0x10 | (length - 3)));
    out.u8(uint8_t(offset));
    out.u8(uint8_t(offset >> 5 & 0xF8));
  } else if (length >= 19 && length <= 50 && distance <= 0x1000) {
    const size_t n = length - 19;
    out.u8(uint8_t((afterMatch ? 0xF0 : 0) | (n & 15)));
    out.u8(uint8_t(offset));
    out.u8(uint8_t((offset >> 5 & 0x78) | (n & 16) << 3));
  } else if (length < 0x100) {
    out.u8(uint8_t(0x20 | (length & 7)));
    out.u16(uint16_t(distance));
    out.u8(uint8_t(length & 0xF8));
  } else {
    const size_t n = length - 0x100;
    out.u8(uint8_t(0x28 | (n & 7)));
    out.u16(uint16_t(offset));
    out.u8(uint8_t(n >> 3));
    out.u8(uint8_t(n >> 8 & 0xF8));
  }
  return out.tell() - 1;
}

}  // namespace

void odDwgUnpack21(const OdByteReader& packed, uint8_t* out, uint64_t size) {
  OdByteReader in = packed;
  uint64_t at = 0;
  const auto plain = [&](uint64_t n) {
    if (n > size - at) throw OdError(eDwgObjectImproperlyRead);
    copyRun(out + at, in.take(n), n, false);
    at += n;
  };
  uint8_t op = in.u8();
  uint64_t run = 0;
  if ((op & 0xF0) == 0x20) {
    in.skip(2);
    run = in.u8() & 7;
  }
  while (!in.atEnd()) {
    plain(run ? run : readRun(in, op));
    if (in.atEnd()) break;
    op = in.u8();
    for (;;) {
      uint64_t length, distance;
      uint8_t last;
      switch (op >> 4) {
        case 0:
          distance = in.u8() + 1u;
          last = in.u8();
          length = (op & 15) + 19u + (last >> 3 & 16);
          distance += uint64_t(last & 0x78) << 5;
          break;
        case 1:
          distance = in.u8() + 1u;
          last = in.u8();
          length = (op & 15) + 3u;
          distance += uint64_t(last & 0xF8) << 5;
          break;
        case 2:
          distance = in.u16();
          length = op & 7;
          if (op & 8) {
            ++distance;
            length += 0x100 + (uint64_t(in.u8()) << 3);
            last = in.u8();
            length += uint64_t(last & 0xF8) << 8;
          } else {
            last = in.u8();
            length += last & 0xF8;
          }
          break;
        default:
          length = op >> 4;
          last = in.u8();
          distance = (op & 15) + (uint64_t(last & 0xF8) << 1) + 1;
      }
      if (!distance || distance > at || length > size - at) throw OdError(eDwgObjectImproperlyRead);
      for (uint8_t *to = out + at, *end = to + length; to != end; ++to) *to = *(to - distance);
      at += length;
      run = last & 7;
      if (run || in.atEnd()) break;
      op = in.u8();
      if (op >> 4 == 0) break;
      if (op >> 4 == 15) op &= 15;
    }
  }
  std::memset(out + at, 0, size - at);
}

std::vector<uint8_t> odDwgPack21(const uint8_t* data, size_t size) {
  OdByteWriter out;
  out.bytes.reserve(size / 2);
  OdDwgMatcher matcher(data, size, 0xFFFF);
  size_t written = 0, countAt = 0, at = 0;
  while (at < size) {
    OdDwgMatcher::Match match = matcher.find(at);
    if (!at || match.length < (match.distance > 0x2000 ? 5 : 3)) {
      ++at;
      continue;
    }
    match.length = std::min<size_t>(match.length, 0x100FF);
    const bool afterMatch = written == at;
    writeRun(out, data + written, at - written, countAt);
    countAt = writeMatch(out, match.length, match.distance, afterMatch);
    matcher.enterRest(at, match.length);
    written = at += match.length;
  }
  writeRun(out, data + written, size - written, countAt);
  return std::move(out.bytes);
}
