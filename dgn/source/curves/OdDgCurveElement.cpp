/*
 * Gives curve elements their default answers by fetching the element's geometry curve and asking
 * it. Points and derivatives at a parameter all come from evaluate, and queries by point or
 * distance first find a parameter, so a class that overrides those few changes the others with
 * them. Splitting and special operations go to an extension registered for the class. The drawing
 * helpers put fill, patterns and outline in order and turn an outline into a face.
 */
#include "dgn/source/curves/OdDgCurveElement.h"

#include <numeric>

#include "dgn/source/curves/OdDgPatternStroker.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/materials/OdDgMaterialMapping.h"
#include "dgn/source/tables/OdDgView.h"
#include "kit/geometry/OdGePlane.h"

ODRX_DEFINE(OdDgCurveElement)
ODRX_DEFINE(OdDgCurveElementPE)

OdGeCurve3dPtr OdDgCurveElement::getGeCurve() const {
  OdGeCurve3dPtr curve;
  return getGeCurve(curve) == eOk ? curve : nullptr;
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

// True tells that there is a curve, not how many points it gave.
bool OdDgCurveElement::getStrokePoints(OdGePoint3dArray& points, double deviation) const {
  const OdGeCurve3dPtr curve = getGeCurve();
  if (curve) curve->samplePoints(deviation, points);
  return bool(curve);
}

// A double holds about 16 digits, so far from the origin a fixed tolerance would be finer than the
// rounding of the coordinates. At a coordinate of 1e9 the second term is 1e-5, and it replaces a
// smaller least.
double OdDgCurveElement::toleranceAt(const OdGePoint3d& p, double least) {
  constexpr double kRounding = 1e-14;
  return std::max(least, kRounding * std::max({std::fabs(p.x), std::fabs(p.y), std::fabs(p.z)}));
}

// With a period of 3, 3.5 becomes 0.5 and -0.5 becomes 2.5. Exactly 3 stays 3, so the end of a
// closed curve isn't taken for its start. A period that isn't positive leaves the value alone, as
// fmod by zero gives no number.
double OdDgCurveElement::wrapped(double value, double period) {
  if ((value >= 0 && value <= period + kGeTol) || !(period > 0)) return value;
  const double rest = std::fmod(value, period);
  return rest < 0 ? rest + period : rest;
}

OdDgCurveElement::Place OdDgCurveElement::placeOn(const OdGeCurve3d& curve, double param) {
  Place place;
  place.point = curve.evalPoint(param, &place.first, &place.second);
  return place;
}

OdResult OdDgCurveElement::evaluate(double param, Wanted, Place& place) const {
  const OdGeCurve3dPtr curve = getGeCurve();
  if (!curve) return eDegenerateGeometry;
  const OdGeInterval range = curve->interval();
  // Written as a negation so that a parameter that is not a number is refused too: comparisons
  // with it are false.
  if (!(param >= range.lower - kGeTol && param <= range.upper + kGeTol)) return eInvalidInput;
  place = placeOn(*curve, param);
  return eOk;
}

OdResult OdDgCurveElement::getStartParam(double& param) const {
  const OdGeCurve3dPtr curve = getGeCurve();
  if (curve) param = curve->interval().lower;
  return curve ? eOk : eDegenerateGeometry;
}

OdResult OdDgCurveElement::getEndParam(double& param) const {
  const OdGeCurve3dPtr curve = getGeCurve();
  if (curve) param = curve->interval().upper;
  return curve ? eOk : eDegenerateGeometry;
}

// The caller's point is written only on success; the derivative queries below do the same.
OdResult OdDgCurveElement::getPointAtParam(double param, OdGePoint3d& point) const {
  Place place;
  const OdResult status = evaluate(param, kPoint, place);
  if (status == eOk) point = place.point;
  return status;
}

OdResult OdDgCurveElement::getParamAtPoint(const OdGePoint3d& point, double& param) const {
  const OdGeCurve3dPtr curve = getGeCurve();
  if (!curve) return eDegenerateGeometry;
  // Set even when the answer is eInvalidInput; OdDgCurve relies on that for points off its curve.
  param = curve->paramOf(point);
  return curve->evalPoint(param).isEqualTo(point, toleranceAt(point)) ? eOk : eInvalidInput;
}

OdResult OdDgCurveElement::getDistAtParam(double param, double& distance) const {
  const OdGeCurve3dPtr curve = getGeCurve();
  if (!curve) return eDegenerateGeometry;
  const OdGeInterval range = curve->interval();
  // A parameter outside the range counts as the nearer end, giving zero or the full length instead
  // of an error.
  distance = curve->length(range.lower, std::clamp(param, range.lower, range.upper));
  return eOk;
}

OdResult OdDgCurveElement::getParamAtDist(double distance, double& param) const {
  const OdGeCurve3dPtr curve = getGeCurve();
  if (curve) param = curve->paramAtLength(curve->interval().lower, distance);
  return curve ? eOk : eDegenerateGeometry;
}

// The distance first serves to hold the parameter, which getDistAtParam takes by value, so the two
// don't disturb each other. Without eOk it may still hold that parameter.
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
  Place place;
  const OdResult status = evaluate(param, kFirstDeriv, place);
  if (status == eOk) derivative = place.first;
  return status;
}

OdResult OdDgCurveElement::getSecondDeriv(double param, OdGeVector3d& derivative) const {
  Place place;
  const OdResult status = evaluate(param, kSecondDeriv, place);
  if (status == eOk) derivative = place.second;
  return status;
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
  // A curve that can't give an area answers eNotApplicable, which OdDgComplexCurve turns into its
  // own status.
  return curve->area(curve->interval().lower, curve->interval().upper, area) ? eOk : eNotApplicable;
}

// Looked up by the element's actual class. Null means that no extension is there, and both callers
// then answer eNotImplementedYet.
static const OdDgCurveElementPE* extensionOf(const OdDgCurveElement& e) {
  return static_cast<const OdDgCurveElementPE*>(e.isA()->getX(OdDgCurveElementPE::rxClass()));
}

OdResult OdDgCurveElement::getSplitCurvesAt(
    const OdGeDoubleArray& params, std::vector<OdSmartPtr<OdDgCurveElement>>& pieces) const {
  const OdDgCurveElementPE* extension = extensionOf(*this);
  return extension ? extension->getSplitCurvesAt(*this, params, pieces) : eNotImplementedYet;
}

OdResult OdDgCurveElement::askExtension(int operation, OdRxObject* arguments) {
  const OdDgCurveElementPE* extension = extensionOf(*this);
  return extension ? extension->curveExtensionOp(*this, operation, arguments) : eNotImplementedYet;
}

// Without a gradient the outline comes first, filled if wanted, and the patterns lie on top. With
// one, the gradient is at the bottom, then the patterns, and the outline comes last, but only in
// standard display and when drawGradientFill leaves isOutlined true.
void OdDgCurveElement::drawArea(OdGiWorldDraw& draw, const std::function<void()>& outline,
                                bool mayFill) const {
  bool isOutlined = true;
  const bool hasGradient = drawGradientFill(draw, isOutlined);
  if (hasGradient) drawElementPatterns(*this, draw);  // below the outline
  if (!hasGradient || (isOutlined && draw.regenType() == kOdGiStandardDisplay)) {
    OdGiSubEntityTraits& traits = draw.subEntityTraits();
    OdGiSavedTraits saved(traits);
    if (mayFill && showsFill(draw)) traits.set(&OdGiTraits::fillType, kOdGiFillAlways);
    outline();
  }
  if (!hasGradient) drawElementPatterns(*this, draw);
}

void OdDgCurveElement::drawFace(OdGiWorldDraw& draw, const OdGePoint3dArray& outline) const {
  // A shell's face is its number of corners followed by their indices. Counting from -1 puts index
  // 0 in the second entry, and the first is then overwritten: four points give 4, 0, 1, 2, 3. The
  // face closes itself, so the first point needn't be repeated.
  std::vector<int> face(size_t(outline.size()) + 1);
  std::iota(face.begin(), face.end(), -1);
  face[0] = outline.size();
  OdGiVertexData vertices;
  // Texture coordinates are worked out only for an element with a material outside standard
  // display. The frame sits at the middle of the outline's box, and only a kShape takes its Z axis
  // from the points.
  if (draw.subEntityTraits().get().material && draw.regenType() != kOdGiStandardDisplay) {
    OdGeExtents3d box;
    for (const OdGePoint3d& p : outline) box.addPoint(p);
    OdDgMaterialMapperInput frame;
    frame.origin = frame.basePoint = box.center();
    if (getElementType() == OdDgType::kShape) frame.zAxis = computePointsNormal(outline, false);
    if (setElementMapper(*this, draw, frame)) vertices = mapFace(draw, outline, false, true);
  }
  draw.geometry().shell(outline.size(), outline.getPtr(), int(face.size()), face.data(), nullptr,
                        nullptr, vertices.textureCoords.empty() ? nullptr : &vertices);
}

// By default the boundary is the stroked curve, whichever range is asked for; it is empty when
// there are no strokes.
OdGePoint3dArray OdDgCurveElement::getAreaBoundary(double deviation, OdDgMultilineRange) const {
  OdGePoint3dArray points;
  getStrokePoints(points, deviation);
  return points;
}
