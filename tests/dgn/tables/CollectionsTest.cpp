// What a design keeps beside its models under names: groups, colour books, templates, links, data.
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/itemtypes/OdDgColorBook.h"
#include "dgn/source/itemtypes/OdDgElementTemplate.h"
#include "dgn/source/itemtypes/OdDgLinkSet.h"
#include "dgn/source/materials/OdDgMaterialTable.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgDgnStoreHeader.h"
#include "dgn/source/tables/OdDgDictionaryTable.h"
#include "dgn/source/tables/OdDgMatrix.h"
#include "dgn/source/tables/OdDgNamedGroup.h"
#include "dgn/source/tables/OdDgTagDefinitionXml.h"
#include "dgn/source/xattributes/OdDgDgnLinkNodeXAttribute.h"
#include "tests/support/newDesign.h"

namespace {

// Puts named things beside the models of a new design, sends it through a file and compares what
// comes back. find() looks up an element of the wanted kind by name and opens it. Elements join
// the design before their handles are used elsewhere, since groups, parents and members refer to
// each other by handle.
struct Collections : NewDesign {
  template <class T>
  static OdSmartPtr<T> find(OdDgDatabase& database, const OdString& name) {
    // The type of what getAt() returns depends on T, so the word template is needed for open<T> to
    // be parsed as a call.
    return OdDgNonDBROCollection<T>(database).getAt(name).template open<T>();
  }
};

TEST_F(Collections, ReferToTheirMembers) {
  struct Handles : OdDgReferenceVisitor {
    std::vector<uint64_t> all;
    void element(uint64_t& handle) override { all.push_back(handle); }
    void model(uint32_t&) override {}
    void color(uint32_t&) override {}
    void record(int, uint32_t&) override {}
  } referred;
  OdDgColorBookTable books(*database);
  const auto kept = OdDgColorBook::createObject(), erased = OdDgColorBook::createObject();
  // The erased book goes in first, so a walk that did not skip it would yield its handle ahead of
  // the other.
  for (const auto& book : {erased, kept}) books.add(book);
  erased->erase();
  books.copySymbologyTo(referred);
  EXPECT_EQ(referred.all, std::vector<uint64_t>{kept->elementId().getHandle()});
}

TEST_F(Collections, ColourBooks) {
  const auto book = OdDgColorBook::createObject();
  book->setName("RAL");
  // Three different bytes would show a swap of red and blue, and the umlaut a loss of characters
  // in the name.
  book->addEntry({"Verkehrsrot \u00e4", 0x1A06C1});
  book->addEntry({"Schwarz", 0});
  OdDgColorBookTable(*database).add(book);
  const auto again = find<OdDgColorBook>(*throughFile(), "ral");
  ASSERT_TRUE(again);
  ASSERT_EQ(again->getEntryCount(), 2u);
  EXPECT_EQ(again->getEntry(0).name, "Verkehrsrot \u00e4");
  EXPECT_EQ(again->getEntry(0).color, 0x1A06C1u);
}

TEST_F(Collections, TemplatesAreNumberedWithinTheirGroup) {
  OdDgElementTemplateTable templates(*database);
  // A group handle of 0 makes the element itself a group at the top, any other a template below
  // that parent. The parent is set before add(), as the number depends on it.
  const auto add = [&](const char* name, uint64_t group) {
    const auto e = OdDgElementTemplate::createObject();
    e->setName(name);
    e->setGroup(!group);
    e->setParentHandle(group);
    templates.add(e);
    return e;
  };
  const auto group = add("Walls", 0);
  const uint64_t handle = group->elementId().getHandle();
  EXPECT_EQ(add("Thin", handle)->getTemplateId(), 1u);
  EXPECT_EQ(add("Thick", handle)->getTemplateId(), 2u);
  // Second at the top behind "Walls"; the templates within that do not count.
  EXPECT_EQ(add("Doors", 0)->getTemplateId(), 2u);
  const auto thick = find<OdDgElementTemplate>(*throughFile(), "Thick");
  ASSERT_TRUE(thick);
  EXPECT_EQ(thick->getParentHandle(), handle);
  EXPECT_EQ(thick->getTemplateId(), 2u);
  EXPECT_FALSE(thick->isGroup());
}

TEST_F(Collections, LinkSetsAreCalledAsTheirRoot) {
  const auto links = OdDgLinkSet::createObject();
  // The set is called after the node whose parent is 0, though it stands second. No node here has
  // the number 10000, which must not keep the root from being found.
  const std::pair<const char*, int> nodes[] = {{"Leaf", 1}, {"Plans", 0}, {"Lost", 10000}};
  for (const auto& [name, parent] : nodes) {
    OdDgDgnLinkNodeXAttribute x;
    x.setXmlString(
        odFormat("<DgnLinkNode><NodeData><Name>%s</Name><ParentAttrID>%d</ParentAttrID>"
                 "<Handler>LinkFolder</Handler>"
                 "</NodeData><HandlerData/></DgnLinkNode>",
                 name, parent));
    links->addXAttribute(&x);
  }
  OdDgLinkSetTable(*database).add(links);
  EXPECT_TRUE(find<OdDgLinkSet>(*throughFile(), "Plans"));
}

TEST_F(Collections, NamedGroupsHoldAndDrawTheirMembers) {
  const auto line = OdDgLine3d::createObject();
  line->setEndPoint({3, 4, 5});
  database->getActiveModelId().open<OdDgModel>(kOdDgForWrite)->addElement(line);
  const uint64_t handle = line->elementId().getHandle();
  const auto group = OdDgNamedGroupHeader::createObject();
  group->setName("Group");
  database->addNonModelElement(group);
  EXPECT_TRUE(group->addMember({{handle}, 5}));
  // The path identifies a member, so the same path with another value is refused.
  EXPECT_FALSE(group->addMember({{handle}, 6}));
  // Paths of more than one handle need the flag that is set next.
  EXPECT_FALSE(group->addMember({{handle, 77}, 0}));
  group->setAllowNestedPathsFlag(true);
  EXPECT_TRUE(group->addMember({{handle, 77}, 0}));
  EXPECT_TRUE(group->addMember({{handle, 77, 78}, 1}));
  // A group may be its own member, so working out the extents below must not follow it for ever.
  EXPECT_TRUE(group->addMember({{group->elementId().getHandle()}, 0}));  // itself
  EXPECT_TRUE(group->setMember(0, {{handle}, 8}));

  const OdDgDatabasePtr loaded = throughFile();
  const auto again = find<OdDgNamedGroupHeader>(*loaded, "group");
  ASSERT_TRUE(again);
  ASSERT_EQ(again->getMemberCount(), 4u);
  EXPECT_EQ(again->getMember(0).value, 8u);
  // Loading does not keep the order of adding: this path was added third and is now the last.
  EXPECT_EQ(again->getMember(3).path, (std::vector<uint64_t>{handle, 77, 78}));
  OdGeExtents3d extents;
  EXPECT_EQ(again->getGeomExtents(extents), eOk);
  EXPECT_EQ(extents.max, OdGePoint3d(3, 4, 5));
}

TEST_F(Collections, ANamedGroupThatIsChangedKeepsItsOtherDependencies) {
  const auto group = OdDgNamedGroupHeader::createObject();
  group->setName("Group");
  database->addNonModelElement(group);
  // The component gets two dependency linkages: one whose roots carry values and count as members,
  // and one of another kind that has to outlive the rewriting of the first.
  OdDgDepLinkageElementIdV members;
  members.appendRoot({70, 1});
  members.appendRoot({71, -1});
  OdDgDepLinkageElementId other;
  other.appendRoot(72);
  const auto component = OdDgNamedGroupComponent::createObject();
  component->addLinkage(&members);
  component->addLinkage(&other);
  group->components()->append(component);
  EXPECT_TRUE(group->removeMember(0));
  group->setOption2(3);
  // The clone shows that the removal holds before anything is saved.
  EXPECT_EQ(OdSmartPtr<OdDgNamedGroupHeader>(group->clone())->getMemberCount(), 1u);

  const OdDgDatabasePtr loaded = throughFile();
  const auto again = find<OdDgNamedGroupHeader>(*loaded, "Group");
  ASSERT_EQ(again->getMemberCount(), 1u);
  // The -1 of handle 71, read as unsigned.
  EXPECT_EQ(again->getMember(0).value, 0xFFFFFFFF);
  EXPECT_EQ(again->getOption1() + again->getOption3(), 0);
  EXPECT_EQ(again->getOption2(), 3);
  EXPECT_TRUE(
      again->components()->ids().at(0).openElement()->findLinkage<OdDgDepLinkageElementId>());
}

TEST_F(Collections, StoresKeepDataOfAnySize) {
  // The header holds the first 1460 bytes and the components the rest, 1460 at a time: 1461 bytes
  // need one component and 4380, three times 1460, need two.
  for (size_t size : {0, 1460, 1461, 4380}) {
    SCOPED_TRACE(size);
    const auto store = OdDgDgnStoreHeader::createObject();
    database->addNonModelElement(store);
    std::vector<uint8_t> data(size);
    // The pattern repeats after 256 bytes, which does not divide 1460, so pieces in the wrong
    // order would show.
    for (size_t i = 0; i < size; ++i) data[i] = uint8_t(i * 7);
    // The second call has to replace these bytes wholly, even with empty data.
    store->setData({1, 2, 3});
    store->setData(data);
    const OdDgDatabasePtr loaded = throughFile();
    const auto again =
        loaded->getElementId(store->elementId().getHandle()).open<OdDgDgnStoreHeader>();
    ASSERT_TRUE(again);
    EXPECT_EQ(again->getData(), data);
    EXPECT_EQ(again->components()->ids().size(), size ? (size - 1) / 1460 : 0);
  }
  OdDgTagDefinitionXml xml;
  xml.setXmlString("ab");
  // 26 is the length of the whole, and 6 that of "ab" with its closing zero in UTF-16.
  const std::vector<uint8_t> plain = {1, 0, 0, 0, 26, 0, 0, 0,  18, 0,  0, 0, 0,
                                      0, 0, 0, 6, 0,  0, 0, 97, 0,  98, 0, 0, 0};
  EXPECT_EQ(xml.writeToBytes(), plain);
  xml.setCompressedFlag(true);
  xml.setBinaryData({9});
  OdDgTagDefinitionXml again;
  again.readFromBytes(xml.writeToBytes());
  EXPECT_EQ(again.getXmlString(), "ab");
  EXPECT_EQ(again.getBinaryData(), xml.getBinaryData());
  EXPECT_TRUE(again.getCompressedFlag());
}

TEST_F(Collections, ProgramsFindWhatTheyHaveKept) {
  const auto entry = OdDgDictionaryTableRecord::createObject();
  entry->setName("home");
  entry->setElementHandle(12);
  entry->setEntryId(3);  // files have no place for one
  EXPECT_EQ(entry->getEntryId(), entry->kNoEntryId);
  database->getDictionaryTable(kOdDgForWrite)->add(entry);
  const auto program = OdDgRegAppTableRecord::createObject();
  program->setName("KELMO");
  program->setData({1, 2, 3, 4});
  database->getRegAppTable(kOdDgForWrite)->add(program);
  const auto steel = OdDgMaterialTableRecord::createObject(),
             again = OdDgMaterialTableRecord::createObject();
  // The second material has the name and palette of the first and gets the same number, 2, rather
  // than the next one.
  for (const auto& material : {steel, again}) {
    material->setName("Steel");
    material->setPaletteName("metals");
    database->getMaterialTable(kOdDgForWrite)->add(material);
    EXPECT_EQ(material->getEntryId(), 2u);
  }

  const OdDgDatabasePtr loaded = throughFile();
  const auto record = [&](const auto& table, const char* name) {
    return table->getAt(OdString(name)).openElement();
  };
  const auto home = OdDgDictionaryTableRecord::cast(record(loaded->getDictionaryTable(), "home"));
  ASSERT_TRUE(home);
  EXPECT_EQ(home->getElementHandle(), 12u);
  const auto app = OdDgRegAppTableRecord::cast(record(loaded->getRegAppTable(), "KELMO"));
  ASSERT_TRUE(app);
  EXPECT_EQ(app->getData(), (std::vector<uint8_t>{1, 2, 3, 4}));
  EXPECT_TRUE(record(loaded->getMaterialTable(), "Steel"));
}

TEST_F(Collections, RowsOfNumbersHaveTheirLimits) {
  const auto header = OdDgMatrixHeader::createObject();
  EXPECT_THROW(header->setKind(0), OdError);
  EXPECT_THROW(header->setEntriesPerRow(-1), OdError);
  database->addNonModelElement(header);
  const auto numbers = OdDgMatrixDoubleData::createObject();
  // One value more than a piece can hold. The assignment takes it and saving throws; with one
  // value less the same design can be saved, so the failure leaves it usable.
  std::vector<double> values(OdDgMatrixDoubleData::getMaxValueCount() + 1, 0.5);
  numbers->getValuesForWrite() = values;
  // This count is kept as told and not worked out from the values.
  numbers->setDeclaredCount(7);
  numbers->setFormatBit8(true);
  header->components()->append(numbers);
  EXPECT_THROW(throughFile(), OdError);
  values.pop_back();
  numbers->getValuesForWrite() = values;
  const auto again =
      throughFile()->getElementId(numbers->elementId().getHandle()).open<OdDgMatrixDoubleData>();
  ASSERT_TRUE(again);
  EXPECT_EQ(again->getValues(), values);
  EXPECT_EQ(again->getDeclaredCount(), 7);
  // 0x100 is bit 8; the 0x10 is there without it.
  EXPECT_EQ(again->getFormat(), 0x110u);
}

TEST_F(Collections, APointThatLiesInTwoPiecesOfAMatrixMovesAsOne) {
  const auto matrix = OdDgMatrixHeader::createObject();
  matrix->setValuesPerEntry(3);
  matrix->setKind(matrix->kPoints);
  const auto first = OdDgMatrixDoubleData::createObject(),
             second = OdDgMatrixDoubleData::createObject();
  // The points are (1, 2, 3) and (4, 5, 6), the second cut behind its x. Piece by piece, the 5
  // would pass for an x and become 15; as the y that it is, it becomes 25.
  first->getValuesForWrite() = {1, 2, 3, 4};
  second->getValuesForWrite() = {5, 6};
  matrix->add(first);
  matrix->add(second);
  EXPECT_EQ(matrix->transformBy(OdGeMatrix3d::translation({10, 20, 30})), eOk);
  EXPECT_EQ(first->getValues(), (std::vector<double>{11, 22, 33, 14}));
  EXPECT_EQ(second->getValues(), (std::vector<double>{25, 36}));
}

}  // namespace
