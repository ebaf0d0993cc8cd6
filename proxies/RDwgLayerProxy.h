// Layers form a tree by their names: "Walls ... Outer" is the child "Outer" of the layer "Walls".
#pragma once

#include "host/document/RLayer.h"

class RDwgLayerProxy : public RLayerProxy {
 public:
  QString getHierarchySeparator() override;
  bool hasChildLayers(const RDocument& document, const QString& layerName) override;
  // Children are found whatever their letter case. recursive: with their own children.
  QStringList getChildLayerNames(const RDocument& document, const QString& layerName,
                                 bool recursive) override;
  QString getParentLayerName(const QString& layerName) override;  // empty at the top
  QString getShortLayerName(const QString& layerName) override;
  QStringList getLayerNameHierarchy(const QString& layerName) override;
  // Here the letter case counts, and grandchildren as well.
  bool isChildLayerOf(const QString& layerName, const QString& parentLayerName) override;
};
