#pragma once

#include <cmath>

// The root of a function that rises from at most 0 at lo to at least 0 at hi, to the last digits:
// Newton's steps, replaced by halving wherever they would leave the bracket. The function is called
// as value = f(x, slope).
template <class F>
double odGeRoot(double lo, double hi, double start, F valueAndSlope) {
  double x = start;
  for (int i = 0; i < 60; ++i) {
    double slope = 0;
    const double value = valueAndSlope(x, slope);
    (value > 0 ? hi : lo) = x;
    double next = slope > 0 ? x - value / slope : lo - 1;
    if (!(next > lo && next < hi)) next = (lo + hi) / 2;
    const double step = std::fabs(next - x);
    x = next;
    if (step <= 1e-15 * (1 + std::fabs(x))) break;
  }
  return x;
}
