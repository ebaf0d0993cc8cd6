// Images and viewports.
#include <QDir>
#include <QFileInfo>

#include "export/RDwgExporter.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbRasterImage.h"
#include "kit/database/OdDbViewport.h"
#include "kit/runtime/OdRxSystemServices.h"
#include "plugin/services/RDwgServices.h"

// Drawings name pictures by the way from their own folder. In another one that way is another.
static QString nameIn(const QDir& folder, const QString& file, const QDir& openedFrom) {
  const auto seenFrom = [&](const QDir& dir) { return odFindFile(dir.filePath(file), dir.path()); };
  // When a drawing from /a is saved to /b, "p.png" is found as /a/p.png but not in /b, so it
  // becomes "../a/p.png". A name that leads to the same picture from both folders, as a full path
  // does, stays, and so does one that isn't found.
  const QString picture = seenFrom(openedFrom);
  return picture.isEmpty() || picture == seenFrom(folder) ? file : folder.relativeFilePath(picture);
}

QString RDwgExporter::pictureFileFor(const QString& file) {
  // The answer is kept by file name, so a picture that several images use is copied, or warned
  // about, only once.
  QString& name = pictureFiles_[file];
  if (!name.isEmpty()) return name;
  const QFileInfo picture(file), drawing(targetFile_), opened(getDocument().getFileName());
  // Just the files in the plugin's own picture folder are copied to the drawing; others are
  // referred to where they are.
  if (picture.dir() != QDir(RDwgServices::init()->pictureFolder()) || !picture.isFile())
    return name = nameIn(drawing.absoluteDir(), file, opened.absoluteDir());
  const auto contentOf = [](const QString& path) {
    QFile from(path);
    return from.open(QIODevice::ReadOnly) ? from.readAll() : QByteArray();
  };
  // For plan.dwg and a PNG this tries plan_Image1.png, then plan_Image2.png and so on. A file that
  // is there already is used if its content is the same, so saving again adds no copies; otherwise
  // it is left alone and the next number is tried. A failed copy ends the search if no file is
  // there.
  for (int n = 1; name.isEmpty(); ++n) {
    const QString free =
        QString("%1_Image%2.%3").arg(drawing.completeBaseName()).arg(n).arg(picture.suffix());
    const QString path = drawing.dir().filePath(free);
    if (QFile::exists(path) ? contentOf(path) == contentOf(file) : QFile::copy(file, path)) {
      name = free;
    } else if (!QFile::exists(path)) {
      warnUser(QString("A picture can't be copied to %1").arg(path));
      name = file;
    }
  }
  return name;
}

OdDbEntityPtr RDwgExporter::exportImageEntity(OdDbBlockTableRecord& block, RImageEntity& entity) {
  const RImageData& data = entity.getData();
  const double width = data.getPixelWidth(), height = data.getPixelHeight();
  OdSmartPtr<OdDbRasterImageDef> definition = odNew<OdDbRasterImageDef>();
  definition->setSourceFileName(RDwgServices::toOdString(pictureFileFor(data.getFileName())));
  definition->setSize({width, height});
  definition->setResolutionUnits(RDwgServices::toOdRasterUnit(getDocument().getUnit()));
  // The entity's id keeps the keys apart, so no image replaces the definition of another.
  OdDbRasterImageDef::createImageDictionary(database).get<OdDbDictionary>()->setAt(
      QString("image_%1").arg(entity.getId()), definition);

  auto image = newEntity<OdDbRasterImage>(block, entity);
  image->setImageDefId(definition->objectId());
  // U and V span one pixel each: a U of (0.1,0,0) and 800 pixels give a side of (80,0,0).
  image->setOrientation(RDwgServices::toOdGePoint3d(data.getInsertionPoint()),
                        RDwgServices::toOdGeVector3d(data.getUVector()) * width,
                        RDwgServices::toOdGeVector3d(data.getVVector()) * height);
  image->setDisplayOpt(OdDbRasterImage::kShow, true);
  image->setDisplayOpt(OdDbRasterImage::kShowUnAligned, true);
  image->setBrightness(data.getBrightness());
  image->setContrast(data.getContrast());
  image->setFade(data.getFade());
  return image;
}

OdDbEntityPtr RDwgExporter::exportViewportEntity(OdDbBlockTableRecord& block,
                                                 RViewportEntity& entity, OdDbViewport* given) {
  const RViewportData& data = entity.getData();
  OdSmartPtr<OdDbViewport> viewport = given;
  // Null is given for an ordinary viewport; exportSheet passes the overall one that it has made.
  if (!viewport) viewport = newEntity<OdDbViewport>(block, entity);
  viewport->setCenterPoint(RDwgServices::toOdGePoint3d(data.center));
  viewport->setWidth(data.width);
  viewport->setHeight(data.height);
  viewport->setCustomScale(data.scale);
  viewport->setViewCenter(RDwgServices::toOdGePoint2d(data.viewCenter));
  viewport->setViewTarget(RDwgServices::toOdGePoint3d(data.viewTarget));
  if (given) return viewport;  // the sheet's own, which has the number 1 and is always on
  // Counted for each block, after the sheet's own: the first gets 2 + 0, the next 2 + 1.
  viewport->setNumber(2 + viewportCounts_[entity.getBlockId()]++);
  viewport->setOn(!data.isHidden());
  return viewport;
}
