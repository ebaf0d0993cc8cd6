#include "dgn/source/itemtypes/OdDgColorBook.h"

#include <cstdio>

ODRX_DEFINE(OdDgColorBookXAttribute)
ODRX_DEFINE(OdDgColorBook)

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
