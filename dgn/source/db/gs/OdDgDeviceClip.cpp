#include "dgn/source/db/gs/OdDgDeviceClip.h"

#include <algorithm>
#include <climits>

#include "dgn/source/detailing/OdDgSectionClip.h"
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

// Those within a model are in its working units, all others in UORs.
double unitOf(const OdDgElement& clip, const OdDgModel& shown) {
  OdDgElementPtr owner = clip.ownerId().openElement();
  while (owner && !OdDgModel::cast(owner) && !OdDgView::cast(owner))
    owner = owner->ownerId().openElement();
  return OdDgModel::cast(owner) ? 1 : shown.convertUORsToWorkingUnits(1);
}

std::optional<OdGiClipBoundary> volumeOf(const OdDgSectionClip& c, const OdDgModel& model) {
  const bool cropsAllSides =
      c.getCropLeft() && c.getCropRight() && c.getCropTop() && c.getCropBottom();
  if (!c.getCropLeft() && !c.getCropRight() && !c.getCropTop() && !c.getCropBottom() &&
      !c.getCropFront() && !c.getCropBack())
    return {};
  OdGeExtents3d all;
  const double far = !cropsAllSides && model.getGeomExtents(all) == eOk && all.isValidExtents()
                         ? 2 * all.min.distanceTo(all.max)
                         : 0;
  const double unit = unitOf(c, model);
  const double left = c.getCropLeft() ? 0 : -far,
               right = c.getCropRight() ? unit * c.getWidth() : far,
               top = c.getCropTop() ? unit * c.getTopDepth() : far,
               bottom = c.getCropBottom() ? unit * c.getBottomDepth() : -far;
  OdGiClipBoundary volume;
  volume.normal = c.getRotation() * OdGeVector3d::kZAxis;
  volume.point = OdGePoint3d() + c.getOrigin().asVector() * unit;
  volume.points = {{left, top}, {left, bottom}, {right, bottom}, {right, top}};
  volume.toClipSpace =
      c.getRotation().inverse() * OdGeMatrix3d::translation(-volume.point.asVector());
  volume.frontClip = -unit * c.getFrontDepth();
  volume.backClip = -unit * c.getBackDepth();
  const bool hasDepth = std::fabs(volume.frontClip - volume.backClip) > kGeTol;
  volume.clippingFront = hasDepth && c.getCropFront();
  volume.clippingBack = hasDepth && c.getCropBack();
  return volume;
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
  if (const auto section = volume.open<OdDgSectionClip>()) clip.volume = volumeOf(*section, *model);
  return clip;
}
