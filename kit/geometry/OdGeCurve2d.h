// Curves in the plane, as the edges of a hatch. Each is the 3D curve of its kind at z = 0, seen
// through 2D points: what is not answered here, in3d() answers.
#pragma once

#include "kit/geometry/OdGeNurbCurve3d.h"

class OdGeCurve2d {
 public:
  virtual ~OdGeCurve2d() = default;
  virtual OdGe::EntityId type() const = 0;
  virtual std::unique_ptr<OdGeCurve2d> clone() const = 0;
  virtual const OdGeCurve3d& in3d() const = 0;
  virtual void reverseParam() = 0;
  void transformBy(const OdGeMatrix2d& m);

  OdGeInterval interval() const { return in3d().interval(); }
  OdGePoint2d evalPoint(double param) const { return in3d().evalPoint(param).convert2d(); }
  OdGePoint2d startPoint() const { return in3d().startPoint().convert2d(); }
  OdGePoint2d endPoint() const { return in3d().endPoint().convert2d(); }
  bool isClosed(double tol = kGeTol) const { return in3d().isClosed(tol); }
  void samplePoints(double deviation, OdGePoint2dArray& points) const;

 protected:
  virtual OdGeCurve3d& curve() = 0;
};

// The edges of a loop are shared and never changed.
using OdGeCurve2dPtr = std::shared_ptr<const OdGeCurve2d>;
using OdGeCurve2dArray = OdArray<OdGeCurve2dPtr>;

template <class Own, class Curve3d, OdGe::EntityId kType>
class OdGeCurve2dOf : public OdGeCurve2d {
 public:
  OdGe::EntityId type() const override { return kType; }
  std::unique_ptr<OdGeCurve2d> clone() const override {
    return std::make_unique<Own>(static_cast<const Own&>(*this));
  }
  const Curve3d& in3d() const override { return curve_; }
  void reverseParam() override { curve_.reverseParam(); }

 protected:
  OdGeCurve2dOf() = default;
  explicit OdGeCurve2dOf(const Curve3d& curve) : curve_(curve) {}
  OdGeCurve3d& curve() override { return curve_; }
  Curve3d curve_;
};

class OdGeLineSeg2d : public OdGeCurve2dOf<OdGeLineSeg2d, OdGeLineSeg3d, OdGe::kLineSeg2d> {
 public:
  OdGeLineSeg2d() = default;
  OdGeLineSeg2d(const OdGePoint2d& start, const OdGePoint2d& end)
      : OdGeCurve2dOf({OdGePoint3d(start), OdGePoint3d(end)}) {}
};

class OdGePolyline2d : public OdGeCurve2dOf<OdGePolyline2d, OdGePolyline3d, OdGe::kPolyline2d> {
 public:
  OdGePolyline2d() = default;
  explicit OdGePolyline2d(const OdGePoint2dArray& points);
  OdGePoint2dArray points() const;
};

// The angles of a clockwise arc grow clockwise.
class OdGeCircArc2d : public OdGeCurve2dOf<OdGeCircArc2d, OdGeCircArc3d, OdGe::kCircArc2d> {
 public:
  OdGeCircArc2d() = default;
  OdGeCircArc2d(const OdGePoint2d& center, double radius, double startAng = 0, double endAng = k2Pi,
                bool clockwise = false, const OdGeVector2d& refVec = {1, 0});
  OdGePoint2d center() const { return curve_.center().convert2d(); }
  double radius() const { return curve_.radius(); }
  double startAng() const { return curve_.startAng(); }
  double endAng() const { return curve_.endAng(); }
  OdGeVector2d refVec() const { return curve_.refVec().convert2d(); }
  bool isClockWise() const { return curve_.normal().z < 0; }
};

// Clockwise when the minor axis lies to the right of the major one.
class OdGeEllipArc2d : public OdGeCurve2dOf<OdGeEllipArc2d, OdGeEllipArc3d, OdGe::kEllipArc2d> {
 public:
  OdGeEllipArc2d() = default;
  OdGeEllipArc2d(const OdGePoint2d& center, const OdGeVector2d& majorAxis,
                 const OdGeVector2d& minorAxis, double majorRadius, double minorRadius,
                 double startAng = 0, double endAng = k2Pi);
  OdGePoint2d center() const { return curve_.center().convert2d(); }
  OdGeVector2d majorAxis() const { return curve_.majorAxis().convert2d(); }
  OdGeVector2d minorAxis() const { return curve_.minorAxis().convert2d(); }
  double majorRadius() const { return curve_.majorRadius(); }
  double minorRadius() const { return curve_.minorRadius(); }
  double startAng() const { return curve_.startAng(); }
  double endAng() const { return curve_.endAng(); }
  bool isClockWise() const { return curve_.normal().z < 0; }
};

class OdGeNurbCurve2d : public OdGeCurve2dOf<OdGeNurbCurve2d, OdGeNurbCurve3d, OdGe::kNurbCurve2d> {
 public:
  OdGeNurbCurve2d() = default;
  OdGeNurbCurve2d(int degree, const OdGeKnotVector& knots, const OdGePoint2dArray& controlPoints,
                  const OdGeDoubleArray& weights = {}, bool periodic = false);
  // The curve seen from above.
  explicit OdGeNurbCurve2d(const OdGeNurbCurve3d& curve);
  int degree() const { return curve_.degree(); }
  bool isRational() const { return curve_.isRational(); }
  bool isPeriodic() const { return curve_.isPeriodic(); }
  const OdGeKnotVector& knots() const { return curve_.knots(); }
  OdGePoint2dArray controlPoints() const;
  const OdGeDoubleArray& weights() const { return curve_.weights(); }
};

// The segment of a polyline that begins at a vertex: a line, or an arc whose sweep is four times
// the arc tangent of the bulge.
std::unique_ptr<OdGeCurve2d> odGeSegment(const OdGePoint2d& start, const OdGePoint2d& end,
                                         double bulge);
