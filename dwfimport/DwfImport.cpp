/*
 * Makes the importer available in two ways: as a module that creates importer objects, and as a
 * command that asks the user for options and runs an import into the drawing at hand. Loading the
 * module registers the palette class and the command, and unloading takes the command out again.
 * The command gets its importer from the same function as other callers do, and hands over its
 * answers by property names, which the property map ties to accessors.
 */
#include "dwfimport/DwfImport.h"

#include "dwfimport/DwfImporter.h"
#include "kit/runtime/OdEdCommand.h"

namespace TD_DWF_IMPORT {

ODRX_DEFINE(DwfPalette)

const OdRxPropertyMap& DwfProperties::propertyMap() const {
  static const OdRxPropertyMap map = {
      odProperty("DwfPath", &DwfProperties::dwfPath),
      odProperty("Password", &DwfProperties::password),
      odProperty("PaperWidth", &DwfProperties::paperWidth),
      odProperty("PaperHeight", &DwfProperties::paperHeight),
      odProperty("Database", &DwfProperties::database),
      odProperty("Background", &DwfProperties::background),
      odProperty("PreserveColorIndices", &DwfProperties::preserveColorIndices),
      odProperty("LayoutNumber", &DwfProperties::layoutNumber),
      odProperty("ImportW3d", &DwfProperties::importW3d),
      odProperty("Stream", &DwfProperties::stream),
      odProperty("UseStableImageNames", &DwfProperties::useStableImageNames),
      odProperty("ProcessGradients", &DwfProperties::processGradients),
      odProperty("DwgPalette", &DwfProperties::dwgPalette),
  };
  return map;
}

namespace {

// Imports into the drawing that the command line works on, with options asked from the user.
class DwfImportCommand : public OdEdCommand {
 public:
  OdString groupName() const override { return "IMPORTS"; }
  OdString globalName() const override { return "dwfIn"; }
  void execute(OdEdCommandContext* context) override;
};

void DwfImportCommand::execute(OdEdCommandContext* context) {
  OdEdBaseUserIO* io = context->userIO();
  OdString path;
  try {
    path = io->getFilePath(
        "Enter file name:", "Dwf file to load", "dwf", "",
        "Design Web Format (*.dwf)|*.dwf|DWF 2d sheet (*.w2d)|*.w2d|DWFx (*.dwfx)|*.dwfx||");
  } catch (const OdEdCancel&) {
    return;
  }
  // Ends the command before the module is loaded or the drawing touched.
  if (path.isEmpty()) return;
  const OdString password = io->getString("password <>:");
  const OdDwfImportPtr importer = createDwfImporter();
  const OdRxDictionaryPtr options = importer->properties();
  const OdSmartPtr<OdDbCommandContext> drawing = OdRxObjectPtr(context);
  options->putAt("Database", drawing->database());
  options->put("DwfPath", path);
  options->put("Password", password);
  options->put("PaperWidth", io->getReal("Paper width <297>:", 297));
  options->put("PaperHeight", io->getReal("Paper height <210>:", 210));
  // getKeyword gives the position in the list: Yes is 0 and No is 1. The last argument is the
  // position of the default.
  options->put("PreserveColorIndices",
               io->getKeyword("Preserve color indices [Yes/No] <Yes>:", "Yes No", 0) == 0);
  // The answer All comes as an exception, thrown while the argument is worked out, so put isn't
  // reached and LayoutNumber keeps the value it had.
  try {
    options->put("LayoutNumber", io->getInt("Select layout to import <All>:", 0, "All"));
  } catch (const OdEdKeyword&) {
  }
  options->put("ImportW3d",
               io->getKeyword("Import 3d DWF (HSF) model? [Yes/No] <No>:", "Yes No", 1) == 0);
  importer->import();
  // Read after the import, since importPlotSection stores the paper colour of the sheet there.
  io->putString(odFormat("Background = %x", options->get<int32_t>("Background")));
}

class Dwf7ImportModule : public OdDwfImportModule {
 public:
  void initApp() override {
    OdRxClass::registerClass<DwfPalette>("DwfPalette");
    odedRegCmds().addCommand(&command_);
  }
  void uninitApp() override {
    odedRegCmds().removeCommand(command_.groupName(), command_.globalName());
  }
  OdDwfImportPtr create() override { return odNew<DwfImporter>(); }

 private:
  // Registered by its address, so it has to live from initApp to uninitApp.
  OdStaticRxObject<DwfImportCommand> command_;
};

}  // namespace

// The name has to match the one that createDwfImporter loads. The pair of nulls ends the table.
const OdRxStaticModule kDwfImportModules[] = {odStaticModule<Dwf7ImportModule>("RU_Zar7Iverud"),
                                              {nullptr, nullptr}};

OdDwfImportPtr createDwfImporter() {
  const OdSmartPtr<OdDwfImportModule> module = odrxLoadModule("RU_Zar7Iverud", true);
  return module.isNull() ? OdDwfImportPtr() : module->create();
}

}  // namespace TD_DWF_IMPORT
