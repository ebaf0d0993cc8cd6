#include "dgnimport/Visibility.h"

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgTagElement.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/solids/SurfaceOrSolidGeometry.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgnimport/Layers.h"
#include "dgnimport/OdDgnImportContext.h"

namespace TD_DGN_IMPORT {

namespace {

// What is one thing made of parts lies on the level of its first part. None for other cells, whose
// parts are asked one by one.
std::optional<uint32_t> decidingLevel(const OdDgGraphicsElement& element) {
  OdDgGraphicsElementPtr part;
  if (const auto cell = OdDgCellHeader::cast(&element))
    part = isJudgedAsWhole(*cell) ? findFirstGraphicChild(*cell) : nullptr;
  else if (const auto solid = OdDgSurfaceOrSolid::cast(&element))
    part = findFirstBoundary(*solid);
  else
    return element.getLevelEntryId();
  return part ? std::optional(part->getLevelEntryId()) : std::nullopt;
}

bool isInvisible(const OdDgGraphicsElement& element) {
  const int elementClass = element.getElementClass();
  if (element.isInvisibleOverridable() || elementClass == element.kLinearPatterned ||
      elementClass == element.kConstructionRule)
    return true;
  const auto tag = OdDgTagElement::cast(&element);
  return tag && !tag->isShown(!odDgModelOf(*tag), !OdDgnReferenceChain::attachments().empty());
}

bool isHiddenByView(const OdDgGraphicsElement& element) {
  const OdDgView* view = OdDgnImportContext::current().activeView;
  if (!view) return false;
  const int type = element.getElementType();
  return (element.getElementClass() == OdDgGraphicsElement::kConstruction &&
          !view->getShowConstructionsFlag()) ||
         (type == OdDgType::kDimension && !view->getShowDimensionsFlag()) ||
         (type == OdDgType::kTag && !view->getShowTagsFlag()) ||
         ((type == OdDgType::kText || type == OdDgType::kTextNode) && view->getHideTextFlag());
}

}  // namespace

OdDgGraphicsElementPtr findFirstGraphicChild(const OdDgElement& element) {
  if (!element.components()) return nullptr;
  std::vector<OdDgElementId> waiting(element.components()->ids().rbegin(),
                                     element.components()->ids().rend());
  while (!waiting.empty()) {
    const auto part = waiting.back().open<OdDgGraphicsElement>();
    waiting.pop_back();
    if (!part) continue;
    if (!part->isKindOf(OdDgCellHeader::rxClass())) return part;
    waiting.insert(waiting.end(), part->components()->ids().rbegin(),
                   part->components()->ids().rend());
  }
  return nullptr;
}

OdDgGraphicsElementPtr findFirstBoundary(const OdDgSurfaceOrSolid& solid) {
  try {
    for (const BoundaryGroup& group : SurfaceOrSolidGeometry(solid).collectBoundaryGroups())
      if (!group.boundaries.empty()) return group.boundaries.front();
  } catch (const OdError&) {
    // Its components are no surface: they are drawn one by one, each on its level.
  }
  return nullptr;
}

bool isJudgedAsWhole(const OdDgCellHeader& cell) {
  return cell.getBRepEntityType() || cell.hasClosedGeometry();
}

bool isLevelShown(OdDgDatabase* design, uint32_t entryId) {
  const auto record = design ? design->getLevelTable()->openRecord(entryId) : nullptr;
  return (!record || shownLevel(record->elementId()).open<OdDgLevelTableRecord>()->isVisible()) &&
         OdDgnImportContext::current().isLevelVisible(entryId);
}

bool isElementVisible(const OdDgGraphicsElement& element) {
  return !isInvisible(element) &&
         isLevelShown(element.database(),
                      decidingLevel(element).value_or(element.getLevelEntryId())) &&
         !isHiddenByView(element);
}

bool isVisibleOnItsLayer(const OdDgGraphicsElement& element) {
  const OdDgnImportContext& context = OdDgnImportContext::current();
  const std::optional<uint32_t> level = context.levelMask ? decidingLevel(element) : std::nullopt;
  return !isInvisible(element) && (!level || context.isLevelVisible(*level)) &&
         !isHiddenByView(element);
}

}  // namespace TD_DGN_IMPORT
