// Filled corners and faces.
#include "host/entities/RShapeEntities.h"
#include "kit/database/OdDbMPolygon.h"
#include "kit/database/OdDbSolid.h"
#include "plugin/entities/RDwgEntityImporter.h"

namespace {

// The last two corners are compared with a tolerance, so small differences from rounding still
// make a triangle: (0, 0), (4, 0), (0, 3), (0, 3) gives one with three points.
struct RDwgSolidImporter {
  static void import(RDwgImporter& importer, const OdDbSolid& solid) {
    RVector p[4];
    for (int i = 0; i < 4; ++i) p[i] = importer.toRVector(solid.getPointAt(i));
    // Triangles repeat their last corner.
    rdwgAddEntity<RSolidEntity>(
        importer, solid,
        p[2].equalsFuzzy(p[3]) ? RSolidData(p[0], p[1], p[2]) : RSolidData(p[0], p[1], p[2], p[3]));
  }
};

// Keeps four points even where the last two are the same, unlike a solid.
struct RDwgTraceImporter {
  static void import(RDwgImporter& importer, const OdDbTrace& trace) {
    const auto p = [&](int i) { return importer.toRVector(trace.getPointAt(i)); };
    rdwgAddEntity<RTraceEntity>(importer, trace, RTraceData(p(0), p(1), p(2), p(3)));
  }
};

struct RDwgFaceImporter {
  static void import(RDwgImporter& importer, const OdDbFace& face) {
    const auto p = [&](int i) { return importer.toRVector(face.getVertexAt(i)); };
    rdwgAddEntity<RFaceEntity>(importer, face, RFaceData(p(0), p(1), p(2), p(3)));
  }
};

// The fill, and the outline in its own colour above it.
struct RDwgMPolygonImporter {
  static void import(RDwgImporter& importer, const OdDbMPolygon& polygon) {
    std::vector<OdDbEntityPtr> pieces;
    // The pieces belong to this vector and last until the end of the method. Each goes back
    // through importEntity() and is handled by its own type.
    polygon.explode(pieces);
    for (const OdDbEntityPtr& piece : pieces) importer.importEntity(*piece);
  }
};

}  // namespace

// Ties each class of the drawing to the struct whose import() takes it. A new kind needs its line
// here as well as its struct.
RDwgEntityImportList rdwgAreaImports() {
  return {rdwgEntityImport<OdDbSolid, RDwgSolidImporter>(),
          rdwgEntityImport<OdDbTrace, RDwgTraceImporter>(),
          rdwgEntityImport<OdDbFace, RDwgFaceImporter>(),
          rdwgEntityImport<OdDbMPolygon, RDwgMPolygonImporter>()};
}
