/*
 * Compares what the polyline proxy returns with the place, direction and width that a polyline's
 * own segments give at a distance from its start. placeAt works these out, and the tests ask it
 * about the sample polylines before and after trimming or moving the start. Outlines are checked
 * as sets of contours which together must cover the width along the middle line and nothing beyond
 * it. One proxy object serves all the tests.
 */
#include "proxies/RDwgPolylineProxy.h"

#include <gmock/gmock.h>

#include "host/shapes/RMath.h"

using testing::ElementsAre;

namespace {
RDwgPolylineProxy proxy;

// Lines and arcs with widths that change along them.
RPolyline road(bool closed = false) {
  // The widths agree at every vertex, and the last end width of 1 also fits the first start width
  // of 1, so the closed road has no step either. The last vertex describes the line back to the
  // start and counts only when closed: its 30 units take the length from about 99.9 to 129.9.
  RPolyline p;
  p.appendVertex({0, 0}, 0, 1, 3);
  p.appendVertex({20, 0}, 0.5, 3, 3);
  p.appendVertex({30, 10}, 0, 3, 2);
  p.appendVertex({30, 40}, -0.3, 2, 4);
  p.appendVertex({0, 30}, 0, 4, 1);
  p.setClosed(closed);
  return p;
}

RPolyline square(bool closed = true) {
  return RPolyline({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, closed);
}

struct Place {
  RVector at, along;
  double width;
};

// What the definition of a polyline gives at a distance from its start.
Place placeAt(const RPolyline& p, double distance) {
  // The proxy only finds the segment; the rest comes from the segment itself. The width changes
  // evenly along it: at 7 on the road the segment is 0, the share is 7 / 20 = 0.35 and the width 1
  // + 0.35 * 2 = 1.7.
  const int i = proxy.getSegmentAtDistance(p, distance);
  const auto segment = p.getSegmentAt(i);
  const double within = distance - p.getSegmentsLength(0, i), share = within / segment->getLength();
  const RVector at = segment->getPointsWithDistanceToEnd(within, KV::FromStart).value(0);
  // A step of 1e-6 further on the same segment gives the direction for lines and arcs alike.
  const RVector next = segment->getPointsWithDistanceToEnd(within + 1e-6, KV::FromStart).value(0);
  return {at, (next - at).getUnitVector(),
          p.getStartWidthAt(i) + share * (p.getEndWidthAt(i) - p.getStartWidthAt(i))};
}

MATCHER_P2(isAt, x, y, "") { return arg.equalsFuzzy(RVector(x, y), 1e-9); }
}  // namespace

TEST(PolylineProxy, trimsByDistanceKeepPlacesAndWidths) {
  for (bool closed : {false, true}) {
    const RPolyline whole = road(closed);
    const double length = whole.getLength();
    // These cuts fall into the first line, on a vertex, into the arc that runs from 20 to about
    // 36.4, into the line after it, and just before the end.
    for (double cut : {3.0, 20.0, 27.0, 60.0, length - 1}) {
      RPolyline end = whole, start = whole;
      ASSERT_TRUE(proxy.trimStartPoint(end, cut));
      ASSERT_TRUE(proxy.trimEndPoint(start, cut));
      EXPECT_NEAR(end.getLength(), length - cut, 1e-9);
      EXPECT_NEAR(start.getLength(), cut, 1e-9);
      for (double d : {0.3, 7.0, 24.0, 61.0}) {
        const Place there = placeAt(whole, d);
        if (d != cut && (d < cut || d < length)) {
          // Distances on the front part stay the same, while those on the rest count from the cut:
          // with the cut at 20, a distance of 24 is found at 4. A cut inside a segment needs a new
          // width as well, so at 3 the rest must begin with 1 + 3 / 20 * 2 = 1.3.
          const Place here = d < cut ? placeAt(start, d) : placeAt(end, d - cut);
          EXPECT_TRUE(here.at.equalsFuzzy(there.at, 1e-9)) << cut << ' ' << d;
          EXPECT_NEAR(here.width, there.width, 1e-9) << cut << ' ' << d;
        }
      }
    }
  }
}

TEST(PolylineProxy, trimsByPoint) {
  const RPolyline line({{0, 0}, {10, 0}, {10, 10}, {20, 10}});
  // The click picks the segment on which the trim point is projected, so a click at (10, 6) turns
  // (12, 4) into (10, 4). Without a click the trim point picks it. When extending, the first or
  // last segment is used wherever the click was, and a trim at a vertex leaves no segment of zero
  // length.
  const struct {
    const char* what;
    bool start;
    RVector trim, click;
    bool extend;
    QList<RVector> left;
  } cases[] = {
      {"start, where clicked", true, {12, 4}, {10, 6}, false, {{10, 4}, {10, 10}, {20, 10}}},
      {"start, without a click",
       true,
       {4, 1},
       RVector::invalid,
       false,
       {{4, 0}, {10, 0}, {10, 10}, {20, 10}}},
      {"start, extended", true, {-5, 3}, {10, 6}, true, {{-5, 0}, {10, 0}, {10, 10}, {20, 10}}},
      {"start, at a vertex", true, {10, 10}, {10, 6}, false, {{10, 10}, {20, 10}}},
      {"end, where clicked", false, {12, 4}, {10, 2}, false, {{0, 0}, {10, 0}, {10, 4}}},
      {"end, extended", false, {33, 3}, {1, 0}, true, {{0, 0}, {10, 0}, {10, 10}, {33, 10}}},
  };
  for (const auto& c : cases) {
    RPolyline p = line;
    ASSERT_TRUE(c.start ? proxy.trimStartPoint(p, c.trim, c.click, c.extend)
                        : proxy.trimEndPoint(p, c.trim, c.click, c.extend));
    ASSERT_EQ(p.countVertices(), c.left.size()) << c.what;
    for (int i = 0; i < c.left.size(); ++i)
      EXPECT_TRUE(p.getVertexAt(i).equalsFuzzy(c.left[i])) << c.what << ' ' << i;
  }
  // An empty polyline has no end to move, so both trims refuse and no end is named.
  RPolyline none;
  EXPECT_FALSE(proxy.trimStartPoint(none, 1));
  EXPECT_FALSE(proxy.trimEndPoint(none, {1, 1}, {1, 1}, true));
  EXPECT_EQ(proxy.getTrimEnd(none, {1, 1}, {1, 1}), KV::EndingNone);
  EXPECT_EQ(proxy.getTrimEnd(line, {5, 0}, {8, 0}), KV::EndingStart);
}

TEST(PolylineProxy, aClosedPolylineStartsAnywhere) {
  const RPolyline whole = road(true);
  for (double distance : {0.0, 5.0, 25.0, 70.0, whole.getLength()}) {
    RPolyline byDistance = whole, byPoint = whole;
    const Place start = placeAt(whole, distance);
    ASSERT_TRUE(proxy.relocateStartPoint(byDistance, distance));
    ASSERT_TRUE(proxy.relocateStartPoint(byPoint, start.at));
    for (const RPolyline& p : {byDistance, byPoint}) {
      EXPECT_TRUE(p.isClosed());
      EXPECT_TRUE(p.getStartPoint().equalsFuzzy(start.at, 1e-6));
      EXPECT_NEAR(p.getLength(), whole.getLength(), 1e-6);
      // Distances wrap around a closed polyline: from a start at the full length, 33 further on is
      // again 33 from the old start.
      const double along = std::fmod(distance + 33, whole.getLength());
      EXPECT_TRUE(placeAt(p, 33).at.equalsFuzzy(placeAt(whole, along).at, 1e-6)) << distance;
      EXPECT_NEAR(placeAt(p, 33).width, placeAt(whole, along).width, 1e-6) << distance;
    }
  }
  // An open polyline is refused and must come back unchanged.
  RPolyline open = road();
  EXPECT_FALSE(proxy.relocateStartPoint(open, 5));
  EXPECT_EQ(open.getLength(), road().getLength());
}

TEST(PolylineProxy, segmentsCornersAndAreas) {
  const RPolyline line({{0, 0}, {10, 0}, {20, 0}});
  // A vertex belongs to the segment after it, so 10 gives 1. Distances before the start or past
  // the end give the first or the last segment.
  const QList<QPair<double, int>> at{{-1, 0}, {5, 0}, {10, 1}, {25, 1}};
  for (const auto& [distance, segment] : at)
    EXPECT_EQ(proxy.getSegmentAtDistance(line, distance), segment);
  EXPECT_EQ(proxy.getSegmentAtDistance({}, 5), -1);

  // The start of a closed polyline is a corner like the others and comes last; the ends of an open
  // one are none.
  EXPECT_THAT(proxy.getCornerPoints(square(), RMath::Pi / 4, RMath::Pi),
              ElementsAre(isAt(10, 0), isAt(10, 10), isAt(0, 10), isAt(0, 0)));
  EXPECT_THAT(proxy.getCornerPoints(RPolyline({{0, 0}, {5, 0}, {5, 5}}), RMath::Pi / 4, RMath::Pi),
              ElementsAre(isAt(5, 0)));
  EXPECT_EQ(proxy.splitAtCorners(line, 0.1).size(), 1);
  // The road turns by about 2.5 rad at (30, 40), but only by about 0.14 at both ends of its first
  // arc, which is below the limit of 0.5.
  const QList<RPolyline> parts = proxy.splitAtCorners(road(), 0.5);
  double length = 0;
  for (const RPolyline& part : parts) length += part.getLength();
  EXPECT_GT(parts.size(), 1);
  EXPECT_NEAR(length, road().getLength(), 1e-9);

  RPolyline far = square(), disc;
  // Products of coordinates near 1e9 are near 1e18, where neighbouring doubles are 128 apart. An
  // area of 100 survives only if it is measured from a point close by.
  far.move({1e9, 1e9});
  disc.appendVertex({5, 0}, 1);
  disc.appendVertex({5, 10}, 1);
  disc.setClosed(true);
  // An open polyline has the area it would have if closed.
  for (const RPolyline& p : {square(), square(false), far})
    EXPECT_NEAR(proxy.getArea(p, 1), 100, 1e-6);
  EXPECT_NEAR(proxy.getArea(disc, 0.01), 25 * RMath::Pi, 1e-3);
  EXPECT_EQ(proxy.getArea({}, 1), 0);

  EXPECT_THAT(proxy.getPointInside(square()), isAt(5, 5));
  EXPECT_FALSE(proxy.getPointInside(square(false)).isValid());
  EXPECT_TRUE(disc.contains(proxy.getPointInside(disc)));
}

TEST(PolylineOutline, simpleShapes) {
  const auto outline = [](double startWidth, double endWidth) {
    RPolyline line;
    // Widths belong to the vertex that begins a segment, so the second vertex needs none.
    line.appendVertex({0, 0}, 0, startWidth, endWidth);
    line.appendVertex({10, 0});
    return proxy.getOutline(line).value(0);
  };
  // The contour follows the left side forwards and the right side back, each half of the width
  // away. A width of 0 at one end merges the two corners there into one.
  EXPECT_THAT(outline(2, 2).getVertices(),
              ElementsAre(isAt(0, 1), isAt(10, 1), isAt(10, -1), isAt(0, -1)));
  EXPECT_THAT(outline(2, 0).getVertices(), ElementsAre(isAt(0, 1), isAt(10, 0), isAt(0, -1)));
  EXPECT_THAT(outline(0, 2).getVertices(), ElementsAre(isAt(0, 0), isAt(10, 1), isAt(10, -1)));
  EXPECT_TRUE(outline(2, 2).isClosed());
  EXPECT_THAT(outline(0, 0).getVertices(), ElementsAre(isAt(0, 0), isAt(10, 0)));
}

TEST(PolylineOutline, partsBeginWhereOneContourCannotGoOn) {
  const auto bent = [](double degrees, double width, double nextWidth) {
    RPolyline p;
    p.appendVertex({-100, 0}, 0, width, width);
    p.appendVertex({0, 0}, 0, nextWidth, nextWidth);
    // The degrees are the angle between the two arms: 180 goes straight on and 0 folds back.
    p.appendVertex(RVector::createPolar(100, RMath::Pi - degrees * RMath::Pi / 180));
    return p;
  };
  EXPECT_EQ(proxy.getOutline(bent(90, 1, 1)).size(), 1);
  EXPECT_EQ(proxy.getOutline(bent(10, 1, 1)).size(), 2) << "a sharp corner";
  EXPECT_EQ(proxy.getOutline(bent(0, 1, 1)).size(), 2) << "folded back on itself";
  EXPECT_EQ(proxy.getOutline(bent(180, 1, 1)).size(), 1) << "straight on";
  EXPECT_EQ(proxy.getOutline(bent(180, 1, 0)).size(), 2) << "the width ends";
  EXPECT_EQ(proxy.getOutline(road()).size(), 4) << "an arc stands alone";

  RPolyline closed = road(true);
  // Closing adds a fifth segment, a line that joins the first one across the start, so the number
  // of parts stays at 4.
  EXPECT_EQ(proxy.getOutline(closed).size(), 4) << "the last and the first line are one part";
}

// The points beside the middle line belong to the outline up to half of the width there.
TEST(PolylineOutline, coversTheWidthAllAlong) {
  RPolyline ring = square();
  // The widths run from 1 to 2 on one side and from 2 to 1 on the next, so they agree at each
  // corner.
  for (int i = 0; i < 4; ++i) {
    ring.setStartWidthAt(i, 1 + i % 2);
    ring.setEndWidthAt(i, 2 - i % 2);
  }
  for (const RPolyline& line : {road(), road(true), ring}) {
    const QList<RPolyline> contours = proxy.getOutline(line);
    for (double d = 0.5; d < line.getLength(); d += 0.37) {
      const Place place = placeAt(line, d);
      // There a point may lie within the width of a neighbour.
      if (place.at.getDistanceTo(place.at.getClosest(line.getVertices())) < 4) continue;
      // This is the way turned left by 90 degrees. The shares of 0.95 and 1.05 lie just within and
      // just outside the edge, so an outline that is too narrow fails as well as one that is too
      // wide.
      const RVector aside(-place.along.y, place.along.x);
      for (double share : {-1.05, -0.95, -0.5, 0.1, 0.5, 0.95, 1.05}) {
        const RVector p = place.at + aside * (place.width / 2 * share);
        const bool covered = std::any_of(contours.begin(), contours.end(),
                                         [&](const RPolyline& c) { return c.contains(p); });
        EXPECT_EQ(covered, std::fabs(share) < 1) << d << ' ' << share;
      }
    }
  }
}
