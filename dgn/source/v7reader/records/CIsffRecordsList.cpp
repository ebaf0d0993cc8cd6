/*
 * Owns the records in their sequence, finds them by type, level or association id, and can copy a
 * cell into a shared cell definition. Searches go down into the lists of components where asked.
 * Pointers handed out remain the property of the list. Ids are looked up in a map that is built on
 * the first search and cleared by append and take.
 */
#include "dgn/source/v7reader/records/CIsffRecordsList.h"

#include "dgn/source/v7reader/isff/IsffCells.h"
#include "dgn/source/v7reader/isff/IsffRecords.h"
#include "dgn/source/v7reader/records/CIsffSettings.h"
#include "dgn/source/v7reader/records/CIsffTables.h"

// Null for an index outside the list, so callers may ask for the last record of an empty one.
CRecHeader* CIsffRecordsList::getRecord(int i) const {
  return i >= 0 && i < getCount() ? records_[size_t(i)].get() : nullptr;
}

CRecHeader* CIsffRecordsList::append(std::unique_ptr<CRecHeader> record) {
  byAssociation_.clear();
  records_.push_back(std::move(record));
  return records_.back().get();
}

std::vector<std::unique_ptr<CRecHeader>> CIsffRecordsList::take() {
  // The map points to records that now leave the list.
  byAssociation_.clear();
  return std::exchange(records_, {});
}

CRecHeader* CIsffRecordsList::Create(int type, int level) {
  return append(makeIsffRecord(type, level));
}

// Copies each component by writing it to bytes and reading these back into the definition, so the
// cell itself stays as it is. Null if the record is no cell of the three types; otherwise the
// definition is appended to this list.
CIsffSharedCellDef* CIsffRecordsList::createSharedCellDef(CRecHeader& cell) {
  const int type = cell.getType();
  if (type != IsffType::kCellLibraryHeader && type != OdDgType::kCell &&
      type != OdDgType::kSharedCellDefinition)
    return nullptr;
  const CIsffSettings* const header = getDesignHeader();
  auto definition =
      std::make_unique<CIsffSharedCellDef>(uint16_t(OdDgType::kSharedCellDefinition << 8));
  definition->setName(isffCellName(cell));
  for (const auto& component : *cell.getComponents()) {  // each may be longer than it can tell
    if (component->isDeleted()) continue;
    CIsffOutStream copy(CIsffOutStream::kLengthCounter);
    copy.is3d = header && header->is3D();
    copy.complexDepth = 1;
    component->write(copy);
    CIsffInStream s{OdByteReader(copy.bytes.bytes)};
    // Both streams must agree on 2D or 3D, or the coordinates would be read at the wrong size.
    // Without a design header both are 2D.
    s.is3d = copy.is3d;
    readIsffRecords(s, *definition->getComponents());
  }
  // Only now are all the components in place.
  setExtentOfComponents(*definition, &cell);
  return static_cast<CIsffSharedCellDef*>(append(std::move(definition)));
}

// Searches from the end, so that of several fitting records the latest counts; null if there is
// none.
template <class Record>
Record* CIsffRecordsList::last(bool (*fits)(const Record&)) const {
  for (auto r = records_.rbegin(); r != records_.rend(); ++r)
    if (auto* found = dynamic_cast<Record*>(r->get()); found && fits(*found)) return found;
  return nullptr;
}

// The settings count only as the first record. An empty list or another type there gives null.
CIsffSettings* CIsffRecordsList::getDesignHeader() const {
  return dynamic_cast<CIsffSettings*>(getRecord(0));
}

CIsffColorMap* CIsffRecordsList::getColorMapInterface() const {
  return last<CIsffColorMap>([](const CIsffColorMap& c) { return !c.getScreenFlag(); });
}

CIsffMicroStationTCB* CIsffRecordsList::getMicroStationTCB() const {
  return last<CIsffMicroStationTCB>([](const CIsffMicroStationTCB&) { return true; });
}

// Never null: a missing table is created at the end of the list.
CIsffLevelSymbology* CIsffRecordsList::getLevelSymbology() {
  CRecHeader* const found = findRecord(IsffType::kLevelSymbology, IsffLevel::kAny);
  return static_cast<CIsffLevelSymbology*>(
      found ? found : Create(IsffType::kLevelSymbology, IsffLevel::kAny));
}

// Looks at a record first, then inside it, then at the next one. The start index holds for this
// list only, components are searched from their beginning; it must not be negative, since
// getRecord would return null. A level of 0 fits every record.
CRecHeader* CIsffRecordsList::findRecord(int type, int level, bool recursive, int from) const {
  for (int i = from; i < getCount(); ++i) {
    CRecHeader* const r = getRecord(i);
    if (r->getType() == type && (!level || r->getLevel() == level)) return r;
    if (const CIsffRecordsList* components = recursive ? r->getComponents() : nullptr)
      if (CRecHeader* const found = components->findRecord(type, level, true)) return found;
  }
  return nullptr;
}

CRecHeader* CIsffRecordsList::findByAssociationId(uint32_t id) const {
  // An empty map counts as not yet built, so a list without displayed records is walked again on
  // each call.
  if (byAssociation_.empty()) listAssociations(byAssociation_);
  const auto found = byAssociation_.find(id);
  return found == byAssociation_.end() ? nullptr : found->second;
}

void CIsffRecordsList::listAssociations(std::unordered_map<uint32_t, CRecHeader*>& into) const {
  for (const auto& r : records_) {
    if (const auto* displayed = dynamic_cast<const CDispHeader*>(r.get()))
      into.emplace(displayed->getAssocId(), r.get());  // the first has it; others are drawn as well
    // Also for records that are not displayed themselves, as their components may be.
    if (const CIsffRecordsList* components = r->getComponents()) components->listAssociations(into);
  }
}
