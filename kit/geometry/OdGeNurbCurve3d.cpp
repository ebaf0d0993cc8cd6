/*
 * Builds spline curves from control points, fit points, arcs and lines, and evaluates, cuts,
 * reverses and transforms them. The arrays of knots, control points and weights define the curve.
 * An Open CASCADE curve is made from them when first needed and kept for evaluation and cutting,
 * so whatever alters the arrays in place must call changed() afterwards. Fit data, where present,
 * is kept in step by transformBy and reverseParam.
 */
#include "kit/geometry/OdGeNurbCurve3d.h"

#include <GeomAdaptor_Curve.hxx>
#include <Standard_Failure.hxx>

#include "kit/geometry/KernelSplines.h"
#include "kit/geometry/OdGePlane.h"

// What evaluation needs, built once by kernel(): the curve, its adaptor, and the ends of its
// range, to which evalPoint limits the parameter.
struct OdGeNurbCurve3d::Kernel {
  explicit Kernel(const Handle(Geom_BSplineCurve) & c)
      : curve(c), adaptor(c), first(c->FirstParameter()), last(c->LastParameter()) {}
  Handle(Geom_BSplineCurve) curve;
  GeomAdaptor_Curve adaptor;  // remembers the span it was last asked for
  double first, last;
};

namespace {
[[noreturn]] void noCurve() { throw OdError(eGeneralModelingFailure); }

bool isFinite(const OdGePoint3d& p) {
  return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z);
}

OdGeKnotVector clampedKnots(int degree, int controlPoints) {
  OdGeKnotVector knots;
  // Equal knots at both ends make the curve start and end in its outer control points. Degree 2
  // with 5 points gives 0 0 0 1 2 3 3 3. There must be more points than the degree, which the
  // constructor checks first.
  const int spans = controlPoints - degree;
  for (int i = 0; i <= controlPoints + degree; ++i)
    knots.append(std::min(spans, std::max(0, i - degree)));
  return knots;
}

// The derivatives at the points of the smoothest cubic curve over the given steps.
OdGeVector3dArray smoothDerivatives(const OdGePoint3dArray& p, const OdGeDoubleArray& step,
                                    const OdGeVector3d& startTangent,
                                    const OdGeVector3d& endTangent) {
  // Each row ties the derivative at a point to those of its neighbours. The rows are solved in one
  // sweep down, which removes the entry below the diagonal, and one sweep up.
  const int n = p.size();
  OdGeVector3dArray slope;
  for (int i = 0; i + 1 < n; ++i) slope.append((p[i + 1] - p[i]) / step[i]);
  // Row i: below * d[i-1] + main * d[i] + above * d[i+1] = right.
  OdGeDoubleArray above(n, 0);
  OdGeVector3dArray right(n);
  // Uses the reduced row above it, so the rows must be passed in order from 0.
  const auto row = [&](int i, double below, double main, double next, const OdGeVector3d& value) {
    const double pivot = main - (i ? below * above.at(i - 1) : 0);
    above[i] = next / pivot;
    right[i] = (i ? value - right.at(i - 1) * below : value) / pivot;
  };
  OdGeVector3d t = startTangent;
  // Only the direction of an end tangent counts; the first chord's slope gives its length. Without
  // a tangent the row makes the second derivative vanish at the end.
  if (t.normalizeSafe())
    row(0, 0, 1, 0, t * slope[0].length());
  else
    row(0, 0, 2, 1, slope[0] * 3);
  for (int i = 1; i + 1 < n; ++i) {
    const double before = 1 / step[i - 1], after = 1 / step[i];
    // States that the second derivatives of both steps agree at point i. With steps of 1 and
    // slopes of 1 and 3 it reads d[i-1] + 4 * d[i] + d[i+1] = 12.
    row(i, before, 2 * (before + after), after, (slope[i - 1] * before + slope[i] * after) * 3);
  }
  t = endTangent;
  if (t.normalizeSafe())
    row(n - 1, 0, 1, 0, t * slope.last().length());
  else
    row(n - 1, 1, 2, 0, slope.last() * 3);
  for (int i = n - 2; i >= 0; --i) right[i] -= right.at(i + 1) * above.at(i);
  return right;
}
}  // namespace

OdGeNurbCurve3d::OdGeNurbCurve3d(int degree, const OdGeKnotVector& knots,
                                 const OdGePoint3dArray& controlPoints,
                                 const OdGeDoubleArray& weights, bool periodic)
    : degree_(degree),
      periodic_(periodic),
      knots_(knots),
      controlPoints_(controlPoints),
      weights_(weights) {
  const int n = controlPoints.size();
  if (degree < 1 || degree > Geom_BSplineCurve::MaxDegree() || n <= degree) noCurve();
  if (knots_.isEmpty()) knots_ = clampedKnots(degree, n);
  // Degree 3 with 5 control points takes 9 knots.
  if (knots_.size() != n + degree + 1 || (!weights.isEmpty() && weights.size() != n)) noCurve();
  for (const OdGePoint3d& p : controlPoints_)
    if (!isFinite(p)) noCurve();
  for (double w : weights)
    if (!(w > 1e-100) || !std::isfinite(w)) noCurve();
  const OdGeKnotVector& k = knots_;
  for (int i = 0; i < k.size(); ++i)
    if (!std::isfinite(k[i]) || (i && k[i] < k[i - 1] - k.tolerance())) noCurve();
  // These two knots bound the interval, which must have some length.
  if (!(k[n] > k[degree] + k.tolerance())) noCurve();
}

OdGeNurbCurve3d::OdGeNurbCurve3d(const FitData& fit) : fit_(std::make_shared<FitData>(fit)) {
  OdGePoint3dArray p;
  OdGeVector3dArray given;
  for (int i = 0; i < fit.points.size(); ++i) {
    if (!isFinite(fit.points[i])) noCurve();
    // Nearer ones would have the same knot.
    if (!p.isEmpty() &&
        p.last().isEqualTo(fit.points[i], std::max(fit.tolerance, knots_.tolerance())))
      continue;
    p.append(fit.points[i]);
    // Tangents go by the index of the given points, so one is dropped together with its point.
    if (!fit.tangents.isEmpty()) given.append(fit.tangents.at(i));
  }
  const int n = p.size();
  if (n < 2) noCurve();
  OdGeDoubleArray step, at{0};
  for (int i = 0; i + 1 < n; ++i) {
    const double chord = p[i].distanceTo(p[i + 1]);
    // Chords of 1 and 4 give knots at 0, 1, 2 when uniform, at 0, 1, 3 by square roots, and at 0,
    // 1, 5 by chord length.
    step.append(fit.knots == OdGe::kUniform     ? 1
                : fit.knots == OdGe::kSqrtChord ? std::sqrt(chord)
                                                : chord);
    at.append(at.last() + step.last());
  }
  const bool smooth = given.isEmpty();
  // Given tangents serve as derivatives with their full length, and the two end tangents then have
  // no effect.
  const OdGeVector3dArray d =
      smooth ? smoothDerivatives(p, step, fit.startTangent, fit.endTangent) : given;

  // Each step as a Bezier curve, of which a smooth joint keeps one point and another joint two.
  const auto leaving = [&](int i) { return p[i] + d[i] * (step[i] / 3); };
  const auto arriving = [&](int i) { return p[i + 1] - d[i + 1] * (step[i] / 3); };
  degree_ = 3;
  controlPoints_ = {p[0], leaving(0)};
  for (int k = 0; k < 4; ++k) knots_.append(0);
  for (int i = 1; i + 1 < n; ++i) {
    const double before = step[i - 1], after = step[i];
    knots_.append(at[i]);
    // A double knot leaves only the first derivative continuous, as the given tangents need not
    // make the second ones agree. The fit point lies between the two control points and needs no
    // place of its own.
    if (!smooth) {
      knots_.append(at[i]);
      controlPoints_.append(arriving(i - 1));
      controlPoints_.append(leaving(i));
    } else if (before < after) {
      // Both branches reach the same control point, by extending the handles of the step after or
      // before the joint. Taking the longer step keeps the factor at 1 or less, so rounding errors
      // don't grow: steps of 1 and 100 give 0.01, not 100.
      controlPoints_.append(leaving(i) - (arriving(i) - leaving(i)) * (before / after));
    } else {
      controlPoints_.append(arriving(i - 1) +
                            (arriving(i - 1) - leaving(i - 1)) * (after / before));
    }
  }
  controlPoints_.append(arriving(n - 2));
  controlPoints_.append(p[n - 1]);
  for (int k = 0; k < 4; ++k) knots_.append(at[n - 1]);
}

OdGeNurbCurve3d::OdGeNurbCurve3d(const OdGeEllipArc3d& arc) : degree_(2) {
  const OdGeInterval range = arc.interval();
  if (!(range.length() > kGeTol)) noCurve();
  // One piece spans at most a quarter turn, which keeps w well above zero. The small deduction
  // stops a rounding error from adding a fifth piece to a full turn.
  const int parts = std::max(1, int(std::ceil(range.length() / (kPi / 2) - 1e-9)));
  const double step = range.length() / parts, w = std::cos(step / 2);
  controlPoints_.append(arc.startPoint());
  weights_.append(1);
  for (int k = 0; k < 3; ++k) knots_.append(range.lower);
  for (int i = 0; i < parts; ++i) {
    const double from = range.lower + i * step;
    // The tangents at both ends of a piece meet here. For the first quarter of a unit circle the
    // middle point (0.707,0.707) divided by w = 0.707 gives (1,1).
    controlPoints_.append(arc.center() + (arc.evalPoint(from + step / 2) - arc.center()) / w);
    weights_.append(w);
    controlPoints_.append(arc.evalPoint(from + step));
    weights_.append(1);
    // Knots are the arc's angles, so both curves agree at the borders of the pieces; in between,
    // equal parameters may give slightly different points.
    for (int k = 0; k < (i + 1 < parts ? 2 : 3); ++k) knots_.append(from + step);
  }
}

// The knots become 0 0 1 1, so the parameters are those of the line.
OdGeNurbCurve3d::OdGeNurbCurve3d(const OdGeLineSeg3d& line)
    : OdGeNurbCurve3d(1, OdGeKnotVector(), {line.startPoint(), line.endPoint()}) {}

// Builds the kernel curve at the first call. The reference holds until changed() drops the curve.
const OdGeNurbCurve3d::Kernel& OdGeNurbCurve3d::kernel() const {
  if (kernel_) return *kernel_;
  if (isEmpty()) throw OdError(eDegenerateGeometry);
  // Where an end has too many equal knots, the control points there have no say, and the kernel
  // won't have them.
  const auto isIdle = [this](int i) {
    // Control point i acts only between knots i and i + degree + 1. In degree 2 with knots 0 0 0 0
    // 1 1 1, knots 0 and 3 are equal, so the first point is idle.
    return knots_.at(i + degree_ + 1) <= knots_.at(i) + knots_.tolerance();
  };
  int first = 0, end = controlPoints_.size();
  while (first + 1 < end && isIdle(first)) ++first;
  while (first + 1 < end && isIdle(end - 1)) --end;
  if (end - first <= degree_) noCurve();
  OdGeKnotVector used(knots_.tolerance());
  // Keeps the count right for the points left: end - first + degree + 1 knots.
  for (int i = first; i <= end + degree_; ++i) used.append(knots_.at(i));
  const KernelKnots knots(used);
  const int n = end - first;
  TColgp_Array1OfPnt poles(1, n);
  for (int i = 0; i < n; ++i) poles(i + 1) = toKernel(controlPoints_.at(first + i));
  try {
    Handle(Geom_BSplineCurve) curve;
    if (isRational()) {
      // Laid over the memory of weights_ without copying, so the weights must lie in one block;
      // the kernel curve takes its own copy.
      const TColStd_Array1OfReal weights(weights_.at(first), 1, n);
      curve = new Geom_BSplineCurve(poles, weights, knots.values(), knots.counts(), degree_);
    } else {
      curve = new Geom_BSplineCurve(poles, knots.values(), knots.counts(), degree_);
    }
    // Set only after success, so a failed build is tried again at the next call.
    kernel_ = std::make_shared<Kernel>(curve);
  } catch (const Standard_Failure&) {
    noCurve();
  }
  return *kernel_;
}

// Without this call evalPoint and part() would go on answering for the former shape.
void OdGeNurbCurve3d::changed() { kernel_.reset(); }

OdGeInterval OdGeNurbCurve3d::interval() const {
  if (isEmpty()) return {0, 0};
  // In degree 3 with 5 points and knots 0 0 0 0 1 2 2 2 2 this is knots 3 and 5, from 0 to 2.
  return {knots_.at(degree_), knots_.at(controlPoints_.size())};
}

OdGePoint3d OdGeNurbCurve3d::evalPoint(double param, OdGeVector3d* first,
                                       OdGeVector3d* second) const {
  const Kernel& k = kernel();
  // Beyond its ends the curve is evaluated at the end itself. The first derivative is fetched
  // there even if not asked for, as the straight extension needs it, and the second one is zero.
  const double t = std::min(k.last, std::max(k.first, param));
  gp_Pnt p;
  gp_Vec d1, d2;
  if (second) {
    k.adaptor.D2(t, p, d1, d2);
    *second = t == param ? fromKernel(d2) : OdGeVector3d();
  } else if (first || t != param) {
    k.adaptor.D1(t, p, d1);
  } else {
    k.adaptor.D0(t, p);
  }
  if (first) *first = fromKernel(d1);
  // With the end at 2, parameter 2.5 gives the end point plus half the derivative there.
  return t == param ? fromKernel(p) : fromKernel(p) + fromKernel(d1) * (param - t);
}

void OdGeNurbCurve3d::transformBy(const OdGeMatrix3d& m) {
  for (OdGePoint3d& p : controlPoints_) p = m * p;
  if (fit_) {
    // Copies of this curve may share the fit data, so a new one is altered and put in its place.
    auto fit = std::make_shared<FitData>(*fit_);
    for (OdGePoint3d& p : fit->points) p = m * p;
    for (OdGeVector3d& v : fit->tangents) v = m * v;
    fit->startTangent = m * fit->startTangent;
    fit->endTangent = m * fit->endTangent;
    fit_ = fit;
  }
  changed();
}

void OdGeNurbCurve3d::reverseParam() {
  std::reverse(controlPoints_.begin(), controlPoints_.end());
  std::reverse(weights_.begin(), weights_.end());
  std::reverse(knots_.begin(), knots_.end());
  if (!knots_.isEmpty()) {
    // Mirrors the knots within their own range: 0 0 1 3 3 becomes 0 0 2 3 3.
    const double sum = knots_.first() + knots_.last();
    for (double& k : knots_) k = sum - k;
  }
  if (fit_) {
    auto fit = std::make_shared<FitData>(*fit_);
    std::reverse(fit->points.begin(), fit->points.end());
    std::reverse(fit->tangents.begin(), fit->tangents.end());
    for (OdGeVector3d& v : fit->tangents) v = -v;
    // Read from the old data, as the start tangent of the new one is overwritten first.
    fit->startTangent = -fit_->endTangent;
    fit->endTangent = -fit_->startTangent;
    fit_ = fit;
  }
  changed();
}

OdGeNurbCurve3d OdGeNurbCurve3d::part(double from, double to) const {
  // Segment cuts in place, so it gets a copy and the kept kernel curve stays whole. The result
  // comes from the kernel curve alone and has no fit data.
  Handle(Geom_BSplineCurve) c = Handle(Geom_BSplineCurve)::DownCast(kernel().curve->Copy());
  try {
    c->Segment(from, to);
  } catch (const Standard_Failure&) {
    noCurve();
  }
  return fromKernel(c, knots_.tolerance());
}

void OdGeNurbCurve3d::clampEnds() {
  const OdGeInterval range = interval();
  // Knots outside the interval mean an end that isn't clamped, such as 0 1 2 3 4 5 6 in degree 2,
  // where the interval is 2 to 4. Cutting at the interval's own ends gives them full knots and
  // leaves the shape alone.
  if (knots_.first() < range.lower - kGeTol || knots_.last() > range.upper + kGeTol)
    *this = part(range.lower, range.upper);
}

void OdGeNurbCurve3d::setInterval(const OdGeInterval& i) {
  const OdGeInterval range = interval();
  // Only trims: with a range of 0 to 4, asking for 3 to 9 gives 3 to 4. A request that covers the
  // whole range returns early and so keeps the fit data.
  const double from = std::max(i.lower, range.lower), to = std::min(i.upper, range.upper);
  if (from <= range.lower && to >= range.upper) return;
  if (!(to > from)) throw OdError(eDegenerateGeometry);
  *this = part(from, to);
}

OdArray<OdGeNurbCurve3d> OdGeNurbCurve3d::splitAt(const OdGeDoubleArray& params) const {
  const OdGeInterval range = interval();
  const double tol = std::max(knots_.tolerance(), 1e-12 * range.length());
  OdGeDoubleArray at = params;
  std::sort(at.begin(), at.end());
  OdGeDoubleArray borders{range.lower};
  // Comparing with the last border drops repeated parameters and those at the start. In a range of
  // 0 to 4, the parameters 3, 1, 1, 4 leave the borders 0, 1, 3, 4 and so three pieces.
  for (double t : at)
    if (t > borders.last() + tol && t < range.upper - tol) borders.append(t);
  if (borders.size() == 1) return {*this};
  borders.append(range.upper);
  OdArray<OdGeNurbCurve3d> pieces;
  for (int i = 1; i < borders.size(); ++i) pieces.append(part(borders.at(i - 1), borders.at(i)));
  return pieces;
}

bool OdGeNurbCurve3d::isPlanar(OdGePlane& plane, double tol) const {
  // With positive weights the curve stays within the hull of its control points, so it is planar
  // if their polygon is. This works without the kernel curve.
  OdGePolyline3d frame(controlPoints_);
  return frame.OdGeCurve3d::isPlanar(plane, tol);
}

void OdGeNurbCurve3d::appendBreaks(OdGeDoubleArray& params) const {
  // Looks only at knots between those that bound the interval, and reports a repeated one once: 0
  // 0 0 1 1 2 2 2 in degree 2 gives 1.
  for (int i = degree_ + 1; i < controlPoints_.size(); ++i)
    if (knots_.at(i) > knots_.at(i - 1) + knots_.tolerance()) params.append(knots_.at(i));
}
