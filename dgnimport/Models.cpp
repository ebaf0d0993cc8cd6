#include "dgnimport/Models.h"

#include <algorithm>

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgnimport/DgnImporter.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbLayout.h"

namespace TD_DGN_IMPORT {

std::vector<OdDgViewPtr> viewsOfModel(const OdDgModel& model) {
  std::vector<OdDgViewPtr> views;
  model.database()->forEachNonModelElement<OdDgViewGroup>(kOdDgForRead, [&](OdDgViewGroup& group) {
    if (views.empty() && group.getModelId() == model.elementId())
      group.forEachView(kOdDgForRead, [&views](OdDgView& view) { views.push_back(&view); });
  });
  return views;
}

void transformNewEntities(OdDbBlockTableRecord& block, OdDbHandle since, const OdGeMatrix3d& m) {
  if (m.isIdentity()) return;
  for (OdDbObjectId id : block.entities()) {
    auto* entity = id.handle() >= since ? id.get<OdDbEntity>() : nullptr;
    if (!entity) continue;
    if (const auto* dimension = id.get<OdDbDimension>())
      if (auto* picture = dimension->dimBlockId().get<OdDbBlockTableRecord>())
        picture->forEachEntity([&m](OdDbEntity& e) { e.transformBy(m); });
    entity->transformBy(m);
  }
}

void importModelElements(const OdDgModel& model, OdDbBlockTableRecord& into) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  const int index = context.options().importViewIndex;
  OdDgViewPtr view = context.activeView;
  std::optional<std::map<uint32_t, bool>> mask = context.levelMask;
  for (const OdDgViewPtr& v : viewsOfModel(model)) {
    if (v->getIndex() != index) continue;
    if (!view) view = v;
    // What is seen through a reference has been decided by it.
    if (!OdDgnReferenceChain::attachments().empty()) continue;
    OdSmartPtr<OdDgLevelMask> levels;
    if (!v->components()->ids().empty())
      levels = v->components()->ids().front().open<OdDgLevelMask>();
    mask = readLevelMask(levels, *model.database()->getLevelTable());
  }
  const OdDgnTemporary governing(context.activeView, view);
  const OdDgnTemporary shown(context.levelMask, mask);
  context.setBackgroundColor(model.getBackgroundColor());

  struct Placed {
    int order;
    OdDgElementPtr element;
  };
  std::vector<Placed> all;
  std::vector<uint64_t> order;  // of the references; 0 stands for the model's own elements
  for (OdDgElementId id : model.controlElements()) {
    const OdDgElementPtr element = id.openElement();
    if (const auto references = OdDgReferenceOrder::cast(element.get()))
      order = references->getAttachments();
    else if (const auto place = element ? OdDgnImportPE::drawingOrder(*element) : std::nullopt)
      all.push_back({*place, element});
  }
  for (OdDgElementId id : model.graphicElements())
    if (const OdDgElementPtr element = id.openElement()) all.push_back({0, element});

  const auto placeOf = [&order](uint64_t handle) {
    return int(std::find(order.begin(), order.end(), handle) - order.begin());
  };
  const int end = int(order.size()), own = placeOf(0);
  for (Placed& p : all) {
    if (!p.element->isKindOf(OdDgReferenceAttachmentHeader::rxClass())) continue;
    const int place = placeOf(p.element->elementId().getHandle());
    p.order = place == end ? end + 1 : place - own;
  }
  std::stable_sort(all.begin(), all.end(),
                   [](const Placed& a, const Placed& b) { return a.order < b.order; });
  for (const Placed& p : all) OdDgnImportPE::importElement(*p.element, into);
}

void importModelToModelSpace(const OdDgModel& model) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  OdDbDatabase& drawing = context.importer->drawing();
  const OdDbHandle before = drawing.handseed();
  auto& space = *drawing.getModelSpaceId().get<OdDbBlockTableRecord>();
  for (const OdDgViewPtr& view : viewsOfModel(model))
    if (view->getIndex() == context.options().importViewIndex)
      drawing.set(&OdDbHeader::LWDISPLAY, view->getShowLineWeightsFlag());
  importModelElements(model, space);
  transformNewEntities(space, before,
                       OdGeMatrix3d::translation(-model.getGlobalOrigin().asVector()));
}

void importSheetModelAsLayout(const OdDgSheetModel& model) {
  OdDbDatabase& drawing = OdDgnImportContext::current().importer->drawing();
  const OdDbDictionary& layouts = *drawing.dictionaryNamed("ACAD_LAYOUT");
  OdString name = odDbValidName(model.getName());
  if (name.isEmpty()) name = "Sheet";
  const OdString free = freeName(layouts, name);
  OdDbLayout& layout = *drawing.createLayout(free).get<OdDbLayout>();
  const double toMillimeters =
      1000 * model.getUnitConversionFactor(model.getWorkingUnit(), kMeters);
  layout.paperWidth = model.getSheetWidth() * toMillimeters;
  layout.paperHeight = model.getSheetHeight() * toMillimeters;
  layout.plotPaperUnits = 1;

  const OdDbHandle before = drawing.handseed();
  auto& block = *layout.getBlockTableRecordId().get<OdDbBlockTableRecord>();
  importModelElements(model, block);
  transformNewEntities(block, before,
                       OdGeMatrix3d::translation(-model.getGlobalOrigin().asVector()));
}

}  // namespace TD_DGN_IMPORT
