// Models: their units, the lengths that follow a change of them, and sheets.
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/models/OdDgSheetModel.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"
#include "tests/support/newDesign.h"

namespace {

// Changes units, scale and contents of models and checks which numbers follow, in memory, after an
// undo and in written bytes. Coordinates are held in the working unit, so another unit multiplies
// the lengths while their values in UORs stay. model() opens the active model for writing at each
// call, so tests can ask it again once a transaction is taken back.
struct Models : NewDesign {
  OdDgModelPtr model() { return database->getActiveModelId().open<OdDgModel>(kOdDgForWrite); }
};

// Master metres, sub millimetres, 10000 UORs in a metre.
TEST_F(Models, ConvertBetweenAllTheirUnits) {
  const auto m = OdDgModel::createObject();
  // A factor is the quotient of two of these: from UORs to sub units it is 1000 / 10000 = 0.1.
  const double perMeter[] = {10000, 1, 1, 1, 1000};  // by OdDgModelUnitKind
  for (int from = kUors; from <= kSubUnits; ++from)
    for (int to = kUors; to <= kSubUnits; ++to)
      EXPECT_DOUBLE_EQ(m->getUnitConversionFactor(OdDgModelUnitKind(from), OdDgModelUnitKind(to)),
                       perMeter[to] / perMeter[from])
          << from << " to " << to;
}

TEST_F(Models, AChangeOfUnitsScalesLengthsAndNothingElse) {
  const OdDgModelPtr m = model();
  const auto line = OdDgLine3d::createObject();
  line->setEndPoint({3, 4, 5});
  m->addElement(line);
  m->setGlobalOrigin({1, 0, 0});
  m->setFrameOrigin({0, 2, 0});
  // Unlike the two origins, this vector does not follow the units; nor does the lens angle below.
  m->setRecordVectorD({7, 7, 7});
  const auto group =
      OdDgViewGroupTable(*database).getViewGroupOfModel(m->getEntryId()).open<OdDgViewGroup>();
  const auto view = group->components()->ids()[0].open<OdDgView>(kOdDgForWrite);
  view->setDelta({8, 6, 4});
  view->setFocalLength(2);
  view->setLensAngle(0.5);

  // Lengths grow by 1000 from metres to millimetres. In UORs nothing moves: 3 * 10000 before and
  // 3000 * 10 after are both 30000.
  m->setMasterUnit(initUnitDefinition(OdDgUnitCode::kMillimeters));
  EXPECT_TRUE(line->getEndPoint().isEqualTo({3000, 4000, 5000}, 1e-9));
  EXPECT_TRUE(m->getGlobalOrigin().isEqualTo({1000, 0, 0}, 1e-9));
  EXPECT_TRUE(m->getFrameOrigin().isEqualTo({0, 2000, 0}, 1e-9));
  EXPECT_EQ(m->getRecordVectorD(), OdGePoint3d(7, 7, 7));
  EXPECT_NEAR(view->getDelta().x, 8000, 1e-9);
  EXPECT_NEAR(view->getFocalLength(), 2000, 1e-9);
  EXPECT_EQ(view->getLensAngle(), 0.5);
  EXPECT_TRUE(m->convertPointWorkingUnitsToUORs(line->getEndPoint())
                  .isEqualTo({30000, 40000, 50000}, 1e-6));

  // The sub unit is not what they are measured in.
  m->setSubUnit(initUnitDefinition(OdDgUnitCode::kFeet));
  EXPECT_TRUE(line->getEndPoint().isEqualTo({3000, 4000, 5000}, 1e-9));
  // Now the sub unit counts: 3 m / 0.3048 is about 9.84 feet.
  m->setWorkingUnit(kSubUnits);
  EXPECT_NEAR(line->getEndPoint().x, 3 / 0.3048, 1e-9);
}

TEST_F(Models, ANewModelsStreamHasTheKnownValues) {
  const auto m = OdDgModel::createObject();
  std::vector<uint8_t> chunk = m->writeHeaderChunk();
  const OdByteReader in(chunk);
  const auto u32 = [&in](uint64_t at) { return in.slice(at, 4).u32(); };
  EXPECT_EQ(u32(0), 1u);
  EXPECT_EQ(u32(4096 + 12), 248u);  // the linkages lie behind 500 bytes
  for (uint64_t unit : {4164, 4172, 4176}) EXPECT_EQ(u32(unit), 0x11u) << unit;
  EXPECT_EQ(u32(4168), 1u);
  EXPECT_EQ(in.slice(4196, 8).f64(), 1000);
  EXPECT_EQ(in.slice(4324, 8).f64(), 10000);
  EXPECT_EQ(in.slice(4244, 8).u64(), uint64_t(INT64_MAX));  // no extents
  const auto again = OdDgModel::createObject();
  // Reading the header chunk must leave the name alone.
  again->setName("Index");
  // The time of the last change must come back although these eight bytes are cleared, so it
  // cannot depend on them.
  std::fill_n(chunk.begin() + 4096 + 28, 8, uint8_t(0));  // as real ones have it
  again->readHeaderChunk(chunk, nullptr);
  EXPECT_EQ(again->getName(), "Index");
  EXPECT_EQ(again->getLastModifiedTime(), m->getLastModifiedTime());
  EXPECT_EQ(again->getSubUnit().label, "mm");
}

struct Counter : OdDgModelSheetPE {
  int borders = 0, printAreas = 0;
  bool drawSheetBorder(const OdDgModel&, OdGiWorldDraw&, const OdGePoint3dArray&) override {
    // The count is at least 1 and so turns into true, which tells the sheet that its border is
    // dealt with. The false for the print area lets the sheet draw that itself.
    return ++borders;
  }
  bool drawPrintArea(const OdDgModel&, OdGiWorldDraw&, const OdGePoint3dArray&) override {
    ++printAreas;
    return false;
  }
};
struct Lines : OdGiGeometrySimplifier {
  std::vector<OdGePoint3dArray> all;
  void polylineOut(int count, const OdGePoint3d* points) override {
    OdGePoint3dArray line;
    for (int i = 0; i < count; ++i) line.append(points[i]);
    all.push_back(line);
  }
};

TEST_F(Models, ProgramsMayDrawTheFrameOfSheets) {
  const auto sheet = OdDgSheetModel::createObject();
  sheet->setName("Sheet");
  database->getModelTable()->add(sheet.get());
  EXPECT_EQ(database->getModelTable()->getLargestModelId(), sheet->getEntryId());
  sheet->setShowBorder(true);
  sheet->setShowPrintArea(true);
  sheet->setLeftMargin(0.01);
  // Each call has its own collector, so nothing of an earlier drawing is counted.
  const auto draw = [&] {
    Lines lines;
    OdGiContextForDgDatabase context(database);
    OdGiBaseVectorizer(lines, &context).draw(*sheet);
    return lines.all;
  };
  ASSERT_EQ(draw().size(), 2u);
  EXPECT_EQ(draw()[0].size(), 5);  // closed
  const auto counter = odNew<Counter>();
  // The extension belongs to the class and so concerns other sheets too, until delX() takes it
  // off. The checks in between are EXPECT, which go on after a failure and so let that line be
  // reached.
  OdDgSheetModel::rxClass()->addX(OdDgModelSheetPE::rxClass(), counter);
  EXPECT_EQ(draw().size(), 1u);
  EXPECT_EQ(counter->borders, 1);
  EXPECT_EQ(counter->printAreas, 1);
  OdDgSheetModel::rxClass()->delX(OdDgModelSheetPE::rxClass());
}

TEST_F(Models, AClipElementBoundsWhatAViewShows) {
  const OdDgModelPtr m = model();
  const auto line = OdDgLine3d::createObject(), clip = OdDgLine3d::createObject();
  line->setEndPoint({3, 4, 5});
  clip->setEndPoint({1, 1, 0});
  m->addElement(line);
  m->addElement(clip);
  const auto view = OdDgView::createObject();
  OdDgDepLinkageElementId linkage;
  // The root of a dependency with application value 2 is what the view takes as its clip element.
  linkage.setApplicationValue(2);
  linkage.appendRoot(clip->elementId().getHandle());
  view->addLinkage(&linkage);
  database->addNonModelElement(view);

  const auto highest = [&](OdDgElementId seenIn) {
    OdGeExtents3d extents;
    EXPECT_EQ(m->getGeomExtentsInPlane(seenIn, extents), eOk);
    return extents.max;
  };
  // A null id stands for no view, so nothing is cut off.
  EXPECT_EQ(highest({}), OdGePoint3d(3, 4, 5));
  EXPECT_EQ(highest(view->elementId()), OdGePoint3d(1, 1, 0));
  view->setUseClipVolumeFlag(false);
  EXPECT_EQ(highest(view->elementId()), OdGePoint3d(3, 4, 5));
  EXPECT_THROW(highest(line->elementId()), OdError);
}

TEST_F(Models, AChangeOfUnitsIsTakenBackWithAllLengths) {
  const auto line = OdDgLine3d::createObject();
  line->setEndPoint({3, 4, 5});
  model()->addElement(line);
  model()->setGlobalOrigin({1, 0, 0});
  const std::function<void()> changes[] = {
      [&] { model()->setMasterUnit(initUnitDefinition(OdDgUnitCode::kMillimeters)); },
      [&] { model()->setWorkingUnit(kSubUnits); },
      [&] { database->setWorkingUnitKindForAllModels(kUors); }, [&] { model()->scale(2); }};
  for (const auto& change : changes) {
    SCOPED_TRACE(&change - changes);
    database->startTransaction();
    change();
    // The doubling changes least, from 3 to 6, so 5 is a bound that suits the four changes.
    EXPECT_GT(line->getEndPoint().x, 5);
    database->abortTransaction();
    // Asserted, because the next change starts from what this one leaves.
    ASSERT_TRUE(line->getEndPoint().isEqualTo({3, 4, 5}, 1e-9));
    EXPECT_EQ(model()->getGlobalOrigin(), OdGePoint3d(1, 0, 0));
    EXPECT_EQ(model()->getUORsPerWorkingUnit(), 10000);
    EXPECT_EQ(database->getWorkingUnitKind(), kMasterUnits);
  }
}

// Loading and saving change the units of all models.
TEST_F(Models, AreNotEachSoughtInAllViews) {
  struct Counted : OdDgView {
    int opened = 0;
    OdResult openHookOwn(OdDgOpenMode) override { return ++opened, eOk; }
  };
  for (int i = 0; i < 100; ++i) database->getModelTable()->add(OdDgModel::createObject());
  const auto view = odNew<Counted>();
  database->addNonModelElement(view.get());
  database->setWorkingUnitKindForAllModels(kUors);
  // Far below the hundred models, so the view is not opened once for each. The 10000 below shows
  // that its length was multiplied a single time.
  EXPECT_LT(view->opened, 10);
  EXPECT_EQ(view->getFocalLength(), 10000);
}

TEST_F(Models, ImpossibleUnitsChangeNothing) {
  const OdDgModelPtr m = model();
  // With storage units as the working unit, a bad definition that got through would show in the
  // factor below.
  m->setWorkingUnit(kStorageUnits);
  for (const double v : {0.0, -1.0, HUGE_VAL}) {
    EXPECT_THROW(m->setStorageUnit({1, 2, v, 1, 100}), OdError) << v;
    EXPECT_THROW(m->setStorageUnit({1, 2, 1, 1, v}), OdError) << v;
    EXPECT_EQ(m->getWorkingUnit(), kStorageUnits);
    EXPECT_EQ(m->getUORsPerWorkingUnit(), 10000);
  }
  // 5 is past the last kind, kSubUnits, and gives the neutral factor 1.
  EXPECT_EQ(m->getUnitConversionFactor(OdDgModelUnitKind(5), kUors), 1);
  // System 9 is not taken over; 0 is kept in its place.
  m->setSubUnit({1, 9, 1, 1, "odd"});
  EXPECT_EQ(m->getSubUnit().system, 0);
}

TEST_F(Models, SheetsGrowWithTheirModel) {
  const auto sheet = OdDgSheetModel::createObject();
  database->getModelTable()->add(sheet.get());
  sheet->setLeftMargin(0.01);
  sheet->scale(2);
  EXPECT_DOUBLE_EQ(sheet->getSheetWidth(), 2 * 0.297);
  EXPECT_DOUBLE_EQ(sheet->getLeftMargin(), 0.02);
}

TEST_F(Models, AnElementThatWasTakenInLeavesAgainOnUndo) {
  const auto line = OdDgLine3d::createObject();
  // The line is in the design before the transaction starts, so what is undone is its joining the
  // model and not its creation.
  database->addElement(line);
  database->startTransaction();
  model()->addElement(line);
  database->abortTransaction();
  EXPECT_TRUE(model()->graphicElements().empty());
}

TEST_F(Models, UnitsAreReadWhateverSizeTheRecordTells) {
  model()->setMasterUnit(initUnitDefinition(OdDgUnitCode::kMillimeters));
  const std::vector<uint8_t> whole = model()->writeHeaderChunk();
  // Both fields lie in the record that starts at 4096: its size in words and the place of its
  // attributes.
  constexpr uint64_t kWords = 4096 + 8, kAttributeOffset = 4096 + 12;
  for (const auto& [at, value] :
       {std::pair(kWords, 0xFFFFFFFFu), {kWords, 20u}, {kAttributeOffset, 30u}}) {
    OdByteWriter damaged;
    damaged.bytes = whole;
    damaged.patch(at, value);
    const auto read = OdDgModel::createObject();
    // The reading fails, but the units have been taken by then: the 1000 stands for the chunk's
    // millimetres, while a new model measures in metres.
    EXPECT_THROW(read->readHeaderChunk(damaged.bytes, nullptr), OdError);
    EXPECT_EQ(read->getMasterUnit().numerator, 1000) << at << " " << value;
  }
}

TEST_F(Models, TheIndexGoesOnBehindExtraDataThatIsNotThere) {
  database->getModelTable()->add(OdDgSheetModel::createObject().get());
  std::vector<uint8_t> index = database->getModelTable()->writeIndex();
  // This claims twelve bytes of extra data that do not follow. Skipping them would swallow the
  // start of the second entry, so the claim has to be ignored.
  index[16 + 24] = 12;  // the size of the first model's
  std::vector<OdDgModelPtr> models;
  database->getModelTable()->readIndex(OdByteReader(index), models);
  ASSERT_EQ(models.size(), 2u);
  EXPECT_TRUE(models[0]->indexData.extra.empty());
  EXPECT_EQ(models[1]->isA(), OdDgSheetModel::rxClass());
}

TEST_F(Models, NumbersAreNeverGivenTwice) {
  const auto high = OdDgModel::createObject();
  // Counting on from here would give UINT32_MAX and then wrap to 0, so the next numbers are
  // expected from the free ones at the low end.
  high->setEntryId(UINT32_MAX - 1);
  database->getModelTable()->addLoaded(high);
  for (uint32_t expected : {1u, 2u}) {
    const auto added = OdDgModel::createObject();
    database->getModelTable()->add(added);
    EXPECT_EQ(added->getEntryId(), expected);
  }
}

}  // namespace
