/*
 * Finds where two shapes meet and how far a point is from a shape. For limited searches
 * getIntersectionPoints() can drop pairs whose bounding boxes are apart; it breaks polylines into
 * segments and hands splines to the spline proxy. Pairs of straights, circles, arcs and ellipses
 * go to intersectCarriers(), which solves them as if they had no ends, and intersect() then keeps
 * the points that lie on the limited shapes. That filter rests on isOnShape(), and so on
 * getClosestPointOnShape() of the shape.
 */
#include "host/shapes/RShape.h"

#include "host/shapes/RArc.h"
#include "host/shapes/RCurveMath.h"
#include "host/shapes/REllipse.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RPolyline.h"
#include "host/shapes/RSpline.h"

namespace {

using Points = QList<RVector>;

double square(const RVector& v) { return v.x * v.x + v.y * v.y; }
double cross(const RVector& a, const RVector& b) { return a.x * b.y - a.y * b.x; }

// The functions below intersect whole lines, circles and ellipses.

Points lineLine(const RStraight& a, const RStraight& b) {
  const RVector u = a.getEndPoint() - a.getStartPoint(), v = b.getEndPoint() - b.getStartPoint();
  const double d = cross(u, v);
  // d is |u| |v| times the sine of the angle between the lines, so the limit concerns the angle
  // and not how long they are. A line of zero length gives 0 <= 0 and no point.
  if (std::fabs(d) <= 1e-12 * std::sqrt(square(u) * square(v))) return {};
  return {a.getStartPoint() + u * (cross(b.getStartPoint() - a.getStartPoint(), v) / d)};
}

// Line p + t v and the unit circle.
void unitCircleParams(const RVector& p, const RVector& v, QList<double>& params) {
  const double vv = square(v);
  if (vv == 0) return;
  // The parameter of the line's point nearest the centre; the two hits lie equally far to either
  // side. For p = (-2, 0) and v = (4, 0) it is 0.5, half becomes 0.25, and the parameters 0.25 and
  // 0.75 give x = -1 and x = 1.
  const double middle = -(p.x * v.x + p.y * v.y) / vv;
  const double distanceSquare = square(p + v * middle);
  // A line that misses the circle by a hair counts as touching: half is then 0 and only one
  // parameter is added.
  if (distanceSquare > 1 + 1e-9) return;
  const double half = distanceSquare >= 1 ? 0 : std::sqrt((1 - distanceSquare) / vv);
  params.append(middle - half);
  if (half > 0) params.append(middle + half);
}

// Shifting, turning and scaling make the ellipse a unit circle but leave the parameter of each
// point on the line unchanged, so the parameters found there apply to the original line as they
// are.
Points lineEllipse(const RStraight& line, const REllipse& ellipse) {
  const RVector start = line.getStartPoint(), way = line.getEndPoint() - start;
  const double a = ellipse.getMajorRadius(), b = ellipse.getMinorRadius();
  if (a <= 0 || b <= 0) return {};
  RVector p = (start - ellipse.getCenter()).rotate(-ellipse.getAngle());
  RVector v = RVector(way).rotate(-ellipse.getAngle());
  QList<double> params;
  unitCircleParams({p.x / a, p.y / b}, {v.x / a, v.y / b}, params);
  Points points;
  for (const double t : params) points.append(start + way * t);
  return points;
}

Points circleCircle(const RVector& c1, double r1, const RVector& c2, double r2) {
  const RVector way = c2 - c1;
  const double d = way.getMagnitude2D();
  // Circles too far apart or one inside the other have no common point. Those with a common centre
  // end here too, even equal ones, before d becomes a divisor.
  if (d < KV::PointTolerance || d > r1 + r2 + KV::PointTolerance ||
      d < std::fabs(r1 - r2) - KV::PointTolerance) {
    return {};
  }
  // The distance from c1 to the chord along the line of centres. Radii of 5 and centres (0, 0) and
  // (6, 0) give along 3 and height 4, hence (3, 4) and (3, -4).
  const double along = (d * d + r1 * r1 - r2 * r2) / (2 * d);
  // The tolerance above lets along exceed r1 slightly, which would put a negative number under the
  // root.
  const double height = std::sqrt(std::max(0.0, r1 * r1 - along * along));
  const RVector foot = c1 + way * (along / d), side = RVector(-way.y, way.x) * (height / d);
  if (height < KV::PointTolerance) return {foot};
  return {foot + side, foot - side};
}

// Walks around the first one and finds where it passes the border of the second.
Points ellipseEllipse(const REllipse& walked, const REllipse& border) {
  constexpr int kSteps = 180;
  const double a = border.getMajorRadius(), b = border.getMinorRadius();
  if (a <= 0 || b <= 0) return {};
  // Negative inside the border, 0 on it and positive outside, in units of the border's radii:
  // twice as far out as the border gives 1.
  const auto outside = [&](double t) {
    const RVector p = (walked.getPointAt(t) - border.getCenter()).rotate(-border.getAngle());
    return std::hypot(p.x / a, p.y / b) - 1;
  };
  Points points;
  const auto add = [&](double t) {
    const RVector point = walked.getPointAt(t);
    if (!RVector::containsFuzzy(points, point, 1e-6 * a)) points.append(point);
  };
  const double step = RMath::TwoPi / kSteps;
  double before = outside(-step), here = outside(0);
  for (int i = 0; i < kSteps; ++i) {
    double low = i * step, high = low + step;
    const double next = outside(high);
    if ((here < 0) != (next < 0)) {
      // The side differs between the ends of this step, so bisection closes in on the crossing,
      // with low staying on the side of here. Sixty halvings of a two degree step go below what a
      // double resolves.
      for (int k = 0; k < 60; ++k) {
        const double middle = (low + high) / 2;
        ((outside(middle) < 0) == (here < 0) ? low : high) = middle;
      }
      add(low);
    } else if (std::fabs(here) < std::fabs(before) && std::fabs(here) <= std::fabs(next)) {
      // The closest approach without a change of side: they may touch.
      const double t = RCurveMath::minimize([&](double u) { return std::fabs(outside(u)); },
                                            low - step, high, 8);
      // The nearest approach counts as a touch only where it reaches the border.
      if (std::fabs(outside(t)) < 1e-9) add(t);
    }
    before = here;
    here = next;
  }
  return points;
}

bool isStraight(RShape::Type type) {
  return type == RShape::Line || type == RShape::XLine || type == RShape::Ray;
}

// Circles, arcs and ellipses as an ellipse.
REllipse toEllipse(const RShape& shape) {
  if (shape.getShapeType() == RShape::Ellipse) return static_cast<const REllipse&>(shape);
  RVector center;
  double radius = 0;
  if (shape.getShapeType() == RShape::Arc) {
    center = static_cast<const RArc&>(shape).getCenter();
    radius = static_cast<const RArc&>(shape).getRadius();
  } else if (shape.getShapeType() == RShape::Circle) {
    center = static_cast<const RCircle&>(shape).getCenter();
    radius = static_cast<const RCircle&>(shape).getRadius();
  }
  // An arc becomes its full circle; where it is limited, intersect() removes the points beyond its
  // ends.
  return REllipse(center, RVector(radius, 0), 1, 0, RMath::TwoPi, false);
}

Points intersectCarriers(const RShape& a, const RShape& b) {
  const bool straightA = isStraight(a.getShapeType()), straightB = isStraight(b.getShapeType());
  if (straightA && straightB) {
    return lineLine(static_cast<const RStraight&>(a), static_cast<const RStraight&>(b));
  }
  if (straightA) return lineEllipse(static_cast<const RStraight&>(a), toEllipse(b));
  if (straightB) return lineEllipse(static_cast<const RStraight&>(b), toEllipse(a));
  const REllipse ellipseA = toEllipse(a), ellipseB = toEllipse(b);
  if (a.getShapeType() != RShape::Ellipse && b.getShapeType() != RShape::Ellipse) {
    return circleCircle(ellipseA.getCenter(), ellipseA.getMajorRadius(), ellipseB.getCenter(),
                        ellipseB.getMajorRadius());
  }
  return ellipseEllipse(ellipseA, ellipseB);
}

// Boxes that touch, or miss each other by no more than the gap, are not apart, since points within
// the tolerance still count as common.
bool areApart(const RBox& a, const RBox& b) {
  constexpr double kGap = KV::PointTolerance;
  return a.c2.x + kGap < b.c1.x || b.c2.x + kGap < a.c1.x || a.c2.y + kGap < b.c1.y ||
         b.c2.y + kGap < a.c1.y;
}

// Points found on far away shapes are less exact.
double toleranceAt(const RVector& point) {
  return std::max(KV::PointTolerance, 1e-11 * (std::fabs(point.x) + std::fabs(point.y)));
}

Points intersect(const RShape& a, const RShape& b, bool limitedA, bool limitedB) {
  Points points;
  for (const RVector& point : intersectCarriers(a, b)) {
    const double tolerance = toleranceAt(point);
    if ((!limitedA || a.isOnShape(point, true, tolerance)) &&
        (!limitedB || b.isOnShape(point, true, tolerance))) {
      points.append(point);
    }
  }
  return points;
}

// The segments always end at their vertices; limited concerns only the other shape.
Points intersectPolyline(const RPolyline& polyline, const RShape& other, bool limited) {
  Points points;
  for (const QSharedPointer<RShape>& segment : polyline.getExploded()) {
    Points found;
    if (other.getShapeType() == RShape::Spline) {
      found = other.getIntersectionPoints(*segment, true);
    } else {
      found = intersect(*segment, other, true, limited);
    }
    // Two segments share the point at their common vertex.
    for (const RVector& point : found) {
      if (!RVector::containsFuzzy(points, point, toleranceAt(point))) points.append(point);
    }
  }
  return points;
}

Points selfIntersections(const RPolyline& polyline) {
  const QList<QSharedPointer<RShape>> segments = polyline.getExploded();
  const int count = segments.size();
  Points points;
  for (int i = 0; i < count; ++i) {
    for (int k = i + 1; k < count; ++k) {
      // Neighbours share a vertex, which is no crossing. Only that point is skipped, because an
      // arc may meet its neighbour a second time. In a closed polyline of two segments both flags
      // hold for the one pair.
      const bool meetAfter = k == i + 1;
      const bool meetBefore = i == 0 && k == count - 1 && polyline.isGeometricallyClosed();
      for (const RVector& point : intersect(*segments[i], *segments[k], true, true)) {
        const double tolerance = toleranceAt(point);
        if (meetAfter && point.equalsFuzzy(segments[i]->getEndPoint(), tolerance)) continue;
        if (meetBefore && point.equalsFuzzy(segments[i]->getStartPoint(), tolerance)) continue;
        points.append(point);
      }
    }
  }
  return points;
}

}  // namespace

RVector RShape::getVectorTo(const RVector& point, bool limited, double strictRange) const {
  return point - getClosestPointOnShape(point, limited, strictRange);
}

double RShape::getDistanceTo(const RVector& point, bool limited, double strictRange) const {
  const RVector way = getVectorTo(point, limited, strictRange);
  // An invalid vector counts as infinitely far away, so isOnShape() is then false for any finite
  // tolerance.
  return way.valid ? way.getMagnitude2D() : std::numeric_limits<double>::infinity();
}

bool RShape::isOnShape(const RVector& point, bool limited, double tolerance) const {
  return getDistanceTo(point, limited) <= tolerance;
}

QList<RVector> RShape::getIntersectionPoints(const RShape& other, bool limited, bool same,
                                             bool force) const {
  const Type type = getShapeType(), otherType = other.getShapeType();
  if (type == Point || otherType == Point) return {};
  // Boxes say nothing about where extensions meet, so only a limited search can stop here, and
  // none with an XLine or a Ray.
  if (limited && !force && type != XLine && type != Ray && otherType != XLine && otherType != Ray &&
      areApart(getBoundingBox(), other.getBoundingBox())) {
    return {};
  }
  if (type == Polyline && same) return selfIntersections(static_cast<const RPolyline&>(*this));
  if (type == Spline || otherType == Spline) {
    const RShape& spline = type == Spline ? *this : other;
    const RShape& second = type == Spline ? other : *this;
    if (second.getShapeType() == Polyline) {
      return intersectPolyline(static_cast<const RPolyline&>(second), spline, limited);
    }
    RSplineProxy* proxy = RSpline::getSplineProxy();
    return proxy ? proxy->getIntersectionPoints(static_cast<const RSpline&>(spline), second,
                                                limited, same)
                 : QList<RVector>();
  }
  if (type == Polyline && otherType == Polyline) {
    QList<RVector> points;
    // Each segment of this polyline plays the other shape, limited because polylines have no
    // extension.
    for (const auto& segment : static_cast<const RPolyline&>(*this).getExploded()) {
      points += intersectPolyline(static_cast<const RPolyline&>(other), *segment, true);
    }
    return points;
  }
  if (type == Polyline) {
    return intersectPolyline(static_cast<const RPolyline&>(*this), other, limited);
  }
  if (otherType == Polyline) {
    return intersectPolyline(static_cast<const RPolyline&>(other), *this, limited);
  }
  return intersect(*this, other, limited, limited);
}

void RShape::flipHorizontal() { mirror(RLine(0, 0, 0, 1)); }
