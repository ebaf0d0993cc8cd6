#include "dwfimport/DwfImporter.h"
namespace TD_DWF_IMPORT {
int DwfImporter::importW3dSection(DWFPackageReader&, DWFSection&, ProgressScope&, int) { return 0; }
}  // namespace TD_DWF_IMPORT
