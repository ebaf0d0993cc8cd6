/*
 * Changes between angle and quaternion go through an axes matrix. The way to an angle takes only
 * the direction of the turned X axis as seen in the XY plane, so a tilt is lost there.
 */
#include "dgn/source/elements/OdDgTwoForms.h"

static double angleOf(const OdGeMatrix3d& axes) { return std::atan2(axes(1, 0), axes(0, 0)); }

OdGeMatrix3d OdDgOrientation::axes(bool is3d) const {
  return is3d ? quaternionToMatrix3d(quaternion)
              : OdGeMatrix3d::rotation(angle, OdGeVector3d::kZAxis);
}

void OdDgOrientation::setAxes(const OdGeMatrix3d& axes, bool is3d) {
  if (is3d)
    quaternion = matrixToQuaternion(axes);
  else
    angle = angleOf(axes);
}

double OdDgOrientation::getAngle(bool is3d) const { return is3d ? angleOf(axes(true)) : angle; }

// In 3D the new quaternion is a pure turn about Z; a former tilt is gone.
void OdDgOrientation::setAngle(double value, bool is3d) {
  angle = value;
  if (is3d) setAxes(axes(false), true);
}

OdGeQuaternion OdDgOrientation::getQuaternion(bool is3d) const {
  return is3d ? quaternion : matrixToQuaternion(axes(false));
}

void OdDgOrientation::setQuaternion(const OdGeQuaternion& value, bool is3d) {
  quaternion = value;
  if (!is3d) setAxes(axes(true), false);
}

void OdDgOrientation::fields(OdDgFiler& f, bool is3d) {
  const bool stores3d = f.holds3d(is3d);
  // Works on a copy, so that writing in the other form leaves the element as it is.
  OdDgOrientation stored = *this;
  if (stores3d != is3d) stored.setAxes(axes(is3d), stores3d);
  if (stores3d)
    f.quaternion(stored.quaternion);
  else
    f.real(stored.angle);
  if (f.reading()) *this = stored;
}
