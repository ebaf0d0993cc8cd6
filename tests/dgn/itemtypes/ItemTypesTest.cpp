// Libraries of item types, and the items that elements are.
#include <algorithm>
#include <utility>

#include "dgn/source/cells/OdDgTagDefinitionSet.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/itemtypes/OdDgEcName.h"
#include "dgn/source/itemtypes/OdDgElementIdPath.h"
#include "dgn/source/itemtypes/OdDgElementTemplate.h"
#include "dgn/source/itemtypes/OdDgItemTypeInstance.h"
#include "dgn/source/itemtypes/OdDgItemTypeLibrary.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgDgnStoreComponent.h"
#include "dgn/source/xattributes/OdDgBinXMLXAttribute.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/newDesign.h"
#include "tests/support/samples.h"

namespace {

using ItemTypes = NewDesign;
using Value = OdDgItemTypePropertyInstanceValue;

// Works for each class that has createObject and setName. The result belongs to no design until
// the caller adds it to one.
template <class T>
OdSmartPtr<T> named(const OdString& name) {
  const OdSmartPtr<T> made = T::createObject();
  made->setName(name);
  return made;
}

// The type is a double unless the caller says otherwise, which is enough for tests that care only
// about names.
OdDgItemTypePropertyPtr property(const OdString& name,
                                 uint32_t type = OdDgItemTypePropertyValue::kDouble) {
  const auto made = named<OdDgItemTypeProperty>(name);
  made->setType(type);
  return made;
}

// The words before the data in an element's own record.
OdDgStoreWords wordsOf(OdDgElement& library) {
  constexpr size_t kHeaderSize = 40;  // with the count of components
  const std::vector<uint8_t> record = recordOf(library);
  // Skips the header and lets the words read themselves from what follows, through the same fields
  // method that files use. The record must be at least as long as the header.
  OdDgFiler f{OdByteReader(record).slice(kHeaderSize, record.size() - kHeaderSize)};
  OdDgStoreWords words;
  words.fields(f);
  return words;
}

// A character that a name can't have becomes its code in four hex digits between "__x" and "__": a
// space is 0020, "ü" is 00FC. A digit is escaped only at the start, so "1st" changes while
// "Door_1" keeps its 1. Decoding has to give back the exact text.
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

// Takes a library with one type and a line with one item through a file. The item has a plain
// number, an array and a nested value, so each form of value is written and read at least once.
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
  // The result is false because the text has characters that a name can't have. The library gets
  // an escaped name, and the text itself is kept as its display label, which is checked after the
  // file.
  EXPECT_FALSE(library->setName("Möbel & <Türen>"));
  library->addItemType(door);
  database->getTagDefinitionSetTable()->add(library);

  Value number, list, size;
  number.setDouble(1.25);
  // 70000 doesn't fit into 16 bits, so a narrower array would show.
  list.setInt32Array({1, 70000});
  size.setComplexProperty({{"Height", number}});
  OdDgItemTypeInstance item;
  // Takes the name from the library, as the escaped form differs from the text given to setName.
  item.setLibraryName(library->getName());
  item.setItemTypeName("Door");
  item.addPropertyInstance({"Width", number});
  item.addPropertyInstance({"Keys", list});
  item.addPropertyInstance({"Size", size});
  const auto line = odNewInForm<OdDgLine>(true);
  // The line is in the design before it gets the item, so the library can be looked up there by
  // its name.
  database->getDefaultModelId().open<OdDgModel>(kOdDgForWrite)->addElement(line);
  // The extension keeps nothing of the line: each call is given the element it works on. That is
  // why the same pointer can later read the line of the other database.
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
  // The item was given only a name. The id was found from it, and must be the handle under which
  // the library is in the file.
  EXPECT_EQ(read.getLibraryId(), found->elementId().getHandle());
  EXPECT_EQ(read.getItemTypeName(), "Door");
  EXPECT_EQ(read.getPropertyInstance(0).getValue().getDouble(), 1.25);
  EXPECT_EQ(read.getPropertyInstance(1).getValue().getInt32Array(),
            (std::vector<int32_t>{1, 70000}));
  EXPECT_EQ(read.getPropertyInstance(2).getValue().getComplexProperty().at(0).getName(), "Height");
}

// A type is not an element of its own but a part of its library, so an abort has to restore the
// library and everything within it, also for those who still hold pointers to the parts.
TEST_F(ItemTypes, AnAbortedTransactionTakesBackWhatBecameOfThem) {
  const auto library = named<OdDgItemTypeLibrary>("Furniture");
  library->addItemType(named<OdDgItemType>("Door"));
  database->getTagDefinitionSetTable()->add(library);
  database->startTransaction();
  library->getItemType(0)->setName("Gate");
  database->abortTransaction();
  // The type is fetched again here; the second half of the test keeps the old pointers instead.
  EXPECT_EQ(library->getItemType(0)->getName(), "Door");

  // Also by somebody who has held it since before.
  library->reopenForWrite();
  // The door and its property are held from before the transaction begins, and the checks at the
  // end use these same pointers.
  const OdDgItemTypePtr door = library->getItemType(0);
  door->addProperty(property("Width"));
  const OdDgItemTypePropertyPtr width = door->getProperty(0);
  // What follows changes all three levels: the name of a property, the description of the library,
  // and the list and name of the type. The property is renamed before it is removed, so the abort
  // must restore its name as well as its place.
  database->startTransaction();
  width->setName("Depth");
  library->setDescription("Of a house");
  door->removeProperty(0);
  door->setName("Gate");
  database->abortTransaction();
  EXPECT_EQ(width->getName(), "Width");
  EXPECT_EQ(library->getDescription(), "");
  // Compares pointers, not names: the abort must put the same objects back, or whoever holds one
  // would go on changing a type that the library no longer has.
  EXPECT_EQ(library->getItemType(0), door);
  EXPECT_EQ(door->getName(), "Door");
  EXPECT_EQ(door->getProperty(0), width);
}

// Follows two lists, the properties of a type and the types of a library, through additions and
// replacements that would double a name. Such a change must not leave two of the same name.
TEST_F(ItemTypes, TypesAndPropertiesKeepTheirNamesApart) {
  const auto door = named<OdDgItemType>("Door");
  // The second "Width" adds nothing, so the list is Width, Height.
  for (const char* name : {"Width", "Height", "Width"}) door->addProperty(property(name));
  // Has no effect, as "Width" is already at 0. The next call has a free name and turns "Height"
  // into "Depth".
  door->setPropertyAt(1, property("Width"));
  door->setPropertyAt(1, property("Depth"));
  // Replaces by name and in place: "Width" stays at 0 and is now an int.
  door->setProperty(property("Width", OdDgItemTypePropertyValue::kInt32));
  ASSERT_EQ(door->getPropertyCount(), 2u);
  EXPECT_EQ(door->getProperty(0)->getTypeName(), "int");
  EXPECT_EQ(door->getProperty(1)->getName(), "Depth");

  // The clone has properties of its own. Renaming and removing them here must leave the door with
  // its "Width", which is checked after the file.
  const OdDgItemTypePtr gate = door->clone();
  gate->setName("Gate");
  gate->getProperty(0)->setName("Span");
  gate->removePropertyByName("Depth");
  gate->setClassKind(gate->kStruct);
  // Set after the clone was made, so only the door has it and the gate must come back without it.
  door->setItemIdentifiesHost(true);
  const auto library = named<OdDgItemTypeLibrary>("Openings");
  for (const auto& type : {named<OdDgItemType>("Window"), door, named<OdDgItemType>("Hatch")})
    library->addItemType(type);
  // Refused, because "Door" is already at 1. The gate then takes the place of "Hatch", and without
  // "Window" the library has Door and Gate.
  library->setItemTypeAt(2, door->clone());
  library->setItemTypeAt(2, gate);
  library->removeItemTypeByName("Window");
  database->getTagDefinitionSetTable()->add(library);

  const OdDgDatabasePtr again = throughFile();
  const auto read = OdDgItemTypeLibrary::find(*again, "Openings");
  ASSERT_EQ(read->getItemTypeCount(), 2u);
  EXPECT_TRUE(read->getItemType(0)->getPropertyByName("Width"));
  EXPECT_TRUE(read->getItemType(0)->getItemIdentifiesHost());
  EXPECT_FALSE(read->getItemType(1)->getItemIdentifiesHost());
  EXPECT_EQ(read->getItemType(1)->getClassKind(), gate->kStruct);
  // Ids are not places: the types were added as 1, 2 and 3, the gate took over the third, and
  // removing the first renumbers nothing.
  EXPECT_EQ(read->getItemType(1)->getId(), 3u);
  EXPECT_EQ(read->getItemType(1)->getPropertyCount(), 1u);
}

TEST_F(ItemTypes, UnitsAreWrittenAsSchemasNameThem) {
  using Type = OdDgItemTypePropertyValue;
  // Each row names the units, the type of the property, and the tag and value that the schema must
  // then contain. The same "Working Units" give 8 in a MemberExtendedType for a double, but 7 in
  // an ExtendType for a point, so the type has a say as well as the name.
  const struct {
    const char* units;
    uint32_t type;
    const char *tag, *value;
  } cases[] = {{"METRE", Type::kDouble, "<UnitSpecification", ">METRE<"},
               {"Working Units", Type::kDouble, "<MemberExtendedType", "<Standard>8<"},
               {"Working Units", Type::kPoint3d, "<ExtendType", "<Standard>7<"},
               {"Square Working Units", Type::kDouble, "<ExtendType", "<Standard>9<"},
               {"Angular Working Units", Type::kDouble, "<ExtendType", "<Standard>11<"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.value);
    OdDgItemTypePropertyUnits units;
    units.setUnitName(c.units);
    const auto sizes = property("Sizes", c.type);
    sizes->setUnits(units);
    sizes->setIsArray(true);
    const auto type = named<OdDgItemType>("Door");
    type->addProperty(sizes);
    const auto library = named<OdDgItemTypeLibrary>("Openings");
    library->addItemType(type);
    // Called for its effect, not its result: writing the library brings its schema text up to
    // date, and the next line reads that text.
    recordOf(*library);
    const OdString text = library->getSchemaXmlText();
    for (const char* part : {c.tag, c.value, "<ECArrayProperty "})
      EXPECT_TRUE(text.contains(part)) << qPrintable(text);
    // Reads the text back into a fresh container, which has nothing but the text to find the name
    // of the units in.
    const auto container = OdDgXMLSchemaContainer::createObject();
    container->setSchemaXmlText(text);
    EXPECT_EQ(container->getItemType(0)->getProperty(0)->getUnits().getUnitName(), c.units);
  }
}

// The units are set while the property is still a double, which would be written as 8. After the
// type has changed to a point, the schema must have 7, so the form can't be fixed when the units
// are set or read.
TEST_F(ItemTypes, UnitsFollowTheTypeOfAPropertyThatWasRead) {
  OdDgItemTypePropertyUnits units;
  units.setUnitName("Working Units");
  const auto place = property("Place");
  place->setUnits(units);
  const auto type = named<OdDgItemType>("Door");
  type->addProperty(place);
  const auto library = named<OdDgItemTypeLibrary>("Openings");
  library->addItemType(type);
  // Gives a library that got its types from stored data and not from calls to its setters.
  const OdSmartPtr<OdDgItemTypeLibrary> read = library->clone();
  read->getItemType(0)->getProperty(0)->setType(OdDgItemTypePropertyValue::kPoint3d);
  recordOf(*read);
  EXPECT_TRUE(read->getSchemaXmlText().contains("<Standard>7<"));
}

TEST_F(ItemTypes, ALongSchemaGoesOnInComponents) {
  OdString noise;  // which can't be packed
  // A simple generator whose 32 bits wrap around on overflow. The top eight bits choose one of 26
  // letters, so the text looks random but is the same in each run.
  for (uint32_t state = 1; noise.size() < 400000; state = state * 1664525 + 1013904223)
    noise += QChar('a' + (state >> 24) % 26);
  const auto library = named<OdDgItemTypeLibrary>("Long");
  library->setDescription(noise);
  database->getTagDefinitionSetTable()->add(library);
  // The handle stays the same through every file, and so finds the library again in each new
  // database.
  const uint64_t handle = library->elementId().getHandle();
  std::vector<OdDgDatabasePtr> former;
  const auto saveAndOpen = [&] {
    // The new database is made from the current one before it takes its place. The old one goes
    // into former and is thus kept alive, because the libraries opened from it are still compared
    // later.
    former.push_back(std::exchange(database, throughFile()));
    return database->getElementId(handle).open<OdDgItemTypeLibrary>(kOdDgForWrite);
  };

  const auto first = saveAndOpen();
  EXPECT_FALSE(first->isRawDataMode());
  EXPECT_TRUE(first->getDescription() == noise);
  const OdDgStoreWords words = wordsOf(*first);
  // This much of the schema is in the library's own record. The rest is in components, and
  // totalSize counts both.
  EXPECT_EQ(words.dataSize, 130870u);
  EXPECT_EQ(words.totalSize, words.dataSize + getDgnStoreData(*first).size());
  EXPECT_GT(words.totalSize, words.dataSize);
  // A clone must bring along what is in the components; with its own record alone the text would
  // end early.
  EXPECT_TRUE(OdSmartPtr<OdDgItemTypeLibrary>(first->clone())->getDescription() == noise);

  const auto unchanged = saveAndOpen();
  // Nothing was changed, so a further round through a file must give the same record to the byte.
  EXPECT_TRUE(recordOf(*unchanged) == recordOf(*first));
  unchanged->setDescription("Short");
  const auto shortened = saveAndOpen();
  EXPECT_EQ(shortened->getDescription(), "Short");
  // The short schema fits into the library's own record, and the components that held the rest
  // before must be gone from the file.
  EXPECT_TRUE(shortened->components()->ids().empty());
}

// The items go from Door, Window, Hatch to Door, Gate, Hatch, and after the removal to Gate,
// Hatch.
TEST_F(ItemTypes, ItemsAreReplacedAndRemovedInTheirPlaces) {
  const auto line = odNewInForm<OdDgLine>(true);
  const auto items = OdDgItemTypesGraphicsElementPE::cast(line.get());
  OdDgItemTypeInstance item;
  for (const char* name : {"Door", "Window", "Hatch"}) {
    item.setItemTypeName(name);
    // The item is taken as it is at this moment. The same object is renamed for the next round,
    // and the items already added keep their names.
    items->addItemTypeInstance(*line, item);
  }
  Value number;
  number.setDouble(2.5);
  Value::ComplexArray leaves;
  leaves.setName("Leaf");
  leaves.addEntry({{"Width", number}});
  // The second entry has one member more than the first, so entries can't be read with a common
  // length.
  leaves.addEntry({{"Width", number}, {"Height", number}});
  item.setItemTypeName("Gate");
  item.addPropertyInstance({"Leaves", Value(leaves)});
  items->setItemTypeInstance(*line, 1, item);
  // There is no item at 3, the places being 0 to 2, so this changes nothing. It must not add an
  // item, as the count below shows.
  items->setItemTypeInstance(*line, 3, item);
  items->removeItemTypeInstance(*line, 0);

  const OdDgElementPtr copy = line->clone();
  ASSERT_EQ(items->getItemTypeInstanceCount(*copy), 2u);
  EXPECT_EQ(items->getItemTypeInstance(*copy, 1).getItemTypeName(), "Hatch");
  const Value::ComplexArray read = items->getItemTypeInstance(*copy, 0)
                                       .getPropertyInstance(0)
                                       .getValue()
                                       .getComplexPropertyArray();
  ASSERT_EQ(read.getEntryCount(), 2u);
  // The second member of the second entry, which exists only if both entries kept their own
  // lengths.
  EXPECT_EQ(read.getEntry(1).at(1).getValue().getDouble(), 2.5);
}

TEST_F(ItemTypes, ACopiedItemFindsTheLibraryOfItsNewDesign) {
  const auto other = odNew<OdDgDatabase>();
  other->initializeNewDatabase(true);
  const auto addLibrary = [](OdDgDatabase& design, const char* name) {
    const auto library = named<OdDgItemTypeLibrary>(name);
    design.getTagDefinitionSetTable()->add(library);
    return library->elementId();
  };
  // Added first so that "Doors" doesn't have the same place in both designs. An id carried over
  // unchanged from the first design would then not be that of the right library.
  addLibrary(*other, "Stairs");
  const OdDgElementId doors = addLibrary(*other, "Doors");
  addLibrary(*database, "Doors");
  const auto line = odNewInForm<OdDgLine>(true);
  database->getDefaultModelId().open<OdDgModel>(kOdDgForWrite)->addElement(line);
  const auto items = OdDgItemTypesGraphicsElementPE::cast(line.get());
  OdDgItemTypeInstance door;
  door.setLibraryName("Doors");
  items->addItemTypeInstance(*line, door);
  // Copies the line into the model of the other design. The item on it must then refer to the
  // library that has the same name there.
  database->cloneElementsToOwnerId({line->elementId()}, other->getDefaultModelId(),
                                   *odNew<OdDgIdMapping>());

  const auto model = other->getDefaultModelId().open<OdDgModel>();
  const OdDgElementPtr copy =
      model->createGraphicElementsIterator()->item().openElement(kOdDgForWrite);
  EXPECT_EQ(items->getItemTypeInstance(*copy, 0).getLibraryId(), doors.getHandle());
  // An item may know its library by the name alone.
  const auto stored = copy->findXAttribute<OdDgItemTypeXAttribute>();
  // Takes the id away, so that only the name still ties the item to "Doors".
  stored->setElementId(OdDgItemTypeXAttribute::kNoElement);
  copy->replaceXAttribute(stored);
  constexpr uint32_t kPurgeLibraries = 0x800;
  // Removes the libraries that no item uses. "Stairs" goes, while "Doors" has to be recognised as
  // used from the name alone.
  other->runMaintenancePasses(kPurgeLibraries);
  EXPECT_TRUE(OdDgItemTypeLibrary::find(*other, "Doors"));
  EXPECT_FALSE(OdDgItemTypeLibrary::find(*other, "Stairs"));
}

// All parts of a colour are set each time, but only those that belong to its kind may come back.
TEST_F(ItemTypes, ColoursOfTemplatesKeepTheirKind) {
  using Color = OdDgTemplateParameterColor;
  for (const uint32_t kind :
       {Color::kFirstSpecial, Color::kSecondSpecial, Color::kIndexed, Color::kRgb, Color::kNamed}) {
    Color color;
    color.setKind(kind);
    color.setIndex(9);
    color.setRGB(0x102030);
    color.setName("Teal");
    OdDgTemplateParameterValue value;
    value.setType(value.kColor);
    value.setColor(color);
    OdDgTemplateParameter colors;
    colors.addPathName("Colors");
    const auto made = named<OdDgElementTemplate>("Wall");
    // A new template is a group, and a group accepts no parameters, so this must come before
    // addParameter.
    made->setGroup(false);
    made->addParameter(colors);
    made->addParameter(colors);
    colors.addValue(value);
    // Two empty parameters are there by now. The second gets the value and the first is removed,
    // so the one with the value moves to 0, where the copy is asked for it.
    made->setParameter(1, colors);
    made->removeParameter(0);
    const OdSmartPtr<OdDgElementTemplate> copy = made->clone();
    const Color read = copy->getParameter(0).getValue(0).getColor();
    EXPECT_EQ(read.getKind(), kind);
    // Relies on the order of the kinds: kRgb and those behind it keep the RGB value, those before
    // it give 0. Only kNamed keeps the name too.
    EXPECT_EQ(read.getRGB(), kind >= Color::kRgb ? 0x102030u : 0u);
    EXPECT_EQ(read.getName(), kind == Color::kNamed ? "Teal" : "");
  }
}

// The three texts fail in different ways: a tag that isn't closed, a root that is no schema, and
// 100000 tags within each other. The last must end in an OdError as well, and not in an exhausted
// stack.
TEST_F(ItemTypes, ATextThatIsNoSchemaIsRefused) {
  const auto container = OdDgXMLSchemaContainer::createObject();
  for (const OdString& text :
       {OdString("<ECSchema"), OdString("<Other/>"), OdString("<a>").repeated(100000)})
    EXPECT_THROW(container->setSchemaXmlText(text), OdError);
}

TEST_F(ItemTypes, TheParametersOfATemplateSurviveAFile) {
  OdDgTemplateParameter levels;
  // The three names together are the one path of this parameter. Its two values follow separately,
  // and their order counts.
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
  // The table is just a view of the design, made where it is needed. The templates stay in the
  // database, so another such object finds them after the file.
  OdDgElementTemplateTable(*database).add(made);

  const OdDgDatabasePtr again = throughFile();
  const auto read = OdDgElementTemplateTable(*again).getAt("Wall").open<OdDgElementTemplate>();
  ASSERT_TRUE(read);
  ASSERT_EQ(read->getParameterCount(), 1u);
  EXPECT_EQ(read->getParameter(0).getPathName(1), "Level");
  EXPECT_EQ(read->getParameter(0).getValue(1).getString(), "Doors");
}

// The path goes from 5, 6, 7 to 6, 7 and then to 6, 9. The handle comes before the place in
// setHandle, and the last call names a place behind the end and changes nothing.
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
  // The item is found through the element that carries it; 0 is the first item there.
  const auto item = OdDgItemTypesGraphicsElementPE::cast(host.get())->getItemTypeInstance(*host, 0);
  OdString title;
  for (const auto& property : item.properties())
    if (property.getName() == "Title") title = property.getValue().getString();
  EXPECT_TRUE(title.startsWith("Plan")) << qPrintable(title);

  const auto library = database->getElementId(134656).open<OdDgItemTypeLibrary>(kOdDgForWrite);
  ASSERT_TRUE(library);
  // In raw mode the schema would be mere bytes, and the changes below wouldn't reach its text.
  ASSERT_FALSE(library->isRawDataMode());
  const OdString before = library->getSchemaXmlText();
  library->setDescription("Changed");
  const OdDgDatabasePtr again = throughFile();
  const auto changed = again->getElementId(134656).open<OdDgItemTypeLibrary>();
  EXPECT_EQ(changed->getDescription(), "Changed");
  // Only the description was changed, so each kind of tag must be there as often as before. This
  // covers parts of the schema for which the library has no setter here, such as the references.
  for (const char* tag :
       {"<ECClass ", "<ECProperty ", "<ECCustomAttributes>", "<ECSchemaReference "})
    EXPECT_EQ(changed->getSchemaXmlText().count(tag), before.count(tag)) << tag;
}

TEST_F(ItemTypes, ANewLibraryBeginsLikeARealOne) {
  REQUIRE_SAMPLE(path, "dgn/item-types.dgn");
  database = odNew<OdDgDatabase>();
  database->readFile(path);
  const auto real = database->getElementId(134656).open<OdDgItemTypeLibrary>(kOdDgForWrite);
  const auto made = named<OdDgItemTypeLibrary>("New");
  EXPECT_EQ(made->header().has(CDGDispHeader::kComplex),
            real->header().has(CDGDispHeader::kComplex));
  // These words come from the record as it is written, so both libraries are compared in the form
  // a file would have.
  EXPECT_EQ(wordsOf(*made).kind, wordsOf(*real).kind);
  EXPECT_EQ(wordsOf(*made).subKind, wordsOf(*real).subKind);

  // Raw bytes stand in for the text.
  real->setRawDataMode(true);
  made->setRawDataMode(true);
  // With the same raw bytes in both, the checksum of the new library must equal the one of the
  // real library, so it has to be calculated from the bytes.
  made->setRawData(real->getRawData());
  const OdSmartPtr<OdDgItemTypeLibrary> copy = made->clone();
  EXPECT_EQ(wordsOf(*copy).checksum, wordsOf(*real).checksum);
}

TEST_F(ItemTypes, RealItemsAreWrittenAsTheyWereRead) {
  REQUIRE_SAMPLE(path, "dgn/station/GISData.dgn");
  database = odNew<OdDgDatabase>();
  database->readFile(path);
  int items = 0, others = 0;
  const auto check = [&](OdDgElement& e) {
    if (!e.xAttributes()) return;
    for (const XAttributeSetEntry& entry : e.xAttributes()->entries()) {
      // An element can have XAttributes of other kinds as well; those are passed over and not
      // counted.
      if (entry.handlerId != OdDgItemTypeXAttribute::kHandlerId) continue;
      OdByteWriter out;
      // Makes the attribute from its stored bytes and writes it at once. Anything that reading
      // drops or alters shows as a difference from the payload.
      XAttributeClassMap::createXAttribute(entry, database)->writeData(out);
      ++items;
      // Given both ends, std::equal also returns false when the lengths differ. The result is
      // counted instead of checked, so one number covers the whole file.
      others += !std::equal(out.bytes.begin(), out.bytes.end(), entry.payload.begin(),
                            entry.payload.end());
    }
  };
  database->getModelTable()->forEach(kOdDgForRead,
                                     [&](OdDgModel& m) { m.forEachElement(kOdDgForRead, check); });
  // Without this the test would also pass if no item were found at all.
  EXPECT_GT(items, 0);
  EXPECT_EQ(others, 0);
}

}  // namespace
