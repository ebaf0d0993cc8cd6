// What the maintenance passes erase, and what they leave.
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/cells/OdDgTagDefinitionSet.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdDgMaintenance.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/itemtypes/OdDgElementTemplate.h"
#include "dgn/source/itemtypes/OdDgItemTypeInstance.h"
#include "dgn/source/itemtypes/OdDgItemTypeLibrary.h"
#include "dgn/source/linestyles/OdDgLineStyleTable.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgDimStyleTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/text/OdDgText.h"
#include "dgn/source/text/OdDgTextNode.h"
#include "tests/support/newDesign.h"

namespace {

// Each test fills the new design through the helpers, passes the elements it watches to after(),
// and compares the marks, one letter for each element in the order given.
struct Maintenance : NewDesign {
  OdDgModelPtr model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);

  template <class T>
  OdSmartPtr<T> addTo(OdDgElement* owner = nullptr) {
    const auto e = T::createObject();
    // With an owner the element becomes a component of it; otherwise it lies in the model itself.
    // The cast gives both branches the type void.
    owner ? owner->components()->append(e) : (void)model->addElement(e);
    return e;
  }
  OdDgElementPtr addText(const char* string, OdDgElement* owner = nullptr) {
    const auto text = addTo<OdDgText3d>(owner);
    text->setText(string);
    return text;
  }
  template <class Record, class Table>
  OdSmartPtr<Record> addRecord(const char* name) {
    const auto record = Record::createObject();
    record->setName(name);
    database->getTable<Table>(kOdDgForWrite)->add(record);
    return record;
  }
  template <class T>
  OdSmartPtr<T> addNamed(const char* name) {
    const auto e = T::createObject();
    e->setName(name);
    database->addNonModelElement(e);
    return e;
  }
  // A letter for each: x is erased.
  std::string after(uint32_t flags, const std::vector<OdDgElementPtr>& elements) {
    // Ids are taken before the passes run, while the elements still have them. emplace keeps an id
    // from an earlier call, so the same list can be passed again and still shows x for what went
    // before.
    for (const OdDgElementPtr& e : elements) ids_.emplace(e.get(), e->elementId());
    database->runMaintenancePasses(flags);
    std::string marks;
    for (const OdDgElementPtr& e : elements) marks += ids_.at(e.get()).isErased() ? 'x' : '-';
    return marks;
  }
  std::map<OdDgElement*, OdDgElementId> ids_;  // an erased element forgets its own
};

TEST_F(Maintenance, EmptyTextsAndCellsGo) {
  const auto outer = addTo<OdDgCellHeader3d>(), inner = addTo<OdDgCellHeader3d>(outer);
  const auto node = addTo<OdDgTextNode3d>(inner);
  const OdDgTextPtr lineToSignOn = addText("   ");
  lineToSignOn->setUnderlineFlag(true);
  // In order: an empty text in a node in the inner cell, the node, both cells, then texts of
  // spaces, of a tab, and of underlined spaces.
  const std::vector<OdDgElementPtr> all{addText("", node), node,          inner,       outer,
                                        addText("  "),     addText("\t"), lineToSignOn};
  // Bits outside the known passes do nothing, and neither cell is empty while it holds something.
  EXPECT_EQ(after(~kAllMaintenancePasses | kEraseEmptyCells, all), "-------");
  // Blank means plain spaces only: the empty text, the tab and the underlined spaces stay.
  EXPECT_EQ(after(kEraseBlankTexts, all), "----x--");
  // The empty text goes, and with it the node and the inner cell that it leaves empty. The outer
  // cell becomes empty only through this run and goes in the next one.
  EXPECT_EQ(after(kEraseEmptyTexts | kEraseEmptyCells, all), "xxx-x--");
  EXPECT_EQ(after(kEraseEmptyCells, all), "xxxxx--");
}

TEST_F(Maintenance, DefinitionsKeepWhatTheyUseWhileTheyAreUsed) {
  const auto a = addNamed<OdDgSharedCellDefinition>("A"),
             b = addNamed<OdDgSharedCellDefinition>("B");
  const auto level = addRecord<OdDgLevelTableRecord, OdDgLevelTable>("Inside");
  const auto placed = addTo<OdDgSharedCellReference>();
  placed->setDefinitionName("A");
  // A and B place each other, so each has a user even when nothing in the model places either.
  addTo<OdDgSharedCellReference>(a)->setDefinitionName("B");
  addTo<OdDgSharedCellReference>(b)->setDefinitionName("A");
  addTo<OdDgLine3d>(b)->setLevelEntryId(level->getEntryId());
  const std::vector<OdDgElementPtr> all{a,
                                        b,
                                        level,
                                        addNamed<OdDgSharedCellDefinition>("C"),
                                        database->getLevelTable()->openRecord(kDgDefaultLevel),
                                        database->getLevelTable()};
  // A is placed in the model, B lies in A, and the level is used by a line in B, so these three
  // stay; C has no user.
  EXPECT_EQ(after(kAllMaintenancePasses, all), "---x--");
  placed->erase();
  database->startTransaction();
  // Without the placed cell, A and B are used only by each other, which doesn't count, and the
  // level goes in the same run as B.
  EXPECT_EQ(after(kAllMaintenancePasses, all), "xxxx--");
  database->abortTransaction();
  // Aborting brings back A, B and the level, but not C, which was erased before the transaction
  // began. With no flags no pass runs, and the call only reads the marks.
  EXPECT_EQ(after(0, all), "---x--");
}

TEST_F(Maintenance, WhatNewElementsGetStays) {
  const auto addLevel = [&](const char* name) {
    return addRecord<OdDgLevelTableRecord, OdDgLevelTable>(name);
  };
  const auto addLineStyle = [&](const char* name) {
    return addRecord<OdDgLineStyleTableRecord, OdDgLineStyleTable>(name);
  };
  const auto level = addLevel("Active");
  const auto lineStyle = addLineStyle("Active");
  const auto header = database->openDesignFileHeader(kOdDgForWrite);
  // No element uses the active level or line style; being set in the header is enough to keep
  // them.
  header->setActiveLevelEntryId(level->getEntryId());
  header->setLineStyleInfo({lineStyle->getEntryId(), {}});
  EXPECT_EQ(after(kPurgeLevels | kPurgeLineStyles,
                  {level, addLevel("Spare"), lineStyle, addLineStyle("Spare")}),
            "-x-x");
}

TEST_F(Maintenance, ALevelStaysThatOnlyAReferenceLiesOn) {
  const auto used = addRecord<OdDgLevelTableRecord, OdDgLevelTable>("References"),
             spare = addRecord<OdDgLevelTableRecord, OdDgLevelTable>("Spare");
  addTo<OdDgReferenceAttachmentHeader>()->setLevelEntryId(used->getEntryId());
  EXPECT_EQ(after(kPurgeLevels, {used, spare}), "-x");
}

TEST_F(Maintenance, StylesKeepTheirAncestorsInWhateverOrder) {
  const auto add = [&](const char* name) {
    return addRecord<OdDgTextStyleTableRecord, OdDgTextStyleTable>(name);
  };
  const auto top = add("Top"), middle = add("Middle"), used = add("Used"),
             ofDimensions = add("Figures");
  middle->setParentTextStyleEntryId(top->getEntryId());
  used->setParentTextStyleEntryId(middle->getEntryId());
  addTo<OdDgText3d>()->setTextStyleId(used->getEntryId());
  const auto dimStyle = addRecord<OdDgDimStyleTableRecord, OdDgDimStyleTable>("Unused");
  dimStyle->setTextStyleEntryId(ofDimensions->getEntryId());
  const std::vector<OdDgElementPtr> all{top, middle, used, ofDimensions, dimStyle, add("Spare")};
  // Figures stays for the sake of a dimension style that is itself unused, since this run doesn't
  // purge dimension styles.
  EXPECT_EQ(after(kPurgeTextStyles, all), "-----x");
  // With both passes the dimension style goes too, and Figures loses its only user within the same
  // run.
  EXPECT_EQ(after(kPurgeTextStyles | kPurgeDimensionStyles, all), "---xxx");
}

TEST_F(Maintenance, TemplatesKeepThoseAboveAndBelow) {
  const auto add = [&](const char* name, const OdDgElement* parent) {
    const auto t = addNamed<OdDgElementTemplate>(name);
    if (parent) t->setParentHandle(parent->elementId().getHandle());
    return t;
  };
  const auto top = add("Top", nullptr), used = add("Used", top), below = add("Below", used);
  const auto ring = add("Ring", nullptr);
  // This template is its own parent: a walk upwards must still end, and the ring doesn't count as
  // a use.
  ring->setParentHandle(ring->elementId().getHandle());
  OdDgTemplateIdXAttribute link;
  link.setTemplateElementId(uint32_t(used->elementId().getHandle()));
  addTo<OdDgLine3d>(addTo<OdDgCellHeader3d>())->addXAttribute(&link);
  // A template in use keeps its parent and its children, but not the other children of its parent,
  // so Sibling goes while Top stays.
  EXPECT_EQ(after(kPurgeElementTemplates, {top, used, below, add("Sibling", top), ring}), "---xx");
}

TEST_F(Maintenance, ADefinitionStaysThatSomethingDependsOnWhetherTheLinkIsCopiedOrNot) {
  std::vector<OdDgElementPtr> all{addNamed<OdDgSharedCellDefinition>("Spare")};
  for (uint16_t copyOption : {0, 1}) {
    all.push_back(addNamed<OdDgSharedCellDefinition>(copyOption ? "Copied" : "Left"));
    OdDgDepLinkageElementId link;
    link.setCopyOption(copyOption);
    // Nothing places the new definition, so only this dependency can keep it.
    link.appendRoot(all.back()->elementId().getHandle());
    addTo<OdDgLine3d>()->addLinkage(&link);
  }
  EXPECT_EQ(after(kPurgeSharedCellDefinitions, all), "x--");
}

TEST_F(Maintenance, LibrariesStayWhoseItemsAreOnElementsOrInCells) {
  // The item refers to its library and type by name alone. Without a user the library has the same
  // content, but its item is put on no element.
  const auto addLibrary = [&](const char* name, OdDgElement* user) {
    const auto door = OdDgItemType::createObject();
    door->setName("Door");
    const auto library = OdDgItemTypeLibrary::createObject();
    (void)library->setName(name);
    library->addItemType(door);
    database->getTagDefinitionSetTable()->add(library);
    OdDgItemTypeInstance item;
    item.setLibraryName(library->getName());
    item.setItemTypeName("Door");
    if (user) OdDgItemTypesGraphicsElementPE::cast(user)->addItemTypeInstance(*user, item);
    return library;
  };
  const auto cell = addTo<OdDgCellHeader3d>();
  // A schema container lies in the same table as the libraries but must not be purged with them.
  const auto schema = OdDgXMLSchemaContainer::createObject();
  database->getTagDefinitionSetTable()->add(schema);
  const std::vector<OdDgElementPtr> all{addLibrary("OnLine", addTo<OdDgLine3d>()),
                                        addLibrary("InCell", addTo<OdDgLine3d>(cell)),
                                        addLibrary("Spare", nullptr), schema};
  EXPECT_EQ(after(kPurgeItemTypeLibraries, all), "--x-");
  cell->erase();
  // Erasing the cell takes the line in it away, and with that the last use of InCell.
  EXPECT_EQ(after(kPurgeItemTypeLibraries, all), "-xx-");
}

TEST_F(Maintenance, ReferencesGoWhoseFileIsMissing) {
  database->writeFile(folder.filePath("there.dgn"));
  const auto attach = [&](const char* name) {
    const auto attachment = addTo<OdDgReferenceAttachmentHeader>();
    attachment->setFileName(folder.filePath(name));
    return attachment;
  };
  // Opening for writing creates the file. It stays empty, so being there is enough to count as
  // found.
  QFile drawing(folder.filePath("there.dwg"));
  ASSERT_TRUE(drawing.open(QIODevice::WriteOnly));
  const std::vector<OdDgElementPtr> all{attach("there.dgn"), attach("there.dwg"),
                                        attach("missing.dgn"), attach("missing.dwg")};
  database->getHostAppServices().setReferenceFlag(false);
  // While the flag is off nothing is erased, not even attachments whose file is missing.
  EXPECT_EQ(after(kRemoveUnresolvedReferences, all), "----");
  database->getHostAppServices().setReferenceFlag(true);
  EXPECT_EQ(after(kRemoveUnresolvedReferences, all), "--xx");
}

}  // namespace
