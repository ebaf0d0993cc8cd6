// Materials and visual styles in the files of every release.
#include <gtest/gtest.h>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbMaterial.h"
#include "kit/database/OdDbProxy.h"
#include "kit/dwg/OdDwgFormat.h"
#include "kit/dxf/DxfFile.h"
#include "tests/support/samples.h"

namespace {

// One drawing is saved in each format in turn and never changed between, so a setting that fails
// in one pass points at that format's writer or reader.
TEST(Materials, KeepEverySetting) {
  odDbInitialize();
  odDwgInitialize();
  dxfInitialize();
  const OdDbDatabasePtr drawing = OdDbDatabase::create();
  const auto brick = odNew<OdDbMaterial>();
  brick->name = "Brick";
  brick->diffuse = {true, 0.5, OdCmColor::rgb(200, 30, 10)};
  brick->diffuseMap.fileName = "brick.png";
  brick->diffuseMap.transform = OdGeMatrix3d::translation({1, 2, 0});
  // The two maps get different settings, so that fields read into the wrong map are noticed.
  brick->bumpMap.source = OdDbMaterial::Map::kScene;
  brick->bumpMap.projection = OdDbMaterial::Map::kSphere;
  // Fractions such as 0.25 and 0.125 are exact in binary, so the comparisons below need no
  // tolerance.
  brick->opacity = 0.25;
  brick->translucence = 0.125;
  drawing->dictionaryNamed("ACAD_MATERIAL")->setAt(brick->name, brick);
  for (const auto& [type, version] : {std::pair(OdDb::kDwg, OdDb::kR2000),
                                      {OdDb::kDwg, OdDb::kR2004},
                                      {OdDb::kDwg, OdDb::kR2007},
                                      {OdDb::kDwg, OdDb::kR2010},
                                      {OdDb::kDwg, OdDb::kR2013},
                                      {OdDb::kDwg, OdDb::kR2018},
                                      {OdDb::kDxf, OdDb::kR2018}}) {
    SCOPED_TRACE(testing::Message() << type << ' ' << version);
    OdMemoryStream file;
    drawing->writeFile(&file, type, version);
    const OdDbDatabasePtr again = odNew<OdDbDatabase>();
    again->readFile(&file);
    // Neither side may complain, not even for the old releases in which the translucence gets
    // lost.
    EXPECT_TRUE(drawing->messages.empty());
    EXPECT_TRUE(again->messages.empty());

    const auto* material =
        again->dictionaryNamed("ACAD_MATERIAL")->getAt("Brick").get<OdDbMaterial>();
    // Stops here when the entry is missing or has another class, as the lines below use the
    // pointer.
    ASSERT_TRUE(material);
    EXPECT_EQ(material->name, "Brick");
    EXPECT_TRUE(material->diffuse.isOwn);
    EXPECT_EQ(material->diffuse.factor, 0.5);
    EXPECT_EQ(material->diffuse.color, brick->diffuse.color);
    EXPECT_EQ(material->diffuseMap.fileName, "brick.png");
    EXPECT_TRUE(material->diffuseMap.transform.isEqualTo(brick->diffuseMap.transform));
    EXPECT_EQ(material->bumpMap.source, OdDbMaterial::Map::kScene);
    EXPECT_EQ(material->bumpMap.projection, OdDbMaterial::Map::kSphere);
    EXPECT_EQ(material->opacity, 0.25);
    // R2000 and R2004 give back 0, the releases from R2007 on the value that was set.
    EXPECT_EQ(material->translucence, version < OdDb::kR2007 ? 0 : 0.125);
  }
}

// What a drawing of another program holds for the same settings.
TEST(Materials, VisualStylesAreWrittenAsOthersDo) {
  odDbInitialize();
  odDwgInitialize();
  // The style is looked up as a proxy, whose foreign data are the object's bits as they stand in
  // the file. The result is a copy, so it doesn't depend on the drawing. A missing style gives
  // empty data instead of an error.
  const auto findStyle = [](const OdDbDatabasePtr& drawing, const OdString& name) {
    const auto* style =
        drawing->dictionaryNamed("ACAD_VISUALSTYLE")->getAt(name).get<OdDbProxyObject>();
    return style ? *style->foreign() : OdDbForeignData();
  };
  for (const auto& [sample, version] : {std::pair("r2004.dwg", OdDb::kR2004),
                                        {"r2007.dwg", OdDb::kR2007},
                                        {"r2010.dwg", OdDb::kR2010},
                                        {"r2018.dwg", OdDb::kR2018}}) {
    SCOPED_TRACE(sample);
    REQUIRE_SAMPLE(path, sample);
    const OdDbDatabasePtr theirs = odNew<OdDbDatabase>(), ours = OdDbDatabase::create();
    OdFileBuf sampleFile(path, QIODevice::ReadOnly);
    theirs->readFile(&sampleFile);

    // These three settings have to describe the same style that the sample holds under this name,
    // or the bits can't agree.
    const auto flat = odNew<OdDbVisualStyle>();
    flat->description = "Flat";
    flat->type = 0;
    flat->internalUse = true;
    ours->dictionaryNamed("ACAD_VISUALSTYLE")->setAt("Flat", flat);
    OdMemoryStream file;
    ours->writeFile(&file, OdDb::kDwg, version);
    // Our style is read back from the written file, so both sides of the comparison have passed
    // through the same reader.
    const OdDbDatabasePtr again = odNew<OdDbDatabase>();
    again->readFile(&file);
    EXPECT_TRUE(again->messages.empty());
    const OdDbForeignData expected = findStyle(theirs, "Flat"), got = findStyle(again, "Flat");
    // Two missing styles would be equal to each other. The class name and the least number of bits
    // make sure that there is something to compare.
    EXPECT_EQ(got.className, "AcDbVisualStyle");
    EXPECT_GT(got.bits, 300u);
    EXPECT_EQ(got.bits, expected.bits);
    EXPECT_EQ(got.data, expected.data);
  }
}

// Every drawing gets one; its data as other programs write them.
TEST(Materials, TheUsualTableStyleIsThatOfOthers) {
  odDbInitialize();
  odDwgInitialize();
  // Each sample is paired with the units it was made in, because the new drawing's style has to
  // equal that of a sample with the same units.
  for (const auto& [sample, version, unit] :
       {std::tuple("r2007.dwg", OdDb::kR2007, OdDbDatabase::kEnglish),
        std::tuple("r2018.dwg", OdDb::kR2018, OdDbDatabase::kMetric)}) {
    SCOPED_TRACE(sample);
    REQUIRE_SAMPLE(path, sample);
    OdFileBuf theirs(path, QIODevice::ReadOnly);
    OdMemoryStream ours;
    OdDbDatabase::create(unit)->writeFile(&ours, OdDb::kDwg, version);
    std::vector<std::vector<uint8_t>> data;
    // The two streams have different types, and a braced list needs a single one, hence the casts.
    // Their order decides the result's: data[0] is the sample's style, data[1] ours.
    for (OdStreamBuf* file :
         {static_cast<OdStreamBuf*>(&theirs), static_cast<OdStreamBuf*>(&ours)}) {
      const OdDbDatabasePtr drawing = odNew<OdDbDatabase>();
      drawing->readFile(file);
      const auto* style =
          drawing->dictionaryNamed("ACAD_TABLESTYLE")->getAt("Standard").get<OdDbProxyObject>();
      // A null style would leave data with fewer than two entries, so the test ends before they
      // are compared.
      ASSERT_TRUE(style);
      data.push_back(style->foreign()->data);
    }
    EXPECT_EQ(data[0], data[1]);
  }
}

}  // namespace
