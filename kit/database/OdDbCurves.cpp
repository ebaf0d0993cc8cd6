/*
 * Stores, measures and transforms lines, rays, points, circles and arcs. A class has one fields()
 * routine for reading and writing alike, so the order of its calls is the order of the data. The
 * shared extents and the fallback for transformed copies go through getGeCurve(), which gives the
 * shape in world coordinates. OdDbOwnPlane works out new normals and thicknesses; circles and
 * arcs, whose centre is kept relative to the normal, share turn() for this.
 */
#include "kit/database/OdDbCurves.h"

#include "kit/database/OdDbFields.h"
#include "kit/database/OdDbOwnPlane.h"

ODRX_DEFINE(OdDbCurve)
ODRX_DEFINE(OdDbLine)
ODRX_DEFINE(OdDbUnboundedLine)
ODRX_DEFINE(OdDbRay)
ODRX_DEFINE(OdDbXline)
ODRX_DEFINE(OdDbPoint)
ODRX_DEFINE(OdDbCircle)
ODRX_DEFINE(OdDbArc)

OdResult OdDbCurve::getGeomExtents(OdGeExtents3d& e) const {
  try {
    const std::unique_ptr<OdGeCurve3d> curve = getGeCurve();
    if (!curve) return eInvalidExtents;
    e = curve->extents();
    return eOk;
  } catch (const OdError& error) {
    return error.code();
  }
}

// Tries the ordinary copy first. Where that yields none, the shape itself is transformed and an
// entity is made for whatever it has become, so the result may be of another class. A circle
// stretched along one axis, which turn() refuses, is such a case.
OdDbEntityPtr OdDbCurve::getTransformedCopy(const OdGeMatrix3d& m) const {
  if (OdDbEntityPtr copy = OdDbEntity::getTransformedCopy(m)) return copy;
  std::unique_ptr<OdGeCurve3d> curve = getGeCurve();
  if (!curve) return nullptr;
  if (curve->type() == OdGe::kCircArc3d)  // as an ellipse it can take any shape
    curve = std::make_unique<OdGeEllipArc3d>(static_cast<const OdGeEllipArc3d&>(*curve));
  curve->transformBy(m);
  const OdDbEntityPtr other = odDbCurveOf(*curve);
  if (other) other->setPropertiesFrom(this);
  return other;
}

void OdDbLine::fields(OdDbFields& f) {
  f.subclass("AcDbLine");
  // Flat lines leave out both z values. The start has to come before the end, since each end
  // coordinate takes the start's as its default. When reading, flag() replaces the computed value
  // of flat before it is tested.
  if (f.dwg() && f.since(OdDb::kR2000)) {
    bool flat = start_.z == 0 && end_.z == 0;
    f.flag(0, flat);
    f.rawReal(10, start_.x);
    f.realDefault(11, end_.x, start_.x);
    f.rawReal(20, start_.y);
    f.realDefault(21, end_.y, start_.y);
    if (!flat) {
      f.rawReal(30, start_.z);
      f.realDefault(31, end_.z, start_.z);
    }
  } else {
    f.point(10, start_);
    f.point(11, end_);
  }
  f.thickness(thickness_);
  f.normal(normal_);
}

std::unique_ptr<OdGeCurve3d> OdDbLine::getGeCurve() const {
  return std::make_unique<OdGeLineSeg3d>(start_, end_);
}

// Spans the line and its copy at the far side of the thickness: (0,0,0) to (4,0,0) with normal z
// and thickness 3 gives a box up to (4,0,3).
OdResult OdDbLine::getGeomExtents(OdGeExtents3d& e) const {
  e = {};
  for (const OdGePoint3d& p : {start_, end_}) {
    e.addPoint(p);
    e.addPoint(p + normal_ * thickness_);
  }
  return eOk;
}

OdResult OdDbLine::transformBy(const OdGeMatrix3d& m) {
  start_ = m * start_;
  end_ = m * end_;
  if (OdDbOwnPlane plane; plane.set(normal_, m)) {
    normal_ = plane.normal;
    thickness_ *= plane.thickness;
  }
  return eOk;
}

OdResult OdDbUnboundedLine::transformBy(const OdGeMatrix3d& m) {
  OdGeVector3d turned = m * direction_;
  // Checked before anything is assigned, so a matrix that flattens the direction to nothing leaves
  // the line as it was.
  if (!turned.normalizeSafe()) return eDegenerateGeometry;
  direction_ = turned;
  base_ = m * base_;
  return eOk;
}

void OdDbRay::fields(OdDbFields& f) {
  f.subclass("AcDbRay");
  f.point(10, base_);
  f.vector(11, direction_);
}

void OdDbXline::fields(OdDbFields& f) {
  f.subclass("AcDbXline");
  f.point(10, base_);
  f.vector(11, direction_);
}

void OdDbPoint::fields(OdDbFields& f) {
  f.subclass("AcDbPoint");
  f.point(10, position_);
  f.thickness(thickness_);
  f.normal(normal_);
  f.angle(50, ecsRotation_, 0);
}

OdResult OdDbPoint::getGeomExtents(OdGeExtents3d& e) const {
  e = {position_, position_};
  e.addPoint(position_ + normal_ * thickness_);
  return eOk;
}

OdResult OdDbPoint::transformBy(const OdGeMatrix3d& m) {
  position_ = m * position_;
  if (OdDbOwnPlane plane; plane.set(normal_, m)) {
    normal_ = plane.normal;
    thickness_ *= plane.thickness;
  }
  return eOk;
}

void OdDbCircle::setNormal(const OdGeVector3d& n) {
  // center_ is relative to normal_, so the world position must be taken with the old normal and
  // put back with the new one.
  const OdGePoint3d world = center();
  normal_ = n.normal();
  setCenter(world);
}

void OdDbCircle::fields(OdDbFields& f) {
  f.subclass("AcDbCircle");
  f.point(10, center_);
  f.real(40, radius_);
  if (f.dxf() && f.reading()) radius_ = std::fabs(radius_);
  f.thickness(thickness_);
  f.normal(normal_);
}

OdResult OdDbCircle::getGeomExtents(OdGeExtents3d& e) const {
  // How far a circle reaches along an axis: the radius times the sine of the axis' angle to the
  // normal.
  const OdGePoint3d c = center();
  // With radius 5 and normal (0.6, 0, 0.8) the reach is (4, 5, 3). max() keeps a rounding error in
  // the normal from putting a negative number under the root.
  const OdGeVector3d reach{radius_ * std::sqrt(std::max(0.0, 1 - normal_.x * normal_.x)),
                           radius_ * std::sqrt(std::max(0.0, 1 - normal_.y * normal_.y)),
                           radius_ * std::sqrt(std::max(0.0, 1 - normal_.z * normal_.z))};
  e = {c - reach, c + reach};
  e.addExt({c - reach + normal_ * thickness_, c + reach + normal_ * thickness_});
  return eOk;
}

// Both refusals come before the first change, so a failed turn leaves the circle as it was. The
// caller gets the plane back because an arc needs it for its angles.
OdResult OdDbCircle::turn(const OdGeMatrix3d& m, OdDbOwnPlane& plane) {
  if (!plane.set(normal_, m)) return eDegenerateGeometry;
  if (!plane.isUniform()) return eNotApplicable;  // it would become an ellipse
  center_ = plane.toOwn * center_;
  radius_ *= plane.scale;
  thickness_ *= plane.thickness;
  normal_ = plane.normal;
  return eOk;
}

OdResult OdDbCircle::transformBy(const OdGeMatrix3d& m) {
  OdDbOwnPlane plane;
  return turn(m, plane);
}

std::unique_ptr<OdGeCurve3d> OdDbCircle::getGeCurve() const {
  return std::make_unique<OdGeCircArc3d>(center(), normal_, normal_.perpVector(), radius_);
}

void OdDbArc::fields(OdDbFields& f) {
  OdDbCircle::fields(f);
  f.subclass("AcDbArc");
  f.angle(50, startAngle_);
  f.angle(51, endAngle_);
}

OdResult OdDbArc::transformBy(const OdGeMatrix3d& m) {
  OdDbOwnPlane plane;
  const OdResult result = turn(m, plane);
  if (result != eOk) return result;
  startAngle_ = plane.turned(startAngle_);
  endAngle_ = plane.turned(endAngle_);
  return eOk;
}

std::unique_ptr<OdGeCurve3d> OdDbArc::getGeCurve() const {
  return std::make_unique<OdGeCircArc3d>(center(), normal(), normal().perpVector(), radius(),
                                         startAngle_, odWithinOneTurn(startAngle_, endAngle_));
}
