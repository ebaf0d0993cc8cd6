#include "dgn/source/elements/OdDgProxyElement.h"

#include "dgn/source/xattributes/OdDgTerrainXAttributes.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

ODRX_DEFINE(OdDgProxyElement)
ODRX_DEFINE(OdDgComplexProxyElement)

// Elements of two types tell in their XAttributes alone what they are.
int OdDgProxyElement::getSpecialSubType() const {
  auto has = [this](uint32_t handlerId) { return !getXAttributes(handlerId).empty(); };
  const auto extended = findXAttribute<OdDgExtendedElementTypeXAttribute>();
  const uint32_t kind = extended ? extended->getElementHandlerId() : 0;
  if (header_.type == OdDgType::kExtendedGraphics) {
    if (kind == 0x592D0000) return OdDgKind::kTableElement;
    // Real terrains have other extended types as well.
    if (kind == kDgTerrainType || (has(OdDgTerrainControlReferenceXAttribute::kHandlerId) &&
                                   has(OdDgTerrainTransformationXAttribute::kHandlerId)))
      return OdDgKind::kTerrain;
    if (has(0x006D0000) && has(0x006D0001)) return OdDgKind::kSectionClip;
  } else if (header_.type == OdDgType::kExtendedData) {
    if (kind == 0xEC3A0000) return OdDgKind::kTablePrototype;
    if (kind == kDgTerrainControlType) return OdDgKind::kTerrainControl;
    if (kind == OdDgExtendedElementTypeXAttribute::kEnvironmentMaps)
      return OdDgKind::kEnvironmentMaps;
    if (kind == OdDgExtendedElementTypeXAttribute::kDisplayStyles) return OdDgKind::kDisplayStyles;
    if (has(OdDgEnvironmentMapXAttribute::kHandlerId)) return OdDgKind::kEnvironmentMaps;
    if (has(OdDgDisplayStyleExtXAttribute::kHandlerId)) return OdDgKind::kDisplayStyles;
  }
  return -1;
}
