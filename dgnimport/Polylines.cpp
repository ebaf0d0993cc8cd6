#include "dgnimport/Polylines.h"

#include <cmath>

#include "dgn/source/curves/OdDgCurveElement.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Symbology.h"
#include "kit/geometry/OdGePlane.h"

namespace TD_DGN_IMPORT {

std::optional<DgnPlane> findPlane(const OdGePoint3dArray& points) {
  double size = 1;
  for (const OdGePoint3d& p : points)
    size = std::max({size, std::fabs(p.x), std::fabs(p.y), std::fabs(p.z)});
  OdGePlane fitted;
  if (fitted.fit(points, kGeTol * size) != OdGePlane::kFitted) return {};
  DgnPlane plane{fitted.normal(), {}, 0};
  if (plane.normal.isParallelTo(OdGeVector3d::kZAxis))
    plane.normal = OdGeVector3d::kZAxis;
  else
    plane.fromWorld = OdGeMatrix3d::worldToPlane(plane.normal);
  plane.elevation = (plane.fromWorld * points[0]).z;
  return plane;
}

OdDbPolylinePtr createPolyline(const OdGePoint3dArray& points, bool closed, double thickness) {
  const auto plane = findPlane(points);
  if (!plane) return nullptr;
  const auto polyline = odNew<OdDbPolyline>();
  polyline->setNormal(plane->normal);
  polyline->setElevation(plane->elevation);
  polyline->setThickness(thickness);
  for (const OdGePoint3d& p : points) polyline->addVertexAt(polyline->numVerts(), (*plane)(p));
  polyline->setClosed(closed);
  return polyline;
}

OdSmartPtr<OdDbHatch> createSolidHatch(const OdGePoint3dArray& outline) {
  const auto plane = findPlane(outline);
  if (!plane) return nullptr;
  const auto hatch = odNew<OdDbHatch>();
  hatch->setNormal(plane->normal);
  hatch->setElevation(plane->elevation);
  hatch->setPattern(OdDbHatch::kPreDefined, "SOLID");
  OdDbHatch::Loop loop;
  loop.type = OdDbHatch::kPolyline | OdDbHatch::kOutermost;
  for (const OdGePoint3d& p : outline) loop.vertices.push_back({(*plane)(p), 0});
  hatch->appendLoop(loop);
  return hatch;
}

// --- chains

namespace {

struct ChainSegment {
  OdDgElementId element;
  OdGePoint3dArray points;
  std::optional<OdGePoint3d> onArc;  // the middle of an arc from the first point to the last
};

bool isGap(const OdGePoint3d& p) {
  return !(std::fabs(p.x) <= 1e100 && std::fabs(p.y) <= 1e100 && std::fabs(p.z) <= 1e100);
}

bool extractChainSegment(const OdDgElement& element, double deviation, ChainSegment& segment) {
  if (!element.isKindOf(OdDgCurveElement::rxClass())) return false;
  const auto& curve = static_cast<const OdDgCurveElement&>(element);
  segment.element = element.elementId();
  const OdGeCurve3dPtr shape = curve.getGeCurve();
  const auto* arc =
      shape && (shape->type() == OdGe::kCircArc3d || shape->type() == OdGe::kEllipArc3d)
          ? static_cast<const OdGeEllipArc3d*>(shape.get())
          : nullptr;
  if (arc && arc->isCircular() && !arc->isFull()) {
    const OdGeInterval i = arc->interval();
    segment.points = {shape->startPoint(), shape->endPoint()};
    segment.onArc = shape->evalPoint((i.lower + i.upper) / 2);
  } else {
    curve.getStrokePoints(segment.points, deviation);
  }
  return segment.points.size() > 1;
}

// Of the arc from one point of a plane to another through a third.
double bulgeOf(const OdGePoint2d& start, const OdGePoint2d& onArc, const OdGePoint2d& end) {
  // The height of the arc above its chord, by half the chord.
  const OdGeVector2d chord = end - start;
  const double length = chord.length();
  return length <= kGeTol ? 0 : -2 * chord.cross(onArc - (start + chord / 2)) / (length * length);
}

}  // namespace

OdDbPolylinePtr importComplexChainAsPolyline(const OdDgGraphicsElement& element,
                                             OdDbBlockTableRecord& owner, bool closed) {
  OdGeExtents3d extents;
  element.getGeomExtents(extents);
  const double deviation =
      extents.isValidExtents() ? extents.min.distanceTo(extents.max) / 500 : 1e-6;
  std::vector<ChainSegment> segments;
  OdGePoint3dArray all;
  for (OdDgElementId id : element.components()->ids()) {
    const OdDgElementPtr part = id.openElement();
    ChainSegment segment;
    if (!part || !extractChainSegment(*part, deviation, segment)) continue;
    const int count = segment.points.size();
    for (int i = count; i-- > 0;)
      if (isGap(segment.points[i])) segment.points.removeAt(i);
    if (!closed && segment.points.size() < count) return nullptr;
    if (segment.points.isEmpty()) continue;
    all.append(segment.points);
    if (segment.onArc) all.append(*segment.onArc);
    segments.push_back(std::move(segment));
  }
  const auto plane = findPlane(all);
  if (!plane) return nullptr;

  const auto polyline = odNew<OdDbPolyline>();
  polyline->setNormal(plane->normal);
  polyline->setElevation(plane->elevation);
  polyline->setThickness(element.getThickness());
  const OdDbObjectId id = owner.appendOdDbEntity(polyline);
  OdGePoint3d last;
  for (const ChainSegment& s : segments) {
    const int before = polyline->numVerts();
    if (before && last.isEqualTo(s.points.first())) polyline->removeVertexAt(before - 1);
    const int first = polyline->numVerts();
    last = s.points.last();
    for (const OdGePoint3d& p : s.points) polyline->addVertexAt(polyline->numVerts(), (*plane)(p));
    if (s.onArc)
      polyline->setBulgeAt(first,
                           bulgeOf((*plane)(s.points.first()), (*plane)(*s.onArc), (*plane)(last)));
    OdDgnImportContext::current().registerImportedObjects(
        s.element, {{id}, ImportedObjects::Vertices{first, polyline->numVerts() - 1}});
  }
  const bool meets = polyline->numVerts() > 2 && last.isEqualTo(segments[0].points.first());
  if (meets) polyline->removeVertexAt(polyline->numVerts() - 1);
  polyline->setClosed(closed || meets);
  copyEntityProperties(element, *polyline);
  return polyline;
}

std::vector<OdDbObjectId> importCellComponentsAsCurves(const OdDgElement& cell,
                                                       OdDbBlockTableRecord& into) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  const OdDgnTemporary asCurves(context.convertingCellComponents, true);
  const OdDbHandle before = into.database()->handseed();
  cell.components()->forEach(
      kOdDgForRead, [&into](OdDgElement& part) { OdDgnImportPE::importElement(part, into); });
  std::vector<OdDbObjectId> curves;
  for (OdDbObjectId id : into.entities()) {
    if (id.handle() < before) continue;
    if (id.get<OdDbCurve>())
      curves.push_back(id);
    else
      id.openObject()->erase();
  }
  return curves;
}

void orthogonalizeTransform(OdGeMatrix3d& m, bool uniform) {
  double lengths[3];
  for (int i = 0; i < 3; ++i) lengths[i] = m.axis(uniform ? 0 : i).length();
  OdGeVector3d x = m.axis(0), y = m.axis(1);
  if (!x.normalizeSafe() || !y.normalizeSafe()) return;
  OdGeVector3d z = x.cross(y);
  if (!z.normalizeSafe()) return;
  y = z.cross(x);
  if (m.det() < 0) z = -z;  // a mirrored one stays so
  m = OdGeMatrix3d::coordSystem(m.origin(), x * lengths[0], y * lengths[1], z * lengths[2]);
}

}  // namespace TD_DGN_IMPORT
