/*
 * Keeps an ellipse or an arc of one as centre, normal, major axis, ratio and two parameter angles;
 * the minor axis is worked out from these when needed. fields() carries them to and from files,
 * and transformBy() finds new axes for the mapped shape. As the angles count from the major axis,
 * whatever turns that axis must shift both angles too.
 */
#include "kit/database/OdDbEllipse.h"

#include "kit/database/OdDbFields.h"
#include "kit/database/OdDbOwnPlane.h"

ODRX_DEFINE(OdDbEllipse)

void OdDbEllipse::set(const OdGePoint3d& center, const OdGeVector3d& normal,
                      const OdGeVector3d& majorAxis, double radiusRatio, double startAngle,
                      double endAngle) {
  if (majorAxis.isZeroLength()) throw OdError(eDegenerateGeometry);
  normal_ = normal.normal();
  center_ = center;
  major_ = majorAxis;
  ratio_ = radiusRatio;
  start_ = startAngle;
  end_ = endAngle;
}

// Other programs refuse an ellipse whose first axis is the shorter one.
void OdDbEllipse::swapAxes() {
  // Must come before the ratio is inverted, since minorAxis() uses it: length 2 with ratio 3
  // becomes length 6 with ratio 1/3.
  major_ = minorAxis();
  ratio_ = 1 / ratio_;
  start_ -= kPi / 2;
  end_ -= kPi / 2;
}

void OdDbEllipse::fields(OdDbFields& f) {
  if (!f.reading() && ratio_ > 1) {
    // Swaps a copy, so that writing leaves this entity as it is; its ratio is below 1, which ends
    // the recursion.
    OdDbEllipse swapped(*this);
    swapped.swapAxes();
    return swapped.fields(f);
  }
  f.subclass("AcDbEllipse");
  f.point(10, center_);
  f.vector(11, major_);
  if (f.dxf())
    f.normal(normal_);
  else
    f.vector(210, normal_);
  f.real(40, ratio_);
  f.real(41, start_);
  f.real(42, end_);
  if (!f.dxf() || !f.reading()) return;
  if (major_.isZeroLength()) throw OdError(eDegenerateGeometry);
  // A whole turn is often rounded up, which would leave next to nothing.
  if (end_ - start_ > k2Pi || end_ == start_) end_ = start_ + k2Pi;
}

std::unique_ptr<OdGeCurve3d> OdDbEllipse::getGeCurve() const {
  const double length = major_.length();
  if (length == 0) throw OdError(eDegenerateGeometry);
  const OdGeVector3d axis = major_ / length;
  return std::make_unique<OdGeEllipArc3d>(center_, axis, normal_.cross(axis), length,
                                          length * ratio_, start_, odWithinOneTurn(start_, end_));
}

OdResult OdDbEllipse::transformBy(const OdGeMatrix3d& m) {
  const OdGeVector3d a = m * major_, b = m * minorAxis();
  OdGeVector3d normal = a.cross(b);
  // Nothing is assigned before this test, so a flattening matrix leaves the entity unchanged.
  if (!normal.normalizeSafe(1e-100)) return eDegenerateGeometry;
  // a and b are conjugate half-diameters of the new ellipse; its axes lie a parameter shift away.
  const double shift = std::atan2(2 * a.dot(b), a.lengthSqrd() - b.lengthSqrd()) / 2;
  // atan2 picks the longer axis as major. With a = (1, 0) and b = (1, 1) the shift is about 1.017,
  // the lengths 1.618 and 0.618.
  OdGeVector3d major = a * std::cos(shift) + b * std::sin(shift),
               minor = b * std::cos(shift) - a * std::sin(shift);
  center_ = m * center_;
  normal_ = normal;
  major_ = major;
  ratio_ = minor.length() / major.length();
  start_ -= shift;
  end_ -= shift;
  return eOk;
}
