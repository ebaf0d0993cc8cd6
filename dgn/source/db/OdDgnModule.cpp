/*
 * Enters the classes for design files in the runtime's registry when the module "DA_Da" starts,
 * and empties the shared tables when it ends. The list families.def decides what is registered:
 * each name in it stands for one function, which initApp calls in the list's order. The two such
 * functions written out here cover elements, database and overrules on one side, drawing contexts
 * and plot styles on the other. uninitApp drops the tables first and the libraries last.
 */
#include "dgn/source/db/OdDgnModule.h"

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdDgProxyClass.h"
#include "dgn/source/db/OdDgn7IOModule.h"
#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/db/plotstyles/OdDgPsPlotStyle.h"
#include "dgn/source/editing/OdDgGripPointsPE.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/elements/OdDgOverrules.h"
#include "dgn/source/elements/OdDgProxyElement.h"
#include "dgn/source/tables/OdDgLevelMask.h"

// The list is expanded twice, here to declarations and in initApp to calls. A name added to it
// needs a function of the matching name somewhere in the program, or linking fails.
#define FAMILY(Name) void registerDg##Name();
#include "dgn/source/families.def"
#undef FAMILY

void registerDgCore() {
  // With a null creator the class is registered by name, but the registry has no function to make
  // an instance with. OdDgElementReactor and OdDgDatabaseReactor are entered in the same way.
  OdRxClass::registerClass<OdDgElement>("OdDgElement").setCreator(nullptr);
  OdRxClass::registerClass<OdDgProxyClass>("OdDgProxyClass");
  OdRxClass::registerClass<OdDgProxyElement>("OdDgProxyElement");
  OdRxClass::registerClass<OdDgComplexProxyElement>("OdDgComplexProxyElement");
  OdRxClass::registerClass<OdDgElementIterator>("OdDgElementIterator");
  OdRxClass::registerClass<OdDgExplodeGeometryPE>("OdDgExplodeGeometryPE");
  OdRxClass::registerClass<OdDgDatabase>("OdDgDatabase");
  OdRxClass::registerClass<OdDgHostAppServices>("OdDgHostAppServices");
  OdRxClass::registerClass<OdDgIdMapping>("OdDgIdMapping");
  OdRxClass::registerClass<OdDgIdMappingIter>("OdDgIdMappingIter");
  OdRxClass::registerClass<OdDgn7IOModule>("OdDgn7IOModule");
  OdRxClass::registerClass<OdDgElementReactor>("OdDgElementReactor").setCreator(nullptr);
  OdRxClass::registerClass<OdDgGripPointsPE>("OdDgGripPointsPE");
  OdRxClass::registerClass<OdDgElementIntersectionPE>("OdDgElementIntersectionPE");
  OdRxClass::registerClass<OdDgDrawableOverrule>("OdDgDrawableOverrule");
  OdRxClass::registerClass<OdDgElementOverrule>("OdDgElementOverrule");
  OdRxClass::registerClass<OdDgPropertiesOverrule>("OdDgPropertiesOverrule");
  OdRxClass::registerClass<OdDgGeometryOverrule>("OdDgGeometryOverrule");
  OdRxClass::registerClass<OdDgHighlightOverrule>("OdDgHighlightOverrule");
  OdRxClass::registerClass<OdDgGripOverrule>("OdDgGripOverrule");
  OdRxClass::registerClass<OdDgTransformOverrule>("OdDgTransformOverrule");
  OdRxClass::registerClass<OdDgOsnapOverrule>("OdDgOsnapOverrule");
  OdRxClass::registerClass<OdDgVisibilityOverrule>("OdDgVisibilityOverrule");
  OdRxClass::registerClass<OdDgDatabaseReactor>("OdDgDatabaseReactor").setCreator(nullptr);
  OdRxClass::registerClass<OdDgDatabaseRecoveryPE>("OdDgDatabaseRecoveryPE");
  OdRxClass::registerClass<OdDgTransactionReactor>("OdDgTransactionReactor");
}

void registerDgGraphics() {
  registerDgAbstractElement<OdDgGraphicsElement>("OdDgGraphicsElement");
  OdRxClass::registerClass<OdGiContextForDgDatabase>("OdGiContextForDgDatabase");
  OdRxClass::registerClass<OdGiContextForDgDatabaseToDisplayStyleSupport>(
      "OdGiContextForDgDatabaseToDisplayStyleSupport");
  OdRxClass::registerClass<OdGiContextForDgDatabaseToPlotStyleSupport>(
      "OdGiContextForDgDatabaseToPlotStyleSupport");
  OdRxClass::registerClass<OdGiContextForDgDatabaseToExport>("OdGiContextForDgDatabaseToExport");
  OdRxClass::registerClass<OdDgInternalPlotStyle>("OdDgInternalPlotStyle");
  OdRxClass::registerClass<OdDgPsPlotStyle>("OdDgPsPlotStyle");
  OdRxClass::registerClass<OdDgPsPlotStyleServices>("OdDgPsPlotStyleServices");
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
    // initApp doesn't load this reader, so it may well be absent here and is looked up first.
    if (odrxFindModule(kV7Reader)) odrxUnloadModule(kV7Reader);
    releaseLevelMaskStaticArray();
    // The maps are emptied while both libraries are still loaded, so that nothing in them outlives
    // code it may need.
    ElementClassMap::clear();
    LinkageFactoryMap::clear();
    XAttributeClassMap::clear();
    for (const char* name : {"TD_Gi.dll", "TD_DbRoot.dll"}) odrxUnloadModule(name);
  }
};

}  // namespace

// The pair of nulls marks the end, as the header's declaration doesn't tell the length. That
// extern declaration also makes the array visible to other sources; a const array would otherwise
// be local to this one.
const OdRxStaticModule kOdDgnModules[] = {odStaticModule<OdDgnModule>("DA_Da"), {nullptr, nullptr}};
