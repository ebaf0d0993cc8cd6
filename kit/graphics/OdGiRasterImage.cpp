#include "kit/graphics/OdGiRasterImage.h"

#include <QImageReader>

ODRX_DEFINE(OdGiRasterImage)
ODRX_DEFINE(OdGiBitonalRasterTransformer)
ODRX_DEFINE(OdRxRasterServices)

static QImage readPixels(const OdString& path) {
  QImageReader reader(path);
  reader.setDecideFormatFromContent(true);
  return reader.read();
}

const std::vector<uint32_t>& OdGiRasterImage::palette() const {
  if (palette_) return *palette_;
  palette_.emplace();
  constexpr qint64 kMaxPixels = 1 << 30;  // a scan of two colours may be large
  const QImage::Format format = QImageReader(fileName_).imageFormat();
  const bool isIndexed = format == QImage::Format_Mono || format == QImage::Format_MonoLSB ||
                         format == QImage::Format_Indexed8;
  if (isIndexed && qint64(width_) * height_ <= kMaxPixels)
    for (const QRgb c : readPixels(fileName_).colorTable())
      palette_->push_back(uint32_t(qRed(c) | qGreen(c) << 8 | qBlue(c) << 16));
  return *palette_;
}

OdGiRasterImagePtr OdRxRasterServices::loadRasterImage(const OdString& path) const {
  QImageReader reader(path);
  reader.setDecideFormatFromContent(true);
  if (path.isEmpty() || !reader.canRead()) return nullptr;
  QSize size = reader.size();
  if (!size.isValid()) size = reader.read().size();  // some formats don't tell it beforehand
  if (size.isEmpty()) return nullptr;
  return odNew<OdGiRasterImage>(path, size.width(), size.height());
}
