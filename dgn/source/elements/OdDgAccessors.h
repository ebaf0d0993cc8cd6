// Getters and setters of an element, one line each:
//
//   ODDG_VALUE(double, TextHeight, height_)       // getTextHeight, setTextHeight
//   ODDG_FLAG(IsFrozen, flags_, 0x4000)           // getIsFrozenFlag, setIsFrozenFlag
//   ODDG_BIT(OptionBit3, flags_, 0x8)             // getOptionBit3, setOptionBit3
//   ODDG_FLAG_INVERTED(ShowTags, flags_, 0x1000)  // true when the bit is clear
#pragma once

// The setter calls prepareWrite() before it touches the member, so if that throws, the value stays
// as it was. The cast brings the value to the member's own type: when Type is wider than the
// member, the getter may return less than was set.
#define ODDG_VALUE(Type, Name, member)      \
  Type get##Name() const { return member; } \
  void set##Name(const Type& value) {       \
    prepareWrite();                         \
    member = decltype(member)(value);       \
  }

// The getter and the setter both compare with whenSet, so one body serves both senses. With mask
// 0x1000 and whenSet false, setting true clears the bit, and the getter answers true while it is
// clear. With several bits in the mask, one that is set is enough to count as set, while the
// setter changes them all.
#define ODDG_BIT_AS(Name, member, mask, whenSet)                                         \
  bool get##Name() const { return bool((member) & (mask)) == (whenSet); }                \
  void set##Name(bool on) {                                                              \
    prepareWrite();                                                                      \
    member = decltype(member)(on == (whenSet) ? (member) | (mask) : (member) & ~(mask)); \
  }
#define ODDG_BIT(Name, member, mask) ODDG_BIT_AS(Name, member, mask, true)
// Adds Flag to the name before passing it on, so that the getter of IsFrozen becomes
// getIsFrozenFlag.
#define ODDG_FLAG_AS(Name, member, mask, whenSet) ODDG_BIT_AS(Name##Flag, member, mask, whenSet)
#define ODDG_FLAG(Name, member, mask) ODDG_FLAG_AS(Name, member, mask, true)
#define ODDG_FLAG_INVERTED(Name, member, mask) ODDG_FLAG_AS(Name, member, mask, false)

// Of a value at its place in an OdDgRawRecord.
#define ODDG_RECORD_VALUE(Type, Name, record, at)         \
  Type get##Name() const { return record.get<Type>(at); } \
  void set##Name(Type value) {                            \
    prepareWrite();                                       \
    record.set<Type>(at, value);                          \
  }
#define ODDG_RECORD_POINT(Name, record, at)                  \
  OdGePoint3d get##Name() const { return record.point(at); } \
  void set##Name(const OdGePoint3d& value) {                 \
    prepareWrite();                                          \
    record.setPoint(at, value);                              \
  }
// Takes the number of a bit, where ODDG_BIT takes a mask.
#define ODDG_RECORD_BIT(Name, record, at, number)                 \
  bool get##Name##Flag() const { return record.bit(at, number); } \
  void set##Name##Flag(bool on) {                                 \
    prepareWrite();                                               \
    record.setBit(at, number, on);                                \
  }
