// Finds elements again in data where their chain is broken.
#pragma once

#include "kit/runtime/OdBytes.h"

class IsffElementSearch {
 public:
  explicit IsffElementSearch(OdByteReader bytes) : bytes_(bytes) {}
  // Of an element that has a range, which is none, and attribute data within its length; else 0.
  uint64_t soundLength(uint64_t at) const;
  // The first place from there on where several sound elements follow each other; else the end.
  uint64_t from(uint64_t start);

 private:
  OdByteReader bytes_;
  // Each list that ends at a place asks for the same.
  uint64_t start_ = UINT64_MAX, found_ = 0;
};
