// What a level mask keeps of its levels.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

// What a mask says about names; what it doesn't tell, its level bits do.
class OdDgLevelIndexBitsLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgLevelIndexBitsLinkage, OdDgAttributeLinkage, 0x5710)
  enum State { kNotStored = 0, kVisible = 1, kHidden = 2 };
  State get(uint32_t index) const;  // from 1
  void set(uint32_t index, bool visible);
  void grow(uint32_t count);
  uint32_t getCount() const { return entryCount_; }
  void fields(OdDgFiler& f) override;

 private:
  uint16_t format1_ = 1, format2_ = 2;
  uint32_t format3_ = 2, entryCount_ = 0;
  std::vector<uint16_t> bits_;  // eight entries each, two bits an entry
};
