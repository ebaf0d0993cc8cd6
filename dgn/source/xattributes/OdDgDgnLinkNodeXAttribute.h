// One node of a tree of links.
#pragma once

#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

class OdDgDgnLinkNodeXAttribute : public OdDgXmlXAttribute {
  ODDG_XATTRIBUTE(OdDgDgnLinkNodeXAttribute, OdDgXmlXAttribute, 0x56F50000)
  OdString getNodeName() const { return nodeData().getValue("Name"); }
  uint32_t getParentId() const { return nodeData().getValue("ParentAttrID").toUInt(); }

 private:
  OdDgXmlPropertyList nodeData() const;
};
