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

void OdDgOrientation::fields(OdDgFiler& f, bool is3d) {
  OdDgOrientation other;
  const bool converts = !f.reading() && f.filerKind() == (is3d ? f.k3dTo2d : f.k2dTo3d);
  if (converts) other.setAxes(axes(is3d), !is3d);
  if (is3d == converts)
    f.real(converts ? other.angle : angle);
  else
    f.quaternion(converts ? other.quaternion : quaternion);
}
