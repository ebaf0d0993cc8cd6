// A line element, for tests that need something to work on.
#pragma once

#include "dgn/source/curves/OdDgLine.h"

inline OdDgElementPtr line(const OdGePoint3d& from, const OdGePoint3d& to) {
  const auto e = odNew<OdDgLine3d>();
  e->setStartPoint(from);
  e->setEndPoint(to);
  return e;
}
