// Programs that keep data in the design stay known in the drawing.
#include "dgn/source/tables/OdDgDictionaryTable.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/Tables.h"
#include "kit/database/OdDbRecords.h"

namespace TD_DGN_IMPORT {

void DgnImporter::importRegApps(const DgnTables& t) {
  OdDbSymbolTable& applications = *t.drawing().table(OdDbFields::kRegApps);
  forEachDgnRecord<OdDgRegAppTable>(t, "Application", [&](const OdDgRegAppTableRecord& record) {
    OdString name = odDbValidName(record.getName());
    if (name.isEmpty()) name = freeName(applications, {}, "RegApp", 0);
    if (!applications.has(name)) addDgnRecord<OdDbRegAppTableRecord>(t, applications, name, record);
  });
}

}  // namespace TD_DGN_IMPORT
