/*
 * Names a link set after its tree's root, and finds its match in a given design by that name.
 */
#include "dgn/source/itemtypes/OdDgLinkSet.h"

ODRX_DEFINE(OdDgLinkSetTable)
ODRX_DEFINE(OdDgLinkSet)

OdString OdDgLinkSet::getName() const {
  const OdDgLinkTree::Folder root = loadLinkTree();
  return root ? root->getName() : OdString();
}

OdDgElementId OdDgLinkSet::findSameIn(OdDgDatabase& design, const OdDgElementPtr&) const {
  return OdDgLinkSetTable(design).getAt(getName());
}
