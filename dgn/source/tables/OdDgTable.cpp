#include "dgn/source/tables/OdDgTable.h"

ODRX_DEFINE(OdDgTableRecord)
ODRX_DEFINE(OdDgTable)

void OdDgTableRecord::keyChanged() {
  if (const auto table = ownerId().open<OdDgTable>()) {
    table->names_.clear();
    table->entryIds_.clear();
  }
}

void OdDgTableRecord::setName(const OdString& name) {
  prepareWrite();
  storeName(name);
  keyChanged();
}

void OdDgTableRecord::setEntryId(uint32_t entryId) {
  prepareWrite();
  entryId_ = entryId;
  keyChanged();
}

OdDgTable::OdDgTable(size_t dataSize, Names names) : namesAre_(names), data_(dataSize) {
  makeComplex();
}

void OdDgTable::fields(OdDgFiler& f) {
  f.rest(data_);
  if (!f.reading() && data_.size() < 4) f.out().zeros(4 - data_.size());
}

const std::map<uint32_t, OdDgElementId>& OdDgTable::byEntryId() const {
  return entryIds_.entries(database(), components()->ids(), [](OdDgElement& e) {
    return static_cast<OdDgTableRecord&>(e).getEntryId();
  });
}

OdDgElementId OdDgTable::getAt(uint32_t entryId, bool getErased) const {
  const auto& all = byEntryId();
  const auto it = all.find(entryId);
  return it == all.end() || (it->second.isErased() && !getErased) ? OdDgElementId() : it->second;
}

OdDgElementId OdDgTable::getAt(const OdString& name, bool getErased) const {
  return names_.find(database(), components()->ids(), name, getErased,
                     [](OdDgElement& e) { return static_cast<OdDgTableRecord&>(e).getName(); });
}

uint32_t OdDgTable::getMaxEntryId() const {
  const auto& all = byEntryId();
  for (auto it = all.rbegin(); it != all.rend(); ++it)
    if (!it->second.isErased()) return it->first;
  return 0;
}

uint32_t OdDgTable::getFreeEntryId(uint32_t first, uint32_t notFrom) const {
  const auto& all = byEntryId();
  uint32_t candidate = first;
  for (auto it = all.lower_bound(first); it != all.end() && candidate < notFrom; ++it) {
    if (it->first != candidate || it->second.isErased()) break;
    ++candidate;
  }
  return candidate;
}

void OdDgTable::prepareNewRecord(OdDgTableRecord& record) {
  if (!record.getEntryId() || !getAt(record.getEntryId()).isNull())
    record.entryId_ = getFreeEntryId(1, UINT32_MAX);
}

void OdDgTable::add(OdDgTableRecord* record) {
  prepareWrite();
  if (!record) throw OdError(eNullObjectPointer);
  if (!isAllowedChild(record->isA())) throw OdError(eNotThatKindOfClass);
  if (namesAre_ == kAnyNames) return components()->append(record);
  const OdString name = record->getName();
  if (name.isEmpty()) throw OdError(eEmptyRecordName);
  const auto former = getAt(name, true).open<OdDgTableRecord>(kOdDgForWrite, true);
  if (!former || (former->isErased() && record->isDatabaseResident())) {
    prepareNewRecord(*record);
    components()->append(record);
  } else if (former->isErased()) {
    prepareSuccessor(*record, *former);
    former->erase(false);
    former->handOverTo(record);
  } else {
    throw OdError(eDuplicateRecordName);
  }
}
