// Materials: in designs, in palettes, and given to levels by a file beside the design.
#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/elements/linkages/OdDgMaterialLinkage.h"
#include "dgn/source/materials/OdDgMaterialPalettes.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "tests/support/dgn.h"

namespace {

using Map = OdDgMaterialPattern;

// Tests write palettes and a house.mat into the folder first and then call opened(), because the
// design finds these files by their place beside house.dgn.
struct Materials : testing::Test {
  DgnModule module;
  QTemporaryDir folder;
  OdString path(const char* name) const { return folder.filePath(name); }
  void write(const char* name, const QByteArray& text) const {
    // A failed ASSERT leaves only this function, not the test that called it. The file is closed,
    // and so flushed, when the function returns.
    QFile file(path(name));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(text);
  }
  // A design with two levels, "Walls" and "Roof".
  OdDgDatabasePtr opened(OdDgHostAppServices* services = nullptr) const {
    {
      // The design that writes the file is released at the end of this block, so the one returned
      // has its content from the file alone.
      const OdDgDatabasePtr design = OdDgDatabase::createObject();
      design->initializeNewDatabase(true);
      for (const char* name : {"Walls", "Roof"}) {
        const auto level = OdDgLevelTableRecord::createObject();
        level->setName(name);
        design->getLevelTable(kOdDgForWrite)->add(level);
      }
      design->writeFile(path("house.dgn"));
    }
    const OdDgDatabasePtr design = OdDgDatabase::createObject();
    // The services are set before reading, so that they are in place for whatever the design looks
    // up from then on.
    if (services) design->setHostAppServices(services);
    design->readFile(path("house.dgn"));
    return design;
  }
  static std::vector<OdDgLevelTableRecord::ColorMaterial> of(OdDgDatabase& design,
                                                             const char* level) {
    const auto levels = design.getLevelTable();
    const auto record = levels->getAt(OdString(level)).open<OdDgLevelTableRecord>();
    std::vector<OdDgLevelTableRecord::ColorMaterial> entries;
    for (size_t i = 0; i < record->getEntryCount(); ++i) entries.push_back(record->getEntryAt(i));
    return entries;
  }
};

// Concrete has no maps; Oak has a pattern and a bump map, each followed by its own settings. Many
// numbers expected below come from here, such as the diffuse factor 0.6 and the bump scale 0.5.
constexpr char kPalette[] =
    "MS_PL--1\r\n\r\n"
    "material Concrete\r\n color 0.5 0.25 1\r\n diffuse 0.6\r\n highlight metallic\r\n"
    " shadows off\r\nend\r\n\r\n"
    "material Oak\r\n pattern oak.jpg\r\n  map_state on\r\n  pattern_angle 90\r\n"
    "  pattern_scale 2 3\r\n  pattern_scalemode master\r\n  pattern_units meters\r\n"
    " bump_map grain.jpg\r\n  bump_map_scale 0.5\r\nend\r\n";

TEST_F(Materials, AreGivenToLevelsAndColoursByAFileBesideTheDesign) {
  write("stones.pal", kPalette);
  // Both stones.pal lines lead to the one file beside the design, and missing.pal is dropped. A
  // level line belongs to the material named last above it, so the first "Roof" has none and gives
  // nothing. "Walls" 4 is given twice and the later Oak wins, "Attic" is no level of this design,
  // and -1 is read as kDgByLevel.
  write("house.mat",
        "MV_AS--0\r\n"
        "palette C:\\lib\\stones.pal\r\npalette stones.pal\r\npalette missing.pal\r\n"
        "assign\r\n\"Roof\" 1\r\n"  // of no material yet
        "Concrete\r\n\"Walls\" 3\r\n\"Walls\" 4\r\n\"Attic\" 3\r\n\"Roof\"\r\n"
        "Oak\r\n\"Walls\" 4\r\n\"Roof\" -1\r\nend\r\n"
        "rendering_parameters\r\nTop\t\"sky.jpg\"\r\nside\t\"x.jpg\"\r\nend\r\n");
  const OdDgDatabasePtr design = opened();
  using Assigned = std::vector<OdDgLevelTableRecord::ColorMaterial>;
  EXPECT_EQ(of(*design, "Walls"), (Assigned{{3, "Concrete"}, {4, "Oak"}}));
  EXPECT_EQ(of(*design, "Roof"), (Assigned{{kDgByLevel, "Oak"}}));
  const auto table = design->getMaterialTable();
  EXPECT_EQ(table->getEnvironmentFaces()[table->kTop], "sky.jpg");
  // Top is matched whatever its case, while the side picture doesn't show up as the left face.
  EXPECT_EQ(table->getEnvironmentFaces()[table->kLeft], "");

  // Known by name, and read when one is asked for.
  const auto& palettes = design->materialPalettes().palettes();
  // This is a reference into the design, so the check of isLoaded further down sees the change.
  // The size is asserted first because element 0 is used next.
  ASSERT_EQ(palettes.size(), 1u);
  EXPECT_EQ(palettes[0].materials, (std::vector<OdString>{"Concrete", "Oak"}));
  EXPECT_FALSE(palettes[0].isLoaded);
  EXPECT_TRUE(table->getAt(OdString("Marble")).isNull());
  OdDgMaterialLinkage linkage;
  linkage.setMaterialName("Concrete");
  const auto wall = OdDgShape3d::createObject();
  design->getActiveModelId().open<OdDgModel>(kOdDgForWrite)->addElement(wall);
  // The linkage carries only a name. getMaterial() looks it up in the design's palettes, and
  // finding Concrete there is what loads the palette.
  wall->addLinkage(&linkage);
  const auto concrete = wall->getMaterial().open<OdDgMaterialTableRecord>();
  ASSERT_TRUE(concrete);
  EXPECT_TRUE(palettes[0].isLoaded);
  EXPECT_EQ(concrete->getDiffuse().factor, 0.6);
  EXPECT_EQ(concrete->parameters().getHighlightType(), OdDgMaterialParameters::kMetal);
  EXPECT_TRUE(concrete->parameters().flags & OdDgMaterialParameters::kNoShadows);
}

TEST_F(Materials, OfTheHostServeDesignsWithoutSuchAFile) {
  write("stones.pal", kPalette);
  const auto services = odNew<OdDgHostAppServices>();
  services->setMaterialPaletteFolders(QStringList{folder.path()});
  // Only the file name of the foreign path counts: stones.pal is found in the host's folder, and
  // none.pal is left out without an error. Palettes alone assign nothing, so the levels have no
  // entries.
  services->setDefaultMaterialPalettes(QStringList{"X:\\palettes\\stones.pal", "none.pal"});
  const OdDgDatabasePtr design = opened(services);
  EXPECT_EQ(design->materialPalettes().palettes().size(), 1u);
  EXPECT_TRUE(of(*design, "Walls").empty());
}

// What a design's own files name is only looked for beside it and in the host's folders.
TEST_F(Materials, StrangersCannotNameFilesElsewhere) {
  QTemporaryDir other;
  QFile file(other.filePath("secret.pal"));
  ASSERT_TRUE(file.open(QIODevice::WriteOnly));
  file.write(kPalette);
  // The file object lives until the end of the test, so it is closed here to have its content on
  // disk before the design is opened.
  file.close();
  // Both temporary folders lie side by side, so this relative path leads from the design's folder
  // into the other one.
  const QByteArray up = "../" + other.path().section('/', -1).toUtf8();
  write("house.mat", "MV_AS--0\npalette " + other.path().toUtf8() + "/secret.pal\npalette " + up +
                         "/secret.pal\n");
  // The file exists and is a good palette, so an empty list means that neither the absolute path
  // nor the one that climbs out was followed.
  EXPECT_TRUE(opened()->materialPalettes().palettes().empty());
}

TEST_F(Materials, SurviveSavingWithAllThatOthersHaveAdded) {
  const OdDgDatabasePtr design = OdDgDatabase::createObject();
  design->initializeNewDatabase(true);
  const auto table = design->getMaterialTable(kOdDgForWrite);
  {
    const auto oak = OdDgMaterialTableRecord::createObject();
    oak->setName("Oak");
    oak->setPaletteName("Woods");
    OdDgMaterialParameters& p = oak->editParameters();
    p.color = {0.5, 0.25, 1};
    // The flag marks the colour as the material's own; the colour value is set apart from it.
    p.flags |= p.kOwnColor;
    p.version = 4;
    p.addUserData({"author", u8"Zoë"});
    Map& map = p.maps.emplace_back();
    map.mapType = map.kPatternMap;
    map.fileName = "oak.jpg";
    map.projectionOffset = {1, 2, 3};
    // This line holds a less-than sign, which XML text must escape, and the user data above holds
    // a letter outside ASCII. Both must come back unchanged.
    map.paletteLines = {"grain 0.5 < 1"};
    OdDgMaterialLayerPattern& layer = map.layers.emplace_back();
    layer.name = "TINT";
    layer.tint = {0.1, 0.2, 0.3};
    // A property that holds items of its own is complex, and must come back as such rather than as
    // plain text.
    OdDgXmlPropertyList group;
    group.name = "Vendor";
    group.items.emplace_back("id", "7");
    layer.addUserData(OdDgXmlProperty(group));
    table->add(oak);
    EXPECT_EQ(oak->getEntryId(), 2u);
  }
  design->writeFile(path("a.dgn"));
  const OdDgDatabasePtr again = OdDgDatabase::createObject();
  again->readFile(path("a.dgn"));
  const auto oak =
      again->getMaterialTable()->getAt(OdString("Oak")).open<OdDgMaterialTableRecord>();
  ASSERT_TRUE(oak);
  EXPECT_EQ(oak->getPaletteName(), "Woods");
  EXPECT_EQ(again->getMaterialTable()->getRecordIdByEntryId(2), oak->elementId());
  const OdDgMaterialParameters& p = oak->parameters();
  // The components are cut off, not rounded: 0.5 * 255 = 127.5 gives 127, and 0.25 * 255 = 63.75
  // gives 63.
  EXPECT_EQ(oak->getDiffuse().color, OdCmColor::rgb(127, 63, 255));
  EXPECT_EQ(p.version, 4);
  EXPECT_EQ(p.getUserData("author").getValue(), u8"Zoë");
  ASSERT_EQ(p.maps.size(), 1u);
  EXPECT_EQ(p.maps[0].fileName, "oak.jpg");
  EXPECT_EQ(p.maps[0].projectionOffset, OdGePoint3d(1, 2, 3));
  EXPECT_EQ(p.maps[0].paletteLines, (std::vector<OdString>{"grain 0.5 < 1"}));
  ASSERT_EQ(p.maps[0].layers.size(), 1u);
  EXPECT_EQ(p.maps[0].layers[0].tint, OdGePoint3d(0.1, 0.2, 0.3));
  EXPECT_TRUE(p.maps[0].layers[0].getUserData("Vendor").isComplex());

  // Another one of that name takes its place.
  const auto other = OdDgMaterialTableRecord::createObject();
  other->setName("Oak");
  const auto open = again->getMaterialTable(kOdDgForWrite);
  // Adding a record whose name is taken replaces the old one and takes over its entry id 2, so
  // whatever refers to the material by number now gets the new record.
  open->add(other);
  EXPECT_EQ(open->components()->ids().size(), 1u);
  EXPECT_EQ(open->getAt(OdString("Oak")).openElement(), other);
  EXPECT_EQ(other->getEntryId(), 2u);
}

TEST_F(Materials, HaveTheirPictureInTheFirstOfTwoLayers) {
  const auto m = OdDgMaterialTableRecord::createObject();
  // The map names layers.pma, but the picture is in the layer type, where all after IMAGE is the
  // file name, even with a space in it.
  ASSERT_TRUE(readMaterialXml(
      R"(<Material><Map Type="1" Filename="layers.pma" pattern_off="0" pattern_proj_offset.x="5")"
      R"( pattern_proj_angles.z="30" pattern_proj_scale.x="2">)"
      R"(<Layer LayerType="layer IMAGE gradient 1.jpg" LayerFlags="1" pattern_opacity="0.5"/>)"
      R"(<Layer LayerType="layer NORMAL" LayerFlags="0"/></Map></Material>)",
      m->editParameters()));
  // The settings name the picture itself, while the stored map keeps its layers and writes the
  // layer type back as it was.
  EXPECT_EQ(m->getMapSettings(Map::kPatternMap).materialMap.fileName, "gradient 1.jpg");
  const Map& map = m->parameters().maps.at(0);
  EXPECT_EQ(map.layers.at(0).opacity, 0.5);
  EXPECT_EQ(map.projectionOffset.x, 5);
  EXPECT_EQ(map.projectionAngles.z, 30);
  EXPECT_EQ(map.projectionScale.x, 2);
  EXPECT_TRUE(map.getXmlText().contains("\"layer IMAGE gradient 1.jpg\""));
  // In a palette the picture is written as a plain pattern line again.
  EXPECT_TRUE(writeMaterialPalette({m}).contains(" pattern gradient 1.jpg\r\n"));
}

TEST_F(Materials, LinksBetweenMapsKeepTheirNumber) {
  // The two-digit 12 shows that the number is kept whole.
  for (const char* number : {"0", "1", "2", "3", "12"}) {
    OdDgMaterialParameters p;
    const OdString link = odFormat("map_link=\"%s\"", number);
    ASSERT_TRUE(readMaterialXml("<Material><Map Type=\"2\" " + link + "/></Material>", p));
    EXPECT_TRUE(writeMaterialXml(p).contains(link)) << number;
  }
}

TEST_F(Materials, PalettesAreWrittenAsTheyAreRead) {
  const auto read = readMaterialPalette(kPalette);
  ASSERT_EQ(read.size(), 2u);
  const Map* pattern = read[1]->parameters().findMap(Map::kPatternMap);
  ASSERT_TRUE(pattern);
  EXPECT_TRUE(pattern->isOn);
  EXPECT_EQ(pattern->angle, 90);
  // The palette gives two factors; the third is filled with 1.
  EXPECT_EQ(pattern->scale, OdGePoint3d(2, 3, 1));
  EXPECT_EQ(pattern->units, Map::kMeters);
  EXPECT_EQ(read[1]->parameters().findMap(Map::kBumpMap)->bumpScale, 0.5);

  const QByteArray written = writeMaterialPalette(read);
  // The first text needn't equal kPalette byte for byte, but reading and writing it again must
  // change nothing more.
  EXPECT_EQ(writeMaterialPalette(readMaterialPalette(written)), written);
  EXPECT_EQ(readMaterialPalette(QByteArray(written).replace("\r\n", "\n")).size(), 2u);
  // An unknown number in the header gives no materials, even if one follows that is complete.
  EXPECT_TRUE(readMaterialPalette("MS_PL--7\r\nmaterial A\r\nend\r\n").empty());
  // The second end line makes no further material, and B, which breaks off before its end, isn't
  // returned.
  EXPECT_EQ(readMaterialPalette("MS_PL--1\r\nmaterial A\r\nEND\r\nend\r\nmaterial B").size(), 1u);
}

TEST_F(Materials, MirroredTilesBecomeLayersAndComeBack) {
  const auto one = [](const QByteArray& lines) {
    return readMaterialPalette("MS_PL--1\nmaterial A\n" + lines + "end\n").at(0);
  };
  // Neither "foo 1" nor "layerless 2" is a known setting; the latter only begins like a layer
  // line. Both are carried along as text.
  const auto tiled = one("pattern oak.jpg\nfoo 1\npattern_tile_mirror_u on\nlayerless 2\n");
  const Map* map = tiled->parameters().findMap(Map::kPatternMap);
  // Mirroring turns the single picture into two layers: the map's file becomes layer.pma, and
  // oak.jpg and the carried lines move to the first layer.
  ASSERT_EQ(map->layers.size(), 2u);
  EXPECT_EQ(map->fileName, "layer.pma");
  EXPECT_EQ(map->layers[0].name, "IMAGE oak.jpg");
  EXPECT_EQ(map->layers[0].paletteLines, (std::vector<OdString>{"foo 1", "layerless 2"}));
  EXPECT_TRUE(map->isDrawable());
  // Writing undoes this, so the text has the picture and the mirror setting but no layer line. The
  // carried "layerless 2" doesn't match, as the search text ends in a space.
  const QByteArray written = writeMaterialPalette({tiled});
  EXPECT_TRUE(written.contains(" pattern oak.jpg\r\n"));
  EXPECT_TRUE(written.contains("  pattern_tile_mirror_u on\r\n"));
  EXPECT_FALSE(written.contains("layer "));

  const auto layered =
      one("pattern a.pma\nlayer IMAGE a.jpg\nlayer_state on\npattern_weight 1\nlayer_blend ADD\n"
          "layer TINT\nlayer_color 1 0 0.5\ndiffuse 0.25\n");
  map = layered->parameters().findMap(Map::kPatternMap);
  // The blend line counts as a layer of its own between IMAGE and TINT, which makes three. The
  // state line is understood and so isn't among the carried lines.
  ASSERT_EQ(map->layers.size(), 3u);
  EXPECT_FALSE(map->isDrawable());
  EXPECT_EQ(map->layers[0].paletteLines, (std::vector<OdString>{"pattern_weight 1"}));
  EXPECT_EQ(map->layers[1].getLayerType(), OdDgMaterialLayerPattern::kAdd);
  EXPECT_EQ(map->layers[2].tint, OdGePoint3d(1, 0, 0.5));
  // A setting of the material is recognised even after layer lines and doesn't end up in the last
  // layer.
  EXPECT_EQ(layered->getDiffuse().factor, 0.25);
  const QByteArray text = writeMaterialPalette({layered});
  EXPECT_EQ(writeMaterialPalette(readMaterialPalette(text)), text);
}

TEST_F(Materials, CarriedLinesDontEndTheirMaterial) {
  // Some lines begin with "end" or "END" followed by a tab or a control character. Written back as
  // they are, they could close the material early or be taken for settings, so only "grain 1" and
  // "knots 3" may be carried. The space after \x01 ends the escape; the 2 is not part of it.
  const auto read = readMaterialPalette(
      "MS_PL--1\nmaterial A\npattern a.pma\nend\tof it\n\tdiffuse 0.9\ngrain 1\n"
      "layer IMAGE a.jpg\nEND\x01 2\nknots 3\nend\n");
  const auto again = readMaterialPalette(writeMaterialPalette(read));
  ASSERT_EQ(again.size(), 1u);
  EXPECT_EQ(again[0]->parameters().diffuse, read[0]->parameters().diffuse);
  const Map* map = again[0]->parameters().findMap(Map::kPatternMap);
  EXPECT_EQ(map->paletteLines, std::vector<OdString>{"grain 1"});
  EXPECT_EQ(map->layers.at(0).paletteLines, std::vector<OdString>{"knots 3"});
}

TEST_F(Materials, ACopyOverAnotherMaterialLeavesNothingOfThat) {
  const auto read = readMaterialPalette(kPalette);
  const OdDgMaterialTableRecordPtr target = read[0]->clone();
  // The target starts as Concrete, so anything that copyFrom() left standing would show in the
  // text compared below.
  target->copyFrom(read[1]);
  const OdDgMaterialTableRecordPtr stored = target->clone();
  // The copied data must replace the old attribute, not be added beside it.
  EXPECT_EQ(stored->getAllXAttributes().size(), 1u);
  EXPECT_EQ(writeMaterialPalette({stored}),
            writeMaterialPalette({OdDgMaterialTableRecordPtr(read[1]->clone())}));
}

TEST_F(Materials, OldPalettesTellMapsAmongTheRest) {
  // With this header, a map of NULL makes no map at all, so clouds_density still belongs to the
  // pattern. pattern_scale and pattern_flip are known settings and aren't carried as text. The map
  // is on although no line says so.
  const auto read = readMaterialPalette(
      "MS_PL--0\r\nmaterial Clouds\r\ncolor 0 0 1\r\npattern p:\\maps\\clouds.pma\r\n"
      "bump_map NULL\r\nclouds_density 3\r\npattern_scale 2 2\r\npattern_flip on\r\nend\r\n");
  ASSERT_EQ(read.size(), 1u);
  const OdDgMaterialParameters& p = read[0]->parameters();
  EXPECT_TRUE(p.flags & p.kOwnColor);
  ASSERT_EQ(p.maps.size(), 1u);
  EXPECT_EQ(p.maps[0].paletteLines, (std::vector<OdString>{"clouds_density 3"}));
  EXPECT_EQ(p.maps[0].scale, OdGePoint3d(2, 2, 1));
  EXPECT_TRUE(p.maps[0].isOn);
}

TEST_F(Materials, HighlightsAndFinish) {
  const auto m = OdDgMaterialTableRecord::createObject();
  EXPECT_NEAR(m->getFinish(), 0.25, 1e-12);
  EXPECT_NEAR(m->getGloss(), 0.875, 1e-12);
  EXPECT_FALSE(m->getSpecular().isOwn);
  m->editParameters().finish = 0;  // as read from text that is no number
  // The gloss is derived from the finish, and a finish of 0 must not make it infinite or NaN.
  EXPECT_TRUE(std::isfinite(m->getGloss()));

  m->setDiffuse({true, 0.5, OdCmColor::rgb(255, 0, 0)});
  // The specular colour isn't marked as own, so the red of the diffuse colour is returned in its
  // place.
  m->setSpecular({false, 0.7, {}}, OdDgMaterialParameters::kMetal, 0.5, m->kOwnFinish);
  EXPECT_EQ(m->getSpecular().color, OdCmColor::rgb(255, 0, 0));
  EXPECT_NEAR(m->getGloss(), 0.5, 1e-12);
  // A reflection of 0.4 leaves the specular factor at 0.7, while 0.6 replaces it. This is no
  // maximum of the two, since 0.6 is the lower one.
  m->setReflect(0.4, true);
  EXPECT_EQ(m->parameters().specular, 0.7);
  m->setReflect(0.6, true);
  EXPECT_EQ(m->parameters().specular, 0.6);
}

TEST_F(Materials, ThatElementsAreGivenComeBackFromAFile) {
  write("stones.pal", kPalette);
  write("house.mat", "MV_AS--0\npalette stones.pal\n");
  const OdDgDatabasePtr design = opened();
  const auto table = design->getMaterialTable(kOdDgForWrite);
  const auto own = OdDgMaterialTableRecord::createObject();
  own->setName("Glass");
  table->add(own);
  const auto model = design->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  const auto wall = OdDgShape3d::createObject(), window = OdDgShape3d::createObject();
  model->addElement(wall);
  model->addElement(window);
  // This material comes from the palette and the one below from the design's own table; both must
  // be found again after saving.
  wall->setMaterial(table->getAt(OdString("Concrete")));  // of the palette
  window->setMaterialByEntryId(own->getEntryId());
  // The id of a shape is no material and is refused. The window keeps Glass, as the loop below
  // shows.
  EXPECT_THROW(window->setMaterial(wall->elementId()), OdError);
  // Saving under the old name keeps house.mat and the palette beside the design for the next
  // reading.
  design->writeFile(path("house.dgn"));

  const OdDgDatabasePtr again = OdDgDatabase::createObject();
  again->readFile(path("house.dgn"));
  for (const auto& [shape, name] : {std::pair(wall, "Concrete"), std::pair(window, "Glass")}) {
    // The shapes are looked up by handle, because an element id belongs to the design it came
    // from.
    const auto read = again->getElementId(shape->elementId().getHandle()).open<OdDgShape3d>();
    const auto material = read->getMaterial().open<OdDgMaterialTableRecord>();
    ASSERT_TRUE(material) << name;
    EXPECT_EQ(material->getName(), name);
  }
}

TEST_F(Materials, AreSavedAsAPaletteThatLoads) {
  write("stones.pal", kPalette);
  const OdDgDatabasePtr design = opened();
  const auto table = design->getMaterialTable(kOdDgForWrite);
  // There is no house.mat here, so the palette has to be loaded by hand.
  table->loadPalette("stones.pal");
  // The folder doesn't exist, and a palette that can't be written must throw, not fail in silence.
  EXPECT_THROW(table->savePalette(path("no/such.pal")), OdError);
  table->savePalette(path("mine.pal"));
  QFile file(path("mine.pal"));
  ASSERT_TRUE(file.open(QIODevice::ReadOnly));
  const QByteArray text = file.readAll();
  for (const char* line : {"MS_PL--1\r\n", "material Concrete\r\n", " bump_map grain.jpg\r\n"})
    EXPECT_TRUE(text.contains(line)) << line;
}

TEST_F(Materials, HaveUserDataOnceUnderEachName) {
  const auto m = OdDgMaterialTableRecord::createObject();
  // The second "a" adds no entry, which leaves a, b, c.
  for (const char* name : {"a", "b", "c", "a"}) m->addUserData({name, "1"});
  // The entry keeps its name b and takes only the value 2.
  m->setUserData(OdString("b"), {"other", "2"});
  // Index 2 is c. It can't be renamed to b, so neither c nor the value of b changes.
  m->setUserData(2u, {"b", "3"});  // that name is taken
  m->removeUserData(OdString("a"));
  m->removeUserData(OdString("none"));
  ASSERT_EQ(m->getUserDataCount(), 2u);
  EXPECT_EQ(m->getUserData(OdString("b")).getValue(), "2");
  // With a gone, the rest move up: b is at 0 and c at 1.
  EXPECT_EQ(m->getUserData(1u).getName(), "c");
}

}  // namespace
