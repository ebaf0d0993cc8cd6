/*
 * Walks through a face list in which each loop is a count followed by its vertex numbers, a
 * negative count marking a hole of the face before. The list 4 0 1 2 3 -3 4 5 6 is one face with
 * loopSizes 4 and 3.
 */
#include "dgn/source/explode/OdDgShellFaces.h"

#include <algorithm>
#include <cstdlib>

#include "kit/geometry/OdGePolygon.h"

bool OdDgShellFaces::next() {
  corners.clear();
  loopSizes.clear();
  if (at_ >= listSize_) return false;
  const bool hasOutline = readLoop();
  while (at_ < listSize_ && list_[at_] < 0) readLoop();
  // Holes mean nothing without an outline.
  if (!hasOutline) loopSizes.clear();
  return true;
}

bool OdDgShellFaces::readLoop() {
  const int64_t size = std::abs(int64_t(list_[at_++]));
  const int* loop = list_ + at_;
  const size_t firstEdge = edge_;
  // A count larger than what is left makes the rest unreadable, so the walk ends here.
  if (size > listSize_ - at_) {
    at_ = listSize_;
    return false;
  }
  at_ += int(size);
  edge_ += size_t(size);
  // at_ and edge_ have already moved on, so a bad loop is skipped without putting later ones out
  // of step.
  if (size < 3 || std::any_of(loop, loop + size, [this](int v) { return v < 0 || v >= vertices_; }))
    return false;
  for (int i = 0; i < size; ++i) {
    const size_t edge = firstEdge + size_t(i);
    const bool isSeen =
        !edges_ || edge >= edges_->visibilities.size() || edges_->visibilities[edge];
    corners.push_back({loop[i], isSeen, edge});
  }
  loopSizes.push_back(int(size));
  return true;
}

std::vector<OdDgShellFaces::Corner> OdDgShellFaces::triangles(const OdGePoint3d* points) const {
  OdGePoint3dArray places;
  for (const Corner& corner : corners) places.append(points[corner.vertex]);
  std::vector<Corner> pieces;
  for (const auto& [corner, edge] : OdGe::triangulate(places, loopSizes))
    pieces.push_back({corners[size_t(corner)].vertex, edge >= 0 && corners[size_t(edge)].isEdgeSeen,
                      edge >= 0 ? corners[size_t(edge)].edge : kNoEdge});
  return pieces;
}
