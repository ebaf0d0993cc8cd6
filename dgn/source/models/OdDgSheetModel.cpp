#include "dgn/source/models/OdDgSheetModel.h"

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/tables/OdDgView.h"

ODRX_DEFINE(OdDgModelSheetPE)
ODRX_DEFINE(OdDgSheetModel)

namespace {

struct SheetSize {
  const char* name;
  double width, height, margin;  // metres
};
constexpr double kCut = 0.00635;
constexpr SheetSize kSheetSizes[] = {{"CUSTOM", 0, 0, 0},
                                     {"ANSI A", 0.2794, 0.2159, 0},
                                     {"ANSI A (Cut Sheet)", 0.2794, 0.2159, kCut},
                                     {"ANSI B", 0.4318, 0.2794, 0},
                                     {"ANSI B (Cut Sheet)", 0.4318, 0.2794, kCut},
                                     {"ANSI C", 0.5588, 0.4318, 0},
                                     {"ANSI C (Cut Sheet)", 0.5588, 0.4318, kCut},
                                     {"ANSI D", 0.8636, 0.5588, 0},
                                     {"ANSI D (Cut Sheet)", 0.8636, 0.5588, kCut},
                                     {"ANSI E)", 1.1176, 0.8636, 0},
                                     {"ANSI E (Cut Sheet)", 1.1176, 0.8636, kCut},
                                     {"Arch A", 0.3048, 0.2286, 0},
                                     {"Arch B", 0.4572, 0.3048, 0},
                                     {"Arch C", 0.6096, 0.4572, 0},
                                     {"Arch D", 0.9144, 0.6096, 0},
                                     {"Arch E", 1.2192, 0.9144, 0},
                                     {"Arch F", 1.0668, 0.762, 0},
                                     {"ISO A0", 1.189, 0.841, 0},
                                     {"ISO A1", 0.841, 0.594, 0},
                                     {"ISO A2", 0.594, 0.42, 0},
                                     {"ISO A3", 0.42, 0.297, 0},
                                     {"ISO A4", 0.297, 0.21, 0}};

}  // namespace

OdDgSheetModel::Linkage OdDgSheetModel::sheet() const {
  Linkage linkage = findLinkage<OdDgSheetModelLinkage>();
  if (!linkage) {
    linkage = OdDgSheetModelLinkage::createObject();
    linkage->sheetFlags = 0;
    linkage->paperUnit = unitDefinition(40);
    linkage->width = linkage->height = 0;
  }
  const double uors = getUnitConversionFactor(kMeters, kUors);
  if (!(linkage->width > kGeTol)) linkage->width = 0.297 * uors;
  if (!(linkage->height > kGeTol)) linkage->height = 0.21 * uors;
  for (double* margin :
       {&linkage->leftMargin, &linkage->rightMargin, &linkage->topMargin, &linkage->bottomMargin})
    if (!(*margin >= 0)) *margin = 0;
  return linkage;
}

void OdDgSheetModel::setLength(double OdDgSheetModelLinkage::*member, double value, double above) {
  if (!(value >= 0) || (above > 0 && value <= above)) return;
  const Linkage linkage = sheet();
  linkage.get()->*member = convertWorkingUnitsToUORs(value);
  replaceLinkage(linkage.get());
}

void OdDgSheetModel::setFlag(OdDgSheetModelLinkage::SheetFlag flag, bool on) {
  const Linkage linkage = sheet();
  linkage->sheetFlags = on ? linkage->sheetFlags | flag : linkage->sheetFlags & ~flag;
  replaceLinkage(linkage.get());
}

OdGePoint2d OdDgSheetModel::getSheetOrigin() const {
  return {length(&OdDgSheetModelLinkage::originX), length(&OdDgSheetModelLinkage::originY)};
}

void OdDgSheetModel::setSheetOrigin(const OdGePoint2d& origin) {
  const Linkage linkage = sheet();
  linkage->originX = convertWorkingUnitsToUORs(origin.x);
  linkage->originY = convertWorkingUnitsToUORs(origin.y);
  replaceLinkage(linkage.get());
}

void OdDgSheetModel::setSheetRotation(double angle) {
  const Linkage linkage = sheet();
  linkage->rotation = angle;
  replaceLinkage(linkage.get());
}

void OdDgSheetModel::setSheetUnits(const OdDgModelUnitDescription& unit) {
  const Linkage linkage = sheet();
  linkage->paperUnit = unit;
  replaceLinkage(linkage.get());
}

double OdDgSheetModel::getAnnotationScale() const {
  const auto linkage = findLinkage<OdDgSheetAnnotationScaleLinkage>();
  return linkage && linkage->annotationScale > kGeTol ? linkage->annotationScale : 1;
}

void OdDgSheetModel::setAnnotationScale(double scale) {
  if (!(scale > kGeTol)) return;
  auto linkage = findLinkage<OdDgSheetAnnotationScaleLinkage>();
  if (!linkage) linkage = OdDgSheetAnnotationScaleLinkage::createObject();
  linkage->annotationScale = scale;
  replaceLinkage(linkage->isNonDefault() ? linkage.get() : nullptr);
}

uint32_t OdDgSheetModel::getSheetNumber() const {
  const auto linkage = findLinkage<OdDgSheetModelExtensionLinkage>();
  return linkage ? linkage->sheetNumber : 0;
}

void OdDgSheetModel::setSheetNumber(uint32_t number) {
  auto linkage = findLinkage<OdDgSheetModelExtensionLinkage>();
  if (!linkage) linkage = OdDgSheetModelExtensionLinkage::createObject();
  linkage->sheetNumber = number;
  replaceLinkage(linkage->isNonDefault() ? linkage.get() : nullptr);
}

void OdDgSheetModel::setStandardSheetSize(int index) {
  if (index < 0 || index >= int(std::size(kSheetSizes))) return;
  const SheetSize& size = kSheetSizes[index];
  setSheetSizeName(size.name);
  if (!index) return;
  const double unit = getUnitConversionFactor(kMeters, getWorkingUnit());
  setSheetWidth(size.width * unit);
  setSheetHeight(size.height * unit);
  for (auto set : {&OdDgSheetModel::setLeftMargin, &OdDgSheetModel::setRightMargin,
                   &OdDgSheetModel::setTopMargin, &OdDgSheetModel::setBottomMargin})
    (this->*set)(size.margin * unit);
}

void OdDgSheetModel::scaleOwn(double factor) {
  OdDgModel::scaleOwn(factor);
  if (factor == 1) return;
  const Linkage l = sheet();
  for (double* length : {&l->originX, &l->originY, &l->width, &l->height, &l->leftMargin,
                         &l->rightMargin, &l->topMargin, &l->bottomMargin})
    *length *= factor;
  replaceLinkage(l.get());
}

OdGePoint3dArray OdDgSheetModel::corners(bool withMargins) const {
  const Linkage l = sheet();
  const double f = convertUORsToWorkingUnits(1) * getAnnotationScale(), m = withMargins ? f : 0;
  const OdGeVector3d x = OdGeVector3d::kXAxis.rotateBy(l->rotation, OdGeVector3d::kZAxis);
  const OdGeVector3d y = OdGeVector3d::kYAxis.rotateBy(l->rotation, OdGeVector3d::kZAxis);
  const OdGePoint3d origin(l->originX * f, l->originY * f, 0);
  const double left = -l->leftMargin * m, right = l->width * f + l->rightMargin * m,
               bottom = -l->bottomMargin * m, top = l->height * f + l->topMargin * m;
  return {origin + x * left + y * bottom, origin + x * right + y * bottom,
          origin + x * right + y * top, origin + x * left + y * top};
}

bool OdDgSheetModel::hasVisiblePrintArea() const {
  const Linkage l = sheet();
  return getShowPrintArea() &&
         std::max({l->leftMargin, l->rightMargin, l->topMargin, l->bottomMargin}) > kGeTol;
}

OdResult OdDgSheetModel::getGeomExtentsInPlaneOwn(OdDgElementId viewId,
                                                  OdGeExtents3d& extents) const {
  OdDgModel::getGeomExtentsInPlaneOwn(viewId, extents);
  const auto view = viewId.open<OdDgView>();
  if (getShowBorder() && (!view || view->getClipElementId().isNull()))
    for (const OdGePoint3d& corner : getSheetBoundary()) extents.addPoint(corner);
  return extents.isValidExtents() ? eOk : eInvalidExtents;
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

bool OdDgSheetModel::worldDrawOwn(OdGiWorldDraw& draw) const {
  if (getShowBorder()) {
    const auto lineStyle = [this](uint32_t entryId) {
      return database() ? database()->getLineStyleId(entryId) : OdDgElementId();
    };
    const auto application = OdDgModelSheetPE::cast(this);
    const OdGePoint3dArray boundary = getSheetBoundary(), printArea = getSheetPrintArea();
    if (application) application->beforeSheetFrame(*this, draw, boundary);
    if (!application || !application->drawSheetBorder(*this, draw, boundary))
      drawFrame(draw, boundary, lineStyle(0));
    if (hasVisiblePrintArea() &&
        (!application || !application->drawPrintArea(*this, draw, printArea)))
      drawFrame(draw, printArea, lineStyle(2));  // dashed
  }
  return OdDgModel::worldDrawOwn(draw);
}
