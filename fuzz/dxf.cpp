// Damaged and hostile DXF files, text and binary, and DXB files: opened, and saved again in a new
// and an old release.
#include "kit/database/OdDbDatabase.h"
#include "kit/dxf/DxfFile.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  odDbInitialize();
  dxfInitialize();
  try {
    OdMemoryStream file({data, data + size});
    const OdDbDatabasePtr db = odNew<OdDbDatabase>();
    db->readFile(&file);
    for (OdDb::DwgVersion version : {OdDb::kR2018, OdDb::kR12}) {
      OdMemoryStream out;
      db->writeFile(&out, OdDb::kDxf, version);
    }
  } catch (const OdError&) {
  }
  return 0;
}
