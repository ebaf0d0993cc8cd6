/*
 * Supplies the definition that goes with the handler's class declaration.
 */
#include "kit/graphics/OdOleItemHandler.h"

ODRX_DEFINE(OdOleItemHandler)
