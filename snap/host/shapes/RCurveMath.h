// Lengths and nearest points of curves that have no formula for them.
#pragma once

#include <algorithm>
#include <cmath>

namespace RCurveMath {

// The integral of a smooth function: Gauss's rule with five points on each part.
template <class Function>
double integrate(Function f, double a, double b, int parts) {
  constexpr double kNode[] = {0, 0.5384693101056831, 0.9061798459386640};
  constexpr double kWeight[] = {0.5688888888888889, 0.4786286704993665, 0.2369268850561891};
  const double half = (b - a) / parts / 2;
  double sum = 0;
  for (int i = 0; i < parts; ++i) {
    const double middle = a + (2 * i + 1) * half;
    sum += kWeight[0] * f(middle);
    for (int k = 1; k < 3; ++k) {
      sum += kWeight[k] * (f(middle - half * kNode[k]) + f(middle + half * kNode[k]));
    }
  }
  return sum * half;
}

// Where the length from a on, growing with this speed, reaches the wanted one. The parts are those
// of a single length computation between a and b.
template <class Speed>
double paramAtLength(Speed speed, double a, double b, double length, int parts) {
  const double total = integrate(speed, a, b, parts);
  if (length <= 0) return a;
  if (length >= total) return b;
  double low = a, high = b, t = a + (b - a) * length / total;
  for (int i = 0; i < 60; ++i) {
    const double miss = integrate(speed, a, t, parts) - length;
    if (std::fabs(miss) <= 1e-13 * total) break;
    (miss > 0 ? high : low) = t;
    const double rate = speed(t);
    const double next = rate > 0 ? t - miss / rate : low;
    t = next > low && next < high ? next : (low + high) / 2;
  }
  return t;
}

// The parameter from a to b where the function is smallest, as far as this many samples tell.
template <class Function>
double minimize(Function f, double a, double b, int samples) {
  double best = a, bestValue = f(a);
  for (int i = 1; i <= samples; ++i) {
    const double t = a + (b - a) * i / samples;
    const double value = f(t);
    if (value < bestValue) {
      best = t;
      bestValue = value;
    }
  }
  const double step = (b - a) / samples;
  double low = std::max(a, best - step), high = std::min(b, best + step);
  constexpr double kGolden = 0.6180339887498949;
  double t1 = high - kGolden * (high - low), t2 = low + kGolden * (high - low);
  double f1 = f(t1), f2 = f(t2);
  for (int i = 0; i < 60 && high - low > 1e-15 * (1 + std::fabs(low)); ++i) {
    if (f1 < f2) {
      high = t2, t2 = t1, f2 = f1;
      f1 = f(t1 = high - kGolden * (high - low));
    } else {
      low = t1, t1 = t2, f1 = f2;
      f2 = f(t2 = low + kGolden * (high - low));
    }
  }
  const double t = (low + high) / 2;
  return f(t) < bestValue ? t : best;
}

}  // namespace RCurveMath
