/*
 * Finds, attaches and loads blocks that stand for other drawings, and hides their loaded entities
 * for a time. Attaching makes an empty block with a path; loading fills it by cloning the other
 * model space. OdDbUnloadedXrefs erases those entities when built and restores them when
 * destroyed, so it must not outlive the drawing.
 */
#include "kit/database/OdDbXref.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbIdMapping.h"

OdDbObjectId odDbFindXref(const OdDbDatabase& drawing, const OdString& path) {
  for (OdDbObjectId id : drawing.table(OdDbFields::kBlocks)->records()) {
    // The path is compared as text, so another spelling of the same file isn't found.
    const auto* block = id.get<OdDbBlockTableRecord>();
    if (block && block->isFromExternalReference() && block->pathName() == path) return id;
  }
  return {};
}

OdDbObjectId odDbAttachXref(OdDbDatabase& drawing, const OdString& path, const OdString& blockName,
                            bool overlay) {
  const auto block = odNew<OdDbBlockTableRecord>();
  block->setName(blockName);
  block->setPathName(path);
  block->setBlockFlags(OdDbBlockTableRecord::kXref |
                       (overlay ? OdDbBlockTableRecord::kOverlay : 0));
  return drawing.table(OdDbFields::kBlocks)->add(block);
}

void odDbLoadXref(OdDbBlockTableRecord& xref, const OdDbDatabase& source) {
  if (!xref.database()) throw OdError(eNoDatabase);
  // What an earlier load left is erased first, so loading again replaces the entities instead of
  // doubling them. If the source has no model space, the block ends up empty.
  for (OdDbObjectId id : xref.entities()) id.openObject()->erase();
  xref.setOrigin(source.header().INSBASE);
  if (const auto* model = source.getModelSpaceId().get<OdDbBlockTableRecord>())
    OdDbIdMapping(*xref.database(), xref.getName() + "$0$").cloneEntities(model->entities(), xref);
}

OdDbUnloadedXrefs::OdDbUnloadedXrefs(const OdDbDatabase& drawing) {
  const OdDbSymbolTable* blocks = drawing.table(OdDbFields::kBlocks);
  if (!blocks) return;
  blocks->forEach<OdDbBlockTableRecord>([this](const OdDbBlockTableRecord& block) {
    if (block.isFromExternalReference())
      for (OdDbObjectId id : block.entities()) hide(id);
  });
}

// With all that it owns.
void OdDbUnloadedXrefs::hide(OdDbObjectId id) {
  // A list of open ids takes the place of recursion, so deep nesting costs no call stack. Null ids
  // may be put on it, as for an object without an extension dictionary, and are skipped.
  for (std::vector<OdDbObjectId> open{id}; !open.empty();) {
    auto* object = open.back().get<OdDbObject>();
    open.pop_back();
    if (!object) continue;
    object->erase();
    hidden_.push_back(object->objectId());
    open.push_back(object->extensionDictionary());
    // A dictionary can also list objects that belong to others; only those it owns are hidden with
    // it.
    if (const auto* dictionary = dynamic_cast<const OdDbDictionary*>(object))
      for (const OdDbDictionary::Entry& entry : dictionary->entries())
        if (const auto* owned = entry.id.get<OdDbObject>();
            owned && owned->ownerId() == object->objectId())
          open.push_back(entry.id);
  }
}

OdDbUnloadedXrefs::~OdDbUnloadedXrefs() {
  // The objects are erased at this point, so they must be opened with true before erase(false) can
  // bring them back.
  for (OdDbObjectId id : hidden_)
    if (const OdDbObjectPtr object = id.openObject(true)) object->erase(false);
}
