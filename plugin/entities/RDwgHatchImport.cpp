// Hatches: their loops and patterns, as seen from above.
#include <QDebug>

#include "host/entities/RHatchEntity.h"
#include "host/entities/RShapeEntities.h"
#include "kit/database/OdDbHatch.h"
#include "plugin/entities/RDwgEntityImporter.h"

namespace {

constexpr double kNegligible = 1e-9;  // of sines and ratios

// The shape lies in the hatch's own plane; projecting or mirroring comes later, for the outline as
// a whole. For arcs `start` holds the centre, and for elliptic ones `end` holds the major axis and
// `radius` the ratio of the axes.
QSharedPointer<RShape> toShape(const OdDbHatch::Edge& edge) {
  const RVector start = RDwgServices::toRVector(edge.start),
                end = RDwgServices::toRVector(edge.end);
  // A clockwise arc from 30 to 90 degrees becomes a reversed one from 330 to 270 degrees.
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
  // The cast relies on curve() giving a NURBS curve for spline edges, the only type that gets
  // here.
  const auto& nurb = static_cast<const OdGeNurbCurve2d&>(*curve);
  const auto spline = QSharedPointer<RSpline>::create();
  // The error isn't caught in this file, so one bad spline ends the import of the whole hatch
  // instead of leaving a gap in its outline.
  if (!RDwgServices::initSpline(*spline, nurb.in3d(), true)) throw OdError(eDegenerateGeometry);
  return spline;
}

// The loops in the hatch's own plane, but for those whose type has one of these bits.
RHatchData outlineOf(const OdDbHatch& hatch, int withoutTypes) {
  RHatchData outline;
  for (int i = 0; i < hatch.numLoops(); ++i) {
    const OdDbHatch::Loop& loop = hatch.getLoopAt(i);
    if (loop.type & withoutTypes) continue;
    outline.newLoop();
    if (loop.isPolyline()) {
      RPolyline border;
      // Closing comes before the polyline is taken apart, so that the segment from the last vertex
      // back to the first is among the pieces. Bulges turn into arcs there.
      border.setClosed(true);
      for (const auto& v : loop.vertices)
        border.appendVertex(RDwgServices::toRVector(v.point), v.bulge);
      for (const QSharedPointer<RShape>& segment : border.getExploded())
        outline.addBoundary(segment);
    } else {
      for (const auto& edge : loop.edges) outline.addBoundary(toShape(edge));
    }
  }
  return outline;
}

// The lines are copied as the hatch defines them, and scale and angle are applied to the pattern
// as a whole. The caller passes both in, because it may have corrected them.
RPattern patternOf(const OdDbHatch& hatch, double scale, double angle) {
  RPattern pattern;
  for (const OdHatchPatternLine& from : hatch.patternLines()) {
    RPatternLine line;
    line.angle = from.angle;
    line.basePoint = RDwgServices::toRVector(from.basePoint);
    line.offset = RDwgServices::toRVector(from.offset);
    for (double dash : from.dashes) line.dashes.append(dash);
    pattern.addPatternLine(line);
  }
  pattern.scale(scale);
  pattern.rotate(angle);
  return pattern;
}

// Where the points of the hatch's own plane lie on the ground.
QTransform groundPlan(const OdDbHatch& hatch) {
  const OdGeMatrix3d m = OdGeMatrix3d::planeToWorld(hatch.normal()) *
                         OdGeMatrix3d::translation({0, 0, hatch.elevation()});
  // QTransform takes the images of the x axis and the y axis one after the other, then the shift;
  // the row for the height is left out. The elevation matters only for tilted planes: with the
  // normal (1, 0, 0) and elevation 5, every point lands at x = 5.
  return {m(0, 0), m(1, 0), m(0, 1), m(1, 1), m(0, 3), m(1, 3)};
}

void addProjected(RHatchData& data, const RShape& shape, const QTransform& plan) {
  const QSharedPointer<RShape> seen = shape.getTransformed(plan);
  const auto* ellipse = dynamic_cast<const REllipse*>(seen.data());
  if (!ellipse || ellipse->getRatio() > kNegligible) return data.addBoundary(seen);
  // An arc that is seen from its edge.
  const RVector middle = shape.getMiddlePoint().getTransformed2D(plan);
  // Two lines by way of the middle, since the arc may turn back on itself. A half circle from (1,
  // 0) through (0, 1) to (-1, 0), seen along the x axis, runs from 0 to 1 and back to 0; a single
  // line from start to end would have no length.
  data.addBoundary(
      QSharedPointer<RLine>::create(shape.getStartPoint().getTransformed2D(plan), middle));
  data.addBoundary(
      QSharedPointer<RLine>::create(middle, shape.getEndPoint().getTransformed2D(plan)));
}

// A hatch of a tilted plane as it is seen from above: arcs become ellipses, and the pattern is
// foreshortened.
RHatchData projected(const RHatchData& own, const QTransform& plan) {
  RHatchData data(own.getDocument());
  data.setSolid(own.isSolid());
  data.setPatternName(own.getPatternName());
  data.setScale(own.getScale());
  data.setOriginPoint(own.getOriginPoint().getTransformed2D(plan));
  for (const RHatchData::Loop& loop : own.getBoundary()) {
    data.newLoop();
    for (const QSharedPointer<RShape>& shape : loop) addProjected(data, *shape, plan);
  }

  // Seen from the edge the lines of a pattern would fall together; there it stays as it is.
  const bool hasArea = std::fabs(plan.determinant()) > kNegligible;
  // Without the shift, because directions, offsets and the base points of pattern lines are turned
  // and shortened but not moved along with the outline.
  const QTransform turn =
      hasArea ? QTransform(plan.m11(), plan.m12(), plan.m21(), plan.m22(), 0, 0) : QTransform();
  const auto direction = [&](double angle) {
    return RVector::createPolar(1, angle).getTransformed2D(turn);
  };
  data.setAngle(direction(own.getAngle()).getAngle());
  RPattern pattern;
  for (RPatternLine line : own.getCustomPattern().getPatternLines()) {
    const RVector along = direction(line.angle);
    line.angle = along.getAngle();
    line.basePoint = line.basePoint.getTransformed2D(turn);
    line.offset = line.offset.getTransformed2D(turn);
    // Dashes shrink as much as the direction of their line. In a plane tilted by 60 degrees about
    // the x axis, a dash of 2 along y becomes 1, while one along x keeps its length.
    for (double& dash : line.dashes) dash *= along.getMagnitude2D();
    pattern.addPatternLine(line);
  }
  data.setPattern(pattern);
  return data;
}

// The loops that bound the hatch. One that the drawing itself calls open does so only where there
// is no other, and lines are trimmed where the hatch would else be lost.
bool findOutline(const OdDbHatch& hatch, RHatchData& data) {
  // Four attempts: all loops, then without those marked as not closed, then both again with
  // trimming. Trimming changes the outline, so it waits until both untrimmed attempts have failed.
  for (const bool isTrimmed : {false, true})
    for (const int withoutTypes : {0, int(OdDbHatch::kNotClosed)}) {
      // Built anew for each attempt, so nothing of a failed one is left. This replaces the whole
      // of `data`, which is why the caller sets name, scale and the rest only afterwards.
      data = outlineOf(hatch, withoutTypes);
      if (isTrimmed) data.trimCorners();
      // The count is checked as well, so that an outline without loops isn't taken for a success.
      if (data.order() && data.getLoopCount()) return true;
    }
  return false;
}

// Finds the outline first, then fills in the pattern, and only then turns the finished data from
// the hatch's own plane into the view from above.
struct RDwgHatchImporter {
  static void import(RDwgImporter& importer, const OdDbHatch& hatch) {
    if (hatch.isGradient()) return importer.noteDropped("%n gradient fill(|s) NOT imported");
    RHatchData data;
    if (!findOutline(hatch, data))
      return drop(importer, hatch.numLoops() ? "loops not closed" : "no loops");

    QString name = importer.text(hatch.patternName()).toUpper();
    double angle = hatch.patternAngle(), scale = hatch.patternScale();
    // Has to run before the setters and patternOf, which use the name, angle and scale as they
    // stand after it.
    if (importer.getVersion2Compatibility())
      importer.fixVersion2HatchData(name, angle, scale, hatch.isSolidFill());
    data.setSolid(hatch.isSolidFill());
    data.setPatternName(name);
    data.setAngle(angle);
    data.setScale(scale);
    data.setOriginPoint(RDwgServices::toRVector(hatch.originPoint()));
    if (!importer.isQuillex()) data.setPattern(patternOf(hatch, scale, angle));

    // Projection and mirroring act on origin and pattern too, so both must have been set by now.
    // With a normal straight down, the plane's x axis points the other way: (3, 2) is seen at (-3,
    // 2), a mirroring at the y axis.
    if (std::hypot(hatch.normal().x, hatch.normal().y) > kNegligible)
      data = projected(data, groundPlan(hatch));
    else if (RDwgServices::isExtrusionDirectionInverted(hatch))
      data.mirror(RLine(0, 0, 0, 1));
    rdwgAddEntity<RHatchEntity>(importer, hatch, std::move(data));
  }

  // The log gets the exact reason, while the user's message has one wording for both, so that such
  // fills are counted together.
  static void drop(RDwgImporter& importer, const QString& reason) {
    const QString message = "hatch not imported: " + reason;
    qWarning().noquote() << "RDwgHatchImporter::import:" << message;
    importer.noteDropped("%n fill(|s) NOT imported: (it has|they have) no closed outline");
  }
};

}  // namespace

RDwgEntityImportList rdwgHatchImports() {
  return {rdwgEntityImport<OdDbHatch, RDwgHatchImporter>()};
}
