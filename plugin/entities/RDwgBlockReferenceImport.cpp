// Blocks that are shown, with their attributes.
#include <QDebug>

#include "host/entities/RBlockReferenceEntity.h"
#include "host/shapes/RLine.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "plugin/entities/RDwgBlockViews.h"
#include "plugin/entities/RDwgEntityImporter.h"

namespace {

// False where the reference needs none.
bool importViews(RDwgImporter& importer, const OdDbBlockReference& reference) {
  // Each view becomes a host entity of its own that stands for the same reference. An empty list
  // sends the caller on the ordinary way.
  std::vector<RBlockReferenceData> views = importer.blockViews().viewsFor(reference);
  for (RBlockReferenceData& view : views) {
    const auto entity = rdwgAddEntity<RBlockReferenceEntity>(importer, reference, std::move(view));
    // Attributes go with the first view only, or they would show once for each view. The addresses
    // can be compared because the vector doesn't change its size here.
    if (&view == &views.front()) importBlockAttributes(importer, reference, entity->getId());
  }
  // Moving the data out leaves the elements in place, so this still tells whether there were
  // views.
  return !views.empty();
}

// DXF files name blocks, and each name gets a record. One that the file lacks has nothing else;
// those of designs and DWF files have no marks either.
bool isMissing(const RDwgImporter& importer, const OdDbBlockTableRecord* block) {
  if (!block) return true;
  // A block that has its begin mark but no entities is there and merely empty, so it isn't
  // reported.
  return !importer.isDesign() && !importer.isDwf() && block->beginId.isNull() &&
         block->entities().empty();
}

// `data` brings the rows and columns, if there are any; place, scale and rotation are filled in
// here. Views replace all of it.
void importReference(RDwgImporter& importer, const OdDbBlockReference& reference,
                     RBlockReferenceData data) {
  if (importViews(importer, reference)) return;
  const auto* block = reference.blockTableRecord().get<OdDbBlockTableRecord>();
  const QString name = block ? importer.blockName(*block) : QString();
  data.setReferencedBlockId(importer.getDocument().getBlockId(name));
  // Only reported: the reference is still added below, with its position and attributes.
  if (isMissing(importer, block) || data.getReferencedBlockId() == RObject::INVALID_ID) {
    qWarning().noquote() << "RDwgImporter::importBlockReferenceCommon: "
                         << "block reference references invalid block: " << name;
    importer.noteDropped("%n reference(|s) to (a missing block|missing blocks) (is|are) empty",
                         name.isEmpty() ? name : '"' + name + '"');
  }
  data.setPosition(importer.toRVector(reference.position()));
  data.setScaleFactors(importer.toRVector(reference.scaleFactors()));
  data.setRotation(reference.rotation());
  // Seen from behind: mirrored at the vertical line through its position.
  if (RDwgServices::isExtrusionDirectionInverted(reference)) {
    // Works on the position, scale and rotation set above, so it must follow them. The axis runs
    // through the position, which therefore stays where it is.
    data.mirror(RLine(data.getPosition(), data.getPosition() + RVector(0, 1)));
    data.setColumnSpacing(-data.getColumnSpacing());
  }
  const auto entity = rdwgAddEntity<RBlockReferenceEntity>(importer, reference, std::move(data));
  // Attributes refer to their reference by id, so it has to be added first.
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

// An OdDbMInsertBlock is an OdDbBlockReference too. Its own entry is what brings in the rows and
// columns, which the plain importer leaves at their defaults.
RDwgEntityImportList rdwgBlockReferenceImports() {
  return {rdwgEntityImport<OdDbBlockReference, RDwgBlockReferenceImporter>(),
          rdwgEntityImport<OdDbMInsertBlock, RDwgMInsertBlockImporter>()};
}
