/*
 * Describes a layer as a named record of display and editing properties, and keeps the nesting of
 * layers apart from it. A layer knows just its full name; parents and children exist only through
 * the process-wide RLayerProxy, which derives them from names and is given the document where it
 * has to look for children. Setters change only the object they are called on, so a copy taken
 * from a document needs a transaction to bring its changes back.
 */
#pragma once

#include <QStringList>

#include "host/core/RColor.h"
#include "host/document/RObject.h"

// How layer names are nested; a plug-in provides it.
class RLayerProxy {
 public:
  // Virtual because the proxy is owned, and so deleted, through a pointer to this base.
  virtual ~RLayerProxy() = default;
  virtual QString getHierarchySeparator() = 0;
  virtual bool hasChildLayers(const RDocument& document, const QString& layerName) = 0;
  virtual QStringList getChildLayerNames(const RDocument& document, const QString& layerName,
                                         bool recursive) = 0;
  virtual QString getParentLayerName(const QString& layerName) = 0;
  virtual QString getShortLayerName(const QString& layerName) = 0;
  virtual QStringList getLayerNameHierarchy(const QString& layerName) = 0;
  virtual bool isChildLayerOf(const QString& layerName, const QString& parentLayerName) = 0;
};

class RLayer : public RObjectOf<RLayer, RObject::Layer> {
 public:
  // Plottable, collapsed and snappable are no parameters: a new layer starts plottable, expanded
  // and snappable until a setter says otherwise.
  RLayer(RDocument* document, const QString& name, bool frozen = false, bool locked = false,
         const RColor& color = RColor(255, 255, 255), RObject::Id linetypeId = INVALID_ID,
         RLineweight::Lineweight lineweight = RLineweight::WeightByLwDefault, bool off = false)
      : RObjectOf(document),
        name_(name),
        color_(color),
        linetypeId_(linetypeId),
        lineweight_(lineweight),
        frozen_(frozen),
        locked_(locked),
        off_(off) {}

  const QString& getName() const { return name_; }
  void setName(const QString& name) { name_ = name; }
  // Frozen and off are independent flags; setting one leaves the other as it is.
  bool isFrozen() const { return frozen_; }
  void setFrozen(bool on) { frozen_ = on; }
  bool isLocked() const { return locked_; }
  void setLocked(bool on) { locked_ = on; }
  bool isOff() const { return off_; }
  void setOff(bool on) { off_ = on; }
  bool isPlottable() const { return plottable_; }
  void setPlottable(bool on) { plottable_ = on; }
  bool isCollapsed() const { return collapsed_; }  // in the host's layer list
  void setCollapsed(bool on) { collapsed_ = on; }
  bool isSnappable() const { return snappable_; }
  void setSnappable(bool on) { snappable_ = on; }
  const RColor& getColor() const { return color_; }
  void setColor(const RColor& color) { color_ = color; }
  Id getLinetypeId() const { return linetypeId_; }
  void setLinetypeId(Id id) { linetypeId_ = id; }
  RLineweight::Lineweight getLineweight() const { return lineweight_; }
  void setLineweight(RLineweight::Lineweight weight) { lineweight_ = weight; }

  static void setLayerProxy(RLayerProxy* proxy);  // takes it over; null removes it
  // Null after the proxy was removed, so test the result before use.
  static RLayerProxy* getLayerProxy();

 private:
  QString name_;
  RColor color_;
  // An id and not a pointer, so a copy of the layer still refers to the same line type.
  Id linetypeId_;
  RLineweight::Lineweight lineweight_;
  bool frozen_, locked_, off_, plottable_ = true, collapsed_ = false, snappable_ = true;
};
