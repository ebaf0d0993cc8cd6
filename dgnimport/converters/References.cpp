// The models that a design shows, of its own or of other files, become blocks.
#include "dgn/source/cells/OdDgReferenceClip.h"
#include "dgn/source/cells/ReferenceDisplayContext.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/Models.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/Tables.h"
#include "dgnimport/converters/Clips.h"

namespace TD_DGN_IMPORT {

namespace {

// Which levels of the shown design are seen through a reference.
std::map<uint32_t, bool> levelsSeenThrough(const OdDgReferenceAttachmentHeader& attachment) {
  ReferenceDisplayContext::Attachments outer;
  for (OdDgElementId id : OdDgnReferenceChain::attachments())
    outer.push_back(id.open<OdDgReferenceAttachmentHeader>().get());
  const int view = OdDgnImportContext::current().options().importViewIndex;
  std::map<uint32_t, bool> seen;
  for (const auto& [entryId, level] : ReferenceDisplayContext(attachment, outer, view).levels())
    seen[entryId] = level.isVisible;
  return seen;
}

// The outline in the coordinate system that a filter has for its normal.
OdGiClipBoundary outlineOf(OdGiClipBoundary boundary) {
  const OdGeMatrix3d plane = boundary.inverseBlockTransform;
  boundary.toClipSpace = (OdGeMatrix3d::translation(boundary.point.asVector()) *
                          OdGeMatrix3d::planeToWorld(boundary.normal))
                             .inverse();
  OdGePoint2dArray outline;
  for (int i = 0; i < boundary.loops.front(); ++i)
    outline.append((boundary.toClipSpace * plane * OdGePoint3d(boundary.points[i])).convert2d());
  boundary.points = outline;
  return boundary;
}

class OdDgReferenceAttachmentImportPE : public OdDgnImportPE {
  bool allowImportElement(const OdDgElement& element) const override {
    const auto& attachment = static_cast<const OdDgReferenceAttachmentHeader&>(element);
    const OdDgnImportContext& context = OdDgnImportContext::current();
    if (context.importInvisible || !context.levelMask || attachment.getFlag2Bit22()) return true;
    const auto level = attachment.getLevelId().open<OdDgLevelTableRecord>();
    return !level || (level->isVisible() && context.isLevelVisible(level->getEntryId()));
  }

  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& attachment = static_cast<const OdDgReferenceAttachmentHeader&>(element);
    OdDgnImportContext& context = OdDgnImportContext::current();
    const bool isNested = !OdDgnReferenceChain::attachments().empty();
    if (!context.importer || !context.options().xRefImportMode ||
        (isNested && attachment.getHideWhenNestedFlag()))
      return;
    const OdDgModelPtr shown = attachment.getReferencedModel();
    constexpr size_t kMaxBlocks = 10000;  // that models which show each other would exceed
    if (!shown || context.referenceBlocks.size() > kMaxBlocks) {
      context.importer->addMessage(odFormat("reference to \"%ls\" NOT imported: %s",
                                            qUtf16Printable(attachment.getFileName()),
                                            shown ? "there are too many" : "no such design"));
      return;
    }
    const OdString key = shown->database()->getFilename() +
                         odFormat("%08llX", (unsigned long long)shown->elementId().getHandle());
    if (!OdDgnReferenceChain::allows(key)) return;

    const OdDgnTemporary seen(context.levelMask, std::optional(levelsSeenThrough(attachment)));
    // How deep the references in it are shown depends on all that lead to it.
    OdString blockKey = key + '/' + context.getLevelMaskKey();
    for (OdDgElementId id : OdDgnReferenceChain::attachments())
      blockKey += odFormat("/%llX", (unsigned long long)id.getHandle());
    blockKey += odFormat("/%d", attachment.getNestDepth());
    const auto known = context.referenceBlocks.find(blockKey);
    const OdDbObjectId block = known != context.referenceBlocks.end()
                                   ? known->second
                                   : importModel(attachment, *shown, key, *owner.database());
    context.referenceBlocks[blockKey] = block;

    const auto reference = odNew<OdDbBlockReference>();
    reference->setBlockTableRecord(block);
    appendImportedEntity(attachment, reference, owner);
    reference->setBlockTransform(attachment.getPlacement());
    reference->setVisible(attachment.getDisplayFlag());
    OdGiClipBoundary boundary;
    if (buildReferenceClipPolygon(attachment, boundary)) applyClip(outlineOf(boundary), *reference);
  }

  static OdDbObjectId importModel(const OdDgReferenceAttachmentHeader& attachment,
                                  const OdDgModel& shown, const OdString& key,
                                  OdDbDatabase& drawing) {
    OdDgnImportContext& context = OdDgnImportContext::current();
    const OdDgnReferenceChain chain(key, attachment.elementId(), attachment.getNestDepth());
    const OdDgnTemporary owners(context.ownerObjectIds, {});
    const OdDgnTemporary colors(context.colorIndexes, context.colorIndexes);
    context.setColorPalette(getColorPalette(shown.database()));
    {
      // The tables are there for all references to this design.
      const OdDgnTemporary seen(context.levelMask, {});
      importDgnTables({*shown.database(), *context.importer, &shown, true});
    }

    OdDbSymbolTable& blocks = *drawing.table(OdDbFields::kBlocks);
    const OdString name = odDbValidName(shown.getName());
    const auto block = odNew<OdDbBlockTableRecord>();
    block->setName(freeName(blocks, name.isEmpty() ? "DgnModel" : name));
    const OdDbObjectId id = blocks.add(block);
    importModelElements(shown, *id.get<OdDbBlockTableRecord>());
    return id;
  }
};

}  // namespace

void attachDgnReferencesImport(OdDgnImportPEs& all) {
  all.attach<OdDgReferenceAttachmentHeader, OdDgReferenceAttachmentImportPE>();
}

}  // namespace TD_DGN_IMPORT
