// Blocks that are shown, with their attributes.
#include <QDebug>

#include "host/entities/RBlockReferenceEntity.h"
#include "host/shapes/RLine.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbSpatialFilter.h"
#include "kit/runtime/OdLimits.h"
#include "plugin/entities/RDwgEntityImporter.h"

namespace {

bool isTilted(const OdDbBlockReference& reference) {
  return !reference.normal().isParallelTo(OdGeVector3d::kZAxis);
}

// The host shows a block only from its top. A view from another side arrives in pieces.
void importPieces(RDwgImporter& importer, const OdDbBlockReference& view) {
  std::vector<OdDbEntityPtr> pieces;
  view.explode(pieces);
  for (size_t i = 0; i < pieces.size(); ++i) {
    const OdDbEntityPtr piece = std::move(pieces[i]);
    const auto inner = OdDbBlockReference::cast(piece);
    if (inner && inner->isVisible() && isTilted(*inner) &&
        pieces.size() < OdLimits::kReferencePieces)
      inner->explode(pieces);
    else
      importer.importEntity(*piece);
  }
}

void importReference(RDwgImporter& importer, const OdDbBlockReference& reference,
                     RBlockReferenceData data) {
  if (const OdDbSpatialFilter* clip = OdDbSpatialFilter::of(reference); clip && clip->enabled) {
    importer.noteDropped("clipped block reference arrives whole");
    if (reference.isVisible() && isTilted(reference)) return importPieces(importer, reference);
  }
  if (reference.isVisible() && isTilted(reference))
    importer.noteDropped("block reference in a tilted plane arrives lying flat");
  const auto* block = reference.blockTableRecord().get<OdDbBlockTableRecord>();
  const QString name =
      block ? importer.getVersion2BlockName(importer.text(block->getName())) : QString();
  data.setReferencedBlockId(importer.getDocument().getBlockId(name));
  if (data.getReferencedBlockId() == RObject::INVALID_ID) {
    qWarning().noquote() << "RDwgImporter::importBlockReferenceCommon: "
                         << "block reference references invalid block: " << name;
    importer.noteDropped("block reference references invalid block: " + name);
  }
  data.setPosition(importer.toRVector(reference.position()));
  data.setScaleFactors(importer.toRVector(reference.scaleFactors()));
  data.setRotation(reference.rotation());
  // Seen from behind: mirrored at the vertical line through its position.
  if (RDwgServices::isExtrusionDirectionInverted(reference)) {
    data.mirror(RLine(data.getPosition(), data.getPosition() + RVector(0, 1)));
    data.setColumnSpacing(-data.getColumnSpacing());
  }
  const auto entity = rdwgAddEntity<RBlockReferenceEntity>(importer, reference, std::move(data));
  importBlockAttributes(importer, reference, entity->getId());
}

struct RDwgBlockReferenceImporter {
  static void import(RDwgImporter& importer, const OdDbBlockReference& reference) {
    importReference(importer, reference, RBlockReferenceData());
  }
};

struct RDwgMInsertBlockImporter {
  static void import(RDwgImporter& importer, const OdDbMInsertBlock& insert) {
    RBlockReferenceData data;
    data.setColumnCount(insert.columns());
    data.setColumnSpacing(insert.columnSpacing());
    data.setRowCount(insert.rows());
    data.setRowSpacing(insert.rowSpacing());
    importReference(importer, insert, data);
  }
};

}  // namespace

RDwgEntityImportList rdwgBlockReferenceImports() {
  return {rdwgEntityImport<OdDbBlockReference, RDwgBlockReferenceImporter>(),
          rdwgEntityImport<OdDbMInsertBlock, RDwgMInsertBlockImporter>()};
}
