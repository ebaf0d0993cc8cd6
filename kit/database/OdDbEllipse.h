// An ellipse or a part of one.
#pragma once

#include "kit/database/OdDbCurves.h"

class OdDbEllipse : public OdDbCurve {
  ODDB_DECLARE(OdDbEllipse, OdDbCurve)
  // The major axis leads from the centre to the curve. Angles are parameters: 0 on the major axis,
  // a quarter turn on the minor one. A ratio above 1 makes the "minor" axis the longer one.
  void set(const OdGePoint3d& center, const OdGeVector3d& normal, const OdGeVector3d& majorAxis,
           double radiusRatio, double startAngle = 0, double endAngle = k2Pi);
  const OdGePoint3d& center() const { return center_; }
  void setCenter(const OdGePoint3d& p) { center_ = p; }
  const OdGeVector3d& majorAxis() const { return major_; }
  OdGeVector3d minorAxis() const { return normal_.cross(major_) * ratio_; }
  double radiusRatio() const { return ratio_; }
  double startAngle() const { return start_; }
  void setStartAngle(double a) { start_ = a; }
  double endAngle() const { return end_; }
  void setEndAngle(double a) { end_ = a; }
  OdGeVector3d normal() const override { return normal_; }
  OdGePoint3d pointAt(double angle) const {
    return center_ + major_ * std::cos(angle) + minorAxis() * std::sin(angle);
  }

  void fields(OdDbFields& f) override;
  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;

 private:
  void swapAxes();

  OdGePoint3d center_;
  OdGeVector3d normal_{0, 0, 1}, major_{1, 0, 0};
  double ratio_ = 1, start_ = 0, end_ = k2Pi;
};
