// Files hold no triangles. They hold the ring of each vertex: its neighbours in the order in which
// its triangles follow one another, c directly before b for a triangle (v, b, c). The triangles are
// the faces with three sides that these rings enclose. Seen from above they run counter-clockwise,
// and the outside runs clockwise.
#pragma once

#include "dgn/source/terrain/OdDgTerrainSurface.h"
#include "dgn/source/xattributes/OdDgTerrainMeshXAttributes.h"

class OdDgTerrainRings {
 public:
  explicit OdDgTerrainRings(const OdDgTerrainSurface& surface);
  // Of half-edges that are linked into lists. Links that lead nowhere, or back, end their ring.
  OdDgTerrainRings(const std::vector<TerrainEdgeRecord>& edges,
                   const std::vector<TerrainVertexTopologyRecord>& topology, uint32_t vertexCount);
  bool isDamaged() const { return isDamaged_; }

  std::vector<OdDgTerrainTriangle> triangles(const OdDgTerrainSurface& surface) const;
  // Also tells each vertex its first half-edge.
  std::vector<TerrainEdgeRecord> edges(std::vector<TerrainVertexTopologyRecord>& topology) const;

 private:
  using Place = uint32_t;  // in the list of all neighbours
  static constexpr Place kNowhere = UINT32_MAX;
  uint32_t ringCount() const { return uint32_t(starts_.size() - 1); }
  void sortRings();
  Place find(uint32_t vertex, uint32_t neighbour) const;
  Place behind(uint32_t vertex, uint32_t neighbour) const;

  std::vector<uint32_t> neighbours_;
  std::vector<Place> starts_{0};  // of each ring, and the end of the last
  std::vector<Place> sorted_;     // the places of each ring, by their neighbours
  bool isDamaged_ = false;
};

// Which triangles lie in holes and voids, and not on islands in those.
void odDgHideTerrainTriangles(OdDgTerrainSurface& surface);
