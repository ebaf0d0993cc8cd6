/*
 * Stores two words, a count and that many element ids of 8 bytes, and shows each id to a visitor
 * as an element.
 */
#include "dgn/source/elements/linkages/OdDgReferenceAttachPathLinkage.h"

#include "dgn/source/elements/OdDgReferenceVisitor.h"

ODRX_DEFINE(OdDgReferenceAttachPathLinkage)

void OdDgReferenceAttachPathLinkage::fields(OdDgFiler& f) {
  f.u32(pathWord1);
  f.u32(pathWord2);
  uint64_t count = path_.size();
  f.u32(count);
  f.list(path_, count, 8, [&f](uint64_t& id) { f.u64(id); });
}

void OdDgReferenceAttachPathLinkage::references(OdDgReferenceVisitor& v) {
  for (uint64_t& id : path_) v.element(id);
}
