// The faces of a shell, one after the other, as far as its list really describes them.
#pragma once

#include <vector>

#include "kit/graphics/OdGiGeometry.h"

class OdDgShellFaces {
 public:
  struct Corner {
    int vertex;
    bool isEdgeSeen;
    size_t edge;  // its place in the edge data
  };
  static constexpr size_t kNoEdge = size_t(-1);

  OdDgShellFaces(int vertices, int listSize, const int* list, const OdGiEdgeData* edges)
      : vertices_(vertices), listSize_(listSize), list_(list), edges_(edges) {}

  // False behind the last. A face with a vertex that isn't there has no loops.
  bool next();
  bool isLast() const { return at_ >= listSize_; }
  bool isSimple() const { return loopSizes.size() == 1 && corners.size() <= 4; }
  // Three corners each. Only the edges that the face had are seen.
  std::vector<Corner> triangles(const OdGePoint3d* points) const;

  std::vector<Corner> corners;
  std::vector<int> loopSizes;  // the outline, then the holes

 private:
  bool readLoop();

  const int vertices_, listSize_;
  const int* const list_;
  const OdGiEdgeData* const edges_;
  int at_ = 0;
  size_t edge_ = 0;
};
