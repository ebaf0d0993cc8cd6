/*
 * Files the lists of a B-spline's components, with one fields method for reading and writing
 * alike; poles and vertices are preceded by a count, while knots and weights take up the rest of
 * the record.
 */
#include "dgn/source/curves/OdDgBSplineData.h"

ODRX_DEFINE(OdDgBSplinePoles)
ODRX_DEFINE(OdDgBSplinePoles2d)
ODRX_DEFINE(OdDgBSplinePoles3d)
ODRX_DEFINE(OdDgBSplineKnots)
ODRX_DEFINE(OdDgBSplineWeights)
ODRX_DEFINE(OdDgBSplineBoundary)

void OdDgBSplinePoles::fields(OdDgFiler& f) {
  const bool is3d = getElementSubType();
  auto count = uint32_t(poles_.size());
  f.u32(count);
  f.u32(word_);
  f.list(poles_, count, is3d ? 24 : 16, [&](OdGePoint3d& p) {
    // In 2D only x and y are filed, and z is read back as 0.
    OdGePoint2d flat = p.convert2d();
    is3d ? f.point3d(p) : f.point2d(flat);
    if (!f.reading()) return;
    if (!is3d) p = OdGePoint3d(flat);
    p = {clampHugeCoordinate(p.x), clampHugeCoordinate(p.y), clampHugeCoordinate(p.z)};
  });
}

OdResult OdDgBSplinePoles::transformByOwn(const OdGeMatrix3d& m) {
  for (OdGePoint3d& p : poles_) {
    p = m * p;
    if (!getElementSubType()) p.z = 0;
  }
  return eOk;
}

// As many as there are up to the end of the fields.
static void numbers(OdDgFiler& f, OdGeDoubleArray& values) {
  // With 40 bytes left, 5 values are read.
  f.list(values, f.reading() ? f.left() / 8 : 0, 8, [&f](double& v) { f.real(v); });
}

void OdDgBSplineKnots::setUniformKnots(bool closed, bool withEnds, int poleCount, int order) {
  if (poleCount < (closed ? 2 : order)) throw OdError(eInvalidInput);
  const int spans = closed ? poleCount : poleCount - order + 1;
  const int ends = !closed && withEnds ? order : 0;
  OdGeDoubleArray knots;
  // Clamping repeats the end values: 6 poles of order 4 make 3 spans, and with ends 0 0 0 0 1/3
  // 2/3 1 1 1 1; without them, only 1/3 and 2/3.
  for (int i = 1 - ends; i < spans + ends; ++i)
    knots.append(double(std::clamp(i, 0, spans)) / spans);
  setKnots(knots);
}

void OdDgBSplineKnots::fields(OdDgFiler& f) { numbers(f, knots_); }

void OdDgBSplineWeights::fields(OdDgFiler& f) { numbers(f, weights_); }

void OdDgBSplineBoundary::fields(OdDgFiler& f) {
  auto count = uint32_t(vertices_.size());
  f.u32(number_);
  f.u32(count);
  f.list(vertices_, count, 16, [&f](OdGePoint2d& p) { f.real(p.x), f.real(p.y); });
}
