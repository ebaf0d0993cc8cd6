// The surface of a terrain in the XAttributes of its control element. Each writer replaces those of
// its kinds; they go in the order in which they stand here, and so do the readers.
#pragma once

#include "dgn/source/terrain/OdDgTerrainSurface.h"

class OdDgAttachedData;

namespace OdDgTerrainStorage {

void writeVertices(const OdDgTerrainSurface& surface, OdDgAttachedData& to);
// A gap of three sides would come back as a triangle: it is made a void of the surface.
void writeTriangles(OdDgTerrainSurface& surface, const OdDgVertexIndices& boundary,
                    OdDgAttachedData& to);
// Turns holes and voids counter-clockwise.
void writeFeatures(OdDgTerrainSurface& surface, const OdDgVertexIndices& boundary,
                   OdDgAttachedData& to);

struct Settings {
  int32_t integer = 1;
  double real = 100;
};
void writeSummary(const OdDgTerrainSurface& surface, const OdDgVertexIndices& boundary,
                  const Settings& settings, OdDgAttachedData& to);

struct Contents {
  OdDgTerrainSurface surface;
  OdDgVertexIndices boundary;  // empty where it doesn't close
  Settings settings;
  bool isDamaged = false;  // and what was damaged is left out
};
Contents read(const OdDgAttachedData& from);

}  // namespace OdDgTerrainStorage
