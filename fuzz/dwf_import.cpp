// Whole imports: of W2D streams, and of models where the input begins as those do.
#include "dwfimport/DwfImport.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/runtime/OdDbHostAppServices.h"
#include "kit/runtime/OdRxSystemServices.h"
#include "tests/kit/dwf/PackageBuilder.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  struct Services : OdStaticRxObject<OdDbHostAppServices> {
    // The path is a device and not a folder, so no picture file can be created below it.
    OdString pictureFolder() const override { return "/dev/null"; }
  };
  static Services services;
  static const bool started = [] {
    odInitialize();
    odDbInitialize();
    odrxAddStaticModules(TD_DWF_IMPORT::kDwfImportModules);
    odSetTraceFunction([](const OdString&) {});
    return true;
  }();
  if (!started) return 0;
  std::vector<uint8_t> file(data, data + size);
  // A model can't be imported bare, so it is wrapped in a small package: the manifest names the
  // descriptor, the descriptor names m.w3d, and that part holds the input unchanged. Other input
  // goes to the importer as it is.
  if (size > 2 && data[0] == ';' && data[1] == ';')
    file = packDwf(
        {{"manifest.xml",
          "<Manifest><Section type='com.autodesk.dwf.eModel' name='m'><Resource "
          "role='descriptor' href='d.xml'/></Section></Manifest>"},
         {"d.xml", "<Page><GraphicResource role='3d streaming graphics' href='m.w3d'/></Page>"},
         {"m.w3d", {data, data + size}}});
  const OdDbDatabasePtr database = OdDbDatabase::create();
  database->setAppServices(&services);
  const OdImporterPtr importer = TD_DWF_IMPORT::createDwfImporter();
  importer->properties()->putAt("Database", database);
  importer->properties()->putAt("Stream", odNew<OdMemoryStream>(std::move(file)));
  // No exception is caught here, so one that leaves import() ends the process and counts as a
  // finding.
  importer->import();
  return 0;
}
