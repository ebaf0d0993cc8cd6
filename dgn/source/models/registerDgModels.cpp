#include "dgn/source/models/OdDgDisplayArray.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/models/OdDgSheetModel.h"

// Models come out of the model index, never out of a list of elements.
void registerDgModels() {
  OdRxClass::registerClass<OdDgModel>("OdDgModel");
  OdRxClass::registerClass<OdDgSheetModel>("OdDgSheetModel");
  OdRxClass::registerClass<OdDgModelSheetPE>("OdDgModelSheetPE");
  OdRxClass::registerClass<OdDgModelTable>("OdDgModelTable");
  registerDgElement<OdDgModelSheetDraw>("OdDgModelSheetDraw");
  OdRxClass::registerClass<OdDgModelLinkReactor>("OdDgModelLinkReactor");
  OdRxClass::registerClass<OdDgDisplayOrderPE>("OdDgDisplayOrderPE");
}
