/*
 * Runs one import, from the path in the options to the filled drawing. import() sets up the
 * drawing and the services, reads the design and hands it to convert, which takes units, tables,
 * models and views in an order that later steps depend on. Meanwhile the element maps record what
 * elements have become, and resourceUse_ which of the registered resources were asked for. When
 * import() returns, the design and what was recorded of its elements are forgotten; the losses
 * have gone to the drawing as messages.
 */
#include "dgnimport/DgnImporter.h"

#include <QFile>
#include <QScopeGuard>
#include <algorithm>

#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/models/OdDgSheetModel.h"
#include "dgnimport/Fonts.h"
#include "dgnimport/Models.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/OdExDgnHostAppServices.h"
#include "dgnimport/Tables.h"
#include "dgnimport/Units.h"
#include "dgnimport/Visibility.h"
#include "kit/database/OdDbDimensionUse.h"
#include "kit/runtime/OdFolderLists.h"

namespace TD_DGN_IMPORT {

namespace {

// Dimensions get their blocks from the design, not from the drawing.
class SuspendedDimensionRecompute {
 public:
  // The old setting is read before the early return, because the destructor writes it back in
  // either case.
  SuspendedDimensionRecompute(OdDbHostAppServices& services, bool suspend)
      : services_(services), before_(services.recomputeDimBlocksRequired) {
    if (!suspend) return;
    services_.recomputeDimBlocksRequired = false;
    // The result decides whether the destructor loads the module again.
    unloaded_ = odrxUnloadModule(kModule);
  }
  ~SuspendedDimensionRecompute() {
    services_.recomputeDimBlocksRequired = before_;
    if (unloaded_) odrxLoadModule(kModule, true);
  }
  // A copy would restore the setting and load the module a second time.
  SuspendedDimensionRecompute(const SuspendedDimensionRecompute&) = delete;

 private:
  static constexpr const char* kModule = "RecomputeDimBlock";
  OdDbHostAppServices& services_;
  const bool before_;
  bool unloaded_ = false;
};

// One entity in any block is enough, not just in model space.
bool hasEntities(const OdDbDatabase& drawing) {
  const auto blocks = drawing.table(OdDbFields::kBlocks)->records();
  return std::any_of(blocks.begin(), blocks.end(), [](OdDbObjectId id) {
    const auto* block = id.get<OdDbBlockTableRecord>();
    return block && !block->entities().empty();
  });
}

// The model that becomes model space, and the one whose units and views count. Both may be null.
struct ChosenModels {
  OdDgModelPtr main, reference;
};

// Takes the active model if the option says so, then a better one if that is empty, and searches
// the table from the start only if there is still none. Of a hidden A, a sheet B and a plain C,
// that last search makes C both main and reference. With B alone, B is the reference and main
// stays null.
ChosenModels chooseModels(OdDgDatabase& design, const DgnProperties& options) {
  ChosenModels chosen;
  if (options.importActiveModelToModelSpace)
    chosen.main = chosen.reference = design.getActiveModelId().open<OdDgModel>();
  // Nobody wants to see an empty one while another holds the design.
  bool isEmpty = chosen.main && !showsAnything(*chosen.main);
  // Does nothing unless the active model is empty, and stops choosing after the first hit. If no
  // other model shows anything, the empty one stays.
  design.getModelTable()->forEach(kOdDgForRead, [&](OdDgModel& model) {
    if (!isEmpty || model.isKindOf(OdDgSheetModel::rxClass()) || model.getHiddenFlag() ||
        !showsAnything(model))
      return;
    chosen.main = chosen.reference = &model;
    isEmpty = false;
  });
  OdDgModelPtr first;
  design.getModelTable()->forEach(kOdDgForRead, [&](OdDgModel& model) {
    if (chosen.main) return;
    if (!first) first = &model;
    if (model.getHiddenFlag()) return;
    chosen.reference = &model;
    if (!model.isKindOf(OdDgSheetModel::rxClass())) chosen.main = &model;
  });
  // Sheets won't become layouts here, so the first model goes to model space even if it is a sheet
  // or hidden. The reference may be a different model, or null if all are hidden.
  if (!chosen.main && !options.importPaperSpaceModels) chosen.main = first;
  return chosen;
}

// What the person who opens the design gets; the rest is in the log.
OdString reasonOf(const OdError& e, const OdString& path) {
  // Cuts off the general text of the error code and keeps what is particular to this file.
  if (e.code() == eEncryptingError)
    return e.description().remove(odErrorText(eEncryptingError) + ": ");
  QFile file(path);
  constexpr char kCompoundFile[] = "\xD0\xCF\x11\xE0", kEndOfV7Header[] = "\x09\xFE\x02";
  // A file that can't be opened gives an empty array, which matches neither signature.
  const QByteArray start = file.open(QIODevice::ReadOnly) ? file.peek(4) : QByteArray();
  // The first kind must match in all four bytes. For the other the last three decide, so its first
  // byte may vary.
  const bool isDesign = start == kCompoundFile || start.endsWith(kEndOfV7Header);
  return isDesign ? "the design is damaged" : "this is no design";
}

}  // namespace

int DgnImporter::import() {
  const OdSmartPtr<OdDbHostAppServices> services = options().services;
  if (services.isNull()) return kUnknownError;
  // An importer can be used again, so what the last import gathered goes first.
  resourceUse_.clear();
  losses_.clear();
  borrowedBlocks.clear();
  const OdFolderLists folders;  // each missing file is looked for in all of them
  // Runs on each way out from here, errors included. design_ is a bare pointer to a design that a
  // local variable of the try block holds, so it must not outlast this call.
  const auto forgetDesign = qScopeGuard([this] {
    design_ = nullptr;
    recordObjects_.clear();
    elementObjects_.clear();
    keptElementObjects_.clear();
  });
  try {
    // Ends with the try block, so the setting and the module are back before the catch block runs.
    const SuspendedDimensionRecompute suspended(*services,
                                                !options().recomputeDimensionsAfterImport);
    const OdDgnImportPEs attached;
    drawing_ = options().database;
    const bool isNew = drawing_.isNull();
    if (isNew) {
      drawing_ = odNew<OdDbDatabase>();
      drawing_->setAppServices(services);
    }
    const OdSmartPtr<OdDgHostAppServices> dgnServices = prepareDgnServices();
    const OdDgDatabasePtr design = dgnServices->readFile(options().dgnPath);
    if (design.isNull()) return kCannotOpenFile;
    design_ = design;

    // Objects that stand for an element may take over its handle; all others stay above those.
    constexpr OdDbHandle kPlausible = OdDbHandle(1) << 48;
    // Set before initialize, so that what this creates takes its handles from there on too. If the
    // next handle of the design is 0x5000, those below stay free for the objects that stand for
    // elements. A next handle of 2^48 or more leaves the seed alone.
    if (design->getNextHandle() < kPlausible) drawing_->setHandseed(design->getNextHandle());
    if (isNew) drawing_->initialize(OdDbDatabase::kEnglish);
    convert(*design);
    for (const OdString& message : losses_.messages()) drawing_->messages.push_back(message);
    // Must come last: a resource may be asked for up to the end of the conversion.
    eraseUnusedResources();
  } catch (const OdError& e) {
    // The services get the whole error, the caller a short reason. The option "Database" is not
    // set, but a drawing that the caller passed in may already be partly filled.
    services->warning(e);
    failure = reasonOf(e, options().dgnPath);
    return kUnknownError;
  }
  options().database = drawing_;
  return kSuccess;
}

OdSmartPtr<OdDgHostAppServices> DgnImporter::prepareDgnServices() {
  OdSmartPtr<OdDgHostAppServices> services = options().dgnServices;
  if (services.isNull()) services = odNew<OdExDgnHostAppServices>(*this);
  services->releaseSymbolResources();  // the files may have changed since the last import
  // An empty list leaves the services with the resource files they have.
  if (options().symbolResourceFiles.isEmpty()) return services;
  QStringList files;
  for (const OdString& file : options().symbolResourceFiles) files += file;
  services->setSymbolResourceFiles(files);
  // After the new list is set, so that no map made from the earlier files remains.
  services->releaseRscFontMap();
  return services;
}

void DgnImporter::convert(OdDgDatabase& design) {
  // Makes this importer the current one until convert returns. The next line and helpers such as
  // shapeFile reach it that way.
  const OdDgnImportContext::Scope scope(this);
  OdDgnImportContext& context = OdDgnImportContext::current();
  context.setColorPalette(getColorPalette(&design));
  const ChosenModels models = chooseModels(design, options());
  if (models.reference) context.background = models.reference->getBackgroundColor();

  // A drawing that has something in it keeps its settings.
  const bool isEmpty = !hasEntities(*drawing_);
  // isEmpty was determined before the import added anything; asked later, it would see the
  // imported entities.
  if (isEmpty && models.reference) takeUnits(*models.reference);
  const DgnTables tables{design, *this, models.reference};
  importDgnTables(tables);
  drawing_->set(&OdDbHeader::LWDISPLAY, true);
  drawing_->set(&OdDbHeader::XCLIPFRAME, 0);

  // Not under a guard: an error that leaves this call ends the whole import, while one in a sheet
  // below costs that sheet alone.
  if (models.main) importModelToModelSpace(*models.main);
  design.getModelTable()->forEach(kOdDgForRead, [&](OdDgModel& model) {
    const auto sheet = OdDgSheetModel::cast(&model);
    if (sheet && &model != models.main.get() && options().importPaperSpaceModels)
      guard("Sheet \"" + sheet->getName() + '"', [&] { importSheetModelAsLayout(*sheet); });
  });
  // After the models, since a reference that shows a level in its own way can add a further layer.
  switchOffHiddenLayers(*drawing_);
  // Some programs draw all dimensions with the settings of the drawing.
  if (isEmpty)
    static_cast<OdDbDimVars&>(drawing_->rawHeader()) = OdDbDimensionUse(*drawing_).usualVars(true);
  // It was chosen before; what it looks at has arrived only now.
  guard("The last view", [&tables] { importActiveView(tables); });
  importNamedViews(tables);
  // Waits until all models are in, because a dimension and what it measures must both exist.
  if (!options().breakDimensionAssociation) context.restoreDimensionAssociations();
  if (!context.nestedImport) tellModelsLeftOut(design);
}

void DgnImporter::takeUnits(const OdDgModel& model) {
  constexpr int kMetricSystem = 2;
  const OdDgModelUnitDescription unit = model.getMasterUnit();
  // The quotient is turned over to get the size of one unit: 1000 over 1 gives 0.001.
  drawing_->set(&OdDbHeader::INSUNITS, insertionUnitOfMeters(unit.denominator / unit.numerator));
  drawing_->set(&OdDbHeader::MEASUREMENT,
                unit.system == kMetricSystem ? OdDbDatabase::kMetric : OdDbDatabase::kEnglish);
}

// Outside an import design_ is null, and the answer is an empty name.
OdString DgnImporter::resolveFontToShx(const OdString& fontName) const {
  return resolveDgnFontToShx(fontName, design_, *options().services, options().shxFontsPath);
}

// The result points into a map that is cleared when the import ends, so don't keep it longer.
const ImportedObjects* DgnImporter::getImportedObjects(OdDgElementId element) const {
  for (const ElementMap* map : {&recordObjects_, &elementObjects_})
    if (const auto it = map->find(element); it != map->end()) return &it->second;
  return nullptr;
}

// Also null for a curve merged into a polyline, since the polyline doesn't stand for that curve
// alone.
OdDbObjectId DgnImporter::lookupObjectId(OdDgElementId element) const {
  const ImportedObjects* objects = getImportedObjects(element);
  return objects && !objects->ids.empty() && !objects->vertices ? objects->ids.back()
                                                                : OdDbObjectId();
}

void DgnImporter::setImportedObjects(OdDgElementId element, ImportedObjects objects) {
  // The last object decides. Entities go to the map that is put aside from model to model, other
  // objects to the one that stays. An element without objects is noted among the entities.
  const bool isRecord = !objects.ids.empty() && !objects.ids.back().get<OdDbEntity>();
  (isRecord ? recordObjects_ : elementObjects_)[element] = std::move(objects);
}

// Works as a stack, so that nested references can each save and restore. The current map is empty
// afterwards.
void DgnImporter::saveElementMap() {
  savedElementObjects_.push_back(std::exchange(elementObjects_, {}));
}

// What has been recorded since the matching save is dropped.
void DgnImporter::restoreElementMap() {
  if (savedElementObjects_.empty()) return;
  elementObjects_ = std::move(savedElementObjects_.back());
  savedElementObjects_.pop_back();
}

// Leaves the current map empty. Keeping a second map for the same block replaces the first.
void DgnImporter::keepElementMap(OdDbObjectId block) {
  keptElementObjects_[block] = std::exchange(elementObjects_, {});
}

const ImportedObjects* DgnImporter::getImportedObjects(OdDgElementId element,
                                                       OdDbObjectId block) const {
  const auto kept = keptElementObjects_.find(block);
  if (kept == keptElementObjects_.end()) return nullptr;
  const auto it = kept->second.find(element);
  return it == kept->second.end() ? nullptr : &it->second;
}

// Ids that were not registered are ignored, so objects the import didn't register are not erased
// at the end.
void DgnImporter::flagResourceUsed(OdDbObjectId id) {
  const auto it = resourceUse_.find(id);
  if (it != resourceUse_.end()) it->second = true;
}

void DgnImporter::eraseUnusedResources() {
  if (!options().eraseUnusedResources) return;
  for (const auto& [id, used] : resourceUse_)
    if (const OdDbObjectPtr object = used ? nullptr : id.openObject()) object->erase();
}

}  // namespace TD_DGN_IMPORT
