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
  void growToInclude(const RVector& point);  // invalid points and boxes change nothing
  void growToInclude(const RBox& box);
};
