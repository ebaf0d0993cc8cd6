#include "dgn/source/solids/OdDgBSplineData.h"

void registerDgSolids() {
  OdRxClass::add<OdDgBSplinePoles>("OdDgBSplinePoles");
  registerDgElement<OdDgBSplinePoles2d>("OdDgBSplinePoles2d");
  registerDgElement<OdDgBSplinePoles3d>("OdDgBSplinePoles3d");
  registerDgElement<OdDgBSplineKnots>("OdDgBSplineKnots");
  registerDgElement<OdDgBSplineWeights>("OdDgBSplineWeights");
  registerDgElement<OdDgBSplineBoundary>("OdDgBSplineBoundary");
}
