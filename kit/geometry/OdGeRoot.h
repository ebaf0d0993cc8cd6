#pragma once

#include <cmath>

// The root of a function that rises from at most 0 at lo to at least 0 at hi, to the last digits:
// Newton's steps, replaced by halving wherever they would leave the bracket. The function is called
// as value = f(x, slope).
template <class F>
double odGeRoot(double lo, double hi, double start, F valueAndSlope) {
  const double width = hi - lo;
  double x = start;
  for (int i = 0; i < 60; ++i) {
    double slope = 0;
    const double value = valueAndSlope(x, slope);
    (value > 0 ? hi : lo) = x;
    const double newton = slope > 0 ? x - value / slope : lo;
    // Each of Newton's steps doubles the digits that are right: after a small one none are missing.
    if (slope > 0 && std::fabs(newton - x) <= 1e-9 * width + 1e-15 * std::fabs(x))
      return std::fmin(hi, std::fmax(lo, newton));
    x = newton > lo && newton < hi ? newton : (lo + hi) / 2;
  }
  return x;
}
