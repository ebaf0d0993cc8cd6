#pragma once

#include "host/shapes/RShape.h"

class RPolyline;
class RSpline;

// Operations that a plug-in provides. It may call everything of RSpline that is the host's own.
class RSplineProxy {
 public:
  virtual ~RSplineProxy() = default;
  virtual void init() = 0;
  virtual void uninit() = 0;
  virtual RSpline updateFromFitPoints(const RSpline& spline, bool tangentsFixed) = 0;
  virtual QList<RSpline> splitAtParams(const RSpline& spline, const QList<double>& params) = 0;
  virtual QList<RSpline> split(const RSpline& spline, int pieces) = 0;
  virtual double getTAtPoint(const RSpline& spline, const RVector& point) = 0;
  virtual double getTAtDistance(const RSpline& spline, double distance) = 0;
  virtual double getDistanceAtT(const RSpline& spline, double t) = 0;
  virtual RVector getVectorTo(const RSpline& spline, const RVector& point, bool limited,
                              double strictRange) = 0;
  virtual RSpline copySpline(const RSpline& spline, double tolerance) = 0;
  virtual RPolyline approximateWithArcs(const RSpline& spline, double tolerance) = 0;
  virtual QList<RVector> getIntersectionPoints(const RSpline& spline, const RShape& other,
                                               bool limited, bool same) = 0;
};

// A B-spline without weights. It is given by control points, or by fit points, from which the proxy
// computes the control points when they are first asked for.
//
// A periodic spline keeps its control points once; the wrapped form repeats the first ones (as many
// as the degree) at the end. The knot vector lacks the first and the last knot of the full one, so
// it has control points + degree - 1 values.
class RSpline : public RShapeOf<RSpline, RShape::Spline> {
 public:
  RSpline() = default;
  RSpline(const QList<RVector>& controlPoints, int degree);

  int getDegree() const { return degree_; }
  void setDegree(int degree);
  bool isPeriodic() const { return periodic_; }
  void setPeriodic(bool on);
  bool isClosed() const;  // periodic, or ending where it starts
  bool isValid() const;   // enough control points for the degree, and knots to match

  // Control points drop nothing else: fit points and tangents stay as a description.
  QList<RVector> getControlPoints() const;
  QList<RVector> getControlPointsWrapped() const;
  void setControlPoints(const QList<RVector>& points);
  void appendControlPoints(const QList<RVector>& points);
  int countControlPoints() const { return getControlPoints().size(); }

  QList<double> getKnotVector() const;  // as it was set; empty: uniform
  void setKnotVector(const QList<double>& knots);
  // The knots in effect, for the wrapped control points.
  QList<double> getActualKnotVector() const;
  double getTMin() const;
  double getTMax() const;

  const QList<RVector>& getFitPoints() const { return fitPoints_; }
  void setFitPoints(const QList<RVector>& points);
  bool hasFitPoints() const { return !fitPoints_.isEmpty(); }
  const RVector& getTangentAtStart() const { return tangentAtStart_; }  // invalid: none
  const RVector& getTangentAtEnd() const { return tangentAtEnd_; }
  void setTangents(const RVector& start, const RVector& end);

  // The host's own; the proxy relies on them.
  RVector getPointAt(double t) const;
  RVector getDerivativeAt(double t) const;
  RVector getPointAtDistance(double distance) const;
  // Bezier pieces in order, of this degree; only those that touch a valid box.
  QList<RSpline> getBezierSegments(const RBox& box = RBox()) const;
  // Takes the control points and knots as they now are as the curve.
  void updateFromControlPoints();
  // Equal tangents at start and end of a periodic spline, taken from the curve around them.
  void updateTangentsPeriodic();

  // Through the proxy; without one 0, invalid or empty.
  QList<RSpline> splitAtParams(const QList<double>& params) const;
  QList<RSpline> split(int pieces) const;
  double getTAtPoint(const RVector& point) const;
  double getTAtDistance(double distance) const;
  double getDistanceAtT(double t) const;
  RPolyline approximateWithArcs(double tolerance) const;
  static void setSplineProxy(RSplineProxy* proxy);  // takes it over; null removes it
  static RSplineProxy* getSplineProxy();

  RBox getBoundingBox() const override;
  double getLength() const override;
  RVector getStartPoint() const override { return getPointAt(getTMin()); }
  RVector getEndPoint() const override { return getPointAt(getTMax()); }
  RVector getMiddlePoint() const override { return getPointAtDistance(getLength() / 2); }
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
  void move(const RVector& offset) override;
  void rotate(double angle, const RVector& center = RVector()) override;
  void scale(const RVector& factors, const RVector& center = RVector()) override;
  void mirror(const RLine& axis) override;
  QSharedPointer<RShape> getTransformed(const QTransform& transform) const override;

 private:
  // What evaluation needs, made when it is first asked for after a change.
  struct Curve;
  const Curve& curve() const;
  void update() const;  // computes the control points from fit points that have changed
  double getClosestParam(const RVector& point) const;
  double getParamAtDistance(double distance) const;
  // The part between two parameters, which it keeps.
  RSpline getPart(double from, double to) const;
  bool trimTo(double from, double to);
  template <class Change>
  void changePoints(Change change);

  mutable int degree_ = 3;
  bool periodic_ = false;
  mutable bool dirty_ = false;  // the fit points have changed since the control points were made
  mutable QList<RVector> controlPoints_;
  mutable QList<double> knotVector_;
  mutable QSharedPointer<const Curve> curve_;
  QList<RVector> fitPoints_;
  RVector tangentAtStart_ = RVector::invalid, tangentAtEnd_ = RVector::invalid;
};
