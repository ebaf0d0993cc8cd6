// The classes through which renderers learn of materials, lights, backgrounds and visual styles.
#include "kit/graphics/OdGiBackgroundTraits.h"
#include "kit/graphics/OdGiLightTraits.h"
#include "kit/graphics/OdGiMaterial.h"
#include "kit/graphics/OdGiVisualStyle.h"

// A class added to this list also needs its line in odgiRegisterRenderingTraits() below.
ODRX_DEFINE(OdGiMapper)
ODRX_DEFINE(OdGiGenericTexture)
ODRX_DEFINE(OdGiMaterialTraits)
ODRX_DEFINE(OdGiStandardLightTraits)
ODRX_DEFINE(OdGiDistantLightTraits)
ODRX_DEFINE(OdGiPointLightTraits)
ODRX_DEFINE(OdGiSpotLightTraits)
ODRX_DEFINE(OdGiSolidBackgroundTraits)
ODRX_DEFINE(OdGiGradientBackgroundTraits)
ODRX_DEFINE(OdGiImageBackgroundTraits)
ODRX_DEFINE(OdGiGroundPlaneBackgroundTraits)
ODRX_DEFINE(OdGiVisualStyleTraits)

void odgiRegisterRenderingTraits() {
  // GraphicsModule::initApp() calls this after it has registered OdGiSubEntityTraits, the parent
  // of the material, light and visual style traits. The mapper and the texture derive from
  // OdRxObject instead: they are values that OdGiTraits::mapper and MaterialMapValue::texture
  // point to.
  OdRxClass::registerClass<OdGiMapper>("OdGiMapper");
  OdRxClass::registerClass<OdGiGenericTexture>("OdGiGenericTexture");
  OdRxClass::registerClass<OdGiMaterialTraits>("OdGiMaterialTraits");
  // Stands before the distant, point and spot lights, which derive from it.
  OdRxClass::registerClass<OdGiStandardLightTraits>("OdGiStandardLightTraits");
  OdRxClass::registerClass<OdGiDistantLightTraits>("OdGiDistantLightTraits");
  OdRxClass::registerClass<OdGiPointLightTraits>("OdGiPointLightTraits");
  OdRxClass::registerClass<OdGiSpotLightTraits>("OdGiSpotLightTraits");
  OdRxClass::registerClass<OdGiSolidBackgroundTraits>("OdGiSolidBackgroundTraits");
  OdRxClass::registerClass<OdGiGradientBackgroundTraits>("OdGiGradientBackgroundTraits");
  OdRxClass::registerClass<OdGiImageBackgroundTraits>("OdGiImageBackgroundTraits");
  OdRxClass::registerClass<OdGiGroundPlaneBackgroundTraits>("OdGiGroundPlaneBackgroundTraits");
  OdRxClass::registerClass<OdGiVisualStyleTraits>("OdGiVisualStyleTraits");
}
