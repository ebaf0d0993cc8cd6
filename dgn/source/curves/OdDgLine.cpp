/*
 * Keeps a straight segment as two points and answers the curve queries from them. What comes in
 * from outside goes through inOwnForm, and each setter calls prepareWrite before it changes a
 * point. A segment without length is allowed: its end points and stroke points are still given,
 * getCurvePoints shrinks to a single point, and makeGeCurve answers eDegenerateGeometry.
 */
#include "dgn/source/curves/OdDgLine.h"

#include "dgn/source/elements/linkages/OdDgInfiniteLineLinkage.h"

ODDG_DEFINE_2D_AND_3D(OdDgLine)

void OdDgLine::fields(OdDgFiler& f) {
  point(f, start_);
  point(f, end_);
}

OdResult OdDgLine::transformByOwn(const OdGeMatrix3d& m) {
  start_ = inOwnForm(m * start_);
  end_ = inOwnForm(m * end_);
  return eOk;
}

void OdDgLine::setStartPoint(const OdGePoint3d& p) {
  prepareWrite();
  start_ = inOwnForm(p);
}

void OdDgLine::setEndPoint(const OdGePoint3d& p) {
  prepareWrite();
  end_ = inOwnForm(p);
}

OdResult OdDgLine::getStartPoint(OdGePoint3d& point) const {
  point = start_;
  return eOk;
}

OdResult OdDgLine::getEndPoint(OdGePoint3d& point) const {
  point = end_;
  return eOk;
}

void OdDgLine::reverse() {
  prepareWrite();
  std::swap(start_, end_);
}

OdGePoint3dArray OdDgLine::getCurvePoints() const {
  if (start_.isEqualTo(end_)) return {start_};
  return {start_, end_};
}

// Without length it has no points to tell, but derivatives.
OdResult OdDgLine::evaluate(double param, Wanted wanted, Place& place) const {
  // The base class fills the place. Its status counts for the point only; for derivatives it is
  // dropped.
  const OdResult status = OdDgStraightCurve::evaluate(param, wanted, place);
  return wanted == kPoint ? status : eOk;
}

OdResult OdDgLine::makeGeCurve(OdGeCurve3dPtr& curve, double) const {
  if (start_.isEqualTo(end_)) return eDegenerateGeometry;
  curve = std::make_shared<OdGeLineSeg3d>(start_, end_);
  return eOk;
}

OdResult OdDgLine::setFromGeCurve(const OdGeCurve3d& curve, double) {
  prepareWrite();
  if (curve.type() != OdGe::kLineSeg3d) return eWrongObjectType;
  start_ = inOwnForm(curve.startPoint());
  end_ = inOwnForm(curve.endPoint());
  return eOk;
}

OdResult OdDgLine::getParamAtPoint(const OdGePoint3d& point, double& param) const {
  const OdGeVector3d along = end_ - start_;
  const double length = along.length();
  // Dividing by the length below needs this check; the parameter is still set, to 0.
  if (length <= kGeTol) {
    param = 0;
    return eDegenerateGeometry;
  }
  if (is3dForm()) {
    // Searched in a local variable, so that the caller's parameter stays as it was when the point
    // isn't on the line.
    double found = 0;
    const OdResult status = OdDgStraightCurve::getParamAtPoint(point, found);
    if (status == eOk) param = found;
    return status;
  }
  // The foot of the point on the line, as a distance from the start. From (0,0) to (10,0), the
  // point (4,3) gives 4, however far beside the line it is. The point (12,0) gives 12 together
  // with eInvalidInput: the parameter is set in both cases.
  param = (point - start_).dot(along) / length;
  return param < -toleranceAt(point) || param > length + toleranceAt(point) ? eInvalidInput : eOk;
}

bool OdDgLine::getStrokePoints(OdGePoint3dArray& points, double) const {
  points.append(start_);
  points.append(end_);
  return true;
}

bool OdDgLine::worldDrawOwn(OdGiWorldDraw& draw) const {
  const OdGePoint3d points[] = {start_, end_};
  // Extruded across the line, upwards as far as it can.
  OdGeVector3d normal = OdGeVector3d::kXAxis, along = end_ - start_;
  // Takes from the Z axis its part along the line, which leaves the steepest direction square to
  // it. For along = (0.6, 0, 0.8) that is (-0.48, 0, 0.36), or (-0.8, 0, 0.6) at unit length. A
  // vertical line or one without length would leave nothing to normalize and keeps the X axis.
  if (along.normalizeSafe() && !along.isParallelTo(OdGeVector3d::kZAxis))
    normal = (OdGeVector3d::kZAxis - along * along.z).normal();
  const bool thick = is3dForm() && std::fabs(getThickness()) > kGeTol;
  draw.geometry().polyline(2, points, thick ? &normal : nullptr);
  return true;
}

OdResult OdDgLine::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  extents = {};
  // The status is eOk here too, so callers have to look at the extents themselves to notice that
  // they are empty.
  if (findLinkage<OdDgInfiniteLineLinkage>()) return eOk;
  extents.addPoint(start_);
  extents.addPoint(end_);
  return eOk;
}
