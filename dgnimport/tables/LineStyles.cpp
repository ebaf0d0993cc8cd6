// Line styles become line types.
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgnimport/OdDgnImportLineStyle.h"
#include "dgnimport/Tables.h"
#include "kit/database/OdDbRecords.h"

namespace TD_DGN_IMPORT {

// The seven that every design has, in pixels of the screen: lines, and gaps below 0.
static const std::vector<double> kBuiltIn[] = {
    {0, -6}, {4, -4}, {8, -4}, {8, -4, 0, -4}, {2, -4}, {0, -3, 6, -3, 0, -3}, {8, -3, 2, -3}};

// Drawing units in a pixel of the first view, as the design was last seen.
static double pixelSize(OdDgDatabase& design) {
  const auto views = design.getActiveViewGroupId().open<OdDgViewGroup>();
  std::optional<double> size;
  if (views)
    views->forEachView(kOdDgForRead, [&size](const OdDgView& view) {
      const OdDgView::Window window = view.getWindowRectangle();
      const double pixels = std::abs(window.right - window.left);
      const double width = view.getUseCameraFlag()
                               ? view.getCamera().extents.max.x - view.getCamera().extents.min.x
                               : view.getDelta().x;
      if (!size) size = (std::fabs(width) > kGeTol ? width : 1) / std::max(pixels, 1.0);
    });
  return size.value_or(1);
}

// One of the seven, by its number.
static OdDbObjectId builtInLinetype(OdDgDatabase& design, OdDbDatabase& drawing, size_t code) {
  const OdString name = odFormat("DGN%zu", code);
  if (const OdDbObjectId present = drawing.table(OdDbFields::kLinetypes)->getAt(name))
    return present;
  const OdDbObjectId id = drawing.recordNamed(OdDbFields::kLinetypes, name);
  auto& linetype = *id.get<OdDbLinetypeTableRecord>();
  linetype.setComments("internal stroke component");
  const double pixel = pixelSize(design);
  std::vector<OdDbLinetypeTableRecord::Dash> dashes;
  double length = 0;
  for (double pixels : kBuiltIn[code - 1]) {
    dashes.emplace_back().length = pixels * pixel;
    length += std::fabs(pixels * pixel);
  }
  linetype.setDashes(dashes);
  linetype.setPatternLength(length);
  return id;
}

void importDgnLineStyles(const DgnTables& t) {
  for (size_t code = 1; code <= std::size(kBuiltIn); ++code)
    builtInLinetype(t.design, t.drawing(), code);
}

ODRX_DEFINE(OdDgnImportLineStyle)

OdDbObjectId OdDgnImportLineStyle::importLineStyle(OdDgDatabase& design, OdDbDatabase& drawing,
                                                   const OdString& name) const {
  const int code = name.size() == 4 && name.startsWith("DGN") ? name[3].unicode() - '0' : -1;
  if (code == 0) return drawing.getLinetypeContinuousId();
  return code > 0 && code < 8 ? builtInLinetype(design, drawing, size_t(code)) : OdDbObjectId();
}

}  // namespace TD_DGN_IMPORT
