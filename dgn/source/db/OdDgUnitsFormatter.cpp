/*
 * Shortens the distance text of the base class: 2.500 gives 2.5, and -0.00 gives 0.
 */
#include "dgn/source/db/OdDgUnitsFormatter.h"

OdString OdDgUnitsFormatter::distanceToText(double distance) const {
  // Without a point nothing is cut, so 100 stays 100.
  OdString text = OdDbBaseUnitsFormatter::distanceToText(distance);
  while (text.contains('.') && (text.endsWith('0') || text.endsWith('.'))) text.chop(1);
  return text == "-0" ? "0" : text;
}
