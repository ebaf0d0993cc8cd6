// The records in which tables are stored. Each is an instance of a class of a schema, and the
// design says in a prototype element where the properties of each class lie:
//
//    0  schema index, class index, 0xECDA, 1     (16 bits each)
//    8  the schema's version                     (two words)
//   16  0, 0, 0, 5 and one more byte
//   21  a bit for each property that has no value; what stands in its place is rubbish
//       the values, without padding; offsets count from byte 21
//       for each string where it begins, and where the last one ends; the strings
#pragma once

#include <memory>
#include <optional>
#include <variant>
#include <vector>

#include "dgn/source/elements/OdDgPlainAccessors.h"
#include "dgn/source/io/OdDgFiler.h"
#include "kit/runtime/OdRxObject.h"

class OdDgTableElementSchema : public OdRxObject {
  ODRX_DECLARE(OdDgTableElementSchema, OdRxObject)
  enum Type : uint32_t {
    kTableData,
    kCellData,
    kColumnData,
    kEdgeRun,
    kFill,
    kMergeData,
    kRowData,
    kSymbology,
    kPrototypeDescription,
    kPrototypeItem,
    kPrototypeHeader,
    kTextSnippet,
    kProxy
  };
  static constexpr uint16_t kSignature = 0xECDA;
  static constexpr uint64_t kHeaderSize = 21;

  virtual uint32_t getSchemaType() const = 0;
  uint32_t getSchemaWord1() const { return word1_; }
  uint32_t getSchemaWord2() const { return word2_; }
  virtual void setSchemaWord1(uint32_t word) { word1_ = word; }
  virtual void setSchemaWord2(uint32_t word) { word2_ = word; }
  virtual std::vector<uint8_t> writeToBinary() = 0;
  virtual void readFromBinary(OdByteReader record) = 0;  // eEndOfFile for one that is too short

 protected:
  uint16_t schemaIndex_ = 1;
  uint32_t word1_ = 2, word2_ = 5;
};
using OdDgTableElementSchemaPtr = OdSmartPtr<OdDgTableElementSchema>;

// Of another schema, or of a class that isn't known. Any bytes will do.
class OdDgProxyTableElementSchema : public OdDgTableElementSchema {
  ODRX_DECLARE(OdDgProxyTableElementSchema, OdDgTableElementSchema)
  uint32_t getSchemaType() const override { return type_; }
  void setSchemaType(uint32_t type) { type_ = type; }
  ODDG_PLAIN(std::vector<uint8_t>, RawBytes, bytes_)
  std::vector<uint8_t> writeToBinary() override { return bytes_; }
  void readFromBinary(OdByteReader record) override;

 private:
  uint32_t type_ = 0;
  std::vector<uint8_t> bytes_;
};

// A class of the tables' schema as one design has it.
struct OdDgSchemaClassLayout {
  enum ValueType : uint32_t { kBoolean = 2, kDouble = 4, kInteger = 5, kPoint = 8, kString = 9 };
  struct Property {
    OdString name;
    uint32_t type = kInteger;
    uint32_t offset = 0;
    uint64_t nullMask = 0;
    uint32_t size() const;  // in the part of fixed length
  };
  OdString name;
  uint16_t index = 0;
  std::vector<Property> properties;
};
using OdDgSchemaClassLayoutPtr = std::shared_ptr<const OdDgSchemaClassLayout>;

// What the eight records of tables share. Their properties are found by name in the layout; one
// that the layout lacks has no value. Properties that are unknown here keep their bytes.
class OdDgTablePropertySchema : public OdDgTableElementSchema {
  ODRX_DECLARE(OdDgTablePropertySchema, OdDgTableElementSchema)
  using Value = std::variant<bool, uint32_t, double, OdGePoint3d, QByteArray>;
  struct Definition {
    struct Property {
      const char* name;
      Value usual;  // of a new record, and of one that is read without a value
    };
    // The last ones are those that only later versions of the schema have.
    Definition(Type type, const char* name, std::vector<Property> properties, size_t laterOnes);
    Type type;
    std::vector<Property> properties;
    OdDgSchemaClassLayoutPtr layout;  // of new prototypes, and where there is none
  };

  static constexpr size_t kLaterProperties = 0;

  uint32_t getSchemaType() const override { return definition_.type; }
  std::vector<uint8_t> writeToBinary() override;
  void readFromBinary(OdByteReader record) override;
  const OdDgSchemaClassLayoutPtr& getLayout() const { return layout_; }
  void setLayout(const OdDgSchemaClassLayoutPtr& layout);

  bool isUnset(int property) const { return unset_ >> property & 1; }
  void setUnset(int property, bool unset);
  bool hasValueWithoutPlace() const;  // after writing: the layout lacks a property that it needed

 protected:
  explicit OdDgTablePropertySchema(const Definition& definition);
  template <class T>
  const T& value(int property) const {
    return std::get<T>(values_[size_t(property)]);
  }
  void setValue(int property, const Value& value) { values_[size_t(property)] = value; }
  void unsetWhenUsual(std::initializer_list<int> properties);

  virtual void beforeWriting() {}
  virtual void afterReading() {}
  virtual bool mayBeCutOff(int property) const { return false; }
  virtual bool keepsValueWhenUnset(int property) const { return false; }

  uint8_t lastHeaderByte_ = 0;

 private:
  const OdDgSchemaClassLayout::Property* placeOf(size_t property) const;
  std::vector<uint8_t> blankRecord() const;
  void writeString(const OdDgSchemaClassLayout::Property& place, const QByteArray& text,
                   OdByteWriter& record) const;

  const Definition& definition_;
  OdDgSchemaClassLayoutPtr layout_;
  std::vector<Value> values_;
  uint64_t unset_ = 0;
  std::vector<uint8_t> source_;  // what it was read from, while it has that layout
};
