/*
 * Works out a terrain's boundary, normals, high and low points and source points from triangles
 * and features that name vertices by index in one shared array. The indices in triangles are used
 * unchecked, while those in features are compared with the vertex count first. cleanUp reorders
 * that array and renumbers triangles and features along with it, so a boundary or a list of
 * normals taken before no longer fits after it.
 */
#include "dgn/source/terrain/OdDgTerrainSurface.h"

#include <algorithm>
#include <tuple>

#include "kit/geometry/OdGePolygon.h"

namespace {

// The vertices that have neighbours, all of which the test holds for.
template <class Test>
OdGePoint3dArray extremes(const OdDgTerrainSurface& surface, Test holds) {
  enum State : uint8_t { kAlone, kExtreme, kOrdinary };
  // A vertex is alone until its first neighbour is seen. One failed comparison makes it ordinary
  // for good, so the order of the triangles doesn't matter. Triangles that aren't visible count
  // too.
  std::vector<State> states(surface.vertexCount(), kAlone);
  for (const OdDgTerrainTriangle& t : surface.triangles)
    for (uint32_t v : t.vertices)
      for (uint32_t neighbour : t.vertices)
        if (neighbour != v && states[v] != kOrdinary)
          states[v] = holds(surface.at(v).z, surface.at(neighbour).z) ? kExtreme : kOrdinary;
  OdGePoint3dArray points;
  for (uint32_t v = 0; v < states.size(); ++v)
    if (states[v] == kExtreme) points.append(surface.at(v));
  return points;
}

}  // namespace

OdGeVector3d odDgTriangleNormal(const OdGePoint3d& a, const OdGePoint3d& b, const OdGePoint3d& c) {
  // Both edges get length one before the cross product, so the last test judges the angle between
  // them and not the size of the triangle.
  OdGeVector3d along = b - a, across = c - a;
  if (!along.normalizeSafe() || !across.normalizeSafe()) return {};
  OdGeVector3d normal = along.cross(across);
  return normal.normalizeSafe() ? normal : OdGeVector3d();
}

double odDgDoubleArea(const OdGePoint2dArray& loop) {
  double area = 0;
  // Fans out from the first point. For (0,0), (2,0), (2,1) the one step gives 2 * 1 - 0 * 2 = 2,
  // twice the area of 1. Fewer than three points give zero.
  for (int i = 2; i < loop.size(); ++i) {
    const OdGeVector2d a = loop[i - 1] - loop[0], b = loop[i] - loop[0];
    area += a.x * b.y - a.y * b.x;
  }
  return area;
}

// The other form is filled first, and the old one is cleared only when every entry was found. An
// early return therefore leaves the flag and the form it stands for untouched.
void OdDgTerrainFeature::setCorrupted(bool corrupted, const OdGePoint3dArray& vertices) {
  if (corrupted == isCorrupted_) return;
  if (corrupted) {
    points_.clear();
    for (uint32_t index : std::as_const(indices_)) {
      if (index >= uint32_t(vertices.size())) return;
      points_.append(vertices[int(index)]);
    }
    indices_.clear();
  } else {
    indices_.clear();
    for (const OdGePoint3d& p : std::as_const(points_)) {
      const auto vertex = std::find_if(vertices.begin(), vertices.end(),
                                       [&p](const OdGePoint3d& v) { return v.isEqualTo(p); });
      if (vertex == vertices.end()) return;
      indices_.append(uint32_t(vertex - vertices.begin()));
    }
    points_.clear();
  }
  isCorrupted_ = corrupted;
}

OdGePoint2dArray OdDgTerrainSurface::inPlan(const OdDgVertexIndices& indices) const {
  OdGePoint2dArray points;
  // Skipped indices leave no gap, so a point's place in the result may differ from that of its
  // index.
  for (uint32_t index : indices)
    if (index < vertexCount()) points.append(at(index).convert2d());
  return points;
}

OdDgVertexIndices OdDgTerrainSurface::boundary() const {
  if (triangles.empty()) return {};
  OdArray<int> faces;
  for (const OdDgTerrainTriangle& t : triangles) {
    if (!t.visible) continue;
    // Each face is its number of corners and then the corners: a triangle of 4, 7, 9 goes in as 3,
    // 4, 7, 9.
    faces.append(3);
    for (uint32_t v : t.vertices) faces.append(int(v));
  }
  OdDgVertexIndices outer;
  OdGePoint2dArray polygon;
  for (const OdArray<int>& loop : OdGe::outlines(faces)) {
    if (loop.size() < 2) continue;
    // A loop whose second point lies in or on the one kept so far is passed over. One that lies
    // outside takes its place, so a hole that comes first gives way to the outline around it.
    if (!outer.isEmpty() && OdGe::locate(vertices[loop[1]].convert2d(), polygon) != OdGe::kOutside)
      continue;
    outer.clear();
    for (int v : loop) outer.append(uint32_t(v));
    polygon = inPlan(outer);
  }
  // Without a usable loop, as when no triangle is visible, the first triangle stands in.
  if (outer.isEmpty())
    for (uint32_t v : triangles[0].vertices) outer.append(v);
  outer.append(uint32_t(outer.first()));
  return outer;
}

OdGeVector3dArray OdDgTerrainSurface::vertexNormals() const {
  OdGeVector3dArray normals;
  normals.resize(vertices.size());
  for (const OdDgTerrainTriangle& t : triangles) {
    const auto [a, b, c] = t.vertices;
    // Normals of length one are summed, so a large triangle weighs no more than a small one, and a
    // degenerate one adds nothing.
    const OdGeVector3d normal = odDgTriangleNormal(at(a), at(b), at(c));
    for (uint32_t v : t.vertices) normals[int(v)] += normal;
  }
  // Vertices without triangles, or whose normals cancel out, point straight up.
  for (OdGeVector3d& n : normals) n = n.isZeroLength() ? OdGeVector3d::kZAxis : n.normal();
  return normals;
}

OdGePoint3dArray OdDgTerrainSurface::highPoints() const {
  return extremes(*this, [](double own, double neighbour) { return own > neighbour; });
}

OdGePoint3dArray OdDgTerrainSurface::lowPoints(double depth) const {
  // With a depth of 0.5, a vertex at 10 with a neighbour at 10.5 is no low point, as the
  // difference must be greater.
  return extremes(*this, [depth](double own, double neighbour) { return neighbour - own > depth; });
}

OdGePoint3dArray OdDgTerrainSurface::sourceVertexPoints() const {
  using Type = OdDgTerrainFeatureType;
  std::vector<bool> isPoint(vertexCount()), isOnLine(vertexCount());
  for (const OdDgTerrainFeature& f : features) {
    const Type type = f.getFeatureType();
    // The comparison relies on the order of the enumeration: everything from kPoints to kBreakLine
    // counts, kUnclassified and kOther don't.
    if (f.isCorrupted() || type < Type::kPoints || type > Type::kBreakLine) continue;
    const OdDgVertexIndices indices = f.getVertexIndices();
    for (uint32_t v : indices)
      if (v < vertexCount()) (type == Type::kPoints ? isPoint : isOnLine)[v] = true;
  }
  OdGePoint3dArray points;
  for (uint32_t v = 0; v < vertexCount(); ++v)
    if (isPoint[v] || !isOnLine[v]) points.append(at(v));
  return points;
}

void OdDgTerrainSurface::cleanUp() {
  std::vector<bool> isUsed(vertexCount());
  for (const OdDgTerrainTriangle& t : triangles)
    for (uint32_t v : t.vertices) isUsed[v] = true;
  for (const OdDgTerrainFeature& f : features)
    for (uint32_t v : f.getVertexIndices())
      if (!f.isCorrupted() && v < vertexCount()) isUsed[v] = true;

  std::vector<uint32_t> order;
  for (uint32_t v = 0; v < vertexCount(); ++v)
    if (isUsed[v]) order.push_back(v);
  std::stable_sort(order.begin(), order.end(), [this](uint32_t a, uint32_t b) {
    return std::tie(at(a).x, at(a).y) < std::tie(at(b).x, at(b).y);
  });

  // Maps old indices to new ones. If vertex 0 has x = 5, vertex 2 has x = 3 and vertex 1 is
  // unused, then 2 becomes 0 and 0 becomes 1. The entry of an unused vertex stays zero, but
  // nothing looks it up.
  std::vector<uint32_t> renumbered(vertexCount());
  OdGePoint3dArray sorted;
  for (uint32_t v : order) {
    renumbered[v] = uint32_t(sorted.size());
    sorted.append(at(v));
  }
  for (OdDgTerrainTriangle& t : triangles)
    for (uint32_t& v : t.vertices) v = renumbered[v];
  for (OdDgTerrainFeature& f : features) {
    if (f.isCorrupted()) continue;
    OdDgVertexIndices indices;
    for (uint32_t v : f.getVertexIndices())
      if (v < vertexCount()) indices.append(renumbered[v]);
    f.setVertexIndices(indices);
  }
  // This comes last, because the steps above still read points and the count from the old array.
  vertices = sorted;
}
