/*
 * Registers the classes of surfaces, solids, cones, B-spline surfaces and meshes, each under its
 * C++ name.
 */
#include "dgn/source/solids/OdDgBSplineSurface.h"
#include "dgn/source/solids/OdDgCone.h"
#include "dgn/source/solids/OdDgMesh.h"
#include "dgn/source/solids/OdDgSurface.h"

void registerDgSolids() {
  // A class added here needs the call of its kind: registerDgElement, registerDgAbstractElement or
  // plain registerClass.
  OdRxClass::registerClass<OdDgSurfaceOrSolid>("OdDgSurfaceOrSolid");
  registerDgElement<OdDgSurface>("OdDgSurface");
  registerDgElement<OdDgSolid>("OdDgSolid");
  registerDgElement<OdDgCone>("OdDgCone");
  registerDgElement<OdDgBSplineSurface>("OdDgBSplineSurface");
  // The one class here that is registered as an abstract element. Of the meshes below, those for
  // rows, lists and grids go through registerClass.
  registerDgAbstractElement<OdDgMesh>("OdDgMesh");
  OdRxClass::registerClass<OdDgMeshOfRows>("OdDgMeshOfRows");
  OdRxClass::registerClass<OdDgMeshList>("OdDgMeshList");
  OdRxClass::registerClass<OdDgMeshGrid>("OdDgMeshGrid");
  registerDgElement<OdDgMeshFaceLoops>("OdDgMeshFaceLoops");
  registerDgElement<OdDgMeshPointCloud>("OdDgMeshPointCloud");
  registerDgElement<OdDgMeshTriangleList>("OdDgMeshTriangleList");
  registerDgElement<OdDgMeshQuadList>("OdDgMeshQuadList");
  registerDgElement<OdDgMeshTriangleGrid>("OdDgMeshTriangleGrid");
  registerDgElement<OdDgMeshQuadGrid>("OdDgMeshQuadGrid");
}
