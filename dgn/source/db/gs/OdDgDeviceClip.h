// The clip of a view in the terms of a device.
#pragma once

#include <optional>

#include "dgn/source/tables/OdDgView.h"

struct OdDgDeviceClip {
  // In whole pixels: the boundary, rounded outwards, and where there is one a hole, rounded
  // inwards.
  std::vector<std::vector<OdGePoint2d>> region;
  std::optional<OdGiClipBoundary> volume;  // of a section clip
};

// Neither for a view that doesn't clip.
OdDgDeviceClip getDeviceClip(const OdDgView& view, const OdGeMatrix3d& worldToDevice);
