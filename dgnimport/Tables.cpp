#include "dgnimport/Tables.h"

namespace TD_DGN_IMPORT {

#define DGN_TABLE(Name, ofReferences) void importDgn##Name(const DgnTables& tables);
#include "dgnimport/tables.def"
#undef DGN_TABLE

void importDgnTables(const DgnTables& t) {
  if (!OdDgnImportContext::current().designs.insert(&t.design).second) return;
#define DGN_TABLE(Name, ofReferences) \
  if (ofReferences || !t.isReference) t.importer.guard(#Name, [&t] { importDgn##Name(t); });
#include "dgnimport/tables.def"
#undef DGN_TABLE
}

OdDbHandle DgnTables::freeHandle(const OdDgElement& record) const {
  const OdDbHandle handle = record.elementId().getHandle();
  return drawing().getOdDbObjectId(handle).isValid() ? 0 : handle;
}

void registerDgnRecord(const DgnTables& t, const OdDgElement& record, OdDbObjectId object,
                       bool isNew) {
  OdDgnImportContext::current().registerImportedObjects(record.elementId(), {{object}, {}});
  if (isNew) t.importer.registerResource(object);
}

}  // namespace TD_DGN_IMPORT
