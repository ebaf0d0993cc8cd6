/*
 * Runs the class definition macro for both tables and their records.
 */
#include "dgn/source/tables/OdDgDictionaryTable.h"

ODRX_DEFINE(OdDgDictionaryTableRecord)
ODRX_DEFINE(OdDgDictionaryTable)
ODRX_DEFINE(OdDgRegAppTableRecord)
ODRX_DEFINE(OdDgRegAppTable)
