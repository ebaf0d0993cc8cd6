/*
 * Runs the import functions listed in tables.def for a design, in the order of that list, and
 * records which object stands for which record.
 */
#include "dgnimport/Tables.h"

namespace TD_DGN_IMPORT {

void importDgnTables(const DgnTables& t) {
  // A design that several references share is imported once.
  if (!OdDgnImportContext::current().designs.insert(&t.design).second) return;
#define DGN_TABLE(Name, ofReferences) \
  if (ofReferences || !t.isReference) \
    t.importer.guard("A part of the design's settings", [&t] { DgnImporter::import##Name(t); });
#include "dgnimport/tables.def"
#undef DGN_TABLE
}

OdDbHandle DgnTables::freeHandle(const OdDgElement& record) const {
  // 0 tells that the drawing already uses this handle.
  const OdDbHandle handle = record.elementId().getHandle();
  return drawing().getOdDbObjectId(handle).isValid() ? 0 : handle;
}

void registerDgnRecord(const DgnTables& t, const OdDgElement& record, OdDbObjectId object,
                       bool isNew) {
  t.importer.setImportedObjects(record.elementId(), {{object}, {}});
  if (isNew) t.importer.registerResource(object);
}

}  // namespace TD_DGN_IMPORT
