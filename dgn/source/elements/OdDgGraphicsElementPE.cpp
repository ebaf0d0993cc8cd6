/*
 * Answers range queries from an element's record and attaches that extension to the class of
 * graphics elements. The class is registered first, since addX needs its descriptor.
 */
#include "dgn/source/elements/OdDgGraphicsElementPE.h"

ODRX_DEFINE(OdDgGraphicsElementPE)

OdResult OdDgGraphicsElementPE::getRange(const OdDgElement* element, OdGeExtents3d& range) const {
  return element ? element->getElementRange(range) : eInvalidExtents;
}

void registerDgGraphicsElementPE() {
  OdRxClass::registerClass<OdDgGraphicsElementPE>("OdDgGraphicsElementPE");
  OdDgGraphicsElement::rxClass()->addX(OdDgGraphicsElementPE::rxClass(),
                                       OdDgGraphicsElementPE::createObject());
}
