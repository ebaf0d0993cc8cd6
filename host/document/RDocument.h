#pragma once

#include <QSet>
#include <QStringList>

#include "host/core/KV.h"
#include "host/document/RStorage.h"
#include "host/shapes/RBox.h"

class RBlock;
class RDocumentVariables;
class REntity;
class RLayer;
class RLayout;
class RLinetype;
class RTransaction;
class RView;

// A drawing in the host. A new one has the layer "0", the line types ByLayer, ByBlock and
// Continuous and an empty model space.
//
// query…: a copy to change and hand to a transaction; null where there is no such object.
// query…Direct: the stored object itself, to read.
class RDocument {
 public:
  using Id = RObject::Id;

  RDocument();
  ~RDocument();
  RDocument(const RDocument&) = delete;
  RDocument& operator=(const RDocument&) = delete;

  RStorage& getStorage() { return storage_; }
  const RStorage& getStorage() const { return storage_; }

  QSharedPointer<RLayer> queryLayer(const QString& name) const;
  QSharedPointer<RLayer> queryLayer(Id id) const;
  QSharedPointer<RBlock> queryBlock(const QString& name) const;
  QSharedPointer<RBlock> queryBlock(Id id) const;
  QSharedPointer<REntity> queryEntity(Id id) const;
  QSharedPointer<RDocumentVariables> queryDocumentVariables() const;

  const RLayer* queryLayerDirect(Id id) const;
  const RBlock* queryBlockDirect(Id id) const;
  const RLinetype* queryLinetypeDirect(Id id) const;
  const RLayout* queryLayoutDirect(Id id) const;
  const RView* queryViewDirect(Id id) const;
  // Not const, because exporters leave notes in custom properties.
  REntity* queryEntityDirect(Id id) const;

  // Ids in the order in which the objects came.
  const RStorage::IdList& queryAllLayers() const { return storage_.getTableIds(RObject::Layer); }
  const RStorage::IdList& queryAllLinetypes() const {
    return storage_.getTableIds(RObject::Linetype);
  }
  const RStorage::IdList& queryAllBlocks() const { return storage_.getTableIds(RObject::Block); }
  const RStorage::IdList& queryAllLayouts() const { return storage_.getTableIds(RObject::Layout); }
  const RStorage::IdList& queryAllViews() const { return storage_.getTableIds(RObject::View); }
  const RStorage::IdList& queryBlockEntities(Id blockId) const {
    return storage_.getBlockEntityIds(blockId);
  }
  RStorage::IdList queryChildEntities(Id parentId, RObject::Type type) const;

  // Names ignore case. INVALID_ID and the empty string where there is no such object.
  Id getLayerId(const QString& name) const;
  Id getLinetypeId(const QString& name) const;
  Id getBlockId(const QString& name) const;
  QString getLayerName(Id id) const;
  QString getLinetypeName(Id id) const;
  QString getBlockName(Id id) const;
  QSet<QString> getLayerNames(const QString& filter = {}) const;  // regular expression; empty: all
  Id getModelSpaceBlockId() const { return modelSpaceBlockId_; }

  Id getCurrentLayerId() const { return currentLayerId_; }
  void setCurrentLayer(const QString& name);  // an unknown name changes nothing

  // Free variables, by keys such as "PageSettings/Scale".
  void setVariable(const QString& key, const QVariant& value, bool overwrite = true);
  // useSettings: ask RSettings for variables that the document lacks.
  QVariant getVariable(const QString& key, const QVariant& defaultValue = {},
                       bool useSettings = false) const;
  const QMap<QString, QVariant>& getVariables() const { return variables_; }

  QVariant getKnownVariable(KV::KnownVariable variable, const QVariant& defaultValue = {}) const;
  void setKnownVariable(KV::KnownVariable variable, const QVariant& value);
  KV::Unit getUnit() const;
  void setUnit(KV::Unit unit);
  bool isMetric() const;  // as the drawing's MEASUREMENT says, else by the unit

  QString getDimensionFont() const;
  void setDimensionFont(const QString& name, RTransaction* transaction = nullptr);

  const QString& getFileName() const { return fileName_; }
  void setFileName(const QString& name) { fileName_ = name; }
  const QString& getFileVersion() const { return fileVersion_; }
  void setFileVersion(const QString& version) { fileVersion_ = version; }

  // Of what can be seen, on frozen layers too.
  RBox getBoundingBox() const { return getBlockBoundingBox(modelSpaceBlockId_); }
  // Remembered until an object is stored. Blocks that contain themselves count once.
  RBox getBlockBoundingBox(Id blockId) const;

 private:
  RDocumentVariables& variables() const;

  RStorage storage_;
  Id modelSpaceBlockId_ = RObject::INVALID_ID, currentLayerId_ = RObject::INVALID_ID;
  Id variablesId_ = RObject::INVALID_ID;
  QMap<QString, QVariant> variables_;
  mutable QHash<Id, RBox> blockBoxes_;
  mutable quint64 blockBoxesVersion_ = 0;
  mutable int blockBoxesDepth_ = 0;
  QString fileName_, fileVersion_;
};
