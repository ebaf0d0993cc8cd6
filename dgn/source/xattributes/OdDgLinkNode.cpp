#include "dgn/source/xattributes/OdDgLinkNode.h"

#include <algorithm>

template <class Node>
static const Node& like(const Node*, const OdDgLinkNode& other) {
  return static_cast<const Node&>(other);
}

bool OdDgLinkNode::isEqual(const SharedLinkNode& other) const {
  return other && getType() == other->getType() && name_ == other->name_ &&
         isValid() == other->isValid() && hasSameTarget(*other);
}

OdDgFolderLinkNode::OdDgFolderLinkNode(const OdDgFolderLinkNode& other) : OdDgLinkNode(other) {
  for (const SharedLinkNode& child : other.children_) addChild(child->clone());
}

void OdDgFolderLinkNode::addChild(const SharedLinkNode& child) {
  if (child) children_.push_back(child);
}

bool OdDgFolderLinkNode::hasSameTarget(const OdDgLinkNode& node) const {
  const auto& others = like(this, node).children_;
  return std::equal(children_.begin(), children_.end(), others.begin(), others.end(),
                    [](const SharedLinkNode& a, const SharedLinkNode& b) { return a->isEqual(b); });
}

bool OdDgUnknownLinkNode::hasSameTarget(const OdDgLinkNode& node) const {
  const auto& other = like(this, node);
  return handlerName_ == other.handlerName_ && handlerData_ == other.handlerData_;
}

bool OdDgURLLinkNode::hasSameTarget(const OdDgLinkNode& node) const {
  return url_ == like(this, node).url_;
}

bool OdDgFileLinkNode::hasSameTarget(const OdDgLinkNode& node) const {
  const auto& other = like(this, node);
  return fileName_ == other.fileName_ && fullPath_ == other.fullPath_;
}

bool OdDgModelLinkNode::hasSameTarget(const OdDgLinkNode& node) const {
  const auto& other = like(this, node);
  return OdDgFileLinkNode::hasSameTarget(node) && modelName_ == other.modelName_ &&
         type_ == other.type_;
}

bool OdDgRegionLinkNode::hasSameTarget(const OdDgLinkNode& node) const {
  const auto& other = like(this, node);
  return OdDgFileLinkNode::hasSameTarget(node) && modelName_ == other.modelName_ &&
         isSameRegion(other);
}

bool OdDgWordRegionLinkNode::hasSameTarget(const OdDgLinkNode& node) const {
  return OdDgFileLinkNode::hasSameTarget(node) && isSameRegion(like(this, node));
}

bool OdDgExcelSheetLinkNode::hasSameTarget(const OdDgLinkNode& node) const {
  return OdDgFileLinkNode::hasSameTarget(node) && sheetName_ == like(this, node).sheetName_;
}

bool OdDgPdfRegionLinkNode::hasSameTarget(const OdDgLinkNode& node) const {
  return OdDgFileLinkNode::hasSameTarget(node) && regions_ == like(this, node).regions_;
}

bool OdDgWordHeadingLinkNode::hasSameTarget(const OdDgLinkNode& node) const {
  return OdDgFileLinkNode::hasSameTarget(node) && headings_ == like(this, node).headings_;
}
