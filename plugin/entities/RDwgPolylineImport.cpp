// All kinds of polylines arrive as one.
#include "host/entities/RShapeEntities.h"
#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbPolyline.h"
#include "plugin/entities/RDwgEntityImporter.h"

namespace {

struct RDwgPolylineImporter {
  static void import(RDwgImporter& importer, const OdDbPolyline& line) {
    RPolylineData data;
    data.setClosed(line.isClosed());
    data.setPolylineGen(line.hasPlinegen());
    // Bulges belong to the polyline's own plane, which then is seen from behind.
    const double turn = RDwgServices::isExtrusionDirectionInverted(line) ? -1 : 1;
    const bool bulges = line.hasBulges();
    const int count = line.numVerts();
    data.reserve(count);
    for (int i = 0; i < count; ++i) {
      double start, end;
      line.getWidthsAt(i, start, end);
      data.appendVertex(importer.toRVector(line.getPointAt(i)),
                        bulges ? turn * line.getBulgeAt(i) : 0, std::max(start, 0.0),
                        std::max(end, 0.0));
    }
    rdwgAddEntity<RPolylineEntity>(importer, line, std::move(data));
  }
};

struct RDwgPolyline2dImporter {
  static void import(RDwgImporter& importer, const OdDb2dPolyline& line) {
    RPolylineData data;
    data.setClosed(line.isClosed());
    data.setPolylineGen(line.hasPlinegen());
    const double turn = RDwgServices::isExtrusionDirectionInverted(line) ? -1 : 1;
    line.forEachVertex<OdDb2dVertex>([&](const OdDb2dVertex& v) {
      if (line.isSplineFit() && v.isControlPoint()) return;
      data.appendVertex(importer.toRVector(line.vertexPosition(v)), turn * v.bulge(),
                        std::max(v.startWidth(), 0.0), std::max(v.endWidth(), 0.0));
    });
    rdwgAddEntity<RPolylineEntity>(importer, line, std::move(data));
  }
};

struct RDwgPolyline3dImporter {
  static void import(RDwgImporter& importer, const OdDb3dPolyline& line) {
    RPolylineData data;
    data.setClosed(line.isClosed());
    line.forEachVertex<OdDb3dPolylineVertex>([&](const OdDb3dPolylineVertex& v) {
      if (!line.isSplineFit() || !v.isControlPoint())
        data.appendVertex(importer.toRVector(v.position()));
    });
    rdwgAddEntity<RPolylineEntity>(importer, line, std::move(data));
  }
};

// Its vertices; the faces between them have no place in a polyline.
struct RDwgPolyFaceMeshImporter {
  static void import(RDwgImporter& importer, const OdDbPolyFaceMesh& mesh) {
    RPolylineData data;
    mesh.forEachVertex<OdDbPolyFaceMeshVertex>([&](const OdDbPolyFaceMeshVertex& v) {
      data.appendVertex(importer.toRVector(v.position()));
    });
    rdwgAddEntity<RPolylineEntity>(importer, mesh, std::move(data));
  }
};

// The lines of its grid, in both directions.
struct RDwgPolygonMeshImporter {
  static void import(RDwgImporter& importer, const OdDbPolygonMesh& mesh) {
    std::vector<RVector> points;
    mesh.forEachVertex<OdDbVertex>([&](const OdDbVertex& v) {
      if (!mesh.isSplineFit() || !v.isControlPoint()) points.push_back(importer.toRVector(v.position()));
    });
    const int m = mesh.isSplineFit() ? mesh.mDensity : mesh.mSize, n = mesh.isSplineFit() ? mesh.nDensity : mesh.nSize;
    if (m < 1 || int64_t(m) * n != int64_t(points.size())) throw OdError(eDegenerateGeometry);
    const auto addLine = [&](int first, int step, int count, bool closed) {
      RPolylineData data;
      data.setClosed(closed);
      for (int i = 0; i < count; ++i) data.appendVertex(points[size_t(first + i * step)]);
      if (count > 1) rdwgAddEntity<RPolylineEntity>(importer, mesh, std::move(data));
    };
    for (int i = 0; i < m; ++i) addLine(i * n, 1, n, mesh.isNClosed());
    for (int j = 0; j < n; ++j) addLine(j, n, m, mesh.isClosed());
  }
};

}  // namespace

RDwgEntityImportList rdwgPolylineImports() {
  return {rdwgEntityImport<OdDbPolyline, RDwgPolylineImporter>(),
          rdwgEntityImport<OdDb2dPolyline, RDwgPolyline2dImporter>(),
          rdwgEntityImport<OdDb3dPolyline, RDwgPolyline3dImporter>(),
          rdwgEntityImport<OdDbPolygonMesh, RDwgPolygonMeshImporter>(),
          rdwgEntityImport<OdDbPolyFaceMesh, RDwgPolyFaceMeshImporter>()};
}
