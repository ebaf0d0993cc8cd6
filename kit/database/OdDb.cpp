#include "kit/database/OdDb.h"

#include <algorithm>
#include <iterator>

static constexpr int kWeights[] = {0,  5,  9,  13, 15, 18,  20,  25,  30,  35,  40,  50,
                                   53, 60, 70, 80, 90, 100, 106, 120, 140, 158, 200, 211};

int OdDb::lineWeightIndex(int w) {
  if (w < 0) return 28 - w;  // 29 by layer, 30 by block, 31 default
  // A weight that isn't in the list becomes the next heavier one.
  return int(std::min(std::lower_bound(std::begin(kWeights), std::end(kWeights), w),
                      std::end(kWeights) - 1) -
             kWeights);
}

int OdDb::lineWeightAt(int index) {
  if (index >= 0 && index < int(std::size(kWeights))) return kWeights[index];
  return index == 30 ? kLnWtByBlock : index == 31 ? kLnWtByDefault : kLnWtByLayer;
}
