// With sanitizers, g++ 12 sees a use of the wrong member in each move of a variant.
#ifndef __clang__
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"
#endif

#include "dgn/source/db/OdDgPropertySet.h"

#include <cmath>
#include <set>

namespace {

using Property = OdDgPropertyValue;
using Values = std::map<uint32_t, Property>;

// Ids 0 and 1 are taken in each section, so named properties are numbered from 2.
constexpr uint32_t kDictionary = 0, kCodePage = 1;
constexpr int kUtf16 = 1200, kUtf8 = 65001;
// File times count steps of 100 nanoseconds from 1601; k1970 is that count at the start of 1970.
// One second later is k1970 + 10000000.
constexpr int64_t k1970 = 116444736000000000, kPerMillisecond = 10000;  // file times

int codePageOf(const Values& values, int otherwise) {
  const auto it = values.find(kCodePage);
  const int64_t* page = it == values.end() ? nullptr : std::get_if<int64_t>(&it->second.value());
  // The page is read as a signed 16-bit number, so 65001 arrives as -535; the mask turns it back
  // into 65001.
  return page ? int(*page & 0xFFFF) : otherwise;
}

// Up to the first zero.
OdString decodeWide(OdByteReader in) {
  OdString text;
  while (in.left() >= 2) {
    const uint16_t unit = in.u16();
    if (!unit) break;
    text += QChar(unit);
  }
  return text;
}

OdString decode(OdByteReader in, int codePage) {
  // UTF-16 "ab" ends in two zero bytes and has an even size, so it is read as wide. The 8-bit
  // "abc" with its zero is 4 bytes long too, but ends in 'c' and 0, and is read as 8-bit text up
  // to that zero.
  const auto* bytes = reinterpret_cast<const char*>(in.data());
  const auto size = qsizetype(in.size());
  // Some say UTF-16 and write 8-bit text all the same; its end gives it away.
  if (codePage == kUtf16 && size % 2 == 0 && size && !bytes[size - 1] && !bytes[size - 2])
    return decodeWide(in);
  return odDecode(bytes, qsizetype(strnlen(bytes, in.size())),
                  codePage == kUtf16 ? 0 : odCodePageFromWindows(codePage));
}

// With the zero that ends it.
QByteArray encode(const OdString& text, int codePage) {
  // The zero is added before the conversion to UTF-16, where it takes two bytes, and after it for
  // other pages, where it takes one.
  return codePage == kUtf16 ? odEncode(text + QChar(0), kCodePageUtf16)
                            : odEncode(text, odCodePageFromWindows(codePage)) + '\0';
}

struct Place {
  OdByteReader in;    // from the value on
  uint64_t size = 0;  // up to the next one, for types that don't tell
};

// The place is behind the value afterwards.
Property readValue(Place& place, int codePage) {
  // A reference, so that reading moves the place itself: readValues takes the bytes used from its
  // position.
  OdByteReader& in = place.in;
  Property p{uint16_t(in.u32()), {}};
  switch (p.getType()) {
    case Property::kInt16:
    case Property::kUInt16:
      // Unsigned types are read as signed as well: 0xFFFF becomes -1. The low bits are unchanged,
      // and so writeValue gives them back.
      p.setValue(int64_t(in.i16()));
      break;
    case Property::kInt32:
    case Property::kUInt32:
      p.setValue(int64_t(in.i32()));
      break;
    case Property::kFloat:
      p.setValue(double(in.f32()));
      break;
    case Property::kDouble: {
      const double v = in.f64();
      // Infinities, NaN and denormal numbers become 0. A NaN would make a property differ even
      // from itself.
      p.setValue(std::isnormal(v) ? v : 0);
      break;
    }
    case Property::kBool:
      p.setValue(int64_t(in.u16() != 0));
      break;
    case Property::kInt64:
    case Property::kUInt64:
    case Property::kFileTime:
      p.setValue(in.i64());
      break;
    case Property::kNarrowString:
      p.setValue(decode(in.part(in.u32()), codePage));
      break;
    case Property::kString: {
      // The count is in units and includes the final zero: "ab" has 3 units, 6 bytes, of which the
      // first 4 are decoded. It is widened before doubling so that a large count can't overflow.
      const OdByteReader units = in.part(uint64_t(in.u32()) * 2);  // the last one only ends it
      p.setValue(units.size() ? decodeWide(units.slice(0, units.size() - 2)) : OdString());
      break;
    }
    default: {
      // A blob tells its length. Other types get the bytes up to the next value, less the 4 of the
      // type, and so may include padding.
      const OdByteReader bytes =
          in.part(p.getType() == Property::kBlob ? in.u32() : place.size - 4);
      p.setValue(std::vector<uint8_t>(bytes.data(), bytes.data() + bytes.size()));
    }
  }
  return p;
}

void writeValue(OdByteWriter& out, const Property& p, int codePage) {
  out.u32(p.getType());
  // What the variant holds decides first, and the type only picks the width or form within that.
  if (const auto* n = std::get_if<int64_t>(&p.value())) {
    switch (p.getType()) {
      case Property::kInt64:
      case Property::kUInt64:
      case Property::kFileTime:
        return out.i64(*n);
      case Property::kBool:
        return out.u32(*n ? 0xFFFF : 0);
      default:
        // The 16-bit types take 4 bytes as well, the upper two being the extended sign.
        return out.i32(int32_t(*n));
    }
  }
  if (const auto* d = std::get_if<double>(&p.value()))
    return p.getType() == Property::kFloat ? out.f32(float(*d)) : out.f64(*d);
  if (const auto* s = std::get_if<OdString>(&p.value())) {
    const bool narrow = p.getType() == Property::kNarrowString;
    const QByteArray bytes = encode(*s, narrow ? codePage : kUtf16);
    // The length includes the final zero, in bytes for narrow text and in units of two bytes
    // otherwise. "ab" gives 3 in both cases, followed by 3 bytes in UTF-8 or 6 in UTF-16.
    out.u32(uint32_t(narrow ? bytes.size() : bytes.size() / 2));
    return out.put(bytes.constData(), size_t(bytes.size()));
  }
  const auto& bytes = std::get<std::vector<uint8_t>>(p.value());
  if (p.getType() == Property::kBlob) out.u32(uint32_t(bytes.size()));
  out.put(bytes.data(), bytes.size());
}

// Empty when the stream has no such set.
OdByteReader findSection(OdByteReader stream, const OdDgPropertySet::Format& format) {
  OdByteReader in = stream;
  if (in.atEnd() || in.u16() != 0xFFFE || in.u16() != 0) return {};
  // These are the five words that beginStream writes between the mark and the number of sections.
  in.skip(20);
  for (uint32_t sections = in.u32(); sections; --sections) {
    const OdByteReader id = in.part(16);
    const uint32_t offset = in.u32();
    // An entry whose offset lies outside the stream is passed over, and the search goes on. The
    // slice reaches to the end of the stream; splitSection takes the section's own length into
    // account.
    if (!std::memcmp(id.data(), format, 16) && offset < stream.size())
      return stream.slice(offset, stream.size() - offset);
  }
  return {};
}

std::map<uint32_t, Place> splitSection(OdByteReader section) {
  std::map<uint32_t, Place> places;
  if (!section.size()) return places;
  OdByteReader in = section;
  // Collects each position at which a value can end: the starts of the others, the stated length
  // and the end of the data.
  std::set<uint64_t> starts{section.size(), std::min<uint64_t>(in.u32(), section.size())};
  for (uint64_t n = in.checkedCount(in.u32(), 8); n; --n) {
    const uint32_t id = in.u32(), offset = in.u32();
    // If an id occurs twice the later entry wins, but both offsets still limit their neighbours.
    places[id].in = section.slice(offset, section.size() - offset);
    starts.insert(offset);
  }
  for (auto& [id, place] : places) {
    const uint64_t start = section.size() - place.in.size();
    // With values at 24 and 32 and a stated length of 40, both get size 8. Entries that share an
    // offset get the same size, as the search is for a strictly greater start.
    const auto next = starts.upper_bound(start);
    place.size = next == starts.end() ? 0 : *next - start;
  }
  return places;
}

// Values that lie on top of each other could fill the memory: together they are no larger than
// their stream.
Values readValues(std::map<uint32_t, Place> places, int codePage, uint64_t streamSize) {
  Values values;
  // The dictionary has no type in front and can't be read as a value.
  places.erase(kDictionary);
  uint64_t size = 0;
  for (auto& [id, place] : places) {  // the code page comes first
    values[id] = readValue(place, codePageOf(values, codePage));
    values[id].setId(id);
    // Counts type and length words too. Two entries for one blob of 600 bytes make 608 each, so in
    // a stream of 1000 bytes the second one raises, at 1216.
    size += place.in.tell();
    if (size > streamSize) throw OdError(eInvalidInput);
  }
  return values;
}

void writeSection(OdByteWriter& out, const Values& values, const std::vector<OdString>& names) {
  const uint64_t start = out.tell();
  const int codePage = codePageOf(values, kUtf8);
  const uint32_t count = uint32_t(values.size()) + !names.empty();
  out.u32(0);
  out.u32(count);
  uint64_t place = out.tell();
  // Room for the table of ids and offsets, 8 bytes an entry. Each call of begin fills the next
  // one, so there must be exactly count calls.
  out.zeros(count * size_t(8));
  auto begin = [&](uint32_t id) {
    // Pads to a multiple of 4 from the section's start. The unsigned difference wraps, which does
    // no harm modulo 4: after 10 bytes it gives 2.
    out.zeros(size_t((start - out.tell()) % 4));
    out.patch(place, id);
    out.patch(place + 4, uint32_t(out.tell() - start));
    place += 8;
  };
  if (!names.empty()) {
    begin(kDictionary);
    out.u32(uint32_t(names.size()));
    for (size_t i = 0; i < names.size(); ++i) {
      const QByteArray bytes = encode(names[i], codePage);
      const int unit = codePage == kUtf16 ? 2 : 1;
      // Must agree with the ids that write gives the named values: the first name belongs to 2.
      out.u32(uint32_t(i + 2));
      out.u32(uint32_t(bytes.size() / unit));
      out.put(bytes.constData(), size_t(bytes.size()));
      // UTF-16 sizes are even, so the remainder is 0 or 2 and equals the padding needed: "ab"
      // takes 6 bytes and 2 zeros. readNamed counts on this.
      if (unit == 2) out.zeros(size_t(bytes.size() % 4));
    }
  }
  for (const auto& [id, value] : values) {
    begin(id);
    writeValue(out, value, codePage);
  }
  out.zeros(size_t((start - out.tell()) % 4));
  // The length includes its own word and the padding at the end.
  out.patch(start, uint32_t(out.tell() - start));
}

OdByteWriter beginStream(std::initializer_list<const uint32_t*> formats) {
  OdByteWriter out;
  // Seven words make 28 bytes, and each format adds 16 for itself and 4 for its offset. The first
  // offset is therefore at 44 and the second at 64, where the write methods patch them.
  for (uint32_t word : {0xFFFEu, 0x00020005u, 0u, 0u, 0u, 0u, uint32_t(formats.size())})
    out.u32(word);
  for (const uint32_t* format : formats) {
    out.put(format, 16);
    out.u32(0);
  }
  return out;
}

}  // namespace

void OdDgPropertySet::read(OdByteReader stream, const Format& format) {
  // Leaves modified_ alone, as reading is no change by a setter.
  for (auto& [id, value] :
       readValues(splitSection(findSection(stream, format)), kUtf16, stream.size()))
    values_[id] = value;
}

std::vector<OdDgPropertySet::Named> OdDgPropertySet::readNamed(OdByteReader stream,
                                                               const Format& format) {
  std::vector<Named> named;
  const auto places = splitSection(findSection(stream, format));
  const auto dictionary = places.find(kDictionary);
  if (dictionary == places.end()) return named;
  Values values = readValues(places, kUtf8, stream.size());
  const int codePage = codePageOf(values, kUtf8);
  OdByteReader in = dictionary->second.in;
  for (uint32_t n = in.u32(); n; --n) {
    const uint32_t id = in.u32(), length = in.u32();
    // Wide names are padded to 4 bytes: a length of 3 gives (3 + 1) / 2 * 4 = 8. Other names
    // follow each other without gaps.
    const uint64_t size = codePage == kUtf16 ? (uint64_t(length) + 1) / 2 * 4 : length;
    const OdByteReader bytes = in.part(size);
    const OdString name = codePage == kUtf16 ? decodeWide(bytes) : decode(bytes, codePage);
    // Taking the value out means that a second name for the same id finds nothing. Names without a
    // value, and values without a name, are dropped.
    if (auto value = values.extract(id)) named.push_back({name, std::move(value.mapped())});
  }
  return named;
}

std::vector<uint8_t> OdDgPropertySet::write(const Format& format) const {
  OdByteWriter out = beginStream({format});
  out.patch(44, uint32_t(out.tell()));
  writeSection(out, values_, {});
  return out.bytes;
}

std::vector<uint8_t> OdDgPropertySet::write(const Format& format, const Format& namedFormat,
                                            const std::vector<Named>& named) const {
  if (named.empty()) return write(format);
  OdByteWriter out = beginStream({format, namedFormat});
  out.patch(44, uint32_t(out.tell()));
  writeSection(out, values_, {});
  out.patch(64, uint32_t(out.tell()));
  // This section states UTF-16 as its page, so names in any script survive, whatever page the
  // numbered section has.
  Values values{{kCodePage, {Property::kInt16, int64_t(kUtf16)}}};
  std::vector<OdString> names;
  for (const Named& n : named) {
    names.push_back(n.name);
    values[uint32_t(names.size() + 1)] = n.value;
  }
  writeSection(out, values, names);
  return out.bytes;
}

// --- values

const OdDgPropertyValue* OdDgPropertySet::getProperty(uint32_t id) const {
  const auto it = values_.find(id);
  return it == values_.end() ? nullptr : &it->second;
}

void OdDgPropertySet::store(uint32_t id, const OdDgPropertyValue& value) {
  values_[id] = value;
  // The value may carry the id of another property, so the key's id replaces it.
  values_[id].setId(id);
  modified_ = true;
}

void OdDgPropertySet::remove(uint32_t id) { modified_ |= values_.erase(id) > 0; }

OdString OdDgPropertySet::text(uint32_t id) const {
  const Property* p = getProperty(id);
  const OdString* s = p ? std::get_if<OdString>(&p->value()) : nullptr;
  return s ? *s : OdString();
}

int64_t OdDgPropertySet::number(uint32_t id, bool wide) const {
  const Property* p = getProperty(id);
  const int64_t* n = p ? std::get_if<int64_t>(&p->value()) : nullptr;
  const bool isWide = p && (p->getType() == Property::kInt64 || p->getType() == Property::kUInt64 ||
                            p->getType() == Property::kFileTime);
  // Asking with the wrong width gives 0, the same as for a missing property. File times count as
  // wide.
  return n && isWide == wide ? *n : 0;
}

QDateTime OdDgPropertySet::time(uint32_t id) const {
  const int64_t ticks = number(id, true);
  // A missing time reads as 0 and so falls below k1970, which makes it invalid. Division cuts off
  // fractions: 15000000 steps after 1970 are 1500 milliseconds, thus 1 second.
  return ticks >= k1970
             ? QDateTime::fromSecsSinceEpoch((ticks - k1970) / kPerMillisecond / 1000, Qt::UTC)
             : QDateTime();
}

void OdDgPropertySet::setTime(uint32_t id, const QDateTime& time) {
  // An invalid time is stored as 0, which time() reports as invalid again.
  const int64_t ticks = time.isValid() ? time.toMSecsSinceEpoch() * kPerMillisecond + k1970 : 0;
  store(id, {Property::kFileTime, ticks});
}
