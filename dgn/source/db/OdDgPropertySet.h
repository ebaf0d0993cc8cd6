// A set of numbered properties, as compound files tell about themselves in streams of their own.
#pragma once

#include <QDateTime>
#include <map>
#include <variant>

#include "kit/runtime/OdBytes.h"
#include "kit/runtime/OdRxObject.h"
#include "kit/runtime/OdString.h"

class OdDgPropertyValue : public OdRxObject {
  ODRX_DECLARE(OdDgPropertyValue, OdRxObject)
  // What files have for it; values of other types are carried as bytes.
  enum Type : uint16_t {
    kInt16 = 2,
    kInt32 = 3,
    kFloat = 4,
    kDouble = 5,
    kBool = 11,
    kUInt16 = 18,
    kUInt32 = 19,
    kInt64 = 20,
    kUInt64 = 21,
    kNarrowString = 30,
    kString = 31,
    kFileTime = 64,
    kBlob = 71
  };
  using Value = std::variant<int64_t, double, OdString, std::vector<uint8_t>>;
  OdDgPropertyValue(uint16_t type = kInt32, Value value = {})
      : type_(type), value_(std::move(value)) {}
  uint32_t getId() const { return id_; }  // that the set has given it
  void setId(uint32_t id) { id_ = id; }
  uint16_t getType() const { return type_; }
  void setType(uint16_t type) { type_ = type; }
  const Value& value() const { return value_; }
  void setValue(Value value) { value_ = std::move(value); }

  bool operator==(const OdDgPropertyValue& o) const {
    return type_ == o.type_ && value_ == o.value_;
  }

 private:
  uint32_t id_ = 0;
  uint16_t type_;
  Value value_;
};

class OdDgPropertySet : public OdRxObject {
 public:
  using Format = uint32_t[4];  // which kind of set it is
  struct Named {
    OdString name;
    OdDgPropertyValue value;
  };

  const OdDgPropertyValue* getProperty(uint32_t id) const;  // null when there is none
  bool isModified() const { return modified_; }             // by a setter

 protected:
  // Adds to what is there. A stream of another kind, or without the set, changes nothing.
  void read(OdByteReader stream, const Format& format);
  // The properties that have a name instead of a number.
  static std::vector<Named> readNamed(OdByteReader stream, const Format& format);
  std::vector<uint8_t> write(const Format& format) const;
  std::vector<uint8_t> write(const Format& format, const Format& namedFormat,
                             const std::vector<Named>& named) const;

  void store(uint32_t id, const OdDgPropertyValue& value);
  void remove(uint32_t id);
  OdString text(uint32_t id) const;  // empty for one that is no text
  void setText(uint32_t id, const OdString& text) { store(id, {OdDgPropertyValue::kString, text}); }
  QDateTime time(uint32_t id) const;  // in whole seconds; invalid when it isn't told
  void setTime(uint32_t id, const QDateTime& time);
  int64_t number(uint32_t id, bool wide) const;  // of 64 bits or less; 0 for one of another type

  bool modified_ = false;

 private:
  using Values = std::map<uint32_t, OdDgPropertyValue>;
  Values values_;
};
