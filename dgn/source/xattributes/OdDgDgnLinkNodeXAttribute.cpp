#include "dgn/source/xattributes/OdDgDgnLinkNodeXAttribute.h"

ODRX_DEFINE(OdDgDgnLinkNodeXAttribute)

OdDgXmlPropertyList OdDgDgnLinkNodeXAttribute::nodeData() const {
  const OdDgXmlPropertyList node = readXmlPropertyList(getXmlString());
  const OdDgXmlProperty* data = node.findProperty("NodeData");
  return data ? data->getList() : OdDgXmlPropertyList();
}
