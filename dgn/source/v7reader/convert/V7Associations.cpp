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

// Gives design_ something to refer to when the converter has no design: an empty list, in which no
// association id is found.
const CIsffRecordsList kNothing;

// In UORs. Coordinates are whole ones, so what was meant to meet may miss by that much.
constexpr double kRounding = 2;

// Follows a point from element to element by recursion. resolveAssociation() takes a known result
// or calls evaluate(), which finds the target and may come back through pointOf() or
// keyPointOfElement() if the target's own points are associated. depth_ counts these nested calls,
// so one Resolver has to serve a whole chain.
class Resolver {
 public:
  explicit Resolver(const Dgn7Converter& converter)
      : converter_(converter), design_(converter.design() ? *converter.design() : kNothing) {}
  OdGePoint3d resolveAssociation(const AssocPointData& a);
  // Point i of a dimension or multiline, which may be associated itself.
  template <class Record>
  OdGePoint3d pointOf(const Record& r, int i) {
    const AssocPointData& place = r.getPoint(i);
    // An associated point without a type has nothing to hang on and falls through to its stored
    // coordinates.
    if (r.getPointMode(i) == place.kAssociated && place.assocType) return resolveAssociation(place);
    // Here the stored coordinates are an offset: with the first point at (100, 50), a stored (10,
    // 0) means (110, 50). Point 0 is left out, or it would call itself without end.
    if (i && r.getPointMode(i) == place.kFromFirstPoint)
      return pointOf(r, 0) + place.point.asVector();
    return place.point;
  }

 private:
  CRecHeader& find(uint32_t id) const {
    // Id 0 means that no element is named, so it is not looked up and ends in the same error as an
    // unknown id.
    CRecHeader* const record = id ? design_.findByAssociationId(id) : nullptr;
    if (!record) throw OdError("A point hangs on an element that isn't there");
    return *record;
  }
  OdGePoint3d evaluate(const AssocPointData& a);
  OdGePoint3d vertex(CRecHeader& target, int i, bool wantsNext = false);
  OdGePoint3d pointOnSegment(CRecHeader& target, int i, double fraction);
  OdGeLineSeg3d segment(CRecHeader& target, int i) {
    return {vertex(target, i), vertex(target, i, true)};
  }
  OdGePoint3d pointOnCurve(CRecHeader& target, double fraction);
  OdGePoint3d keyPointOfElement(CRecHeader& target);
  OdGePoint3d intersectionPoint(CRecHeader& a, CRecHeader& b, int vertexA, int vertexB,
                                int selector);

  const Dgn7Converter& converter_;
  const CIsffRecordsList& design_;
  int depth_ = 0;
};

// Vertex i, or the next one; behind the last vertex there is none but itself.
OdGePoint3d Resolver::vertex(CRecHeader& target, int i, bool wantsNext) {
  // Of four vertices, the one after 2 is 3, but the one after 3 is 3 again, so a segment that
  // starts at the last vertex has no length.
  const auto among = [=](int count) { return wantsNext && i + 1 < count ? i + 1 : i; };
  if (const auto* const shape = dynamic_cast<CIsffShape*>(&target))
    return shape->getVertex(among(shape->getVertexCount()));
  if (const auto* const lines = dynamic_cast<CIsffMultiLine*>(&target))
    return pointOf(*lines, among(lines->getPointCount()));
  // Elements without a list of vertices answer with the same point for each index.
  return keyPointOfElement(target);
}

// An end needs no other: that one may hang on the very point that is looked for.
OdGePoint3d Resolver::pointOnSegment(CRecHeader& target, int i, double fraction) {
  if (fraction == 0 || fraction == 1) return vertex(target, i, fraction == 1);
  const OdGePoint3d start = vertex(target, i);
  // The fraction is not clamped, unlike in pointOnCurve(): between (0, 0) and (8, 0), 0.25 gives
  // (2, 0) and 1.5 gives (12, 0).
  return start + (vertex(target, i, true) - start) * fraction;
}

// An ellipse is closed and runs from parameter 0; the start angle in its record is not looked at.
double startOf(const CIsffArc& r) {
  return r.getType() == OdDgType::kEllipse ? 0 : r.getStartAngle();
}

// The start and the sweep of an arc are parameters of this curve, not angles of rays.
OdGeEllipArc3d curveOf(const CIsffArc& r, const OdGePoint3d& center, const OdGeMatrix3d& axes) {
  // A sweep may be negative, but the bounds must ascend: a start of 90 degrees with a sweep of -30
  // becomes the range from 60 to 90. That loses the direction, so keyPointOfArc() takes start and
  // end from the record and not from the bounds of the curve.
  const double start = startOf(r), end = start + getV7Sweep(r);
  return {center,
          axes.axis(0),
          axes.axis(1),
          r.getPrimaryAxis(),
          r.getSecondaryAxis(),
          std::min(start, end),
          std::max(start, end)};
}

OdGeEllipArc3d curveOf(const CIsffArc& r) { return curveOf(r, r.getOrigin(), r.getRotation()); }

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
      throw OdError(eInvalidInput);
  }
}

// Works through nested components as well. Those that are neither shapes nor arcs and have no
// components add nothing, so the result can stay invalid, and the caller has to check for that.
OdGeExtents3d componentExtents(const CIsffRecordsList& components) {
  OdGeExtents3d extents;
  for (const auto& r : components) {
    if (const auto* const shape = dynamic_cast<CIsffShape*>(r.get())) {
      const bool isCurve =
          shape->getType() == OdDgType::kCurve;  // whose outer vertices aren't on it
      // A curve with seven vertices counts only with vertices 2 to 4.
      for (int i = isCurve ? 2 : 0; i < shape->getVertexCount() - (isCurve ? 2 : 0); ++i)
        extents.addPoint(shape->getVertex(i));
    } else if (const auto* const arc = dynamic_cast<CIsffArc*>(r.get())) {
      // The box is an approximation: a full circle is sampled every 12 degrees, so between the
      // samples at 84 and 96 its top is met only to about 99.5 percent of the radius.
      constexpr int kSamples = 30;
      const OdGeEllipArc3d curve = curveOf(*arc);
      for (int i = 0; i <= kSamples; ++i)
        extents.addPoint(curve.evalPoint(startOf(*arc) + getV7Sweep(*arc) * i / kSamples));
    } else if (const CIsffRecordsList* const nested = r->getComponents()) {
      extents.addExt(componentExtents(*nested));
    }
  }
  return extents;
}

OdGePoint3d Resolver::keyPointOfElement(CRecHeader& r) {
  if (const auto* const cell = dynamic_cast<CIsffCellInst*>(&r)) return cell->getOrigin();
  if (const auto* const shape = dynamic_cast<CIsffShape*>(&r))
    return shape->getVertex(shape->getType() == OdDgType::kCurve ? 2 : 0);
  if (const auto* const text = dynamic_cast<CIsffTextBase*>(&r)) return text->getOrigin();
  if (const auto* const arc = dynamic_cast<CIsffArc*>(&r)) return arc->getOrigin();
  if (const auto* const definition = dynamic_cast<CIsffSharedCellDef*>(&r))
    return definition->getOrigin();
  // The origin of a shared cell may hang on yet another element, as may the first point of a
  // dimension or multiline below, so these cases can lead back into resolveAssociation().
  if (const auto* const cell = dynamic_cast<CIsffSharedCellInst*>(&r))
    return cell->isOriginAssociative() ? resolveAssociation(cell->getOrigin())
                                       : cell->getOrigin().point;
  if (const auto* const dimension = dynamic_cast<CIsffDimension*>(&r))
    return pointOf(*dimension, 0);
  if (const auto* const lines = dynamic_cast<CIsffMultiLine*>(&r)) return pointOf(*lines, 0);
  if (auto* const chain = dynamic_cast<CIsffComplexShape*>(&r)) {
    const OdGeExtents3d extents = componentExtents(*chain->getComponents());
    // A chain whose components gave no extents goes on to the range in its header.
    if (extents.isValidExtents()) return extents.min;
  }
  // Others have no origin but the lowest corner of their range. Only elements have association ids.
  const OdGePoint3d corner = static_cast<const CElHeader&>(r).getRange().min;
  // In a flat design the way through a 2d point sets z to 0, whatever the range holds.
  return converter_.is3d() ? corner : OdGePoint3d(corner.convert2d());
}

OdGePoint3d Resolver::pointOnCurve(CRecHeader& target, double fraction) {
  const auto* const record = dynamic_cast<CIsffBSplineCurve*>(&target);
  OdGeNurbCurve3d curve;
  // The same code that converts the element builds the curve here from its record, so the point
  // lies on the shape the design gets, whether or not that element was converted yet.
  if (!record || !makeV7BSplineCurve(converter_, *record)->getNurbCurve(curve))
    throw OdError("A point hangs on an element that is no B-spline curve");
  // The fraction is one of the parameter range and not of the length: on a range from 2 to 6, 0.25
  // means parameter 3. Values beyond 0 and 1 end up at the ends of the curve.
  const OdGeInterval range = curve.interval();
  return curve.evalPoint(range.lower +
                         (range.upper - range.lower) * std::clamp(fraction, 0.0, 1.0));
}

// Within the ends of both. Sought where the arc lies flat around the origin: there a line that was
// meant to lie in its plane can do so exactly.
OdGePoint3dArray crossingsOf(const OdGeLineSeg3d& line, const CIsffArc& r) {
  const OdGeMatrix3d& axes = r.getRotation();
  const OdGeMatrix3d toDesign =
      OdGeMatrix3d::coordSystem(r.getOrigin(), axes.axis(0), axes.axis(1), axes.axis(2));
  const OdGeMatrix3d toArc = toDesign.inverse();
  OdGePoint3d start = toArc * line.startPoint(), end = toArc * line.endPoint();
  // In the frame of the arc its plane is z = 0. A line with both ends within kRounding of it is
  // laid into the plane; one that really leaves the plane keeps its slope and can only pierce it.
  if (std::fabs(start.z) <= kRounding && std::fabs(end.z) <= kRounding) start.z = end.z = 0;
  const OdGeLineSeg3d seen(start, end);
  OdGePoint3dArray crossings;
  // The curve has no origin or rotation here because the line was moved into its frame instead.
  // What is found is checked against the ends of the segment and then taken back to the design.
  for (const OdGePoint3d& p : OdGe::intersect(seen, curveOf(r, {}, {}), kRounding))
    if (seen.isOn(p, kRounding)) crossings.append(toDesign * p);
  return crossings;
}

// Straight elements count as endless among each other, but not where they meet an arc.
OdGePoint3d Resolver::intersectionPoint(CRecHeader& a, CRecHeader& b, int vertexA, int vertexB,
                                        int selector) {
  const auto* const arcA = dynamic_cast<CIsffArc*>(&a);
  const auto* const arcB = dynamic_cast<CIsffArc*>(&b);
  OdGePoint3dArray crossings;
  // The segments from (0, 0) to (1, 0) and from (5, -1) to (5, 1) don't touch, yet they give (5,
  // 0). Parallel ones leave the list empty, which throws below.
  if (!arcA && !arcB) {
    OdGePoint3d p;
    if (OdGe::intersect(segment(a, vertexA), segment(b, vertexB), OdGe::kUnbounded, p, kRounding))
      crossings.append(p);
  } else if (arcA && arcB) {
    const OdGeEllipArc3d first = curveOf(*arcA);
    crossings = OdGe::intersect(first, curveOf(*arcB), OdGePlane(first.center(), first.normal()));
  } else {
    crossings =
        arcA ? crossingsOf(segment(b, vertexB), *arcA) : crossingsOf(segment(a, vertexA), *arcB);
  }
  if (crossings.isEmpty()) throw OdError("A point hangs on elements that don't cross");
  if (crossings.size() == 1) return crossings[0];

  // Of two, the selector names the one that comes first, or else last, on the way round the arc.
  const OdGeEllipArc3d arc = curveOf(arcA ? *arcA : *arcB);
  // Measured from the major axis of the arc, around its normal. If both elements are arcs, the
  // first one sets the order.
  const auto angle = [&arc](const OdGePoint3d& p) {
    return arc.majorAxis().angleTo(p - arc.center(), arc.normal());
  };
  // With crossings at 200 and 40 degrees, this is true. Selector 0 then takes crossing 0, the
  // later one at 200, and any other selector takes crossing 1 at 40.
  const bool firstComesLater = angle(crossings[0]) >= angle(crossings[1]);
  return crossings[firstComesLater == !selector ? 0 : 1];
}

// Each point is resolved once: walls hang on walls with both of their ends.
OdGePoint3d Resolver::resolveAssociation(const AssocPointData& a) {
  Dgn7Converter::ResolvedPoints& known = converter_.resolvedPoints;
  // The key is the address of the point data and not its value. The argument must therefore be the
  // record's own data, which has to stay in place as long as the converter keeps its results.
  if (const auto found = known.find(&a); found != known.end()) return found->second;
  // A point is stored only after it was evaluated, so a ring in which A hangs on B and B on A
  // finds nothing in the map and would go on for ever. The depth limit ends it.
  if (depth_ >= OdDgLimits::kV7AssociationDepth) throw OdError("A point hangs on itself");
  // Puts the depth back when an error is thrown, too, and not only on return.
  const QScopedValueRollback deeper(depth_, depth_ + 1);
  const OdGePoint3d point = evaluate(a);
  known.emplace(&a, point);
  return point;
}

OdGePoint3d Resolver::evaluate(const AssocPointData& a) {
  CRecHeader& target = find(a.assocId);
  switch (a.assocType) {
    case AssocPointData::kLinear:
      // Without the cast, 1 of 4 would be divided as integers and give 0 instead of 0.25. A
      // divisor of 0 means the vertex itself.
      return pointOnSegment(target, a.linearVertex,
                            a.linearDivisor ? double(a.linearNumerator) / a.linearDivisor : 0);
    case AssocPointData::kIntersection:
      return intersectionPoint(target, find(a.intersectId), a.intersectVertex1, a.intersectVertex2,
                               a.intersectSelector);
    case AssocPointData::kArc: {
      const auto* const arc = dynamic_cast<CIsffArc*>(&target);
      return arc ? keyPointOfArc(*arc, a) : keyPointOfElement(target);
    }
    case AssocPointData::kProjection:
      // The word holds the vertex number together with the kAtVertex bit, which has to be masked
      // out. The stored fraction counts from the middle of the segment: -0.5 is its start, 0 the
      // middle and 0.5 its end. With the bit set, the fraction is ignored.
      return pointOnSegment(target, a.projectionWord & ~a.kAtVertex,
                            a.projectionWord & a.kAtVertex ? 0 : a.projectionFraction + 0.5);
    case AssocPointData::kBSplineCurve:
      return pointOnCurve(target, a.bsplineFraction);
    case AssocPointData::kSegment:
      return pointOnSegment(target, a.segmentVertex, a.segmentFraction);
    case AssocPointData::kOrigin:
      return keyPointOfElement(target);
    case AssocPointData::kIntersectionB:
      return intersectionPoint(target, find(a.intersectIdB), a.intersectVertexB1,
                               a.intersectVertexB2, a.intersectSelectorB);
    default:
      throw OdError(eInvalidInput);
  }
}

}  // namespace

// Each call starts with a fresh Resolver at depth 0; what earlier calls found is kept in the
// converter.
OdGePoint3d resolveV7Point(const Dgn7Converter& converter, const AssocPointData& place) {
  return place.assocType ? Resolver(converter).resolveAssociation(place) : place.point;
}

OdGePoint3d getV7Point(const Dgn7Converter& converter, const CIsffMultiLine& r, int i) {
  return Resolver(converter).pointOf(r, i);
}
