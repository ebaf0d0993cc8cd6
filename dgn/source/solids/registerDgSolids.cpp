#include "dgn/source/solids/OdDgBSplineData.h"
#include "dgn/source/solids/OdDgBSplineSurface.h"
#include "dgn/source/solids/OdDgCone.h"
#include "dgn/source/solids/OdDgSurface.h"

void registerDgSolids() {
  OdRxClass::add<OdDgBSplinePoles>("OdDgBSplinePoles");
  registerDgElement<OdDgBSplinePoles2d>("OdDgBSplinePoles2d");
  registerDgElement<OdDgBSplinePoles3d>("OdDgBSplinePoles3d");
  registerDgElement<OdDgBSplineKnots>("OdDgBSplineKnots");
  registerDgElement<OdDgBSplineWeights>("OdDgBSplineWeights");
  registerDgElement<OdDgBSplineBoundary>("OdDgBSplineBoundary");
  OdRxClass::add<OdDgSurfaceOrSolid>("OdDgSurfaceOrSolid");
  registerDgElement<OdDgSurface>("OdDgSurface");
  registerDgElement<OdDgSolid>("OdDgSolid");
  registerDgElement<OdDgCone>("OdDgCone");
  registerDgElement<OdDgBSplineSurface>("OdDgBSplineSurface");
}
