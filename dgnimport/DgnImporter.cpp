#include "dgnimport/DgnImporter.h"

#include <cmath>

#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/models/OdDgSheetModel.h"
#include "dgnimport/Models.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/OdExDgnHostAppServices.h"
#include "dgnimport/Tables.h"

namespace TD_DGN_IMPORT {

namespace {

// Dimensions get their blocks from the design, not from the drawing.
class SuspendedDimensionRecompute {
 public:
  SuspendedDimensionRecompute(OdDbHostAppServices& services, bool suspend)
      : services_(services), before_(services.recomputeDimBlocksRequired) {
    if (!suspend) return;
    services_.recomputeDimBlocksRequired = false;
    unloaded_ = odrxUnloadModule(kModule);
  }
  ~SuspendedDimensionRecompute() {
    services_.recomputeDimBlocksRequired = before_;
    if (unloaded_) odrxLoadModule(kModule, true);
  }
  SuspendedDimensionRecompute(const SuspendedDimensionRecompute&) = delete;

 private:
  static constexpr const char* kModule = "RecomputeDimBlock";
  OdDbHostAppServices& services_;
  const bool before_;
  bool unloaded_ = false;
};

// As the header variable INSUNITS counts units; 0 for one that drawings don't know.
int insertionUnit(const OdDgModelUnitDescription& unit) {
  static constexpr std::pair<int, double> kMeters[] = {
      {1, 0.0254}, {2, 0.3048},  {3, 1609.344}, {4, 0.001},         {5, 0.01},  {6, 1},
      {7, 1000},   {8, 2.54e-8}, {9, 2.54e-5},  {10, 0.9144},       {12, 1e-9}, {13, 1e-6},
      {14, 0.1},   {15, 10},     {16, 100},     {21, 1200 / 3937.0}};
  const double meters = unit.denominator / unit.numerator;
  for (const auto& [code, length] : kMeters)
    if (std::fabs(meters / length - 1) < 1e-7) return code;
  return 0;
}

}  // namespace

int DgnImporter::import() {
  const OdSmartPtr<OdDbHostAppServices> services = options().services;
  if (services.isNull()) return kUnknownError;
  resourceUse_.clear();
  try {
    const SuspendedDimensionRecompute suspended(*services,
                                                !options().recomputeDimensionsAfterImport);
    const OdDgnImportPEs attached;
    const OdDgnImportContext::Scope scope(*this);

    drawing_ = options().database;
    const bool isNew = drawing_.isNull();
    if (isNew) {
      drawing_ = odNew<OdDbDatabase>();
      drawing_->setAppServices(services);
    }
    OdSmartPtr<OdDgHostAppServices> dgnServices = options().dgnServices;
    if (dgnServices.isNull()) dgnServices = odNew<OdExDgnHostAppServices>(*this);
    if (!options().symbolResourceFiles.isEmpty()) {
      dgnServices->symbolResourceFiles.clear();
      for (const OdString& file : options().symbolResourceFiles)
        dgnServices->symbolResourceFiles.append(file);
      dgnServices->releaseRscFontMap();
    }
    dgnServices->releaseRscLineStyleMap();

    const OdDgDatabasePtr design = dgnServices->readFile(options().dgnPath);
    if (design.isNull()) return kCannotOpenFile;
    // Objects that stand for an element may take over its handle; all others stay above those.
    constexpr OdDbHandle kPlausible = OdDbHandle(1) << 48;
    if (design->getNextHandle() < kPlausible) drawing_->setHandseed(design->getNextHandle());
    if (isNew) drawing_->initialize(OdDbDatabase::kEnglish);
    convert(*design);
    eraseUnusedResources();
  } catch (const OdError& e) {
    services->warning(e);
    failure = e.description();
    return kUnknownError;
  }
  options().database = drawing_;
  return kSuccess;
}

void DgnImporter::convert(OdDgDatabase& design) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  context.setColorPalette(getColorPalette(&design));

  // The model that becomes model space, and the one whose units and views count.
  OdDgModelPtr main, reference;
  if (options().importActiveModelToModelSpace)
    main = reference = design.getActiveModelId().open<OdDgModel>();
  if (!main)
    design.getModelTable()->forEach(kOdDgForRead, [&](OdDgModel& model) {
      if (main) return;
      reference = &model;
      if (model.getType() != OdDgModel::kSheetModel) main = &model;
    });

  if (reference) {
    const OdDgModelUnitDescription unit = reference->getMasterUnit();
    drawing_->set(&OdDbHeader::INSUNITS, insertionUnit(unit));
    drawing_->set(&OdDbHeader::MEASUREMENT,
                  unit.system == 1 ? OdDbDatabase::kEnglish : OdDbDatabase::kMetric);
  }
  context.takesDimensionSettings =
      drawing_->getModelSpaceId().get<OdDbBlockTableRecord>()->entities().empty();
  importDgnTables({design, *this, reference});
  drawing_->set(&OdDbHeader::LWDISPLAY, true);
  drawing_->set(&OdDbHeader::XCLIPFRAME, 0);

  if (main) importModelToModelSpace(*main);
  if (!main || options().importPaperSpaceModels)
    design.getModelTable()->forEach(kOdDgForRead, [&](OdDgModel& model) {
      if (main && model.elementId() == main->elementId()) return;
      if (model.getType() == OdDgModel::kSheetModel && options().importPaperSpaceModels) {
        guard(odFormat("Sheet \"%ls\"", qUtf16Printable(model.getName())),
              [&] { importSheetModelAsLayout(static_cast<OdDgSheetModel&>(model)); });
      } else if (!main) {
        importModelToModelSpace(model);
        main = &model;
      }
    });
  if (!options().breakDimensionAssociation) context.restoreDimensionAssociations();
}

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
