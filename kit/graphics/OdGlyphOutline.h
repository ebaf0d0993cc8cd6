// A filled letter: loops, some of which are holes in others.
#pragma once

#include <vector>

#include "kit/geometry/OdGeValues.h"

class OdGiGeometry;

class OdGlyphOutline {
 public:
  using Loop = std::vector<OdGePoint3d>;
  OdGlyphOutline() = default;
  explicit OdGlyphOutline(std::vector<Loop> loops);  // in any order

  void draw(OdGiGeometry& out) const;  // as one shell; as lines where a loop isn't closed

 private:
  void classifyGlyphLoops();

  std::vector<Loop> loops_;
  bool hasOpenLoop_ = false;
  std::vector<OdGePoint3d> points_;
  std::vector<int> faceList_;
};
