/*
 * Computes with areas inside closed loops, cuts faces into triangles, locates points in polygons,
 * and finds the open edges and coinciding points of meshes. An OdGeArea holds a GEOS geometry in a
 * shared Shape that is not changed once made: loops become valid polygons on the way in, rings
 * become point arrays on the way out. GEOS tells of failure by a null result, which ends as an
 * empty area here. Indexed faces either lose their ears one by one or go through an OdGeArea,
 * whose points are then matched to vertices by exact coordinates.
 */
#include "kit/geometry/OdGePolygon.h"

#include <geos_c.h>

#include <algorithm>
#include <map>

#include "kit/geometry/OdGePlane.h"
#include "kit/runtime/OdLimits.h"

namespace {
// The library's state; its complaints show in missing results.
GEOSContextHandle_t geos() {
  // A GEOS context must not be used by two threads at once, so each thread makes its own on first
  // use and gives it back when it ends.
  static thread_local const std::shared_ptr<GEOSContextHandle_HS> context(GEOS_init_r(),
                                                                          GEOS_finish_r);
  return context.get();
}

struct DeleteGeometry {
  void operator()(GEOSGeometry* g) const { GEOSGeom_destroy_r(geos(), g); }
};
using Geometry = std::unique_ptr<GEOSGeometry, DeleteGeometry>;

// Null for coordinates that are not finite and for loops with fewer than three points left once
// repeats are dropped. The caller owns the ring.
GEOSGeometry* ringOf(const OdGePoint2dArray& loop) {
  OdGePoint2dArray points;
  for (const OdGePoint2d& p : loop) {
    if (!std::isfinite(p.x) || !std::isfinite(p.y)) return nullptr;
    if (points.isEmpty() || points.last() != p) points.append(p);
  }
  while (points.size() > 1 && points.last() == points.first()) points.removeLast();
  if (points.size() < 3) return nullptr;
  GEOSCoordSequence* sequence = GEOSCoordSeq_create_r(geos(), points.size() + 1, 2);
  // GEOS wants the first point again at the end: three points are written as 0 1 2 0.
  for (int i = 0; i <= points.size(); ++i) {
    const OdGePoint2d& p = points.at(i % points.size());
    GEOSCoordSeq_setXY_r(geos(), sequence, i, p.x, p.y);
  }
  // The ring takes over the sequence, so nothing is freed here.
  return GEOSGeom_createLinearRing_r(geos(), sequence);
}

Geometry empty() { return Geometry(GEOSGeom_createEmptyPolygon_r(geos())); }

// The area within an odd number of the loops from first to last.
Geometry oddArea(const OdArray<OdGePoint2dArray>& loops, int first, int last) {
  if (first == last) return empty();
  // A point in both halves cancels out in the symmetric difference, which is what makes the count
  // odd or even. The order of combining doesn't matter, so five loops split into 0 to 2 and 2 to
  // 5, and the recursion stays shallow.
  if (last - first > 1) {
    const int middle = (first + last) / 2;
    const Geometry a = oddArea(loops, first, middle), b = oddArea(loops, middle, last);
    Geometry both(GEOSSymDifference_r(geos(), a.get(), b.get()));
    return both ? std::move(both) : empty();
  }
  GEOSGeometry* ring = ringOf(loops.at(first));
  if (!ring) return empty();
  // The polygon takes over the ring, which is why ring is a bare pointer.
  Geometry polygon(GEOSGeom_createPolygon_r(geos(), ring, nullptr, 0));
  if (GEOSisValid_r(geos(), polygon.get()) == 1) return polygon;
  // A figure eight is no valid polygon and comes back as two. The check for exactly 1 also sends
  // polygons here whose test failed with an error.
  Geometry valid(GEOSMakeValid_r(geos(), polygon.get()));
  return valid ? std::move(valid) : empty();
}

// Every polygon in a geometry; lines and points that an operation left behind are no area.
template <class Visit>
void forEachPolygon(const GEOSGeometry* g, Visit visit) {
  const int type = GEOSGeomTypeId_r(geos(), g);
  if (type == GEOS_POLYGON) {
    if (GEOSisEmpty_r(geos(), g) == 0) visit(g);
  } else if (type == GEOS_MULTIPOLYGON || type == GEOS_GEOMETRYCOLLECTION) {
    // The parts still belong to g, so a visitor may read them but must neither free nor keep them.
    for (int i = 0; i < GEOSGetNumGeometries_r(geos(), g); ++i)
      forEachPolygon(GEOSGetGeometryN_r(geos(), g, i), visit);
  }
}

// Positive for counter-clockwise loops, negative for clockwise ones, zero below three points; a
// unit square gives 2. Measuring from the first point keeps digits that large coordinates would
// cost.
double doubleArea(const OdGePoint2dArray& points) {
  double sum = 0;
  for (int i = 1; i + 1 < points.size(); ++i)
    sum += (points.at(i) - points.at(0)).cross(points.at(i + 1) - points.at(0));
  return sum;
}

// Without the repeated end, counter-clockwise or clockwise.
OdGePoint2dArray pointsOf(const GEOSGeometry* ring, bool clockwise) {
  const GEOSCoordSequence* sequence = GEOSGeom_getCoordSeq_r(geos(), ring);
  unsigned count = 0;
  GEOSCoordSeq_getSize_r(geos(), sequence, &count);
  OdGePoint2dArray points;
  // Written as i + 1 < count because count is unsigned: count - 1 would wrap around for an empty
  // ring.
  for (unsigned i = 0; i + 1 < count; ++i) {
    OdGePoint2d p;
    GEOSCoordSeq_getXY_r(geos(), sequence, i, &p.x, &p.y);
    points.append(p);
  }
  if ((doubleArea(points) < 0) != clockwise) std::reverse(points.begin(), points.end());
  return points;
}

// Leaves triangles untouched when it returns false, so the caller can try another way with the
// same array.
bool appendTriangles(const GEOSGeometry* polygon, OdGePoint2dArray& triangles) {
  const Geometry parts(GEOSConstrainedDelaunayTriangulation_r(geos(), polygon));
  if (!parts) return false;
  forEachPolygon(parts.get(), [&](const GEOSGeometry* triangle) {
    triangles.append(pointsOf(GEOSGetExteriorRing_r(geos(), triangle), false));
  });
  return true;
}

// Remembers where the points of a polygon came from.
struct Turn {
  // Turning the found points back would round them, and they would no longer match the vertices.
  // So the map leads from each turned position to the exact original.
  const double cos, sin;
  std::map<std::pair<double, double>, OdGePoint2d> origins;
  static int movePoint(double* x, double* y, void* turn) {
    auto& [cos, sin, origins] = *static_cast<Turn*>(turn);
    // Both old values are needed for both new ones, so they are copied before *x is overwritten.
    const OdGePoint2d from(*x, *y);
    *x = cos * from.x - sin * from.y;
    *y = sin * from.x + cos * from.y;
    origins.emplace(std::make_pair(*x, *y), from);
    return 1;
  }
};

// The library fails for some sound polygons with vertices in line, but not once they are turned.
void appendTrianglesOfTurned(const GEOSGeometry* polygon, OdGePoint2dArray& triangles) {
  // Angles in radians, tried until one works. Each try collects into its own array; if all fail,
  // nothing is appended.
  for (const double angle : {0.5, 0.1, 1.0}) {
    Turn turn{std::cos(angle), std::sin(angle), {}};
    const Geometry turned(GEOSGeom_transformXY_r(geos(), polygon, &Turn::movePoint, &turn));
    OdGePoint2dArray found;
    if (!turned || !appendTriangles(turned.get(), found)) continue;
    // The triangulation uses no points but the polygon's vertices, so each lookup finds its
    // origin.
    for (const OdGePoint2d& p : found) triangles.append(turn.origins.at({p.x, p.y}));
    return;
  }
}

OdGePoint2dArray trianglesOf(const GEOSGeometry* area) {
  OdGePoint2dArray result;
  forEachPolygon(area, [&](const GEOSGeometry* polygon) {
    if (!appendTriangles(polygon, result)) appendTrianglesOfTurned(polygon, result);
  });
  return result;
}

// False for loops that touch or cross themselves, and also for those that ringOf turns down.
bool isSimple(const OdGePoint2dArray& loop) {
  const Geometry ring(ringOf(loop));
  return ring && GEOSisSimple_r(geos(), ring.get()) == 1;
}

// Cuts corners off a loop, one after the other, and leaves the indices of what remains. That copes
// with loops that touch themselves, as those do whose holes hang on cuts without width, and takes a
// thousandth of the time in which the library would mend them.
void cutOffEars(const OdGePoint2dArray& vertices, std::vector<int>& loop, bool clockwise,
                OdArray<int>& triangles) {
  // Twice the area of the triangle, positive where the corner bulges outwards, whichever way the
  // loop runs.
  const auto turn = [clockwise](const OdGePoint2d& a, const OdGePoint2d& b, const OdGePoint2d& c) {
    return clockwise ? (c - a).cross(b - a) : (b - a).cross(c - a);
  };
  // Each try compares up to a whole loop of points, so this bounds the work for large loops. The
  // loop must not be empty; triangulate turns away outlines below three vertices beforehand.
  size_t tries = OdLimits::kEarComparisons / loop.size();
  // Ends with three corners left, after a full round without an ear, or when the tries run out.
  // The caller makes a fan of whatever remains.
  for (size_t at = 0, failures = 0; loop.size() > 3 && failures < loop.size() && tries; --tries) {
    at %= loop.size();
    const int ear[] = {loop[(at + loop.size() - 1) % loop.size()], loop[at],
                       loop[(at + 1) % loop.size()]};
    const OdGePoint2d &a = vertices[ear[0]], &b = vertices[ear[1]], &c = vertices[ear[2]];
    const auto isInside = [&](int i) {
      // Vertices in the same place as one of the ear's corners don't block it; otherwise a loop
      // that touches itself would get stuck there.
      const OdGePoint2d& p = vertices[i];
      return turn(a, b, p) >= 0 && turn(b, c, p) >= 0 && turn(c, a, p) >= 0 && p != a && p != b &&
             p != c;
    };
    const double area = turn(a, b, c);
    // A corner without area is cut off at once, with no look at other points, as nothing can lie
    // within it.
    if (area < 0 || (area > 0 && std::any_of(loop.begin(), loop.end(), isInside))) {
      ++at;
      ++failures;
      continue;
    }
    for (int corner : ear) triangles.append(corner);
    // Stepping on skips the neighbour and spreads the cuts: a convex hexagon loses 0, then 2, then
    // 4, and leaves 1 3 5.
    loop.erase(loop.begin() + ptrdiff_t(at++));
    failures = 0;
  }
}
}  // namespace

struct OdGeArea::Shape {
  // No Shape holds null, so the methods pass its geometry on unchecked.
  explicit Shape(Geometry g) : geometry(g ? std::move(g) : empty()) {}
  Geometry geometry;
};

OdGeArea::OdGeArea() : OdGeArea(OdArray<OdGePoint2dArray>()) {}

OdGeArea::OdGeArea(const OdArray<OdGePoint2dArray>& loops)
    : shape_(std::make_shared<Shape>(oddArea(loops, 0, loops.size()))) {}

// Leftover lines and points have no area and count as empty, as does a geometry whose area can't
// be computed.
bool OdGeArea::isEmpty() const {
  double area = 0;
  return GEOSArea_r(geos(), shape_->geometry.get(), &area) != 1 || area == 0;
}

OdGeArea OdGeArea::intersection(const OdGeArea& other) const {
  return OdGeArea(std::make_shared<Shape>(
      Geometry(GEOSIntersection_r(geos(), shape_->geometry.get(), other.shape_->geometry.get()))));
}

OdGeArea OdGeArea::intersection(const OdGeExtents2d& box) const {
  Geometry inside(
      GEOSClipByRect_r(geos(), shape_->geometry.get(), box.min.x, box.min.y, box.max.x, box.max.y));
  // Null means that the quick clipping failed; then the box becomes an area of its own and goes
  // through the general intersection.
  if (inside) return OdGeArea(std::make_shared<Shape>(std::move(inside)));
  return intersection(
      OdGeArea({{box.min, {box.max.x, box.min.y}, box.max, {box.min.x, box.max.y}}}));
}

OdGeArea OdGeArea::difference(const OdGeArea& other) const {
  return OdGeArea(std::make_shared<Shape>(
      Geometry(GEOSDifference_r(geos(), shape_->geometry.get(), other.shape_->geometry.get()))));
}

OdArray<OdGeArea::Contour> OdGeArea::contours() const {
  OdArray<Contour> result;
  forEachPolygon(shape_->geometry.get(), [&](const GEOSGeometry* polygon) {
    result.append({pointsOf(GEOSGetExteriorRing_r(geos(), polygon), false), false});
    for (int i = 0; i < GEOSGetNumInteriorRings_r(geos(), polygon); ++i)
      result.append({pointsOf(GEOSGetInteriorRingN_r(geos(), polygon, i), true), true});
  });
  return result;
}

OdGePoint2dArray OdGeArea::triangles() const { return trianglesOf(shape_->geometry.get()); }

void OdGe::triangulate(const OdGePoint2dArray& vertices, const OdArray<int>& face,
                       const OdArray<OdArray<int>>& holes, OdArray<int>& triangles) {
  // Of several vertices in one place the first one met wins, the outline's before the holes'.
  std::map<std::pair<double, double>, int> indexOf;
  const auto loopOf = [&](const OdArray<int>& indices) {
    OdGePoint2dArray loop;
    for (int i : indices) {
      loop.append(vertices.at(i));
      indexOf.emplace(std::make_pair(vertices.at(i).x, vertices.at(i).y), i);
    }
    return loop;
  };
  const OdGePoint2dArray outline = loopOf(face);
  if (outline.size() < 3) return;
  OdArray<OdGePoint2dArray> loops{outline};
  for (const OdArray<int>& hole : holes) loops.append(loopOf(hole));

  const bool clockwise = doubleArea(outline) < 0;
  constexpr int kFewCorners = 32;  // the library's better triangles aren't worth its time for those
  // Starts as the whole outline and shrinks only when ears are cut, so the fan below covers either
  // what they left or, after the library failed, everything.
  std::vector<int> rest(face.begin(), face.end());
  OdGePoint2dArray corners;
  if (holes.isEmpty() && (face.size() <= kFewCorners || !isSimple(outline)))
    cutOffEars(vertices, rest, clockwise, triangles);
  else
    corners = OdGeArea(loops).triangles();
  OdArray<int> found;
  for (const OdGePoint2d& p : corners) {
    // Where edges cross, the library makes a new point that is no vertex. It is not found here,
    // the counts differ, and the fan takes over.
    const auto at = indexOf.find({p.x, p.y});
    if (at != indexOf.end()) found.append(at->second);
  }
  if (found.isEmpty() || found.size() != corners.size()) {
    // A single triangle, or a face that crosses itself between its vertices: a fan has to do.
    for (size_t i = 1; i + 1 < rest.size(); ++i)
      for (int corner : {rest[0], rest[i], rest[i + 1]}) triangles.append(corner);
    return;
  }
  // The library's triangles come counter-clockwise; for a clockwise face the last two corners
  // swap, so 4 5 6 becomes 4 6 5.
  for (int i = 0; i < found.size(); i += 3)
    for (int corner :
         {found.at(i), found.at(clockwise ? i + 2 : i + 1), found.at(clockwise ? i + 1 : i + 2)})
      triangles.append(corner);
}

std::vector<OdGe::CutCorner> OdGe::triangulate(const OdGePoint3dArray& corners,
                                               const std::vector<int>& sizes) {
  OdGeVector3d normal;  // as long as the outline's area is large, whatever its shape
  for (int i = 2; i < sizes.at(0); ++i)
    normal += (corners[i - 1] - corners[0]).cross(corners[i] - corners[0]);
  // An outline without area has no plane to lie in and yields no triangles.
  if (!normal.normalizeSafe(1e-30)) return {};
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(normal);
  OdGePoint2dArray flat;
  for (const OdGePoint3d& p : corners) flat.append((toPlane * p).convert2d());

  // Outlines that touch themselves have several corners in one place.
  using Place = std::pair<double, double>;
  // Edges are compared by place and not by index, since the triangles may name another corner in
  // the same spot.
  const auto placeOf = [&flat](int corner) { return Place(flat[corner].x, flat[corner].y); };
  std::map<std::pair<Place, Place>, int> edges;
  OdArray<OdArray<int>> loops;
  int first = 0;
  for (const int size : sizes) {
    OdArray<int> loop;
    for (int i = 0; i < size; ++i) {
      loop.append(first + i);
      // Ordering the two ends lets an edge be found from either direction. std::minmax returns
      // references to these temporaries, so its result must be used up within the statement.
      edges.emplace(std::minmax(placeOf(first + i), placeOf(first + (i + 1) % size)), first + i);
    }
    loops.append(loop);
    first += size;
  }
  const OdArray<int> outline = loops.first();
  loops.removeAt(0);
  OdArray<int> indexes;
  triangulate(flat, outline, loops, indexes);

  std::vector<CutCorner> triangles;
  for (int i = 0; i < indexes.size(); ++i) {
    // The next corner of the same triangle: 3 leads to 4, 4 to 5, and 5 back to 3.
    const int to = indexes[i % 3 == 2 ? i - 2 : i + 1];
    const auto edge = edges.find(std::minmax(placeOf(indexes[i]), placeOf(to)));
    triangles.push_back({indexes[i], edge == edges.end() ? -1 : edge->second});
  }
  return triangles;
}

// Whether the point lies on the edge from corner i; else whether the edge passes it on the left.
static bool meetsEdge(const OdGePoint2d& p, const OdGePoint2dArray& polygon, int i,
                      double xTolerance, double yTolerance, bool& inside) {
  const OdGePoint2d &a = polygon.at(i), &b = polygon.at((i + 1) % polygon.size());
  // The side value only tells the distance from the endless line, so the box confines the match to
  // the edge itself.
  const bool between =
      p.x >= std::min(a.x, b.x) - xTolerance && p.x <= std::max(a.x, b.x) + xTolerance &&
      p.y >= std::min(a.y, b.y) - yTolerance && p.y <= std::max(a.y, b.y) + yTolerance;
  const double dx = b.x - a.x, dy = b.y - a.y, side = dx * (p.y - a.y) - dy * (p.x - a.x);
  // side grows with the edge's length, hence the scaled tolerance: on a level edge 10 long it is
  // 10 times the distance and is held against 10 * yTolerance.
  if (between && (std::fabs(side) <= std::fabs(dx) * yTolerance + std::fabs(dy) * xTolerance))
    return true;
  // Counts the edges that a ray from p towards larger x crosses; an odd number means inside.
  // Comparing with > at both ends makes a vertex at the ray's height count once for edges that
  // pass through it. An edge up from (5, 0) to (5, 10) gives side 50 for p = (0, 5) and is
  // counted.
  if ((a.y > p.y) != (b.y > p.y) && (side > 0) == (dy > 0)) inside = !inside;
  return false;
}

OdGe::Location OdGe::locate(const OdGePoint2d& p, const OdGePoint2dArray& polygon,
                            double xTolerance, double yTolerance) {
  bool inside = false;
  for (int i = 0; i < polygon.size(); ++i)
    if (meetsEdge(p, polygon, i, xTolerance, yTolerance, inside)) return kOnOutline;
  return inside ? kInside : kOutside;
}

OdGe::Outline::Outline(const OdGePoint2dArray& polygon)
    : polygon_(polygon), bands_(size_t(std::sqrt(polygon.size())) + 1) {
  if (polygon.isEmpty()) return;
  const auto [lowest, highest] =
      std::minmax_element(polygon_.begin(), polygon_.end(),
                          [](const OdGePoint2d& a, const OdGePoint2d& b) { return a.y < b.y; });
  low_ = lowest->y;
  height_ = highest->y - low_;
  for (int i = 0; i < polygon_.size(); ++i) {
    const auto [low, high] =
        std::minmax(polygon_.at(i).y, polygon_.at((i + 1) % polygon_.size()).y);
    // An edge goes into every band it reaches, widened by the tolerance. That is why locate can
    // make do with a single band, even for points just above or below an edge.
    for (size_t band = bandOf(low - kGeTol); band <= bandOf(high + kGeTol); ++band)
      bands_[band].push_back(i);
  }
}

size_t OdGe::Outline::bandOf(double y) const {
  const double band = (y - low_) / height_ * double(bands_.size());
  // Heights beyond the polygon fall into the first or last band. A level polygon has height_ 0,
  // and the quotient is then infinite or no number; comparing before the cast keeps both from
  // becoming a meaningless index.
  return band > 0 ? size_t(std::min(band, double(bands_.size() - 1))) : 0;
}

OdGe::Location OdGe::Outline::locate(const OdGePoint2d& p) const {
  bool inside = false;
  for (int i : bands_[bandOf(p.y)])
    if (meetsEdge(p, polygon_, i, kGeTol, kGeTol, inside)) return kOnOutline;
  return inside ? kInside : kOutside;
}

OdArray<OdArray<int>> OdGe::outlines(const OdArray<int>& faces) {
  // The open edges by their start; an edge and its reverse cancel out.
  std::multimap<int, int> edges;
  for (int at = 0; at < faces.size();) {
    // Widened before abs, since the lowest int has no positive counterpart. A count that runs past
    // the end of the list raises.
    const qint64 count = std::abs(qint64(faces.at(at)));
    if (count > faces.size() - at - 1) throw OdError_InvalidIndex();
    for (int i = 0; i < count; ++i) {
      const int from = faces.at(at + 1 + i), to = faces.at(at + 1 + int((i + 1) % count));
      // Faces 0 1 2 and 2 1 3 share an edge: 2 to 1 finds 1 to 2 and removes it. The rest forms
      // the loop 0 1 3 2.
      const auto [first, last] = edges.equal_range(to);
      const auto reverse =
          std::find_if(first, last, [from](const auto& edge) { return edge.second == from; });
      if (reverse != last)
        edges.erase(reverse);
      else
        edges.emplace(from, to);
    }
    at += int(count) + 1;
  }
  OdArray<OdArray<int>> loops;
  while (!edges.empty()) {
    OdArray<int> loop;
    auto edge = edges.begin();
    while (edge != edges.end()) {
      loop.append(edge->first);
      // Read before erase, which invalidates the iterator. Each step uses up an edge, so the walk
      // ends even where no edge leads on; such an open chain is kept as a loop too.
      const int next = edge->second;
      edges.erase(edge);
      edge = next == loop.first() ? edges.end() : edges.find(next);
    }
    loops.append(loop);
  }
  return loops;
}

std::vector<size_t> OdGe::welded(const OdGePoint3dArray& all) {
  const OdGePoint3d* const points = all.begin();
  const size_t count = size_t(all.size());
  const auto slotOf = [](const OdGePoint3d& p) {
    size_t hash = 0;
    for (const double d : {p.x, p.y, p.z}) hash = hash * 31 + std::hash<double>()(d);
    return hash;
  };
  // An open hash table of point indices. With more than twice as many slots as points one is
  // always free, so the search below ends.
  std::vector<size_t> first(count), known(2 * count + 1, count);  // count: a free slot
  for (size_t i = 0; i < count; ++i) {
    const OdGePoint3d& p = points[i];
    first[i] = i;
    // Not a number equals nothing, so such a point stays its own first.
    if (std::isnan(p.x + p.y + p.z)) continue;
    size_t slot = slotOf(p) % known.size();
    const auto isTaken = [&](size_t by) {
      return by < count && (points[by].x != p.x || points[by].y != p.y || points[by].z != p.z);
    };
    while (isTaken(known[slot])) slot = (slot + 1) % known.size();
    // A free slot holds count, which is above any i, so i moves in; a used one keeps its earlier
    // index. Points A B A give 0 1 0.
    first[i] = known[slot] = std::min(known[slot], i);
  }
  return first;
}

void OdGe::clip(OdGePoint3dArray& polygon, const OdGePlane& plane) {
  OdGePoint3dArray kept;
  for (int i = 0; i < polygon.size(); ++i) {
    const OdGePoint3d &a = polygon.at(i), &b = polygon.at((i + 1) % polygon.size());
    const double da = plane.signedDistanceTo(a), db = plane.signedDistanceTo(b);
    if (da >= 0) kept.append(a);
    // Adds a point only where the edge truly changes sides; an end on the plane is kept as a
    // vertex and would otherwise appear twice. Distances 1 and -3 put the cut a quarter of the way
    // from a to b.
    if ((da < 0) != (db < 0) && da != 0 && db != 0) kept.append(a + (b - a) * (da / (da - db)));
  }
  polygon = kept;
}
