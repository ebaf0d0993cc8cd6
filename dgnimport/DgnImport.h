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

// For the table of modules; the module is called "TD_DgnImport".
extern const OdRxStaticModule kDgnImportModules[];

// Null when the module can't be loaded.
OdImporterPtr createDgnImporter();

}  // namespace TD_DGN_IMPORT
