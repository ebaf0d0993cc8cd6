#include "dgn/source/itemtypes/OdDgLinkSet.h"

#include "dgn/source/xattributes/OdDgDgnLinkNodeXAttribute.h"

ODRX_DEFINE(OdDgLinkSetTable)
ODRX_DEFINE(OdDgLinkSet)

OdString OdDgLinkSet::getName() const {
  uint32_t lowest = 10000;  // parents beyond that are none
  OdString name;
  for (const OdDgXAttributePtr& x : getXAttributes(OdDgDgnLinkNodeXAttribute::kHandlerId))
    if (const auto node = OdDgDgnLinkNodeXAttribute::cast(x);
        node && node->getParentId() < lowest) {
      lowest = node->getParentId();
      name = node->getNodeName();
    }
  return name;
}
