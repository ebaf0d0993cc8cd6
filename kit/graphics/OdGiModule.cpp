#include "kit/graphics/OdGiModule.h"

#include "kit/graphics/OdDbBasePE.h"
#include "kit/graphics/OdGiDgLineStyleModifiers.h"
#include "kit/graphics/OdGiDgLinetype.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"
#include "kit/graphics/OdGiRasterImage.h"
#include "kit/graphics/OdGsModel.h"
#include "kit/runtime/OdRxOverrule.h"

namespace {

struct GraphicsModule : OdRxModule {
  void initApp() override {
    OdRxClass::add<OdGiSubEntityTraits>("OdGiSubEntityTraits");
    OdRxClass::add<OdGiGeometry>("OdGiGeometry");
    OdRxClass::add<OdGiContext>("OdGiContext");
    OdRxClass::add<OdGiCommonDraw>("OdGiCommonDraw");
    OdRxClass::add<OdGiWorldDraw>("OdGiWorldDraw");
    OdRxClass::add<OdGiViewportDraw>("OdGiViewportDraw");
    OdRxClass::add<OdGiDrawable>("AcGiDrawable");
    OdRxClass::add<OdGiGeometrySimplifier>("OdGiGeometrySimplifier");
    OdRxClass::add<OdGiBaseVectorizer>("OdGiBaseVectorizer");
    OdRxClass::add<OdGiDgLineStyleModifiers>("OdGiDgLineStyleModifiers");
    OdRxClass::add<OdGiDgLinetypeTraits>("OdGiDgLinetypeTraits");
    OdRxClass::add<OdDbBaseUnitsFormatter>("OdDbBaseUnitsFormatter");
    OdRxClass::add<OdDbBaseDatabasePE>("OdDbBaseDatabasePE");
    OdRxClass::add<OdDbBaseLayerPE>("OdDbBaseLayerPE");
    OdRxClass::add<OdDbBaseLayoutPE>("OdDbBaseLayoutPE");
    OdRxClass::add<OdDbBaseMaterialPE>("OdDbBaseMaterialPE");
    OdRxClass::add("OdGiDefaultContext", OdGiContext::desc());
    OdRxClass::add<OdGsDevice>("OdGsDevice");
    OdRxClass::add<OdGsModel>("OdGsModel");
    OdRxClass::add<OdGiRasterImage>("OdGiRasterImage");
    OdRxClass::add<OdGiBitonalRasterTransformer>("OdGiBitonalRasterTransformer");
    for (const char* name : {"OdFont", "OdAbstractViewPE"})
      OdRxClass::add(name, OdRxObject::desc());
  }
};

struct RootModule : OdRxModule {
  // Parents of classes of other modules; nothing here makes objects of them.
  void initApp() override {
    OdRxClass::add<OdRxOverrule>("OdRxOverrule");
    OdRxClass::add<OdGsModule>("OdGsModule");
    for (const char* name : {"OdSelectionSet", "OdSelectionSetIterator"})
      OdRxClass::add(name, OdRxObject::desc());
  }
};

}  // namespace

const OdRxStaticModule kOdGiModules[] = {odStaticModule<GraphicsModule>("TD_Gi.dll"),
                                         odStaticModule<RootModule>("TD_DbRoot.dll"),
                                         odStaticModule<OdRxRasterServices>("RxRasterServices"),
                                         {nullptr, nullptr}};
