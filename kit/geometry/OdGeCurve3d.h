// Curves in space: what every curve answers, and the simple kinds. Parameters of arcs are radians.
#pragma once

#include <memory>

#include "kit/geometry/OdGeValues.h"

class OdGePlane;

namespace OdGe {
enum EntityId {
  kCircArc2d = 10,
  kCircArc3d = 11,
  kEllipArc2d = 16,
  kEllipArc3d = 17,
  kLineSeg2d = 22,
  kLineSeg3d = 23,
  kPolyline2d = 34,
  kNurbCurve2d = 36,
  kPolyline3d = 40,
  kNurbCurve3d = 42,
  kCompositeCurve3d = 47,
  kOffsetCurve3d = 48,
};
}

class OdGeCurve3d {
 public:
  virtual ~OdGeCurve3d() = default;
  virtual OdGe::EntityId type() const = 0;
  virtual std::unique_ptr<OdGeCurve3d> clone() const = 0;

  virtual OdGeInterval interval() const = 0;
  // Beyond the interval lines and arcs go on as they are, other curves straight along their end.
  virtual OdGePoint3d evalPoint(double param, OdGeVector3d* first = nullptr,
                                OdGeVector3d* second = nullptr) const = 0;
  virtual void transformBy(const OdGeMatrix3d& m) = 0;
  virtual void reverseParam() = 0;
  // Trims the curve, or extends it where it goes on by itself.
  virtual void setInterval(const OdGeInterval& interval) = 0;

  OdGePoint3d startPoint() const { return evalPoint(interval().lower); }
  OdGePoint3d endPoint() const { return evalPoint(interval().upper); }
  bool isClosed(double tol = kGeTol) const { return startPoint().isEqualTo(endPoint(), tol); }

  double length() const { return length(interval().lower, interval().upper); }
  virtual double length(double from, double to) const;  // never negative
  // The parameter at a length from a parameter; a negative length goes backwards.
  virtual double paramAtLength(double from, double length) const;
  // The parameter of the curve's point that is closest to a point, always within the interval.
  virtual double paramOf(const OdGePoint3d& p) const;
  double distanceTo(const OdGePoint3d& p) const { return evalPoint(paramOf(p)).distanceTo(p); }
  bool isOn(const OdGePoint3d& p, double tol = kGeTol) const { return distanceTo(p) <= tol; }

  // Appends points from one parameter to the other, both included, whose chords stay within the
  // deviation. A deviation of 0 or less asks for the default, a thousandth of the curve's size;
  // the number of points is bounded for any deviation.
  void samplePoints(double from, double to, double deviation, OdGePoint3dArray& points,
                    OdGeDoubleArray* params = nullptr) const;
  void samplePoints(double deviation, OdGePoint3dArray& points) const {
    samplePoints(interval().lower, interval().upper, deviation, points);
  }
  // Between the curve and the chord from end to start; from == to asks for the whole curve.
  // False when the curve is not planar.
  bool area(double from, double to, double& area) const;
  // Gives the plane through the curve, of a straight curve any one.
  virtual bool isPlanar(OdGePlane& plane, double tol = kGeTol) const;
  virtual OdGeExtents3d extents() const;

  // The inner parameters between which the curve is smooth.
  virtual void appendBreaks(OdGeDoubleArray& params) const {}

 protected:
  OdGeCurve3d() = default;
  OdGeCurve3d(const OdGeCurve3d&) = default;
  OdGeCurve3d& operator=(const OdGeCurve3d&) = default;
  // The smooth pieces between two parameters, in order: their borders.
  OdGeDoubleArray pieces(double from, double to) const;
};

using OdGeCurve3dPtr = std::shared_ptr<const OdGeCurve3d>;

// Parameters 0 at the start, 1 at the end.
class OdGeLineSeg3d : public OdGeCurve3d {
 public:
  OdGeLineSeg3d() = default;
  OdGeLineSeg3d(const OdGePoint3d& start, const OdGePoint3d& end)
      : start_(start), direction_(end - start) {}
  OdGeLineSeg3d(const OdGePoint3d& start, const OdGeVector3d& toEnd)
      : start_(start), direction_(toEnd) {}
  OdGeVector3d direction() const { return direction_; }  // as long as the segment

  OdGe::EntityId type() const override { return OdGe::kLineSeg3d; }
  std::unique_ptr<OdGeCurve3d> clone() const override {
    return std::make_unique<OdGeLineSeg3d>(*this);
  }
  OdGeInterval interval() const override { return {0, 1}; }
  OdGePoint3d evalPoint(double param, OdGeVector3d* first = nullptr,
                        OdGeVector3d* second = nullptr) const override;
  void transformBy(const OdGeMatrix3d& m) override;
  void reverseParam() override { *this = {start_ + direction_, -direction_}; }
  void setInterval(const OdGeInterval& i) override {
    *this = {evalPoint(i.lower), evalPoint(i.upper)};
  }
  double length(double from, double to) const override {
    return std::fabs(to - from) * direction_.length();
  }
  double paramAtLength(double from, double length) const override;
  double paramOf(const OdGePoint3d& p) const override;

 private:
  OdGePoint3d start_;
  OdGeVector3d direction_;
};

// Parameters count the vertices.
class OdGePolyline3d : public OdGeCurve3d {
 public:
  OdGePolyline3d() = default;
  explicit OdGePolyline3d(const OdGePoint3dArray& points) : points_(points) {}
  const OdGePoint3dArray& points() const { return points_; }
  // Either part can come out empty.
  void splitAt(double param, OdGePolyline3d& head, OdGePolyline3d& tail) const;

  OdGe::EntityId type() const override { return OdGe::kPolyline3d; }
  std::unique_ptr<OdGeCurve3d> clone() const override {
    return std::make_unique<OdGePolyline3d>(*this);
  }
  OdGeInterval interval() const override { return {0, std::max(0.0, points_.size() - 1.0)}; }
  OdGePoint3d evalPoint(double param, OdGeVector3d* first = nullptr,
                        OdGeVector3d* second = nullptr) const override;
  void transformBy(const OdGeMatrix3d& m) override;
  void reverseParam() override { std::reverse(points_.begin(), points_.end()); }
  void setInterval(const OdGeInterval& i) override;
  double length(double from, double to) const override;
  double paramAtLength(double from, double length) const override;
  double paramOf(const OdGePoint3d& p) const override;
  void appendBreaks(OdGeDoubleArray& params) const override;

 private:
  int segmentAt(double param) const;  // the outer ones go on for ever
  OdGePoint3dArray points_;
};

// center + majorRadius * cos(t) * majorAxis + minorRadius * sin(t) * minorAxis, with unit axes.
// Radii may be negative and the minor one the greater; after a transformation the axes may be
// skewed.
class OdGeEllipArc3d : public OdGeCurve3d {
 public:
  OdGeEllipArc3d() = default;
  // The end is raised by full turns until it is not below the start.
  OdGeEllipArc3d(const OdGePoint3d& center, const OdGeVector3d& majorAxis,
                 const OdGeVector3d& minorAxis, double majorRadius, double minorRadius,
                 double startAng = 0, double endAng = k2Pi);

  const OdGePoint3d& center() const { return center_; }
  const OdGeVector3d& majorAxis() const { return majorAxis_; }
  const OdGeVector3d& minorAxis() const { return minorAxis_; }
  double majorRadius() const { return majorRadius_; }
  double minorRadius() const { return minorRadius_; }
  double startAng() const { return range_.lower; }
  double endAng() const { return range_.upper; }
  OdGeVector3d normal() const;  // zero for an arc without area
  bool isCircular(double tol = kGeTol) const;
  bool isFull(double tol = kGeTol) const { return range_.length() >= k2Pi - tol; }
  // Turns skewed axes into the principal ones of the same curve and shifts the range to match.
  // False, and nothing changed: the curve has no area.
  [[nodiscard]] bool orthogonalizeAxes(double tol = kGeTol);

  OdGe::EntityId type() const override { return OdGe::kEllipArc3d; }
  std::unique_ptr<OdGeCurve3d> clone() const override {
    return std::make_unique<OdGeEllipArc3d>(*this);
  }
  OdGeInterval interval() const override { return range_; }
  OdGePoint3d evalPoint(double param, OdGeVector3d* first = nullptr,
                        OdGeVector3d* second = nullptr) const override;
  void transformBy(const OdGeMatrix3d& m) override;
  // Negates the major axis and turns the range (s, e) into (pi - e, pi - s).
  void reverseParam() override;
  void setInterval(const OdGeInterval& i) override { range_ = i; }
  double length(double from, double to) const override;
  double paramAtLength(double from, double length) const override;
  double paramOf(const OdGePoint3d& p) const override;
  bool isPlanar(OdGePlane& plane, double tol = kGeTol) const override;
  OdGeExtents3d extents() const override;
  void appendBreaks(OdGeDoubleArray& params) const override;

 protected:
  OdGePoint3d center_;
  OdGeVector3d majorAxis_{1, 0, 0}, minorAxis_{0, 1, 0};
  double majorRadius_ = 0, minorRadius_ = 0;
  OdGeInterval range_{0, k2Pi};
};

class OdGeCircArc3d : public OdGeEllipArc3d {
 public:
  OdGeCircArc3d() = default;
  OdGeCircArc3d(const OdGePoint3d& center, const OdGeVector3d& normal, const OdGeVector3d& refVec,
                double radius, double startAng = 0, double endAng = k2Pi)
      : OdGeEllipArc3d(center, refVec, normal.cross(refVec), radius, radius, startAng, endAng) {}
  // Through three points in their order, the first one at parameter 0. False: they lie on a line.
  bool set(const OdGePoint3d& start, const OdGePoint3d& middle, const OdGePoint3d& end);
  double radius() const { return majorRadius_; }
  const OdGeVector3d& refVec() const { return majorAxis_; }

  OdGe::EntityId type() const override { return OdGe::kCircArc3d; }
  std::unique_ptr<OdGeCurve3d> clone() const override {
    return std::make_unique<OdGeCircArc3d>(*this);
  }
  // Raises eInvalidInput where an ellipse would come out; transform an OdGeEllipArc3d then.
  void transformBy(const OdGeMatrix3d& m) override;
};
