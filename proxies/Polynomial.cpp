#include "proxies/Polynomial.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "kit/geometry/OdGeRoot.h"

Polynomial::Polynomial(std::initializer_list<double> ascending)
    : degree_(int(ascending.size()) - 1) {
  assert(degree_ >= 0 && degree_ <= kMaxDegree);
  std::copy(ascending.begin(), ascending.end(), c_.begin());
}

double Polynomial::valueAt(double x) const {
  double value = 0;
  for (int i = degree_; i >= 0; --i) value = value * x + c_[i];
  return value;
}

double Polynomial::valueAt(double x, double& slope) const {
  double value = 0;
  slope = 0;
  for (int i = degree_; i >= 0; --i) {
    slope = slope * x + value;
    value = value * x + c_[i];
  }
  return value;
}

Polynomial Polynomial::derivative() const {
  Polynomial d;
  d.degree_ = std::max(0, degree_ - 1);
  for (int i = 1; i <= degree_; ++i) d.c_[i - 1] = i * c_[i];
  return d;
}

double Polynomial::largestCoefficient() const {
  double largest = 0;
  for (int i = 0; i <= degree_; ++i) largest = std::max(largest, std::fabs(c_[i]));
  return largest;
}

std::vector<double> Polynomial::rootsInInterval(double min, double max, double tolerance) const {
  // Between its turning points the value rises or falls all the way.
  std::vector<double> borders{min};
  if (degree_ > 1) {
    for (double x : derivative().rootsInInterval(min, max, 0))
      if (x > min && x < max) borders.push_back(x);
  }
  borders.push_back(max);

  std::vector<double> roots;
  // A stretch within the tolerance is one contact: at its crossing if there is one, else where it
  // is nearest.
  bool contact = false, crossed = false, throughout = true;
  double nearest = 0, nearestValue = 0, before = 0;
  const auto endContact = [&] {
    if (contact && !crossed) roots.push_back(nearest);
    contact = crossed = false;
  };
  for (size_t i = 0; i < borders.size(); ++i) {
    const double x = borders[i], value = valueAt(x);
    if (i > 0 && before * value < 0) {
      const double sign = value > 0 ? 1 : -1, from = borders[i - 1];
      const double root = odGeRoot(from, x, (from * value - x * before) / (value - before),
                                   [&](double at, double& slope) {
                                     const double v = valueAt(at, slope);
                                     slope *= sign;
                                     return v * sign;
                                   });
      if (crossed)
        roots.back() = from;  // there and back again
      else
        roots.push_back(root);
      contact = crossed = true;
    }
    if (std::fabs(value) > tolerance) {
      endContact();
      throughout = false;
    } else if (!contact || std::fabs(value) < nearestValue) {
      contact = true;
      nearest = x;
      nearestValue = std::fabs(value);
    }
    before = value;
  }
  if (throughout) return {};
  endContact();
  return roots;
}

Polynomial operator+(const Polynomial& a, const Polynomial& b) {
  Polynomial sum = a;
  sum.degree_ = std::max(a.degree_, b.degree_);
  for (int i = 0; i <= b.degree_; ++i) sum.c_[i] += b.c_[i];
  return sum;
}

Polynomial operator*(const Polynomial& a, const Polynomial& b) {
  assert(a.degree_ + b.degree_ <= Polynomial::kMaxDegree);
  Polynomial product;
  product.degree_ = a.degree_ + b.degree_;
  for (int i = 0; i <= a.degree_; ++i)
    for (int k = 0; k <= b.degree_; ++k) product.c_[i + k] += a.c_[i] * b.c_[k];
  return product;
}

Polynomial operator*(Polynomial p, double factor) {
  for (double& c : p.c_) c *= factor;
  return p;
}
