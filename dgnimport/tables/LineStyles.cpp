// Line styles become line types.
#include <QScopeGuard>

#include "dgnimport/LineStyleDefinitions.h"
#include "dgnimport/Models.h"
#include "dgnimport/OdDgnImportLineStyle.h"
#include "dgnimport/Tables.h"
#include "kit/database/OdDbRecords.h"

namespace TD_DGN_IMPORT {

// Gaps are negative lengths, so the pattern length adds up absolute values: 4 and -2 with a unit
// of 0.5 become 2 and -1, and the pattern is 3 long.
static void setDashes(const std::vector<double>& lengths, double unit,
                      OdDbLinetypeTableRecord& linetype) {
  std::vector<OdDbLinetypeTableRecord::Dash> dashes;
  double whole = 0;
  for (double length : lengths) {
    dashes.emplace_back().length = length * unit;
    whole += std::fabs(length * unit);
  }
  linetype.setDashes(dashes);
  linetype.setPatternLength(whole);
}

// One of those that every design has.
static OdDbObjectId builtInLinetype(OdDbDatabase& drawing, OdDgnLineStyleConverter& converter,
                                    int code) {
  // Code 3 is named "DGN3". A line type of that name is taken as it is, so repeated calls don't
  // build it again.
  const OdString name = odFormat("DGN%d", code);
  if (const OdDbObjectId present = drawing.table(OdDbFields::kLinetypes)->getAt(name))
    return present;
  const OdDbObjectId id = drawing.recordNamed(OdDbFields::kLinetypes, name);
  auto& linetype = *id.get<OdDbLinetypeTableRecord>();
  linetype.setComments("internal stroke component");
  // The built-in dashes are scaled by the pixel size, which callers therefore set in the context
  // beforehand.
  setDashes(converter.internalDashes(code), OdDgnImportContext::current().pixelSize, linetype);
  converter.attachInternal(code, linetype);
  return id;
}

// One of the design or of a resource file. Null for a style that nobody has defined.
static OdDbObjectId importStyle(const OdDgLineStyleTableRecord& style, OdDbDatabase& drawing,
                                OdDgnLineStyleConverter& converter) {
  const OdString own = style.getName(), name = odDbValidName(own);
  if (name.isEmpty() || !style.findDefinition()) return {};
  // The name decides: a line type that is there already is returned unchanged, whatever the
  // design's definition says.
  const OdDbObjectId known = drawing.table(OdDbFields::kLinetypes)->getAt(name);
  if (!known.isNull()) return known;
  const OdDbObjectId id = drawing.recordNamed(OdDbFields::kLinetypes, name);
  auto& linetype = *id.get<OdDbLinetypeTableRecord>();
  // The record is in the table before it is complete. If the dashes or the definition throw, it is
  // erased again, so that no later lookup by name takes it for a finished one.
  auto halfMade = qScopeGuard([&linetype] { linetype.erase(); });
  linetype.setComments(own);
  setDashes(style.getPlainDashes(), 1, linetype);
  converter.attachDefinition(style, linetype);
  halfMade.dismiss();
  return id;
}

// The pixel size comes first because the seven built-in styles depend on it. A reference, or a
// call without a model, leaves the size as it was.
void DgnImporter::importLineStyles(const DgnTables& t) {
  OdDgnLineStyleConverter converter(t.drawing());
  if (t.model && !t.isReference) OdDgnImportContext::current().pixelSize = pixelSizeOf(*t.model);
  for (int code = 1; code <= 7; ++code) builtInLinetype(t.drawing(), converter, code);
  forEachDgnRecord<OdDgLineStyleTable>(
      t, "Line style", [&t, &converter](const OdDgLineStyleTableRecord& style) {
        // Asked before importStyle, after which the name would be found in either case.
        const bool isNew =
            !t.drawing().table(OdDbFields::kLinetypes)->has(odDbValidName(style.getName()));
        const OdDbObjectId id = importStyle(style, t.drawing(), converter);
        if (!id.isNull()) registerDgnRecord(t, style, id, isNew);
      });
}

ODRX_DEFINE(OdDgnImportLineStyle)

OdDbObjectId OdDgnImportLineStyle::importLineStyle(OdDgDatabase& design, OdDbDatabase& drawing,
                                                   const OdString& name) const {
  // "DGN5" gives 5 and a name of another length -1. "DGNX" gives 40, which is no built-in code, so
  // it is looked up in the design's table like any other name.
  const int code = name.size() == 4 && name.startsWith("DGN") ? name[3].unicode() - '0' : -1;
  if (code == 0) return drawing.getLinetypeContinuousId();
  // Null here means that nothing was imported; the caller has to find the present line type by its
  // name.
  if (drawing.table(OdDbFields::kLinetypes)->has(odDbValidName(name))) return {};
  // builtInLinetype reads the pixel size from the current context, so the scope has to last until
  // the conversion is done.
  const OdDgnImportContext::Scope scope(nullptr);
  OdDgnLineStyleConverter converter(drawing);
  try {
    if (const auto model = design.getActiveModelId().open<OdDgModel>())
      OdDgnImportContext::current().pixelSize = pixelSizeOf(*model);
    if (code > 0 && code < 8) return builtInLinetype(drawing, converter, code);
    const auto style = design.getLineStyleTable()->findByName(name);
    return style ? importStyle(*style, drawing, converter) : OdDbObjectId();
  } catch (const OdError&) {
    // An OdError ends as a null id, just like a name that the design doesn't know.
    return {};
  }
}

}  // namespace TD_DGN_IMPORT
