// What a design carries within itself: pictures, and the documents of other programs.
#include <QImage>
#include <algorithm>

#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/ole/OdDgOle2Frame.h"
#include "dgn/source/raster/OdDgRaster.h"
#include "dgnimport/DgnImporter.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Symbology.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbOle2Frame.h"
#include "kit/database/OdDbRasterImage.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"
#include "kit/graphics/OdPictureFile.h"

namespace TD_DGN_IMPORT {

namespace {

// A stored picture as it is drawn.
struct ShownPicture : OdGiGeometrySimplifier {
  // Stays null until a picture has been caught, which is how the converter knows whether there was
  // one.
  QImage pixels;
  OdGePoint3d origin;
  OdGeVector3d u, v;
  OdGePoint2dArray boundary;

  // Called while the element is drawn. It copies pixels and placement, since the image passed in
  // need not outlive the drawing.
  void image(const OdGiRasterImage& image, const OdGePoint3d& lowerLeft, const OdGeVector3d& along,
             const OdGeVector3d& up, const OdGiImageDisplay& display) override {
    // Other kinds of image have no pixels to read here and leave the result empty.
    const auto* picture = dynamic_cast<const OdGiImageInMemory*>(&image);
    if (!picture) return;
    // A palette of two entries marks a picture in ink and background, whose colors come from the
    // element's traits and not from the palette.
    const bool isBitonal = picture->palette().size() == 2;
    pixels = QImage(picture->pixelWidth(), picture->pixelHeight(),
                    isBitonal ? QImage::Format_Mono : QImage::Format_Indexed8);
    if (pixels.isNull()) throw OdError(eOutOfMemory);
    pixels.setColorTable(isBitonal ? inks() : colorsOf(*picture));
    // A new QImage has undefined contents. Filling it with index 0 lets the loop write just the
    // other values.
    pixels.fill(0);
    for (int y = 0; y < pixels.height(); ++y)
      for (int x = 0; x < pixels.width(); ++x)
        if (const uint8_t value = picture->pixel(x, y)) pixels.setPixel(x, y, value);
    origin = lowerLeft;
    u = along;
    v = up;
    boundary = display.boundary;
  }

  // Index 0 is the background and 1 the ink. Without a background color index 0 is fully clear,
  // and the resulting alpha channel later switches on the transparency of the image entity.
  QVector<QRgb> inks() const {
    constexpr QRgb kOpaque = 0xFF000000, kClear = 0;
    const bool hasBackground = traits().drawFlags & OdGiTraits::kFillInSecondaryColor;
    return {hasBackground ? kOpaque | traits().secondaryColor.rgbValue() : kClear,
            kOpaque | traits().color.rgbValue()};
  }

  static QVector<QRgb> colorsOf(const OdGiRasterImage& picture) {
    QVector<QRgb> colors;
    // Red is in the lowest byte: 0xFF8040 gives red 64, green 128 and blue 255.
    for (const uint32_t c : picture.palette())
      colors.append(qRgb(c & 255, c >> 8 & 255, c >> 16 & 255));
    return colors;
  }
};

// Drawings keep pictures in files of their own.
class OdDgRasterHeaderImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgRasterHeader&>(element);
    OdStaticRxObject<ShownPicture> shown;
    OdGiContextForDgDatabase context(from.database());
    OdGiBaseVectorizer(shown, &context).draw(from);
    // No picture was caught while drawing, so there is nothing to place.
    if (shown.pixels.isNull()) throw OdError(eInvalidInput);

    OdDbDatabase& drawing = *owner.database();
    const OdString folder = drawing.appServices().pictureFolder();
    const OdString path = odWritePictureFile(shown.pixels, folder);
    OdDgnImportContext& import = OdDgnImportContext::current();
    // A failed write doesn't stop the import: the definition stays unloaded, with an empty path
    // but the right size, and the image keeps its place. The message needs an importer, which may
    // be absent.
    if (path.isEmpty() && import.importer)
      import.importer->addMessage("a stored picture can't be written to \"" + folder +
                                  "\": only its place is kept");
    const auto definition = odNew<OdDbRasterImageDef>();
    definition->setSourceFileName(path);
    definition->setSize(OdGePoint2d(shown.pixels.width(), shown.pixels.height()));
    definition->setLoaded(!path.isEmpty());
    auto& dictionary = *OdDbRasterImageDef::createImageDictionary(&drawing).get<OdDbDictionary>();
    // The counter lives in the import context, so the search for a free name goes on from one
    // picture to the next.
    const OdString name =
        freeName(dictionary, "Image", "Image_", import.imageNameCounters["Image"]);

    const auto image = odNew<OdDbRasterImage>();
    appendImportedEntity(from, image, owner);
    image->setImageDefId(dictionary.setAt(name, definition));
    image->setOrientation(shown.origin, shown.u, shown.v);
    image->setDisplayOpt(OdDbRasterImage::kTransparent, shown.pixels.hasAlphaChannel());
    // Two points or fewer enclose no area, and the whole picture is shown.
    image->setDisplayOpt(OdDbRasterImage::kClip, shown.boundary.size() > 2);
    if (shown.boundary.size() <= 2) return;
    // Clip boundaries of image entities count from the middle of the first pixel. For a picture
    // 100 pixels wide, edges at 0 and 100 become -0.5 and 99.5.
    for (OdGePoint2d& p : shown.boundary) p = {p.x - 0.5, p.y - 0.5};
    image->setClipBoundary(shown.boundary);
  }
};

class OdDgOle2FrameImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgOle2Frame&>(element);
    const auto frame = odNew<OdDbOle2Frame>();
    OdMemoryStream document;
    from.getOleData(document);
    // The document is taken over byte by byte, without being opened.
    frame->compoundDocument.resize(int(document.length()));
    std::copy(document.bytes().begin(), document.bytes().end(), frame->compoundDocument.begin());
    frame->drawAspect = OdDbOle2Frame::DrawAspect(from.getHandlerDisplayMode());

    const OdGeMatrix3d axes = quaternionToMatrix3d(from.getFrameRotation());
    const OdGePoint3d corner = from.getFrameCorner();
    // The stored size is multiplied by its scale and laid along the turned axes.
    const OdGeVector3d along = axes.axis(0) * (from.getObjectWidth() * from.getWidthScale()),
                       up = axes.axis(1) * (from.getObjectHeight() * from.getHeightScale());
    // The order is upper left, upper right, lower right, lower left. An unturned frame of 4 by 2
    // at the origin gives (0,2), (4,2), (4,0), (0,0).
    frame->position = {corner + up, corner + along + up, corner + along, corner};
    appendImportedEntity(from, frame, owner);
  }
};

}  // namespace

void attachDgnEmbeddedImport(OdDgnImportPEs& all) {
  all.attach<OdDgRasterHeader, OdDgRasterHeaderImportPE>();
  all.attach<OdDgOle2Frame, OdDgOle2FrameImportPE>();
}

}  // namespace TD_DGN_IMPORT
