/*
 * Turns closed curves, faces and regions into the loops of one hatch. Each boundary is reduced to
 * its outline, then read as a polyline with bulges or as a geometric curve; open ones are left
 * out. The first closed boundary that yields a normal fixes the plane, and every loop is projected
 * into it. Tying the hatch to its source is a separate, later step, because it needs object ids.
 */
#include "dgnimport/fills/HatchLoops.h"

#include "dgnimport/Polylines.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/database/OdDbSolid.h"

namespace TD_DGN_IMPORT {

namespace {

const OdDbEntity& outlineOf(const OdDbEntity& boundary) {
  const auto region = OdDbRegion::cast(&boundary);
  return region && region->outline() ? *region->outline() : boundary;
}

// Null for what is no curve.
std::unique_ptr<OdGeCurve3d> curveOf(const OdDbEntity& outline) {
  if (const auto curve = OdDbCurve::cast(&outline)) return curve->getGeCurve();
  const auto face = OdDbFace::cast(&outline);
  if (!face) return nullptr;
  OdGePoint3dArray corners;
  // Going back to corner 0 closes the outline. A corner equal to the one before is dropped, so a
  // face whose last two corners coincide gives the points 0, 1, 2, 0.
  for (int i : {0, 1, 2, 3, 0})
    if (corners.isEmpty() || corners.last() != face->getVertexAt(i))
      corners.append(face->getVertexAt(i));
  return std::make_unique<OdGePolyline3d>(corners);
}

OdGePoint3dArray pointsOf(const OdGeCurve3d& curve) {
  OdGePoint3dArray points;
  curve.samplePoints(0, points);
  return points;
}

// Where it meets its start, as far as a hatch cares.
bool isClosed(const OdGeCurve3d& curve) {
  // The allowed gap grows with the curve: a bounding box with a diagonal of 1000 lets the ends lie
  // 0.001 apart.
  constexpr double kGap = 1e-6;  // of its size
  if (isSamePoint(curve.startPoint(), curve.endPoint())) return true;
  const OdGeExtents3d box = curve.extents();
  return curve.isClosed(kGap * box.min.distanceTo(box.max));
}

OdDbHatch::Loop polylineLoop(const OdDbPolyline& line, const DgnPlane& plane) {
  // Bulges are signed by the polyline's own normal. Seen from the other side an arc bends the
  // opposite way, so a bulge of 1 becomes -1.
  const double turn = line.normal().dot(plane.normal) < 0 ? -1 : 1;
  OdDbHatch::Loop loop;
  loop.type = OdDbHatch::kPolyline;
  for (int i = 0; i < line.numVerts(); ++i)
    loop.vertices.push_back({plane(line.getPointAt(i)), turn * line.getBulgeAt(i)});
  return loop;
}

OdDbHatch::Loop curveLoop(const OdGeCurve3d& curve, const DgnPlane& plane) {
  using Edge = OdDbHatch::Edge;
  OdDbHatch::Loop loop;
  const auto* arc = dynamic_cast<const OdGeEllipArc3d*>(&curve);
  if (arc && arc->normal().isParallelTo(plane.normal, 1e-6)) {
    Edge& edge = loop.edges.emplace_back();
    edge.start = plane(arc->center());
    // Only closed curves get here, so the arc is a whole turn.
    edge.endAngle = k2Pi;
    if (arc->isCircular()) {
      edge.type = Edge::kCircArc;
      edge.radius = arc->majorRadius();
    } else {
      edge.type = Edge::kEllipArc;
      // For an ellipse the end holds the major axis as seen from the centre, and the radius the
      // ratio of the axes: radii of 4 and 2 give 0.5.
      edge.end =
          OdGePoint2d() + (plane.fromWorld * arc->majorAxis()).convert2d() * arc->majorRadius();
      edge.radius = arc->minorRadius() / arc->majorRadius();
    }
  } else if (curve.type() == OdGe::kNurbCurve3d) {
    OdGeNurbCurve3d spline = static_cast<const OdGeNurbCurve3d&>(curve);
    spline.clampEnds();
    spline.transformBy(plane.fromWorld);
    loop.edges.push_back(Edge::of(OdGeNurbCurve2d(spline)));
  } else {
    loop.type = OdDbHatch::kPolyline;
    for (const OdGePoint3d& p : pointsOf(curve)) loop.vertices.push_back({plane(p), 0});
    loop.vertices.pop_back();  // the first once more
  }
  return loop;
}

}  // namespace

bool getCurvesNormal(const Boundaries& boundaries, OdGeVector3d& normal) {
  for (const OdDbEntityPtr& boundary : boundaries) {
    const OdDbEntity& outline = outlineOf(*boundary);
    if (OdDbPolyline::cast(&outline) || OdDbCircle::cast(&outline) || OdDbEllipse::cast(&outline)) {
      normal = outline.normal();
      return true;
    }
    const std::unique_ptr<OdGeCurve3d> curve = curveOf(outline);
    const OdGePoint3dArray points = curve ? pointsOf(*curve) : OdGePoint3dArray();
    if (points.size() < 3) continue;
    const std::optional<DgnPlane> plane = findPlane(points);
    // Points in no common plane still give a normal, turned so that it doesn't point down, and the
    // answer is still true.
    normal = plane ? plane->normal : computePointsNormal(points, false);
    if (!plane && normal.z < 0) normal = -normal;
    return true;
  }
  return false;
}

OdSmartPtr<OdDbHatch> createHatchFromCurves(const Boundaries& boundaries) {
  const auto hatch = odNew<OdDbHatch>();
  std::optional<DgnPlane> plane;
  for (const OdDbEntityPtr& boundary : boundaries) {
    const OdDbEntity& outline = outlineOf(*boundary);
    const auto line = OdDbPolyline::cast(&outline);
    const bool isClosedLine = line && line->isClosed() && line->numVerts() > 1;
    const std::unique_ptr<OdGeCurve3d> curve = isClosedLine ? nullptr : curveOf(outline);
    if (!isClosedLine && (!curve || !isClosed(*curve))) continue;
    if (!plane) {
      OdGeVector3d normal;
      // Asked about this boundary alone, so that the normal and the point on the plane come from
      // the same curve. Without a normal, the next closed boundary gets its chance.
      if (!getCurvesNormal({boundary}, normal)) continue;
      plane = DgnPlane(normal, curve ? curve->startPoint() : line->getPointAt(0));
      hatch->setNormal(plane->normal);
      hatch->setElevation(plane->elevation);
    }
    OdDbHatch::Loop loop = line ? polylineLoop(*line, *plane) : curveLoop(*curve, *plane);
    loop.type |= OdDbHatch::kExternal;
    hatch->appendLoop(std::move(loop));
  }
  return hatch->numLoops() ? hatch : nullptr;
}

void associateHatch(OdDbHatch& hatch, OdDbObjectId boundary) {
  // The loop is changed as a copy, so it is taken out and appended again. A single loop keeps its
  // place that way; the first of several would move to the end.
  OdDbHatch::Loop loop = hatch.getLoopAt(0);
  loop.sources = {boundary};
  hatch.removeLoopAt(0);
  hatch.appendLoop(std::move(loop));
  hatch.setAssociative(true);
  // The reactor lets the boundary notify the hatch of changes. It needs the id that the hatch has
  // only once it is in a drawing.
  boundary.openObject()->addPersistentReactor(hatch.objectId());
}

}  // namespace TD_DGN_IMPORT
