// Getters and setters of what is no element, such as a linkage or an XAttribute, one line each:
//
//   ODDG_PLAIN(double, Azimuth, azimuth_)    // getAzimuth, setAzimuth
//   ODDG_PLAIN_BIT(Locked, flags_, 0x4)      // getLocked, setLocked
#pragma once

#define ODDG_PLAIN(Type, Name, member)      \
  Type get##Name() const { return member; } \
  void set##Name(const Type& value) { member = value; }

#define ODDG_PLAIN_BIT(Name, member, mask)                                  \
  bool get##Name() const { return (member) & (mask); }                      \
  void set##Name(bool on) {                                                 \
    member = decltype(member)(on ? (member) | (mask) : (member) & ~(mask)); \
  }
