/*
 * Moves an index over a list of ids that it refers to but doesn't copy. Starting and stepping both
 * end by settling, which goes on in the same direction past erased or refused ids until one fits
 * or the list ends.
 */
#include "dgn/source/elements/OdDgElementIterator.h"

#include <algorithm>

ODRX_DEFINE(OdDgElementIterator)

OdDgElementIterator::OdDgElementIterator(const std::vector<OdDgElementId>& ids,
                                         const OdRxObject* holder, bool atBeginning,
                                         bool skipErased, Filter filter)
    : ids_(ids), holder_(holder), filter_(std::move(filter)) {
  start(atBeginning, skipErased);
}

void OdDgElementIterator::settle(bool forward, bool skipErased) {
  while (!done() && ((skipErased && item().isErased()) || (filter_ && !filter_(item()))))
    at_ = forward ? at_ + 1 : at_ - 1;
}

void OdDgElementIterator::start(bool atBeginning, bool skipErased) {
  // For an empty list 0 - 1 wraps to the largest size_t, so done() holds at once. Stepping back
  // from index 0 ends the same way.
  at_ = atBeginning ? 0 : ids_.size() - 1;
  settle(atBeginning, skipErased);
}

void OdDgElementIterator::step(bool forward, bool skipErased) {
  if (done()) return;
  at_ = forward ? at_ + 1 : at_ - 1;
  settle(forward, skipErased);
}

// Erased ids are found too, since only the filter is asked.
bool OdDgElementIterator::seek(OdDgElementId id) {
  const bool counts = !filter_ || filter_(id);
  at_ = counts ? size_t(std::find(ids_.begin(), ids_.end(), id) - ids_.begin()) : ids_.size();
  return !done();
}

OdRxObjectPtr OdDgElementIterator::clone() const { return odNew<OdDgElementIterator>(*this); }
