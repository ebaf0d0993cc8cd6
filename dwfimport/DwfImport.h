// The module that turns DWF files into drawings.
//
//   OdDwfImportPtr importer = TD_DWF_IMPORT::createDwfImporter();
//   importer->properties()->putAt("Database", OdDbDatabase::create());
//   importer->properties()->put("DwfPath", path);
//   if (importer->import() == OdDwfImport::kSuccess) ...
#pragma once

#include "kit/runtime/OdImportModule.h"

namespace TD_DWF_IMPORT {

using OdDwfImport = OdImporter;
using OdDwfImportPtr = OdSmartPtr<OdDwfImport>;
using OdDwfImportModule = OdImportModule;

// For the table of modules; the module is called "RU_Zar7Iverud".
extern const OdRxStaticModule kDwfImportModules[];

// Null when the module can't be loaded.
OdDwfImportPtr createDwfImporter();

// The colours that a drawing's colour indices stand for: red in the low byte, then green and blue.
// Entry 0 is not used.
class DwfPalette : public OdRxObject {
  ODRX_DECLARE(DwfPalette, OdRxObject)
  uint32_t colors[256] = {};
};

}  // namespace TD_DWF_IMPORT
