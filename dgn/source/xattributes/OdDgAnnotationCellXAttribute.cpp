/*
 * Defines the runtime class of the attribute holding a cell's scale.
 */
#include "dgn/source/xattributes/OdDgAnnotationCellXAttribute.h"

ODRX_DEFINE(OdDgAnnotationCellXAttribute)
