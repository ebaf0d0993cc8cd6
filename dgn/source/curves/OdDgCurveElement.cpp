#include "dgn/source/curves/OdDgCurveElement.h"

#include <numeric>

#include "dgn/source/curves/OdDgPatternStroker.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/tables/OdDgView.h"
#include "kit/geometry/OdGePlane.h"

ODRX_DEFINE(OdDgCurveElement)
ODRX_DEFINE(OdDgCurveElementPE)

void OdDgCurveElement::reverse() {
  if (const OdGeCurve3dPtr curve = getGeCurve()) {
    const std::unique_ptr<OdGeCurve3d> turned = curve->clone();
    turned->reverseParam();
    setFromGeCurve(*turned);
  }
}

bool OdDgCurveElement::getElementNormal(OdGeVector3d& normal) const {
  normal = OdGeVector3d::kZAxis;
  if (!is3dForm()) return true;
  const OdGeCurve3dPtr curve = getGeCurve();
  OdGePlane plane;
  if (!curve || !curve->isPlanar(plane)) return false;
  normal = plane.normal();
  return true;
}

OdResult OdDgCurveElement::getStartPoint(OdGePoint3d& point) const {
  const OdGeCurve3dPtr curve = getGeCurve();
  if (curve) point = curve->startPoint();
  return curve ? eOk : eDegenerateGeometry;
}

OdResult OdDgCurveElement::getEndPoint(OdGePoint3d& point) const {
  const OdGeCurve3dPtr curve = getGeCurve();
  if (curve) point = curve->endPoint();
  return curve ? eOk : eDegenerateGeometry;
}

bool OdDgCurveElement::getStrokePoints(OdGePoint3dArray& points, double deviation) const {
  const OdGeCurve3dPtr curve = getGeCurve();
  if (curve) curve->samplePoints(deviation, points);
  return bool(curve);
}

double OdDgCurveElement::toGeParam(const OdGeCurve3d& curve, double param) const {
  if (!paramIsLength()) return param;
  const double length = curve.length();
  if (isPeriodic() && (param < 0 || param > length))
    param -= std::floor(param / length) * length;  // once more around
  return curve.paramAtLength(curve.interval().lower, param);
}

double OdDgCurveElement::fromGeParam(const OdGeCurve3d& curve, double param) const {
  return paramIsLength() ? curve.length(curve.interval().lower, param) : param;
}

OdResult OdDgCurveElement::getEndOfRange(double OdGeInterval::*end, double& param) const {
  const OdGeCurve3dPtr curve = getGeCurve();
  param = curve ? fromGeParam(*curve, curve->interval().*end) : 0;
  OdGePoint3d place;
  return curve || paramIsLength() ? eOk : getStartPoint(place);
}

OdResult OdDgCurveElement::getStartParam(double& param) const {
  return getEndOfRange(&OdGeInterval::lower, param);
}

OdResult OdDgCurveElement::getEndParam(double& param) const {
  return getEndOfRange(&OdGeInterval::upper, param);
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
  // Far from the origin, rounding alone is more than the usual tolerance.
  const double size = std::max({std::fabs(point.x), std::fabs(point.y), std::fabs(point.z)});
  if (!curve->evalPoint(at).isEqualTo(point, std::max(kGeTol, 1e-14 * size))) return eInvalidInput;
  param = fromGeParam(*curve, at);
  return eOk;
}

OdResult OdDgCurveElement::getDistAtParam(double param, double& distance) const {
  const OdGeCurve3dPtr curve = paramIsLength() ? nullptr : getGeCurve();
  distance = param;
  if (curve) distance = curve->length(curve->interval().lower, toGeParam(*curve, param));
  return paramIsLength() || curve ? eOk : eDegenerateGeometry;
}

OdResult OdDgCurveElement::getParamAtDist(double distance, double& param) const {
  const OdGeCurve3dPtr curve = paramIsLength() ? nullptr : getGeCurve();
  param = distance;
  if (curve) param = fromGeParam(*curve, curve->paramAtLength(curve->interval().lower, distance));
  return paramIsLength() || curve ? eOk : eDegenerateGeometry;
}

OdResult OdDgCurveElement::getDistAtPoint(const OdGePoint3d& point, double& distance) const {
  const OdResult status = getParamAtPoint(point, distance);
  return status ? status : getDistAtParam(distance, distance);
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

OdResult OdDgCurveElement::getFirstDerivAtPoint(const OdGePoint3d& point,
                                                OdGeVector3d& derivative) const {
  double param = 0;
  const OdResult status = getParamAtPoint(point, param);
  return status ? status : getFirstDeriv(param, derivative);
}

OdResult OdDgCurveElement::getSecondDerivAtPoint(const OdGePoint3d& point,
                                                 OdGeVector3d& derivative) const {
  double param = 0;
  const OdResult status = getParamAtPoint(point, param);
  return status ? status : getSecondDeriv(param, derivative);
}

OdResult OdDgCurveElement::getArea(double& area) const {
  const OdGeCurve3dPtr curve = getGeCurve();
  if (!curve) return eDegenerateGeometry;
  return curve->area(curve->interval().lower, curve->interval().upper, area) ? eOk : eNotApplicable;
}

static const OdDgCurveElementPE* extensionOf(const OdDgCurveElement& e) {
  return static_cast<const OdDgCurveElementPE*>(e.isA()->getX(OdDgCurveElementPE::rxClass()));
}

OdResult OdDgCurveElement::getSplitCurves(const OdGeDoubleArray& params,
                                          std::vector<OdSmartPtr<OdDgCurveElement>>& pieces) const {
  const OdDgCurveElementPE* extension = extensionOf(*this);
  return extension ? extension->getSplitCurves(*this, params, pieces) : eNotImplementedYet;
}

OdResult OdDgCurveElement::curveExtensionOp(int operation, OdRxObject* arguments) {
  const OdDgCurveElementPE* extension = extensionOf(*this);
  return extension ? extension->curveExtensionOp(*this, operation, arguments) : eNotImplementedYet;
}

void OdDgCurveElement::drawArea(OdGiWorldDraw& draw, const std::function<void()>& outline) const {
  bool isOutlined = true;
  if (!drawGradientFill(draw, isOutlined) ||
      (isOutlined && draw.regenType() == kOdGiStandardDisplay)) {
    OdGiSubEntityTraits& traits = draw.subEntityTraits();
    OdGiSavedTraits saved(traits);
    if (showsFill(draw)) traits.set(&OdGiTraits::fillType, kOdGiFillAlways);
    outline();
  }
  drawElementPatterns(*this, draw);
}

void OdDgCurveElement::drawFace(OdGiGeometry& out, const OdGePoint3dArray& outline) {
  std::vector<int> face(size_t(outline.size()) + 1);
  std::iota(face.begin(), face.end(), -1);
  face[0] = outline.size();
  out.shell(outline.size(), outline.getPtr(), int(face.size()), face.data());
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
  const OdDgElementPtr e =
      ElementClassMap::createElement(type, type == OdDgType::kComplexString ? 0 : 1);
  if (!e || !e->isKindOf(OdDgCurveElement::rxClass())) return nullptr;
  const OdSmartPtr<OdDgCurveElement> element = static_cast<OdDgCurveElement*>(e.get());
  return element->setFromGeCurve(curve) == eOk ? element : nullptr;
}

OdGePoint3dArray OdDgCurveElement::getAreaBoundary(double deviation, OdDgMultilineRange) const {
  OdGePoint3dArray points;
  getStrokePoints(points, deviation);
  return points;
}
