/*
 * Registers the runtime classes of the graphics library, each under a string name, and lists the
 * modules that do so. GraphicsModule::initApp() registers the drawing, font, view and image
 * classes itself and leaves those of materials, lights, backgrounds and visual styles to
 * odgiRegisterRenderingTraits(). RootModule adds a few parent classes. kOdGiModules ties both, and
 * the raster services, to their module names.
 */
#include "kit/graphics/OdGiModule.h"

#include "kit/graphics/OdAbstractViewPE.h"
#include "kit/graphics/OdDbBasePE.h"
#include "kit/graphics/OdFont.h"
#include "kit/graphics/OdGiDefaultContext.h"
#include "kit/graphics/OdGiDgLineStyleModifiers.h"
#include "kit/graphics/OdGiDgLinetyper.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"
#include "kit/graphics/OdGiImageInMemory.h"
#include "kit/graphics/OdGiViewTraits.h"
#include "kit/graphics/OdGsDevice.h"
#include "kit/graphics/OdGsModel.h"
#include "kit/graphics/OdOleItemHandler.h"
#include "kit/runtime/OdEdCommand.h"
#include "kit/runtime/OdRxOverrule.h"

// Defined in OdGiRenderingTraits.cpp; this declaration has to match it.
void odgiRegisterRenderingTraits();
ODRX_DEFINE(OdGiDefaultContext)

namespace {

struct GraphicsModule : OdRxModule {
  void initApp() override {
    // Comes ahead of OdGiLinetypeTraits and the other traits classes that derive from it, here and
    // in odgiRegisterRenderingTraits(). In the same way OdGiRasterImage stands before the two
    // kinds of picture derived from it.
    OdRxClass::registerClass<OdGiSubEntityTraits>("OdGiSubEntityTraits");
    OdRxClass::registerClass<OdGiGeometry>("OdGiGeometry");
    OdRxClass::registerClass<OdGiContext>("OdGiContext");
    OdRxClass::registerClass<OdGiCommonDraw>("OdGiCommonDraw");
    OdRxClass::registerClass<OdGiWorldDraw>("OdGiWorldDraw");
    OdRxClass::registerClass<OdGiViewportDraw>("OdGiViewportDraw");
    // The name differs from that of the C++ class, so a search by name has to use this one.
    OdRxClass::registerClass<OdGiDrawable>("AcGiDrawable");
    OdRxClass::registerClass<OdGiGeometrySimplifier>("OdGiGeometrySimplifier");
    OdRxClass::registerClass<OdGiBaseVectorizer>("OdGiBaseVectorizer");
    OdRxClass::registerClass<OdGiDgLineStyleModifiers>("OdGiDgLineStyleModifiers");
    OdRxClass::registerClass<OdGiDgLinetypeTraits>("OdGiDgLinetypeTraits");
    OdRxClass::registerClass<OdGiLinetypeTraits>("OdGiLinetypeTraits");
    OdRxClass::registerClass<OdGiDgLinetyper>("OdGiDgLinetyper");
    OdRxClass::registerClass<OdDbBaseUnitsFormatter>("OdDbBaseUnitsFormatter");
    OdRxClass::registerClass<OdDbBaseDatabasePE>("OdDbBaseDatabasePE");
    OdRxClass::registerClass<OdDbBaseLayerPE>("OdDbBaseLayerPE");
    OdRxClass::registerClass<OdDbBaseLayoutPE>("OdDbBaseLayoutPE");
    OdRxClass::registerClass<OdDbBaseVisualStylePE>("OdDbBaseVisualStylePE");
    // Another module may have registered the class already; then that registration stays and this
    // one is skipped.
    if (!OdRxClass::find("OdDbEntityHyperlinkPE")) {
      const OdRxClass::Owner nobody(nullptr);  // drawing databases have it without this module
      // Has to happen while `nobody` is in scope.
      OdRxClass::registerClass<OdDbEntityHyperlinkPE>("OdDbEntityHyperlinkPE");
    }
    OdRxClass::registerClass<OdDbBaseMaterialPE>("OdDbBaseMaterialPE");
    OdRxClass::registerClass<OdGiDefaultContext>("OdGiDefaultContext");
    OdRxClass::registerClass<OdFont>("OdFont");
    OdRxClass::registerClass<OdGiViewportTraits>("OdGiViewportTraits");
    OdRxClass::registerClass<OdGiTextStyleTraits>("OdGiTextStyleTraits");
    OdRxClass::registerClass<OdGsView>("OdGsView");
    OdRxClass::registerClass<OdGsDevice>("OdGsDevice");
    OdRxClass::registerClass<OdGsModel>("OdGsModel");
    OdRxClass::registerClass<OdGiRasterImage>("OdGiRasterImage");
    OdRxClass::registerClass<OdGiImageInMemory>("OdGiImageInMemory");
    OdRxClass::registerClass<OdOleItemHandler>("OdOleItemHandler");
    odgiRegisterRenderingTraits();
    OdRxClass::registerClass<OdGiBitonalRasterTransformer>("OdGiBitonalRasterTransformer");
    OdRxClass::registerClass<OdAbstractViewPE>("OdAbstractViewPE");
    // Stands last, when both OdGsView and OdAbstractViewPE are registered.
    odAttachGsViewPE();
  }
};

struct RootModule : OdRxModule {
  // Parents of classes of other modules; nothing here makes objects of them.
  void initApp() override {
    OdRxClass::registerClass<OdRxOverrule>("OdRxOverrule");
    OdRxClass::registerClass<OdGsModule>("OdGsModule");
    OdRxClass::registerClass<OdSelectionSet>("OdSelectionSet");
    OdRxClass::registerClass<OdSelectionSetIterator>("OdSelectionSetIterator");
  }
};

}  // namespace

// The header declares the array without a size, so the pair of nulls is what marks its end, and
// new modules go before it. That extern declaration also gives the const array external linkage.
const OdRxStaticModule kOdGiModules[] = {odStaticModule<GraphicsModule>("TD_Gi.dll"),
                                         odStaticModule<RootModule>("TD_DbRoot.dll"),
                                         odStaticModule<OdRxRasterServices>("RxRasterServices"),
                                         {nullptr, nullptr}};
