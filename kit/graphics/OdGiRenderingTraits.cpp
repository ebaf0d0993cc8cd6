// The classes through which renderers learn of materials, lights, backgrounds and visual styles.
#include "kit/graphics/OdGiBackgroundTraits.h"
#include "kit/graphics/OdGiLightTraits.h"
#include "kit/graphics/OdGiMaterial.h"
#include "kit/graphics/OdGiVisualStyle.h"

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
