/*
 * Fills the actions from their records: the fixed fields first, then those options whose bits are
 * set in the flags. An absent option takes no bytes, so the order of the calls is the layout of
 * the record and must not change.
 */
#include "dgn/source/xattributes/cache/OdDgAttributeCacheActions.h"

// An absent option is reset, so an action that is decoded again keeps no value from the record
// before.
template <class T>
static void option(OdDgFiler& f, uint32_t flags, int bit, T& value) {
  if (!(flags >> bit & 1))
    value = {};
  else if constexpr (std::is_same_v<T, double>)
    f.real(value);
  else if constexpr (std::is_same_v<T, OdGePoint2d>)
    f.point2d(value);
  else
    f.kept(value);
}

void OdDgSetTraitsDataGeometryCacheAction::decode(OdDgFiler& f) {
  // Bits 0 to 5 and 15 have no option here, so a record with one of them is refused before any
  // option is read.
  constexpr uint32_t kUnknown = 0x803F;
  f.u16(flags_);
  if (flags_ & kUnknown) throw OdError(eInvalidInput);
  option(f, flags_, 6, option6_);
  option(f, flags_, 7, option7_);
  option(f, flags_, 8, option8_);
  option(f, flags_, 9, option9_);
  option(f, flags_, 11, option11_);
  option(f, flags_, 12, option12_);
  option(f, flags_, 13, option13_);
  // Option 10 lies behind 13, out of the order of the bits: with flags 0x0C00 the real number of
  // option 11 comes first, then the word of option 10.
  option(f, flags_, 10, option10_);
  option(f, flags_, 14, option14_);
}

void OdDgByLevelDataGeometryCacheAction::decode(OdDgFiler& f) {
  f.constant<uint32_t>(2);
  f.u32(v_);
}

void OdDgTextGeometryCacheAction::decode(OdDgFiler& f) {
  constexpr uint32_t kUnknown = 1 << 17;
  text_.clear();
  f.constant<uint8_t>(1);
  const uint32_t textStart = f.in().u32(), textSize = f.in().u32();
  f.point3d(position_);
  for (double& part : orientation_) f.real(part);
  f.real(doubleA_);
  f.real(doubleB_);
  for (uint32_t* word : {&wordA_, &wordB_, &wordC_, &flags_}) f.u32(*word);
  // This one is read only to get past it, so that the options behind it are found; its value is
  // dropped.
  uint8_t option13 = 0;
  option(f, flags_, 0, option0_);
  option(f, flags_, 1, option1_);
  option(f, flags_, 2, option2_);
  option(f, flags_, 3, option3_);
  option(f, flags_, 4, option4_);
  option(f, flags_, 5, option5_);
  option(f, flags_, 6, option6_);
  option(f, flags_, 7, option7_);
  option(f, flags_, 8, option8_);
  option(f, flags_, 9, option9_);
  option(f, flags_, 10, option10_);
  option(f, flags_, 11, option11_);
  option(f, flags_, 12, option12_);
  option(f, flags_, 13, option13);
  option(f, flags_, 14, option14_);
  option(f, flags_, 15, option15_);
  option(f, flags_, 16, option16_);
  option(f, flags_, 18, option18_);
  option(f, flags_, 19, option19_);
  // The text lies at a place of its own, given by the start and size read above. An odd size is
  // rounded down, 7 bytes giving 3 units, and zero units are left out.
  for (OdByteReader units = f.in().slice(textStart, textSize & ~1u); !units.atEnd();)
    if (const uint16_t unit = units.u16()) text_ += QChar(unit);
  if (flags_ & kUnknown) throw OdError(eInvalidInput);
}
