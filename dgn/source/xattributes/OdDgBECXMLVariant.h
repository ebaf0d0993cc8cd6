// The value of a leaf of binary XML: nothing, one typed value, or an array of them.
//
//   const OdDgBECXMLVariant width = 2.5;
//   if (const double* value = width.get<double>()) ...
#pragma once

#include <cstdint>
#include <variant>
#include <vector>

#include "kit/geometry/OdGeValues.h"
#include "kit/runtime/OdString.h"
#include "kit/runtime/OdTimeStamp.h"

struct OdDgBECXMLColor {
  // Which of the members count.
  enum Flag : uint16_t {
    kRgb = 0x1,
    kIndex = 0x2,
    kSpecialCode = 0x4,
    kName = 0x8,
    kFirstWord = 0x10,
    kSecondWord = 0x20,
    kTrailingBytes = 0x40,
    kNamed = kRgb | kIndex | kName | kFirstWord | kSecondWord
  };
  uint16_t flags = 0;
  uint32_t rgb = 0;  // 0x00BBGGRR
  uint32_t index = 0;
  uint8_t specialCode = 0;
  OdString name;
  uint32_t firstWord = 0, secondWord = 0;
  std::vector<uint8_t> trailingBytes;
  // Programs keep other bytes under this type too. They are written while the members agree.
  std::vector<uint8_t> asRead;
};

class OdDgBECXMLVariant {
 public:
  // A number below 240, which files hold without a type.
  struct SmallValue {
    uint8_t value = 0;
  };
  // In the order of the kinds.
  using Value = std::variant<std::monostate, bool, uint8_t, SmallValue, int16_t, int32_t, int64_t,
                             double, OdString, OdDgBECXMLColor, OdGePoint3d, OdTimeStamp,
                             std::vector<OdString>, std::vector<bool>, std::vector<uint8_t>,
                             std::vector<int16_t>, std::vector<int32_t>, std::vector<int64_t>,
                             std::vector<double>, std::vector<OdTimeStamp>,
                             std::vector<OdGePoint3d>, std::vector<OdDgBECXMLColor>>;
  enum Kind : uint32_t {
    kNone = 0,
    kBoolean = 0x1,
    kByte = 0x2,
    kSmallValue = 0x4,
    kInt16 = 0x8,
    kInt32 = 0x10,
    kInt64 = 0x20,
    kDouble = 0x40,
    kString = 0x80,
    kColor = 0x100,
    kPoint = 0x200,
    kDateTime = 0x400,
    kStringArray = 0x800,
    kBooleanArray = 0x1000,
    kByteArray = 0x2000,
    kInt16Array = 0x4000,
    kInt32Array = 0x8000,
    kInt64Array = 0x10000,
    kDoubleArray = 0x20000,
    kDateTimeArray = 0x40000,
    kPointArray = 0x80000,
    kColorArray = 0x100000
  };

  OdDgBECXMLVariant() = default;
  // Of exactly one of the types above.
  template <class T>
  OdDgBECXMLVariant(T value) : value_(std::in_place_type<T>, std::move(value)) {}

  Kind getKind() const { return Kind(1u << value_.index() >> 1); }
  bool isEmpty() const { return getKind() == kNone; }
  const Value& getValue() const { return value_; }
  template <class T>
  const T* get() const {  // null for a value of another type
    return std::get_if<T>(&value_);
  }

 private:
  Value value_;
};

// Dates of binary XML and of schemas count steps of 100 nanoseconds from 1 January of the year 1.
// eOutOfRange for one beyond the year 30798; a date before the first gives 0.
OdTimeStamp odDgDateFromTicks(uint64_t ticks);
uint64_t odDgTicksFromDate(const OdTimeStamp& date);
