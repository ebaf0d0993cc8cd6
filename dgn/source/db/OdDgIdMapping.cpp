/*
 * Records which copy each element of one design got in another, and translates handles and colour
 * indexes by that record. Pairs lie in the order in which their keys were first assigned; one
 * index leads from original to place, a second from copy to original, which findOriginal fills as
 * late as it can. A deleted pair leaves a blank in its place, so that the places of the others
 * stay valid, and the iterator steps over blanks.
 */
#include "dgn/source/db/OdDgIdMapping.h"

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/tables/OdDgColorTable.h"

ODRX_DEFINE(OdDgIdMapping)

void OdDgIdMapping::assign(const OdDgIdPair& pair) {
  // A null key is the mark of a deleted pair, so none may be assigned.
  if (pair.key.isNull()) throw OdError(eNullObjectId);
  const auto [it, isNew] = places_.emplace(pair.key.stub(), pairs_.size());
  if (isNew) {
    pairs_.push_back(pair);
    return;
  }
  pairs_[it->second] = pair;
  // findOriginal doesn't visit places below originalsSeen_ again, so a pair replaced there has to
  // be entered here.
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
  // The entry in places_ stays: compute takes the null key for a missing pair, and assigning the
  // key again fills the same place.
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
  // originals_ may still hold a pair that has since been deleted or given another copy, so its
  // answer counts only if that original still leads to this copy.
  return copy.isNull() || it == originals_.end() || findCopy(it->second) != copy ? OdDgElementId()
                                                                                 : it->second;
}

OdDgIdMappingIter OdDgIdMapping::newIterator() const { return OdDgIdMappingIter(*this); }

void OdDgIdMappingIter::skipDeleted() {
  while (!done() && mapping_.pairs_[at_].key.isNull()) ++at_;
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

const OdDgIdPair& OdDgIdMappingIter::getMap() const {
  if (done()) throw OdError(eOutOfRange);
  return mapping_.pairs_[at_];
}

// --- translation

uint64_t translateHandleByIdMapping(uint64_t handle, const OdDgIdMapping& mapping) {
  if (!mapping.origDb()) return handle;
  const OdDgElementId copy = mapping.findCopy(mapping.origDb()->getElementId(handle));
  return copy.isNull() ? handle : copy.getHandle();
}

uint32_t translateColorIndexByIdMapping(uint32_t index, OdDgIdMapping& mapping) {
  OdDgDatabase *from = mapping.origDb(), *to = mapping.destDb();
  if (!from || from == to) return index;
  // If the target returns 4 for the added colour, the new index is (4 + 1) << 8 = 1280. Indexes
  // from kDgByCell on, and those not valid in the source, stay as they are.
  if (index > 255)
    return index < kDgByCell && isValidColorIndex(from, index)
               ? (to->addExtendedColor(getColorByIndex(from, index)) + 1) << 8
               : index;
  if (!from->getHostAppServices().remapColors) return index;
  // Built at the first use and kept, so later changes to either palette have no effect on this
  // mapping. A colour that is equal at the same index keeps that index, even if another one has it
  // too.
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
