// What can be known about elements: sets of named values, each with a type. Tags carry such values.
#pragma once

#include <optional>
#include <variant>

#include "dgn/source/tables/OdDgNonDBROCollection.h"
#include "dgn/source/tables/OdDgStoreWords.h"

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

// The definitions that a set hands out are its own: changing them changes the set.
class OdDgTagDefinition : public OdRxObject {
  ODRX_DECLARE(OdDgTagDefinition, OdRxObject)
  explicit OdDgTagDefinition(int type = OdDgTagValue::kLong) : value_(type) {}
  int getType() const { return value_.getType(); }
  uint16_t getId() const { return id_; }
  const OdString& getName() const { return name_; }
  void setName(const OdString& name) { name_ = name; }
  const OdString& getPrompt() const { return prompt_; }
  void setPrompt(const OdString& prompt) { prompt_ = prompt; }
  bool getPropertyBit3ClearFlag() const { return properties_ && !(*properties_ & 8); }

  // What a new tag holds. eInvalidInput for another type than its own.
  OdDgTagValue& defaultValue() { return value_; }
  const OdDgTagValue& defaultValue() const { return value_; }
#define ODDG_TAG_DEFAULT(Type, Name)                    \
  Type get##Name() const { return value_.get<Type>(); } \
  void set##Name(const Type& value) { value_.set(value); }
  ODDG_TAG_DEFAULT(OdString, String)
  ODDG_TAG_DEFAULT(int16_t, Int16)
  ODDG_TAG_DEFAULT(int32_t, Int32)
  ODDG_TAG_DEFAULT(double, Double)
  ODDG_TAG_DEFAULT(OdDgTagValue::Bytes, BinaryData)
#undef ODDG_TAG_DEFAULT
  size_t getBinarySize() const { return value_.get<OdDgTagValue::Bytes>().size(); }

 private:
  friend class OdDgTagDefinitionSet;
  void fields(OdDgFiler& f);
  uint16_t id_ = 0;
  std::optional<uint16_t> properties_;  // of one that was read
  OdString name_, prompt_;
  OdDgTagValue value_;
  std::vector<uint8_t> extraText_{0};  // carried
};
using OdDgTagDefinitionPtr = OdSmartPtr<OdDgTagDefinition>;

class OdDgTagDefinitionDgnStore : public OdRxObject {
  ODRX_DECLARE(OdDgTagDefinitionDgnStore, OdRxObject)
  size_t getDataSize() const { return data_.size(); }
  const std::vector<uint8_t>& getData() const { return data_; }
  void setData(const std::vector<uint8_t>& data);

 private:
  friend class OdDgTagDefinitionSet;
  std::vector<uint8_t> data_;
  bool isChanged_ = false;
};

// In place of tag definitions it may hold one OdDgTagDefinitionDgnStore or OdDgTagDefinitionXml.
class OdDgTagDefinitionSet : public OdDgElement {
  ODDG_ELEMENT(OdDgTagDefinitionSet, OdDgElement, OdDgType::kDgnStoreHeader,
               OdDgKind::kTagDefinitionSet)
  OdDgTagDefinitionSet();

  OdString getName() const { return getStringLinkage(1); }
  void setName(const OdString& name);               // eStringTooLong for more than 32 characters
  uint32_t getKind() const { return words_.kind; }  // see OdDgStoreWords
  size_t getDefinitionsCount() const { return definitions_.size(); }
  OdRxObjectPtr getDefinition(size_t index) const;  // eInvalidIndex
  // Null for one that isn't there.
  OdDgTagDefinitionPtr getDefinitionById(uint16_t id) const;
  OdDgTagDefinitionPtr getDefinitionByName(const OdString& name) const;
  // Raises eInvalidInput for a type that doesn't exist, eDuplicateKey for a name that does, and
  // eNotThatKindOfClass in a set that holds something else.
  OdDgTagDefinitionPtr addDefinition(int type, const OdString& name);

  // --- a record that can't be understood is kept whole. In other sets these do nothing.
  bool isRawDataMode() const { return raw_; }
  void setRawDataMode(bool on);
  size_t getRawDataSize() const { return getRawData().size(); }
  std::vector<uint8_t> getRawData() const { return raw_ ? rawData_ : std::vector<uint8_t>(); }
  void setRawData(const std::vector<uint8_t>& record);
  OdDgElementIteratorPtr createIterator(bool atBeginning = true, bool skipErased = true) const;
  void add(OdDgElement* component);

  int getSpecialSubType() const override;

 protected:
  void fields(OdDgFiler& f) override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;

 private:
  void readDefinitions(OdDgFiler& f);
  void writeDefinitions(OdDgFiler& f);
  OdSmartPtr<OdDgTagDefinitionDgnStore> store() const;  // null in other sets
  template <class Test>
  OdDgTagDefinitionPtr findDefinition(Test isWanted) const;
  uint16_t nextFreeId() const;

  OdDgStoreWords words_{0, OdDgStoreWords::kTags, 3969};
  std::vector<OdRxObjectPtr> definitions_;
  std::vector<uint8_t> rawData_;
  bool raw_ = false;
};

// Tag definition sets, XML schema containers and item type libraries.
class OdDgTagDefinitionSetTable : public OdDgNonDBROCollection<OdDgElement> {
  ODRX_DECLARE(OdDgTagDefinitionSetTable, OdDgElement)
  OdDgTagDefinitionSetTable();
  explicit OdDgTagDefinitionSetTable(OdDgDatabase& database);
  void addChildElement(OdDgElement* child) override { add(child); }
};

// The bytes that another element keeps in such an element; none for others.
std::vector<uint8_t> storedDataOf(const OdDgElement& store);
