// Where splines meet other shapes: each Bezier piece and the other shape give one polynomial, whose
// roots are the parameters of the common points.
#include "host/shapes/RArc.h"
#include "host/shapes/REllipse.h"
#include "host/shapes/RLine.h"
#include "proxies/Polynomial.h"
#include "proxies/RDwgSplineProxy.h"

namespace {
constexpr double kTouching =
    1e-6;  // drawing units: nearer than this a piece meets a line or an ellipse
constexpr double kMeeting = 1e-4;  // the same for two splines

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
  RVector pointAt(double t) const { return {x.valueAt(t), y.valueAt(t)}; }

  // The parameter of the closest point.
  double paramOf(const RVector& p) const {
    const Polynomial dx = x - Polynomial{p.x}, dy = y - Polynomial{p.y};
    const Polynomial square = dx * dx + dy * dy;
    double best = square.valueAt(0) <= square.valueAt(1) ? 0 : 1;
    for (double t : square.derivative().rootsInInterval(0, 1, 0))
      if (square.valueAt(t) < square.valueAt(best)) best = t;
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

// The polynomial in b's parameter that is 0 where a passes the same point: the determinant that
// eliminates a's parameter from the equations of both coordinates.
Polynomial resultant(const Polynomial& ax, const Polynomial& ay, const Polynomial& bx,
                     const Polynomial& by) {
  const Polynomial x0 = Polynomial{ax.coefficient(0)} - bx, y0 = Polynomial{ay.coefficient(0)} - by;
  const auto bracket = [&](int i, int k) {
    if (k == 0) return y0 * ax.coefficient(i) - x0 * ay.coefficient(i);
    return Polynomial{ax.coefficient(i) * ay.coefficient(k) -
                      ax.coefficient(k) * ay.coefficient(i)};
  };
  constexpr double kNoTerm = 1e-13;
  switch (std::max(ax.trimmed(kNoTerm).degree(), ay.trimmed(kNoTerm).degree())) {
    case 0:
      return {};
    case 1:
      return bracket(1, 0);
    case 2:
      return bracket(2, 1) * bracket(1, 0) - bracket(2, 0) * bracket(2, 0);
  }
  const Polynomial a = bracket(3, 2), b = bracket(3, 1), c = bracket(3, 0);
  const Polynomial d = c + bracket(2, 1), e = bracket(2, 0), f = bracket(1, 0);
  return a * (d * f - e * e) - b * (b * f - c * e) + c * (b * e - c * d);
}

// Moves both parameters towards a common point.
void approach(const Bezier& a, const Bezier& b, double& t, double& s) {
  const Polynomial ax = a.x.derivative(), ay = a.y.derivative(), bx = b.x.derivative(),
                   by = b.y.derivative();
  for (int i = 0; i < 4; ++i) {
    const RVector way = b.pointAt(s) - a.pointAt(t);
    const RVector da(ax.valueAt(t), ay.valueAt(t)), db(bx.valueAt(s), by.valueAt(s));
    const double across = da.x * db.y - da.y * db.x;
    if (std::fabs(across) <= 1e-9 * da.getMagnitude2D() * db.getMagnitude2D()) return;
    t = std::min(1.0, std::max(0.0, t + (way.x * db.y - way.y * db.x) / across));
    s = std::min(1.0, std::max(0.0, s + (way.x * da.y - way.y * da.x) / across));
  }
}

QList<RVector> intersect(const Bezier& a, const Bezier& b) {
  if (areApart(a.box, b.box, kMeeting)) return {};
  // Near the origin and of size 1 the numbers keep their digits.
  RBox box = a.box;
  box.growToInclude(b.box);
  const double size = std::max(box.getWidth(), box.getHeight());
  if (!(size > 0)) return {};
  const RVector center = box.getCenter();
  const auto near = [size](const Polynomial& p, double origin) {
    return (p - Polynomial{origin}) * (1 / size);
  };
  const Polynomial common =
      resultant(near(a.x, center.x), near(a.y, center.y), near(b.x, center.x), near(b.y, center.y));
  const double largest = common.largestCoefficient();
  if (!(largest > 1e-14)) return {};  // one curve runs along the other
  QList<RVector> points;
  for (double s : common.rootsInInterval(0, 1, 1e-10 * largest)) {
    double t = a.paramOf(b.pointAt(s));
    approach(a, b, t, s);
    const RVector p = b.pointAt(s);
    if (p.getDistanceTo(a.pointAt(t)) <= kMeeting && !RVector::containsFuzzy(points, p))
      points.append(p);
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
                                                      bool limited, bool same) {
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
}
