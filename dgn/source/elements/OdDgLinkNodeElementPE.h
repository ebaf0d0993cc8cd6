// The links of an element as a list: the nodes below the hidden root of its link tree.
#pragma once

#include "dgn/source/elements/OdDgElement.h"
#include "dgn/source/xattributes/OdDgLinkNode.h"

// eNullObjectPointer without an element or a node, eInvalidIndex for a place that isn't there.
// Changes need write access.
class OdDgLinkNodeElementPE : public OdRxObject {
  ODRX_DECLARE(OdDgLinkNodeElementPE, OdRxObject)
  virtual size_t getLinkNodeCount(const OdDgElement* element) const;
  // A copy; null where the tree is damaged.
  virtual OdResult getLinkNode(const OdDgElement* element, size_t index,
                               SharedLinkNode& node) const;
  virtual OdResult setLinkNode(OdDgElement* element, size_t index,
                               const SharedLinkNode& node) const;
  virtual OdResult addLinkNode(OdDgElement* element, const SharedLinkNode& node) const;
  virtual OdResult removeLinkNode(OdDgElement* element, size_t index) const;
};
