// The forms that files have for the knots of B-splines, against shapes that are known.
#include <gtest/gtest.h>

#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/curves/OdDgBSplineData.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/solids/OdDgBSplineSurface.h"
#include "kit/geometry/OdGePlane.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"

namespace {

// Gives B-spline curves and surfaces their knots in several notations and compares what comes out
// with circles, lines and midpoints that are known beforehand. Knots go in by two ways:
// setNurbsData takes them together with the poles, while putKnots swaps the component underneath,
// which leaves the reading side to cope with them. The later tests edit splines and ask for poles,
// planes and boundaries, and for the errors that wrong indices or empty splines give.
struct Knots : testing::Test {
  DgnModule module;
};

// As a file would have them, unchecked.
void putKnots(OdDgElement& spline, const OdGeDoubleArray& knots) {
  // The old part has to go first, or the spline would have two sets of knots.
  spline.components()->eraseAll(OdDgBSplineKnots::rxClass());
  const auto part = OdDgBSplineKnots::createObject();
  part->setKnots(knots);
  spline.components()->append(part);
}

TEST_F(Knots, ClosedRationalOnesLieOnTheCircleInEveryForm) {
  OdGePoint3dArray ring, net;
  OdGeDoubleArray weights;
  // Poles of a circle made of three arcs of 120 degrees: even ones lie on it, odd ones at 1 /
  // cos(60) = 2, where the tangents meet, with the weight 0.5. Pole 6 repeats pole 0.
  for (int i = 0; i <= 6; ++i) {
    weights.append(i % 2 ? 0.5 : 1);
    ring.append({std::cos(i * kPi / 3) / weights[i], std::sin(i * kPi / 3) / weights[i], 0});
  }
  for (const double z : {0, 5})
    for (const OdGePoint3d& p : ring) net.append({p.x, p.y, z});
  OdGeDoubleArray netWeights = weights;
  netWeights.append(OdGeDoubleArray(weights));

  const double a = 1.0 / 3, b = 2.0 / 3;
  // Seven poles of order 3 have 7 - 3 = 4 inner knots. The forms add to them each end once, twice
  // or three times, and the last has one more knot beyond each end.
  const OdGeDoubleArray forms[] = {{a, a, b, b},
                                   {0, a, a, b, b, 1},
                                   {0, 0, a, a, b, b, 1, 1},
                                   {0, 0, 0, a, a, b, b, 1, 1, 1},
                                   {-a, 0, 0, 0, a, a, b, b, 1, 1, 1, 1 + a}};
  for (const OdGeDoubleArray& knots : forms) {
    SCOPED_TRACE(knots.size());
    const auto made = OdDgBSplineCurve3d::createObject();
    ASSERT_EQ(made->setNurbsData(3, true, true, ring, knots, weights), eOk);
    // The clone gets the knots as they are, so each form is tried both when set and when read.
    const OdDgBSplineCurve3dPtr read = made->clone();
    putKnots(*read, knots);
    const auto cylinder = OdDgBSplineSurface::createObject();
    ASSERT_EQ(cylinder->setNurbsData({3, 7, true, knots}, {2, 2, false, {}}, net, netWeights), eOk);
    OdGeNurbSurface surface;
    ASSERT_TRUE(cylinder->getNurbSurface(surface));
    const OdGeNurbCurve3d around = surface.curveAtV(0);
    const OdGeCurve3dPtr curves[] = {made->getGeCurve(), read->getGeCurve(), around.clone()};
    for (const OdGeCurve3dPtr& curve : curves) {
      ASSERT_TRUE(curve);
      // An arc would keep the radius of 1 as well; the length shows that it is one full turn.
      EXPECT_NEAR(curve->length(), k2Pi, 1e-6);
      for (int i = 0; i <= 20; ++i)
        EXPECT_NEAR(curve->evalPoint(i / 20.0).asVector().length(), 1, 1e-12);
    }
  }
  EXPECT_EQ(OdDgBSplineSurface::createObject()->setNurbsData({3, 7, true, OdGeDoubleArray{0.5}},
                                                             {2, 2, false, {}}, net, netWeights),
            eInvalidInput);
}

const OdGePoint3dArray kZigzag{{0, 0, 0}, {2, 4, 0}, {4, 0, 0}, {6, 4, 0}};

TEST_F(Knots, AnUnclampedVectorKeepsItsShape) {
  const auto e = OdDgBSplineCurve3d::createObject();
  ASSERT_EQ(e->setNurbsData(3, false, false, kZigzag, {}, {}), eOk);
  // The curve runs from the third knot, 0, to the fifth, 1. With even knots it begins and ends
  // halfway between two poles, at (1, 2) and (5, 2), where a clamped one would touch (0, 0) and
  // (6, 4).
  putKnots(*e, {-1, -0.5, 0, 0.5, 1, 1.5, 2});
  EXPECT_TRUE(e->getGeCurve()->startPoint().isEqualTo({1, 2, 0}));
  EXPECT_TRUE(e->getGeCurve()->endPoint().isEqualTo({5, 2, 0}));
}

TEST_F(Knots, ACurveMayJumpAtAKnotOfItsFullOrder) {
  const auto e = OdDgBSplineCurve3d::createObject();
  // Two equal knots at order 2 split the curve into separate lines, (0, 0) to (2, 4) and (4, 0) to
  // (6, 4). The parameters 0.25 and 0.75 are their middles.
  ASSERT_EQ(e->setNurbsData(2, false, false, kZigzag, OdGeDoubleArray{0.5, 0.5}, {}), eOk);
  EXPECT_TRUE(e->getGeCurve()->evalPoint(0.25).isEqualTo({1, 2, 0}, 1e-5));
  EXPECT_TRUE(e->getGeCurve()->evalPoint(0.75).isEqualTo({5, 2, 0}, 1e-5));
}

TEST_F(Knots, AClosedCurveOfUnevenOnesIsTheSameWhenReversed) {
  const auto e = OdDgBSplineCurve3d::createObject();
  ASSERT_EQ(e->setNurbsData(3, true, true, kZigzag, OdGeDoubleArray{0.1, 0.2, 0.6}, {1, 2, 3, 4}),
            eOk);
  const OdGeCurve3dPtr before = e->getGeCurve();
  e->reverse();
  // One parameter for each of the four spans that 0.1, 0.2 and 0.6 make. Uneven weights and knots
  // would betray a reversal that turned just the poles.
  for (const double t : {0.0, 0.15, 0.4, 0.9})
    EXPECT_TRUE(e->getGeCurve()->evalPoint(1 - t).isEqualTo(before->evalPoint(t), 1e-9)) << t;
}

TEST_F(Knots, EvenOnesAreMadeInThreeForms) {
  const auto e = OdDgBSplineKnots::createObject();
  e->setUniformKnots(true, true, 4, 3);
  EXPECT_EQ(e->getKnots(), (OdGeDoubleArray{0.25, 0.5, 0.75}));
  e->setUniformKnots(false, true, 4, 3);
  // All 4 + 3 = 7 knots with their ends, where the next form has the single inner one.
  EXPECT_EQ(e->getKnots(), (OdGeDoubleArray{0, 0, 0, 0.5, 1, 1, 1}));
  e->setUniformKnots(false, false, 4, 3);
  EXPECT_THROW(e->setUniformKnots(false, false, 2, 3), OdError);
  // The refused call, with two poles for order 3, has left the knots as they were.
  EXPECT_EQ(e->getKnots(), OdGeDoubleArray{0.5});
  EXPECT_THROW(e->setKnotAt(1, 0), OdError);
}

TEST_F(Knots, RulesEndOnTheOutlineAndAtCreases) {
  OdGePoint3dArray net;
  for (int v = 0; v < 2; ++v)
    for (int u = 0; u < 5; ++u) net.append({double(u), double(v), u == 2 ? 1.0 : 0});
  const auto e = OdDgBSplineSurface::createObject();
  // A double knot at order 3 lets the direction break, so the surface has a crease along its ridge
  // at u = 2.
  ASSERT_EQ(e->setNurbsData({3, 5, false, OdGeDoubleArray{0.5, 0.5}}, {2, 2, false, {}}, net, {}),
            eOk);
  std::vector<OdDgElementPtr> parts;
  ASSERT_EQ(e->explode(parts), eOk);
  ASSERT_EQ(parts.size(), 8u + 16 + 1);
  EXPECT_EQ(OdDgLineString::cast(parts.back())->getVerticesCount(), 180u);
}

TEST_F(Knots, ASurfaceFollowsItsComponents) {
  const auto e = OdDgBSplineSurface::createObject();
  const OdGePoint2dArray hole{{0.2, 0.2}, {0.4, 0.2}, {0.4, 0.4}};
  EXPECT_EQ(e->addBoundary(hole), eDegenerateGeometry);
  ASSERT_EQ(e->setNurbsData({2, 3, false, {}}, {2, 2, false, {}},
                            {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {0, 5, 0}, {1, 5, 0}, {2, 5, 0}}, {}),
            eOk);
  // Asks for the surface anew each time, so it sees changes to the components; a failure gives the
  // origin, which no check expects.
  const auto middle = [&e] {
    OdGeNurbSurface surface;
    return e->getNurbSurface(surface) ? surface.evalPoint(0.5, 0.5) : OdGePoint3d();
  };
  EXPECT_TRUE(middle().isEqualTo({1, 2.5, 0}));
  e->transformBy(OdGeMatrix3d::translation({0, 0, 3}));
  EXPECT_TRUE(middle().isEqualTo({1, 2.5, 3}));

  OdGePoint3d pole;
  EXPECT_EQ(e->getPoleAt(3, 0, pole), eInvalidIndex);
  EXPECT_EQ(e->getPoleAt(2, 1, pole), eOk);
  EXPECT_EQ(pole, OdGePoint3d(2, 5, 3));
  OdGePoint2dArray loop;
  EXPECT_EQ(e->addBoundary(hole), eOk);
  // The boundary refused before there were poles has left nothing behind, so the hole is number 0
  // and the last one.
  EXPECT_EQ(e->getBoundary(1, loop), eInvalidIndex);
  EXPECT_EQ(e->getBoundary(0, loop), eOk);
  EXPECT_EQ(loop, hole);
}

TEST_F(Knots, ACurveTellsItsPolesAndItsPlaneAndIsClosed) {
  const auto e = OdDgBSplineCurve3d::createObject();
  OdGePoint3d p;
  EXPECT_EQ(e->getPoleAt(0, p), eDegenerateGeometry);
  ASSERT_EQ(e->setNurbsData(3, false, false, kZigzag, {}, {}), eOk);
  EXPECT_EQ(e->getFitPointAt(0, p), eWrongObjectType);
  EXPECT_EQ(e->getPoleAt(4, p), eInvalidIndex);
  EXPECT_EQ(e->getPoleAt(3, p), eOk);
  EXPECT_EQ(p, kZigzag[3]);
  OdGePlane plane;
  ASSERT_EQ(e->getPlane(plane), eOk);
  // The normal may point either way.
  EXPECT_NEAR(std::fabs(plane.normal().z), 1, 1e-12);
  ASSERT_EQ(e->setClosed(true), eOk);
  EXPECT_TRUE(e->getGeCurve()->startPoint().isEqualTo(e->getGeCurve()->endPoint()));

  OdGePoint3dArray twisted = kZigzag;
  // The first three poles span z = 0, and raising the fourth takes it out of that plane.
  twisted[3].z = 1;
  ASSERT_EQ(e->setNurbsData(3, false, false, twisted, {}, {}), eOk);
  EXPECT_EQ(e->getPlane(plane), eNotApplicable);
}

}  // namespace
