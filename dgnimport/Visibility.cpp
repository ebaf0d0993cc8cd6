/*
 * Decides whether an element is seen from its own settings, the switches of the view and its
 * level. For elements that become entities, setSeen writes the result on the entity and notes in
 * the context's hiddenByLevels those that the level alone hides. switchOffHiddenLayers reads that
 * set, so it has to run after the entities are made and their visibility is set. Where a layer
 * holds nothing but such entities, it trades their hiding for a layer that is off.
 */
#include "dgnimport/Visibility.h"

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgTagElement.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/solids/SurfaceOrSolidGeometry.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgnimport/Layers.h"
#include "dgnimport/OdDgnImportContext.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbRecords.h"

namespace TD_DGN_IMPORT {

namespace {

// Null where the components make no surface.
OdDgGraphicsElementPtr findFirstBoundary(const OdDgSurfaceOrSolid& solid) {
  try {
    for (const BoundaryGroup& group : SurfaceOrSolidGeometry(solid).collectBoundaryGroups())
      if (!group.boundaries.empty()) return group.boundaries.front();
  } catch (const OdError&) {
    // Its components are no surface: they are drawn one by one, each on its level.
  }
  return nullptr;
}

// What is one thing made of parts lies on the level of its first part. None for other cells, whose
// parts are asked one by one.
std::optional<uint32_t> decidingLevel(const OdDgGraphicsElement& element) {
  // No value means that the level has no say here, and isItsLevelSeen then takes the element as
  // seen. That also happens to a solid or an area with holes in which no first part is found.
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

// What remains are the switches that concern the element and are off. If it depends on bits 0110
// and the view has 0010 on, 0100 is left and the element is hidden.
bool isHiddenByView(const OdDgGraphicsElement& element) {
  return switchesThatHide(element) & ~OdDgnImportContext::current().look.switches();
}

}  // namespace

OdDgGraphicsElementPtr findFirstGraphicChild(const OdDgElement& element) {
  if (!element.components()) return nullptr;
  // The ids are stacked in reverse, so the first part is on top. A cell's parts go above its later
  // siblings, which keeps the order of the design: for a cell with B and C, followed by D, B is
  // found before D.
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

bool isJudgedAsWhole(const OdDgCellHeader& cell) {
  return cell.getBRepEntityType() || cell.hasClosedGeometry();
}

bool isLevelShown(OdDgDatabase* design, uint32_t entryId) {
  // A level that has no record counts as shown by its own settings, but the mask is still asked.
  const auto record = design ? design->getLevelTable()->openRecord(entryId) : nullptr;
  return (!record || shownLevel(record->elementId()).open<OdDgLevelTableRecord>()->isVisible()) &&
         OdDgnImportContext::current().look.isLevelVisible(entryId);
}

static bool isSeenItself(const OdDgGraphicsElement& element) {
  return !isInvisible(element) && !isHiddenByView(element);
}

bool isElementVisible(const OdDgGraphicsElement& element) {
  return isSeenItself(element) && isLevelShown(element.database(), element.getLevelEntryId());
}

static bool isItsLevelSeen(const OdDgGraphicsElement& element) {
  const ModelLook& look = OdDgnImportContext::current().look;
  // The deciding level is looked for only under a mask, since it may mean opening parts or
  // building the surface of a solid.
  const std::optional<uint32_t> level = look.levelMask ? decidingLevel(element) : std::nullopt;
  return !level || look.isLevelVisible(*level);
}

bool isVisibleOnItsLayer(const OdDgGraphicsElement& element) {
  return isSeenItself(element) && isItsLevelSeen(element);
}

void applyElementVisibility(const OdDgGraphicsElement& element, OdDbEntity& entity) {
  setSeen(entity, isSeenItself(element), isItsLevelSeen(element));
}

void setSeen(OdDbEntity& entity, bool isSeenItself, bool isLevelSeen) {
  // An entity that is invisible by itself isn't entered even if its level is hidden too, so it
  // later keeps its layer on. Erasing matters when visibility is set again with another result.
  auto& hidden = OdDgnImportContext::current().hiddenByLevels;
  entity.setVisible(isSeenItself && isLevelSeen);
  if (isSeenItself && !isLevelSeen)
    hidden.insert(&entity);
  else
    hidden.erase(&entity);
}

// Definitions that nothing shows have no say.
void switchOffHiddenLayers(OdDbDatabase& drawing) {
  const auto& hidden = OdDgnImportContext::current().hiddenByLevels;
  if (hidden.empty()) return;
  std::vector<OdDbObjectId> blocks;
  std::set<OdDbObjectId> known;
  const auto enter = [&](OdDbObjectId block) {
    if (known.insert(block).second) blocks.push_back(block);
  };
  drawing.table(OdDbFields::kBlocks)
      ->forEach<OdDbBlockTableRecord>([&](const OdDbBlockTableRecord& block) {
        if (!block.getLayoutId().isNull()) enter(block.objectId());
      });
  std::map<OdDbObjectId, bool> layers;  // whether something on them isn't hidden by its level
  // This goes by index because enter appends to the list during the walk: blocks inserted by a
  // layout, at any depth, are visited in turn, each once.
  for (size_t i = 0; i < blocks.size(); ++i)
    blocks[i].get<OdDbBlockTableRecord>()->forEachEntity([&](const OdDbEntity& entity) {
      // One entity that isn't in the set is enough to keep the layer on. Layers that hold nothing
      // in these blocks never enter the map and stay as they are.
      layers[entity.layerId()] |= !hidden.count(&entity);
      if (const auto* reference = dynamic_cast<const OdDbBlockReference*>(&entity))
        if (reference->blockTableRecord().get<OdDbBlockTableRecord>())
          enter(reference->blockTableRecord());
      if (const auto* dimension = dynamic_cast<const OdDbDimension*>(&entity))
        if (dimension->dimBlockId().get<OdDbBlockTableRecord>()) enter(dimension->dimBlockId());
    });

  for (const auto& [id, isNeeded] : layers)
    if (auto* layer = isNeeded ? nullptr : id.get<OdDbLayerTableRecord>()) layer->setIsOff(true);
  // With the layer off, these entities no longer need to be invisible themselves, and switching it
  // on shows them again. The same blocks were walked above, so each layer asked for is in the map.
  for (OdDbObjectId block : blocks)
    block.get<OdDbBlockTableRecord>()->forEachEntity([&](OdDbEntity& entity) {
      // A layer that is off hides a block reference, but not what that holds on others.
      if (!layers.at(entity.layerId()) && !entity.isKindOf(OdDbBlockReference::rxClass()))
        entity.setVisible(true);
    });
}

}  // namespace TD_DGN_IMPORT
