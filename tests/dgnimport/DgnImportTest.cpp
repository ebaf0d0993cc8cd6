// Designs that the tests write themselves, and a real one, become drawings.
#include "dgnimport/DgnImport.h"

#include <gmock/gmock.h>

#include <QTemporaryDir>

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/linestyles/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/models/OdDgSheetModel.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbRecords.h"
#include "tests/support/dgn.h"
#include "tests/support/samples.h"

namespace {

using namespace TD_DGN_IMPORT;
using testing::ElementsAre;
using testing::IsEmpty;

// A design with one model in millimetres, in a file.
class DgnImport : public testing::Test {
 protected:
  DgnImport() {
    odDbInitialize();
    odrxAddStaticModules(kDgnImportModules);
    importer = createDgnImporter();
    importer->properties()->putAt("Services", &services);
    design = odNew<OdDgDatabase>();
    design->createDefaultContent(true);
    model = design->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
    model->setMasterUnit(unitDefinition(40));
  }
  ~DgnImport() override {
    importer = nullptr;
    odDbUninitialize();
  }

  OdDgLevelTableRecordPtr addLevel(const char* name) {
    const auto level = odNew<OdDgLevelTableRecord>();
    level->setName(name);
    design->getTable<OdDgLevelTable>(kOdDgForWrite)->add(level);
    return level;
  }
  OdDgLine3dPtr addLine(const OdGePoint3d& start, const OdGePoint3d& end, OdDgModel* to = nullptr) {
    const auto line = odNew<OdDgLine3d>();
    line->setStartPoint(start);
    line->setEndPoint(end);
    line->setLevelEntryId(kDgDefaultLevel);
    (to ? to : model.get())->addElement(line);
    return line;
  }

  int import() {
    const OdString path = folder.filePath("design.dgn");
    design->writeFile(path);
    return import(path);
  }
  int import(const OdString& path) {
    importer->properties()->put("DgnPath", path);
    const int result = importer->import();
    drawing = importer->properties()->getAt("Database");
    return result;
  }
  template <class Entity>
  std::vector<const Entity*> all(OdDbObjectId block = {}) const {
    std::vector<const Entity*> found;
    (block.isNull() ? drawing->getModelSpaceId() : block)
        .get<OdDbBlockTableRecord>()
        ->forEachEntity([&found](const OdDbEntity& e) {
          if (e.isKindOf(Entity::desc())) found.push_back(static_cast<const Entity*>(&e));
        });
    return found;
  }

  DgnModule module;
  OdStaticRxObject<OdDbHostAppServices> services;
  QTemporaryDir folder;
  OdImporterPtr importer;
  OdDgDatabasePtr design;
  OdDgModelPtr model;
  OdDbDatabasePtr drawing;
};

TEST_F(DgnImport, LinesKeepPlaceLevelAndSymbology) {
  const auto walls = addLevel("Walls|new");
  walls->setElementColorIndex(3);
  walls->setElementLineWeight(5);
  walls->setElementLineStyleEntryId(2);
  walls->setDescription("What stands");
  const auto byLevel = addLine({1, 2, 3}, {11, 2, 3});
  byLevel->setLevelId(walls->elementId());
  byLevel->setColorIndex(kDgByLevel);
  byLevel->setLineWeight(kDgByLevel);
  byLevel->setLineStyleEntryId(kDgLineStyleByLevel);
  const auto own = addLine({0, 0, 0}, {0, 5, 0});
  own->setColorIndex(4);
  own->setLineWeight(9);
  own->setLineStyleEntryId(6);
  own->setThickness(2);
  own->setTransparency(0.5);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(drawing->messages, IsEmpty());

  const auto lines = all<OdDbLine>();
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_TRUE(lines[0]->startPoint().isEqualTo({1, 2, 3}));
  EXPECT_TRUE(lines[0]->endPoint().isEqualTo({11, 2, 3}));
  EXPECT_EQ(lines[0]->layer(), "Walls_new");
  EXPECT_TRUE(lines[0]->color().isByLayer());
  EXPECT_EQ(lines[0]->lineWeight(), OdDb::kLnWtByLayer);
  EXPECT_EQ(lines[0]->linetype(), "ByLayer");
  const auto& layer = *lines[0]->layerId().get<OdDbLayerTableRecord>();
  EXPECT_EQ(layer.color().rgbValue(), 0xFF0000u);
  EXPECT_EQ(layer.lineWeight(), 70);
  EXPECT_EQ(layer.linetypeObjectId().get<OdDbLinetypeTableRecord>()->getName(), "DGN2");
  EXPECT_EQ(layer.description(), "What stands");

  EXPECT_EQ(lines[1]->layer(), "0");
  EXPECT_EQ(lines[1]->color().rgbValue(), 0xFFFF00u);
  EXPECT_EQ(lines[1]->lineWeight(), 120);
  EXPECT_EQ(lines[1]->linetype(), "DGN6");
  EXPECT_DOUBLE_EQ(lines[1]->thickness(), 2);
  EXPECT_EQ(lines[1]->transparency(), 0x0200007Fu);
  EXPECT_EQ(drawing->header().INSUNITS, 4);
  EXPECT_EQ(drawing->header().MEASUREMENT, OdDbDatabase::kMetric);
}

}  // namespace
