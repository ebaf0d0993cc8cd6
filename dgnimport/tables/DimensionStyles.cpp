// Dimension styles: each is what a linear dimension takes over from it.
#include "dgn/source/tables/OdDgDimStyleTable.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/Tables.h"
#include "dgnimport/dimensions/DimensionSettings.h"
#include "kit/database/OdDbRecords.h"

namespace TD_DGN_IMPORT {

void DgnImporter::importDimensionStyles(const DgnTables& t) {
  OdDbSymbolTable& styles = *t.drawing().table(OdDbFields::kDimStyles);
  forEachDgnRecord<OdDgDimStyleTable>(
      t, "Dimension style", [&](const OdDgDimStyleTableRecord& record) {
        const auto sample = odNew<OdDgDimSizeArrow>();
        t.design.addOutsideOfFile(sample);
        if (t.model) sample->setOwnerId(t.model->elementId());
        sample->setPointCount(2);
        if (!sample->applyDimStyle(record.getEntryId())) return;

        OdString name = odDbValidName(record.getName());
        if (name.isEmpty()) name = "Default";
        if (t.isReference) name = freeName(styles, name);
        OdDbObjectId id = styles.getAt(name);
        const bool isNew = id.isNull();
        if (isNew) {
          const auto made = odNew<OdDbDimStyleTableRecord>();
          made->setName(name);
          id = styles.add(made, t.freeHandle(record));
        }
        OdDgDimDrawListener::Measure whole;
        whole.points[1] = 1;
        applyDgnDimensionVars({*sample, whole, {}}, t.drawing(),
                              id.get<OdDbDimStyleTableRecord>()->vars);
        registerDgnRecord(t, record, id, isNew);
      });
}

}  // namespace TD_DGN_IMPORT
