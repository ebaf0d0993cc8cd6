// Where a point lies that is tied to other elements. The records tell it all: a dimension or
// multiline can be converted before what it hangs on.
#include <QScopedValueRollback>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/v7reader/convert/Converters.h"
#include "dgn/source/v7reader/records/CIsffBSplineCurve.h"
#include "dgn/source/v7reader/records/CIsffCellInst.h"
#include "dgn/source/v7reader/records/CIsffDimension.h"
#include "dgn/source/v7reader/records/CIsffMultiLine.h"
#include "dgn/source/v7reader/records/CIsffShape.h"
#include "dgn/source/v7reader/records/CIsffText.h"
#include "kit/geometry/OdGeIntersect.h"

namespace {

const CIsffRecordsList kNothing;

struct Segment {
  OdGePoint3d start, end;
  OdGePoint3d at(double fraction) const { return start + (end - start) * fraction; }
};

class Resolver {
 public:
  explicit Resolver(const Dgn7Converter& converter)
      : converter_(converter), design_(converter.design() ? *converter.design() : kNothing) {}
  OdGePoint3d resolveAssociation(const AssocPointData& a);
  // Point i of a dimension or multiline, which may be associated itself.
  template <class Record>
  OdGePoint3d pointOf(const Record& r, int i) {
    const AssocPointData& place = r.getPoint(i);
    if (r.getPointMode(i) == place.kAssociated && place.assocType) return resolveAssociation(place);
    if (i && r.getPointMode(i) == place.kFromFirstPoint)
      return pointOf(r, 0) + place.point.asVector();
    return place.point;
  }

 private:
  CRecHeader& find(uint32_t id) const {
    CRecHeader* const record = id ? design_.findByAssociationId(id) : nullptr;
    if (!record) throw OdError("A point hangs on an element that isn't there");
    return *record;
  }
  Segment segment(CRecHeader& target, int vertex);
  OdGePoint3d pointOnCurve(CRecHeader& target, double fraction);
  OdGePoint3d keyPointOfElement(CRecHeader& target);
  OdGePoint3d intersectionPoint(CRecHeader& a, CRecHeader& b, int vertexA, int vertexB,
                                int selector);

  const Dgn7Converter& converter_;
  const CIsffRecordsList& design_;
  int depth_ = 0;
};

// The point at the vertex and the next one; the last vertex has none.
Segment Resolver::segment(CRecHeader& target, int i) {
  if (const auto* const shape = dynamic_cast<CIsffShape*>(&target))
    return {shape->getVertex(i), shape->getVertex(std::min(i + 1, shape->getVertexCount() - 1))};
  if (const auto* const lines = dynamic_cast<CIsffMultiLine*>(&target)) {
    const int next = std::min(i + 1, lines->getPointCount() - 1);
    return {pointOf(*lines, i), pointOf(*lines, next)};
  }
  const OdGePoint3d p = keyPointOfElement(target);
  return {p, p};
}

double startOf(const CIsffArc& r) {
  return r.getType() == IsffType::kEllipse ? 0 : r.getStartAngle();
}

// The start and the sweep of an arc are parameters of this curve, not angles of rays.
OdGeEllipArc3d curveOf(const CIsffArc& r) {
  const OdGeMatrix3d& axes = r.getRotation();
  const double start = startOf(r), end = start + getV7Sweep(r);
  return {r.getOrigin(),        axes.axis(0),         axes.axis(1),        r.getPrimaryAxis(),
          r.getSecondaryAxis(), std::min(start, end), std::max(start, end)};
}

OdGePoint3d keyPointOfArc(const CIsffArc& r, const AssocPointData& a) {
  switch (a.arcKeyPoint) {
    case AssocPointData::kAtAngle:
      return r.getPointAt(a.arcAngle);
    case AssocPointData::kCenter:
      return r.getOrigin();
    case AssocPointData::kStart:
      return curveOf(r).evalPoint(startOf(r));
    case AssocPointData::kEnd:
      return curveOf(r).evalPoint(startOf(r) + getV7Sweep(r));
    default:
      return {};
  }
}

void addExtents(const CIsffRecordsList& components, OdGeExtents3d& extents) {
  for (const auto& r : components) {
    if (const auto* const shape = dynamic_cast<CIsffShape*>(r.get())) {
      const bool isCurve =
          shape->getType() == IsffType::kCurve;  // whose outer vertices aren't on it
      for (int i = isCurve ? 2 : 0; i < shape->getVertexCount() - (isCurve ? 2 : 0); ++i)
        extents.addPoint(shape->getVertex(i));
    } else if (const auto* const arc = dynamic_cast<CIsffArc*>(r.get())) {
      constexpr int kSamples = 30;
      const OdGeEllipArc3d curve = curveOf(*arc);
      for (int i = 0; i <= kSamples; ++i)
        extents.addPoint(curve.evalPoint(startOf(*arc) + getV7Sweep(*arc) * i / kSamples));
    } else if (const CIsffRecordsList* const nested = r->getComponents()) {
      addExtents(*nested, extents);
    }
  }
}

OdGePoint3d Resolver::keyPointOfElement(CRecHeader& r) {
  if (const auto* const cell = dynamic_cast<CIsffCellInst*>(&r)) return cell->getOrigin();
  if (const auto* const shape = dynamic_cast<CIsffShape*>(&r))
    return shape->getVertex(shape->getType() == IsffType::kCurve ? 2 : 0);
  if (const auto* const text = dynamic_cast<CIsffTextBase*>(&r)) return text->getOrigin();
  if (const auto* const arc = dynamic_cast<CIsffArc*>(&r)) return arc->getOrigin();
  if (const auto* const definition = dynamic_cast<CIsffSharedCellDef*>(&r))
    return definition->getOrigin();
  if (const auto* const cell = dynamic_cast<CIsffSharedCellInst*>(&r))
    return cell->isOriginAssociative() ? resolveAssociation(cell->getOrigin())
                                       : cell->getOrigin().point;
  if (const auto* const dimension = dynamic_cast<CIsffDimension*>(&r))
    return pointOf(*dimension, 0);
  if (auto* const chain = dynamic_cast<CIsffComplexShape*>(&r)) {
    OdGeExtents3d extents;
    addExtents(*chain->getComponents(), extents);
    if (extents.isValidExtents()) return extents.min;
  }
  return {};
}

OdGePoint3d Resolver::pointOnCurve(CRecHeader& target, double fraction) {
  const auto* const record = dynamic_cast<CIsffBSplineCurve*>(&target);
  OdGeNurbCurve3d curve;
  if (!record || !makeV7BSplineCurve(converter_, *record)->getNurbCurve(curve))
    throw OdError("A point hangs on an element that is no B-spline curve");
  const OdGeInterval range = curve.interval();
  return curve.evalPoint(range.lower +
                         (range.upper - range.lower) * std::clamp(fraction, 0.0, 1.0));
}

// Straight elements count as endless among each other, but not where they meet an arc.
OdGePoint3d Resolver::intersectionPoint(CRecHeader& a, CRecHeader& b, int vertexA, int vertexB,
                                        int selector) {
  const auto* const arcA = dynamic_cast<CIsffArc*>(&a);
  const auto* const arcB = dynamic_cast<CIsffArc*>(&b);
  OdGePoint3dArray crossings;
  if (!arcA && !arcB) {
    const Segment s = segment(a, vertexA), t = segment(b, vertexB);
    OdGePoint3d p;
    if (OdGe::intersect(OdGeLineSeg3d(s.start, s.end), OdGeLineSeg3d(t.start, t.end),
                        OdGe::kUnbounded, p))
      crossings.append(p);
  } else if (arcA && arcB) {
    const OdGeEllipArc3d first = curveOf(*arcA);
    crossings = OdGe::intersect(first, curveOf(*arcB), OdGePlane(first.center(), first.normal()));
  } else {
    const Segment s = arcA ? segment(b, vertexB) : segment(a, vertexA);
    const OdGeVector3d along = s.end - s.start;
    for (const OdGePoint3d& p :
         OdGe::intersect(OdGeLineSeg3d(s.start, s.end), curveOf(arcA ? *arcA : *arcB))) {
      const double t = (p - s.start).dot(along) / along.dot(along);
      if (t >= -kGeTol && t <= 1 + kGeTol) crossings.append(p);
    }
  }
  if (crossings.isEmpty()) throw OdError("A point hangs on elements that don't cross");
  if (crossings.size() == 1) return crossings[0];

  // Of two, the selector names the one that comes first, or else last, on the way round the arc.
  const OdGeEllipArc3d arc = curveOf(arcA ? *arcA : *arcB);
  const auto angle = [&arc](const OdGePoint3d& p) {
    return arc.majorAxis().angleTo(p - arc.center(), arc.normal());
  };
  const bool firstComesLater = angle(crossings[0]) >= angle(crossings[1]);
  return crossings[firstComesLater == !selector ? 0 : 1];
}

OdGePoint3d Resolver::resolveAssociation(const AssocPointData& a) {
  if (depth_ >= OdDgLimits::kV7AssociationDepth) throw OdError("A point hangs on itself");
  const QScopedValueRollback deeper(depth_, depth_ + 1);

  CRecHeader& target = find(a.assocId);
  switch (a.assocType) {
    case AssocPointData::kLinear: {
      const Segment s = segment(target, a.linearVertex);
      return a.linearDivisor ? s.at(double(a.linearNumerator) / a.linearDivisor) : s.start;
    }
    case AssocPointData::kIntersection:
      return intersectionPoint(target, find(a.intersectId), a.intersectVertex1, a.intersectVertex2,
                               a.intersectSelector);
    case AssocPointData::kArc: {
      const auto* const arc = dynamic_cast<CIsffArc*>(&target);
      return arc ? keyPointOfArc(*arc, a) : keyPointOfElement(target);
    }
    case AssocPointData::kProjection: {
      const Segment s = segment(target, a.projectionWord & 0x7F);
      return a.projectionWord & 0x80 ? s.start : s.at(a.projectionFraction + 0.5);
    }
    case AssocPointData::kBSplineCurve:
      return pointOnCurve(target, a.bsplineFraction);
    case AssocPointData::kSegment:
      return segment(target, a.segmentVertex).at(a.segmentFraction);
    case AssocPointData::kOrigin:
      return keyPointOfElement(target);
    case AssocPointData::kIntersectionB:
      return intersectionPoint(target, find(a.intersectIdB), a.intersectVertexB1,
                               a.intersectVertexB2, a.intersectSelectorB);
    default:
      return {};
  }
}

}  // namespace

OdGePoint3d resolveV7Point(const Dgn7Converter& converter, const AssocPointData& place) {
  return place.assocType ? Resolver(converter).resolveAssociation(place) : place.point;
}

OdGePoint3d getV7Point(const Dgn7Converter& converter, const CIsffMultiLine& r, int i) {
  return Resolver(converter).pointOf(r, i);
}
