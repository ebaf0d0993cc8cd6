/*
 * Serves a dictionary's entries from the class's property map, where an id is a position: a key is
 * first turned into its id, which leads to the reading and writing functions.
 */
#include "kit/runtime/OdRxDictionary.h"

#include <algorithm>

ODRX_DEFINE(OdRxVariant)
ODRX_DEFINE(OdRxDictionary)

int32_t OdRxVariant::integer(size_t maxSize) const {
  // The width of the held type decides, not its value: with maxSize 2, a four-byte 5 raises the
  // error.
  return std::visit(
      [maxSize](const auto& v) -> int32_t {
        using V = std::decay_t<decltype(v)>;
        if constexpr (std::is_integral_v<V>)
          if (sizeof(V) <= maxSize) return int32_t(v);
        throw OdError_InvalidVariantType();
      },
      value_);
}

OdString OdRxDispatchImpl::keyAt(uint32_t id) const {
  return id < numEntries() ? propertyMap()[id].name : OdString();
}

uint32_t OdRxDispatchImpl::idAt(const OdString& key) const {
  const OdRxPropertyMap& map = propertyMap();
  const auto at =
      std::find_if(map.begin(), map.end(), [&](const OdRxPropDesc& p) { return p.name == key; });
  // kNoId fails the range checks below, so an unknown key reads as null and can't be written.
  return at == map.end() ? kNoId : uint32_t(at - map.begin());
}

OdRxObjectPtr OdRxDispatchImpl::getAt(uint32_t id) const {
  return id < numEntries() ? propertyMap()[id].read(this) : nullptr;
}

OdRxObjectPtr OdRxDispatchImpl::putAt(uint32_t id, OdRxObject* value) {
  if (id >= numEntries()) throw OdError(eInvalidInput);
  const OdRxPropDesc& property = propertyMap()[id];
  if (!property.write) throw OdError(eNotImplementedYet);
  // Read before the write, or the new value would be handed back as the former.
  OdRxObjectPtr former = property.read(this);
  property.write(this, value);
  return former;
}
