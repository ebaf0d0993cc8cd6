// Attached images, each with its definition in the drawing's image dictionary. Their frames tell
// how they look.
#include <QFileInfo>
#include <cmath>

#include "dgn/source/elements/OdDgBoundaryLoopSet.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/raster/OdDgRasterAttachmentHeader.h"
#include "dgn/source/raster/OdDgRasterFrame.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgn/source/xattributes/OdDgRasterClipXAttribute.h"
#include "dgnimport/DgnImporter.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Symbology.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbRasterImage.h"
#include "kit/geometry/OdGePolygon.h"

namespace TD_DGN_IMPORT {

namespace {

// The part after the last slash, without an ending of a dot and three characters, is the base
// name: "C:\maps\site.tif" gives "site", but "site.jpeg" stays as it is, since its dot is not
// fourth from the end. A path that ends in a slash leaves nothing and gets "Image". The counter
// belongs to the base name and lives in the import context, so it carries on from one image to the
// next.
OdString freeDefinitionName(OdString path, const OdDbDictionary& dictionary) {
  path.replace('\\', '/');
  OdString name = path.mid(path.lastIndexOf('/') + 1);
  if (name.size() > 4 && name[name.size() - 4] == '.') name.chop(4);
  if (name.isEmpty()) name = "Image";
  uint32_t& next = OdDgnImportContext::current().imageNameCounters[name];
  return freeName(dictionary, name, name + '_', next);
}

// The design's own name for the file where that leads to it, also from beside the drawing; else the
// place where it was found.
OdString pathFor(const OdString& name, const OdGiRasterImage* image) {
  // The design's name also stays when there is no picture to tell better, or when the picture was
  // found elsewhere under exactly that bare name. A name with folders that lead nowhere gives way
  // to the path of the picture.
  const bool isGood =
      !image || QFileInfo(name).isFile() || QFileInfo(image->fileName()).fileName() == name;
  return isGood ? name : image->fileName();
}

// Of an image without a picture, as far as it is known how large it is.
double pixelsAlong(double extent, const OdGeVector3d& pixel) {
  // An extent of 50 with pixels 0.5 long gives 100 pixels. A pixel vector of next to no length
  // counts as 1, which keeps the division finite.
  const double length = pixel.length(), count = std::fabs(extent) / (length > kGeTol ? length : 1);
  // Written as a negation so that NaN fails too, not just counts that no int can hold.
  if (!(count < INT32_MAX)) throw OdError(eInvalidInput);
  return count > 0 ? count : 1;
}

// Attachments tell their place in units of their own, or of a map of their own. The frame is an
// element like all others: where the two disagree, the image lies where its frame does.
void fitIntoFrame(const OdDgRasterFrame& frame, OdGePoint3d& origin, OdGeVector3d& u,
                  OdGeVector3d& v) {
  // Here u and v are whole sides of the image, no longer single pixels. Without a model or a range
  // of the frame, the placement stays as the attachment tells it.
  const OdDgModelPtr model = odDgModelOf(frame);
  OdGeExtents3d place;
  if (!model || frame.getElementRange(place) != eOk) return;
  const double unit = model->convertUORsToWorkingUnits(1);
  place = {OdGePoint3d() + place.min.asVector() * unit,
           OdGePoint3d() + place.max.asVector() * unit};
  // The box around all four corners, because a turned image can be compared with the range of its
  // frame by extents alone.
  OdGeExtents3d image(origin, origin);
  for (const OdGeVector3d& side : {u, v, u + v}) image.addPoint(origin + side);

  const OdGeVector3d wanted = place.max - place.min, known = image.max - image.min;
  // Two UORs for rounding and a hundredth of the diagonal: an image box of 300 by 400 may be off
  // by 5 and a little more before it is moved.
  const double rounding = 2 * unit, tolerance = rounding + known.length() / 100;
  // A flat box on either side gives no usable scale, and the known sizes are divisors below.
  if (!(wanted.x > rounding && wanted.y > rounding && known.x > 0 && known.y > 0)) return;
  const auto isNear = [tolerance](const OdGePoint3d& a, const OdGePoint3d& b) {
    return (a - b).convert2d().length() <= tolerance;
  };
  if (isNear(place.min, image.min) && isNear(place.max, image.max)) return;
  // Each axis is scaled about the lower corner of the box. With an image from 0 to 10 and a frame
  // from 100 to 120, the factor is 2, and an origin at x = 10 goes to 120. Heights stay.
  const double x = wanted.x / known.x, y = wanted.y / known.y;
  origin = {place.min.x + (origin.x - image.min.x) * x, place.min.y + (origin.y - image.min.y) * y,
            origin.z};
  for (OdGeVector3d* side : {&u, &v}) *side = {side->x * x, side->y * y, side->z};
}

// One clip with a kind word other than zero is enough. A frame without the attribute has none.
bool hasFrameClip(const OdDgRasterFrame& frame) {
  const auto clips = frame.peekXAttribute<OdDgRasterClipXAttribute>();
  for (size_t i = 0; clips && i < clips->getClipCount(); ++i)
    if (clips->getClip(i).clipKindWord) return true;
  return false;
}

// Some files keep what is shown of an image with its frame alone, as elements in UORs of the model.
// The area is in pixels from the upper left corner.
OdGeArea frameClipArea(const OdDgRasterFrame& frame, const OdDbRasterImage& image) {
  // Callers ask hasFrameClip() first, as the attribute is used below without a test for null. The
  // image must have its orientation and size by then, since both are read back from it.
  OdGePoint3d origin;
  OdGeVector3d u, v;
  image.getOrientation(origin, u, v);
  const OdGePoint2d size = image.imageSize();
  OdGeVector3d normal = u.cross(v);
  const OdDgModelPtr model = odDgModelOf(frame);
  OdGeMatrix3d toImage;
  // Sides that are parallel or have no length span no plane, so no point could be mapped into the
  // image.
  if (!model || !normal.normalizeSafe(0) ||
      !OdGeMatrix3d::coordSystem(origin, u, v, normal).inverse(toImage))
    return {};
  // The scaling stands on the right and so acts first: UORs become working units, and these become
  // fractions of the two sides.
  toImage = toImage * OdGeMatrix3d::scaling(OdGeScale3d(model->convertUORsToWorkingUnits(1)));

  // Starts with the whole image. Masks are cut out of it and other clips narrow it, one after
  // another in their stored order.
  OdGeArea shown({{{0, 0}, {size.x, 0}, {size.x, size.y}, {0, size.y}}});
  const auto clips = frame.peekXAttribute<OdDgRasterClipXAttribute>();
  for (size_t i = 0; i < clips->getClipCount(); ++i) {
    const RasterClipEntry& clip = clips->getClip(i);
    const auto element = OdDgGraphicsElement::cast(clip.clipElement.get());
    OdGeExtents3d box;
    if (!element || element->getGeomExtents(box) != eOk || !box.isValidExtents()) continue;
    OdDgBoundaryLoopSet outline;
    // The tolerance is a thousandth of the box diagonal, so it grows with the outline.
    outline.collectLoops(*element, box.min.distanceTo(box.max) / 1000);
    OdArray<OdGePoint2dArray> loops;
    for (const OdDgBoundaryLoop& loop : outline.loops) {
      OdGePoint2dArray line;
      for (const OdGePoint3d& p : loop.points) {
        const OdGePoint3d at = toImage * p;
        // Fractions count upwards and pixel rows downwards: in an image 200 pixels high, a point
        // at 0.75 of the height lies at 50.
        line.append({at.x * size.x, (1 - at.y) * size.y});
      }
      loops.append(line);
    }
    shown = clip.isMask ? shown.difference(OdGeArea(loops)) : shown.intersection(OdGeArea(loops));
  }
  return shown;
}

// By the view that the import follows. Those of references go by views of their own.
bool isHiddenByView(const OdDgRasterAttachmentHeader& attachment) {
  // Without a view, or with a view group of another model, nothing counts as hidden here.
  const OdDgView* view = OdDgnImportContext::current().look.view;
  const auto group = view ? view->ownerId().open<OdDgViewGroup>() : nullptr;
  const OdDgModelPtr model = odDgModelOf(attachment);
  return group && model && group->getModelId() == model->elementId() &&
         !attachment.isShownIn(*view);
}

class OdDgnRasterAttachmentImportPE : public OdDgnImportPE {
  std::optional<int> getDrawingOrder(const OdDgElement& element) const override {
    const auto& attachment = static_cast<const OdDgRasterAttachmentHeader&>(element);
    // The two ends of the range, so that images go to the very bottom or top of the order.
    return attachment.getRenderPlane() == 1 ? INT_MIN : INT_MAX;
  }

  bool allowImportElement(const OdDgElement& element) const override {
    const auto& attachment = static_cast<const OdDgRasterAttachmentHeader&>(element);
    const auto frame = attachment.getRasterFrameId().open<OdDgRasterFrame>();
    // The frame answers for the image in the usual test; an attachment without one passes it.
    // Images hidden by the view come along only if invisible things are wanted, and
    // convertElement() then turns them off.
    return (!frame || OdDgnImportPE::allowImportElement(*frame)) &&
           (OdDgnImportContext::current().importInvisible || !isHiddenByView(attachment));
  }

  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgRasterAttachmentHeader&>(element);
    OdString name = from.getAlternateFileName();
    if (name.isEmpty()) name = from.getFileName();
    name = RasterImageHolder::plainName(name);
    const OdGiRasterImagePtr picture = from.getImage();

    OdGePoint3d origin;
    OdGeVector3d u, v;
    from.getOrientation(origin, u, v);
    // The picture knows its size best. Otherwise it follows from the extent, while u and v are
    // still the vectors of one pixel.
    double width = picture ? picture->pixelWidth() : pixelsAlong(from.getExtent().x, u),
           height = picture ? picture->pixelHeight() : pixelsAlong(from.getExtent().y, v);
    // Uses the counts before they are rounded, so that the sides keep the exact extent. The
    // rounded ones are for the definition alone.
    u = u * width;
    v = v * height;
    const auto frame = from.getRasterFrameId().open<OdDgRasterFrame>();
    // The clip of the frame counts only while the attachment has clipping on and brings no
    // boundary of its own.
    const bool isFrameClipped =
        frame && from.getClipFlag() && !from.getClipBoundaryCount() && hasFrameClip(*frame);
    if (frame && !from.getClipBoundaryCount() && !isFrameClipped)
      fitIntoFrame(*frame, origin, u, v);
    width = std::max(1.0, std::round(width));
    height = std::max(1.0, std::round(height));

    OdDbDatabase* const drawing = owner.database();
    auto& dictionary = *OdDbRasterImageDef::createImageDictionary(drawing).get<OdDbDictionary>();
    const auto definition = odNew<OdDbRasterImageDef>();
    definition->setSourceFileName(pathFor(name, picture));
    definition->setSize({width, height});
    definition->setLoaded(!picture.isNull());
    const OdDbObjectId id = dictionary.setAt(freeDefinitionName(name, dictionary), definition);

    const auto image = odNew<OdDbRasterImage>();
    image->setDatabaseDefaults(drawing);
    owner.appendOdDbEntity(image);
    image->setImageDefId(id);
    image->setOrientation(origin, u, v);
    image->setDisplayOpt(OdDbRasterImage::kClip, false);
    if (frame) {
      // Maps -1 to 1 onto 0 to 100: 0 becomes 50, and 0.5 becomes 75.
      image->setBrightness(int((frame->getBrightness() + 1) * 50));
      image->setContrast(int((frame->getContrast() + 1) * 50));
      copyEntityProperties(*frame, *image);
    }
    // Comes after the properties of the frame are copied, so that these can't show a hidden image
    // again.
    if (isHiddenByView(from)) image->setVisible(false);
    const OdGePoint2d size = image->imageSize();
    if (isFrameClipped)
      clip(frameClipArea(*frame, *image), *image);
    else if (from.getClipFlag())
      clip(from.getClippedArea(int(size.x), int(size.y)), *image);
  }

  static void clip(const OdGeArea& shown, OdDbRasterImage& image) {
    const auto contours = shown.contours();
    // Without a contour the image stays whole, as convertElement() has switched clipping off
    // before.
    if (contours.isEmpty()) return;
    OdGePoint2dArray line;
    // Clip boundaries count from the centre of the first pixel, areas from its corner: (0, 0)
    // becomes (-0.5, -0.5).
    for (const OdGePoint2d& p : contours.first().points) line.append({p.x - 0.5, p.y - 0.5});
    // Closes the line. The point is copied first because appending may move the array that it lies
    // in.
    line.append(OdGePoint2d(line.first()));
    image.setClipBoundary(line);
    image.setDisplayOpt(OdDbRasterImage::kClip, true);
  }
};

// Its attachment is the image.
class OdDgRasterFrameImportPE : public OdDgnImportPE {
  // Does nothing on purpose: the converter of the attachment reads the frame, and a frame
  // converted as well would be there twice.
  void convertElement(const OdDgElement&, OdDbBlockTableRecord&) const override {}
};

}  // namespace

void attachDgnImagesImport(OdDgnImportPEs& all) {
  all.attach<OdDgRasterAttachmentHeader, OdDgnRasterAttachmentImportPE>();
  all.attach<OdDgRasterFrame, OdDgRasterFrameImportPE>();
}

}  // namespace TD_DGN_IMPORT
