/*
 * Keeps a colour book's entries as a list in memory, filled from its XAttribute on loading and
 * written back when the record is prepared, if an edit was made. Edits reach the list through
 * editEntries(), which marks it as changed.
 */
#include "dgn/source/itemtypes/OdDgColorBook.h"

ODRX_DEFINE(OdDgColorBookTable)
ODRX_DEFINE(OdDgColorBook)

size_t OdDgColorBook::checked(size_t index) const {
  if (index >= entries_.size()) throw OdError(eInvalidIndex);
  return index;
}

OdDgValueList<OdDgColorBookEntry>& OdDgColorBook::editEntries() {
  prepareWrite();
  entriesChanged_ = true;
  return entries_;
}

void OdDgColorBook::attachedDataLoaded() {
  entries_.clear();
  entriesChanged_ = false;
  const auto stored = peekXAttribute<OdDgColorBookXAttribute>();
  // Without the attribute the book ends up with no entries.
  for (size_t i = 0; stored && i < stored->getEntryCount(); ++i)
    entries_.push_back(stored->getEntry(i));
}

void OdDgColorBook::prepareRecordOwn(OdDgFiler::Kind) {
  // Without an edit the attribute stays as it was loaded.
  if (!entriesChanged_) return;
  OdDgColorBookXAttribute stored;
  for (const OdDgColorBookEntry& entry : entries_) stored.addEntry(entry);
  removeXAttributes(stored.kHandlerId);
  addXAttribute(&stored);
}

void OdDgColorBookTable::add(OdDgElement* element) {
  if (const auto book = OdDgColorBook::cast(element)) OdDgNonDBROCollection::add(book);
}
