// Finds the elements that belong to no model by their type and name, whatever the letters' case.
#pragma once

#include <map>
#include <vector>

#include "dgn/source/elements/OdDgElementId.h"

class OdDgNameIndex {
 public:
  // The first one that isn't erased, of one class if that is given. The list may have grown since
  // the last call; after any other change the index has to forget.
  OdDgElementId find(const std::vector<OdDgElementId>& list, int type, const OdString& name,
                     const OdRxClass* of);
  void forget() { *this = {}; }

 private:
  std::map<std::pair<int, OdString>, std::vector<OdDgElementId>> named_;
  size_t entered_ = 0;
};
