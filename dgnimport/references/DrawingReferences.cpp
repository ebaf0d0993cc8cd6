/*
 * Finds the drawings that attachments name, reads them, and gives back blocks with the placement
 * that their attachment asks for. The absolute path from findReferencedDrawing is the key under
 * which the databases and sheet blocks are kept. importDwgReference first looks for a sheet of the
 * attachment's name and falls back on the model as an external reference. Both ways go through
 * readReferencedDrawing, which also loads the references inside a drawing.
 */
#include "dgnimport/references/DrawingReferences.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include "dgn/source/models/OdDgModel.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/Units.h"
#include "dgnimport/converters/Clips.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbIdMapping.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbViewport.h"
#include "kit/database/OdDbXref.h"

namespace TD_DGN_IMPORT {

namespace {

// Only the last suffix goes: "site.v2.dwg" gives "site.v2".
OdString baseNameOf(const OdString& path) {
  return odDbValidName(QFileInfo(path).completeBaseName().trimmed());
}

// What is sound of a damaged one.
OdDbDatabasePtr readDrawing(const OdString& path) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) throw OdError_FileException(eFileAccessErr, path);
  const QByteArray bytes = file.readAll();
  // Each attempt gets a database of its own, so that nothing of a failed strict read is mixed into
  // the recovered one. An error of the second attempt goes to the caller.
  const auto read = [&bytes](bool recover) {
    OdMemoryStream stream(std::vector<uint8_t>(bytes.begin(), bytes.end()));
    const OdDbDatabasePtr drawing = odNew<OdDbDatabase>();
    drawing->readFile(&stream, recover);
    return drawing;
  };
  try {
    return read(false);
  } catch (const OdError&) {
    return read(true);
  }
}

// So that the points of the block lie where a matrix puts them, whatever its base point is.
OdGeMatrix3d fromBasePoint(OdDbObjectId block) {
  return OdGeMatrix3d::translation(block.get<OdDbBlockTableRecord>()->origin().asVector());
}

// The placement is meant for the points of the block, as its base point is made up for here. The
// block that it goes into keeps the returned reference alive.
OdDbBlockReference& insertBlock(OdDbObjectId block, const OdGeMatrix3d& placement,
                                OdDbBlockTableRecord& into) {
  const auto reference = odNew<OdDbBlockReference>();
  reference->setDatabaseDefaults(into.database());
  reference->setBlockTableRecord(block);
  into.appendOdDbEntity(reference);
  reference->setBlockTransform(placement * fromBasePoint(block));
  return *reference;
}

// Each viewport has an external reference of its own; loaded, they all show the same block.
void importViewport(const OdDbViewport& viewport, int number, const OdString& path,
                    OdDbBlockTableRecord& sheet) {
  OdDbDatabase& drawing = *sheet.database();
  const OdDbObjectId model = attachExternalReference(path, drawing);
  const OdString name = sheet.getName() + odFormat("_viewport_%d", number);
  const OdDbObjectId own =
      odDbAttachXref(drawing, path, freeName(*drawing.table(OdDbFields::kBlocks), name));
  // The model goes in unmoved, so that the viewport's matrix alone places it on the sheet.
  insertBlock(model, {}, *own.get<OdDbBlockTableRecord>());
  OdDbBlockReference& reference = insertBlock(own, viewport.modelToPaper(), sheet);
  // A viewport that is off still arrives, as a hidden reference.
  reference.setVisible(viewport.isOn());
  setViewportClipFilter(viewport, reference);
}

// Metres per unit of the drawing, turned into working units of the owning model, times the
// attachment's own scale if that is positive. A drawing in millimetres, in a model that works in
// metres, at scale 2 gives 0.001 * 1 * 2 = 0.002. Without a known insertion unit the value of
// unitToMeters stays.
double scaleOf(const OdDgReferenceAttachmentHeader& attachment, const OdDbDatabase* source) {
  const int units = attachment.getStoredUnits();
  double scale = unitToMeters(units);
  if (units == OdDgReferenceUnit::kOfDrawing && source)
    scale = metersOfInsertionUnit(source->header().INSUNITS).value_or(scale);
  if (const OdDgModelPtr owner = odDgModelOf(attachment))
    scale *= owner->getUnitConversionFactor(kMeters, owner->getWorkingUnit());
  return attachment.getScale() > 0 ? scale * attachment.getScale() : scale;
}

}  // namespace

OdString findReferencedDrawing(const OdDgReferenceAttachmentHeader& attachment) {
  OdDgDatabase* design = attachment.database();
  // The full name is tried before the bare one. Names with other suffixes are passed over, which
  // leaves designs to their own import.
  for (const OdString& name : {attachment.getFullFileName(), attachment.getFileName()}) {
    if (!design ||
        !(name.endsWith(".dwg", Qt::CaseInsensitive) || name.endsWith(".dxf", Qt::CaseInsensitive)))
      continue;
    const OdString path =
        design->getHostAppServices().findFile(name, design, OdDgHostAppServices::kXRefDrawing);
    if (!path.isEmpty()) return QFileInfo(path).absoluteFilePath();
  }
  return {};
}

OdDbDatabase* readReferencedDrawing(const OdString& path) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  // The null entry is made before reading, so a file that fails is neither read nor reported a
  // second time.
  const auto [known, isNew] = context.references.drawings.try_emplace(path);
  OdDbDatabasePtr& drawing = known->second;
  if (!isNew) return drawing;
  const OdString name = QFileInfo(path).fileName();
  context.importer->guard("What the attached drawing \"" + name + "\" shows",
                          [&] { drawing = readDrawing(path); });
  if (!drawing) return nullptr;
  for (const OdString& message : drawing->messages)
    context.importer->addMessage(name + ": " + message);
  // The database is already in the map here, so drawings that refer to each other in a circle come
  // to an end: the inner call gets the one whose references are still being loaded.
  for (OdDbObjectId id : drawing->table(OdDbFields::kBlocks)->records()) {
    auto* block = id.get<OdDbBlockTableRecord>();
    if (!block || !block->isFromExternalReference()) continue;
    // A relative path counts from the folder of this drawing, not from the current one:
    // "sub/b.dwg" in "/p/a.dwg" is "/p/sub/b.dwg".
    const QFileInfo file(QFileInfo(path).dir(), block->pathName());
    const OdDbDatabase* source =
        file.isFile() ? readReferencedDrawing(file.absoluteFilePath()) : nullptr;
    if (source)
      odDbLoadXref(*block, *source);
    else
      context.importer->addMessage(name + ": its reference to \"" + block->pathName() +
                                   "\" NOT imported");
  }
  return drawing;
}

OdDbObjectId attachExternalReference(const OdString& path, OdDbDatabase& drawing) {
  if (const OdDbObjectId known = odDbFindXref(drawing, path)) return known;
  const OdDbObjectId id = odDbAttachXref(
      drawing, path, freeName(*drawing.table(OdDbFields::kBlocks), baseNameOf(path)));
  // If the drawing can't be read, the reference remains with its path but without content.
  if (const OdDbDatabase* source = readReferencedDrawing(path))
    odDbLoadXref(*id.get<OdDbBlockTableRecord>(), *source);
  return id;
}

OdDbObjectId importDwgReferenceLayout(const OdString& path, const OdString& layoutName,
                                      OdDbDatabase& drawing) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  OdDbDatabase* source = readReferencedDrawing(path);
  const auto* layout =
      source ? source->dictionaryNamed("ACAD_LAYOUT")->getAt(layoutName).get<OdDbLayout>()
             : nullptr;
  const auto* paper =
      layout ? layout->getBlockTableRecordId().get<OdDbBlockTableRecord>() : nullptr;
  // A layout that is the model space counts as no sheet, so that the caller attaches the model
  // instead. A paper block implies a source, which makes the second test possible.
  if (!paper || paper->objectId() == source->getModelSpaceId()) return {};
  OdDbObjectId& id = context.references.layoutBlocks[{path, layoutName}];
  if (!id.isNull()) return id;

  OdDbSymbolTable& blocks = *drawing.table(OdDbFields::kBlocks);
  const OdString base = baseNameOf(path);
  const auto sheet = odNew<OdDbBlockTableRecord>();
  sheet->setName(countedName(blocks, base, "AnonymusLayout", context.layoutNameCounters));
  // Stored before anything is copied, so later attachments of this sheet reuse the block even if
  // some viewports fail.
  id = blocks.add(sheet);

  std::vector<OdDbObjectId> onPaper;
  // Viewports aren't copied, since importViewport puts clipped references in their place.
  for (OdDbObjectId entity : paper->entities())
    if (!entity.get<OdDbViewport>()) onPaper.push_back(entity);
  OdDbIdMapping(drawing, base + "$0$").cloneEntities(onPaper, *sheet);
  const std::vector<OdDbObjectId> viewports = layout->viewports();
  // A guard for each viewport keeps the others when one fails.
  for (size_t i = 1; i < viewports.size(); ++i)  // the first is the sheet itself
    context.importer->guard(
        "A viewport of the attached drawing \"" + QFileInfo(path).fileName() + '"',
        [&] { importViewport(*viewports[i].get<OdDbViewport>(), int(i), path, *sheet); });
  return id;
}

PlacedBlock importDwgReference(const OdDgReferenceAttachmentHeader& attachment,
                               const OdString& path, OdDbDatabase& drawing) {
  OdDbObjectId block = importDwgReferenceLayout(path, attachment.getModelName(), drawing);
  if (block.isNull()) block = attachExternalReference(path, drawing);
  // Read from right to left: undo the base point, move the reference origin to zero, scale,
  // rotate, then move to the master origin. With reference origin 1000, scale 0.001, no rotation
  // and master origin 5, a point at x = 3000 goes to 2000, 2 and then 7.
  return {block,
          OdGeMatrix3d::translation(attachment.getMasterOrigin().asVector()) *
              attachment.getRotation() *
              OdGeMatrix3d::scaling(OdGeScale3d(scaleOf(attachment, readReferencedDrawing(path)))) *
              OdGeMatrix3d::translation(-attachment.getReferenceOrigin().asVector()) *
              fromBasePoint(block)};
}

}  // namespace TD_DGN_IMPORT
