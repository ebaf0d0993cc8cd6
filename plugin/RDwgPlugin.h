// What the host loads: registers importer, exporter and geometry proxies.
#pragma once

#include <QObject>

#include "host/core/RPluginInterface.h"

class RDwgPlugin : public QObject, public RPluginInterface {
  Q_OBJECT
  Q_PLUGIN_METADATA(IID RDrawingPlugin_iid)
  Q_INTERFACES(RPluginInterface)

 public:
  bool init() override;
  void uninit(bool remove) override;
  void postInit(int) override {}
  void initScriptExtensions(QObject*) override {}
  RPluginInfo getPluginInfo() override;
};
