// The outline of a dash that has a width.
#pragma once

#include "kit/graphics/OdGiDgLinePath.h"
#include "kit/graphics/OdGiDgLinetype.h"

struct OdGiDgWideDash {
  double from, to;              // on the line; what lies beyond its ends isn't drawn
  double startWidth, endWidth;  // at these places
  int widthMode, capMode;       // as strokes have them

  // Once around, beginning on the left. Halfway it comes to the right side.
  OdGePoint3dArray outline(const OdGiDgLinePath& line, double deviation) const;

 private:
  void appendCap(OdGePoint3dArray& outline, const OdGePoint3d& end, const OdGeVector3d& forward,
                 const OdGeVector3d& side, bool isOnSide, bool isOpposite, double deviation) const;
};
