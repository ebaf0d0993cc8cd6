/*
 * Checks where lines, elliptic arcs and spline curves meet, and evaluates a small spline surface.
 * The line tests are tables whose rows carry the shapes, the expected outcome and a label that is
 * printed on failure. Lines and planes give one point through an output argument, while arcs and
 * curves give an array. Where crossings have no round coordinates, the points found are checked by
 * their distance to both curves.
 */
#include "kit/geometry/OdGeIntersect.h"

#include <gmock/gmock.h>

#include "kit/geometry/OdGeNurbCurve3d.h"
#include "kit/geometry/OdGeNurbSurface.h"

namespace {
OdGeLineSeg3d line(const OdGePoint3d& a, const OdGePoint3d& b) { return {a, b}; }
}  // namespace

TEST(OdGeIntersect, lines) {
  const struct {
    const char* what;
    OdGeLineSeg3d a, b;
    // meet is the answer for lines without ends, withinSegments the answer when the crossing has
    // to lie on both segments. In "beyond an end" the first segment stops at (1, 1, 1) and would
    // have to go on to reach (2, 2, 1), so the two differ.
    bool meet, withinSegments;
  } cases[] = {
      {"crossing", line({0, 0, 1}, {4, 4, 1}), line({0, 4, 1}, {4, 0, 1}), true, true},
      {"beyond an end", line({0, 0, 1}, {1, 1, 1}), line({0, 4, 1}, {4, 0, 1}), true, false},
      {"at an end", line({0, 0, 1}, {2, 2, 1}), line({0, 4, 1}, {4, 0, 1}), true, true},
      {"passing", line({0, 0, 1}, {4, 4, 1}), line({0, 4, 2}, {4, 0, 2}), false, false},
      {"parallel", line({0, 0, 1}, {4, 4, 1}), line({1, 0, 1}, {5, 4, 1}), false, false},
      {"a point", line({0, 0, 1}, {0, 0, 1}), line({0, 4, 1}, {4, 0, 1}), false, false}};
  for (const auto& c : cases) {
    OdGePoint3d p;
    EXPECT_EQ(OdGe::intersect(c.a, c.b, OdGe::kUnbounded, p), c.meet) << c.what;
    // The rows that meet are laid out to cross at (2, 2, 1); for the others p is not looked at.
    EXPECT_TRUE(!c.meet || p.isEqualTo({2, 2, 1}, 1e-12)) << c.what;
    EXPECT_EQ(OdGe::intersect(c.a, c.b, OdGe::kWithinSegments, p), c.withinSegments) << c.what;
  }
  OdGePoint3d p;
  // x grows by 1 while z falls by 1, so height 0 is reached at x = 5, far past the segment's end:
  // against a plane the segment counts as an endless line.
  EXPECT_TRUE(OdGe::intersect(line({0, 0, 5}, {1, 0, 4}), OdGePlane(), p));
  EXPECT_TRUE(p.isEqualTo({5, 0, 0}, 1e-12));
  EXPECT_FALSE(OdGe::intersect(line({0, 0, 5}, {1, 0, 5}), OdGePlane(), p));
}

TEST(OdGeIntersect, lineWithArc) {
  const OdGeEllipArc3d ellipse({10, 0, 3}, {1, 0, 0}, {0, 1, 0}, 5, 2);
  // Angles 0 to pi keep the half with y above 0, so a line at x = 10 finds y = 2 but not y = -2.
  const OdGeEllipArc3d upper({10, 0, 3}, {1, 0, 0}, {0, 1, 0}, 5, 2, 0, kPi);
  const struct {
    const char* what;
    OdGeLineSeg3d line;
    OdGeEllipArc3d arc;
    // In the order of the line's direction, hence the swapped pair in "backwards". The arc is a
    // curve and no area: crossing its plane at x = 11, inside the ellipse, gives nothing.
    OdGePoint3dArray points;
  } cases[] = {{"through", line({0, 0, 3}, {1, 0, 3}), ellipse, {{5, 0, 3}, {15, 0, 3}}},
               {"backwards", line({1, 0, 3}, {0, 0, 3}), ellipse, {{15, 0, 3}, {5, 0, 3}}},
               {"touching", line({0, 2, 3}, {1, 2, 3}), ellipse, {{10, 2, 3}}},
               {"beside", line({0, 2.1, 3}, {1, 2.1, 3}), ellipse, {}},
               {"half", line({10, -9, 3}, {10, 0, 3}), upper, {{10, 2, 3}}},
               {"above", line({0, 0, 4}, {1, 0, 4}), ellipse, {}},
               {"piercing", line({15, 0, 0}, {15, 0, 1}), ellipse, {{15, 0, 3}}},
               {"piercing the area", line({11, 0, 0}, {11, 0, 1}), ellipse, {}}};
  for (const auto& c : cases) {
    const OdGePoint3dArray points = OdGe::intersect(c.line, c.arc);
    ASSERT_EQ(points.size(), c.points.size()) << c.what;
    for (int i = 0; i < points.size(); ++i)
      EXPECT_TRUE(points.at(i).isEqualTo(c.points.at(i), 1e-6)) << c.what;
  }
}

TEST(OdGeIntersect, curvesInATurnedPlane) {
  const OdGeMatrix3d turn = OdGeMatrix3d::rotation(1.1, {1, 2, 3}, {4, 0, 9});
  OdGeNurbCurve3d wave(3, OdGeKnotVector(),
                       {{0, 0, 0}, {10, 20, 0}, {20, -20, 0}, {30, 20, 0}, {40, 0, 0}});
  OdGeEllipArc3d ellipse({20, 0, 0}, {1, 0, 0}, {0, 1, 0}, 15, 3);
  OdGeLineSeg3d axis({-5, 1, 0}, OdGePoint3d(45, 1, 0));
  for (OdGeCurve3d* c : {static_cast<OdGeCurve3d*>(&wave), static_cast<OdGeCurve3d*>(&ellipse),
                         static_cast<OdGeCurve3d*>(&axis)})
    c->transformBy(turn);
  // The shapes were built at z = 0, so the plane needs the same turn or they would no longer lie
  // in it.
  const OdGePlane plane(turn * OdGePoint3d(), turn * OdGeVector3d::kZAxis);
  const struct {
    const OdGeCurve3d &a, &b;
    // The wave starts and ends at height 0 and passes the axis at height 1 up, down, up and down,
    // which makes 4.
    int points;
  } cases[] = {{wave, axis, 4}, {axis, ellipse, 2}, {wave, ellipse, 2}};
  for (const auto& c : cases) {
    const OdGePoint3dArray points = OdGe::intersect(c.a, c.b, plane);
    EXPECT_EQ(points.size(), c.points);
    for (const OdGePoint3d& p : points) {
      EXPECT_LE(c.a.distanceTo(p), 1e-9);
      EXPECT_LE(c.b.distanceTo(p), 1e-9);
    }
  }
}

TEST(OdGeNurbSurface, pointsNormalsAndCurves) {
  // A saddle over a net of 3 by 4 points.
  OdGePoint3dArray net;
  // The second index runs fastest, matching 3 points in u and 4 in v.
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 4; ++j) net.append({i * 1.0, j * 1.0, i == 1 ? 2.0 : 0.0});
  const OdGeNurbSurface surface({2, 3, {}}, {3, 4, {}}, net);
  OdGeVector3d normal;
  // Halfway in u the middle row weighs 2 * 0.5 * 0.5 = 0.5, so its height 2 gives 1. That is the
  // top of the arch, where the normal points straight up.
  EXPECT_TRUE(surface.evalPoint(0.5, 0.5, &normal).isEqualTo({1, 1.5, 1}, 1e-12));
  EXPECT_TRUE(normal.isEqualTo({0, 0, 1}, 1e-12));
  for (double t : {0.0, 0.3, 1.0}) {
    EXPECT_TRUE(surface.curveAtU(0.2).evalPoint(t).isEqualTo(surface.evalPoint(0.2, t), 1e-12));
    EXPECT_TRUE(surface.curveAtV(0.7).evalPoint(t).isEqualTo(surface.evalPoint(t, 0.7), 1e-12));
  }
  // 3 by 5 does not match the 12 points of the net, and degree 3 in the next line would need 4
  // points where there are 3.
  EXPECT_THROW(OdGeNurbSurface({2, 3, {}}, {3, 5, {}}, net), OdError);
  EXPECT_THROW(OdGeNurbSurface({3, 3, {}}, {3, 4, {}}, net), OdError);
  EXPECT_THROW(OdGeNurbSurface().evalPoint(0, 0), OdError);
}
