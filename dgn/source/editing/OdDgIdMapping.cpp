/*
 * Keeps the pairs of original and copy in a vector, with a hash from each key to its place there,
 * and translates handles, entry ids and colors through them. Places are never given up: a deleted
 * pair leaves an empty slot, so that the hash and running iterators stay right. The way back from
 * copy to original is indexed only when findOriginal is called. The translations give back their
 * input where no original design is set.
 */
#include "dgn/source/editing/OdDgIdMapping.h"

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgTable.h"

ODRX_DEFINE(OdDgIdMapping)
ODRX_DEFINE(OdDgIdMappingIter)

void OdDgIdMapping::assign(const OdDgIdPair& pair) {
  if (pair.key.isNull()) throw OdError(eNullObjectId);
  // A key that is known already, even a deleted one, keeps its old slot and thereby its turn in
  // the iteration.
  const auto [it, isNew] = places_.emplace(pair.key.stub(), pairs_.size());
  if (isNew) {
    pairs_.push_back(pair);
    return;
  }
  pairs_[it->second] = pair;
  // Slots that findOriginal has been through are not visited again, so a changed one has to be
  // entered here. Later slots are picked up by its next call.
  if (it->second < originalsSeen_) originals_[pair.value.stub()] = pair.key;
}

bool OdDgIdMapping::compute(OdDgIdPair& pair) const {
  const auto it = places_.find(pair.key.stub());
  if (it == places_.end() || pairs_[it->second].key.isNull()) return false;
  pair = pairs_[it->second];
  return true;
}

bool OdDgIdMapping::del(OdDgElementId key) {
  OdDgIdPair pair{key, {}};
  if (!compute(pair)) return false;
  // The slot is blanked and not removed, since removal would shift the places of all pairs behind
  // it.
  pairs_[places_[key.stub()]] = {};
  return true;
}

OdDgElementId OdDgIdMapping::findCopy(OdDgElementId key) const {
  OdDgIdPair pair{key, {}};
  return compute(pair) ? pair.value : OdDgElementId();
}

OdDgElementId OdDgIdMapping::findOriginal(OdDgElementId copy) const {
  for (; originalsSeen_ < pairs_.size(); ++originalsSeen_)
    originals_[pairs_[originalsSeen_].value.stub()] = pairs_[originalsSeen_].key;
  const auto it = originals_.find(copy.stub());
  // An entry may be outdated: after A was given X and then Y, X still leads to A here. The check
  // that A's copy is X fails, and the answer is null.
  return copy.isNull() || it == originals_.end() || findCopy(it->second) != copy ? OdDgElementId()
                                                                                 : it->second;
}

OdSmartPtr<OdDgIdMappingIter> OdDgIdMapping::newIterator() const {
  return odNew<OdDgIdMappingIter>(*this);
}

void OdDgIdMappingIter::skipDeleted() {
  while (!done() && mapping_->pairs_[at_].key.isNull()) ++at_;
}

void OdDgIdMappingIter::start() {
  at_ = 0;
  skipDeleted();
}

void OdDgIdMappingIter::next() {
  if (done()) throw OdError(eOutOfRange);
  ++at_;
  skipDeleted();
}

bool OdDgIdMappingIter::getMap(OdDgIdPair& pair) const {
  if (done() || mapping_->pairs_[at_].key.isNull()) return false;  // deleted meanwhile
  pair = mapping_->pairs_[at_];
  return true;
}

// --- translation

uint64_t translateHandleByIdMapping(uint64_t handle, const OdDgIdMapping& mapping,
                                    bool zeroIfUnmapped) {
  const OdDgDatabase* from = mapping.origDb();
  const OdDgElementId copy = from ? mapping.findCopy(from->getElementId(handle)) : OdDgElementId();
  return copy.isNull() && !zeroIfUnmapped ? handle : copy.getHandle();
}

OdDgElementId findRecordByEntryId(const OdDgDatabase& database, int tableKind, uint32_t entryId) {
  if (tableKind == OdDgKind::kLineStyles && !odDgIsCustomLineStyle(entryId)) return {};
  const auto table = OdDgTable::cast(database.openTable(OdDgType::kTable, tableKind));
  // The qualified call goes to OdDgTable's own lookup, even if the table's class overrides it.
  return table ? table->OdDgTable::getRecordIdByEntryId(entryId) : OdDgElementId();
}

uint32_t translateEntryId(int tableKind, uint32_t entryId, const OdDgIdMapping& mapping) {
  if (!mapping.origDb()) return entryId;
  const OdDgElementId original = findRecordByEntryId(*mapping.origDb(), tableKind, entryId);
  const auto copy = mapping.findCopy(original).open<OdDgTableRecord>();
  return copy ? copy->getEntryId() : entryId;
}

uint32_t translateModelEntryId(uint32_t number, const OdDgIdMapping& mapping) {
  if (!mapping.origDb()) return number;
  const auto copy =
      mapping.findCopy(mapping.origDb()->getModelTable()->getAt(number)).open<OdDgModel>();
  return copy ? copy->getEntryId() : number;
}

uint32_t translateColorIndexByIdMapping(uint32_t index, OdDgIdMapping& mapping) {
  OdDgDatabase *from = mapping.origDb(), *to = mapping.destDb();
  // destDb() falls back to the original design, so this also covers a mapping without a
  // destination.
  if (!from || from == to) return index;
  // Extended colors have their number plus one above the low byte: if the destination answers 4,
  // the result is 5 << 8, which is 1280. The plus one keeps number 0 at 256, clear of the
  // palette's indices.
  if (index > 255)
    return index < kDgByCell && isValidColorIndex(from, index)
               ? (to->addExtendedColor(getColorByIndex(from, index)) + 1) << 8
               : index;
  if (!from->getHostAppServices().getColorRemapFlag()) return index;
  // Built once for each mapping; later changes to either palette have no effect on it.
  if (!mapping.palette_) {
    const OdDgPalette &own = getColorPalette(from), &other = getColorPalette(to);
    mapping.palette_.emplace();
    for (size_t i = 0; i < 256; ++i)
      (*mapping.palette_)[i] =
          own[i] == other[i]
              ? uint8_t(i)
              : uint8_t(nearestColorIndex(other.data(), int(own[i] & 255), int(own[i] >> 8 & 255),
                                          int(own[i] >> 16 & 255)));
  }
  return (*mapping.palette_)[index];
}
