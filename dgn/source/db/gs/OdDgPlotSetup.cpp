// What a view of a device is aimed at, and where it comes to lie on the paper.
#include <algorithm>
#include <climits>

#include "dgn/source/db/gs/OdDgDeviceSetup.h"
#include "dgn/source/models/OdDgSheetModel.h"
#include "dgn/source/tables/OdDgView.h"

namespace {

// Across and up from the camera's target.
OdGeMatrix3d toEye(const OdGsCamera& camera) {
  // Z runs from the target towards the eye. An eye that sits on its target gives no direction, and
  // the world's Z axis takes over.
  OdGeVector3d z = camera.position - camera.target;
  if (!z.normalizeSafe()) z = OdGeVector3d::kZAxis;
  OdGeVector3d x = camera.upVector.cross(z);
  // Reached when the up vector is null or parallel to the line of sight; any perpendicular then
  // has to do for X.
  if (!x.normalizeSafe()) x = z.perpVector();
  // Y is worked out from the other two, so the axes are at right angles even if the camera's up
  // vector leans. The inverse leads from the world to the eye, with the target at the origin.
  return OdGeMatrix3d::coordSystem(camera.target, x, z.cross(x), z).inverse();
}

// The box is in eye coordinates. A side without length gets that of the other; a point keeps the
// field.
void aimAt(OdGsCamera& camera, const OdGeExtents3d& box, double margin) {
  if (!box.isValidExtents()) return;
  // Since the target is the origin of eye space, the middle of the box is itself the way to go.
  // Its depth is left out, so the camera slides sideways and keeps its distance.
  const OdGeVector3d way =
      toEye(camera).inverse() * OdGeVector3d(box.center().x, box.center().y, 0);
  camera.target += way;
  camera.position += way;
  if (camera.position.distanceTo(camera.target) < 1e-7)
    camera.position = camera.target - OdGeVector3d::kZAxis;
  const OdGeVector3d size = box.max - box.min;
  const double longer = std::max(size.x, size.y);
  // Written as a negation so that NaN returns here as well. The camera has already moved by now.
  if (!(longer > kGeTol)) return;
  // A box of 10 by 0 with margin 1.05 gives a field of 10.5 by 10.5.
  camera.fieldWidth = (size.x > kGeTol ? size.x : longer) * margin;
  camera.fieldHeight = (size.y > kGeTol ? size.y : longer) * margin;
}

void aimAtSheet(OdGsCamera& camera, const OdDgSheetModel& sheet) {
  const OdGeMatrix3d m = toEye(camera);
  OdGePoint3dArray corners = sheet.getSheetBoundary();
  OdGeExtents3d box;
  for (OdGePoint3d& corner : corners) {
    corner = m * corner;
    // Flattened, so that the lengths taken below are those seen in the view's plane.
    corner.z = 0;
    box.addPoint(corner);
  }
  aimAt(camera, box, 1);
  // Replaces the field aimAt() took from the box, which is too large for a sheet that lies askew:
  // one of 4 by 3 turned by 45 degrees has a box of about 4.95 by 4.95. The boundary must have at
  // least four corners, with the second and fourth next to the first.
  camera.fieldWidth = corners[0].distanceTo(corners[1]);
  camera.fieldHeight = corners[0].distanceTo(corners[3]);
}

OdDgViewPtr findLayoutView(const OdGsDevice& device) {
  // The first view tied to a design's view wins; those whose object can't be opened as one are
  // passed over.
  for (int i = 0; i < device.numViews(); ++i)
    if (const auto view =
            OdDgElementId::from(device.viewAt(i)->settings.viewportObject).open<OdDgView>())
      return view;
  return nullptr;
}

// Of the setup's plot type. Answers whether the plot is fitted to the paper.
bool chooseField(OdGsCamera& camera, OdDbPageSetup& setup, const OdDgModel& model,
                 const OdDgView* view) {
  // A view without a camera brings its own size, which replaces the field the device had.
  if (view && !view->getUseCameraFlag()) {
    camera.fieldWidth = view->getDelta().x;
    camera.fieldHeight = view->getDelta().y;
  }
  if (setup.plotType == OdDbPageSetup::kView) {
    double scale = setup.usesScale ? setup.scale : setup.scalePair[0] / setup.scalePair[1];
    // Catches a pair such as 1 : 0 or 0 : 0, which divides to infinity or NaN, and a scale of
    // zero. The pair 1 : 50 is 0.02 and widens a field of 10 to 500.
    if (!std::isfinite(scale) || std::fabs(scale) <= kGeTol) scale = 1;
    camera.fieldWidth /= scale;
    camera.fieldHeight /= scale;
    return false;
  }
  const auto sheet = OdDgSheetModel::cast(&model);
  OdGeExtents3d extents;
  if (sheet && model.getType() == OdDgModel::kSheetModel &&
      setup.plotType == OdDbPageSetup::kSheet) {
    // Changes the caller's copy of the setup, which applyPageSetup() reads again when it works out
    // the offset.
    setup.isCentered = true;
    aimAtSheet(camera, *sheet);
  } else if (model.getGeomExtentsInPlane(view ? view->elementId() : OdDgElementId(), extents) ==
                 eOk &&
             extents.isValidExtents()) {
    // Leaves 5 % more field than the extents need. Without valid extents the camera stays as it
    // is, and the plot still counts as fitted.
    aimAt(camera, odDgTransformedBox(extents, toEye(camera)), 1.05);
  }
  return true;
}

// In millimetres; like pixels they count downwards.
struct Area {
  double left, top, right, bottom;
  double width() const { return right - left; }
  double height() const { return bottom - top; }
};

Area printableArea(const OdDbPageSetup& setup) {
  // The row is the rotation, the column the side: 0 bottom, 1 top, 2 left, 3 right. For rotation 1
  // the left side takes margins[0], the top margins[2], the right margins[1] and the bottom
  // margins[3]. The mask keeps the row within the table.
  constexpr int kMarginsWhenTurned[4][4] = {{0, 1, 2, 3}, {3, 2, 0, 1}, {1, 0, 3, 2}, {2, 3, 1, 0}};
  const auto margin = [&](int i) {
    return setup.margins[kMarginsWhenTurned[setup.rotation & 3][i]];
  };
  return {margin(2), margin(1), setup.paperWidth - margin(3), setup.paperHeight - margin(0)};
}

// Cuts off the fraction towards zero and limits the result to an int, as converting a double out
// of range is undefined. NaN becomes INT_MIN.
int whole(double v) { return v > INT_MIN ? int(std::min<double>(v, INT_MAX)) : INT_MIN; }

// Both lose at two sides what the field's proportions leave over.
void keepAspect(Area& pixels, Area& paper, const OdGsCamera& camera, double k) {
  // With k = 2, 200 by 200 pixels on 100 by 100 mm and a field of 20 by 10, the width is the
  // tighter side and q is (200 - 100) / 2 = 50. Top and bottom lose 50 pixels and 25 mm each,
  // which leaves 200 by 100 pixels on 100 by 50 mm. The field must not be zero.
  const double aspect = camera.fieldWidth / camera.fieldHeight;
  const bool isWider = paper.width() / camera.fieldWidth < paper.height() / camera.fieldHeight;
  const double q = (isWider ? pixels.height() - pixels.width() / aspect
                            : pixels.width() - pixels.height() * aspect) /
                   2;
  const auto from = isWider ? &Area::top : &Area::left, to = isWider ? &Area::bottom : &Area::right;
  // Pixels go in whole numbers, millimetres by the exact amount.
  pixels.*from += std::trunc(q);
  pixels.*to -= std::trunc(q);
  paper.*from += q / k;
  paper.*to -= q / k;
}

}  // namespace

void applyPageSetup(OdGsPixelRect& clip, OdGsDevice& device, OdDgDatabase& database,
                    unsigned dotsPerInch) {
  const OdDgViewPtr view = findLayoutView(device);
  const bool namesModel = view && view->getModelId().isValid();
  const OdDgModelPtr model =
      (namesModel ? view->getModelId() : database.getActiveModelId()).openElementOrThrow();
  OdDbPageSetup setup = database.pageSetup();
  // Pixels per millimetre: 254 dots per inch make 10.
  const double k = dotsPerInch / 25.4;
  const Area area = printableArea(setup);
  // Set ahead of the early returns, so the caller gets the printable area even if no view can be
  // aimed.
  clip = {whole(area.left * k), whole(area.top * k), whole(area.right * k), whole(area.bottom * k)};
  if (!device.numViews() || !dotsPerInch) return;

  OdGsView::Settings& shown = device.viewAt(0)->settings;
  OdGsCamera camera = shown.camera;
  const bool isFitted = chooseField(camera, setup, *model, view);
  if (!(camera.fieldWidth > kGeTol && camera.fieldHeight > kGeTol)) return;
  // The camera was edited as a copy and is stored once its field has proved usable; until then the
  // device's view is untouched.
  shown.camera = camera;
  shown.lowerLeft = {0, 0};
  shown.upperRight = {1, 1};

  // Millimetres per unit that let the whole field fit. An area of 200 by 100 and a field of 50 by
  // 50 give min(4, 2) = 2, so a fitted plot takes 100 by 100.
  const double scale =
      std::min(area.width() / camera.fieldWidth, area.height() / camera.fieldHeight);
  const double width = isFitted ? camera.fieldWidth * scale : area.width(),
               height = isFitted ? camera.fieldHeight * scale : area.height();
  const bool isSideways = setup.rotation & 1;
  const bool isFromFarCorner =
      setup.rotation == setup.kQuarterTurn || setup.rotation == setup.kHalfTurn;
  // With an odd number of quarter turns the two offsets change places.
  OdGeVector2d offset(setup.offset[isSideways], setup.offset[!isSideways]);
  if (setup.isCentered) {
    // Half the paper left over goes to either side. From the far corner the same shift has to
    // point back, hence the sign.
    offset = offset + OdGeVector2d(area.width() - width, area.height() - height) / 2;
    if (isFromFarCorner) offset = -offset;
  }

  Area paper = isFromFarCorner
                   ? Area{area.right - width, area.top, area.right, area.top + height}
                   : Area{area.left, area.bottom - height, area.left + width, area.bottom};
  Area pixels{double(clip.left), double(clip.top), double(clip.right), double(clip.bottom)};
  if (!isFitted) keepAspect(pixels, paper, camera, k);
  if (isFromFarCorner) {
    pixels.left = pixels.right - k * paper.width();
    pixels.top = pixels.bottom - k * paper.height();
  } else {
    pixels.right = pixels.left + k * paper.width();
    pixels.bottom = pixels.top + k * paper.height();
  }
  // Cut with the printable area found above, so an offset can move or shrink the clip but not push
  // it past the margins.
  clip.left = std::max(clip.left, whole(pixels.left + k * offset.x));
  clip.right = std::min(clip.right, whole(pixels.right + k * offset.x));
  clip.top = std::max(clip.top, whole(pixels.top - k * offset.y));
  clip.bottom = std::min(clip.bottom, whole(pixels.bottom - k * offset.y));

  OdGePoint2d first(whole((paper.left + offset.x) * k), whole((paper.top + offset.y) * k)),
      second(whole((paper.right + offset.x) * k), whole((paper.bottom + offset.y) * k));
  if (setup.rotation >= setup.kHalfTurn) std::swap(first, second);
  device.onSize({first, second});
}

void zoomToModel(OdGsDeviceForDgModel& device, OdDgDatabase& database,
                 OdDbExtentsAdjuster& adjuster, bool leavesHalfAUnit, OdDgElementId view) {
  const OdDgModelPtr model = database.getActiveModelId().openElementOrThrow();
  OdGeExtents3d extents;
  // Without a view the extents are those of the whole model.
  view.isNull() ? model->getGeomExtents(extents) : model->getGeomExtentsInPlane(view, extents);
  // Comes before the validity test because the adjuster may change the corners.
  adjuster.adjustExtents(extents.min, extents.max);

  const OdGsViewPtr active = device.getActiveView();
  double margin = 1.00001;
  if (leavesHalfAUnit) {
    constexpr double kMost = 1.001;
    const double field =
        active ? std::max(active->settings.camera.fieldWidth, active->settings.camera.fieldHeight)
               : 0;
    // Half a unit on a field of 1000 is a margin of 1.0005; on a field of 100 it would be 1.005
    // and is held at 1.001. Fields below 500 all meet that limit.
    margin = field > 0 ? std::min((field + 0.5) / field, kMost) : kMost;
  }
  // The adjuster hears of the margin even if there is nothing to aim or no view to aim with.
  adjuster.marginChosen(margin);
  if (!active || !extents.isValidExtents()) return;
  OdGsCamera& camera = active->settings.camera;
  aimAt(camera, odDgTransformedBox(extents, toEye(camera)), margin);
}
