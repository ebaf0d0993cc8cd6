#include "dgn/source/itemtypes/OdDgLinkSet.h"

ODRX_DEFINE(OdDgDgnLinkNodeXAttribute)
ODRX_DEFINE(OdDgLinkSet)

OdDgXmlPropertyList OdDgDgnLinkNodeXAttribute::nodeData() const {
  const OdDgXmlPropertyList node = readXmlPropertyList(getXmlString());
  const OdDgXmlProperty* data = node.findProperty("NodeData");
  return data ? data->getList() : OdDgXmlPropertyList();
}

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
