// Elements that are copied within a design and into another one.
#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <ctime>

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/curves/OdDgComplexCurve.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdDgNonModelElementCollection.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/itemtypes/OdDgElementTemplate.h"
#include "dgn/source/linestyles/OdDgLineStyleTable.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/tables/OdDgACS.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgn/source/text/OdDgText.h"
#include "dgn/source/xattributes/OdDgTemplateXAttribute.h"
#include "tests/support/dgn.h"

namespace {

// Clones elements, table records, views and models from one design into another or within one, and
// checks that what a copy refers to is the matching thing in its own design. A test fills the
// source, calls cloneElementsToOwnerId or cloneElementsToOwner, and reaches the copies through the
// id mapping. The clone calls both fill and consult that mapping, so a second call with the same
// one knows what the first has copied, and a test that wants an independent copy takes a new
// mapping. Several tests add records to the target first, so that a number carried over unchanged
// would lead to the wrong record.
constexpr uint16_t kMine = 20123;

// Two designs that have other levels, styles and colours under the same numbers.
struct Cloning : testing::Test {
  // Members are constructed in the order of their declaration, so the module is there before
  // design() makes the two databases and is destroyed after them.
  DgnModule module;
  QTemporaryDir folder;
  // Both come from the same setup and start out alike, so tests must add something to one of them
  // before the numbers of their records differ.
  OdDgDatabasePtr source = design(), target = design();
  OdDgIdMappingPtr mapping = OdDgIdMapping::createObject();

  static OdDgDatabasePtr design() {
    const OdDgDatabasePtr database = OdDgDatabase::createObject();
    database->initializeNewDatabase(true);
    return database;
  }
  // The active model is looked up at each call and not remembered, so a test can also use this
  // after a transaction was aborted.
  static OdDgModelPtr model(OdDgDatabase& database) {
    return database.getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  }
  // No number is set here; the record is added first and then asked for its entry number, which is
  // what elements of the same design refer to.
  static uint32_t addLevel(OdDgDatabase& database, const char* name, uint32_t color = 0) {
    const auto level = OdDgLevelTableRecord::createObject();
    level->setName(name);
    level->setElementColorIndex(color);
    database.getLevelTable(kOdDgForWrite)->add(level);
    return level->getEntryId();
  }
  static uint32_t addFont(OdDgDatabase& database, const char* name) {
    const auto font = OdDgFontTableRecord::createObject();
    font->setType(font->kTrueType);
    font->setName(name);
    database.getFontTable(kOdDgForWrite)->add(font);
    return font->getEntryId();
  }
  // The font number has a meaning only in the font table of the same database, so it must come
  // from addFont() for that database.
  static uint32_t addTextStyle(OdDgDatabase& database, const char* name, uint32_t font) {
    const auto style = OdDgTextStyleTableRecord::createObject();
    style->setDatabase(&database);
    style->setName(name);
    style->setFontEntryId(font);
    database.getTextStyleTable(kOdDgForWrite)->add(style);
    return style->getEntryId();
  }
  static uint32_t addLineStyle(OdDgDatabase& database, const char* name) {
    const auto style = OdDgLineStyleTableRecord::createObject();
    style->setName(name);
    database.getLineStyleTable(kOdDgForWrite)->add(style);
    return style->getEntryId();
  }
  // Leads from an original to its copy through the mapping and opens the copy for writing. The
  // result is null if the original was not copied, which tests use to show that something stayed
  // behind. A test that replaces the mapping gets the copy that belongs to the new one.
  template <class T>
  OdSmartPtr<T> copyOf(const OdSmartPtr<T>& original) {
    return mapping->findCopy(original->elementId()).template open<T>(kOdDgForWrite);
  }
};

// A number without a record gives "nothing", so a lost reference shows up as a failed comparison
// of names and not as a null pointer.
template <class Table>
OdString nameAt(OdDgDatabase& database, uint32_t entryId) {
  const auto record = database.getTable<Table>()->openRecord(entryId);
  return record ? record->getName() : OdString("nothing");
}

// The handle that the first root of the linkage with the key kMine names. It is 0 both without
// such a linkage and with one that has no roots, so 0 stands for no partner.
uint64_t partnerOf(const OdDgElement& e) {
  const auto link = findDependencyLinkage<OdDgDepLinkageElementId>(e, kMine);
  return link && link->getRootCount() ? link->getRoot(0) : 0;
}

// Just the text is asked for. Its level, font, text style and colour must be found or made in the
// target, and the line it names in a linkage and in an attribute must come along, with a level and
// a colour of its own.
TEST_F(Cloning, WhatAnElementRefersToIsFoundInTheOtherDesign) {
  // Unlike numbers for like names.
  for (const char* name : {"A", "B", "Walls"}) addLevel(*target, name, 1);
  for (const char* name : {"Arial", "Courier"}) addFont(*target, name);
  // Takes the first place among the target's extended colours, so the index of orange in the
  // source would show this colour here if it were copied as it is.
  target->addExtendedColor(OdCmColor::rgb(9, 9, 9));
  // An index of an extended colour has its place, counted from 1, above the lowest byte: place 0
  // gives (0 + 1) << 8 = 256.
  const uint32_t orange = (source->addExtendedColor(OdCmColor::rgb(250, 120, 3)) + 1) << 8;
  const uint32_t walls = addLevel(*source, "Walls", 2), doors = addLevel(*source, "Doors", orange);
  addLineStyle(*target, "Dots");
  const uint32_t dashes = addLineStyle(*source, "Dashes");
  const uint32_t font = addFont(*source, "Courier");
  const uint32_t style = addTextStyle(*source, "Notes", font);

  const auto partner = OdDgLine3d::createObject();
  partner->setLevelEntryId(doors);
  model(*source)->addElement(partner);
  const auto text = OdDgText3d::createObject();
  text->setDatabase(source);
  text->setText("Exit");
  text->setFontEntryId(font);
  text->setTextStyleId(style);
  text->setLevelEntryId(walls);
  text->setColorIndex(orange);
  text->setLineStyleEntryId(dashes);
  OdDgDepLinkageElementId link;
  link.setApplicationKey(kMine);
  // The root is a bare handle, which in the target would name another element or none, so the
  // clone has to rewrite it.
  link.appendRoot(partner->elementId().getHandle());
  text->addLinkage(&link);
  OdDgTemplateIdXAttribute beside;
  // The same line is named a second way. Both references must end at one copy of it, not at two.
  beside.setTemplateElementId(uint32_t(partner->elementId().getHandle()));
  text->addXAttribute(&beside);
  model(*source)->addElement(text);

  // Counted before the clone, to tell afterwards how many levels it added and whether the abort
  // took them away again.
  const size_t levels = target->getLevelTable()->components()->ids().size();
  // Opened before the clone so that the abort at the end has to undo all that the clone brought,
  // tables included.
  target->startTransaction();
  source->cloneElementsToOwnerId({text->elementId()}, target->getActiveModelId(), *mapping);
  // Runs on the target in memory and again on the design read back from the file, hence the
  // database as a parameter. A failed ASSERT_TRUE leaves just this lambda, and the test goes on
  // behind the call.
  const auto check = [&](OdDgDatabase& database, OdDgElementId copyId) {
    const auto copy = copyId.open<OdDgText3d>();
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->getText(), "Exit");
    EXPECT_EQ(nameAt<OdDgLevelTable>(database, copy->getLevelEntryId()), "Walls");
    EXPECT_EQ(nameAt<OdDgFontTable>(database, copy->getFontEntryId()), "Courier");
    EXPECT_EQ(nameAt<OdDgTextStyleTable>(database, copy->getTextStyleId()), "Notes");
    EXPECT_EQ(getColorByIndex(&database, copy->getColorIndex()), OdCmColor::rgb(250, 120, 3));
    // The text style names a font itself, so the number within the copied record has to be
    // translated as well as the one in the text.
    const auto notes = database.getTextStyleTable()->openRecord(copy->getTextStyleId());
    EXPECT_EQ(nameAt<OdDgFontTable>(database, notes->getFontEntryId()), "Courier");
    const auto other = database.getElementId(partnerOf(*copy)).open<OdDgLine3d>();
    ASSERT_TRUE(other);
    EXPECT_EQ(nameAt<OdDgLevelTable>(database, other->getLevelEntryId()), "Doors");
    EXPECT_EQ(copy->findXAttribute<OdDgTemplateIdXAttribute>()->getTemplateElementId(),
              other->elementId().getHandle());
    // The partner was not asked for, yet it belongs in the model that the text was copied to.
    EXPECT_EQ(odDgModelOf(*other), model(database));
    // The level's own colour is an extended one too, so translating the colours of elements alone
    // would not be enough.
    const auto level = database.getLevelTable()->openRecord(other->getLevelEntryId());
    EXPECT_EQ(getColorByIndex(&database, level->getElementColorIndex()),
              OdCmColor::rgb(250, 120, 3));
  };
  check(*target, copyOf(text)->elementId());
  // The level that was there is as it was.
  EXPECT_EQ(target->getLevelTable()
                ->getAt(OdString("Walls"))
                .open<OdDgLevelTableRecord>()
                ->getElementColorIndex(),
            1u);
  // "Walls" was found by its name, so "Doors" is the one level that was added.
  EXPECT_EQ(target->getLevelTable()->components()->ids().size(), levels + 1);
  // The references are rewritten in the copy; the original keeps its numbers and handles.
  EXPECT_EQ(text->getLevelEntryId(), walls);
  EXPECT_EQ(partnerOf(*text), partner->elementId().getHandle());

  // Written while the transaction is still open, so the file holds what the abort below takes back
  // in memory.
  const OdString path = folder.filePath("copy.dgn");
  target->writeFile(path);
  const OdDgDatabasePtr again = OdDgDatabase::createObject();
  again->readFile(path);
  const OdDgModelPtr saved = model(*again);
  ASSERT_EQ(saved->graphicElements().size(), 2u);
  // The text stands first, as the element that was asked for, and the partner it brought along
  // follows it.
  check(*again, saved->graphicElements()[0]);

  target->abortTransaction();
  EXPECT_EQ(target->getLevelTable()->components()->ids().size(), levels);
  // The callback fails the test for any element it is given, so the model must be empty again.
  model(*target)->forEachElement(kOdDgForRead, [](OdDgElement&) { ADD_FAILURE(); });
}

TEST_F(Cloning, CopiesOfOneDesignReferToEachOther) {
  const auto other = OdDgModel::createObject();
  other->setName("Other");
  source->getModelTable()->add(other);
  const auto a = OdDgLine3d::createObject(), b = OdDgLine3d::createObject(),
             outside = OdDgLine3d::createObject();
  for (const auto& e : {a, b, outside}) model(*source)->addElement(e);
  const auto link = [](OdDgElement& from, const OdDgElement& to) {
    OdDgDepLinkageElementId l;
    l.setApplicationKey(kMine);
    l.appendRoot(to.elementId().getHandle());
    from.addLinkage(&l);
  };
  // `a` names an element that is copied after it, so its reference can be settled only once both
  // copies exist.
  link(*a, *b);
  link(*b, *outside);
  // Within one design, a reference to something that is copied too turns to the copy, while one to
  // something left out stays: the copy of `b` still names `outside`, which is as valid here as
  // before.
  source->cloneElementsToOwnerId({a->elementId(), b->elementId()}, other->elementId(), *mapping);
  ASSERT_EQ(other->graphicElements().size(), 2u);
  EXPECT_EQ(copyOf(a)->ownerId(), other->elementId());
  EXPECT_EQ(partnerOf(*copyOf(a)), copyOf(b)->elementId().getHandle());
  EXPECT_EQ(partnerOf(*copyOf(b)), outside->elementId().getHandle());
  EXPECT_EQ(partnerOf(*a), b->elementId().getHandle());
}

TEST_F(Cloning, ComplexElementsBringTheirComponentsInOrder) {
  const auto cell = OdDgCellHeader3d::createObject();
  const auto chain = OdDgComplexString::createObject();
  std::vector<OdSmartPtr<OdDgLine3d>> lines;
  for (int i = 0; i < 3; ++i) {
    lines.push_back(OdDgLine3d::createObject());
    lines.back()->setEndPoint({double(i), 0, 0});
    chain->components()->append(lines.back());
  }
  cell->add(chain);
  model(*source)->addElement(cell);
  // Something that depends on the middle of the chain comes first.
  const auto early = OdDgLine3d::createObject();
  OdDgDepLinkageElementId l;
  l.setApplicationKey(kMine);
  // The handle of a nested line is read after the cell that holds the chain has joined the model.
  l.appendRoot(lines[1]->elementId().getHandle());
  early->addLinkage(&l);
  model(*source)->addElement(early);

  const OdDgElementId to = target->getActiveModelId();
  // Both calls share one mapping. The reference of `early` is looked at after the second call,
  // when the cell and the line in the middle of its chain have been copied too, and must end at
  // that line's copy.
  source->cloneElementsToOwnerId({early->elementId()}, to, *mapping, 1, true);
  source->cloneElementsToOwnerId({cell->elementId()}, to, *mapping);
  std::vector<double> ends;
  copyOf(chain)->components()->forEach(kOdDgForRead, [&](OdDgElement& e) {
    ends.push_back(static_cast<OdDgLine3d&>(e).getEndPoint().x);
  });
  EXPECT_EQ(ends, (std::vector<double>{0, 1, 2}));
  EXPECT_EQ(partnerOf(*copyOf(early)), copyOf(lines[1])->elementId().getHandle());
  // The two are `early` and the cell. The chain and its lines stay inside the copied cell and do
  // not appear loose in the model.
  EXPECT_EQ(model(*target)->graphicElements().size(), 2u);
}

TEST_F(Cloning, ReferencesComeWithTheirLevel) {
  // Shifts the numbers, so that "References" cannot have the same one in both designs by chance.
  addLevel(*target, "First");
  const auto attachment = OdDgReferenceAttachmentHeader::createObject();
  attachment->setFileName("elsewhere.dgn");
  model(*source)->addElement(attachment);
  attachment->setLevelEntryId(addLevel(*source, "References"));
  source->cloneElementsToOwnerId({attachment->elementId()}, target->getActiveModelId(), *mapping);
  EXPECT_EQ(nameAt<OdDgLevelTable>(*target, copyOf(attachment)->getLevelEntryId()), "References");
}

TEST_F(Cloning, RecordsOfTheSameNameAreKeptOrReplaced) {
  const uint32_t mine = addLevel(*source, "Walls", 2);
  addLevel(*target, "First");
  // "First" comes before it, so `theirs` differs from `mine` and the copy's level number shows
  // whose record it uses.
  const uint32_t theirs = addLevel(*target, "Walls", 1);
  const auto line = OdDgLine3d::createObject(), old = OdDgLine3d::createObject();
  line->setLevelEntryId(mine);
  model(*source)->addElement(line);
  // An element of the target is on the level already, so the level is in use when it is replaced.
  old->setLevelEntryId(theirs);
  model(*target)->addElement(old);
  const auto color = [&] {
    return target->getLevelTable()->openRecord(theirs)->getElementColorIndex();
  };
  const OdDgElementId to = target->getActiveModelId();
  // The copy moves to the target's "Walls", whose colour stays 1 although the source has 2.
  source->cloneElementsToOwnerId({line->elementId()}, to, *mapping, kOdDgKeepExisting);
  EXPECT_EQ(copyOf(line)->getLevelEntryId(), theirs);
  EXPECT_EQ(color(), 1u);

  target->startTransaction();
  // The old mapping holds a copy of the line already, and a request with it would make no other.
  mapping = OdDgIdMapping::createObject();
  source->cloneElementsToOwnerId({line->elementId()}, to, *mapping, kOdDgReplaceExisting);
  // The record is replaced in place: its colour goes from 1 to 2, but its number stays, so
  // elements that were on the level remain on it.
  EXPECT_EQ(copyOf(line)->getLevelEntryId(), theirs);
  EXPECT_EQ(color(), 2u);
  target->abortTransaction();
  EXPECT_EQ(color(), 1u);
}

TEST_F(Cloning, LengthsInUORsFollowTheModelsUnits) {
  model(*source)->setStorageUnit({1, 2, 1, 1, 1000});
  // The storage units differ in their last value alone, which is enough for the same number of
  // UORs to be another length in the target.
  model(*target)->setStorageUnit({1, 2, 1, 1, 50000});
  const auto shape = OdDgShape3d::createObject();
  shape->setVertices({{0, 0, 0}, {10, 0, 0}, {0, 10, 0}});
  OdDgLinearPatternLinkage hatch;
  // The spacing of the hatch is kept in UORs, so its number has to change for the hatch to look
  // the same. The check turns it back with the target's units and expects 0.5 again, but for
  // rounding.
  hatch.setSpace1(model(*source)->convertWorkingUnitsToUORs(0.5));
  shape->addLinkage(&hatch);
  model(*source)->addElement(shape);
  source->cloneElementsToOwnerId({shape->elementId()}, target->getActiveModelId(), *mapping);
  EXPECT_EQ(copyOf(shape)->getVertexAt(1), OdGePoint3d(10, 0, 0));
  const auto copied = copyOf(shape)->findLinkage<OdDgLinearPatternLinkage>();
  EXPECT_NEAR(model(*target)->convertUORsToWorkingUnits(copied->getSpace1()), 0.5, 1e-9);
}

TEST_F(Cloning, AModelBringsItsElementsAndViews) {
  const uint32_t hidden = addLevel(*source, "Hidden");
  // "Hidden" is the first level added to the source but the third one here, so a mask copied bit
  // by bit would hide "A" in its place.
  for (const char* name : {"A", "B", "Hidden", "C"}) addLevel(*target, name);
  const auto other = OdDgModel::createObject();
  other->setName("Other");
  source->getModelTable()->add(other, true);
  std::vector<OdSmartPtr<OdDgLine3d>> lines;
  for (int i = 0; i < 3; ++i) {
    lines.push_back(OdDgLine3d::createObject());
    lines.back()->setEndPoint({double(i), 0, 0});
    other->addElement(lines.back());
  }
  // Finds the view group that carries the number of the model and returns the first of its views,
  // or null if there is no such group. A group must have at least one view, and of several groups
  // for one model the last wins.
  const auto viewOf = [](OdDgDatabase& database, const OdDgModel& of) {
    OdDgViewPtr found;
    database.forEachNonModelElement<OdDgViewGroup>(kOdDgForRead, [&](OdDgViewGroup& group) {
      if (group.getModelNumber() == of.getEntryId())
        found = group.components()->ids()[0].open<OdDgView>();
    });
    return found;
  };
  const OdDgViewPtr view = viewOf(*source, *other);
  view->components()->ids()[0].open<OdDgLevelMask>(kOdDgForWrite)->setLevelIsVisible(hidden, false);

  // The owner given is a model, but a model cannot lie in another one: the copy is expected in the
  // target's model table.
  source->cloneElementsToOwnerId({other->elementId()}, target->getActiveModelId(), *mapping);
  const auto copy = copyOf(other);
  ASSERT_TRUE(copy);
  EXPECT_EQ(target->getModelTable()->getAt(OdString("Other")), copy->elementId());
  ASSERT_EQ(copy->graphicElements().size(), 3u);
  // The elements of the model are in the mapping one by one and keep their order.
  EXPECT_EQ(copy->graphicElements()[2], copyOf(lines[2])->elementId());
  const OdDgViewPtr copiedView = viewOf(*target, *copy);
  ASSERT_TRUE(copiedView);
  // Goes through the target's levels, including "A", "B" and "C", which the source does not know:
  // these must be visible in the copied view.
  target->getLevelTable()->forEachRecord(kOdDgForRead, [&](OdDgLevelTableRecord& l) {
    EXPECT_EQ(copiedView->isLevelVisible(l), l.getName() != "Hidden") << qPrintable(l.getName());
  });
}

TEST_F(Cloning, AModelThatReplacesAnotherTakesTheUnitOfItsNewDesign) {
  const auto line = OdDgLine3d::createObject();
  line->setEndPoint({2, 0, 0});
  model(*source)->addElement(line);
  // Sets the target apart from the source, whose model keeps the working unit it was made with.
  target->setWorkingUnitKindForAllModels(kUors);
  // With the rule to replace, the target's active model is not just the owner but what the
  // source's model takes the place of; its id remains, as the owner of the copied line shows.
  source->cloneElementsToOwnerId({source->getActiveModelId()}, target->getActiveModelId(), *mapping,
                                 kOdDgReplaceExisting);
  ASSERT_EQ(copyOf(line)->ownerId(), target->getActiveModelId());
  EXPECT_EQ(model(*target)->getWorkingUnit(), kUors);
  // The end point was at 2 working units of the source. The target now counts in UORs, so the same
  // length reads as that number of UORs.
  EXPECT_EQ(copyOf(line)->getEndPoint().x, model(*source)->convertWorkingUnitsToUORs(2));
}

// As long for each element of a large design as for those of a small one.
TEST_F(Cloning, LargeDesignsAreCopiedInLinearTime) {
  // Makes its own pair of designs for each count, so the second run does not find what the first
  // one left. The clock starts after the source is filled, so the time to build it does not count.
  const auto secondsFor = [&](int count) {
    const OdDgDatabasePtr from = design(), to = design();
    const uint32_t level = addLevel(*from, "Walls");
    const OdDgModelPtr all = model(*from);
    for (int i = 0; i < count; ++i) {
      const auto line = OdDgLine3d::createObject();
      line->setLevelEntryId(level);
      all->addElement(line);
    }
    const std::clock_t start = std::clock();
    to->startTransaction();
    from->cloneElementsToOwnerId(all->graphicElements(), to->getActiveModelId(),
                                 *OdDgIdMapping::createObject());
    to->endTransaction();
    EXPECT_EQ(model(*to)->graphicElements().size(), size_t(count));
    return double(std::clock() - start) / CLOCKS_PER_SEC;
  };
  const double small = secondsFor(10000), large = secondsFor(100000);
  RecordProperty("milliseconds_for_100000", int(large * 1000));
  // Ten times as many elements take about 10 times as long if the time is linear and about 100
  // times if it is quadratic; 30 lies between them and leaves room for noise.
  EXPECT_LT(large, 30 * small);
}

TEST_F(Cloning, DisplayStylesComeAlongOrAreFoundByTheirNames) {
  // The number is chosen by the caller, and the fill colour is derived from it, 11 for number 1
  // and 12 for number 2, to recognize a style by its contents.
  const auto addStyle = [](OdDgDatabase& database, const char* name, uint32_t entryId) {
    const auto style = OdDgDisplayStyleTableRecord::createObject();
    style->setName(name);
    style->setEntryId(entryId);
    style->setFillColor(10 + entryId);
    database.addElement(style);
    return style;
  };
  std::vector<OdDgElementId> lines;
  for (const auto& style : {addStyle(*source, "Glass", 1), addStyle(*source, "Clay", 2)}) {
    const auto line = OdDgLine3d::createObject();
    lines.push_back(model(*source)->addElement(line));
    OdDgDisplayStyleGraphicsElementPE::cast(line)->setDisplayStyle(line, style);
  }
  // Has the number 1, which is that of "Glass" in the source. A number that was merely carried
  // over would give the first line "Clay", and the second line would ask for a number 2 that means
  // something else here.
  addStyle(*target, "Clay", 1);
  source->cloneElementsToOwnerId(lines, target->getActiveModelId(), *mapping);
  target->writeFile(folder.filePath("styles.dgn"));
  const auto saved = odNew<OdDgDatabase>();
  saved->readFile(folder.filePath("styles.dgn"));

  // The mapping holds ids of the target, not of the design read back, so the copy is looked up
  // there by its handle, which the file keeps.
  const auto styleOf = [&](OdDgElementId original) {
    const OdDgElementPtr copy =
        saved->getElementId(mapping->findCopy(original).getHandle()).openElement();
    return OdDgDisplayStyleGraphicsElementPE::cast(copy)->getDisplayStyle(copy);
  };
  EXPECT_EQ(styleOf(lines[0])->getName(), "Glass");
  EXPECT_EQ(styleOf(lines[0])->getFillColor(), 11u);
  EXPECT_EQ(styleOf(lines[1])->getName(), "Clay");
  EXPECT_EQ(styleOf(lines[1])->getEntryId(), 1u);
}

TEST_F(Cloning, AViewMeetsThatOfItsIndexInTheActiveGroup) {
  const auto firstView = [](OdDgDatabase& database) {
    return database.getViewGroupIdOfActiveModel().openElement()->components()->ids()[0];
  };
  firstView(*source).open<OdDgView>(kOdDgForWrite)->setDelta({7, 5, 3});
  const OdDgElementId group = target->getViewGroupIdOfActiveModel();
  // The rule to keep must come first: after a replacement the target's view would have the delta 7
  // already, and the first rule could not be told from the second.
  for (int rule : {kOdDgKeepExisting, kOdDgReplaceExisting}) {
    source->cloneElementsToOwnerId({firstView(*source)}, group, *OdDgIdMapping::createObject(),
                                   rule);
    // The view is matched with the one at its index, so there are still 8 and no ninth is added,
    // whichever rule applies.
    EXPECT_EQ(group.openElement()->components()->ids().size(), 8u);
    EXPECT_EQ(firstView(*target).open<OdDgView>()->getDelta().x == 7, rule == kOdDgReplaceExisting);
  }
}

TEST_F(Cloning, CellsOfALibraryGoIntoTheTableOfDefinitions) {
  const auto door = OdDgSharedCellDefinition::createObject();
  door->setName("Door");
  source->getSharedCellDefinitionTable()->addChildElement(door);
  const auto table = target->getSharedCellDefinitionTable();
  source->cloneElementsToOwner({door->elementId()}, table, *mapping);
  ASSERT_EQ(table->memberCount(), 1u);
  EXPECT_EQ(table->memberAt(0), mapping->findCopy(door->elementId()));
  // An index past the end throws and does not give an empty id.
  EXPECT_THROW(table->memberAt(1), OdError);
}

TEST_F(Cloning, CoordinateSystemsJoinThoseThatAreThere) {
  const auto add = [](OdDgDatabase& database, const char* name) {
    const auto system = OdDgACS::createObject();
    system->setName(name);
    database.addNonModelElement(system);
    return system->elementId();
  };
  const std::vector<OdDgElementId> both{add(*source, "Site"), add(*source, "Plant")};
  add(*target, "Own");
  const auto namesAfter = [&](const OdDgDatabasePtr& into) {
    // The same two systems are copied twice, so each call has a mapping of its own; with a shared
    // one the second would be tied to the first design.
    source->cloneElementsToOwner(both, into->getNonModelElementCollection(),
                                 *OdDgIdMapping::createObject());
    QStringList names;
    into->forEachNonModelElement<OdDgACS>(
        kOdDgForRead, [&names](const OdDgACS& system) { names += system.getName(); });
    return names.join(' ');
  };
  EXPECT_EQ(namesAfter(target), "Own Site Plant");
  // Copied into their own design, systems with names that are taken are added once more and not
  // merged with their originals.
  EXPECT_EQ(namesAfter(source), "Site Plant Site Plant");
}

TEST_F(Cloning, ATemplateWhoseGroupIsGoneHasNoneInTheOtherDesign) {
  const auto orphan = OdDgElementTemplate::createObject();
  orphan->setName("Orphan");
  source->addNonModelElement(orphan);
  // A handle beyond those handed out so far, so no element of the source bears it.
  orphan->setParentHandle(source->getNextHandle() + 100);
  source->cloneElementsToOwner({orphan->elementId()}, target->getElementTemplateTable(), *mapping);
  // The handle becomes 0 and is not carried over, since the same number could belong to an
  // unrelated element in the target.
  EXPECT_EQ(copyOf(orphan)->getParentHandle(), 0u);
}

TEST_F(Cloning, AMappingListsThePairsThatAreLeft) {
  const OdDgElementId a = source->getActiveModelId(), b = source->getActiveViewGroupId();
  mapping->assign({a, a});
  // A key has one value: the next assignment replaces this one, so after del(a) the pair b, b is
  // all that is left.
  mapping->assign({b, a});
  mapping->assign({b, b});
  EXPECT_TRUE(mapping->del(a));
  EXPECT_FALSE(mapping->del(a));
  const auto pairs = mapping->newIterator();
  OdDgIdPair pair;
  ASSERT_TRUE(pairs->getMap(pair));
  EXPECT_EQ(pair.value, b);
  pairs->next();
  // At the end getMap() answers false, whereas another next() throws.
  EXPECT_FALSE(pairs->getMap(pair));
  EXPECT_THROW(pairs->next(), OdError);
}

TEST_F(Cloning, WrongRequestsAreRefused) {
  const auto line = OdDgLine3d::createObject(), other = OdDgLine3d::createObject();
  model(*source)->addElement(line);
  model(*target)->addElement(other);
  // Gives the code of the error, or 0 if the request went through. All calls use the one mapping
  // of the fixture, so their order matters.
  const auto error = [&](OdDgElementId owner, int duplicates = 1) {
    try {
      source->cloneElementsToOwnerId({line->elementId()}, owner, *mapping, duplicates);
    } catch (const OdError& e) {
      return int(e.code());
    }
    return 0;
  };
  const OdDgElementId to = target->getActiveModelId();
  EXPECT_EQ(error({}), eOwnerNotSet);
  // A line can hold no other elements and is refused as an owner.
  EXPECT_EQ(error(other->elementId()), eInvalidOwnerObject);
  EXPECT_EQ(error(to, 3), eInvalidInput);
  EXPECT_EQ(error(source->getActiveModelId()), eWrongDatabase);  // the mapping leads elsewhere
  EXPECT_EQ(error(to), 0);
  EXPECT_EQ(error(to), 0);  // it has a copy
  // These are `other` and a single copy of the line: the refused requests left nothing behind, and
  // the second accepted one added nothing.
  EXPECT_EQ(model(*target)->graphicElements().size(), 2u);
}

TEST_F(Cloning, LevelsBringTheMaterialsOfTheirColours) {
  const auto line = OdDgLine3d::createObject();
  model(*source)->addElement(line);
  line->setLevelEntryId(addLevel(*source, "Walls"));
  const OdDgLevelTableRecord::ColorMaterial material{3, "Brick"};
  line->getLevelId().open<OdDgLevelTableRecord>(kOdDgForWrite)->addEntry(material);
  // The target has no "Walls", so the level is copied with the line, and its entry that pairs a
  // colour with a material comes with it.
  source->cloneElementsToOwnerId({line->elementId()}, target->getActiveModelId(), *mapping);
  EXPECT_EQ(copyOf(line)->getLevelId().open<OdDgLevelTableRecord>()->getEntryAt(0), material);
}

TEST_F(Cloning, PartsComeWithTheirWholeAndNothingComesFromOtherModels) {
  const auto elsewhere = OdDgModel::createObject();
  elsewhere->setName("Other");
  source->getModelTable()->add(elsewhere);
  const auto line = OdDgLine3d::createObject(), part = OdDgLine3d::createObject(),
             stranger = OdDgLine3d::createObject();
  const auto cell = OdDgCellHeader3d::createObject();
  cell->add(part);
  model(*source)->addElement(cell);
  model(*source)->addElement(line);
  elsewhere->addElement(stranger);
  OdDgDepLinkageElementId link;
  // One root lies inside a cell of the same model, the other in another model.
  for (const auto& root : {part, stranger}) link.appendRoot(root->elementId().getHandle());
  line->addLinkage(&link);
  source->cloneElementsToOwnerId({line->elementId()}, target->getActiveModelId(), *mapping);
  // The two are the line and the cell. The part is not copied on its own: naming it brings the
  // whole cell, and its copy sits in the cell's copy.
  EXPECT_EQ(model(*target)->graphicElements().size(), 2u);
  EXPECT_EQ(copyOf(part)->ownerId(), copyOf(cell)->elementId());
  EXPECT_FALSE(copyOf(stranger));
}

}  // namespace
