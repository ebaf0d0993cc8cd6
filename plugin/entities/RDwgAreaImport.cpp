// Filled corners, faces and hatches.
#include "host/entities/RHatchEntity.h"
#include "host/entities/RShapeEntities.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbSolid.h"
#include "plugin/entities/RDwgEntityImporter.h"

namespace {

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

QSharedPointer<RShape> toShape(const OdDbHatch::Edge& edge) {
  const RVector start = RDwgServices::toRVector(edge.start),
                end = RDwgServices::toRVector(edge.end);
  const bool reversed = !edge.counterClockwise;
  // The angles of clockwise arcs grow clockwise.
  const auto angle = [&](double a) { return reversed ? RMath::getNormalizedAngle(-a) : a; };
  switch (edge.type) {
    case OdDbHatch::Edge::kLine:
      return QSharedPointer<RLine>::create(start, end);
    case OdDbHatch::Edge::kCircArc:
      return QSharedPointer<RArc>::create(start, edge.radius, angle(edge.startAngle),
                                          angle(edge.endAngle), reversed);
    case OdDbHatch::Edge::kEllipArc:
      return QSharedPointer<REllipse>::create(start, end, edge.radius, angle(edge.startAngle),
                                              angle(edge.endAngle), reversed);
    case OdDbHatch::Edge::kSpline:
      break;
  }
  const OdGeCurve2dPtr curve = edge.curve();
  const auto& nurb = static_cast<const OdGeNurbCurve2d&>(*curve);
  const auto spline = QSharedPointer<RSpline>::create();
  if (!RDwgServices::initSpline(*spline, nurb.in3d(), true)) throw OdError(eDegenerateGeometry);
  return spline;
}

struct RDwgHatchImporter {
  static void import(RDwgImporter& importer, const OdDbHatch& hatch) {
    if (hatch.isGradient()) return importer.noteDropped("HATCH with gradient NOT imported");
    QString pattern = importer.text(hatch.patternName()).toUpper();
    double angle = hatch.patternAngle(), scale = hatch.patternScale();
    if (importer.getVersion2Compatibility())
      importer.dxfServices().fixVersion2HatchData(pattern, angle, scale, hatch.isSolidFill());
    RHatchData data(&importer.getDocument());
    data.setSolid(hatch.isSolidFill());
    data.setPatternName(pattern);
    data.setAngle(angle);
    data.setScale(scale);
    data.setOriginPoint(RDwgServices::toRVector(hatch.originPoint()));

    for (int i = 0; i < hatch.numLoops(); ++i) {
      const OdDbHatch::Loop& loop = hatch.getLoopAt(i);
      data.newLoop();
      if (loop.isPolyline()) {
        RPolyline border;
        border.setClosed(true);
        for (const auto& v : loop.vertices)
          border.appendVertex(RDwgServices::toRVector(v.point), v.bulge);
        for (const QSharedPointer<RShape>& segment : border.getExploded())
          data.addBoundary(segment);
      } else {
        for (const auto& edge : loop.edges) data.addBoundary(toShape(edge));
      }
    }
    const char* problem = !data.order()          ? "loops not closed"
                          : !data.getLoopCount() ? "no loops"
                                                 : nullptr;
    if (problem) return importer.noteDropped(QString("hatch not imported: ") + problem);

    if (!importer.isQuillex()) {
      RPattern lines;
      for (const OdHatchPatternLine& from : hatch.patternLines()) {
        RPatternLine line;
        line.angle = from.angle;
        line.basePoint = RDwgServices::toRVector(from.basePoint);
        line.offset = RDwgServices::toRVector(from.offset);
        for (double dash : from.dashes) line.dashes.append(dash);
        lines.addPatternLine(line);
      }
      lines.scale(scale);
      lines.rotate(angle);
      data.setPattern(lines);
    }
    if (RDwgServices::isExtrusionDirectionInverted(hatch)) data.mirror(RLine(0, 0, 0, 1));
    rdwgAddEntity<RHatchEntity>(importer, hatch, std::move(data));
  }
};

}  // namespace

RDwgEntityImportList rdwgAreaImports() {
  return {rdwgEntityImport<OdDbSolid, RDwgSolidImporter>(),
          rdwgEntityImport<OdDbTrace, RDwgTraceImporter>(),
          rdwgEntityImport<OdDbFace, RDwgFaceImporter>(),
          rdwgEntityImport<OdDbHatch, RDwgHatchImporter>()};
}
