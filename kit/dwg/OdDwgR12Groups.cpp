/*
 * Writes groups of a binary DXF file into memory, each a two-byte code and a value whose width
 * follows from the code. field() takes one stored value off a reader, as a row of the layout
 * tables describes it, and passes it to the method for its kind; numbers of records become names
 * there, from lists that the constructor fills. A value that a drawing would hardly hold only sets
 * likely_ to false, and it is for the caller to ask wereLikely() and decide.
 */
#include "kit/dwg/OdDwgR12Groups.h"

#include <cmath>

#include "kit/dxf/DxfGroups.h"
#include "kit/geometry/OdGeValues.h"

namespace {

// Where the records of all tables have their names.
constexpr uint64_t kNameAt = 1, kNameSize = 32;

// Line types that are no records.
constexpr size_t kByLayer = 32767;

constexpr double kMillisecondsPerDay = 86400000;

// Stops at the end of the bytes when there is no zero, so a name may fill its whole field. The
// view points into the reader's bytes.
std::string_view upToZero(const OdByteReader& bytes) {
  const auto* text = reinterpret_cast<const char*>(bytes.data());
  return {text, strnlen(text, bytes.size())};
}

}  // namespace

// A deleted or damaged record still adds an empty name, so that a record's number stays its index
// in names_.
OdDwgR12Groups::OdDwgR12Groups(const OdDwgR12File& file) {
  out_.put("AutoCAD Binary DXF\r\n\x1a\0", 22);
  for (int table = 0; table < 9; ++table)
    for (const OdByteReader& record : file.records(OdDwgR12File::Table(table)))
      names_[table].emplace_back(
          record.size() < kNameAt + kNameSize ? "" : upToZero(record.slice(kNameAt, kNameSize)));
}

void OdDwgR12Groups::text(int code, std::string_view text) {
  out_.i16(int16_t(code));
  letters_.count(text);
  for (const char c : text) {
    const auto byte = uint8_t(c);
    // Such files write control characters as "^" and a letter, and "^" itself as "^ ".
    if (c == '^') {
      out_.put("^ ", 2);
    } else if (byte < ' ') {
      out_.u8('^');
      // A tab, 9, becomes "^I", since 9 + 64 is the letter I.
      out_.u8(uint8_t(byte + '@'));
    } else {
      out_.u8(byte);
    }
  }
  out_.u8(0);
}

// A zero before the end cuts the text there and counts as unlikely: five bytes with a zero in
// third place give two letters.
void OdDwgR12Groups::wholeText(int code, const OdByteReader& bytes) {
  const std::string_view all = upToZero(bytes);
  likely_ = likely_ && all.size() == bytes.size();
  text(code, all);
}

void OdDwgR12Groups::number(int code, double v) {
  const DxfValue type = dxfValueOfCode(code);
  if (type == DxfValue::kText) return text(code, std::to_string(int(v)));
  out_.i16(int16_t(code));
  switch (type) {
    case DxfValue::kReal:
      return out_.f64(v);
    case DxfValue::kInt32:
      return out_.i32(int32_t(v));
    default:
      return out_.i16(int16_t(v));
  }
}

void OdDwgR12Groups::point(int code, double x, double y, double z) {
  number(code, x);
  number(code + 10, y);
  number(code + 20, z);
}

void OdDwgR12Groups::handle(int code, const OdByteReader& bytes) {
  text(code, QByteArray(reinterpret_cast<const char*>(bytes.data()), int(bytes.size()))
                 .toHex()
                 .toStdString());
}

void OdDwgR12Groups::bytes(int code, const OdByteReader& bytes) {
  out_.i16(int16_t(code));
  // The length has one byte, so callers may pass 255 bytes at most.
  out_.u8(uint8_t(bytes.size()));
  out_.put(bytes.data(), bytes.size());
}

// A number past the end of the table means BYLAYER or BYBLOCK for line types; for other tables no
// group is written and the doubt is noted.
void OdDwgR12Groups::record(int code, OdDwgR12File::Table table, size_t number) {
  const std::vector<std::string>& names = names_[table];
  if (number < names.size())
    text(code, names[number]);
  else if (table == OdDwgR12File::kLinetypes)
    text(code, number == kByLayer ? "BYLAYER" : "BYBLOCK");
  else
    likely_ = false;
}

double OdDwgR12Groups::real(OdByteReader& from) {
  constexpr double kTiny = 1e-40, kHuge = 1e40;
  const double v = from.f64(), size = std::fabs(v);
  // NaN fails both comparisons and so is unlikely, as infinity is; 1e-50 is unlikely too, but is
  // returned unchanged.
  likely_ = likely_ && (v == 0 || (size > kTiny && size < kHuge));
  return std::isfinite(v) ? v : 0;
}

void OdDwgR12Groups::field(const OdDwgR12Field& f, OdByteReader& from, double height) {
  using Field = OdDwgR12Field;
  switch (f.kind) {
    case Field::kByte:
      return number(f.code, from.u8());
    case Field::kShort:
      return number(f.code, from.i16());
    case Field::kReal:
      return number(f.code, real(from));
    case Field::kAngle:
      return number(f.code, real(from) * (180 / kPi));
    case Field::kPoint:
    case Field::kFlat: {
      // Both are read before the call, because the order in which a call evaluates its arguments
      // is open.
      const double x = real(from), y = real(from);
      return point(f.code, x, y, f.kind == Field::kPoint ? real(from) : height);
    }
    case Field::kDate: {
      const uint32_t days = from.u32(), milliseconds = from.u32();
      // Day 2451545 with 43200000 milliseconds gives 2451545.5.
      return number(f.code, days + milliseconds / kMillisecondsPerDay);
    }
    case Field::kHandle:
      return handle(f.code, from.part(8));
    case Field::kText:
      return wholeText(f.code, from.part(from.u16()));
    case Field::kFixedText:
      return text(f.code, upToZero(from.part(f.size)));
    case Field::kLayer:
      return record(f.code, OdDwgR12File::kLayers, from.u16());
    case Field::kLinetype:
      return record(f.code, OdDwgR12File::kLinetypes, from.u16());
    case Field::kTextStyle:
      return record(f.code, OdDwgR12File::kTextStyles, from.u16());
    case Field::kDimStyle:
      return record(f.code, OdDwgR12File::kDimStyles, from.u16());
    case Field::kBlock:
      return record(f.code, OdDwgR12File::kBlocks, from.u16());
  }
}
