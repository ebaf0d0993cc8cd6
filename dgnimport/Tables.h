// The tables of a design on their way into a drawing: levels to layers, styles, views and so on.
// One more table is a function and its row in tables.def:
//
//   void DgnImporter::importFonts(const DgnTables& t) {
//     forEachDgnRecord<OdDgFontTable>(t, "Font", [&](OdDgFontTableRecord& font) { … });
//   }
#pragma once

#include <map>

#include "dgn/source/models/OdDgModel.h"
#include "dgnimport/DgnImporter.h"
#include "dgnimport/OdDgnImportContext.h"
#include "kit/database/OdDbSymbolTable.h"

class OdDbLayout;

namespace TD_DGN_IMPORT {

struct DgnTables {
  OdDgDatabase& design;
  DgnImporter& importer;
  OdDgModelPtr model;  // whose views and units count; may be null
  // Of a design that another one refers to: what has the name of something else gets a new one.
  bool isReference = false;
  // Of what has arrived of models, once a view has asked for it.
  mutable std::map<const OdDbLayout*, OdGeExtents3d> arrivedBoxes{};

  OdDbDatabase& drawing() const { return importer.drawing(); }
  // For a record that takes over its handle, so that both can be told to be the same.
  OdDbHandle freeHandle(const OdDgElement& record) const;
};

void importDgnTables(const DgnTables& tables);

// Each record of a table; one that fails costs that record.
template <class Table, class Each>
void forEachDgnRecord(const DgnTables& t, const char* kind, Each each) {
  t.design.getTable<Table>()->forEachRecord(kOdDgForRead, [&](typename Table::Record& record) {
    t.importer.guard(odFormat("%s \"%ls\"", kind, qUtf16Printable(record.getName())),
                     [&] { each(record); });
  });
}

// What was made for a record of a table; `isNew` unless the drawing had it before.
void registerDgnRecord(const DgnTables& t, const OdDgElement& record, OdDbObjectId object,
                       bool isNew);

// A new record that takes over the handle of the one it comes from, where that is free.
template <class Record>
OdDbObjectId addDgnRecord(const DgnTables& t, OdDbSymbolTable& table, const OdString& name,
                          const OdDgElement& from) {
  const auto made = odNew<Record>();
  made->setName(name);
  return table.add(made, t.freeHandle(from));
}

}  // namespace TD_DGN_IMPORT
