// The host expects no exception from its proxies. What can fail in any of their steps is memory.
#ifndef __SANITIZE_ADDRESS__  // it has an operator new of its own
#include <gtest/gtest.h>

#include <cstdlib>
#include <functional>
#include <new>

#include "host/document/RDocument.h"
#include "host/shapes/RArc.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RSpline.h"
#include "proxies/RDwgEllipseProxy.h"
#include "proxies/RDwgHatchProxy.h"
#include "proxies/RDwgLayerProxy.h"
#include "proxies/RDwgPolylineProxy.h"
#include "proxies/RDwgSplineProxy.h"
#include "proxies/RDwgTextProxy.h"

static int allocationsLeft = -1;  // until one fails; negative: none does

// With allocationsLeft at 2, two calls succeed and the third throws and leaves -1, so later ones,
// such as those made while the exception is handled, succeed again. The standard array form calls
// this one and is counted too. For a size of 0 malloc may return null, which would look like a
// failure, hence the 1.
void* operator new(size_t size) {
  if (allocationsLeft >= 0 && allocationsLeft-- == 0) throw std::bad_alloc();
  if (void* p = std::malloc(size ? size : 1)) return p;
  throw std::bad_alloc();
}
// The memory comes from malloc, so it has to go back through free.
void operator delete(void* p) noexcept { std::free(p); }
void operator delete(void* p, size_t) noexcept { std::free(p); }

// Whether the work got as far as this allocation, which fails.
static bool failsAt(int allocation, const std::function<void()>& work) {
  allocationsLeft = allocation;
  EXPECT_NO_THROW(work()) << allocation;
  // Reads the counter and switches the failing off in one step. A negative value means that the
  // failure was used up; 0 or more means that the work ended before it.
  return std::exchange(allocationsLeft, -1) < 0;
}

TEST(Proxies, NoExceptionLeavesWhateverMemoryFails) {
  RPolyline line({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, true);
  line.setBulgeAt(1, 0.5);
  for (int i = 0; i < 4; ++i) line.setStartWidthAt(i, 1);
  const REllipse ellipse({0, 0}, {10, 0}, 0.5, 0, RMath::TwoPi, false);
  const RSpline spline({{0, 0}, {5, 10}, {10, -10}, {15, 0}}, 3);
  RHatchData hatch;
  hatch.newLoop();
  hatch.addBoundary(QSharedPointer<RShape>(new RArc({0, 0}, 5, 0, RMath::TwoPi)));
  const RLine across({0, 1}, {20, 1});

  RDwgPolylineProxy polylines;
  RDwgEllipseProxy ellipses;
  RDwgHatchProxy hatches;
  RDwgSplineProxy splines;
  const std::vector<std::function<void()>> operations{
      [&] {
        polylines.getTrimEnd(line, {5, 0}, {6, 0});
      },
      [&] { polylines.getOutline(line); },
      [&] { polylines.getCornerPoints(line, 0.1, 3); },
      [&] { polylines.getArea(line, 1); },
      [&] { polylines.getPointInside(line); },
      [&] { polylines.splitAtCorners(line, 0.1); },
      [&] { ellipses.approximateWithSplines(ellipse); },
      [&] { ellipses.approximateWithArcs(ellipse, 8); },
      [&] { hatches.getBoundaryAsPolylines(hatch, 1); },
      [&] { splines.getIntersectionPoints(spline, across, true, false); },
      [&] {
        splines.getTAtPoint(spline, {5, 0});
      },
      [&] { splines.split(spline, 3); },
      [&] { splines.approximateWithArcs(spline, 0.1); },
  };
  for (size_t i = 0; i < operations.size(); ++i) {
    int allocations = 0;
    while (failsAt(allocations, operations[i])) ++allocations;
    // At 0 no allocation would have failed, and the operation would have shown nothing.
    EXPECT_GT(allocations, 0) << i;
  }
}

// False says that nothing has changed.
TEST(Proxies, APolylineThatCannotBeChangedStaysAsItWas) {
  RPolyline line({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, true);
  line.setBulgeAt(1, 0.5);
  RDwgPolylineProxy proxy;
  const std::vector<std::function<bool(RPolyline&)>> changes{
      [&](RPolyline& p) { return proxy.trimStartPoint(p, 15); },
      [&](RPolyline& p) {
        return proxy.trimStartPoint(p, {10, 5}, {10, 5}, false);
      },
      [&](RPolyline& p) { return proxy.trimEndPoint(p, 15); },
      [&](RPolyline& p) {
        return proxy.trimEndPoint(p, {10, 5}, {10, 5}, false);
      },
      [&](RPolyline& p) { return proxy.relocateStartPoint(p, 15); },
      [&](RPolyline& p) {
        return proxy.relocateStartPoint(p, {10, 5});
      },
  };
  for (const auto& change : changes) {
    bool isChanged = false;
    for (int allocation = 0; !isChanged; ++allocation) {
      // Each try gets a fresh copy, made before the counter is set, so that copying can't be what
      // fails.
      RPolyline changed = line;
      const bool failed = failsAt(allocation, [&] { isChanged = change(changed); });
      // Either memory failed or the line was changed, never both or neither. This has to be an
      // ASSERT: a change that returned false without a failure would otherwise keep the loop
      // running for ever.
      ASSERT_NE(isChanged, failed);
      // On false the vertices have to be the old ones, with no half-finished change left behind.
      EXPECT_EQ(isChanged, changed.getVertices() != line.getVertices());
    }
  }
}

#endif
