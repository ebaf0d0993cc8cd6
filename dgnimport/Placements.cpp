/*
 * Reads from the first axis of a cell's transformation how far it is turned, and squares up
 * matrices in place, keeping their origins.
 */
#include "dgnimport/Placements.h"

#include <cmath>

namespace TD_DGN_IMPORT {

double getFrame2dRotation(const OdDgCellHeader& frame) {
  const OdGeVector3d x = frame.getTransformation().axis(0);
  return std::atan2(x.y, x.x);
}

double getFrame3dRotation(const OdDgCellHeader& frame) {
  const OdGeVector3d x = frame.getTransformation().axis(0);
  return std::hypot(x.x, x.y) > kGeTol ? getFrame2dRotation(frame) : 0;
}

void orthogonalizeTransform(OdGeMatrix3d& m, bool uniform) {
  double lengths[3];
  for (int i = 0; i < 3; ++i) lengths[i] = m.axis(uniform ? 0 : i).length();
  OdGeVector3d x = m.axis(0), y = m.axis(1);
  // A matrix with a zero X or Y axis, or with both on one line, spans no system and stays as it
  // is.
  if (!x.normalizeSafe() || !y.normalizeSafe()) return;
  OdGeVector3d z = x.cross(y);
  if (!z.normalizeSafe()) return;
  // X keeps its direction; Y turns within the plane of both.
  y = z.cross(x);
  if (m.det() < 0) z = -z;  // a mirrored one stays so
  m = OdGeMatrix3d::coordSystem(m.origin(), x * lengths[0], y * lengths[1], z * lengths[2]);
}

}  // namespace TD_DGN_IMPORT
