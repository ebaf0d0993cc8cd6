// The straight shapes: point, line, construction line, ray, and the triangle that exporters draw.
#pragma once

#include "host/shapes/RShape.h"

// A shape without extent: start, middle and end are the same place, the directions of 0 carry no
// meaning, and there is nothing to trim or turn round.
class RPoint : public RShapeOf<RPoint, RShape::Point> {
 public:
  RVector position;

  RPoint() = default;
  explicit RPoint(const RVector& at) : position(at) {}
  const RVector& getPosition() const { return position; }

  RBox getBoundingBox() const override { return {position, position}; }
  double getLength() const override { return 0; }
  RVector getStartPoint() const override { return position; }
  RVector getEndPoint() const override { return position; }
  RVector getMiddlePoint() const override { return position; }
  double getDirection1() const override { return 0; }
  double getDirection2() const override { return 0; }
  // No defaults are given here, so a call on an RPoint itself has to pass all three arguments.
  RVector getClosestPointOnShape(const RVector& point, bool limited,
                                 double strictRange) const override;
  QList<RVector> getPointsWithDistanceToEnd(double distance, int from) const override;
  bool trimStartPoint(const RVector&, const RVector&, bool) override { return false; }
  bool trimEndPoint(const RVector&, const RVector&, bool) override { return false; }
  bool trimStartPoint(double) override { return false; }
  bool trimEndPoint(double) override { return false; }
  KV::Ending getTrimEnd(const RVector&, const RVector&) const override { return KV::EndingNone; }
  bool reverse() override { return false; }
  void move(const RVector& offset) override { position += offset; }
  void rotate(double angle, const RVector& center = RVector()) override;
  void scale(const RVector& factors, const RVector& center = RVector()) override;
  void mirror(const RLine& axis) override;
  QSharedPointer<RShape> getTransformed(const QTransform& transform) const override;
};

// What lines, construction lines and rays do alike: two points, and how far they reach.
class RStraight : public RShape {
 public:
  // For construction lines and rays this covers just the two defining points, not their endless
  // extent.
  RBox getBoundingBox() const override { return {p1_, p2_}; }
  RVector getStartPoint() const override { return p1_; }
  // On an endless shape this only marks the direction and is not where the shape stops.
  RVector getEndPoint() const override { return p2_; }
  RVector getMiddlePoint() const override { return (p1_ + p2_) * 0.5; }
  double getAngle() const { return p1_.getAngleTo(p2_); }
  double getDirection1() const override { return getAngle(); }
  // Looks back from the end: a line to the right has 0 at its start and pi here.
  double getDirection2() const override { return p2_.getAngleTo(p1_); }
  // Even when limited, an open side is not clamped.
  RVector getClosestPointOnShape(const RVector& point, bool limited = true,
                                 double strictRange = 1e300) const override;
  QList<RVector> getPointsWithDistanceToEnd(double distance, int from = KV::FromAny) const override;
  // Click point and extend have no effect on straight shapes; a trim point outside a line
  // lengthens it without them.
  bool trimStartPoint(const RVector& trimPoint, const RVector& clickPoint = RVector::invalid,
                      bool extend = false) override;
  bool trimEndPoint(const RVector& trimPoint, const RVector& clickPoint = RVector::invalid,
                    bool extend = false) override;
  bool trimStartPoint(double distance) override;
  bool trimEndPoint(double distance) override;
  KV::Ending getTrimEnd(const RVector& trimPoint, const RVector& clickPoint) const override;
  void move(const RVector& offset) override;
  void rotate(double angle, const RVector& center = RVector()) override;
  void scale(const RVector& factors, const RVector& center = RVector()) override;
  void mirror(const RLine& axis) override;

 protected:
  RStraight() = default;
  RStraight(const RVector& p1, const RVector& p2) : p1_(p1), p2_(p2) {}
  // Whether the shape goes on beyond its first or second point.
  virtual bool isOpenAtStart() const { return false; }
  // These two set the kinds apart: clamping, distances to an end and trimming all ask them, so an
  // override changes all of those at once.
  virtual bool isOpenAtEnd() const { return false; }

  // Nothing prevents equal points, but they leave no direction to work with.
  RVector p1_, p2_;
};

class RLine : public RStraight {
 public:
  RLine() = default;
  RLine(const RVector& start, const RVector& end) : RStraight(start, end) {}
  RLine(double x1, double y1, double x2, double y2) : RStraight({x1, y1}, {x2, y2}) {}

  Type getShapeType() const override { return Line; }
  QSharedPointer<RShape> clone() const override;
  double getLength() const override { return p1_.getDistanceTo(p2_); }
  void setStartPoint(const RVector& point) { p1_ = point; }
  void setEndPoint(const RVector& point) { p2_ = point; }
  bool isVertical(double tolerance = KV::PointTolerance) const;
  bool reverse() override;
  QSharedPointer<RShape> getTransformed(const QTransform& transform) const override;
};

// Endless in both directions. Its end point is one direction vector away from the base point.
class RXLine : public RStraight {
 public:
  // Two different points, so that even a default construction line has a direction.
  RXLine() : RStraight(RVector(), RVector(1, 0)) {}
  // The direction is relative and keeps its length: base (5, 5) with direction (1, 0) stores (6,
  // 5) as the second point.
  RXLine(const RVector& basePoint, const RVector& direction)
      : RStraight(basePoint, basePoint + direction) {}
  // Explicit, so that a line of finite length does not turn endless by a silent conversion.
  explicit RXLine(const RLine& line) : RStraight(line.getStartPoint(), line.getEndPoint()) {}

  Type getShapeType() const override { return XLine; }
  QSharedPointer<RShape> clone() const override;
  const RVector& getBasePoint() const { return p1_; }
  // Not a unit vector: its length is the distance between the two stored points.
  RVector getDirectionVector() const { return p2_ - p1_; }
  double getLength() const override;  // infinite
  bool reverse() override;
  QSharedPointer<RShape> getTransformed(const QTransform& transform) const override;

 protected:
  bool isOpenAtStart() const override { return true; }
  // A ray inherits this one and closes only its start.
  bool isOpenAtEnd() const override { return true; }
};

// Endless from its base point on.
class RRay : public RXLine {
 public:
  using RXLine::RXLine;
  Type getShapeType() const override { return Ray; }
  QSharedPointer<RShape> clone() const override;
  // Running the other way, a ray would have to start at infinity, which a base point and a
  // direction cannot express.
  bool reverse() override { return false; }
  QSharedPointer<RShape> getTransformed(const QTransform& transform) const override;

 protected:
  // This lets trimStartPoint move the base point, while trimEndPoint still returns false.
  bool isOpenAtStart() const override { return false; }
};

// Plain data outside the RShape family, so it has no bounding box, trimming or transformation of
// its own.
struct RTriangle {
  RVector corners[3];
};
