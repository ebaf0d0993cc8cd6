/*
 * Carries the bodies of solids through the ACDSDATA section of a DXF file. Reading goes record by
 * record and gives the collected bytes to the solid whose handle the record holds. Writing does
 * the whole section at once: the schemas that describe the columns, then one record for each
 * solid, tied to its schema by number. Both directions rely on the same column name.
 */
#include "kit/dxf/DxfDataStore.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbModelerGeometry.h"

static constexpr char kSolidData[] = "ASM_Data";

void dxfReadStoreRecord(OdDbDatabase& database, const std::vector<DxfGroup>& groups) {
  OdDbObjectId owner;
  OdBinaryData data;
  bool isSolid = false;
  for (const DxfGroup& g : groups) {
    if (g.code == 320) owner = database.getOdDbObjectId(g.toHandle());
    // Group 2 names the column that the groups after it belong to, so binary chunks count only
    // while the last name was that of the solid data.
    if (g.code == 2) isSolid = g.is(kSolidData);
    if (g.code == 310 && isSolid) g.appendBytes(data);
  }
  // If the owner isn't a solid or no bytes were found, nothing is changed.
  if (auto* solid = owner.get<OdDbModelerGeometry>(); solid && !data.isEmpty())
    solid->setBody({reinterpret_cast<const char*>(data.getPtr()), data.size()});
}

namespace {

// The numbers are written to the file, where records and properties refer to schemas by them.
enum Schema { kSolids = 1, kObjectData, kLegacy, kIndexed, kHandles };

struct Column {
  const char* name;
  int flags, type;
};

// Every kind of data is described by the section itself; these descriptions never change.
void writeSchema(DxfFieldWriter& out, Schema number, const char* name,
                 std::initializer_list<Column> columns) {
  out.put(0, "ACDSSCHEMA");
  out.putInteger(90, number);
  out.put(1, std::string_view(name));
  for (const Column& c : columns) {
    out.put(2, std::string_view(c.name));
    out.putInteger(280, c.flags);
    out.putInteger(91, c.type);
  }
}

void writeSolidSchema(DxfFieldWriter& out) {
  writeSchema(out, kSolids, "AcDb3DSolid_ASM_Data", {{"AcDbDs::ID", 10, 8}, {kSolidData, 15, 0}});
  struct Property {
    const char* column;  // null: of the whole record
    Schema schema;
    const char* name;
  };
  for (const Property& p : {Property{nullptr, kObjectData, "AcDbDs::TreatedAsObjectData"},
                            {nullptr, kLegacy, "AcDbDs::Legacy"},
                            {"AcDbDs::ID", kIndexed, "AcDs:Indexable"},
                            {"AcDbDs::ID", kHandles, "AcDbDs::HandleAttribute"}}) {
    out.put(101, "ACDSRECORD");
    if (p.column)
      out.put(1, std::string_view(p.column));
    else
      out.putInteger(95, kSolids);
    out.putInteger(90, p.schema);
    out.put(2, std::string_view(p.name));
    // The flags repeat those in the property's own schema, written by dxfWriteStore: 7 for
    // handles, 1 for the others. Change both together.
    out.putInteger(280, p.schema == kHandles ? 7 : 1);
    out.putInteger(p.schema == kHandles ? 282 : 291, 1);
  }
}

}  // namespace

void dxfWriteStore(DxfFieldWriter& out, const std::vector<const OdDbModelerGeometry*>& solids) {
  if (solids.empty()) return;
  out.put(0, "SECTION");
  out.put(2, "ACDSDATA");
  out.putInteger(70, 2);
  // The five schemas count along with the records: 3 solids give 8.
  out.putInteger(71, int64_t(solids.size()) + 5);
  writeSolidSchema(out);
  writeSchema(out, kObjectData, "AcDbDs::TreatedAsObjectDataSchema",
              {{"AcDbDs::TreatedAsObjectData", 1, 0}});
  writeSchema(out, kLegacy, "AcDbDs::LegacySchema", {{"AcDbDs::Legacy", 1, 0}});
  writeSchema(out, kIndexed, "AcDbDs::IndexedPropertySchema", {{"AcDs:Indexable", 1, 0}});
  writeSchema(out, kHandles, "AcDbDs::HandleAttributeSchema", {{"AcDbDs::HandleAttribute", 7, 1}});
  out.putInteger(284, 1);
  for (const OdDbModelerGeometry* solid : solids) {
    out.put(0, "ACDSRECORD");
    out.putInteger(90, kSolids);
    out.put(2, "AcDbDs::ID");
    // 10 here and 15 below are the flags that writeSolidSchema declares for these two columns, and
    // must stay equal to them.
    out.putInteger(280, 10);
    out.putHandle(320, solid->handle());
    out.put(2, std::string_view(kSolidData));
    out.putInteger(280, 15);
    OdBinaryData data;
    for (char c : solid->body()) data.append(uint8_t(c));
    out.bytes(94, 310, data);
  }
  out.put(0, "ENDSEC");
}
