// Cells become blocks that are inserted once, and shared cells blocks that are inserted where they
// are shown.
#include <QScopeGuard>
#include <set>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/cells/OdDgCellDisplayOrder.h"
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/Models.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Placements.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/Tables.h"
#include "dgnimport/Visibility.h"
#include "dgnimport/converters/Clips.h"
#include "dgnimport/converters/Fills.h"
#include "dgnimport/dimensions/NoteContent.h"
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"
#include "dgnimport/references/ReferenceLook.h"

namespace TD_DGN_IMPORT {

namespace {

OdDbBlockTableRecord& makeBlock(OdDbDatabase& drawing, const OdString& name) {
  const auto block = odNew<OdDbBlockTableRecord>();
  block->setName(name);
  return *drawing.table(OdDbFields::kBlocks)->add(block).get<OdDbBlockTableRecord>();
}

OdDbBlockTableRecord& makeBlockFor(const OdDgCellHeader& cell, OdDbDatabase& drawing) {
  return makeBlock(drawing, countedName(*drawing.table(OdDbFields::kBlocks),
                                        odDbValidName(cell.getName().trimmed()), "AnonymusCell",
                                        OdDgnImportContext::current().cellNameCounters));
}

// Under the definition's name while that is free, else without one.
OdDbBlockTableRecord& makeBlockFor(const OdDgSharedCellDefinition& definition,
                                   OdDbDatabase& drawing) {
  // A leading star marks the special and unnamed blocks of a drawing, so such a name isn't taken
  // over. Of two definitions with the same valid name, the first gets it and the second becomes a
  // "*U" block.
  const OdString name =
      definition.getName().startsWith('*') ? OdString() : odDbValidName(definition.getName());
  const bool isNamed = !name.isEmpty() && !drawing.table(OdDbFields::kBlocks)->has(name);
  OdDbBlockTableRecord& block = makeBlock(drawing, isNamed ? name : "*U");
  block.setComments(definition.getDescription());
  return block;
}

// Where a cell was put, without what a block reference can't do.
OdGeMatrix3d placementOf(const OdDgCellHeader& cell) {
  // What is left out here isn't lost: convertElement moves the content by the inverse of this
  // matrix, so mirroring, skew or tilt stays in the block's entities. The matrix must therefore
  // have an inverse, which is why a singular one is replaced by the identity.
  OdGeMatrix3d m = cell.getTransformation();
  if (m.isSingular(1e-30)) m = {};
  orthogonalizeTransform(m, true);
  // Mirroring the x axis first makes the determinant positive. A cell mirrored in y, with the
  // diagonal 1, -1, 1, gets -1, -1, 1, which is a half turn, and its content is stored mirrored.
  if (m.det() < 0) m = m * OdGeMatrix3d::scaling({-1, 1, 1});
  // Programs that show drawings flat would lay a tilted block down, so the tilt stays in its
  // content.
  if (!m.axis(2).isParallelTo(OdGeVector3d::kZAxis))
    m = OdGeMatrix3d::scaling(OdGeScale3d(m.axis(0).length()));
  return OdGeMatrix3d::translation(cell.getOrigin().asVector()) * m;
}

// Gives a cell a block and one reference to it. Inside references to other models, the block may
// be used again for the same cell with the same look.
class OdDgnCellHeaderImportPE : public OdDgnImportPE {
  bool allowImportElement(const OdDgElement& element) const override {
    const auto& cell = static_cast<const OdDgCellHeader&>(element);
    // Other cells are let through even when they are invisible, as their parts are judged one by
    // one later. Only a 3D cell that is seen as a whole can be turned away here.
    return OdDgnImportContext::current().importInvisible || !cell.is3dElement() ||
           !isJudgedAsWhole(cell) || isElementVisible(cell);
  }

  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& cell = static_cast<const OdDgCellHeader&>(element);
    OdDgnImportContext& context = OdDgnImportContext::current();
    // In this mode the parts go straight into the owner, without block or reference.
    if (context.convertingCellComponents) return importParts(cell, owner);
    // Erasing tells whether the cell was listed and takes it off the list, so the entry skips it
    // only once.
    if (context.skippedElements.erase(cell.elementId()) || isPendingNoteCell(cell)) return;
    // There is one owner for each block that the import is inside of. At the limit the cell is
    // drawn into its owner instead of nesting deeper.
    if (context.ownerObjectIds.size() >= OdDgLimits::kBlockDepth) {
      explodeElement(element, owner);
      return;
    }

    // A solid is shown whole, and sections that don't go through a cell make no difference to it.
    std::vector<ModelLook::Cut> cuts;
    if (!context.look.cuts.empty() && !isJudgedAsWhole(cell))
      cuts = context.look.cutsAcross(storedBoxOf(cell)).value_or(cuts);
    // The narrowed cuts have to be in place before the look is described and the parts are
    // imported, as both come after this line.
    const OdDgnTemporary across(context.look.cuts, cuts);
    // References that show a model differently may still show this cell alike.
    ImportedReferences::CellBlock unshared;
    // Only cells that aren't inside another block are shared. A nested cell is already covered by
    // the block of the outer one.
    const bool isShared =
        !OdDgnReferenceChain::attachments().empty() && context.ownerObjectIds.empty();
    // This stays bound to its entry while importContent runs, and shared cells inside may add
    // entries meanwhile. The map must therefore be of a kind that keeps references valid as it
    // grows.
    ImportedReferences::CellBlock& known =
        isShared ? context.references.cellBlocks[{cell.elementId(), describeLookOf(cell)}]
                 : unshared;
    OdDbBlockTableRecord& block = known.block.isNull() ? makeBlockFor(cell, *owner.database())
                                                       : *known.block.get<OdDbBlockTableRecord>();
    const auto reference = odNew<OdDbBlockReference>();
    reference->setBlockTableRecord(block.objectId());
    // The reference is appended before the content is imported, because its id is the owner under
    // which the parts are imported.
    const OdDbObjectId id = appendImportedEntity(cell, reference, owner);
    const OdGeMatrix3d placement = placementOf(cell);
    if (known.block.isNull()) {
      importContent(cell, id, block);
      // The parts arrive at their places in the design and are moved back here. With a placement
      // that only shifts by 10, 5, a point at 12, 5 is stored at 2, 0, and the reference shows it
      // at 12, 5 again.
      transformNewEntities(block, 0, placement.inverse());
      // The owner is kept as well, because registerParts finds the records of the first import
      // under it.
      known = {block.objectId(), owner.objectId()};
    } else {
      registerParts(cell, id, known.owner);
    }
    reference->setBlockTransform(placement);
    // A cell directly inside one with an area pattern takes its properties from that outer cell.
    if (const auto outer = cell.ownerId().open<OdDgCellHeader>();
        outer && cellHasAreaPattern(*outer))
      copyEntityProperties(*outer, *reference);
    applyCellClip(cell, *reference);
  }

  // Of a cell whose block is there already. Dimensions find them through this reference.
  static void registerParts(const OdDgElement& cell, OdDbObjectId reference,
                            OdDbObjectId firstOwner) {
    DgnImporter& importer = *OdDgnImportContext::current().importer;
    cell.components()->forEach(kOdDgForRead, [&](const OdDgElement& part) {
      if (const ImportedObjects* first =
              importer.getImportedObjects(part.elementId(), firstOwner)) {
        // The record is copied, since the one of the first import must stay. Only the first id,
        // the outermost reference, differs: the rest of the path lies within the common block.
        ImportedObjects objects = *first;
        objects.ids.front() = reference;
        importer.setImportedObjects(part.elementId(), std::move(objects));
      }
      // Deeper parts are visited even if this one has no record of its own.
      if (part.components()) registerParts(part, reference, firstOwner);
    });
  }

  static void importParts(const OdDgCellHeader& cell, OdDbBlockTableRecord& into) {
    cell.components()->forEach(kOdDgForRead,
                               [&into](const OdDgElement& part) { importElement(part, into); });
  }

  static void importContent(const OdDgCellHeader& cell, OdDbObjectId reference,
                            OdDbBlockTableRecord& block) {
    OdDgnImportContext& context = OdDgnImportContext::current();
    const bool hasPattern = cellHasAreaPattern(cell);
    // The curves around a pattern are needed even where they aren't seen.
    const OdDgnTemporary forced(context.importInvisible, context.importInvisible || hasPattern);
    if (cell.getBRepEntityType()) {
      explodeElement(cell, block);
      return;
    }
    if (cell.hasClosedGeometry()) return importGroupFill(cell, block, false);
    // The parts see this reference as their innermost owner, and the longer list is what counts
    // towards the depth limit. Solids and areas with holes return earlier and add no owner.
    std::vector<OdDbObjectId> owners = context.ownerObjectIds;
    owners.push_back(reference);
    const OdDgnTemporary inside(context.ownerObjectIds, owners);
    importParts(cell, block);
    // The pattern comes last, when the curves around it are already in the block.
    if (hasPattern) importGroupFill(cell, block, true);
  }
};

// Inserts the block of the definition where it can, and otherwise draws the cell into a block of
// its own.
class OdDgSharedCellReferenceImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgSharedCellReference&>(element);
    const OdDgnImportContext& context = OdDgnImportContext::current();
    const OdDgSharedCellDefinitionPtr definition = from.findDefinition();
    if (!definition) {
      if (context.importer)
        context.importer->addMessage("shared cell whose definition is missing NOT imported");
      return;
    }
    OdGeMatrix3d placement = from.getPlacement();
    orthogonalizeTransform(placement, false);
    // What is given to all elements alike is seen only where they are drawn.
    const bool isDrawn = from.getLevelOverride() || from.getColorOverride() ||
                         from.getWeightOverride() || from.getStyleOverride() ||
                         placement.isSingular(1e-30);
    OdDbObjectId block = isDrawn ? OdDbObjectId() : blockOf(*definition, *owner.database());
    // Reached for overrides, for a singular placement, and where blockOf has no block to give. The
    // cell is drawn where it stands, so the reference must add no placement of its own.
    if (block.isNull()) {
      OdDbBlockTableRecord& own = makeBlockFor(*definition, *owner.database());
      explodeElement(from, own);
      block = own.objectId();
      placement = {};
    }
    const auto reference = odNew<OdDbBlockReference>();
    reference->setBlockTableRecord(block);
    appendImportedEntity(from, reference, owner);
    reference->setBlockTransform(placement);
    applyCellClip(from, *reference);
  }

  // The definition's own, or where a view or a reference shows its elements otherwise, one for all
  // cells of that look. Null where the cell must be drawn.
  static OdDbObjectId blockOf(const OdDgSharedCellDefinition& definition, OdDbDatabase& drawing) {
    OdDgnImportContext& context = OdDgnImportContext::current();
    // An empty description means that the elements look as in the definition itself, so the block
    // registered by importSharedCellDefinitions serves. The key for other looks holds the
    // description, so two references with the same look share one block.
    const OdString shownAs = describeLookOfShared(definition);
    if (shownAs.isEmpty() || !context.importer)
      return context.getImportedObjectId(definition.elementId());
    // A block enters the map only when it is complete, so a definition that shows itself isn't
    // found there while it is being filled. The owners grow with each round, and this limit ends
    // the making of blocks.
    if (context.ownerObjectIds.size() >= OdDgLimits::kBlockDepth) return {};
    auto& blocks = context.references.cellBlocks;
    const std::pair<OdGiId, OdString> key(definition.elementId(), shownAs);
    if (const auto known = blocks.find(key); known != blocks.end()) return known->second.block;

    OdDbBlockTableRecord& block = makeBlockFor(definition, drawing);
    block.setOrigin(definition.getOrigin());
    std::vector<OdDbObjectId> owners = context.ownerObjectIds;
    owners.push_back(block.objectId());
    // The look is changed in a copy and put into the context for the parts alone.
    ModelLook look = context.look;
    if (look.levelMask) look.levelMask->erase(kDgDefaultLevel);
    look.cuts.clear();  // the instances are cut away or whole
    const OdDgnTemporary inside(context.ownerObjectIds, owners);
    const OdDgnTemporary shown(context.look, look);
    context.importer->saveElementMap();
    // The guard also runs when an import throws, so the map saved above is put back on every way
    // out.
    const auto restore = qScopeGuard([&context] { context.importer->restoreElementMap(); });
    definition.forEachElement([&block](const OdDgElement& part) { importElement(part, block); });
    blocks[key] = {block.objectId(), {}};
    return block.objectId();
  }
};

// In a damaged design a definition may show itself, or one that shows it. No program could draw
// such blocks, so the references that close a ring go.
void openRings(const std::vector<OdDbObjectId>& blocks, DgnImporter& importer) {
  // One step of a walk in depth, kept on a list of its own instead of the call stack. The entity
  // ids are held here, so erasing a reference doesn't disturb the walk.
  struct Visit {
    OdDbObjectId block;
    std::vector<OdDbObjectId> waiting;  // of its entities
  };
  std::vector<Visit> path;
  // A reference closes a ring only if its block is on the path. If A shows B and B shows A, a walk
  // from A erases the reference in B and keeps the one in A. A block that is merely shown twice is
  // in seen but no longer on the path, so both references stay.
  std::set<OdDbObjectId> seen, onPath;
  const auto enter = [&](OdDbObjectId id) {
    const auto* block = id.get<OdDbBlockTableRecord>();
    if (!block || !seen.insert(id).second) return;
    onPath.insert(id);
    path.push_back({id, block->entities()});
  };
  for (OdDbObjectId first : blocks)
    for (enter(first); !path.empty();) {
      Visit& visit = path.back();
      if (visit.waiting.empty()) {
        onPath.erase(visit.block);
        path.pop_back();
        continue;
      }
      auto* reference = visit.waiting.back().get<OdDbBlockReference>();
      // Taken off the list before enter is called: that may grow the path and move its steps, so
      // visit must not be used afterwards.
      visit.waiting.pop_back();
      if (!reference) continue;
      if (onPath.count(reference->blockTableRecord())) {
        reference->erase();
        importer.addMessage("shared cell within itself NOT imported");
      } else {
        enter(reference->blockTableRecord());
      }
    }
}

}  // namespace

void attachDgnCellsImport(OdDgnImportPEs& all) {
  all.attach<OdDgCellHeader, OdDgnCellHeaderImportPE>();
  all.attach<OdDgSharedCellReference, OdDgSharedCellReferenceImportPE>();
}

// In two rounds: a definition may show others.
void DgnImporter::importSharedCellDefinitions(const DgnTables& t) {
  std::vector<OdDgSharedCellDefinitionPtr> definitions;
  std::vector<OdDbObjectId> blocks;
  // The first round makes empty blocks and registers them, so that a shared cell in any definition
  // finds its block, whichever of the two comes first in the design.
  t.design.forEachNonModelElement<OdDgSharedCellDefinition>(
      kOdDgForRead, [&](OdDgSharedCellDefinition& definition) {
        OdDbBlockTableRecord& block = makeBlockFor(definition, t.drawing());
        block.setOrigin(definition.getOrigin());
        registerDgnRecord(t, definition, block.objectId(), true);
        definitions.push_back(&definition);
        blocks.push_back(block.objectId());
      });
  for (size_t i = 0; i < blocks.size(); ++i) {
    auto& block = *blocks[i].get<OdDbBlockTableRecord>();
    definitions[i]->forEachElement(
        [&block](const OdDgElement& part) { OdDgnImportPE::importElement(part, block); });
  }
  // Rings can be found only now that all the blocks are filled.
  openRings(blocks, t.importer);
}

}  // namespace TD_DGN_IMPORT
