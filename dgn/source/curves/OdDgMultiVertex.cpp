/*
 * Stores lists of vertices in which a point with huge coordinates is a break, and edits, measures,
 * draws and explodes them. Whatever walks the vertices asks isBreak, to skip the break or to split
 * the line there. Two reduced lists feed the rest: getCurvePoints, without repeats and closed
 * where the kind is closed, serves the curve and its end points, while getStrokePoints, which
 * drops only the breaks, serves normals and the drawing of shapes.
 */
#include "dgn/source/curves/OdDgMultiVertex.h"

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgPatternStroker.h"
#include "dgn/source/materials/OdDgMaterialMapping.h"

ODRX_DEFINE(OdDgMultiVertex)
ODDG_DEFINE_2D_AND_3D(OdDgLineString)
ODDG_DEFINE_2D_AND_3D(OdDgShape)
ODDG_DEFINE_2D_AND_3D(OdDgConic)

bool OdDgMultiVertex::isBreak(const OdGePoint3d& p) {
  return std::max({std::fabs(p.x), std::fabs(p.y), std::fabs(p.z)}) > 1e100;
}

void OdDgMultiVertex::setVertexAt(int index, const OdGePoint3d& p) {
  prepareWrite();
  vertices_[index] = inOwnForm(p);
}

void OdDgMultiVertex::addVertex(const OdGePoint3d& p) {
  prepareWrite();
  vertices_.append(inOwnForm(p));
}

// The points must not be this element's own vertices(): that list is emptied before it is read.
void OdDgMultiVertex::setVertices(const OdGePoint3dArray& points) {
  removeAllVertices();
  for (const OdGePoint3d& p : points) addVertex(p);
}

void OdDgMultiVertex::removeVertexAt(int index) {
  prepareWrite();
  vertices_.removeAt(index);
}

void OdDgMultiVertex::removeAllVertices() {
  prepareWrite();
  vertices_.clear();
}

void OdDgMultiVertex::fields(OdDgFiler& f) {
  auto count = uint32_t(vertices_.size());
  f.u32(count);
  f.u32(word_);
  // A count read from a file may promise more than the data holds, so it is cut to what the
  // remaining bytes can supply. With 240 bytes left and 24 for each vertex, at most 10 are read.
  if (f.reading()) count = uint32_t(std::min<uint64_t>(count, f.left() / bytesPerVertex()));
  f.list(vertices_, count, 0, [&](OdGePoint3d& p) { point(f, p); });
}

// Breaks are left untouched, since a matrix that scales down could bring them under the limit of
// isBreak and turn them into real vertices.
OdResult OdDgMultiVertex::transformByOwn(const OdGeMatrix3d& m) {
  for (OdGePoint3d& p : vertices_)
    if (!isBreak(p)) p = inOwnForm(m * p);
  return eOk;
}

// Succeeds in every case: the Z axis stands in for the 2D form and for an element without real
// vertices.
bool OdDgMultiVertex::getElementNormal(OdGeVector3d& normal) const {
  normal = OdGeVector3d::kZAxis;
  OdGePoint3dArray points;
  if (is3dForm() && getStrokePoints(points, 0) && !points.isEmpty())
    normal = computePointsNormal(points, true);
  return true;
}

OdGePoint3dArray OdDgMultiVertex::getCurvePoints() const {
  OdGePoint3dArray points;
  // Compares with the last point kept, so only neighbouring repeats go, also those on both sides
  // of a break. A shape with (0,0), (0,0), (4,0), (4,3) gives (0,0), (4,0), (4,3) and, from the
  // step below, (0,0) again.
  for (const OdGePoint3d& p : vertices_)
    if (!isBreak(p) && (points.isEmpty() || !points.last().isEqualTo(p))) points.append(p);
  if (isClosed() && !points.isEmpty() && !points.last().isEqualTo(points.first()))
    points.append(points.at(0));
  return points;
}

OdResult OdDgMultiVertex::makeGeCurve(OdGeCurve3dPtr& curve, double) const {
  const OdGePoint3dArray points = getCurvePoints();
  // Tested before the breaks, so that a list of nothing but breaks counts as degenerate and not as
  // unsupported.
  if (points.isEmpty()) return eDegenerateGeometry;
  if (std::any_of(vertices_.begin(), vertices_.end(), isBreak)) return eNotSupportedInApi;
  // A single place becomes a polyline from the point to itself, where OdDgLine would refuse.
  if (points.size() == 1)
    curve = std::make_shared<OdGePolyline3d>(OdGePoint3dArray{points[0], points[0]});
  else
    curve = std::make_shared<OdGePolyline3d>(points);
  return eOk;
}

// The vertices of a polyline are taken as they are, and the tolerance matters only for curves that
// have to be sampled.
OdResult OdDgMultiVertex::setFromGeCurve(const OdGeCurve3d& curve, double tolerance) {
  OdGePoint3dArray points;
  if (curve.type() == OdGe::kPolyline3d)
    points = static_cast<const OdGePolyline3d&>(curve).points();
  else
    curve.samplePoints(tolerance, points);
  setVertices(points);
  return eOk;
}

OdResult OdDgMultiVertex::getStartPoint(OdGePoint3d& point) const {
  const OdGePoint3dArray points = getCurvePoints();
  if (points.isEmpty()) return eDegenerateGeometry;
  point = points.first();
  return eOk;
}

OdResult OdDgMultiVertex::getEndPoint(OdGePoint3d& point) const {
  const OdGePoint3dArray points = getCurvePoints();
  if (points.isEmpty()) return eDegenerateGeometry;
  point = points.last();
  return eOk;
}

bool OdDgMultiVertex::getStrokePoints(OdGePoint3dArray& points, double) const {
  for (const OdGePoint3d& p : vertices_)
    if (!isBreak(p)) points.append(p);
  return true;
}

// Breaks move along with their neighbours, so the same parts stay separate.
void OdDgMultiVertex::reverse() {
  prepareWrite();
  std::reverse(vertices_.begin(), vertices_.end());
}

OdResult OdDgMultiVertex::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  extents = {};
  for (const OdGePoint3d& p : vertices_)
    if (!isBreak(p)) extents.addPoint(p);
  return eOk;
}

// Joins stored neighbours only; no line is added from the last vertex back to the first. Of five
// vertices with a break as the third, lines come from the first pair and the last pair. The status
// is eOk even when nothing was added.
OdResult OdDgMultiVertex::explodeToLines(std::vector<OdDgElementPtr>& into) const {
  for (int i = 1; i < vertices_.size(); ++i) {
    if (isBreak(vertices_[i - 1]) || isBreak(vertices_[i])) continue;
    const auto line = odNewInForm<OdDgLine>(is3dForm());
    line->setStartPoint(vertices_[i - 1]);
    line->setEndPoint(vertices_[i]);
    line->copySymbologyFrom(*this);
    if (is3dForm()) line->setThickness(getThickness());
    into.push_back(line);
  }
  return eOk;
}

bool OdDgLineString::worldDrawOwn(OdGiWorldDraw& draw) const {
  OdGeVector3d normal;
  const bool thick = is3dForm() && std::fabs(getThickness()) > kGeTol;
  if (thick) {
    OdGePoint3dArray points;
    getStrokePoints(points, 0);
    if (!points.isEmpty()) normal = computePointsNormal(points, false);
  }
  const OdGePoint3d *from = vertices().begin(), *end = vertices().end();
  // Each run between breaks becomes a polyline of its own, and a run of one vertex is left out.
  // The step past a break is taken only when one was found, as the pointer would otherwise go
  // beyond the end.
  while (from != end) {
    const OdGePoint3d* to = std::find_if(from, end, isBreak);
    if (to - from > 1) draw.geometry().polyline(int(to - from), from, thick ? &normal : nullptr);
    from = to == end ? end : to + 1;
  }
  return true;
}

bool OdDgShape::worldDrawOwn(OdGiWorldDraw& draw) const {
  OdGePoint3dArray points;
  getStrokePoints(points, 0);
  const int n = points.size();
  if (!n) return true;
  drawArea(draw, [&] {
    OdGiGeometry& out = draw.geometry();
    // The cases exclude one another in this order: a flat polygon in 2D, an extruded outline for a
    // thick shape when setElementMapper answers false, a bare outline in the standard display
    // without fills, and a face for the rest.
    if (!is3dForm()) return out.polygon(n, points.getPtr());
    if (std::fabs(getThickness()) > kGeTol && !setElementMapper(*this, draw)) {
      const OdGeVector3d normal = computePointsNormal(points, false);
      return out.polyline(n, points.getPtr(), &normal);
    }
    if (draw.regenType() == kOdGiStandardDisplay && !showsFill(draw))
      return out.polyline(n, points.getPtr(), &OdGeVector3d::kZAxis);
    drawFace(draw, points);
  });
  return true;
}

bool OdDgConic::worldDrawOwn(OdGiWorldDraw& draw) const {
  drawElementPatterns(*this, draw);
  return true;
}
