/*
 * Draws an attached image and measures the space it takes. An attachment without a frame does both
 * for itself; one with a frame leaves them to that element, for which drawImage() and
 * getImageExtents() take a wish to face the viewer. Placement comes from getOrientation(), colours
 * and flags from render(), and the outline from getImageBoundary(). Clipping is reckoned in pixels
 * from the upper left corner, so areaOf() turns the stored points first.
 */
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/raster/OdDgRasterAttachmentHeader.h"
#include "dgn/source/tables/OdDgView.h"
#include "kit/geometry/OdGePolygon.h"

uint32_t OdDgRasterAttachmentHeader::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  if (!getRasterFrameId().isNull()) return kNone;
  traits.set(&OdGiTraits::layer, OdGiId());
  return kDrawnHere;
}

void OdDgRasterAttachmentHeader::viewportDrawOwn(OdGiViewportDraw& draw) const {
  if (getRasterFrameId().isNull()) drawImage(draw, false);
}

bool OdDgRasterAttachmentHeader::isShownIn(const OdDgView& view) const {
  // Named views show the image whatever the flags say; the eight view flags count only for the
  // others.
  return view.getIsNamedFlag() || render()->getViewFlag(view.getIndex());
}

void OdDgRasterAttachmentHeader::drawImage(OdGiViewportDraw& draw, bool facesViewer) const {
  OdGiSubEntityTraits& traits = draw.subEntityTraits();
  const OdGiContextForDgDatabase* context = dgContextFromTraits(traits);
  const auto view = context ? context->openView() : nullptr;
  // Without a context no view is known, and the view flags are then not asked.
  if (view && !isShownIn(*view)) return;
  OdGiRasterImagePtr image = getImage();
  if (!image) return;

  OdGePoint3d origin;
  OdGeVector3d u, v;
  getOrientation(origin, u, v);
  if (facesViewer) {
    const OdGeMatrix3d toWorld = draw.getEyeToWorldTransform();
    // Only the steps are turned; the origin stays where it is, so the image swings about that
    // corner.
    u = toWorld * u;
    v = toWorld * v;
  }

  OdGiImageDisplay display;
  const auto settings = render();
  const std::vector<uint32_t>& palette = image->palette();
  if (palette.size() == 2) {
    constexpr uint32_t kBlack = 0, kWhite = 0xFFFFFF;
    const bool keeps = settings->getInvertFlag();
    display.isTransparent = settings->getTransparentBackground();
    uint32_t foreground = settings->getForegroundColor();
    if (!display.isTransparent) {
      traits.set(&OdGiTraits::drawFlags,
                 traits.get().drawFlags | OdGiTraits::kFillInSecondaryColor);
      traits.set(&OdGiTraits::secondaryColor, OdCmColor::bgr(settings->getBackgroundColor()));
    } else if (context && foreground == context->getPaletteBackground() &&
               (foreground == kBlack || foreground == kWhite)) {
      // Black on a black background becomes white: 0 ^ 0xFFFFFF is 0xFFFFFF. An opaque image needs
      // no such swap, since it brings its own background.
      foreground ^= kWhite;  // else it couldn't be seen
    }
    traits.set(&OdGiTraits::color, OdCmColor::bgr(foreground));
    image =
        odNew<OdGiBitonalRasterTransformer>(*image, palette[keeps ? 0 : 1], palette[keeps ? 1 : 0]);
  }
  const int width = image->pixelWidth(), height = image->pixelHeight();
  // Clip components may exist while the flag is off; the boundary then stays empty.
  if (settings->getClipFlag()) display.boundary = getImageBoundary(width, height);
  draw.geometry().image(*image, origin, u * width, v * height, display);
}

// --- clipping

static OdGeArea areaOf(const OdGePoint2dArray& points, int height) {
  OdGePoint2dArray turned;
  // With a height of 100, a stored y of 30 becomes 70.
  for (const OdGePoint2d& p : points) turned.append({p.x, height - p.y});
  return OdGeArea(OdArray<OdGePoint2dArray>{turned});
}

OdGeArea OdDgRasterAttachmentHeader::getClippedArea(int width, int height) const {
  const auto boundaries = clips(false);
  if (boundaries.empty()) return {};
  const double w = width, h = height;
  const OdGeArea whole(OdArray<OdGePoint2dArray>{{{0, 0}, {w, 0}, {w, h}, {0, h}}});
  return whole.intersection(areaOf(boundaries.back()->getPoints(), height));
}

// One line around what is shown; it returns to its start between the areas that masks cut out.
OdGePoint2dArray OdDgRasterAttachmentHeader::getImageBoundary(int width, int height) const {
  OdGePoint2dArray line;
  if (!getClipBoundaryCount()) return line;
  OdGeArea shown = getClippedArea(width, height);
  const double w = width, h = height;
  // A boundary that lies wholly beside the image leaves nothing, and then the whole image counts
  // as shown.
  if (shown.isEmpty())
    shown = OdGeArea(OdArray<OdGePoint2dArray>{{{0, 0}, {w, 0}, {w, h}, {0, h}}});

  std::vector<OdGeArea> masks;
  for (const auto& clip : clips(true)) masks.push_back(areaOf(clip->getPoints(), height));
  const auto addLoop = [&line](const OdGePoint2dArray& loop) {
    line.append(loop);
    line.append(OdGePoint2d(loop.first()));
  };
  for (size_t i = 0; i < masks.size(); ++i) {
    // Overlaps go to the later mask, so that no area is outlined twice: of masks A and B, A loses
    // what B covers and B stays whole.
    for (size_t later = i + 1; later < masks.size(); ++later)
      masks[i] = masks[i].difference(masks[later]);
    for (const OdGeArea::Contour& c : shown.intersection(masks[i]).contours()) {
      addLoop(c.points);
      // Going back to the line's first point makes the link to each mask's loop run both ways, so
      // it encloses nothing. A copy is passed because first() lies in the very array that grows.
      line.append(OdGePoint2d(line.first()));
    }
  }
  const auto contours = shown.contours();
  if (!contours.isEmpty()) addLoop(contours.first().points);
  return line;
}

// --- extents

OdGeExtents3d OdDgRasterAttachmentHeader::getImageExtents(OdDgElementId viewId,
                                                          bool facesViewer) const {
  OdGePoint3d origin;
  OdGeVector3d u, v;
  getOrientation(origin, u, v);
  if (const OdDgElementPtr view = facesViewer ? viewId.openElement() : nullptr) {
    if (!view->isKindOf(OdDgView::rxClass())) throw OdError(eNotThatKindOfClass);
    // The transpose of a rotation is its inverse, so this takes the view's axes to world
    // directions.
    const OdGeMatrix3d toWorld = static_cast<OdDgView&>(*view).getRotation().transpose();
    u = toWorld * u;
    v = toWorld * v;
  }
  OdGeExtents3d box(origin, origin);
  const OdGiRasterImagePtr image = getImage();
  if (!image) return box;
  u = u * image->pixelWidth();
  v = v * image->pixelHeight();
  for (const OdGePoint3d& corner : {origin + u, origin + v, origin + u + v}) box.addPoint(corner);
  return box;
}

OdResult OdDgRasterAttachmentHeader::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  // With a frame the caller's extents stay as they were, and the result is still eOk.
  if (getRasterFrameId().isNull()) extents = getImageExtents({}, false);
  return eOk;
}
