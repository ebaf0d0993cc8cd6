#pragma once

#include "host/shapes/RMath.h"
#include "host/shapes/RShape.h"

class REllipse;
class RPolyline;
class RSpline;

// Conversions that a plug-in provides.
class REllipseProxy {
 public:
  virtual ~REllipseProxy() = default;
  virtual QList<RSpline> approximateWithSplines(const REllipse& ellipse) = 0;
  virtual RPolyline approximateWithArcs(const REllipse& ellipse, int segments) = 0;
};

// An ellipse or its arc. Parameters run from the major axis, counter-clockwise: the point at t is
// centre + cos(t) major + sin(t) minor. Start and end angle are the same ends as real angles, seen
// from the centre and counted from the major axis too.
class REllipse : public RShapeOf<REllipse, RShape::Ellipse> {
 public:
  REllipse() = default;
  // majorPoint: the end of the major axis, relative to the centre.
  REllipse(const RVector& center, const RVector& majorPoint, double ratio, double startParam,
           double endParam, bool reversed)
      : center_(center),
        majorPoint_(majorPoint),
        ratio_(ratio),
        startParam_(startParam),
        endParam_(endParam),
        reversed_(reversed) {}

  bool isValid() const;
  const RVector& getCenter() const { return center_; }
  const RVector& getMajorPoint() const { return majorPoint_; }
  RVector getMinorPoint() const;  // relative to the centre
  double getMajorRadius() const { return majorPoint_.getMagnitude2D(); }
  double getMinorRadius() const { return getMajorRadius() * ratio_; }
  double getRatio() const { return ratio_; }
  double getAngle() const { return majorPoint_.getAngle(); }  // of the major axis
  double getStartParam() const { return startParam_; }
  double getEndParam() const { return endParam_; }
  double getStartAngle() const { return paramToAngle(startParam_); }
  double getEndAngle() const { return paramToAngle(endParam_); }
  bool isReversed() const { return reversed_; }
  void setCenter(const RVector& center) { center_ = center; }

  bool isFullEllipse(double tolerance = KV::AngleTolerance) const;
  bool isCircular(double tolerance = KV::PointTolerance) const;
  bool isParamWithinArc(double param) const;
  double getSweep() const;  // in parameters, negative if reversed, never 0
  RVector getPointAt(double param) const;
  double getParamTo(const RVector& point) const;  // of the point's direction from the centre
  double paramToAngle(double param) const;
  double angleToParam(double angle) const;

  RBox getBoundingBox() const override;
  double getLength() const override;
  RVector getStartPoint() const override { return getPointAt(startParam_); }
  RVector getEndPoint() const override { return getPointAt(endParam_); }
  RVector getMiddlePoint() const override {
    return getPointAt(getParamAtDistance(getLength() / 2));
  }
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

  // Through the proxy; empty without one.
  QList<RSpline> approximateWithSplines() const;
  RPolyline approximateWithArcs(int segments) const;
  static void setEllipseProxy(REllipseProxy* proxy);  // takes it over; null removes it

 private:
  double getParamAtDistance(double distance) const;  // from the start, along the arc
  double getDistanceAtParam(double param) const;

  RVector center_, majorPoint_;
  double ratio_ = 1, startParam_ = 0, endParam_ = 0;
  bool reversed_ = false;
};
