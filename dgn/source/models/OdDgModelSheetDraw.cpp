/*
 * Works out the rectangles of a sheet from the model's sheet linkage and draws them as grey
 * outlines. The frame is built afresh for each drawing, with usable sizes put in where the linkage
 * has none, and its corners come out in working units. An extension of the model's class is asked
 * before the frame, for the border and for the print area, in that order; an outline that it
 * declines is drawn here.
 */
#include "dgn/source/models/OdDgModelSheetDraw.h"

#include <algorithm>

#include "dgn/source/db/OdDgDatabase.h"

ODRX_DEFINE(OdDgModelSheetPE)
ODRX_DEFINE(OdDgModelSheetDraw)

OdDgSheetFrame::OdDgSheetFrame(const OdDgModel& model)
    : sheet(model.findLinkage<OdDgSheetModelLinkage>()), unit_(model.convertUORsToWorkingUnits(1)) {
  constexpr double kUsualWidth = 297, kUsualHeight = 210;  // millimetres
  const bool isNew = !sheet;
  if (isNew) {
    sheet = OdDgSheetModelLinkage::createObject();
    sheet->setSheetFlags(0);
    sheet->setSheetUnits(initUnitDefinition(OdDgUnitCode::kMillimeters));
  }
  // A sheet that is in no design has no other units than these.
  const double uors = model.database() ? model.getUnitConversionFactor(kMeters, kUors) / 1000
                                       : model.convertWorkingUnitsToUORs(1);
  // The negated comparisons catch NaN as well as sizes that are too small. If a millimetre has
  // 1000 UORs, the usual width is stored as 297000.
  if (isNew || !(sheet->getWidth() > kGeTol)) sheet->setWidth(kUsualWidth * uors);
  if (isNew || !(sheet->getHeight() > kGeTol)) sheet->setHeight(kUsualHeight * uors);
  if (!(sheet->getLeftMargin() >= 0)) sheet->setLeftMargin(0);
  if (!(sheet->getRightMargin() >= 0)) sheet->setRightMargin(0);
  if (!(sheet->getTopMargin() >= 0)) sheet->setTopMargin(0);
  if (!(sheet->getBottomMargin() >= 0)) sheet->setBottomMargin(0);
  const auto scale = model.peekLinkage<OdDgSheetAnnotationScaleLinkage>();
  if (scale && scale->getAnnotationScale() > kGeTol) annotationScale = scale->getAnnotationScale();
}

OdGePoint3dArray OdDgSheetFrame::corners(bool withMargins) const {
  // The annotation scale enlarges sizes and margins but doesn't move the origin. With one UOR to
  // the working unit, a width of 297 and side margins of 10 at scale 2 run from -20 to 614 with
  // margins and from 0 to 594 without.
  const double scale = unit_ * annotationScale, marginScale = withMargins ? scale : 0;
  const OdGeVector3d x = OdGeVector3d::kXAxis.rotateBy(sheet->getRotation(), OdGeVector3d::kZAxis);
  const OdGeVector3d y = OdGeVector3d::kYAxis.rotateBy(sheet->getRotation(), OdGeVector3d::kZAxis);
  const OdGePoint3d origin(sheet->getOriginX() * unit_, sheet->getOriginY() * unit_, 0);
  const double left = -sheet->getLeftMargin() * marginScale;
  const double right = sheet->getWidth() * scale + sheet->getRightMargin() * marginScale;
  const double bottom = -sheet->getBottomMargin() * marginScale;
  const double top = sheet->getHeight() * scale + sheet->getTopMargin() * marginScale;
  return {origin + x * left + y * bottom, origin + x * right + y * bottom,
          origin + x * right + y * top, origin + x * left + y * top};
}

bool OdDgSheetFrame::hasVisiblePrintArea() const {
  // Without a margin the print area coincides with the border, and a second outline would lie on
  // the first.
  return sheet->getSheetFlags() & OdDgSheetModelLinkage::kShowPrintArea &&
         std::max({sheet->getLeftMargin(), sheet->getRightMargin(), sheet->getTopMargin(),
                   sheet->getBottomMargin()}) > kGeTol;
}

// Grey and closed.
static void drawFrame(OdGiWorldDraw& draw, OdGePoint3dArray corners, OdDgElementId linetype) {
  // Nothing reads this again: it works by its lifetime, so it must be made before setAll() and
  // last until the outline is drawn.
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
  // The border's flag governs the print area too, though the extension has had its first call by
  // now. A linkage made by OdDgSheetFrame has no flags, so a model without one of its own ends
  // here.
  if (!(frame.sheet->getSheetFlags() & OdDgSheetModelLinkage::kShowSheetBorder)) return true;
  if (!program || !program->drawSheetBorder(*model, draw, boundary))
    drawFrame(draw, boundary, lineStyle(kSolid));
  if (frame.hasVisiblePrintArea() && (!program || !program->drawPrintArea(*model, draw, printArea)))
    drawFrame(draw, printArea, lineStyle(kDashed));
  return true;
}
