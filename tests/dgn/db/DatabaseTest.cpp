// Whole designs: a real one, and our own through a file and back.
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdDgn8File.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/OdDgProxyElement.h"
#include "dgn/source/lights/OdDgLight.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/models/OdDgSheetModel.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/rendering/OdDgEnvironmentMapTable.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgn/source/text/OdDgTextNode.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"
#include "tests/support/dgn.h"
#include "tests/support/samples.h"

namespace {

// Reads, changes and saves whole designs and checks that elements, tables, units and views come
// through. Tests that go through a file write it into the fixture's temporary folder and read it
// into a second design, so that what they compare does not come from memory. Two helpers make a
// design comparable: records() gives the bytes of its elements by handle, and draw() gives the
// polylines of a drawable with their traits. Tests of the real sheet need the sample v8.dgn.
struct Database : testing::Test {
  DgnModule module;
  QTemporaryDir folder;
  OdString path(const char* name) const { return folder.filePath(name); }
};

// Gives a new design for each call, so two calls with one path share no elements. A file that is
// missing throws OdError out of here.
OdDgDatabasePtr open(const OdString& path) {
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->readFile(path);
  return database;
}

TEST_F(Database, OpensARealSheet) {
  REQUIRE_SAMPLE(path, "v8.dgn");
  const OdDgDatabasePtr database = open(path);
  EXPECT_EQ(database->getFileVersion(), 8);
  EXPECT_EQ(database->openDesignFileHeader()->elementId().getHandle(), 113u);
  EXPECT_EQ(database->openDesignFileHeader()->getActiveLevelEntryId(), 64u);
  EXPECT_EQ(database->openDesignFileHeader()->getTextSettings().fontEntryId, 1025u);

  ASSERT_EQ(database->getModelTable()->ids().size(), 1u);
  const auto sheet = database->getDefaultModelId().open<OdDgSheetModel>();
  ASSERT_TRUE(sheet);
  EXPECT_EQ(sheet->getName(), "Default Sheet");
  EXPECT_EQ(sheet->getDescription(), "Sheet Model");
  EXPECT_EQ(sheet->getEntryId(), 0u);
  EXPECT_EQ(sheet->getMasterUnit().label, "mm");
  EXPECT_EQ(sheet->getWorkingUnit(), kMasterUnits);
  // The master unit is a millimetre here, and 1000 of the stored units make one.
  EXPECT_EQ(sheet->getUnitConversionFactor(kMasterUnits, kUors), 1000);
  EXPECT_EQ(sheet->getSheetSizeName(), "ISO A1");
  EXPECT_DOUBLE_EQ(sheet->getSheetWidth(), 841);
  EXPECT_DOUBLE_EQ(sheet->getSheetHeight(), 594);

  const auto levels = database->getLevelTable();
  const auto level = levels->openRecord(64);
  ASSERT_TRUE(level);
  EXPECT_EQ(level->getName(), "Default");
  // Names lead to element ids, whereas openRecord() takes the entry id, here 64, which the header
  // also gives as the active level.
  EXPECT_EQ(levels->getAt(OdString("Default")), level->elementId());
  EXPECT_TRUE(level->isVisible());
  EXPECT_EQ(database->getFontTable()->openRecord(1025)->getName(), "Arial");
  EXPECT_EQ(database->getFontTable()->openRecord(1025)->getType(), OdDgFontTableRecord::kTrueType);

  const auto views = OdDgViewGroupTable(*database).getAt("default views").open<OdDgViewGroup>();
  ASSERT_TRUE(views);
  EXPECT_EQ(views->getModelId(), sheet->elementId());
  std::vector<int> indexes, open;
  views->forEachView(kOdDgForRead, [&](OdDgView& view) {
    indexes.push_back(view.getIndex());
    if (view.getVisibleFlag()) open.push_back(view.getIndex());
    EXPECT_TRUE(view.isLevelVisible(*level));
  });
  // All eight views are there, but only the one with index 1 is open.
  EXPECT_EQ(indexes, (std::vector<int>{0, 1, 2, 3, 4, 5, 6, 7}));
  EXPECT_EQ(open, std::vector<int>{1});
}

// Every element's record, as it stands in the open design.
std::map<uint64_t, std::vector<uint8_t>> records(OdDgDatabase& database) {
  std::map<uint64_t, std::vector<uint8_t>> out;
  // The function is held by name and captured by reference so that it can call itself for
  // components, however deep they are nested.
  std::function<void(OdDgElement&)> add = [&](OdDgElement& e) {
    // Each element gets a writer of its own, so a difference can be told by the handle of the
    // element that has it.
    OdByteWriter record;
    e.writeToFiler(record, OdDgFiler::kUndo);
    out[e.elementId().getHandle()] = record.bytes;
    if (e.components()) e.components()->forEach(kOdDgForRead, add);
  };
  database.forEachNonModelElement<OdDgElement>(kOdDgForRead, add);
  database.getModelTable()->forEach(
      kOdDgForRead, [&](OdDgModel& model) { model.forEachElement(kOdDgForRead, add); });
  return out;
}

TEST_F(Database, SavesARealSheetAsItWas) {
  REQUIRE_SAMPLE(sample, "v8.dgn");
  const OdDgDatabasePtr database = open(sample);
  // Taken before the design is saved, so that a change that saving made in memory would show up as
  // a difference.
  const auto before = records(*database);
  database->writeFile(path("saved.dgn"));
  // The opened design lives only until the end of this statement, which is enough because
  // records() copies the bytes.
  const auto after = records(*open(path("saved.dgn")));
  // The loop below goes through the old handles only; without this check an element that saving
  // added would go unnoticed.
  ASSERT_EQ(after.size(), before.size());
  const OdDgDatabasePtr again = open(path("saved.dgn"));
  for (const auto& [handle, record] : before) {
    // This is null for everything that is not a view, and those elements must match byte for byte.
    const auto view = database->getElementId(handle).open<OdDgView>();
    if (!view) {
      EXPECT_EQ(after.at(handle), record) << handle;
      continue;
    }
    // Where a view stands has been through a change of units.
    const auto other = again->getElementId(handle).open<OdDgView>();
    // Only origin and delta get a tolerance; rotation, flags and index must come back exactly.
    EXPECT_TRUE(other->getOrigin().isEqualTo(view->getOrigin(), 1e-6));
    EXPECT_TRUE(other->getDelta().isEqualTo(view->getDelta(), 1e-6));
    EXPECT_EQ(other->getRotation(), view->getRotation());
    EXPECT_EQ(other->getFlags1(), view->getFlags1());
    EXPECT_EQ(other->getIndex(), view->getIndex());
  }
  const auto sheet = again->getDefaultModelId().open<OdDgSheetModel>();
  EXPECT_EQ(sheet->getSheetSizeName(), "ISO A1");
  EXPECT_DOUBLE_EQ(sheet->getSheetWidth(), 841);
}

// One polyline with the traits that were in force when it was put out.
struct Drawn {
  std::vector<OdGePoint3d> points;
  OdGiTraits traits;
};
// Collects polylines in the order in which they are drawn, so a test can tell lines apart by their
// place in the list.
struct Sink : OdGiGeometrySimplifier {
  std::vector<Drawn> lines;
  void polylineOut(int count, const OdGePoint3d* points) override {
    // Points and traits are both copied, since the traits change with the next element and the
    // list outlives the drawing.
    lines.push_back({{points, points + count}, traits()});
  }
};
// Draws through a context of the design, which is what turns levels and indexes into the colours
// and weights that the tests expect.
std::vector<Drawn> draw(const OdGiDrawable& object, OdDgDatabase* database) {
  Sink sink;
  OdGiContextForDgDatabase context(database);
  OdGiBaseVectorizer(sink, &context).draw(object);
  return sink.lines;
}

TEST_F(Database, LinesComeBackFromAFileAndAreDrawn) {
  {
    const OdDgDatabasePtr database = OdDgDatabase::createObject();
    database->initializeNewDatabase(true);
    const auto level = OdDgLevelTableRecord::createObject();
    level->setName("Walls");
    level->setElementColorIndex(3);
    level->setElementLineWeight(5);
    database->getLevelTable(kOdDgForWrite)->add(level);

    const auto model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
    const auto flat = OdDgLine2d::createObject();
    flat->setEndPoint({3, 4, 0});
    flat->setLevelId(level->elementId());
    // Colour and weight are left to the level "Walls", so the line must be drawn with colour 3 and
    // with weight 5, which is 84 hundredths of a millimetre.
    flat->setColorIndex(kDgByLevel);
    flat->setLineWeight(kDgByLevel);
    model->addElement(flat);
    const auto steep = OdDgLine3d::createObject();
    steep->setStartPoint({1, 2, 3});
    steep->setEndPoint({0.125, -7.5, 1e6});
    model->addElement(steep);
    steep->setColor(OdCmColor::rgb(1, 2, 3));
    database->writeFile(path("lines.dgn"));
    // Saving must leave the open design as it was, so this comparison is exact, while the one
    // after reading has a tolerance.
    EXPECT_EQ(steep->getEndPoint(), OdGePoint3d(0.125, -7.5, 1e6));
  }
  const OdDgDatabasePtr database = open(path("lines.dgn"));
  const auto model = database->getActiveModelId().open<OdDgModel>();
  ASSERT_EQ(model->graphicElements().size(), 2u);
  const auto flat = model->graphicElements()[0].open<OdDgLine2d>();
  const auto steep = model->graphicElements()[1].open<OdDgLine3d>();
  ASSERT_TRUE(flat && steep);
  EXPECT_EQ(flat->getEndPoint(), OdGePoint3d(3, 4, 0));
  EXPECT_EQ(steep->getStartPoint(), OdGePoint3d(1, 2, 3));
  EXPECT_TRUE(steep->getEndPoint().isEqualTo({0.125, -7.5, 1e6}, 1e-9));
  EXPECT_EQ(odDgModelOf(*flat), model);

  const std::vector<Drawn> lines = draw(*model, database);
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_EQ(lines[0].points[1], OdGePoint3d(3, 4, 0));
  EXPECT_EQ(lines[0].traits.color.method(), OdCmColor::kByDgnIndex);
  EXPECT_EQ(lines[0].traits.color.value() & 0xFF, 3u);
  EXPECT_EQ(lines[0].traits.lineWeight, 84);
  EXPECT_EQ(lines[0].traits.layer, OdGiId(database->getLevelTable()->getAt(OdString("Walls"))));
  EXPECT_EQ(lines[1].traits.color, OdCmColor::rgb(1, 2, 3));
  EXPECT_EQ(lines[1].traits.lineWeight, 0);

  // Undo brings back what was changed, and takes away what was added.
  database->startTransaction();
  {
    // The model and the line are opened for writing inside the transaction, so that aborting it
    // can restore them. Both are let go at the end of the block.
    const auto open = model->elementId().open<OdDgModel>(kOdDgForWrite);
    flat->elementId().open<OdDgLine2d>(kOdDgForWrite)->setEndPoint({9, 9, 0});
    open->addElement(OdDgLine2d::createObject());
    // The end point is set before the unit changes, so the 9 still means metres.
    open->setMasterUnit(initUnitDefinition(OdDgUnitCode::kMillimeters));
  }
  EXPECT_EQ(draw(*model, database).size(), 3u);
  // 9 metres are read as 9000 in the new master unit, the millimetre. The element opened before
  // the transaction sees the change too.
  EXPECT_EQ(flat->getEndPoint(), OdGePoint3d(9000, 9000, 0));
  database->abortTransaction();
  // The added line is gone, and with the old unit restored the end point reads 3 and 4 again
  // rather than 3000 and 4000.
  EXPECT_EQ(draw(*model, database).size(), 2u);
  EXPECT_EQ(flat->getEndPoint(), OdGePoint3d(3, 4, 0));
}

TEST_F(Database, TheSunShinesAsTheHeaderSays) {
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->initializeNewDatabase(true);
  // Changes the direction in the header and asks the design for its light again, so each call
  // shows that the light follows the header.
  auto xAxis = [&](const OdGePoint3d& towardsSun) {
    database->openDesignFileHeader(kOdDgForWrite)->setSolarDirection(towardsSun);
    return database->getDistantLight()->getTransformation().axis(0);
  };
  // A direction without length cannot be normalised; the light then keeps the plain X axis.
  EXPECT_EQ(xAxis({0, 0, 0}), OdGeVector3d::kXAxis);
  EXPECT_EQ(xAxis({0, 0, -1}), OdGeVector3d::kZAxis);
  EXPECT_EQ(database->getDistantLight()->getTransformation().axis(2), OdGeVector3d::kXAxis);
  // The X axis of the light points away from the sun: {3, 0, 4} has length 5, which gives -3/5 and
  // -4/5.
  EXPECT_TRUE(xAxis({3, 0, 4}).isEqualTo({-0.6, 0, -0.8}, 1e-12));
  // Counted after the light has been asked for, so that whatever this has left in the design must
  // neither be lost nor doubled by the file.
  const size_t kept = database->nonModelElements().size();
  database->writeFile(path("sun.dgn"));
  EXPECT_EQ(open(path("sun.dgn"))->nonModelElements().size(), kept);

  REQUIRE_SAMPLE(sample, "v8.dgn");
  const OdDgDatabasePtr real = open(sample);
  const auto sun = real->getDistantLight();
  EXPECT_EQ(sun->getName(), "Sun");
  EXPECT_FALSE(sun->getOnFlag());
  EXPECT_EQ(sun->getIntensity(), 1);
  EXPECT_EQ(sun->getGreen(), 1);
  EXPECT_EQ(sun->getShadowResolution(), 512u);
  // The design is released at the end of this statement. The light stays usable but must then
  // answer null for its design, not a dangling pointer.
  const auto outliving = open(sample)->getDistantLight();
  EXPECT_FALSE(outliving->database());
}

TEST_F(Database, ProgramsMayMendWhatHasBeenRead) {
  // Notes the name of each design that it is told of.
  struct Recovery : OdDgDatabaseRecoveryPE {
    void databaseRead(OdDgDatabase* database) override { read.push_back(database->getFilename()); }
    std::vector<OdString> read;
  };
  // This object lives on the stack, so it has to be taken off the class again before the test
  // ends; otherwise later tests would call into a dead object.
  OdStaticRxObject<Recovery> recovery;
  // Written before the extension is added, and writing is not reading, so this design must not
  // appear in the list.
  OdDgDatabase::createObject()->writeFile(path("empty.dgn"));
  OdDgDatabase::rxClass()->addX(OdDgDatabaseRecoveryPE::rxClass(), &recovery);
  (void)open(path("empty.dgn"));
  // A file that cannot be read throws without the extension being called, which leaves one name in
  // the list.
  EXPECT_THROW(open(path("missing.dgn")), OdError);
  OdDgDatabase::rxClass()->delX(OdDgDatabaseRecoveryPE::rxClass());
  EXPECT_EQ(recovery.read, (std::vector<OdString>{path("empty.dgn")}));
}

TEST_F(Database, TablesAreMadeOnceAndWhenTheyAreWanted) {
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->initializeNewDatabase(true);
  // No mode for writing is given, so a table that the new design lacks is answered with null and
  // not made.
  EXPECT_FALSE(database->openTable(OdDgType::kTable,
                                   OdDgKind::kLineStyleDefs));  // of line style definitions

  // Neither an unknown element of their type nor a table that was undone takes the place.
  const auto unknown = odNew<OdDgProxyElement>();
  // With the type and subtype of the display style table but another class, this element would be
  // mistaken for the table by a search that looks at the header alone.
  unknown->editHeader().type = OdDgDisplayStyleTable::kElementType;
  unknown->editHeader().levelEntryId = OdDgDisplayStyleTable::kElementSubType;
  database->addNonModelElement(unknown);
  database->startTransaction();
  database->getTable<OdDgEnvironmentMapTable>(kOdDgForWrite);
  // Takes away the table made just above, so the next request has to make a new one instead of
  // handing out the undone one.
  database->abortTransaction();
  const auto styles = database->getTable<OdDgDisplayStyleTable>(kOdDgForWrite);
  const auto maps = database->getTable<OdDgEnvironmentMapTable>(kOdDgForWrite);
  // Asking again must give the very same object, or a design could end up with two tables of a
  // kind.
  EXPECT_EQ(database->getTable<OdDgDisplayStyleTable>(), styles);
  EXPECT_EQ(database->getTable<OdDgEnvironmentMapTable>(), maps);
}

TEST_F(Database, UnknownSystemsOfUnitsAreStoredAsNone) {
  // Uses a fresh model that belongs to no design, so the value is checked by the setter itself.
  auto stored = [](int system) {
    const auto model = OdDgModel::createObject();
    OdDgModelUnitDescription unit = initUnitDefinition(OdDgUnitCode::kMeters);
    unit.system = system;
    model->setMasterUnit(unit);
    return model->getMasterUnit().system;
  };
  EXPECT_EQ(stored(2), 2);
  // A system that is not known becomes 0, while 2 above is kept.
  EXPECT_EQ(stored(9), 0);
}

TEST_F(Database, TextNodesAreNumbered) {
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->initializeNewDatabase(true);
  const auto model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  // Gives the number that the node has once it is in the model; it is read after addElement()
  // because 0 asks for a number to be chosen then.
  auto add = [&](uint32_t number) {
    const auto node = OdDgTextNode3d::createObject();
    node->setTextNodeNumber(number);
    model->addElement(node);
    return node->getTextNodeNumber();
  };
  EXPECT_EQ(add(0), 1u);
  EXPECT_EQ(add(7), 7u);
  // The 7 chosen by hand does not move the count on: the next free number after 1 is 2.
  EXPECT_EQ(add(0), 2u);
}

TEST_F(Database, ViewGroupsBelongToModels) {
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->initializeNewDatabase(true);
  const OdDgElementId first = database->getViewGroupIdOfActiveModel();
  EXPECT_EQ(database->getActiveViewGroupId(), first);
  EXPECT_FALSE(first.isNull());
  const auto model = OdDgModel::createObject();
  database->getModelTable()->add(model, true);
  database->setActiveModelId(model->elementId());
  const auto group = database->getViewGroupIdOfActiveModel().open<OdDgViewGroup>();
  EXPECT_EQ(group->getModelId(), model->elementId());
  // Changing the active model does not change the active view group; the two are set apart from
  // each other.
  EXPECT_EQ(database->getActiveViewGroupId(), first);
  // Without an active model the answer falls back to the first group instead of null.
  database->setActiveModelId({});
  EXPECT_EQ(database->getViewGroupIdOfActiveModel(), first);
}

TEST_F(Database, TheViewsOfEachModelFollowItsUnits) {
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->initializeNewDatabase(true);
  const auto small = OdDgModel::createObject();
  small->setMasterUnit(initUnitDefinition(OdDgUnitCode::kMillimeters));
  database->getModelTable()->add(small, true);
  // Adds up the widths of the views of each group, which gives one number for each model here, in
  // the order of the groups.
  auto widths = [](OdDgDatabase& design) {
    std::vector<double> all;
    OdDgViewGroupTable(design).forEach(kOdDgForRead, [&all](OdDgViewGroup& group) {
      double width = 0;
      group.forEachView(kOdDgForRead, [&width](OdDgView& view) { width += view.getDelta().x; });
      all.push_back(width);
    });
    return all;
  };
  const std::vector<double> before = widths(*database);
  database->setWorkingUnitKindForAllModels(kUors);
  const std::vector<double> after = widths(*database);
  ASSERT_EQ(after.size(), 2u);
  // Dividing by the old sums leaves just the factor of each model: 10000 stored units to the
  // metre, and 10 to the millimetre for the second. One factor for the whole design would fail
  // here.
  EXPECT_DOUBLE_EQ(after[0] / before[0], 10000);
  EXPECT_DOUBLE_EQ(after[1] / before[1], 10);
}

TEST_F(Database, LoadsALargeDesign) {
  constexpr int kLines = 100000;
  {
    const OdDgDatabasePtr database = OdDgDatabase::createObject();
    database->initializeNewDatabase(false);
    const auto model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
    for (int i = 0; i < kLines; ++i) {
      const auto line = OdDgLine2d::createObject();
      // Each line ends at its own number, so the last one read tells whether the order was kept:
      // with 100000 lines it must end at 99999.
      line->setEndPoint({double(i), 1, 0});
      model->addElement(line);
    }
    database->writeFile(path("large.dgn"));
  }
  const OdDgDatabasePtr database = open(path("large.dgn"));
  const auto model = database->getActiveModelId().open<OdDgModel>();
  ASSERT_EQ(model->graphicElements().size(), size_t(kLines));
  EXPECT_DOUBLE_EQ(model->graphicElements().back().open<OdDgLine2d>()->getEndPoint().x, kLines - 1);
}

}  // namespace
