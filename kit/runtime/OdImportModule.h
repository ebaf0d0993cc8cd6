// Modules that turn files of another kind into a drawing.
#pragma once

#include <vector>

#include "kit/runtime/OdRxDictionary.h"
#include "kit/runtime/OdRxModule.h"

// One import: set the properties, run it, take the drawing from the property "Database".
class OdImporter : public OdRxObject {
  ODRX_DECLARE(OdImporter, OdRxObject)
  enum Result {
    kSuccess,
    kUnknownError,
    kInvalidPassword,
    kCannotOpenFile,
    kInvalidFile,
    kDecryptionError
  };
  virtual int import() = 0;  // a Result
  virtual OdRxDictionaryPtr properties() = 0;
  OdString
      failure;  // why the last import failed, where a Result and the drawing's messages don't tell
  // The handles of blocks that hold what the file shows of others. Nobody misses one that isn't
  // shown.
  std::vector<uint64_t> borrowedBlocks;
};
using OdImporterPtr = OdSmartPtr<OdImporter>;

class OdImportModule : public OdRxModule {
  ODRX_DECLARE(OdImportModule, OdRxModule)
  virtual OdImporterPtr create() = 0;
};
using OdImportModulePtr = OdSmartPtr<OdImportModule>;
