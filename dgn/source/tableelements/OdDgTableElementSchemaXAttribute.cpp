/*
 * Turns the payload of an XAttribute into a record object and back. The two indexes at its start
 * name a schema and a class; choose finds the record type for them, mostly by asking the design's
 * prototype element for that schema, and read then fills the record from the whole payload.
 * Whatever choose can't place becomes a proxy that carries its bytes along. When writing, the
 * attribute's own schema index replaces the one in the record.
 */
#include "dgn/source/tableelements/OdDgTableElementSchemaXAttribute.h"

#include "dgn/source/tableelements/OdDgTablePrototypeSchemas.h"
#include "dgn/source/tableelements/OdDgTableRecordSchemas.h"

ODRX_DEFINE(OdDgTableElementSchemaXAttribute)

using Schema = OdDgTableElementSchema;
static constexpr uint64_t kIndexesSize = 4;

static OdSmartPtr<OdDgTablePrototypeElement> openPrototype(OdDgDatabase* database, uint16_t index) {
  if (!database) return nullptr;
  return database->getPrototypeElementTable()->getAt(index).open<OdDgTablePrototypeElement>();
}

OdString getPrototypeSchemaName(OdDgDatabase* database, uint16_t schemaIndex) {
  const auto prototype = openPrototype(database, schemaIndex);
  return prototype ? prototype->getSchemaName() : OdString();
}

static OdDgTableElementSchemaPtr createProxy(uint32_t storedType) {
  const auto proxy = OdDgProxyTableElementSchema::createObject();
  proxy->setSchemaType(storedType);
  return proxy;
}

OdDgTableElementSchemaPtr createTableElementSchema(uint32_t type, OdByteReader payload) {
  // Indexed by type, so the order has to be that of Schema::Type up to kProxy. Higher numbers
  // become proxies that remember the number.
  static constexpr OdRxClass* (*kClasses[])() = {
      OdDgTableDataTableElementSchema::rxClass,     OdDgCellTableElementSchema::rxClass,
      OdDgColumnTableElementSchema::rxClass,        OdDgEdgeRunTableElementSchema::rxClass,
      OdDgFillTableElementSchema::rxClass,          OdDgMergeDataTableElementSchema::rxClass,
      OdDgRowTableElementSchema::rxClass,           OdDgSymbologyTableElementSchema::rxClass,
      OdDgTablePrototypeDescriptionSchema::rxClass, OdDgTablePrototypeItemSchema::rxClass,
      OdDgTablePrototypeHeaderSchema::rxClass,      OdDgTableSnippedTextSchema::rxClass};
  const OdDgTableElementSchemaPtr schema =
      type < Schema::kProxy ? OdDgTableElementSchemaPtr(kClasses[type]()->create())
                            : createProxy(type);
  // Without a payload the record keeps the values of a new one.
  if (payload.size()) schema->readFromBinary(payload);
  return schema;
}

// Null for a class that isn't known.
OdDgTableElementSchemaPtr OdDgTableSchemaReader::choose(uint16_t schemaIndex, uint16_t classIndex) {
  // Prototypes are themselves stored under schema index 0, so these are told apart by fixed class
  // indexes, without looking up a prototype.
  if (!schemaIndex) {
    switch (classIndex) {
      case OdDgTableBlockSchema::kStoredDescription:
        return createTableElementSchema(Schema::kPrototypeDescription);
      case OdDgTableBlockSchema::kStoredItem:
        return createTableElementSchema(Schema::kPrototypeItem);
      case OdDgTableBlockSchema::kStoredHeader:
        return createTableElementSchema(Schema::kPrototypeHeader);
      default:
        return nullptr;
    }
  }
  // Where nobody can be asked: the indexes that the tables' schema mostly has.
  if (!database_)
    return odDgIsOneOf(schemaIndex, {1, 6, 7}) ? createTableElementSchema(classIndex) : nullptr;

  // A failed lookup is remembered as null too, so each schema index is looked up only once per
  // reader.
  const auto [known, isNew] = prototypes_.try_emplace(schemaIndex);
  if (isNew) known->second = openPrototype(database_, schemaIndex);
  const OdDgTablePrototypeElement* prototype = known->second;
  if (!prototype) return nullptr;
  if (prototype->getSchemaName() == kOdDgTextSnippetSchema)
    return classIndex ? nullptr : createTableElementSchema(Schema::kTextSnippet);
  if (prototype->getSchemaName() != kOdDgPrivateTableSchema) return nullptr;

  const OdDgTableSchemaLayout& layout = prototype->getLayout();
  // A prototype that lists no classes leaves the class index to be taken as the type, with the
  // layout of the Definition.
  if (layout.classIndexes.empty()) return createTableElementSchema(classIndex);
  for (uint32_t type = 0; type < layout.classes.size(); ++type) {
    if (!layout.classes[type] || layout.classes[type]->index != classIndex) continue;
    const OdSmartPtr<OdDgTablePropertySchema> record = createTableElementSchema(type);
    // Has to happen before read fills the record, as the offsets come from this layout.
    record->setLayout(layout.classes[type]);
    return record;
  }
  return nullptr;
}

OdDgTableElementSchemaPtr OdDgTableSchemaReader::read(OdByteReader payload) {
  // Four bytes or less hold no more than the indexes, so there is no record, not even a proxy.
  if (payload.size() <= kIndexesSize) return nullptr;
  // Reading from a copy leaves the payload at its start, where readFromBinary expects the indexes
  // again.
  OdByteReader indexes = payload;
  const uint16_t schemaIndex = indexes.u16(), classIndex = indexes.u16();
  OdDgTableElementSchemaPtr schema = choose(schemaIndex, classIndex);
  if (!schema) schema = createProxy(classIndex);
  schema->readFromBinary(payload);
  return schema;
}

void OdDgTableElementSchemaXAttribute::readData(OdByteReader payload, OdDgDatabase* database) {
  // Cleared first, so that the former record doesn't stay if reading fails.
  schema_ = nullptr;
  schema_ = OdDgTableSchemaReader(database).read(payload);
  if (schema_) schemaIndex_ = payload.u16();
}

void OdDgTableElementSchemaXAttribute::writeData(OdByteWriter& payload) {
  if (!schema_) return;
  payload.bytes = schema_->writeToBinary();
  // A proxy may hold fewer than two bytes, and then has no room for the index.
  if (payload.tell() >= sizeof schemaIndex_) payload.patch(0, schemaIndex_);
}
