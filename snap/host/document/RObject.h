#pragma once

#include <QMap>
#include <QSharedPointer>
#include <QString>
#include <QVariant>

class QDebug;
class RDocument;

// Everything that a document stores: tables, layouts, variables, entities.
class RObject {
 public:
  using Id = int;
  static constexpr Id INVALID_ID = -1;
  // The object's number in drawings; 0: none yet.
  using Handle = quint32;
  static constexpr Handle INVALID_HANDLE = 0;
  using CustomProperties = QMap<QString, QMap<QString, QVariant>>;  // application, key, value

  enum Type : quint8 {
    DocumentVariables,
    Layer,
    Linetype,
    Block,
    Layout,
    View,
    // From here on entities, named by getTypeName as people know them.
    Point,
    Line,
    XLine,
    Ray,
    Arc,
    Circle,
    Ellipse,
    Solid,
    Trace,
    Face,
    Spline,
    Polyline,
    Text,
    Attribute,
    AttributeDefinition,
    Hatch,
    Image,
    Leader,
    Viewport,
    BlockReference,
    DimAligned,
    DimRotated,
    DimRadial,
    DimDiametric,
    DimOrdinate,
    DimAngular,
    TypeCount
  };
  static QString getTypeName(Type type);
  static bool isEntity(Type type) { return type >= Point; }

  explicit RObject(RDocument* document) : document_(document) {}
  virtual ~RObject() = default;

  virtual Type getType() const = 0;
  virtual QSharedPointer<RObject> clone() const = 0;

  RDocument* getDocument() const { return document_; }
  Id getId() const { return id_; }
  Handle getHandle() const { return handle_; }
  bool isUndone() const { return undone_; }  // deleted
  void setUndone(bool on) { undone_ = on; }

  const CustomProperties& getCustomProperties() const { return customProperties_; }
  QVariant getCustomProperty(const QString& title, const QString& key,
                             const QVariant& defaultValue = {}) const;
  void setCustomProperty(const QString& title, const QString& key, const QVariant& value);
  void removeCustomProperty(const QString& title, const QString& key);

 protected:
  RObject(const RObject&) = default;
  RObject& operator=(const RObject&) = default;

 private:
  friend class RStorage;
  RDocument* document_;
  Id id_ = INVALID_ID;
  Handle handle_ = INVALID_HANDLE;
  bool undone_ = false;
  CustomProperties customProperties_;
};

QDebug operator<<(QDebug debug, const RObject& object);

// What the classes of stored objects share.
template <class Object, RObject::Type kType, class Base = RObject>
class RObjectOf : public Base {
 public:
  using Base::Base;
  RObject::Type getType() const override { return kType; }
  QSharedPointer<RObject> clone() const override {
    return QSharedPointer<RObject>(new Object(static_cast<const Object&>(*this)));
  }
};
