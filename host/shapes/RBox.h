#pragma once

#include "host/shapes/RVector.h"

// An axis-parallel box; invalid until something has been put into it.
class RBox {
 public:
  RVector c1 = RVector::invalid, c2 = RVector::invalid;  // smallest and largest corner

  RBox() = default;
  RBox(const RVector& a, const RVector& b)
      : c1(RVector::getMinimum(a, b)), c2(RVector::getMaximum(a, b)) {}

  bool isValid() const { return c1.valid && c2.valid; }
  RVector getCenter() const { return (c1 + c2) * 0.5; }
  double getWidth() const { return c2.x - c1.x; }
  double getHeight() const { return c2.y - c1.y; }
  // Invalid points and boxes change nothing.
  void growToInclude(const RVector& point) {
    if (!point.valid) return;
    c1 = c1.valid ? RVector::getMinimum(c1, point) : point;
    c2 = c2.valid ? RVector::getMaximum(c2, point) : point;
  }
  void growToInclude(const RBox& box) {
    growToInclude(box.c1);
    growToInclude(box.c2);
  }
};
