/*
 * Builds the database curves for V7 lines, vertex lists, arcs, ellipses, point strings, complex
 * chains and B-splines. The convert functions create the element, copy its geometry and return it;
 * complex chains are returned without components. getV7Sweep() and makeV7BSplineCurve() also serve
 * the code that resolves associated points, so a point on an arc or spline is computed from the
 * same shape that ends up in the database.
 */
#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/curves/OdDgComplexCurve.h"
#include "dgn/source/curves/OdDgCurve.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgPointString.h"
#include "dgn/source/v7reader/convert/V7Elements.h"
#include "dgn/source/v7reader/records/CIsffBSplineCurve.h"
#include "dgn/source/v7reader/records/CIsffCellInst.h"
#include "dgn/source/v7reader/records/CIsffShape.h"

OdDgElementPtr convertV7Line(Dgn7Converter& c, const CIsffLine& r) {
  const auto line = c.make<OdDgLine>();
  line->setStartPoint(r.getVertex(0));
  line->setEndPoint(r.getVertex(1));
  return line;
}

OdDgElementPtr convertV7MultiVertex(Dgn7Converter& c, const CIsffShape& r) {
  OdSmartPtr<OdDgMultiVertex> element;
  if (r.getType() == OdDgType::kLineString) element = c.make<OdDgLineString>();
  if (r.getType() == OdDgType::kShape) element = c.make<OdDgShape>();
  if (r.getType() == OdDgType::kCurve) element = c.make<OdDgCurve>();
  if (r.getType() == OdDgType::kConic) element = c.make<OdDgConic>();
  // A record of another type gives null and not an error, so the caller has to expect that.
  if (!element) return nullptr;
  for (int i = 0; i < r.getVertexCount(); ++i) element->addVertex(r.getVertex(i));
  return element;
}

double getV7Sweep(const CIsffArc& r) {
  // A stored sweep of 0 means a full turn, so the result is never 0. A negative sweep keeps its
  // sign, and with it the direction.
  return r.getType() == OdDgType::kEllipse || r.getSweepAngle() == 0 ? k2Pi : r.getSweepAngle();
}

OdDgElementPtr convertV7Arc(Dgn7Converter& c, const CIsffArc& r) {
  OdSmartPtr<OdDgEllipticCurve> element;
  if (r.getType() == OdDgType::kArc) {
    const auto arc = c.make<OdDgArc>();
    arc->setStartAngle(r.getStartAngle());
    arc->setSweepAngle(getV7Sweep(r));
    element = arc;
  } else {
    element = c.make<OdDgEllipse>();
  }
  element->setOrigin(r.getOrigin());
  element->setPrimaryAxis(r.getPrimaryAxis());
  element->setSecondaryAxis(r.getSecondaryAxis());
  element->setAxes(r.getRotation());
  return element;
}

OdDgElementPtr convertV7PointString2d(Dgn7Converter&, const CIsffPointString2d& r) {
  const auto element = OdDgPointString2d::createObject();
  for (int i = 0; i < r.points.size(); ++i) {
    const OdGeMatrix2d& m = r.orientations.at(i);
    // Starts as the identity, and only the upper left 2x2 part is replaced, so the points turn
    // about z alone.
    OdGeMatrix3d rotation;
    for (int row : {0, 1})
      for (int column : {0, 1}) rotation(row, column) = m.entry[row][column];
    element->addVertex(OdGePoint3d(r.points[i]), rotation);
  }
  return element;
}

OdDgElementPtr convertV7PointString3d(Dgn7Converter&, const CIsffPointString3d& r) {
  const auto element = OdDgPointString3d::createObject();
  for (int i = 0; i < r.points.size(); ++i) {
    const IsffQuaternion& q = r.orientations.at(i);
    // The scalar part goes first here; in another order the same four numbers would be a different
    // rotation.
    element->addVertex(r.points[i], quaternionToMatrix3d({q.w, q.x, q.y, q.z}));
  }
  return element;
}

OdDgElementPtr convertV7ComplexChain(Dgn7Converter&, const CIsffComplexShape& r) {
  // Whatever is not a complex string becomes a complex shape.
  if (r.getType() == OdDgType::kComplexString) return OdDgComplexString::createObject();
  return OdDgComplexShape::createObject();
}

OdDgElementPtr convertV7BSplineCurve(Dgn7Converter& c, const CIsffBSplineCurve& r) {
  return makeV7BSplineCurve(c, r);
}

OdSmartPtr<OdDgBSplineCurve> makeV7BSplineCurve(const Dgn7Converter& c,
                                                const CIsffBSplineCurve& r) {
  OdGePoint3dArray poles;
  for (int i = 0; i < r.getPoleCount(); ++i) poles.append(r.getPole(i));
  OdGeKnotVector knots;
  for (int i = 0; i < r.getKnotCount(); ++i) knots.append(r.getKnot(i));
  OdGeDoubleArray weights;
  // Weights count only if there is one for each pole. Otherwise the list stays empty, and the
  // curve is passed on as not rational.
  if (r.getWeightCount() == r.getPoleCount())
    for (int i = 0; i < r.getWeightCount(); ++i) weights.append(r.getWeight(i));

  const auto curve = c.make<OdDgBSplineCurve>();
  curve->setCurveDisplay(r.isCurveDisplayed());
  curve->setPolygonDisplay(r.isPolygonDisplayed());
  const OdResult result =
      curve->setNurbsData(r.getOrder(), !weights.isEmpty(), r.isClosed(), poles, knots, weights);
  // Poles, knots and order that don't fit together end here, so a caller gets a filled curve or an
  // error, but no null. pointOnCurve() uses the result without a check.
  if (result != eOk) throw OdError(result);
  return curve;
}
