// Lines, points, arcs and other simple curves.
#include "host/entities/RShapeEntities.h"
#include "host/shapes/RMath.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbSpline.h"
#include "plugin/RDwgOwnProperty.h"
#include "plugin/entities/RDwgEntityImporter.h"

namespace {

struct RDwgLineImporter {
  static void import(RDwgImporter& importer, const OdDbLine& line) {
    rdwgAddEntity<RLineEntity>(
        importer, line,
        RLineData(importer.toRVector(line.startPoint()), importer.toRVector(line.endPoint())));
  }
};

// Construction lines and rays, which may keep their angle while they are edited.
template <class Entity, class Data>
void importUnbounded(RDwgImporter& importer, const OdDbUnboundedLine& line) {
  const auto entity = rdwgAddEntity<Entity>(
      importer, line,
      Data(importer.toRVector(line.basePoint()), importer.toRVector(line.unitDir())));
  // The flag is looked up on the entity, so that one has to exist first and its data is changed
  // afterwards.
  if (rdwgTakeFlag(*entity, "KELMO", "fixedAngle", "true")) entity->getData().setFixedAngle(true);
}
struct RDwgXLineImporter {
  static void import(RDwgImporter& importer, const OdDbXline& line) {
    importUnbounded<RXLineEntity, RXLineData>(importer, line);
  }
};
struct RDwgRayImporter {
  static void import(RDwgImporter& importer, const OdDbRay& line) {
    importUnbounded<RRayEntity, RRayData>(importer, line);
  }
};

struct RDwgPointImporter {
  static void import(RDwgImporter& importer, const OdDbPoint& point) {
    rdwgAddEntity<RPointEntity>(importer, point, RPointData(importer.toRVector(point.position())));
  }
};

// Seen from above, a circle or an ellipse of a tilted plane is another ellipse, or a line.
void importTilted(RDwgImporter& importer, const OdDbCurve& curve) {
  // The z part of the normal tells how far the plane is tilted. Below this limit the curve is seen
  // from its edge, and its ellipse would be too thin to calculate with.
  constexpr double kFromTheEdge = 1e-6;
  const std::unique_ptr<OdGeCurve3d> shape = curve.getGeCurve();
  if (!shape) throw OdError(eDegenerateGeometry);
  // Not checked, so this may be called for circles, arcs and ellipses alone, whose curves have
  // this type.
  OdGeEllipArc3d arc = static_cast<const OdGeEllipArc3d&>(*shape);
  const double level = arc.center().z;
  const OdGeVector3d normal = curve.normal();
  OdDbEntityPtr seen;
  if (std::fabs(normal.z) > kFromTheEdge) {
    // Read from the right: all heights are pressed to 0, then lifted to that of the center. A
    // circle of radius 10 tilted by 60 degrees becomes an ellipse of 10 by 5.
    arc.transformBy(OdGeMatrix3d::translation({0, 0, level}) * OdGeMatrix3d::scaling({1, 1, 0}));
    seen = odDbCurveOf(arc);
  }
  if (!seen) {
    // From its edge the curve is a diagonal of its own box. The line is at right angles to the
    // normal: with a normal of (1, 1, 0) it falls from left to right, so the y values change
    // places. Where x and y of the normal differ in sign it rises, and the corners are right as
    // they are.
    OdGeExtents3d box = shape->extents();
    if (normal.x * normal.y > 0) std::swap(box.min.y, box.max.y);
    seen = odDbCurveOf(OdGeLineSeg3d(OdGePoint3d(box.min.convert2d(), level),
                                     OdGePoint3d(box.max.convert2d(), level)));
  }
  // Without this, a result that is still tilted could come back to this function again and again.
  if (rdwgIsTilted(*seen)) throw OdError(eDegenerateGeometry);
  importer.importSubEntity(*seen, curve);
}

struct RDwgCircleImporter {
  static void import(RDwgImporter& importer, const OdDbCircle& circle) {
    if (rdwgIsTilted(circle)) return importTilted(importer, circle);
    // A circle looks the same from behind, so it needs no mirroring as arcs and ellipses do.
    rdwgAddEntity<RCircleEntity>(importer, circle,
                                 RCircleData(importer.toRVector(circle.center()), circle.radius()));
  }
};

struct RDwgArcImporter {
  static void import(RDwgImporter& importer, const OdDbArc& arc) {
    if (rdwgIsTilted(arc)) return importTilted(importer, arc);
    // Built around zero and moved last, so that the flip mirrors the arc at its own center. An arc
    // from 0 to 90 degrees seen from behind becomes one from 90 to 180; flipped after the move, it
    // would also change its place.
    RArc shape(RVector(), arc.radius(), RMath::getNormalizedAngle(arc.startAngle()),
               RMath::getNormalizedAngle(arc.endAngle()));
    // Angles belong to the arc's own plane, which then is seen from behind.
    if (RDwgServices::isExtrusionDirectionInverted(arc)) shape.flipHorizontal();
    shape.move(importer.toRVector(arc.center()));
    const auto entity = rdwgAddEntity<RArcEntity>(importer, arc, RArcData(shape));
    if (rdwgTakeFlag(*entity, importer.getAppId(), "reversed", "1")) entity->getData().reverse();
  }
};

struct RDwgEllipseImporter {
  static void import(RDwgImporter& importer, const OdDbEllipse& ellipse) {
    if (rdwgIsTilted(ellipse)) return importTilted(importer, ellipse);
    const RVector center = importer.toRVector(ellipse.center());
    const RVector major = importer.toRVector(ellipse.majorAxis());
    REllipse shape(center, major, ellipse.radiusRatio(), ellipse.startAngle(), ellipse.endAngle(),
                   false);
    // The major axis is already given as it lies in the drawing. From behind, only the side of the
    // minor axis changes, so mirroring at the major axis is enough: a half above it becomes the
    // half below.
    if (RDwgServices::isExtrusionDirectionInverted(ellipse))
      shape.mirror(RLine(center, center + major));
    rdwgAddEntity<REllipseEntity>(importer, ellipse, REllipseData(shape));
  }
};

struct RDwgSplineImporter {
  static void import(RDwgImporter& importer, const OdDbSpline& spline) {
    RSplineData data;
    // Fit points are preferred where the spline has them; the host then finds the curve through
    // them. Otherwise initSpline has to fill the data, and its failure makes the entity count as
    // damaged.
    if (spline.hasFitData()) {
      const OdDbSpline::FitData& fit = spline.fitData();
      QList<RVector> points = importer.toRVectorList(fit.points);
      const RVector start = importer.toRVector(fit.startTangent);
      const RVector end = importer.toRVector(fit.endTangent);
      // A closed smooth curve repeats its first point at the end.
      if (points.size() > 2 && points.first().equalsFuzzy(points.last()) && !start.isZero() &&
          !end.isZero() && start.equalsFuzzy(end)) {
        // A periodic spline closes by itself, so the repeated point must go: A, B, C, A becomes A,
        // B, C. Ends that meet with different tangents form a corner, and such a curve stays open
        // with both points.
        data.setPeriodic(true);
        points.removeLast();
      }
      data.setFitPoints(points);
      // Zero tangents must not be passed on as if they were directions.
      if (fit.hasTangents()) data.setTangents(start, end);
    } else if (!RDwgServices::initSpline(data, spline, importer.isFlat())) {
      throw OdError(eDegenerateGeometry);
    }
    rdwgAddEntity<RSplineEntity>(importer, spline, std::move(data));
  }
};

}  // namespace

// Connects each class of the database with the struct whose import is called for it. Tilted
// circles, arcs and ellipses pass through here again with the curve that importTilted has made of
// them.
RDwgEntityImportList rdwgCurveImports() {
  return {
      rdwgEntityImport<OdDbLine, RDwgLineImporter>(),
      rdwgEntityImport<OdDbXline, RDwgXLineImporter>(),
      rdwgEntityImport<OdDbRay, RDwgRayImporter>(),
      rdwgEntityImport<OdDbPoint, RDwgPointImporter>(),
      rdwgEntityImport<OdDbCircle, RDwgCircleImporter>(),
      rdwgEntityImport<OdDbArc, RDwgArcImporter>(),
      rdwgEntityImport<OdDbEllipse, RDwgEllipseImporter>(),
      rdwgEntityImport<OdDbSpline, RDwgSplineImporter>(),
  };
}
