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

// Of an OdDgValueList: getNameCount, getName, setName, addName, removeName.
#define ODDG_PLAIN_LIST(Type, Name, list)                                       \
  size_t get##Name##Count() const { return list.size(); }                       \
  Type get##Name(size_t index) const { return list.getAt(index); }              \
  void set##Name(size_t index, const Type& value) { list.setAt(index, value); } \
  void add##Name(const Type& value) { list.push_back(value); }                  \
  void remove##Name(size_t index) { list.removeAt(index); }

// The same as linkages call them: getNameCount, getItem, setItem, removeItem, appendName.
#define ODDG_LINKAGE_LIST(Type, Name, Item, list)                                  \
  const std::vector<Type>& list() const { return list##_; }                        \
  size_t get##Name##Count() const { return list##_.size(); }                       \
  Type get##Item(size_t index) const { return list##_.getAt(index); }              \
  void set##Item(size_t index, const Type& value) { list##_.setAt(index, value); } \
  void remove##Item(size_t index) { list##_.removeAt(index); }                     \
  void append##Name(const Type& value) { list##_.push_back(value); }
