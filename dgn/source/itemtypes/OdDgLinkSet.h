// Named trees of links to files, models and places in them. Each node is an XAttribute.
#pragma once

#include "dgn/source/itemtypes/OdDgApplicationData.h"
#include "dgn/source/tables/OdDgNonDBROCollection.h"
#include "dgn/source/xattributes/OdDgLinkTree.h"

class OdDgLinkSet : public OdDgApplicationData {
  ODDG_ELEMENT(OdDgLinkSet, OdDgApplicationData, OdDgType::kApplicationData, OdDgKind::kLinkSet)
  static constexpr uint16_t kSignature = 0x5842;
  OdDgLinkSet() {
    setSignature(kSignature);
    setData({1, 0, 0, 0, 0, 0});
  }
  int getSpecialSubType() const override { return -1; }
  OdString getName() const;  // that of the root
  OdDgElementId findSameIn(OdDgDatabase& design, const OdDgElementPtr& owner) const override;
  OdDgLinkTree::Folder loadLinkTree() const {
    return OdDgLinkTree(*this).loadTopmost();
  }  // a copy, or null
};

class OdDgLinkSetTable : public OdDgNonDBROCollection<OdDgLinkSet> {
  ODDG_COLLECTION(OdDgLinkSetTable)
  OdDgElementId getAt(const OdString& name) const { return findByName(name, Qt::CaseSensitive); }
};
