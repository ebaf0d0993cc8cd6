/*
 * Checks what graphics elements share: owners, levels, fills, thickness, colours, linkages, and
 * their place in a graphics system. Most cases use a new design whose active model is held open
 * for write, and look at the same element before and after it enters that model. Refusals are
 * compared as status codes, which statusOf takes from the exception. Several cases depend on when
 * write access ends, because reactors are told at that point. The last two cover gradient keys and
 * boundary loops, which need no database.
 */
#include <gtest/gtest.h>

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/elements/OdDgBoundaryLoopSet.h"
#include "dgn/source/elements/OdDgGraphicsElementPE.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/elements/linkages/OdDgDimensionLinkage.h"
#include "dgn/source/elements/linkages/OdDgFillLinkage.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/newDesign.h"

namespace {

struct GraphicsElements : NewDesign {
  // The database comes from the base class and is therefore ready when this initializer runs.
  OdDgModelPtr model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  OdDgLevelTableRecordPtr addLevel(const char* name) {
    const auto level = OdDgLevelTableRecord::createObject();
    level->setName(name);
    database->getLevelTable(kOdDgForWrite)->add(level);
    return level;
  }
};

// Turns an OdError into its code so that a test can compare it. Other exceptions pass through and
// fail the test.
template <class Action>
OdResult statusOf(Action action) {
  try {
    action();
  } catch (const OdError& e) {
    return e.code();
  }
  return eOk;
}

TEST_F(GraphicsElements, ErasedOutsideOfTransactionsTheyAreGoneForGood) {
  const auto line = OdDgLine3d::createObject();
  const OdDgElementId id = model->addElement(line);
  database->startTransaction();
  line->erase();
  database->abortTransaction();
  // The undone erasure gives back the same object, not a copy of it.
  EXPECT_EQ(id.openElement(kOdDgForWrite).get(), line.get());

  line->erase();
  EXPECT_TRUE(id.isErased());
  // Even asking for erased elements finds nothing, since no transaction could bring this one back.
  EXPECT_FALSE(id.openElement(kOdDgForRead, true));
  EXPECT_TRUE(line->elementId().isNull());
  // The object has left the database altogether, so it has no id and isn't marked as erased
  // either.
  EXPECT_FALSE(line->isErased());
}

TEST_F(GraphicsElements, ChangeTheirOwnerOnlyWhenOpenForWriteAndLookTheSame) {
  const OdDgElementId id = database->addElement(OdDgLine3d::createObject());
  EXPECT_EQ(statusOf([&] { id.openElement()->setOwnerId(model->elementId()); }), eNotOpenForWrite);
  const OdDgElementPtr line = id.openElement(kOdDgForWrite);
  line->setOwnerId(model->elementId());
  // A new owner alone doesn't count as a change of what is drawn.
  EXPECT_FALSE(line->isGraphicsChanged());
}

TEST_F(GraphicsElements, ACellWithTheComponentOfAnotherIsRefusedWhole) {
  const auto own = OdDgLine3d::createObject(), foreign = OdDgLine3d::createObject();
  model->addElement(foreign);
  const auto inner = OdDgCellHeader3d::createObject(), cell = OdDgCellHeader3d::createObject();
  // This line already belongs to the model. The conflict sits two levels deep and is reported when
  // the outer cell is added.
  inner->add(foreign);
  cell->addChildElement(own);
  cell->add(inner);
  EXPECT_EQ(statusOf([&] { model->addElement(cell); }), eInvalidOwnerObject);
  // The cell's own line comes before the foreign one in the tree, yet it must not be left in the
  // database when the whole is refused.
  EXPECT_FALSE(cell->isDatabaseResident() || own->isDatabaseResident());
  EXPECT_EQ(foreign->ownerId(), model->elementId());
}

TEST_F(GraphicsElements, ALevelIsInUseUntilItsLastUserLeavesUnlessAFileUsesIt) {
  const OdDgLevelTableRecordPtr fresh = addLevel("fresh"), loaded = addLevel("loaded");
  loaded->setIsUsedFlag(true);
  OdByteWriter record;
  loaded->writeToFiler(record, OdDgFiler::kFile);
  // Reading the flag back from a file record makes it count as set by the file. Such a level stays
  // in use when both lines leave it, unlike "fresh", whose flag goes with its last line.
  loaded->readFromFiler(OdByteReader(record.bytes), OdDgFiler::kFile, database);
  const auto a = OdDgLine3d::createObject(), b = OdDgLine3d::createObject();
  for (const auto& line : {a, b}) {
    model->addElement(line);
    line->setLevelId(fresh->elementId());
  }
  a->setLevelId(loaded->elementId());
  // One line has moved on, but b still uses the level.
  EXPECT_TRUE(fresh->getIsUsedFlag());
  b->setLevelId(loaded->elementId());
  EXPECT_FALSE(fresh->getIsUsedFlag());
  for (const auto& line : {a, b}) line->setLevelId(fresh->elementId());
  EXPECT_TRUE(loaded->getIsUsedFlag());
}

TEST_F(GraphicsElements, EveryCellTakesAFillAndOfSeveralTheFirstTellsTheKind) {
  const auto cell = OdDgCellHeader2d::createObject();
  cell->setFillColorLinkage(3);
  EXPECT_EQ(cell->getClosedFillColorIndex(), 3u);
  OdDgGradientFillLinkage gradient;
  cell->addLinkage(&gradient);
  // The gradient was added after the plain colour, so the first linkage decides.
  EXPECT_EQ(cell->getFillType(), cell->kColorFill);
  cell->setFillColorLinkage(3, false);
  // The call with false takes away the gradient as well, not just the colour.
  EXPECT_FALSE(cell->hasFill());
}

TEST_F(GraphicsElements, ComponentsKeepWhatIsMeantForTheirOwnerAlone) {
  const auto cell = OdDgCellHeader3d::createObject();
  const auto line = OdDgLine3d::createObject();
  line->setLevelEntryId(70);
  cell->add(line);
  // With false the transparency stays with the cell and isn't passed to the line.
  cell->setTransparency(0.5, false);
  cell->applyDatabaseDefaults(database);
  EXPECT_EQ(line->getTransparency(), 0);
  EXPECT_EQ(line->getLevelEntryId(), 70u);
  // The defaults reach the component as well: it now knows the database but keeps its level 70.
  EXPECT_EQ(line->database(), database.get());
}

TEST_F(GraphicsElements, FlatOnesKeepTheirThicknessAndListsOfVerticesTellTheirForm) {
  for (const bool is3d : {false, true}) {
    const auto shape = odNewInForm<OdDgShape>(is3d);
    shape->setVertices({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0, 0}});
    shape->setThickness(5);
    shape->transformBy(OdGeMatrix3d::scaling(OdGeScale3d(2)));
    // Scaling by 2 turns a thickness of 5 into 10 in the 3D form, while the flat form keeps 5.
    EXPECT_DOUBLE_EQ(shape->getThickness(), is3d ? 10 : 5);
    // This bit is set in the flat form and clear in the 3D form, so the vertex list itself tells
    // which one it is.
    EXPECT_EQ(shape->header().display.properties & 0x0200, is3d ? 0 : 0x0200);
  }
}

TEST_F(GraphicsElements, ClonesKnowThatTheyAre) {
  const auto line = OdDgLine3d::createObject();
  const OdDgElementId id = model->addElement(line);
  const auto mapping = OdDgIdMapping::createObject();
  database->cloneElementsToOwnerId({id}, model->elementId(), *mapping);
  EXPECT_TRUE(mapping->findCopy(id).openElement()->isCloneResult());
  EXPECT_FALSE(line->isCloneResult());
}

TEST_F(GraphicsElements, ThePointsOfDimensionsNameTheirStyleAndColour) {
  // Adds a different amount to each kind of reference, so the result shows how each word was
  // visited.
  struct Shift : OdDgReferenceVisitor {
    void element(uint64_t&) override {}
    void model(uint32_t&) override {}
    void color(uint32_t& index) override { index += 1; }
    void record(int, uint32_t& entryId) override { entryId += 10; }
  } shift;
  const auto line = OdDgLine3d::createObject();
  OdDgDimensionPointLinkage point;
  line->addLinkage(&point);
  line->collectLinkageReferences(shift);
  const auto changed = line->findLinkage<OdDgDimensionPointLinkage>();
  // The words start at 0: word 1 was visited as a table record (+10), word 3 as a colour (+1), and
  // word 2 not at all.
  EXPECT_EQ(changed->getWord(1), 10u);
  EXPECT_EQ(changed->getWord(2), 0u);
  EXPECT_EQ(changed->getWord(3), 1u);
}

TEST_F(GraphicsElements, ComeBackFromAFileWithTheirRangeAndAsAnnotationCells) {
  const auto line = OdDgLine3d::createObject();
  line->setEndPoint({1, 2, 0});
  const auto cell = OdDgAnnotationCellHeader3d::createObject();
  cell->add(line);
  const uint64_t handle = model->addElement(cell).getHandle();
  // The design is written and read again, so the class has to be recognised from the record and
  // not from the object in memory.
  const OdDgDatabasePtr again = throughFile();
  const OdDgElementPtr read = again->getElementId(handle).openElement();
  EXPECT_EQ(read->isA(), OdDgAnnotationCellHeader3d::rxClass());
  OdGeExtents3d range;
  const auto extension = OdDgGraphicsElementPE::cast(read);
  ASSERT_EQ(extension->getRange(read, range), eOk);
  // The range is in the units of the file, here 10000 to one unit of the model, so the end point
  // (1, 2, 0) gives 10000 and 20000.
  EXPECT_EQ(range.max, OdGePoint3d(10000, 20000, 0));
  EXPECT_EQ(extension->getRange(model, range), eInvalidExtents);
}

TEST_F(GraphicsElements, GraphicsModelsHearOfThoseWhoTakeTheirPlace) {
  struct Node : OdGsNode {
    struct Model : OdGsModel {
      std::vector<const OdGiDrawable*> added, erased;
      void onAdded(const OdGiDrawable& e, OdGiId) override { added.push_back(&e); }
      void onErased(const OdGiDrawable& e, OdGiId) override { erased.push_back(&e); }
    };
    // Mutable because the const method model() has to return it for writing.
    mutable OdStaticRxObject<Model> heard;
    OdGsModel& model() const override { return heard; }
    void drawableGoes() override {}
  } one, other;
  using Drawables = std::vector<const OdGiDrawable*>;
  const auto former = OdDgLine3d::createObject(), a = OdDgLine3d::createObject(),
             b = OdDgLine3d::createObject();
  model->addElement(former);
  model->addElement(b);
  former->setGsNode(&one);
  b->setGsNode(&other);
  former->handOverTo(a);
  // The node goes over to the successor, which is reported as added in place of the former line.
  EXPECT_EQ(a->getGsNode(), &one);
  a->swapIdWith(b->elementId());
  // First a comes for the former line, then b comes for a through the exchange of ids.
  EXPECT_EQ(one.heard.added, (Drawables{a, b}));
  EXPECT_EQ(one.heard.erased, Drawables{a});
  EXPECT_EQ(other.heard.added, Drawables{a});
  // After the exchange neither element keeps a node, as each now stands where the other was shown.
  EXPECT_FALSE(a->getGsNode() || b->getGsNode());
}

TEST(LinkageHeaders, AreNeverSmallerThanEightBytes) {
  // The upper half is the given id. The low byte counts the 16-bit words after the first, so 3
  // means four words or 8 bytes, although no data was asked for.
  EXPECT_EQ(OdDgAttributeLinkageHeader(0x56D0, 0).getRawWord(), 0x56D01003u);
}

TEST_F(GraphicsElements, ReactorsHearOfAPatternThatGrowsWithItsElement) {
  struct Listener : OdDgElementReactor {
    int heard = 0;
    void linkagesModified(OdDgElement*) override { ++heard; }
  };
  const auto shape = OdDgShape2d::createObject();
  shape->addLinkage(OdDgLinearPatternLinkage::createObject().get());
  model->addElement(shape);
  // Closes the addition before the listener is attached, so it is not counted.
  shape->downgradeToRead();
  const auto listener = odNew<Listener>();
  shape->addReactor(listener);
  shape->reopenForWrite();
  shape->transformBy(OdGeMatrix3d::scaling(OdGeScale3d(2)));
  shape->downgradeToRead();
  // The spacing grows with the scale of 2, and the listener hears of it once, when the element
  // closes.
  EXPECT_EQ(shape->findLinkage<OdDgPatternLinkage>()->getSpace1(), 2);
  EXPECT_EQ(listener->heard, 1);
}

TEST_F(GraphicsElements, TakeEveryKindOfColourAsAnIndex) {
  const auto line = OdDgLine3d::createObject();
  const OdCmColor odd = OdCmColor::rgb(12, 34, 56);
  // A colour outside the table needs a database to be stored in, and the line has none yet.
  EXPECT_EQ(statusOf([&] { line->setColorFromColorObject(odd); }), eOwnerNotSet);
  model->addElement(line);
  const std::pair<OdCmColor, uint32_t> cases[] = {{OdCmColor(OdCmColor::kByLayer), kDgByLevel},
                                                  {OdCmColor(OdCmColor::kByBlock), kDgByCell},
                                                  {OdCmColor::rgb(255, 0, 0), 3},
                                                  {odd, 0x100}};
  for (const auto& [color, index] : cases) {
    line->setColorFromColorObject(color);
    EXPECT_EQ(line->getColorIndex(), index);
  }
  // The last case was the odd colour, so this shows that its index leads back to the exact value.
  EXPECT_EQ(line->getColor(), odd);
}

TEST_F(GraphicsElements, ATransformedCopyLeavesTheOriginalWhereItIs) {
  const auto line = OdDgLine3d::createObject();
  line->setEndPoint({1, 2, 3});
  model->addElement(line);
  OdDgElementPtr copy;
  ASSERT_EQ(line->getTransformedCopy(OdGeMatrix3d::translation({10, 0, 0}), copy), eOk);
  EXPECT_EQ(OdDgLine3d::cast(copy)->getEndPoint(), OdGePoint3d(11, 2, 3));
  // The copy isn't added anywhere; that is left to the caller.
  EXPECT_TRUE(copy->elementId().isNull());
  EXPECT_EQ(line->getEndPoint(), OdGePoint3d(1, 2, 3));
}

// As damaged records may be.
TEST_F(GraphicsElements, WithoutSymbologyNothingCanBeSet) {
  const auto line = OdDgLine2d::createObject();
  line->editHeader().set(CDGDispHeader::kHasDisplay, false);
  // Reads the line from its own record after the display flag was cleared, which leaves an element
  // without symbology.
  line->readFromFiler(OdByteReader(recordOf(*line)), OdDgFiler::kCopy, nullptr);
  line->set3dElement(false);
  line->setInvisible(true);
  line->setIsHole(true);
  line->setElementClass(line->kConstruction);
  line->setDisplayPriority(5);
  // The setters above change nothing and raise no error, and the getters give defaults; even a 2D
  // line then counts as 3D. Setting a colour index, by contrast, throws.
  EXPECT_TRUE(line->is3dElement());
  EXPECT_FALSE(line->getInvisible() || line->getIsHole());
  EXPECT_EQ(line->getElementClass(), line->kPrimary);
  EXPECT_EQ(line->getDisplayPriority(), 0);
  EXPECT_EQ(statusOf([&] { line->setColorIndex(3); }), eInvalidInput);
}

TEST(GradientFills, KeepTheirKeysInOrderBetweenTwoEnds) {
  OdDgGradientFill fill;
  const auto add = [&](double position) {
    OdDgGradientFill::Key key;
    key.position = position;
    return fill.addKey(key);
  };
  EXPECT_TRUE(add(0.75) && add(0.25) && add(0.5));
  EXPECT_FALSE(add(-0.1) || add(1.1));
  // Ends at 0 and 1 exist from the start, so the five keys are 0, 0.25, 0.5, 0.75 and 1. Indexes 0
  // and 4 are the ends and can't be removed; index 2 is 0.5.
  EXPECT_FALSE(fill.removeKey(0) || fill.removeKey(4));
  EXPECT_TRUE(fill.removeKey(2));
  std::vector<double> positions;
  for (const auto& key : fill.keys()) positions.push_back(key.position);
  EXPECT_EQ(positions, (std::vector<double>{0, 0.25, 0.75, 1}));
}

TEST(BoundaryLoops, OnlyLongSidesAreCutInThree) {
  OdDgBoundaryLoopSet set;
  set.addLoop().points = {{0, 0, 0}, {30, 0, 0}, {30, 1, 0}};
  set.densifyFirstLoop();
  // The side of length 30 gets points at 10 and 20, and the side of length 1 stays whole. The way
  // back from the last point to the first is not cut, though it is long.
  EXPECT_EQ(set.loops[0].points,
            (OdGePoint3dArray{{0, 0, 0}, {10, 0, 0}, {20, 0, 0}, {30, 0, 0}, {30, 1, 0}}));
}

}  // namespace
