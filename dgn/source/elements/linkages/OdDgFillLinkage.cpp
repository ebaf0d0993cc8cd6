/*
 * Reads and writes the fill and rendering linkages that share one id. createDgnFillLinkage looks
 * at the first words of the payload to choose a class, and fields of that class then goes through
 * the same words again before its own values. A gradient works with two keys or more, while a file
 * may give one or none, so reading fills in the rest and notes how many were given.
 */
#include "dgn/source/elements/linkages/OdDgFillLinkage.h"

#include "dgn/source/elements/OdDgReferenceVisitor.h"

ODRX_DEFINE(OdDgFillLinkage)
ODRX_DEFINE(OdDgFillColorLinkage)
ODRX_DEFINE(OdDgGradientFillLinkage)
ODRX_DEFINE(OdDgTransparencyLinkage)
ODRX_DEFINE(OdDgInternalMaterialLinkage)
ODRX_DEFINE(OdDgDisplayStyleLinkage)

static void subType(OdDgFiler& f, uint16_t type, uint16_t second) {
  f.u16(type);
  f.u16(second);
}

void OdDgFillColorLinkage::fields(OdDgFiler& f) {
  subType(f, 8, 0);
  f.u32(color);
  uint32_t end = 0;
  f.u32(end);
}

void OdDgFillColorLinkage::references(OdDgReferenceVisitor& v) { v.color(color); }

bool OdDgGradientFill::setKeys(std::vector<Key> keys) {
  if (keys.size() < 2) return false;
  // The negated test refuses NaN as well; 1e-10 leaves room for rounding.
  for (const Key& k : keys)
    if (!(k.position >= -1e-10 && k.position <= 1.0000000001)) return false;
  std::stable_sort(keys.begin(), keys.end(),
                   [](const Key& a, const Key& b) { return a.position < b.position; });
  keys_ = std::move(keys);
  givenKeys_.reset();
  return true;
}

bool OdDgGradientFill::addKey(const Key& key) {
  std::vector<Key> keys = keys_;
  // Goes in before the last key, so that after the stable sort a new key at position 1 still
  // leaves the old last key at the end.
  keys.insert(keys.end() - 1, key);
  return key.position >= 0 && key.position <= 1 && setKeys(std::move(keys));
}

bool OdDgGradientFill::setKeyColor(size_t index, uint32_t color) {
  if (index >= keys_.size()) return false;
  keys_[index].color = color;
  // Recolouring a key that was filled in makes all keys count as given; otherwise fields would
  // drop the new colour on writing.
  if (index >= getGivenKeyCount()) givenKeys_.reset();
  return true;
}

bool OdDgGradientFill::removeKey(size_t index) {
  if (index == 0 || index + 1 >= keys_.size()) return false;
  keys_.erase(keys_.begin() + long(index));
  return true;
}

void OdDgGradientFillLinkage::fields(OdDgFiler& f) {
  // Green and blue change places in the file.
  auto swapped = [](uint32_t c) { return (c & 0xFF) | (c & 0xFF00) << 8 | (c >> 8 & 0xFF00); };
  subType(f, 8, 1);
  f.real(gradient.angle);
  double tint = gradient.getTint(), reserved = 0;
  f.real(tint);
  gradient.setTint(tint);
  f.real(reserved);
  std::vector<OdDgGradientFill::Key> keys = gradient.keys();
  // Keys that were filled in aren't stored, as reading makes them again.
  keys.resize(gradient.getGivenKeyCount());
  uint64_t count = keys.size();
  f.u16(count);
  f.i16(gradient.mode);
  uint32_t flags = gradient.invert | gradient.auxFlag << 1;
  f.u32(flags);
  gradient.invert = flags & 1;
  gradient.auxFlag = flags & 2;
  f.list(keys, count, 16, [&](OdDgGradientFill::Key& k) {
    f.real(k.position);
    uint32_t color = swapped(k.color), end = 0;
    f.u32(color);
    f.u32(end);
    // Swapping twice restores the colour: 0x332211 becomes 0x223311 and back.
    k.color = swapped(color);
  });
  if (!f.reading()) return;
  if (keys.empty()) {
    gradient.givenKeys_ = 0;
    return;
  }
  // A single key at position 0 runs to this grey: a tint of 0.5 gives 127, so 0x7F7F7F at position
  // 1. A single key at 0.5 is first repeated at 0, which makes two keys, and its own colour then
  // runs on to 1.
  const auto grey = uint32_t(gradient.getTint() * 255) * 0x010101;
  if (std::fabs(keys.front().position) > 1e-10) keys.insert(keys.begin(), {0, keys.front().color});
  const bool runsToGrey = keys.size() == 1;
  const uint32_t last = runsToGrey ? grey : keys.back().color;
  if (std::fabs(keys.back().position - 1) > 1e-10) keys.push_back({1, last});
  // setKeys clears the given count, so the count can only be set afterwards.
  if (gradient.setKeys(std::move(keys)) && runsToGrey) gradient.givenKeys_ = 1;
}

OdDgGradientFill::Key OdDgGradientFillLinkage::getKey(size_t index) const {
  return gradient.getKey(index);
}

void OdDgTransparencyLinkage::fields(OdDgFiler& f) {
  subType(f, 9, 1);
  f.real(transparency);
}

void OdDgInternalMaterialLinkage::fields(OdDgFiler& f) {
  uint16_t type = uint16_t(12 + getMaterialKind()), second = 1;
  f.u16(type);
  f.u16(second);
  // createDgnFillLinkage picks this class for types 12 to 14 alone, which gives kinds 0 to 2.
  materialKind = type - 12;
  f.u64(materialId);
}

void OdDgInternalMaterialLinkage::references(OdDgReferenceVisitor& v) { v.element(materialId); }

void OdDgDisplayStyleLinkage::fields(OdDgFiler& f) {
  uint16_t type = 16;
  f.u16(type);
  f.u16(carried1_);
  f.u32(displayStyleNumber);
  f.u32(carried2_);
}

OdDgAttributeLinkagePtr createDgnFillLinkage(OdByteReader payload) {
  switch (payload.u16()) {
    case 8:
      if (payload.u16() == 1) return odNew<OdDgGradientFillLinkage>();
      return odNew<OdDgFillColorLinkage>();
    case 9:
      return odNew<OdDgTransparencyLinkage>();
    case 12:
    case 13:
    case 14:
      return odNew<OdDgInternalMaterialLinkage>();
    case 16:
      return odNew<OdDgDisplayStyleLinkage>();
    default:
      return nullptr;
  }
}

void OdDgDisplayStyleLinkage::references(OdDgReferenceVisitor& v) {
  if (displayStyleNumber) v.displayStyle(displayStyleNumber);
}
