#pragma once

#include <array>
#include <initializer_list>
#include <vector>

// A polynomial of low degree; coefficients ascend from the constant.
class Polynomial {
 public:
  static constexpr int kMaxDegree = 9;

  Polynomial() = default;  // zero
  Polynomial(std::initializer_list<double> ascending);

  double coefficient(int i) const { return c_[i]; }
  double valueAt(double x) const;
  Polynomial derivative() const;
  double largestCoefficient() const;  // its absolute value

  // The roots in ascending order. Where the value only comes as near to 0 as the tolerance, that is
  // one root as well; a polynomial that stays so near throughout has none.
  std::vector<double> rootsInInterval(double min, double max, double tolerance) const;

  friend Polynomial operator+(const Polynomial& a, const Polynomial& b);
  friend Polynomial operator-(const Polynomial& a, const Polynomial& b) { return a + b * -1; }
  friend Polynomial operator*(const Polynomial& a, const Polynomial& b);
  friend Polynomial operator*(Polynomial p, double factor);

 private:
  double valueAt(double x, double& slope) const;

  std::array<double, kMaxDegree + 1> c_{};
  int degree_ = 0;
};
