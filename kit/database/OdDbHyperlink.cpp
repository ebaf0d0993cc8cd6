/*
 * Reads and writes an entity's links as a chain of extended data items under one application name.
 * setHyperlinks() lays the items out in the order that hyperlinks() expects, so the two have to
 * change together. Neither keeps any state: the entity holds everything.
 */
#include "kit/database/OdDbHyperlink.h"

#include "kit/database/OdDbDatabase.h"

namespace {
constexpr char kApplication[] = "PE_URL";
}

// For each link: its address, then between braces the description, the place within the target, and
// again between braces a number that says how the address was given.
std::vector<OdDbHyperlink> OdDbXDataHyperlinkPE::hyperlinks(const OdRxObject* object) const {
  std::vector<OdDbHyperlink> links;
  const OdSmartPtr<OdDbObject> entity = OdRxObjectPtr(object);
  int depth = 0, texts = 0;
  OdResBufPtr item = entity->xData(kApplication);
  if (item) item = item->next();
  for (; item; item = item->next()) {
    if (item->restype() == 1002) {
      depth += item->getString() == "{" ? 1 : -1;
      // Counted anew after each brace, so that the first text inside is the description and the
      // next one the place.
      texts = 0;
    } else if (item->restype() == 1000) {
      if (depth == 0) links.push_back({item->getString(), {}, {}});
      if (depth == 1 && !links.empty())
        (texts++ == 0 ? links.back().description : links.back().subLocation) = item->getString();
    }
  }
  return links;
}

void OdDbXDataHyperlinkPE::setHyperlinks(OdRxObject* object,
                                         const std::vector<OdDbHyperlink>& links) const {
  const OdSmartPtr<OdDbObject> entity = OdRxObjectPtr(object);
  if (OdDbDatabase* database = entity->database()) database->getRegisteredApp(kApplication);
  const OdResBufPtr chain = OdResBuf::make(1001, kApplication);
  OdResBufPtr last = chain;
  const auto add = [&last](int code, const auto& value) {
    last = last->setNext(OdResBuf::make(code, value));
  };
  for (const OdDbHyperlink& link : links) {
    add(1000, link.name);
    add(1002, "{");
    // Written even when empty, as the reader tells the two texts apart by their order alone: a
    // place without it would be read as the description.
    add(1000, link.description);
    if (!link.subLocation.isEmpty()) add(1000, link.subLocation);
    add(1002, "{");
    add(1071, 1);
    add(1002, "}");
    add(1002, "}");
  }
  entity->setXData(chain);
}
