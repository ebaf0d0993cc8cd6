#include "plugin/RDwgPlugin.h"

#include "host/core/RSettings.h"
#include "plugin/RDwgImporterFactory.h"
#include "plugin/services/RDwgServices.h"

bool RDwgPlugin::init() {
  RSettings::setXDataEnabled(true);
  RDwgImporterFactory::registerFileImporter();
  return true;
}

void RDwgPlugin::uninit(bool) {
  RDwgImporterFactory::unregisterFileImporter();
  // That plug-in works on the same platform.
  if (!RPluginLoader::hasPlugin("Torv")) RDwgServices::uninit();
}

RPluginInfo RDwgPlugin::getPluginInfo() {
  RPluginInfo info;
  info.set("Version", QString("%1 (Vizive%2 %3)").arg("3.19.2").arg(QChar(0xAE)).arg("4.3.1.0"));
  info.set("ID", "DWG");
  info.set("Name", "Kelmo Professional");
  info.set("SystemCodePage", OdRxSystemServices().systemCodePage());
  info.set("URL", "https://kelmo.example/drawings");
  return info;
}
