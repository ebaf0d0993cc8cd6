// A plain value as an object, the way values cross property dictionaries.
#pragma once

#include <variant>

#include "kit/runtime/OdArray.h"
#include "kit/runtime/OdRxObject.h"

class OdRxVariant : public OdRxObject {
  ODRX_DECLARE(OdRxVariant, OdRxObject)
  enum Kind { kVoid, kString, kBool, kInt8, kInt16, kInt32, kDouble, kStringArray };

  OdRxVariant() = default;
  template <class T>
  explicit OdRxVariant(const T& value) : value_(value) {}

  Kind kind() const { return Kind(value_.index()); }

  // The value as T. An integer also takes a bool and smaller integers; any other kind raises
  // OdError_InvalidVariantType.
  template <class T>
  T get() const {
    if (const T* own = std::get_if<T>(&value_)) return *own;
    if constexpr (std::is_integral_v<T> && !std::is_same_v<T, bool>) return T(integer(sizeof(T)));
    throw OdError_InvalidVariantType();
  }

 private:
  int32_t integer(size_t maxSize) const;
  std::variant<std::monostate, OdString, bool, int8_t, int16_t, int32_t, double, OdArray<OdString>>
      value_;
};
