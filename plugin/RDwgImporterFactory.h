/*
 * Declares the factory through which the host learns which drawing files can be read, and gets an
 * importer for a document.
 */
#pragma once

#include "host/exchange/RImporter.h"

class RDwgImporterFactory : public RFileImporterFactory {
 public:
  static void registerFileImporter();
  static void unregisterFileImporter();

  QStringList getFilterStrings() override;
  int canImport(const QString& fileName, const QString& nameFilter) override;
  RFileImporter* instantiate(RDocument& document, RMessageHandler* messageHandler,
                             RProgressHandler* progressHandler) override;
};
