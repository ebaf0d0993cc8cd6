/*
 * Holds the one layer proxy that serves the whole process, whatever the document.
 */
#include "host/document/RLayer.h"

#include "host/core/ROwnedProxy.h"

static ROwnedProxy<RLayerProxy> proxy;

void RLayer::setLayerProxy(RLayerProxy* newProxy) { proxy.set(newProxy); }
RLayerProxy* RLayer::getLayerProxy() { return proxy.get(); }
