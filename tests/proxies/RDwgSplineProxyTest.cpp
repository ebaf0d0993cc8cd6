/*
 * Checks the spline proxy against references that do not come from it: dense samples of the
 * curves, counted changes of sign, and points worked out by hand. The fixture installs the proxy
 * in RSpline for the whole suite, and the tests call that same object directly. They cover splines
 * made from fit points, lengths and splitting, approximation by arcs, and above all intersections,
 * where both the number of points and their places have to be right. Shapes are also moved far
 * from the origin and swapped, since neither may change the result.
 */
#include "proxies/RDwgSplineProxy.h"

#include <gmock/gmock.h>

#include <random>

#include "host/shapes/RArc.h"
#include "host/shapes/REllipse.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RPolyline.h"

namespace {
// The proxy is installed once before the first test and taken out after the last one. The member
// is set anew for each test, after the installation, and its cast holds only as long as nothing
// else is installed in between.
class SplineProxy : public testing::Test {
 protected:
  static void SetUpTestSuite() { RSpline::setSplineProxy(new RDwgSplineProxy); }
  static void TearDownTestSuite() { RSpline::setSplineProxy(nullptr); }
  RDwgSplineProxy& proxy = static_cast<RDwgSplineProxy&>(*RSpline::getSplineProxy());
};

RSpline wave(int points = 9, int degree = 3) {
  QList<RVector> p;
  // Even points lie low and odd ones high, so the curve swings up and down; adding i makes it
  // climb slowly and keeps the swings from being equal.
  for (int i = 0; i < points; ++i) p.append(RVector(i * 10, i % 2 ? 15 + i : -12 + i));
  return RSpline(p, degree);
}

RSpline loop() {
  RSpline spline({{0, 0}, {40, 0}, {40, 30}, {10, 45}, {-20, 20}}, 3);
  spline.setPeriodic(true);
  return spline;
}

// Every place where the spline's distance from the other shape has a zero minimum, by brute force.
int crossings(const RSpline& spline, const std::function<double(const RVector&)>& side) {
  constexpr int kSteps = 20000;
  int count = 0;
  double before = 0;
  for (int i = 0; i <= kSteps; ++i) {
    const double now = side(
        spline.getPointAt(spline.getTMin() + (spline.getTMax() - spline.getTMin()) * i / kSteps));
    // Only a strict change of sign between two samples counts, so a curve that merely touches the
    // shape adds nothing.
    if (i > 0 && before * now < 0) ++count;
    before = now;
  }
  return count;
}
}  // namespace

TEST_F(SplineProxy, fitPointsBecomeACubicSplineThroughThem) {
  RSpline spline;
  spline.setDegree(2);
  // The first point is given twice and must count once: four distinct points make 4 + 2 = 6
  // control points, and 6 + 3 - 1 = 8 knots, as this knot vector has no extra knot at either end.
  // The degree of 2 gives way to 3, and the z of 5 does not reach the control points, though the
  // fit points keep it.
  spline.setFitPoints({{0, 0, 5}, {0, 0, 5}, {10, 10, 5}, {20, 0, 5}, {35, 3, 5}});
  const RSpline result = proxy.updateFromFitPoints(spline, false);
  EXPECT_EQ(result.getDegree(), 3);
  EXPECT_EQ(result.countControlPoints(), 6);
  EXPECT_EQ(result.getKnotVector().size(), 8);
  EXPECT_EQ(result.getFitPoints(), spline.getFitPoints());
  for (const RVector& p : result.getControlPoints()) EXPECT_EQ(p.z, 0);
  for (const RVector& p : spline.getFitPoints()) EXPECT_LE(result.getDistanceTo(p), 1e-6);
}

TEST_F(SplineProxy, aPeriodicSplineClosesSmoothly) {
  RSpline spline;
  spline.setPeriodic(true);
  // The first point is not repeated at the end; closing the curve is up to the proxy, which must
  // leave this list as it is.
  const QList<RVector> fit{{0, 0}, {30, -5}, {40, 20}, {10, 35}};
  spline.setFitPoints(fit);
  const RSpline result = proxy.updateFromFitPoints(spline, false);
  ASSERT_TRUE(result.isValid());
  EXPECT_TRUE(result.isPeriodic());
  EXPECT_EQ(result.getFitPoints(), fit);
  for (const RVector& p : fit) EXPECT_LE(result.getDistanceTo(p), 1e-6);
  EXPECT_TRUE(result.getStartPoint().equalsFuzzy(result.getEndPoint()));
  // The direction at the end points back into the curve, so half a turn is added before the two
  // are compared.
  EXPECT_NEAR(
      RMath::getAngleDifference180(result.getDirection1(), result.getDirection2() + RMath::Pi), 0,
      1e-6);
  EXPECT_TRUE(result.getTangentAtStart().equalsFuzzy(result.getTangentAtEnd()));
}

TEST_F(SplineProxy, whatIsNoSplineStaysAsItIs) {
  RSpline periodic;
  periodic.setPeriodic(true);
  EXPECT_EQ(proxy.updateFromFitPoints(periodic, false).countControlPoints(), 0);
  RSpline point;
  // Two equal points are a single place, which gives no curve and so no control points.
  point.setFitPoints({{1, 1}, {1, 1}});
  EXPECT_EQ(proxy.updateFromFitPoints(point, false).countControlPoints(), 0);

  // One control point is too few for degree 3. Every query must then answer with zero, an invalid
  // vector or an empty list.
  const RSpline none({{1, 2}}, 3);
  EXPECT_EQ(proxy.getTAtDistance(none, 5), 0);
  EXPECT_EQ(proxy.getDistanceAtT(none, 5), 0);
  EXPECT_FALSE(proxy.getVectorTo(none, {1, 1}, true, 1).isValid());
  EXPECT_TRUE(proxy.splitAtParams(none, {0.5}).isEmpty());
  EXPECT_TRUE(proxy.approximateWithArcs(none, 0.1).isEmpty());
  EXPECT_TRUE(proxy.getIntersectionPoints(none, RLine(0, 0, 1, 1), true, false).isEmpty());
}

TEST_F(SplineProxy, piecesAddUpToTheWhole) {
  for (const RSpline& spline : {wave(), wave(3, 2), loop()}) {
    const double length = spline.getLength();
    for (int count : {1, 2, 3, 10}) {
      const QList<RSpline> pieces = proxy.split(spline, count);
      ASSERT_EQ(pieces.size(), count);
      for (int i = 0; i < count; ++i) {
        // The pieces are equal in length, not in parameter, and each begins where the one before
        // ended.
        EXPECT_NEAR(pieces[i].getLength(), length / count, 1e-5 * length);
        const RVector start = i > 0 ? pieces[i - 1].getEndPoint() : spline.getStartPoint();
        EXPECT_TRUE(pieces[i].getStartPoint().equalsFuzzy(start, 1e-9));
      }
    }
  }
}

TEST_F(SplineProxy, lengthsAndParametersAgree) {
  const RSpline spline = wave();
  const double length = spline.getLength();
  for (double part : {0.0, 0.1, 0.5, 0.99, 1.0}) {
    const double t = proxy.getTAtDistance(spline, part * length);
    EXPECT_NEAR(proxy.getDistanceAtT(spline, t), part * length, 1e-5 * length);
    EXPECT_NEAR(proxy.getTAtPoint(spline, spline.getPointAt(t)), t, 1e-6);
  }
  // Distances outside the spline are held at its ends.
  EXPECT_EQ(proxy.getTAtDistance(spline, -5), spline.getTMin());
  EXPECT_EQ(proxy.getTAtDistance(spline, 2 * length), spline.getTMax());
  // The vector leads from the nearest point of the spline to the given one, so subtracting it
  // lands on the curve.
  const RVector way = proxy.getVectorTo(spline, {33, 80}, true, 1e300);
  EXPECT_LE(spline.getDistanceTo(RVector(33, 80) - way), 1e-6);
  EXPECT_NEAR(way.getMagnitude(), spline.getDistanceTo({33, 80}), 1e-6);
}

TEST_F(SplineProxy, arcsStayWithinTheTolerance) {
  // This one ends where it starts, so its chord from end to end has no length and no direction.
  const RSpline teardrop({{0, 0}, {30, 40}, {-30, 40}, {0, 0}}, 3);
  for (const RSpline& spline : {wave(), wave(20, 2), loop(), teardrop}) {
    int before = 0;
    for (double tolerance : {1.0, 0.01, 1e-5}) {
      const RPolyline arcs = proxy.approximateWithArcs(spline, tolerance);
      EXPECT_TRUE(arcs.getStartPoint().equalsFuzzy(spline.getStartPoint()));
      EXPECT_TRUE(arcs.getEndPoint().equalsFuzzy(spline.getEndPoint()));
      EXPECT_NEAR(arcs.getLength(), spline.getLength(), 0.05 * spline.getLength());
      for (int i = 0; i <= 200; ++i) {
        const RVector p =
            spline.getPointAt(spline.getTMin() + (spline.getTMax() - spline.getTMin()) * i / 200);
        // The allowance of 1.2 leaves some room above the tolerance, but a smaller tolerance must
        // still lead to more vertices, as checked below.
        ASSERT_LE(arcs.getDistanceTo(p), 1.2 * tolerance);
      }
      EXPECT_GT(arcs.countVertices(), before);
      before = arcs.countVertices();
    }
  }
  // The control points lie unevenly on one straight line, for which a single segment is enough.
  EXPECT_EQ(
      proxy.approximateWithArcs(RSpline({{0, 0}, {1, 1}, {2, 2}, {5, 5}}, 3), 0.1).countSegments(),
      1);
  // No arc can reach a tolerance of 0, so the division has to stop by a limit of its own.
  EXPECT_LE(proxy.approximateWithArcs(wave(), 0).countVertices(), 100000);
}

TEST_F(SplineProxy, aCornerCostsNoArcs) {
  // These are two quarter circles of radius 10, the first turning left and the second right. They
  // meet at (10, 10), where the way changes at once from straight up to straight right.
  RSpline quarters({{0, 0}, {5.523, 0}, {10, 4.477}, {10, 10}, {15.523, 10}, {20, 5.523}, {20, 0}},
                   3);
  // The knot 1 stands three times, as often as the degree, which is what allows the corner there.
  quarters.setKnotVector({0, 0, 0, 1, 1, 1, 2, 2, 2});
  for (double tolerance : {0.1, 0.01}) {
    const RPolyline arcs = proxy.approximateWithArcs(quarters, tolerance);
    ASSERT_EQ(arcs.countSegments(), 4);
    // Two arcs for each quarter turn by 45 degrees each, and a bulge is the tangent of a quarter
    // of that angle: tan(pi / 16), about 0.199. A negative sign turns right.
    for (int i = 0; i < 4; ++i)
      EXPECT_NEAR(arcs.getBulgeAt(i), (i < 2 ? 1 : -1) * std::tan(RMath::Pi / 16), 1e-3);
  }
}

TEST_F(SplineProxy, meetsOtherShapesWhereverItCrossesThem) {
  const REllipse ellipse({40, 5}, {30, 10}, 0.3, 0, RMath::TwoPi, false);
  // The point is expressed in shares u and v of the two half axes, so the result is 0 on the
  // ellipse, negative within it and positive outside.
  const auto ellipseSide = [&](const RVector& p) {
    const RVector d = p - ellipse.getCenter(), a = ellipse.getMajorPoint(),
                  b = ellipse.getMinorPoint();
    const double u = RVector::getDotProduct(d, a) / RVector::getDotProduct(a, a);
    const double v = RVector::getDotProduct(d, b) / RVector::getDotProduct(b, b);
    return u * u + v * v - 1;
  };
  const RCircle circle({41, 3}, 17);
  const RLine line(-5, -3, 195, 21), vertical(33, -50, 33, 50);
  // Each side function is zero on its shape and changes sign across it. Those of the lines belong
  // to endless lines; the counts still agree with the limited query, as both lines reach past the
  // splines wherever these could cross them.
  const struct {
    const char* what;
    const RShape& shape;
    std::function<double(const RVector&)> side;
  } cases[] = {
      {"line", line, [](const RVector& p) { return (p.y + 3) * 200 - (p.x + 5) * 24; }},
      {"vertical", vertical, [](const RVector& p) { return p.x - 33; }},
      {"circle", circle,
       [&](const RVector& p) { return p.getDistanceTo(circle.getCenter()) - 17; }},
      {"ellipse", ellipse, ellipseSide},
  };
  for (const RSpline& spline : {wave(), wave(14, 2), loop()}) {
    for (const auto& c : cases) {
      const QList<RVector> points = proxy.getIntersectionPoints(spline, c.shape, true, false);
      EXPECT_EQ(points.size(), crossings(spline, c.side)) << c.what;
      for (const RVector& p : points) {
        EXPECT_LE(c.shape.getDistanceTo(p), 1e-6) << c.what;
        EXPECT_LE(spline.getDistanceTo(p), 1e-6) << c.what;
      }
    }
  }
}

TEST_F(SplineProxy, limitedCountsOnlyTheShapeItself) {
  const RSpline arch({{0, 0}, {10, 20}, {20, 0}}, 2);
  // The arch has its top at (10, 10) and passes the height of 5 at x of about 2.9 and 17.1. The
  // line ends at 10 and so meets only the first, unless it is taken as endless.
  const RLine half(-5, 5, 10, 5);
  EXPECT_EQ(proxy.getIntersectionPoints(arch, half, true, false).size(), 1);
  EXPECT_EQ(proxy.getIntersectionPoints(arch, half, false, false).size(), 2);
  // Both arcs are the right half of the same circle, once counterclockwise and once clockwise, so
  // the direction must not change which half counts.
  const RArc right({10, 5}, 6, -RMath::Pi / 2, RMath::Pi / 2),
      turned({10, 5}, 6, RMath::Pi / 2, -RMath::Pi / 2, true);
  for (const RArc& arc : {right, turned}) {
    const QList<RVector> points = proxy.getIntersectionPoints(arch, arc, true, false);
    ASSERT_EQ(points.size(), 1);
    EXPECT_GT(points[0].x, 10);
    EXPECT_EQ(proxy.getIntersectionPoints(arch, arc, false, false).size(), 2);
  }
  // A line that ends on the spline meets it.
  EXPECT_EQ(proxy.getIntersectionPoints(arch, RLine(10, 40, 10, 10), true, false).size(), 1);
  // And so does one that only touches.
  EXPECT_EQ(proxy.getIntersectionPoints(arch, RLine(0, 10, 20, 10), true, false).size(), 1);
}

TEST_F(SplineProxy, splinesMeetSplines) {
  const RSpline a = wave(), b({{0, 5}, {30, -20}, {40, 30}, {60, -5}, {80, 10}}, 3), c = wave(7, 2);
  const struct {
    RSpline first, second;
  } cases[] = {{a, b}, {b, a}, {a, loop()}, {b, c}, {c, loop()}};
  for (const auto& pair : cases) {
    // Along a fine polyline of the second one.
    RPolyline chords;
    // The reference is a polyline of 3000 chords, whose crossings the shape class finds without
    // the spline code for pairs of curves.
    for (int i = 0; i <= 3000; ++i)
      chords.appendVertex(pair.second.getPointAt(
          pair.second.getTMin() + (pair.second.getTMax() - pair.second.getTMin()) * i / 3000));
    const QList<RVector> expected = pair.first.getIntersectionPoints(chords, true);
    const QList<RVector> points = proxy.getIntersectionPoints(pair.first, pair.second, true, false);
    EXPECT_EQ(points.size(), expected.size());
    for (const RVector& p : points) {
      EXPECT_LE(pair.first.getDistanceTo(p), 1e-6);
      EXPECT_LE(pair.second.getDistanceTo(p), 1e-6);
    }
  }
  // Of a curve that runs along the other one only the ends count.
  EXPECT_EQ(
      proxy.getIntersectionPoints(a.getBezierSegments()[0], a.getBezierSegments()[0], true, false)
          .size(),
      2);
  // The first curve stays above the height of 0 until its end and the second falls below it from
  // its start, so the shared end point is their only meeting.
  const RSpline from({{20, 30}, {0, 25}, {90, 90}, {70, 0}}, 3),
      to({{70, 0}, {90, -40}, {100, -50}}, 2);
  EXPECT_EQ(proxy.getIntersectionPoints(from, to, true, false), QList<RVector>{RVector(70, 0)});
}

using Cubic = std::array<RVector, 4>;
enum CubicKind { kAny, kStraight, kUnevenlyStraight, kParabola, kKinds };

// Of size 10; its inner points are off by up to the noise.
Cubic randomCubic(std::mt19937& random, int kind, double noise) {
  // The numbers of the generator are fixed by the standard while those of the library's
  // distributions are not, so dividing by hand gives the same cubics everywhere.
  const auto part = [&] { return double(random()) / double(std::mt19937::max()); };
  Cubic c;
  // Braces evaluate their parts from left to right; as plain function arguments the two draws
  // could swap x and y.
  for (RVector& p : c) p = RVector{10 * part(), 10 * part()};
  const RVector chord = c[3] - c[0], apex = c[1];
  if (kind == kParabola) {
    // This raises a parabola with the control points c[0], apex and c[3] to degree 3, which leaves
    // the cubic term zero. The apex was copied above, before c[1] is overwritten.
    c[1] = (c[0] + apex * 2) / 3;
    c[2] = (c[3] + apex * 2) / 3;
  } else if (kind != kAny) {
    // Inner points at the thirds make an even motion along the chord. Otherwise each lies at most
    // half of the chord from its own end, so the motion is uneven but never runs backwards.
    c[1] = c[0] + chord * (kind == kStraight ? 1 / 3. : part() / 2);
    c[2] = c[3] - chord * (kind == kStraight ? 1 / 3. : part() / 2);
  }
  for (int i : {1, 2}) c[i] += RVector{part(), part()} * noise;
  return c;
}

// Where the chords of two dense samplings cross.
QList<RVector> sampledCrossings(const Cubic& a, const Cubic& b) {
  constexpr int kChords = 2048;
  const auto pointAt = [](const Cubic& c, int i) {
    const double t = double(i) / kChords, u = 1 - t;
    return c[0] * (u * u * u) + c[1] * (3 * u * u * t) + c[2] * (3 * u * t * t) +
           c[3] * (t * t * t);
  };
  const auto cross = [](const RVector& p, const RVector& q) { return p.x * q.y - p.y * q.x; };
  QList<RVector> points;
  // Of the n chords from i on a and from k on b; a whole cubic is no longer than this.
  constexpr double kLongest = 45;
  const std::function<void(int, int, int)> search = [&](int i, int k, int n) {
    const RVector p = pointAt(a, i), q = pointAt(b, k);
    // A curve this slow moves at most kLongest * n / kChords within n chords. If the starts are
    // more than twice as far apart, the two parts cannot meet.
    if (p.getDistanceTo(q) > 2 * kLongest * n / kChords) return;
    if (n > 1) {
      // The four rounds combine the first and second half of a with those of b.
      for (int half = 0; half < 4; ++half)
        search(i + half / 2 * n / 2, k + half % 2 * n / 2, n / 2);
      return;
    }
    const RVector u = pointAt(a, i + 1) - p, v = pointAt(b, k + 1) - q;
    const double t = cross(q - p, v) / cross(u, v), s = cross(q - p, u) / cross(u, v);
    // Taking 0 but not 1 counts a crossing at the joint of two chords once. Parallel chords divide
    // by zero, and the infinite or undefined results fail these comparisons.
    if (t >= 0 && t < 1 && s >= 0 && s < 1) points.append(p + u * t);
  };
  search(0, 0, kChords);
  return points;
}

TEST_F(SplineProxy, cubicsOfAnyTrueDegreeCrossWhereverTheyLie) {
  constexpr int kPairs = 64;
  std::mt19937 random(1);
  for (double noise : {0.0, 1e-9, 1e-7, 1e-5}) {
    for (int i = 0; i < kPairs; ++i) {
      const Cubic a = randomCubic(random, i % kKinds, noise);
      // The two indices run through all 16 pairs of kinds, four times each. The noise makes the
      // simpler kinds almost, but not quite, of a lower degree.
      const Cubic b = randomCubic(random, i / kKinds % kKinds, noise);
      const QList<RVector> expected = sampledCrossings(a, b);
      for (const RVector& place : {RVector(0, 0), RVector(1e6, -1e6)}) {
        const auto spline = [&](const Cubic& c) {
          return RSpline({c[0] + place, c[1] + place, c[2] + place, c[3] + place}, 3);
        };
        for (const auto& [first, second] : {std::pair(a, b), std::pair(b, a)}) {
          const QList<RVector> points =
              proxy.getIntersectionPoints(spline(first), spline(second), true, false);
          EXPECT_EQ(points.size(), expected.size())
              << "pair " << i << ", noise " << noise << " at " << place.x;
          for (const RVector& p : expected)
            EXPECT_TRUE(RVector::containsFuzzy(points, p + place, 5e-3)) << "pair " << i;
        }
      }
    }
  }
}

TEST_F(SplineProxy, splinesThatTouchMeetOnceAndThoseThatOverlapAtTheEnds) {
  for (const RVector& place : {RVector(0, 0), RVector(1e6, 1e6)}) {
    const auto spline = [&](QList<RVector> points) {
      // The turn by 0.3 keeps the shapes from lining up with the axes. The list is a copy, so the
      // points can be changed in place.
      for (RVector& p : points) p = place + p.rotate(0.3);
      return RSpline(points, 3);
    };
    // At its middle the arch is at ((0 + 6 + 24 + 10) / 8, (0 + 24 + 24 + 0) / 8) = (5, 6), its
    // top. The bowl has its lowest point there and the level line passes through it, so both only
    // touch the arch. The half arch is exactly the arch's first half.
    const RSpline arch = spline({{0, 0}, {2, 8}, {8, 8}, {10, 0}});
    const RSpline bowl = spline({{1, 9}, {4, 5}, {6, 5}, {9, 9}});
    const RSpline level = spline({{0, 6}, {1, 6}, {3, 6}, {12, 6}});
    const RSpline further = spline({{7, 6}, {9, 6}, {15, 6}, {20, 6}});
    const RSpline halfArch = spline({{0, 0}, {1, 4}, {3, 6}, {5, 6}});
    const struct {
      const RSpline &first, &second;
      QList<RVector> points;
    } cases[] = {{arch, bowl, {{5, 6}}},
                 {arch, level, {{5, 6}}},
                 {level, further, {{7, 6}, {12, 6}}},
                 {arch, halfArch, {{0, 0}, {5, 6}}}};
    for (const auto& c : cases) {
      for (const QList<RVector>& points :
           {proxy.getIntersectionPoints(c.first, c.second, true, false),
            proxy.getIntersectionPoints(c.second, c.first, true, false)}) {
        EXPECT_EQ(points.size(), c.points.size()) << &c - cases << " at " << place.x;
        // Near a touch the gap between the curves grows with the square of the way along them, so
        // the place is less sharply defined than at a crossing, and 2e-4 is allowed.
        for (RVector p : c.points)
          EXPECT_TRUE(RVector::containsFuzzy(points, place + p.rotate(0.3), 2e-4)) << &c - cases;
      }
    }
  }
}

TEST_F(SplineProxy, meetsItselfOnlyWhereItCrosses) {
  // Both arguments are the same curve here, as the last one tells. Its shared points do not count,
  // nor does the place where the loop closes.
  EXPECT_TRUE(proxy.getIntersectionPoints(wave(), wave(), true, true).isEmpty());
  EXPECT_TRUE(proxy.getIntersectionPoints(loop(), loop(), true, true).isEmpty());
  const RSpline knot({{0, 0}, {50, 50}, {50, 100}, {0, 100}, {0, 50}, {50, 0}, {60, -10}}, 3);
  const QList<RVector> points = proxy.getIntersectionPoints(knot, knot, true, true);
  ASSERT_EQ(points.size(), 2) << "once for each order of the two pieces";
  EXPECT_TRUE(points[0].equalsFuzzy(points[1], 1e-7));
}
