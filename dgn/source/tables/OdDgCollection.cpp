/*
 * Counts, finds and visits members through the iterator that a derived class supplies. Nothing is
 * cached, so each call walks anew.
 */
#include "dgn/source/tables/OdDgCollection.h"

#include "dgn/source/elements/OdDgReferenceVisitor.h"

size_t OdDgCollection::memberCount() const {
  size_t count = 0;
  for (const auto it = createIterator(true, false); !it->done(); it->step(true, false)) ++count;
  return count;
}

OdDgElementId OdDgCollection::memberAt(size_t index) const {
  // Steps as memberCount does, erased ones included, so that indices and count agree.
  for (const auto it = createIterator(true, false); !it->done(); it->step(true, false))
    if (!index--) return it->item();
  throw OdError(eInvalidIndex);
}

void OdDgCollection::copySymbologyTo(OdDgReferenceVisitor& v) {
  for (const auto it = createIterator(); !it->done(); it->step()) {
    // The visitor gets a copy; changing it leaves the member alone.
    uint64_t handle = it->item().getHandle();
    v.element(handle);
  }
}

OdDgDatabase& OdDgCollection::design() const {
  if (!database()) throw OdError(eNoDatabase);
  return *database();
}
