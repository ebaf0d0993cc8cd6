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
  void setOrigin(const OdGePoint3d& origin);
  ODDG_VALUE(double, RotationAngle, orientation_.angle)                   // of the 2D form
  ODDG_VALUE(OdGeQuaternion, Rotation, orientation_.quaternion)           // of the 3D form
  OdGeMatrix3d getAxes() const { return orientation_.axes(is3dForm()); }  // of either
  void setAxes(const OdGeMatrix3d& axes);
  OdGeVector3d getNormal() const { return getAxes().axis(2); }

  // In the direction in which the element runs.
  virtual OdGeEllipArc3d getEllipArc() const = 0;
  OdGeCurve3dPtr getGeCurve() const override;
  OdResult setFromGeCurve(const OdGeCurve3d& curve) override;
  void setEllipArc(const OdGeEllipArc3d& arc);
  OdResult getStartPoint(OdGePoint3d& point) const override;
  OdResult getEndPoint(OdGePoint3d& point) const override;
  bool getStrokePoints(OdGePoint3dArray& points, double deviation) const override;
  // A curve that is seen from its edge becomes a line.
  OdDgElementPtr convertTo(bool is3d) const override;

 protected:
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  void scaleOwn(double factor) override;
  bool getElementNormal(OdGeVector3d& normal) const override;
  bool paramIsLength() const override { return false; }
  // Told where along the axes a new curve begins and how far it runs.
  virtual void setRange(double start, double sweep) {}

  double primary_ = 0, secondary_ = 0;

 private:
  OdDgElementPtr edge(const OdGeEllipArc3d& flat) const;
  OdDgOrientation orientation_;
  OdGePoint3d origin_;
};

class OdDgEllipse : public OdDgEllipticCurve {
  ODRX_DECLARE(OdDgEllipse, OdDgEllipticCurve)
  bool isClosed() const override { return true; }
  OdGeEllipArc3d getEllipArc() const override;
  OdResult setFromGeCurve(const OdGeCurve3d& curve) override;  // eWrongObjectType for an open one
  void reverse() override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
};
ODDG_2D_AND_3D(OdDgEllipse, OdDgType::kEllipse)

// Runs clockwise for a negative sweep. Its parameters are the angles.
class OdDgArc : public OdDgEllipticCurve {
  ODRX_DECLARE(OdDgArc, OdDgEllipticCurve)
  ODDG_VALUE(double, StartAngle, start_)
  ODDG_VALUE(double, SweepAngle, sweep_)
  OdGeEllipArc3d getEllipArc() const override;
  void reverse() override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;

 protected:
  void fields(OdDgFiler& f) override;
  void setRange(double start, double sweep) override { start_ = start, sweep_ = sweep; }
  double toGeParam(const OdGeCurve3d&, double param) const override {
    return sweep_ < 0 ? kPi - param : param;
  }
  double fromGeParam(const OdGeCurve3d& curve, double param) const override {
    return toGeParam(curve, param);
  }

 private:
  double start_ = 0, sweep_ = 0;
};
ODDG_2D_AND_3D(OdDgArc, OdDgType::kArc)
