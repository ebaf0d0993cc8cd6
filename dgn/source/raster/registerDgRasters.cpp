#include "dgn/source/raster/OdDgRasterAttachmentHeader.h"
#include "dgn/source/raster/OdDgRasterFrame.h"

void registerDgRasters() {
  registerDgElement<OdDgRasterFrame>("OdDgRasterFrame");
  registerDgElement<OdDgRasterAttachmentHeader>("OdDgRasterAttachmentHeader");
  OdRxClass::registerClass<OdDgRasterAttachmentComponent>("OdDgRasterAttachmentComponent");
  registerDgElement<OdDgRasterAttachmentComponentGeo>("OdDgRasterAttachmentComponentGeo");
  registerDgElement<OdDgRasterAttachmentComponentRender>("OdDgRasterAttachmentComponentRender");
  registerDgElement<OdDgRasterAttachmentComponentClip>("OdDgRasterAttachmentComponentClip");
  OdRxClass::registerClass<OdDgRasterAttachmentComponentData>("OdDgRasterAttachmentComponentData");
#define REGISTER(Name, ...) \
  registerDgElement<OdDgRasterAttachmentComponent##Name>("OdDgRasterAttachmentComponent" #Name);
  EACH_RASTER_DATA(REGISTER)
#undef REGISTER
}
