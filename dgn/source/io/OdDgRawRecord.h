// A record of fixed size whose fields are reached by their place in it. Those that mean nothing to
// us are carried along.
#pragma once

#include <initializer_list>

#include "kit/geometry/OdGeValues.h"
#include "kit/runtime/OdBytes.h"

class OdDgRawRecord {
 public:
  explicit OdDgRawRecord(size_t size) : bytes(size) {}
  std::vector<uint8_t> bytes;

  // Zero beyond the end, and for doubles that are tiny, infinite or undefined.
  template <class T>
  T get(size_t at) const {
    T v{};
    if (at <= bytes.size() && sizeof v <= bytes.size() - at)
      std::memcpy(&v, bytes.data() + at, sizeof v);
    if constexpr (std::is_same_v<T, double>)
      if (!std::isnormal(v)) v = 0;
    return v;
  }
  template <class T>
  void set(size_t at, T v) {
    if (at <= bytes.size() && sizeof v <= bytes.size() - at)
      std::memcpy(bytes.data() + at, &v, sizeof v);
  }
  template <class T>
  struct Value {
    size_t at;
    T value;
  };
  template <class T>
  void setAll(std::initializer_list<Value<T>> values) {
    for (const Value<T>& v : values) set(v.at, v.value);
  }

  bool bit(size_t at, int number) const { return get<uint32_t>(at) >> number & 1; }
  void setBit(size_t at, int number, bool on) {
    const uint32_t mask = 1u << number;
    set(at, on ? get<uint32_t>(at) | mask : get<uint32_t>(at) & ~mask);
  }

  OdGePoint3d point(size_t at) const {
    return {get<double>(at), get<double>(at + 8), get<double>(at + 16)};
  }
  void setPoint(size_t at, const OdGePoint3d& p) {
    setAll<double>({{at, p.x}, {at + 8, p.y}, {at + 16, p.z}});
  }
};
