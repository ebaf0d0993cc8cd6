// The proxies on the curves of drawings by other programs: what they return is compared, at points
// all along, with what the definition of each curve gives there.
#include <gtest/gtest.h>

#include "host/document/RDocument.h"
#include "host/entities/RHatchEntity.h"
#include "host/entities/RShapeEntities.h"
#include "host/shapes/RLine.h"
#include "plugin/RDwgImporter.h"
#include "proxies/RDwgHatchProxy.h"
#include "proxies/RDwgPolylineProxy.h"
#include "proxies/RDwgSplineProxy.h"
#include "tests/support/samples.h"

namespace {
RDwgSplineProxy splines;
RDwgPolylineProxy polylines;
RDwgHatchProxy hatches;

// Calls with the shape of every entity of one kind, in any block; returns their number.
template <class Entity, class Visit>
int forEach(const QString& path, Visit visit) {
  RDocument document;
  RDwgImporter importer(document, nullptr, nullptr);
  // This can only be an EXPECT, since an ASSERT returns without a value and this function returns
  // a number.
  EXPECT_TRUE(importer.importFile(path, QString()));
  int count = 0;
  for (RObject::Id block : document.queryAllBlocks()) {
    for (RObject::Id id : document.queryBlockEntities(block)) {
      const auto* entity = dynamic_cast<const Entity*>(document.queryEntityDirect(id));
      if (!entity) continue;
      // The trace adds the id of the entity to each failure reported within the visit.
      SCOPED_TRACE(testing::Message() << "entity " << id);
      visit(entity->getData());
      ++count;
      // Stops after the first entity with a failure instead of repeating it for hundreds. It looks
      // at the whole running test, so after a failure in one drawing the next ones stop at their
      // first entity too.
      if (testing::Test::HasFailure()) return count;
    }
  }
  return count;
}

RVector pointAt(const RPolyline& p, double distance) {
  return p.getPointsWithDistanceToEnd(distance, KV::FromStart | KV::AlongPolyline)
      .value(0, RVector::invalid);
}

void checkSpline(const RSpline& spline) {
  const double length = spline.getLength();
  // Takes a share from 0 to 1 of the parameter range, which is not the same as a share of the
  // length.
  const auto at = [&](double f) {
    return spline.getPointAt(spline.getTMin() + f * (spline.getTMax() - spline.getTMin()));
  };
  // An ASSERT leaves only this check; the loop over the entities then sees the failure and ends.
  ASSERT_GT(length, 0);

  double sum = 0;
  const QList<RSpline> pieces = splines.split(spline, 5);
  for (const RSpline& piece : pieces) sum += piece.getLength();
  EXPECT_EQ(pieces.size(), 5);
  EXPECT_NEAR(sum, length, 1e-6 * length);

  // The tolerances follow the length, as drawings differ in scale: a spline 200 long is tested
  // with 2 and with 0.02.
  for (double tolerance : {0.01 * length, 1e-4 * length}) {
    const RPolyline arcs = splines.approximateWithArcs(spline, tolerance);
    for (int i = 0; i <= 50; ++i) EXPECT_LE(arcs.getDistanceTo(at(i / 50.0)), 1.2 * tolerance);
  }

  // Lines through a point of the spline, in all directions.
  for (int i = 1; i < 8; ++i) {
    // The number i serves as the angle in radians, so the lines point in seven different
    // directions. Each reaches a full length of the spline to both sides of a point on it, so
    // there is at least one crossing, at the middle, and any others must lie on both shapes.
    const RVector middle = at(i / 8.0), way = RVector::createPolar(length, i);
    const RLine line(middle - way, middle + way);
    const QList<RVector> points = splines.getIntersectionPoints(spline, line, true, false);
    EXPECT_LE(middle.getDistanceTo(middle.getClosest(points)), 1e-6);
    for (const RVector& p : points) {
      EXPECT_LE(line.getDistanceTo(p), 1e-6);
      EXPECT_LE(spline.getDistanceTo(p), 1e-6);
    }
  }
}

void checkTrims(const RPolyline& polyline) {
  const double length = polyline.getLength();
  // For a length of 100 the cuts are at 10 and 63, and the places compared run from 5 to 95 in
  // steps of 5.
  for (double cut : {0.1 * length, 0.63 * length}) {
    RPolyline start = polyline, end = polyline;
    ASSERT_TRUE(polylines.trimEndPoint(start, cut));
    ASSERT_TRUE(polylines.trimStartPoint(end, cut));
    EXPECT_NEAR(start.getLength() + end.getLength(), length, 1e-9 * length);
    for (int i = 1; i < 20; ++i) {
      const double d = i / 20.0 * length;
      // A place at the cut itself belongs to the rest, where it is at distance 0.
      const RVector there = d < cut ? pointAt(start, d) : pointAt(end, d - cut);
      // The allowance grows with the length, while the 1 keeps it from vanishing for tiny curves.
      EXPECT_TRUE(there.equalsFuzzy(pointAt(polyline, d), 1e-8 * (1 + length)));
    }
  }
}

void checkNewStart(const RPolyline& polyline) {
  const double length = polyline.getLength(), shift = 0.37 * length;
  RPolyline moved = polyline;
  ASSERT_TRUE(polylines.relocateStartPoint(moved, shift));
  for (int i = 0; i < 20; ++i) {
    // Places past the old end continue from the old start: 0.7 of the length on the moved polyline
    // is 1.07, and so 0.07, on the original. This holds only for closed polylines, which the
    // caller makes sure of.
    const double d = i / 20.0 * length, there = std::fmod(d + shift, length);
    EXPECT_TRUE(pointAt(moved, d).equalsFuzzy(pointAt(polyline, there), 1e-8 * (1 + length)));
  }
}

void checkOutline(const RPolyline& polyline) {
  if (!polyline.hasWidths()) return;
  const QList<RPolyline> contours = polylines.getOutline(polyline);
  const auto isCovered = [&](const RVector& p) {
    return std::any_of(contours.begin(), contours.end(),
                       [&](const RPolyline& c) { return c.contains(p, true); });
  };
  for (int i = 0; i < polyline.countSegments(); ++i) {
    // The width at the middle is never less than the smaller of the two ends, so points within
    // half of that must be covered whichever way the segment tapers.
    const double width = std::min(polyline.getStartWidthAt(i), polyline.getEndWidthAt(i));
    const QSharedPointer<RShape> segment = polyline.getSegmentAt(i);
    const RVector middle = segment->getMiddlePoint();
    // Across the way there.
    const RVector ahead =
        segment->getPointsWithDistanceToEnd(0.501 * segment->getLength(), KV::FromStart).value(0);
    const RVector aside = RVector::createPolar(width / 2, middle.getAngleTo(ahead) + RMath::Pi / 2);
    for (double share : {-0.98, 0.0, 0.98}) EXPECT_TRUE(isCovered(middle + aside * share));
  }
}

// A point lies within the loops' polylines as often, odd or even, as within the loops themselves.
void checkBoundary(const RHatchData& hatch) {
  const RBox box = hatch.getBoundingBox();
  // The step follows the larger side of the box, so a hatch 100 wide and 40 high is divided with
  // 0.2.
  const double step = std::max(box.getWidth(), box.getHeight()) / 500;
  const QList<RPolyline> loops = hatches.getBoundaryAsPolylines(hatch, step);
  ASSERT_EQ(loops.size(), hatch.getLoopCount());
  QList<RPolyline> defined;
  for (const RHatchData::Loop& shapes : hatch.getBoundary()) {
    defined.append(RPolyline());
    // The reference keeps the loop's own shapes, arcs included.
    for (const QSharedPointer<RShape>& shape : shapes) defined.last().appendShape(*shape);
  }
  for (int i = 0; i < 400; ++i) {
    // The 400 points form a grid of 20 by 20. The shifts of 0.43 and 0.57 keep them off the edges
    // and the exact middle of the box, where borders of regular shapes often run.
    const RVector p = box.c1 + RVector((i % 20 + 0.43) / 20 * box.getWidth(),
                                       (i / 20 + 0.57) / 20 * box.getHeight());
    int inside = 0, expected = 0;
    bool onBorder = false;
    for (int k = 0; k < loops.size(); ++k) {
      // Within one step of a border the straight pieces may pass on the other side of the point
      // than the true curve, so such points are left out.
      onBorder |= defined[k].getDistanceTo(p) < step;
      inside += loops[k].contains(p);
      expected += defined[k].contains(p);
    }
    if (!onBorder) {
      EXPECT_EQ(inside, expected);
    }
  }
  // The result may hold straight segments only, even where the loop had arcs.
  for (const RPolyline& loop : loops) EXPECT_FALSE(loop.hasArcSegments());
}
}  // namespace

TEST(RealDrawings, splines) {
  const struct {
    const char* name;
    int splines;
  } cases[] = {
      {"r2000.dwg", 271}, {"r2013.dwg", 4}, {"dxf/ocs2wcs1.dxf", 8}, {"dxf/spline-weight.dxf", 3}};
  // This must come before the import, as the conversion of fit points goes through the installed
  // proxy.
  RSpline::setSplineProxy(
      new RDwgSplineProxy);  // splines may arrive as the points they pass through
  for (const auto& c : cases) {
    REQUIRE_SAMPLE(path, c.name);
    // The number covers the whole drawing, so an entity lost during the import fails the test as
    // well.
    EXPECT_EQ(forEach<RSplineEntity>(path, checkSpline), c.splines) << c.name;
  }
  RSpline::setSplineProxy(nullptr);
}

TEST(RealDrawings, polylines) {
  const struct {
    const char* name;
    int polylines;
  } cases[] = {{"r12-text.dxf", 654}, {"r2013.dwg", 64}, {"dxf/ocs2wcs1.dxf", 8}};
  for (const auto& c : cases) {
    REQUIRE_SAMPLE(path, c.name);
    const int count = forEach<RPolylineEntity>(path, [](const RPolyline& polyline) {
      // A polyline without length is counted but not checked, as its cuts would all fall on one
      // place. Written this way, the condition also catches a length that is not a number.
      if (!(polyline.getLength() > 0)) return;
      checkTrims(polyline);
      checkOutline(polyline);
      if (!polyline.isClosed()) return;
      checkNewStart(polyline);
      // The segments of a closed polyline also serve as a hatch boundary with one loop, which
      // tests the hatch proxy on many more shapes than the hatches of the drawings give.
      RHatchData hatch;
      hatch.newLoop();
      for (const QSharedPointer<RShape>& segment : polyline.getExploded())
        hatch.addBoundary(segment);
      checkBoundary(hatch);
    });
    EXPECT_EQ(count, c.polylines) << c.name;
  }
}

TEST(RealDrawings, hatches) {
  const struct {
    const char* name;
    int hatches;
  } cases[] = {{"r2013.dwg", 27}, {"dxf/hatch.dxf", 3}, {"dxf/ocs2wcs1.dxf", 4}};
  for (const auto& c : cases) {
    REQUIRE_SAMPLE(path, c.name);
    EXPECT_EQ(forEach<RHatchEntity>(path, checkBoundary), c.hatches) << c.name;
  }
}
