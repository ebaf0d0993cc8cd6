#include "dwfimport/DwfImport.h"

#include <gmock/gmock.h>

#include <map>

#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbViewport.h"
#include "kit/runtime/OdRxSystemServices.h"
#include "tests/support/samples.h"

namespace {

using namespace TD_DWF_IMPORT;

class DwfImport : public testing::Test {
 protected:
  void SetUp() override {
    odInitialize();
    odDbInitialize();
    odrxAddStaticModules(kDwfImportModules);
    importer = createDwfImporter();
    db = OdDbDatabase::create(OdDbDatabase::kEnglish);
    importer->properties()->putAt("Database", db);
  }
  OdImporterPtr importer;
  OdDbDatabasePtr db;
};

// Everything visible on a sheet, also inside its blocks.
void forEachVisible(const OdDbBlockTableRecord& block,
                    const std::function<void(const OdDbEntity&)>& each) {
  block.forEachEntity([&](const OdDbEntity& e) {
    if (!e.isVisible()) return;
    if (auto* reference = dynamic_cast<const OdDbBlockReference*>(&e))
      forEachVisible(*reference->blockTableRecord().get<OdDbBlockTableRecord>(), each);
    else if (!dynamic_cast<const OdDbViewport*>(&e))
      each(e);
  });
}

TEST_F(DwfImport, TwoSheetsLieOnTheirPaper) {
  REQUIRE_SAMPLE(path, "two-sheets.dwf");
  importer->properties()->put("DwfPath", path);
  ASSERT_EQ(importer->import(), OdImporter::kSuccess);
  EXPECT_TRUE(db->messages.empty());
  const struct {
    const char* name;
    double width, height, millimeters;
    size_t visible;
    std::map<std::string, int> layers;
  } sheets[] = {
      {"D-size Plot",
       36,
       24,
       25.4,
       4761,
       {{"0", 1463},
        {"Appliances", 464},
        {"BDRTXT", 3},
        {"BRDTITLE", 4},
        {"Cabinetry", 88},
        {"DB - Windows", 252},
        {"Deck", 25},
        {"Doors", 80},
        {"Lighting", 247},
        {"Power", 163},
        {"Stairs", 32},
        {"Text", 1800},
        {"View Labels", 84},
        {"Walls", 4},
        {"_MARKUP", 52}}},
      {"ISO A1",
       841,
       594,
       1,
       4793,
       {{"0", 300},
        {"Appliances", 540},
        {"BDRTXT", 3},
        {"BRDTITLE", 4},
        {"Cabinetry", 19},
        {"DB - Windows", 252},
        {"Deck", 20},
        {"Dimensions", 4},
        {"Doors", 76},
        {"Lighting", 228},
        {"Power", 132},
        {"Schedules", 1211},
        {"Stairs", 18},
        {"Text", 1829},
        {"Walls", 111},
        {"_MARKUP", 46}}},
  };
  for (const auto& sheet : sheets) {
    auto* layout = db->dictionaryNamed("ACAD_LAYOUT")->getAt(sheet.name).get<OdDbLayout>();
    ASSERT_TRUE(layout) << sheet.name;
    EXPECT_NEAR(layout->limMax.x, sheet.width, 1e-5);
    EXPECT_NEAR(layout->limMax.y, sheet.height, 1e-5);
    EXPECT_NEAR(layout->paperWidth, sheet.width * sheet.millimeters, 1e-4);
    EXPECT_EQ(layout->plotRotation, 0);
    std::map<std::string, int> layers;
    OdGeExtents3d drawn;
    size_t visible = 0;
    forEachVisible(*layout->getBlockTableRecordId().get<OdDbBlockTableRecord>(),
                   [&](const OdDbEntity& e) {
                     ++visible;
                     ++layers[e.layer().toStdString()];
                     OdGeExtents3d box;
                     if (e.getGeomExtents(box) == eOk) drawn.addExt(box);
                   });
    EXPECT_EQ(visible, sheet.visible);
    EXPECT_GT(drawn.min.x, 0);
    EXPECT_GT(drawn.min.y, 0);
    EXPECT_LT(drawn.max.x, sheet.width);
    EXPECT_LT(drawn.max.y, sheet.height);
    EXPECT_GT(drawn.max.x, 0.9 * sheet.width);
    EXPECT_EQ(layers, sheet.layers);
  }
}

}  // namespace
