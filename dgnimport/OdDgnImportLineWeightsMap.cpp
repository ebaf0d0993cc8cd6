/*
 * Holds a table from the 32 weights of designs to line weights of drawings, filled with defaults
 * that can be changed one by one or copied from another map.
 */
#include "dgnimport/OdDgnImportLineWeightsMap.h"

#include <algorithm>

#include "dgn/source/DgDefsInternal.h"
#include "kit/database/OdDb.h"

namespace TD_DGN_IMPORT {

ODRX_DEFINE(OdDgnImportLineWeightsMap)

static constexpr short kDefaults[32] = {0,   13,  30,  40,  53,  70,  80,  100, 106, 120, 140,
                                        158, 158, 158, 200, 211, 211, 211, 211, 211, 211, 211,
                                        211, 211, 211, 211, 211, 211, 211, 211, 211, 211};

int OdDgnImportLineWeightsMap::getLineWeightAt(uint32_t weight) const {
  return weight < 32            ? lineWeights_[weight]
         : weight == kDgByLevel ? OdDb::kLnWtByLayer
         : weight == kDgByCell  ? OdDb::kLnWtByBlock
                                : 0;
}

OdResult OdDgnImportLineWeightsMap::setLineWeightAt(uint32_t weight, int lineWeight) {
  // A value counts only if it survives the way to its index and back: 13 does, 14 comes back as
  // another one. The test for 0 keeps out the negative values for by layer and by block.
  const bool isLineWeight =
      lineWeight >= 0 && OdDb::lineWeightAt(OdDb::lineWeightIndex(lineWeight)) == lineWeight;
  if (weight > 31 || !isLineWeight) return eInvalidIndex;
  lineWeights_[weight] = short(lineWeight);
  return eOk;
}

void OdDgnImportLineWeightsMap::copyEntries(const OdDgnImportLineWeightsMap& other) {
  std::copy(std::begin(other.lineWeights_), std::end(other.lineWeights_), lineWeights_);
}

void OdDgnImportLineWeightsMap::restoreDefaults() {
  std::copy(std::begin(kDefaults), std::end(kDefaults), lineWeights_);
}

}  // namespace TD_DGN_IMPORT
