#pragma once

#include "host/core/RColor.h"
#include "host/document/RObject.h"
#include "host/shapes/RBox.h"

class RLine;
class RShape;

// What every entity has besides its geometry. Each kind of entity has a data class below this one.
class REntityData {
 public:
  explicit REntityData(RDocument* document = nullptr) : document_(document) {}
  virtual ~REntityData() = default;

  RDocument* getDocument() const { return document_; }
  void setDocument(RDocument* document) { document_ = document; }
  RObject::Id getLayerId() const { return layerId_; }
  void setLayerId(RObject::Id id) { layerId_ = id; }
  RObject::Id getBlockId() const { return blockId_; }
  void setBlockId(RObject::Id id) { blockId_ = id; }
  RObject::Id getParentId() const { return parentId_; }  // the block reference of an attribute
  void setParentId(RObject::Id id) { parentId_ = id; }
  RObject::Id getLinetypeId() const { return linetypeId_; }
  void setLinetypeId(RObject::Id id) { linetypeId_ = id; }
  double getLinetypeScale() const { return linetypeScale_; }
  void setLinetypeScale(double scale) { linetypeScale_ = scale; }
  RLineweight::Lineweight getLineweight() const { return lineweight_; }
  void setLineweight(RLineweight::Lineweight weight) { lineweight_ = weight; }
  const RColor& getColor() const { return color_; }
  void setColor(const RColor& color) { color_ = color; }
  // Kept but not shown, such as the texts that only a search finds.
  bool isHidden() const { return hidden_; }
  void setHidden(bool on) { hidden_ = on; }
  // Layer, block, line type, scale, weight and colour of another entity.
  void copyAttributesFrom(const REntityData& other);

  // Whether the host recomputes what it derives from the data, such as the drawn dimension.
  void setUpdatesEnabled(bool on) { updatesEnabled_ = on; }
  void setAutoUpdatesBlocked(bool on) { autoUpdatesBlocked_ = on; }

  virtual RBox getBoundingBox() const = 0;

 protected:
  REntityData(const REntityData&) = default;
  REntityData& operator=(const REntityData&) = default;

 private:
  RDocument* document_;
  double linetypeScale_ = 1;
  RObject::Id layerId_ = RObject::INVALID_ID, blockId_ = RObject::INVALID_ID;
  RObject::Id parentId_ = RObject::INVALID_ID, linetypeId_ = RObject::INVALID_ID;
  RColor color_;
  RLineweight::Lineweight lineweight_ = RLineweight::WeightByLayer;
  bool hidden_ = false, updatesEnabled_ = true, autoUpdatesBlocked_ = false;
};

class REntity : public RObject {
 public:
  virtual REntityData& getData() = 0;
  virtual const REntityData& getData() const = 0;
  // The geometry, of entities that have the shape of a point, line, arc and so on; else null.
  virtual const RShape* castToShape() const = 0;

  Id getLayerId() const { return getData().getLayerId(); }
  void setLayerId(Id id) { getData().setLayerId(id); }
  Id getBlockId() const { return getData().getBlockId(); }
  void setBlockId(Id id) { getData().setBlockId(id); }
  Id getParentId() const { return getData().getParentId(); }
  Id getLinetypeId() const { return getData().getLinetypeId(); }
  void setLinetypeId(Id id) { getData().setLinetypeId(id); }
  double getLinetypeScale() const { return getData().getLinetypeScale(); }
  void setLinetypeScale(double scale) { getData().setLinetypeScale(scale); }
  RLineweight::Lineweight getLineweight() const { return getData().getLineweight(); }
  void setLineweight(RLineweight::Lineweight weight) { getData().setLineweight(weight); }
  const RColor& getColor() const { return getData().getColor(); }
  void setColor(const RColor& color) { getData().setColor(color); }
  void setUpdatesEnabled(bool on) { getData().setUpdatesEnabled(on); }
  RBox getBoundingBox() const { return getData().getBoundingBox(); }

 protected:
  explicit REntity(RDocument* document) : RObject(document) {}
};

// An entity class: its data, and what follows from that. Base may add to REntity.
template <class Entity, class Data, RObject::Type kType, class Base = REntity>
class REntityOf : public Base {
 public:
  REntityOf(RDocument* document, Data data) : Base(document), data_(std::move(data)) {
    data_.setDocument(document);
  }
  RObject::Type getType() const override { return kType; }
  QSharedPointer<RObject> clone() const override {
    return QSharedPointer<RObject>(new Entity(static_cast<const Entity&>(*this)));
  }
  Data& getData() override { return data_; }
  const Data& getData() const override { return data_; }
  void setData(const Data& data) { data_ = data; }
  const RShape* castToShape() const override {
    if constexpr (std::is_convertible_v<const Data*, const RShape*>) return &data_;
    return nullptr;
  }

 protected:
  Data data_;
};
