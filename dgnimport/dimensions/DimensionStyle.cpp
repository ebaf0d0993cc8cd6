// A dimension style of a design says in a drawing how a new dimension of it looks.
#include <cmath>

#include "dgn/source/tables/OdDgDimStyleTable.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgnimport/Tables.h"
#include "dgnimport/dimensions/DimensionSettings.h"

namespace TD_DGN_IMPORT {

using Style = OdDgDimStyleTableRecord;

// Sizes and font of its letters come from the text style, unless the dimension style has its own.
static OdDgDimTextInfo lettersOf(const DgnTables& t, const Style& style) {
  OdDgDimTextInfo letters;
  letters.textWidth = letters.textHeight = 1;
  const uint32_t id = style.getTextStyleEntryId();
  const auto textStyle = id ? t.design.getTextStyleTable()->openRecord(id) : nullptr;
  if (!textStyle) return letters;
  const double uors = t.model ? Style::uorsPerUnitOf(*t.model) : 1;
  if (textStyle->getWidth() != 0) letters.textWidth = std::fabs(textStyle->getWidth()) / uors;
  if (textStyle->getHeight() != 0) letters.textHeight = std::fabs(textStyle->getHeight()) / uors;
  if (t.design.getFontTable()->getFontByNumber(textStyle->getFontEntryId()))
    letters.font = textStyle->getFontEntryId();
  return letters;
}

template <class Kind>
static OdDbDimVars newDimensionOf(const DgnTables& t, const Style& style, OdDbDimVars vars) {
  const OdSmartPtr<Kind> dimension = odNew<Kind>();
  dimension->setDatabase(&t.design);
  dimension->setColorIndex(style.getDimensionColor());
  dimension->setLineWeight(style.getDimensionWeight());
  dimension->setLineStyleEntryId(style.getDimensionLineStyle());
  dimension->setTextInfo(lettersOf(t, style));
  OdDgDimPoint end;
  end.setModeCode(end.kLeft);  // any but a text that is placed by hand
  end.setNoExtensionLine(!style.getExtensionLinesOnFlag());
  for (int i = 0; i < 2; ++i) dimension->addPoint(end);
  dimension->applyDimStyle(style);

  OdDgDimDrawListener::Measure ends;
  ends.textPoint = ends.points[1] = 1;
  applyDgnDimensionVars({*dimension, ends, {}}, {}, t.drawing(), vars);
  return vars;
}

void DgnImporter::copyDimensionStyle(const DgnTables& t, const Style& style, OdDbDimVars& vars) {
  const OdDbDimVars ofAngles = newDimensionOf<OdDgDimAngleSize>(t, style, vars),
                    ofCircles = newDimensionOf<OdDgDimRadius>(t, style, vars);
  vars = newDimensionOf<OdDgDimSizeArrow>(t, style, vars);
  for (auto v : {&OdDbDimVars::DIMADEC, &OdDbDimVars::DIMAUNIT, &OdDbDimVars::DIMAZIN})
    vars.*v = ofAngles.*v;
  vars.DIMCEN = ofCircles.DIMCEN;
}

}  // namespace TD_DGN_IMPORT
