/*
 * Builds a drawing on top of RStorage and answers queries about it. Objects, the document's
 * variables included, live in the storage under an id: the direct queries look one up and check
 * its type, and the copying ones clone what those find. Free variables lie in a map beside the
 * storage, while known variables belong to the stored RDocumentVariables. Bounding boxes are
 * computed recursively through nested blocks and cached until the storage's version changes.
 */
#include "host/document/RDocument.h"

#include <QRegularExpression>

#include "host/core/RSettings.h"
#include "host/core/RUnit.h"
#include "host/document/RBlock.h"
#include "host/document/RDocumentVariables.h"
#include "host/document/REntity.h"
#include "host/document/RLayer.h"
#include "host/document/RLinetype.h"
#include "host/document/RTransaction.h"
#include "host/entities/RTextEntity.h"

namespace {

// The type test is what makes the static_cast valid: the id of another kind of object gives null,
// just as an empty entry does. The storage keeps ownership of the result.
template <class Object>
const Object* stored(const RStorage& storage, RObject::Id id, RObject::Type type) {
  const QSharedPointer<RObject>& object = storage.getObject(id);
  return object && object->getType() == type ? static_cast<const Object*>(object.data()) : nullptr;
}

template <class Object>
QSharedPointer<Object> copyOf(const Object* object) {
  return object ? object->clone().template staticCast<Object>() : QSharedPointer<Object>();
}

// Definitions of attributes are seen in a space, but not where their block is placed.
bool isShown(const REntity& entity, bool isInSpace) {
  if (entity.isUndone() || entity.getData().isHidden()) return false;
  if (entity.getType() == RObject::AttributeDefinition) return isInSpace;
  // The cast is valid because only an Attribute gets past the left side of the ||.
  return entity.getType() != RObject::Attribute ||
         !static_cast<const RAttributeEntity&>(entity).getData().isInvisible();
}

bool isText(const REntity& entity) {
  return entity.getType() == RObject::Text || entity.getType() == RObject::Attribute;
}

// Call it only where isText() holds, since the cast is unchecked. Text of nothing but white space
// counts as blank.
bool isBlank(const REntity& text) {
  const auto& data = static_cast<const RTextBasedEntity&>(text).getData();
  return data.getPlainText().trimmed().isEmpty();
}

}  // namespace

RDocument::RDocument() {
  variablesId_ = storage_.saveObject(QSharedPointer<RObject>(new RDocumentVariables(this)));
  RObject::Id continuous = RObject::INVALID_ID;
  // The last round leaves the id of Continuous in the variable, and layer "0" takes it below.
  // Another order of names would change that layer's line type.
  for (const char* name : {"ByLayer", "ByBlock", "Continuous"}) {
    continuous = storage_.saveObject(
        QSharedPointer<RObject>(new RLinetype(this, RLinetypePattern(true, name, {}, {}))));
  }
  currentLayerId_ = storage_.saveObject(QSharedPointer<RObject>(
      new RLayer(this, "0", false, false, RColor(255, 255, 255), continuous)));
  modelSpaceBlockId_ =
      storage_.saveObject(QSharedPointer<RObject>(new RBlock(this, RBlock::modelSpaceName, {})));
}

RDocument::~RDocument() = default;

const RLayer* RDocument::queryLayerDirect(Id id) const {
  return stored<RLayer>(storage_, id, RObject::Layer);
}
const RBlock* RDocument::queryBlockDirect(Id id) const {
  return stored<RBlock>(storage_, id, RObject::Block);
}
const RLinetype* RDocument::queryLinetypeDirect(Id id) const {
  return stored<RLinetype>(storage_, id, RObject::Linetype);
}
const RLayout* RDocument::queryLayoutDirect(Id id) const {
  return stored<RLayout>(storage_, id, RObject::Layout);
}
const RView* RDocument::queryViewDirect(Id id) const {
  return stored<RView>(storage_, id, RObject::View);
}
REntity* RDocument::queryEntityDirect(Id id) const {
  const QSharedPointer<RObject>& object = storage_.getObject(id);
  return object && RObject::isEntity(object->getType()) ? static_cast<REntity*>(object.data())
                                                        : nullptr;
}

QSharedPointer<RLayer> RDocument::queryLayer(Id id) const { return copyOf(queryLayerDirect(id)); }
QSharedPointer<RLayer> RDocument::queryLayer(const QString& name) const {
  return queryLayer(getLayerId(name));
}
QSharedPointer<RBlock> RDocument::queryBlock(Id id) const { return copyOf(queryBlockDirect(id)); }
QSharedPointer<RBlock> RDocument::queryBlock(const QString& name) const {
  return queryBlock(getBlockId(name));
}
QSharedPointer<REntity> RDocument::queryEntity(Id id) const {
  return copyOf<REntity>(queryEntityDirect(id));
}
QSharedPointer<RDocumentVariables> RDocument::queryDocumentVariables() const {
  return copyOf(&variables());
}

RStorage::IdList RDocument::queryChildEntities(Id parentId, RObject::Type type) const {
  RStorage::IdList ids;
  for (const Id id : storage_.getChildIds(parentId)) {
    if (storage_.getObject(id)->getType() == type) ids.push_back(id);
  }
  return ids;
}

RDocument::Id RDocument::getLayerId(const QString& name) const {
  return storage_.getObjectId(RObject::Layer, name);
}
RDocument::Id RDocument::getLinetypeId(const QString& name) const {
  return storage_.getObjectId(RObject::Linetype, name);
}
RDocument::Id RDocument::getBlockId(const QString& name) const {
  return storage_.getObjectId(RObject::Block, name);
}

QString RDocument::getLayerName(Id id) const {
  const RLayer* layer = queryLayerDirect(id);
  return layer ? layer->getName() : QString();
}
QString RDocument::getLinetypeName(Id id) const {
  const RLinetype* linetype = queryLinetypeDirect(id);
  return linetype ? linetype->getName() : QString();
}
QString RDocument::getBlockName(Id id) const {
  const RBlock* block = queryBlockDirect(id);
  return block ? block->getName() : QString();
}

// The filter may match anywhere in a name and heeds case: "wall" finds "Outer-wall" but not
// "Wall". A pattern that isn't valid matches nothing and gives an empty set.
QSet<QString> RDocument::getLayerNames(const QString& filter) const {
  const QRegularExpression expression(filter);
  QSet<QString> names;
  for (const Id id : queryAllLayers()) {
    const QString name = getLayerName(id);
    if (filter.isEmpty() || expression.match(name).hasMatch()) names.insert(name);
  }
  return names;
}

void RDocument::setCurrentLayer(const QString& name) {
  const Id id = getLayerId(name.trimmed());
  if (id != RObject::INVALID_ID) currentLayerId_ = id;
}

void RDocument::setVariable(const QString& key, const QVariant& value, bool overwrite) {
  if (overwrite || !variables_.contains(key)) variables_.insert(key, value);
}

// The document's own entry wins even if its value is invalid, because the presence of the key is
// tested and not the value.
QVariant RDocument::getVariable(const QString& key, const QVariant& defaultValue,
                                bool useSettings) const {
  const auto variable = variables_.constFind(key);
  if (variable != variables_.constEnd()) return *variable;
  return useSettings ? RSettings::getValue(key, defaultValue) : defaultValue;
}

// Gives the stored object itself, so a setter called through it takes effect at once, without a
// transaction.
RDocumentVariables& RDocument::variables() const {
  return static_cast<RDocumentVariables&>(*storage_.getObject(variablesId_));
}

QVariant RDocument::getKnownVariable(KV::KnownVariable variable,
                                     const QVariant& defaultValue) const {
  return variables().getKnownVariable(variable, defaultValue);
}

void RDocument::setKnownVariable(KV::KnownVariable variable, const QVariant& value) {
  variables().setKnownVariable(variable, value);
}

// A missing INSUNITS counts as millimetres, but a number outside None to Parsec becomes None, so
// the cast never gets a value beyond the enum's range.
KV::Unit RDocument::getUnit() const {
  const int unit = getKnownVariable(KV::INSUNITS, KV::Millimeter).toInt();
  return unit >= KV::None && unit <= KV::Parsec ? KV::Unit(unit) : KV::None;
}

void RDocument::setUnit(KV::Unit unit) { setKnownVariable(KV::INSUNITS, int(unit)); }

// A MEASUREMENT of 0 means not metric and any other number metric; the unit decides only where the
// variable is missing.
bool RDocument::isMetric() const {
  const QVariant measurement = getKnownVariable(KV::MEASUREMENT);
  return measurement.isValid() ? measurement.toInt() != 0 : RUnit::isMetric(getUnit());
}

QString RDocument::getDimensionFont() const { return variables().getDimensionFont(); }

// Without a transaction the stored variables change at once. With one, a copy is changed and
// handed over, and the stored object isn't touched here.
void RDocument::setDimensionFont(const QString& name, RTransaction* transaction) {
  if (!transaction) return variables().setDimensionFont(name);
  const auto changed = queryDocumentVariables();
  changed->setDimensionFont(name);
  transaction->addObject(changed);
}

// Unites the boxes of the entities shown in the block. A block reference among them asks for the
// box of its own block, so this method re-enters itself, and the cache spares a block that is
// placed many times from being measured again.
RBox RDocument::getBlockBoundingBox(Id blockId) const {
  // All boxes go at once, since a changed entity can alter the box of every block that contains
  // its own, however deeply.
  if (blockBoxesVersion_ != storage_.getVersion()) {
    blockBoxesVersion_ = storage_.getVersion();
    blockBoxes_.clear();
  }
  const auto known = blockBoxes_.constFind(blockId);
  if (known != blockBoxes_.constEnd()) return *known;
  constexpr int kMaxDepth = 200;
  // Bounds the recursion through long chains of nested blocks. It has to return before the counter
  // is raised, or the counter would never come back to 0.
  if (blockBoxesDepth_ > kMaxDepth) return RBox();
  ++blockBoxesDepth_;
  // A block that contains itself finds its base point.
  const RBlock* block = queryBlockDirect(blockId);
  // This provisional entry must exist before the loop: a nested request for the same block then
  // ends at the cache instead of recursing. The final box replaces it below.
  blockBoxes_.insert(blockId, block ? RBox(block->getOrigin(), block->getOrigin()) : RBox());
  const bool isSpace =
      blockId == modelSpaceBlockId_ || (block && block->getLayoutId() != RObject::INVALID_ID);
  RBox box;
  for (const Id id : queryBlockEntities(blockId)) {
    const REntity* entity = queryEntityDirect(id);
    if (!isShown(*entity, isSpace)) continue;
    // Kept so that a blank text can be taken out again. With a box from 0 to 10, a blank text at
    // 12 to 15 is undone, while one at 2 to 4 changes nothing and its content isn't even looked
    // at.
    const RBox before = box;
    box.growToInclude(entity->getBoundingBox());
    // Most texts lie within what is there, and needn't be read once more.
    const bool grows = isText(*entity) && (box.c1 != before.c1 || box.c2 != before.c2);
    if (grows && isBlank(*entity)) box = before;
  }
  blockBoxes_.insert(blockId, box);
  --blockBoxesDepth_;
  return box;
}
