/*
 * Registers the raster classes under their names, partly through OdRxClass itself and partly
 * through the helpers for elements.
 */
#include "dgn/source/raster/OdDgRaster.h"
#include "dgn/source/raster/OdDgRasterAttachmentHeader.h"
#include "dgn/source/raster/OdDgRasterFrame.h"

void registerDgRasters() {
  OdRxClass::registerClass<OdDgRaster>("OdDgRaster");
  ODDG_REGISTER_2D_AND_3D(OdDgRasterHeader);
  registerDgElement<OdDgRasterComponent>("OdDgRasterComponent");
  registerDgElement<OdDgRasterFrame>("OdDgRasterFrame");
  registerDgElement<OdDgRasterAttachmentHeader>("OdDgRasterAttachmentHeader");
  registerDgAbstractElement<OdDgRasterAttachmentComponent>("OdDgRasterAttachmentComponent");
  registerDgElement<OdDgRasterAttachmentComponentGeo>("OdDgRasterAttachmentComponentGeo");
  registerDgElement<OdDgRasterAttachmentComponentRender>("OdDgRasterAttachmentComponentRender");
  registerDgElement<OdDgRasterAttachmentComponentClip>("OdDgRasterAttachmentComponentClip");
  OdRxClass::registerClass<OdDgRasterAttachmentComponentData>("OdDgRasterAttachmentComponentData");
// Takes the first argument of a list entry and drops the rest. An entry Foo would register
// OdDgRasterAttachmentComponentFoo, with #Name joined to the literal before it.
#define REGISTER(Name, ...) \
  registerDgElement<OdDgRasterAttachmentComponent##Name>("OdDgRasterAttachmentComponent" #Name);
  // A new entry in this list is registered without a change here; the two transparency components
  // below are written out by hand.
  EACH_RASTER_DATA(REGISTER)
#undef REGISTER
  registerDgElement<OdDgRasterAttachmentComponentTransparency>(
      "OdDgRasterAttachmentComponentTransparency");
  registerDgElement<OdDgRasterAttachmentComponentRGBTransparency>(
      "OdDgRasterAttachmentComponentRGBTransparency");
}
