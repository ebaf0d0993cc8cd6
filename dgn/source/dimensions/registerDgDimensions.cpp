/*
 * Registers the dimension base class before its listed kinds, then attaches one export extension
 * object to the base after registering that extension's class.
 */
#include "dgn/source/dimensions/OdDgDimensionExportPE.h"

void registerDgDimensions() {
  registerDgDimOptions();
  registerDgAbstractElement<OdDgDimension>("OdDgDimension");
#define KIND(Name, number) registerDgElement<OdDgDim##Name>("OdDgDim" #Name);
#include "dgn/source/dimensions/OdDgDimensionKinds.def"
#undef KIND
  OdRxClass::registerClass<OdDgDimensionExportPE>("OdDgDimensionExportPE");
  OdDgDimension::rxClass()->addX(OdDgDimensionExportPE::rxClass(), odNew<OdDgDimensionExportPE>());
}
