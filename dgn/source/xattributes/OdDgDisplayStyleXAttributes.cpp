/*
 * Reads and writes the payloads of the element filter and the colour legend of a display style. In
 * both, fields() passes a fixed header through the filer, with the same calls for both directions,
 * and then handles a list of sized records that nextRecord cuts apart. Names and records that
 * aren't recognised are kept and written back behind the known ones, so the order of a file may
 * change. The setters keep codes unique and pack small settings into shared words.
 */
#include "dgn/source/xattributes/OdDgDisplayStyleXAttributes.h"

#include <algorithm>

#include "dgn/source/xattributes/OdDgHandlerNames.h"

ODRX_DEFINE(OdDgDisplayStyleTypeFilterXAttribute)
ODRX_DEFINE(OdDgDisplayStyleLegendXAttribute)
ODRX_DEFINE(OdDgDisplayStyleAzimuthAltitudeXAttribute)

using Filter = OdDgDisplayStyleTypeFilterXAttribute;
using Legend = OdDgDisplayStyleLegendXAttribute;

// Both lists are made of records that begin with their size and a number, 16 bits each. False at
// the end of the list, and at a record that doesn't fit into it.
static bool nextRecord(OdByteReader& in, OdByteReader& record) {
  // The size is read from a slice, so the record handed out still begins with its own 4 bytes. A
  // size below 4 can't cover those, and a size of 0 would never move the loop on.
  if (in.left() < 4) return false;
  const uint16_t size = in.slice(in.tell(), 2).u16();
  if (size < 4 || size > in.left()) return false;
  record = in.part(size);
  return true;
}

// --- the filter

bool Filter::holds(int code) const {
  return std::find(codes_.begin(), codes_.end(), code) != codes_.end();
}

// A code that is already in the list, at this place or another, leaves the list unchanged.
void Filter::setHandlerCode(size_t index, int code) {
  if (!holds(code)) codes_.setAt(index, code);
}

void Filter::addHandlerCode(int code) {
  if (!holds(code)) codes_.push_back(code);
}

void Filter::readNames(OdByteReader& in) {
  codes_.clear();
  otherNames_.clear();
  for (OdByteReader record; nextRecord(in, record);) {
    record.skip(4);
    const size_t size = record.left();
    const std::string_view text(reinterpret_cast<const char*>(record.take(size)), size);
    // The name ends at the first zero byte and what follows is dropped. Without a zero byte the
    // whole list ends here, but the names before it stay.
    const std::string_view name = text.substr(0, text.find('\0'));
    if (name.size() == size) break;  // has no end
    // Known names become codes, with repeats dropped by addHandlerCode; the others are kept as
    // text for writing.
    if (const int code = handlerCodeFromName(name); code >= 0)
      addHandlerCode(code);
    else
      otherNames_.emplace_back(name);
  }
}

static void writeName(OdByteWriter& out, std::string_view name) {
  // A code without a name arrives here as an empty view and leaves no record.
  if (name.empty()) return;
  // The 5 is 4 bytes of head and the closing zero: a name of 3 letters makes a record of 8 bytes.
  out.u16(uint16_t(name.size() + 5));
  out.u16(1);
  out.put(name.data(), name.size());
  out.u8(0);
}

void Filter::fields(OdDgFiler& f) {
  // These two are dropped on reading and written as 0.
  uint32_t reserved1 = 0, reserved2 = 0;
  f.u16(reserved1);
  f.u16(headerValue_);
  f.u32(modeBits_);
  f.u32(reserved2);
  if (f.reading()) {
    // Bits above the lowest two are cut off on reading, so 6 becomes 2.
    modeBits_ &= 3;
    return readNames(f.in());
  }
  for (int code : codes_) writeName(f.out(), handlerNameFromCode(code));
  for (const std::string& name : otherNames_) writeName(f.out(), name);
}

// --- the legend

void Legend::put(uint32_t& word, int first, int bits, int value) {
  // Other bits of the word stay, and a value that is too wide is cut: 9 in a field of 3 bits
  // becomes 1. The shift needs bits to be below 32.
  const uint32_t mask = ((1u << bits) - 1) << first;
  word = (word & ~mask) | (uint32_t(value) << first & mask);
}

int Legend::getModeState() const {
  // The stored 1 and 2 mean states 1 and 0; both 0 and 3 show as state 2. setModeState(2) stores
  // 0, which reads back as 2.
  constexpr int kStates[] = {2, 1, 0, 2};
  return kStates[modeWord_ & 3];
}

void Legend::setColorScheme(int scheme) {
  static const OdDgValueList<Entry> kSchemes[] = {
      {{0, 0x00FF00}, {0.25, 0x00FFFF}, {0.5, 0x0000FF}, {0.75, 0xFF00FF}, {1, 0xFF0000}},
      {{0, 0xFF0000}, {0.25, 0xFF00FF}, {0.5, 0x0000FF}, {0.75, 0x00FFFF}, {1, 0x00FF00}},
      {{0, 0x000000}, {1, 0xFFFFFF}},
      {{0, 0x9894BC}, {0.5, 0xCCA0CC}, {1, 0x984880}},
      {{0, 0x00FF00},
       {0.2, 0x4860A0},
       {0.4, 0x9860A0},
       {0.6, 0x802068},
       {0.7, 0x94B480},
       {1, 0xF0F0F0}}};
  // The cast to int keeps the comparison signed; otherwise -1 would count as too high. A negative
  // scheme is stored and leaves the entries alone, as does one that is too high.
  const bool tooHigh = scheme >= int(std::size(kSchemes));
  colorScheme_ = int16_t(tooHigh ? -1 : scheme);
  if (scheme >= 0 && !tooHigh) primaryEntries_ = kSchemes[scheme];
}

namespace {
// The number of a record above its size.
enum Tag : uint32_t {
  // The size includes the tag: 0x14 is 20 bytes, 4 for the tag, 8 for the value and 4 each for
  // colour and hidden. A known number with another size matches no tag and is carried as an
  // unknown record.
  kPrimary = 0x00020014,
  kSecondary = 0x00030014,
  kRecord6 = 0x00060008,
  kRecord7 = 0x00070008,
  kThirdValue = 0x0008000C
};
}  // namespace

// What follows a tag; false for an unknown one. Entries are written by their place, and read behind
// those that are there.
bool Legend::record(OdDgFiler& f, uint32_t tag, size_t entry) {
  switch (tag) {
    case kPrimary:
    case kSecondary: {
      auto& entries = tag == kPrimary ? primaryEntries_ : secondaryEntries_;
      Entry& e = f.reading() ? entries.emplace_back() : entries[entry];
      // Files store the opposite of visible. On reading, the lowest bit alone decides.
      uint32_t hidden = !e.visible;
      f.real(e.value);
      f.u32(e.color);
      f.u32(hidden);
      e.visible = !(hidden & 1);
      return true;
    }
    case kRecord6:
      f.u32(record6Value_);
      return true;
    case kRecord7:
      // It takes 32 bits in the file, as the size of 8 in its tag demands, though the field holds
      // 16.
      f.u32(record7Value_);
      return true;
    case kThirdValue:
      f.real(thirdValue_);
      return true;
    default:
      return false;
  }
}

void Legend::readRecords(OdByteReader& in) {
  // Reading appends entries, so the old ones must go first. The single values aren't reset and
  // keep what they had if their record is absent.
  primaryEntries_.clear();
  secondaryEntries_.clear();
  OdByteWriter others;
  for (OdByteReader bytes; nextRecord(in, bytes);) {
    OdDgFiler f(bytes);
    if (!record(f, f.in().u32(), 0)) others.put(bytes.data(), bytes.size());
  }
  otherRecords_ = std::move(others.bytes);
}

void Legend::writeRecords(OdDgFiler& f) {
  const std::pair<Tag, size_t> counts[] = {{kPrimary, primaryEntries_.size()},
                                           {kSecondary, secondaryEntries_.size()},
                                           {kRecord6, 1},
                                           {kRecord7, 1},
                                           {kThirdValue, 1}};
  // The single records are written even if the file that was read had none.
  for (const auto& [tag, count] : counts)
    for (size_t i = 0; i < count; ++i) {
      f.out().u32(tag);
      record(f, tag, i);
    }
  f.rest(otherRecords_);
}

void Legend::fields(OdDgFiler& f) {
  // The order and widths here are the layout: 40 bytes come before the first record. The carried_
  // values go back as they came.
  f.u32(carried_[0]);
  f.u32(modeWord_);
  f.i16(colorScheme_);
  f.u16(carried_[1]);
  f.u32(wordA_);
  f.u32(wordB_);
  f.u32(carried_[2]);
  f.real(firstValue_);
  f.real(secondValue_);
  f.reading() ? readRecords(f.in()) : writeRecords(f);
}
