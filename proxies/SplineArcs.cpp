// Splines as smoothly joined arcs.
#include <QDebug>

#include "host/shapes/RArc.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RPolyline.h"
#include "proxies/RDwgSplineProxy.h"
#include "proxies/SplineCurve.h"

namespace {
constexpr int kMaxDepth = 32;
constexpr int kMaxHalvings = 20000;  // of one spline, however small the tolerance
constexpr int kSteps = 10;
constexpr double kStraight = 1e-6;
constexpr double kJustInside = 1e-9;  // of a piece's range of parameters
constexpr double kStanding = 1e-6;    // of the speed that would cover a piece's chord

RVector flat(const OdGePoint3d& p) { return {p.x, p.y}; }

class ArcFitter {
 public:
  ArcFitter(const OdGeNurbCurve3d& curve, double tolerance)
      : curve_(curve), tolerance_(tolerance) {}

  // Appends what stands for the curve between two parameters, without its last point.
  void fit(double from, double to, int depth) {
    double at[kSteps + 1];
    divide(from, to, at);
    RVector points[kSteps + 1];
    for (int i = 0; i <= kSteps; ++i) points[i] = flat(curve_.evalPoint(at[i]));
    const RVector &start = points[0], &end = points[kSteps];

    const RLine chord(start, end);
    if (std::all_of(points, points + kSteps,
                    [&](const RVector& p) { return chord.isOnShape(p, true, kStraight); })) {
      result.appendVertex(start);
      return;
    }
    if (depth == 0) {
      OdGeDoubleArray borders{from};
      curve_.appendBreaks(borders);
      borders.append(to);
      for (int i = 1; i < borders.size() && borders.size() > 2; ++i)
        fit(borders.at(i - 1), borders.at(i), 1);
      if (borders.size() > 2) return;
    }
    const QList<RArc> arcs =
        RArc::createBiarc(start, directionAt(from, to), end, directionAt(to, from) + RMath::Pi);
    if (arcs.size() == 2 && follows(arcs, points)) {
      result.appendVertex(start, arcs[0].getBulge());
      result.appendVertex(arcs[0].getEndPoint(), arcs[1].getBulge());
    } else if (depth > kMaxDepth || halvings_ >= kMaxHalvings) {
      if (!missed_) qDebug() << "tolerance not achievable.. aborting..";
      missed_ = true;
      result.appendVertex(start);
    } else {
      ++halvings_;
      const double middle = at[kSteps / 2];
      fit(from, middle, depth + 1);
      fit(middle, to, depth + 1);
    }
  }

  RPolyline result;

 private:
  // Parameters at equal steps of length, as exact as a comparison of points needs them.
  void divide(double from, double to, double* at) const {
    constexpr int kParts = 8;
    const double h = (to - from) / kParts;
    double speed[kParts + 1], length[kParts + 1] = {0};
    const auto speedAt = [&](double part) {
      return derivativeWithin(from + part * h, (from + to) / 2).length();
    };
    speed[0] = speedAt(0);
    for (int i = 1; i <= kParts; ++i) {
      speed[i] = speedAt(i);
      length[i] = length[i - 1] + h * (speed[i - 1] + 4 * speedAt(i - 0.5) + speed[i]) / 6;
    }
    at[0] = from;
    at[kSteps] = to;
    for (int k = 1, i = 1; k < kSteps; ++k) {
      const double wanted = length[kParts] * k / kSteps;
      while (i < kParts && length[i] < wanted) ++i;
      // Within the part the speed changes evenly.
      const double rest = wanted - length[i - 1], v = speed[i - 1], gain = (speed[i] - v) / h;
      const double root = std::sqrt(std::max(0.0, v * v + 2 * gain * rest));
      const double step = v + root > 0 ? 2 * rest / (v + root) : 0;
      at[k] = from + (i - 1) * h + std::min(h, step);
    }
  }

  // At a corner each of the two pieces has a derivative of its own; this is that of the one between
  // the parameters.
  OdGeVector3d derivativeWithin(double end, double other) const {
    OdGeVector3d d;
    curve_.evalPoint(end + (other - end) * kJustInside, &d);
    return d;
  }

  // From one end of a piece into it; where the curve starts standing, towards where it goes.
  double directionAt(double end, double other) const {
    OdGeVector3d d = derivativeWithin(end, other);
    const OdGePoint3d p = curve_.evalPoint(end);
    if (d.length() * std::fabs(other - end) <= kStanding * curve_.evalPoint(other).distanceTo(p))
      d = curve_.evalPoint(end + (other - end) / 1000) - p;
    else if (other < end)
      d = -d;
    return d.convert2d().angle();
  }

  bool follows(const QList<RArc>& arcs, const RVector* points) const {
    const double first = arcs[0].getLength(), step = (first + arcs[1].getLength()) / kSteps;
    for (int i = 1; i < kSteps; ++i) {
      const bool onFirst = i * step <= first;
      const RArc& arc = arcs[onFirst ? 0 : 1];
      const double turn = (i * step - (onFirst ? 0 : first)) / arc.getRadius();
      const RVector at =
          arc.getPointAtAngle(arc.getStartAngle() + (arc.isReversed() ? -turn : turn));
      if (!(at.getDistanceTo(points[i]) <= tolerance_)) return false;
    }
    return true;
  }

  const OdGeNurbCurve3d& curve_;
  const double tolerance_;
  int halvings_ = 0;
  bool missed_ = false;
};
}  // namespace

RPolyline RDwgSplineProxy::approximateWithArcs(const RSpline& spline, double tolerance) {
  try {
    OdGeNurbCurve3d curve = toCurve(spline);
    curve.transformBy(OdGeMatrix3d::projection({}, OdGeVector3d::kZAxis));
    // Below this the curve's own numbers are no better.
    RBox box;
    for (const OdGePoint3d& p : curve.controlPoints()) box.growToInclude(flat(p));
    const double exact = std::max(KV::PointTolerance, 1e-10 * (box.c2 - box.c1).getMagnitude2D());
    ArcFitter fitter(curve, tolerance > exact ? tolerance : exact);
    fitter.fit(curve.interval().lower, curve.interval().upper, 0);
    fitter.result.appendVertex(flat(curve.endPoint()));
    return fitter.result;
  } catch (...) {
    return {};
  }
}
