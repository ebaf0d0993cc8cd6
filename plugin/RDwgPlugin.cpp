/*
 * Connects the drawing support to the host and takes it away again. init() registers the importer
 * and exporter factories, then hands one proxy each to the host's classes for ellipses, hatches,
 * polylines, splines, texts and layers. uninit() goes through the same list with null in place of
 * the proxies. What is added to one needs its counterpart in the other, or the host would go on
 * calling a plug-in that has been shut down.
 */
#include "plugin/RDwgPlugin.h"

#include "export/RDwgExporterFactory.h"
#include "host/core/RSettings.h"
#include "host/document/RLayer.h"
#include "host/entities/RHatchEntity.h"
#include "host/entities/RTextEntity.h"
#include "host/shapes/REllipse.h"
#include "host/shapes/RPolyline.h"
#include "host/shapes/RSpline.h"
#include "plugin/RDwgImporterFactory.h"
#include "plugin/services/RDwgServices.h"
#include "proxies/RDwgEllipseProxy.h"
#include "proxies/RDwgHatchProxy.h"
#include "proxies/RDwgLayerProxy.h"
#include "proxies/RDwgPolylineProxy.h"
#include "proxies/RDwgSplineProxy.h"
#include "proxies/RDwgTextProxy.h"

bool RDwgPlugin::init() {
  RSettings::setXDataEnabled(true);
  RDwgImporterFactory::registerFileImporter();
  RDwgExporterFactory::registerFileExporter();
  REllipse::setEllipseProxy(new RDwgEllipseProxy);
  RHatchData::setHatchProxy(new RDwgHatchProxy);
  RPolyline::setPolylineProxy(new RDwgPolylineProxy);
  RSpline::setSplineProxy(new RDwgSplineProxy);
  RTextBasedData::setTextProxy(new RDwgTextProxy);
  RLayer::setLayerProxy(new RDwgLayerProxy);
  return true;
}

void RDwgPlugin::uninit(bool) {
  RDwgImporterFactory::unregisterFileImporter();
  RDwgExporterFactory::unregisterFileExporter();
  REllipse::setEllipseProxy(nullptr);
  RHatchData::setHatchProxy(nullptr);
  RPolyline::setPolylineProxy(nullptr);
  RSpline::setSplineProxy(nullptr);
  RTextBasedData::setTextProxy(nullptr);
  RLayer::setLayerProxy(nullptr);
  // The plug-in "Torv" works on the same platform.
  if (!RPluginLoader::hasPlugin("Torv")) RDwgServices::uninit();
}

RPluginInfo RDwgPlugin::getPluginInfo() {
  RPluginInfo info;
  // 0xAE is the registered sign; written as a number, it doesn't depend on the encoding of the
  // source.
  info.set("Version", QString("%1 (Vizive%2 %3)").arg("3.19.2").arg(QChar(0xAE)).arg("4.3.1.0"));
  info.set("ID", "DWG");
  info.set("Name", "Kelmo Professional");
  info.set("SystemCodePage", OdRxSystemServices().systemCodePage());
  info.set("URL", "https://kelmo.example/drawings");
  return info;
}
