// The schemas by which table elements keep their records. Each has an index, by which the records
// name it, and describes its classes in XAttributes. Versions of the tables' schema differ in the
// indexes of the classes and in the places of their properties.
#pragma once

#include <array>
#include <set>

#include "dgn/source/tableelements/OdDgTableElementSchema.h"
#include "dgn/source/tables/OdDgNonDBROCollection.h"

struct OdDgTableSchemaLayout {
  uint32_t word1 = 2, word2 = 5;  // the version
  // By OdDgTableElementSchema::Type; null for a class that the schema lacks.
  std::array<OdDgSchemaClassLayoutPtr, OdDgTableElementSchema::kSymbology + 1> classes;
  std::set<uint32_t> classIndexes;  // of all its classes
};

class OdDgTablePrototypeElement : public OdDgElement {
  ODDG_ELEMENT(OdDgTablePrototypeElement, OdDgElement, OdDgType::kExtendedData,
               OdDgKind::kTablePrototype)
  static constexpr uint32_t kExtendedType = 0xEC3A0000;
  uint16_t getSchemaIndex() const { return schemaIndex_; }
  const OdString& getSchemaName() const { return schemaName_; }
  OdString getLookupName() const override { return schemaName_; }
  const OdDgTableSchemaLayout& getLayout() const;
  // A copy in another design gets another index where its own is taken.
  void remapLinkageIds(OdDgIdMapping& mapping) override;

 protected:
  void fields(OdDgFiler& f) override { f.rest(data_); }
  void attachedDataLoaded() override;

 private:
  friend OdSmartPtr<OdDgTablePrototypeElement> createPrivateTableSchema(OdDgDatabase& database);
  void addRecord(const OdDgTableElementSchemaPtr& record);
  void addClass(const OdDgSchemaClassLayout& layout);

  std::vector<uint8_t> data_ = std::vector<uint8_t>(8);  // carried
  uint16_t schemaIndex_ = 0;
  OdString schemaName_;
  mutable std::optional<OdDgTableSchemaLayout> layout_;
};

// The prototype of the tables' schema, with all eight classes: the design gets what it lacks.
OdSmartPtr<OdDgTablePrototypeElement> createPrivateTableSchema(OdDgDatabase& database);

class OdDgPrototypeElementTable : public OdDgNonDBROCollection<OdDgTablePrototypeElement> {
  ODDG_COLLECTION(OdDgPrototypeElementTable)
  static constexpr int kElementType = OdDgType::kExtendedData, kElementSubType = 6;
  int getElementType() const override { return kElementType; }
  int getElementSubType() const override { return kElementSubType; }

  // The first one, or null. Letter case counts.
  OdDgElementId getAt(const OdString& schemaName) const;
  OdDgElementId getAt(uint16_t schemaIndex) const;
  uint16_t getFreeSchemaIndex() const;  // the lowest, from 1
  void add(OdDgElement* element);       // of any class; null is ignored
};
