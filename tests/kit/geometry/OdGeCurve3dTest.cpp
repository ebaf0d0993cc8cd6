/*
 * Checks curves in two ways. The AnyCurve tests run on each curve from allKinds() and compare
 * lengths, closest points and extents with what 20001 evenly spaced samples show, so evalPoint()
 * and interval() are the yardstick for the rest. The tests after them take single types, planes
 * among them, and mostly compare with results worked out by hand. The curves under test are shared
 * between tests, so whatever changes one has to work on a clone.
 */
#include "kit/geometry/OdGeCurve3d.h"

#include <gmock/gmock.h>

#include "kit/geometry/OdGeCompositeCurve3d.h"
#include "kit/geometry/OdGeNurbCurve3d.h"
#include "kit/geometry/OdGePlane.h"

namespace {
using CurvePtr = std::shared_ptr<OdGeCurve3d>;

struct NamedCurve {
  const char* name;
  CurvePtr curve;
};
void PrintTo(const NamedCurve& c, std::ostream* out) { *out << c.name; }

template <class C>
CurvePtr curve(const C& c) {
  return std::make_shared<C>(c);
}

// The shear acts first, adding 0.8 y to x, and the rotation after it. Perpendicular axes generally
// don't stay so, which a rotation alone could not show.
const OdGeMatrix3d kSkew = [] {
  OdGeMatrix3d m = OdGeMatrix3d::rotation(0.7, {1, 2, 3}, {4, 5, 6});
  OdGeMatrix3d shear;
  shear(0, 1) = 0.8;
  return m * shear;
}();

OdGeEllipArc3d skewedEllipse() {
  OdGeEllipArc3d arc({3, -2, 1}, {1, 0, 0}, {0, 1, 0}, 5, 2, 0.4, 5.9);
  arc.transformBy(kSkew);
  return arc;
}

// Two loops, a cusp-like narrow turn and uneven knots.
OdGeNurbCurve3d wildSpline() {
  // The counts depend on each other: 7 control points of degree 3 need 7 + 3 + 1 = 11 knots, and
  // there is one weight for each point.
  return {3,
          OdGeDoubleArray{0, 0, 0, 0, 1, 1.5, 4, 9, 9, 9, 9},
          {{0, 0, 0}, {10, 8, 1}, {-4, 9, 2}, {6, -3, 0}, {6.1, 12, 5}, {14, 0, 2}, {3, 1, 1}},
          {1, 2, 0.5, 1, 3, 1, 1}};
}

std::vector<NamedCurve> allKinds() {
  OdGeEllipArc3d negative({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -3, 1, 0.2, 4);
  return {
      {"segment", curve(OdGeLineSeg3d({1, 2, 3}, OdGePoint3d(4, -2, 3)))},
      {"polyline", curve(OdGePolyline3d({{0, 0, 0}, {3, 0, 0}, {3, 4, 0}, {3, 4, 7}, {0, 0, 7}}))},
      {"circle", curve(OdGeCircArc3d({1, 1, 0}, {0, 0, 1}, {1, 0, 0}, 2.5))},
      {"arc across zero", curve(OdGeCircArc3d({1, 1, 4}, {0, 1, 0}, {1, 0, 0}, 7, 5, 1))},
      {"ellipse", curve(OdGeEllipArc3d({1, 2, 0}, {0, 1, 0}, {-1, 0, 0}, 9, 0.3))},
      {"elliptical arc, negative radius", curve(negative)},
      {"skewed elliptical arc", curve(skewedEllipse())},
      {"spline", curve(wildSpline())},
      {"spline from arc", curve(OdGeNurbCurve3d(skewedEllipse()))}};
}

class AnyCurve : public testing::TestWithParam<NamedCurve> {
 protected:
  static constexpr int kSteps = 20000;
  const OdGeCurve3d& c = *GetParam().curve;
  // Initialised from c, so it has to be declared after it.
  const OdGeInterval range = c.interval();
  OdGePoint3d at(int step) const {
    return c.evalPoint(range.lower + range.length() * step / kSteps);
  }
};
}  // namespace

TEST_P(AnyCurve, lengthIsThatOfManyShortChords) {
  double sum = 0;
  for (int i = 0; i < kSteps; ++i) sum += at(i).distanceTo(at(i + 1));
  ASSERT_GT(sum, 1);
  EXPECT_NEAR(c.length(), sum, 1e-6 * sum);
  // A negative length walks backwards, so the second check must return to the start from each
  // place the first one reached.
  for (double part : {0.0, 0.2, 0.5, 0.77, 1.0}) {
    const double t = c.paramAtLength(range.lower, part * c.length());
    EXPECT_NEAR(c.length(range.lower, t), part * c.length(), 1e-9 * sum);
    EXPECT_NEAR(c.paramAtLength(t, -part * c.length()), range.lower, 1e-8 * range.length());
  }
}

TEST_P(AnyCurve, closestPointIsNoFartherThanAnyOther) {
  // The list includes hard cases: (1, 1, 0) is the centre of the circle, equally far from all of
  // it, and the last two points lie on the curve, where the distance must come out as zero.
  for (const OdGePoint3d& p :
       {OdGePoint3d(0, 0, 0), {5, 5, 5}, {-20, 3, 1}, {1, 1, 0}, {6, 4, 2}, at(0), at(7777)}) {
    double nearest = 1e300;
    for (int i = 0; i <= kSteps; ++i) nearest = std::min(nearest, at(i).distanceTo(p));
    const double t = c.paramOf(p);
    EXPECT_TRUE(range.contains(t)) << t;
    EXPECT_LE(c.evalPoint(t).distanceTo(p), nearest + 1e-12);
  }
}

TEST_P(AnyCurve, chordsStayWithinTheDeviation) {
  for (double deviation : {0.5, 0.01, 1e-4}) {
    OdGePoint3dArray points;
    OdGeDoubleArray params;
    c.samplePoints(range.lower, range.upper, deviation, points, &params);
    ASSERT_EQ(points.size(), params.size());
    EXPECT_EQ(params.first(), range.lower);
    EXPECT_EQ(params.last(), range.upper);
    for (int i = 1; i < points.size(); ++i) {
      const OdGeLineSeg3d chord(points.at(i - 1), points.at(i));
      for (double f : {0.25, 0.5, 0.75})
        ASSERT_LE(chord.distanceTo(c.evalPoint(params.at(i - 1) * (1 - f) + params.at(i) * f)),
                  deviation * 1.0001);
    }
  }
  // A tiny deviation must not refine without end, and zero must give a moderate number of points.
  OdGePoint3dArray endless, standard;
  c.samplePoints(1e-300, endless);
  c.samplePoints(0, standard);
  EXPECT_LE(endless.size(), 20000);
  EXPECT_LE(standard.size(), 500);
}

TEST_P(AnyCurve, extentsHoldTheCurveAndNoMore) {
  OdGeExtents3d seen;
  for (int i = 0; i <= kSteps; ++i) seen.addPoint(at(i));
  const OdGeExtents3d box = c.extents();
  EXPECT_TRUE(box.min.isEqualTo(seen.min, 1e-5)) << box.min.x << ' ' << seen.min.x;
  EXPECT_TRUE(box.max.isEqualTo(seen.max, 1e-5)) << box.max.x << ' ' << seen.max.x;
}

TEST_P(AnyCurve, movedAndReversedItIsTheSameCurve) {
  const auto moved = c.clone();
  OdGeMatrix3d m = kSkew;
  if (c.type() == OdGe::kCircArc3d) {
    // The refused scaling must leave the clone as it was, since the same clone is moved and
    // compared below. Circles then get a plain rotation, which keeps them circles.
    EXPECT_THROW(moved->transformBy(OdGeMatrix3d::scaling({1, 2, 3})), OdError)
        << "would become an ellipse";
    m = OdGeMatrix3d::rotation(0.7, {1, 2, 3}, {4, 5, 6});
  }
  moved->transformBy(m);
  moved->reverseParam();
  for (int i : {0, 300, 9000, kSteps}) EXPECT_LE(moved->distanceTo(m * at(i)), 1e-9);
  EXPECT_TRUE(moved->startPoint().isEqualTo(m * c.endPoint(), 1e-9));
  EXPECT_TRUE(moved->endPoint().isEqualTo(m * c.startPoint(), 1e-9));
}

INSTANTIATE_TEST_SUITE_P(Kinds, AnyCurve, testing::ValuesIn(allKinds()));

TEST(OdGeEllipArc3d, principalAxesDrawTheSameArcTheSameWay) {
  const OdGeEllipArc3d skewed = skewedEllipse();
  OdGeEllipArc3d arc = skewed;
  ASSERT_TRUE(arc.orthogonalizeAxes());
  EXPECT_NEAR(arc.majorAxis().dot(arc.minorAxis()), 0, 1e-12);
  EXPECT_NE(arc.majorRadius(), skewed.majorRadius());
  // The angles may start elsewhere on the new axes but advance at the same rate, so points are
  // compared by their distance from the start. The whole sweep is 5.9 - 0.4 = 5.5.
  for (double f : {0.0, 0.3, 1.0})
    EXPECT_TRUE(arc.evalPoint(arc.startAng() + f * 5.5)
                    .isEqualTo(skewed.evalPoint(skewed.startAng() + f * 5.5), 1e-9));

  OdGeEllipArc3d flat = skewed;
  // Projecting along a direction in the arc's own plane flattens it, so there is no pair of axes
  // left to make perpendicular.
  flat.transformBy(OdGeMatrix3d::projection({}, skewed.majorAxis()));
  flat.transformBy(OdGeMatrix3d::projection({}, skewed.normal().cross(skewed.majorAxis())));
  EXPECT_FALSE(flat.orthogonalizeAxes());
}

TEST(OdGeEllipArc3d, countlessTurnsCostNoMoreThanOne) {
  // Near 1e17 neighbouring doubles are 16 apart, more than two turns, so stepping through the
  // angles could not work. The width is still twice the radius 3.
  const OdGeEllipArc3d arc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 3, 2, 0, 1e17);
  const OdGeExtents3d box = arc.extents();
  EXPECT_NEAR(box.max.x - box.min.x, 6, 0.1);
}

TEST(OdGeCurve3d, areaBetweenCurveAndChord) {
  double area = 0;
  // Equal parameters mean the whole curve: pi * 3 * 2 for the ellipse. The half circle of radius 2
  // gives 2 pi, the triangle 4 * 3 / 2 = 6, and points off one plane give no area.
  ASSERT_TRUE(OdGeEllipArc3d({5, 5, 5}, {1, 0, 0}, {0, 0, 1}, 3, 2).area(0, 0, area));
  EXPECT_NEAR(area, 6 * kPi, 1e-9);
  ASSERT_TRUE(OdGeCircArc3d({1, 0, 0}, {0, 0, 1}, {0, 1, 0}, 2).area(1, 1 + kPi, area));
  EXPECT_NEAR(area, 2 * kPi, 1e-9);
  ASSERT_TRUE(OdGePolyline3d({{0, 0, 1}, {4, 0, 1}, {4, 3, 1}}).area(0, 0, area));
  EXPECT_NEAR(area, 6, 1e-12);
  EXPECT_FALSE(OdGePolyline3d({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {4, 3, 1}}).area(0, 0, area));
}

TEST(OdGeCircArc3d, throughThreePoints) {
  OdGeCircArc3d arc;
  const OdGePoint3d start(3, 0, 1), middle(0, -3, 1), end(0, 3, 1);
  // Going from (3, 0) by (0, -3) to (0, 3) is three quarters of a turn clockwise. The end angle is
  // still positive, 1.5 pi, counted from the start point.
  ASSERT_TRUE(arc.set(start, middle, end));
  EXPECT_TRUE(arc.center().isEqualTo({0, 0, 1}, 1e-12));
  EXPECT_TRUE(arc.startPoint().isEqualTo(start, 1e-12));
  EXPECT_TRUE(arc.endPoint().isEqualTo(end, 1e-12));
  EXPECT_NEAR(arc.endAng(), 1.5 * kPi, 1e-12);
  EXPECT_FALSE(arc.set({0, 0, 0}, {1, 1, 1}, {3, 3, 3}));
}

TEST(OdGePolyline3d, splitsAtALength) {
  const OdGePolyline3d line({{0, 0, 0}, {3, 0, 0}, {3, 4, 0}});
  OdGePolyline3d head, tail;
  // Length 5 is the first segment's 3 and 2 of the next, so the cut falls at (3, 2, 0), which both
  // parts receive.
  line.splitAt(line.paramAtLength(0, 5), head, tail);
  const auto near = [](const OdGePoint3d& p) {
    return testing::Truly([p](const OdGePoint3d& q) { return q.isEqualTo(p, 1e-12); });
  };
  EXPECT_THAT(head.points(),
              testing::ElementsAre(near({0, 0, 0}), near({3, 0, 0}), near({3, 2, 0})));
  EXPECT_THAT(tail.points(), testing::ElementsAre(near({3, 2, 0}), near({3, 4, 0})));
  // Parameter 2 is the end of the line. The tail from the cut before must be emptied, not kept.
  line.splitAt(2, head, tail);
  EXPECT_EQ(head.points(), line.points());
  EXPECT_TRUE(tail.points().isEmpty());
}

TEST(OdGePlane, throughPoints) {
  struct {
    OdGePoint3dArray points;
    OdGePlane::FitResult result;
  } const cases[] = {
      {{{1, 1, 5}, {4, 1, 5}, {9, 9, 5}}, OdGePlane::kFitted},
      {{{1, 1, 5}, {4, 1, 5}, {9, 9, 5}, {0, 0, 5.1}}, OdGePlane::kNotCoplanar},
      {{{1, 1, 5}, {2, 2, 5}, {9, 9, 5}}, OdGePlane::kCollinear},
      {{{1, 1, 5}, {1, 1, 5}}, OdGePlane::kCoincident},
  };
  for (const auto& c : cases) {
    OdGePlane plane({0, 0, 0}, {1, 0, 0});
    EXPECT_EQ(plane.fit(c.points), c.result);
    // A failed fit leaves the plane's earlier normal alone.
    EXPECT_EQ(plane.normal(),
              c.result == OdGePlane::kFitted ? OdGeVector3d(0, 0, 1) : OdGeVector3d(1, 0, 0));
  }
  // Around 1e8 doubles are about 1.5e-8 apart, so the turned points are not exactly coplanar and
  // the tolerance has to allow for their size.
  OdGePoint3dArray turned;
  for (int i = 0; i < 9; ++i)
    turned.append(OdGeMatrix3d::rotation(1, {1, 2, 3}) *
                  OdGePoint3d(1e8 + i % 3, 1e8 + i * 7 % 5, 1e8));
  EXPECT_EQ(OdGePlane().fit(turned), OdGePlane::kFitted) << "but for the rounding far away";
  // To reach z = 2 from 0 takes twice the direction (1, 0, 1), hence (3, 1, 2). The normal need
  // not have length one.
  EXPECT_EQ(OdGePlane({0, 0, 2}, {0, 0, 9}).project({1, 1, 0}, {1, 0, 1}), OdGePoint3d(3, 1, 2));
  EXPECT_THROW(OdGePlane().project({1, 1, 5}, {1, 0, 0}), OdError);
}

TEST(OdGeCompositeCurve3d, parametersOfWholeAndComponents) {
  // The segment takes 0 to 1 of the whole and the arc, with its own 2 to 4, the next 2. So 1.5 is
  // 0.5 into the arc, locally 2.5.
  const OdGeCompositeCurve3d c({curve(OdGeLineSeg3d({0, 0, 0}, OdGePoint3d(1, 0, 0))),
                                curve(OdGeCircArc3d({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, 1, 2, 4))});
  int component = -1;
  EXPECT_EQ(c.localParam(0.25, component), 0.25);
  EXPECT_EQ(component, 0);
  EXPECT_EQ(c.localParam(1.5, component), 2.5);
  EXPECT_EQ(component, 1);
  EXPECT_EQ(c.globalParam(2.5, 1), 1.5);
  EXPECT_THROW(OdGeCompositeCurve3d().localParam(0, component), OdError);
}

TEST(OdGeOffsetCurve3d, keepsItsDistanceOnTheLeft) {
  const OdGeNurbCurve3d base(3, OdGeKnotVector(),
                             {{0, 0, 0}, {10, 0, 0}, {20, 10, 0}, {30, 10, 0}, {50, -5, 0}});
  for (double distance : {1.5, -1.5}) {
    OdGeOffsetCurve3d offset(base, {0, 0, 1}, distance);
    for (double f : {0.0, 0.3, 0.8, 1.0}) {
      const double t = base.interval().upper * f;
      OdGeVector3d along, parallel, second;
      const OdGePoint3d p = base.evalPoint(t, &along), q = offset.evalPoint(t, &parallel, &second);
      // The cross product is positive for a point to the left, so its sign tells the side and its
      // size the distance.
      EXPECT_NEAR(along.cross(q - p).z, distance * along.length(), 1e-9);
      EXPECT_NEAR(base.distanceTo(q), 1.5, 1e-9);
      EXPECT_TRUE(parallel.isCodirectionalTo(along, 1e-9));
    }
    const OdGeMatrix3d mirror = OdGeMatrix3d::mirroring({3, 3, 3}, {1, 2, 0});
    // Mirroring swaps left and right, yet the offset has to land on the mirrored points. The
    // expected point must be taken before the curve changes.
    const OdGePoint3d expected = mirror * offset.evalPoint(1);
    offset.transformBy(mirror);
    EXPECT_TRUE(offset.evalPoint(1).isEqualTo(expected, 1e-9));
    offset.reverseParam();
    // The parameters run from 0 to 2, so reversing keeps 1 in place. The direction turns round,
    // but the curve must not jump to the other side.
    EXPECT_TRUE(offset.evalPoint(1).isEqualTo(expected, 1e-9)) << "halfway";
  }
}
