#include "dgn/source/itemtypes/OdDgLinkSet.h"

#include "dgn/source/xattributes/OdDgLinkTree.h"

ODRX_DEFINE(OdDgLinkSetTable)
ODRX_DEFINE(OdDgLinkSet)

OdString OdDgLinkSet::getName() const {
  const OdDgLinkTree::Folder root = OdDgLinkTree(*this).loadTopmost();
  return root ? root->getName() : OdString();
}
