// Hatches: their fill, and their boundary as edges.
#include <QDebug>

#include "export/RDwgExporter.h"
#include "host/entities/RHatchEntity.h"
#include "host/shapes/RArc.h"
#include "host/shapes/REllipse.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RPolyline.h"
#include "host/shapes/RSpline.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbHatch.h"
#include "plugin/services/RDwgServices.h"

namespace {

using Edge = OdDbHatch::Edge;

// The edge's start holds the center here, not a point on the arc. ellipseEdge builds on this too
// and passes the ratio of the axes as the radius.
Edge arcEdge(const RVector& center, double radius, double start, double end, bool reversed) {
  Edge edge;
  edge.type = Edge::kCircArc;
  edge.start = RDwgServices::toOdGePoint2d(center);
  edge.radius = radius;
  edge.startAngle = start;
  edge.endAngle = end;
  edge.counterClockwise = !reversed;
  return edge;
}

// Polylines are the lines and arcs that they consist of.
RHatchData::Loop simpleShapes(const RHatchData::Loop& loop) {
  RHatchData::Loop shapes;
  for (const auto& shape : loop)
    if (shape->getShapeType() == RShape::Polyline)
      shapes += static_cast<const RPolyline&>(*shape).getExploded();
    else
      shapes += shape;
  return shapes;
}

Edge lineEdge(const RVector& start, const RVector& end) {
  Edge edge;
  edge.start = RDwgServices::toOdGePoint2d(start);
  edge.end = RDwgServices::toOdGePoint2d(end);
  return edge;
}

// The angles of clockwise arcs grow clockwise.
Edge arcEdge(const RArc& arc) {
  // A full circle goes from 0 to a whole turn, whichever way it was drawn, as normalized angles
  // could make its start and end the same.
  if (arc.isFullCircle()) return arcEdge(arc.getCenter(), arc.getRadius(), 0, k2Pi, false);
  // A clockwise arc from 90 to 0 degrees gets the angles -90 and 0, which normalize to 270 and 0,
  // with counterClockwise false.
  const double turn = arc.isReversed() ? -1 : 1;
  return arcEdge(arc.getCenter(), arc.getRadius(),
                 RMath::getNormalizedAngle(turn * arc.getStartAngle()),
                 RMath::getNormalizedAngle(turn * arc.getEndAngle()), arc.isReversed());
}

Edge ellipseEdge(const REllipse& ellipse) {
  double start = ellipse.getStartParam(), end = ellipse.getEndParam();
  // Reversed parameters are mirrored as for arcs: 90 to 0 degrees becomes 270 to 360. A whole
  // ellipse doesn't count as reversed and goes from 0 to a full turn.
  const bool isWhole = ellipse.isFullEllipse(), isReversed = ellipse.isReversed() && !isWhole;
  if (isWhole) {
    start = 0;
    end = k2Pi;
  } else if (isReversed) {
    start = k2Pi - RMath::getNormalizedAngle(start);
    end = k2Pi - RMath::getNormalizedAngle(end);
  }
  Edge edge = arcEdge(ellipse.getCenter(), ellipse.getRatio(), start, end, isReversed);
  // Must follow arcEdge, which marks the edge as a circular arc. For an ellipse, end holds the
  // major point.
  edge.type = Edge::kEllipArc;
  edge.end = RDwgServices::toOdGePoint2d(ellipse.getMajorPoint());
  return edge;
}

Edge splineEdge(const RSpline& spline) {
  Edge edge;
  edge.type = Edge::kSpline;
  edge.degree = spline.getDegree();
  edge.periodic = spline.isPeriodic();
  edge.points = RDwgServices::toOdGePoint2dArray(spline.getControlPointsWrapped());
  edge.knots = RDwgServices::toOdGeKnotVector(spline);
  return edge;
}

// Lines close the small gaps that drawings have: each leads from where the last edge ended to where
// the next arc begins, and the last one back to the start.
std::vector<Edge> edgesOf(const RHatchData::Loop& loop) {
  std::vector<Edge> edges;
  if (loop.isEmpty()) return edges;
  const RVector start = loop.first()->getStartPoint();
  RVector end = start;
  for (int i = 0; i < loop.size(); ++i) {
    const RShape& shape = *loop[i];
    // An edge begins where the previous one ended, not where its shape does: after a line to
    // (10,0), one from (10.001,0) is written from (10,0). The end moves on even for a shape that
    // adds no edge.
    const RVector from = std::exchange(end, shape.getEndPoint());
    switch (shape.getShapeType()) {
      case RShape::Line: {
        // After the last shape comes the first again. An arc is written as it is, so the line
        // before it gives way and ends where the arc starts.
        const RShape& next = *loop[(i + 1) % loop.size()];
        if (i == loop.size() - 1) end = start;
        if (next.getShapeType() == RShape::Arc) end = next.getStartPoint();
        edges.push_back(lineEdge(from, end));
        break;
      }
      case RShape::Arc:
        edges.push_back(arcEdge(static_cast<const RArc&>(shape)));
        break;
      case RShape::Circle: {
        const auto& circle = static_cast<const RCircle&>(shape);
        edges.push_back(arcEdge(circle.getCenter(), circle.getRadius(), 0, k2Pi, false));
        break;
      }
      case RShape::Ellipse:
        edges.push_back(ellipseEdge(static_cast<const REllipse&>(shape)));
        break;
      case RShape::Spline:
        edges.push_back(splineEdge(static_cast<const RSpline&>(shape)));
        break;
      default:
        break;
    }
  }
  // A last line was led back to the start, so a gap can remain only where the loop ends in another
  // shape. It is just logged, and the edges are used all the same.
  const double gap = start.getDistanceTo(end);
  if (gap > 0.001) qDebug() << "append loop: gap: " << gap;
  return edges;
}

std::vector<OdHatchPatternLine> linesOf(const RPattern& pattern) {
  std::vector<OdHatchPatternLine> lines;
  for (const RPatternLine& line : pattern.getPatternLines())
    lines.push_back({line.angle, RDwgServices::toOdGePoint2d(line.basePoint),
                     RDwgServices::toOdGeVector2d(line.offset),
                     RDwgServices::toOdGeDoubleArray(line.dashes)});
  return lines;
}

// Patterns of other programs have the usual definitions to some digits.
bool areSame(const std::vector<OdHatchPatternLine>& a, const std::vector<OdHatchPatternLine>& b) {
  const auto isNear = [](double x, double y) { return std::fabs(x - y) < 1e-4; };
  // Lists of different lengths are never the same, for lines as for dashes. The remainder makes
  // angles equal that differ by whole turns, such as 0 and 2 * kPi.
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), [&](auto& x, auto& y) {
    return isNear(std::remainder(x.angle - y.angle, 2 * kPi), 0) &&
           x.basePoint.isEqualTo(y.basePoint, 1e-4) && x.offset.isEqualTo(y.offset, 1e-4) &&
           std::equal(x.dashes.begin(), x.dashes.end(), y.dashes.begin(), y.dashes.end(), isNear);
  });
}

}  // namespace

OdDbEntityPtr RDwgExporter::exportHatchEntity(OdDbBlockTableRecord& block, RHatchEntity& entity) {
  const RHatchData& data = entity.getData();
  auto hatch = newEntity<OdDbHatch>(block, entity);
  const OdString name = RDwgServices::toOdString(data.getPatternName().toUpper());
  // The scale is divided by below, so zero or less counts as 1.
  const double scale = data.getScale() > 0 ? data.getScale() : 1;

  if (data.isSolid()) {
    hatch->setPattern(OdDbHatch::kPreDefined, "SOLID");
  } else {
    // The same name is looked up in the list for the document's units, and known is null if that
    // list doesn't have it.
    const RPattern* known = getDocument().isMetric()
                                ? RPatternListMetric::get(data.getPatternName())
                                : RPatternListImperial::get(data.getPatternName());
    RPattern pattern;
    if (data.hasCustomPattern()) {
      // At the hatch's scale and angle; drawings are given it without.
      pattern = data.getCustomPattern();
      // Takes out the scale and angle that setPattern gets separately, or they would count twice:
      // an offset of 6 at scale 2 goes in as 3.
      pattern.scale(1 / scale);
      pattern.rotate(-data.getAngle());
    } else if (known) {
      pattern = *known;
    }
    // A pattern that is neither custom nor known has no lines here and is written as user-defined.
    const std::vector<OdHatchPatternLine> lines = linesOf(pattern);
    // A known name alone isn't enough: a custom pattern with other lines, or an origin other than
    // zero, makes the hatch user-defined.
    const bool isStandard =
        known && data.getOriginPoint().isZero() && areSame(lines, linesOf(*known));
    hatch->setPattern(isStandard ? OdDbHatch::kPreDefined : OdDbHatch::kUserDefined, name,
                      data.getAngle(), scale, lines,
                      RDwgServices::toOdGePoint2d(data.getOriginPoint()));
  }
  for (const RHatchData::Loop& shapes : data.getBoundary()) {
    OdDbHatch::Loop loop;
    loop.edges = edgesOf(simpleShapes(shapes));
    // A loop whose shapes gave no edge is left out.
    if (!loop.edges.empty()) hatch->appendLoop(loop);
  }
  return hatch;
}
