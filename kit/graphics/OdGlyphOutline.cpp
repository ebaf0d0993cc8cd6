/*
 * Sorts the loops of a glyph into outer borders and holes, so that draw() can hand them to a
 * geometry as one shell. The constructor does the sorting; if a loop is open or there are too
 * many, draw() gives them out as separate polylines instead.
 */
#include "kit/graphics/OdGlyphOutline.h"

#include <algorithm>

#include "kit/graphics/OdGiGeometry.h"
#include "kit/runtime/OdLimits.h"

// Counts the edges to the right of the point; an odd number means inside. The loop has to end at
// its first point, as no edge is added to close it.
static bool isPointInsideLoop(const OdGePoint3d& p, const OdGlyphOutline::Loop& loop) {
  bool isInside = false;
  for (size_t i = 1; i < loop.size(); ++i) {
    const OdGePoint3d &a = loop[i - 1], &b = loop[i];
    // The first test passes over level edges, so the division is never by zero.
    if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + (b.x - a.x) * (p.y - a.y) / (b.y - a.y))
      isInside = !isInside;
  }
  return isInside;
}

OdGlyphOutline::OdGlyphOutline(std::vector<Loop> loops) {
  constexpr double kClosed = 1e-5;
  for (Loop& loop : loops) {
    if (loop.empty()) continue;
    hasOpenLoop_ = hasOpenLoop_ || loop.front().distanceTo(loop.back()) > kClosed;
    loops_.push_back(std::move(loop));
  }
  // Sorting compares every pair of loops, so their number is limited.
  hasOpenLoop_ = hasOpenLoop_ || loops_.size() > OdLimits::kGlyphLoops;
  if (!hasOpenLoop_) classifyGlyphLoops();
}

// A loop within an odd number of others is a hole, and follows the innermost of them.
void OdGlyphOutline::classifyGlyphLoops() {
  const size_t count = loops_.size();
  std::vector<std::vector<size_t>> around(count);
  for (size_t i = 0; i < count; ++i)
    for (size_t j = 0; j < count; ++j) {
      const auto isInside = [&](const OdGePoint3d& p) { return isPointInsideLoop(p, loops_[j]); };
      if (i != j && std::all_of(loops_[i].begin(), loops_[i].end(), isInside))
        around[i].push_back(j);
    }
  const auto append = [this](const Loop& loop, int sign) {
    // A first loop of 5 points gives 5, 0, 1, 2, 3, 4; a hole has its count negative.
    faceList_.push_back(sign * int(loop.size()));
    for (const OdGePoint3d& p : loop) {
      faceList_.push_back(int(points_.size()));
      points_.push_back(p);
    }
  };
  for (size_t outer = 0; outer < count; ++outer) {
    if (around[outer].size() % 2) continue;
    append(loops_[outer], 1);
    // A hole belongs to this loop if the loop surrounds it and it lies exactly one level deeper.
    for (size_t hole = 0; hole < count; ++hole)
      if (around[hole].size() == around[outer].size() + 1 &&
          std::count(around[hole].begin(), around[hole].end(), outer))
        append(loops_[hole], -1);
  }
}

void OdGlyphOutline::draw(OdGiGeometry& out) const {
  if (hasOpenLoop_)
    for (const Loop& loop : loops_)
      out.polyline(int(loop.size()), loop.data(), &OdGeVector3d::kZAxis);
  else if (!points_.empty())
    out.shell(int(points_.size()), points_.data(), int(faceList_.size()), faceList_.data());
}
