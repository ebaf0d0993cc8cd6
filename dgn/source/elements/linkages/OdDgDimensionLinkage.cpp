/*
 * Reads and writes the linkages that adjust a dimension, which share one primary id and begin with
 * a word for their type. Most of them hold optional values: a mask tells which are there, and a
 * table in each class gives the bit, the width in bytes and the usual value of each. The shared
 * code walks that table to read, write and copy. The info linkage adds choices packed into its
 * words, and keeps some flag bits in step with its values, so changes to it should go through
 * set(), setHas() and setChoice().
 */
#include "dgn/source/elements/linkages/OdDgDimensionLinkage.h"

#include "dgn/source/elements/OdDgReferenceVisitor.h"

ODRX_DEFINE(OdDgDimensionLinkage)
ODRX_DEFINE(OdDgMaskedDimensionLinkage)
ODRX_DEFINE(OdDgDimensionOverallLinkage)
ODRX_DEFINE(OdDgDimensionSegmentLinkage)
ODRX_DEFINE(OdDgDimensionPointLinkage)
ODRX_DEFINE(OdDgDimensionSegmentFlagsLinkage)
ODRX_DEFINE(OdDgDimensionRefValueLinkage)
ODRX_DEFINE(OdDgDimensionInfoLinkage)

void OdDgDimensionLinkage::begin(OdDgFiler& f) {
  // When reading, the type in the payload replaces the local one, and another type than the class
  // expects is refused. When writing, the two are equal.
  int type = getLinkageType();
  f.u16(type);
  if (type != getLinkageType()) throw OdError(eInvalidInput);
}

// The mask isn't asked: a value stored as not there is still returned. Without a stored value the
// table's usual one counts, and 0 for a bit that the table lacks.
double OdDgMaskedDimensionLinkage::get(int bit) const {
  const auto it = values_.find(bit);
  if (it != values_.end()) return it->second;
  for (const Value& v : table())
    if (v.bit == bit) return v.usual;
  return 0;
}

void OdDgMaskedDimensionLinkage::store(int bit, double value, bool there) {
  // The value is kept even when its bit is cleared; the mask alone decides whether it is written.
  values_[bit] = value;
  mask_ = there ? mask_ | 1u << bit : mask_ & ~(1u << bit);
}

void OdDgMaskedDimensionLinkage::copyFrom(const OdRxObject* source) {
  if (!source) throw OdError(eNullObjectPointer);
  // The class must be exactly the same, not merely related, because both sides are walked with one
  // table.
  if (source->isA() != isA()) throw OdError_NotThatKindOfClass(source->isA(), isA());
  const auto& from = static_cast<const OdDgMaskedDimensionLinkage&>(*source);
  // Only values that the source has are copied; others already here stay. Going through set() lets
  // a class apply its own rules.
  for (const Value& v : table())
    if (from.has(v.bit)) set(v.bit, from.get(v.bit));
}

void OdDgMaskedDimensionLinkage::values(OdDgFiler& f, uint32_t mask) {
  // Bits that the table doesn't know stay set; their values lie behind ours, and are kept too.
  if (f.reading()) {
    // What an earlier read left must go first, or get() would return old values for bits that are
    // now absent.
    mask_ = mask;
    values_.clear();
  }
  // Values are packed in the order of the table, and an absent one takes no room. An overall
  // linkage with mask 6 has bits 1 and 2, so 8 + 2 = 10 bytes.
  for (const Value& v : table()) {
    if (!(mask >> v.bit & 1)) continue;
    double value = get(v.bit);
    if (v.width == 8) {
      f.real(value);
    } else {
      // Words are held as doubles, which represent every 32-bit number exactly, so nothing is lost
      // on the way.
      auto word = uint32_t(value);
      v.width == 2 ? f.u16(word) : f.u32(word);
      value = word;
    }
    store(v.bit, value, true);
  }
}

// What overall, segment, reference value and info linkages have before their values.
static uint32_t maskAfterSize(OdDgFiler& f, uint32_t mask, uint32_t dataSize = 0) {
  // When reading, the size and the reserved word are only stepped over; the mask that is returned
  // decides what follows.
  uint32_t reserved = 0;
  f.u16(dataSize);
  f.u32(reserved);
  f.u32(mask);
  return mask;
}

OdDgDimensionOverallLinkage::OdDgDimensionOverallLinkage() {
  // A new linkage has these two from the start, with the usual values 1 and 0 from its table.
  for (int bit : {1, 2}) store(bit, get(bit), true);
}
void OdDgDimensionOverallLinkage::set(int bit, double value) {
  // A slant angle within kGeTol of zero counts as not there.
  store(bit, value, bit != kSlantAngle || std::fabs(value) > kGeTol);
}
void OdDgDimensionOverallLinkage::fields(OdDgFiler& f) {
  begin(f);
  values(f, maskAfterSize(f, getMask()));
  // Values that were read went in through store(), so the slant angle is set once more to apply
  // the rule for zero.
  if (has(kSlantAngle)) set(kSlantAngle, get(kSlantAngle));
}
const std::vector<OdDgMaskedDimensionLinkage::Value>& OdDgDimensionOverallLinkage::table() const {
  // Each row holds the bit, the width in bytes and the usual value. Rows must stay in the order in
  // which the payload holds the values.
  static const std::vector<Value> t = {{0, 8, 0}, {1, 8, 1}, {2, 2, 0}, {3, 8, 0}, {4, 8, 0}};
  return t;
}

void OdDgDimensionSegmentLinkage::fields(OdDgFiler& f) {
  begin(f);
  values(f, maskAfterSize(f, getMask()));
}
const std::vector<OdDgMaskedDimensionLinkage::Value>& OdDgDimensionSegmentLinkage::table() const {
  static const std::vector<Value> t = {{0, 8, 0}, {1, 4, 0}};
  return t;
}

void OdDgDimensionPointLinkage::fields(OdDgFiler& f) {
  begin(f);
  // Here the mask follows the type directly, with no size or reserved word between them.
  uint32_t mask = getMask();
  f.u32(mask);
  values(f, mask);
}
const std::vector<OdDgMaskedDimensionLinkage::Value>& OdDgDimensionPointLinkage::table() const {
  static const std::vector<Value> t = {{1, 4, 0}, {2, 4, 0}, {3, 4, 0}, {4, 8, 0}};
  return t;
}

void OdDgDimensionPointLinkage::references(OdDgReferenceVisitor& v) {
  // The visitor works on a local copy that is stored again afterwards, so a number it changes ends
  // up in the linkage. An absent style or color isn't visited.
  if (uint32_t style = getWord(kLineStyle); has(kLineStyle)) {
    v.lineStyle(style);
    set(kLineStyle, style);
  }
  if (uint32_t color = getWord(kColor); has(kColor)) {
    v.color(color);
    set(kColor, color);
  }
}

void OdDgDimensionSegmentFlagsLinkage::fields(OdDgFiler& f) {
  begin(f);
  uint16_t reserved = 0;
  f.u16(reserved);
  f.u32(flags_);
}

void OdDgDimensionRefValueLinkage::fields(OdDgFiler& f) {
  begin(f);
  // The one value is always written, so the mask is the constant 1.
  maskAfterSize(f, 1);
  f.real(value_);
}

const std::vector<OdDgMaskedDimensionLinkage::Value>& OdDgDimensionInfoLinkage::table() const {
  static const std::vector<Value> t = {{0, 2, 0},    {1, 2, 0},  {2, 8, 0},  {3, 8, 0},  {4, 8, 0},
                                       {5, 2, 0},    {6, 8, 1},  {7, 8, 0},  {8, 8, 0},  {9, 8, 0},
                                       {10, 4, 0},   {11, 4, 0}, {13, 8, 1}, {14, 8, 0}, {15, 2, 0},
                                       {16, 8, 3.5}, {18, 8, 1}, {19, 4, 0}};
  return t;
}

// Of these, 0 says as little as none at all.
static bool isDistance(int bit) { return bit >= 7 && bit <= 9; }

void OdDgDimensionInfoLinkage::fields(OdDgFiler& f) {
  // Needed only for writing, as reading replaces it. With bits 0 and 2 alone it is 2 + 8 = 10; a
  // distance of 0 adds nothing.
  uint32_t size = 0;
  for (const Value& v : table())
    if (has(v.bit) && !(isDistance(v.bit) && get(v.bit) == 0)) size += uint32_t(v.width);
  begin(f);
  values(f, maskAfterSize(f, getMask(), size));
}

bool OdDgDimensionInfoLinkage::isEmpty() const {
  // A distance counts by its value, everything else by being there, even if it is 0.
  for (const Value& v : table())
    if (isDistance(v.bit) ? get(v.bit) != 0 : has(v.bit)) return false;
  return true;
}

// A word is there only while it has a bit set; clearing its last one takes it out of the mask.
void OdDgDimensionInfoLinkage::storeWord(Option word, uint32_t bits) { store(word, bits, bits); }

void OdDgDimensionInfoLinkage::setFlag(Option word, int bit, bool on) {
  const uint32_t bits = getWord(word);
  storeWord(word, on ? bits | 1u << bit : bits & ~(1u << bit));
}

void OdDgDimensionInfoLinkage::set(int bit, double value) {
  // A length within kGeTol of zero counts as absent, and bit 0 of word A follows that. Any scale,
  // even 0, is there and sets bit 19 of word B.
  const bool there = bit != kLength || std::fabs(value) > kGeTol;
  store(bit, value, there);
  if (bit == kLength) setFlag(kWordA, 0, there);
  if (bit == kScale) setFlag(kWordB, 19, true);
}

void OdDgDimensionInfoLinkage::setHas(int bit, bool there) {
  OdDgMaskedDimensionLinkage::setHas(bit, there);
  if (bit == kScale) setFlag(kWordB, 19, there);
  // These lose only their choices that are no flags.
  if (!there && bit == kWordB) setChoice(kTextLocation, 1);
  // setChoice() ends in storeWord(), which decides anew whether the word is there: bits that
  // remain bring it back.
  if (!there && bit == kWordC) setChoice(kFitMode, 0);
}

void OdDgDimensionInfoLinkage::copyFrom(const OdRxObject* source) {
  // Has to come first, since it refuses null and other classes, on which the cast below relies.
  OdDgMaskedDimensionLinkage::copyFrom(source);
  // Copying a length sets bit 0 of word A through set(); if the source has no word A, that bit is
  // cleared again.
  if (!static_cast<const OdDgDimensionInfoLinkage&>(*source).has(kWordA)) setFlag(kWordA, 0, false);
}

namespace {

// Which pattern of bits stands for each value of a choice. A pattern that stands for none reads as
// `usual`, as does a word that isn't there. Of two for one value the first is written.
struct Coding {
  OdDgDimensionInfoLinkage::Option word;
  // The bits that belong to the choice; the codes are already shifted to their place within it.
  uint32_t mask;
  int usual;
  std::vector<std::pair<int, uint32_t>> codes;
};

// Four bits hold the value plus one, so that 0 can mean no placement, which reads as 1. With shift
// 7, value 6 is stored as 7 << 7 = 0x380.
Coding placement(int shift) {
  Coding c{OdDgDimensionInfoLinkage::kWordB, 15u << shift, 1, {}};
  for (int value = 0; value < 8; ++value) c.codes.push_back({value, uint32_t(value + 1) << shift});
  return c;
}

const Coding& coding(OdDgDimensionInfoLinkage::Choice choice) {
  constexpr auto A = OdDgDimensionInfoLinkage::kWordA, B = OdDgDimensionInfoLinkage::kWordB,
                 C = OdDgDimensionInfoLinkage::kWordC;
  // Indexed by the choice, so the entries must stay in the order of the Choice enum.
  static const std::vector<Coding> all = {
      {A,
       0x801C,
       0,
       {{1, 0x10}, {2, 0x04}, {3, 0x18}, {4, 0x14}, {5, 0x08}, {6, 0x8000}, {7, 0x8010}}},
      {A, 3u << 7, 0, {{1, 1u << 7}, {2, 2u << 7}, {3, 3u << 7}}},
      {B, 7, 1, {{0, 1}, {1, 0}, {2, 2}, {3, 3}, {4, 4}}},
      {B, 3u << 3, 2, {{0, 0}, {1, 1u << 3}, {2, 2u << 3}, {0, 3u << 3}}},
      {B, 3u << 5, 0, {{1, 1u << 5}, {2, 2u << 5}}},
      placement(7),
      placement(11),
      {B, 3u << 20, 1, {{2, 1u << 20}, {3, 2u << 20}, {2, 3u << 20}}},
      {B,
       7u << 23,
       0,
       {{4, 1u << 23},
        {5, 2u << 23},
        {6, 3u << 23},
        {7, 4u << 23},
        {8, 5u << 23},
        {9, 6u << 23},
        {10, 7u << 23}}},
      {C, 7, 0, {{1, 1}, {2, 2}, {3, 3}, {4, 4}, {5, 5}, {6, 6}, {7, 7}}}};
  return all[size_t(choice)];
}

}  // namespace

int OdDgDimensionInfoLinkage::getChoice(Choice choice) const {
  const Coding& c = coding(choice);
  if (has(c.word))
    for (const auto& [value, code] : c.codes)
      if ((getWord(c.word) & c.mask) == code) return value;
  return c.usual;
}

void OdDgDimensionInfoLinkage::setChoice(Choice choice, int value) {
  const Coding& c = coding(choice);
  // The old pattern is cleared first. A value without a code leaves it at 0, which is how the
  // first choice stores its usual 0.
  uint32_t bits = getWord(c.word) & ~c.mask;
  for (const auto& [known, code] : c.codes)
    if (known == value) {
      bits |= code;
      break;
    }
  storeWord(c.word, bits);
  if (choice != kNoteLeftAttachment && choice != kNoteRightAttachment) return;
  // Word A tells in short where a placement lies.
  uint32_t a = getWord(kWordA) & ~0x60u;
  // Left placements 0, 4 and 6 give 0x20, right ones only 6; 7 gives 0x40 on either side. Both
  // sides share these two bits, so the side set last decides them.
  if (value == 6 || (choice == kNoteLeftAttachment && (value == 0 || value == 4))) a |= 0x20;
  if (value == 7) a |= 0x40;
  storeWord(kWordA, a);
}
