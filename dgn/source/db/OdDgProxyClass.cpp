/*
 * Makes a class descriptor derived from that of OdDgElement, which can take over another
 * descriptor's names and flags.
 */
#include "dgn/source/db/OdDgProxyClass.h"

#include "dgn/source/elements/OdDgElement.h"

ODRX_DEFINE(OdDgProxyClass)

OdDgProxyClass::OdDgProxyClass() : OdRxClass({}, OdDgElement::rxClass(), nullptr) {
  constexpr int kOfNoRelease = 32766;
  dwgVersion = kOfNoRelease;
}

void OdDgProxyClass::copyFrom(const OdRxObject* source) {
  // A null source raises the same error as one of another type.
  if (!source || !source->isKindOf(OdRxClass::rxClass())) throw OdError(eWrongObjectTypeExtended);
  const auto& other = static_cast<const OdRxClass&>(*source);
  appName = other.appName;
  dxfName = other.dxfName;
  proxyFlags = other.proxyFlags;
}
