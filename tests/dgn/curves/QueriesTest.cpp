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
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"

namespace {

using Curve = OdSmartPtr<OdDgCurveElement>;
constexpr double kBreak = 1e101;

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
  OdSmartPtr<OdDgArc2d> arc(double start, double sweep) const {
    const auto e = round<OdDgArc2d>(2);
    e->setStartAngle(start);
    e->setSweepAngle(sweep);
    return e;
  }
  template <class T>
  Curve chain(const std::vector<Curve>& parts) const {
    const auto e = T::createObject();
    for (const Curve& part : parts) e->add(part);
    return e;
  }
  Curve spline() const {
    const auto e = OdDgBSplineCurve2d::createObject();
    e->setNurbsData(3, false, false, {at(0, 0), at(2, 0), at(4, 0)}, {}, {});
    return e;
  }
};
INSTANTIATE_TEST_SUITE_P(, Queries, testing::Values(OdGeVector3d(), OdGeVector3d(5e6, 7e6, 0)),
                         [](const auto& info) { return info.index ? "OnAMap" : "AtTheOrigin"; });

TEST_P(Queries, AreAnsweredByEachKindInItsOwnWay) {
  const Curve broken = through<OdDgLineString2d>({{0, 0}, {kBreak, 0}, {3, 0}, {3, 4}}),
              shape = through<OdDgShape2d>({{0, 0}, {3, 0}, {3, 4}}),
              dot = through<OdDgCurve2d>({{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}}),
              smooth = through<OdDgCurve2d>({{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}, {5, 0}}),
              circle = round<OdDgEllipse3d>(1), late = arc(7, 1), back = arc(1, -1),
              none = arc(1, 0), straight = spline();
  const auto corner = [this] {
    return std::vector{line(at(0, 0), at(10, 0)), line(at(10, 0), at(10, 5))};
  };
  const Curve string = chain<OdDgComplexString>(corner()),
              closed = chain<OdDgComplexShape>(corner()),
              odd = chain<OdDgComplexString>({line(at(0, 0), at(0, 0)), broken->clone()}),
              joined = chain<OdDgComplexString>({arc(0, kPi / 2), line(at(0, 2), at(-3, 2))});
  const double around = 15 + std::hypot(10, 5);

  using Query = std::function<OdResult(const OdDgCurveElement&, double&)>;
  const Query start = &OdDgCurveElement::getStartParam, end = &OdDgCurveElement::getEndParam,
              area = &OdDgCurveElement::getArea;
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
  struct Case {
    Curve curve;
    Query query;
    double answer;
    OdResult status = eOk;
  };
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
    SCOPED_TRACE(&c - cases);
    double answer = 0;
    ASSERT_EQ(c.query(*c.curve, answer), c.status);
    EXPECT_NEAR(c.status == eOk ? answer : 0, c.answer, 1e-7);
  }
  OdGeCurve3dPtr curve;
  EXPECT_EQ(broken->getGeCurve(curve), eNotSupportedInApi);

  // What a query has worked out doesn't outlive a change.
  for (const Curve& changed : {smooth, straight}) {
    double before = 0, after = 0;
    xAt(0)(*changed, before);
    changed->transformBy(OdGeMatrix3d::translation({1, 0, 0}));
    xAt(0)(*changed, after);
    EXPECT_NEAR(after, before + 1, 1e-7);
  }
}

TEST_P(Queries, ChainsKeepTheirHeight) {
  const OdGePoint3d top = at(1, 1) + OdGeVector3d(0, 0, 5);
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
  EXPECT_NEAR(e->getStartAngle(), kPi, 1e-12);
  EXPECT_NEAR(e->getSweepAngle(), -kPi / 2, 1e-12);
}

TEST_P(Queries, WhatIsFlatOrUnturnedFollowsATransformation) {
  const auto points = OdDgPointString2d::createObject();
  points->addVertex(at(0, 0));
  points->transformBy(OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis));
  EXPECT_NEAR(points->getOrientationAt(0)(1, 0), 1, 1e-12);
  const auto lines = OdDgMultiline::createObject();
  lines->transformBy(OdGeMatrix3d::rotation(0.5, OdGeVector3d::kXAxis));
  EXPECT_EQ(lines->getZVector(), OdGeVector3d::kZAxis);
}

TEST_P(Queries, ASplineHasItsExtentsWhateverItShows) {
  const auto e = OdDgBSplineCurve2d::createObject();
  e->setNurbsData(3, false, false, {at(0, 0), at(1, 2), at(2, 0)}, {}, {});
  e->setCurveDisplay(false);
  e->setPolygonDisplay(true);
  OdGeExtents3d box;
  ASSERT_EQ(e->getGeomExtents(box), eOk);
  EXPECT_NEAR(box.max.y - box.min.y, 1, 1e-3);
}

}  // namespace
