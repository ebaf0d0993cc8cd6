#include "dgn/source/curves/OdDgCurveElement.h"

ODRX_DEFINE(OdDgCurveElement)

void OdDgCurveElement::point(OdDgFiler& f, OdGePoint3d& p) const {
  if (is3dForm()) {
    f.point3d(p);
  } else {
    OdGePoint2d flat = p.convert2d();
    f.point2d(flat);
    p = OdGePoint3d(flat);
  }
}

OdGePoint3d OdDgCurveElement::transformed(const OdGeMatrix3d& m, const OdGePoint3d& p) const {
  const OdGePoint3d moved = m * p;
  return is3dForm() ? moved : OdGePoint3d(moved.convert2d());
}

void OdDgCurveElement::reverse() {
  if (const OdGeCurve3dPtr curve = getGeCurve()) {
    const std::unique_ptr<OdGeCurve3d> turned = curve->clone();
    turned->reverseParam();
    setFromGeCurve(*turned);
  }
}

bool OdDgCurveElement::getStrokePoints(OdGePoint3dArray& points, double deviation) const {
  const OdGeCurve3dPtr curve = getGeCurve();
  if (curve) curve->samplePoints(deviation, points);
  return bool(curve);
}

double OdDgCurveElement::toGeParam(const OdGeCurve3d& curve, double param) const {
  return paramIsLength() ? curve.paramAtLength(curve.interval().lower, param) : param;
}

OdResult OdDgCurveElement::getStartParam(double& param) const {
  param = 0;
  const OdGeCurve3dPtr curve = paramIsLength() ? nullptr : getGeCurve();
  if (curve) param = curve->interval().lower;
  return paramIsLength() || curve ? eOk : eDegenerateGeometry;
}

OdResult OdDgCurveElement::getEndParam(double& param) const {
  const OdGeCurve3dPtr curve = getGeCurve();
  param = !curve ? 0 : paramIsLength() ? curve->length() : curve->interval().upper;
  return curve || paramIsLength() ? eOk : eDegenerateGeometry;
}

OdResult OdDgCurveElement::getPointAtParam(double param, OdGePoint3d& point) const {
  const OdGeCurve3dPtr curve = getGeCurve();
  if (!curve) return eDegenerateGeometry;
  point = curve->evalPoint(toGeParam(*curve, param));
  return eOk;
}

OdResult OdDgCurveElement::getParamAtPoint(const OdGePoint3d& point, double& param) const {
  const OdGeCurve3dPtr curve = getGeCurve();
  param = 0;
  if (!curve) return eDegenerateGeometry;
  const double at = curve->paramOf(point);
  param = paramIsLength() ? curve->length(curve->interval().lower, at) : at;
  return curve->evalPoint(at).isEqualTo(point) ? eOk : eInvalidInput;
}

OdResult OdDgCurveElement::getDistAtParam(double param, double& distance) const {
  const OdGeCurve3dPtr curve = paramIsLength() ? nullptr : getGeCurve();
  distance = param;
  if (curve) distance = curve->length(curve->interval().lower, param);
  return paramIsLength() || curve ? eOk : eDegenerateGeometry;
}

OdResult OdDgCurveElement::getParamAtDist(double distance, double& param) const {
  const OdGeCurve3dPtr curve = paramIsLength() ? nullptr : getGeCurve();
  param = distance;
  if (curve) param = curve->paramAtLength(curve->interval().lower, distance);
  return paramIsLength() || curve ? eOk : eDegenerateGeometry;
}

OdResult OdDgCurveElement::getDistAtPoint(const OdGePoint3d& point, double& distance) const {
  double param = 0;
  const OdResult status = getParamAtPoint(point, param);
  return status ? status : getDistAtParam(param, distance);
}

OdResult OdDgCurveElement::getPointAtDist(double distance, OdGePoint3d& point) const {
  double param = 0;
  const OdResult status = getParamAtDist(distance, param);
  return status ? status : getPointAtParam(param, point);
}

OdResult OdDgCurveElement::getFirstDeriv(double param, OdGeVector3d& derivative) const {
  const OdGeCurve3dPtr curve = getGeCurve();
  derivative = {};
  if (!curve) return eDegenerateGeometry;
  curve->evalPoint(toGeParam(*curve, param), &derivative);
  return eOk;
}

OdResult OdDgCurveElement::getSecondDeriv(double param, OdGeVector3d& derivative) const {
  const OdGeCurve3dPtr curve = getGeCurve();
  derivative = {};
  if (!curve) return eDegenerateGeometry;
  curve->evalPoint(toGeParam(*curve, param), nullptr, &derivative);
  return eOk;
}

OdResult OdDgCurveElement::getArea(double& area) const {
  area = 0;
  const OdGeCurve3dPtr curve = isClosed() ? getGeCurve() : nullptr;
  if (curve && !curve->area(curve->interval().lower, curve->interval().upper, area))
    return eInvalidInput;
  return eOk;
}

OdSmartPtr<OdDgCurveElement> createFromGeCurve(const OdGeCurve3d& curve) {
  int type = 0;
  switch (curve.type()) {
    case OdGe::kCircArc3d:
      type = curve.isClosed() ? 15 : 16;
      break;
    case OdGe::kEllipArc3d:
      type = 16;
      break;
    case OdGe::kLineSeg3d:
      type = 3;
      break;
    case OdGe::kPolyline3d:
      type = 4;
      break;
    case OdGe::kNurbCurve3d:
      type = 27;
      break;
    case OdGe::kCompositeCurve3d:
      type = 12;
      break;
    default:
      return nullptr;
  }
  const OdDgElementPtr e = ElementClassMap::createElement(type, type == 12 ? 0 : 1);
  if (!e || !e->isKindOf(OdDgCurveElement::desc())) return nullptr;
  const OdSmartPtr<OdDgCurveElement> element = static_cast<OdDgCurveElement*>(e.get());
  return element->setFromGeCurve(curve) == eOk ? element : nullptr;
}
