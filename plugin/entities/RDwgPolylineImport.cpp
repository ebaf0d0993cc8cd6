// All kinds of polylines arrive as one.
#include "host/entities/RShapeEntities.h"
#include "kit/database/OdDbPolyline.h"
#include "plugin/entities/RDwgEntityImporter.h"

namespace {

void importPolyline(RDwgImporter& importer, const OdDbPolyline& line) {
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
  rdwgAddEntity<RPolylineEntity>(importer, line, data);
}

}  // namespace

RDwgEntityImportList rdwgPolylineImports() {
  return {rdwgEntityImport<OdDbPolyline, importPolyline>()};
}
