/*
 * Cuts a triangulated surface at equal steps of elevation and joins the cuts into lines. The
 * elevations are listed first; each triangle then adds at most one segment to each level it
 * reaches, and chain links segments through the crossings they share. Each line becomes points, is
 * brought into a uniform direction and, if closed, is tested for being a depression. Crossings are
 * named by vertex numbers and not by coordinates, so neighbouring triangles agree on them exactly.
 * Limits on elevations and on work end the whole run with a result marked as too many.
 */
#include "dgn/source/terrain/OdDgTerrainContours.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <optional>
#include <set>

#include "dgn/source/OdDgLimits.h"
#include "kit/geometry/OdGePolygon.h"
#include "kit/runtime/OdError.h"

namespace {

// Where a contour meets the triangles: between two vertices, the lower number first, or at one.
using Crossing = std::pair<uint32_t, uint32_t>;
using Segment = std::array<Crossing, 2>;

struct Level {
  double elevation = 0;
  // Stays in the list but is not sliced, as for a minor contour that falls on a major one.
  bool isLeftOut = false;
  std::vector<Segment> segments;
  std::set<Crossing> levelEdges;  // that are segments already
};

// Heights 0, 10 and 20 cut at 5 give sides -1, 1, 1, and so crossings on the two edges at the
// lowest vertex. A triangle that only touches the level with one vertex adds nothing, and neither
// does one lying flat in it.
void slice(const OdDgTerrainTriangle& triangle, const OdGePoint3dArray& points, Level& level) {
  int sides[3] = {};
  Crossing found[3];
  size_t count = 0;
  for (size_t i = 0; i < 3; ++i) {
    const uint32_t v = triangle.vertices[i];
    const double above = points[int(v)].z - level.elevation;
    sides[i] = (above > kGeTol) - (above < -kGeTol);
    if (!sides[i]) found[count++] = {v, v};
  }
  // Two vertices at the level make the edge itself the segment. The triangle across that edge
  // finds it too, so only the first one adds it.
  if (count == 2 && !level.levelEdges.insert(std::minmax(found[0].first, found[1].first)).second)
    return;
  for (size_t i = 0; i < 3 && count < 2; ++i)
    if (const size_t next = (i + 1) % 3; sides[i] * sides[next] < 0)
      found[count++] = std::minmax(triangle.vertices[i], triangle.vertices[next]);
  // Equal crossings can come from a triangle that names a vertex twice.
  if (count == 2 && found[0] != found[1]) level.segments.push_back({found[0], found[1]});
}

std::vector<std::deque<Crossing>> chain(const std::vector<Segment>& segments) {
  // Both ends of each segment, sorted by crossing, so that the segments meeting at a place lie
  // side by side and can be found by binary search.
  std::vector<std::pair<Crossing, size_t>> ends;
  for (size_t i = 0; i < segments.size(); ++i)
    for (const Crossing& end : segments[i]) ends.emplace_back(end, i);
  std::sort(ends.begin(), ends.end());
  std::vector<bool> isUsed(segments.size());
  // Takes an unused segment that touches the place and returns its other end. Where several meet,
  // the one with the lowest index goes first.
  const auto goOnFrom = [&](const Crossing& at) -> std::optional<Crossing> {
    auto end = std::lower_bound(ends.begin(), ends.end(), std::pair(at, size_t(0)));
    for (; end != ends.end() && end->first == at; ++end) {
      if (isUsed[end->second]) continue;
      isUsed[end->second] = true;
      const Segment& s = segments[end->second];
      return s[0] == at ? s[1] : s[0];
    }
    return {};
  };

  std::vector<std::deque<Crossing>> lines;
  for (size_t i = 0; i < segments.size(); ++i) {
    if (isUsed[i]) continue;
    isUsed[i] = true;
    // Grows at the back until nothing fits, then at the front. A ring closes at the back, leaving
    // the same crossing at both ends.
    auto& line = lines.emplace_back(segments[i].begin(), segments[i].end());
    while (const auto next = goOnFrom(line.back())) line.push_back(*next);
    while (const auto next = goOnFrom(line.front())) line.push_front(*next);
  }
  return lines;
}

OdGePoint3dArray pointsOf(const std::deque<Crossing>& line, const OdGePoint3dArray& points,
                          double elevation) {
  OdGePoint3dArray result;
  for (const auto& [from, to] : line) {
    const OdGePoint3d &a = points[int(from)], &b = points[int(to)];
    // The two ends of a crossed edge lie on opposite sides by more than the tolerance, so the
    // divisor isn't zero. Between 10 and 20, the elevation 12.5 is a quarter of the way.
    OdGePoint3d p = from == to ? a : a + (b - a) * ((elevation - a.z) / (b.z - a.z));
    // Removes rounding, and the small difference that a vertex taken as level may have.
    p.z = elevation;
    // Crossings close to a shared vertex can fall together. A line may shrink to one point this
    // way, and the caller drops it.
    if (result.isEmpty() || !p.isEqualTo(result.last())) result.append(p);
  }
  return result;
}

bool isLeftOf(const OdGePoint3d& a, const OdGePoint3d& b) {
  return std::fabs(a.x - b.x) <= kGeTol ? a.y < b.y : a.x < b.x;
}

bool isClosed(const OdGePoint3dArray& line) { return line.first().isEqualTo(line.last()); }

void orient(OdGePoint3dArray& line) {
  // Open lines run from left to right.
  if (!isClosed(line)) {
    if (isLeftOf(line.last(), line.first())) std::reverse(line.begin(), line.end());
    return;
  }
  // The closing point is left out of the rotation, because it would otherwise end up inside the
  // ring as a double. It is set again from the new first point, the leftmost one.
  const auto end = line.end() - 1;
  std::rotate(line.begin(), std::min_element(line.begin(), end, isLeftOf), end);
  *end = line.first();
  OdGePoint2dArray plan;
  for (const OdGePoint3d& p : line) plan.append(p.convert2d());
  // Rings thus all turn the same way, and reversing keeps the starting point since both ends are
  // equal.
  if (odDgDoubleArea(plan) > 0) std::reverse(line.begin(), line.end());
}

// Equal stretches of a coordinate.
struct Bands {
  double low = 0, high = 0;
  size_t count = 1;
  size_t of(double v) const {
    // With low equal to high this can be 0 / 0; the comparison below is then false and the first
    // band is taken. The upper limit itself is put into the last band: of 11 bands from 0 to 100,
    // 50 falls into 5 and 100 into 10.
    const double band = (v - low) / (high - low) * double(count);
    return band > 0 ? size_t(std::min(band, double(count - 1))) : 0;
  }
};

// The points in columns, each sorted by y.
class Ground {
 public:
  // About as many columns as the square root of the number of points, so 100 points get 11. A
  // query then looks at a few columns instead of all points.
  Ground(const OdGePoint3dArray& points, const OdGeExtents3d& box)
      : bands_{box.min.x, box.max.x, size_t(std::sqrt(points.size())) + 1}, columns_(bands_.count) {
    for (const OdGePoint3d& p : points) columns_[bands_.of(p.x)].push_back(p);
    for (auto& column : columns_) std::sort(column.begin(), column.end(), isBelow);
  }
  // True if some point inside the ring lies lower and none lies at its elevation or above. A ring
  // with no points inside is no depression.
  bool isDepression(const OdGePoint3dArray& contour) const {
    OdGePoint2dArray plan;
    OdGeExtents3d box;
    for (const OdGePoint3d& p : contour) {
      plan.append(p.convert2d());
      box.addPoint(p);
    }
    const OdGe::Outline outline(plan);
    bool hasLower = false;
    for (size_t i = bands_.of(box.min.x); i <= bands_.of(box.max.x); ++i) {
      auto p = std::lower_bound(columns_[i].begin(), columns_[i].end(), box.min, isBelow);
      for (; p != columns_[i].end() && p->y <= box.max.y; ++p) {
        const bool isLower = p->z < contour.first().z;
        // Once a lower point is known, others change nothing, so the costly test against the
        // outline is skipped for them.
        if ((isLower && hasLower) || outline.locate(p->convert2d()) != OdGe::kInside) continue;
        if (!isLower) return false;
        hasLower = true;
      }
    }
    return hasLower;
  }

 private:
  static bool isBelow(const OdGePoint3d& a, const OdGePoint3d& b) { return a.y < b.y; }
  Bands bands_;
  std::vector<std::vector<OdGePoint3d>> columns_;
};

// Nothing where there are too many.
std::optional<std::vector<Level>> levelsBetween(double low, double high, double step,
                                                double leftOutStep) {
  // From 3 to 27 by 10, first is 1 and count is 3; the loop then stops before 30 and leaves 10 and
  // 20. The lowest point's own elevation is included, the highest one's is not.
  const double first = std::ceil(low / step - kGeTol), count = std::ceil(high / step) - first + 1;
  // A step of 0 makes the count infinite or NaN, and the negated comparison turns away both.
  if (!(count <= OdDgLimits::kContourElevations)) return {};
  std::vector<Level> levels;
  for (double k = 0; k < count && (first + k) * step < high; ++k) {
    Level& level = levels.emplace_back();
    // Multiplied anew each time, so that rounding errors don't add up over many levels.
    level.elevation = (first + k) * step + 0.0;  // never a negative zero
    const double tolerance = kGeTol * std::max(1.0, std::fabs(level.elevation) / 1000);
    // The remainder is the distance to the nearest multiple: with a step of 25, 50 is left out and
    // 30 stays. A step of 0 leaves out nothing.
    level.isLeftOut = leftOutStep > kGeTol &&
                      std::fabs(std::remainder(level.elevation, leftOutStep)) <= tolerance;
  }
  return levels;
}

}  // namespace

OdDgTerrainContours odDgTerrainContours(const OdGePoint3dArray& points,
                                        const std::vector<OdDgTerrainTriangle>& triangles,
                                        double interval, double leftOutInterval) {
  const OdDgTerrainContours tooMany{{}, {}, true};
  OdGeExtents3d box;
  for (const OdGePoint3d& p : points) {
    // One NaN or infinite coordinate spoils the sum, so a single test covers all three.
    if (!std::isfinite(p.x + p.y + p.z)) return tooMany;
    box.addPoint(p);
  }
  if (points.isEmpty()) return {};
  auto found = levelsBetween(box.min.z, box.max.z, std::fabs(interval), std::fabs(leftOutInterval));
  if (!found) return tooMany;
  std::vector<Level>& levels = *found;

  // Counts pairs of a triangle and a level, including levels that are left out, and so bounds the
  // time even when little is drawn.
  size_t allowed = OdDgLimits::contourSegments(triangles.size());
  for (const OdDgTerrainTriangle& t : triangles) {
    const auto z = [&](size_t i) {
      // Checked here for all three vertices, before slice uses the same numbers unchecked.
      if (t.vertices[i] >= uint32_t(points.size())) throw OdError(eInvalidIndex);
      return points[int(t.vertices[i])].z;
    };
    const auto [low, high] = std::minmax({z(0), z(1), z(2)});
    // Relies on the levels being in ascending order. The tolerance matches that of slice, so a
    // vertex just beside a level still counts.
    auto level = std::lower_bound(levels.begin(), levels.end(), low - kGeTol,
                                  [](const Level& l, double e) { return l.elevation < e; });
    for (; level != levels.end() && level->elevation <= high + kGeTol; ++level) {
      if (!allowed--) return tooMany;
      if (!level->isLeftOut) slice(t, points, *level);
    }
  }

  OdDgTerrainContours contours;
  const Ground ground(points, box);
  for (const Level& level : levels)
    for (const std::deque<Crossing>& crossings : chain(level.segments)) {
      OdGePoint3dArray line = pointsOf(crossings, points, level.elevation);
      if (line.size() < 2) continue;
      orient(line);
      // Tested after orient and appended together with the line, so that both arrays share their
      // indexes.
      contours.depressions.append(isClosed(line) && ground.isDepression(line));
      contours.lines.append(line);
    }
  return contours;
}
