/*
 * Keeps a list of named colours as XML text, which a temporary XAttribute reads from and writes to
 * the payload. Reading replaces the list, and an empty payload leaves it empty, matching what
 * writing puts out for no entries.
 */
#include "dgn/source/xattributes/OdDgColorBookXAttribute.h"

ODRX_DEFINE(OdDgColorBookXAttribute)

namespace {
struct Document : OdDgXmlXAttribute {
  // Makes the helper answer with the colour book's handler id.
  uint32_t getHandlerId() const override { return OdDgColorBookXAttribute::kHandlerId; }
};
}  // namespace

void OdDgColorBookXAttribute::readData(OdByteReader payload, OdDgDatabase* database) {
  entries_.clear();
  if (payload.atEnd()) return;
  Document document;
  document.readData(payload, database);
  for (const OdDgXmlColorEntry& entry : readXmlColorEntries(document.getXmlString(), "ColorBook"))
    entries_.push_back({entry.name, entry.color});
}

void OdDgColorBookXAttribute::writeData(OdByteWriter& payload) {
  if (entries_.empty()) return;
  std::vector<OdDgXmlColorEntry> entries;
  for (const OdDgColorBookEntry& e : entries_) entries.push_back({{}, e.name, e.color});
  Document document;
  document.setXmlString(writeXmlColorEntries(entries, "ColorBook"));
  document.writeData(payload);
}
