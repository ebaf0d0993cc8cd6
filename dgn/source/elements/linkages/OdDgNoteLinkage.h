// Marks the text of a note.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

// Offers callers no values: the five private words are written as they were read, or as set here.
class OdDgNoteLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgNoteLinkage, OdDgAttributeLinkage, 0x562E)
  void fields(OdDgFiler& f) override;

 private:
  uint32_t carried_[5] = {0, 0x0020F1A8, 0x501EDA79, 0x001EEC30, 0};
};
