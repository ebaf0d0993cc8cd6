/*
 * Presents an element's link tree as a list of its top nodes. Reading loads the list afresh on
 * each call; replacing and removing load it, change one place and store the whole again under a
 * new root. Adding tries to append to the existing tree first. Indices are therefore positions in
 * the list as it is at that moment.
 */
#include "dgn/source/elements/OdDgLinkNodeElementPE.h"

#include "dgn/source/xattributes/OdDgLinkTree.h"

ODRX_DEFINE(OdDgLinkNodeElementPE)

// Without any node not even the root stays.
static void storeTopLevel(OdDgElement& element, const std::vector<SharedLinkNode>& nodes) {
  OdDgFolderLinkNode root("Root Folder");
  for (const SharedLinkNode& node : nodes) root.addChild(node);
  if (root.getChildCount())
    OdDgLinkTree::store(element, root, OdDgLinkTree::kDepthFirst);
  else
    element.removeXAttributes(OdDgDgnLinkNodeXAttribute::kHandlerId);
}

// By nothing as well.
static OdResult replace(OdDgElement* element, size_t index, const SharedLinkNode& by) {
  if (!element) return eNullObjectPointer;
  element->prepareWrite();
  std::vector<SharedLinkNode> nodes = OdDgLinkTree(*element).loadTopLevel();
  // The last valid index is one below the size: with three nodes, 3 is refused. Nothing has been
  // stored by then, though the element is already open for writing.
  if (index >= nodes.size()) return eInvalidIndex;
  nodes[index] = by;
  storeTopLevel(*element, nodes);
  return eOk;
}

size_t OdDgLinkNodeElementPE::getLinkNodeCount(const OdDgElement* element) const {
  return element ? OdDgLinkTree(*element).loadTopLevel().size() : 0;
}

OdResult OdDgLinkNodeElementPE::getLinkNode(const OdDgElement* element, size_t index,
                                            SharedLinkNode& node) const {
  if (!element) return eNullObjectPointer;
  const std::vector<SharedLinkNode> nodes = OdDgLinkTree(*element).loadTopLevel();
  if (index >= nodes.size()) return eInvalidIndex;
  node = nodes[index];
  return eOk;
}

OdResult OdDgLinkNodeElementPE::setLinkNode(OdDgElement* element, size_t index,
                                            const SharedLinkNode& node) const {
  // A null node is refused here because replace takes it as a removal, which is what
  // removeLinkNode passes.
  return node ? replace(element, index, node) : eNullObjectPointer;
}

OdResult OdDgLinkNodeElementPE::addLinkNode(OdDgElement* element,
                                            const SharedLinkNode& node) const {
  if (!element || !node) return eNullObjectPointer;
  element->prepareWrite();
  // Where appending fails, a new tree is stored that has this node as its single top node.
  if (!OdDgLinkTree::append(*element, node)) storeTopLevel(*element, {node});
  return eOk;
}

OdResult OdDgLinkNodeElementPE::removeLinkNode(OdDgElement* element, size_t index) const {
  return replace(element, index, nullptr);
}

void registerDgLinkNodeElementPE() {
  OdRxClass::registerClass<OdDgLinkNodeElementPE>("OdDgLinkNodeElementPE");
  OdDgElement::rxClass()->addX(OdDgLinkNodeElementPE::rxClass(),
                               OdDgLinkNodeElementPE::createObject());
}
