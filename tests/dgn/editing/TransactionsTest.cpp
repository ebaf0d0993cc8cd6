/*
 * Checks what nested transactions of a database take back, what they keep and whom they tell. The
 * cases share a fixture in which a cell owns a line and an inner cell, and the inner cell owns a
 * leaf. SetUp keeps the ids, and the checks mostly reopen elements by id, so they see what the
 * database holds now and not what an older pointer remembers. Changes go through elements opened
 * for write, often temporaries that close at the end of their statement; the reactor cases depend
 * on that moment. Some cases instead hold an element open across the start and abort of a
 * transaction.
 */
#include <gtest/gtest.h>

#include <QStringList>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgProxyElement.h"
#include "dgn/source/elements/linkages/OdDgThicknessLinkage.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"
#include "tests/support/dgn.h"

namespace {

// The name is stored twice, as raw data and as string linkage 1. The checks read the linkage,
// because the raw bytes may lose their last character.
OdSmartPtr<OdDgProxyElement> element(const char* name, bool complex = false) {
  // The explicit smart pointer type gives both branches of the conditional a common type.
  const auto e = complex ? OdSmartPtr<OdDgProxyElement>(odNew<OdDgComplexProxyElement>())
                         : odNew<OdDgProxyElement>();
  e->editHeader().type = complex ? 200 : 201;
  // Integer division rounds the length down to an even number of bytes: "line" keeps its 4, while
  // "inner" has 5 and stores "inne".
  e->data.assign(name, name + strlen(name) / 2 * 2);
  e->setStringLinkage(1, name);
  return e;
}

// Opening by id at each call matters after handOverTo and swapIdWith, when another object answers
// to the same id.
OdString nameOf(OdDgElementId id) { return id.openElementOrThrow()->getStringLinkage(1); }

struct Transactions : testing::Test {
  // Declared before the database, so it is constructed first and destroyed last.
  DgnModule module;
  OdDgDatabasePtr database = OdDgDatabase::createObject();
  OdDgElementId cell, line, inner;

  // A complex element with a simple and a complex component, built before it enters the database.
  void SetUp() override {
    const auto outerCell = element("cell", true), innerCell = element("inner", true);
    // The tree is complete before its outermost cell is added, so one addElement has to bring in
    // all four elements.
    innerCell->components()->append(element("leaf"));
    outerCell->components()->append(element("line"));
    outerCell->components()->append(innerCell);
    cell = database->addElement(outerCell);
    // The ids come in the order of appending and cover direct components alone; the leaf has to be
    // reached through the inner cell.
    line = outerCell->components()->ids()[0];
    inner = outerCell->components()->ids()[1];
  }
  // Counts entries of the id list, where erased components still have their place. The fixture
  // starts with 2, as the leaf isn't a direct component.
  size_t components() { return cell.openElement()->components()->ids().size(); }
};

TEST_F(Transactions, ComponentsFollowTheirOwnerIntoTheDatabase) {
  EXPECT_EQ(nameOf(line), "line");
  EXPECT_EQ(line.openElement()->ownerId(), cell);
  // Counts through all levels: the line, the inner cell and its leaf make 3.
  EXPECT_EQ(cell.openElement()->components()->countComponents(), 3u);
  EXPECT_EQ(database->getElementId(inner.getHandle()), inner);
  const OdDgDatabasePtr other = OdDgDatabase::createObject();
  // An element that lives in one database is refused by another.
  EXPECT_THROW(other->addElement(line.openElement()), OdError);
}

TEST_F(Transactions, NestedOnesBringEverythingBack) {
  database->startTransaction();
  // Recorded by the outer level, so the abort of the inner one has to stop at this name and not go
  // back to "line".
  line.openElement(kOdDgForWrite)->setStringLinkage(1, "outer");

  database->startTransaction();
  {
    // Held in a block of its own, so that the writer is closed before the inner level is aborted.
    const OdDgElementPtr e = line.openElement(kOdDgForWrite);
    e->setStringLinkage(1, "lost");
    OdDgThicknessLinkage thickness;
    thickness.setThickness(3);
    e->replaceLinkage(&thickness);
    OdDgItemLibNameXAttribute x;
    x.setString("lost");
    e->addXAttribute(&x);
  }
  EXPECT_EQ(inner.openElement(kOdDgForWrite)->erase(), eOk);
  const OdDgElementPtr copy = cell.openElement()->clone();
  const OdDgElementId copyId = database->addElement(copy);
  // The line alone is left, since the leaf went with the erased inner cell.
  EXPECT_EQ(copy->components()->countComponents(), 1u);  // without the erased one
  cell.openElement(kOdDgForWrite)->components()->append(element("new"));
  // The line, the erased inner cell and the new element: erasing leaves the id in the list, unlike
  // in the clone above.
  EXPECT_EQ(components(), 3u);
  database->abortTransaction();

  EXPECT_EQ(nameOf(line), "outer");
  EXPECT_FALSE(line.openElement()->findLinkage<OdDgThicknessLinkage>());
  EXPECT_TRUE(line.openElement()->getAllXAttributes().empty());
  EXPECT_FALSE(inner.isErased());
  // The id of the aborted addition remains usable for asking, but its element counts as erased.
  EXPECT_TRUE(copyId.isErased());
  EXPECT_EQ(components(), 2u);

  // What an inner level keeps belongs to the outer one.
  database->startTransaction();
  // The outer level has already recorded this line as "line". Ending the inner level must not make
  // "inner" permanent, so the outer abort goes back past "outer" as well.
  line.openElement(kOdDgForWrite)->setStringLinkage(1, "inner");
  cell.openElement(kOdDgForWrite)->setStringLinkage(1, "changed");
  database->endTransaction();
  EXPECT_EQ(nameOf(line), "inner");
  database->abortTransaction();
  EXPECT_EQ(nameOf(line), "line");
  EXPECT_EQ(nameOf(cell), "cell");
  EXPECT_EQ(database->numActiveTransactions(), 0);
  // With no level open there is nothing to abort, and that is an error rather than a silent no-op.
  EXPECT_THROW(database->abortTransaction(), OdError);
}

TEST_F(Transactions, KeepTheDataOfAnElementThatWasErasedOrMovedBefore) {
  // Each step disturbs the state of the element inside the transaction before the rename. The
  // rename must still be undone, whether the element was erased and restored, lost its owner,
  // changed its id or went through an inner abort.
  const std::function<void(OdDgElement&)> steps[] = {
      [](OdDgElement& e) { e.erase(), e.erase(false); }, [](OdDgElement& e) { e.setOwnerId({}); },
      [this](OdDgElement& e) { e.swapIdWith(inner); },
      [this](OdDgElement& e) {
        database->startTransaction(), e.erase(), database->abortTransaction();
      }};
  for (const auto& step : steps) {
    // Opened before the transaction starts and held until after the abort, so the recording can't
    // rely on a fresh opening.
    const OdDgElementPtr e = line.openElement(kOdDgForWrite);
    const OdString before = nameOf(line);
    database->startTransaction();
    step(*e);
    e->setStringLinkage(1, before + "+");
    database->abortTransaction();
    // The pointer difference prints the index of the failing step, 0 to 3.
    EXPECT_EQ(nameOf(line), before) << &step - steps;
  }
}

TEST_F(Transactions, OnlyAWriterErasesOrReplaces) {
  // Opening without an argument gives read access, which suffices for none of these calls.
  EXPECT_THROW(line.openElement()->erase(), OdError_WithId);
  EXPECT_THROW(line.openElement()->handOverTo(element("other")), OdError);
  EXPECT_THROW(line.openElement()->swapIdWith(inner), OdError);
  EXPECT_EQ(nameOf(line), "line");
  const OdDgElementPtr refused = element("refused");
  EXPECT_THROW(cell.openElement()->components()->append(refused), OdError);
  // The refusal comes before the element is taken in, so it remains outside the database.
  EXPECT_FALSE(refused->isDatabaseResident());
}

TEST_F(Transactions, ComponentsOutliveTheIdsThatTheyHadOutside) {
  const OdDgElementPtr removed = element("removed"), moved = element("moved");
  {
    const OdDgElementPtr first = element("first", true), second = element("second", true);
    first->components()->append(removed);
    // Components have ids even while their owner is outside a database, and removal goes by such
    // an id.
    first->components()->remove(removed->elementId());
    database->addElement(first);
    second->components()->append(moved);
    // The component enters the database by itself, while the cell that lists it stays outside and
    // is released at the end of the block.
    database->addElement(moved);
  }
  // The id given by the cell outside must not linger in an element that no longer belongs to it.
  EXPECT_TRUE(removed->elementId().isNull());
  EXPECT_TRUE(moved->isDatabaseResident());
}

TEST_F(Transactions, AnElementOutlivesItsDatabaseAlone) {
  const OdDgElementPtr held = cell.openElement();
  // Drops the fixture's reference to the database while the cell is still held.
  database = nullptr;
  ASSERT_TRUE(held->components()->ids().empty());
  // The cell was opened for read, yet it can be changed now, because no database is left to demand
  // write access.
  held->setStringLinkage(1, "free");
  EXPECT_EQ(OdDgElementPtr(held->clone())->getStringLinkage(1), "free");
}

TEST_F(Transactions, AnIdWhoseElementIsMissingCountsAsErasedUntilItComes) {
  // Yields an id for handle 500 before an element has it. The later addition under the same handle
  // must fill this id, so that references made early become valid.
  const OdDgElementId id = database->getElementIdForHandle(500, true);
  EXPECT_FALSE(id.openElement());
  EXPECT_TRUE(id.isErased());
  EXPECT_EQ(database->addElement(element("late"), {}, 500), id);
  EXPECT_EQ(nameOf(id), "late");
}

TEST_F(Transactions, DontKeepWhatIsNotToBeUndone) {
  const auto rename = [](OdDgElement& e) { e.setStringLinkage(1, "kept"); };
  database->startTransaction();
  const OdDgElementPtr e = cell.openElement(kOdDgForWrite);
  // Switches off recording for this cell while the transaction goes on. The components changed
  // through it are covered too, as the kept name of the line shows.
  e->disableUndoRecording(true);
  rename(*e);
  e->components()->forEach(kOdDgForWrite, rename);
  e->disableUndoRecording(false);
  // The leaf is opened on its own after recording is back on. That it returns to "leaf" also shows
  // that forEach did not descend to it.
  rename(*inner.openElement()->components()->ids()[0].openElement(kOdDgForWrite));
  database->abortTransaction();
  EXPECT_EQ(nameOf(cell), "kept");
  EXPECT_EQ(nameOf(line), "kept");
  EXPECT_EQ(nameOf(inner.openElement()->components()->ids()[0]), "leaf");
}

TEST_F(Transactions, HandOverIsTakenBack) {
  database->startTransaction();
  const auto successor = element("successor");
  // The successor takes over id and owner of the line, so the same id now opens another object.
  line.openElement(kOdDgForWrite)->handOverTo(successor);
  EXPECT_EQ(nameOf(line), "successor");
  EXPECT_EQ(successor->ownerId(), cell);
  database->abortTransaction();
  EXPECT_EQ(nameOf(line), "line");
  EXPECT_FALSE(successor->isDatabaseResident());
}

TEST_F(Transactions, AReplacedElementTakesItsComponentsAlongAndComesBackWhole) {
  // Keeps the object of the cell alive, as its id will lead to the successor.
  const OdDgElementPtr former = cell.openElement(kOdDgForWrite);
  database->startTransaction();
  line.openElement(kOdDgForWrite)->erase();
  former->handOverTo(element("successor", true));
  // The components leave with their former owner, and while that is outside the database they have
  // no owner id.
  EXPECT_TRUE(inner.openElement()->ownerId().isNull());
  former->setStringLinkage(1, "elsewhere");
  // Gives the former cell a second id within the same transaction. The abort has to undo this
  // addition, the handover and the erasure of the line together.
  const OdDgElementId elsewhere = database->addElement(former);
  EXPECT_EQ(inner.openElement()->ownerId(), elsewhere);
  database->abortTransaction();

  EXPECT_TRUE(elsewhere.isErased());
  EXPECT_EQ(nameOf(cell), "cell");
  // Both components are back in their old order, including the one erased before the handover.
  EXPECT_EQ(cell.openElement()->components()->ids(), (std::vector{line, inner}));
  EXPECT_EQ(line.openElementOrThrow()->ownerId(), cell);
  EXPECT_EQ(inner.openElement()->ownerId(), cell);
}

TEST_F(Transactions, ElementsExchangeTheirIds) {
  const OdDgElementId leaf = inner.openElement()->components()->ids()[0];
  const OdDgElementPtr innerCell = inner.openElement(kOdDgForWrite);
  database->startTransaction();
  innerCell->swapIdWith(line);
  EXPECT_EQ(nameOf(line), "inner");
  EXPECT_EQ(nameOf(inner), "line");
  // Ownership follows the object: the leaf still belongs to the inner cell, which now answers to
  // the id of the line.
  EXPECT_EQ(leaf.openElement()->ownerId(), line);
  EXPECT_EQ(innerCell->header().elementId, line.getHandle());
  EXPECT_THROW(innerCell->swapIdWith({}), OdError);
  database->abortTransaction();
  EXPECT_EQ(nameOf(line), "line");
  EXPECT_EQ(leaf.openElement()->ownerId(), inner);
}

TEST_F(Transactions, WhatIsDoneWithoutUndoStays) {
  database->startTransaction();
  database->disableUndoRecording(true);
  line.openElement(kOdDgForWrite)->setStringLinkage(1, "stays");
  database->disableUndoRecording(false);
  // Recorded against the state left by the unrecorded change, so the abort leads to "stays" and
  // not to "line".
  line.openElement(kOdDgForWrite)->setStringLinkage(1, "goes");
  database->abortTransaction();
  EXPECT_EQ(nameOf(line), "stays");
}

struct TransactionListener : OdDgTransactionReactor {
  QStringList told;
  void beforeEnd(OdDgDatabase*) override { told << "end"; }
  void beforeOutermostEnd(OdDgDatabase*) override { told << "outermost"; }
  // Notes how many levels are still open, which shows that the count has already gone down when
  // this is called.
  void afterEnd(OdDgDatabase* d) override { told << OdString::number(d->numActiveTransactions()); }
};

TEST_F(Transactions, TellThatTheyEnd) {
  const auto listener = odNew<TransactionListener>();
  database->addTransactionReactor(listener);
  database->startTransaction();
  database->startTransaction();
  database->endTransaction();
  // An inner end is told without "outermost", with one level left.
  EXPECT_EQ(listener->told, (QStringList{"end", "1"}));
  database->endTransaction();
  database->removeTransactionReactor(listener);
  database->startTransaction();
  database->endTransaction();
  // The list ends with the outermost end, because the last transaction ran after the reactor was
  // removed.
  EXPECT_EQ(listener->told, (QStringList{"end", "1", "end", "outermost", "0"}));
}

struct Listener : OdDgElementReactor {
  QStringList told;
  void appendUndone(OdDgElement*) override { told << "append undone"; }
  void appendRedone(OdDgElement*) override { told << "append redone"; }
  void elementErased(OdDgElement*, bool erased) override {
    told << (erased ? "erased" : "unerased");
  }
  void elementModified(OdDgElement*) override { told << "modified"; }
  void openedForModify(OdDgElement*) override { told << "opened"; }
  void modifiedByUndo(OdDgElement*) override { told << "undone"; }
};

TEST_F(Transactions, ReactorsHearOfChangesWhenTheElementCloses) {
  const auto listener = odNew<Listener>();
  line.openElement(kOdDgForWrite)->addReactor(listener);
  {
    const OdDgElementPtr reader = line.openElement();
    EXPECT_THROW(reader->setStringLinkage(1, "refused"), OdError);
  }
  {
    const OdDgElementPtr writer = line.openElement(kOdDgForWrite);
    writer->setStringLinkage(1, "a");
    writer->setStringLinkage(1, "b");
    // Two changes in one opening give a single "opened", and "modified" waits until the writer
    // closes.
    EXPECT_EQ(listener->told, QStringList{"opened"});
  }
  EXPECT_EQ(listener->told, (QStringList{"opened", "modified"}));
  listener->told.clear();
  database->startTransaction();
  line.openElement(kOdDgForWrite)->erase();
  // Inside a transaction the closing writer announces nothing yet; the erasure is told when the
  // transaction ends.
  EXPECT_EQ(listener->told, QStringList{"opened"});
  database->endTransaction();
  EXPECT_EQ(listener->told, (QStringList{"opened", "erased", "modified"}));

  // What an inner level takes back is told at once.
  listener->told.clear();
  database->startTransaction();
  database->startTransaction();
  // The second argument lets an erased element be opened, which is needed to bring it back.
  line.openElement(kOdDgForWrite, true)->erase(false);
  database->abortTransaction();
  EXPECT_EQ(listener->told, (QStringList{"opened", "undone", "modified"}));
  database->endTransaction();

  // An element that was announced before its transaction was aborted.
  const OdDgElementPtr fresh = element("fresh");
  fresh->addReactor(listener);
  database->startTransaction();
  database->addElement(fresh);
  // Ends the write access though the pointer is still held, which announces the new element before
  // the abort.
  fresh->downgradeToRead();
  listener->told.clear();
  database->abortTransaction();
  EXPECT_EQ(listener->told, (QStringList{"undone", "append undone", "erased", "modified"}));
}

TEST_F(Transactions, AnAbortMayBringBackWhatAnotherHasTakenBack) {
  struct DatabaseListener : OdDgDatabaseReactor {
    int told = 0;
    void elementAppendRedone(OdDgDatabase*, OdDgElement*) override { ++told; }
  };
  const auto listener = odNew<Listener>();
  const auto databaseListener = odNew<DatabaseListener>();
  database->addReactor(databaseListener);
  const OdDgElementPtr fresh = element("fresh");
  fresh->addReactor(listener);
  database->startTransaction();
  database->addElement(fresh);
  database->abortTransaction();
  EXPECT_EQ(listener->told, QStringList());  // never announced

  EXPECT_THROW(fresh->erase(false), OdError_WithId);  // it has to be opened again
  // After this statement "fresh" still holds the element, now open for write, so the erase below
  // needs no opening of its own and "opened" is told once.
  fresh->elementId().openElement(kOdDgForWrite, true)->erase(false);
  database->startTransaction();
  fresh->erase();
  database->abortTransaction();
  EXPECT_FALSE(fresh->isErased());
  EXPECT_EQ(listener->told, (QStringList{"opened", "undone", "append redone", "modified"}));
  EXPECT_EQ(databaseListener->told, 1);
}

TEST_F(Transactions, GoOnAfterAReactorHasFailed) {
  struct Failing : OdDgElementReactor {
    void elementModified(OdDgElement*) override { throw OdError(eInvalidInput); }
  };
  const auto failing = odNew<Failing>();
  line.openElement()->addReactor(failing);
  // Leaves its transaction open; the caller ends or aborts it.
  const auto rename = [this](const char* name) {
    database->startTransaction();
    for (OdDgElementId id : {line, inner}) id.openElement(kOdDgForWrite)->setStringLinkage(1, name);
  };
  rename("first");
  // The exception of the reactor comes out of endTransaction, but the change of the other element
  // must be kept, as the last check shows.
  EXPECT_THROW(database->endTransaction(), OdError);
  line.openElement()->removeReactor(failing);
  rename("second");
  database->abortTransaction();
  EXPECT_EQ(nameOf(inner), "first");
}

TEST_F(Transactions, ReactorsSeeAWholeElementGoAndMayLeaveIt) {
  struct Leaving : OdDgElementReactor {
    int told = 0;
    OdRxClass* seen = nullptr;
    void elementDeleted(OdDgElement* e) override {
      // Each reactor removes itself during the call, so the notification has to cope with a list
      // that shrinks under it. The class is noted to show that the element is still a whole proxy
      // and not yet reduced to a base class by its destructors.
      ++told, seen = e->isA(), e->removeReactor(this);
    }
  };
  const OdSmartPtr<Leaving> all[] = {odNew<Leaving>(), odNew<Leaving>(), odNew<Leaving>()};
  OdDgElementPtr e = element("short-lived");
  for (const auto& r : all) e->addReactor(r);
  // Releases the last reference, which destroys the element and tells the reactors.
  e = nullptr;
  for (const auto& r : all) {
    EXPECT_EQ(r->told, 1);
    EXPECT_EQ(r->seen, OdDgProxyElement::rxClass());
  }
}

}  // namespace
