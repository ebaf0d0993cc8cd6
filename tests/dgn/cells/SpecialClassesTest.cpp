// Elements whose content tells which class they are of, and the small classes of cells.
#include <gtest/gtest.h>

#include "dgn/source/cells/OdDgTagDefinitionSet.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/db/OdDgn8File.h"
#include "dgn/source/detailing/OdDgDetailingSymbolKinds.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/elements/linkages/OdDgOleLinkage.h"
#include "dgn/source/itemtypes/OdDgApplicationData.h"
#include "dgn/source/lights/OdDgLight.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/text/OdDgText.h"
#include "dgn/source/xattributes/OdDgDetailingSymbolXAttribute.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"
#include "tests/support/dgn.h"

namespace {

// Checks that general elements get a special class or subtype from what they contain: a name, an
// extended attribute, a linkage or a signature. Cells are built as plain cell headers, saved,
// loaded and saved again, so that the class is decided on reading and the second save can be
// compared byte by byte with the first. The tests of lights go on from there: a light is a cell
// whose settings are lines of text inside it, so they read and change values and then look at the
// texts.
struct SpecialClasses : testing::Test {
  DgnModule module;
};

// Goes down through the storages of the file to one list of the model and returns the bytes of its
// records.
std::vector<uint8_t> records(const OdDgFile& file, const char* list) {
  return file.getBlock("Dgn-Md")->getBlock("#000000")->getBlock(list)->getChunk("$1")->data();
}

TEST_F(SpecialClasses, AreFoundInFilesAndSavedUnchanged) {
  using Symbol = OdDgDetailingSymbol;
  // With the flag set, the cell first gets an attribute with view kind 4 and the data kind an
  // attribute starts with. The class must come from the one of kind view data behind it.
  auto marker = [](int type, bool ownKindFirst = false) {
    return [=](OdDgCellHeader& cell) {
      const auto data = OdDgDetailingSymbolXAttribute::createObject();
      data->setViewKind(4);
      data->setSymbolValue(2.5);
      if (ownKindFirst) cell.addXAttribute(data.get());
      data->setDataKind(data->kViewData);
      data->setViewKind(type);
      data->setFlipped(true);
      data->setAnnotationScale(50);
      cell.addXAttribute(data.get());
    };
  };
  auto named = [](const char* name, bool isOle = false) {
    return [=](OdDgCellHeader& cell) {
      cell.setName(name);
      if (isOle) cell.addLinkage(OdDgOleLinkage::createObject().get());
    };
  };
  // Names are matched by case, and lights exist in 3D only, so "spotlt" and the flat "SPOTLT" stay
  // plain cells. So does a marker of kind 5. The arrow has to stay at index 9, where it is looked
  // up below.
  const struct {
    bool is3d;
    std::function<void(OdDgCellHeader&)> prepare;
    const OdRxClass* type;
  } cases[] = {
      {true, named("DISTLT"), OdDgLightDistant::rxClass()},
      {true, named("PNTLT"), OdDgLightPoint::rxClass()},
      {true, named("SPOTLT"), OdDgLightSpot::rxClass()},
      {true, named("AREALT"), OdDgLightArea::rxClass()},
      {true, named("SKYLT"), OdDgLightOpenSky::rxClass()},
      {true, named("spotlt"), OdDgCellHeader3d::rxClass()},
      {false, named("SPOTLT"), OdDgCellHeader2d::rxClass()},
      {true, marker(Symbol::kSectionMarker), OdDgSectionMarker3d::rxClass()},
      {true, marker(Symbol::kTitleText), OdDgTitleText3d::rxClass()},
      {true, marker(Symbol::kArrowMarker, true), OdDgArrowMarker3d::rxClass()},
      {false, marker(Symbol::kDetailMarker), OdDgDetailMarker2d::rxClass()},
      {true, marker(5), OdDgCellHeader3d::rxClass()},
  };
  const OdDgDatabasePtr database = OdDgDatabase::createObject(),
                        again = OdDgDatabase::createObject();
  database->initializeNewDatabase(true);
  for (const auto& c : cases) {
    // The cell is created as a plain one on purpose, so that nothing but its content can lead to
    // the special class.
    const OdSmartPtr<OdDgCellHeader> cell = odNewInForm<OdDgCellHeader>(c.is3d);
    c.prepare(*cell);
    const auto line = OdDgLine3d::createObject();
    line->setEndPoint({1, 2, 3});
    cell->add(line);
    database->getActiveModelId().open<OdDgModel>(kOdDgForWrite)->addElement(cell);
  }
  const OdDgFilePtr first = odNew<OdDgFile>(), second = odNew<OdDgFile>();
  OdDgn8FileController(*database, {}).save(*first);
  const std::vector<uint8_t> elements = records(*first, "Dgn^G"),
                             xAttributes = records(*first, "Dgn^GA");
  // A single warning while loading fails the test.
  OdDgn8FileController(*again, [](const OdString& w) {
    ADD_FAILURE() << w.toStdString();
  }).load(first);

  const auto model = again->getActiveModelId().open<OdDgModel>();
  ASSERT_EQ(model->graphicElements().size(), std::size(cases));
  for (size_t i = 0; i < std::size(cases); ++i) {
    const OdDgElementPtr e = model->graphicElements()[i].openElement();
    EXPECT_EQ(e->isA(), cases[i].type) << i << ' ' << e->isA()->name().toStdString();
    // The line is still the one component: reading a cell as a light must not add the settings
    // that a new light begins with.
    EXPECT_EQ(e->components()->ids().size(), 1u);
    // Converted to 2D, a 3D cell ends with subtype 0, while one that is flat already keeps its
    // subtype.
    EXPECT_EQ(e->convertTo2d()->getElementSubType(), cases[i].is3d ? 0 : e->getElementSubType());
  }
  const auto arrow = model->graphicElements()[9].open<OdDgArrowMarker3d>();
  EXPECT_EQ(arrow->getDetailingSymbolType(), Symbol::kArrowMarker);
  EXPECT_EQ(arrow->getSizeFactor(), 2.5);
  EXPECT_EQ(arrow->getAnnotationScale(), 50);
  EXPECT_TRUE(arrow->isFlipped());

  // The special classes have to write just what the plain cells wrote, or files would change by
  // being opened and saved.
  OdDgn8FileController(*again, {}).save(*second);
  EXPECT_EQ(records(*second, "Dgn^G"), elements);
  EXPECT_EQ(records(*second, "Dgn^GA"), xAttributes);
}

TEST_F(SpecialClasses, OfElementsThatAreNotDrawn) {
  auto library = [](uint32_t type, const char* name) {
    const auto set = OdDgTagDefinitionSet::createObject();
    OdDgExtendedElementTypeXAttribute extended;
    extended.setElementHandlerId(type);
    set->addXAttribute(&extended);
    OdDgItemLibNameXAttribute libraryName;
    libraryName.setString(name);
    // An empty name stands for a set without the name attribute, not for one with an empty name in
    // it.
    if (*name) set->addXAttribute(&libraryName);
    return set->getSpecialSubType();
  };
  EXPECT_EQ(library(0xEC340000, "DgnCustomItemTypes_A"), 238);
  // The prefix alone is not enough: something has to follow it, and its case counts. Otherwise the
  // set stays at 237, and with another handler id the name doesn't matter at all.
  EXPECT_EQ(library(0xEC340000, "DgnCustomItemTypes_"), 237);
  EXPECT_EQ(library(0xEC340000, "dgnCustomItemTypes_A"), 237);
  EXPECT_EQ(library(0xEC340000, ""), 237);
  EXPECT_EQ(library(1, "DgnCustomItemTypes_A"), -1);

  auto application = [](uint16_t signature, uint32_t xAttribute, bool hasPath) {
    const auto data = OdDgApplicationData::createObject();
    data->setSignature(signature);
    // Zero means that no attribute is added.
    if (xAttribute) data->addXAttribute(odNew<OdDgProxyXAttribute>(xAttribute).get());
    if (hasPath) data->addLinkage(odNew<OdDgDepLinkagePath>().get());
    return data->getSpecialSubType();
  };
  EXPECT_EQ(application(0x583B, 0x583B0001, false), 239);
  EXPECT_EQ(application(0x5842, 0x56F50000, false), 238);
  EXPECT_EQ(application(0x56E6, 0, true), 237);
  // Signature, attribute and path are each taken from a different case above. They have to fit
  // together, so the result is -1.
  EXPECT_EQ(application(0x583B, 0x56F50000, true), -1);
}

struct Lights : SpecialClasses {
  // The texts come in the order of the components, which the comparisons below rely on.
  static QStringList textsOf(const OdDgLight& light) {
    QStringList texts;
    light.components()->forEach(kOdDgForRead, [&texts](OdDgElement& e) {
      if (const auto text = OdDgText3d::cast(&e)) texts << text->getText();
    });
    return texts;
  }
  // Adds a line as it stands, without the setters, so that odd spellings can be tried.
  static void put(OdDgLight& light, const char* text) {
    const auto e = OdDgText3d::createObject();
    e->setText(text);
    light.add(e);
  }
};

TEST_F(Lights, BeginWithTheSettingsOfTheirKind) {
  const struct {
    OdDgLightPtr light;
    // The glyph number counts the components besides the texts, so a distant light has 9 + 3 = 12.
    // Area and sky lights consist of texts alone.
    int texts, glyph;
  } cases[] = {{OdDgLightDistant::createObject(), 9, 3},
               {OdDgLightPoint::createObject(), 11, 32},
               {OdDgLightSpot::createObject(), 13, 2},
               {OdDgLightArea::createObject(), 12, 0},
               {OdDgLightOpenSky::createObject(), 4, 0}};
  for (const auto& c : cases) {
    c.light->initialize(true, 10);
    EXPECT_EQ(textsOf(*c.light).size(), c.texts);
    EXPECT_EQ(c.light->components()->ids().size(), size_t(c.texts + c.glyph));
    // Read back, it is a light of the same kind.
    OdByteWriter record;
    c.light->writeToFiler(record, OdDgFiler::kFile);
    EXPECT_EQ(readElementRecord(OdByteReader(record.bytes), nullptr)->isA(), c.light->isA());
  }
  EXPECT_EQ(
      textsOf(*cases[0].light),
      (QStringList{"On: Y", "Name: Distant light", "Intensity: 1.0000", "Brightness: 1500.0",
                   "Shadow: Y", "Resolution: 256", "Red: 1.000", "Green: 1.000", "Blue: 1.000"}));
  // The cone angle is returned in radians: 30 degrees are 0.5236.
  EXPECT_NEAR(cases[2].light->getConeAngle(), 0.5236, 1e-4);
  // The lamp is as thick upwards as sideways.
  OdGeExtents3d box;
  ASSERT_EQ(cases[2].light->getGeomExtents(box), eOk);
  EXPECT_NEAR(box.max.y - box.min.y, 1.76, 0.01);
  EXPECT_NEAR(box.max.z - box.min.z, 1.76, 0.01);
}

TEST_F(Lights, KeepTheirSettingsInTexts) {
  const auto light = OdDgLightSpot::createObject();
  // The list holds a setting twice, two lines that are no known setting and one without a space
  // after the colon.
  for (const char* text : {"On: n", "Shadow: No", "Intensity: 2", "Intensity: 1", "Distance: 3:6",
                           "Cone Angle: 30.7", "Colour temperature: 5600", "a: b: c", "a:b"})
    put(*light, text);
  // A small "n" doesn't switch the light off, while "No" does count for the shadow.
  EXPECT_TRUE(light->getOnFlag());
  EXPECT_FALSE(light->getShadowFlag());
  // Of two lines with the same name the last one holds.
  EXPECT_EQ(light->getIntensity(), 1);
  // The part after the colon counts in twelfths: 3 + 6 / 12 = 3.5.
  EXPECT_EQ(light->getAttenuationDistance(), 3.5);
  EXPECT_NEAR(light->getConeAngle(), 0.5358, 1e-4);
  EXPECT_EQ(light->getExtraParameterCount(), 2u);
  EXPECT_EQ(light->getExtraParameter("Colour temperature").value, "5600");
  // A line is split at its first colon with a space, so the value may contain another. "a:b" has
  // no such place and is no parameter, which leaves a count of 2.
  EXPECT_EQ(light->getExtraParameterAt(1).value, "b: c");
  // An index past the end gives an empty parameter.
  EXPECT_EQ(light->getExtraParameterAt(2).name, "");

  light->setIntensity(1 + 1e-11);
  light->setIntensity(2.5);
  light->setAttenuationDistance(3.75);
  light->setConeAngle(45.9);
  // The name exists already, so no second line may appear for it.
  light->addExtraParameter({"a", "other"});
  light->setExtraParameterAt(1, {"Colour temperature", "1"});  // the name is taken
  // Found by its name, the parameter keeps its line and gets the new value.
  light->setExtraParameter({"a", "new"});
  light->removeExtraParameterAt(0);
  light->setName("Lamp");
  // Setters rewrite the line that holds the value and leave the rest alone: the first intensity
  // stays at 2, 3.75 becomes 3 and 9 twelfths, and 45.9 is cut to 45. The name had no line yet, so
  // it comes last.
  EXPECT_EQ(textsOf(*light),
            (QStringList{"On: n", "Shadow: No", "Intensity: 2", "Intensity: 2.5000",
                         "Distance: 3:9.0000", "Cone Angle: 45", "a: new", "a:b", "Name: Lamp"}));
  const auto name = light->components()->ids().back().open<OdDgText3d>();
  // Positions count from 1: "Name: " takes six characters, so the part to fill in begins at 7 and
  // is as long as "Lamp".
  EXPECT_EQ(name->getEnterDataField(0).start, 7);
  EXPECT_EQ(name->getEnterDataField(0).length, 4);
  EXPECT_TRUE(name->isInvisibleOverridable());
}

}  // namespace
