/*
 * Holds the parts of the tree that need to copy. An item passed to a node or a document is cloned,
 * and a node's clone clones its items through addItem, so two trees never share an item.
 */
#include "dgn/source/xattributes/OdDgBinXMLData.h"

const OdDgBinXMLNode* OdDgBinXMLItem::asNode() const {
  return isNode() ? static_cast<const OdDgBinXMLNode*>(this) : nullptr;
}

const OdDgBinXMLValue* OdDgBinXMLItem::asValue() const {
  return isNode() ? nullptr : static_cast<const OdDgBinXMLValue*>(this);
}

OdDgBinXMLItemPtr OdDgBinXMLNode::clone() const {
  const auto copy = std::make_shared<OdDgBinXMLNode>(getName());
  for (const OdDgBinXMLItemPtr& item : items_) copy->addItem(item);
  return copy;
}

void OdDgBinXMLNode::setItem(size_t index, const OdDgBinXMLItemPtr& item) {
  if (item) items_.setAt(index, item->clone());
}

void OdDgBinXMLNode::addItem(const OdDgBinXMLItemPtr& item) {
  if (item) items_.push_back(item->clone());
}

void OdDgBinXMLData::setRootNode(const OdDgBinXMLNode& root) {
  // The root is stored as a constant copy, so changing it takes another setRootNode call with an
  // edited copy.
  root_ = std::static_pointer_cast<const OdDgBinXMLNode>(root.clone());
  if (!root_->getName().isEmpty()) name_ = root_->getName();
}

void OdDgBinXMLData::setRootNodeFrom(const OdDgBinXMLItemPtr& root) {
  if (root && root->isNode()) setRootNode(*root->asNode());
}
