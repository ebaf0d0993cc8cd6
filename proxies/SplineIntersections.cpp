// Where splines meet other shapes: each Bezier piece and the other shape give one polynomial, whose
// roots are the parameters of the common points.
#include <algorithm>

#include "host/shapes/RArc.h"
#include "host/shapes/REllipse.h"
#include "host/shapes/RLine.h"
#include "proxies/Polynomial.h"
#include "proxies/RDwgSplineProxy.h"

namespace {
// In drawing units: nearer than this a piece meets a line or an ellipse, or runs along a piece.
constexpr double kTouching = 1e-6;
// Nearer than this two splines meet, and two of their common points are one.
constexpr double kMeeting = 1e-4;
// Relative to a piece: a smaller bend or cubic term is taken for rounding. It need not be, since
// the points found are polished on the true pieces.
constexpr double kNoTerm = 1e-9;
// Relative to the terms of a resultant: where it comes so near to 0, two pieces may touch.
constexpr double kGrazing = 1e-10;
// The sine of an angle between two pieces at which their tangents no longer show where they cross.
constexpr double kParallel = 1e-9;

// A piece of degree 1 to 3 over 0 to 1.
struct Bezier {
  Polynomial x, y;
  RVector start, end;
  RBox box;

  explicit Bezier(const QList<RVector>& p) : start(p.first()), end(p.last()) {
    const auto coordinate = [&p](double RVector::*c) {
      const double a = p[0].*c, b = p[1].*c;
      if (p.size() == 2) return Polynomial{a, b - a};
      if (p.size() == 3) return Polynomial{a, 2 * (b - a), a - 2 * b + p[2].*c};
      return Polynomial{a, 3 * (b - a), 3 * (a - 2 * b + p[2].*c), p[3].*c - a + 3 * (b - p[2].*c)};
    };
    x = coordinate(&RVector::x);
    y = coordinate(&RVector::y);
    for (const RVector& v : p) box.growToInclude(RVector(v.x, v.y));
  }
  RVector term(int power) const { return {x.coefficient(power), y.coefficient(power)}; }
  double size() const { return std::max(box.getWidth(), box.getHeight()); }
  RVector pointAt(double t) const { return {x.valueAt(t), y.valueAt(t)}; }

  // The parameter of the closest point.
  double paramOf(const RVector& p) const {
    const Polynomial dx = x - Polynomial{p.x}, dy = y - Polynomial{p.y};
    const Polynomial square = dx * dx + dy * dy;
    const auto squareAt = [&](double t) {
      return std::pow(dx.valueAt(t), 2) + std::pow(dy.valueAt(t), 2);
    };
    double best = squareAt(0) <= squareAt(1) ? 0 : 1;
    for (double t : square.derivative().rootsInInterval(0, 1, 0))
      if (squareAt(t) < squareAt(best)) best = t;
    return best;
  }
  double distanceTo(const RVector& p) const { return (pointAt(paramOf(p)) - p).getMagnitude2D(); }
};

// Where two pieces join, both find the same point.
void addNew(QList<RVector>& points, const QList<RVector>& found, double tolerance) {
  for (const RVector& p : found)
    if (!RVector::containsFuzzy(points, p, tolerance)) points.append(p);
}

bool areApart(const RBox& a, const RBox& b, double gap) {
  return a.c1.x > b.c2.x + gap || b.c1.x > a.c2.x + gap || a.c1.y > b.c2.y + gap ||
         b.c1.y > a.c2.y + gap;
}

std::vector<Bezier> piecesOf(const RSpline& spline) {
  std::vector<Bezier> pieces;
  for (const RSpline& segment : spline.getBezierSegments())
    if (segment.getDegree() <= 3) pieces.emplace_back(segment.getControlPoints());
  return pieces;
}

bool isOn(const std::vector<Bezier>& pieces, const RVector& p) {
  return std::any_of(pieces.begin(), pieces.end(), [&](const Bezier& piece) {
    return !areApart(piece.box, RBox(p, p), kMeeting) && piece.distanceTo(p) <= kMeeting;
  });
}

QList<RVector> intersectWithLine(const Bezier& piece, const RShape& line, bool limited) {
  const RVector from = line.getStartPoint(), way = line.getEndPoint() - from;
  const double length = way.getMagnitude2D();
  if (!(length > 0)) return {};
  // The distance from the line.
  const Polynomial off = (piece.y - Polynomial{from.y}) * (way.x / length) -
                         (piece.x - Polynomial{from.x}) * (way.y / length);
  QList<RVector> points;
  for (double t : off.rootsInInterval(0, 1, kTouching)) {
    const RVector p = piece.pointAt(t);
    if (!limited || line.isOnShape(p, true, 2 * kTouching)) points.append(p);
  }
  return points;
}

QList<RVector> intersectWithEllipse(const Bezier& piece, const REllipse& ellipse, bool limited) {
  const RVector center = ellipse.getCenter(), major = ellipse.getMajorPoint(),
                minor = ellipse.getMinorPoint();
  const double a = ellipse.getMajorRadius(), b = ellipse.getMinorRadius();
  if (!(a > 0 && b > 0)) return {};
  // In units of the radii along the axes the ellipse is the unit circle.
  const Polynomial x = piece.x - Polynomial{center.x}, y = piece.y - Polynomial{center.y};
  const Polynomial u = x * (major.x / (a * a)) + y * (major.y / (a * a));
  const Polynomial v = x * (minor.x / (b * b)) + y * (minor.y / (b * b));
  const Polynomial off = (u * u + v * v - Polynomial{1}) * (std::min(a, b) / 2);
  QList<RVector> points;
  for (double t : off.rootsInInterval(0, 1, kTouching)) {
    const double param = std::atan2(v.valueAt(t), u.valueAt(t));
    if (!limited || ellipse.isFullEllipse() || ellipse.isParamWithinArc(param))
      points.append(piece.pointAt(t));
  }
  return points;
}

double cross(const RVector& a, const RVector& b) { return a.x * b.y - a.y * b.x; }

// The polynomial in b's parameter that is 0 where a passes the same point: the determinant that
// eliminates a's parameter from the equations of both coordinates. That of a higher degree than a
// really has would be 0 everywhere.
Polynomial resultant(const Bezier& a, const Bezier& b) {
  // From the start of a and in units of its size the numbers keep their digits.
  const double scale = 1 / a.size();
  const RVector terms[] = {RVector(0, 0), a.term(1) * scale, a.term(2) * scale, a.term(3) * scale};
  const Polynomial x0 = (Polynomial{a.start.x} - b.x) * scale;
  const Polynomial y0 = (Polynomial{a.start.y} - b.y) * scale;
  const auto bracket = [&](int i, int k) {
    return k == 0 ? y0 * terms[i].x - x0 * terms[i].y : Polynomial{cross(terms[i], terms[k])};
  };
  int longest = 1;
  for (int i : {2, 3})
    if (terms[i].getMagnitude2D() > terms[longest].getMagnitude2D()) longest = i;
  const bool isStraight = std::all_of(terms + 1, terms + 4, [&](const RVector& term) {
    return std::fabs(cross(term, terms[longest])) <= kNoTerm;
  });
  if (isStraight) return bracket(longest, 0);
  if (terms[3].getMagnitude2D() <= kNoTerm)
    return bracket(2, 1) * bracket(1, 0) - bracket(2, 0) * bracket(2, 0);
  const Polynomial p = bracket(3, 2), q = bracket(3, 1), r = bracket(3, 0);
  const Polynomial d = r + bracket(2, 1), e = bracket(2, 0), f = bracket(1, 0);
  return p * (d * f - e * e) - q * (q * f - r * e) + r * (q * e - r * d);
}

// The parameters of b at which it may meet a.
std::vector<double> candidates(const Bezier& a, const Bezier& b) {
  if (!(a.size() > 0)) return {};
  const Polynomial common = resultant(a, b);
  return common.rootsInInterval(0, 1, kGrazing * common.largestCoefficient());
}

// Moves both parameters towards a common point as long as that brings them nearer; the gap that
// is left.
double approach(const Bezier& a, const Bezier& b, double& t, double& s) {
  constexpr int kMaxSteps = 8;
  const Polynomial ax = a.x.derivative(), ay = a.y.derivative();
  const Polynomial bx = b.x.derivative(), by = b.y.derivative();
  RVector gap = b.pointAt(s) - a.pointAt(t);
  for (int i = 0; i < kMaxSteps; ++i) {
    const RVector da(ax.valueAt(t), ay.valueAt(t)), db(bx.valueAt(s), by.valueAt(s));
    const double across = cross(da, db);
    if (std::fabs(across) <= kParallel * da.getMagnitude2D() * db.getMagnitude2D()) break;
    const double nextT = std::clamp(t + cross(gap, db) / across, 0.0, 1.0);
    const double nextS = std::clamp(s + cross(gap, da) / across, 0.0, 1.0);
    const RVector nextGap = b.pointAt(nextS) - a.pointAt(nextT);
    if (!(nextGap.getMagnitude2D() < gap.getMagnitude2D())) break;
    t = nextT;
    s = nextS;
    gap = nextGap;
  }
  return gap.getMagnitude2D();
}

// Whether b stays on a from one parameter to another.
bool staysOn(const Bezier& a, const Bezier& b, double from, double to) {
  for (double part : {0.5, 0.1, 0.3, 0.7, 0.9})
    if (a.distanceTo(b.pointAt(from + part * (to - from))) > kTouching) return false;
  return true;
}

// A common stretch begins and ends where one of the pieces does.
bool runAlong(const Bezier& a, const Bezier& b) {
  std::vector<double> ends;
  const auto isOn = [](const Bezier& piece, const RVector& p) {
    return !areApart(piece.box, RBox(p, p), kTouching) && piece.distanceTo(p) <= kTouching;
  };
  for (double s : {0, 1})
    if (isOn(a, b.pointAt(s))) ends.push_back(s);
  for (const RVector& end : {a.pointAt(0), a.pointAt(1)})
    if (isOn(b, end)) ends.push_back(b.paramOf(end));
  if (ends.size() < 2) return false;
  const auto [from, to] = std::minmax_element(ends.begin(), ends.end());
  return b.pointAt(*from).getDistanceTo(b.pointAt((*from + *to) / 2)) > kMeeting &&
         staysOn(a, b, *from, *to);
}

// Either piece is eliminated in turn: what rounding hides from one shows to the other.
QList<RVector> intersect(const Bezier& a, const Bezier& b) {
  if (areApart(a.box, b.box, kMeeting) || runAlong(a, b)) return {};
  struct Meeting {
    double s, gap;
  };
  std::vector<Meeting> meetings;
  const auto tryAt = [&](double t, double s) {
    const double gap = approach(a, b, t, s);
    if (gap <= kMeeting) meetings.push_back({s, gap});
  };
  for (double s : candidates(a, b)) tryAt(a.paramOf(b.pointAt(s)), s);
  for (double t : candidates(b, a)) tryAt(t, b.paramOf(a.pointAt(t)));
  std::sort(meetings.begin(), meetings.end(),
            [](const Meeting& m, const Meeting& n) { return m.s < n.s; });

  // Between two meetings the pieces part; otherwise they are one, where the gap is least.
  QList<RVector> points;
  Meeting best{};
  for (const Meeting& m : meetings) {
    const RVector p = b.pointAt(m.s);
    const bool isNew = points.isEmpty() || (p.getDistanceTo(points.last()) > kMeeting &&
                                            a.distanceTo(b.pointAt((best.s + m.s) / 2)) >
                                                std::max({best.gap, m.gap, kTouching}));
    if (isNew)
      points.append(p);
    else if (m.gap < best.gap)
      points.last() = p;
    else
      continue;
    best = m;
  }
  return points;
}

QList<RVector> intersect(const std::vector<Bezier>& a, const std::vector<Bezier>& b) {
  QList<RVector> points;
  for (const Bezier& pieceA : a)
    for (const Bezier& pieceB : b) addNew(points, intersect(pieceA, pieceB), kMeeting);
  // Ends that meet the other spline without crossing it.
  const auto addEnd = [&points](const RVector& end, const std::vector<Bezier>& other) {
    if (isOn(other, end)) addNew(points, {RVector(end.x, end.y)}, kMeeting);
  };
  if (a.empty() || b.empty()) return points;
  addEnd(a.front().start, b);
  addEnd(a.back().end, b);
  addEnd(b.front().start, a);
  addEnd(b.back().end, a);
  return points;
}

QList<RVector> intersectWithItself(const std::vector<Bezier>& pieces) {
  QList<RVector> points;
  for (const Bezier& a : pieces) {
    for (const Bezier& b : pieces) {
      if (&a == &b) continue;
      const auto isJoint = [](const RVector& p, const RVector& end, const RVector& start) {
        return end.equalsFuzzy(start) && p.equalsFuzzy(end, 2 * kMeeting);
      };
      for (const RVector& p : intersect(a, b))
        if (!isJoint(p, a.end, b.start) && !isJoint(p, b.end, a.start)) points.append(p);
    }
  }
  return points;
}
}  // namespace

QList<RVector> RDwgSplineProxy::getIntersectionPoints(const RSpline& spline, const RShape& other,
                                                      bool limited, bool same) try {
  const std::vector<Bezier> pieces = piecesOf(spline);
  if (same) return intersectWithItself(pieces);
  if (other.getShapeType() == RShape::Spline)
    return intersect(pieces, piecesOf(static_cast<const RSpline&>(other)));

  QList<RVector> points;
  const auto addFrom = [&](const REllipse& ellipse, bool withinArc) {
    for (const Bezier& piece : pieces)
      addNew(points, intersectWithEllipse(piece, ellipse, withinArc), kTouching);
  };
  switch (other.getShapeType()) {
    case RShape::Line:
    case RShape::XLine:
    case RShape::Ray:
      for (const Bezier& piece : pieces)
        addNew(points, intersectWithLine(piece, other, limited), kTouching);
      break;
    case RShape::Circle: {
      const auto& circle = static_cast<const RCircle&>(other);
      addFrom(
          REllipse(circle.getCenter(), RVector(circle.getRadius(), 0), 1, 0, RMath::TwoPi, false),
          false);
      break;
    }
    case RShape::Arc: {
      const auto& arc = static_cast<const RArc&>(other);
      addFrom(REllipse(arc.getCenter(), RVector(arc.getRadius(), 0), 1, arc.getStartAngle(),
                       arc.getEndAngle(), arc.isReversed()),
              limited);
      break;
    }
    case RShape::Ellipse:
      addFrom(static_cast<const REllipse&>(other), limited);
      break;
    default:
      break;
  }
  return points;
} catch (...) {
  return {};
}
