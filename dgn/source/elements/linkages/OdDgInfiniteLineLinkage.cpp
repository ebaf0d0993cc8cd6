/*
 * Defines the class of a linkage whose single value the header handles.
 */
#include "dgn/source/elements/linkages/OdDgInfiniteLineLinkage.h"

ODRX_DEFINE(OdDgInfiniteLineLinkage)
