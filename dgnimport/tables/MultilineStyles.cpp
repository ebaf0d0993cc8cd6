// Styles of multilines.
#include "dgn/source/tables/OdDgMultilineStyleTable.h"
#include "dgnimport/MLineStyles.h"
#include "dgnimport/Tables.h"
#include "kit/database/OdDbMline.h"

namespace TD_DGN_IMPORT {

// Collects each style in a description and leaves the making to createMLineStyle, which needs the
// design as well as the drawing.
void DgnImporter::importMultilineStyles(const DgnTables& t) {
  forEachDgnRecord<OdDgMultilineStyleTable>(
      t, "Multiline style", [&t](const OdDgMultilineStyleTableRecord& record) {
        OdDgnMLineStyleDescription d;
        d.name = record.getName().isEmpty() ? "Default" : record.getName();
        d.setCaps(record.getStartCap(), record.getEndCap(), record.getJointCap());
        // The record has degrees, the description takes radians: 90 becomes about 1.571 before
        // mlineCapAngle sees it.
        d.startAngle = mlineCapAngle(record.getOriginCapAngle() * kPi / 180);
        d.endAngle = mlineCapAngle(record.getEndCapAngle() * kPi / 180);
        if (record.getFillFlag()) d.flags |= OdDbMlineStyle::kFillOn;
        d.fillColorIndex = record.getFillColor();
        // Offsets are in the model's units of resolution and are converted to working units;
        // without a model they go over unchanged.
        for (const OdDgMultilineProfile& p : record.getProfiles())
          d.addLine(p, t.model ? t.model->convertUORsToWorkingUnits(p.offset) : p.offset,
                    kDgByLevel, kDgLineStyleByLevel);
        d.styleRecord = record.elementId();
        d.fromStyleTable = true;
        registerDgnRecord(t, record, createMLineStyle(d, t.drawing(), &t.design), true);
      });
}

}  // namespace TD_DGN_IMPORT
