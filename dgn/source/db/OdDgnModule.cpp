#include "dgn/source/db/OdDgnModule.h"

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdDgIdMapping.h"
#include "dgn/source/db/OdDgn7IOModule.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/elements/OdDgGripPointsPE.h"
#include "dgn/source/elements/OdDgOverrules.h"
#include "dgn/source/elements/OdDgProxyElement.h"
#include "dgn/source/materials/OdDgInternalPlotStyle.h"
#include "dgn/source/materials/OdDgPsPlotStyle.h"
#include "dgn/source/tables/OdDgLevelMask.h"

#define FAMILY(Name) void registerDg##Name();
#include "dgn/source/families.def"
#undef FAMILY

void registerDgCore() {
  OdRxClass::add<OdDgElement>("OdDgElement");
  OdRxClass::add<OdDgProxyElement>("OdDgProxyElement");
  OdRxClass::add<OdDgComplexProxyElement>("OdDgComplexProxyElement");
  OdRxClass::add<OdDgDatabase>("OdDgDatabase");
  OdRxClass::add<OdDgHostAppServices>("OdDgHostAppServices");
  OdRxClass::add<OdDgIdMapping>("OdDgIdMapping");
  OdRxClass::add<OdDgn7IOModule>("OdDgn7IOModule");
  OdRxClass::add<OdDgElementReactor>("OdDgElementReactor");
  OdRxClass::add<OdDgGripPointsPE>("OdDgGripPointsPE");
  OdRxClass::add<OdDgElementIntersectionPE>("OdDgElementIntersectionPE");
  OdRxClass::add<OdDgDrawableOverrule>("OdDgDrawableOverrule");
  OdRxClass::add<OdDgElementOverrule>("OdDgElementOverrule");
  OdRxClass::add<OdDgPropertiesOverrule>("OdDgPropertiesOverrule");
  OdRxClass::add<OdDgGeometryOverrule>("OdDgGeometryOverrule");
  OdRxClass::add<OdDgHighlightOverrule>("OdDgHighlightOverrule");
  OdRxClass::add<OdDgGripOverrule>("OdDgGripOverrule");
  OdRxClass::add<OdDgTransformOverrule>("OdDgTransformOverrule");
  OdRxClass::add<OdDgOsnapOverrule>("OdDgOsnapOverrule");
  OdRxClass::add<OdDgVisibilityOverrule>("OdDgVisibilityOverrule");
  OdRxClass::add<OdDgDatabaseReactor>("OdDgDatabaseReactor");
  OdRxClass::add<OdDgDatabaseRecoveryPE>("OdDgDatabaseRecoveryPE");
  OdRxClass::add<OdDgTransactionReactor>("OdDgTransactionReactor");
}

void registerDgGraphics() {
  OdRxClass::add<OdDgGraphicsElement>("OdDgGraphicsElement");
  OdRxClass::add<OdGiContextForDgDatabase>("OdGiContextForDgDatabase");
  OdRxClass::add<OdGiContextForDgDatabaseToDisplayStyleSupport>(
      "OdGiContextForDgDatabaseToDisplayStyleSupport");
  OdRxClass::add<OdGiContextForDgDatabaseToPlotStyleSupport>(
      "OdGiContextForDgDatabaseToPlotStyleSupport");
  OdRxClass::add<OdGiContextForDgDatabaseToExport>("OdGiContextForDgDatabaseToExport");
  OdRxClass::add<OdDgInternalPlotStyle>("OdDgInternalPlotStyle");
  OdRxClass::add<OdDgPsPlotStyle>("OdDgPsPlotStyle");
  OdRxClass::add<OdDgPsPlotStyleServices>("OdDgPsPlotStyleServices");
  registerDgLinkage<OdDgLevelIndexBitsLinkage>("OdDgLevelIndexBitsLinkage");
}

namespace {

struct OdDgnModule : OdRxModule {
  void initApp() override {
    for (const char* name : {"TD_DbRoot.dll", "TD_Gi.dll"}) odrxLoadModule(name);
#define FAMILY(Name) registerDg##Name();
#include "dgn/source/families.def"
#undef FAMILY
  }
  void uninitApp() override {
    ElementClassMap::clear();
    LinkageFactoryMap::clear();
    XAttributeClassMap::clear();
    for (const char* name : {"TD_Gi.dll", "TD_DbRoot.dll"}) odrxUnloadModule(name);
  }
};

}  // namespace

const OdRxStaticModule kOdDgnModules[] = {odStaticModule<OdDgnModule>("DA_Da"), {nullptr, nullptr}};
