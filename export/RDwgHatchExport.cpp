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

std::vector<Edge> edgesOf(const RHatchData::Loop& loop) {
  std::vector<Edge> edges;
  const int n = loop.size();
  RVector loopStart, previousEnd;
  for (int i = 0; i < n; ++i) {
    const RShape& shape = *loop[i];
    if (i == 0 && shape.getShapeType() != RShape::Circle) loopStart = shape.getStartPoint();
    switch (shape.getShapeType()) {
      case RShape::Line: {
        if (i == 0) previousEnd = loopStart;
        // Lines close the small gaps that drawings have: each begins where the last edge ended.
        RVector end = i == n - 1 ? loopStart : shape.getEndPoint();
        const RShape& next = *loop[(i + 1) % n];
        if (next.getShapeType() == RShape::Arc && next.getStartPoint().getDistanceTo(end) > 1e-6)
          end = next.getStartPoint();
        Edge edge;
        edge.start = RDwgServices::toOdGePoint2d(previousEnd);
        edge.end = RDwgServices::toOdGePoint2d(end);
        edges.push_back(edge);
        previousEnd = end;
        break;
      }
      case RShape::Arc: {
        const auto& arc = static_cast<const RArc&>(shape);
        const double start = RMath::getNormalizedAngle(arc.isReversed() ? -arc.getStartAngle()
                                                                        : arc.getStartAngle());
        const double end =
            RMath::getNormalizedAngle(arc.isReversed() ? -arc.getEndAngle() : arc.getEndAngle());
        if (arc.isFullCircle())
          edges.push_back(arcEdge(arc.getCenter(), arc.getRadius(), 0, k2Pi, false));
        else
          edges.push_back(arcEdge(arc.getCenter(), arc.getRadius(), start, end, arc.isReversed()));
        previousEnd = arc.getEndPoint();
        break;
      }
      case RShape::Circle: {
        const auto& circle = static_cast<const RCircle&>(shape);
        edges.push_back(arcEdge(circle.getCenter(), circle.getRadius(), 0, k2Pi, false));
        break;
      }
      case RShape::Ellipse: {
        const auto& ellipse = static_cast<const REllipse&>(shape);
        Edge edge = arcEdge(ellipse.getCenter(), ellipse.getRatio(), ellipse.getStartParam(),
                            ellipse.getEndParam(), ellipse.isReversed());
        edge.type = Edge::kEllipArc;
        edge.end = RDwgServices::toOdGePoint2d(ellipse.getMajorPoint());
        if (ellipse.isFullEllipse()) {
          edge.startAngle = 0;
          edge.endAngle = k2Pi;
          edge.counterClockwise = true;
        } else if (ellipse.isReversed()) {
          edge.startAngle = k2Pi - RMath::getNormalizedAngle(edge.startAngle);
          edge.endAngle = k2Pi - RMath::getNormalizedAngle(edge.endAngle);
        }
        edges.push_back(edge);
        previousEnd = ellipse.getEndPoint();
        break;
      }
      case RShape::Spline: {
        const auto& spline = static_cast<const RSpline&>(shape);
        Edge edge;
        edge.type = Edge::kSpline;
        edge.degree = spline.getDegree();
        edge.periodic = spline.isPeriodic();
        edge.points = RDwgServices::toOdGePoint2dArray(spline.getControlPointsWrapped());
        edge.knots = RDwgServices::toOdGeKnotVector(spline);
        edges.push_back(edge);
        previousEnd = spline.getEndPoint();
        break;
      }
      default:
        break;
    }
  }
  const double gap = loopStart.getDistanceTo(previousEnd);
  if (gap > 0.001) qDebug() << "append loop: gap: " << gap;
  return edges;
}

}  // namespace

OdDbEntityPtr RDwgExporter::exportHatchEntity(OdDbBlockTableRecord& block, RHatchEntity& entity) {
  const RHatchData& data = entity.getData();
  auto hatch = newEntity<OdDbHatch>(block, entity);
  const OdString name = RDwgServices::toOdString(data.getPatternName().toUpper());
  const double scale = data.getScale() > 0 ? data.getScale() : 1;

  if (data.isSolid()) {
    hatch->setPattern(OdDbHatch::kPreDefined, "SOLID");
  } else {
    const RPattern* known = getDocument().isMetric()
                                ? RPatternListMetric::get(data.getPatternName())
                                : RPatternListImperial::get(data.getPatternName());
    RPattern pattern;
    if (data.hasCustomPattern()) {
      // At the hatch's scale and angle; drawings are given it without.
      pattern = data.getCustomPattern();
      pattern.scale(1 / scale);
      pattern.rotate(-data.getAngle());
    } else if (known) {
      pattern = *known;
    }
    std::vector<OdHatchPatternLine> lines;
    for (const RPatternLine& line : pattern.getPatternLines())
      lines.push_back({line.angle, RDwgServices::toOdGePoint2d(line.basePoint),
                       RDwgServices::toOdGeVector2d(line.offset),
                       RDwgServices::toOdGeDoubleArray(line.dashes)});
    const bool isStandard = known && data.getOriginPoint().isZero();
    hatch->setPattern(isStandard ? OdDbHatch::kPreDefined : OdDbHatch::kUserDefined, name,
                      data.getAngle(), scale, lines,
                      RDwgServices::toOdGePoint2d(data.getOriginPoint()));
  }
  for (const RHatchData::Loop& shapes : data.getBoundary()) {
    OdDbHatch::Loop loop;
    loop.edges = edgesOf(simpleShapes(shapes));
    if (!loop.edges.empty()) hatch->appendLoop(loop);
  }
  return hatch;
}
