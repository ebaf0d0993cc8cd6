// Carries one record of a schema: of a table, of a prototype, or of what other programs store in
// this way. The record's first two numbers name the prototype of its schema and a class of that.
#pragma once

#include <map>

#include "dgn/source/tableelements/OdDgTablePrototypeElement.h"

class OdDgTableElementSchemaXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgTableElementSchemaXAttribute, OdDgXAttribute, 0xECDA0000)
  explicit OdDgTableElementSchemaXAttribute(const OdDgTableElementSchemaPtr& schema = nullptr,
                                            uint16_t schemaIndex = 1)
      : schemaIndex_(schemaIndex), schema_(schema) {}
  ODDG_PLAIN(uint16_t, SchemaIndex, schemaIndex_)
  // Null for a payload of four bytes or fewer.
  ODDG_PLAIN(OdDgTableElementSchemaPtr, Schema, schema_)
  void readData(OdByteReader payload, OdDgDatabase* database) override;
  void writeData(OdByteWriter& payload) override;

 private:
  uint16_t schemaIndex_;
  OdDgTableElementSchemaPtr schema_;
};

// Makes objects of any number of records of one design, and looks for each prototype once.
class OdDgTableSchemaReader {
 public:
  explicit OdDgTableSchemaReader(OdDgDatabase* database) : database_(database) {}
  // Null for four bytes or fewer; eEndOfFile for a record of a known class that is too short.
  OdDgTableElementSchemaPtr read(OdByteReader payload);

 private:
  OdDgTableElementSchemaPtr choose(uint16_t schemaIndex, uint16_t classIndex);

  OdDgDatabase* database_;
  std::map<uint16_t, OdSmartPtr<OdDgTablePrototypeElement>> prototypes_;
};

// A new record of the class with that type, which has read the payload unless that is empty.
OdDgTableElementSchemaPtr createTableElementSchema(uint32_t type, OdByteReader payload = {});
OdString getPrototypeSchemaName(OdDgDatabase* database, uint16_t schemaIndex);  // or empty
