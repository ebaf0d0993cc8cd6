/*
 * Packs DXF groups into the records and entities of an R11 or R12 file, the way back from
 * OdDwgR12Groups::field(). Groups are found by code, the first one counting, and a missing one
 * reads as zero or empty text. Names must have gone through addRecord() before record() or
 * entity() refers to them, since number() knows no others. Both build their bytes in a writer and
 * close them with a checksum; extendedData() has none of its own, as entity() embeds its result.
 */
#include <algorithm>
#include <cmath>

#include "kit/dwg/OdDwgChecksums.h"
#include "kit/dwg/OdDwgR12Writer.h"
#include "kit/geometry/OdGeValues.h"
#include "kit/runtime/OdString.h"

namespace {

using E = OdDwgR12File::Entity;
using Entity = OdDwgR12Entity;
using F = OdDwgR12Field;
using Groups = std::vector<DxfGroup>;

// Numbers of no record: line types, and what a drawing need not name.
constexpr uint16_t kByLayer = 32767, kByBlock = 32766, kNone = 0xFFFF;

constexpr uint8_t kShape = 4;

// Null when there is none. The pointer is into the vector and lasts only as long as that stays
// unchanged.
const DxfGroup* find(const Groups& groups, int code) {
  const auto at = std::find_if(groups.begin(), groups.end(),
                               [code](const DxfGroup& g) { return g.code == code; });
  return at == groups.end() ? nullptr : &*at;
}
double real(const Groups& groups, int code) {
  const DxfGroup* g = find(groups, code);
  return g ? g->toReal() : 0;
}
int64_t integer(const Groups& groups, int code) {
  const DxfGroup* g = find(groups, code);
  return g ? g->toInteger() : 0;
}

// Control characters stand in DXF files as "^" and a letter.
std::string text(const Groups& groups, int code) {
  const DxfGroup* g = find(groups, code);
  const std::string_view written = g ? g->view() : std::string_view();
  std::string all;
  // "^I" gives 73 - 64 = 9, a tab, and "^ " gives "^" again. A "^" at the very end has no partner
  // and stays as it is.
  for (size_t i = 0; i < written.size(); ++i)
    if (written[i] != '^' || i + 1 == written.size())
      all += written[i];
    else
      all += written[++i] == ' ' ? '^' : char(written[i] - '@');
  return all;
}

// The angle of which the group was made, to the last bit.
double radians(double degrees) {
  const double near = degrees * (kPi / 180);
  // Tries the nearest value and its two neighbours, and takes the one that gives the same degrees
  // when multiplied back as the reader does it. The large numbers only tell nextafter() the
  // direction.
  for (const double angle : {near, std::nextafter(near, -1e300), std::nextafter(near, 1e300)})
    if (angle * (180 / kPi) == degrees) return angle;
  return near;
}

// Writes the highest byte first: 0x1234 in two bytes gives 0x12, then 0x34. Higher bytes than the
// size has room for are dropped.
void putHandle(uint64_t handle, unsigned size, OdByteWriter& to) {
  while (size-- > 0) to.u8(uint8_t(handle >> 8 * size));
}

// The sum covers all that was written so far, so nothing may be changed afterwards. The bytes are
// moved out and the writer is spent.
std::vector<uint8_t> withChecksum(OdByteWriter& data) {
  data.u16(odDwgCrc16(kDwgCrcSeed, data.bytes.data(), data.bytes.size()));
  return std::move(data.bytes);
}

bool isNamed(std::string_view name, const char* usual) {
  return odEqualNoCase(QString::fromLatin1(name.data(), int(name.size())), usual);
}

}  // namespace

// Each call takes the next number of its table, so records have to be written in the order in
// which they are added. The full name stays the key, while the record keeps one of at most 31
// letters, which leaves a byte for the closing zero.
void OdDwgR12Values::addRecord(OdDwgR12File::Table table, std::string_view name) {
  auto& all = records_[table];
  const auto isTaken = [&](const std::string& fit) {
    return std::any_of(all.begin(), all.end(), [&](auto& r) { return r.second.name == fit; });
  };
  constexpr size_t kLength = kDwgR12NameSize - 1;
  std::string fit(name.substr(0, kLength));
  // Of two names of 40 letters that share their first 31, the second keeps 29 and ends in "_2"; a
  // third would end in "_3".
  for (int n = 2; name.size() > kLength && isTaken(fit); ++n) {
    const std::string number = '_' + std::to_string(n);
    fit = std::string(name.substr(0, kLength - number.size())) + number;
  }
  all.emplace(name, Record{counts_[table]++, fit});
}

// A line type that was not added becomes BYBLOCK or, whatever else it is called, BYLAYER. In the
// other tables an empty name gives 0xFFFF, and an unknown one throws.
uint16_t OdDwgR12Values::number(OdDwgR12File::Table table, std::string_view name) const {
  const auto at = records_[table].find(name);
  if (at != records_[table].end()) return at->second.number;
  if (table == OdDwgR12File::kLinetypes) return isNamed(name, "BYBLOCK") ? kByBlock : kByLayer;
  if (name.empty()) return kNone;
  throw OdError(eKeyNotFound);
}

void OdDwgR12Values::field(const F& f, const Groups& from, OdByteWriter& to) const {
  switch (f.kind) {
    case F::kByte:
      return to.u8(uint8_t(integer(from, f.code)));
    case F::kShort:
      return to.i16(int16_t(integer(from, f.code)));
    case F::kReal:
      return to.f64(real(from, f.code));
    case F::kAngle:
      return to.f64(radians(real(from, f.code)));
    case F::kPoint:
    case F::kFlat:
      // The coordinates lie ten codes apart: a point at 11 is read from 11, 21 and 31, a flat one
      // from 11 and 21.
      for (int i = 0; i < (f.kind == F::kPoint ? 3 : 2); ++i) to.f64(real(from, f.code + 10 * i));
      return;
    case F::kDate: {
      constexpr double kMillisecondsPerDay = 86400000;
      // The limits keep the days within 32 bits without a sign. 2451545.25 becomes 2451545 days
      // and 21600000 milliseconds.
      const double days = std::clamp(real(from, f.code), 0., 4e9), whole = std::floor(days);
      to.u32(uint32_t(whole));
      return to.u32(uint32_t(std::round((days - whole) * kMillisecondsPerDay)));
    }
    case F::kHandle: {
      const DxfGroup* g = find(from, f.code);
      return putHandle(g ? g->toHandle() : 0, 8, to);
    }
    case F::kText: {
      const std::string all = text(from, f.code);
      to.u16(uint16_t(all.size()));
      return to.put(all.data(), uint16_t(all.size()));
    }
    case F::kFixedText: {
      std::string all = text(from, f.code);
      // Keeps one byte for the zero, so a field of 32 holds 31 letters. The size must be at least
      // 1.
      all.resize(std::min<size_t>(all.size(), f.size - 1u));
      to.put(all.data(), all.size());
      return to.zeros(f.size - all.size());
    }
    case F::kLayer:
      return to.u16(number(OdDwgR12File::kLayers, text(from, f.code)));
    case F::kLinetype:
      return to.u16(number(OdDwgR12File::kLinetypes, text(from, f.code)));
    case F::kTextStyle:
      return to.u16(number(OdDwgR12File::kTextStyles, text(from, f.code)));
    case F::kDimStyle:
      return to.u16(number(OdDwgR12File::kDimStyles, text(from, f.code)));
    case F::kBlock:
      return to.u16(number(OdDwgR12File::kBlocks, text(from, f.code)));
  }
}

std::vector<uint8_t> OdDwgR12Values::record(const OdDwgR12Record& layout,
                                            const Groups& groups) const {
  constexpr uint16_t kNotInUse = 0xFFFF;  // by a command
  OdByteWriter data;
  field({70, F::kByte}, groups, data);
  // Looked up by the full name, but the shortened one is written, the same that addRecord() chose.
  // A name that wasn't added leaves 32 zeros.
  const auto named = records_[layout.table].find(text(groups, 2));
  const std::string name = named == records_[layout.table].end() ? "" : named->second.name;
  data.put(name.data(), name.size());
  data.zeros(kDwgR12NameSize - name.size());
  // Ends the common start: 1 + 32 + 2 bytes make the 35 of kDwgR12RecordStart, where the fields
  // begin.
  data.u16(kNotInUse);
  for (const F& f : layout.fields) field(f, groups, data);
  if (layout.table == OdDwgR12File::kLinetypes) {
    unsigned dashes = 0;
    for (const DxfGroup& g : groups)
      if (g.code == 49 && dashes < kDwgR12Dashes) ++dashes, data.f64(g.toReal());
    // Room for twelve reals is filled up whatever the count, so all line types have records of one
    // length.
    data.zeros((kDwgR12Dashes - dashes) * sizeof(double));
    // The count is known only now and replaces the byte at its fixed place. That byte exists, as
    // the start and the dashes alone make 35 + 96 = 131 bytes. It must be set before the checksum
    // is taken.
    data.bytes[kDwgR12DashCountAt] = uint8_t(dashes);
  }
  return withChecksum(data);
}

// Each value begins with its code, from which 1000 are taken.
std::vector<uint8_t> OdDwgR12Values::extendedData(const Groups& groups) const {
  OdByteWriter data;
  for (size_t i = 0; i < groups.size(); ++i) {
    const int code = groups[i].code - 1000;
    if (code < 0 || code > 71) continue;
    // The value and the two groups behind it: enough for 1010, 1020 and 1030 of one point, and
    // short enough that a later value with the same code isn't found in place of this one.
    const Groups value(groups.begin() + long(i),
                       groups.begin() + long(std::min(i + 3, groups.size())));
    const F::Kind kind = code >= 10 && code <= 13   ? F::kPoint
                         : code >= 40 && code <= 42 ? F::kReal
                                                    : F::kShort;
    // These were already written together with the group that began the point.
    const bool isPart = code >= 20 && code <= 33;  // of a point
    // A layer that isn't there has no number.
    const bool isLost =
        code == 3 && !records_[OdDwgR12File::kLayers].count(text(value, groups[i].code));
    if (isPart || isLost) continue;
    data.u8(uint8_t(code));
    if (code == 0 || code == 4) {
      OdBinaryData bytes;
      if (code == 4) groups[i].appendBytes(bytes);
      const std::string all = code == 4 ? std::string(bytes.begin(), bytes.end())
                                        : text(value, groups[i].code).substr(0, 255);
      data.u8(uint8_t(all.size()));
      data.put(all.data(), all.size());
    } else if (code == 1 || code == 3) {
      // An application that was not added makes number() throw, whereas a missing layer was passed
      // over above.
      data.u16(number(code == 1 ? OdDwgR12File::kApplications : OdDwgR12File::kLayers,
                      text(value, groups[i].code)));
    } else if (code == 2) {
      // 1 for the closing brace, 0 for the opening one.
      data.u8(groups[i].is("}"));
    } else if (code == 5) {
      putHandle(groups[i].toHandle(), 8, data);
    } else if (code == 71) {
      data.i32(int32_t(groups[i].toInteger()));
    } else {
      field({groups[i].code, kind}, value, data);
    }
  }
  return std::move(data.bytes);
}

std::vector<uint8_t> OdDwgR12Values::entity(std::string_view name, const Groups& groups,
                                            uint32_t address) const {
  const auto layout = std::find_if(kDwgR12Entities.begin(), kDwgR12Entities.end(),
                                   [name](const Entity& e) { return e.name && name == e.name; });
  if (layout == kDwgR12Entities.end()) throw OdError(eIllegalEntityType);
  // The type's number is its row in kDwgR12Entities, so the order of the rows is part of the
  // format. Rows without a name are never matched.
  const auto type = uint8_t(layout - kDwgR12Entities.begin());

  uint8_t flags = integer(groups, 66) ? Entity::kHasParts : 0;
  // Kept apart because the flags stand before these values but are complete only after them. The
  // values carry no labels: a reader finds them by the flags and by the order of the steps below,
  // which must not change.
  OdByteWriter common;
  // Sets the flag as well as answering. Being there is enough, even with a value of 0.
  const auto has = [&](int code, Entity::Flag flag) {
    const bool isThere = find(groups, code);
    flags |= isThere ? flag : 0;
    return isThere;
  };
  if (has(62, Entity::kHasColor)) common.u8(uint8_t(integer(groups, 62)));
  const std::vector<uint8_t> extended = extendedData(groups);
  const bool onSheet = integer(groups, 67);
  if (!extended.empty() || onSheet) {
    flags |= Entity::kHasMore;
    common.u8(uint8_t((extended.empty() ? 0 : Entity::kHasExtendedData) |
                      (onSheet ? Entity::kHasViewport : 0)));
  }
  if (!extended.empty()) {
    common.u16(uint16_t(extended.size()));
    common.put(extended.data(), extended.size());
  }
  if (has(6, Entity::kHasLinetype)) field({6, F::kLinetype}, groups, common);
  // Points in space have heights of their own, and the flag says that they are left out.
  const bool inSpace =
      type == E::kLine || type == E::kPoint || type == E::kLine3d || type == E::kFace;
  const int heightCode = type == E::kDimension ? 31 : 30;  // its other points lie in space
  // True when no height that counts is other than zero, including when there is none.
  const bool isLow = std::none_of(groups.begin(), groups.end(), [=](const DxfGroup& g) {
    const bool isHeight = inSpace ? g.code >= 30 && g.code <= 33 : g.code == heightCode;
    return isHeight && g.toReal() != 0;
  });
  // The flag has two meanings. A line at height 0 gets it and its points lose their heights; a
  // polyline at height 5 gets it and the 5 is written here. A raised line and a polyline at 0 go
  // without.
  if (isLow == inSpace) flags |= Entity::kHasHeight;
  if (!isLow && !inSpace) common.f64(real(groups, heightCode));
  if (has(39, Entity::kHasThickness)) field({39, F::kReal}, groups, common);
  if (has(5, Entity::kHasHandle)) {
    const uint64_t handle = find(groups, 5)->toHandle();
    // Takes as few bytes as the handle needs: 0x1A3 takes two, and 0 still takes one. Stopping at
    // 8 keeps the shift below 64 bits.
    unsigned size = 1;
    while (size < 8 && handle >> 8 * size) ++size;
    common.u8(uint8_t(size));
    putHandle(handle, size, common);
  }
  constexpr uint16_t kSheet = 1;  // the viewport that stands for it
  if (onSheet) common.u16(type == E::kViewport ? uint16_t(integer(groups, 69)) : kSheet);

  uint16_t options = 0;
  OdByteWriter own;
  if (type == E::kVertex) {
    constexpr int kOfMesh = 64, kJoinsOthers = 128;
    // The bit works the other way round from the options below: it says that the place is missing.
    // Flags of 128 leave the place out, while 192, a vertex that also belongs to a mesh, keeps it.
    if ((integer(groups, 70) & (kOfMesh | kJoinsOthers)) == kJoinsOthers || !find(groups, 10))
      options |= Entity::kNoPlace;
    else
      field({10, F::kFlat}, groups, own);
  }
  for (const Entity::Value& v : layout->values) {
    const DxfGroup* g = find(groups, v.code);
    // Files of this release have the numbers of shapes, others their names.
    if (type == kShape && v.code == 2 && !(g && g->toInteger())) throw OdError(eIllegalEntityType);
    // A value with an option bit is left out when its group is missing or its text empty, and its
    // bit stays unset. One without a bit is always written, as zero if need be, because a reader
    // counts on it.
    const bool isEmpty = !g || (v.kind == F::kText && g->view().empty());
    if (v.option && isEmpty) continue;
    options |= v.option;
    // Must agree with the height flag above: points in space drop their third value only when all
    // heights are zero. Codes from 20 on are no such places and keep all three values.
    field({v.code, v.kind == F::kPoint && inSpace && isLow && v.code < 20 ? F::kFlat : v.kind},
          groups, own);
  }
  if (name == "SEQEND") own.u32(address);

  OdByteWriter data;
  data.u8(type);
  data.u8(flags);
  // Holds the place at byte 2 until the length is known.
  data.u16(0);  // the size
  data.u16(number(OdDwgR12File::kLayers, text(groups, 8)));
  data.u16(options);
  data.put(common.bytes.data(), common.bytes.size());
  data.put(own.bytes.data(), own.bytes.size());
  // Counts the checksum too: 8 bytes of start, 28 of values and 2 of checksum give 38.
  const size_t size = data.bytes.size() + sizeof(uint16_t);
  if (size > 0xFFFF) throw OdError(eStringTooLong);
  // Has to come before withChecksum(), whose sum covers the size as well.
  data.patch(2, uint16_t(size));
  return withChecksum(data);
}
