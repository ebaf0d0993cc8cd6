// A design that a test writes, and the drawing that it becomes.
#pragma once

#include <gmock/gmock.h>

#include <QTemporaryDir>

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgnimport/DgnImport.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/runtime/OdDbHostAppServices.h"
#include "tests/support/dgn.h"

// A design with one model in millimetres, in a file.
class DgnImport : public testing::Test {
 protected:
  // The importer gets its services here because import() fails without them. Nothing is read or
  // written until a test calls import(), so a test may change the design and options before that.
  DgnImport() {
    odDbInitialize();
    odrxAddStaticModules(TD_DGN_IMPORT::kDgnImportModules);
    importer = TD_DGN_IMPORT::createDgnImporter();
    importer->properties()->putAt("Services", &services);
    importer->properties()->put("shxFontsPath", folder.filePath("fonts"));
    beginDesign();
  }
  // The model stays open for writing, so tests can add elements and change its settings directly.
  void beginDesign() {
    design = OdDgDatabase::createObject();
    design->initializeNewDatabase(true);
    model = design->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
    model->setMasterUnit(initUnitDefinition(OdDgUnitCode::kMillimeters));
  }
  // The importer must go before the library is shut down; as a member it would outlive this body.
  ~DgnImport() override {
    importer = nullptr;
    odDbUninitialize();
  }

  // The record is returned after it was added, so that a test can still set its colors or flags
  // and use its id.
  OdDgLevelTableRecordPtr addLevel(const char* name) {
    const auto level = OdDgLevelTableRecord::createObject();
    level->setName(name);
    design->getLevelTable(kOdDgForWrite)->add(level);
    return level;
  }
  // The line goes to the active model unless another one is given.
  OdDgLine3dPtr addLine(const OdGePoint3d& start, const OdGePoint3d& end, OdDgModel* to = nullptr) {
    const auto line = OdDgLine3d::createObject();
    line->setStartPoint(start);
    line->setEndPoint(end);
    line->setLevelEntryId(kDgDefaultLevel);
    (to ? to : model.get())->addElement(line);
    return line;
  }

  // The design goes through a real file, so what is tested has been written and read. Later calls
  // overwrite that file.
  int import() {
    const OdString path = folder.filePath("design.dgn");
    design->writeFile(path);
    return import(path);
  }
  // The drawing is fetched whatever the result, so after a failure it may be null.
  int import(const OdString& path) {
    importer->properties()->put("DgnPath", path);
    const int result = importer->import();
    drawing = importer->properties()->getAt("Database");
    return result;
  }
  // For tests that compare them: failures print them as text.
  std::vector<std::string> messages() const {
    std::vector<std::string> lines;
    for (const OdString& message : drawing->messages) lines.push_back(message.toStdString());
    return lines;
  }
  // Lists the entities of a class, and of those derived from it, in the order of the block;
  // without a block, those of model space. The pointers belong to the drawing and end with it.
  template <class Entity>
  std::vector<const Entity*> all(OdDbObjectId block = {}) const {
    std::vector<const Entity*> found;
    (block.isNull() ? drawing->getModelSpaceId() : block)
        .get<OdDbBlockTableRecord>()
        ->forEachEntity([&found](const OdDbEntity& e) {
          if (e.isKindOf(Entity::rxClass())) found.push_back(static_cast<const Entity*>(&e));
        });
    return found;
  }

  // It stands first so that it is made before the other members and destroyed after them.
  DgnModule module;
  struct Services : OdDbHostAppServices {
    QTemporaryDir pictures;
    OdString pictureFolder() const override { return pictures.path(); }
  };
  // Smart pointers to it count but don't delete it, since it is part of the fixture.
  OdStaticRxObject<Services> services;
  QTemporaryDir folder;
  OdImporterPtr importer;
  OdDgDatabasePtr design;
  OdDgModelPtr model;
  OdDbDatabasePtr drawing;
};
