#include "kit/dwg/OdDwgCompression.h"
#include "kit/dwg/OdDwgMatcher.h"

// A stream is a run of plain bytes, then matches (length, distance), each followed by plain bytes:
// one to three are counted in the low bits of the match, more by a run code, a byte with a high
// half of zero.
//
//   0x40..0xFF        length 3 to 14, distance up to 0x400, one more byte
//   0x21..0x3F, 0x20  length 3 to 33 or more, distance up to 0x4000, two more bytes
//   0x12..0x1F, 0x10  length 4 to 9 or more, distance from 0x4000 on
//   0x11              the end

namespace {

constexpr size_t kNear = 0x400, kFar = 0x4000, kFarthest = 0x8000;

// A zero stands for 255 and more to come.
uint64_t readLong(OdByteReader& in) {
  uint64_t n = 0;
  uint8_t b;
  while ((b = in.u8()) == 0) n += 255;
  return n + b;
}

void writeLong(OdByteWriter& out, size_t n) {
  for (; n > 255; n -= 255) out.u8(0);
  out.u8(uint8_t(n));
}

uint64_t readRun(OdByteReader& in) {
  if (in.atEnd() || *in.slice(in.tell(), 1).data() & 0xF0) return 0;
  const uint8_t b = in.u8();
  return b ? b + 3u : readLong(in) + 18;
}

// Up to three plain bytes are counted in the last byte of the match before them.
void writeRun(OdByteWriter& out, const uint8_t* data, size_t n, size_t countAt) {
  if (!n) return;
  if (n <= 3 && countAt) {
    out.bytes[countAt] |= uint8_t(n);
  } else if (n <= 18) {
    out.u8(uint8_t(n - 3));
  } else {
    out.u8(0);
    writeLong(out, n - 18);
  }
  out.put(data, n);
}

// Returns where the count of plain bytes belongs.
size_t writeMatch(OdByteWriter& out, size_t length, size_t distance) {
  size_t offset = distance - 1;
  if (length <= 14 && distance <= kNear) {
    out.u8(uint8_t((length + 1) << 4 | (offset & 3) << 2));
    out.u8(uint8_t(offset >> 2));
    return out.tell() - 2;
  }
  if (distance <= kFar) {
    if (length <= 33) {
      out.u8(uint8_t(length + 0x1E));
    } else {
      out.u8(0x20);
      writeLong(out, length - 33);
    }
  } else {
    offset -= 0x3FFF;
    if (length <= 9) {
      out.u8(uint8_t(0x10 + length - 2));
    } else {
      out.u8(0x10);
      writeLong(out, length - 9);
    }
  }
  out.u8(uint8_t(offset << 2));
  out.u8(uint8_t(offset >> 6));
  return out.tell() - 2;
}

}  // namespace

void odDwgUnpack18(const OdByteReader& packed, uint8_t* out, uint64_t size) {
  OdByteReader in = packed;
  uint64_t at = 0;
  const auto plain = [&](uint64_t n) {
    if (n > size - at) throw OdError(eDwgObjectImproperlyRead);
    if (n) std::memcpy(out + at, in.take(n), n);
    at += n;
  };
  plain(readRun(in));
  while (at < size) {  // a full page needs no end mark
    const uint8_t op = in.u8();
    if (op == 0x11) break;
    uint64_t length, distance;
    unsigned run;
    if (op >= 0x40) {
      length = (op >> 4) - 1u;
      distance = uint64_t(in.u8()) << 2 | (op >> 2 & 3);
      run = op & 3;
    } else {
      if (op >= 0x20) {
        length = op == 0x20 ? readLong(in) + 33 : op - 0x1Eu;
        distance = 0;
      } else if (op >= 0x10) {
        length = op & 7 ? (op & 7) + 2u : readLong(in) + 9;
        distance = 0x3FFF + (op & 8 ? 0x4000 : 0);
      } else {
        throw OdError(eDwgObjectImproperlyRead);
      }
      const uint16_t word = in.u16();
      distance += word >> 2;
      run = word & 3;
    }
    ++distance;
    if (distance > at || length > size - at) throw OdError(eDwgObjectImproperlyRead);
    // Source and target may overlap: that repeats a pattern.
    for (uint8_t *to = out + at, *end = to + length; to != end; ++to) *to = *(to - distance);
    at += length;
    if (at < size) plain(run ? run : readRun(in));
  }
  std::memset(out + at, 0, size - at);
}

std::vector<uint8_t> odDwgPack18(const uint8_t* data, size_t size) {
  if (size < 4) throw OdError(eInvalidInput);
  OdByteWriter out;
  out.bytes.reserve(size / 2);
  OdDwgMatcher matcher(data, size, kFarthest - 1);
  size_t written = 0, countAt = 0;
  size_t at = 0;
  for (; at < 4; ++at) matcher.enter(at);  // the first run can't be shorter
  while (at < size) {
    const OdDwgMatcher::Match match = matcher.find(at);
    if (match.length < (match.distance > kFar ? 4 : 3)) {
      ++at;
      continue;
    }
    writeRun(out, data + written, at - written, countAt);
    countAt = writeMatch(out, match.length, match.distance);
    matcher.enterRest(at, match.length);
    written = at += match.length;
  }
  writeRun(out, data + written, size - written, countAt);
  out.u8(0x11);
  out.u16(0);
  return std::move(out.bytes);
}
