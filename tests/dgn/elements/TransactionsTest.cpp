/*
 * Builds a small element tree in a database, changes it within nested transactions and checks what
 * is left once they end or abort. The tree is a cell that owns a line and an inner cell, which in
 * turn owns a leaf. Elements carry their name in string linkage 1, so a test renames an element
 * and then reads the name back through its id. Two listener structs note the calls that reactors
 * get, so that their order can be compared.
 */
#include <gtest/gtest.h>

#include <QStringList>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgProxyElement.h"
#include "dgn/source/elements/OdDgStringLinkage.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"
#include "tests/support/dgn.h"

namespace {

OdSmartPtr<OdDgProxyElement> element(const char* name, bool complex = false) {
  const auto e = complex ? OdSmartPtr<OdDgProxyElement>(odNew<OdDgComplexProxyElement>())
                         : odNew<OdDgProxyElement>();
  e->editHeader().type = complex ? 200 : 201;
  e->data.assign(name, name + strlen(name) / 2 * 2);
  e->setStringLinkage(1, name);
  return e;
}

OdString nameOf(OdDgElementId id) { return id.openElementOrThrow()->getStringLinkage(1); }

struct Transactions : testing::Test {
  DgnModule module;
  OdDgDatabasePtr database = odNew<OdDgDatabase>();
  OdDgElementId cell, line, inner;

  // A complex element with a simple and a complex component, built before it enters the database.
  void SetUp() override {
    // The tree is complete before addElement, so adding the outer cell has to bring in the rest
    // too. The ids are read afterwards, in the order of appending: 0 is the line, 1 the inner
    // cell.
    const auto outerCell = element("cell", true), innerCell = element("inner", true);
    innerCell->components()->append(element("leaf"));
    outerCell->components()->append(element("line"));
    outerCell->components()->append(innerCell);
    cell = database->addElement(outerCell);
    line = outerCell->components()->ids()[0];
    inner = outerCell->components()->ids()[1];
  }
  // Counts direct components, erased ones included: 2 after SetUp, though countComponents gives 3
  // because it goes down to the leaf.
  size_t components() { return cell.openElement()->components()->ids().size(); }
};

TEST_F(Transactions, ComponentsFollowTheirOwnerIntoTheDatabase) {
  EXPECT_EQ(nameOf(line), "line");
  EXPECT_EQ(line.openElement()->ownerId(), cell);
  EXPECT_EQ(cell.openElement()->components()->countComponents(), 3u);
  EXPECT_EQ(database->getElementId(inner.getHandle()), inner);
  const OdDgDatabasePtr other = odNew<OdDgDatabase>();
  EXPECT_THROW(other->addElement(line.openElement()), OdError);
}

TEST_F(Transactions, NestedOnesBringEverythingBack) {
  database->startTransaction();
  line.openElement(kOdDgForWrite)->setStringLinkage(1, "outer");

  // Aborting this level has to lead back to "outer", the state at its start, and not to "line".
  database->startTransaction();
  {
    const OdDgElementPtr e = line.openElement(kOdDgForWrite);
    e->setStringLinkage(1, "lost");
    OdDgThicknessLinkage thickness;
    thickness.thickness = 3;
    e->replaceLinkage(&thickness);
    OdDgItemLibNameXAttribute x;
    x.string = "lost";
    e->addXAttribute(&x);
  }
  EXPECT_EQ(inner.openElement(kOdDgForWrite)->erase(), eOk);
  // Cloned after the erasure: inner is left out and its leaf with it, so the copy holds just the
  // line.
  const OdDgElementPtr copy = cell.openElement()->clone();
  const OdDgElementId copyId = database->addElement(copy);
  EXPECT_EQ(copy->components()->countComponents(), 1u);  // without the erased one
  cell.openElement(kOdDgForWrite)->components()->append(element("new"));
  // The erased inner cell still has its place among the ids: line, inner and the new one make 3.
  EXPECT_EQ(components(), 3u);
  database->abortTransaction();

  EXPECT_EQ(nameOf(line), "outer");
  EXPECT_FALSE(line.openElement()->findLinkage<OdDgThicknessLinkage>());
  EXPECT_TRUE(line.openElement()->getAllXAttributes().empty());
  EXPECT_FALSE(inner.isErased());
  EXPECT_TRUE(copyId.isErased());
  EXPECT_EQ(components(), 2u);

  // What an inner level keeps belongs to the outer one.
  database->startTransaction();
  line.openElement(kOdDgForWrite)->setStringLinkage(1, "inner");
  // The outer level has changed the line but not the cell. When the inner level ends, the outer
  // one must keep its own older "line" and take over "cell", or the abort below would stop at
  // "outer" and "changed".
  cell.openElement(kOdDgForWrite)->setStringLinkage(1, "changed");
  database->endTransaction();
  EXPECT_EQ(nameOf(line), "inner");
  database->abortTransaction();
  EXPECT_EQ(nameOf(line), "line");
  EXPECT_EQ(nameOf(cell), "cell");
  EXPECT_EQ(database->numActiveTransactions(), 0);
  EXPECT_THROW(database->abortTransaction(), OdError);
}

TEST_F(Transactions, DontKeepWhatIsNotToBeUndone) {
  const auto rename = [](OdDgElement& e) { e.setStringLinkage(1, "kept"); };
  database->startTransaction();
  const OdDgElementPtr e = cell.openElement(kOdDgForWrite);
  // The switch on the cell has to cover its components too: the line is renamed through forEach
  // and keeps that name after the abort. The leaf is renamed when recording is on again, so its
  // change is undone.
  e->disableUndoRecording(true);
  rename(*e);
  e->components()->forEach(kOdDgForWrite, rename);
  e->disableUndoRecording(false);
  rename(*inner.openElement()->components()->ids()[0].openElement(kOdDgForWrite));
  database->abortTransaction();
  EXPECT_EQ(nameOf(cell), "kept");
  EXPECT_EQ(nameOf(line), "kept");
  EXPECT_EQ(nameOf(inner.openElement()->components()->ids()[0]), "leaf");
}

TEST_F(Transactions, HandOverIsTakenBack) {
  database->startTransaction();
  const auto successor = element("successor");
  // The id of the line now opens the successor, which also takes over the owner. The abort gives
  // the id back and leaves the successor outside the database.
  line.openElement(kOdDgForWrite)->handOverTo(successor);
  EXPECT_EQ(nameOf(line), "successor");
  EXPECT_EQ(successor->ownerId(), cell);
  database->abortTransaction();
  EXPECT_EQ(nameOf(line), "line");
  EXPECT_FALSE(successor->isDatabaseResident());
}

TEST_F(Transactions, ElementsExchangeTheirIds) {
  const OdDgElementId leaf = inner.openElement()->components()->ids()[0];
  const OdDgElementPtr innerCell = inner.openElement(kOdDgForWrite);
  database->startTransaction();
  // The two elements trade ids, and the leaf has to follow: it names its owner by id, so it must
  // now name the one that was the line's.
  innerCell->swapIdWith(line);
  EXPECT_EQ(nameOf(line), "inner");
  EXPECT_EQ(nameOf(inner), "line");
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
  // The state recorded here is already "stays", so the abort returns to that and not to "line".
  line.openElement(kOdDgForWrite)->setStringLinkage(1, "goes");
  database->abortTransaction();
  EXPECT_EQ(nameOf(line), "stays");
}

struct TransactionListener : OdDgTransactionReactor {
  QStringList told;
  void beforeEnd(OdDgDatabase*) override { told << "end"; }
  void beforeOutermostEnd(OdDgDatabase*) override { told << "outermost"; }
  // The count no longer includes the level that ended: with two levels open, the inner end notes
  // "1" and the outer one "0".
  void afterEnd(OdDgDatabase* d) override { told << OdString::number(d->numActiveTransactions()); }
};

TEST_F(Transactions, TellThatTheyEnd) {
  const auto listener = odNew<TransactionListener>();
  database->addTransactionReactor(listener);
  database->startTransaction();
  database->startTransaction();
  database->endTransaction();
  EXPECT_EQ(listener->told, (QStringList{"end", "1"}));
  database->endTransaction();
  database->removeTransactionReactor(listener);
  database->startTransaction();
  database->endTransaction();
  EXPECT_EQ(listener->told, (QStringList{"end", "1", "end", "outermost", "0"}));
}

struct Listener : OdDgElementReactor {
  QStringList told;
  void appendUndone(OdDgElement*) override { told << "append undone"; }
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
    // Two changes give a single "opened"; "modified" waits until the pointer is released.
    EXPECT_EQ(listener->told, QStringList{"opened"});
  }
  EXPECT_EQ(listener->told, (QStringList{"opened", "modified"}));
  listener->told.clear();
  database->startTransaction();
  line.openElement(kOdDgForWrite)->erase();
  // Within a transaction the news of an erasure is held back until the transaction ends.
  EXPECT_TRUE(listener->told.isEmpty());
  database->endTransaction();
  EXPECT_EQ(listener->told, (QStringList{"erased", "modified"}));

  // An element that was announced before its transaction was aborted.
  const OdDgElementPtr fresh = element("fresh");
  fresh->addReactor(listener);
  database->startTransaction();
  database->addElement(fresh);
  // Giving up write access announces the element while the transaction is still open. Those calls
  // are cleared, so the list shows only what the abort causes.
  fresh->downgradeToRead();
  listener->told.clear();
  database->abortTransaction();
  EXPECT_EQ(listener->told, (QStringList{"undone", "append undone", "erased", "modified"}));
}

}  // namespace
