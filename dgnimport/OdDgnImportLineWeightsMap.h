// Which line weight of drawings, in hundredths of a millimetre, stands for each weight of designs.
#pragma once

#include "kit/runtime/OdRxObject.h"

namespace TD_DGN_IMPORT {

class OdDgnImportLineWeightsMap : public OdRxObject {
  ODRX_DECLARE(OdDgnImportLineWeightsMap, OdRxObject)
  OdDgnImportLineWeightsMap() { restoreDefaults(); }

  // Weights by level and by cell become by layer and by block; what is no weight becomes 0.
  int getLineWeightAt(uint32_t dgnWeight) const;
  // eInvalidIndex for a weight above 31, or a line weight that drawings don't have.
  OdResult setLineWeightAt(uint32_t dgnWeight, int lineWeight);
  void copyEntries(const OdDgnImportLineWeightsMap& other);
  void restoreDefaults();

 private:
  short lineWeights_[32];
};

}  // namespace TD_DGN_IMPORT
