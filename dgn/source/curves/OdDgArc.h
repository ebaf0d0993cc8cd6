// Ellipses and their arcs.
#pragma once

#include "dgn/source/curves/OdDgCurveElement.h"

// The point at an angle t is origin + primaryAxis * cos(t) * x + secondaryAxis * sin(t) * y, where
// x and y are the axes of the rotation. The primary axis need not be the longer one, and may be
// negative.
class OdDgEllipticCurve : public OdDgCurveElement {
  ODRX_DECLARE(OdDgEllipticCurve, OdDgCurveElement)
  ODDG_VALUE(double, PrimaryAxis, primary_)
  ODDG_VALUE(double, SecondaryAxis, secondary_)
  OdGePoint3d getOrigin() const { return origin_; }
  std::optional<OdGePoint3d> referencePoint() const override { return getOrigin(); }
  void setOrigin(const OdGePoint3d& origin);
  // In both forms; the 2D one is only turned about Z.
  double getRotationAngle() const { return orientation_.getAngle(is3dForm()); }
  void setRotationAngle(double angle);
  OdGeQuaternion getRotation() const { return orientation_.getQuaternion(is3dForm()); }
  void setRotation(const OdGeQuaternion& rotation);
  OdGeMatrix3d getAxes() const { return orientation_.axes(is3dForm()); }
  void setAxes(const OdGeMatrix3d& axes);
  OdGeVector3d getNormal() const { return getAxes().axis(2); }

  // In the direction in which the element runs.
  virtual OdGeEllipArc3d getEllipArc() const = 0;
  OdResult setFromGeCurve(const OdGeCurve3d& curve, double tolerance = 0) override;
  void setEllipArc(const OdGeEllipArc3d& arc);
  OdResult getStartPoint(OdGePoint3d& point) const override;
  OdResult getEndPoint(OdGePoint3d& point) const override;
  bool getStrokePoints(OdGePoint3dArray& points, double deviation) const override;
  // A curve that is seen from its edge becomes a line.
  OdDgElementPtr convertTo(bool is3d) const override;

 protected:
  OdResult makeGeCurve(OdGeCurve3dPtr& curve, double tolerance) const override;
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  void scaleOwn(double factor) override;
  bool getElementNormal(OdGeVector3d& normal) const override;
  // Told where along the axes a new curve begins and how far it runs.
  virtual void setRange(double start, double sweep) {}

  double primary_ = 0, secondary_ = 0;

 private:
  OdDgElementPtr edge(const OdGeEllipArc3d& flat) const;
  OdDgOrientation orientation_;
  OdGePoint3d origin_;
};

// Its parameters are the angles from 0 to 2 pi, and go round again beyond them.
class OdDgEllipse : public OdDgEllipticCurve {
  ODRX_DECLARE(OdDgEllipse, OdDgEllipticCurve)
  bool isClosed() const override { return true; }
  OdGeEllipArc3d getEllipArc() const override;
  OdResult setFromGeCurve(const OdGeCurve3d& curve,
                          double tolerance = 0) override;  // eWrongObjectType for an open one
  void reverse() override;
  OdResult getStartParam(double& param) const override;
  OdResult getEndParam(double& param) const override;
  OdResult getParamAtPoint(const OdGePoint3d& point, double& param) const override;  // the nearest
  OdResult getDistAtParam(double param, double& distance) const override;
  OdResult getParamAtDist(double distance, double& param) const override;
  OdResult evaluate(double param, Wanted wanted, Place& place) const override;
  OdResult getArea(double& area) const override;
  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
};
ODDG_2D_AND_3D(OdDgEllipse, OdDgType::kEllipse)

// Runs clockwise for a negative sweep. Its parameters are the angles; beyond them is the rest of
// the ellipse.
class OdDgArc : public OdDgEllipticCurve {
  ODRX_DECLARE(OdDgArc, OdDgEllipticCurve)
  ODDG_VALUE(double, StartAngle, start_)
  ODDG_VALUE(double, SweepAngle, sweep_)
  OdGeEllipArc3d getEllipArc() const override;
  void reverse() override;
  OdResult getStartParam(double& param) const override;
  OdResult getEndParam(double& param) const override;
  OdResult getParamAtPoint(const OdGePoint3d& point, double& param) const override;
  OdResult getDistAtParam(double param, double& distance) const override;
  OdResult getParamAtDist(double distance, double& param) const override;
  OdResult evaluate(double param, Wanted wanted, Place& place) const override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;

 protected:
  void fields(OdDgFiler& f) override;
  void setRange(double start, double sweep) override;

 private:
  // Between an angle and the parameter of getEllipArc.
  double toCurveParameter(double angle) const;
  double fromCurveParameter(double param) const;

  double start_ = 0, sweep_ = 0;
};
ODDG_2D_AND_3D(OdDgArc, OdDgType::kArc)
