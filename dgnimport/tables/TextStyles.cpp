// Text styles keep their names; one without a name is called after its font.
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgnimport/Fonts.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/Tables.h"

namespace TD_DGN_IMPORT {

// A style that the drawing has already is reused and overwritten with the design's settings;
// styles of references get a free name instead.
void DgnImporter::importTextStyles(const DgnTables& t) {
  OdDbSymbolTable& styles = *t.drawing().table(OdDbFields::kTextStyles);
  forEachDgnRecord<OdDgTextStyleTable>(
      t, "Text style", [&](const OdDgTextStyleTableRecord& record) {
        OdGiTextStyle style = record.getGiTextStyle();
        // Changes the local copy, so it has to come before applyGiTextStyle. Without a model the
        // size stays as stored.
        if (t.model) style.textSize = t.model->convertUORsToWorkingUnits(style.textSize);
        const OdString font = style.isShapeFont() ? style.fileName : style.typeface;
        OdString name = odDbValidName(record.getName());
        // A nameless style with the typeface Arial becomes "Style-Arial"; with neither name nor
        // font it is left out.
        if (name.isEmpty() && !font.isEmpty()) name = odDbValidName("Style-" + font);
        if (name.isEmpty()) return;
        if (t.isReference) name = freeName(styles, name);
        OdDbObjectId id = styles.getAt(name);
        const bool isNew = id.isNull();
        if (isNew) id = addDgnRecord<OdDbTextStyleTableRecord>(t, styles, name, record);
        applyGiTextStyle(style, *id.get<OdDbTextStyleTableRecord>());
        registerDgnRecord(t, record, id, isNew);
      });
}

}  // namespace TD_DGN_IMPORT
