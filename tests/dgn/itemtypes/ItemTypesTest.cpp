// Libraries of item types, and the items that elements are.
#include "dgn/source/cells/OdDgTagDefinitionSet.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/itemtypes/OdDgEcName.h"
#include "dgn/source/itemtypes/OdDgElementIdPath.h"
#include "dgn/source/itemtypes/OdDgElementTemplate.h"
#include "dgn/source/itemtypes/OdDgItemTypeInstance.h"
#include "dgn/source/itemtypes/OdDgItemTypeLibrary.h"
#include "dgn/source/models/OdDgModel.h"
#include "tests/support/newDesign.h"
#include "tests/support/samples.h"

namespace {

using ItemTypes = NewDesign;
using Value = OdDgItemTypePropertyInstanceValue;

TEST_F(ItemTypes, NamesAreEscaped) {
  const std::pair<const char*, const char*> cases[] = {{"Door_1", "Door_1"},
                                                       {"Title Block", "Title__x0020__Block"},
                                                       {"1st", "__x0031__st"},
                                                       {"Tür", "T__x00FC__r"}};
  for (const auto& [text, name] : cases) {
    EXPECT_EQ(makeValidEcName(text), name);
    EXPECT_EQ(decodeEcName(name), text);
  }
}

TEST_F(ItemTypes, ANewLibraryAndAnItemOfItSurviveAFile) {
  const auto width = OdDgItemTypeProperty::createObject();
  width->setName("Width");
  width->setType(OdDgItemTypePropertyValue::kDouble);
  OdDgItemTypePropertyValue usual;
  usual.setDouble(0.9);
  width->setDefaultValue(usual);
  const auto door = OdDgItemType::createObject();
  door->setName("Door");
  door->addProperty(width);
  const auto library = OdDgItemTypeLibrary::createObject();
  EXPECT_FALSE(library->setName("Möbel & <Türen>"));
  library->addItemType(door);
  database->getTagDefinitionSetTable()->add(library);

  Value number, list, size;
  number.setDouble(1.25);
  list.setInt32Array({1, 70000});
  size.setComplexProperty({{"Height", number}});
  OdDgItemTypeInstance item;
  item.setLibraryName(library->getName());
  item.setItemTypeName("Door");
  item.addPropertyInstance({"Width", number});
  item.addPropertyInstance({"Keys", list});
  item.addPropertyInstance({"Size", size});
  const auto line = odNewInForm<OdDgLine>(true);
  database->getDefaultModelId().open<OdDgModel>(kOdDgForWrite)->addElement(line);
  const auto items = OdDgItemTypesGraphicsElementPE::cast(line.get());
  items->addItemTypeInstance(*line, item);

  const OdDgDatabasePtr again = throughFile();
  const auto found = OdDgItemTypeLibrary::find(*again, library->getName());
  ASSERT_TRUE(found);
  EXPECT_EQ(found->getDisplayLabel(), "Möbel & <Türen>");
  ASSERT_TRUE(found->getItemTypeByName("Door"));
  EXPECT_EQ(found->getItemType(0)->getPropertyByName("Width")->getDefaultValue().getDouble(), 0.9);
  const OdDgItemTypeInstance read = items->getItemTypeInstance(
      *again->getElementId(line->elementId().getHandle()).openElement(), 0);
  EXPECT_EQ(read.getLibraryId(), found->elementId().getHandle());
  EXPECT_EQ(read.getItemTypeName(), "Door");
  EXPECT_EQ(read.getPropertyInstance(0).getValue().getDouble(), 1.25);
  EXPECT_EQ(read.getPropertyInstance(1).getValue().getInt32Array(),
            (std::vector<int32_t>{1, 70000}));
  EXPECT_EQ(read.getPropertyInstance(2).getValue().getComplexProperty().at(0).getName(), "Height");
}

TEST_F(ItemTypes, ATextThatIsNoSchemaIsRefused) {
  const auto container = OdDgXMLSchemaContainer::createObject();
  for (const OdString& text :
       {OdString("<ECSchema"), OdString("<Other/>"), OdString("<a>").repeated(100000)})
    EXPECT_THROW(container->setSchemaXmlText(text), OdError);
}

TEST_F(ItemTypes, TheParametersOfATemplateSurviveAFile) {
  OdDgTemplateParameter levels;
  for (const char* name : {"Levels", "Level", "Value"}) levels.addPathName(name);
  for (const char* name : {"Walls", "Doors"}) {
    OdDgTemplateParameterValue value;
    value.setType(value.kString);
    value.setString(name);
    levels.addValue(value);
  }
  const auto made = OdDgElementTemplate::createObject();
  EXPECT_THROW(made->addParameter(levels), OdError);  // a group has none
  made->setGroup(false);
  made->setName("Wall");
  made->addParameter(levels);
  OdDgElementTemplateTable(*database).add(made);

  const OdDgDatabasePtr again = throughFile();
  const auto read = OdDgElementTemplateTable(*again).getAt("Wall").open<OdDgElementTemplate>();
  ASSERT_TRUE(read);
  ASSERT_EQ(read->getParameterCount(), 1u);
  EXPECT_EQ(read->getParameter(0).getPathName(1), "Level");
  EXPECT_EQ(read->getParameter(0).getValue(1).getString(), "Doors");
}

TEST_F(ItemTypes, APathOfIdsCanBeEdited) {
  const auto path = OdDgElementIdPath::createObject();
  for (const uint64_t handle : {5, 6, 7}) path->addHandle(handle);
  path->removeHandle(0);
  path->setHandle(9, 1);
  path->setHandle(9, 2);
  EXPECT_EQ(path->getCount(), 2u);
  EXPECT_EQ(path->getHandle(0), 6u);
  EXPECT_EQ(path->getHandle(1), 9u);
}

TEST_F(ItemTypes, ThoseOfARealFileGiveTheirValuesAndKeepThemWhenTheLibraryChanges) {
  REQUIRE_SAMPLE(path, "dgn/item-types.dgn");
  database = odNew<OdDgDatabase>();
  database->readFile(path);
  const OdDgElementPtr host = database->getElementId(41269).openElement();
  const auto item = OdDgItemTypesGraphicsElementPE::cast(host.get())->getItemTypeInstance(*host, 0);
  OdString title;
  for (const auto& property : item.properties())
    if (property.getName() == "Title") title = property.getValue().getString();
  EXPECT_TRUE(title.startsWith("Plan")) << qPrintable(title);

  const auto library = database->getElementId(134656).open<OdDgItemTypeLibrary>(kOdDgForWrite);
  ASSERT_TRUE(library);
  ASSERT_FALSE(library->isRawDataMode());
  const OdString before = library->getSchemaXmlText();
  library->setDescription("Changed");
  const OdDgDatabasePtr again = throughFile();
  const auto changed = again->getElementId(134656).open<OdDgItemTypeLibrary>();
  EXPECT_EQ(changed->getDescription(), "Changed");
  for (const char* tag :
       {"<ECClass ", "<ECProperty ", "<ECCustomAttributes>", "<ECSchemaReference "})
    EXPECT_EQ(changed->getSchemaXmlText().count(tag), before.count(tag)) << tag;
}

}  // namespace
