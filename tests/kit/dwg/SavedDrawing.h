// Drawings on their way through files, for the tests of what files get of them.
#pragma once

#include <gtest/gtest.h>

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/dwg/OdDwgFormat.h"
#include "kit/dxf/DxfFile.h"
#include "tests/support/samples.h"

// Tests fill or replace db, send it through a file in memory with reopened() and look at the
// drawing that comes back.
class SavedDrawing : public testing::Test {
 protected:
  void SetUp() override {
    odDbInitialize();
    odDwgInitialize();
    dxfInitialize();
    db = OdDbDatabase::create();
  }

  static OdDbDatabasePtr open(const QString& path) {
    const QByteArray bytes = readFile(path);
    OdMemoryStream file;
    file.putBytes(bytes.constData(), uint64_t(bytes.size()));
    const auto drawing = odNew<OdDbDatabase>();
    drawing->readFile(&file);
    return drawing;
  }
  OdDbDatabasePtr reopened(OdDb::SaveType type, OdDb::DwgVersion version = OdDb::kR2018) {
    OdMemoryStream file;
    // Messages of earlier saves are dropped, so that db afterwards holds only those of this one.
    db->messages.clear();
    db->writeFile(&file, type, version);
    const auto again = odNew<OdDbDatabase>();
    again->readFile(&file);
    // This fails the test but doesn't end it; the caller gets the drawing in any case.
    EXPECT_EQ(again->messages, std::vector<OdString>());
    return again;
  }

  static OdDbBlockTableRecord& modelOf(const OdDbDatabase& drawing) {
    return *drawing.getModelSpaceId().get<OdDbBlockTableRecord>();
  }
  template <class T>
  OdSmartPtr<T> add() {
    const auto entity = odNew<T>();
    modelOf(*db).appendOdDbEntity(entity);
    return entity;
  }
  template <class T>
  static std::vector<T*> all(const OdDbDatabase& drawing) {
    // The pointers don't own the objects, so the drawing has to live longer than the list. A
    // temporary drawing will do only within one expression.
    std::vector<T*> found;
    for (OdDbObjectId id : drawing.allObjects())
      if (T* object = id.get<T>()) found.push_back(object);
    return found;
  }

  OdDbDatabasePtr db;
};
