// Styles of multilines. The multilines themselves are drawn: their breaks have no other form.
#include "dgn/source/tables/OdDgMultilineStyleTable.h"
#include "dgnimport/MLineStyles.h"
#include "dgnimport/Tables.h"
#include "kit/database/OdDbMline.h"

namespace TD_DGN_IMPORT {

static int capFlags(const OdDgMultilineSymbology& cap, int line, int innerArcs, int outerArc) {
  return (cap.has(cap.kCapLine) ? line : 0) | (cap.has(cap.kCapInnerArcs) ? innerArcs : 0) |
         (cap.has(cap.kCapOuterArc) ? outerArc : 0);
}

void importDgnMultilineStyles(const DgnTables& t) {
  using Style = OdDbMlineStyle;
  forEachDgnRecord<OdDgMultilineStyleTable>(
      t, "Multiline style", [&t](const OdDgMultilineStyleTableRecord& record) {
        OdDgnMLineStyleDescription d;
        d.name = record.getName().isEmpty() ? "Default" : record.getName();
        d.flags = capFlags(record.getJointCap(), Style::kShowMiters, 0, 0) |
                  capFlags(record.getStartCap(), Style::kStartSquareCap, Style::kStartInnerArcs,
                           Style::kStartRoundCap) |
                  capFlags(record.getEndCap(), Style::kEndSquareCap, Style::kEndInnerArcs,
                           Style::kEndRoundCap) |
                  (record.getFillFlag() ? Style::kFillOn : 0);
        d.startAngle = record.getOriginCapAngle() * kPi / 180;
        d.endAngle = record.getEndCapAngle() * kPi / 180;
        d.fillColorIndex = record.getFillColor();
        for (const OdDgMultilineProfile& p : record.getProfiles())
          d.lines.push_back({t.model ? t.model->convertUORsToWorkingUnits(p.offset) : p.offset,
                             p.symbology.color, p.symbology.style});
        d.styleRecord = record.elementId();
        d.fromStyleTable = true;
        registerDgnRecord(t, record, createMLineStyle(d, t.drawing(), &t.design), true);
      });
}

}  // namespace TD_DGN_IMPORT
