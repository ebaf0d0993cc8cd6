// The records by which a prototype element tells its schema, and that of a stored text snippet.
// They begin as the records of tables do, but keep bytes 4 to 20 as they come.
#pragma once

#include "dgn/source/elements/OdDgValueList.h"
#include "dgn/source/tableelements/OdDgTableElementSchema.h"

constexpr char kOdDgPrivateTableSchema[] = "TextTableElementPrivateSchema";
constexpr char kOdDgTextSnippetSchema[] = "dgnTextSnippetStoredSchema";

class OdDgTableBlockSchema : public OdDgTableElementSchema {
  ODRX_DECLARE(OdDgTableBlockSchema, OdDgTableElementSchema)
  // The classes of the schema with index 0, which describes the others.
  enum StoredType : uint16_t { kStoredDescription = 0, kStoredItem = 1, kStoredHeader = 3 };
  ODDG_PLAIN(std::vector<uint8_t>, Block, block_)  // the usual one is written for another size
  ODDG_PLAIN(uint32_t, NullFlags, nullFlags_)
  void setSchemaWord1(uint32_t) override {}
  void setSchemaWord2(uint32_t) override {}
  std::vector<uint8_t> writeToBinary() override;
  void readFromBinary(OdByteReader record) override;

 protected:
  OdDgTableBlockSchema(uint16_t storedType, uint32_t nullFlags);
  virtual void fields(OdDgFiler& f) {}  // behind the block

  uint32_t nullFlags_;

 private:
  const uint16_t storedType_;
  std::vector<uint8_t> block_;
};

// Name, version and index of the schema.
class OdDgTablePrototypeDescriptionSchema : public OdDgTableBlockSchema {
  ODRX_DECLARE(OdDgTablePrototypeDescriptionSchema, OdDgTableBlockSchema)
  OdDgTablePrototypeDescriptionSchema();
  uint32_t getSchemaType() const override { return kPrototypeDescription; }
  void setSchemaWord1(uint32_t word) override { word1_ = word; }
  void setSchemaWord2(uint32_t word) override { word2_ = word; }
  ODDG_PLAIN(uint32_t, PrototypeIndex, prototypeIndex_)
  ODDG_PLAIN(OdString, Name, name_)

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint32_t prototypeIndex_ = 1;
  OdString name_ = kOdDgPrivateTableSchema;
};

class OdDgTablePrototypeHeaderSchema : public OdDgTableBlockSchema {
  ODRX_DECLARE(OdDgTablePrototypeHeaderSchema, OdDgTableBlockSchema)
  OdDgTablePrototypeHeaderSchema() : OdDgTableBlockSchema(kStoredHeader, 0) {}
  uint32_t getSchemaType() const override { return kPrototypeHeader; }
};

// One class of the schema. The ids are the numbers of the XAttributes that describe it and its
// properties.
class OdDgTablePrototypeItemSchema : public OdDgTableBlockSchema {
  ODRX_DECLARE(OdDgTablePrototypeItemSchema, OdDgTableBlockSchema)
  OdDgTablePrototypeItemSchema() : OdDgTableBlockSchema(kStoredItem, 0xFFFFFFFC) {}
  uint32_t getSchemaType() const override { return kPrototypeItem; }
  ODDG_PLAIN(uint32_t, ClassIndex, classIndex_)
  ODDG_PLAIN(OdString, Name, name_)
  ODDG_PLAIN(uint64_t, ClassMask, classMask_)
  size_t getIdCount() const { return ids_.size(); }
  uint32_t getIdAt(size_t index) const { return ids_.getAt(index); }
  void setIdAt(size_t index, uint32_t id) { ids_.setAt(index, id); }
  void appendId(uint32_t id) { ids_.push_back(id); }
  void removeIdAt(size_t index) { ids_.removeAt(index); }

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint32_t classIndex_ = 0;
  OdString name_;
  uint64_t classMask_ = 0xFFFFFFFF;
  OdDgValueList<uint32_t> ids_;
};

class OdDgTableSnippedTextSchema : public OdDgTableBlockSchema {
  ODRX_DECLARE(OdDgTableSnippedTextSchema, OdDgTableBlockSchema)
  OdDgTableSnippedTextSchema() : OdDgTableBlockSchema(0, 0xFFFFFFFC) { schemaIndex_ = 4; }
  uint32_t getSchemaType() const override { return kTextSnippet; }
  ODDG_PLAIN(OdString, FirstText, first_)
  ODDG_PLAIN(OdString, SecondText, second_)

 protected:
  void fields(OdDgFiler& f) override;

 private:
  OdString first_, second_;
};

// Strings of these records are UTF-16 with a zero, between two offsets.
inline uint32_t odDgSchemaStringSize(const OdString& text) { return 2 * uint32_t(text.size()) + 2; }
void odDgSchemaString(OdDgFiler& f, OdString& text, uint64_t from, uint64_t to);
