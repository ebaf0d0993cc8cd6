// Entities of one simple curve or a point. Points are world coordinates; angles are measured in the
// plane that the normal gives.
#pragma once

#include "kit/database/OdDbEntity.h"
#include "kit/geometry/OdGeCurve3d.h"

struct OdDbOwnPlane;

// Test for "something with a start and an end".
class OdDbCurve : public OdDbEntity {
  ODRX_DECLARE(OdDbCurve, OdDbEntity)
  // Its shape in the world, without widths and thickness; null for a curve without end or without
  // points. Raises eGeneralModelingFailure for data that are no curve.
  virtual std::unique_ptr<OdGeCurve3d> getGeCurve() const { return nullptr; }

  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdDbEntityPtr getTransformedCopy(const OdGeMatrix3d& m) const override;
};

// A free-standing entity of that shape; null where no entity has it.
OdDbEntityPtr odDbCurveOf(const OdGeCurve3d& curve);

class OdDbLine : public OdDbCurve {
  ODDB_DECLARE(OdDbLine, OdDbCurve)
  const OdGePoint3d& startPoint() const { return start_; }
  void setStartPoint(const OdGePoint3d& p) { start_ = p; }
  const OdGePoint3d& endPoint() const { return end_; }
  void setEndPoint(const OdGePoint3d& p) { end_ = p; }
  double thickness() const { return thickness_; }
  void setThickness(double t) { thickness_ = t; }
  OdGeVector3d normal() const override { return normal_; }
  void setNormal(const OdGeVector3d& n) { normal_ = n.normal(); }

  void fields(OdDbFields& f) override;
  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;

 private:
  OdGePoint3d start_, end_;
  OdGeVector3d normal_{0, 0, 1};
  double thickness_ = 0;
};

// What the two lines without end share.
class OdDbUnboundedLine : public OdDbCurve {
  ODRX_DECLARE(OdDbUnboundedLine, OdDbCurve)
  const OdGePoint3d& basePoint() const { return base_; }
  void setBasePoint(const OdGePoint3d& p) { base_ = p; }
  const OdGeVector3d& unitDir() const { return direction_; }
  void setUnitDir(const OdGeVector3d& d) { direction_ = d.normal(); }
  OdResult transformBy(const OdGeMatrix3d& m) override;

 protected:
  OdGePoint3d base_;
  OdGeVector3d direction_{1, 0, 0};
};

class OdDbRay : public OdDbUnboundedLine {
  ODDB_DECLARE(OdDbRay, OdDbUnboundedLine)
  void fields(OdDbFields& f) override;
};

class OdDbXline : public OdDbUnboundedLine {
  ODDB_DECLARE(OdDbXline, OdDbUnboundedLine)
  void fields(OdDbFields& f) override;
};

class OdDbPoint : public OdDbEntity {
  ODDB_DECLARE(OdDbPoint, OdDbEntity)
  const OdGePoint3d& position() const { return position_; }
  void setPosition(const OdGePoint3d& p) { position_ = p; }
  double thickness() const { return thickness_; }
  void setThickness(double t) { thickness_ = t; }
  OdGeVector3d normal() const override { return normal_; }
  void setNormal(const OdGeVector3d& n) { normal_ = n.normal(); }

  void fields(OdDbFields& f) override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;

 private:
  OdGePoint3d position_;
  OdGeVector3d normal_{0, 0, 1};
  double thickness_ = 0, ecsRotation_ = 0;
};

class OdDbCircle : public OdDbCurve {
  ODDB_DECLARE(OdDbCircle, OdDbCurve)
  OdGePoint3d center() const { return OdGeMatrix3d::planeToWorld(normal_) * center_; }
  void setCenter(const OdGePoint3d& p) { center_ = OdGeMatrix3d::worldToPlane(normal_) * p; }
  double radius() const { return radius_; }
  void setRadius(double r) { radius_ = r; }
  double thickness() const { return thickness_; }
  void setThickness(double t) { thickness_ = t; }
  OdGeVector3d normal() const override { return normal_; }
  void setNormal(const OdGeVector3d& n);  // the centre stays where it is in the world

  void fields(OdDbFields& f) override;
  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;

 protected:
  OdResult turn(const OdGeMatrix3d& m, OdDbOwnPlane& plane);

 private:
  OdGePoint3d center_;  // in the circle's own coordinate system, as files have it
  OdGeVector3d normal_{0, 0, 1};
  double radius_ = 0, thickness_ = 0;
};

class OdDbArc : public OdDbCircle {
  ODDB_DECLARE(OdDbArc, OdDbCircle)
  double startAngle() const { return startAngle_; }
  void setStartAngle(double a) { startAngle_ = a; }
  double endAngle() const { return endAngle_; }
  void setEndAngle(double a) { endAngle_ = a; }

  void fields(OdDbFields& f) override;
  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override { return OdDbCurve::getGeomExtents(e); }
  OdResult transformBy(const OdGeMatrix3d& m) override;

 private:
  double startAngle_ = 0, endAngle_ = 0;
};
