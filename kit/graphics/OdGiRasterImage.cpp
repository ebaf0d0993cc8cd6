/*
 * Loads pictures through Qt's image reader: loadRasterImage() keeps only path and size, and
 * palette() reads the colours when first asked.
 */
#include "kit/graphics/OdGiRasterImage.h"

#include <QImageReader>

#include "kit/runtime/OdLimits.h"

ODRX_DEFINE(OdGiRasterImage)
ODRX_DEFINE(OdGiBitonalRasterTransformer)
ODRX_DEFINE(OdRxRasterServices)

namespace {
struct Reader : QImageReader {
  // The content decides the format, not the suffix of the file name.
  explicit Reader(const OdString& path) : QImageReader(path) { setDecideFormatFromContent(true); }
};
}  // namespace

const std::vector<uint32_t>& OdGiRasterImage::palette() const {
  if (palette_) return *palette_;
  // An empty palette is kept too, so a file without one isn't read again.
  palette_.emplace();
  Reader reader(fileName_);
  const QImage::Format format = reader.imageFormat();
  const bool isMono = format == QImage::Format_Mono || format == QImage::Format_MonoLSB;
  // Taken in 64 bits, as width times height may overflow an int.
  const int64_t bytes = int64_t(width_) * height_ / (isMono ? 8 : 1);
  // The size is checked before the pixels are decoded. Red (255, 0, 0) becomes 0x000000FF.
  if ((isMono || format == QImage::Format_Indexed8) && bytes <= OdLimits::kPaletteImageBytes)
    for (const QRgb c : reader.read().colorTable())
      palette_->push_back(uint32_t(qRed(c) | qGreen(c) << 8 | qBlue(c) << 16));
  return *palette_;
}

OdGiRasterImagePtr OdRxRasterServices::loadRasterImage(const OdString& path) const {
  if (path.isEmpty()) return nullptr;
  Reader reader(path);
  if (!reader.canRead()) return nullptr;
  QSize size = reader.size();
  if (!size.isValid()) size = reader.read().size();  // some formats don't tell it beforehand
  if (size.isEmpty()) return nullptr;
  return odNew<OdGiRasterImage>(path, size.width(), size.height());
}
