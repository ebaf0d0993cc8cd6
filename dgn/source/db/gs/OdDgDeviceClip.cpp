/*
 * Turns the clip elements of a view into what a device can apply: loops of whole pixels and, for a
 * section clip, a volume with optional front and back planes. getDeviceClip() asks the model for
 * the loops as the given matrix shows them and rounds them with toPixels(), while volumeOf()
 * builds the volume from the section's own sizes. The two results are independent, so a view may
 * get either, both or neither.
 */
#include "dgn/source/db/gs/OdDgDeviceClip.h"

#include <algorithm>
#include <climits>

#include "dgn/source/detailing/OdDgSectionClip.h"
#include "dgn/source/models/OdDgModel.h"

namespace {

// Limits the value to what an int can hold. NaN fails the comparison and becomes INT_MIN.
double toIntegerRange(double v) { return v > INT_MIN ? std::min<double>(v, INT_MAX) : INT_MIN; }

std::vector<OdGePoint2d> toPixels(const OdGePoint3dArray& loop, const OdGeMatrix3d& m,
                                  bool outwards) {
  std::vector<OdGePoint2d> pixels;
  OdGeExtents3d box;
  for (const OdGePoint3d& point : loop) box.addPoint(m * point);
  const OdGePoint3d center = box.center();
  // Farther or nearer is judged from the middle of the loop's box. Outwards, a loop from 10.3 to
  // 20.6 has its middle at 15.45 and becomes 10 to 21; inwards it becomes 11 to 20. Whole values
  // stay as they are.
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

// Clips within a model or a view are in the model's working units, all others in UORs.
double unitOf(const OdDgElement& clip, const OdDgModel& shown) {
  // Climbs the owners until a model or a view turns up; running out of owners means the clip
  // belongs to neither.
  OdDgElementPtr owner = clip.ownerId().openElement();
  while (owner && !OdDgModel::cast(owner) && !OdDgView::cast(owner))
    owner = owner->ownerId().openElement();
  return owner ? 1 : shown.convertUORsToWorkingUnits(1);
}

// Seen along its Z axis, a section clip has its front and back below and above; its top and bottom
// are the planes towards the eye and away from it.
std::optional<OdGiClipBoundary> volumeOf(const OdDgSectionClip& c, const OdDgModel& model) {
  const int sides = c.getCropLeft() + c.getCropRight() + c.getCropFront() + c.getCropBack();
  if (!sides && !c.getCropTop() && !c.getCropBottom()) return {};
  OdGeExtents3d all;
  // Stands in for the sides that aren't cropped, so the extents are measured just when one is
  // open. A flat model of 30 by 40 has a diagonal of 50, which puts an open left side at -100 and
  // an open right one at 100.
  const double far = sides < 4 && model.getGeomExtents(all) == eOk && all.isValidExtents()
                         ? 2 * all.min.distanceTo(all.max)
                         : 0;
  const double unit = unitOf(c, model);
  const double left = c.getCropLeft() ? 0 : -far;
  const double right = c.getCropRight() ? unit * c.getWidth() : far;
  const double above = c.getCropBack() ? unit * c.getBackDepth() : far;
  const double below = c.getCropFront() ? unit * c.getFrontDepth() : -far;
  OdGiClipBoundary volume;
  volume.normal = c.getRotation() * OdGeVector3d::kZAxis;
  volume.point = OdGePoint3d() + c.getOrigin().asVector() * unit;
  volume.points = {{left, above}, {left, below}, {right, below}, {right, above}};
  // The translation applies first and the rotation is undone after it, which makes the points
  // above relative to the clip's origin and axes.
  volume.toClipSpace =
      c.getRotation().inverse() * OdGeMatrix3d::translation(-volume.point.asVector());

  const double top = -unit * c.getTopDepth(), bottom = unit * c.getBottomPosition();
  volume.frontClip = std::max(top, bottom);
  volume.backClip = std::min(top, bottom);
  // Without a thickness between the planes neither is switched on here, and just the sides cut.
  if (volume.frontClip - volume.backClip <= kGeTol) return volume;
  // The crop flags go with the plane that came out in front. Top depth 2 and bottom position -5 at
  // unit 1 give planes at -2 and -5, so the top is the front; with bottom position 5 the bottom
  // is.
  volume.clippingFront = top > bottom ? c.getCropTop() : c.getCropBottom();
  volume.clippingBack = top > bottom ? c.getCropBottom() : c.getCropTop();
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
  // Doesn't depend on the loops' status: a section clip that yields no loops can still give a
  // volume.
  if (const auto section = volume.open<OdDgSectionClip>()) clip.volume = volumeOf(*section, *model);
  return clip;
}
