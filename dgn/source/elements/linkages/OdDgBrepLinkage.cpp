/*
 * Defines the runtime class alone; the payload is handled in the header.
 */
#include "dgn/source/elements/linkages/OdDgBrepLinkage.h"

ODRX_DEFINE(OdDgBrepLinkage)
