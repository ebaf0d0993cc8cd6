// A design with a view and a level that has something to say about its elements.
#pragma once

#include <gtest/gtest.h>

#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgView.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"

// Builds a new database with a writable model, a view and a level named "Pipes", whose own colour
// and override colour differ so that a test can tell which was used. Elements made with add or
// addSquare lie on that level, and draw collects what a context makes of them, with the traits of
// each piece.
struct Symbology : testing::Test {
  DgnModule module;
  OdDgDatabasePtr database = OdDgDatabase::createObject();
  OdDgModelPtr model;
  OdDgViewPtr view;
  OdDgLevelTableRecordPtr level = OdDgLevelTableRecord::createObject();

  Symbology() {
    database->initializeNewDatabase(true);
    model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
    database->forEachNonModelElement<OdDgViewGroup>(kOdDgForRead, [this](OdDgViewGroup& group) {
      // This runs for each view group, so the view kept is the first one of the last group
      // visited.
      view = group.components()->ids()[0].open<OdDgView>(kOdDgForWrite);
    });
    view->setShowTransparencyFlag(true);
    level->setName("Pipes");
    level->setElementColorIndex(4);
    level->setElementLineWeight(2);
    level->setElementLineStyleEntryId(3);
    level->setOverrideColorIndex(6);
    level->setUseOverrideColorFlag(true);
    // Turned round, this is an opacity of 128 out of 255, which the tests find again as the alpha
    // of elements on the level.
    level->setTransparencyFraction(1 - 128 / 255.0f);
    database->getLevelTable(kOdDgForWrite)->add(level);
  }

  template <class T>
  OdSmartPtr<T> add(uint32_t color, uint32_t weight = 1) {
    const auto e = odNew<T>();
    // The level already has its entry id here, because the constructor has added it to the table.
    e->setLevelEntryId(level->getEntryId());
    e->setColorIndex(color);
    e->setLineWeight(weight);
    model->addElement(e);
    return e;
  }
  OdSmartPtr<OdDgShape3d> addSquare(uint32_t color) {
    const auto shape = add<OdDgShape3d>(color);
    shape->setVertices({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}});
    return shape;
  }
  std::vector<Drawn> draw(const OdGiDrawable& object, OdGiContextForDgDatabase& context) {
    DrawnList list;
    list.deviation = 1e-3;
    OdGiBaseVectorizer(list, &context).draw(object);
    return list.all;
  }
};
