#include "dgn/source/xattributes/OdDgColorBookXAttribute.h"

#include <cstdio>

ODRX_DEFINE(OdDgColorBookXAttribute)

std::vector<OdDgColorBookEntry> OdDgColorBookXAttribute::getEntries() const {
  std::vector<OdDgColorBookEntry> entries;
  const OdDgXmlPropertyList document = readXmlPropertyList(getXmlString());
  for (const OdDgXmlProperty& p : document.items) {
    unsigned red, green, blue;
    const OdDgXmlPropertyList entry = p.getList();
    if (p.getName() == "Entry" && std::sscanf(entry.getValue("Color").toUtf8().constData(),
                                              "(%u,%u,%u)", &red, &green, &blue) == 3)
      entries.push_back(
          {entry.getValue("Name"), (red & 255) | (green & 255) << 8 | (blue & 255) << 16});
  }
  return entries;
}

void OdDgColorBookXAttribute::setEntries(const std::vector<OdDgColorBookEntry>& entries) {
  OdDgXmlPropertyList document;
  document.name = "ColorBook";
  for (const OdDgColorBookEntry& e : entries) {
    OdDgXmlPropertyList entry;
    entry.name = "Entry";
    entry.items.emplace_back("Name", e.name);
    entry.items.emplace_back(
        "Color", odFormat("(%u,%u,%u)", e.color & 255, e.color >> 8 & 255, e.color >> 16 & 255));
    document.items.emplace_back(entry);
  }
  setXmlString(writeXmlPropertyList(document));
}
