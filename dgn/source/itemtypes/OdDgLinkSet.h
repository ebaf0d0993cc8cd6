// Named trees of links to files, models and places in them. Each node is an XAttribute.
#pragma once

#include "dgn/source/itemtypes/OdDgApplicationData.h"
#include "dgn/source/tables/OdDgNonDBROCollection.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

class OdDgLinkSet : public OdDgApplicationData {
  ODDG_ELEMENT(OdDgLinkSet, OdDgApplicationData, OdDgType::kApplicationData, OdDgKind::kLinkSet)
  OdDgLinkSet() {
    setSignature(0x5842);
    setData({1, 0, 0, 0, 0, 0});
  }
  int getSpecialSubType() const override { return -1; }
  OdString getName() const;  // that of the root
};

class OdDgLinkSetTable : public OdDgNonDBROCollection<OdDgLinkSet> {
  ODDG_COLLECTION(OdDgLinkSetTable)
};
