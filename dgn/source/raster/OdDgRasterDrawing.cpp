// A stored picture, decoded and placed.
#include "dgn/source/OdDgLimits.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/raster/OdDgRaster.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"

namespace {

// Calls `each(first, count, value)` for the stretches of equal pixels that a component really
// holds.
template <class Each>
void forEachRun(const OdDgRasterComponent& part, int format, Each each) {
  const std::vector<uint8_t>& data = part.data();
  const int64_t wanted = part.getNumberOfPixels(), size = int64_t(data.size());
  if (format == OdDgRaster::kBits) {
    // The lowest bit comes first: pixel 10 is bit 2 of byte 1.
    for (int64_t k = 0; k < std::min(wanted, size * 8); ++k) each(k, 1, data[k / 8] >> k % 8 & 1);
  } else if (format == OdDgRaster::kBytes) {
    // Stored bytes are one above the palette index: 1 becomes 0, and 0 wraps to 255.
    for (int64_t k = 0; k < std::min(wanted, size); ++k) each(k, 1, uint8_t(data[k] - 1));
  } else {
    int64_t k = 0;
    for (int64_t run = 0; run < size / 2; ++run) {
      // Lengths have 16 bits, low byte first, and belong to 0 and 1 in turn: bytes 3, 0, 2, 1 mean
      // 3 pixels of 0, then 258 of 1. The last run may reach past wanted, so the callback has to
      // check its range.
      const int length = data[2 * run] | data[2 * run + 1] << 8;
      each(k, length, int(run % 2));
      k += length;
      if (k >= wanted) break;
    }
  }
}

// Weighs the size that the header claims against the pixels that the components describe, before
// getPicture() allocates an image of that size.
bool isBorneOutByBytes(const OdDgRasterHeader& header) {
  // Widened before multiplying: 50000 by 50000 is 2500000000, more than a 32-bit int holds.
  const int64_t pixels = int64_t(header.getWidth()) * header.getHeight();
  const int64_t bytes = header.getFormat() == OdDgRaster::kBytes ? pixels : pixels / 8;
  int64_t told = 0, longestRun = 0;
  header.components()->forEachOf<OdDgRasterComponent>(kOdDgForRead, [&](OdDgRasterComponent& part) {
    forEachRun(part, header.getFormat(), [&](int64_t, int64_t count, int) {
      told += count;
      longestRun = std::max(longestRun, count);
    });
  });
  // The described pixels may fall short of the area or exceed it by the sparseness factor, so a
  // partly stored picture still passes. At 100 by 100, a single run above 10000 fails.
  return pixels > 0 && bytes <= OdDgLimits::kPictureBytes && longestRun <= pixels &&
         told * OdDgLimits::kPictureSparseness >= pixels &&
         told <= pixels * OdDgLimits::kPictureSparseness;
}

std::vector<uint32_t> colorsOf(const OdDgRasterHeader& header) {
  // Bits and runs know just two values, and setInks() supplies the colours they are shown in.
  if (header.getFormat() != OdDgRaster::kBytes) return {0xFFFFFF, 0};
  const OdDgPalette& palette = getColorPalette(header.database());
  return {palette.begin(), palette.end()};
}

void paint(const OdDgRasterHeader& header, const OdDgRasterComponent& part, bool invert,
           OdGiImageInMemory& image) {
  const int width = header.getWidth(), height = header.getHeight(), format = header.getFormat();
  const bool inLines = header.getHorizontalData();
  const bool isTurned = !inLines && format != OdDgRaster::kRunLengths;
  // Exclusive or with 1 swaps the two values; bytes are palette indexes and must stay.
  const int flip = invert && format != OdDgRaster::kBytes;
  forEachRun(part, format, [&](int64_t first, int64_t count, int value) {
    for (int64_t k = first; k < first + count; ++k) {
      // Example for columns of bits, 4 wide and 3 high: k = 5 gives x = 1 and y = 2, and the half
      // turn puts it at (2, 0). Runs in columns aren't turned.
      const int x = part.getOffsetX() + int(inLines ? k % width : k / height);
      const int y = part.getOffsetY() + int(inLines ? k / width : k % height);
      // Keeps runs and offsets that reach past the right or lower edge out of the image.
      if (x >= width || y >= height) continue;
      image.setPixel(isTurned ? width - 1 - x : x, isTurned ? height - 1 - y : y,
                     uint8_t(value ^ flip));
    }
  });
}

// How a picture of two colours is shown.
struct Inks {
  uint8_t first = 0, second = 0;  // as the header codes colours
  bool invert = false, isTransparent = false;
};

Inks inksOf(const OdDgRasterHeader& header) {
  const uint8_t back = header.getBackgroundColor();
  // Equal codes would hide the drawing: with both at 5, the foreground becomes 1.
  const uint8_t fore = header.getForegroundColor() == back ? 1 : header.getForegroundColor();
  const bool isPositive = header.getPositive();
  const bool isPlainFore = fore <= 1, isPlainBack = back <= 1;
  // Codes 0 and 1 are plain. Transparency matters only if at least one of the two colours isn't.
  if (!header.getTransparent() || (isPlainFore && isPlainBack))
    return {fore, back, !isPositive, false};
  if (isPlainFore)
    return isPositive ? Inks{fore, back, false, false} : Inks{back, fore, false, true};
  // With foreground 5 and background 0, a positive picture is transparent and not inverted; a
  // negative one is opaque and inverted.
  if (isPlainBack) return {fore, back, !isPositive, isPositive};
  return isPositive ? Inks{back, fore, true, true} : Inks{fore, back, true, true};
}

void setInks(const OdDgRasterHeader& header, const Inks& inks, OdGiSubEntityTraits& traits) {
  const OdGiContextForDgDatabase* context = dgContextFromTraits(traits);
  if (!context) return;
  const auto level = header.openLevelIn(context);
  OdCmColor color;
  // Codes are one above the palette index, as in byte pixels. A colour that can't be resolved
  // leaves the trait as it was.
  if (context->resolveColor(uint8_t(inks.first - 1), color, level))
    traits.set(&OdGiTraits::color, color);
  if (inks.isTransparent || !context->resolveColor(uint8_t(inks.second - 1), color, level)) return;
  traits.set(&OdGiTraits::secondaryColor, color);
  traits.set(&OdGiTraits::drawFlags, traits.get().drawFlags | OdGiTraits::kFillInSecondaryColor);
}

}  // namespace

OdGiImageInMemoryPtr OdDgRasterHeader::getPicture(bool invert) const {
  const int format = getFormat();
  if (!odDgIsOneOf(format, {kBits, kBytes, kRunLengths})) return nullptr;
  const std::vector<int> madeFrom{
      format, getHorizontalData(), width_, height_, invert, int(components()->countComponents())};
  const std::vector<uint32_t> colors = colorsOf(*this);
  // Colours are compared apart from the key, since the palette comes from the database and can
  // change while the header doesn't. A null picture_ under the same key is an earlier failure,
  // returned without a second warning.
  if (madeFrom == pictureMadeFrom_ && (!picture_ || picture_->palette() == colors)) return picture_;
  pictureMadeFrom_ = madeFrom;
  picture_ = nullptr;

  if (!isBorneOutByBytes(*this)) {
    if (database())
      database()->getHostAppServices().warning(
          "A picture that is stored in the design is damaged: its size doesn't fit its pixels");
    return nullptr;
  }
  picture_ = odNew<OdGiImageInMemory>(width_, height_, colors);
  components()->forEachOf<OdDgRasterComponent>(
      kOdDgForRead, [&](OdDgRasterComponent& part) { paint(*this, part, invert, *picture_); });
  return picture_;
}

OdResult OdDgRasterHeader::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  const double width = width_ * pixelSize_, height = height_ * pixelSize_;
  extents = {origin_, origin_};
  // The origin may be any of the four corners. With origin (10, 10) at the upper right and a
  // picture 10 wide and 5 high, the opposite corner is (0, 5).
  extents.addPoint(origin_ + OdGeVector3d(getOriginRight() ? -width : width,
                                          getOriginLower() ? height : -height, 0));
  return eOk;
}

bool OdDgRasterHeader::worldDrawOwn(OdGiWorldDraw& draw) const {
  if (draw.regenType() != kOdGiForExtents) return false;
  OdGeExtents3d box;
  getGeomExtentsOwn(box);
  // Two opposite corners are enough for extents, so the picture needn't be decoded.
  const OdGePoint3d diagonal[] = {box.max, box.min};
  draw.geometry().polyline(2, diagonal);
  return true;
}

void OdDgRasterHeader::viewportDrawOwn(OdGiViewportDraw& draw) const {
  const Inks inks = inksOf(*this);
  const OdGiImageInMemoryPtr picture = getPicture(inks.invert);
  // The boundary below divides by the pixel size.
  if (!picture || pixelSize_ == 0) return;
  if (getFormat() != kBytes) setInks(*this, inks, draw.subEntityTraits());

  OdGeVector3d u(width_ * pixelSize_, 0, 0), v(0, height_ * pixelSize_, 0);
  if (is3dForm() && getFacesViewer()) {
    u = draw.getEyeToWorldTransform() * u;
    v = draw.getEyeToWorldTransform() * v;
  }
  OdGePoint3d lowerLeft = origin_;
  // image() is given the lower left corner, whichever one origin_ is. Stepping back along u and v
  // after they were turned keeps origin_ fixed while the picture faces the viewer.
  if (!getOriginLower()) lowerLeft -= v;
  if (getOriginRight()) lowerLeft -= u;

  OdGiImageDisplay display;
  display.isTransparent = inks.isTransparent;
  OdGeExtents3d box;
  getGeomExtentsOwn(box);
  // World points become pixels from the upper left: with pixels of 0.1 and a box from (0, 0) to
  // (10, 5), the point (4, 2) becomes (40, 30).
  for (const OdGePoint3d& p : vertices_)
    display.boundary.append({(p.x - box.min.x) / pixelSize_, (box.max.y - p.y) / pixelSize_});
  draw.geometry().image(*picture, lowerLeft, u, v, display);
}
