// Levels, masks, colours, fonts, views and sheets, and what they make of an element's symbology.
#include <gtest/gtest.h>

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/OdDgProxyElement.h"
#include "dgn/source/elements/linkages/OdDgLevelIndexBitsLinkage.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/models/OdDgSheetModel.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgDgnStoreComponent.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "tests/support/dgn.h"

namespace {

// Exercises the tables of a newly initialized design and the elements that depend on them: levels,
// masks, fonts, colours, views, models, stored data and lines. Each test gets its own database, so
// the numbers it expects start from the same state. The module is declared before the database and
// therefore outlives it. Most tests add records through the fixture or a table, then look them up
// again by name, id or index, or ask a context how a view would show them.
struct Tables : testing::Test {
  DgnModule module;
  OdDgDatabasePtr database = OdDgDatabase::createObject();
  Tables() { database->initializeNewDatabase(true); }

  // Name and numbers are set before add(), which checks them and may replace them. An entry id or
  // number of 0 leaves the choice to the table.
  OdDgLevelTableRecordPtr addLevel(const char* name, uint32_t entryId = 0, uint32_t number = 0) {
    const OdDgLevelTableRecordPtr level = OdDgLevelTableRecord::createObject();
    level->setName(name);
    level->setEntryId(entryId);
    level->setLevelNumber(number);
    database->getLevelTable(kOdDgForWrite)->add(level);
    return level;
  }
  // Turns an OdError into its code so that a test can compare it; 0 means nothing was thrown.
  // Other exceptions pass through and fail the test.
  static int thrownBy(const std::function<void()>& f) {
    try {
      f();
    } catch (const OdError& e) {
      return e.code();
    }
    return 0;
  }
};

TEST_F(Tables, LevelsGetFreeIdsAndNumbers) {
  const auto table = database->getLevelTable();
  EXPECT_EQ(table->openRecord(64)->getName(), "Default");
  // New ids follow the highest one in use, with the default level's 64 left out of account, so the
  // first is 1. After B has taken 63, the next is 65, although 2 is still free.
  EXPECT_EQ(addLevel("A")->getEntryId(), 1u);
  EXPECT_EQ(addLevel("B", 63)->getEntryId(), 63u);
  EXPECT_EQ(addLevel("C")->getEntryId(), 65u);  // 64 is never given away
  // A wish for a taken id or number is not an error: both are replaced by the next free one, 66.
  const auto taken = addLevel("D", 63, 63);
  EXPECT_EQ(taken->getEntryId(), 66u);
  EXPECT_EQ(taken->getLevelNumber(), 66u);

  EXPECT_EQ(thrownBy([&] { addLevel("A"); }), eDuplicateRecordName);
  EXPECT_EQ(thrownBy([&] { addLevel(""); }), eEmptyRecordName);
  // Level names are matched by case, unlike the model names further down.
  EXPECT_TRUE(table->getAt(OdString("a")).isNull());

  // A level comes back under the id of an erased one of its name.
  const OdDgElementId id = table->getAt(OdString("C"));
  id.openElement(kOdDgForWrite)->erase();
  EXPECT_TRUE(table->getAt(OdString("C")).isNull());
  EXPECT_TRUE(table->getRecordIdByEntryId(65).isNull());
  const auto again = addLevel("C");
  EXPECT_EQ(again->elementId(), id);
  // The old entry id returns as well, because no other level has taken it in the meantime.
  EXPECT_EQ(again->getEntryId(), 65u);

  // Renaming a level already in the table has to move its entry in the name lookup: the new name
  // finds it and the old one no longer does.
  again->setName("E");
  EXPECT_EQ(table->getAt(OdString("E")), id);
  EXPECT_TRUE(table->getAt(OdString("C")).isNull());
}

TEST_F(Tables, UndoIsSeenByLookups) {
  const auto table = database->getLevelTable();
  const OdDgElementId id = addLevel("Before")->elementId();
  // The level is added before the transaction starts, so aborting takes back the new name but not
  // the level itself.
  database->startTransaction();
  id.open<OdDgLevelTableRecord>(kOdDgForWrite)->setName("After");
  EXPECT_EQ(table->getAt(OdString("After")), id);
  database->abortTransaction();
  // The undo restores the record without a call to setName(), and the lookup by name has to follow
  // it all the same.
  EXPECT_EQ(table->getAt(OdString("Before")), id);
  EXPECT_TRUE(table->getAt(OdString("After")).isNull());
}

TEST_F(Tables, LevelColoursBeyondThePaletteComeBack) {
  const auto level = addLevel("Rare");
  // The palette fills indices 0 to 255, so the first colour it lacks gets 256. Asking again must
  // return the same index and not add a second entry, while pure red is found in the palette at 3.
  const uint32_t color = getColorIndexByRgb(database.get(), OdCmColor::rgb(200, 10, 20));
  EXPECT_EQ(color, 256u);
  EXPECT_EQ(getColorIndexByRgb(database.get(), OdCmColor::rgb(200, 10, 20)), color);
  EXPECT_EQ(getColorIndexByRgb(database.get(), OdCmColor::rgb(255, 0, 0)), 3u);
  EXPECT_EQ(getColorIndexByRgb(database.get(), OdCmColor()), kDgByLevel);
  level->setElementColorIndex(color);
  level->setFirstMaterialQualifier("metals");
  level->setFirstMaterialName("Steel");

  OdByteWriter out;
  level->writeToFiler(out, OdDgFiler::kFile);
  const uint32_t inFile = OdByteReader(out.bytes).slice(36 + 40, 4).u32();
  EXPECT_LT(inFile, 256u);  // readers without extended colours take the nearest one
  const auto copy = OdDgLevelTableRecord::createObject();
  // The colour field of the file holds only the nearest palette index. The exact colour travels as
  // the text "200 10 20" in string linkage 68, from which the copy gets back to index 256.
  copy->readFromFiler(OdByteReader(out.bytes), OdDgFiler::kFile, database.get());
  EXPECT_EQ(copy->getElementColorIndex(), color);
  EXPECT_EQ(copy->getStringLinkage(68), "200 10 20");
  EXPECT_EQ(copy->getFirstMaterialName(), "Steel");
  EXPECT_EQ(copy->getFirstMaterialQualifier(), "metals");
}

TEST_F(Tables, TheDefaultPalette) {
  const OdDgPalette& p = getDefaultColorTable();
  // Entries have red in the lowest byte and blue in the third: 0x0000FF at index 3 is pure red,
  // the same colour as rgb(255, 0, 0).
  const std::map<int, uint32_t> expected = {{0, 0xFFFFFF},   {3, 0x0000FF},  {15, 0xF0F000},
                                            {22, 0x007AF0},  {31, 0xE1E100}, {253, 0x1E001E},
                                            {254, 0xC0C0C0}, {255, 0}};
  for (const auto& [index, entry] : expected) EXPECT_EQ(p[size_t(index)], entry) << index;
  EXPECT_FALSE(isValidColorIndex(nullptr, 256));
  // Without a database there are no extended colours to look in, so the lowest byte decides: 0x303
  // gives entry 3, red.
  EXPECT_EQ(getColorByIndex(nullptr, 0x303), OdCmColor::rgb(255, 0, 0));
}

TEST_F(Tables, MasksTellTheirLevelsByBitsAndByNames) {
  const auto mask = OdDgLevelMask::createObject();
  mask->setLevelIsVisible(70, false);  // outside of a design, by bits alone
  EXPECT_FALSE(mask->getLevelIsVisible(70));
  EXPECT_TRUE(mask->getLevelIsVisible(71));
  // Levels beyond the stored bits count as visible; only 70 was ever set, which also makes it the
  // highest index.
  EXPECT_TRUE(mask->getLevelIsVisible(1000));
  EXPECT_EQ(mask->getMaxLevelIndex(), 70u);

  const auto hidden = addLevel("Hidden", 7);
  const auto names = database->getLevelMaskIndexTable(kOdDgForWrite);
  EXPECT_EQ(names->addName("Default"), 1u);
  // From here on the mask belongs to a design, and its levels can be told by the names in the
  // index table.
  database->addNonModelElement(mask.get());
  mask->setLevelIsVisible(7, false);
  EXPECT_FALSE(mask->getLevelIsVisible(7));
  EXPECT_TRUE(mask->getLevelIsVisible(64));
  OdString name;
  auto state = OdDgLevelIndexBitsLinkage::kNotStored;
  // The name table counts from 1 while this call counts from 0, hence the subtraction. The state
  // starts as kNotStored, so kHidden must come from the call.
  ASSERT_TRUE(mask->getLevelVisibilityByIndex(names->getIndexByName("Hidden") - 1, name, state));
  EXPECT_EQ(name, "Hidden");
  EXPECT_EQ(state, OdDgLevelIndexBitsLinkage::kHidden);
}

TEST_F(Tables, NewLevelsReachTheMasksOfAllViews) {
  const auto level = OdDgLevelTableRecord::createObject();
  level->setName("Frozen");
  // The flag is set before the level is added, so that the masks can take it over when the level
  // enters the table.
  level->setIsFrozenFlag(true);
  database->getLevelTable(kOdDgForWrite)->add(level);
  const auto group = OdDgViewGroupTable(*database).getAt("Default for Model").open<OdDgViewGroup>();
  // Counting the views keeps the test from passing when the loop visits none.
  int views = 0;
  group->forEachView(kOdDgForRead, [&](OdDgView& view) {
    EXPECT_FALSE(view.isLevelVisible(*level));
    ++views;
  });
  EXPECT_EQ(views, 8);
}

TEST_F(Tables, FontsAreNumberedByKind) {
  const auto table = database->getFontTable(kOdDgForWrite);
  auto add = [&](const char* name, OdDgFontTableRecord::Kind kind) {
    const auto font = OdDgFontTableRecord::createObject();
    font->setName(name);
    font->setType(kind);
    table->add(font);
    return font->getNumber();
  };
  // Each kind has its own run of numbers: shape fonts start at 512 and TrueType fonts at 1024.
  // That is why simplex gets 513 even though Arial was added in between.
  EXPECT_EQ(add("romans", OdDgFontTableRecord::kShape), 512u);
  EXPECT_EQ(add("Arial", OdDgFontTableRecord::kTrueType), 1024u);
  EXPECT_EQ(add("simplex", OdDgFontTableRecord::kShape), 513u);
  EXPECT_EQ(thrownBy([&] { add("x", OdDgFontTableRecord::kResource); }), eAlreadyInDb);
  EXPECT_EQ(table->getFontByName("romans")->getNumber(), 512u);
  EXPECT_FALSE(table->getFontByNumber(256));
}

TEST_F(Tables, SymbologyIsResolvedByLevelByCellAndByView) {
  const auto level = addLevel("Pipes");
  level->setElementColorIndex(4);
  level->setElementLineWeight(2);
  level->setElementLineStyleEntryId(3);
  level->setOverrideColorIndex(6);
  level->setUseOverrideColorFlag(true);
  const auto group = OdDgViewGroupTable(*database).getAt("Default for Model").open<OdDgViewGroup>();
  const auto view = group->components()->ids()[0].open<OdDgView>(kOdDgForWrite);

  OdGiContextForDgDatabase context(database.get(), view->elementId());
  // Only the lowest byte is compared, which here is the colour index the context settled on.
  auto colorOf = [&](uint32_t index) {
    OdCmColor c;
    EXPECT_TRUE(context.resolveColor(index, c, level.get()));
    return c.value() & 0xFF;
  };
  uint32_t weight = 0, style = 0;
  // A plain index stands as it is, 9; only the by-level value turns to the level and gives its 4.
  EXPECT_EQ(colorOf(9), 9u);
  EXPECT_EQ(colorOf(kDgByLevel), 4u);
  {
    // The three values are line style, weight and colour, so by-cell colour means 8 while only
    // this cell is in force.
    const OdGiContextForDgDatabase::Cell outer(context, {1, 7, 8});
    EXPECT_EQ(colorOf(kDgByCell), 8u);
    // The inner cell refers onwards. Its colour and style go to the level, giving 4 and 3, and its
    // weight goes to the cell around it, giving 7. Both cells end with the block, the inner one
    // first.
    const OdGiContextForDgDatabase::Cell inner(context,
                                               {kDgLineStyleByLevel, kDgByCell, kDgByLevel});
    EXPECT_EQ(colorOf(kDgByCell), 4u);
    EXPECT_TRUE(context.resolveLineWeight(kDgByCell, weight, level.get()));
    EXPECT_EQ(weight, 7u);
    EXPECT_TRUE(context.resolveLineStyle(kDgLineStyleByCell, style, level.get()));
    EXPECT_EQ(style, 3u);
  }
  // A by-level value can't be resolved when there is no level, which the result reports.
  EXPECT_FALSE(context.resolveLineWeight(kDgByLevel, weight, nullptr));
  // With this flag the override colour of the level, 6, wins even over an explicit 9. Weights are
  // switched off separately, so an explicit 5 becomes 0.
  view->setLevelSymbologyFlag(true);
  view->setShowLineWeightsFlag(false);
  EXPECT_EQ(colorOf(9), 6u);
  EXPECT_TRUE(context.resolveLineWeight(5, weight, level.get()));
  EXPECT_EQ(weight, 0u);

  // Widths are in hundredths of a millimetre and don't grow evenly with the weight: 1 gives 35 but
  // 2 gives 48. Both directions must agree on each of these pairs.
  const std::map<uint32_t, int> widths = {{0, 0}, {1, 35}, {2, 48}, {3, 56}, {31, 448}};
  for (const auto& [w, hundredths] : widths) {
    EXPECT_EQ(dgnWeightToLineWeight(w), hundredths);
    EXPECT_EQ(lineWeightToDgnWeight(hundredths), w);
  }
}

TEST_F(Tables, ViewsHideWhatTheySay) {
  const auto view = OdDgView::createObject();
  view->setIndex(OdDgView::kNoIndex);
  database->addNonModelElement(view.get());
  // The context is made once, before the flags change, so it has to see later changes to the view.
  OdGiContextForDgDatabase context(database.get(), view->elementId());
  const auto line = OdDgLine2d::createObject();
  EXPECT_TRUE(line->isDisplayedInView(&context));
  line->setElementClass(line->kConstruction);
  EXPECT_TRUE(line->isDisplayedInView(&context));
  view->setShowConstructionsFlag(false);
  EXPECT_FALSE(line->isDisplayedInView(&context));
  // Hiding constructions leaves other classes alone: the same line shows again as a pattern, until
  // its own invisible flag hides it.
  line->setElementClass(line->kPattern);
  EXPECT_TRUE(line->isDisplayedInView(&context));
  line->setInvisibleOverridable(true);
  EXPECT_FALSE(line->isDisplayedInView(&context));
}

TEST_F(Tables, CamerasAreKeptInTheBoxOfTheView) {
  const auto view = OdDgView::createObject();
  view->setUseCameraFlag(true);
  OdDgView::Camera camera;
  camera.position = {10, 20, 300};
  camera.rotation = OdGeMatrix3d::rotation(0.3, OdGeVector3d::kYAxis);
  camera.focalLength = 50;
  camera.lensAngle = 0.8;
  // The extents are uneven about the origin and the camera is turned, so a mistake in converting
  // to the box and back would show in the corners.
  camera.extents = {{-4, -3}, {6, 5}};
  camera.frontClip = 20;
  camera.backClip = 500;
  view->setCamera(camera);
  const OdDgView::Camera back = view->getCamera();
  EXPECT_TRUE(back.extents.min.isEqualTo(camera.extents.min, 1e-9));
  EXPECT_TRUE(back.extents.max.isEqualTo(camera.extents.max, 1e-9));
  EXPECT_NEAR(back.frontClip, 20, 1e-9);
  EXPECT_NEAR(back.backClip, 500, 1e-9);

  // Clipping from above can't turn over.
  const auto flat = OdDgView::createObject();
  flat->setExtents({{0, 0, 0}, {10, 10, 40}});
  flat->setCameraPosition({5, 5, 100});
  // The camera is at height 100 above a box from 0 to 40, so the distances are 100 - 40 = 60 to
  // its top and 100 - 0 = 100 to its bottom.
  EXPECT_EQ(flat->getFrontClippingDistance(), 60);
  EXPECT_EQ(flat->getBackClippingDistance(), 100);
  // A back distance of 10 would lie in front of the front plane at 60, so it is held at 60.
  flat->setBackClippingDistance(10);
  EXPECT_EQ(flat->getBackClippingDistance(), 60);
}

TEST_F(Tables, SheetsHaveTheirFrame) {
  const auto sheet = OdDgSheetModel::createObject();
  sheet->setName("Sheet");
  database->getModelTable()->add(sheet.get());
  sheet->setMasterUnit(initUnitDefinition(OdDgUnitCode::kMillimeters));
  OdGeExtents3d extents;
  // Until its border is shown, an empty sheet has no extents to give.
  EXPECT_EQ(sheet->getGeomExtents(extents), eInvalidExtents);
  EXPECT_DOUBLE_EQ(sheet->getSheetWidth(), 297);
  sheet->setStandardSheetSize(2);
  EXPECT_EQ(sheet->getSheetSizeName(), "ANSI A (Cut Sheet)");
  sheet->setShowBorder(true);
  ASSERT_EQ(sheet->getGeomExtents(extents), eOk);
  // The border adds 6.35 mm on each side of the 279.4 by 215.9 sheet, so it starts below zero.
  EXPECT_TRUE(extents.min.isEqualTo({-6.35, -6.35, 0}, 1e-9));
  EXPECT_TRUE(extents.max.isEqualTo({279.4 + 6.35, 215.9 + 6.35, 0}, 1e-9));
  // A width of 0 doesn't take effect; the width of the standard size stays.
  sheet->setSheetWidth(0);
  EXPECT_DOUBLE_EQ(sheet->getSheetWidth(), 279.4);
  sheet->setAnnotationScale(2);
  EXPECT_NEAR(sheet->getSheetPrintArea()[1].x, 2 * 279.4, 1e-9);
}

TEST_F(Tables, ModelsAreNumberedAndMeasured) {
  const auto first = database->getActiveModelId().open<OdDgModel>();
  EXPECT_EQ(first->getEntryId(), 0u);
  const auto second = OdDgModel::createObject();
  second->setName("Plan");
  // Adding the model also gives it a view group, named after it and tied to its id. The lookup of
  // "PLAN" shows that model names are matched without regard to case.
  database->getModelTable()->add(second.get(), true);
  EXPECT_EQ(second->getEntryId(), 1u);
  EXPECT_EQ(database->getModelTable()->getAt(OdString("PLAN")), second->elementId());
  EXPECT_EQ(
      OdDgViewGroupTable(*database).getAt("Default for Plan").open<OdDgViewGroup>()->getModelId(),
      second->elementId());

  const auto line = OdDgLine3d::createObject();
  line->setEndPoint({1, 0, 0});
  second->addElement(line);
  second->setMasterUnit(initUnitDefinition(OdDgUnitCode::kFeet));  // the line stays where it is
  // The line ends at 1 metre. As a foot is 0.3048 m, the same point is now at 10000 / 3048, about
  // 3.28 feet: coordinates change so that the real size doesn't.
  EXPECT_NEAR(line->getEndPoint().x, 10000 / 3048.0, 1e-9);
  EXPECT_EQ(thrownBy([&] { second->setMasterUnit({1, 2, 0, 1, "x"}); }), eInvalidInput);
  // The line already belongs to the second model, and an element can't be added to another one
  // while it has an owner.
  EXPECT_EQ(thrownBy([&] { first->elementId().open<OdDgModel>(kOdDgForWrite)->addElement(line); }),
            eInvalidOwnerObject);
  // With this flag set the model refuses new elements.
  second->setHeaderFlagBit11(true);
  EXPECT_EQ(thrownBy([&] { second->addElement(OdDgLine3d::createObject()); }), eNotApplicable);
}

TEST_F(Tables, DataOfAnySizeIsKeptInPieces) {
  const auto* abcde = reinterpret_cast<const uint8_t*>("abcde");
  // The sum is an exclusive or of little-endian words of four bytes, with zeros filling up the
  // last. For "abcde" that is 0x64636261 with 0x65, and 0x61 with 0x65 gives the final 0x04.
  EXPECT_EQ(dgnStoreChecksum(abcde, 0), 0u);
  EXPECT_EQ(dgnStoreChecksum(abcde, 3), 0x00636261u);
  EXPECT_EQ(dgnStoreChecksum(abcde, 5), 0x64636204u);

  const auto owner = odNew<OdDgComplexProxyElement>();
  database->addNonModelElement(owner);
  std::vector<uint8_t> data(300001);
  for (size_t i = 0; i < data.size(); ++i) data[i] = uint8_t(i * 7);
  storeDgnStoreData(*owner, {1, 2, 3}, 1, 2);
  // The second call replaces the data of the first, although the numbers after the data differ.
  // 300001 bytes need three pieces of at most 130870, so a count of 3 also proves that the old
  // piece is gone.
  storeDgnStoreData(*owner, data, 0x64537472, 0x42526570);
  EXPECT_EQ(owner->components()->ids().size(), 3u);
  EXPECT_EQ(getDgnStoreData(*owner), data);

  // The last piece is written and read alone and holds only the rest: 300001 - 261740 = 38261
  // bytes.
  const auto last = owner->components()->ids()[2].openElement();
  OdByteWriter out;
  last->writeToFiler(out, OdDgFiler::kFile);
  const auto again = OdDgDgnStoreComponent::createObject();
  again->readFromFiler(OdByteReader(out.bytes), OdDgFiler::kFile, database);
  EXPECT_EQ(again->getData().size(), 300001u - 2 * 130870);
}

TEST_F(Tables, LinesAnswerAsCurves) {
  const auto line = OdDgLine3d::createObject();
  line->setEndPoint({3, 4, 0});
  double v = 0;
  OdGePoint3d p;
  EXPECT_EQ(line->getEndParam(v), eOk);
  // The parameter of a line is the distance from its start, so it ends at 5 for (3, 4, 0), and 2.5
  // is the middle.
  EXPECT_EQ(v, 5);
  EXPECT_EQ(line->getPointAtParam(2.5, p), eOk);
  EXPECT_TRUE(p.isEqualTo({1.5, 2, 0}));
  EXPECT_EQ(line->getParamAtPoint({1.5, 2, 0}, v), eOk);
  EXPECT_DOUBLE_EQ(v, 2.5);
  EXPECT_EQ(line->getParamAtPoint({3, 0, 0}, v), eInvalidInput);
  line->reverse();
  EXPECT_EQ(line->getStartPoint(), OdGePoint3d(3, 4, 0));
  EXPECT_EQ(line->setFromGeCurve(OdGeCircArc3d()), eWrongObjectType);
  EXPECT_TRUE(
      OdDgCurveElement::createFromGeCurve(OdGeLineSeg3d(OdGePoint3d(), OdGePoint3d(1, 1, 1))));

  const auto flat = line->convertTo2d();
  EXPECT_EQ(flat->isA(), OdDgLine2d::rxClass());
  // A line whose ends coincide has no direction along which to place a point, so even parameter 0
  // is refused.
  const auto point = OdDgLine2d::createObject();
  EXPECT_EQ(point->getPointAtParam(0, p), eDegenerateGeometry);
}

TEST_F(Tables, ALevelThatComesBackTakesNoOtherLevelsId) {
  addLevel("Old")->erase();
  // The declarators are evaluated in order, so Other takes the freed id 1 before Old returns. Old
  // then has to get a new id and number, or two living levels would share them.
  const auto other = addLevel("Other"), again = addLevel("Old");
  ASSERT_EQ(other->getEntryId(), 1u);
  EXPECT_NE(again->getEntryId(), 1u);
  EXPECT_NE(again->getLevelNumber(), other->getLevelNumber());
  for (const auto& level : {other, again})
    EXPECT_EQ(database->getLevelTable()->getRecordIdByEntryId(level->getEntryId()),
              level->elementId());
}

TEST_F(Tables, NamesLeadToTheLivingRecordThatTookThemLast) {
  const auto first = addLevel("First"), second = addLevel("Second"), gone = addLevel("Gone");
  const auto named = [&](const char* name) {
    return database->getLevelTable()->getAt(OdString(name));
  };
  // An erased level gives up its name, so another can take it and is then the one found.
  gone->erase();
  first->setName("Gone");
  EXPECT_EQ(named("Gone"), first->elementId());
  // Unlike add(), setName() accepts a name in use, and the lookup then answers with the level that
  // took it last.
  first->setName("Second");
  EXPECT_EQ(named("Second"), first->elementId());

  const auto model = OdDgLevelTableRecord::createObject();
  model->setName("Copied");
  // copyFrom() brings the name along without setName(). Once it has replaced "Second" on the first
  // level, the lookup must fall back to the other living level of that name.
  first->copyFrom(model);
  EXPECT_EQ(named("Copied"), first->elementId());
  EXPECT_EQ(named("Second"), second->elementId());
}

TEST_F(Tables, ANameOfMasksComesBackUnderItsNewIndex) {
  const auto names = database->getLevelMaskIndexTable(kOdDgForWrite);
  const uint32_t before = names->addName("Pipes");
  // Unlike a level, a name that was erased doesn't regain its old index: the former one stays
  // without a name.
  names->getRecordIdByEntryId(before).openElement(kOdDgForWrite)->erase();
  const uint32_t after = names->addName("Pipes");
  OdString name;
  EXPECT_FALSE(names->getNameByIndex(before, name));
  EXPECT_TRUE(names->getNameByIndex(after, name));
  EXPECT_EQ(name, "Pipes");
}

// Elements of files have the nearest colour of the palette in the lowest byte of theirs.
TEST_F(Tables, ALevelKeepsAnExtendedColourWhateverItsLowestByte) {
  const uint32_t color = getColorIndexByRgb(database, OdCmColor::rgb(40, 2, 41));
  // A second extended colour is registered so that picking the wrong one would show.
  getColorIndexByRgb(database, OdCmColor::rgb(1, 200, 3));
  const auto level = addLevel("Rare");
  // The extended colour is told by the bits above the lowest byte, so setting 0xF0 there must not
  // matter: 256 would become 0x1F0 and still mean the same colour.
  level->setElementColorIndex(color | 0xF0);
  EXPECT_EQ(OdDgLevelTableRecordPtr(level->clone())->getElementColor(), OdCmColor::rgb(40, 2, 41));
}

TEST_F(Tables, PiecesThatAreReplacedLeaveTheDesign) {
  const auto owner = odNew<OdDgComplexProxyElement>();
  database->addNonModelElement(owner);
  storeDgnStoreData(*owner, {1, 2, 3}, 1, 2);
  const OdDgElementId former = owner->components()->ids()[0];
  storeDgnStoreData(*owner, {4}, 1, 2);
  // Dropping the old piece from its owner is not enough; the element itself has to be erased.
  EXPECT_TRUE(former.isErased());
}

TEST_F(Tables, LinesAnswerBeyondTheirEndsAndWithoutLength) {
  const auto line = OdDgLine2d::createObject();
  // The vector starts at ones, so the zero derivative of a line without length has to be written
  // by the call.
  OdGeVector3d v{1, 1, 1};
  EXPECT_EQ(line->getFirstDeriv(0, v), eOk);
  EXPECT_EQ(v, OdGeVector3d());
  line->setEndPoint({3, 4, 0});
  EXPECT_EQ(line->getFirstDeriv(9, v), eOk);
  // The derivative is the whole way from start to end, not a unit vector, and it stays the same
  // for a parameter past the end.
  EXPECT_EQ(v, OdGeVector3d(3, 4, 0));
  OdGePoint3d p;
  EXPECT_EQ(line->getPointAtParam(10, p), eOk);
  // Points may lie beyond the end: parameter 10 is twice the length of 5, so it gives (6, 8, 0).
  EXPECT_TRUE(p.isEqualTo({6, 8, 0}));
  double distance = 0;
  // The point is past the end, which the result reports, but the distance of 10 is filled in all
  // the same.
  EXPECT_EQ(line->getDistAtPoint(p, distance), eInvalidInput);
  EXPECT_DOUBLE_EQ(distance, 10);
}

}  // namespace
