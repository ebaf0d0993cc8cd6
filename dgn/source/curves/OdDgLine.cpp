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

OdGeCurve3dPtr OdDgLine::getGeCurve() const {
  return start_.isEqualTo(end_) ? nullptr : std::make_shared<OdGeLineSeg3d>(start_, end_);
}

OdResult OdDgLine::setFromGeCurve(const OdGeCurve3d& curve) {
  prepareWrite();
  if (curve.type() != OdGe::kLineSeg3d) return eWrongObjectType;
  start_ = inOwnForm(curve.startPoint());
  end_ = inOwnForm(curve.endPoint());
  return eOk;
}

OdResult OdDgLine::getParamAtPoint(const OdGePoint3d& point, double& param) const {
  const OdGeVector3d along = end_ - start_;
  const double length = along.length();
  if (is3dForm() || length <= kGeTol) {
    double found = 0;
    const OdResult status = OdDgCurveElement::getParamAtPoint(point, found);
    if (status != eInvalidInput) param = found;
    return status;
  }
  param = (point - start_).dot(along) / length;
  return param < 0 || param > length + kGeTol ? eInvalidInput : eOk;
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
  if (along.normalizeSafe() && !along.isParallelTo(OdGeVector3d::kZAxis))
    normal = (OdGeVector3d::kZAxis - along * along.z).normal();
  const bool thick = is3dForm() && std::fabs(getThickness()) > kGeTol;
  draw.geometry().polyline(2, points, thick ? &normal : nullptr);
  return true;
}

OdResult OdDgLine::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  extents = {};
  if (findLinkage<OdDgInfiniteLineLinkage>()) return eOk;
  extents.addPoint(start_);
  extents.addPoint(end_);
  return eOk;
}
