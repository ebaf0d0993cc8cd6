/*
 * Measures, samples and searches curves through evalPoint(), interval() and appendBreaks(), and
 * gives lines, polylines and arcs shorter ways where they have them. pieces() cuts a stretch at
 * the curve's breaks, and the general methods work piece by piece, so that integration and root
 * finding meet smooth functions. Lengths are integrals of the speed, and paramAtLength() inverts
 * them with a root search. area() relies on isPlanar(), which relies on samplePoints(). Elliptic
 * arcs fall back on the general methods for lengths and nearest points unless they are circular.
 */
#include "kit/geometry/OdGeCurve3d.h"

#include "kit/geometry/OdGePlane.h"
#include "kit/geometry/OdGeRoot.h"
#include "kit/runtime/OdLimits.h"

namespace {

// Nodes and weights of the 8 point Gauss rule on [-1, 1]; it is symmetric.
constexpr double kNode[] = {0.1834346424956498, 0.5255324099163290, 0.7966664774136267,
                            0.9602898564975363};
// Belongs to the node at the same index and serves it with both signs. The four add up to 1, half
// the width of [-1, 1].
constexpr double kWeight[] = {0.3626837833783620, 0.3137066458778873, 0.2223810344533745,
                              0.1012285362903763};

// Exact for polynomials up to degree 15. T{} has to be zero, and b < a gives the negative
// integral.
template <class T, class F>
T gauss(double a, double b, F f) {
  const double mid = (a + b) / 2, half = (b - a) / 2;
  T sum{};
  for (int i = 0; i < 4; ++i)
    sum = sum + (f(mid - half * kNode[i]) + f(mid + half * kNode[i])) * (kWeight[i] * half);
  return sum;
}

// Halves until both halves together agree with the whole; of a smooth curve they are then right to
// the last digits. A curve as small as its coordinates' rounding never agrees and uses up the
// halvings.
template <class F>
double integrate(double a, double b, F f, double whole, int& halvings) {
  const double mid = (a + b) / 2;
  const double left = gauss<double>(a, mid, f), right = gauss<double>(mid, b, f);
  // halvings is shared by the whole recursion: a budget, not a depth. With 60 there are at most
  // 121 calls, and once it is used up the waiting halves return their plain sums.
  if (--halvings < 0 || std::fabs(left + right - whole) <= 1e-8 * std::fabs(whole))
    return left + right;
  return integrate(a, mid, f, left, halvings) + integrate(mid, b, f, right, halvings);
}

double pieceLength(const OdGeCurve3d& c, double a, double b) {
  const auto speed = [&c](double t) {
    OdGeVector3d d;
    c.evalPoint(t, &d);
    return d.length();
  };
  int halvings = 60;
  return integrate(a, b, speed, gauss<double>(a, b, speed), halvings);
}
}  // namespace

// The result runs from from to to in the direction of travel and has at least two entries. Breaks
// 1, 2, 3 between 2.5 and 0.5 give 2.5, 2, 1, 0.5. appendBreaks() has to deliver them in rising
// order, since they are only reversed here. Breaks at an end or repeated are left out, as they
// would make empty pieces.
OdGeDoubleArray OdGeCurve3d::pieces(double from, double to) const {
  OdGeDoubleArray breaks, result{from};
  appendBreaks(breaks);
  const double lo = std::min(from, to), hi = std::max(from, to);
  if (to < from) std::reverse(breaks.begin(), breaks.end());
  for (double t : breaks)
    if (t > lo + 1e-12 && t < hi - 1e-12 && t != result.last()) result.append(t);
  result.append(to);
  return result;
}

double OdGeCurve3d::length(double from, double to) const {
  const OdGeDoubleArray borders = pieces(std::min(from, to), std::max(from, to));
  double sum = 0;
  for (int i = 1; i < borders.size(); ++i) sum += pieceLength(*this, borders[i - 1], borders[i]);
  return sum;
}

// Walks along the pieces, taking off whole ones, until the rest of the length falls into one;
// there a root search finds the fraction. A negative length walks backwards.
double OdGeCurve3d::paramAtLength(double from, double length) const {
  const OdGeInterval range = interval();
  // A start already beyond the range leaves an empty stretch, and the step past the end below does
  // the work.
  const double end = length < 0 ? std::min(from, range.lower) : std::max(from, range.upper);
  const OdGeDoubleArray borders = pieces(from, end);
  double rest = std::fabs(length);
  for (int i = 1; i < borders.size(); ++i) {
    const double a = borders[i - 1], b = borders[i];
    // Integrating backwards gives a negative length, so the sign is put right.
    const double whole = pieceLength(*this, a, b) * (b < a ? -1 : 1);
    if (rest > whole) {
      rest -= whole;
      continue;
    }
    // Measured from the last guess, so that each step only integrates what it moved by.
    double at = 0, measured = 0;
    // The search runs over the fraction of the piece from 0 to 1. Its first guess, rest / whole,
    // is exact where the speed is even.
    return a + (b - a) * odGeRoot(0, 1, whole > 0 ? rest / whole : 0, [&](double f, double& slope) {
                 OdGeVector3d d;
                 evalPoint(a + (b - a) * f, &d);
                 slope = d.length() * std::fabs(b - a);
                 const double lo = a + (b - a) * at, hi = a + (b - a) * f;
                 // The length between the last guess and this one is added or taken off, depending
                 // on the direction. at and measured have to change together, or later steps
                 // measure from the wrong place.
                 measured += (f < at ? -1 : 1) *
                             std::fabs(pieceLength(*this, std::min(lo, hi), std::max(lo, hi)));
                 at = f;
                 return measured - rest;
               });
  }
  // The length reaches past the end: go on at the speed found there. With 3 left and a speed of 2
  // at 10 the answer is 11.5. A curve that stands still there yields the end.
  OdGeVector3d d;
  evalPoint(end, &d);
  const double speed = d.length();
  return speed > 0 ? end + (length < 0 ? -rest : rest) / speed : end;
}

// Takes eight samples per piece, then refines between neighbours where the distance can have a
// minimum. The answer is never farther from p than the nearest sample.
double OdGeCurve3d::paramOf(const OdGePoint3d& p) const {
  constexpr int kSteps = 8;
  const OdGeInterval range = interval();
  const OdGeDoubleArray borders = pieces(range.lower, range.upper);
  struct Sample {
    double t, distance;
    OdGePoint3d at;
  };
  std::vector<Sample> samples;
  samples.reserve((borders.size() - 1) * kSteps + 1);
  const auto add = [&](double t) {
    const OdGePoint3d at = evalPoint(t);
    samples.push_back({t, at.distanceTo(p), at});
  };
  add(borders[0]);
  for (int i = 1; i < borders.size(); ++i)
    for (int k = 1; k <= kSteps; ++k)
      add(borders[i - 1] + (borders[i] - borders[i - 1]) * k / kSteps);

  const auto nearer = [](const Sample& a, const Sample& b) { return a.distance < b.distance; };
  Sample best = *std::min_element(samples.begin(), samples.end(), nearer);
  for (size_t i = 1; i < samples.size(); ++i) {
    // With distances 5 and 6 and samples 2 apart the limit is 3; the pair is passed over once
    // something nearer than 3 is known.
    const Sample &a = samples[i - 1], &b = samples[i];
    // Between the two the curve comes hardly nearer than half of its way there.
    if (std::min(a.distance, b.distance) - a.at.distanceTo(b.at) > best.distance) continue;
    // Half the derivative of the squared distance, zero where the curve is square to the line to
    // p. A minimum inside needs it to rise from negative to positive.
    const auto towards = [&](double t, double& slope) {
      OdGeVector3d d1, d2;
      const OdGeVector3d away = evalPoint(t, &d1, &d2) - p;
      slope = d1.dot(d1) + away.dot(d2);
      return away.dot(d1);
    };
    double slope;
    if (towards(a.t, slope) > 0 || towards(b.t, slope) < 0)
      continue;  // nearest at an end: a sample
    const double t = odGeRoot(a.t, b.t, (a.t + b.t) / 2, towards);
    const OdGePoint3d at = evalPoint(t);
    if (at.distanceTo(p) < best.distance) best = {t, at.distanceTo(p), at};
  }
  return best.t;
}

void OdGeCurve3d::samplePoints(double from, double to, double deviation, OdGePoint3dArray& points,
                               OdGeDoubleArray* params) const {
  const OdGeDoubleArray borders = pieces(from, to);
  // Without a deviation, take a thousandth of the diagonal of a rough box, but at least kGeTol,
  // since it is divided by below.
  if (!(deviation > 0)) {
    OdGeExtents3d box;
    for (int i = 0; i < borders.size(); ++i) {
      box.addPoint(evalPoint(borders[i]));
      if (i) box.addPoint(evalPoint((borders[i - 1] + borders[i]) / 2));
    }
    deviation = std::max((box.max - box.min).length() / 1000, kGeTol);
  }
  // Many pieces share the limit of the whole curve, but each may have at least four chords.
  const int most =
      std::max(4, std::min(OdLimits::kPieceChords, OdLimits::kCurveChords / borders.size()));
  const auto add = [&](double t) {
    points.append(evalPoint(t));
    if (params) params->append(t);
  };
  add(from);
  for (int i = 1; i < borders.size(); ++i) {
    const double a = borders[i - 1], b = borders[i];
    // A chord over h strays by at most h^2 / 8 times the second derivative.
    double bend = 0, across = 0;
    for (int k = 0; k <= 4; ++k) {
      OdGeVector3d d1, d2;
      evalPoint(a + (b - a) * k / 4, &d1, &d2);
      bend = std::max(bend, d2.length());
      // The part of the second derivative across the path. If it vanishes the piece is straight,
      // however unevenly it is run through, and one chord does.
      across = std::max(across, d1.cross(d2).length() / std::max(d1.length(), 1e-300));
    }
    int chords = 1;
    if (across > 1e-9 * bend) {
      // Solves h^2 / 8 * bend = deviation for the number of steps. A quarter of a unit circle at
      // 0.01 wants 5.55, so 6 chords. The comparison with most comes before the conversion, so a
      // huge value can't overflow the int.
      const double wanted = std::fabs(b - a) * std::sqrt(bend / (8 * deviation));
      chords = wanted < most ? std::max(1, int(std::ceil(wanted - 1e-9))) : most;
    }
    for (int k = 1; k < chords; ++k) add(a + (b - a) * k / chords);
    add(b);
  }
}

// Half the integral of (p - start) x d. The straight way back to the start adds nothing to it, so
// an open curve counts as closed by its chord: a half circle of radius 1 gives pi / 2. Loops
// turning opposite ways cancel out. Equal from and to stand for the whole curve.
bool OdGeCurve3d::area(double from, double to, double& area) const {
  OdGePlane plane;
  if (!isPlanar(plane)) return false;
  if (from == to) {
    from = interval().lower;
    to = interval().upper;
  }
  const OdGeDoubleArray borders = pieces(from, to);
  const OdGePoint3d start = evalPoint(from);
  OdGeVector3d sum;
  for (int i = 1; i < borders.size(); ++i) {
    constexpr int kParts = 4;
    const double a = borders[i - 1], step = (borders[i] - a) / kParts;
    for (int k = 0; k < kParts; ++k)
      sum += gauss<OdGeVector3d>(a + k * step, a + (k + 1) * step, [&](double t) {
        OdGeVector3d d;
        const OdGePoint3d p = evalPoint(t, &d);
        return (p - start).cross(d);
      });
  }
  area = sum.length() / 2;
  return true;
}

bool OdGeCurve3d::isPlanar(OdGePlane& plane, double tol) const {
  OdGePoint3dArray points;
  samplePoints(0, points);
  switch (plane.fit(points, tol)) {
    case OdGePlane::kFitted:
      return true;
    case OdGePlane::kNotCoplanar:
      return false;
    default:
      break;
  }
  const OdGeVector3d along = points.last() - points.first();
  // The points leave the plane open, so one is chosen through the first of them, with a normal
  // square to the line between the ends.
  plane = {points.first(), along.isZeroLength() ? OdGeVector3d::kZAxis : along.perpVector()};
  return true;
}

OdGeExtents3d OdGeCurve3d::extents() const {
  constexpr int kSteps = 8;
  const OdGeDoubleArray borders = pieces(interval().lower, interval().upper);
  OdGeExtents3d box;
  for (int i = 1; i < borders.size(); ++i) {
    double t0 = borders[i - 1];
    const double step = (borders[i] - t0) / kSteps;
    OdGeVector3d d0;
    box.addPoint(evalPoint(t0, &d0));
    for (int k = 0; k < kSteps; ++k) {
      const double t1 = t0 + step;
      OdGeVector3d d1;
      box.addPoint(evalPoint(t1, &d1));
      for (double OdGeVector3d::*axis : {&OdGeVector3d::x, &OdGeVector3d::y, &OdGeVector3d::z}) {
        // A coordinate turns back between two samples where its derivative changes sign. A
        // derivative of exactly 0 needs no search, as that sample is in the box already.
        if (!(d0.*axis * d1.*axis < 0)) continue;
        // Makes the function rise through its root, as in the other searches here.
        const double sign = d1.*axis > 0 ? 1 : -1;
        box.addPoint(evalPoint(odGeRoot(t0, t1, (t0 + t1) / 2, [&](double t, double& slope) {
          OdGeVector3d first, second;
          evalPoint(t, &first, &second);
          slope = sign * second.*axis;
          return sign * first.*axis;
        })));
      }
      t0 = t1;
      d0 = d1;
    }
  }
  return box;
}

OdGePoint3d OdGeLineSeg3d::evalPoint(double param, OdGeVector3d* first,
                                     OdGeVector3d* second) const {
  if (first) *first = direction_;
  if (second) *second = {};
  return start_ + direction_ * param;
}

void OdGeLineSeg3d::transformBy(const OdGeMatrix3d& m) {
  // Worked out before start_ changes. Transforming the end as a point keeps the shift out of the
  // direction.
  const OdGePoint3d end = m * (start_ + direction_);
  start_ = m * start_;
  direction_ = end - start_;
}

double OdGeLineSeg3d::paramAtLength(double from, double length) const {
  const double whole = direction_.length();
  return whole > 0 ? from + length / whole : from;
}

double OdGeLineSeg3d::paramOf(const OdGePoint3d& p) const {
  const double whole = direction_.lengthSqrd();
  return whole > 0 ? std::min(1.0, std::max(0.0, (p - start_).dot(direction_) / whole)) : 0;
}

// Segment n covers n to n + 1, and the last one also takes its end: with 4 points both 2 and 3
// give segment 2. Needs two points.
int OdGePolyline3d::segmentAt(double param) const {
  const int last = points_.size() - 2;
  return param > 0 ? int(std::min<double>(param, last)) : 0;
}

OdGePoint3d OdGePolyline3d::evalPoint(double param, OdGeVector3d* first,
                                      OdGeVector3d* second) const {
  if (first) *first = {};
  if (second) *second = {};
  if (points_.size() < 2) return points_.isEmpty() ? OdGePoint3d() : points_.first();
  const int i = segmentAt(param);
  const OdGeVector3d along = points_[i + 1] - points_[i];
  if (first) *first = along;
  // From the nearer vertex, so that a vertex comes out as it went in.
  return param - i > 0.5 ? points_[i + 1] + along * (param - i - 1)
                         : points_[i] + along * (param - i);
}

double OdGePolyline3d::length(double from, double to) const {
  if (to < from) std::swap(from, to);
  double sum = 0;
  for (int i = segmentAt(from), last = segmentAt(to); i <= last && i + 1 < points_.size(); ++i) {
    // From 0.5 to 2.25 this takes half of segment 0, all of segment 1 and a quarter of segment 2.
    const double start = i == segmentAt(from) ? from : i, end = i == last ? to : i + 1;
    sum += (end - start) * points_.at(i).distanceTo(points_.at(i + 1));
  }
  return sum;
}

double OdGePolyline3d::paramAtLength(double from, double length) const {
  if (points_.size() < 2) return from;
  const int step = length < 0 ? -1 : 1, last = length < 0 ? 0 : points_.size() - 2;
  double rest = std::fabs(length);
  int i = segmentAt(from);
  // segmentAt() gives the segment after a vertex; going backwards the one before it is needed.
  if (length < 0 && i == from && i > 0) --i;
  for (;; i += step) {
    const double whole = points_.at(i).distanceTo(points_.at(i + 1));
    const double end = length < 0 ? i : i + 1, left = std::fabs(end - from) * whole;
    // The last segment takes whatever is left, so the result may lie beyond the polyline.
    if (rest <= left || i == last) return whole > 0 ? from + step * rest / whole : from;
    rest -= left;
    from = end;
  }
}

double OdGePolyline3d::paramOf(const OdGePoint3d& p) const {
  double best = 0, distance = 1e300;
  for (int i = 0; i + 1 < points_.size(); ++i) {
    const OdGeLineSeg3d segment(points_.at(i), points_.at(i + 1));
    const double t = segment.paramOf(p), d = segment.evalPoint(t).distanceTo(p);
    // At equal distance the earlier segment wins.
    if (d >= distance) continue;
    distance = d;
    best = i + t;
  }
  return best;
}

void OdGePolyline3d::transformBy(const OdGeMatrix3d& m) {
  for (OdGePoint3d& p : points_) p = m * p;
}

void OdGePolyline3d::setInterval(const OdGeInterval& i) {
  // Both ends are evaluated before points_ is replaced. Parameters count anew: after trimming to
  // 0.5..2.25, the old 2.25 is 3.
  OdGePoint3dArray kept{evalPoint(i.lower)};
  for (int k = 0; k < points_.size(); ++k)
    if (k > i.lower + 1e-12 && k < i.upper - 1e-12) kept.append(points_.at(k));
  kept.append(evalPoint(i.upper));
  points_ = kept;
}

void OdGePolyline3d::splitAt(double param, OdGePolyline3d& head, OdGePolyline3d& tail) const {
  const OdGeInterval range = interval();
  // Filled apart from head and tail, so that either may be this polyline. A cut at or beyond an
  // end leaves one of them empty.
  OdGePolyline3d before, after;
  if (param > range.lower + 1e-12)
    (before = *this).setInterval({range.lower, std::min(param, range.upper)});
  if (param < range.upper - 1e-12)
    (after = *this).setInterval({std::max(param, range.lower), range.upper});
  head = before;
  tail = after;
}

void OdGePolyline3d::appendBreaks(OdGeDoubleArray& params) const {
  for (int i = 1; i < points_.size() - 1; ++i) params.append(i);
}

OdGeEllipArc3d::OdGeEllipArc3d(const OdGePoint3d& center, const OdGeVector3d& majorAxis,
                               const OdGeVector3d& minorAxis, double majorRadius,
                               double minorRadius, double startAng, double endAng)
    : center_(center),
      majorAxis_(majorAxis),
      minorAxis_(minorAxis),
      majorRadius_(majorRadius),
      minorRadius_(minorRadius),
      range_{startAng, endAng} {
  majorAxis_.normalizeSafe();
  minorAxis_.normalizeSafe();
  // Lifts the end by whole turns until it is not below the start: 350 to 10 degrees becomes 350 to
  // 370. Equal angles stay an empty arc.
  if (endAng < startAng) range_.upper += std::ceil((startAng - endAng) / k2Pi) * k2Pi;
}

OdGeVector3d OdGeEllipArc3d::normal() const {
  OdGeVector3d n = majorAxis_.cross(minorAxis_);
  return n.normalizeSafe() ? n : OdGeVector3d();
}

bool OdGeEllipArc3d::isCircular(double tol) const {
  return std::fabs(std::fabs(majorRadius_) - std::fabs(minorRadius_)) <= tol &&
         std::fabs(majorAxis_.dot(minorAxis_)) <= 1e-10;
}

bool OdGeEllipArc3d::orthogonalizeAxes(double tol) {
  const OdGeVector3d a = majorAxis_ * majorRadius_, b = minorAxis_ * minorRadius_;
  if (a.isZeroLength(tol) || b.isZeroLength(tol) || majorAxis_.cross(minorAxis_).isZeroLength(tol))
    return false;
  if (std::fabs(majorAxis_.dot(minorAxis_)) <= 1e-15) return true;
  // The parameter at which the distance from the centre is greatest; there the derivative is
  // square to the radius. a = (2, 0) and b = (1, 1) give 0.55 and radii of 2.29 and 0.87.
  const double turn = std::atan2(2 * a.dot(b), a.dot(a) - b.dot(b)) / 2;
  majorAxis_ = a * std::cos(turn) + b * std::sin(turn);
  minorAxis_ = b * std::cos(turn) - a * std::sin(turn);
  majorRadius_ = majorAxis_.length();
  minorRadius_ = minorAxis_.length();
  majorAxis_ = majorAxis_ / majorRadius_;
  minorAxis_ = minorAxis_ / minorRadius_;
  // The new major axis lies at the old parameter turn, so the range moves back by it and the ends
  // stay in place.
  range_ = {range_.lower - turn, range_.upper - turn};
  return true;
}

OdGePoint3d OdGeEllipArc3d::evalPoint(double param, OdGeVector3d* first,
                                      OdGeVector3d* second) const {
  const double c = std::cos(param), s = std::sin(param);
  const OdGeVector3d a = majorAxis_ * majorRadius_, b = minorAxis_ * minorRadius_;
  if (first) *first = b * c - a * s;
  if (second) *second = -(a * c + b * s);
  return center_ + a * c + b * s;
}

void OdGeEllipArc3d::transformBy(const OdGeMatrix3d& m) {
  center_ = m * center_;
  // Stretching goes into the radius and the axis stays a unit vector. A skew leaves the axes
  // oblique, which evalPoint() can handle; orthogonalizeAxes() squares them.
  const auto transform = [&m](OdGeVector3d& axis, double& radius) {
    axis = m * axis;
    const double scale = axis.length();
    radius *= scale;
    if (scale > 0) axis = axis / scale;
  };
  transform(majorAxis_, majorRadius_);
  transform(minorAxis_, minorRadius_);
}

void OdGeEllipArc3d::reverseParam() {
  // With the major axis negated, t gives the point that was at pi - t. The range 0..pi/2 becomes
  // pi/2..pi and begins at the old end.
  majorAxis_ = -majorAxis_;
  range_ = {kPi - range_.upper, kPi - range_.lower};
}

double OdGeEllipArc3d::length(double from, double to) const {
  return isCircular() ? std::fabs((to - from) * majorRadius_) : OdGeCurve3d::length(from, to);
}

double OdGeEllipArc3d::paramAtLength(double from, double length) const {
  if (!isCircular()) {
    // The curve goes round for ever: take off whole turns, then look within one.
    const double turn = OdGeCurve3d::length(0, k2Pi);
    if (!(turn > 0)) return from;
    // Rounding down leaves a rest from 0 to one turn for negative lengths too: -1 on a turn of 4
    // is one turn back and 3 forward.
    const double turns = std::floor(length / turn);
    OdGeEllipArc3d once = *this;
    once.range_ = {from, from + k2Pi};
    // Names the base method, because the virtual one would come back here.
    return turns * k2Pi + once.OdGeCurve3d::paramAtLength(from, length - turns * turn);
  }
  return majorRadius_ != 0 ? from + length / std::fabs(majorRadius_) : from;
}

double OdGeEllipArc3d::paramOf(const OdGePoint3d& p) const {
  if (!isCircular()) return OdGeCurve3d::paramOf(p);
  const OdGeVector3d out = p - center_;
  double t = std::atan2(out.dot(minorAxis_ * minorRadius_), out.dot(majorAxis_ * majorRadius_));
  // Lifts the angle into the first turn from the range's lower end.
  t += std::ceil((range_.lower - t) / k2Pi) * k2Pi;
  if (t <= range_.upper) return t;
  // Outside the arc the end nearer by angle wins. On 0..1 an angle of 4 is 3 past the end but 2.28
  // before the start, so it gives 0.
  return t - range_.upper < range_.lower + k2Pi - t ? range_.upper : range_.lower;
}

bool OdGeEllipArc3d::isPlanar(OdGePlane& plane, double tol) const {
  const OdGeVector3d n = normal();
  if (n.isZeroLength()) return OdGeCurve3d::isPlanar(plane, tol);
  plane = {center_, n};
  return true;
}

OdGeExtents3d OdGeEllipArc3d::extents() const {
  OdGeExtents3d box;
  box.addPoint(startPoint());
  box.addPoint(endPoint());
  // Where the curve turns back along an axis of coordinates.
  const OdGeVector3d a = majorAxis_ * majorRadius_, b = minorAxis_ * minorRadius_;
  // A coordinate c cos t + s sin t has its extremes at atan2(s, c) and half a turn later.
  for (const auto& [cosine, sine] : {std::pair(a.x, b.x), std::pair(a.y, b.y), std::pair(a.z, b.z)})
    for (double t : {std::atan2(sine, cosine), std::atan2(sine, cosine) + kPi}) {
      t += std::ceil((range_.lower - t) / k2Pi) * k2Pi;
      if (t < range_.upper) box.addPoint(evalPoint(t));
    }
  return box;
}

void OdGeEllipArc3d::appendBreaks(OdGeDoubleArray& params) const {
  if (isCircular()) return;
  // One turn has all of them, however many a damaged file asks for.
  const double first = std::ceil(range_.lower / (kPi / 2)) * (kPi / 2);
  for (int quarter = 0; quarter < 4; ++quarter)
    if (const double t = first + quarter * kPi / 2; t < range_.upper) params.append(t);
}

bool OdGeCircArc3d::set(const OdGePoint3d& start, const OdGePoint3d& middle,
                        const OdGePoint3d& end) {
  const OdGeVector3d a = middle - start, b = end - start;
  const OdGeVector3d n = a.cross(b);
  // Measured against the lengths, so the scale of the drawing doesn't matter. Points in one line
  // or coinciding leave the arc as it was.
  if (!(n.length() > 1e-12 * a.length() * b.length())) return false;
  const OdGeVector3d toCenter =
      (b.cross(n) * a.lengthSqrd() - a.cross(n) * b.lengthSqrd()) / (2 * n.lengthSqrd());
  const OdGeVector3d normal = n.normal(0);
  const OdGePoint3d center = start + toCenter;
  // Angle 0 points at the start, and the normal a x b makes the arc pass the middle on its way to
  // the end. (0, 0), (1, 1), (2, 0) give the centre (1, 0), a downward normal and a sweep of pi.
  const OdGeVector3d refVec = (-toCenter).normal(0);
  *this = {center, normal, refVec, toCenter.length(), 0, refVec.angleTo(end - center, normal)};
  return true;
}

void OdGeCircArc3d::transformBy(const OdGeMatrix3d& m) {
  // Works on a copy, so the arc is unchanged when this raises. The tolerance grows with the
  // radius: 1e-5 at 1000.
  OdGeCircArc3d moved = *this;
  moved.OdGeEllipArc3d::transformBy(m);
  if (!moved.isCircular(1e-8 * std::max(1.0, std::fabs(moved.majorRadius_))))
    throw OdError(eInvalidInput);
  *this = moved;
}
