// Terrains whose elevation is a formula.
#pragma once

#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/terrain/OdDgTerrain.h"

// A grid of 2n by 2n squares around the origin, in the working units of the model.
template <class Elevation>
OdDgTerrainPtr addTerrain(OdDgModel& model, int n, Elevation elevation) {
  OdGePoint3dArray points;
  for (int y = -n; y <= n; ++y)
    for (int x = -n; x <= n; ++x) points.append(OdGePoint3d(x, y, elevation(double(x), double(y))));
  const auto control = OdDgTerrainControlElement::createObject();
  control->setVertices(points);
  const auto row = uint32_t(2 * n + 1);
  for (uint32_t v = 0; v + row + 1 < row * row; ++v) {
    if (v % row == row - 1) continue;
    control->addTriangle({{v, v + 1, v + row + 1}});
    control->addTriangle({{v, v + row + 1, v + row}});
  }
  const auto terrain = OdDgTerrain::createObject();
  terrain->setTransformation(
      OdGeMatrix3d::scaling(OdGeScale3d(model.convertWorkingUnitsToUORs(1))));
  model.addElement(terrain);
  terrain->setTerrainControlElementId(model.addElement(control));
  return terrain;
}
