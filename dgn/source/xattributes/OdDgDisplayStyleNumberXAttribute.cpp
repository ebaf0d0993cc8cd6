/*
 * Defines the class, whose payload is a single 32-bit number.
 */
#include "dgn/source/xattributes/OdDgDisplayStyleNumberXAttribute.h"

ODRX_DEFINE(OdDgDisplayStyleNumberXAttribute)
