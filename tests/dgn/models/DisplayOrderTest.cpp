/*
 * Checks in which order a model asks for its elements when it is drawn. The fixture builds a small
 * model, changes priorities, levels, planes, references or flags, and compares the ids that
 * order() records with a list written out by hand. Calls of order() before and after a change show
 * that the order is worked out anew. Two tests look at the arrays behind the drawing instead, one
 * of them for sample designs, where it counts that nothing is lost or doubled.
 */
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OrderedReferences.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/db/plotstyles/OdDgPsPlotStyle.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/lights/OdDgLight.h"
#include "dgn/source/models/OdDgDisplayArray.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/raster/OdDgRasterAttachmentHeader.h"
#include "dgn/source/raster/OdDgRasterFrame.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/text/OdDgText.h"
#include "kit/runtime/OdEdCommand.h"
#include "tests/dgn/models/Models.h"
#include "tests/support/samples.h"

#include <set>

namespace {

struct DisplayOrder : FlatModel {
  // The priority serves as the name too, so levels of different priorities get different names.
  // The result is the entry id, which is what elements take as their level.
  uint32_t addLevel(int priority) {
    const auto level = OdDgLevelTableRecord::createObject();
    level->setName(OdString::number(priority));
    level->setDisplayPriority(priority);
    database->getLevelTable(kOdDgForWrite)->add(level);
    return level->getEntryId();
  }
  // The frame is linked only after the raster has joined the model and has an id, because a frame
  // can also tell the id of its raster.
  OdDgElementId addRaster(int plane, int priority, OdDgElementId frame = {}) {
    const auto raster = make<OdDgRasterAttachmentHeader>(priority);
    raster->setRenderPlane(plane);
    model->addElement(raster);
    if (!frame.isNull()) raster->setRasterFrameId(frame);
    return raster->elementId();
  }
  // A null id in the list stands for the model's own elements: attachments before it lie below
  // them, those after it above.
  void setReferenceOrder(const Ids& ids) {
    const auto element = OdDgReferenceOrder::createObject();
    for (OdDgElementId id : ids) element->insertAttachmentAt(id.getHandle());
    model->addElement(element);
  }
};

TEST_F(DisplayOrder, FollowsPrioritiesInFlatModelsAlone) {
  // Text comes after other elements of equal priority, so it goes last among the three of priority
  // 5 although it is first in the file. In 3D the priorities no longer count and the order of the
  // file is left.
  const OdDgElementId text = add<OdDgText2d>(5), a = add(5), low = add(-3), b = add(5);
  EXPECT_EQ(order(), (Ids{low, a, b, text}));
  model->set3dFlag(true);
  EXPECT_EQ(order(), (Ids{text, a, low, b}));
}

TEST_F(DisplayOrder, IsFoundAnewAfterChanges) {
  const OdDgElementId a = add(2), b = add(1);
  EXPECT_EQ(order(), (Ids{b, a}));
  const OdDgElementId c = add(0);
  EXPECT_EQ(order(), (Ids{c, b, a}));
  // The pointer is a temporary, so the element is closed again before the next drawing.
  c.open<OdDgLine>(kOdDgForWrite)->setDisplayPriority(3);
  EXPECT_EQ(order(), (Ids{b, a, c}));

  database->startTransaction();
  b.openElement(kOdDgForWrite)->erase();
  const OdDgElementId d = add(-1);
  // With b erased, the priorities are -1 for d, 2 for a and 3 for c. Aborting has to bring b back
  // and take d out of the order as well.
  EXPECT_EQ(order(), (Ids{d, a, c}));
  database->abortTransaction();
  EXPECT_EQ(order(), (Ids{b, a, c}));
}

TEST_F(DisplayOrder, CellsComeApartWhereTheirComponentsDifferAndLevelsCountLessInThem) {
  const uint32_t level = addLevel(2);
  const auto line = make(7), part = make(7), other = make(1);
  // The components of mixed differ, so they are listed one by one; those of alike agree, so the
  // cell stays whole. An invisible cell stays whole in spite of its differing components.
  const auto mixed = make<OdDgCellHeader2d>(), alike = make<OdDgCellHeader2d>(),
             hidden = make<OdDgCellHeader2d>();
  mixed->add(part);
  mixed->add(other);
  for (int priority : {4, 4}) alike->add(make(priority));
  for (int priority : {9, 8}) hidden->add(make(priority));
  hidden->setInvisible(true);
  for (const OdDgElementPtr& e : std::vector<OdDgElementPtr>{line, mixed, alike, hidden})
    model->addElement(e);
  line->setLevelEntryId(level);
  part->setLevelEntryId(level);

  std::vector<std::pair<OdDgElementId, int>> items;
  // Binding to a member of the returned temporary keeps the whole result alive for the loop.
  for (const OdDgDisplayArrayItem& item : buildDisplayArray(*model).items)
    items.emplace_back(item.id, item.priority);
  // A level's priority counts a thousandfold for an element of the model, 2 * 1000 + 7 = 2007, but
  // a hundredfold for a component, 2 * 100 + 7 = 207. The hidden cell goes by 9, the priority of
  // its first component.
  EXPECT_EQ(items, (decltype(items){{other->elementId(), 1},
                                    {alike->elementId(), 4},
                                    {hidden->elementId(), 9},
                                    {part->elementId(), 207},
                                    {line->elementId(), 2007}}));
}

TEST_F(DisplayOrder, ImagesLieInTheirPlanesAndAreDrawnByTheirFrames) {
  const OdDgElementId topFrame = add<OdDgRasterFrame>(), line = add(),
                      middleFrame = add<OdDgRasterFrame>();
  addRaster(3, 0, topFrame);
  const OdDgElementId upper = addRaster(1, 2), lower = addRaster(1, 1),
                      middle = addRaster(2, 0, middleFrame);
  // The top frame is first in the file but comes last, since its image is in plane 3. Plane 1 lies
  // below the line, sorted by priority. Images with a frame are not asked for here, only their
  // frames.
  EXPECT_EQ(order(), (Ids{lower, upper, line, middleFrame, topFrame}));
  const OdDgElementId low = add(-1);
  // Once low has joined, the middle image is asked for itself too, between low and the line, while
  // its frame keeps its place.
  EXPECT_EQ(order(), (Ids{lower, upper, low, middle, line, middleFrame, topFrame}));
  add<OdDgRasterFrame>();  // without an image
  model->set3dFlag(true);
  // Planes 1 and 3 keep their places in 3D. What lies between them is in the order of the file, so
  // low follows the middle frame.
  EXPECT_EQ(order(), (Ids{lower, upper, line, middleFrame, low, topFrame}));
}

TEST_F(DisplayOrder, ReferencesLieAsTheirOrderSays) {
  const OdDgElementId line = add();
  const OdDgElementId a = add<OdDgReferenceAttachmentHeader>(),
                      b = add<OdDgReferenceAttachmentHeader>(),
                      c = add<OdDgReferenceAttachmentHeader>();
  EXPECT_EQ(order(), (Ids{line, a, b, c}));
  setReferenceOrder({b, {}, a});
  // An attachment that the order does not name, here c, follows those that it does.
  EXPECT_EQ(order(), (Ids{b, line, a, c}));
  const OdDgElementId high = add(1), low = add(-1);
  // References above the model's own elements still lie below those of a priority over 0, so high
  // passes a and c.
  EXPECT_EQ(order(), (Ids{b, low, line, a, c, high}));
  for (const auto& [id, priority] : {std::pair(a, -5), std::pair(c, -7)}) {
    const auto attachment = id.open<OdDgReferenceAttachmentHeader>(kOdDgForWrite);
    // With this flag set, the attachment key acts as the priority and overrules the stored order:
    // c with -7 and a with -5 now come even before b.
    attachment->setDisplayFlag(true);
    attachment->setAttachmentKey(priority);
  }
  EXPECT_EQ(order(), (Ids{c, a, b, low, line, high}));
}

TEST_F(DisplayOrder, LabelsLieOnTheAreasThatTheirModelRefersTo) {
  const OdDgElementId line = add(), text = add<OdDgText2d>(),
                      areas = add<OdDgReferenceAttachmentHeader>();
  EXPECT_EQ(order(), (Ids{line, areas, text}));
  const OdDgElementId last = add();  // no longer in the order of the file
  EXPECT_EQ(order(), (Ids{line, last, areas, text}));
}

TEST_F(DisplayOrder, PartsOfACellLieBelowAndAboveReferences) {
  const auto cell = make<OdDgCellHeader2d>();
  const auto low = make(), high = make(1);
  cell->add(low);
  cell->add(high);
  model->addElement(cell);
  const OdDgElementId areas = add<OdDgReferenceAttachmentHeader>();
  // The reference goes between priorities 0 and 1, so the cell cannot be drawn in one piece and
  // its components are asked for instead.
  EXPECT_EQ(order(), (Ids{low->elementId(), areas, high->elementId()}));
}

TEST_F(DisplayOrder, APenTableMayGivePriorities) {
  const OdDgElementId red = add(), plain = add();
  red.open<OdDgLine>(kOdDgForWrite)->setColorIndex(3);
  OdGiContextForDgDatabaseToPlotStyleSupport context(database);
  context.setPlotStyleTable(odNew<OdDgPsPlotStyle>());
  OdDgPsPlotStyleSection section;
  section.criteria.inactive = false;
  section.criteria.colors = {3};
  // Only elements of colour 3 meet the criteria, so red gets 9 and passes plain, which stays at 0.
  section.entry.displayPriority = 9;
  context.getPlotStyleTable()->appendSection(section);
  context.setPlotGeneration(true);
  EXPECT_EQ(order(&context), (Ids{plain, red}));
  // This call makes a context of its own without a table, which shows that the pen's priority was
  // not left behind in the model.
  EXPECT_EQ(order(), (Ids{red, plain}));
}

TEST_F(DisplayOrder, AnElementThatFailsCostsItselfAndCancellingEndsAll) {
  const OdDgElementId a = add(), bad = add(), b = add();
  // The parameter is generic because throw goes by the static type; a common base type would lose
  // the difference between an error and a cancel.
  const auto failWith = [&](auto error) {
    return order(nullptr, [&](const OdDgElement& e) {
      if (e.elementId() == bad) throw error;
    });
  };
  EXPECT_EQ(failWith(OdError(eInvalidInput)), (Ids{a, b}));
  EXPECT_EQ(failWith(OdEdCancel()), Ids{a});
}

TEST_F(DisplayOrder, TheSunComesFirstWhileItShines) {
  const OdDgElementId line = add();
  const auto header = database->openDesignFileHeader(kOdDgForWrite);
  header->setSolarLightFlag(true);
  EXPECT_EQ(order(), (Ids{database->getDistantLight()->elementId(), line}));
  // A direction with a negative z takes the light out again, although its flag is still set.
  header->setSolarDirection({1, 0, -0.1});
  EXPECT_EQ(order(), Ids{line});
}

TEST_F(DisplayOrder, ASingleElementMayBeAllThatIsDrawnAndMeasured) {
  const OdDgElementId near = add(), far = add();
  near.open<OdDgLine>(kOdDgForWrite)->setEndPoint({1, 1, 0});
  far.open<OdDgLine>(kOdDgForWrite)->setEndPoint({9, 9, 0});
  model->setSingleElementMode(true);
  // The mode alone hides nothing; it needs the id of an element to take effect.
  EXPECT_EQ(order(), (Ids{near, far}));
  model->setSingleElementId(near);
  EXPECT_EQ(order(), Ids{near});
  OdGeExtents3d box;
  model->getGeomExtents(box);
  // The extents follow the same choice: 1 is the end of near, while far would give 9.
  EXPECT_EQ(box.max.x, 1);
}

TEST_F(DisplayOrder, TheFrameOfASheetIsForTheScreenAndGoesByTheType) {
  OdGiContextForDgDatabase context(database);
  EXPECT_TRUE(order(&context).empty());
  model->setType(OdDgModel::kSheetModel);
  const uint64_t nextHandle = database->getNextHandle();
  EXPECT_EQ(order(&context).size(), 1u);
  // The frame is made for the drawing alone. Had it been added to the database, it would have used
  // up a handle.
  EXPECT_EQ(database->getNextHandle(), nextHandle);
  EXPECT_TRUE(order(nullptr).empty());
  {
    const auto reference = make<OdDgReferenceAttachmentHeader>();
    // While this object lives, the context counts as being inside a reference, where the frame is
    // left out. The braces end that state before the plotting check.
    const OdGiContextForDgDatabase::Reference through(context, *reference, database, {});
    EXPECT_TRUE(order(&context).empty());
  }
  context.setPlotGeneration(true);
  EXPECT_TRUE(order(&context).empty());
}

// Each element is asked for once: itself, or a cell by each of its components.
TEST_F(DisplayOrder, LosesNothingOfRealDesigns) {
  for (const char* name :
       {"dgn/schematic.dgn", "dgn/tags.dgn", "dgn/rasters.dgn", "dgn/detail/sheet.dgn"}) {
    REQUIRE_SAMPLE(path, name);
    const auto design = OdDgDatabase::createObject();
    design->readFile(path);
    design->getModelTable()->forEach(kOdDgForRead, [&](OdDgModel& real) {
      // A multiset keeps repeated ids, so an element asked for twice fails the comparison with 1
      // just as a missing one does.
      std::multiset<OdGiId> asked;
      const OdDgModelDisplay display = buildDisplayArray(real);
      for (const auto* items : {&display.below, &display.items, &display.above})
        for (const OdDgDisplayArrayItem& item : *items) asked.insert(item.id);
      const OdDgOrderedReferences references = orderReferences(real);
      for (const auto* side : {&references.before, &references.among, &references.after})
        for (const OdDgOrderedReference& reference : *side) asked.insert(reference.id);
      // The check calls itself for nested cells, which needs a named std::function captured by
      // reference.
      const std::function<void(const OdDgGraphicsElement&)> check =
          [&](const OdDgGraphicsElement& e) {
            // A cell that was not asked for itself must have come apart, so its components are
            // checked in its place, down to any depth.
            if (!asked.count(e.elementId()) && e.getElementType() == OdDgType::kCell)
              e.components()->forEachOf<OdDgGraphicsElement>(kOdDgForRead, check);
            else
              EXPECT_EQ(asked.count(e.elementId()), 1u) << name << ' ' << e.elementId().getHandle();
          };
      real.forEachElement(kOdDgForRead, [&](OdDgElement& e) {
        if (const auto graphics = OdDgGraphicsElement::cast(&e)) check(*graphics);
      });
    });
  }
}

}  // namespace
