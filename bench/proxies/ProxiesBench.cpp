// The proxies answer while a person drags the mouse. Each figure is one call on a shape of ordinary
// size: 10 control points, 20 vertices.
#include <benchmark/benchmark.h>

#include "host/shapes/RArc.h"
#include "host/shapes/RLine.h"
#include "proxies/RDwgEllipseProxy.h"
#include "proxies/RDwgHatchProxy.h"
#include "proxies/RDwgPolylineProxy.h"
#include "proxies/RDwgSplineProxy.h"

namespace {
// The lambda keeps its own copy of the call, since the benchmark runs long after add has returned.
// DoNotOptimize takes the result, so that the compiler can't drop the work.
template <class Call>
void add(const char* name, Call call) {
  benchmark::RegisterBenchmark(name, [call](benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(call());
  });
}

// Ten control points, 10 apart in x, on a sine of height 15, for a spline of degree 3. The phase
// shifts the sine: wave(2) takes another course over the same stretch of x.
RSpline wave(double phase = 0) {
  QList<RVector> points;
  for (int i = 0; i < 10; ++i) points.append({i * 10.0, 15 * std::sin(i * 1.3 + phase)});
  return RSpline(points, 3);
}

// A zigzag whose y goes 0, 5, 10 and back to 0. Every fourth vertex has a bulge, which mixes arcs
// with straight segments: vertex 4 lies at (40, 5) with bulge 0.3, vertex 5 at (50, 10) with none.
RPolyline road() {
  RPolyline polyline;
  for (int i = 0; i < 20; ++i)
    polyline.appendVertex({i * 10.0, i % 3 * 5.0}, i % 4 == 0 ? 0.3 : 0, 1, 2);
  return polyline;
}

// The initializer registers the benchmarks before main runs; its value is of no use. Shapes and
// proxies are static because the lambdas are called later, from main, when ordinary locals would
// be gone. Static objects also need no capture.
const int registered = [] {
  static RDwgSplineProxy splines;
  static RDwgPolylineProxy polylines;
  static RDwgEllipseProxy ellipses;
  static RDwgHatchProxy hatches;
  // fit is the same wave, with fit points set where the control points were, for
  // updateFromFitPoints to work from.
  static const RSpline spline = wave(), other = wave(2), fit = [] {
    RSpline s = wave();
    s.setFitPoints(s.getControlPoints());
    return s;
  }();
  static const RPolyline line = road(), ring = [] {
    RPolyline p = road();
    p.setClosed(true);
    return p;
  }();
  static const REllipse ellipse({0, 0}, {30, 10}, 0.4, 0.3, 5, false);
  // Measured once here, so that the figure of getTAtDistance doesn't include getLength.
  static const double length = spline.getLength();

  // What the host does by itself, to compare with.
  add("baseline/closest point by the host", [] { return spline.getClosestPointOnShape({33, 9}); });
  // The polyline benchmarks that begin with a copy pay this as well; compare their figures with
  // it.
  add("baseline/copy of a polyline", [] { return RPolyline(line); });

  add("spline/updateFromFitPoints", [] { return splines.updateFromFitPoints(fit, false); });
  add("spline/splitAtParams", [] { return splines.splitAtParams(spline, {1.5, 3.2}); });
  add("spline/split", [] { return splines.split(spline, 3); });
  add("spline/getTAtPoint", [] { return splines.getTAtPoint(spline, {33, 9}); });
  add("spline/getTAtDistance", [] { return splines.getTAtDistance(spline, 0.7 * length); });
  add("spline/getDistanceAtT", [] { return splines.getDistanceAtT(spline, 4.4); });
  add("spline/getVectorTo", [] { return splines.getVectorTo(spline, {33, 9}, true, 1e300); });
  add("spline/approximateWithArcs", [] { return splines.approximateWithArcs(spline, 0.1); });
  add("spline/intersectLine",
      [] { return splines.getIntersectionPoints(spline, RLine(0, 1, 90, 4), true, false); });
  add("spline/intersectCircle", [] {
    return splines.getIntersectionPoints(spline, RCircle({40, 0}, 20), true, false);
  });
  add("spline/intersectEllipse",
      [] { return splines.getIntersectionPoints(spline, ellipse, true, false); });
  add("spline/intersectSpline",
      [] { return splines.getIntersectionPoints(spline, other, true, false); });
  // The same object on both sides, and the one intersection here whose last argument is true.
  add("spline/intersectItself",
      [] { return splines.getIntersectionPoints(spline, spline, true, true); });

  // Each call gets a new copy, so that every round starts from the same line, whatever the proxy
  // does to its argument.
  add("polyline/trimStartPoint", [] {
    RPolyline p = line;
    return polylines.trimStartPoint(p, {100, 3}, {120, 3}, false);
  });
  add("polyline/trimEndPoint", [] {
    RPolyline p = line;
    return polylines.trimEndPoint(p, 90);
  });
  add("polyline/relocateStartPoint", [] {
    RPolyline p = ring;
    return polylines.relocateStartPoint(p, {100, 3});
  });
  add("polyline/getOutline", [] { return polylines.getOutline(ring); });
  add("polyline/getCornerPoints", [] { return polylines.getCornerPoints(line, 0.1, 3); });
  add("polyline/getArea", [] { return polylines.getArea(ring, 0.1); });
  add("polyline/getPointInside", [] { return polylines.getPointInside(ring); });
  add("polyline/splitAtCorners", [] { return polylines.splitAtCorners(ring, 0.1); });

  add("ellipse/approximateWithSplines", [] { return ellipses.approximateWithSplines(ellipse); });
  add("ellipse/approximateWithArcs", [] { return ellipses.approximateWithArcs(ellipse, 32); });
  // The hatch is built in every call, and building it is part of the figure. Its first loop holds
  // the separate segments of ring, its second a single circle.
  add("hatch/getBoundaryAsPolylines", [] {
    RHatchData hatch;
    hatch.newLoop();
    for (const auto& segment : ring.getExploded()) hatch.addBoundary(segment);
    hatch.newLoop();
    hatch.addBoundary(QSharedPointer<RShape>(new RCircle({95, 5}, 1)));
    return hatches.getBoundaryAsPolylines(hatch, 0.1);
  });
  return 0;
}();
}  // namespace
