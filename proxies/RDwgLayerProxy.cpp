#include "proxies/RDwgLayerProxy.h"

#include "host/document/RDocument.h"

static const QString kSeparator = QStringLiteral(" ... ");

QString RDwgLayerProxy::getHierarchySeparator() { return kSeparator; }

bool RDwgLayerProxy::hasChildLayers(const RDocument& document, const QString& layerName) {
  return !getChildLayerNames(document, layerName, true).isEmpty();
}

QStringList RDwgLayerProxy::getChildLayerNames(const RDocument& document, const QString& layerName,
                                               bool recursive) {
  const QString prefix = layerName.toLower() + kSeparator;
  QStringList children;
  for (const QString& name : document.getLayerNames()) {
    const QString lower = name.toLower();
    if (lower.startsWith(prefix) &&
        (recursive || !lower.midRef(prefix.size()).contains(kSeparator)))
      children += name;
  }
  return children;
}

QString RDwgLayerProxy::getParentLayerName(const QString& layerName) {
  QStringList parts = getLayerNameHierarchy(layerName);
  parts.removeLast();
  return parts.join(kSeparator);
}

QString RDwgLayerProxy::getShortLayerName(const QString& layerName) {
  return getLayerNameHierarchy(layerName).last();
}

QStringList RDwgLayerProxy::getLayerNameHierarchy(const QString& layerName) {
  return layerName.split(kSeparator);
}

bool RDwgLayerProxy::isChildLayerOf(const QString& layerName, const QString& parentLayerName) {
  return layerName.startsWith(parentLayerName + kSeparator);
}
