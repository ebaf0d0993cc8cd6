// The steps of a recorded drawing that set symbology or show text. Their options are known by their
// bits in a word of flags, which tells those that the record holds.
#pragma once

#include <array>

#include "dgn/source/xattributes/cache/OdDgGeometryCacheAction.h"

// Setting a value makes it present.
#define ODDG_CACHE_OPTION(Type, Kind, bit)                          \
  bool has##Kind##Option##bit() const { return flags_ >> bit & 1; } \
  void setHas##Kind##Option##bit(bool has) {                        \
    flags_ = (flags_ & ~(1u << bit)) | uint32_t(has) << bit;        \
  }                                                                 \
  Type get##Kind##Option##bit() const { return option##bit##_; }    \
  void set##Kind##Option##bit(const Type& value) {                  \
    setHas##Kind##Option##bit(true);                                \
    option##bit##_ = value;                                         \
  }                                                                 \
                                                                    \
 private:                                                           \
  Type option##bit##_{};                                            \
                                                                    \
 public:

// Each option has a bit in flags_ and a value beside it. Clearing the bit with its setHas method
// leaves the value as it was, so ask the has method before relying on what the get method returns;
// only decoding resets the values of absent options.
class OdDgSetTraitsDataGeometryCacheAction : public OdDgGeometryCacheAction {
  ODDG_CACHE_ACTION(OdDgSetTraitsDataGeometryCacheAction, 28)
  ODDG_CACHE_OPTION(uint32_t, Trait, 6)
  ODDG_CACHE_OPTION(uint32_t, Trait, 7)
  ODDG_CACHE_OPTION(uint32_t, Trait, 8)
  ODDG_CACHE_OPTION(uint32_t, Trait, 9)
  ODDG_CACHE_OPTION(uint32_t, Trait, 10)
  ODDG_CACHE_OPTION(double, Trait, 11)
  ODDG_CACHE_OPTION(uint32_t, Trait, 12)
  ODDG_CACHE_OPTION(uint64_t, Trait, 13)
  ODDG_CACHE_OPTION(uint32_t, Trait, 14)

 protected:
  void decode(OdDgFiler& f) override;

 private:
  // Bits 6 to 14 belong to the options. Setting option 11 on a new action makes this 0x800. A
  // record holds only 16 bits of it.
  uint32_t flags_ = 0;
};

// The four flags are the lowest bits of the one word v_, so a value of 5 means flags 0 and 2.
class OdDgByLevelDataGeometryCacheAction : public OdDgGeometryCacheActionOf<uint32_t> {
  ODDG_CACHE_ACTION(OdDgByLevelDataGeometryCacheAction, 40)
  ODDG_PLAIN_BIT(ByLevelFlag0, v_, 1u)
  ODDG_PLAIN_BIT(ByLevelFlag1, v_, 2u)
  ODDG_PLAIN_BIT(ByLevelFlag2, v_, 4u)
  ODDG_PLAIN_BIT(ByLevelFlag3, v_, 8u)

 protected:
  // The record has a constant 2 in front of the word.
  void decode(OdDgFiler& f) override;
};

// Fixed fields come with every text, options only with their bits. Bits 13 and 17 have no
// accessors: decoding skips the value of the first and refuses a record that has the second.
class OdDgTextGeometryCacheAction : public OdDgGeometryCacheAction {
  ODDG_CACHE_ACTION(OdDgTextGeometryCacheAction, 37)
  using Orientation = std::array<double, 4>;
  ODDG_PLAIN(OdString, Text, text_)
  ODDG_PLAIN(OdGePoint3d, Position, position_)
  ODDG_PLAIN(Orientation, Orientation, orientation_)
  ODDG_PLAIN(double, TextDoubleA, doubleA_)
  ODDG_PLAIN(double, TextDoubleB, doubleB_)
  ODDG_PLAIN(uint32_t, TextWordA, wordA_)
  ODDG_PLAIN(uint32_t, TextWordB, wordB_)
  ODDG_PLAIN(uint32_t, TextWordC, wordC_)
  ODDG_CACHE_OPTION(uint32_t, Text, 0)
  ODDG_CACHE_OPTION(uint32_t, Text, 1)
  ODDG_CACHE_OPTION(uint32_t, Text, 2)
  ODDG_CACHE_OPTION(double, Text, 3)
  ODDG_CACHE_OPTION(uint32_t, Text, 4)
  ODDG_CACHE_OPTION(uint32_t, Text, 5)
  ODDG_CACHE_OPTION(uint32_t, Text, 6)
  ODDG_CACHE_OPTION(double, Text, 7)
  ODDG_CACHE_OPTION(uint32_t, Text, 8)
  ODDG_CACHE_OPTION(uint32_t, Text, 9)
  ODDG_CACHE_OPTION(uint32_t, Text, 10)
  ODDG_CACHE_OPTION(uint32_t, Text, 11)
  ODDG_CACHE_OPTION(OdGePoint2d, Text, 12)
  ODDG_CACHE_OPTION(double, Text, 14)
  ODDG_CACHE_OPTION(uint32_t, Text, 15)
  ODDG_CACHE_OPTION(double, Text, 16)
  ODDG_CACHE_OPTION(OdGePoint2d, Text, 18)
  ODDG_CACHE_OPTION(uint32_t, Text, 19)

 protected:
  // Decoding replaces the text and the fixed fields as well as the options, so nothing set before
  // remains. If it throws, some of them may have been replaced already.
  void decode(OdDgFiler& f) override;

 private:
  // After decoding it holds no zero characters, so it can be shorter than the size in the record
  // suggests.
  OdString text_;
  OdGePoint3d position_;
  // A new action starts with 0, 0, 0, 1 rather than all zeros; decoding replaces all four numbers.
  Orientation orientation_{0, 0, 0, 1};
  double doubleA_ = 0, doubleB_ = 0;
  // In a record the flags follow the three words and precede the options, which can't be told
  // apart without them.
  uint32_t wordA_ = 0, wordB_ = 0, wordC_ = 0, flags_ = 0;
};

#undef ODDG_CACHE_OPTION
