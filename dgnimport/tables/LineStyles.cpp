// Line styles become line types.
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgnimport/Tables.h"
#include "kit/database/OdDbRecords.h"

namespace TD_DGN_IMPORT {

// The seven that every design has, in pixels of the screen: lines, and gaps below 0.
static const std::vector<double> kBuiltIn[] = {
    {0, -6}, {4, -4}, {8, -4}, {8, -4, 0, -4}, {2, -4}, {0, -3, 6, -3, 0, -3}, {8, -3, 2, -3}};

// Drawing units in a pixel of the first view, as the design was last seen.
static double pixelSize(OdDgDatabase& design) {
  const uint64_t group = design.getDesignFileHeader()->getActiveViewGroupHandle();
  const auto views = design.getElementId(group).open<OdDgViewGroup>();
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

void importDgnLineStyles(const DgnTables& t) {
  const double pixel = pixelSize(t.design);
  for (unsigned i = 0; i < std::size(kBuiltIn); ++i) {
    const OdString name = odFormat("DGN%u", i + 1);
    if (t.drawing().table(OdDbFields::kLinetypes)->has(name)) continue;
    auto& linetype =
        *t.drawing().recordNamed(OdDbFields::kLinetypes, name).get<OdDbLinetypeTableRecord>();
    linetype.setComments("internal stroke component");
    std::vector<OdDbLinetypeTableRecord::Dash> dashes(kBuiltIn[i].size());
    double length = 0;
    for (size_t d = 0; d < dashes.size(); ++d) {
      dashes[d].length = kBuiltIn[i][d] * pixel;
      length += std::fabs(dashes[d].length);
    }
    linetype.setDashes(dashes);
    linetype.setPatternLength(length);
  }
}

}  // namespace TD_DGN_IMPORT
