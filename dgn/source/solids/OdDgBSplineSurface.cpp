/*
 * Keeps a B-spline surface as flag words and component elements, and turns these into a geometric
 * surface and back. Reading gathers the components into a Definition, checks it and builds the
 * surface; setting runs the same checks on the new data before it replaces any component.
 * Boundaries are components too, joined into loops by their number. The order of the components
 * matters, since rows of poles and weights are told apart by their position alone.
 */
#include "dgn/source/solids/OdDgBSplineSurface.h"

#include "dgn/source/curves/OdDgBSplineData.h"
#include "dgn/source/elements/CDGComplexGeneral.h"

ODRX_DEFINE(OdDgBSplineSurface)

namespace {
// Orders are stored less 2 in five bits, so order 4 is kept as 2 and the range is 2 to 33. The
// closed bits differ because 0x40 in the U word already means that the control net is displayed.
constexpr uint32_t kOrderMask = 0x1F, kRational = 0x80, kUClosed = 0x100, kVClosed = 0x40;
constexpr uint32_t kFullUKnots = 0x8000000, kFullVKnots = 0x80;
constexpr int kLeastOrder = 2, kMostOrder = kLeastOrder + kOrderMask;

template <class T, class Each>
void forEachPart(const OdDgElement& owner, Each each) {
  owner.components()->forEachOf<T>(kOdDgForRead, each);
}
}  // namespace

// The surface in plain arrays, independent of the components. Poles and weights lie row by row
// with u running fastest.
struct OdDgBSplineSurface::Definition {
  NURBSTools2::Direction u, v;
  OdGePoint3dArray poles;
  OdGeDoubleArray weights;

  const OdGePoint3d& pole(int i, int j) const { return poles.at(i + j * u.poles); }

  // The endsMeet marks are left out, as check() derives them from the poles.
  bool isSameAs(const Definition& d) const {
    const auto same = [](const NURBSTools2::Direction& a, const NURBSTools2::Direction& b) {
      return a.order == b.order && a.poles == b.poles && a.closed == b.closed && a.knots == b.knots;
    };
    return same(u, d.u) && same(v, d.v) && poles == d.poles && weights == d.weights;
  }

  // Tells the directions whether their ends meet. Raises eInvalidInput for what doesn't fit.
  void check() {
    // A net of 4 by 3 needs 12 poles and either no weights or 12. The product is taken in 64 bits
    // so that large counts can't overflow into a match.
    if (u.poles < 1 || qint64(u.poles) * v.poles != poles.size() ||
        (!weights.isEmpty() && weights.size() != poles.size()))
      throw OdError(eInvalidInput);
    // A direction's ends meet only if they do so in every row or column; a single open one is
    // enough to clear the mark.
    u.endsMeet = v.endsMeet = v.poles > 0;
    for (int j = 0; j < v.poles; ++j)
      u.endsMeet &= NURBSTools2::meet(pole(0, j), pole(u.poles - 1, j));
    for (int i = 0; i < u.poles && v.endsMeet; ++i)
      v.endsMeet = NURBSTools2::meet(pole(i, 0), pole(i, v.poles - 1));
    if (!NURBSTools2::knotsFit(u) || !NURBSTools2::knotsFit(v)) throw OdError(eInvalidInput);
  }

  // Raises eInvalidInput or eGeneralModelingFailure.
  OdGeNurbSurface surface() const {
    // The number of control points follows from the full knots: 10 knots of order 4 give degree 3
    // and 6 control points, which may be more than the poles that are stored.
    const auto opened = [](const NURBSTools2::Direction& d) {
      const OdGeKnotVector knots = NURBSTools2::makeFullKnots(d);
      return OdGeNurbSurface::Direction{d.order - 1, knots.size() - d.order, knots};
    };
    const OdGeNurbSurface::Direction along = opened(u), across = opened(v);
    OdGePoint3dArray net;
    OdGeDoubleArray netWeights;
    for (int i = 0; i < along.controlPoints; ++i)
      for (int j = 0; j < across.controlPoints; ++j) {
        // Indices beyond the stored poles wrap round to the first ones. With 4 poles in u, i = 5
        // and j = 1 take pole 1 of the second row, at 5. The net comes out with v running fastest,
        // the opposite of the stored order.
        const int at = i % u.poles + j % v.poles * u.poles;
        net.append(poles.at(at));
        if (!weights.isEmpty()) netWeights.append(weights.at(at));
      }
    return OdGeNurbSurface(along, across, net, netWeights);
  }
};

void OdDgBSplineSurface::fields(OdDgFiler& f) {
  uint32_t poles = 0, rows = 0, vKnots = 0, boundaries = 0;  // told by the components
  // The counts are worked out from the components when writing. When reading, the words are still
  // consumed to keep their places, but the values are dropped.
  if (!f.reading()) {
    forEachPart<OdDgBSplinePoles>(*this, [&](OdDgBSplinePoles& row) {
      poles = uint32_t(row.getPoles().size());
      ++rows;
    });
    forEachPart<OdDgBSplineKnots>(*this, [&](OdDgBSplineKnots& knots) {
      // The U knots come first in the component. The subtraction is capped: 10 knots with uKnots_
      // at 12 give 0 and don't wrap round to a huge number.
      vKnots =
          uint32_t(knots.getKnots().size()) - std::min(uKnots_, uint32_t(knots.getKnots().size()));
    });
    forEachPart<OdDgBSplineBoundary>(*this, [&](OdDgBSplineBoundary&) { ++boundaries; });
  }
  for (uint32_t* word :
       {&uFlags_, &poles, &uKnots_, &uRules_, &vFlags_, &rows, &vKnots, &vRules_, &boundaries})
    f.u32(*word);
}

int OdDgBSplineSurface::getOrderU() const { return int(uFlags_ & kOrderMask) + kLeastOrder; }
int OdDgBSplineSurface::getOrderV() const { return int(vFlags_ & kOrderMask) + kLeastOrder; }

// Each component holds one row, so v picks the component and u the pole within it. The pole is
// untouched unless the result is eOk.
OdResult OdDgBSplineSurface::getPoleAt(int u, int v, OdGePoint3d& pole) const {
  std::vector<OdGePoint3dArray> rows;
  forEachPart<OdDgBSplinePoles>(*this,
                                [&rows](OdDgBSplinePoles& e) { rows.push_back(e.getPoles()); });
  if (rows.empty()) return eDegenerateGeometry;
  if (v < 0 || size_t(v) >= rows.size() || u < 0 || u >= rows[size_t(v)].size())
    return eInvalidIndex;
  pole = rows[size_t(v)].at(u);
  return eOk;
}

OdDgBSplineSurface::Definition OdDgBSplineSurface::definition() const {
  Definition d;
  d.u.order = getOrderU();
  d.v.order = getOrderV();
  d.u.closed = uFlags_ & kUClosed;
  d.v.closed = vFlags_ & kVClosed;
  forEachPart<OdDgBSplinePoles>(*this, [&d](OdDgBSplinePoles& row) {
    // The first row sets the length that the later ones must have.
    if (!d.v.poles++) d.u.poles = row.getPoles().size();
    if (row.getPoles().size() != d.u.poles) throw OdError(eInvalidInput);
    d.poles.append(row.getPoles());
  });
  // The flag decides: weights that are present without it are ignored, and the flag without
  // weights is an error further down.
  if (uFlags_ & kRational)
    forEachPart<OdDgBSplineWeights>(
        *this, [&d](OdDgBSplineWeights& row) { d.weights.append(row.getWeights()); });
  forEachPart<OdDgBSplineKnots>(*this, [&](OdDgBSplineKnots& knots) {
    const OdGeDoubleArray all = knots.getKnots();
    for (int i = 0; i < all.size(); ++i)
      (uint32_t(i) < uKnots_ ? d.u : d.v).knots.append(all.at(i));
  });
  if (uFlags_ & kRational && d.weights.isEmpty()) throw OdError(eDegenerateGeometry);
  d.check();
  return d;
}

bool OdDgBSplineSurface::getNurbSurface(OdGeNurbSurface& surface) const {
  try {
    const auto now = std::make_shared<const Definition>(definition());
    // The definition is gathered anew on each call and compared, so edits to the components need
    // no notice here; only the costlier building is saved. builtOf_ is set last, so a failed build
    // leaves the former pair matching.
    if (!builtOf_ || !builtOf_->isSameAs(*now)) {
      built_ = now->surface();
      builtOf_ = now;
    }
    surface = built_;
    return true;
  } catch (const OdError&) {
    return false;
  }
}

OdResult OdDgBSplineSurface::setNurbsData(const NURBSTools2::Direction& u,
                                          const NURBSTools2::Direction& v,
                                          const OdGePoint3dArray& poles,
                                          const OdGeDoubleArray& weights) {
  prepareWrite();
  Definition d{u, v, poles, weights};
  if (u.order < kLeastOrder) d.u.order = getOrderU();
  if (v.order < kLeastOrder) d.v.order = getOrderV();
  // A larger order would spill out of its five bits: 34 would be stored as 32, which is 0x20, the
  // bit for the surface's display.
  if (std::max(u.order, v.order) > kMostOrder) return eInvalidInput;
  try {
    // Everything that can refuse the data comes before the first change to flags or components.
    // The surface built at the end of the block is thrown away; it only proves that the stored
    // form of the knots still yields one.
    d.check();
    for (NURBSTools2::Direction* way : {&d.u, &d.v})
      way->knots = NURBSTools2::makeStoredKnots(*way);
    d.surface();
  } catch (const OdError& e) {
    return e.code();
  }
  uFlags_ &= ~(kOrderMask | kRational | kUClosed | kFullUKnots);
  uFlags_ |= uint32_t(d.u.order - kLeastOrder) | (u.closed ? kUClosed : 0) |
             (weights.isEmpty() ? 0 : kRational);
  vFlags_ &= ~(kOrderMask | kVClosed | kFullVKnots);
  vFlags_ |= uint32_t(d.v.order - kLeastOrder) | (v.closed ? kVClosed : 0);
  uKnots_ = uint32_t(d.u.knots.size());

  // Boundaries are not among the parts erased, so the trimming outlasts a new definition.
  for (const OdRxClass* part :
       {OdDgBSplinePoles::rxClass(), OdDgBSplineWeights::rxClass(), OdDgBSplineKnots::rxClass()})
    components()->eraseAll(part);
  const auto part = [](const auto& all, int from, int count) {
    std::decay_t<decltype(all)> some;
    for (int i = 0; i < count; ++i) some.append(all.at(from + i));
    return some;
  };
  for (int row = 0; row < v.poles; ++row) {
    const auto e = OdDgBSplinePoles3d::createObject();
    e->setPoles(part(poles, row * u.poles, u.poles));
    components()->append(e);
  }
  for (int row = 0; row < v.poles && !weights.isEmpty(); ++row) {
    const auto e = OdDgBSplineWeights::createObject();
    e->setWeights(part(weights, row * u.poles, u.poles));
    components()->append(e);
  }
  // Both directions share one component, U first; uKnots_ tells where V begins.
  OdGeDoubleArray knots = d.u.knots;
  knots.append(d.v.knots);
  if (knots.isEmpty()) return eOk;
  const auto e = OdDgBSplineKnots::createObject();
  e->setKnots(knots);
  components()->append(e);
  return eOk;
}

OdArray<OdGePoint2dArray> OdDgBSplineSurface::getBoundaries() const {
  OdArray<OdGePoint2dArray> loops;
  OdArray<uint32_t> numbers;
  // Parts with the same number are joined in the order they are stored, even if parts of other
  // loops lie between them.
  forEachPart<OdDgBSplineBoundary>(*this, [&](OdDgBSplineBoundary& e) {
    int at = numbers.indexOf(e.getBoundaryNumber());
    if (at < 0) {
      at = numbers.size();
      numbers.append(e.getBoundaryNumber());
      loops.append(OdGePoint2dArray());
    }
    loops[at].append(e.getVertices());
  });
  // Not part by part: the last one of a long loop often has a single point.
  for (int i = loops.size() - 1; i >= 0; --i)
    if (loops.at(i).size() < 3) loops.removeAt(i);
  return loops;
}

bool OdDgBSplineSurface::hasPoles() const {
  bool found = false;
  forEachPart<OdDgBSplinePoles>(*this, [&found](OdDgBSplinePoles&) { found = true; });
  return found;
}

// The index counts the loops that getBoundaries() keeps. It is neither a boundary number nor the
// position of a component.
OdResult OdDgBSplineSurface::getBoundary(int index, OdGePoint2dArray& loop) const {
  if (!hasPoles()) return eDegenerateGeometry;
  const OdArray<OdGePoint2dArray> loops = getBoundaries();
  if (index < 0 || index >= loops.size()) return eInvalidIndex;
  loop = loops[index];
  return eOk;
}

OdResult OdDgBSplineSurface::addBoundary(const OdGePoint2dArray& loop) {
  prepareWrite();
  if (!hasPoles()) return eDegenerateGeometry;
  if (loop.size() < 3) return eInvalidInput;
  // One above the highest number in use, so that the new parts can't join an existing loop.
  uint32_t number = 1;
  forEachPart<OdDgBSplineBoundary>(*this, [&number](OdDgBSplineBoundary& e) {
    number = std::max(number, e.getBoundaryNumber() + 1);
  });
  // In even parts: some readers pass over those of one or two points.
  const int parts = (loop.size() - 1) / OdDgBSplineBoundary::kMaxVertices + 1;
  for (int i = 0; i < parts; ++i) {
    OdGePoint2dArray points;
    // If the limit were 100, a loop of 101 points would make two parts with borders at 0, 50 and
    // 101, and so 50 and 51 points rather than 100 and 1.
    const auto border = [&](int part) { return int(qint64(loop.size()) * part / parts); };
    for (int k = border(i); k < border(i + 1); ++k) points.append(loop.at(k));
    const auto e = OdDgBSplineBoundary::createObject();
    e->setBoundaryNumber(number);
    e->setVertices(points);
    components()->append(e);
  }
  return eOk;
}
