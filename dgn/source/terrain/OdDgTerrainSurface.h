// The surface of a terrain as plain values, and what follows from them.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "dgn/source/elements/OdDgPlainAccessors.h"
#include "dgn/source/xattributes/OdDgTerrainMeshXAttributes.h"
#include "kit/geometry/OdGeValues.h"

using OdDgVertexIndices = OdArray<uint32_t>;

struct OdDgTerrainTriangle {
  std::array<uint32_t, 3> vertices{};
  bool visible = true;  // not in holes and voids
};

enum class OdDgTerrainFeatureType : int32_t {
  kUnclassified,
  kPoints,
  kIsland,
  kHole,
  kVoid,
  kContour,
  kBreakLine,
  kOther,
};

// A line or a group of points that the terrain was built from: vertices of the surface, or, where
// it is called corrupted, points of its own.
class OdDgTerrainFeature {
 public:
  ODDG_PLAIN(OdDgTerrainFeatureType, FeatureType, type_)
  ODDG_PLAIN(int32_t, FeatureId, id_)
  ODDG_PLAIN(OdDgVertexIndices, VertexIndices, indices_)
  ODDG_PLAIN(OdGePoint3dArray, Points, points_)
  bool isCorrupted() const { return isCorrupted_; }
  // Changes the form. It stays where a point is no vertex, or an index names none.
  void setCorrupted(bool corrupted, const OdGePoint3dArray& vertices);

  // What a file said of it, which may be more than we know.
  std::optional<TerrainFeatureDescriptionRecord> stored;

 private:
  bool isCorrupted_ = false;
  int32_t id_ = 0;
  OdDgTerrainFeatureType type_ = OdDgTerrainFeatureType::kUnclassified;
  OdDgVertexIndices indices_;
  OdGePoint3dArray points_;
};

// Triangles name vertices that are there; features may name others, which don't count.
struct OdDgTerrainSurface {
  OdGePoint3dArray vertices;
  std::vector<OdDgTerrainTriangle> triangles;
  std::vector<OdDgTerrainFeature> features;

  uint32_t vertexCount() const { return uint32_t(vertices.size()); }
  const OdGePoint3d& at(uint32_t index) const { return vertices[int(index)]; }
  OdGePoint2dArray inPlan(const OdDgVertexIndices& indices) const;

  // Around the visible triangles, with the first index once more at the end.
  OdDgVertexIndices boundary() const;
  OdGeVector3dArray vertexNormals() const;
  OdGePoint3dArray highPoints() const;
  OdGePoint3dArray lowPoints(double depth) const;  // that all neighbours are more than that above
  OdGePoint3dArray sourceVertexPoints() const;     // all but those that only lines have

  // Removes the vertices that nothing uses, and sorts the others by x and y.
  void cleanUp();
};

// Zero for a triangle whose corners lie on one line, or in one place.
OdGeVector3d odDgTriangleNormal(const OdGePoint3d& a, const OdGePoint3d& b, const OdGePoint3d& c);
// Twice the area of a loop, positive when it runs counter-clockwise.
double odDgDoubleArea(const OdGePoint2dArray& loop);
