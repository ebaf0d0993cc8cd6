// A prototype element describes its schema in XAttributes, one for each class and property.
#pragma once

#include <array>

#include "dgn/source/xattributes/OdDgXAttribute.h"

// What an XAttribute describes. readItem and writeItem both lead to fields, so a subclass states
// its layout once.
class OdDgSchemaDescriptionItem : public OdRxObject {
  ODRX_DECLARE(OdDgSchemaDescriptionItem, OdRxObject)
  enum Type { kUnrecognised = 0, kTableDescription = 1, kSixStrings = 2 };
  virtual Type getItemType() const = 0;
  virtual uint32_t getItemCode() const = 0;  // as stored
  void readItem(OdByteReader bytes);         // eEndOfFile
  void writeItem(OdByteWriter& bytes);

 protected:
  virtual void fields(OdDgFiler& f) = 0;
};
using OdDgSchemaDescriptionItemPtr = OdSmartPtr<OdDgSchemaDescriptionItem>;
// Takes a Type and not a stored code. The two differ: six strings have type 2 and code 3, a table
// description has type 1 and code 0.
OdDgSchemaDescriptionItemPtr createSchemaDescriptionItem(int itemType);

// A class, or a property with its place in the records (see OdDgSchemaClassLayout). One of another
// kind keeps its bytes.
class OdDgTableSchemaDescriptionItem : public OdDgSchemaDescriptionItem {
  ODRX_DECLARE(OdDgTableSchemaDescriptionItem, OdDgSchemaDescriptionItem)
  static constexpr uint32_t kCode = 0;
  // The kind is the first field of the item and decides the layout of the rest.
  enum Kind : uint32_t { kProperty = 1, kClass = 2, kFurtherProperty = 4 };
  Type getItemType() const override { return kTableDescription; }
  uint32_t getItemCode() const override { return kCode; }
  ODDG_PLAIN(uint32_t, ItemKind, kind_)
  bool isProperty() const { return kind_ == kProperty || kind_ == kFurtherProperty; }
  ODDG_PLAIN(uint32_t, ValueType, valueType_)
  ODDG_PLAIN(uint32_t, ByteOffset, byteOffset_)
  uint64_t getNullMask() const;
  void setNullMask(uint64_t mask);  // of one with bits in both halves the upper half
  ODDG_PLAIN(OdString, Name, name_)
  ODDG_PLAIN(bool, RawFlag, isRaw_)
  ODDG_PLAIN(std::vector<uint8_t>, RawBytes, raw_)

 protected:
  void fields(OdDgFiler& f) override;

 private:
  // A bit of maskFlags_: nullMask_ then holds bits 32 to 63 of the mask.
  static constexpr uint32_t kInUpperHalf = 4;
  // Offsets count 8 bytes before the item, as with the six strings. The fields up to the name take
  // 36 more, for a class as for a property.
  static constexpr uint32_t kNameStart = 44;
  void classFields(OdDgFiler& f);
  void propertyFields(OdDgFiler& f);

  uint32_t kind_ = kClass;
  // Stored for a class only, between the kind and the offsets of the name.
  std::array<uint8_t, 24> classBlock_ = {0, 0,   0, 0,   0, 0,   0, 0, 'T',
                                         0, 'y', 0, 'p', 0, 'e', 0, 46};
  // These and the members down to the name are stored for properties only; a class is written
  // without its name.
  uint32_t valueType_ = 5, byteOffset_ = 4;
  uint32_t maskFlags_ = 0, nullMask_ = 1;
  uint64_t reserved_ = 0;
  uint32_t nameOffset_ = kNameStart;
  OdString name_;
  bool isRaw_ = false;
  // All that follows the kind, when that is neither a class nor a property.
  std::vector<uint8_t> raw_;
};

// A value and six strings. The first four strings have accessors; the last two are only carried
// from reading to writing.
class OdDgCellParamSchemaDescriptionItem : public OdDgSchemaDescriptionItem {
  ODRX_DECLARE(OdDgCellParamSchemaDescriptionItem, OdDgSchemaDescriptionItem)
  static constexpr uint32_t kCode = 3;
  Type getItemType() const override { return kSixStrings; }
  uint32_t getItemCode() const override { return kCode; }
  ODDG_PLAIN(uint32_t, Value, value_)
  ODDG_PLAIN(OdString, FirstString, strings_[0])
  ODDG_PLAIN(OdString, SecondString, strings_[1])
  ODDG_PLAIN(OdString, ThirdString, strings_[2])
  ODDG_PLAIN(OdString, FourthString, strings_[3])

 protected:
  void fields(OdDgFiler& f) override;

 private:
  // The value and six offsets of 4 bytes each make 28, and the 8 before the item make 36.
  static constexpr uint64_t kStringsStart = 36;  // 8 bytes of it stand before the item
  uint32_t value_ = 0x01000800;
  std::array<OdString, 6> strings_;
};

// An item whose code has no class of its own. Code and bytes are kept as read, so that writing
// gives them back.
class OdDgProxySchemaDescriptionItem : public OdDgSchemaDescriptionItem {
  ODRX_DECLARE(OdDgProxySchemaDescriptionItem, OdDgSchemaDescriptionItem)
  Type getItemType() const override { return kUnrecognised; }
  uint32_t getItemCode() const override { return code_; }
  void setItemCode(uint32_t code) { code_ = code; }

 protected:
  void fields(OdDgFiler& f) override { f.rest(bytes_); }

 private:
  uint32_t code_ = 0;
  std::vector<uint8_t> bytes_;
};

// It begins as the records of tables do. Without an item nothing is written.
class OdDgSchemaDescriptionXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgSchemaDescriptionXAttribute, OdDgXAttribute, 0xEC5C0000)
  static constexpr uint32_t kNullFlagsOfClass = 0xFFFFFEF8, kNullFlagsOfProperty = 0xFFFFFE00;
  ODDG_PLAIN(uint16_t, SchemaIndex, schemaIndex_)
  ODDG_PLAIN(uint16_t, TypeCode, typeCode_)
  ODDG_PLAIN(uint32_t, SchemaWord1, word1_)
  ODDG_PLAIN(uint32_t, SchemaWord2, word2_)
  ODDG_PLAIN(uint32_t, NullFlags, nullFlags_)
  int getItemType() const { return item_ ? item_->getItemType() : 0; }
  ODDG_PLAIN(OdDgSchemaDescriptionItemPtr, Item, item_)
  void readData(OdByteReader payload, OdDgDatabase* database) override;
  void writeData(OdByteWriter& payload) override;

 private:
  // Serves both ways: readData gets the code out of it, writeData passes in that of its item.
  void headerFields(OdDgFiler& f, uint32_t& itemCode);

  uint16_t schemaIndex_ = 0, typeCode_ = 2;
  std::array<uint16_t, 2> signature_ = {0xECDA, 1};
  uint32_t word1_ = 1, word2_ = 0;
  std::array<uint8_t, 5> carried_ = {0, 0, 0, 5, 0};
  // These are the flags of a class. They don't follow the item, so for a property they have to be
  // set along with it.
  uint32_t nullFlags_ = kNullFlagsOfClass;
  // Null in a new attribute. getItemType then answers 0, just as it does for a proxy.
  OdDgSchemaDescriptionItemPtr item_;
};
