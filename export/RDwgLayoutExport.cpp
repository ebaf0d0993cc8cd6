// Sheets, and how they and the model are plotted.
#include "export/RDwgExporter.h"
#include "host/document/RBlock.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbViewport.h"
#include "plugin/services/RDwgServices.h"

namespace {

// The highest values that setPlotSettings passes on for each setting; kPlotWindow is the one plot
// type that it treats specially.
constexpr int kLastPaperUnit = 2;
constexpr int kLastRotation = 3;
constexpr int kPlotWindow = 4;
constexpr int kLastPlotType = 5;
constexpr int kLastScaleType = 34;

// What a plot can't have stays as it is.
void setPlotSettings(const RLayout& source, OdDbPlotSettings& plot) {
  // With a highest value of 3, a rotation of 4 or -1 leaves the target as it was.
  const auto setWithin = [](int& target, int value, int highest) {
    if (value >= 0 && value <= highest) target = value;
  };
  plot.paperWidth = source.plotPaperSize.x;
  plot.paperHeight = source.plotPaperSize.y;
  plot.paperSizeName = RDwgServices::toOdString(source.paperSizeName);
  plot.marginLeft = source.leftMargin;
  plot.marginBottom = source.bottomMargin;
  plot.marginRight = source.rightMargin;
  plot.marginTop = source.topMargin;
  setWithin(plot.plotPaperUnits, source.plotPaperUnits, kLastPaperUnit);
  setWithin(plot.plotRotation, source.plotRotation, kLastRotation);

  plot.plotOrigin = RDwgServices::toOdGePoint2d(source.plotOrigin);
  plot.windowMin = RDwgServices::toOdGePoint2d(source.plotWindowMin);
  plot.windowMax = RDwgServices::toOdGePoint2d(source.plotWindowMax);
  // Plotting a window needs one with an extent: if its two corners are the same, the former plot
  // type stays.
  if (source.plotType != kPlotWindow || plot.windowMin != plot.windowMax)
    setWithin(plot.plotType, source.plotType, kLastPlotType);

  // The two numbers make one scale, so both are taken or neither.
  if (source.printScaleNumerator > 0 && source.printScaleDenominator > 0) {
    plot.scaleNumerator = source.printScaleNumerator;
    plot.scaleDenominator = source.printScaleDenominator;
  }
  // Only this bit is cleared and set anew; the other flags stay.
  plot.plotFlags &= ~OdDbPlotSettings::kUseStandardScale;
  if (source.useStandardScale) plot.plotFlags |= OdDbPlotSettings::kUseStandardScale;
  if (source.standardScale > 0) plot.standardScale = source.standardScale;
  setWithin(plot.standardScaleType, source.standardScaleType, kLastScaleType);
}

// Every sheet has a viewport that stands for the sheet itself and comes first: programs take the
// first one for it.
OdSmartPtr<OdDbViewport> addOverallViewport(const RBox& seen, OdDbBlockTableRecord& sheet) {
  OdSmartPtr<OdDbViewport> viewport = odNew<OdDbViewport>();
  viewport->setNumber(1);
  // The center on the paper and the center of the view are the same point and the scale is 1, so
  // the sheet shows itself in place and at its true size.
  viewport->setCenterPoint(OdGePoint3d(RDwgServices::toOdGePoint2d(seen.getCenter())));
  viewport->setViewCenter(RDwgServices::toOdGePoint2d(seen.getCenter()));
  // A sheet without a width or height to show gets a viewport of size 1 there, not 0.
  viewport->setWidth(seen.getWidth() > kGeTol ? seen.getWidth() : 1);
  viewport->setHeight(seen.getHeight() > kGeTol ? seen.getHeight() : 1);
  viewport->setCustomScale(1);
  sheet.appendOdDbEntity(viewport);
  return viewport;
}

// The limits and what is drawn; in many drawings these lie far apart, and the limits show nothing.
RBox seenOf(const OdDbLayout& layout, const RBox& drawn) {
  RBox seen(RDwgServices::toRVector(layout.limMin), RDwgServices::toRVector(layout.limMax));
  // Say the limits go from 0 to 297 in x, and the heights overlap. A drawing from 250 to 320 then
  // gives 0 to 320, but one from 1000 to 1100 gives just itself. With nothing drawn, the limits
  // are all there is.
  if (!drawn.isValid()) return seen;
  const bool isApart = drawn.c1.x > seen.c2.x || drawn.c2.x < seen.c1.x || drawn.c1.y > seen.c2.y ||
                       drawn.c2.y < seen.c1.y;
  if (isApart) return drawn;
  seen.growToInclude(drawn);
  return seen;
}

}  // namespace

OdDbBlockTableRecord* RDwgExporter::exportSheet(const RBlock& block, const RLayout& source) {
  OdDbLayout& layout = layoutFor(source);
  layout.setTabOrder(source.tabOrder);
  // Has to come before seenOf, which reads the limits that this puts into the layout.
  exportLayout(source, layout);
  auto* sheet = layout.getBlockTableRecordId().get<OdDbBlockTableRecord>();
  const RBox drawn = getDocument().getBlockBoundingBox(block.getId());
  const OdSmartPtr<OdDbViewport> overall = addOverallViewport(seenOf(layout, drawn), *sheet);
  for (RObject::Id id : getDocument().queryBlockEntities(block.getId())) {
    // The viewport made from the limits and the drawing is a default. Where the document has an
    // overall one itself, its values are written over that, so the sheet doesn't get a second one.
    auto* viewport = dynamic_cast<RViewportEntity*>(getDocument().queryEntityDirect(id));
    if (!viewport || !viewport->getData().overall || viewport->isUndone()) continue;
    // A page without a proper view of itself is no reason to lose the page.
    try {
      exportViewportEntity(*sheet, *viewport, overall);
    } catch (const OdError& e) {
      RDwgServices::printErrorStackTrace(e);
    }
  }
  return sheet;
}

// The one that was shown last. Old releases hold no other, which must not be an empty one.
const RLayout* RDwgExporter::mainSheet() const {
  const RDocument& document = getDocument();
  const RBlock* shown = document.queryBlockDirect(document.getBlockId("*Paper_Space"));
  // A sheet counts as empty if it has no entities, or just undone ones and its overall viewport.
  const auto isEmpty = [&](const RBlock& sheet) {
    const RStorage::IdList& ids = document.queryBlockEntities(sheet.getId());
    return std::all_of(ids.begin(), ids.end(), [&](RObject::Id id) {
      const REntity* entity = document.queryEntityDirect(id);
      const auto* viewport = dynamic_cast<const RViewportEntity*>(entity);
      return entity->isUndone() || (viewport && viewport->getData().overall);
    });
  };
  // The first other sheet with content takes its place. If there is none, the choice stays as it
  // was, which may be null.
  if (version < OdDb::kR13 && (!shown || isEmpty(*shown)))
    for (const RObject::Id id : document.queryAllBlocks()) {
      const RBlock* block = document.queryBlockDirect(id);
      if (id == document.getModelSpaceBlockId() || block->getLayoutId() == RObject::INVALID_ID ||
          isEmpty(*block))
        continue;
      shown = block;
      break;
    }
  return shown ? document.queryLayoutDirect(shown->getLayoutId()) : nullptr;
}

// The main sheet takes over the one that every drawing has.
OdDbLayout& RDwgExporter::layoutFor(const RLayout& source) {
  auto* own =
      database->getPaperSpaceId().get<OdDbBlockTableRecord>()->getLayoutId().get<OdDbLayout>();
  // Done once, for whichever sheet is written first: the main sheet's name goes to the drawing's
  // own layout before another sheet can take it. Without a main sheet, the first one written
  // becomes it.
  if (!paperSpaceLayoutDone) {
    const RLayout* shown = mainSheet();
    if (!shown) shown = &source;
    shownLayoutId_ = shown->getId();
    paperSpaceLayoutDone = true;
    // Under a name that is taken ("Model") it can't: then it keeps its own.
    const QString name = shown->getName();
    // The taken name may be the one that this layout has already, and fixSymbolTableName would
    // make it end in "_1". So it is tried unchanged, and if the renaming fails, the export goes
    // on.
    const QString valid =
        isNameTaken("layout", name, false) ? name : fixSymbolTableName("layout", name);
    try {
      database->renameLayout(own->objectId(), RDwgServices::toOdString(valid));
    } catch (const OdError& e) {
      RDwgServices::printErrorStackTrace(e);
    }
  }
  if (source.getId() == shownLayoutId_) return *own;
  // Each other sheet gets a layout of its own, under a name that is made unique first.
  const QString name = fixSymbolTableName("layout", source.getName());
  return *database->createLayout(RDwgServices::toOdString(name)).get<OdDbLayout>();
}

void RDwgExporter::exportLayout(const RLayout& source, OdDbLayout& layout) {
  layout.layoutFlags = database->header().PSLTSCALE;  // of all sheets, and then of this one
  // Limits that hasPlace turns down leave the layout's own values, which exportSheet then works
  // with; the extents below are treated alike.
  if (RDwgServices::hasPlace(RBox(source.minLimits, source.maxLimits))) {
    layout.limMin = RDwgServices::toOdGePoint2d(source.minLimits);
    layout.limMax = RDwgServices::toOdGePoint2d(source.maxLimits);
  }
  layout.insBase = RDwgServices::toOdGePoint3d(source.insertionBase);
  if (RDwgServices::hasPlace(RBox(source.minExtents, source.maxExtents))) {
    layout.extMin = RDwgServices::toOdGePoint3d(source.minExtents);
    layout.extMax = RDwgServices::toOdGePoint3d(source.maxExtents);
  }
  setPlotSettings(source, layout);
  if (settings_.customProperties) exportXData(source, layout);
}
