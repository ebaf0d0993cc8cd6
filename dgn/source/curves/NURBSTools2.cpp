/*
 * Turns the knots of a B-spline direction, in whichever form they come, into the inner knots
 * between 0 and 1, and from these makes either the stored or the full vector. givenInnerKnots()
 * recognises the form by the count; innerKnots() puts even knots where none fits and checks the
 * order. makeCurve() builds on the full vector and repeats poles until their number agrees with
 * it.
 */
#include "dgn/source/curves/NURBSTools2.h"

#include <optional>

namespace NURBSTools2 {

namespace {

// Between two knots that the geometry library takes for different ones.
constexpr double kLeastSpan = 1e-7;

OdGeKnotVector slice(const OdGeKnotVector& knots, int first, int count, const OdGeInterval& range) {
  // Written as a negation so that a length that is not a number fails too. Knots 2, 4, 6 in the
  // range 2 to 6 become 0, 0.5 and 1.
  if (!(range.length() > kGeTol)) throw OdError(eInvalidInput);
  OdGeKnotVector part;
  for (int i = first; i < first + count; ++i)
    part.append((knots[i] - range.lower) / range.length());
  return part;
}

OdGeKnotVector withoutEnds(const OdGeKnotVector& knots) {
  int first = 0, last = knots.size();
  while (first < last && knots[first] <= kGeTol) ++first;
  while (first < last && knots[last - 1] >= 1 - kGeTol) --last;
  return slice(knots, first, last - first, {0, 1});
}

bool isPeriodic(const Direction& d) { return d.closed && !isClosedByPoles(d); }

// With order 4 and 7 poles an open B-spline has 3 inner knots and a periodic one 6, as it has one
// span for each pole.
int innerCount(const Direction& d) {
  if (d.order < 2 || d.poles < d.order) throw OdError(eInvalidInput);
  return isPeriodic(d) ? d.poles - 1 : d.poles - d.order;
}

// Between 0 and 1; nothing when they don't fit.
std::optional<OdGeKnotVector> givenInnerKnots(const Direction& d) {
  const int wanted = innerCount(d), count = d.knots.size();
  if (isClosedByPoles(d)) return withoutEnds(d.knots);
  if (count == wanted) return d.knots;
  const bool isWhole = d.closed ? count == d.poles + 1 || count == d.poles + 2 * d.order - 1
                                : count == d.poles + d.order;
  if (isWhole) {
    // The surplus is the same at both ends. Order 4 with 7 poles, open, has 11 knots: the inner
    // ones are 4 to 6, and knots 3 and 7 become 0 and 1.
    const int first = (count - wanted) / 2;
    return slice(d.knots, first, wanted, {d.knots[first - 1], d.knots[first + wanted]});
  }
  OdGeKnotVector inner = withoutEnds(d.knots);
  if (d.closed && count && count == wanted - 2 && inner.size() == count) {
    inner.insertAt(0, 0);  // the seam is a double knot
    inner.append(1);
  }
  if (inner.size() != wanted) return {};
  return inner;
}

OdGeKnotVector evenKnots(int count) {
  OdGeKnotVector knots;
  for (int i = 1; i <= count; ++i) knots.append(double(i) / (count + 1));
  return knots;
}

OdGeKnotVector innerKnots(const Direction& d) {
  const OdGeKnotVector inner = givenInnerKnots(d).value_or(evenKnots(innerCount(d)));
  double before = 0;
  for (const double k : inner) {
    // Small steps back within the tolerance pass; a knot that is not a number fails the negated
    // test.
    if (!(k >= before - kGeTol && k <= 1 + kGeTol)) throw OdError(eInvalidInput);
    before = k;
  }
  return inner;
}

// Where a knot occurs `order` times the B-spline may jump. The library has no such thing: it gets
// the shortest of spans to jump in.
void separateSurplusKnots(OdGeKnotVector& knots, int order) {
  // Each inner knot must exceed the one `degree` places before it, so for order 4 three may
  // coincide and a fourth moves on by the least span. The second pass runs backwards because the
  // first may push knots past the end.
  const int degree = order - 1, end = knots.size() - order;
  for (int i = order; i < end; ++i)
    knots[i] = std::max({knots[i], knots[i - 1], knots[i - degree] + kLeastSpan});
  for (int i = end - 1; i >= order; --i)
    knots[i] = std::min({knots[i], knots[i + 1], knots[i + degree] - kLeastSpan});
}

}  // namespace

bool meet(const OdGePoint3d& a, const OdGePoint3d& b) {
  // The tolerance grows with the distance from the origin, where coordinates have fewer digits
  // left for the fraction.
  constexpr double kRounding = 1e-13;
  return a.isEqualTo(b, std::max(kGeTol, kRounding * a.asVector().length()));
}

bool isClosedByPoles(const Direction& d) {
  // A circle of order 3 with 9 poles has 6 inner knots, as an open B-spline would; a periodic one
  // would need 8.
  return d.closed && d.endsMeet && !d.knots.isEmpty() &&
         withoutEnds(d.knots).size() == d.poles - d.order;
}

bool knotsFit(const Direction& d) { return d.knots.isEmpty() || givenInnerKnots(d); }

OdGeKnotVector makeStoredKnots(const Direction& d) {
  const OdGeKnotVector inner = innerKnots(d), even = evenKnots(inner.size());
  // Without its knots it would be taken for periodic.
  if (isClosedByPoles(d)) return inner.isEmpty() ? d.knots : inner;
  const auto isSame = [](double a, double b) { return std::fabs(a - b) <= kGeTol; };
  return std::equal(inner.begin(), inner.end(), even.begin(), isSame) ? OdGeKnotVector() : inner;
}

OdGeKnotVector makeFullKnots(const Direction& d) {
  const OdGeKnotVector inner = innerKnots(d);
  const int spans = inner.size() + 1;
  const bool goesOn = isPeriodic(d);
  OdGeKnotVector full;
  if (!d.closed && d.knots.size() == d.poles + d.order) {
    // Its outer knots need not be those of the ends.
    full = slice(d.knots, 0, d.knots.size(), {d.knots[d.order - 1], d.knots[d.poles]});
  } else {
    // This makes spans + 2 * order - 1 knots. An open B-spline gets 0 and 1 repeated `order`
    // times. A periodic one takes its outer knots from the other end, a turn away: with 4 even
    // spans, i = -1 gives -1 + 0.75 = -0.25.
    for (int i = 1 - d.order; i < spans + d.order; ++i) {
      const int turn = goesOn ? (i > spans) - (i < 0) : 0;
      const int own = std::clamp(i - turn * spans, 0, spans);
      full.append(turn + (own > 0 && own < spans ? inner[own - 1] : double(own) / spans));
    }
  }
  separateSurplusKnots(full, d.order);
  return full;
}

OdGeNurbCurve3d makeCurve(const Direction& d, const OdGePoint3dArray& poles,
                          const OdGeDoubleArray& weights) {
  const OdGeKnotVector knots = makeFullKnots(d);
  OdGePoint3dArray allPoles = poles;
  OdGeDoubleArray allWeights = weights;
  // Only a periodic direction lacks poles here, exactly order - 1 of them. Weights are repeated
  // along with their poles.
  for (int i = 0; allPoles.size() + d.order < knots.size(); ++i) {
    allPoles.append(poles.at(i));
    if (!weights.isEmpty()) allWeights.append(weights.at(i));
  }
  OdGeNurbCurve3d curve(d.order - 1, knots, allPoles, allWeights);
  curve.clampEnds();
  return curve;
}

}  // namespace NURBSTools2
