// The values of items, and the defaults of their properties. A value has one type at a time; asked
// for another, it answers zero or nothing.
#pragma once

#include "dgn/source/xattributes/OdDgBinXMLData.h"

#define ODDG_TYPED_VALUE(Type, Name)                      \
  Type get##Name() const {                                \
    const Type* const value = std::get_if<Type>(&value_); \
    return value ? *value : Type();                       \
  }                                                       \
  void set##Name(const Type& value) { value_ = decltype(value_)(std::in_place_type<Type>, value); }

class OdDgItemTypePropertyValue {
 public:
  enum Type : uint32_t { kNone, kString, kDouble, kInt32, kBool, kDateTime, kPoint3d };
  Type getType() const { return Type(value_.index()); }
  ODDG_TYPED_VALUE(OdString, String)
  ODDG_TYPED_VALUE(double, Double)
  ODDG_TYPED_VALUE(int32_t, Int32)
  ODDG_TYPED_VALUE(bool, Bool)
  ODDG_TYPED_VALUE(OdTimeStamp, DateTime)
  ODDG_TYPED_VALUE(OdGePoint3d, Point3d)

  // As a schema writes it.
  OdString toExpression() const;
  static OdDgItemTypePropertyValue fromExpression(const OdString& expression, uint32_t type);

 private:
  std::variant<std::monostate, OdString, double, int32_t, bool, OdTimeStamp, OdGePoint3d> value_;
};

class OdDgItemTypePropertyInstance;
using OdDgItemTypeMembers = std::vector<OdDgItemTypePropertyInstance>;

// Structured values of one type, which has the name. Files leave out members without a value.
class OdDgItemTypeComplexPropertyArrayInstance {
 public:
  ODDG_PLAIN(OdString, Name, name_)
  size_t getEntryCount() const { return entries_.size(); }
  OdDgItemTypeMembers getEntry(size_t index) const;  // empty beyond the end
  void addEntry(const OdDgItemTypeMembers& entry);

 private:
  friend class OdDgItemTypePropertyInstance;
  OdString name_;
  std::vector<OdDgItemTypeMembers> entries_;
  std::vector<OdDgBinXMLItemPtr> besideEntries_;  // carried
};

class OdDgItemTypePropertyInstanceValue {
 public:
  enum Type : uint32_t {
    kEmpty,
    kBool,
    kBoolArray,
    kByte,
    kByteArray,
    kShort,
    kShortArray,
    kInt32,
    kInt32Array,
    kInt64,
    kInt64Array,
    kDouble,
    kDoubleArray,
    kString,
    kStringArray,
    kPoint3d,
    kPoint3dArray,
    kDateTime,
    kDateTimeArray,
    kComplexProperty,
    kComplexPropertyArray
  };
  using ComplexArray = OdDgItemTypeComplexPropertyArrayInstance;
  OdDgItemTypePropertyInstanceValue();
  explicit OdDgItemTypePropertyInstanceValue(const OdDgItemTypeMembers& members);
  explicit OdDgItemTypePropertyInstanceValue(const ComplexArray& entries);

  Type getType() const { return Type(value_.index()); }
#define ODDG_WITH_ARRAY(Type, Name) \
  ODDG_TYPED_VALUE(Type, Name)      \
  ODDG_TYPED_VALUE(std::vector<Type>, Name##Array)
  ODDG_WITH_ARRAY(bool, Bool)
  ODDG_WITH_ARRAY(uint8_t, Byte)
  ODDG_WITH_ARRAY(int16_t, Short)
  ODDG_WITH_ARRAY(int32_t, Int32)
  ODDG_WITH_ARRAY(int64_t, Int64)
  ODDG_WITH_ARRAY(double, Double)
  ODDG_WITH_ARRAY(OdString, String)
  ODDG_WITH_ARRAY(OdGePoint3d, Point3d)
  ODDG_WITH_ARRAY(OdTimeStamp, DateTime)
#undef ODDG_WITH_ARRAY
  ODDG_TYPED_VALUE(OdDgItemTypeMembers, ComplexProperty)
  ODDG_TYPED_VALUE(ComplexArray, ComplexPropertyArray)

 private:
  friend OdDgItemTypePropertyInstanceValue propertyValueFromVariant(const OdDgBECXMLVariant&);
  friend OdDgBECXMLVariant propertyValueToVariant(const OdDgItemTypePropertyInstanceValue&);
  std::variant<std::monostate, bool, std::vector<bool>, uint8_t, std::vector<uint8_t>, int16_t,
               std::vector<int16_t>, int32_t, std::vector<int32_t>, int64_t, std::vector<int64_t>,
               double, std::vector<double>, OdString, std::vector<OdString>, OdGePoint3d,
               std::vector<OdGePoint3d>, OdTimeStamp, std::vector<OdTimeStamp>, OdDgItemTypeMembers,
               ComplexArray>
      value_;
};

// Files hold truth values as the small numbers 0 and 1. Colours give an empty value; empty and
// structured values give an empty text.
OdDgItemTypePropertyInstanceValue propertyValueFromVariant(const OdDgBECXMLVariant& variant);
OdDgBECXMLVariant propertyValueToVariant(const OdDgItemTypePropertyInstanceValue& value);

class OdDgItemTypePropertyInstance {
 public:
  using Value = OdDgItemTypePropertyInstanceValue;
  OdDgItemTypePropertyInstance() = default;
  OdDgItemTypePropertyInstance(const OdString& name, const Value& value)
      : name_(name), value_(value) {}
  ODDG_PLAIN(OdString, Name, name_)  // as the item type has it
  const Value& getValue() const { return value_; }
  void setValue(const Value& value) { *this = {name_, value}; }

  // One that keeps its value is written as it was read.
  static OdDgItemTypeMembers readMembers(const OdDgBinXMLNode& from);
  static void writeMembers(const OdDgItemTypeMembers& members, OdDgBinXMLNode& to);

 private:
  static Value readStructure(const OdDgBinXMLNode& from);
  OdDgBinXMLItemPtr write() const;
  OdString name_;
  Value value_;
  std::shared_ptr<const OdDgBinXMLItem> asRead_;
};

#undef ODDG_TYPED_VALUE
