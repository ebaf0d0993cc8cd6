/*
 * Evaluates B-splines without weights through the polar form of their polynomial pieces, and
 * measures, trims and transforms them. Control points, knots and fit points are the lasting data;
 * the Curve with its full knot vector and span lengths is a cache that curve() rebuilds on demand.
 * Code that changes the data has to drop this cache, and update() must run before control points
 * or knots are read, as it has the proxy turn changed fit points into control points. Splitting,
 * approximation with arcs and intersection are left to the proxy.
 */
#include "host/shapes/RSpline.h"

#include <algorithm>
#include <limits>
#include <vector>

#include "host/core/ROwnedProxy.h"
#include "host/shapes/RCurveMath.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RMath.h"
#include "host/shapes/RPolyline.h"

namespace {

constexpr int kMaxDegree = 25;
constexpr int kLengthParts = 4;  // of one knot span
ROwnedProxy<RSplineProxy> proxy;

}  // namespace

void RSpline::setSplineProxy(RSplineProxy* newProxy) { proxy.set(newProxy); }
RSplineProxy* RSpline::getSplineProxy() { return proxy.get(); }

// Control points and all knots, the first and the last one included.
struct RSpline::Curve {
  struct Span {
    int knot;  // it lies between this knot and the next
    double length;
  };

  int degree = 0;
  std::vector<RVector> points;
  std::vector<double> knots;
  std::vector<Span> spans;  // those with an extent; none for an invalid spline

  double from(const Span& span) const { return knots[span.knot]; }
  double to(const Span& span) const { return knots[span.knot + 1]; }

  // A parameter on a knot belongs to the span that begins there, and one outside the range to the
  // first or last span, whose polynomial is then continued. With spans from 0, 1 and 2, t = 1
  // picks the second and t = -1 the first. Needs at least one span.
  const Span& spanAt(double t) const {
    const auto after =
        std::upper_bound(spans.begin(), spans.end(), t,
                         [this](double value, const Span& span) { return value < from(span); });
    return after == spans.begin() ? spans.front() : *(after - 1);
  }

  // The polar form of the span's polynomial. Equal arguments give the curve's point there, the
  // knots around the span its control points.
  template <class Argument>
  RVector polar(const Span& span, Argument argument) const {
    // De Boor's scheme with a separate argument for each round, on the degree + 1 control points
    // that act on the span. For degree 1, points A and B and a span from 0 to 1, the argument 0.25
    // gives 0.75 A + 0.25 B.
    RVector d[kMaxDegree + 1];
    for (int j = 0; j <= degree; ++j) d[j] = points[span.knot - degree + j];
    for (int r = 1; r <= degree; ++r) {
      const double t = argument(r - 1);
      // Downwards, so that d[j - 1] still holds the value of the round before.
      for (int j = degree; j >= r; --j) {
        // low is never after the start of the span and high never before its end, so the divisor
        // below is not 0 for a span with an extent.
        const double low = knots[span.knot - degree + j], high = knots[span.knot + 1 + j - r];
        const double f = (t - low) / (high - low);
        d[j] = d[j - 1] * (1 - f) + d[j] * f;
      }
    }
    return d[degree];
  }

  RVector pointAt(double t) const {
    return polar(spanAt(t), [t](int) { return t; });
  }

  // The polar form is linear in each argument, so the difference over the span's width, times the
  // degree, is the exact derivative. For degree 2 at the start of a span from 0 to 1 it is 2 (P1 -
  // P0) of the Bezier points.
  RVector derivativeAt(const Span& span, double t) const {
    // Moving one argument of the polar form from one end of the span to the other.
    const auto at = [&](double last) {
      return polar(span, [&](int i) { return i == 0 ? last : t; });
    };
    return (at(to(span)) - at(from(span))) * (degree / (to(span) - from(span)));
  }
};

RSpline::RSpline(const QList<RVector>& controlPoints, int degree)
    : degree_(degree), controlPoints_(controlPoints) {}

void RSpline::update() const {
  if (!dirty_) return;
  // Cleared before the proxy is called: it receives this spline, and the getters it may use would
  // otherwise enter update() again.
  dirty_ = false;
  curve_.reset();
  if (!proxy.get()) return;
  const RSpline updated = proxy.get()->updateFromFitPoints(*this, false);
  controlPoints_ = updated.controlPoints_;
  knotVector_ = updated.knotVector_;
  degree_ = updated.degree_;
}

// With dirty_ cleared, fit points that are still stored do not replace the control points at the
// next read.
void RSpline::updateFromControlPoints() {
  dirty_ = false;
  curve_.reset();
}

const RSpline::Curve& RSpline::curve() const {
  update();
  if (curve_) return *curve_;
  auto* curve = new Curve;
  // Copies of a spline share a finished curve; a change drops only the changed spline's own
  // pointer. An invalid spline keeps a curve without spans, which is what readers test for.
  curve_.reset(curve);
  if (!isValid()) return *curve;
  curve->degree = degree_;
  for (const RVector& point : getControlPointsWrapped()) curve->points.push_back(point);
  const QList<double> knots = getActualKnotVector();
  // Repeating the outer knots completes the vector to points + degree + 1 values: four points of
  // degree 3 have 0, 0, 0, 1, 1, 1 and get 0, 0, 0, 0, 1, 1, 1, 1.
  curve->knots.push_back(knots.first());
  curve->knots.insert(curve->knots.end(), knots.begin(), knots.end());
  curve->knots.push_back(knots.last());
  for (int i = degree_; i < int(curve->points.size()); ++i) {
    Curve::Span span{i, 0};
    if (curve->to(span) <= curve->from(span)) continue;
    span.length =
        RCurveMath::integrate([&](double t) { return curve->derivativeAt(span, t).getMagnitude(); },
                              curve->from(span), curve->to(span), kLengthParts);
    curve->spans.push_back(span);
  }
  return *curve;
}

void RSpline::setDegree(int degree) {
  degree_ = degree;
  curve_.reset();
}

void RSpline::setPeriodic(bool on) {
  periodic_ = on;
  dirty_ = hasFitPoints();
  curve_.reset();
}

bool RSpline::isClosed() const {
  return periodic_ || (isValid() && getStartPoint().equalsFuzzy(getEndPoint()));
}

bool RSpline::isValid() const {
  update();
  const int wrapped = controlPoints_.size() + (periodic_ ? degree_ : 0);
  if (degree_ < 1 || degree_ > kMaxDegree || controlPoints_.size() < 2 || wrapped <= degree_) {
    return false;
  }
  if (knotVector_.isEmpty()) return true;
  // The last condition compares the two ends of the parameter range, so a valid spline has at
  // least one span with an extent.
  return knotVector_.size() == wrapped + degree_ - 1 &&
         std::is_sorted(knotVector_.begin(), knotVector_.end()) &&
         knotVector_.at(degree_ - 1) < knotVector_.at(wrapped - 1);
}

QList<RVector> RSpline::getControlPoints() const {
  update();
  return controlPoints_;
}

QList<RVector> RSpline::getControlPointsWrapped() const {
  update();
  QList<RVector> points = controlPoints_;
  if (periodic_ && !points.isEmpty()) {
    // The index wraps around where there are fewer points than the degree: A, B of degree 3
    // becomes A, B, A, B, A.
    for (int i = 0; i < degree_; ++i) points.append(controlPoints_[i % controlPoints_.size()]);
  }
  return points;
}

void RSpline::setControlPoints(const QList<RVector>& points) {
  controlPoints_ = points;
  updateFromControlPoints();
}

void RSpline::appendControlPoints(const QList<RVector>& points) {
  controlPoints_ += points;
  updateFromControlPoints();
}

QList<double> RSpline::getKnotVector() const {
  update();
  return knotVector_;
}

void RSpline::setKnotVector(const QList<double>& knots) {
  knotVector_ = knots;
  updateFromControlPoints();
}

QList<double> RSpline::getActualKnotVector() const {
  update();
  if (!knotVector_.isEmpty()) return knotVector_;
  const int spans = controlPoints_.size() - (periodic_ ? 0 : degree_);
  QList<double> knots;
  // Clamping repeats the end knots, which makes an open curve begin and end on its outer control
  // points; a periodic one counts on evenly. Five points of degree 3 give 0, 0, 0, 1, 2, 2, 2 when
  // open.
  for (int i = 1 - degree_; i <= spans + degree_ - 1; ++i) {
    knots.append(periodic_ ? i : std::min(std::max(i, 0), spans));
  }
  return knots;
}

double RSpline::getTMin() const {
  const Curve& c = curve();
  return c.spans.empty() ? 0 : c.from(c.spans.front());
}

double RSpline::getTMax() const {
  const Curve& c = curve();
  return c.spans.empty() ? 0 : c.to(c.spans.back());
}

void RSpline::setFitPoints(const QList<RVector>& points) {
  fitPoints_ = points;
  dirty_ = true;
  curve_.reset();
}

void RSpline::setTangents(const RVector& start, const RVector& end) {
  tangentAtStart_ = start;
  tangentAtEnd_ = end;
  dirty_ = hasFitPoints();
  curve_.reset();
}

RVector RSpline::getPointAt(double t) const {
  const Curve& c = curve();
  return c.spans.empty() ? RVector::invalid : c.pointAt(t);
}

RVector RSpline::getDerivativeAt(double t) const {
  const Curve& c = curve();
  return c.spans.empty() ? RVector::invalid : c.derivativeAt(c.spanAt(t), t);
}

double RSpline::getLength() const {
  double length = 0;
  for (const Curve::Span& span : curve().spans) length += span.length;
  return length;
}

double RSpline::getParamAtDistance(double distance) const {
  const Curve& c = curve();
  for (const Curve::Span& span : c.spans) {
    // With spans of length 2 and 3, distance 4 passes the first and leaves 2 to go in the second.
    // A distance beyond the whole length ends at getTMax().
    if (distance <= span.length) {
      return RCurveMath::paramAtLength(
          [&](double t) { return c.derivativeAt(span, t).getMagnitude(); }, c.from(span),
          c.to(span), distance, kLengthParts);
    }
    distance -= span.length;
  }
  return getTMax();
}

RVector RSpline::getPointAtDistance(double distance) const {
  return getPointAt(getParamAtDistance(distance));
}

QList<RSpline> RSpline::getBezierSegments(const RBox& box) const {
  const Curve& c = curve();
  QList<RSpline> segments;
  for (const Curve::Span& span : c.spans) {
    QList<RVector> points;
    RBox hull;
    for (int i = 0; i <= c.degree; ++i) {
      // Bezier point i takes i arguments at the span's end and the others at its start. The curve
      // stays within the hull of these points, so a piece whose hull misses the box cannot touch
      // it.
      points.append(c.polar(span, [&](int k) { return k < i ? c.to(span) : c.from(span); }));
      hull.growToInclude(points.last());
    }
    const bool apart = box.isValid() && (hull.c2.x < box.c1.x || box.c2.x < hull.c1.x ||
                                         hull.c2.y < box.c1.y || box.c2.y < hull.c1.y);
    if (!apart) segments.append(RSpline(points, c.degree));
  }
  return segments;
}

void RSpline::updateTangentsPeriodic() {
  const Curve& c = curve();
  if (c.spans.empty()) return;
  const RVector start = c.derivativeAt(c.spans.front(), getTMin()).getUnitVector();
  const RVector end = c.derivativeAt(c.spans.back(), getTMax()).getUnitVector();
  // The sum of two unit vectors points midway between them. The result is stored without
  // setTangents(), which would mark the control points for a new fit.
  const RVector tangent = (start + end).getUnitVector();
  // Where the ends run against each other, either will do.
  tangentAtStart_ = tangentAtEnd_ = tangent.valid ? tangent : start;
}

// The part is an open spline with the old knots inside the range and each end repeated degree + 1
// times, so it starts and ends on the curve. Its control point i is the old curve's polar form at
// the knots i + 1 to i + degree, which keeps the shape. Fit points, tangents and the periodic flag
// are not carried over. Needs from < to.
RSpline RSpline::getPart(double from, double to) const {
  const Curve& c = curve();
  std::vector<double> knots(c.degree + 1, from);
  for (int i = c.degree + 1; i < int(c.points.size()); ++i) {
    if (c.knots[i] > from && c.knots[i] < to) knots.push_back(c.knots[i]);
  }
  knots.insert(knots.end(), c.degree + 1, to);
  RSpline part;
  part.degree_ = c.degree;
  for (int i = 0; i + c.degree + 1 < int(knots.size()); ++i) {
    // Any span that the control point has a say in knows it.
    int k = i;
    while (knots[k + 1] <= knots[k]) ++k;
    part.controlPoints_.append(
        c.polar(c.spanAt((knots[k] + knots[k + 1]) / 2), [&](int r) { return knots[i + 1 + r]; }));
  }
  for (size_t i = 1; i + 1 < knots.size(); ++i) part.knotVector_.append(knots[i]);
  return part;
}

double RSpline::getClosestParam(const RVector& point) const {
  const Curve& c = curve();
  double closest = getTMin(), distance = std::numeric_limits<double>::infinity();
  for (const Curve::Span& span : c.spans) {
    const auto distanceAt = [&](double t) {
      return (c.polar(span, [t](int) { return t; }) - point).getMagnitude2D();
    };
    const double t = RCurveMath::minimize(distanceAt, c.from(span), c.to(span), 8);
    if (distanceAt(t) < distance) {
      distance = distanceAt(t);
      closest = t;
    }
  }
  return closest;
}

RBox RSpline::getBoundingBox() const {
  RBox box;
  const Curve& c = curve();
  for (const Curve::Span& span : c.spans) {
    constexpr int kSamples = 16;
    for (int i = 0; i <= kSamples; ++i) {
      const double t = c.from(span) + (c.to(span) - c.from(span)) * i / kSamples;
      box.growToInclude(c.polar(span, [t](int) { return t; }));
    }
  }
  return box;
}

double RSpline::getDirection1() const { return getDerivativeAt(getTMin()).getAngle(); }

double RSpline::getDirection2() const { return (-getDerivativeAt(getTMax())).getAngle(); }

RVector RSpline::getClosestPointOnShape(const RVector& point, bool, double strictRange) const {
  const RVector closest = getPointAt(getClosestParam(point));
  return (point - closest).getMagnitude2D() <= strictRange ? closest : RVector::invalid;
}

QList<RVector> RSpline::getPointsWithDistanceToEnd(double distance, int from) const {
  QList<RVector> points;
  if (from & KV::FromStart) points.append(getPointAtDistance(distance));
  if (from & KV::FromEnd) points.append(getPointAtDistance(getLength() - distance));
  return points;
}

// An empty or reversed range leaves the spline as it was. An invalid spline ends here too, both
// its limits being 0.
bool RSpline::trimTo(double from, double to) {
  if (!(from < to)) return false;
  *this = getPart(from, to);
  return true;
}

bool RSpline::trimStartPoint(const RVector& trimPoint, const RVector&, bool) {
  return trimTo(getClosestParam(trimPoint), getTMax());
}
bool RSpline::trimEndPoint(const RVector& trimPoint, const RVector&, bool) {
  return trimTo(getTMin(), getClosestParam(trimPoint));
}
bool RSpline::trimStartPoint(double distance) {
  return trimTo(getParamAtDistance(distance), getTMax());
}
bool RSpline::trimEndPoint(double distance) {
  return trimTo(getTMin(), getParamAtDistance(distance));
}

KV::Ending RSpline::getTrimEnd(const RVector& trimPoint, const RVector& clickPoint) const {
  // A click before the trim point keeps the front part, so the end is what moves.
  return getClosestParam(clickPoint) < getClosestParam(trimPoint) ? KV::EndingEnd : KV::EndingStart;
}

bool RSpline::reverse() {
  update();
  std::reverse(controlPoints_.begin(), controlPoints_.end());
  std::reverse(fitPoints_.begin(), fitPoints_.end());
  if (periodic_ && isValid()) {
    // Back to the same start: the last of the wrapped points comes first.
    const int count = controlPoints_.size();
    // With A, B, C, D, E and degree 3 the wrapped points end in A, B, C. The reversed list E, D,
    // C, B, A is rotated by 2 to C, B, A, E, D, which is how the wrapped sequence reads backwards.
    std::rotate(controlPoints_.begin(), controlPoints_.begin() + (count - degree_ % count) % count,
                controlPoints_.end());
    if (hasFitPoints()) fitPoints_.prepend(fitPoints_.takeLast());
  }
  std::swap(tangentAtStart_, tangentAtEnd_);
  tangentAtStart_ = -tangentAtStart_;
  tangentAtEnd_ = -tangentAtEnd_;
  std::reverse(knotVector_.begin(), knotVector_.end());
  if (!knotVector_.isEmpty()) {
    // Mirrors the knots within their own range, so they ascend again: 0, 0, 1, 3, 3 becomes 0, 0,
    // 2, 3, 3. Uniform knots are symmetric and need nothing.
    const double sum = knotVector_.first() + knotVector_.last();
    for (double& knot : knotVector_) knot = sum - knot;
  }
  curve_.reset();
  return true;
}

template <class Change>
void RSpline::changePoints(Change change) {
  // Pending fit points are turned into control points first. Both lists then change alike, and the
  // proxy need not fit again.
  update();
  for (RVector& point : controlPoints_) change(point);
  for (RVector& point : fitPoints_) change(point);
  // Tangents are directions: they follow as the way between two points does.
  RVector origin;
  // The image of the origin is the shift in the change. Moving by (5, 0) takes the tangent (0, 1)
  // to (5, 1), and subtracting (5, 0) restores it, while rotations and mirrorings keep their
  // effect.
  change(origin);
  for (RVector* tangent : {&tangentAtStart_, &tangentAtEnd_}) {
    change(*tangent);
    *tangent -= origin;
  }
  curve_.reset();
}

void RSpline::move(const RVector& offset) {
  changePoints([&](RVector& point) { point.move(offset); });
}
void RSpline::rotate(double angle, const RVector& center) {
  changePoints([&](RVector& point) { point.rotate(angle, center); });
}
void RSpline::scale(const RVector& factors, const RVector& center) {
  changePoints([&](RVector& point) { point.scale(factors, center); });
}
void RSpline::mirror(const RLine& axis) {
  changePoints([&](RVector& point) { point.mirror(axis); });
}

QSharedPointer<RShape> RSpline::getTransformed(const QTransform& transform) const {
  auto* result = new RSpline(*this);
  result->changePoints([&](RVector& point) { point = point.getTransformed2D(transform); });
  return QSharedPointer<RShape>(result);
}

QList<RSpline> RSpline::splitAtParams(const QList<double>& params) const {
  return proxy.get() ? proxy.get()->splitAtParams(*this, params) : QList<RSpline>();
}
QList<RSpline> RSpline::split(int pieces) const {
  return proxy.get() ? proxy.get()->split(*this, pieces) : QList<RSpline>();
}
double RSpline::getTAtPoint(const RVector& point) const {
  return proxy.get() ? proxy.get()->getTAtPoint(*this, point) : 0;
}
// Asks the proxy, unlike getParamAtDistance(), with which trimming and getPointAtDistance() work
// without one.
double RSpline::getTAtDistance(double distance) const {
  return proxy.get() ? proxy.get()->getTAtDistance(*this, distance) : 0;
}
double RSpline::getDistanceAtT(double t) const {
  return proxy.get() ? proxy.get()->getDistanceAtT(*this, t) : 0;
}
RPolyline RSpline::approximateWithArcs(double tolerance) const {
  return proxy.get() ? proxy.get()->approximateWithArcs(*this, tolerance) : RPolyline();
}
