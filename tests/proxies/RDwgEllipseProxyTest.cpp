/*
 * Checks two ways of replacing an ellipse or a part of one, by splines and by a polyline of arcs,
 * against points computed on the ellipse itself. Both tests run over the same cases: full turns,
 * parts that pass the angle 0, reversed ones, circles and ratios above 1. At the end come inputs
 * that must give an empty or a bounded result.
 */
#include "proxies/RDwgEllipseProxy.h"

#include <gmock/gmock.h>

#include "host/shapes/RMath.h"
#include "host/shapes/RPolyline.h"
#include "host/shapes/RSpline.h"

namespace {
RDwgEllipseProxy proxy;

REllipse ellipse(double start, double end, bool reversed = false, double ratio = 0.4) {
  return {{100, 50}, {20, 15}, ratio, start, end, reversed};
}
// The first one is also used by its index at the end of arcsFollowIt, so it should stay in front.
const REllipse kCases[] = {ellipse(0, RMath::TwoPi),
                           ellipse(0, RMath::TwoPi, true),
                           ellipse(0.3, 2.0),
                           ellipse(5.5, 1.2),
                           ellipse(2.0, 0.3, true),
                           ellipse(1.2, 5.5, true),
                           ellipse(0.01, 0.02),
                           ellipse(3, 2.9),
                           ellipse(0, RMath::TwoPi, false, 2.5),
                           ellipse(4.4, 1.1, false, 2.5),
                           ellipse(0, RMath::Pi / 2),
                           ellipse(RMath::Pi / 2, 0, true),
                           ellipse(0.5, 4, false, 1),
                           ellipse(0, RMath::TwoPi, true, 1)};
}  // namespace

TEST(EllipseProxy, splinesFollowIt) {
  for (const REllipse& e : kCases) {
    const QList<RSpline> splines = proxy.approximateWithSplines(e);
    const double sweep = e.getSweep();
    // There is one spline for each eighth of a turn begun: a sweep of 1.7 gives 3, a full turn 8.
    // Without the 1e-9, rounding could make that 9.
    ASSERT_EQ(splines.size(), std::ceil(std::fabs(sweep) / (RMath::Pi / 4) - 1e-9));
    EXPECT_TRUE(splines.first().getStartPoint().equalsFuzzy(e.getStartPoint()));
    EXPECT_TRUE(splines.last().getEndPoint().equalsFuzzy(e.getEndPoint()));
    for (int i = 0; i < splines.size(); ++i) {
      // Where the ellipse is halfway there.
      const double from = std::fabs(sweep) - i * RMath::Pi / 4,
                   part = std::min(RMath::Pi / 4, from);
      // A reversed ellipse runs down the parameter, hence the sign. With a sweep of 1.7 the last
      // of the three splines covers only 0.13, so its middle is 0.065 past its start.
      const double t = e.getStartParam() + (sweep < 0 ? -1 : 1) * (i * RMath::Pi / 4 + part / 2);
      EXPECT_TRUE(splines[i].getPointAt(0.5).equalsFuzzy(e.getPointAt(t), 1e-3));
    }
  }
}

TEST(EllipseProxy, arcsFollowIt) {
  for (const REllipse& e : kCases) {
    SCOPED_TRACE(testing::Message()
                 << e.getStartParam() << ' ' << e.getEndParam() << ' ' << e.getRatio());
    double before = 1e300;
    for (int segments : {4, 16, 64}) {
      const RPolyline arcs = proxy.approximateWithArcs(e, segments);
      if (!e.isFullEllipse()) {
        EXPECT_TRUE(arcs.getStartPoint().equalsFuzzy(e.getStartPoint()));
        EXPECT_TRUE(arcs.getEndPoint().equalsFuzzy(e.getEndPoint()));
      }
      double farthest = 0;
      for (int i = 0; i <= 100; ++i)
        farthest = std::max(
            farthest, arcs.getDistanceTo(e.getPointAt(e.getStartParam() + e.getSweep() * i / 100)));
      EXPECT_LE(farthest, segments == 4 ? 15 : segments == 16 ? 1 : 0.2);
      // More segments must not fit worse than fewer. The first round compares with 1e300 and so
      // can't fail here.
      EXPECT_LE(farthest, before + 1e-9);
      before = farthest;
      EXPECT_NEAR(arcs.getLength(), e.getLength(), (segments == 4 ? 0.3 : 0.01) * e.getLength());
      if (e.isFullEllipse() && !e.isCircular()) {
        EXPECT_TRUE(arcs.isClosed());
        EXPECT_EQ(arcs.countVertices(), segments);
        EXPECT_EQ(arcs.getOrientation(), e.isReversed() ? KV::Clockwise : KV::CounterClockwise);
      }
    }
  }
  // Too few segments or an almost flat ellipse give an empty polyline, while a huge number of
  // segments is cut down instead of being carried out.
  EXPECT_TRUE(proxy.approximateWithArcs(kCases[0], 1).isEmpty());
  EXPECT_TRUE(proxy.approximateWithArcs(ellipse(0, 3, false, 1e-12), 8).isEmpty());
  EXPECT_LE(proxy.approximateWithArcs(kCases[0], 2000000000).countVertices(), 10000);
}
