/*
 * Keeps a B-spline curve as flags plus lists of points, knots and weights in components, and turns
 * them into a kernel spline and back. Reading goes through definition(), which gathers flags and
 * lists into one Definition, and makeGeCurve, which builds the spline from it and keeps the result
 * until the definition differs. Setters of geometry fill in a Definition and hand it to
 * setDefinition, which builds the spline as a test before it stores anything. A curve is given
 * either by poles or by points it goes through, and the two kinds lay out their points
 * differently, so most steps branch on isThroughPoints or isFitPointCurve.
 */
#include "dgn/source/curves/OdDgBSplineCurve.h"

#include "dgn/source/curves/NURBSTools2.h"
#include "dgn/source/curves/OdDgBSplineData.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "kit/geometry/OdGeCurve2d.h"
#include "kit/geometry/OdGePlane.h"

ODDG_DEFINE_2D_AND_3D(OdDgBSplineCurve)
ODRX_DEFINE(OdDgBSplineCurve2dPE)
ODRX_DEFINE(OdDgBSplineCurve3dPE)

namespace {
template <class T>
OdSmartPtr<T> component(const OdDgElement& owner, OdDgOpenMode mode = kOdDgForRead) {
  // Where several components are of the type, the last one counts; null if there is none.
  OdSmartPtr<T> last;
  owner.components()->forEachOf<T>(mode, [&last](T& e) { last = &e; });
  return last;
}

// Writes a list into its component, which is there only while the list has something in it.
template <class T, class List>
void keep(OdDgElement& owner, const List& list, void (T::*set)(const List&),
          const OdSmartPtr<T>& fresh) {
  OdSmartPtr<T> e = component<T>(owner, kOdDgForWrite);
  if (list.isEmpty()) {
    // Erases all of the type, not just the last one that component found, or an earlier one would
    // then be taken for the list.
    owner.components()->eraseAll(T::rxClass());
  } else if (e) {
    ((*e).*set)(list);
  } else {
    ((*fresh).*set)(list);
    owner.components()->append(fresh.get());
  }
}
}  // namespace

// Of a curve through points, these are followed by two more: the first one moved along the curve's
// direction there, and the last one moved against it.
struct OdDgBSplineCurve::Definition {
  uint32_t flags = 0;
  OdGePoint3dArray points;
  OdGeKnotVector knots;
  OdGeDoubleArray weights;

  bool has(uint32_t flag) const { return flags & flag; }
  void set(uint32_t flag, bool on) { flags = on ? flags | flag : flags & ~flag; }
  bool isThroughPoints() const { return (flags & kKind) == kThroughPoints; }
  // Compares exactly, without a tolerance, so that the smallest edit counts as a new definition.
  // The display bits lie in the flags too, so switching the display also makes makeGeCurve build
  // the spline again.
  bool isSameAs(const Definition& d) const {
    const auto same = [](const auto& a, const auto& b) {
      return std::equal(a.begin(), a.end(), b.begin(), b.end());
    };
    return flags == d.flags && same(points, d.points) && same(knots, d.knots) &&
           same(weights, d.weights);
  }

  NURBSTools2::Direction direction() const {
    const bool endsMeet = !points.isEmpty() && NURBSTools2::meet(points.first(), points.last());
    return {orderOf(flags), points.size(), has(kClosed), knots, endsMeet};
  }

  // Undoes the layout described above: of 6 points, the first 4 are passed through, the start
  // tangent is points[4] - points[0] and the end tangent points[3] - points[5]. With fewer than 4
  // points there is no room for the two extra ones, and all are taken as points to go through.
  OdGeNurbCurve3d::FitData fitData() const {
    OdGeNurbCurve3d::FitData fit;
    fit.points = points;
    // Only whether knots are stored matters here; their values aren't used for a curve through
    // points.
    fit.knots = has(kKnotsStored) ? OdGe::kChord : OdGe::kUniform;
    const int n = points.size();
    if (n < 4) return fit;
    fit.startTangent = points[n - 2] - points[0];
    fit.endTangent = points[n - 3] - points[n - 1];
    fit.points.resize(n - 2);
    // A closed curve without directions gets the same one at both ends, the sum of its last and
    // first chords, so that it has no corner where it closes.
    if (has(kClosed) && fit.startTangent.isZeroLength() && fit.endTangent.isZeroLength())
      fit.startTangent = fit.endTangent = (points[n - 3] - points[n - 4]) + (points[1] - points[0]);
    return fit;
  }

  // Without directions at its ends, a closed curve through points goes on smoothly there.
  bool isRing() const {
    // More than 4 points leave at least 3 to go through. Of the last three points, the first is
    // the end of the curve and the others give the directions; if all meet the start, the curve
    // returns to it and both directions are zero.
    const int n = points.size();
    return has(kClosed) && n > 4 && std::all_of(points.end() - 3, points.end(), [&](const auto& p) {
             return NURBSTools2::meet(p, points[0]);
           });
  }
  // The middle one of several turns: what their ends are like doesn't reach over so many points.
  OdGeNurbCurve3d ring() const {
    constexpr int kReach = 16;
    OdGeNurbCurve3d::FitData fit = fitData();
    const OdGePoint3dArray turn = fit.points;
    // A turn of 5 points, the first repeated at the end, gives 1 + 16 / 5 = 4 turns before and 4
    // after, 9 in all. Each added turn starts at k = 1, as its first point is already there as the
    // last of the turn before.
    const int before = 1 + kReach / turn.size();
    for (int i = 0; i < 2 * before; ++i)
      for (int k = 1; k < turn.size(); ++k) fit.points.append(turn[k]);
    OdGeNurbCurve3d curve(fit);
    // Every turn has the same points and so an equal share of the interval; with 4 turns before,
    // the middle one runs from 4 to 5 lengths.
    const double length = curve.interval().length() / (2 * before + 1);
    curve.setInterval({before * length, (before + 1) * length});
    return curve;
  }

  // Raises OdError for a definition that makes no curve; setDefinition and makeGeCurve turn that
  // into a status. Missing weights of a rational curve count as 1.
  OdGeNurbCurve3d curve() const {
    if (isThroughPoints()) return isRing() ? ring() : OdGeNurbCurve3d(fitData());
    OdGeDoubleArray w = weights;
    if (has(kRational)) w.resize(points.size(), 1.0);
    return NURBSTools2::makeCurve(direction(), points, has(kRational) ? w : OdGeDoubleArray());
  }
};

void OdDgBSplineCurve::fields(OdDgFiler& f) {
  f.u32(flags_);
  uint32_t counts[2] = {};  // told by the components
  if (!f.reading()) {
    if (const auto poles = component<OdDgBSplinePoles>(*this))
      counts[0] = uint32_t(poles->getPoles().size());
    if (const auto knots = component<OdDgBSplineKnots>(*this))
      counts[1] = uint32_t(knots->getKnots().size());
  }
  // On reading, the counts are taken in only to move past them; the lists come from the
  // components.
  for (uint32_t& count : counts) f.u32(count);
}

OdDgBSplineCurve::Definition OdDgBSplineCurve::definition() const {
  Definition d;
  d.flags = flags_;
  if (const auto poles = component<OdDgBSplinePoles>(*this)) d.points = poles->getPoles();
  if (const auto knots = component<OdDgBSplineKnots>(*this)) d.knots = knots->getKnots();
  if (const auto weights = component<OdDgBSplineWeights>(*this)) d.weights = weights->getWeights();
  return d;
}

// The curve is built first and thrown away: if that raises an error, flags and components are
// still as they were.
OdResult OdDgBSplineCurve::setDefinition(const Definition& d) {
  prepareWrite();
  try {
    d.curve();
  } catch (const OdError& e) {
    return e.code();
  }
  // These two bits are worked out from the lists, whatever the caller left in the flags.
  flags_ = d.flags & ~(kKnotsStored | kFullKnots);
  if (!d.knots.isEmpty()) flags_ |= kKnotsStored;
  // More knots than poles can only be a whole vector: 6 poles of order 4 have 10 knots in a whole
  // one, but just 2 inner ones, or 5 when closed.
  if (d.knots.size() > d.points.size() && !d.isThroughPoints()) flags_ |= kFullKnots;
  const OdSmartPtr<OdDgBSplinePoles> poles =
      is3dForm() ? OdSmartPtr<OdDgBSplinePoles>(OdDgBSplinePoles3d::createObject().get())
                 : OdSmartPtr<OdDgBSplinePoles>(OdDgBSplinePoles2d::createObject().get());
  OdGePoint3dArray points = d.points;
  for (OdGePoint3d& p : points) p = inOwnForm(p);
  keep(*this, points, &OdDgBSplinePoles::setPoles, poles);
  keep<OdDgBSplineKnots, OdGeDoubleArray>(*this, d.knots, &OdDgBSplineKnots::setKnots,
                                          OdDgBSplineKnots::createObject());
  // The empty list makes keep erase the weights of a curve that is no longer rational.
  keep(*this, d.has(kRational) ? d.weights : OdGeDoubleArray(), &OdDgBSplineWeights::setWeights,
       OdDgBSplineWeights::createObject());
  return eOk;
}

bool OdDgBSplineCurve::getNurbCurve(OdGeNurbCurve3d& curve) const {
  OdGeCurve3dPtr known;
  if (makeGeCurve(known, 0) != eOk) return false;
  // The cast holds because makeGeCurve gives out nothing but OdGeNurbCurve3d. The caller gets a
  // copy and can change it without touching the kept spline.
  curve = static_cast<const OdGeNurbCurve3d&>(*known);
  return true;
}

OdResult OdDgBSplineCurve::makeGeCurve(OdGeCurve3dPtr& curve, double) const {
  // The definition is gathered anew for each query, so that a change made directly in a component
  // is noticed. A failure is remembered as well: askedOf_ is set while asked_ is null, and the
  // same bad definition isn't tried again.
  if (const Definition now = definition(); !askedOf_ || !askedOf_->isSameAs(now)) {
    try {
      asked_ = std::make_shared<OdGeNurbCurve3d>(now.curve());
    } catch (const OdError&) {
      asked_ = nullptr;
    }
    askedOf_ = std::make_shared<Definition>(now);
  }
  if (asked_) curve = asked_;
  return asked_ ? eOk : eDegenerateGeometry;
}

void OdDgBSplineCurve::setDisplay(Display what, bool on) {
  prepareWrite();
  flags_ = on ? flags_ | what : flags_ & ~what;
}

bool OdDgBSplineCurve::isPeriodic() const {
  OdGeNurbCurve3d curve;
  // The closed flag alone isn't enough; the ends of the resulting spline must also meet.
  return isClosed() && getNurbCurve(curve) && curve.isClosed(toleranceAt(curve.startPoint()));
}

OdResult OdDgBSplineCurve::pointAt(const OdGePoint3dArray& points, int index,
                                   OdGePoint3d& point) const {
  // Comes before the check of the index, so a definition that is no curve gives
  // eDegenerateGeometry for whatever index is asked.
  if (!getGeCurve()) return eDegenerateGeometry;
  if (index < 0 || index >= points.size()) return eInvalidIndex;
  point = points[index];
  return eOk;
}

OdResult OdDgBSplineCurve::getPoleAt(int index, OdGePoint3d& pole) const {
  return pointAt(getPoles(), index, pole);
}

OdResult OdDgBSplineCurve::getFitPointAt(int index, OdGePoint3d& point) const {
  return isFitPointCurve() ? pointAt(getFitPoints(), index, point) : eWrongObjectType;
}

// Null when nothing is attached to the class for this form; the callers then fall back on
// OdDgCurveElement.
static const OdDgBSplineCurvePE* extensionOf(const OdDgBSplineCurve& e) {
  const OdRxClass* kind =
      e.is3dElement() ? OdDgBSplineCurve3dPE::rxClass() : OdDgBSplineCurve2dPE::rxClass();
  return static_cast<const OdDgBSplineCurvePE*>(e.isA()->getX(kind));
}

OdResult OdDgBSplineCurve::getParamAtPoint(const OdGePoint3d& point, double& param) const {
  if (const auto* extension = extensionOf(*this))
    return extension->getParamAtPoint(*this, point, param);
  return OdDgCurveElement::getParamAtPoint(point, param);
}

OdResult OdDgBSplineCurve::getArea(double& area) const {
  if (const auto* extension = extensionOf(*this)) return extension->getArea(*this, area);
  return OdDgCurveElement::getArea(area);
}

OdResult OdDgBSplineCurve::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  OdGeNurbCurve3d curve;
  if (!getNurbCurve(curve)) return eDegenerateGeometry;
  try {
    extents = curve.extents();
  } catch (const OdError&) {  // of knots that make no curve; a design must be saved all the same
    return eDegenerateGeometry;
  }
  return eOk;
}

uint32_t OdDgBSplineCurve::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  return OdDgCurveElement::setAttributesOwn(traits) | (isClosed() ? kDependsOnRegenType : kNone);
}

// Poles that were given are returned even if they make no curve. Those of a curve through points
// have to be computed, and the list is empty when that fails.
OdGePoint3dArray OdDgBSplineCurve::getPoles() const {
  if (!isFitPointCurve()) return definition().points;
  const OdGeCurve3dPtr curve = getGeCurve();  // which isn't fitted anew for each pole
  return curve ? static_cast<const OdGeNurbCurve3d&>(*curve).controlPoints() : OdGePoint3dArray();
}

OdGePoint3dArray OdDgBSplineCurve::getFitPoints() const {
  return isFitPointCurve() ? definition().fitData().points : OdGePoint3dArray();
}

OdResult OdDgBSplineCurve::setNurbsData(int order, bool rational, bool closed,
                                        const OdGePoint3dArray& poles, const OdGeKnotVector& knots,
                                        const OdGeDoubleArray& weights) {
  prepareWrite();
  // The order is kept less 2 in five bits, so 33 is the highest that fits. One below 2 means that
  // the present order stays.
  if (order > 33) return eInvalidInput;
  if (order < 2) order = getOrder();
  Definition d;
  d.flags = (flags_ & ~(kKind | kOrder)) | uint32_t(order - 2);
  d.set(kRational, rational);
  d.set(kClosed, closed);
  d.points = poles;
  d.weights = weights;
  if (rational) d.weights.resize(poles.size(), 1.0);
  try {
    d.knots = knots;
    // direction() reads d.knots, so the caller's knots must be in place before they are brought
    // into the form that is stored.
    d.knots = NURBSTools2::makeStoredKnots(d.direction());
  } catch (const OdError& e) {
    return e.code();
  }
  return setDefinition(d);
}

// False where the ends meet in a corner, which a closed curve of a design can't have.
static bool isSmoothlyClosed(const OdGeNurbCurve3d& curve) {
  if (!curve.isClosed()) return false;
  OdGeVector3d first, last;
  curve.evalPoint(curve.interval().lower, &first);
  curve.evalPoint(curve.interval().upper, &last);
  // Compares directions only; the derivatives may differ in length.
  return first.isCodirectionalTo(last, 1e-6);
}

OdResult OdDgBSplineCurve::setFromNurbCurve(const OdGeNurbCurve3d& curve) {
  const OdGeNurbCurve3d::FitData* fit = curve.fitData();
  // A definition has room for a direction at each end and for chord or even spacing. Curves with
  // tangents at their points or with square root spacing are therefore stored by their poles, as
  // are those without fit data. These are clamped and stored as open, even if their ends meet.
  if (!fit || !fit->tangents.isEmpty() || fit->knots == OdGe::kSqrtChord) {
    OdGeNurbCurve3d c = curve;
    c.clampEnds();
    return setNurbsData(c.degree() + 1, c.isRational(), false, c.controlPoints(), c.knots(),
                        c.weights());
  }
  Definition d;
  // The low bits of the constant hold 2, which orderOf reads as order 4.
  d.flags = (flags_ & ~(kKind | kRational | kOrder)) | kThroughPoints | 0xE00002;
  d.set(kClosed, isSmoothlyClosed(curve));
  d.points = fit->points;
  // The reverse of fitData: a last point (10, 0) with the end tangent (0, 2) is stored as (10,
  // -2), and (10, 0) - (10, -2) gives the tangent back.
  d.points.append(fit->points.first() + fit->startTangent);
  d.points.append(fit->points.last() - fit->endTangent);
  if (fit->knots == OdGe::kChord) {
    // Must be set here, although setDefinition works it out again, because its test curve already
    // chooses the spacing by this bit.
    d.flags |= kKnotsStored;
    // Scaled so that the last one is 1: 0, 5, 20 become 0, 0.25, 1.
    for (double k : curve.knots()) d.knots.append(k / curve.knots().last());
  }
  return setDefinition(d);
}

OdResult OdDgBSplineCurve::setFromNurbCurve2d(const OdGeNurbCurve2d& curve) {
  return setFromGeCurve(curve.in3d());
}

OdResult OdDgBSplineCurve::getPlane(OdGePlane& plane) const {
  constexpr double kFlatness = 1e-4;  // of its size
  OdGeNurbCurve3d curve;
  if (!getNurbCurve(curve)) return eDegenerateGeometry;
  OdGeExtents3d box;
  for (const OdGePoint3d& p : curve.controlPoints()) box.addPoint(p);
  // Poles in a box with a diagonal of 1000 may lie 0.1 off the plane; for tiny curves kGeTol is
  // the lower limit.
  const double tolerance = std::max(kFlatness * box.min.distanceTo(box.max), kGeTol);
  return curve.isPlanar(plane, tolerance) ? eOk : eNotApplicable;
}

bool OdDgBSplineCurve::getElementNormal(OdGeVector3d& normal) const {
  // Also what the caller finds in normal when false is returned.
  normal = OdGeVector3d::kZAxis;
  if (!is3dForm()) return true;
  OdGeNurbCurve3d curve;
  if (!getNurbCurve(curve)) return false;
  normal = computePointsNormal(curve.controlPoints(), true);
  return true;
}

bool OdDgBSplineCurve::getStrokePoints(OdGePoint3dArray& points, double deviation) const {
  const int before = points.size();
  try {
    return OdDgCurveElement::getStrokePoints(points, deviation);
  } catch (const OdError&) {
    // Sampling may have added points before it failed. They are dropped, while those the caller
    // had already are kept.
    points.resize(before);
    points.append(isFitPointCurve() ? getFitPoints() : getPoles());
    return true;
  }
}

OdResult OdDgBSplineCurve::setClosed(bool closed) {
  if (closed == isClosed()) return eOk;
  Definition d = definition();
  d.set(kClosed, closed);
  const int n = d.points.size();
  if (!d.isThroughPoints()) {
    // Inner knots that the new state needs: 8 poles of order 4 take 7 when closed and 4 when open.
    // A list of another length is dropped, which leaves the curve with even knots.
    const int inner = closed ? n - 1 : n - getOrder();
    if (d.knots.size() != inner) d.knots.clear();
  } else if (closed && n >= 4) {
    OdGeNurbCurve3d::FitData fit = d.fitData();
    // Has to precede the closing point below, while the last point is still the neighbour of the
    // first. For (0, 0), (4, 0), (4, 3) the direction at the start runs from (4, 3) to (4, 0),
    // that is (0, -1).
    if ((d.points[n - 2] - d.points[0]).isZeroLength())
      fit.startTangent = (fit.points.at(1) - fit.points.last()).normal();
    if (!fit.points.first().isEqualTo(fit.points.last()))
      fit.points.append(OdGePoint3d(d.points[0]));
    d.points = fit.points;
    d.points.append(fit.points.first() + fit.startTangent);
    // The start tangent serves for both ends, so that the curve goes on in the same direction
    // where it closes.
    d.points.append(fit.points.last() - fit.startTangent);
  }
  return setDefinition(d);
}

void OdDgBSplineCurve::reverse() {
  Definition d = definition();
  const int n = d.points.size();
  // The two points behind the last one of a curve through points change places.
  const int body = d.isThroughPoints() && n >= 4 ? n - 2 : n;
  std::reverse(d.points.begin(), d.points.begin() + body);
  // With 4 points to go through, p0 p1 p2 p3 S E becomes p3 p2 p1 p0 E S. The new start tangent E
  // - p3 is the old end tangent p3 - E turned round.
  std::reverse(d.points.begin() + body, d.points.end());
  // Filled up before the reversal, or a short list would end up with the wrong poles.
  if (d.has(kRational)) d.weights.resize(n, 1.0);
  std::reverse(d.weights.begin(), d.weights.end());
  if (d.has(kClosed) && !d.isThroughPoints() && n >= getOrder() &&
      !NURBSTools2::isClosedByPoles(definition().direction())) {
    // The poles that come twice as it goes around stay those of the first span.
    const int shift = getOrder() - 1;
    // For order 4 and poles 0 to 5, the reversed 5 4 3 2 1 0 becomes 2 1 0 5 4 3. The check of n
    // against the order keeps the shift within the list.
    std::rotate(d.points.begin(), d.points.end() - shift, d.points.end());
    if (d.has(kRational)) std::rotate(d.weights.begin(), d.weights.end() - shift, d.weights.end());
  }
  std::reverse(d.knots.begin(), d.knots.end());
  // Mirrors knots that run from 0 to 1, and having been reversed they rise again: 0.2, 0.5 become
  // 0.5, 0.8.
  for (double& k : d.knots) k = 1 - k;
  if (const OdResult failed = setDefinition(d)) throw OdError(n ? failed : eDegenerateGeometry);
}

OdResult OdDgBSplineCurve::getSplitCurvesAt(
    const OdGeDoubleArray& params, std::vector<OdSmartPtr<OdDgCurveElement>>& pieces) const {
  OdGeNurbCurve3d curve;
  if (!getNurbCurve(curve)) return eDegenerateGeometry;
  for (const OdGeNurbCurve3d& part : curve.splitAt(params)) {
    const auto piece = odNewInForm<OdDgBSplineCurve>(is3dForm());
    piece->copySymbologyFrom(*this);
    // Built from poles and knots alone, without fit data, so that setFromNurbCurve stores the
    // piece by its poles and doesn't fit it again. A piece that can't be stored is left out, and
    // the status is still eOk.
    const OdGeNurbCurve3d byPoles(part.degree(), part.knots(), part.controlPoints(),
                                  part.weights());
    if (piece->setFromNurbCurve(byPoles) == eOk) pieces.push_back(piece);
  }
  return eOk;
}

OdResult OdDgBSplineCurve::setFromGeCurve(const OdGeCurve3d& curve, double) {
  prepareWrite();
  switch (curve.type()) {
    case OdGe::kNurbCurve3d:
      return setFromNurbCurve(static_cast<const OdGeNurbCurve3d&>(curve));
    // Arcs and lines are converted to splines first; other types are refused and leave the curve
    // as it is.
    case OdGe::kCircArc3d:
    case OdGe::kEllipArc3d:
      return setFromNurbCurve(OdGeNurbCurve3d(static_cast<const OdGeEllipArc3d&>(curve)));
    case OdGe::kLineSeg3d:
      return setFromNurbCurve(OdGeNurbCurve3d(static_cast<const OdGeLineSeg3d&>(curve)));
    default:
      return eNotImplementedYet;
  }
}

std::optional<OdGePoint3d> OdDgBSplineCurve::referencePoint() const {
  if (isClosed()) return lowestCorner();
  const OdGePoint3dArray points = isFitPointCurve() ? getFitPoints() : getPoles();
  // An open curve without points has no reference point.
  return points.isEmpty() ? std::nullopt : std::optional(points.first());
}

bool OdDgBSplineCurve::worldDrawOwn(OdGiWorldDraw& draw) const {
  OdGeNurbCurve3d curve;
  if (!getNurbCurve(curve)) return true;
  OdGiGeometry& out = draw.geometry();
  OdGiSubEntityTraits& traits = draw.subEntityTraits();
  const auto ownLine = [&] {
    const bool thick = is3dForm() && std::fabs(getThickness()) > kGeTol;
    // Only an open curve without thickness goes out as a spline at once; the others are sampled
    // first.
    if (!isClosed() && !thick) return out.nurbs(curve);
    OdGePoint3dArray points;
    curve.samplePoints(scaledDrawDeviation(draw, kOdGiCurveDeviation, curve.startPoint()), points);
    OdGiSavedTraits saved(traits);
    traits.set(&OdGiTraits::drawFlags,
               traits.get().drawFlags | OdGiTraits::kOneLinetypeForPolyline);
    OdGePlane plane;
    // Thickness needs the normal of a plane. If the points lie in none, an open curve is drawn as
    // a spline after all, and a closed one as a face.
    if (thick && plane.fit(points, 1e-6) != OdGePlane::kNotCoplanar) {
      const OdGeVector3d normal = computePointsNormal(points, false);
      return out.polyline(points.size(), points.getPtr(), &normal);
    }
    if (!isClosed()) return out.nurbs(curve);
    is3dForm() ? drawFace(draw, points) : out.polygon(points.size(), points.getPtr());
  };
  const auto shape = [&] {
    try {
      if (isCurveDisplayed()) ownLine();
    } catch (const OdError&) {
      // Knots that make no curve cost the line alone.
    }
  };
  if (isClosed())
    drawArea(draw, shape);
  else
    shape();

  // A curve through points has no polygon drawn, even with the display bit set.
  if (!isPolygonDisplayed() || isFitPointCurve()) return true;
  const OdGePoint3dArray poles = getPoles();
  OdGiSavedTraits saved(traits);
  const int weight = traits.get().lineWeight;
  traits.set(&OdGiTraits::lineWeight, 5);
  out.polypoint(poles.size(), poles.getPtr());
  // The weight set above is for the pole marks only; the lines between them get the curve's own
  // back.
  traits.set(&OdGiTraits::lineWeight, weight);
  if (database()) traits.set(&OdGiTraits::linetype, OdGiId(database()->getLineStyleId(2)));
  traits.set(&OdGiTraits::drawFlags, traits.get().drawFlags | OdGiTraits::kOneLinetypeForPolyline);
  out.polyline(poles.size(), poles.getPtr());
  return true;
}
