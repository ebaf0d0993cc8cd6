// Copies of elements: within a design, and in another one whose levels and colours differ.
#include <gtest/gtest.h>

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/xattributes/OdDgBinXMLXAttribute.h"
#include "tests/dgn/elements/Bytes.h"
#include "tests/support/newDesign.h"

namespace {

// Copies a line, along with its level, linkages and attributes, and checks what the copy keeps,
// translates or leaves out. The constructor sets up the second design and puts the line into the
// first one's active model, so a test starts with an element that has an id and can be changed
// before it is copied. copyAbroad() then clones it into the second design and returns what the
// mapping holds for it. The last tests use no mapping and work on copyFrom() and readFromFiler()
// directly.
struct Copies : NewDesign {
  OdDgModelPtr model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  OdDgDatabasePtr other = odNew<OdDgDatabase>();
  OdDgIdMappingPtr mapping = OdDgIdMapping::createObject();
  OdDgLine3dPtr line = OdDgLine3d::createObject();
  Copies() {
    other->initializeNewDatabase(true);
    model->addElement(line);
  }

  // Null if the mapping has no copy of the line, as when it shares elements. A test that has used
  // the mapping for another copy must replace it before this call.
  OdDgElementPtr copyAbroad() {
    database->cloneElementsToOwnerId({line->elementId()}, other->getActiveModelId(), *mapping);
    return mapping->findCopy(line->elementId()).openElement();
  }
  // Hands back the record itself, as the tests compare its id and change its flags.
  static OdDgLevelTableRecordPtr addLevel(OdDgDatabase& to, const char* name) {
    const auto level = OdDgLevelTableRecord::createObject();
    level->setName(name);
    to.getLevelTable(kOdDgForWrite)->add(level);
    return level;
  }
};

TEST_F(Copies, AMappingThatSharesElementsAnswersThemThemselves) {
  const OdDgElementId id = line->elementId();
  // Closed for writing first, so that the write access found below can only come from
  // wblockClone().
  line->downgradeToRead();
  mapping->setContext(mapping->kSharesElements);
  mapping->setDestDb(other);
  EXPECT_EQ(line->wblockClone(*mapping).get(), line.get());
  EXPECT_TRUE(line->isWriteEnabled());
  EXPECT_FALSE(line->isCloneResult());

  // Sharing makes no copy, so nothing is found for the line, and it stays where it was with the id
  // it had.
  EXPECT_FALSE(copyAbroad());
  EXPECT_EQ(line->elementId(), id);
  EXPECT_EQ(line->ownerId(), model->elementId());

  mapping->assign({id, other->getActiveModelId()});  // something stands for it by now
  EXPECT_FALSE(line->wblockClone(*mapping));
}

TEST_F(Copies, UseTheLevelThatTheOtherDesignHasUnderTheName) {
  // Keeps "Walls" from having the same number in both designs, so the level has to be found by
  // name.
  addLevel(*other, "Doors");
  const OdDgLevelTableRecordPtr theirs = addLevel(*other, "Walls");
  // Cleared so that the flag, when set at the end, shows that the clone marked the level as used.
  theirs->setIsUsedFlag(false);
  line->setLevelId(addLevel(*database, "Walls")->elementId());
  EXPECT_EQ(OdDgGraphicsElement::cast(copyAbroad())->getLevelId(), theirs->elementId());
  EXPECT_TRUE(theirs->getIsUsedFlag());
}

TEST_F(Copies, KeepTheColoursOfTheirPropertiesInAnotherPalette) {
  constexpr uint32_t kBlue = 1, kRed = 3;
  OdDgPalette palette = getDefaultColorTable();
  // Red is 3 in the source and 1 in the other design, so an index that stands for a colour has to
  // change from 3 to 1.
  std::swap(palette[kBlue], palette[kRed]);
  const auto table = OdDgColorTable::createObject();
  table->setPalette(palette);
  other->addNonModelElement(table);

  using Color = OdDgBECXMLColor;
  Color red, noColor;
  red.flags = Color::kIndex;
  // Carries the same index as `red` but a special code as well, and then the index is not
  // translated: it stays 3 in the copy.
  noColor.flags = Color::kIndex | Color::kSpecialCode;
  noColor.specialCode = 9;
  red.index = noColor.index = kRed;
  OdDgBinXMLNode inner("Symbology"), root("Door");
  inner.addValue(OdDgBinXMLValue("Color", red));
  root.addValue(OdDgBinXMLValue("Id", noColor));
  root.addNode(inner);
  OdDgBinXMLXAttribute properties;
  properties.setName("Doors");
  properties.setRootNode(root);
  line->addXAttribute(&properties);

  // Reads the index of "Id" and then that of "Color", by position: the value was added to the root
  // before the nested node, so they are items 0 and 1.
  const auto indexesOf = [](const OdDgElement& e) {
    const auto x = e.findXAttribute<OdDgBinXMLXAttribute>();
    const auto index = [](const OdDgBinXMLItemPtr& item) {
      return item->asValue()->getValue().get<Color>()->index;
    };
    return std::pair(index(x->getRootNode()->getItem(0)),
                     index(x->getRootNode()->getItem(1)->asNode()->getItem(0)));
  };
  EXPECT_EQ(indexesOf(*copyAbroad()), std::pair(kRed, kBlue));
  EXPECT_EQ(indexesOf(*line), std::pair(kRed, kRed));
}

TEST_F(Copies, LeaveOutDependenciesThatArentToBeCopied) {
  for (const uint16_t copyOption : {0, 1}) {
    OdDgDepLinkageElementId link;
    // The key tells the two apart later: option 0 has key 1 and is to be left out, option 1 has
    // key 2 and is to be kept.
    link.setApplicationKey(copyOption + 1);
    link.setCopyOption(copyOption);
    link.appendRoot(line->elementId().getHandle());
    line->addLinkage(&link);
  }
  database->cloneElementsWithinDatabase({line->elementId()}, model->elementId(), *mapping);
  // The entries of a braced list are evaluated in order, so the copy within the design is fetched
  // before the mapping is replaced for the one abroad.
  for (const OdDgElementPtr& copy : {mapping->findCopy(line->elementId()).openElement(),
                                     (mapping = odNew<OdDgIdMapping>(), copyAbroad())}) {
    EXPECT_FALSE(findDependencyLinkage(*copy, 1));
    EXPECT_TRUE(findDependencyLinkage(*copy, 2));
  }
}

TEST_F(Copies, BringAlongBothElementsOfACrossing) {
  const uint64_t first = model->addElement(OdDgLine3d::createObject()).getHandle(),
                 second = model->addElement(OdDgLine3d::createObject()).getHandle();
  // 0x0900 is (2 << 10) | 0x100, the bit for copying together with the number 2 in the bits that
  // hold the kind.
  constexpr uint16_t kCopiedPoints = 0x0900, kCrossing = 2;
  line->addLinkageFromData(
      OdDgDependencyLinkage::kPrimaryId,
      Bytes().u16({1, 0, kCopiedPoints, 1, kCrossing}).zeros(6).u64({first, second, 0, 0}));
  const std::vector<uint64_t> named = findDependencyLinkage(*copyAbroad(), 1)->getElementIds();
  const auto copyOf = [&](uint64_t handle) {
    return mapping->findCopy(database->getElementId(handle)).getHandle();
  };
  EXPECT_TRUE(copyOf(first) && copyOf(second));
  // Both handles are translated to those of the copies and keep their order.
  EXPECT_EQ(named, (std::vector<uint64_t>{copyOf(first), copyOf(second)}));
}

TEST_F(Copies, OfDependenciesOfAnUnknownKindAreMadeAsTheseAsk) {
  constexpr uint16_t kKind7 = 7 << 10, kCopied = 0x100;
  // Nothing is known of how this kind lays out its data, so 5 and 6 must come through byte for
  // byte, even if they could be handles. The bit kCopied alone decides whether the linkage is
  // copied, and the second one lacks it.
  const Bytes kept = Bytes().u16({1, 0, kKind7 | kCopied, 1}).u64({5, 6}).zeros(4);
  line->addLinkageFromData(OdDgDependencyLinkage::kPrimaryId, kept);
  line->addLinkageFromData(OdDgDependencyLinkage::kPrimaryId,
                           Bytes().u16({2, 0, kKind7, 1}).u64({5, 6}));
  const auto copied = copyAbroad()->getLinkages(OdDgDependencyLinkage::kPrimaryId);
  ASSERT_EQ(copied.size(), 1u);
  EXPECT_EQ(copied[0]->getData(), kept);
}

TEST_F(Copies, OfACellReplaceWhatAnotherHolds) {
  const auto source = OdDgCellHeader3d::createObject(), target = OdDgCellHeader3d::createObject();
  source->add(OdDgLine3d::createObject());
  target->add(OdDgShape3d::createObject());
  model->addElement(target);
  // Reads the components anew at each call, since they change under the same target.
  const auto typesIn = [&] {
    std::vector<int> types;
    target->components()->forEach(kOdDgForRead,
                                  [&](OdDgElement& e) { types.push_back(e.getElementType()); });
    return types;
  };
  database->startTransaction();
  // The components of the target are replaced and not added to: the shape goes and the line comes.
  // The abort has to bring the shape back.
  target->copyFrom(source);
  EXPECT_EQ(typesIn(), std::vector<int>{OdDgType::kLine});
  database->abortTransaction();
  EXPECT_EQ(typesIn(), std::vector<int>{OdDgType::kShape});
}

TEST_F(Copies, AreReadOnlyIntoWhatIsOpenForWrite) {
  const auto longer = OdDgLine3d::createObject();
  longer->setEndPoint({5, 0, 0});
  OdByteWriter record;
  // The record comes from another line, so it fits the class, and the refusal below is due to how
  // `line` is opened.
  longer->writeToFiler(record, OdDgFiler::kCopy);
  line->downgradeToRead();
  EXPECT_THROW(line->readFromFiler(OdByteReader(record.bytes), OdDgFiler::kCopy, database),
               OdError);
  // The end point is still the origin and not 5, so the call threw before it changed anything.
  EXPECT_EQ(line->getEndPoint(), OdGePoint3d());
}

}  // namespace
