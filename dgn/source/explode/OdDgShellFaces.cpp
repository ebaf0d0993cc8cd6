#include "dgn/source/explode/OdDgShellFaces.h"

#include <algorithm>
#include <cstdlib>

#include "dgn/source/DgDefsInternal.h"
#include "kit/geometry/OdGePolygon.h"

bool OdDgShellFaces::next() {
  corners.clear();
  loopSizes.clear();
  if (at_ >= listSize_) return false;
  const bool hasOutline = readLoop();
  while (at_ < listSize_ && list_[at_] < 0) readLoop();
  if (!hasOutline) loopSizes.clear();
  return true;
}

bool OdDgShellFaces::readLoop() {
  const int64_t size = std::abs(int64_t(list_[at_++]));
  const int* loop = list_ + at_;
  const size_t firstEdge = edge_;
  if (size > listSize_ - at_) {
    at_ = listSize_;
    return false;
  }
  at_ += int(size);
  edge_ += size_t(size);
  if (size < 3 || std::any_of(loop, loop + size, [this](int v) { return v < 0 || v >= vertices_; }))
    return false;
  for (int i = 0; i < size; ++i) {
    const size_t edge = firstEdge + size_t(i);
    const bool isSeen =
        !edges_ || edge >= edges_->visibilities.size() || edges_->visibilities[edge];
    corners.push_back({loop[i], loop[(i + 1) % size], isSeen, edge});
  }
  loopSizes.push_back(int(size));
  return true;
}

std::vector<OdDgShellFaces::Corner> OdDgShellFaces::triangles(const OdGePoint3d* points) const {
  OdGePoint3dArray outline;
  for (int i = 0; i < loopSizes.front(); ++i) outline.append(points[corners[size_t(i)].vertex]);
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(computePointsNormal(outline, true));
  OdGePoint2dArray flat;
  OdArray<OdArray<int>> loops;
  for (int size : loopSizes) {
    OdArray<int> loop;
    while (loop.size() < size) {
      loop.append(flat.size());
      flat.append((toPlane * points[corners[size_t(flat.size())].vertex]).convert2d());
    }
    loops.append(loop);
  }
  const OdArray<int> outer = loops.first();
  loops.removeAt(0);
  OdArray<int> indexes;
  OdGe::triangulate(flat, outer, loops, indexes);

  std::vector<Corner> pieces;
  for (int i = 0; i < indexes.size(); ++i) {
    const Corner& from = corners[size_t(indexes[i])];
    const Corner& to = corners[size_t(indexes[i % 3 == 2 ? i - 2 : i + 1])];
    const Corner* own = from.next == to.vertex ? &from : to.next == from.vertex ? &to : nullptr;
    pieces.push_back({from.vertex, to.vertex, own && own->isEdgeSeen, own ? own->edge : kNoEdge});
  }
  return pieces;
}
