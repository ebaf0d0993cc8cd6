/*
 * Finds the picture file of an attachment, loads it and keeps the image together with the pair of
 * names it was asked for.
 */
#include "dgn/source/raster/RasterImageHolder.h"

#include "dgn/source/db/OdDgHostAppServices.h"

OdString RasterImageHolder::plainName(const OdString& stored) {
  const QLatin1String kScheme("file://");
  const bool isUrl =
      stored.size() > kScheme.size() && stored.startsWith(kScheme, Qt::CaseInsensitive);
  return isUrl ? stored.mid(kScheme.size()) : stored;
}

OdGiRasterImagePtr RasterImageHolder::getImage(const OdString& fileName,
                                               const OdString& alternateFileName,
                                               OdDgDatabase* database) {
  const std::pair names(fileName, alternateFileName);
  if ((image_ && names_ == names) || !database) return image_;
  // The names are noted before loading. If that fails, image_ is null and the next call tries
  // again.
  names_ = names;
  image_ = nullptr;
  const OdSmartPtr<OdRxRasterServices> files = odrxLoadModule("RxRasterServices", true);
  if (!files) return nullptr;
  OdDgHostAppServices& services = database->getHostAppServices();
  OdString path;
  for (const OdString& name : {fileName, alternateFileName})
    if (path.isEmpty() && !name.isEmpty())
      path = services.findFile(plainName(name), database, services.kEmbeddedImageFile);
  return image_ = files->loadRasterImage(path);
}
