/*
 * Turns an element's gradient fill into a mesh of small triangles with a colour for each vertex.
 * The boundary loops are triangulated flat in their own plane, the corners are put back into the
 * world, and long edges are halved until colours blended between vertices come close to the
 * gradient. Each vertex is then mapped into a unit square around the area, where its colour is
 * worked out from the gradient's mode, angle and keys. Colouring has to come last, because the
 * halving appends vertices to the same shell.
 */
#include "dgn/source/elements/OdDgGradientTriangulator.h"

#include <map>

#include "dgn/source/elements/OdDgBoundaryLoopSet.h"
#include "kit/geometry/OdGePolygon.h"

namespace {

// Halves the longest edge of a triangle until all are short enough. Neighbours share the new
// vertices.
class OdDgGradientTriangulator {
 public:
  // The threshold must be above zero, or the halving would not end; buildGradientShell() sees to
  // that.
  OdDgGradientTriangulator(OdDgGradientShell& out, double threshold)
      : out_(out), threshold_(threshold) {}

  // An edge is halved exactly if it is longer than the threshold, whichever triangle it is met in,
  // so neighbours agree and no gaps open between them. With sides 3, 4, 5 and a threshold of 3,
  // the 5 is halved, then the 4 in one of the halves, which makes three faces.
  void triangleOut(int v0, int v1, int v2) {
    std::vector<std::array<int, 3>> pending{{v0, v1, v2}};
    while (!pending.empty()) {
      const auto [a, b, c] = pending.back();
      pending.pop_back();
      const double ab = distance(a, b), bc = distance(b, c), ca = distance(c, a);
      const double longest = std::max({ab, bc, ca});
      const auto split = [&](int from, int to, int opposite) {
        const int middle = edgeMidpoint(from, to);
        // Both halves keep the turning direction of the whole, as long as the caller passes the
        // corners in cyclic order.
        pending.push_back({from, middle, opposite});
        pending.push_back({middle, to, opposite});
      };
      if (longest <= threshold_)
        out_.faces.insert(out_.faces.end(), {3, a, b, c});
      else if (longest == ab)
        split(a, b, c);
      else if (longest == bc)
        split(b, c, a);
      else
        split(c, a, b);
    }
  }

 private:
  double distance(int a, int b) const { return out_.vertices[a].distanceTo(out_.vertices[b]); }

  int edgeMidpoint(int a, int b) {
    // The smaller index goes first, so both triangles at an edge find the same midpoint, whichever
    // way round they name it.
    const auto [it, isNew] = midpoints_.emplace(std::minmax(a, b), int(out_.vertices.size()));
    if (isNew) {
      const OdGePoint3d p = out_.vertices[a], q = out_.vertices[b];
      out_.vertices.append(p + (q - p) / 2);
    }
    return it->second;
  }

  OdDgGradientShell& out_;
  const double threshold_;
  std::map<std::pair<int, int>, int> midpoints_;
};

// From the world to where the area fills the unit square. Round gradients keep their shape: their
// square is as wide as the area's longer side.
OdGeMatrix3d toUnitSquare(const OdGePoint3dArray& points, bool isRound, bool is3d) {
  const OdGeVector3d normal = computePointsNormal(points, true);
  const bool isFlat = normal.isParallelTo(OdGeVector3d::kZAxis);
  OdGeMatrix3d turn;
  if (!isFlat) {
    OdGeExtents3d box;
    for (const OdGePoint3d& p : points) box.addPoint(p);
    const OdGeVector3d lean{0, normal.y, normal.z};
    // A normal along x has no lean to measure an angle from.
    const double aboutX =
        lean.isZeroLength() ? 0 : OdGeVector3d::kZAxis.angleTo(lean, OdGeVector3d::kXAxis);
    const OdGeVector3d leaning = OdGeVector3d::kZAxis.rotateBy(aboutX, OdGeVector3d::kXAxis);
    const double aboutY = leaning.angleTo(normal, OdGeVector3d::kYAxis);
    turn = (OdGeMatrix3d::rotation(aboutX, OdGeVector3d::kXAxis, box.center()) *
            OdGeMatrix3d::rotation(aboutY, OdGeVector3d::kYAxis, box.center()))
               .inverse();
  }
  OdGeExtents3d box;
  for (const OdGePoint3d& p : points) box.addPoint(turn * p);
  // The lower bound keeps the scaling below from dividing by zero.
  double width = std::max(box.max.x - box.min.x, kGeTol),
         height = std::max(box.max.y - box.min.y, kGeTol);
  OdGePoint3d corner = box.min;
  if (isRound) {
    width = height = std::max(width, height);
    // An area of 4 by 2 from the origin gets a square 4 wide with its corner at (0, -1), so it
    // fills v from 0.25 to 0.75.
    corner = {box.center().x - width / 2, box.center().y - width / 2, box.min.z};
  }
  OdGeMatrix3d square = OdGeMatrix3d::scaling({1 / width, 1 / height, 1}) *
                        OdGeMatrix3d::translation(-corner.asVector()) * turn;
  if (isFlat && is3d && normal.z > 0)  // seen from behind
    square = OdGeMatrix3d::rotation(kPi, OdGeVector3d::kYAxis, {0.5, 0.5, 0}) * square;
  return square;
}

}  // namespace

OdCmColor gradientColorAt(const OdDgGradientFill& g, double u, double v) {
  u = std::clamp(u, 0.0, 1.0) - 0.5;
  v = std::clamp(v, 0.0, 1.0) - 0.5;
  // Shrinks the turned square to fit again. At 45 degrees the corner (0.5, 0.5) comes to x = 0.5,
  // so a linear gradient still ends at t = 1.
  const double c = std::cos(g.getAngle()), s = std::sin(g.getAngle()),
               fit = 1 / (std::fabs(c) + std::fabs(s));
  const double x = (u * c + v * s) * fit, y = (v * c - u * s) * fit;
  double t = 0;
  switch (g.getMode()) {
    case OdDgGradientFill::kLinear:
      t = x + 0.5;
      break;
    case OdDgGradientFill::kCylinder:
      t = 1 - 4 * x * x;
      break;
    case OdDgGradientFill::kSphere:
      // Falls to -1 in the corners; the clamping of part below turns that into the colour of an
      // end key.
      t = 1 - 4 * (x * x + y * y);
      break;
    case OdDgGradientFill::kCurved:
    case OdDgGradientFill::kHemisphere:
      t = std::max(0.0, 1 - (x * x + (y + 0.5) * (y + 0.5)));
      break;
    default:
      return OdCmColor::rgb(255, 255, 255);
  }
  if (g.getInvert()) t = 1 - t;
  const std::vector<OdDgGradientFill::Key>& keys = g.keys();
  // The keys must be in ascending order and there must be at least one. With keys at 0, 0.5 and 1,
  // t = 0.75 stops at the third, and part is 0.5 between the second and third: a channel going
  // from 100 to 200 gives 150.
  size_t at = 0;
  while (at + 1 < keys.size() && keys[at].position < t) ++at;
  const OdDgGradientFill::Key &next = keys[at], &last = keys[at ? at - 1 : 0];
  const double apart = next.position - last.position;
  const double part = apart > kGeTol ? std::clamp((t - last.position) / apart, 0.0, 1.0) : 0;
  const auto channel = [&](int shift) {
    const int from = int(last.color >> shift & 255), to = int(next.color >> shift & 255);
    return int(std::floor(from + part * (to - from) + 0.5));
  };
  return OdCmColor::rgb(channel(0), channel(8), channel(16));
}

bool buildGradientShell(const OdDgGradientFill& gradient, const OdDgGraphicsElement& element,
                        double deviation, double longestEdge, OdDgGradientShell& shell) {
  OdDgBoundaryLoopSet area;
  try {
    area.initInOwnPlane(element, deviation);
  } catch (const OdError&) {
    return false;  // it has no inside
  }
  OdGePoint3dArray points;
  for (const OdDgBoundaryLoop& loop : area.loops)
    for (const OdGePoint3d& p : loop.points) points.append(area.plane * p);
  OdGeExtents3d box;
  for (const OdGePoint3d& p : points) box.addPoint(p);
  const OdGeVector3d size = box.max - box.min;
  constexpr double kMostSideBySide = 30;
  // Limits the number of triangles: for an area 300 long, an edge of 2 is raised to 10.
  longestEdge = std::max(longestEdge, std::max({size.x, size.y, size.z}) / kMostSideBySide);
  // Written as a negation so that a NaN is refused as well.
  if (!(longestEdge > kGeTol)) return false;

  OdArray<OdGePoint2dArray> flat;
  for (const OdDgBoundaryLoop& loop : area.loops) {
    flat.append(OdGePoint2dArray());
    for (const OdGePoint3d& p : loop.points) flat.last().append(p.convert2d());
  }
  shell = {};
  std::map<std::pair<double, double>, int> corners;
  std::vector<int> triangles;
  for (const OdGePoint2d& p : OdGeArea(flat).triangles()) {
    // The triangles come as loose points. Equal coordinates must become one index, or
    // edgeMidpoint() couldn't tell that two triangles share an edge.
    const auto [it, isNew] = corners.emplace(std::pair(p.x, p.y), int(shell.vertices.size()));
    if (isNew) shell.vertices.append(area.plane * OdGePoint3d(p, area.extents.min.z));
    triangles.push_back(it->second);
  }
  OdDgGradientTriangulator triangulator(shell, longestEdge);
  for (size_t i = 0; i + 2 < triangles.size(); i += 3)
    triangulator.triangleOut(triangles[i], triangles[i + 1], triangles[i + 2]);

  const int mode = gradient.getMode();
  const bool isRound = mode == gradient.kSphere || mode == gradient.kHemisphere;
  const OdGeMatrix3d square = toUnitSquare(points, isRound, element.is3dElement());
  for (const OdGePoint3d& p : shell.vertices) {
    const OdGePoint3d uv = square * p;
    // The colours run parallel to the vertices, one for each in the same order.
    shell.colors.push_back(gradientColorAt(gradient, uv.x, uv.y).value());
  }
  return !shell.faces.empty();
}
