// The tree of links that an element keeps, a node to an XAttribute.
//
//   if (const auto root = OdDgLinkTree(element).loadTopmost()) ... root->children() ...
//   OdDgLinkTree::store(element, *root, OdDgLinkTree::kBreadthFirst);
#pragma once

#include <map>
#include <set>

#include "dgn/source/xattributes/OdDgDgnLinkNodeXAttribute.h"

class OdDgAttachedData;

class OdDgLinkTree {
 public:
  using Folder = std::shared_ptr<OdDgFolderLinkNode>;
  static constexpr uint32_t kRootId = 1;
  explicit OdDgLinkTree(const OdDgAttachedData& element);

  // Both give copies. An XAttribute is used once, so a child that two folders name, or that leads
  // back up, is left out, like one that isn't there or lies too deep.
  SharedLinkNode loadLinkSubtree(uint32_t xAttributeId) const;  // null for an unknown id
  Folder loadTopmost() const;  // from the first one with the lowest parent id; null for none
  // One for each child id of the folder of the id 1, null for those that are left out.
  std::vector<SharedLinkNode> loadTopLevel() const;
  // The first XAttribute of that id; null for none.
  const OdDgDgnLinkNodeXAttribute* find(uint32_t xAttributeId) const;

  // Replaces all link XAttributes of the element. The root gets the id 1, the others follow.
  enum Numbering { kDepthFirst, kBreadthFirst };
  static void store(OdDgAttachedData& element, const OdDgFolderLinkNode& root, Numbering numbering);
  // Adds a node, depth first behind the highest id, to the folder of the id 1. False without one.
  static bool append(OdDgAttachedData& element, const SharedLinkNode& node);

 private:
  void loadChildren(const OdDgDgnLinkNodeXAttribute& from, OdDgFolderLinkNode& into,
                    std::set<uint32_t>& used, int depth) const;
  std::vector<OdSmartPtr<const OdDgDgnLinkNodeXAttribute>> all_;
  std::map<uint32_t, const OdDgDgnLinkNodeXAttribute*> byId_;
};
