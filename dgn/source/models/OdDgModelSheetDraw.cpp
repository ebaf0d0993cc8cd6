#include "dgn/source/models/OdDgModelSheetDraw.h"

#include <algorithm>

#include "dgn/source/db/OdDgDatabase.h"

ODRX_DEFINE(OdDgModelSheetPE)
ODRX_DEFINE(OdDgModelSheetDraw)

OdDgSheetFrame::OdDgSheetFrame(const OdDgModel& model)
    : sheet(model.findLinkage<OdDgSheetModelLinkage>()), unit_(model.convertUORsToWorkingUnits(1)) {
  constexpr int kMillimeters = 40;
  constexpr double kUsualWidth = 0.297, kUsualHeight = 0.21;  // metres
  if (!sheet) {
    sheet = OdDgSheetModelLinkage::createObject();
    sheet->sheetFlags = 0;
    sheet->paperUnit = initUnitDefinition(kMillimeters);
    sheet->width = sheet->height = 0;
  }
  const double uors = model.getUnitConversionFactor(kMeters, kUors);
  if (!(sheet->width > kGeTol)) sheet->width = kUsualWidth * uors;
  if (!(sheet->height > kGeTol)) sheet->height = kUsualHeight * uors;
  for (double* margin :
       {&sheet->leftMargin, &sheet->rightMargin, &sheet->topMargin, &sheet->bottomMargin})
    if (!(*margin >= 0)) *margin = 0;
  const auto scale = model.peekLinkage<OdDgSheetAnnotationScaleLinkage>();
  if (scale && scale->annotationScale > kGeTol) annotationScale = scale->annotationScale;
}

OdGePoint3dArray OdDgSheetFrame::corners(bool withMargins) const {
  const double scale = unit_ * annotationScale, marginScale = withMargins ? scale : 0;
  const OdGeVector3d x = OdGeVector3d::kXAxis.rotateBy(sheet->rotation, OdGeVector3d::kZAxis);
  const OdGeVector3d y = OdGeVector3d::kYAxis.rotateBy(sheet->rotation, OdGeVector3d::kZAxis);
  const OdGePoint3d origin(sheet->originX * scale, sheet->originY * scale, 0);
  const double left = -sheet->leftMargin * marginScale;
  const double right = sheet->width * scale + sheet->rightMargin * marginScale;
  const double bottom = -sheet->bottomMargin * marginScale;
  const double top = sheet->height * scale + sheet->topMargin * marginScale;
  return {origin + x * left + y * bottom, origin + x * right + y * bottom,
          origin + x * right + y * top, origin + x * left + y * top};
}

bool OdDgSheetFrame::hasVisiblePrintArea() const {
  return sheet->sheetFlags & OdDgSheetModelLinkage::kShowPrintArea &&
         std::max({sheet->leftMargin, sheet->rightMargin, sheet->topMargin, sheet->bottomMargin}) >
             kGeTol;
}

// Grey and closed.
static void drawFrame(OdGiWorldDraw& draw, OdGePoint3dArray corners, OdDgElementId linetype) {
  const OdGiSavedTraits saved(draw.subEntityTraits());
  OdGiTraits traits = draw.subEntityTraits().get();
  traits.color = OdCmColor::rgb(74, 74, 74);
  traits.lineWeight = 0;
  traits.linetype = linetype;
  draw.subEntityTraits().setAll(traits);
  corners.append(corners[0]);
  draw.geometry().polyline(corners.size(), corners.begin());
}

bool OdDgModelSheetDraw::worldDrawOwn(OdGiWorldDraw& draw) const {
  constexpr uint32_t kSolid = 0, kDashed = 2;
  const OdDgModelPtr model = model_.openElement();
  if (!model) return true;
  const auto lineStyle = [&model](uint32_t entryId) {
    return model->database() ? model->database()->getLineStyleId(entryId) : OdDgElementId();
  };
  const OdDgSheetFrame frame(*model);
  const OdGePoint3dArray boundary = frame.boundary(), printArea = frame.printArea();
  const auto program = OdDgModelSheetPE::cast(model);
  if (program) program->beforeSheetFrame(*model, draw, boundary);
  if (!(frame.sheet->sheetFlags & OdDgSheetModelLinkage::kShowSheetBorder)) return true;
  if (!program || !program->drawSheetBorder(*model, draw, boundary))
    drawFrame(draw, boundary, lineStyle(kSolid));
  if (frame.hasVisiblePrintArea() && (!program || !program->drawPrintArea(*model, draw, printArea)))
    drawFrame(draw, printArea, lineStyle(kDashed));
  return true;
}
