// The writers of plain geometry.
#include <QDebug>
#include <algorithm>
#include <cmath>

#include "export/RDwgExporter.h"
#include "host/entities/RShapeEntities.h"
#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/database/OdDbSolid.h"
#include "kit/database/OdDbSpline.h"
#include "plugin/services/RDwgServices.h"

namespace {

constexpr int kCorners = 4;

// The last one is repeated where there are fewer.
OdGePoint3d cornerOf(const RPolyline& corners, int index) {
  // A triangle's index 3 gives min(3, 2) = 2, so its third corner also serves as the fourth. The
  // outline must have at least one vertex.
  return RDwgServices::toOdGePoint3d(
      corners.getVertexAt(std::min(index, corners.countVertices() - 1)));
}

// Filled areas are flat, but may be tilted.
void setCorners(OdDbSolid& area, const RPolyline& corners) {
  constexpr double kLevel = 1e-6;
  OdGePoint3d p[kCorners];
  for (int i = 0; i < kCorners; ++i) p[i] = cornerOf(corners, i);
  // The corners run in zigzag, so 1 to 2 and 0 to 3 are the diagonals, and their cross product is
  // the normal. For (0,0), (1,0), (0,1), (1,1) these are (-1,1) and (1,1), which gives z = -2. In
  // a triangle, where 3 equals 2, two sides are crossed instead.
  OdGeVector3d normal = (p[2] - p[1]).cross(p[3] - p[0]);
  // Corners on one line have no normal and leave the area's own in place, as does a level area,
  // where x and y are about 0. A tilted normal that points down is turned up, so the order of the
  // corners doesn't decide its side.
  if (normal.normalizeSafe() && std::hypot(normal.x, normal.y) > kLevel)
    area.setNormal(normal.z < 0 ? -normal : normal);
  for (int i = 0; i < kCorners; ++i) area.setPointAt(i, p[i]);
}

// Serves XLines and rays alike, as their data offer the same calls. The fixed angle goes into a
// custom property, and only if the export is set to write those.
template <class Entity>
void setUnbounded(OdDbUnboundedLine& line, Entity& entity, bool withProperties) {
  line.setBasePoint(RDwgServices::toOdGePoint3d(entity.getData().getBasePoint()));
  line.setUnitDir(RDwgServices::toOdGeVector3d(entity.getData().getDirectionVector()));
  if (withProperties)
    entity.setCustomProperty("KELMO", "fixedAngle", entity.getData().isFixedAngle());
}

}  // namespace

OdDbEntityPtr RDwgExporter::exportPointEntity(OdDbBlockTableRecord& block, RPointEntity& entity) {
  auto point = newEntity<OdDbPoint>(block, entity);
  point->setPosition(RDwgServices::toOdGePoint3d(entity.getData().getPosition()));
  return point;
}

OdDbEntityPtr RDwgExporter::exportLineEntity(OdDbBlockTableRecord& block, RLineEntity& entity) {
  auto line = newEntity<OdDbLine>(block, entity);
  RDwgServices::initOdLine(*line, entity.getData().getLine());
  return line;
}

OdDbEntityPtr RDwgExporter::exportXLineEntity(OdDbBlockTableRecord& block, RXLineEntity& entity) {
  auto line = newEntity<OdDbXline>(block, entity);
  setUnbounded(*line, entity, settings_.customProperties);
  return line;
}

OdDbEntityPtr RDwgExporter::exportRayEntity(OdDbBlockTableRecord& block, RRayEntity& entity) {
  auto ray = newEntity<OdDbRay>(block, entity);
  setUnbounded(*ray, entity, settings_.customProperties);
  return ray;
}

OdDbEntityPtr RDwgExporter::exportArcEntity(OdDbBlockTableRecord& block, RArcEntity& entity) {
  auto arc = newEntity<OdDbArc>(block, entity);
  RDwgServices::initOdArc(*arc, entity.getData().getArc());
  return arc;
}

OdDbEntityPtr RDwgExporter::exportCircleEntity(OdDbBlockTableRecord& block, RCircleEntity& entity) {
  auto circle = newEntity<OdDbCircle>(block, entity);
  RDwgServices::initOdCircle(*circle, entity.getData().getCircle());
  return circle;
}

OdDbEntityPtr RDwgExporter::exportEllipseEntity(OdDbBlockTableRecord& block,
                                                REllipseEntity& entity) {
  auto ellipse = newEntity<OdDbEllipse>(block, entity);
  RDwgServices::initOdEllipse(*ellipse, entity.getData().getEllipse());
  return ellipse;
}

OdDbEntityPtr RDwgExporter::exportSolidEntity(OdDbBlockTableRecord& block, RSolidEntity& entity) {
  auto solid = newEntity<OdDbSolid>(block, entity);
  setCorners(*solid, entity.getData());
  return solid;
}

OdDbEntityPtr RDwgExporter::exportTraceEntity(OdDbBlockTableRecord& block, RTraceEntity& entity) {
  auto trace = newEntity<OdDbTrace>(block, entity);
  setCorners(*trace, entity.getData());
  return trace;
}

OdDbEntityPtr RDwgExporter::exportFaceEntity(OdDbBlockTableRecord& block, RFaceEntity& entity) {
  auto face = newEntity<OdDbFace>(block, entity);
  // Each corner keeps its own height, so unlike in setCorners no common normal is needed.
  for (int i = 0; i < kCorners; ++i) face->setVertexAt(i, cornerOf(entity.getData(), i));
  return face;
}

OdDbEntityPtr RDwgExporter::exportPolylineEntity(OdDbBlockTableRecord& block,
                                                 RPolylineEntity& entity) {
  const RPolylineData& data = entity.getData();
  // The first vertex gives the height that the others are measured against and that a flat
  // polyline gets as its elevation.
  const double height = data.getVertexAt(0).z;
  bool flat = true;
  for (int i = 1; i < data.countVertices(); ++i)
    flat = flat && std::fabs(data.getVertexAt(i).z - height) < KV::PointTolerance;

  // Only polylines without arcs and widths can climb.
  if (!flat && !data.hasArcSegments() && !data.hasWidths()) {
    // Heights 0, 0, 5 without arcs and widths come here, and each vertex keeps its z. With a
    // single arc segment the same polyline is written below and lies at height 0 throughout.
    auto polyline = newEntity<OdDb3dPolyline>(block, entity);
    for (int i = 0; i < data.countVertices(); ++i) {
      OdSmartPtr<OdDb3dPolylineVertex> vertex = odNew<OdDb3dPolylineVertex>();
      vertex->setPosition(RDwgServices::toOdGePoint3d(data.getVertexAt(i)));
      polyline->appendVertex(vertex);
    }
    polyline->setClosed(data.isClosed());
    return polyline;
  }
  auto polyline = newEntity<OdDbPolyline>(block, entity);
  polyline->reserveVertices(data.countVertices());
  for (int i = 0; i < data.countVertices(); ++i) {
    // A bulge that counts as straight is written as exactly 0, so that a rounding remainder
    // doesn't make a line a very flat arc.
    const double bulge = data.getBulgeAt(i);
    polyline->addVertexAt(i, RDwgServices::toOdGePoint2d(data.getVertexAt(i)),
                          RPolyline::isStraight(bulge) ? 0 : bulge, data.getStartWidthAt(i),
                          data.getEndWidthAt(i));
  }
  if (data.countVertices() > 0) polyline->setElevation(height);
  polyline->setClosed(data.isClosed());
  polyline->setPlinegen(data.getPolylineGen());
  return polyline;
}

OdDbEntityPtr RDwgExporter::exportSplineEntity(OdDbBlockTableRecord& block, RSplineEntity& entity) {
  const RSpline& shape = entity.getData();
  // Checked before newEntity, so that no entity is begun for a spline that can't be written; the
  // caller gets null.
  if (!shape.isValid()) {
    qWarning() << "RDwgExporter::exportSplineEntity: invalid spline";
    return nullptr;
  }
  auto spline = newEntity<OdDbSpline>(block, entity);
  const QList<RVector> fitPoints = shape.getFitPoints();
  if (fitPoints.isEmpty()) {
    RDwgServices::initOdSpline(*spline, shape);
    return spline;
  }
  OdDbSpline::FitData fit;
  fit.points = RDwgServices::toOdGePoint3dArray(fitPoints);
  // A closed curve has to come back to where it began: points A, B, C become A, B, C, A.
  if (shape.isPeriodic()) fit.points.append(fit.points.first());
  fit.degree = shape.getDegree();
  // A zero vector stands for a tangent that isn't given, whether the host's is invalid or has no
  // length.
  const auto tangent = [](const RVector& v) {
    return v.isValid() && !v.isZero() ? RDwgServices::toOdGeVector3d(v) : OdGeVector3d();
  };
  fit.startTangent = tangent(shape.getTangentAtStart());
  fit.endTangent = tangent(shape.getTangentAtEnd());
  // Only equal tangents say that the curve goes on smoothly where it ends.
  if (shape.isPeriodic() &&
      (fit.startTangent == OdGeVector3d() || fit.startTangent != fit.endTangent)) {
    // Both ends get the direction that the curve has at its first parameter. This replaces a start
    // of (1,0,0) with an end of (0,1,0), and also two missing tangents; equal ones that aren't
    // zero are kept.
    fit.startTangent = tangent(shape.getDerivativeAt(shape.getTMin()).getUnitVector());
    fit.endTangent = fit.startTangent;
  }
  spline->setFitData(fit);
  return spline;
}
