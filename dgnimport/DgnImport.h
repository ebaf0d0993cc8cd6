// The module that turns design files into drawings.
//
//   OdImporterPtr importer = TD_DGN_IMPORT::createDgnImporter();
//   importer->properties()->putAt("Services", services);
//   importer->properties()->put("DgnPath", path);
//   if (importer->import() == OdImporter::kSuccess) drawing =
//   importer->properties()->getAt("Database");
#pragma once

#include "kit/runtime/OdImportModule.h"

namespace TD_DGN_IMPORT {

class DgnProperties;

class OdDgnImport : public OdImporter {
 public:
  virtual DgnProperties& options() const = 0;  // its properties, as members
};

// For the table of modules; the module is called "TD_DgnImport".
extern const OdRxStaticModule kDgnImportModules[];

// Null when the module can't be loaded.
OdImporterPtr createDgnImporter();

}  // namespace TD_DGN_IMPORT
