/*
 * Converts raster images, both those stored in the design as a header with components of pixel
 * data and those that are references to an image file. Header and component records have a flag
 * word and two colours in common, which one template reads for both. A reference gives an
 * attachment, whose flag word holds both the general switches and the views that show the image.
 * Its colours are indices, looked up in the database's colour table, so that table has to be
 * filled before.
 */
#include "dgn/source/raster/OdDgRaster.h"
#include "dgn/source/raster/OdDgRasterAttachmentHeader.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/v7reader/convert/V7Elements.h"
#include "dgn/source/v7reader/records/CIsffRasterHeader.h"

static uint32_t colorOf(const Dgn7Converter& c, uint32_t index) {
  // Packs the colour with red in the lowest byte: red 255, green 128 and blue 0 give 0x0080FF.
  const OdCmColor color = getColorByIndex(&c.database(), index);
  return uint32_t(color.red() | color.green() << 8 | color.blue() << 16);
}

// A template because it needs no more of the two records than getters of the same names.
template <class Record>
static void applyV7RasterFlags(const Record& r, OdDgRaster& raster) {
  enum Flag { kOriginRight = 0x1, kOriginLower = 0x2, kHorizontal = 0x4, kTransparent = 0x200 };
  const uint16_t flags = r.getFlagWord();
  raster.setOriginRight(flags & kOriginRight);
  raster.setOriginLower(flags & kOriginLower);
  raster.setHorizontalData(flags & kHorizontal);
  raster.setTransparent(flags & kTransparent);
  raster.setFormat(isffRasterFormat(flags));
  raster.setForegroundColor(r.getForeground());
  raster.setBackgroundColor(r.getBackground());
  // Set for every raster; the record has no say in these two.
  raster.setPositive(true);
  raster.setFlagBit8(true);
}

OdDgElementPtr convertV7RasterHeader(Dgn7Converter& c, const CIsffRasterHeader& r) {
  const auto picture = c.make<OdDgRasterHeader>();
  picture->setWidth(r.getWidth());
  picture->setHeight(r.getHeight());
  picture->setOrigin(r.getOrigin());
  picture->setScale(r.getScale());
  applyV7RasterFlags(r, *picture);
  return picture;
}

OdDgElementPtr convertV7RasterComponent(Dgn7Converter&, const CIsffRasterData& r) {
  const auto pixels = OdDgRasterComponent::createObject();
  applyV7RasterFlags(r, *pixels);
  pixels->setOffsetX(r.getOffsetX());
  pixels->setOffsetY(r.getOffsetY());
  // The pixel count comes from the record and not from the size of the bytes, which may be packed
  // and differ from it.
  pixels->setNumberOfPixels(r.getDataLength());
  if (!r.getData().isEmpty()) pixels->setData(r.getData().getPtr(), uint32_t(r.getData().size()));
  return pixels;
}

// How the image is turned isn't told: its extent says how large it is.
OdDgElementPtr convertV7RasterReference(Dgn7Converter& c, const CIsffRasterReference& r) {
  if (r.isComponent()) return nullptr;  // the reference speaks for them
  const auto attachment = OdDgRasterAttachmentHeader::createObject();
  attachment->setOrientation(r.getOrigin(), {}, {});
  attachment->setExtent({r.getExtent1(), r.getExtent2()});
  attachment->setFileName(r.getFileName());
  attachment->setAttachmentName(r.getLogicalName());
  attachment->setDescription(r.getDescription());

  enum Flag { kShown = 0x1, kFlag22 = 0x2, kInverted = 0x4, kTransparent = 0x8, kViews = 0xFF00 };
  constexpr int kFirstView = 0x8000, kHasTransparentColor = 0x2;
  const int flags = r.getFlagWord();
  // With 0x0001 no view bit is set, so the image shows in all views. With 0x4001 the view bits
  // decide, and only view 2 shows it.
  const bool isEverywhere = flags & kShown && !(flags & kViews);  // not told for each view
  attachment->setInvertFlag(flags & kInverted);
  // Transparency needs both the switch in the flag word and the bit in the component byte; one
  // alone leaves the background opaque.
  attachment->setTransparentBackground(flags & kTransparent &&
                                       r.getComponentByte() & kHasTransparentColor);
  attachment->setFlag22(flags & kFlag22 || isEverywhere);
  for (int view = 0; view < kIsffViews; ++view)
    attachment->setViewFlag(view + 1, flags & kFirstView >> view || isEverywhere);
  attachment->setRenderScalar1(r.getValue1());
  attachment->setRenderScalar2(r.getValue2());
  attachment->setDisplayPriority(r.getByte2());
  attachment->setRenderPlane(1);
  // Only this kind gets its two colours from the record; the others keep what the attachment
  // starts with.
  if (r.getKind() == 1) {
    // Colour 1 is index 0, and 0 wraps round to 255. The background below is used as an index
    // without this step.
    const uint32_t foreground = (r.getComponentColor() - 1) & 255;  // counted from 1
    attachment->editRender()->setForegroundColor(colorOf(c, foreground));
    attachment->editRender()->setBackgroundColor(colorOf(c, r.getByte3()));
  }
  return attachment;
}
