#include "dgn/source/elements/OdDgProxyElement.h"

#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

ODRX_DEFINE(OdDgProxyElement)
ODRX_DEFINE(OdDgComplexProxyElement)

// Elements of two types tell in their XAttributes alone what they are.
int OdDgProxyElement::getSpecialSubType() const {
  auto has = [this](uint32_t handlerId) { return !getXAttributes(handlerId).empty(); };
  const auto extended = findXAttribute<OdDgExtendedElementTypeXAttribute>();
  const uint32_t kind = extended ? extended->elementType : 0;
  if (header_.type == 106) {
    if (kind == 0x592D0000) return 3;
    if (kind == 0x58EC000B) return 2;
    if (has(0x006D0000) && has(0x006D0001)) return 1;
  } else if (header_.type == 107) {
    if (kind == 0xEC3A0000) return 5;
    if (kind == 0x58EC0015) return 4;
    if (has(OdDgEnvironmentMapXAttribute::kHandlerId)) return 1;
    if (has(OdDgDisplayStyleExtXAttribute::kHandlerId)) return 2;
  }
  return -1;
}
