#include "kit/graphics/OdDbBasePE.h"

ODRX_DEFINE(OdDbBaseDatabasePE)
ODRX_DEFINE(OdDbBaseLayerPE)
ODRX_DEFINE(OdDbBaseLayoutPE)
ODRX_DEFINE(OdDbBaseMaterialPE)
