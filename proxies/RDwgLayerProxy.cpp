#include "proxies/RDwgLayerProxy.h"

#include "host/document/RDocument.h"

static const QString kSeparator = QStringLiteral(" ... ");

QString RDwgLayerProxy::getHierarchySeparator() { return kSeparator; }

bool RDwgLayerProxy::hasChildLayers(const RDocument& document, const QString& layerName) {
  return !getChildLayerNames(document, layerName, true).isEmpty();
}

QStringList RDwgLayerProxy::getChildLayerNames(const RDocument& document, const QString& layerName,
                                               bool recursive) try {
  const QString prefix = layerName.toLower() + kSeparator;
  QStringList children;
  for (const QString& name : document.getLayerNames()) {
    const QString lower = name.toLower();
    if (lower.startsWith(prefix) &&
        (recursive || !lower.midRef(prefix.size()).contains(kSeparator)))
      children += name;
  }
  return children;
} catch (...) {
  return {};
}

QString RDwgLayerProxy::getParentLayerName(const QString& layerName) try {
  QStringList parts = getLayerNameHierarchy(layerName);
  parts.removeLast();
  return parts.join(kSeparator);
} catch (...) {
  return {};
}

QString RDwgLayerProxy::getShortLayerName(const QString& layerName) try {
  return getLayerNameHierarchy(layerName).last();
} catch (...) {
  return layerName;
}

QStringList RDwgLayerProxy::getLayerNameHierarchy(const QString& layerName) try {
  return layerName.split(kSeparator);
} catch (...) {
  return {};
}

bool RDwgLayerProxy::isChildLayerOf(const QString& layerName, const QString& parentLayerName) try {
  return layerName.startsWith(parentLayerName + kSeparator);
} catch (...) {
  return false;
}
