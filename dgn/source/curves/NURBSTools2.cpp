#include "dgn/source/curves/NURBSTools2.h"

namespace NURBSTools2 {

static int innerKnots(int order, int poles, bool closed) {
  if (order < 2 || poles < order) throw OdError(eInvalidInput);
  return closed ? poles - 1 : poles - order;
}

OdGeKnotVector makeStoredKnots(const OdGeKnotVector& knots, int order, int poles, bool closed) {
  const int wanted = innerKnots(order, poles, closed), n = knots.size();
  const bool whole = closed ? n == poles + 1 || n == poles + 2 * order - 1 : n == poles + order;
  double from = 0, to = 1;
  int first = 0, last = n;  // the inner ones
  if (whole) {
    first = (n - wanted) / 2;
    last = first + wanted;
    from = knots.at(first - 1);
    to = knots.at(last);
  } else if (n != wanted) {
    while (first < last && knots[first] <= kGeTol) ++first;
    while (first < last && knots[last - 1] >= 1 - kGeTol) --last;
  }
  if (last - first != wanted || !wanted) return {};
  if (!(to - from > kGeTol)) throw OdError(eInvalidInput);
  OdGeKnotVector inner;
  double before = 0;
  bool even = true;
  for (int i = first; i <= last; ++i) {
    const double k = i < last ? (knots[i] - from) / (to - from) : 1;
    if (!(k >= before - kGeTol && k <= 1 + kGeTol)) throw OdError(eInvalidInput);
    even = even && std::fabs(k - before - 1.0 / (wanted + 1)) <= kGeTol;
    if (i < last) inner.append(k);
    before = k;
  }
  return even ? OdGeKnotVector() : inner;
}

OdGeKnotVector makeFullKnots(const Direction& d) {
  const int inner = innerKnots(d.order, d.poles, d.closed);
  const int spans = inner + 1;
  const bool stored = d.knots.size() == inner;
  // Of the knots from 0 to 1, which an open direction repeats at its ends and a closed one goes on
  // with.
  const auto at = [&](int i) {
    const int turn = !d.closed ? 0 : i < 0 ? -1 : i > spans ? 1 : 0;
    const int own = std::clamp(i - turn * spans, 0, spans);
    const bool inside = own > 0 && own < spans;
    return turn + (inside && stored ? d.knots.at(own - 1) : double(own) / spans);
  };
  OdGeKnotVector full;
  for (int i = 1 - d.order; i <= inner + d.order; ++i) full.append(at(i));
  return full;
}

OdGeNurbCurve3d makeCurve(int order, bool closed, const OdGePoint3dArray& poles,
                          const OdGeKnotVector& knots, const OdGeDoubleArray& weights) {
  const int n = poles.size();
  // Such a curve has been closed by its poles already.
  if (closed && n > order && knots.size() == n - order && poles.first().isEqualTo(poles.last()))
    closed = false;
  OdGePoint3dArray p = poles;
  OdGeDoubleArray w = weights;
  const OdGeKnotVector full =
      makeFullKnots({order, n, closed, makeStoredKnots(knots, order, n, closed)});
  for (int i = 0; closed && i < order - 1; ++i) {
    p.append(poles.at(i));
    if (!w.isEmpty()) w.append(weights.at(i));
  }
  OdGeNurbCurve3d curve(order - 1, full, p, w);
  curve.clampEnds();
  return curve;
}

}  // namespace NURBSTools2
