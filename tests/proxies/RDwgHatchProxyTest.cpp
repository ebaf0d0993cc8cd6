/*
 * Checks how the loops of a hatch become polylines. Their direction follows from nesting and not
 * from how the boundary was drawn, and arcs turn into straight steps. The result has one polyline
 * for each loop in the same order, even for an empty one, so the tests can go by index.
 */
#include "proxies/RDwgHatchProxy.h"

#include <gtest/gtest.h>

#include "host/shapes/RArc.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RPolyline.h"

namespace {
void addSquare(RHatchData& hatch, double half, bool clockwise) {
  QList<RVector> corners{{-half, -half}, {half, -half}, {half, half}, {-half, half}};
  if (clockwise) std::reverse(corners.begin(), corners.end());
  hatch.newLoop();
  for (int i = 0; i < 4; ++i)
    hatch.addBoundary(QSharedPointer<RShape>(new RLine(corners[i], corners[(i + 1) % 4])));
}
}  // namespace

TEST(HatchProxy, loopsTurnByTheirNesting) {
  for (int directions = 0; directions < 8; ++directions) {
    RHatchData hatch;
    // The bits of directions choose which squares run clockwise, so the eight rounds cover every
    // mix for the half sides 2, 3 and 4.
    for (int i = 0; i < 3; ++i) addSquare(hatch, 2 + i, directions >> i & 1);
    addSquare(hatch, 4, false);  // touches the outermost from inside
    hatch.newLoop();
    const QList<RPolyline> loops = RDwgHatchProxy().getBoundaryAsPolylines(hatch, 1);
    ASSERT_EQ(loops.size(), 5);
    EXPECT_EQ(loops[1].getOrientation(), KV::CounterClockwise);
    EXPECT_EQ(loops[0].getOrientation(), KV::Clockwise);
    EXPECT_TRUE(loops[4].isEmpty());
  }
}

// The hole's points lie on the straight line between the ends of the half circles around it.
TEST(HatchProxy, roundHolesTurnAgainstTheirOutline) {
  for (int n = 1; n <= 200; ++n) {
    const RVector center(n * 1.1, n * 37.7);
    RHatchData hatch;
    for (const double radius : {2 + n / 3.0, 1 + n / 7.0}) {
      RPolyline circle;
      // Bulge 1 makes each of the two sides a half circle.
      circle.appendVertex(center - RVector(radius, 0), 1);
      circle.appendVertex(center + RVector(radius, 0), 1);
      circle.setClosed(true);
      hatch.newLoop();
      for (const auto& half : circle.getExploded()) hatch.addBoundary(half);
    }
    const QList<RPolyline> loops = RDwgHatchProxy().getBoundaryAsPolylines(hatch, 0.5);
    EXPECT_EQ(loops[0].getOrientation(true), KV::CounterClockwise);
    EXPECT_EQ(loops[1].getOrientation(true), KV::Clockwise) << n;
  }
}

TEST(HatchProxy, arcsBecomeSteps) {
  RHatchData hatch;
  const double radius = 10 / RMath::Pi;
  hatch.newLoop();
  hatch.addBoundary(QSharedPointer<RShape>(new RArc({0, 0}, radius, 0, RMath::Pi)));
  hatch.addBoundary(QSharedPointer<RShape>(new RLine({-radius, 0}, {radius, 0})));
  const RPolyline loop = RDwgHatchProxy().getBoundaryAsPolylines(hatch, 1)[0];
  EXPECT_FALSE(loop.hasArcSegments());
  // The arc is 10 long, so steps of 1 give 10 pieces with 11 points. The end of the line, back at
  // the start, is the twelfth.
  EXPECT_EQ(loop.countVertices(), 12);
  for (int i = 0; i < 11; ++i) EXPECT_NEAR(loop.getVertexAt(i).getMagnitude(), radius, 1e-9);
  // Steps of 0 would never reach the end of the arc, so their number has to be capped.
  EXPECT_LE(RDwgHatchProxy().getBoundaryAsPolylines(hatch, 0)[0].countVertices(), 10002);
}
