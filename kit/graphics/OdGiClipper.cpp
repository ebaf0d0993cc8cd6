/*
 * Works in the flat coordinates of the clip boundary: the constructor turns the boundary into
 * closed loops and two depth limits, each query takes its points there with toPlane_, and results
 * go back with toWorld_. isInside is the test for a single point that locate and clipLine rely on.
 * clipArea cuts by depth first, while its points still have one, and then intersects flat
 * outlines. The queries change no state, so they may come in any order.
 */
#include "kit/graphics/OdGiClipper.h"

#include "kit/geometry/OdGePlane.h"

OdGiClipper::OdGiClipper(const OdGiClipBoundary& b, const OdGeMatrix3d& modelToWorld)
    : toWorld_(modelToWorld * b.inverseBlockTransform) {
  if (!toWorld_.inverse(toPlane_)) return;  // without loops everything is seen
  if (b.clippingFront) front_ = b.frontClip;
  if (b.clippingBack) back_ = b.backClip;
  // Two points are opposite corners: (0,0) and (4,3) become the rectangle (0,0), (4,0), (4,3),
  // (0,3).
  if (b.points.size() == 2) {
    const OdGePoint2d &p = b.points[0], &q = b.points[1];
    loops_.append(OdGePoint2dArray{p, {q.x, p.y}, q, {p.x, q.y}});
  } else if (b.loops.empty()) {
    loops_.append(b.points);
  }
  int at = 0;
  for (int loop : b.loops) {
    // The sign of a count is ignored, and its size is held to the points that remain: with 10
    // points, counts 4 and -8 give loops of 4 and 6.
    const int size = std::min(std::abs(loop), b.points.size() - at);
    OdGePoint2dArray points;
    for (int i = 0; i < size; ++i) points.append(b.points[at + i]);
    loops_.append(points);
    at += size;
  }
}

template <class Each>
static void forEachEdge(const OdArray<OdGePoint2dArray>& loops, Each each) {
  for (const OdGePoint2dArray& loop : loops)
    for (int i = 0, n = loop.size(); i < n; ++i) each(loop[i], loop[i + 1 < n ? i + 1 : 0]);
}

bool OdGiClipper::isInside(const OdGePoint3d& p) const {
  bool inside = loops_.isEmpty();
  forEachEdge(loops_, [&](const OdGePoint2d& a, const OdGePoint2d& b) {
    // Counts the edges to the right of the point; an odd number means inside, so holes work
    // whichever way they run. The uneven comparison counts a corner shared by two edges once and
    // keeps level edges out of the division.
    if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + (b.x - a.x) * (p.y - a.y) / (b.y - a.y))
      inside = !inside;
  });
  return inside && p.z <= front_ && p.z >= back_;
}

OdGiClipper::Location OdGiClipper::locate(int count, const OdGePoint3d* points) const {
  OdGeExtents3d box;
  for (int i = 0; i < count; ++i) box.addPoint(toPlane_ * points[i]);
  if (count < 2) return count && isInside(box.min) ? kInside : kOutside;
  bool across =
      (box.max.z > front_ && box.min.z < front_) || (box.max.z > back_ && box.min.z < back_);
  forEachEdge(loops_, [&](const OdGePoint2d& a, const OdGePoint2d& b) {
    // Compares only bounding boxes, so a slanted edge near the points can give kAcross though it
    // misses them.
    across = across || (std::min(a.x, b.x) <= box.max.x && std::max(a.x, b.x) >= box.min.x &&
                        std::min(a.y, b.y) <= box.max.y && std::max(a.y, b.y) >= box.min.y);
  });
  return across ? kAcross : isInside(box.min) ? kInside : kOutside;
}

std::vector<OdGePoint3dArray> OdGiClipper::clipLine(int count, const OdGePoint3d* points) const {
  std::vector<OdGePoint3dArray> parts;
  bool joins = false;  // the next piece goes on where the last one ended
  std::vector<double> cuts;
  for (int i = 0; i + 1 < count; ++i) {
    const OdGePoint3d a = toPlane_ * points[i], b = toPlane_ * points[i + 1];
    const OdGeVector3d along = b - a;
    const OdGeVector2d d = along.convert2d();
    cuts = {0, 1};
    const auto cut = [&cuts](double at) {
      if (at > 0 && at < 1) cuts.push_back(at);
    };
    forEachEdge(loops_, [&](const OdGePoint2d& p, const OdGePoint2d& q) {
      const OdGeVector2d edge = q - p, from = p - a.convert2d();
      const double cross = d.cross(edge), on = from.cross(d);
      // The two quotients are shares of the edge and of the segment: from (0,0) to (10,0), an edge
      // from (4,-1) to (4,1) gives 10/20 and 8/20, so the cut is at 0.4.
      if (cross != 0 && on / cross >= 0 && on / cross <= 1) cut(from.cross(edge) / cross);
    });
    for (double level : {front_, back_})
      if (std::fabs(level) < 1e300 && along.z != 0) cut((level - a.z) / along.z);
    std::sort(cuts.begin(), cuts.end());
    for (size_t c = 0; c + 1 < cuts.size(); ++c) {
      const double from = cuts[c], to = cuts[c + 1];
      // The line passes no boundary between two cuts, so the middle speaks for the whole piece.
      const bool seen = isInside(a + along * ((from + to) / 2));
      if (seen && !joins) parts.emplace_back().append(toWorld_ * (a + along * from));
      if (seen && joins && c) parts.back().removeLast();  // it only touches the boundary there
      if (seen) parts.back().append(to == 1 ? points[i + 1] : toWorld_ * (a + along * to));
      joins = seen;
    }
  }
  return parts;
}

std::vector<OdGiClipper::Loop> OdGiClipper::clipArea(const std::vector<Loop>& area) const {
  OdArray<OdGePoint2dArray> flat;
  OdGePoint3dArray all;
  for (const Loop& loop : area) {
    OdGePoint3dArray points;
    for (const OdGePoint3d& p : loop.points) points.append(toPlane_ * p);
    if (front_ < 1e300) OdGe::clip(points, OdGePlane({0, 0, front_}, -OdGeVector3d::kZAxis));
    if (back_ > -1e300) OdGe::clip(points, OdGePlane({0, 0, back_}, OdGeVector3d::kZAxis));
    OdGePoint2dArray own;
    for (const OdGePoint3d& p : points) own.append(p.convert2d());
    flat.append(own);
    all.append(points);
  }
  OdGePlane plane;
  // The flat contours are lifted back along Z below, which an upright plane has no single depth
  // for.
  const bool lies =
      plane.fit(all, 1e-6) == OdGePlane::kFitted && std::fabs(plane.normal().z) > 1e-6;
  std::vector<Loop> parts;
  if (!lies) return parts;
  OdGeArea seen(flat);
  if (!loops_.isEmpty()) seen = seen.intersection(OdGeArea(loops_));
  for (const OdGeArea::Contour& c : seen.contours()) {
    Loop& part = parts.emplace_back();
    part.isHole = c.isHole;
    for (const OdGePoint2d& p : c.points)
      part.points.append(toWorld_ * plane.project(OdGePoint3d(p), OdGeVector3d::kZAxis));
  }
  return parts;
}
