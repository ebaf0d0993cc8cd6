/*
 * Keeps the records of a table findable by name and by entry id, through two indexes that the
 * table owns. A record that changes its name or id goes through changeKeys, which moves its
 * entries in both indexes. Adding a record compares its name with those present, erased ones
 * included, and then appends it, lets it take the place of an erased namesake, or refuses it.
 * Entry ids are handed out from the lowest free one.
 */
#include "dgn/source/tables/OdDgTable.h"

ODRX_DEFINE(OdDgTableRecord)
ODRX_DEFINE(OdDgTable)

void OdDgTableRecord::changeKeys(const std::function<void()>& change) {
  prepareWrite();
  const auto table = ownerId().open<OdDgTable>();
  if (!table) return change();
  // The old keys have to be read before the change, since the indexes still have the record under
  // them.
  const OdString name = getName();
  const uint32_t entryId = entryId_;
  table->getAt(name);  // enters all, so that this one takes its new name last
  change();
  table->names_.move(elementId(), name, getName());
  table->entryIds_.move(elementId(), entryId, entryId_);
}

void OdDgTableRecord::setName(const OdString& name) {
  changeKeys([&] { storeName(name); });
}

void OdDgTableRecord::setEntryId(uint32_t entryId) {
  if (isNumbered()) changeKeys([&] { entryId_ = entryId; });
}

void OdDgTableRecord::copyFrom(const OdRxObject* source) {
  // The source may bring another name and entry id, so a copy counts as a change of keys.
  changeKeys([&] { OdDgElement::copyFrom(source); });
}

OdDgElementId OdDgTableRecord::findSameIn(OdDgDatabase&, const OdDgElementPtr& owner) const {
  const auto table = OdDgTable::cast(owner);
  return table && !getName().isEmpty() ? table->getAt(getName()) : OdDgElementId();
}

void OdDgTableRecord::takeNumberOf(const OdDgElement& replaced) {
  setEntryId(static_cast<const OdDgTableRecord&>(replaced).getEntryId());
}

void OdDgTableRecord::placeIn(OdDgElement* owner) {
  const auto table = OdDgTable::cast(owner);
  // A nameless record would make add raise eEmptyRecordName in a table of kUniqueNames, so it is
  // placed as a plain element.
  if (table && (table->namesAre_ != table->kUniqueNames || !getName().isEmpty()))
    table->OdDgTable::add(this);  // the styles that it names may come later
  else
    OdDgElement::placeIn(owner);
}

OdDgTable::OdDgTable(size_t dataSize, Names names)
    : namesAre_(names), data_(dataSize), names_(names == kAnyNames), entryIds_(names == kAnyNames) {
  makeComplex();
}

void OdDgTable::fields(OdDgFiler& f) {
  f.rest(data_);
  // Data of less than 4 bytes is filled up with zeros: 1 byte gets 3 more.
  if (!f.reading() && data_.size() < 4) f.out().zeros(4 - data_.size());
}

// The table of shared cell definitions holds cells as well, which have no key.
template <class Key>
static auto keyOfRecords(Key (OdDgTableRecord::*get)() const) {
  return [get](const OdDgElement& e) {
    return e.isKindOf(OdDgTableRecord::rxClass())
               ? std::optional<Key>((static_cast<const OdDgTableRecord&>(e).*get)())
               : std::nullopt;
  };
}

const OdDgElementIndex<uint32_t>::Entries& OdDgTable::byEntryId() const {
  return entryIds_.entries(database(), components()->ids(),
                           keyOfRecords(&OdDgTableRecord::getEntryId));
}

OdDgElementId OdDgTable::getRecordIdByEntryId(uint32_t entryId, bool getErased) const {
  const auto& all = byEntryId();
  const auto it = all.find(entryId);
  return it == all.end() ? OdDgElementId() : entryIds_.choose(it->second, getErased);
}

OdDgElementId OdDgTable::getAt(const OdString& name, bool getErased) const {
  return names_.find(database(), components()->ids(), name, getErased,
                     keyOfRecords(&OdDgTableRecord::getName));
}

uint32_t OdDgTable::getMaxEntryId(uint32_t except) const {
  const auto& all = byEntryId();
  for (auto it = all.rbegin(); it != all.rend(); ++it)
    if (it->first != except && !entryIds_.choose(it->second, false).isNull()) return it->first;
  return 0;
}

uint32_t OdDgTable::getFreeEntryId(uint32_t first, uint32_t notFrom) const {
  const auto& all = byEntryId();
  uint32_t candidate = first;
  // Follows the unbroken run of used ids from first on. With 1, 2 and 4 in use and first 1,
  // candidate grows to 3, and the 4 ends the loop. An id that just erased records have counts as
  // free.
  for (auto it = all.lower_bound(first); it != all.end() && candidate < notFrom; ++it) {
    if (it->first != candidate || entryIds_.choose(it->second, false).isNull()) break;
    ++candidate;
  }
  return candidate;
}

void OdDgTable::prepareNewRecord(OdDgTableRecord& record) {
  if (!record.getEntryId() || !getRecordIdByEntryId(record.getEntryId()).isNull())
    giveLowestFreeEntryId(record);
}

void OdDgTable::giveLowestFreeEntryId(OdDgTableRecord& record) const {
  record.entryId_ = getFreeEntryId(1, UINT32_MAX);
}

// The former one's entry id may have been given away meanwhile.
void OdDgTable::prepareSuccessor(OdDgTableRecord& record, const OdDgTableRecord& former) {
  record.entryId_ = former.entryId_;
  // The former record is still erased here, so finding one means that another record has the id by
  // now.
  if (!OdDgTable::getRecordIdByEntryId(former.entryId_).isNull()) prepareNewRecord(record);
}

void OdDgTable::add(OdDgTableRecord* record) {
  prepareWrite();
  if (!record) throw OdError(eNullObjectPointer);
  if (!isAllowedChild(record->isA())) throw OdError(eNotThatKindOfClass);
  if (namesAre_ == kAnyNames) return components()->append(record);
  const OdString name = record->getName();
  if (name.isEmpty() && namesAre_ == kUniqueNames) throw OdError(eEmptyRecordName);
  const OdDgElementId namesake = name.isEmpty() ? OdDgElementId() : getAt(name, true);
  const auto former = namesake.open<OdDgTableRecord>(kOdDgForWrite, true);
  // A record that is already in the database is appended as a new one even if an erased one has
  // its name.
  if (!former || (former->isErased() && record->isDatabaseResident())) {
    prepareNewRecord(*record);
    components()->append(record);
  } else if (former->isErased()) {
    // The order matters: once former is unerased, prepareSuccessor would find it under its own id
    // and give the record another one.
    prepareSuccessor(*record, *former);
    former->erase(false);
    former->handOverTo(record);
    // The name is the same as before, so the entry id is the one key that may have to move.
    entryIds_.move(record->elementId(), former->entryId_, record->entryId_);
  } else {
    throw OdError(eDuplicateRecordName);
  }
}
