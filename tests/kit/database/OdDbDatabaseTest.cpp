/*
 * Tests the drawing database: handles and object ids, symbol tables, header variables, extended
 * data and the geometry of arcs. The fixture starts the library and makes a new drawing for a
 * test, so handles and names used in one don't reach the next. The model space is kept as a plain
 * pointer beside the drawing and must not be used after it. codeOf() turns a thrown OdError into
 * its code, so that a refusal can be compared like a value.
 */
#include "kit/database/OdDbDatabase.h"

#include <gtest/gtest.h>

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbRecords.h"

namespace {

class Database : public testing::Test {
 protected:
  void SetUp() override {
    odDbInitialize();
    db = OdDbDatabase::create();
    space = db->getModelSpaceId().get<OdDbBlockTableRecord>();
  }
  OdDbDatabasePtr db;
  OdDbBlockTableRecord* space = nullptr;
};

template <class Call>
int codeOf(Call call) {
  try {
    call();
  } catch (const OdError& e) {
    return e.code();
  }
  return eOk;
}

TEST_F(Database, NewDrawingHasWhatEveryDrawingNeeds) {
  ASSERT_TRUE(space);
  EXPECT_EQ(space->getLayoutId().get<OdDbLayout>()->getLayoutName(), "Model");
  EXPECT_EQ(db->dictionaryNamed("ACAD_LAYOUT")->entries().size(), 2u);
  EXPECT_EQ(db->header().CLAYER, db->getLayerZeroId());
  EXPECT_TRUE(db->getLinetypeByBlockId().isValid());
  const size_t objects = db->allObjects().size();
  db->initialize();  // adds nothing twice
  EXPECT_EQ(db->allObjects().size(), objects);

  // Something else lies in a damaged drawing where the plot styles were.
  db->namedObjectsDictionary()->setAt("ACAD_PLOTSTYLENAME", odNew<OdDbDictionary>());
  db->initialize();
  EXPECT_TRUE(db->getPlotStyleNormalId().isValid());
}

TEST_F(Database, HandlesAreUniqueAndAboveAllSeen) {
  // With true the id is made before its object exists, as when something refers ahead to it;
  // without it, an unknown handle gives the null id.
  const OdDbObjectId forward = db->getOdDbObjectId(0x8000, true);
  EXPECT_FALSE(forward.isValid());
  EXPECT_EQ(db->getOdDbObjectId(0x9000), OdDbObjectId());
  OdSmartPtr<OdDbLine> line = OdDbLine::createObject();
  EXPECT_EQ(space->appendOdDbEntity(line, 0x8000), forward);
  EXPECT_EQ(codeOf([&] { space->appendOdDbEntity(OdDbLine::createObject(), 0x8000); }),
            eHandleInUse);
  // One above the highest handle used, 0x8000. Merely looking up 0x9000 must not have raised it.
  EXPECT_EQ(space->appendOdDbEntity(OdDbLine::createObject()).handle(), 0x8001u);
  EXPECT_EQ(codeOf([&] { OdDbObjectId().safeOpenObject(); }), eNullObjectId);
  line->erase();
  EXPECT_TRUE(forward.openObject().isNull());
  EXPECT_EQ(codeOf([&] { forward.safeOpenObject(); }), eWasErased);
  // The line at 0x8001 alone: the first one is erased, and the refused one must not have stayed in
  // the list.
  EXPECT_EQ(space->entities().size(), 1u);
}

TEST_F(Database, TableNamesIgnoreCaseAndCollide) {
  OdSmartPtr<OdDbLayerTableRecord> layer = OdDbLayerTableRecord::createObject();
  layer->setName("Walls");
  const OdDbObjectId id = db->table(OdDbFields::kLayers)->add(layer);
  EXPECT_EQ(db->table(OdDbFields::kLayers)->getAt("WALLS"), id);
  // Renaming a record already in the table must also change what the table finds: the new name
  // counts and the old one leads nowhere.
  layer->setName("Doors");
  EXPECT_TRUE(db->table(OdDbFields::kLayers)->getAt("walls").isNull());
  EXPECT_EQ(codeOf([&] { layer->setName("0"); }), eDuplicateRecordName);
  OdSmartPtr<OdDbBlockTableRecord> first = OdDbBlockTableRecord::createObject(),
                                   second = OdDbBlockTableRecord::createObject();
  first->setName("*U");
  second->setName("*U");
  db->table(OdDbFields::kBlocks)->add(first);
  db->table(OdDbFields::kBlocks)->add(second);
  EXPECT_NE(first->getName(), second->getName());
}

// As the table of a damaged drawing may have it.
TEST_F(Database, ATableHoldsNoRecordOfAnother) {
  const OdDbObjectId layer = db->recordNamed(OdDbFields::kLayers, "*Model_Space0");
  OdDbSymbolTable* blocks = db->table(OdDbFields::kBlocks);
  // Puts a layer's id in the list of the block table. After afterLoad() the same name must lead to
  // a block, not to that layer.
  blocks->append(layer);
  blocks->afterLoad();
  EXPECT_TRUE(db->recordNamed(OdDbFields::kBlocks, "*Model_Space0").get<OdDbBlockTableRecord>());
}

TEST_F(Database, HeaderRefusesWhatIsOutOfRange) {
  db->set(&OdDbHeader::LTSCALE, 2.5);
  EXPECT_EQ(db->header().LTSCALE, 2.5);
  try {
    db->set(&OdDbHeader::DIMASZ, -1.0);
    FAIL();
  } catch (const OdError& e) {
    EXPECT_TRUE(e.description().startsWith("DIMASZ"));
  }
  // The refused value must not have been stored, so the one from before the call is still there.
  EXPECT_EQ(db->header().DIMASZ, 0.18);
}

TEST_F(Database, ExtendedDataIsKeptByApplication) {
  OdSmartPtr<OdDbLine> line = OdDbLine::createObject();
  auto chain = [](const char* app, int n) {
    OdResBufPtr first = OdResBuf::make(1001, app);
    first->setNext(OdResBuf::make(1071, n));
    return first;
  };
  line->setXData(chain("A", 1));
  line->setXData(chain("B", 2));
  // The name differs from "A" only in case, so this replaces the 1 by 3 and leaves the data of "B"
  // at the end.
  line->setXData(chain("a", 3));
  EXPECT_EQ(line->xData("A")->next()->getInt(), 3);
  EXPECT_EQ(line->xData()->last()->getInt(), 2);
  // A chain with nothing after the application's name removes the data of that application.
  line->setXData(OdResBuf::make(1001, "B"));
  EXPECT_EQ(line->xData()->last()->getInt(), 3);
  EXPECT_EQ(codeOf([] { OdResBuf::make(1071, "text"); }), eInvalidVariantType);
}

TEST_F(Database, CurvesKeepTheirPlaceWhenTurned) {
  OdSmartPtr<OdDbArc> arc = OdDbArc::createObject();
  arc->setCenter({1, 2, 0});
  arc->setRadius(2);
  arc->setEndAngle(kPi / 2);
  // Mirrored at the Y axis: from (-3, 2) to (-1, 4), seen from above still from the first to the
  // second.
  ASSERT_EQ(arc->transformBy(OdGeMatrix3d::mirroring({}, OdGeVector3d::kXAxis)), eOk);
  OdGeExtents3d e;
  arc->getGeomExtents(e);
  EXPECT_TRUE(e.min.isEqualTo({-3, 2, 0}));
  EXPECT_TRUE(e.max.isEqualTo({-1, 4, 0}));
  // Clockwise from above, the arc now runs from (-3, 2) over (-1, 4) and (1, 2) to (-1, 0), so its
  // ends alone would give too small a box.
  arc->setEndAngle(arc->startAngle() + 1.5 * kPi);  // beyond its ends at the top and right
  arc->getGeomExtents(e);
  EXPECT_TRUE(e.min.isEqualTo({-3, 0, 0}));
  EXPECT_TRUE(e.max.isEqualTo({1, 4, 0}));
}

}  // namespace
