#include "dgn/source/db/gs/OdDgDeviceClip.h"

#include <algorithm>
#include <climits>

#include "dgn/source/models/OdDgModel.h"

namespace {

double toIntegerRange(double v) { return v > INT_MIN ? std::min<double>(v, INT_MAX) : INT_MIN; }

std::vector<OdGePoint2d> toPixels(const OdGePoint3dArray& loop, const OdGeMatrix3d& m,
                                  bool outwards) {
  std::vector<OdGePoint2d> pixels;
  OdGeExtents3d box;
  for (const OdGePoint3d& point : loop) box.addPoint(m * point);
  const OdGePoint3d center = box.center();
  const auto round = [outwards](double v, double middle) {
    const bool isCeilingFarther =
        std::fabs(std::ceil(v) - middle) >= std::fabs(std::floor(v) - middle);
    return toIntegerRange(isCeilingFarther == outwards ? std::ceil(v) : std::floor(v));
  };
  for (const OdGePoint3d& point : loop) {
    const OdGePoint3d p = m * point;
    pixels.emplace_back(round(p.x, center.x), round(p.y, center.y));
  }
  return pixels;
}

OdDgElementId unlessErased(OdDgElementId id) { return id.isErased() ? OdDgElementId() : id; }

}  // namespace

OdDgDeviceClip getDeviceClip(const OdDgView& view, const OdGeMatrix3d& worldToDevice) {
  const OdDgElementId volume = unlessErased(view.getDependencyElementId()),
                      mask = unlessErased(view.getSecondDependencyElementId());
  const auto model = view.getModelId().open<OdDgModel>();
  if (!view.getUseClipVolumeFlag() || !model || (volume.isNull() && mask.isNull())) return {};
  const OdDgViewClip loops = model->getViewClipBoundary(worldToDevice, 0, volume, mask);
  OdDgDeviceClip clip;
  if (loops.status == OdDgViewClip::kLoops) {
    clip.region.push_back(toPixels(loops.boundary, worldToDevice, true));
    if (loops.mask.size()) clip.region.push_back(toPixels(loops.mask, worldToDevice, false));
  }
  return clip;
}
