// The attachments that lead to an element of a reference.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgReferenceAttachPathLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgReferenceAttachPathLinkage, OdDgAttributeLinkage, 0x56F1)
  uint32_t pathWord1 = 0, pathWord2 = 1;
  // Places beyond the end hold 0 and can't be changed.
  size_t getPathLength() const { return path_.size(); }
  uint64_t getPathEntry(size_t index) const { return path_.getAt(index); }
  void setPathEntry(uint64_t id, size_t index) { path_.setAt(index, id); }
  void removePathEntry(size_t index) { path_.removeAt(index); }
  void appendPathEntry(uint64_t id) { path_.push_back(id); }
  const std::vector<uint64_t>& path() const { return path_; }
  void fields(OdDgFiler& f) override;
  void references(OdDgReferenceVisitor& v) override;

 private:
  OdDgValueList<uint64_t> path_;
};
