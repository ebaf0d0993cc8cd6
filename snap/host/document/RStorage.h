#pragma once

#include <QHash>
#include <QSharedPointer>
#include <unordered_map>
#include <vector>

#include "host/document/RObject.h"

class REntity;

// The objects of a document, found by id, handle and name in constant time.
class RStorage {
 public:
  using IdList = std::vector<RObject::Id>;

  // Stores this very object, so that later changes to it count, and gives it an id at once. An
  // object with an id takes the place of the one that has it; so does a table object of a name that
  // is already there, with that one's id. forceNew: it becomes one more object, whatever its id.
  RObject::Id saveObject(const QSharedPointer<RObject>& object, bool forceNew = false);

  // The handle under which the object came from a drawing; given before it is saved.
  void setObjectHandle(RObject& object, RObject::Handle handle);
  RObject::Handle getMaxHandle() const { return maxHandle_; }

  // Null for unknown ids. Deleted objects stay; they say so themselves.
  const QSharedPointer<RObject>& getObject(RObject::Id id) const;
  RObject::Id getObjectId(RObject::Handle handle) const;  // of the object saved last with it
  RObject::Id getObjectId(RObject::Type table, const QString& name) const;  // ignores case

  // In the order in which they came.
  const IdList& getTableIds(RObject::Type table) const { return tables_[table]; }
  const IdList& getBlockEntityIds(RObject::Id blockId) const;
  const IdList& getChildIds(RObject::Id parentId) const;  // attributes of a block reference
  int countEntities() const { return entityCount_; }
  quint64 getVersion() const { return version_; }  // grows with every saved object

 private:
  struct Slot {
    QSharedPointer<RObject> object;
    RObject::Id owner = RObject::INVALID_ID;  // the block whose list holds it
  };
  void placeEntity(Slot& slot, const REntity& entity);

  std::vector<Slot> slots_;  // by id
  IdList tables_[RObject::Point];
  QHash<QString, RObject::Id> names_[RObject::Point];  // in lower case
  std::unordered_map<RObject::Id, IdList> blocks_, children_;
  // The list that the last entity went to; most follow it there.
  RObject::Id currentBlockId_ = RObject::INVALID_ID;
  IdList* currentBlock_ = nullptr;
  mutable QHash<RObject::Handle, RObject::Id> handles_;  // built when first asked
  mutable size_t handlesUpTo_ = 0;
  RObject::Handle maxHandle_ = RObject::INVALID_HANDLE;
  int entityCount_ = 0;
  quint64 version_ = 0;
};
