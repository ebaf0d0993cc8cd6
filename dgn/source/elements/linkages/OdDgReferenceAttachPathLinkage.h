// The attachments that lead to an element of a reference.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgReferenceAttachPathLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgReferenceAttachPathLinkage, OdDgAttributeLinkage, 0x56F1)
  uint32_t pathWord1 = 0, pathWord2 = 1;
  OdDgValueList<uint64_t> path;
  void fields(OdDgFiler& f) override;
  void references(OdDgReferenceVisitor& v) override;
};
