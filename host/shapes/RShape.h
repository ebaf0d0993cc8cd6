#pragma once

#include <QSharedPointer>

#include "host/shapes/RBox.h"

class RLine;

// A piece of geometry without document or attributes. Operations work in the xy plane; z is carried
// where a shape is three-dimensional.
class RShape {
 public:
  enum Type { Point, Line, XLine, Ray, Arc, Circle, Ellipse, Spline, Polyline };

  virtual ~RShape() = default;
  virtual Type getShapeType() const = 0;
  virtual QSharedPointer<RShape> clone() const = 0;

  virtual RBox getBoundingBox() const = 0;
  virtual double getLength() const = 0;
  virtual RVector getStartPoint() const = 0;
  virtual RVector getEndPoint() const = 0;
  virtual RVector getMiddlePoint() const = 0;
  // The direction from either end into the shape, so that a line's second one points back.
  virtual double getDirection1() const = 0;
  virtual double getDirection2() const = 0;

  // limited: only points of the shape itself, not of its extension. strictRange: nothing farther
  // away than this.
  virtual RVector getClosestPointOnShape(const RVector& point, bool limited = true,
                                         double strictRange = 1e300) const = 0;
  RVector getVectorTo(const RVector& point, bool limited = true, double strictRange = 1e300) const;
  double getDistanceTo(const RVector& point, bool limited = true, double strictRange = 1e300) const;
  bool isOnShape(const RVector& point, bool limited = true,
                 double tolerance = KV::PointTolerance) const;

  // from: flags of KV::From.
  virtual QList<RVector> getPointsWithDistanceToEnd(double distance,
                                                    int from = KV::FromAny) const = 0;

  // limited: points on both shapes, not on their extensions; polylines are never extended. same:
  // both are the same object. force: also where the bounding boxes are apart.
  QList<RVector> getIntersectionPoints(const RShape& other, bool limited = true, bool same = false,
                                       bool force = false) const;

  // Cut or extend one end to a point on the shape or its extension. The click point says which part
  // stays where both could; extend: never shorten a closed shape.
  virtual bool trimStartPoint(const RVector& trimPoint,
                              const RVector& clickPoint = RVector::invalid,
                              bool extend = false) = 0;
  virtual bool trimEndPoint(const RVector& trimPoint, const RVector& clickPoint = RVector::invalid,
                            bool extend = false) = 0;
  // The same at a distance from the start.
  virtual bool trimStartPoint(double distance) = 0;
  virtual bool trimEndPoint(double distance) = 0;
  // Which end a trim to this point changes, when the clicked part is to stay.
  virtual KV::Ending getTrimEnd(const RVector& trimPoint, const RVector& clickPoint) const = 0;

  virtual bool reverse() = 0;  // false for shapes without ends
  virtual void move(const RVector& offset) = 0;
  virtual void rotate(double angle, const RVector& center = RVector()) = 0;
  // Arcs and circles take the x factor's size for both directions.
  virtual void scale(const RVector& factors, const RVector& center = RVector()) = 0;
  virtual void mirror(const RLine& axis) = 0;
  void flipHorizontal();  // mirrors at the vertical axis through the origin
  // A circle or arc that a transform bends becomes an ellipse.
  virtual QSharedPointer<RShape> getTransformed(const QTransform& transform) const = 0;
};

// What shapes share that have a class of their own but nothing to add.
template <class Shape, RShape::Type kType>
class RShapeOf : public RShape {
 public:
  Type getShapeType() const override { return kType; }
  QSharedPointer<RShape> clone() const override {
    return QSharedPointer<RShape>(new Shape(static_cast<const Shape&>(*this)));
  }
};
