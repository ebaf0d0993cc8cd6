/*
 * Brings an attached design model into a drawing as a block with a placement, or as an underlay
 * that holds only names. importDgnReference puts the look of the reference in place, tries a
 * converted drawing beside the design if the mode asks for one, and otherwise makes or reuses the
 * block filed under the number of that look. What is found or made is kept in the references of
 * the current import context. A model is imported while another is still under way, so the
 * context's state for a single model is swapped out meanwhile.
 */
#include "dgnimport/references/DesignReferences.h"

#include <QDir>
#include <QFileInfo>
#include <QSaveFile>
#include <QScopeGuard>

#include "dgnimport/FreeName.h"
#include "dgnimport/Models.h"
#include "dgnimport/Tables.h"
#include "dgnimport/references/DrawingReferences.h"
#include "dgnimport/references/ReferenceLook.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbUnderlay.h"

namespace TD_DGN_IMPORT {

namespace {

using Attachment = OdDgReferenceAttachmentHeader;

// They are there for all references to the design, however those show it.
void importTablesOf(const OdDgModel& shown) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  if (context.designs.count(shown.database())) return;
  // With the look of the reference at hand in place, the tables would depend on which reference
  // came first.
  const OdDgnTemporary look(context.look, {});
  context.setColorPalette(getColorPalette(shown.database()));
  importDgnTables({*shown.database(), *context.importer, &shown, true});
}

// Owners, skipped elements and associations start empty, while the colour indexes start as a copy.
// The element map is put back by the guard, even when the import throws.
OdDbObjectId importModelAsBlock(const Attachment& attachment, const OdDgModel& shown,
                                OdDbDatabase& drawing) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  const OdDgnTemporary owners(context.ownerObjectIds, {});
  const OdDgnTemporary colors(context.colorIndexes, context.colorIndexes);
  const OdDgnTemporary skipped(context.skippedElements, {});
  const OdDgnTemporary associations(context.dimensionAssociations, {});
  context.importer->saveElementMap();
  const auto restore = qScopeGuard([&context] { context.importer->restoreElementMap(); });
  importTablesOf(shown);
  // This has to follow importTablesOf, which leaves the design's plain palette in the context.
  context.setColorPalette(buildReferenceColorTable(attachment, *shown.database()));

  OdDbSymbolTable& blocks = *drawing.table(OdDbFields::kBlocks);
  const OdString name = odDbValidName(shown.getName().trimmed());
  const auto block = odNew<OdDbBlockTableRecord>();
  // A model "Plan" hands on "Plan" and the stem "Plan_"; one without a usable name hands on an
  // empty name and "DgnModel_".
  block->setName(freeName(blocks, name, (name.isEmpty() ? "DgnModel" : name) + '_'));
  blocks.add(block);
  if (attachment.getNamedGroupName().isEmpty())
    importModelElements(shown, *block);
  else
    importNamedGroupElements(shown, attachment.getNamedGroupName(), *block);
  // Associations are restored while the element map still holds this model's elements; the guard
  // takes them away on return.
  if (!context.options().breakDimensionAssociation) {
    context.restoreDimensionAssociations();
    context.importer->keepElementMap(block->objectId());
  }
  return block->objectId();
}

// By an import of its own, with the options of the one that is running. Null when that fails.
OdDbDatabasePtr convertDesign(const OdString& path) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  const auto second = odNew<DgnImporter>();
  DgnProperties& options = second->options();
  // The copy comes first, as it would overwrite the settings below.
  options = context.options();
  options.dgnPath = path;
  options.database = nullptr;                    // a drawing of its own,
  options.dgnServices = nullptr;                 // and messages of its own
  options.importActiveModelToModelSpace = true;  // the reference shows that one
  if (second->import() != OdImporter::kSuccess) return nullptr;
  for (const OdString& message : std::exchange(second->drawing().messages, {}))
    context.importer->addMessage(message);
  return second->options().database;
}

// The external reference to the drawing beside a design; null when there can be none.
OdDbObjectId attachAsDrawing(const OdString& designPath, OdDbDatabase& drawing) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  const QFileInfo design(designPath);
  const OdString path = design.dir().filePath(design.completeBaseName() + ".dwg");
  // "plan.dgn" and "plan.d01" can't both be "plan.dwg".
  auto& sources = OdDgnImportContext::outermost().references.designsOfDrawings;
  // The first design to claim a path keeps it, and a later one gets null and so becomes a block.
  // The outermost context holds the claims, so that nested conversions respect them too.
  if (sources.try_emplace(path, designPath).first->second != designPath) return {};
  // A drawing that already lies there is used as it is, not written again.
  if (!context.references.drawings.count(path) && !QFileInfo::exists(path)) {
    // The entry stays null until the file is written. After a failure readReferencedDrawing finds
    // that null, and later references go straight to a block without another conversion.
    OdDbDatabasePtr& made = context.references.drawings[path];
    try {
      const OdDbDatabasePtr converted = convertDesign(designPath);
      if (converted) saveDatabaseAsDwg(*converted, path);
      made = converted;
    } catch (const OdError&) {
      context.importer->addMessage("\"" + path +
                                   "\" can't be written, so its design arrives as a block");
    }
  }
  return readReferencedDrawing(path) ? attachExternalReference(path, drawing) : OdDbObjectId();
}

// A drawing holds the whole active model of a design.
bool canBeDrawing(const Attachment& attachment, const OdDgModel& shown) {
  // A named group is only a part of its model, and convertDesign puts just the active model into
  // model space.
  return shown.database() != attachment.database() && attachment.getNamedGroupName().isEmpty() &&
         shown.elementId() == shown.database()->getActiveModelId();
}

}  // namespace

PlacedBlock importDgnReference(const Attachment& attachment, const OdDgModel& shown,
                               OdDbDatabase& drawing, int mode) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  // This must live until the end of the function, as the import of the block reads the look that
  // it sets.
  const ShownReference seen(attachment, shown);
  context.references.arrivedModels.insert(shown.elementId());
  if (mode == DgnProperties::kAsDrawings && canBeDrawing(attachment, shown))
    if (const OdDbObjectId block = attachAsDrawing(shown.database()->getFilename(), drawing)) {
      // Inserting a block subtracts its base point, so that is added back along with the global
      // origin. With base point 10 and global origin 100, a point at x = 15 counts as 5 and
      // becomes 115 before the placement.
      const OdGeVector3d origin = shown.getGlobalOrigin().asVector() +
                                  block.get<OdDbBlockTableRecord>()->origin().asVector();
      return {block, attachment.getPlacement() * OdGeMatrix3d::translation(origin)};
    }

  const std::optional<size_t> look = seen.lookNumber();
  if (!look) {
    context.importer->addMessage("references that show one another again and again NOT imported");
    return {};
  }
  // A std::map doesn't move its entries, so this stays valid while nested references add theirs.
  // If the import throws, the entry is still null and the next reference tries again.
  OdDbObjectId& block = context.references.blocks[*look];
  if (block.isNull()) block = importModelAsBlock(attachment, shown, drawing);
  return {block, attachment.getPlacement()};
}

void createDgnUnderlay(const Attachment& attachment, const OdDgModel& shown,
                       OdDbBlockTableRecord& owner) {
  OdDbDictionary& definitions = *owner.database()->dictionaryNamed(OdDbDgnDefinition::kDictionary);
  const OdString path = shown.database()->getFilename();
  OdDbObjectId id;
  // Path and model name must both match, so that all underlays of one model share a definition.
  for (const OdDbDictionary::Entry& entry : definitions.entries()) {
    const auto* known = entry.id.get<OdDbDgnDefinition>();
    if (id.isNull() && known && known->sourceFileName == path && known->itemName == shown.getName())
      id = entry.id;
  }
  if (id.isNull()) {
    const auto definition = odNew<OdDbDgnDefinition>();
    definition->sourceFileName = path;
    definition->itemName = shown.getName();
    id = definitions.setAt(freeName(definitions, {}, "dgnUnderlay_", 0), definition);
  }
  const auto underlay = odNew<OdDbDgnReference>();
  underlay->setDatabaseDefaults(owner.database());
  underlay->setTransform(attachment.getPlacement());
  owner.appendOdDbEntity(underlay);
  underlay->setDefinitionId(id);
  OdDgnImportContext::current().references.arrivedModels.insert(shown.elementId());
}

// The drawing is first written to memory, so an error there leaves the disk untouched. QSaveFile
// replaces the target only in commit, which also fails after an incomplete write.
void saveDatabaseAsDwg(OdDbDatabase& drawing, const OdString& path) {
  OdMemoryStream bytes;
  drawing.writeFile(&bytes, OdDb::kDwg, OdDb::kR2018);
  QSaveFile file(path);
  if (file.open(QIODevice::WriteOnly))
    file.write(reinterpret_cast<const char*>(bytes.bytes().data()), qint64(bytes.bytes().size()));
  if (!file.isOpen() || !file.commit()) throw OdError_FileException(eFileAccessErr, path);
}

}  // namespace TD_DGN_IMPORT
