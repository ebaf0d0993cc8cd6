/*
 * Turns the flat list of link XAttributes of an element into a tree of link nodes, and back. The
 * constructor indexes the XAttributes by id; the loaders follow child ids through loadChildren and
 * hand out clones. store and append go the other way through flatten, which numbers the nodes and
 * ties parents to children by id. Both are static and work on the element, so a tree object built
 * earlier doesn't pick up what they add.
 */
#include "dgn/source/xattributes/OdDgLinkTree.h"

#include <deque>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/elements/OdDgAttachedData.h"

namespace {

using XAttribute = OdDgDgnLinkNodeXAttribute;

// loadTopmost starts its search for the lowest parent id here, so an XAttribute with such a parent
// id is never taken as the topmost.
constexpr uint32_t kNoParent = 10000;  // and above

const OdDgFolderLinkNode* asFolder(const OdDgLinkNode& node) {
  return dynamic_cast<const OdDgFolderLinkNode*>(&node);
}

// A node that is no folder still gives a folder of its name, just without a source. Children
// aren't taken along.
OdDgLinkTree::Folder emptyFolderLike(const OdDgLinkNode& node) {
  const auto folder = std::make_shared<OdDgFolderLinkNode>(node.getName());
  if (asFolder(node)) folder->setSource(node.getSource());
  return folder;
}

// The XAttributes of all that lies below a folder, which is told its children.
std::vector<OdSmartPtr<XAttribute>> flatten(const OdDgFolderLinkNode& top, XAttribute& ofTop,
                                            uint32_t lastId, OdDgLinkTree::Numbering numbering) {
  // The parent pointers stay good while made grows, since it holds smart pointers and the objects
  // themselves don't move.
  std::deque<std::pair<SharedLinkNode, XAttribute*>> waiting;  // each with its parent
  const auto wait = [&](const OdDgFolderLinkNode& folder, XAttribute* parent) {
    // Children go in as one block in their own order, before or behind all that waits. With A
    // (holding a1, a2) and B below a top of id 1, depth first gives A 2, a1 3, a2 4, B 5; breadth
    // first gives A 2, B 3, a1 4, a2 5.
    auto place = numbering == OdDgLinkTree::kDepthFirst ? waiting.begin() : waiting.end();
    for (const SharedLinkNode& child : folder.children())
      place = waiting.insert(place, {child, parent}) + 1;
  };
  std::vector<OdSmartPtr<XAttribute>> made;
  for (wait(top, &ofTop); !waiting.empty();) {
    // A copy, because pop_front destroys the entry.
    const auto [node, parent] = waiting.front();
    waiting.pop_front();
    XAttribute& x = *made.emplace_back(XAttribute::createObject());
    x.setXAttributeId(++lastId);
    x.setParentId(parent->getXAttributeId());
    x.setLinkNode(node);
    parent->addChildId(lastId);
    if (const OdDgFolderLinkNode* folder = asFolder(*node)) wait(*folder, &x);
  }
  return made;
}

}  // namespace

OdDgLinkTree::OdDgLinkTree(const OdDgAttachedData& element) {
  for (const auto& stored : element.peekXAttributes(XAttribute::kHandlerId)) {
    const OdSmartPtr<XAttribute> x = XAttribute::cast(stored);
    if (!x) continue;
    all_.emplace_back(x.get());
    // emplace doesn't overwrite, so the first of a repeated id is found, while all_ keeps both and
    // owns what these plain pointers lead to.
    byId_.emplace(x->getXAttributeId(), x.get());
  }
}

const XAttribute* OdDgLinkTree::find(uint32_t xAttributeId) const {
  const auto found = byId_.find(xAttributeId);
  return found == byId_.end() ? nullptr : found->second;
}

void OdDgLinkTree::loadChildren(const XAttribute& from, OdDgFolderLinkNode& into,
                                std::set<uint32_t>& used, int depth) const {
  // Marks the start of a walk too, so that no folder below can name it as a child.
  used.insert(from.getXAttributeId());
  // A folder at the depth limit is kept itself but gets no children.
  for (size_t i = 0; i < from.getChildCount() && depth < OdDgLimits::kLinkFolderDepth; ++i) {
    const XAttribute* const child = find(from.getChildId(i));
    // The set is shared by the whole walk: a loop of ids ends here, and a child named twice stays
    // with the folder that the walk reaches first.
    if (!child || !used.insert(child->getXAttributeId()).second) continue;
    const SharedLinkNode node = child->getLinkNode()->clone();
    if (child->isBranch())
      loadChildren(*child, static_cast<OdDgFolderLinkNode&>(*node), used, depth + 1);
    into.addChild(node);
  }
}

SharedLinkNode OdDgLinkTree::loadLinkSubtree(uint32_t xAttributeId) const {
  const XAttribute* const top = find(xAttributeId);
  if (!top) return nullptr;
  const SharedLinkNode node = top->getLinkNode()->clone();
  std::set<uint32_t> used;
  if (top->isBranch()) loadChildren(*top, static_cast<OdDgFolderLinkNode&>(*node), used, 0);
  return node;
}

OdDgLinkTree::Folder OdDgLinkTree::loadTopmost() const {
  const XAttribute* top = nullptr;
  // Strictly lower, so the first one stays among equals.
  for (const auto& x : all_)
    if (x->getParentId() < (top ? top->getParentId() : kNoParent)) top = x;
  if (!top) return nullptr;
  const Folder root = emptyFolderLike(*top->getLinkNode());
  std::set<uint32_t> used;
  loadChildren(*top, *root, used, 0);
  return root;
}

std::vector<SharedLinkNode> OdDgLinkTree::loadTopLevel() const {
  const XAttribute* const root = find(kRootId);
  if (!root || !root->isBranch()) return {};
  std::set<uint32_t> used{kRootId};
  // Sized beforehand, so that a child left out leaves a null at its place and positions still
  // match the child ids.
  std::vector<SharedLinkNode> nodes(root->getChildCount());
  for (size_t i = 0; i < nodes.size(); ++i) {
    const XAttribute* const child = find(root->getChildId(i));
    if (!child || !used.insert(child->getXAttributeId()).second) continue;
    nodes[i] = child->getLinkNode()->clone();
    if (child->isBranch())
      loadChildren(*child, static_cast<OdDgFolderLinkNode&>(*nodes[i]), used, 1);
  }
  return nodes;
}

void OdDgLinkTree::store(OdDgAttachedData& element, const OdDgFolderLinkNode& root,
                         Numbering numbering) {
  const OdSmartPtr<XAttribute> top = XAttribute::createObject();
  top->setXAttributeId(kRootId);
  top->setLinkNode(emptyFolderLike(root));
  const auto others = flatten(root, *top, kRootId, numbering);
  // Comes after flatten, which reads the whole tree and fills in the child ids of top before the
  // element is touched.
  element.removeXAttributes(XAttribute::kHandlerId);
  element.addXAttribute(top);
  for (const auto& x : others) element.addXAttribute(x);
}

bool OdDgLinkTree::append(OdDgAttachedData& element, const SharedLinkNode& node) {
  const OdDgLinkTree tree(element);
  const XAttribute* const root = tree.find(kRootId);
  if (!root || !root->isBranch()) return false;
  const auto top = odNew<XAttribute>(*root);
  // A passing folder lets flatten walk the new node alone, while the parent and child ids go to
  // the copy of the root, behind its earlier children.
  OdDgFolderLinkNode added;
  added.addChild(node);
  // flatten counts up before it uses an id: if the next free id is 8, this is 7 and the node gets
  // 8.
  const uint32_t lastId = element.xAttributes()->nextXAttributeId(XAttribute::kHandlerId) - 1;
  for (const auto& x : flatten(added, *top, lastId, kDepthFirst)) element.addXAttribute(x);
  element.replaceXAttribute(top);
  return true;
}
