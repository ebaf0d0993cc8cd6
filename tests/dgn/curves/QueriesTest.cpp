// What each kind of curve answers at its ends and beyond them, near the origin and on a map.
#include <gtest/gtest.h>

#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/curves/OdDgComplexCurve.h"
#include "dgn/source/curves/OdDgCurve.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiline.h"
#include "dgn/source/curves/OdDgPointString.h"
#include "kit/geometry/OdGeCompositeCurve3d.h"
#include "kit/geometry/OdGePlane.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/dgn/curves/EachKind.h"
#include "tests/support/dgn.h"

namespace {

using Curve = OdSmartPtr<OdDgCurveElement>;
// A coordinate this large marks a gap in a line string instead of a place.
constexpr double kBreak = 1e101;

// The parameter is a shift added to the points by at(). Expected answers are written for the
// origin and hold on the map as well, which shows up precision lost to coordinates in the
// millions.
struct Queries : testing::TestWithParam<OdGeVector3d> {
  DgnModule module;
  OdGePoint3d at(double x, double y) const { return OdGePoint3d(x, y, 0) + GetParam(); }

  template <class T>
  Curve through(const std::vector<OdGePoint2d>& points) const {
    const auto e = T::createObject();
    for (const OdGePoint2d& p : points) e->addVertex(at(p.x, p.y));
    return e;
  }
  Curve line(const OdGePoint3d& from, const OdGePoint3d& to) const {
    const auto e = OdDgLine3d::createObject();
    e->setStartPoint(from);
    e->setEndPoint(to);
    return e;
  }
  template <class T>
  OdSmartPtr<T> round(double radius) const {
    const auto e = T::createObject();
    e->setOrigin(at(0, 0));
    e->setPrimaryAxis(radius);
    e->setSecondaryAxis(radius);
    return e;
  }
  // The radius is 2, so a distance along the arc is twice the change of its angle. Angles are
  // passed on unreduced, and a negative sweep runs clockwise.
  OdSmartPtr<OdDgArc2d> arc(double start, double sweep) const {
    const auto e = round<OdDgArc2d>(2);
    e->setStartAngle(start);
    e->setSweepAngle(sweep);
    return e;
  }
  // The chain refers to the parts themselves: a later change of a part shows in the chain, which
  // ChainsFollowTheirComponentsAtAnyDepth relies on.
  template <class T>
  Curve chain(const std::vector<Curve>& parts) const {
    const auto e = T::createObject();
    for (const Curve& part : parts) e->add(part);
    return e;
  }
  // Order 3 with evenly spaced poles on a line gives x = 4t, so parameters from 0 to 1 turn into
  // lengths by a factor of 4.
  Curve spline() const {
    const auto e = OdDgBSplineCurve2d::createObject();
    e->setNurbsData(3, false, false, {at(0, 0), at(2, 0), at(4, 0)}, {}, {});
    return e;
  }
};
INSTANTIATE_TEST_SUITE_P(, Queries, testing::Values(OdGeVector3d(), OdGeVector3d(5e6, 7e6, 0)),
                         [](const auto& info) { return info.index ? "OnAMap" : "AtTheOrigin"; });

TEST_P(Queries, AreAnsweredByEachKindInItsOwnWay) {
  // The line string has a gap between (0, 0) and (3, 0), yet the gap counts in its parameters. A
  // curve through points begins at its third point and ends at the third from last: five points
  // leave the single place x = 2, hence the name dot, and six leave the stretch from 2 to 3.
  const Curve broken = through<OdDgLineString2d>({{0, 0}, {kBreak, 0}, {3, 0}, {3, 4}}),
              shape = through<OdDgShape2d>({{0, 0}, {3, 0}, {3, 4}}),
              dot = through<OdDgCurve2d>({{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}}),
              smooth = through<OdDgCurve2d>({{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}, {5, 0}}),
              circle = round<OdDgEllipse3d>(1), late = arc(7, 1), back = arc(1, -1),
              none = arc(1, 0), straight = spline();
  const auto corner = [this] {
    return std::vector{line(at(0, 0), at(10, 0)), line(at(10, 0), at(10, 5))};
  };
  // Chains number their components, so parameter 1.5 is halfway through the second. The complex
  // shape adds a closing line from (10, 5) to (0, 0) as a third. The odd chain begins with a line
  // of no length, which still takes up the parameters from 0 to 1.
  const Curve string = chain<OdDgComplexString>(corner()),
              closed = chain<OdDgComplexShape>(corner()),
              odd = chain<OdDgComplexString>({line(at(0, 0), at(0, 0)), broken->clone()}),
              joined = chain<OdDgComplexString>({arc(0, kPi / 2), line(at(0, 2), at(-3, 2))});
  // The perimeter of the closed chain: 10 + 5 and a closing line of about 11.18.
  const double around = 15 + std::hypot(10, 5);

  using Query = std::function<OdResult(const OdDgCurveElement&, double&)>;
  // The member functions fit the same signature as the lambdas below, so one table can hold them
  // all.
  const Query start = &OdDgCurveElement::getStartParam, end = &OdDgCurveElement::getEndParam,
              area = &OdDgCurveElement::getArea;
  // Takes the shift off again, so the table can give x as it is at the origin. A slope needs no
  // such correction, being a difference of places.
  const auto xAt = [](double param) -> Query {
    return [=](const OdDgCurveElement& e, double& x) {
      OdGePoint3d p;
      const OdResult status = e.getPointAtParam(param, p);
      x = p.x - GetParam().x;
      return status;
    };
  };
  const auto slopeAt = [](double param) -> Query {
    return [=](const OdDgCurveElement& e, double& x) {
      OdGeVector3d v;
      const OdResult status = e.getFirstDeriv(param, v);
      x = v.x;
      return status;
    };
  };
  const auto paramOf = [this](double x, double y) -> Query {
    return [=](const OdDgCurveElement& e, double& p) { return e.getParamAtPoint(at(x, y), p); };
  };
  const auto distAt = [](double param) -> Query {
    return [=](const OdDgCurveElement& e, double& d) { return e.getDistAtParam(param, d); };
  };
  const auto paramAt = [](double distance) -> Query {
    return [=](const OdDgCurveElement& e, double& p) { return e.getParamAtDist(distance, p); };
  };
  // For a query that should fail, the answer stays 0 and the status tells the reason.
  struct Case {
    Curve curve;
    Query query;
    double answer;
    OdResult status = eOk;
  };
  // Line strings measure parameters by length: 3 over the gap and 4 up give 7, and a shape of
  // sides 3, 4 and 5 wraps at 12, so 13 and -11 both mean 1. The late arc keeps angles from 7 to 8
  // and goes on beyond them, whereas (-2, 0) lies on its circle but not on its sweep. A spline
  // refuses a point at 2, though its distance there stops at the full 4. An open chain extends its
  // end components: distance at 3 is 15 + 5. A closed one wraps: 5 past the perimeter is 0.5.
  const Case cases[] = {{broken, end, 7},
                        {broken, xAt(-1), -1},
                        {broken, paramOf(3, 1), 4},
                        {broken, area, 6},
                        {broken, paramOf(1, 1), 0, eInvalidInput},
                        {broken, slopeAt(1), 3},
                        {shape, end, 12},
                        {shape, xAt(13), 1},
                        {shape, xAt(-11), 1},
                        {dot, end, 0},
                        {dot, xAt(0), 2},
                        {dot, xAt(1), 0, eInvalidInput},
                        {dot, distAt(0), 0},
                        {dot, slopeAt(0), 0, eDegenerateGeometry},
                        {smooth, xAt(0), 2},
                        {smooth, xAt(1000), 0, eInvalidInput},
                        {smooth, paramOf(2, 1), 0},
                        {circle, paramOf(0, 3), kPi / 2},
                        {circle, paramAt(7), 7 - k2Pi},
                        {circle, distAt(7), 7},
                        {circle, paramAt(-1), 0, eInvalidInput},
                        {circle, xAt(k2Pi * 1e3), 1},
                        {late, start, 7},
                        {late, end, 8},
                        {late, distAt(7.5), 1},
                        {late, xAt(9), 2 * std::cos(9)},
                        {late, paramOf(2 * std::cos(7.5) + 5e-9, 2 * std::sin(7.5)), 7.5},
                        {late, paramOf(-2, 0), 0, eInvalidInput},
                        {back, end, 0},
                        {back, paramAt(1), 0.5},
                        {back, xAt(0), 2},
                        {none, end, 1},
                        {none, xAt(1), 2 * std::cos(1)},
                        {straight, xAt(0.5), 2},
                        {straight, xAt(2), 0, eInvalidInput},
                        {straight, distAt(2), 4},
                        {straight, slopeAt(-1), 0, eInvalidInput},
                        {string, end, 2},
                        {string, distAt(-0.5), -5},
                        {string, distAt(3), 20},
                        {string, xAt(-0.5), -5},
                        {string, slopeAt(2.5), 0, eInvalidInput},
                        {string, paramOf(10, 1), 1.2},
                        {closed, end, 3},
                        {closed, distAt(3), around},
                        {closed, paramAt(around + 5), 0.5},
                        {closed, paramAt(-5), 3 - 5 / (around - 15)},
                        {closed, area, 25},
                        {closed, xAt(2.5), 5},
                        {odd, end, 2},
                        {odd, distAt(2), 7},
                        {odd, xAt(1.5), 3},
                        {joined, end, 2},
                        {joined, paramOf(-1.5, 2), 1.5}};
  for (const Case& c : cases) {
    // The index of the case in the table, which is what a failure reports.
    SCOPED_TRACE(&c - cases);
    double answer = 0;
    ASSERT_EQ(c.query(*c.curve, answer), c.status);
    // After an expected failure whatever the query left in the answer is ignored, and 0 is
    // compared with 0.
    EXPECT_NEAR(c.status == eOk ? answer : 0, c.answer, 1e-7);
  }
  OdGeCurve3dPtr curve;
  // One geometric curve can't express the gap.
  EXPECT_EQ(broken->getGeCurve(curve), eNotSupportedInApi);

  // What a query has worked out doesn't outlive a change.
  for (const Curve& changed : {smooth, straight}) {
    double before = 0, after = 0;
    // This query has to come before the change: it gives the curve a chance to keep something that
    // would be stale afterwards.
    xAt(0)(*changed, before);
    changed->transformBy(OdGeMatrix3d::translation({1, 0, 0}));
    xAt(0)(*changed, after);
    EXPECT_NEAR(after, before + 1, 1e-7);
  }
}

// Places at even distances, from the start to the end.
Points evenPlaces(const OdDgCurveElement& e, int steps) {
  // Expects steps above zero and a curve whose distances start at 0. Failures are recorded without
  // stopping, so the result has its full size in any case.
  double last = 0, length = 0;
  EXPECT_EQ(e.getEndParam(last), eOk);
  EXPECT_EQ(e.getDistAtParam(last, length), eOk);
  // Both ends are included: 5 steps give 6 places.
  Points places(size_t(steps) + 1);
  for (int i = 0; i <= steps; ++i)
    EXPECT_EQ(e.getPointAtDist(length * i / steps, places[size_t(i)]), eOk) << i;
  return places;
}

TEST_P(Queries, TheAnswersOfEachKindAgree) {
  for (const bool is3d : {false, true})
    for (const Kind& kind : oneOfEachKind(is3d)) {
      // The cast gives null for kinds that aren't curves, and those are skipped.
      const Curve e = OdDgCurveElement::cast(kind.element.get());
      if (!e) continue;
      SCOPED_TRACE(testing::Message() << kind.name << (is3d ? " in 3D" : " in 2D"));
      // The shift comes before the first query, so that the answers below belong to the moved
      // curve.
      e->transformBy(OdGeMatrix3d::translation(GetParam()));
      double first = 0, last = 0, param = 0, distance = 0;
      ASSERT_EQ(e->getStartParam(first), eOk);
      ASSERT_EQ(e->getEndParam(last), eOk);
      // A place off the middle, since in the middle an answer counted from the wrong end would
      // look right.
      const double inside = first + 0.37 * (last - first);
      OdGePoint3d place, again;
      ASSERT_EQ(e->getPointAtParam(inside, place), eOk);
      // From parameter to place and back, then from place to distance and back; both trips have to
      // end where they began.
      EXPECT_EQ(e->getParamAtPoint(place, param), eOk);
      EXPECT_NEAR(param, inside, 1e-6);
      EXPECT_EQ(e->getDistAtPoint(place, distance), eOk);
      EXPECT_EQ(e->getPointAtDist(distance, again), eOk);
      EXPECT_LT(again.distanceTo(place), 1e-5);

      // The first derivative points the way, and the second to the side that it bends to.
      OdGeVector3d way, bend;
      OdGePoint3d behind, ahead;
      EXPECT_EQ(e->getFirstDerivAtPoint(place, way), eOk);
      EXPECT_EQ(e->getSecondDerivAtPoint(place, bend), eOk);
      e->getPointAtDist(distance - 0.02, behind);
      e->getPointAtDist(distance + 0.02, ahead);
      // The chord between the places 0.02 behind and ahead is close to the tangent, so the
      // derivative may differ from it by 0.01 radians at most.
      EXPECT_LT(way.angleTo(ahead - behind), 0.01);
      // The second difference over equal distances, divided by the step squared, approximates the
      // curvature: 0.5 on a circle of radius 2.
      const double curvature = ((ahead - place) + (behind - place)).length() / (0.02 * 0.02);
      // Derivatives depend on how the curve is parametrized, but this quotient doesn't, so it can
      // be compared with a curvature measured by distance.
      EXPECT_NEAR(way.cross(bend).length() / std::pow(way.length(), 3), curvature, 0.01);

      // Turned round it runs through the same places, from wherever a closed one begins.
      const Points forth = evenPlaces(*e, 5);
      e->reverse();
      const Points back = evenPlaces(*e, 5);
      // Reversing may move the start of a closed curve, and then the places don't correspond. An
      // open curve has no such excuse and is compared in any case.
      if (forth.front().isEqualTo(back.back(), 1e-5) || !e->isClosed()) {
        EXPECT_TRUE(isNear(forth, Points(back.rbegin(), back.rend()), 1e-4));
      }
      e->reverse();
      // Two reversals have to restore the start as well, even for closed curves.
      EXPECT_TRUE(isNear(forth, evenPlaces(*e, 5), 1e-4));
    }
}

TEST_P(Queries, AreasAreThoseOfGeometry) {
  const auto oval = round<OdDgEllipse2d>(2);
  // The negative axis turns the direction round: -3 times 2 times pi is the signed area expected
  // below.
  oval->setPrimaryAxis(-3);
  const auto parabola = OdDgBSplineCurve3d::createObject();
  parabola->setNurbsData(3, false, false, {at(0, 0), at(3, 4), at(6, 0)}, {}, {});
  const Curve wave = through<OdDgCurve2d>({{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}, {5, 0}});
  // Open curves are closed by a chord. The quarter arc is a sector of pi less a triangle of 2,
  // positive although the arc runs clockwise. The parabola is 6 wide and rises to half the height
  // of its middle pole: 2/3 * 6 * 2 = 8. The wave lies on one line and encloses nothing. The half
  // circle closed by its chord has pi * 4 / 2.
  const std::pair<Curve, double> cases[] = {{oval, -6 * kPi},  // it runs clockwise
                                            {arc(0, -kPi / 2), kPi - 2},
                                            {parabola, 8},
                                            {wave, 0},
                                            {chain<OdDgComplexShape>({arc(0, kPi)}), 2 * kPi}};
  for (const auto& [curve, expected] : cases) {
    // Starting at -1 shows that an area of 0 was really written.
    double area = -1;
    EXPECT_EQ(curve->getArea(area), eOk) << expected;
    EXPECT_NEAR(area, expected, 1e-4);
  }
}

TEST_P(Queries, AnEllipseTakesClosedCurvesOnly) {
  const auto circle = round<OdDgEllipse3d>(2)->getGeCurve(), half = arc(0, kPi)->getGeCurve();
  const auto ellipse = OdDgEllipse3d::createObject();
  // Refused before the good curve is set, so the refusal must also leave the ellipse able to take
  // the next one.
  EXPECT_EQ(ellipse->setFromGeCurve(*half), eWrongObjectType);
  ASSERT_EQ(ellipse->setFromGeCurve(*circle), eOk);
  // Quarter steps, starting on the X axis and running counterclockwise, with the start repeated at
  // the end.
  EXPECT_TRUE(
      isNear(evenPlaces(*ellipse, 4), {at(2, 0), at(0, 2), at(-2, 0), at(0, -2), at(2, 0)}, 1e-6));
}

TEST_P(Queries, SplinesTellTheirPointsAndCanBeClosed) {
  const OdGePoint3dArray square = {at(0, 0), at(4, 0), at(4, 4), at(0, 4)};
  const auto byPoles = OdDgBSplineCurve3d::createObject(),
             byPoints = OdDgBSplineCurve3d::createObject();
  OdGePoint3d point, end;
  // A curve without data has no poles at all, which is told apart from an index out of range.
  EXPECT_EQ(byPoles->getPoleAt(0, point), eDegenerateGeometry);
  byPoles->setNurbsData(3, false, false, square, {}, {});
  OdGeNurbCurve3d::FitData fit;
  fit.points = square;
  // Given fit data, the element remembers its points as fit points rather than as poles.
  byPoints->setFromNurbCurve(OdGeNurbCurve3d(fit));

  // Four poles have the indices 0 to 3.
  EXPECT_EQ(byPoles->getPoleAt(4, point), eInvalidIndex);
  EXPECT_EQ(byPoles->getFitPointAt(0, point), eWrongObjectType);
  EXPECT_EQ(byPoles->getPoleAt(2, point), eOk);
  EXPECT_EQ(point, at(4, 4));
  EXPECT_EQ(byPoints->getFitPointAt(3, point), eOk);
  EXPECT_EQ(point, at(0, 4));
  for (const auto& e : {byPoles, byPoints}) {
    // Tells in a failure which of the two curves it was.
    SCOPED_TRACE(e->isFitPointCurve());
    OdGePlane plane;
    ASSERT_EQ(e->getPlane(plane), eOk);
    EXPECT_TRUE(plane.normal().isParallelTo(OdGeVector3d::kZAxis));
    EXPECT_FALSE(e->isPeriodic());
    // The points are not closed beforehand, so the curve has to be rebuilt here, from poles in one
    // case and from fit points in the other.
    ASSERT_EQ(e->setClosed(true), eOk);
    EXPECT_TRUE(e->isPeriodic());
    e->getStartPoint(point);
    e->getEndPoint(end);
    EXPECT_LT(point.distanceTo(end), 1e-6);
  }
  double area = 0;
  EXPECT_EQ(byPoles->getArea(area), eOk);
  // The curve touches the middle of each side. That leaves a corner triangle of 2 * 2 / 2 = 2, of
  // which the parabola cuts off a third, so about 13.33 remains.
  EXPECT_NEAR(area, 16 - 4 * 2 / 3.0, 1e-4);  // a parabola cuts each corner
}

TEST_P(Queries, ChainsFollowTheirComponentsAtAnyDepth) {
  const auto inner = OdDgLine3d::createObject();
  inner->setStartPoint(at(0, 0));
  inner->setEndPoint(at(1, 0));
  Curve outer = inner;
  // Each round wraps the chain in another one, until the line lies thirty levels deep.
  for (int depth = 0; depth < 30; ++depth) outer = chain<OdDgComplexString>({outer});
  EXPECT_TRUE(isNear(evenPlaces(*outer, 1), {at(0, 0), at(1, 0)}, 1e-6));
  // The change is made on the innermost line, after the outermost chain has answered queries, so
  // no level may hold on to an old shape.
  inner->setEndPoint(at(0, 5));
  EXPECT_TRUE(isNear(evenPlaces(*outer, 1), {at(0, 0), at(0, 5)}, 1e-6));
  // Added at the top level only. The chain is now 5 + 5 long, so two steps meet exactly at the
  // corner.
  static_cast<OdDgComplexString&>(*outer).add(line(at(0, 5), at(5, 5)));
  EXPECT_TRUE(isNear(evenPlaces(*outer, 2), {at(0, 0), at(0, 5), at(5, 5)}, 1e-6));

  std::vector<OdDgElementPtr> parts;
  ASSERT_EQ(outer->explode(parts), eOk);
  // Exploding goes down one level: the nested chain stays whole and the new line is the second
  // part.
  ASSERT_EQ(parts.size(), 2u);
  EXPECT_TRUE(isNear(drawn(*parts[1]).at(0).points, {at(0, 5), at(5, 5)}));
}

TEST_P(Queries, PointsKeepTheirDirectionsWhenOthersGo) {
  const auto points = OdDgPointString3d::createObject();
  // A different angle for each point, so that a direction attached to the wrong point is noticed.
  const auto turned = [](int i) { return OdGeMatrix3d::rotation(0.25 * i, OdGeVector3d::kZAxis); };
  for (int i = 0; i < 4; ++i) points->addVertex(at(i, 0), turned(i));
  points->removeVertexAt(1);
  points->reverse();
  // Removal and reversal have left the points 3, 2 and 0, and the conversion has to carry over
  // places and directions together.
  const OdSmartPtr<OdDgPointString> flat = points->convertTo2d();
  int place = 0;
  for (int i : {3, 2, 0}) {
    EXPECT_EQ(flat->vertices().at(place), at(i, 0));
    // The index moves on here, after both checks of this point have used it.
    EXPECT_TRUE(flat->getOrientationAt(place++).isEqualTo(turned(i)));
  }
}

TEST_P(Queries, ChainsKeepTheirHeight) {
  const OdGePoint3d top = at(1, 1) + OdGeVector3d(0, 0, 5);
  // The second segment climbs to a height of 5, so a result made of flat elements would lose it.
  const Curve made = OdDgCurveElement::createFromGeCurve(
      OdGeCompositeCurve3d({std::make_shared<OdGeLineSeg3d>(at(0, 0), at(1, 0)),
                            std::make_shared<OdGeLineSeg3d>(at(1, 0), top)}));
  OdGePoint3d end;
  ASSERT_EQ(made->getEndPoint(end), eOk);
  EXPECT_EQ(end, top);
}

TEST_P(Queries, AMirroredArcRunsBackFromItsEnd) {
  const auto e = arc(0, kPi / 2);
  e->transformBy(OdGeMatrix3d::scaling({-1, 1, 1}));
  EXPECT_NEAR(e->getRotationAngle(), 0, 1e-12);
  // The start (2, 0) goes to (-2, 0), which is the angle pi, and the end at the top stays, so the
  // sweep is a quarter turn back. The mirror is taken up by these angles and not by the rotation.
  EXPECT_NEAR(e->getStartAngle(), kPi, 1e-12);
  EXPECT_NEAR(e->getSweepAngle(), -kPi / 2, 1e-12);
}

TEST_P(Queries, WhatIsFlatOrUnturnedFollowsATransformation) {
  const auto points = OdDgPointString2d::createObject();
  points->addVertex(at(0, 0));
  points->transformBy(OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis));
  // This entry is the sine of the angle, 1 for a quarter turn. The point had no direction of its
  // own before.
  EXPECT_NEAR(points->getOrientationAt(0)(1, 0), 1, 1e-12);
  const auto lines = OdDgMultiline::createObject();
  lines->transformBy(OdGeMatrix3d::rotation(0.5, OdGeVector3d::kXAxis));
  // A tilt about X would lean the normal over, but this multiline stays in its plane.
  EXPECT_EQ(lines->getZVector(), OdGeVector3d::kZAxis);
}

TEST_P(Queries, ASplineHasItsExtentsWhateverItShows) {
  const auto e = OdDgBSplineCurve2d::createObject();
  e->setNurbsData(3, false, false, {at(0, 0), at(1, 2), at(2, 0)}, {}, {});
  e->setCurveDisplay(false);
  e->setPolygonDisplay(true);
  OdGeExtents3d box;
  ASSERT_EQ(e->getGeomExtents(box), eOk);
  // The curve rises to half the height of its middle pole, which is 1. The polygon, the one thing
  // shown, would give 2.
  EXPECT_NEAR(box.max.y - box.min.y, 1, 1e-3);
}

}  // namespace
