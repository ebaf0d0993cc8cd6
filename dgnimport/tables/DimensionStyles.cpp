// Dimension styles. One whose name the drawing has already stays as the drawing has it.
#include "dgn/source/tables/OdDgDimStyleTable.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/Tables.h"
#include "kit/database/OdDbRecords.h"

namespace TD_DGN_IMPORT {

void DgnImporter::importDimensionStyles(const DgnTables& t) {
  OdDbSymbolTable& styles = *t.drawing().table(OdDbFields::kDimStyles);
  forEachDgnRecord<OdDgDimStyleTable>(
      t, "Dimension style", [&](const OdDgDimStyleTableRecord& record) {
        OdString name = odDbValidName(record.getName());
        if (name.isEmpty()) name = "Default";
        if (t.isReference) name = freeName(styles, name);
        OdDbObjectId id = styles.getAt(name);
        const bool isNew = id.isNull();
        if (isNew) {
          id = addDgnRecord<OdDbDimStyleTableRecord>(t, styles, name, record);
          copyDimensionStyle(t, record, id.get<OdDbDimStyleTableRecord>()->vars);
        }
        registerDgnRecord(t, record, id, isNew);
      });
}

}  // namespace TD_DGN_IMPORT
