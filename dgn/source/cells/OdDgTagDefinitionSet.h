// What can be known about elements: sets of named values, each with a type. Tags carry such values.
#pragma once

#include <deque>
#include <variant>

#include "dgn/source/tables/OdDgNonDBROCollection.h"

// Reading a value as another type than its own raises eInvalidInput.
class OdDgTagValue {
 public:
  enum Type { kString = 1, kShort = 2, kLong = 3, kDouble = 4, kBinary = 5 };
  using Bytes = std::vector<uint8_t>;

  explicit OdDgTagValue(
      int type = kLong);  // an empty one; eInvalidInput for a type that doesn't exist
  int getType() const { return int(value_.index()) + 1; }
  template <class T>
  const T& get() const {
    if (!std::holds_alternative<T>(value_)) throw OdError(eInvalidInput);
    return std::get<T>(value_);
  }
  template <class T>
  void set(const T& value) {
    (void)get<T>();
    value_ = value;
  }
  OdString toString() const;  // empty for bytes

  // In files the number of bytes stands apart from them.
  uint16_t size() const;  // raises eStringTooLong for too long a value
  void fields(OdDgFiler& f, uint64_t size);

 private:
  std::variant<OdString, int16_t, int32_t, double, Bytes> value_;
};

class OdDgTagDefinition {
 public:
  explicit OdDgTagDefinition(int type = OdDgTagValue::kLong) : defaultValue(type) {}
  int getType() const { return defaultValue.getType(); }
  uint16_t getId() const { return id_; }
  const OdString& getName() const { return name_; }
  OdString prompt;
  OdDgTagValue defaultValue;

 private:
  friend class OdDgTagDefinitionSet;
  void fields(OdDgFiler& f);
  uint16_t id_ = 0, properties_ = 0;
  OdString name_;
  std::vector<uint8_t> extraText_{0};  // carried
};

// Elements of this kind may hold something else instead of definitions, which is kept as it is.
class OdDgTagDefinitionSet : public OdDgElement {
  ODDG_ELEMENT(OdDgTagDefinitionSet, OdDgElement, OdDgType::kDgnStoreHeader,
               OdDgKind::kTagDefinitionSet)
  OdDgTagDefinitionSet();

  OdString getName() const { return getStringLinkage(1); }
  void setName(const OdString& name);  // eStringTooLong for more than 32 characters
  const std::deque<OdDgTagDefinition>& definitions() const { return definitions_; }
  // Null for one that isn't there.
  const OdDgTagDefinition* getDefinitionById(uint16_t id) const;
  const OdDgTagDefinition* getDefinitionByName(const OdString& name) const;
  // Raises eInvalidInput for a type that doesn't exist and 27 for a name that does. What comes back
  // is the set's own and stays good for as long as the set.
  OdDgTagDefinition& addDefinition(int type, const OdString& name);

  enum Kind : uint32_t { kTags = 0x74536574, kStore = 0x64537472, kXml = 0x584D4C66 };
  uint32_t getKind() const { return kind_; }
  const std::vector<uint8_t>& getData() const { return data_; }  // of the other kinds
  // A record that can't be understood is kept whole, and so is what somebody puts in its place.
  bool isRawDataMode() const { return raw_; }
  void setRawData(const std::vector<uint8_t>& record);
  int getSpecialSubType() const override;

 protected:
  void fields(OdDgFiler& f) override;

 private:
  void readDefinitions(OdDgFiler& f);
  uint16_t nextFreeId() const;

  uint32_t word_ = 0, kind_ = kTags, secondWord_ = 3969;
  std::deque<OdDgTagDefinition> definitions_;
  std::vector<uint8_t> data_;
  bool raw_ = false;  // data_ is the whole record, which can't be understood
};

class OdDgTagDefinitionSetTable : public OdDgNonDBROCollection<OdDgTagDefinitionSet> {
  ODDG_COLLECTION(OdDgTagDefinitionSetTable)
};

// The bytes that another element keeps in such an element; none for others.
std::vector<uint8_t> storedDataOf(const OdDgElement& store);
