/*
 * Cuts a trimmed B-spline surface into triangles and rule pieces, wholly in the plane of its
 * parameters. For triangles the loops give a box, and the box and the knots give a grid, whose
 * cells are cut by the polygon library, halved or dropped. Cells share their points except on
 * lines that may be creases. Rules are clipped by their crossings with the loops, and the pieces
 * can then be cut again at repeated knots.
 */
#include "dgn/source/solids/SurfaceParameters.h"

#include <map>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "kit/geometry/OdGePolygon.h"

namespace NURBSTools2 {

namespace {

// Grid lines nearer to each other than this are one, and shorter pieces of rules are dropped.
constexpr double kSameLine = 1e-7;
// For an element without a database, which has no host to ask.
constexpr int kUsualDensity = 10;
// From this density on a single span gets as many lines as a longer direction.
constexpr int kEvenDensity = 30;

OdGePoint2dArray cornersOf(double u0, double v0, double u1, double v1) {
  return {{u0, v0}, {u1, v0}, {u1, v1}, {u0, v1}};
}

// Knots at 0 and 1 don't count, however often they occur.
bool isSingleSpan(const OdGeKnotVector& knots) {
  return std::none_of(knots.begin(), knots.end(),
                      [](double k) { return k > kGeTol && k < 1 - kGeTol; });
}

std::vector<GridLine> gridLines(const OdGeKnotVector& knots, double from, double to, int count) {
  std::vector<GridLine> all;
  // Both ends are always lines. computeGridLines may halve a count of 2 to 1, which is raised
  // again here.
  count = std::max(count, 2);
  for (int i = 1; i + 1 < count; ++i) all.push_back({from + (to - from) * i / (count - 1), false});
  for (const double k : knots)
    if (k > from + kSameLine && k < to - kSameLine) all.push_back({k, true});
  std::sort(all.begin(), all.end(), [](GridLine a, GridLine b) { return a.at < b.at; });

  // Where a knot and an even line fall together the knot stays, so that its crease mark isn't
  // lost. The lines keep rising, as the binary search in lineFrom needs.
  std::vector<GridLine> lines{{from, true}};
  for (const GridLine& line : all)
    if (line.at > lines.back().at + kSameLine)
      lines.push_back(line);
    else if (line.mayBeCrease)
      lines.back() = line;
  lines.push_back({to, true});
  return lines;
}

// The first line that isn't below a parameter.
size_t lineFrom(const std::vector<GridLine>& lines, double at) {
  const auto isBelow = [at](const GridLine& line) { return line.at < at; };
  return size_t(std::partition_point(lines.begin(), lines.end(), isBelow) - lines.begin());
}

bool isOnCrease(const std::vector<GridLine>& lines, double at) {
  const size_t i = lineFrom(lines, at - kSameLine);
  return i < lines.size() && lines[i].mayBeCrease && lines[i].at <= at + kSameLine;
}

// Cells count from 0, behind the first line, column by column.
class Cells {
 public:
  // The cells of the grid through which an edge of a loop may run.
  Cells(const Grid& grid, const TrimLoops& loops)
      : rows_(grid.v.size() - 1), isCut_((grid.u.size() - 1) * rows_) {
    for (const OdGePoint2dArray& loop : loops)
      for (int i = 0; i < loop.size(); ++i) {
        const OdGePoint2d &a = loop[i], &b = loop[(i + 1) % loop.size()];
        const auto [u0, u1] = between(grid.u, a.x, b.x);
        const auto [v0, v1] = between(grid.v, a.y, b.y);
        // Marks the whole rectangle of cells around the edge, also those that a slanting edge
        // misses. A cell too many only goes to the polygon library.
        for (size_t u = u0; u < u1; ++u)
          for (size_t v = v0; v < v1; ++v) isCut_[u * rows_ + v] = true;
      }
  }
  bool isCut(size_t u, size_t v) const { return isCut_[u * rows_ + v]; }

 private:
  // An edge that runs along a line cuts no cell.
  static std::pair<size_t, size_t> between(const std::vector<GridLine>& lines, double a, double b) {
    // With lines at 0, 0.5 and 1, an edge from 0.2 to 0.7 gives cells 0 and 1. One that stays at
    // 0.5 gives the empty range from 1 to 1, because the tolerance moves the two searches to
    // either side of the line.
    const size_t behindLow = lineFrom(lines, std::min(a, b) + kGeTol);
    const size_t behindHigh = lineFrom(lines, std::max(a, b) - kGeTol);
    // The limits keep an edge that leaves the grid within the cells there are.
    return {std::max<size_t>(behindLow, 1) - 1, std::min(behindHigh, lines.size() - 1)};
  }
  size_t rows_;
  std::vector<bool> isCut_;
};

// An odd count is inside: a point in a hole lies in the outline and in the hole, which makes two.
bool isInside(const OdGePoint2d& point, const TrimLoops& loops) {
  const auto holds = [&point](const OdGePoint2dArray& loop) { return isPointInLoop(point, loop); };
  return std::count_if(loops.begin(), loops.end(), holds) % 2;
}

// For each cell three corners for each triangle. Only the cells that an outline runs through need
// the polygon library.
std::vector<OdGePoint2dArray> cutIntoTriangles(const Grid& grid, const TrimLoops& loops) {
  const Cells cells(grid, loops);
  std::optional<OdGeArea> area;
  std::vector<OdGePoint2dArray> triangles;
  for (size_t u = 0; u + 1 < grid.u.size(); ++u) {
    const double left = grid.u[u].at, right = grid.u[u + 1].at;
    std::optional<OdGeArea> column;
    for (size_t v = 0; v + 1 < grid.v.size(); ++v) {
      const double low = grid.v[v].at, high = grid.v[v + 1].at;
      if (cells.isCut(u, v)) {
        // The outline is built at the first cut cell and narrowed to a column at the first one
        // there, so that each cell is cut out of a strip and not out of the whole outline.
        if (!area) area.emplace(loops);
        if (!column) column = area->intersection(OdGeExtents2d{{left, 0}, {right, 1}});
        triangles.push_back(
            column->intersection(OdGeExtents2d{{left, low}, {right, high}}).triangles());
      } else if (isInside({(left + right) / 2, (low + high) / 2}, loops)) {
        const OdGePoint2dArray cell = cornersOf(left, low, right, high);
        triangles.push_back({cell[0], cell[1], cell[2], cell[0], cell[2], cell[3]});
      }
    }
  }
  return triangles;
}

}  // namespace

TrimLoops collectTrimLoops(const OdDgBSplineSurface& element) {
  TrimLoops loops = element.getBoundaries();
  // Loops that don't enclose the surface are holes in it. With the whole square as one more loop,
  // a point within a hole lies in two loops and is outside by the odd count.
  if (!element.getBoundariesEncloseFlag() || loops.isEmpty())
    loops.insertAt(0, cornersOf(0, 0, 1, 1));
  return loops;
}

OdGeExtents2d boxOf(const TrimLoops& loops) {
  OdGeExtents2d box;
  // Loops may reach beyond the square, but the grid must not, since the surface has no parameters
  // there.
  for (const OdGePoint2dArray& loop : loops)
    for (const OdGePoint2d& p : loop)
      box.addPoint({std::clamp(p.x, 0.0, 1.0), std::clamp(p.y, 0.0, 1.0)});
  return box;
}

bool isPointInLoop(const OdGePoint2d& point, const OdGePoint2dArray& loop) {
  return OdGe::locate(point, loop, 0, 0) == OdGe::kInside;
}

Grid computeGridLines(const OdDgBSplineSurface& element, const OdGeNurbSurface& surface,
                      const OdGeExtents2d& box, int density, bool useRuleLines) {
  if (density < 0)
    density = element.database() ? element.database()->getHostAppServices().getSurfaceRuleLines()
                                 : kUsualDensity;
  const auto count = [&](uint32_t rules) {
    // Rules count lines, density counts spaces: 5 rules are 4 spaces, and the 1 added below makes
    // 5 lines again. 64 bits hold any rule count until it is limited.
    const int64_t spaces = useRuleLines && rules > 2 ? int64_t(rules) - 1 : density;
    return int(std::clamp<int64_t>(spaces, 1, OdDgLimits::kSweepDensity)) + 1;
  };
  int u = count(element.getNumberOfURules()), v = count(element.getNumberOfVRules());
  // A direction of a single span gives half of its lines to the other one. At density 10 both
  // start with 11; a single span in u makes that 5 and 22, and one in v as well makes it 10 and
  // 11.
  if (density < kEvenDensity && isSingleSpan(surface.u().knots)) {
    u /= 2;
    v *= 2;
  }
  if (density < kEvenDensity && isSingleSpan(surface.v().knots)) {
    v /= 2;
    u *= 2;
  }
  return {gridLines(surface.u().knots, box.min.x, box.max.x, u),
          gridLines(surface.v().knots, box.min.y, box.max.y, v)};
}

Triangulation triangulateSurface(const OdDgBSplineSurface& element,
                                 const OdGeNurbSurface& surface) {
  const TrimLoops loops = collectTrimLoops(element);
  const OdGeExtents2d box = boxOf(loops);
  const Grid grid = computeGridLines(element, surface, box);
  std::vector<OdGePoint2dArray> cells = cutIntoTriangles(grid, loops);
  const auto isEmpty = [](const OdGePoint2dArray& cell) { return cell.isEmpty(); };
  // This also holds when there are no cells at all.
  if (std::all_of(cells.begin(), cells.end(), isEmpty))
    cells = cutIntoTriangles(grid, {cornersOf(box.min.x, box.min.y, box.max.x, box.max.y)});

  Triangulation t;
  // On a crease each cell has points of its own: their normals differ.
  std::map<std::tuple<double, double, const OdGePoint2dArray*>, int> known;
  // The address of a cell is part of the key of its crease points, so the cells must stay where
  // they are during this loop. Other points have a null there and are found again by their
  // parameters alone.
  for (const OdGePoint2dArray& cell : cells)
    for (int i = 0; i < cell.size(); ++i) {
      const OdGePoint2d& p = cell[i];
      const bool mayBeOnCrease = isOnCrease(grid.u, p.x) || isOnCrease(grid.v, p.y);
      const auto [it, isNew] =
          known.emplace(std::tuple(p.x, p.y, mayBeOnCrease ? &cell : nullptr), t.points.size());
      if (isNew) {
        t.points.append(p);
        t.mayBeOnCrease.push_back(mayBeOnCrease);
      }
      // A shell's face list has the number of corners before each face: 3, a, b, c.
      if (i % 3 == 0) t.triangles.push_back(3);
      t.triangles.push_back(it->second);
    }
  return t;
}

std::vector<RulePiece> clipIsoLines(TrimLoops& loops, const OdGeDoubleArray& params,
                                    bool constantU) {
  // Swaps the parameters for a rule of constant v, so that below each rule lies at x equal to its
  // parameter. Used twice it gives the point back.
  const auto turned = [=](const OdGePoint2d& p) { return constantU ? p : OdGePoint2d(p.y, p.x); };
  std::vector<RulePiece> pieces;
  for (const double at : params) {
    std::vector<double> hits;
    for (OdGePoint2dArray& loop : loops) {
      const OdGePoint2dArray before = std::exchange(loop, {});
      for (int i = 0; i < before.size(); ++i) {
        const OdGePoint2d a = turned(before[i]), b = turned(before[(i + 1) % before.size()]);
        loop.append(before[i]);
        // A vertex on the rule counts as not above it. A loop that goes on through the vertex
        // therefore crosses once, one that only touches it twice or not at all, and an edge along
        // the rule never. The division below can't be by 0 either.
        if ((a.x > at) == (b.x > at)) continue;
        const OdGePoint2d hit(at, a.y + (b.y - a.y) * (at - a.x) / (b.x - a.x));
        if (std::isfinite(hit.y)) hits.push_back(hit.y);
        // A hit at a corner adds no point, as the loop has one there.
        if (!hit.isEqualTo(a) && !hit.isEqualTo(b)) loop.append(turned(hit));
      }
    }
    std::sort(hits.begin(), hits.end());
    // The hits of all loops are paired in rising order, which is the odd count again: 0.2, 0.4,
    // 0.6 and 0.9 give 0.2 to 0.4 and 0.6 to 0.9, with a hole between.
    for (size_t i = 0; i + 1 < hits.size(); i += 2) {
      const OdGeInterval along{std::max(hits[i], 0.0), std::min(hits[i + 1], 1.0)};
      if (along.length() > kSameLine) pieces.push_back({at, along});
    }
  }
  return pieces;
}

std::vector<RulePiece> splitAtCreaseKnots(const OdGeNurbSurface& surface,
                                          const std::vector<RulePiece>& pieces, bool constantU) {
  // A rule of constant u runs along v, so it meets the knots of v.
  const OdGeKnotVector& knots = (constantU ? surface.v() : surface.u()).knots;
  std::vector<RulePiece> parts;
  for (RulePiece rest : pieces) {
    for (int i = 1; i < knots.size(); ++i) {
      const double k = knots[i];
      const bool isWithin = k > rest.along.lower + kSameLine && k < rest.along.upper - kSameLine;
      // With knots 0 0 0.5 0.5 1 1 a piece from 0 to 1 is cut at the second 0.5. A third 0.5 would
      // cut nothing, since the rest begins there by then.
      if (isWithin && k - knots[i - 1] <= kGeTol)
        parts.push_back({rest.at, {std::exchange(rest.along.lower, k), k}});
    }
    parts.push_back(rest);
  }
  return parts;
}

}  // namespace NURBSTools2
