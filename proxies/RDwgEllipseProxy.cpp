#include "proxies/RDwgEllipseProxy.h"

#include "host/shapes/RArc.h"
#include "host/shapes/RPolyline.h"
#include "host/shapes/RSpline.h"

namespace {
constexpr int kMaxArcsPerQuadrant = 2500;

// An arc of the approximation: the parameter of the ellipse where it begins, and its circle's
// centre.
struct Arc {
  double start;
  RVector center;
};

// The arcs of a whole turn, for an ellipse around the origin with its axes along x and y.
std::vector<Arc> arcsOf(double a, double b, int perQuadrant) {
  // The ends of the first quadrant's arcs, between which the curvature changes evenly, with their
  // mirrored neighbours: q[i + 1] is end i.
  const int k = perQuadrant;
  std::vector<RVector> q(k + 3);
  q[1] = {a, 0};
  q[k + 1] = {0, b};
  const double difference = b * b - a * a,
               sigma = std::fabs(difference) < KV::PointTolerance ? 1 : 1 / difference;
  for (int i = 1; i < k; ++i) {
    const double f = double(i) / k;
    const double p = std::pow(a * b / (f * b / (a * a) + (1 - f) * a / (b * b)), 2.0 / 3);
    q[i + 1] = {a * std::sqrt(std::fabs((p - a * a) * sigma)),
                b * std::sqrt(std::fabs((p - b * b) * sigma))};
  }
  q[0] = {q[2].x, -q[2].y};
  q[k + 2] = {-q[k].x, q[k].y};

  std::vector<Arc> arcs;
  for (int quadrant = 0; quadrant < 4; ++quadrant) {
    const bool falling = quadrant % 2 == 1;
    const double x = quadrant == 1 || quadrant == 2 ? -1 : 1, y = quadrant < 2 ? 1 : -1;
    for (int i = 0; i < k; ++i) {
      const int j = falling ? k - 1 - i : i;
      const int on = j == k - 1 ? k + 1 : j + 1;  // the circle touches the ellipse at both vertices
      const RVector center = RCircle::createFrom3Points(q[on - 1], q[on], q[on + 1]).getCenter();
      const RVector& start = q[falling ? j + 2 : j + 1];
      arcs.push_back({RMath::getNormalizedAngle(std::atan2(y * start.y / b, x * start.x / a)),
                      RVector(x * center.x, y * center.y)});
    }
  }
  return arcs;
}
}  // namespace

QList<RSpline> RDwgEllipseProxy::approximateWithSplines(const REllipse& ellipse) try {
  // The length of the handles that make an eighth of the unit circle.
  constexpr double kHandle = 0.2652031, kEighth = RMath::Pi / 4;
  const RVector center = ellipse.getCenter(), major = ellipse.getMajorPoint(),
                minor = ellipse.getMinorPoint();
  const double sweep = ellipse.getSweep(), direction = sweep < 0 ? -1 : 1;
  QList<RSpline> splines;
  for (double done = 0; done < std::fabs(sweep) - KV::PointTolerance && splines.size() < 8;
       done += kEighth) {
    const double part = std::min(kEighth, std::fabs(sweep) - done);
    const double handle = direction * kHandle * std::tan(part / 4) / std::tan(kEighth / 4);
    const double from = ellipse.getStartParam() + direction * done, to = from + direction * part;
    const auto pointAt = [&](double t, double along) {
      return center + major * (std::cos(t) - along * std::sin(t)) +
             minor * (std::sin(t) + along * std::cos(t));
    };
    splines.append(RSpline(
        {pointAt(from, 0), pointAt(from, handle), pointAt(to, -handle), pointAt(to, 0)}, 3));
  }
  return splines;
} catch (...) {
  return {};
}

RPolyline RDwgEllipseProxy::approximateWithArcs(const REllipse& ellipse, int segments) try {
  const double a = ellipse.getMajorRadius(), b = ellipse.getMinorRadius();
  const int perQuadrant = std::min(RMath::mround(segments * 0.25), kMaxArcsPerQuadrant);
  RPolyline polyline;
  if (perQuadrant <= 0 || !(a >= KV::PointTolerance && b >= KV::PointTolerance)) return polyline;
  const bool full = ellipse.isFullEllipse();
  if (ellipse.isCircular()) {
    const double turn = full ? 0 : ellipse.getAngle();
    polyline.appendShape(RArc(ellipse.getCenter(), a, turn + (full ? 0 : ellipse.getStartAngle()),
                              turn + (full ? 0 : ellipse.getEndAngle()), ellipse.isReversed()));
    return polyline;
  }

  REllipse forward = ellipse;
  if (ellipse.isReversed()) forward.reverse();
  const std::vector<Arc> arcs = arcsOf(a, b, perQuadrant);
  double t = full ? 0 : RMath::getNormalizedAngle(forward.getStartParam());
  const double end = t + forward.getSweep();
  size_t next = 0;  // counts on beyond a whole turn
  const auto startOf = [&](size_t i) {
    return arcs[i % arcs.size()].start + i / arcs.size() * RMath::TwoPi;
  };
  while (startOf(next) <= t + KV::AngleTolerance) ++next;
  for (; t < end - KV::AngleTolerance; ++next) {
    const double to = std::min(end, startOf(next));
    const RVector from(a * std::cos(t), b * std::sin(t)), until(a * std::cos(to), b * std::sin(to));
    const RVector& center = arcs[(next - 1) % arcs.size()].center;
    const double sweep =
        RMath::getAngleDifference180(center.getAngleTo(from), center.getAngleTo(until));
    polyline.appendVertex(from, std::tan(sweep / 4));
    t = to;
  }
  if (full)
    polyline.setClosed(true);
  else
    polyline.appendVertex({a * std::cos(end), b * std::sin(end)});
  polyline.rotate(ellipse.getAngle());
  polyline.move(ellipse.getCenter());
  if (ellipse.isReversed()) polyline.reverse();
  return polyline;
} catch (...) {
  return {};
}
