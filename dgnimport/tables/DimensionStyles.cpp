// Dimension styles. One whose name the drawing has already stays as the drawing has it.
#include "dgn/source/tables/OdDgDimStyleTable.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/Tables.h"
#include "kit/database/OdDbRecords.h"

namespace TD_DGN_IMPORT {

void DgnImporter::importDimensionStyles(const DgnTables& t) {
  if (t.importer.options().eraseUnusedResources) return;  // dimensions bring their own settings
  OdDbSymbolTable& styles = *t.drawing().table(OdDbFields::kDimStyles);
  forEachDgnRecord<OdDgDimStyleTable>(
      t, "Dimension style", [&](const OdDgDimStyleTableRecord& record) {
        OdString name = odDbValidName(record.getName());
        if (name.isEmpty()) name = "Default";
        if (t.isReference) name = freeName(styles, name);
        if (styles.has(name)) return;
        const OdDbObjectId id = addDgnRecord<OdDbDimStyleTableRecord>(t, styles, name, record);
        copyDimensionStyle(t, record, id.get<OdDbDimStyleTableRecord>()->vars);
        registerDgnRecord(t, record, id, true);
      });
}

}  // namespace TD_DGN_IMPORT
