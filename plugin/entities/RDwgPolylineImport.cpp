// All kinds of polylines arrive as one.
#include "host/entities/RShapeEntities.h"
#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbPolyline.h"
#include "plugin/entities/RDwgMeshLines.h"

namespace {

// Seen from above, the arcs of a tilted plane are no arcs: they arrive as short straight pieces.
// False for a polyline without such arcs.
bool importTiltedArcs(RDwgImporter& importer, const OdDbPolyline& line, const OdDbEntity& source) {
  // Straight segments stay straight from above, so a tilted polyline without bulges can go the
  // normal way. When this returns false nothing has been added, and the caller must import the
  // line itself.
  if (!rdwgIsTilted(line) || !line.hasBulges() || line.numVerts() < 2) return false;
  OdGePoint3dArray points;
  line.getGeCurve()->samplePoints(0, points);
  // Sampling may miss the start by a rounding error. Closed lines are known by their equal ends,
  // so the last point is made exactly the first.
  if (line.isClosed()) points.last() = points.first();
  rdwgAddLines(importer, source, {points});
  return true;
}

struct RDwgPolylineImporter {
  static void import(RDwgImporter& importer, const OdDbPolyline& line) {
    // The pieces have been added by then; going on would add the line a second time.
    if (importTiltedArcs(importer, line, line)) return;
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
      // A bulge of 1 is a half circle counterclockwise; seen from behind it runs clockwise and
      // becomes -1. Negative widths are raised to 0.
      data.appendVertex(importer.toRVector(line.getPointAt(i)),
                        bulges ? turn * line.getBulgeAt(i) : 0, std::max(start, 0.0),
                        std::max(end, 0.0));
    }
    rdwgAddEntity<RPolylineEntity>(importer, line, std::move(data));
  }
};

struct RDwgPolyline2dImporter {
  static void import(RDwgImporter& importer, const OdDb2dPolyline& line) {
    // The tilt is tested first so that only tilted lines are converted. The original goes along as
    // the source, because the converted line is just a temporary carrier of the geometry.
    if (rdwgIsTilted(line) && importTiltedArcs(importer, *line.toPolyline(), line)) return;
    RPolylineData data;
    data.setClosed(line.isClosed());
    data.setPolylineGen(line.hasPlinegen());
    const double turn = RDwgServices::isExtrusionDirectionInverted(line) ? -1 : 1;
    line.forEachVertex<OdDb2dVertex>([&](const OdDb2dVertex& v) {
      // A spline-fit polyline holds its control points next to the vertices of the fitted curve.
      // Taking both would make the line jump between them.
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
      // The same rule as for flat polylines: control points of a fitted curve are left out.
      // Vertices of this kind have neither bulge nor width.
      if (!line.isSplineFit() || !v.isControlPoint())
        data.appendVertex(importer.toRVector(v.position()));
    });
    rdwgAddEntity<RPolylineEntity>(importer, line, std::move(data));
  }
};

struct RDwgPolyFaceMeshImporter {
  static void import(RDwgImporter& importer, const OdDbPolyFaceMesh& mesh) {
    const auto colors = rdwgColorsOf(mesh);
    // Parts exist only when faces have colours of their own. They are handed on one by one with
    // the mesh as their source, and the mesh then draws no lines itself, or its edges would appear
    // twice.
    for (const auto& part : colors) importer.importSubEntity(*part, mesh, true);
    if (colors.empty()) rdwgAddLines(importer, mesh, rdwgLinesOf(mesh));
  }
};

struct RDwgPolygonMeshImporter {
  static void import(RDwgImporter& importer, const OdDbPolygonMesh& mesh) {
    // A grid without lines ends in eDegenerateGeometry, which is not caught here but passes on to
    // the caller.
    rdwgAddLines(importer, mesh, rdwgLinesOf(mesh));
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
