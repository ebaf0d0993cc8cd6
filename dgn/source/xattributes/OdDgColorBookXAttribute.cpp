#include "dgn/source/xattributes/OdDgColorBookXAttribute.h"

ODRX_DEFINE(OdDgColorBookXAttribute)

void OdDgColorBookXAttribute::readData(OdByteReader payload, OdDgDatabase* database) {
  entries_.clear();
  if (payload.atEnd()) return;
  OdDgXmlXAttribute::readData(payload, database);
  for (const OdDgXmlColorEntry& entry : readXmlColorEntries(getXmlString(), "ColorBook"))
    entries_.push_back({entry.name, entry.color});
}

void OdDgColorBookXAttribute::writeData(OdByteWriter& payload) {
  if (entries_.empty()) return;
  std::vector<OdDgXmlColorEntry> entries;
  for (const OdDgColorBookEntry& e : entries_) entries.push_back({{}, e.name, e.color});
  setXmlString(writeXmlColorEntries(entries, "ColorBook"));
  OdDgXmlXAttribute::writeData(payload);
}
