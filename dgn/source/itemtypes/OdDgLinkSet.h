// Named trees of links to files, models and places in them. Each node is an XAttribute.
#pragma once

#include "dgn/source/itemtypes/OdDgApplicationData.h"
#include "dgn/source/tables/OdDgNonDBROCollection.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

class OdDgDgnLinkNodeXAttribute : public OdDgXmlXAttribute {
  ODDG_XATTRIBUTE(OdDgDgnLinkNodeXAttribute, OdDgXmlXAttribute, 0x56F50000)
  OdString getNodeName() const { return nodeData().getValue("Name"); }
  uint32_t getParentId() const { return nodeData().getValue("ParentAttrID").toUInt(); }

 private:
  OdDgXmlPropertyList nodeData() const;
};

class OdDgLinkSet : public OdDgApplicationData {
  ODDG_ELEMENT(OdDgLinkSet, OdDgApplicationData, 66, 238)
  OdDgLinkSet() {
    setSignature(0x5842);
    setData({1, 0, 0, 0, 0, 0});
  }
  int getSpecialSubType() const override { return -1; }
  OdString getName() const;  // that of the root
};
using OdDgLinkSetTable = OdDgNonDBROCollection<OdDgLinkSet>;
