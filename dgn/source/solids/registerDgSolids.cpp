#include "dgn/source/solids/OdDgBSplineData.h"
#include "dgn/source/solids/OdDgBSplineSurface.h"
#include "dgn/source/solids/OdDgCone.h"
#include "dgn/source/solids/OdDgMesh.h"
#include "dgn/source/solids/OdDgSurface.h"
#include "dgn/source/tables/OdDgMatrix.h"

void registerDgSolids() {
  OdRxClass::registerClass<OdDgBSplinePoles>("OdDgBSplinePoles");
  registerDgElement<OdDgBSplinePoles2d>("OdDgBSplinePoles2d");
  registerDgElement<OdDgBSplinePoles3d>("OdDgBSplinePoles3d");
  registerDgElement<OdDgBSplineKnots>("OdDgBSplineKnots");
  registerDgElement<OdDgBSplineWeights>("OdDgBSplineWeights");
  registerDgElement<OdDgBSplineBoundary>("OdDgBSplineBoundary");
  OdRxClass::registerClass<OdDgSurfaceOrSolid>("OdDgSurfaceOrSolid");
  registerDgElement<OdDgSurface>("OdDgSurface");
  registerDgElement<OdDgSolid>("OdDgSolid");
  registerDgElement<OdDgCone>("OdDgCone");
  registerDgElement<OdDgBSplineSurface>("OdDgBSplineSurface");
  registerDgElement<OdDgMatrixHeader>("OdDgMatrixHeader");
  registerDgElement<OdDgMatrixIntegerData>("OdDgMatrixIntegerData");
  registerDgElement<OdDgMatrixDoubleData>("OdDgMatrixDoubleData");
  OdRxClass::registerClass<OdDgMesh>("OdDgMesh");
  OdRxClass::registerClass<OdDgMeshOfRows>("OdDgMeshOfRows");
  registerDgElement<OdDgMeshFaceLoops>("OdDgMeshFaceLoops");
  registerDgElement<OdDgMeshPointCloud>("OdDgMeshPointCloud");
  registerDgElement<OdDgMeshTriangleList>("OdDgMeshTriangleList");
  registerDgElement<OdDgMeshQuadList>("OdDgMeshQuadList");
  registerDgElement<OdDgMeshTriangleGrid>("OdDgMeshTriangleGrid");
  registerDgElement<OdDgMeshQuadGrid>("OdDgMeshQuadGrid");
}
