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
  OdDgXmlPropertyList document("ColorBook");
  for (const OdDgColorBookEntry& e : entries_) {
    OdDgXmlPropertyList entry("Entry");
    entry.items.emplace_back("Name", e.name);
    entry.items.emplace_back(
        "Color", odFormat("(%u,%u,%u)", e.color & 255, e.color >> 8 & 255, e.color >> 16 & 255));
    document.items.emplace_back(entry);
  }
  setXmlString(writeXmlPropertyList(document));
  OdDgXmlXAttribute::writeData(payload);
}
