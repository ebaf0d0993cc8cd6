/*
 * Proxy elements find out which special kind they are from a table that registerDgExtendedKind
 * fills. The table is searched from its front, and the first entry whose type, extended type and
 * handlers all fit gives the kind.
 */
#include "dgn/source/elements/OdDgProxyElement.h"

#include <algorithm>
#include <tuple>

#include "dgn/source/elements/OdDgExtendedKinds.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

ODRX_DEFINE(OdDgProxyElement)
ODRX_DEFINE(OdDgComplexProxyElement)

// Kinds with an extended type come first.
static std::vector<OdDgExtendedKind>& extendedKinds() {
  static auto* kinds = new std::vector<OdDgExtendedKind>;
  return *kinds;
}

void registerDgExtendedKind(const OdDgExtendedKind& kind) {
  std::vector<OdDgExtendedKind>& all = extendedKinds();
  const auto key = [](const OdDgExtendedKind& k) {
    return std::tie(k.elementType, k.extendedType, k.handlerIds);
  };
  // A second entry with the same three keys is dropped, even if its kind differs.
  if (std::none_of(all.begin(), all.end(), [&](const auto& k) { return key(k) == key(kind); }))
    all.insert(kind.extendedType ? all.begin() : all.end(), kind);
}

// An entry without handler ids asks for no XAttribute; -1 means that no entry fits.
int OdDgProxyElement::getSpecialSubType() const {
  const auto has = [this](uint32_t handlerId) { return !getXAttributes(handlerId).empty(); };
  const auto extended = findXAttribute<OdDgExtendedElementTypeXAttribute>();
  const uint32_t extendedType = extended ? extended->getElementHandlerId() : 0;
  for (const OdDgExtendedKind& k : extendedKinds())
    if (k.elementType == header_.type && (!k.extendedType || k.extendedType == extendedType) &&
        std::all_of(k.handlerIds.begin(), k.handlerIds.end(), has))
      return k.kind;
  return -1;
}
