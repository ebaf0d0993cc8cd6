/*
 * Defines the runtime classes of views and devices; the base module creates none.
 */
#include "kit/graphics/OdGsDevice.h"

ODRX_DEFINE(OdGsView)
ODRX_DEFINE(OdGsDevice)

OdGsDevicePtr OdGsModule::createDevice() { return nullptr; }
