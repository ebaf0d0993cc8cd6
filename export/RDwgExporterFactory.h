#pragma once

#include "host/exchange/RExporter.h"

// Tells the host that documents can be saved as DWG, DXF and DXB.
class RDwgExporterFactory : public RFileExporterFactory {
 public:
  static void registerFileExporter();
  static void unregisterFileExporter();

  QStringList getFilterStrings() override;
  int canExport(const QString& fileName, const QString& nameFilter) override;
  RFileExporter* instantiate(RDocument& document, RMessageHandler* messageHandler,
                             RProgressHandler* progressHandler) override;

 protected:
  static RDwgExporterFactory* factory;  // null while not registered
};
