// Circles and their arcs.
#pragma once

#include "host/shapes/RMath.h"
#include "host/shapes/RShape.h"

class RPolyline;

// A closed curve, travelled counter-clockwise from its rightmost point back to it. It has no ends
// of its own, so trimming and reversing change nothing and return false. Only centre and radius
// are stored; the ends, the middle and the length are worked out from them.
class RCircle : public RShapeOf<RCircle, RShape::Circle> {
 public:
  RCircle() = default;
  RCircle(const RVector& center, double radius) : center_(center), radius_(radius) {}
  static RCircle createFrom3Points(const RVector& a, const RVector& b, const RVector& c);

  // A radius of 0, a negative one and NaN all fail here. The constructor and the setters take any
  // value, so ask this before relying on the shape.
  bool isValid() const { return center_.valid && radius_ > 0; }
  const RVector& getCenter() const { return center_; }
  double getRadius() const { return radius_; }
  void setCenter(const RVector& center) { center_ = center; }
  void setRadius(double radius) { radius_ = radius; }

  RBox getBoundingBox() const override;
  double getLength() const override { return RMath::TwoPi * radius_; }
  // With centre (5, 5) and radius 2 the start and the end are (7, 5) and the middle, half a turn
  // on, is (3, 5).
  RVector getStartPoint() const override { return center_ + RVector(radius_, 0); }
  RVector getEndPoint() const override { return getStartPoint(); }
  RVector getMiddlePoint() const override { return center_ - RVector(radius_, 0); }
  // Leaving the rightmost point counter-clockwise leads straight up.
  double getDirection1() const override { return RMath::Pi / 2; }
  // Seen from the end back into the curve, which at the same point leads straight down.
  double getDirection2() const override { return 3 * RMath::Pi / 2; }
  RVector getClosestPointOnShape(const RVector& point, bool limited = true,
                                 double strictRange = 1e300) const override;
  QList<RVector> getPointsWithDistanceToEnd(double distance, int from = KV::FromAny) const override;
  // Both overloads are overridden, since overriding one alone would hide the other from calls on
  // an RCircle.
  bool trimStartPoint(const RVector&, const RVector&, bool) override { return false; }
  bool trimEndPoint(const RVector&, const RVector&, bool) override { return false; }
  bool trimStartPoint(double) override { return false; }
  bool trimEndPoint(double) override { return false; }
  KV::Ending getTrimEnd(const RVector&, const RVector&) const override { return KV::EndingNone; }
  bool reverse() override { return false; }
  void move(const RVector& offset) override { center_ += offset; }
  void rotate(double angle, const RVector& center = RVector()) override;
  void scale(const RVector& factors, const RVector& center = RVector()) override;
  void mirror(const RLine& axis) override;
  QSharedPointer<RShape> getTransformed(const QTransform& transform) const override;

 private:
  RVector center_;
  double radius_ = 0;
};

// Counter-clockwise from start to end angle, clockwise if reversed. Equal angles are a full circle.
class RArc : public RShapeOf<RArc, RShape::Arc> {
 public:
  RArc() = default;
  RArc(const RVector& center, double radius, double startAngle, double endAngle,
       bool reversed = false)
      : center_(center),
        radius_(radius),
        startAngle_(startAngle),
        endAngle_(endAngle),
        reversed_(reversed) {}
  // Invalid when the points lie on one line.
  static RArc createFrom3Points(const RVector& start, const RVector& onArc, const RVector& end);
  // The bulge is tan(sweep / 4), as in getBulge: 1 makes a half circle, since tan(pi / 4) is 1. A
  // bulge of 0 means a straight line, for which no finite radius exists.
  static RArc createFrom2PBulge(const RVector& start, const RVector& end, double bulge);
  // Two arcs that leave start and reach end in these directions of travel and meet smoothly. None
  // where a straight line does it or no such pair exists. reversed: the other of the two solutions.
  static QList<RArc> createBiarc(const RVector& start, double startDirection, const RVector& end,
                                 double endDirection, bool reversed = false);

  bool isValid() const;
  const RVector& getCenter() const { return center_; }
  double getRadius() const { return radius_; }
  double getStartAngle() const { return startAngle_; }
  double getEndAngle() const { return endAngle_; }
  bool isReversed() const { return reversed_; }
  void setCenter(const RVector& center) { center_ = center; }
  // Both ends move along their radii, as they are worked out from centre, radius and angles
  // whenever they are asked for.
  void setRadius(double radius) { radius_ = radius; }
  void setStartAngle(double angle) { startAngle_ = angle; }
  void setEndAngle(double angle) { endAngle_ = angle; }

  bool isFullCircle(double tolerance = KV::AngleTolerance) const;
  // The angle travelled, 0 to 2 pi. Equal angles give 2 pi, or 0 if a zero length is allowed.
  double getAngleLength(bool allowForZeroLength = false) const;
  // From angle 0 to pi / 2 the sweep is pi / 2; reversed, the arc goes the long way round and it
  // is -3 pi / 2.
  double getSweep() const;  // the same, negative if reversed
  void setSweep(double sweep);
  // A quarter turn gives about 0.414. A full circle cannot be expressed this way: its sweep of 2
  // pi leads to tan(pi / 2), which has no finite value.
  double getBulge() const;  // tan(sweep / 4)
  // The angle counts from the x axis, not from the start angle, and is not checked against the
  // ends, so the point may lie outside the arc.
  RVector getPointAtAngle(double angle) const {
    return center_ + RVector::createPolar(radius_, angle);
  }
  // Chords of at most this length; their number has an upper bound.
  RPolyline approximateWithLines(double segmentLength) const;

  RBox getBoundingBox() const override;
  // Equal angles count as a whole turn, because getAngleLength is called without allowing a zero
  // length: with radius 2 and both angles 0 the length is about 12.57.
  double getLength() const override { return getAngleLength() * radius_; }
  RVector getStartPoint() const override { return getPointAtAngle(startAngle_); }
  RVector getEndPoint() const override { return getPointAtAngle(endAngle_); }
  RVector getMiddlePoint() const override;
  double getDirection1() const override;
  double getDirection2() const override;
  RVector getClosestPointOnShape(const RVector& point, bool limited = true,
                                 double strictRange = 1e300) const override;
  QList<RVector> getPointsWithDistanceToEnd(double distance, int from = KV::FromAny) const override;
  bool trimStartPoint(const RVector& trimPoint, const RVector& clickPoint = RVector::invalid,
                      bool extend = false) override;
  bool trimEndPoint(const RVector& trimPoint, const RVector& clickPoint = RVector::invalid,
                    bool extend = false) override;
  bool trimStartPoint(double distance) override;
  bool trimEndPoint(double distance) override;
  KV::Ending getTrimEnd(const RVector& trimPoint, const RVector& clickPoint) const override;
  bool reverse() override;
  void move(const RVector& offset) override { center_ += offset; }
  void rotate(double angle, const RVector& center = RVector()) override;
  void scale(const RVector& factors, const RVector& center = RVector()) override;
  void mirror(const RLine& axis) override;
  QSharedPointer<RShape> getTransformed(const QTransform& transform) const override;

 private:
  RVector center_;
  double radius_ = 0, startAngle_ = 0, endAngle_ = 0;
  // Changing this alone does not turn the arc round but selects the rest of the circle; the two
  // angles have to be swapped as well.
  bool reversed_ = false;
};
