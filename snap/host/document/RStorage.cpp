#include "host/document/RStorage.h"

#include <algorithm>

#include "host/document/RBlock.h"
#include "host/document/REntity.h"
#include "host/document/RLayer.h"
#include "host/document/RLinetype.h"

namespace {

const RStorage::IdList kNone;

QString nameOf(const RObject& object) {
  switch (object.getType()) {
    case RObject::Layer:
      return static_cast<const RLayer&>(object).getName();
    case RObject::Linetype:
      return static_cast<const RLinetype&>(object).getName();
    case RObject::Block:
      return static_cast<const RBlock&>(object).getName();
    case RObject::Layout:
      return static_cast<const RLayout&>(object).getName();
    case RObject::View:
      return static_cast<const RView&>(object).getName();
    default:
      return {};
  }
}

void removeId(RStorage::IdList& ids, RObject::Id id) {
  // What is moved or deleted is mostly young.
  const auto at = std::find(ids.rbegin(), ids.rend(), id);
  if (at != ids.rend()) ids.erase(std::next(at).base());
}

}  // namespace

RObject::Id RStorage::saveObject(const QSharedPointer<RObject>& object, bool forceNew) {
  if (forceNew) object->id_ = RObject::INVALID_ID;
  ++version_;
  const RObject::Type type = object->getType();
  const bool isEntity = RObject::isEntity(type);
  QString name;
  if (!isEntity) {
    name = nameOf(*object).toLower();
    if (object->id_ == RObject::INVALID_ID) object->id_ = names_[type].value(name, object->id_);
  }
  if (object->id_ == RObject::INVALID_ID) {
    object->id_ = RObject::Id(slots_.size());
    slots_.emplace_back();
    if (!isEntity) tables_[type].push_back(object->id_);
  }
  const RObject::Id id = object->id_;
  Slot& slot = slots_.at(id);
  if (isEntity) {
    placeEntity(slot, static_cast<const REntity&>(*object));
  } else {
    if (slot.object) names_[type].remove(nameOf(*slot.object).toLower());
    names_[type].insert(name, id);
  }
  slot.object = object;
  if (size_t(id) < handlesUpTo_) handles_.insert(object->handle_, id);
  return id;
}

void RStorage::placeEntity(Slot& slot, const REntity& entity) {
  const REntityData& data = entity.getData();
  if (slot.object && slot.owner == data.getBlockId()) return;
  if (slot.object) {
    removeId(blocks_[slot.owner], entity.getId());
  } else {
    ++entityCount_;
    if (data.getParentId() != RObject::INVALID_ID) {
      children_[data.getParentId()].push_back(entity.getId());
    }
  }
  if (!currentBlock_ || currentBlockId_ != data.getBlockId()) {
    currentBlockId_ = data.getBlockId();
    currentBlock_ = &blocks_[currentBlockId_];
  }
  currentBlock_->push_back(entity.getId());
  slot.owner = data.getBlockId();
}

void RStorage::setObjectHandle(RObject& object, RObject::Handle handle) {
  object.handle_ = handle;
  maxHandle_ = std::max(maxHandle_, handle);
}

const QSharedPointer<RObject>& RStorage::getObject(RObject::Id id) const {
  static const QSharedPointer<RObject> none;
  return id >= 0 && size_t(id) < slots_.size() ? slots_[id].object : none;
}

RObject::Id RStorage::getObjectId(RObject::Handle handle) const {
  if (handle == RObject::INVALID_HANDLE) return RObject::INVALID_ID;
  for (; handlesUpTo_ < slots_.size(); ++handlesUpTo_) {
    handles_.insert(slots_[handlesUpTo_].object->handle_, RObject::Id(handlesUpTo_));
  }
  // An entry is stale when its object has been given another handle since.
  const RObject::Id id = handles_.value(handle, RObject::INVALID_ID);
  return id != RObject::INVALID_ID && slots_[id].object->handle_ == handle ? id
                                                                           : RObject::INVALID_ID;
}

RObject::Id RStorage::getObjectId(RObject::Type table, const QString& name) const {
  return names_[table].value(name.toLower(), RObject::INVALID_ID);
}

const RStorage::IdList& RStorage::getBlockEntityIds(RObject::Id blockId) const {
  const auto block = blocks_.find(blockId);
  return block == blocks_.end() ? kNone : block->second;
}

const RStorage::IdList& RStorage::getChildIds(RObject::Id parentId) const {
  const auto children = children_.find(parentId);
  return children == children_.end() ? kNone : children->second;
}
