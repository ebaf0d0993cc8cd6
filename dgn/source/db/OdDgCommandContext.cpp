/*
 * Defines and registers the run-time classes of the command interfaces, whose own methods are
 * abstract and left to the host program.
 */
#include "dgn/source/db/OdDgCommandContext.h"

ODRX_DEFINE(OdDgSelectionSetIterator)
ODRX_DEFINE(OdDgSelectionSet)
ODRX_DEFINE(OdDgUserIO)
ODRX_DEFINE(OdDgCommandContext)

void registerDgCommands() {
  OdRxClass::registerClass<OdDgSelectionSetIterator>("OdDgSelectionSetIterator");
  OdRxClass::registerClass<OdDgSelectionSet>("OdDgSelectionSet");
  OdRxClass::registerClass<OdDgCommandContext>("OdDgCommandContext");
  OdRxClass::registerClass<OdDgUserIO>("OdDgUserIO");
}
