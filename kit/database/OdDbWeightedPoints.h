// The control points of a curve, each with its weight behind it where they have any.
#pragma once

#include "kit/database/OdDbFields.h"

// point(f, p) is the field of a point.
template <class Points, class PointField>
void odDbWeightedPointFields(OdDbFields& f, int64_t count, Points& points, int weightCode,
                             OdGeDoubleArray& weights, bool weighted, PointField&& point) {
  struct Control {
    typename Points::value_type point;
    double weight = 1;
  };
  std::vector<Control> all;
  if (!f.reading())
    for (int i = 0; i < points.size(); ++i)
      all.push_back({points[i], i < weights.size() ? weights[i] : 1});
  f.listItems(10, count, all, [&](Control& c) {
    point(c.point);
    if (weighted) f.real(weightCode, c.weight);
  });
  if (!f.reading()) return;
  points.clear();
  weights.clear();
  for (const Control& c : all) {
    points.append(c.point);
    if (weighted) weights.append(c.weight);
  }
}
