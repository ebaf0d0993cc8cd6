// What has to know all kinds of curves.
#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/curves/OdDgComplexCurve.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/elements/CDGComplexGeneral.h"

// Picks the element by the curve's type alone. A full circle becomes an ellipse element; a
// circular arc that isn't closed falls through to the arc element, which elliptical arcs get
// whether closed or not. Any type that isn't listed gives null, and createFromGeCurve turns that
// into eNotImplementedYet before it touches the caller's pointer.
static OdSmartPtr<OdDgCurveElement> elementFor(const OdGeCurve3d& curve) {
  switch (curve.type()) {
    case OdGe::kCircArc3d:
      if (curve.isClosed()) return OdDgEllipse3d::createObject();
      [[fallthrough]];
    case OdGe::kEllipArc3d:
      return OdDgArc3d::createObject();
    case OdGe::kLineSeg3d:
      return OdDgLine3d::createObject();
    case OdGe::kPolyline3d:
      return OdDgLineString3d::createObject();
    case OdGe::kNurbCurve3d:
      return OdDgBSplineCurve3d::createObject();
    case OdGe::kCompositeCurve3d:
      return OdDgComplexString::createObject();
    default:
      return nullptr;
  }
}

OdResult OdDgCurveElement::createFromGeCurve(const OdGeCurve3d& curve,
                                             OdSmartPtr<OdDgCurveElement>& element,
                                             double tolerance) {
  const OdSmartPtr<OdDgCurveElement> made = elementFor(curve);
  if (!made) return eNotImplementedYet;
  // The form has to be settled before the geometry arrives, because setters such as OdDgLine's
  // pass each point through inOwnForm.
  made->set3dElement(true);
  element = made;
  return made->setFromGeCurve(curve, tolerance);
}

OdSmartPtr<OdDgCurveElement> OdDgCurveElement::createFromGeCurve(const OdGeCurve3d& curve) {
  OdSmartPtr<OdDgCurveElement> element;
  return createFromGeCurve(curve, element) == eOk ? element : nullptr;
}

// The point is written only when one is found. A complex curve answers with the first component
// that has a point, at whatever depth, and passes over components that can't be opened.
bool getCurveStartPoint(const OdDgElement& element, OdGePoint3d& point) {
  OdGePoint3dArray points;
  if (const auto line = OdDgLine::cast(&element)) points.append(line->getStartPoint());
  if (const auto arc = OdDgArc::cast(&element)) points.append(arc->getOrigin());
  if (const auto spline = OdDgBSplineCurve::cast(&element)) points = spline->getPoles();
  // The cast alone would let conics and point strings in as well, so the element type is tested
  // first.
  if (odDgIsOneOf(element.getElementType(),
                  {OdDgType::kLineString, OdDgType::kShape, OdDgType::kCurve}))
    if (const auto string = OdDgMultiVertex::cast(&element)) points = string->vertices();
  if (!points.isEmpty()) point = points.first();
  if (OdDgComplexCurve::cast(&element))
    for (const OdDgElementId& id : element.components()->ids())
      if (const OdDgElementPtr part = id.openElement(); part && getCurveStartPoint(*part, point))
        return true;
  return !points.isEmpty();
}
