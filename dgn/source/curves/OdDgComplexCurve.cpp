/*
 * Answers curve queries for a chain of elements by turning it into a list of segments, one for
 * each usable component and one for each gap wider than the tolerance. A query turns its parameter
 * or point into a distance along the list, finds the segment there and leaves the rest to that
 * segment's component. The list is kept between queries and rebuilt when an element at some depth
 * has another revision. Strokes, extents, drawing and exploding go over the components directly
 * and don't need the list.
 */
#include "dgn/source/curves/OdDgComplexCurve.h"

#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "kit/geometry/OdGeCompositeCurve3d.h"

ODRX_DEFINE(OdDgComplexCurve)
ODRX_DEFINE(OdDgComplexString)
ODRX_DEFINE(OdDgComplexShape)

void OdDgComplexCurve::add(OdDgElement* component) {
  prepareWrite();
  components()->append(component);
  if (component->isErased()) component->erase(false);
}

// --- the pieces

template <class Revisions>
static void addRevisions(const OdDgElement& e, Revisions& all) {
  // The address goes in with the revision, so a component that is added, dropped or moved to
  // another place makes the lists differ even when no revision does.
  all.emplace_back(&e, e.revision());
  if (!e.components()) return;
  for (const OdDgElementId& id : e.components()->ids())
    if (const OdDgElementPtr part = id.openElement()) addRevisions(*part, all);
}

// Gathering the revisions opens the components at all depths, so each query pays for that walk,
// though not for the lengths. The reference leads into the cache: it holds only until a call after
// a change rebuilds the list. An empty list is kept like a full one, so a chain that failed isn't
// tried again until something in it changes.
const OdDgComplexCurve::Segments& OdDgComplexCurve::getSegments() const {
  Revisions now;
  addRevisions(*this, now);
  if (now != segmentsOf_) {
    segments_ = rebuildSegments();
    segmentsOf_ = std::move(now);
  }
  return segments_;
}

// Two components of lengths 3 and 5 with a gap of 2 give three segments: the first has the
// parameters 0 to 1, the gap 1 to 2, the second 2 to 3. A closed chain gets one more when its last
// end misses its first start.
OdDgComplexCurve::Segments OdDgComplexCurve::rebuildSegments() const {
  Segments segments;
  const auto bridgeTo = [&segments](const OdGePoint3d& to) {
    const OdGePoint3d from = segments.back().end;
    if (!from.isEqualTo(to, toleranceAt(to)))
      segments.push_back({std::nullopt, from, to, from.distanceTo(to)});
  };
  for (size_t i = 0; i < components()->ids().size(); ++i) {
    // The index is the place among all ids, also those skipped below for not being curves, since
    // componentOf looks it up there.
    Segment s{i, {}, {}};
    const auto curve = componentOf(s);
    if (!curve) continue;
    // One component that can't tell its ends empties the whole list, and the queries that need
    // segments then answer eDegenerateGeometry instead of measuring a part of the chain.
    double last = 0;
    if (curve->getStartPoint(s.start) || curve->getEndPoint(s.end) || curve->getEndParam(last))
      return {};
    curve->getDistAtParam(last, s.length);
    if (!segments.empty()) bridgeTo(s.start);
    segments.push_back(s);
  }
  // The start is copied because bridgeTo takes a reference and makes the vector grow that holds
  // the original.
  if (isClosed() && !segments.empty()) bridgeTo(OdGePoint3d(segments.front().start));
  return segments;
}

// Null for a joining line, and also for a component that doesn't open as a curve; evaluate takes
// both as straight.
OdSmartPtr<OdDgCurveElement> OdDgComplexCurve::componentOf(const Segment& s) const {
  return s.component ? components()->ids()[*s.component].open<OdDgCurveElement>() : nullptr;
}

// Needs at least one segment. With lengths 3, 2 and 5 the parameter 1.5 gives 3 + 0.5 * 2 = 4. The
// loop stops at the last segment, so in an open chain 3.5 gives 5 + 1.5 * 5 = 12.5, and -0.5 gives
// -1.5 by the first.
double OdDgComplexCurve::distanceOf(const Segments& segments, double param) const {
  if (isClosed()) param = wrapped(param, double(segments.size()));
  double distance = 0;
  size_t i = 0;
  for (; i + 1 < segments.size() && param >= double(i + 1); ++i) distance += segments[i].length;
  return distance + (param - double(i)) * segments[i].length;
}

// The inverse of distanceOf: with lengths 3, 2 and 5 the distance 4 leaves 1 after the first
// segment, half of the second, hence 1.5.
OdResult OdDgComplexCurve::paramOf(const Segments& segments, double distance, double& param) const {
  if (segments.empty()) return eDegenerateGeometry;
  if (isClosed()) distance = wrapped(distance, distanceOf(segments, double(segments.size())));
  size_t i = 0;
  for (; i + 1 < segments.size() && distance >= segments[i].length; ++i)
    distance -= segments[i].length;
  const double length = segments[i].length;
  // A segment without length can't be divided by. When nothing is left to go, its end is meant:
  // lengths 3 and 0 with the distance 3 give 2, the end parameter of the chain. A remainder can't
  // be placed on it and is refused.
  if (length <= kGeTol && std::fabs(distance) > kGeTol) return eInvalidInput;
  param = double(i) + (length > kGeTol ? distance / length : 1);
  return eOk;
}

OdResult OdDgComplexCurve::getStartParam(double& param) const {
  param = 0;
  return eOk;
}

OdResult OdDgComplexCurve::getEndParam(double& param) const {
  const size_t count = getSegments().size();
  if (count) param = double(count);
  return count ? eOk : eDegenerateGeometry;
}

OdResult OdDgComplexCurve::getStartPoint(OdGePoint3d& point) const {
  const Segments& segments = getSegments();
  if (segments.empty()) return eDegenerateGeometry;
  point = segments.front().start;
  return eOk;
}

OdResult OdDgComplexCurve::getEndPoint(OdGePoint3d& point) const {
  const Segments& segments = getSegments();
  if (segments.empty()) return eDegenerateGeometry;
  point = segments.back().end;
  return eOk;
}

OdResult OdDgComplexCurve::getDistAtParam(double param, double& distance) const {
  const Segments& segments = getSegments();
  if (segments.empty()) return eDegenerateGeometry;
  distance = distanceOf(segments, param);
  return eOk;
}

OdResult OdDgComplexCurve::getParamAtDist(double distance, double& param) const {
  return paramOf(getSegments(), distance, param);
}

// Goes by distance, since a component's own parameter needn't grow evenly with its length as the
// chain's does.
OdResult OdDgComplexCurve::evaluate(double param, Wanted wanted, Place& place) const {
  const Segments& segments = getSegments();
  if (segments.empty()) return eDegenerateGeometry;
  double distance = distanceOf(segments, param);
  auto s = segments.begin();
  // At a joint the earlier segment answers, because the distance has to pass its end by more than
  // the tolerance. Segments without length are stepped over, so that one is used only when it is
  // the last.
  for (; s + 1 != segments.end() && (distance > s->length + kGeTol || s->length <= kGeTol); ++s)
    distance -= s->length;
  if (wanted != kPoint && (distance < -kGeTol || distance > s->length + kGeTol))
    return eInvalidInput;
  const auto curve = componentOf(*s);
  if (!curve || s->length <= kGeTol) {
    // The derivative of a line is its full vector, as one unit of the chain's parameter spans it;
    // the second derivative stays as it was.
    place.first = s->end - s->start;
    place.point = s->start + place.first * (s->length > kGeTol ? distance / s->length : 0);
    return eOk;
  }
  double own = 0;
  const OdResult status = curve->getParamAtDist(distance, own);
  return status ? status : curve->evaluate(own, wanted, place);
}

// The first segment that holds the point wins, so a chain that crosses itself gives the smaller
// parameter.
OdResult OdDgComplexCurve::getParamAtPoint(const OdGePoint3d& point, double& param) const {
  const Segments& segments = getSegments();
  double before = 0;
  for (const Segment& s : segments) {
    double own = 0, along = s.start.distanceTo(point);
    OdGePoint3d there;
    const auto curve = componentOf(s);
    // A component's eOk isn't enough: OdDgCurve gives the nearest parameter for a point off the
    // curve as well. The point is therefore evaluated again and compared before its distance is
    // used.
    const bool isOn = !curve ? OdGeLineSeg3d(s.start, s.end).isOn(point, toleranceAt(point))
                             : curve->getParamAtPoint(point, own) == eOk &&
                                   curve->getPointAtParam(own, there) == eOk &&
                                   there.isEqualTo(point, toleranceAt(point)) &&
                                   curve->getDistAtParam(own, along) == eOk;
    if (isOn) return paramOf(segments, before + along, param);
    before += s.length;
  }
  return segments.empty() ? eDegenerateGeometry : eInvalidInput;
}

OdResult OdDgComplexCurve::getArea(double& area) const {
  const OdResult status = OdDgCurveElement::getArea(area);
  return status == eNotApplicable ? eNotImplementedYet : status;
}

// Pieces without length are left out; a line string goes straight over its breaks.
OdResult OdDgComplexCurve::makeGeCurve(OdGeCurve3dPtr& curve, double tolerance) const {
  std::vector<OdGeCurve3dPtr> parts;
  for (const Segment& s : getSegments()) {
    OdGeCurve3dPtr part;
    if (s.length <= kGeTol) continue;
    const auto component = componentOf(s);
    OdGePoint3dArray points;
    // A component without a geometry curve is replaced by its strokes; one that has neither is
    // left out.
    if (!component)
      part = std::make_shared<OdGeLineSeg3d>(s.start, s.end);
    else if (component->getGeCurve(part, tolerance) != eOk && component->getStrokePoints(points, 0))
      part = std::make_shared<OdGePolyline3d>(points);
    if (part) parts.push_back(part);
  }
  if (parts.empty()) return eDegenerateGeometry;
  curve = std::make_shared<OdGeCompositeCurve3d>(parts);
  return eOk;
}

// The first arc, ellipse or B-spline that knows its normal settles the answer, and points gathered
// until then are dropped. The strokes of the other components count only when none does. In 2D it
// is the Z axis.
bool OdDgComplexCurve::getElementNormal(OdGeVector3d& normal) const {
  constexpr double kDeviation = 1e-4;
  normal = OdGeVector3d::kZAxis;
  if (!is3dForm()) return true;
  OdGePoint3dArray points;
  for (const OdDgElementId& id : components()->ids()) {
    const auto part = id.open<OdDgCurveElement>();
    if (!part) continue;
    if (!odDgIsOneOf(part->getElementType(),
                     {OdDgType::kArc, OdDgType::kEllipse, OdDgType::kBSplineCurve}))
      part->getStrokePoints(points, kDeviation);
    else if (part->getElementNormal(normal))
      return true;
  }
  if (points.size() < 2) return false;
  normal = computePointsNormal(points, true);
  return true;
}

// The new parts are all made before the old components are erased, so a piece that can't be
// converted leaves the chain as it was.
OdResult OdDgComplexCurve::setFromGeCurve(const OdGeCurve3d& curve, double tolerance) {
  prepareWrite();
  if (curve.type() != OdGe::kCompositeCurve3d) return eWrongObjectType;
  std::vector<OdDgElementPtr> parts;
  for (const OdGeCurve3dPtr& c : static_cast<const OdGeCompositeCurve3d&>(curve).components()) {
    OdSmartPtr<OdDgCurveElement> part;
    if (const OdResult failed = createFromGeCurve(*c, part, tolerance)) return failed;
    part->copySymbologyFrom(*this);
    parts.push_back(part->convertTo(is3dForm()));
  }
  components()->eraseAll(OdDgElement::rxClass());
  for (const OdDgElementPtr& part : parts) components()->append(part);
  return eOk;
}

// Both steps are needed: A to B, B to C becomes C to B, B to A. With only one of them the ends
// would no longer meet and joining lines would appear.
void OdDgComplexCurve::reverse() {
  prepareWrite();
  components()->forEachOf<OdDgCurveElement>(kOdDgForWrite,
                                            [](OdDgCurveElement& e) { e.reverse(); });
  components()->reverse();
}

bool OdDgComplexCurve::collectComplexStrokes(OdGePoint3dArray& points, double deviation,
                                             bool keepOrientation) const {
  OdGePoint3dArray all;
  int pieces = 0;
  components()->forEachOf<OdDgCurveElement>(kOdDgForRead, [&](OdDgCurveElement& e) {
    OdGePoint3dArray piece;
    if (!e.getStrokePoints(piece, deviation) || piece.isEmpty()) return;
    const auto turn = [](OdGePoint3dArray& p) { std::reverse(p.begin(), p.end()); };
    if (!keepOrientation && ++pieces == 2) {
      // The first piece may run either way: the ends that are closest to each other meet.
      const double apart[] = {
          all.first().distanceTo(piece.first()), all.first().distanceTo(piece.last()),
          all.last().distanceTo(piece.first()), all.last().distanceTo(piece.last())};
      // The index tells who turns: 0 and 1 start from the first point of what is there, so that is
      // turned; 1 and 3 meet the last point of the new piece, so that is turned. With (5,0) to
      // (0,0) and then (5,0) to (9,0) the index is 0, and the result runs from (0,0) to (9,0).
      // Later pieces have a fixed end to meet, and only they may turn.
      const long nearest = std::min_element(apart, apart + 4) - apart;
      if (nearest < 2) turn(all);
      if (nearest % 2) turn(piece);
    } else if (!keepOrientation && pieces > 2 &&
               all.last().distanceTo(piece.last()) <= all.last().distanceTo(piece.first())) {
      turn(piece);
    }
    for (const OdGePoint3d& p : piece)
      if (all.isEmpty() || !all.last().isEqualTo(p)) all.append(p);
  });
  points.append(all);
  return !all.isEmpty();
}

OdResult OdDgComplexCurve::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  components()->forEachOf<OdDgGraphicsElement>(
      kOdDgForRead, [&into](OdDgGraphicsElement& e) { into.push_back(OdDgElementPtr(e.clone())); });
  return eOk;
}

// Joining lines run between component ends, so the box around the components holds them too.
OdResult OdDgComplexCurve::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  extents = components()->getExtents();
  return eOk;
}

bool OdDgComplexString::worldDrawOwn(OdGiWorldDraw& draw) const {
  const OdDgContextSymbologyFix fix(draw.subEntityTraits());
  OdGePoint3d end;
  bool any = false;
  // The line over a gap is drawn just before the component that follows it. An element without a
  // start point is drawn but leaves the remembered end alone, so the next curve is still joined to
  // the one before it.
  components()->forEachOf<OdDgGraphicsElement>(kOdDgForRead, [&](OdDgGraphicsElement& e) {
    OdGePoint3d line[] = {end, end};
    const auto curve = OdDgCurveElement::cast(&e);
    const bool placed = curve && curve->getStartPoint(line[1]) == eOk;
    const double tol = scaledDrawDeviation(draw, kOdGiCurveDeviation, line[1]);
    if (any && placed && !line[0].isEqualTo(line[1], std::max(tol, kGeTol)))
      draw.geometry().polyline(2, line);
    draw.geometry().draw(&e);
    if (placed) any = curve->getEndPoint(end) == eOk;
  });
  return true;
}

bool OdDgComplexShape::worldDrawOwn(OdGiWorldDraw& draw) const {
  const OdDgContextSymbologyFix fix(draw.subEntityTraits());
  OdGePoint3d start;
  getCurveStartPoint(*this, start);
  OdGePoint3dArray outline;
  // The components keep their stored direction here, unlike in getStrokePoints. Without strokes
  // nothing is drawn.
  if (collectComplexStrokes(outline, scaledDrawDeviation(draw, kOdGiCurveDeviation, start), true))
    drawArea(draw, [&] { drawFace(draw, outline); });
  return true;
}
