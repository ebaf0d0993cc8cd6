/*
 * Stores which levels are shown, in two layers, and freezes the hidden ones. The plain layer is a
 * bit array by entry id; the other is a linkage of states by the number that the index table gives
 * to a level's name, so that one state serves equally named levels of different tables. Reading
 * asks the linkage first and falls back on the bits, while changes go through apply, which writes
 * both. Levels frozen for a mask are noted in a registry shared by the whole process, guarded by
 * one mutex and keyed by design.
 */
#include "dgn/source/tables/OdDgLevelMask.h"

#include <mutex>
#include <set>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/elements/linkages/OdDgLevelIndexBitsLinkage.h"
#include "kit/graphics/OdGsDevice.h"

ODRX_DEFINE(OdDgLevelMaskIndexTableRecord)
ODRX_DEFINE(OdDgLevelMaskIndexTable)
ODRX_DEFINE(OdDgLevelMask)

void OdDgLevelMaskIndexTableRecord::fields(OdDgFiler& f) {
  f.u32(entryId_);
  for (uint32_t& word : carried_) f.u32(word);
}

void OdDgLevelMaskIndexTable::fields(OdDgFiler& f) {
  f.u32(carried_[0]);
  f.u32(maxEntryId_);
  f.u32(carried_[1]);
}

uint32_t OdDgLevelMaskIndexTable::getIndexByName(const OdString& name) const {
  const auto record = getAt(name).open<OdDgLevelMaskIndexTableRecord>();
  return record ? record->getEntryId() : 0;
}

bool OdDgLevelMaskIndexTable::getNameByIndex(uint32_t index, OdString& name) const {
  const auto record = openRecord(index);
  if (record) name = record->getName();
  return record;
}

// The stored maximum counts besides the records that are present, so the number of a removed
// record isn't given to another name. If 9 was the highest ever and only 1 to 4 are left, a record
// without a number gets 10.
void OdDgLevelMaskIndexTable::prepareNewRecord(OdDgTableRecord& record) {
  const uint32_t highest = std::max(maxEntryId_, OdDgTable::getMaxEntryId());
  if (!record.getEntryId()) record.setEntryId(highest + 1);
  if (!getRecordIdByEntryId(record.getEntryId()).isNull()) throw OdError(eDuplicateIndex);
}

void OdDgLevelMaskIndexTable::addRecord(OdDgTableRecord* record) {
  add(record);
  // The number is read after add, since a record that came with 0 has none before.
  setMaxEntryId(std::max(maxEntryId_, record->getEntryId()));
}

uint32_t OdDgLevelMaskIndexTable::addName(const OdString& name) {
  if (const uint32_t known = getIndexByName(name); known || name.isEmpty()) return known;
  const auto record = OdDgLevelMaskIndexTableRecord::createObject();
  record->setName(name);
  addRecord(record);
  return record->getEntryId();
}

OdDgLevelMask::OdDgLevelMask() {
  header_.set(CDGDispHeader::kControl, true);
  header_.set(CDGDispHeader::kComponent, true);
}

// The level count must come before the list, whose length follows from it: 65 levels take (65 +
// 15) / 16 = 5 words. The sum is done in 64 bits so that a count near the 32-bit limit can't wrap
// to a short list.
void OdDgLevelMask::fields(OdDgFiler& f) {
  f.u16(leadingWord_);
  f.u32(leadingValue_);
  f.u16(viewIndex_);
  f.u64(referenceAttachment_);
  f.u32(levelCount_);
  f.list(levelBits_, (uint64_t(levelCount_) + 15) / 16, 2, [&f](uint16_t& word) { f.u16(word); });
}

void OdDgLevelMask::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgElement::copySymbologyTo(v);
  v.element(referenceAttachment_);
}

void OdDgLevelMask::setViewIndex(uint16_t index) {
  if (index > 7) throw OdError(eInvalidInput);
  prepareWrite();
  viewIndex_ = index;
}

// A stored handle goes first. Without one, or outside a design, a mask that lies directly in a
// reference attachment belongs to that attachment.
OdDgElementId OdDgLevelMask::getReferenceAttachmentId() const {
  if (database() && referenceAttachment_) return database()->getElementId(referenceAttachment_);
  const OdDgElementPtr owner = ownerId().openElement();
  return owner && owner->getElementType() == OdDgType::kReferenceAttachment ? ownerId()
                                                                            : OdDgElementId();
}

// Needs a database; the callers check for it before they come here.
OdDgLevelTablePtr OdDgLevelMask::levelTable() const {
  const OdDgElementId attachment = getReferenceAttachmentId();
  return attachment.isNull() ? database()->getLevelTable()
                             : database()->findReferenceLevelTable(attachment);
}

// Entry ids count from 1, bits from 0: id 18 is bit 17, which is bit 1 of word 1. Id 0 and ids
// past the stored count are visible, and the order of the tests keeps them from reaching the
// array.
bool OdDgLevelMask::isBitSet(uint32_t entryId) const {
  const size_t bit = size_t(entryId) - 1;
  return !entryId || bit >= levelCount_ || levelBits_[bit / 16] >> bit % 16 & 1;
}

bool OdDgLevelMask::isLevelVisibleByEntryAndName(uint32_t entryId, const OdString& name) const {
  const auto bits = peekLinkage<OdDgLevelIndexBitsLinkage>();
  if (!bits || !database()) return isBitSet(entryId);
  const auto state = bits->get(database()->getLevelMaskIndexTable()->getIndexByName(name));
  return state == bits->kNotStored ? isBitSet(entryId) : state == bits->kVisible;
}

// With the linkage the level must be opened for its name, so an entry id without a record counts
// as hidden. Without the linkage an id past the stored bits counts as visible.
bool OdDgLevelMask::getLevelIsVisible(uint32_t entryId) const {
  if (!peekLinkage<OdDgLevelIndexBitsLinkage>()) return isBitSet(entryId);
  const OdDgLevelTablePtr table = database() ? levelTable() : nullptr;
  const OdDgLevelTableRecordPtr level = table ? table->openRecord(entryId) : nullptr;
  return level && isLevelVisibleByEntryAndName(entryId, level->getName());
}

std::vector<OdDgElementId> OdDgLevelMask::getHiddenLevels(const OdDgLevelTable& table) const {
  std::vector<OdDgElementId> hidden;
  table.forEachRecord(kOdDgForRead, [&](OdDgLevelTableRecord& level) {
    if (!isLevelVisibleByEntryAndName(level.getEntryId(), level.getName()))
      hidden.push_back(level.elementId());
  });
  return hidden;
}

void OdDgLevelMask::freezeHiddenLevels(OdGsView* view, const OdDgLevelTable& table,
                                       std::vector<OdDgElementId>* frozen) const {
  for (OdDgElementId id : getHiddenLevels(table)) {
    // Must be asked before the level is registered in the next step, or the list would stay empty.
    if (frozen && !isInLevelMaskStaticArray(id)) frozen->push_back(id);
    addToLevelMaskStaticArray(id);
    if (view)
      view->settings.frozenLayers.push_back(id);
    else if (const auto level = id.open<OdDgLevelTableRecord>(kOdDgForWrite))
      level->setIsFrozenFlag(true);
  }
}

// Levels are paired by name because entry ids differ between designs: if "Walls" is 70 here and 66
// there, the answer for 66 is stored under 70. The changes are gathered first and applied
// together, so the linkage is replaced once and not per level.
void OdDgLevelMask::copyVisibility(const OdDgLevelMask& source) {
  const auto tableOf = [](const OdDgLevelMask& mask) {
    const OdDgLevelTablePtr table = mask.levelTable();
    return table ? table : mask.database()->getLevelTable();
  };
  if (!database() || !source.database()) return;
  const OdDgLevelTablePtr theirs = tableOf(source);
  Changes changes;
  tableOf(*this)->forEachRecord(kOdDgForRead, [&](OdDgLevelTableRecord& level) {
    const auto other = theirs->getAt(level.getName()).open<OdDgLevelTableRecord>();
    changes.emplace_back(level.getEntryId(),
                         !other || source.getLevelIsVisible(other->getEntryId()));
  });
  apply(changes);
}

void OdDgLevelMask::remapLinkageIds(OdDgIdMapping& mapping) {
  OdDgElement::remapLinkageIds(mapping);
  const auto original = mapping.findOriginal(elementId()).open<OdDgLevelMask>();
  // Within one design the entry ids still mean the same levels, so the copied bits hold as they
  // are.
  if (original && original->database() != database()) copyVisibility(*original);
}

// With names the mask says what it said without them. It doesn't follow the levels' own flags: many
// a design switches levels off and shows them in its views' masks.
OdDgLevelMask::Bits OdDgLevelMask::buildLevelIndexBits(OdDgLevelMaskIndexTable& names) const {
  const Bits bits = OdDgLevelIndexBitsLinkage::createObject();
  if (const OdDgLevelTablePtr table = levelTable())
    table->forEachRecord(kOdDgForRead, [&](OdDgLevelTableRecord& level) {
      bits->set(names.addName(level.getName()), isBitSet(level.getEntryId()));
    });
  return bits;
}

void OdDgLevelMask::setLevelIsVisible(uint32_t entryId, bool visible) {
  apply({{entryId, visible}});
}

// Both layers are written, as the bits still answer for levels that the linkage doesn't know. An
// entry id without a record changes the bits alone.
void OdDgLevelMask::apply(const Changes& changes) {
  prepareWrite();
  applyByName(changes);
  for (const auto& [entryId, visible] : changes) setBit(entryId, visible);
}

// Only in a design that knows its levels by name, and for those of references.
void OdDgLevelMask::applyByName(const Changes& changes) {
  const OdDgLevelTablePtr table = database() ? levelTable() : nullptr;
  if (!table) return;
  Bits bits = findLinkage<OdDgLevelIndexBitsLinkage>();
  const bool hasNames = database()->getLevelMaskIndexTable()->getMaxEntryId();
  // A mask of the design's own levels stays with bits alone until the index table has given a
  // number.
  if (!bits && !hasNames && getReferenceAttachmentId().isNull()) return;
  const auto names = database()->getLevelMaskIndexTable(kOdDgForWrite);
  if (!bits) bits = buildLevelIndexBits(*names);
  for (const auto& [entryId, visible] : changes)
    if (const OdDgLevelTableRecordPtr level = table->openRecord(entryId))
      bits->set(names->addName(level->getName()), visible);
  // A linkage that was built above isn't on the mask until this step.
  replaceLinkage(bits.get());
}

// Ids above the limit are dropped, which also bounds the growth of the array. Added words start as
// 0xFFFF, all visible. Hiding 70 with 64 levels stored makes the count 70 and the words 5, then
// clears bit 5 of word 4, leaving 0xFFDF.
void OdDgLevelMask::setBit(uint32_t entryId, bool visible) {
  if (!entryId || entryId > OdDgLimits::kLevelEntryId) return;
  levelCount_ = std::max(levelCount_, entryId);
  if (levelBits_.size() < (size_t(levelCount_) + 15) / 16)
    levelBits_.resize((size_t(levelCount_) + 15) / 16, 0xFFFF);
  uint16_t& word = levelBits_[(entryId - 1) / 16];
  const uint16_t mask = uint16_t(1 << (entryId - 1) % 16);
  word = uint16_t(visible ? word | mask : word & ~mask);
}

uint32_t OdDgLevelMask::getMaxLevelIndex() const {
  const auto bits = peekLinkage<OdDgLevelIndexBitsLinkage>();
  if (!bits) return levelCount_;
  const uint32_t count = bits->getCount();
  return count && count < kDgDefaultLevel ? count - 1 : count;
}

// With names the index counts from 0 and the records from 1, so index 5 is record 6. When that
// record can't be had, name and state are left untouched. An index past the linkage is taken as an
// entry id.
bool OdDgLevelMask::getLevelVisibilityByIndex(uint32_t index, OdString& name,
                                              OdDgLevelIndexBitsLinkage::State& state) const {
  const auto bits = peekLinkage<OdDgLevelIndexBitsLinkage>();
  if (bits && index < bits->getCount()) {
    if (!database()) return false;
    const auto record = database()->getLevelMaskIndexTable()->openRecord(index + 1);
    if (!record) return false;
    name = record->getName();
    state = bits->get(index + 1);
    return true;
  }
  name.clear();
  using State = OdDgLevelIndexBitsLinkage::State;
  if (!index || index > levelCount_)
    state = State::kNotStored;
  else
    state = isBitSet(index) ? State::kVisible : State::kHidden;
  return false;
}

// --- frozen levels

namespace {

// Nothing here looks into an id that it keeps. Any thread may close a design.
struct FrozenLevels {
  std::mutex mutex;
  // A multiset, since an id may be added several times when uniqueness isn't asked for.
  std::map<const OdDgDatabase*, std::multiset<OdGiId>> byDesign;
};

// The mutex isn't recursive, so what is passed in must not call another of these functions. That
// is why adding asks for a known id before it takes the lock.
template <class Use>
auto withFrozenLevels(Use use) {
  static FrozenLevels* const levels = new FrozenLevels;  // designs may outlive static objects
  const std::lock_guard<std::mutex> lock(levels->mutex);
  return use(levels->byDesign);
}

}  // namespace

bool isInLevelMaskStaticArray(OdDgElementId level) {
  return withFrozenLevels([&](auto& all) { return all[level.database()].count(level) > 0; });
}

void addToLevelMaskStaticArray(OdDgElementId level, bool unique) {
  if (unique && isInLevelMaskStaticArray(level)) return;
  withFrozenLevels([&](auto& all) { all[level.database()].insert(level); });
}

void removeFromLevelMaskStaticArray(OdDgElementId level) {
  withFrozenLevels([&](auto& all) { all[level.database()].extract(level); });
}

// The design serves only as a key and isn't looked into. Its entry has to go with it, or a later
// design at the same address would inherit the ids.
void releaseLevelMaskStaticArray(const OdDgDatabase* onlyOf) {
  withFrozenLevels([&](auto& all) {
    if (onlyOf)
      all.erase(onlyOf);
    else
      all.clear();
  });
}
