// Images and viewports.
#include "export/RDwgExporter.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbRasterImage.h"
#include "kit/database/OdDbViewport.h"
#include "plugin/services/RDwgServices.h"

OdDbEntityPtr RDwgExporter::exportImageEntity(OdDbBlockTableRecord& block, RImageEntity& entity) {
  const RImageData& data = entity.getData();
  const double width = data.getPixelWidth(), height = data.getPixelHeight();
  OdSmartPtr<OdDbRasterImageDef> definition = odNew<OdDbRasterImageDef>();
  definition->setSourceFileName(RDwgServices::toOdString(data.getFileName()));
  definition->setSize({width, height});
  definition->setResolutionUnits(RDwgServices::toOdRasterUnit(getDocument().getUnit()));
  OdDbRasterImageDef::createImageDictionary(database).get<OdDbDictionary>()->setAt(
      QString("image_%1").arg(entity.getId()), definition);

  auto image = newEntity<OdDbRasterImage>(block, entity);
  image->setImageDefId(definition->objectId());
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
  if (!viewport) viewport = newEntity<OdDbViewport>(block, entity);
  viewport->setCenterPoint(RDwgServices::toOdGePoint3d(data.center));
  viewport->setWidth(data.width);
  viewport->setHeight(data.height);
  viewport->setCustomScale(data.scale);
  viewport->setViewCenter(RDwgServices::toOdGePoint2d(data.viewCenter));
  viewport->setViewTarget(RDwgServices::toOdGePoint3d(data.viewTarget));
  // 0 is a viewport that isn't shown, 1 the sheet's own.
  if (!given) viewport->setNumber(2 + viewportCounts_[entity.getBlockId()]++);
  return viewport;
}
