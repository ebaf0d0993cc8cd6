// Cells become blocks that are inserted once, shared cells blocks that are inserted where they are
// shown, and tags texts.
#include <algorithm>
#include <cmath>

#include "dgn/source/cells/OdDgCellDisplayOrder.h"
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/cells/OdDgTagElement.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/Models.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Polylines.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/Tables.h"
#include "dgnimport/converters/Clips.h"
#include "dgnimport/converters/Fills.h"
#include "dgnimport/dimensions/NoteContent.h"
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"
#include "kit/database/OdDbSpatialFilter.h"

namespace TD_DGN_IMPORT {

void applyClip(const OdGiClipBoundary& boundary, OdDbBlockReference& reference) {
  OdDbSpatialFilter& filter = *OdDbSpatialFilter::of(&reference, true);
  filter.boundary = boundary.points;
  filter.normal = boundary.normal;
  filter.origin = boundary.point;
  filter.clipsFront = boundary.clippingFront;
  filter.clipsBack = boundary.clippingBack;
  filter.frontDistance = boundary.frontClip;
  filter.backDistance = boundary.backClip;
  filter.clipSpaceTransform = boundary.toClipSpace;
  filter.inverseBlockTransform = reference.blockTransform().inverse();
}

namespace {

OdDbBlockTableRecord& makeBlock(OdDbDatabase& drawing, const OdString& name) {
  const auto block = odNew<OdDbBlockTableRecord>();
  block->setName(name);
  return *drawing.table(OdDbFields::kBlocks)->add(block).get<OdDbBlockTableRecord>();
}

// Each cell has a block of its own: "Door", "Door_1", …
OdString cellBlockName(const OdDbDatabase& drawing, const OdString& cellName) {
  const OdDbSymbolTable& blocks = *drawing.table(OdDbFields::kBlocks);
  const OdString name = odDbValidName(cellName);
  uint32_t& next = OdDgnImportContext::current().cellNameCounters[name];
  next = std::max(next, 1u);
  return freeName(blocks, name, name.isEmpty() ? OdString("AnonymusCell") : name + '_', next);
}

// Where a cell was put, without what a block reference can't do.
OdGeMatrix3d placementOf(const OdDgCellHeader& cell) {
  OdGeMatrix3d m = cell.getTransformation();
  if (m.isSingular(1e-30)) m = {};
  orthogonalizeTransform(m, true);
  if (m.det() < 0) m = m * OdGeMatrix3d::scaling({-1, 1, 1});
  return OdGeMatrix3d::translation(cell.getOrigin().asVector()) * m;
}

class OdDgnCellHeaderImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    constexpr size_t kMaxNesting = 64;
    const auto& cell = static_cast<const OdDgCellHeader&>(element);
    OdDgnImportContext& context = OdDgnImportContext::current();
    const auto importParts = [&cell](OdDbBlockTableRecord& into) {
      cell.components()->forEach(kOdDgForRead,
                                 [&into](const OdDgElement& part) { importElement(part, into); });
    };
    if (context.convertingCellComponents) return importParts(owner);
    if (context.skippedElements.erase(cell.elementId()) || isPendingNoteCell(cell)) return;
    if (context.ownerObjectIds.size() >= kMaxNesting) {
      explodeElement(element, owner);
      return;
    }

    OdDbDatabase& drawing = *owner.database();
    OdDbBlockTableRecord& block = makeBlock(drawing, cellBlockName(drawing, cell.getName()));
    const auto reference = odNew<OdDbBlockReference>();
    reference->setBlockTableRecord(block.objectId());
    const OdDbObjectId id = appendImportedEntity(cell, reference, owner);
    // Areas with holes and solids are more than their parts.
    if (cell.getBRepEntityType()) {
      explodeElement(cell, block);
    } else if (cell.hasClosedGeometry()) {
      importGroupFill(cell, block, false);
    } else {
      std::vector<OdDbObjectId> owners = context.ownerObjectIds;
      owners.push_back(id);
      const OdDgnTemporary inside(context.ownerObjectIds, owners);
      importParts(block);
      if (cellHasAreaPattern(cell)) importGroupFill(cell, block, true);
    }
    const OdGeMatrix3d placement = placementOf(cell);
    transformNewEntities(block, 0, placement.inverse());
    reference->setBlockTransform(placement);
    OdGiClipBoundary boundary;
    if (cell.getClipBoundary(boundary)) applyClip(boundary, *reference);
  }
};

class OdDgSharedCellReferenceImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgSharedCellReference&>(element);
    const OdDgSharedCellDefinitionPtr definition = from.findDefinition();
    const OdDbObjectId block =
        definition ? OdDgnImportContext::current().getImportedObjectId(definition->elementId())
                   : OdDbObjectId();
    OdGeMatrix3d placement = from.getPlacement();
    orthogonalizeTransform(placement, false);
    // Colours that the reference gives to everything are seen only where it is drawn.
    if (block.isNull() || from.getColorOverride() || placement.isSingular(1e-30)) {
      explodeElement(element, owner);
      return;
    }
    const auto reference = odNew<OdDbBlockReference>();
    reference->setBlockTableRecord(block);
    appendImportedEntity(from, reference, owner);
    reference->setBlockTransform(placement);
    OdGiClipBoundary boundary;
    if (from.getClipBoundary(boundary)) applyClip(boundary, *reference);
  }
};

}  // namespace

void attachDgnCellsImport(OdDgnImportPEs& all) {
  all.attach<OdDgCellHeader, OdDgnCellHeaderImportPE>();
  all.attach<OdDgSharedCellReference, OdDgSharedCellReferenceImportPE>();
}

// In two rounds: a definition may show others.
void importDgnSharedCellDefinitions(const DgnTables& t) {
  OdDbSymbolTable& blocks = *t.drawing().table(OdDbFields::kBlocks);
  t.design.forEachNonModelElement<OdDgSharedCellDefinition>(
      kOdDgForRead, [&](const OdDgSharedCellDefinition& definition) {
        const OdString name =
            definition.getName().startsWith('*') ? OdString() : odDbValidName(definition.getName());
        const bool isNamed = !name.isEmpty() && !blocks.has(name);
        OdDbBlockTableRecord& block = makeBlock(t.drawing(), isNamed ? name : "*U");
        block.setComments(definition.getDescription());
        block.setOrigin(definition.getOrigin());
        registerDgnRecord(t, definition, block.objectId(), true);
      });
  const OdDgnImportContext& context = OdDgnImportContext::current();
  t.design.forEachNonModelElement<OdDgSharedCellDefinition>(
      kOdDgForRead, [&](const OdDgSharedCellDefinition& definition) {
        const ImportedObjects* objects = context.getImportedObjects(definition.elementId());
        auto& block = *objects->ids.back().get<OdDbBlockTableRecord>();
        definition.forEachElement(
            [&block](const OdDgElement& part) { OdDgnImportPE::importElement(part, block); });
      });
}

}  // namespace TD_DGN_IMPORT
