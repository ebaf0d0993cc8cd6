#include "dgn/source/db/OdDgSummaryInformation.h"

#include <cmath>
#include <cstring>

namespace {

using Value = OdDgSummaryInformation::Value;

// Of the sets of properties, by the format id that each begins with.
constexpr uint32_t kSummary[4] = {0xF29F85E0, 0x10684FF9, 0x000891AB, 0xD9B3272B},
                   kDocument[4] = {0xD5CDD502, 0x101B2E9C, 0x00089793, 0xAEF92C2B},
                   kUser[4] = {0xD5CDD505, 0x101B2E9C, 0x00089793, 0xAEF92C2B};
constexpr uint32_t kDictionary = 0, kCodePage = 1, kUtf16 = 1200;

OdString utf16(OdByteReader in, uint64_t units) {
  OdString s;
  in = in.part(units * 2);
  while (!in.atEnd())
    if (const uint16_t unit = in.u16())
      s += QChar(unit);
    else
      break;
  return s;
}

OdString narrow(OdByteReader in, uint64_t size) {
  const auto* bytes = reinterpret_cast<const char*>(in.take(size));
  return OdString::fromLocal8Bit(bytes, int(strnlen(bytes, size)));
}

Value readValue(OdByteReader in) {
  switch (in.u32() & 0xFFFF) {
    case 2:
    case 18:
      return int64_t(in.i16());
    case 3:
    case 19:
      return int64_t(in.i32());
    case 4:
      return double(in.f32());
    case 5: {
      const double v = in.f64();
      return std::isnormal(v) ? v : 0;
    }
    case 11:
      return int64_t(in.u16() != 0);
    case 20:
    case 21:
    case 64:
      return in.i64();
    case 30: {
      const uint32_t size = in.u32();
      return narrow(in, size);
    }
    case 31: {
      const uint32_t units = in.u32();
      return utf16(in, units);
    }
    case 71: {
      const OdByteReader blob = in.part(in.u32());
      return std::vector<uint8_t>(blob.data(), blob.data() + blob.size());
    }
    default:
      return {};
  }
}

// The set of a format id; empty when the stream has none.
OdByteReader findSection(OdByteReader stream, const uint32_t (&format)[4]) {
  OdByteReader in = stream;
  if (in.atEnd()) return {};
  if (in.u16() != 0xFFFE || in.u16() != 0) return {};
  in.skip(20);
  for (uint32_t sections = in.u32(); sections; --sections) {
    const OdByteReader id = in.part(16);
    const uint32_t offset = in.u32();
    if (!std::memcmp(id.data(), format, 16) && offset < stream.size())
      return stream.slice(offset, stream.size() - offset);
  }
  return {};
}

std::map<uint32_t, uint32_t> offsets(OdByteReader section) {
  std::map<uint32_t, uint32_t> out;
  if (!section.size()) return out;
  section.skip(4);
  for (uint64_t n = section.checkedCount(section.u32(), 8); n; --n) {
    const uint32_t id = section.u32();
    out[id] = section.u32();
  }
  return out;
}

std::map<uint32_t, Value> readSection(OdByteReader section, bool hasDictionary) {
  std::map<uint32_t, Value> values;
  for (const auto& [id, offset] : offsets(section)) {
    if (hasDictionary && id == kDictionary) continue;
    OdByteReader in = section;
    in.seek(offset);
    const Value v = readValue(in);
    if (v.index()) values[id] = v;
  }
  return values;
}

}  // namespace

void OdDgSummaryInformation::readSummary(OdByteReader stream) {
  summary_ = readSection(findSection(stream, kSummary), false);
}

void OdDgSummaryInformation::readDocumentSummary(OdByteReader stream) {
  document_ = readSection(findSection(stream, kDocument), false);
  OdByteReader in = findSection(stream, kUser);
  const auto places = offsets(in);
  const auto dictionary = places.find(kDictionary);
  if (dictionary == places.end()) return;
  const Values values = readSection(in, true);
  const auto codePage = values.find(kCodePage);
  const bool wide = codePage != values.end() && codePage->second == Value(int64_t(kUtf16));
  in.seek(dictionary->second);
  for (uint32_t n = in.u32(); n; --n) {
    const uint32_t id = in.u32(), length = in.u32();
    const uint64_t size = wide ? (uint64_t(length) + 1) / 2 * 4 : length;
    const OdByteReader name = in.part(size);
    const auto value = values.find(id);
    if (value != values.end())
      user_[wide ? utf16(name, size / 2) : narrow(name, size)] = value->second;
  }
}

OdString OdDgSummaryInformation::text(const Values& values, uint32_t id) {
  const auto it = values.find(id);
  const OdString* s = it == values.end() ? nullptr : std::get_if<OdString>(&it->second);
  return s ? *s : OdString();
}

QDateTime OdDgSummaryInformation::getTime(Property p) const {
  constexpr int64_t k1970 = 116444736000000000, kPerMillisecond = 10000;
  const auto it = summary_.find(p);
  const int64_t* ticks = it == summary_.end() ? nullptr : std::get_if<int64_t>(&it->second);
  return ticks && *ticks >= k1970
             ? QDateTime::fromMSecsSinceEpoch((*ticks - k1970) / kPerMillisecond, Qt::UTC)
             : QDateTime();
}

std::vector<uint8_t> OdDgSummaryInformation::getThumbnailBitmap() const {
  const auto it = summary_.find(kThumbnail);
  const auto* bytes =
      it == summary_.end() ? nullptr : std::get_if<std::vector<uint8_t>>(&it->second);
  if (!bytes || bytes->size() < 8) return {};
  OdByteReader in(*bytes);
  const uint32_t mark = in.u32(), format = in.u32();
  if (mark != 0xFFFFFFFF || (format != 8 && format != 2)) return {};
  return {bytes->begin() + 8, bytes->end()};
}
