#include "dgn/source/itemtypes/OdDgColorBook.h"

#include "dgn/source/xattributes/OdDgColorBookXAttribute.h"

ODRX_DEFINE(OdDgColorBookTable)
ODRX_DEFINE(OdDgColorBook)

std::vector<OdDgColorBookEntry> OdDgColorBook::getEntries() const {
  const auto x = findXAttribute<OdDgColorBookXAttribute>();
  return x ? x->getEntries() : std::vector<OdDgColorBookEntry>();
}

void OdDgColorBook::setEntries(const std::vector<OdDgColorBookEntry>& entries) {
  removeXAttributes(OdDgColorBookXAttribute::kHandlerId);
  OdDgColorBookXAttribute x;
  x.setEntries(entries);
  if (!entries.empty()) addXAttribute(&x);
}
