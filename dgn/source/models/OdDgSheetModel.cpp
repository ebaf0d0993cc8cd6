/*
 * Gives a sheet model its settings, which live in linkages rather than in fields. Getters and
 * setters go through sheet(), which takes the linkage from a new OdDgSheetFrame and so has usable
 * sizes even when the model has no linkage. A setter changes that linkage, with lengths converted
 * to UORs, and hands it to replaceLinkage(). The first setter on a model without a linkage
 * therefore stores the usual sizes along with its own value.
 */
#include "dgn/source/models/OdDgSheetModel.h"

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/tables/OdDgView.h"

ODRX_DEFINE(OdDgSheetModel)

namespace {

struct SheetSize {
  const char* name;
  double width, height, margin;  // metres
};
// A quarter of an inch, on each side.
constexpr double kCut = 0.00635;
// The place in this list is the index that setStandardSheetSize() takes, so new sizes belong at
// the end. Width and height are those of the print area and the margins lie outside: "ANSI A (Cut
// Sheet)" makes a paper of 0.2921 by 0.2286.
constexpr SheetSize kSheetSizes[] = {{"CUSTOM", 0, 0, 0},
                                     {"ANSI A", 0.2794, 0.2159, 0},
                                     {"ANSI A (Cut Sheet)", 0.2794, 0.2159, kCut},
                                     {"ANSI B", 0.4318, 0.2794, 0},
                                     {"ANSI B (Cut Sheet)", 0.4318, 0.2794, kCut},
                                     {"ANSI C", 0.5588, 0.4318, 0},
                                     {"ANSI C (Cut Sheet)", 0.5588, 0.4318, kCut},
                                     {"ANSI D", 0.8636, 0.5588, 0},
                                     {"ANSI D (Cut Sheet)", 0.8636, 0.5588, kCut},
                                     {"ANSI E", 1.1176, 0.8636, 0},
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

void OdDgSheetModel::setLength(void (OdDgSheetModelLinkage::*set)(double), double value,
                               double above) {
  // The first test also turns away NaN. Width and height pass a tolerance as their lower limit and
  // must exceed it; margins pass 0, which switches the second test off, so that a margin of 0 is
  // accepted.
  if (!(value >= 0) || (above > 0 && value <= above)) return;
  const Linkage linkage = sheet();
  (linkage.get()->*set)(convertWorkingUnitsToUORs(value));
  replaceLinkage(linkage.get());
}

void OdDgSheetModel::setFlag(OdDgSheetModelLinkage::SheetFlag flag, bool on) {
  const Linkage linkage = sheet();
  linkage->setSheetFlags(on ? linkage->getSheetFlags() | flag : linkage->getSheetFlags() & ~flag);
  replaceLinkage(linkage.get());
}

OdGePoint2d OdDgSheetModel::getSheetOrigin() const {
  return {convertUORsToWorkingUnits(sheet()->getOriginX()),
          convertUORsToWorkingUnits(sheet()->getOriginY())};
}

void OdDgSheetModel::setSheetOrigin(const OdGePoint2d& origin) {
  const Linkage linkage = sheet();
  linkage->setOriginX(convertWorkingUnitsToUORs(origin.x));
  linkage->setOriginY(convertWorkingUnitsToUORs(origin.y));
  replaceLinkage(linkage.get());
}

void OdDgSheetModel::setSheetRotation(double angle) {
  const Linkage linkage = sheet();
  // OdDgSheetFrame turns the frame by this angle around the sheet's origin, the lower left corner
  // of the print area and not of the paper.
  linkage->setRotation(angle);
  replaceLinkage(linkage.get());
}

void OdDgSheetModel::setSheetUnits(const OdDgModelUnitDescription& unit) {
  const Linkage linkage = sheet();
  linkage->setSheetUnits(unit);
  replaceLinkage(linkage.get());
}

void OdDgSheetModel::setAnnotationScale(double scale) {
  // The same limit as in OdDgSheetFrame, which falls back to 1 for a scale that isn't above it.
  if (!(scale > kGeTol)) return;
  auto linkage = findLinkage<OdDgSheetAnnotationScaleLinkage>();
  if (!linkage) linkage = OdDgSheetAnnotationScaleLinkage::createObject();
  linkage->setAnnotationScale(scale);
  // A linkage that reports no scale after the change is passed on as null instead of being stored.
  replaceLinkage(linkage->hasAnnotationScale() ? linkage.get() : nullptr);
}

uint32_t OdDgSheetModel::getSheetNumber() const {
  const auto linkage = findLinkage<OdDgSheetModelExtensionLinkage>();
  return linkage ? linkage->getSheetNumber() : 0;
}

void OdDgSheetModel::setSheetNumber(uint32_t number) {
  auto linkage = findLinkage<OdDgSheetModelExtensionLinkage>();
  if (!linkage) linkage = OdDgSheetModelExtensionLinkage::createObject();
  linkage->setSheetNumber(number);
  replaceLinkage(linkage->hasExtension() ? linkage.get() : nullptr);
}

void OdDgSheetModel::setStandardSheetSize(int index) {
  if (index < 0 || index >= int(std::size(kSheetSizes))) return;
  const SheetSize& size = kSheetSizes[index];
  setSheetSizeName(size.name);
  if (!index) return;
  // Working units to the metre. In millimetres this is 1000, so index 21 gives 297 by 210 with
  // margins of 0. Origin, rotation and annotation scale stay as they were.
  const double unit = getUnitConversionFactor(kMeters, getWorkingUnit());
  setSheetWidth(size.width * unit);
  setSheetHeight(size.height * unit);
  for (auto set : {&OdDgSheetModel::setLeftMargin, &OdDgSheetModel::setRightMargin,
                   &OdDgSheetModel::setTopMargin, &OdDgSheetModel::setBottomMargin})
    (this->*set)(size.margin * unit);
}

void OdDgSheetModel::scaleOwn(double factor) {
  OdDgModel::scaleOwn(factor);
  // Leaving here also spares a model without a linkage from being given one that holds the usual
  // sizes.
  if (factor == 1) return;
  const Linkage l = sheet();
  // The lengths are scaled in UORs as they are stored. The annotation scale must stay out of this:
  // the frame multiplies the sizes by it, and they would grow twice.
  l->setOriginX(l->getOriginX() * factor);
  l->setOriginY(l->getOriginY() * factor);
  l->setWidth(l->getWidth() * factor);
  l->setHeight(l->getHeight() * factor);
  l->setLeftMargin(l->getLeftMargin() * factor);
  l->setRightMargin(l->getRightMargin() * factor);
  l->setTopMargin(l->getTopMargin() * factor);
  l->setBottomMargin(l->getBottomMargin() * factor);
  replaceLinkage(l.get());
}

OdResult OdDgSheetModel::getGeomExtentsInPlaneOwn(OdDgElementId viewId,
                                                  OdGeExtents3d& extents) const {
  // The result of the base class is left aside because a sheet without elements can still have
  // extents from its border. What counts is whether the extents are valid at the end.
  OdDgModel::getGeomExtentsInPlaneOwn(viewId, extents);
  const auto view = viewId.open<OdDgView>();
  if (getShowBorder() && (!view || view->getClipElementId().isNull()))
    for (const OdGePoint3d& corner : getSheetBoundary()) extents.addPoint(corner);
  return extents.isValidExtents() ? eOk : eInvalidExtents;
}
