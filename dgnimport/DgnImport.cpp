/*
 * Publishes the options of an import under the names by which callers put and get them, and makes
 * the importer available as a module. createDgnImporter loads that module by name; initApp then
 * loads the modules it relies on and registers the import classes, and create hands out an
 * importer.
 */
#include "dgnimport/DgnImport.h"

#include "dgnimport/DgnImporter.h"
#include "dgnimport/OdDgnImportPE.h"
#include "kit/database/OdDbDgnLSDraw.h"

namespace TD_DGN_IMPORT {

const OdRxPropertyMap& DgnProperties::propertyMap() const {
  using P = DgnProperties;
  // Built on the first call and shared by all instances, since it holds pointers to members and no
  // values. The line style importer and the line weights map are read-only here: they can be
  // adjusted in place but not replaced by name, and mapLineWeight relies on the map being there.
  static const OdRxPropertyMap map = {
      odProperty("DgnPath", &P::dgnPath),
      odProperty("Database", &P::database),
      odProperty("Services", &P::services),
      odProperty("DgnServices", &P::dgnServices),
      odProperty("ImportActiveModelToModelSpace", &P::importActiveModelToModelSpace),
      odProperty("ImportPaperSpaceModels", &P::importPaperSpaceModels),
      odProperty("XRefImportMode", &P::xRefImportMode),
      odProperty("ExplodeTextNodes", &P::explodeTextNodes),
      odProperty("RecomputeDimensionsAfterImport", &P::recomputeDimensionsAfterImport),
      odProperty("MS_SYMBRSRC", &P::symbolResourceFiles),
      odProperty("DontImportInvisibleElements", &P::dontImportInvisibleElements),
      odProperty("ImportViewIndex", &P::importViewIndex),
      odProperty("3dEllipseImportMode", &P::ellipse3dImportMode),
      odProperty("2dEllipseImportMode", &P::ellipse2dImportMode),
      odProperty("3dShapeImportMode", &P::shape3dImportMode),
      odProperty("2dShapeImportMode", &P::shape2dImportMode),
      odProperty("3dClosedBSplineCurveImportMode", &P::closedBSplineCurve3dImportMode),
      odProperty("2dClosedBSplineCurveImportMode", &P::closedBSplineCurve2dImportMode),
      odProperty("shxFontsPath", &P::shxFontsPath),
      odProperty("BreakDimensionAssociation", &P::breakDimensionAssociation),
      odReadOnly(odProperty("LineStyleImporter", &P::lineStyleImporter)),
      odReadOnly(odProperty("LineWeightsMap", &P::lineWeightsMap)),
      odProperty("ConvertDgnColorIndicesToTrueColors", &P::convertDgnColorIndicesToTrueColors),
      odProperty("ConvertEmptyDataFieldsToSpaces", &P::convertEmptyDataFieldsToSpaces),
      odProperty("EraseUnusedResources", &P::eraseUnusedResources),
  };
  return map;
}

namespace {

class DgnImportModule : public OdImportModule {
 public:
  void initApp() override {
    odrxLoadModule("DA_Da");
    odrxLoadModule("AcDgnLS");
    OdRxClass::registerClass<OdDgnImportPE>("OdDgnImportPE");
    OdRxClass::registerClass<OdDgnImportLineStyle>("OdDgnImportLineStyle");
    OdRxClass::registerClass<OdDgnImportLineWeightsMap>("OdDgnImportLineWeightsMap");
  }
  // Unloads in the reverse order of initApp.
  void uninitApp() override {
    odrxUnloadModule("AcDgnLS");
    odrxUnloadModule("DA_Da");
  }
  // Each importer has properties of its own, so options put for one don't reach another.
  OdImporterPtr create() override { return odNew<DgnImporter>(); }
};

}  // namespace

// The pair of nulls marks the end. "AcDgnLS" is listed because initApp loads it by that name.
const OdRxStaticModule kDgnImportModules[] = {odStaticModule<DgnImportModule>("TD_DgnImport"),
                                              odStaticModule<OdDgnLSModule>("AcDgnLS"),
                                              {nullptr, nullptr}};

OdImporterPtr createDgnImporter() {
  const OdImportModulePtr module = odrxLoadModule("TD_DgnImport", true);
  return module.isNull() ? OdImporterPtr() : module->create();
}

}  // namespace TD_DGN_IMPORT
