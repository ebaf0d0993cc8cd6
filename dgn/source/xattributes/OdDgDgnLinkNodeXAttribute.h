// One node of a tree of links. It names its parent and its children by their XAttribute ids; see
// OdDgLinkTree.h for the tree as a whole.
#pragma once

#include "dgn/source/xattributes/OdDgLinkNode.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

class OdDgDgnLinkNodeXAttribute : public OdDgXmlXAttribute {
  ODDG_XATTRIBUTE(OdDgDgnLinkNodeXAttribute, OdDgXmlXAttribute, 0x56F50000)
  ODDG_PLAIN(SharedLinkNode, LinkNode, node_)  // the children of a folder aren't stored here
  ODDG_PLAIN(uint32_t, ParentId, parentId_)
  bool isBranch() const { return node_ && node_->getType() == OdDgLinkNode::kFolder; }

  // Places beyond the end hold 0 and can't be changed.
  size_t getChildCount() const { return childIds_.size(); }
  uint32_t getChildId(size_t index) const { return childIds_.getAt(index); }
  void setChildId(size_t index, uint32_t id) { childIds_.setAt(index, id); }
  void addChildId(uint32_t id) { childIds_.push_back(id); }
  void removeChildId(size_t index) { childIds_.removeAt(index); }

  // False, and no change, for a document that tells of no node. Reading raises eInvalidInput then.
  bool setXmlString(const OdString& xml) override;
  void readData(OdByteReader payload, OdDgDatabase* database) override;
  // Nothing without a node. Of one that was read, the document changes only where the node has.
  void writeData(OdByteWriter& payload) override;

 private:
  OdDgXmlPropertyList describe() const;  // all that we know, as a document

  SharedLinkNode node_ = std::make_shared<OdDgUnknownLinkNode>();
  uint32_t parentId_ = 0;
  OdDgValueList<uint32_t> childIds_;
};
