/*
 * Holds the runtime class definitions of the view and text style traits.
 */
#include "kit/graphics/OdGiViewTraits.h"

ODRX_DEFINE(OdGiViewportTraits)
ODRX_DEFINE(OdGiTextStyleTraits)
