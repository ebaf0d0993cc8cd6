/*
 * Runs the DWF importer on a sample file and on streams and packages built in memory, and compares
 * the database it fills with what the input should look like. A typical test writes a drawing with
 * W2dBuilder, wraps it with package() if it needs sheets, calls import(), and then walks the block
 * of a layout through space(). The db and the importer are shared through the fixture, so tests
 * that run several inputs make both anew and name the drawing again before the next import.
 * Expected coordinates follow from the stream's units, the sheet's transform or the fitting to the
 * paper.
 */
#include "dwfimport/DwfImport.h"

#include <gmock/gmock.h>

#include <QDir>
#include <QFile>
#include <QImage>
#include <QTemporaryDir>
#include <map>
#include <set>

#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbHyperlink.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbRasterImage.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbSpatialFilter.h"
#include "kit/database/OdDbText.h"
#include "kit/database/OdDbViewport.h"
#include "kit/dwg/OdDwgFormat.h"
#include "kit/dxf/DxfFile.h"
#include "kit/runtime/OdDbHostAppServices.h"
#include "kit/runtime/OdEdCommand.h"
#include "kit/runtime/OdRxEvent.h"
#include "kit/runtime/OdRxSystemServices.h"
#include "tests/dwfimport/DwfFixture.h"
#include "tests/kit/dwf/PackageBuilder.h"
#include "tests/kit/dwf/W2dBuilder.h"
#include "tests/support/samples.h"

namespace {

using namespace TD_DWF_IMPORT;
using testing::ElementsAre;

// Everything visible on a sheet, also inside its blocks.
void forEachVisible(const OdDbBlockTableRecord& block,
                    const std::function<void(const OdDbEntity&)>& each) {
  // A hidden reference hides its whole content, and a block inserted twice is counted twice.
  // References themselves and viewports aren't passed on. The entities come in the coordinates of
  // their own block, so boxes taken from them match the sheet as long as references don't move
  // their content.
  block.forEachEntity([&](const OdDbEntity& e) {
    if (!e.isVisible()) return;
    if (auto* reference = dynamic_cast<const OdDbBlockReference*>(&e))
      forEachVisible(*reference->blockTableRecord().get<OdDbBlockTableRecord>(), each);
    else if (!dynamic_cast<const OdDbViewport*>(&e))
      each(e);
  });
}

void expectBothSheets(OdDbDatabase& db) {
  // The counts of the layers add up to visible, 4761 and 4793, so a change in one has to go with a
  // change in the other. millimeters is the length of one unit of the sheet: 25.4 for the sheet in
  // inches.
  const struct {
    const char* name;
    double width, height, millimeters;
    size_t visible;
    std::map<std::string, int> layers;
  } sheets[] = {
      {"D-size Plot",
       36,
       24,
       25.4,
       4761,
       {{"0", 1463},
        {"Appliances", 464},
        {"BDRTXT", 3},
        {"BRDTITLE", 4},
        {"Cabinetry", 88},
        {"DB - Windows", 252},
        {"Deck", 25},
        {"Doors", 80},
        {"Lighting", 247},
        {"Power", 163},
        {"Stairs", 32},
        {"Text", 1800},
        {"View Labels", 84},
        {"Walls", 4},
        {"_MARKUP", 52}}},
      {"ISO A1",
       841,
       594,
       1,
       4793,
       {{"0", 300},
        {"Appliances", 540},
        {"BDRTXT", 3},
        {"BRDTITLE", 4},
        {"Cabinetry", 19},
        {"DB - Windows", 252},
        {"Deck", 20},
        {"Dimensions", 4},
        {"Doors", 76},
        {"Lighting", 228},
        {"Power", 132},
        {"Schedules", 1211},
        {"Stairs", 18},
        {"Text", 1829},
        {"Walls", 111},
        {"_MARKUP", 46}}},
  };
  for (const auto& sheet : sheets) {
    auto* layout = db.dictionaryNamed("ACAD_LAYOUT")->getAt(sheet.name).get<OdDbLayout>();
    // A failed ASSERT leaves this function but not the test that called it, so the caller goes on
    // with its next step.
    ASSERT_TRUE(layout) << sheet.name;
    EXPECT_NEAR(layout->limMax.x, sheet.width, 1e-5);
    EXPECT_NEAR(layout->limMax.y, sheet.height, 1e-5);
    // The limits are in units of the sheet, but the paper's width is in millimeters: 36 by 25.4 is
    // 914.4 for the first sheet, and 841 stays 841 for the second.
    EXPECT_NEAR(layout->paperWidth, sheet.width * sheet.millimeters, 1e-4);
    EXPECT_EQ(layout->plotRotation, 0);
    std::map<std::string, int> layers;
    OdGeExtents3d drawn;
    size_t visible = 0;
    forEachVisible(*layout->getBlockTableRecordId().get<OdDbBlockTableRecord>(),
                   [&](const OdDbEntity& e) {
                     ++visible;
                     ++layers[e.layer().toStdString()];
                     OdGeExtents3d box;
                     // An entity without extents is counted above but can't widen the box.
                     if (e.getGeomExtents(box) == eOk) drawn.addExt(box);
                   });
    EXPECT_EQ(visible, sheet.visible);
    EXPECT_GT(drawn.min.x, 0);
    EXPECT_GT(drawn.min.y, 0);
    EXPECT_LT(drawn.max.x, sheet.width);
    EXPECT_LT(drawn.max.y, sheet.height);
    // Lying inside the paper would also hold for a drawing that is far too small, so it has to
    // reach across nine tenths of the width as well.
    EXPECT_GT(drawn.max.x, 0.9 * sheet.width);
    EXPECT_EQ(layers, sheet.layers);
  }
}

TEST_F(DwfImport, TwoSheetsLieOnTheirPaper) {
  REQUIRE_SAMPLE(path, "two-sheets.dwf");
  importer->properties()->put("DwfPath", path);
  ASSERT_EQ(importer->import(), OdImporter::kSuccess);
  EXPECT_TRUE(db->messages.empty());
  expectBothSheets(*db);
  dxfInitialize();
  odDwgInitialize();
  // The drawing is written and read back in both formats, and the copy must pass the same checks
  // as the import.
  for (OdDb::SaveType type : {OdDb::kDxf, OdDb::kDwg}) {
    SCOPED_TRACE(type);
    const OdSmartPtr<OdMemoryStream> file = odNew<OdMemoryStream>();
    db->writeFile(file, type, OdDb::kR2018);
    // After writing, the stream stands at its end, and reading has to begin at the start.
    file->rewind();
    const OdDbDatabasePtr reopened = odNew<OdDbDatabase>();
    reopened->readFile(file);
    expectBothSheets(*reopened);
  }
}

// --- files that the tests make

TEST_F(DwfFiles, AStreamFitsThePaper) {
  W2dBuilder w;
  w << "(Author 'Ann')(Created 1 'today')"
    << "L 0,0 5940,0 "
    << "L 0,0 0,1000 ";
  ASSERT_EQ(import(w.done()), OdImporter::kSuccess);
  std::vector<std::string> ends;
  space("Model").forEachEntity(
      [&](OdDbEntity& e) { ends.push_back(at(dynamic_cast<OdDbLine&>(e).endPoint())); });
  // The stream states no units, so it is fitted to 95% of the paper's default width of 297, which
  // is 282.15. The scale is 282.15 / 5940 = 0.0475, and 1000 units upwards become 47.5.
  EXPECT_THAT(ends, ElementsAre("282.1,0,0", "0,47.5,0"));
  // 4 means millimeters.
  EXPECT_EQ(db->header().INSUNITS, 4);
  EXPECT_EQ(db->summaryInfo.author, "Ann");
  ASSERT_EQ(db->summaryInfo.custom.size(), 1u);
  EXPECT_EQ(db->summaryInfo.custom[0].second, "today");
}

TEST_F(DwfFiles, PropertiesFollowTheStream) {
  W2dBuilder w;
  // Ten units of the stream make one of the drawing; the same matrix serves in several tests
  // below.
  w << "(Units '' ((10 0 0 0)(0 10 0 0)(0 0 1 0)(0 0 0 1)))";
  w << "L 0,0 1,1 ";  // nothing said yet
  // A bar isn't allowed in the name of a layer and becomes an underscore. The colour is written
  // with its low byte first, so red is 0x30, green 0x20 and blue 0x10, which reads c2302010 below.
  w << "(Layer 3 'A|B')(URL (1 'http://x' 'X'))" << uint8_t(3) << 0xFF102030u << uint8_t(0x17)
    << 10;
  w << uint8_t(0xCC) << uint8_t(2)
    << "(LineStyle (LinePatternScale 590))(LineStyle (LineJoin round))"
    << "L 0,0 2,2 (LineStyle (LinePatternScale 1180))L 0,0 2,2 ";
  // The empty URL ends the link, the dash pattern replaces the named one, and "v" hides what
  // follows. Layer, colour and weight aren't touched, so the last line still has them.
  w << "(URL )(Node 7 '')(DashPattern 40 2 1,1)"
    << "v"
    << "L 0,0 3,3 ";
  ASSERT_EQ(import(w.done()), OdImporter::kSuccess);
  std::vector<std::string> lines;
  std::vector<double> scales;
  space("Model").forEachEntity([&](OdDbEntity& e) {
    scales.push_back(e.linetypeScale());
    const auto links = OdDbEntityHyperlinkPE::cast(&e)->hyperlinks(&e);
    lines.push_back((e.layer() + ' ' + QString::number(e.color().value(), 16) + ' ' + e.linetype() +
                     ' ' + QString::number(e.lineWeight()) + (e.isVisible() ? "" : " hidden") +
                     (links.empty() ? "" : " " + links[0].name))
                        .toStdString());
  });
  ASSERT_EQ(lines.size(), 4u);
  EXPECT_EQ(lines[0], "0 c0000000 Continuous 0");
  EXPECT_EQ(lines[1], "A_B c2302010 Dashed 20 http://x");
  EXPECT_EQ(lines[2], lines[1]);
  // The first scale of 590 sets the length of the linetype, 59 in the drawing. The 1180 after it
  // is twice that and becomes a scale of 2 on the line, so the linetype isn't made a second time.
  EXPECT_THAT(scales, ElementsAre(1, 1, 2, 1));
  EXPECT_THAT(lines[3], testing::MatchesRegex("A_B c2302010 LineType[0-9]+ 20 hidden"));
  auto& dashed = *db->table(OdDbFields::kLinetypes)->getAt("Dashed").get<OdDbLinetypeTableRecord>();
  EXPECT_NEAR(dashed.patternLength(), 59, 1e-9);
  EXPECT_NEAR(dashed.dashes().at(1).length, -12, 1e-9);
  EXPECT_TRUE(db->dictionaryNamed("ACAD_GROUP")->has("Node7"));
}

TEST_F(DwfFiles, ShapesBecomeWhatTheyLookLike) {
  W2dBuilder w;
  w << "(Units '' ((10 0 0 0)(0 10 0 0)(0 0 1 0)(0 0 0 1)))";
  // The ellipse has radii of 2 and 4 in the drawing, so its major axis points along y and the
  // ratio is 0.5. The arc's angles divide the circle into 65536 parts: 0x4000 is a quarter, or
  // 1.5708.
  w << "R 100,100 50 "
    << "E 0,0 20,40 " << uint8_t(0x92) << 100 << 0 << 10 << uint16_t(0) << uint16_t(0x4000);
  // The polygon repeats its last point, which the hatch has to drop. The strip of triangles
  // becomes one outline: along its first, third and fifth point, then back over the fourth and the
  // second. It is filled although "f" has switched the filling of polygons off.
  w << "F"
    << "P 4 0,0 100,0 100,100 100,100 "
    << "f"
    << "T 5 0,0 0,10 10,0 10,10 20,0 ";
  ASSERT_EQ(import(w.done()), OdImporter::kSuccess);
  std::vector<std::string> made;
  space("Model").forEachEntity([&](OdDbEntity& e) {
    std::string s = e.isA()->name().toStdString();
    if (auto* arc = dynamic_cast<OdDbArc*>(&e))
      s += ' ' + at(arc->center()) +
           odFormat(" %g %g", arc->radius(), arc->endAngle()).toStdString();
    else if (auto* circle = dynamic_cast<OdDbCircle*>(&e))
      s += ' ' + at(circle->center()) + odFormat(" %g", circle->radius()).toStdString();
    if (auto* ellipse = dynamic_cast<OdDbEllipse*>(&e))
      s += odFormat(" %.3g %g", ellipse->majorAxis().y, ellipse->radiusRatio()).toStdString();
    if (auto* hatch = dynamic_cast<OdDbHatch*>(&e))
      for (const auto& v : hatch->getLoopAt(0).vertices)
        s += odFormat(" %g,%g", v.point.x, v.point.y).toStdString();
    made.push_back(s);
  });
  EXPECT_THAT(made,
              ElementsAre("AcDbCircle 10,10,0 5", "AcDbEllipse 4 0.5", "AcDbArc 10,0,0 1 1.5708",
                          "AcDbHatch 0,0 10,0 10,10", "AcDbHatch 0,0 1,0 2,0 1,1 0,1"));
}

TEST_F(DwfFiles, PicturesLieInFiles) {
  W2dBuilder w;
  w << "(Units '' ((10 0 0 0)(0 10 0 0)(0 0 1 0)(0 0 0 1)))";
  // Each row has 9 bytes, three for each pixel, so the last pixel of the second row is "ghi".
  const std::string pixels =
      "\x01\x02\x03\x04\x05\x06\x07\x08\x09"
      "abcdefghi";  // 3 x 2, red, green, blue
  // Both pictures have the identifier 5, so two images are expected to share one definition and
  // one file.
  for (int twice = 0; twice < 2; ++twice) {
    // The size counts what follows it: 2 for the kind, 4 for columns and rows, 16 for two corners,
    // 4 for the identifier, 4 for the length, the pixels, and 1 for the closing brace.
    w << "{" << uint32_t(2 + 4 + 16 + 4 + 4 + pixels.size() + 1) << uint16_t(WT_Raster::RGB);
    w << uint16_t(3) << uint16_t(2) << 10 << 0 << 310 << 200 << 5 << uint32_t(pixels.size())
      << pixels << "}";
  }
  w << "{" << 3u << uint16_t(0x15) << "}";  // what follows is a thumbnail
  // The size of 31 is 2 for the kind, 28 for the zeros and 1 for the brace. As a thumbnail, this
  // picture must leave no image behind, and two origins are expected below.
  w << "{" << 31u << uint16_t(WT_Raster::PNG) << std::string(16 + 4 + 4 + 4, '\0') << "}";
  ASSERT_EQ(import(w.done()), OdImporter::kSuccess);
  EXPECT_TRUE(db->messages.empty());
  std::set<OdDbObjectId> definitions;
  std::vector<std::string> origins;
  space("Model").forEachEntity([&](OdDbEntity& e) {
    auto& image = dynamic_cast<OdDbRasterImage&>(e);
    definitions.insert(image.imageDefId());
    OdGePoint3d origin;
    OdGeVector3d u, v;
    image.getOrientation(origin, u, v);
    origins.push_back(at(origin));
    EXPECT_NEAR(u.x, 30, 1e-9);
    EXPECT_NEAR(v.y, 20, 1e-9);
  });
  // The lower corner at 10,0 becomes 1,0, and the upper one at 310,200 makes the picture 30 wide
  // and 20 high.
  EXPECT_THAT(origins, ElementsAre("1,0,0", "1,0,0"));
  ASSERT_EQ(definitions.size(), 1u);
  const QImage picture(definitions.begin()->get<OdDbRasterImageDef>()->sourceFileName());
  ASSERT_EQ(picture.size(), QSize(3, 2));
  EXPECT_EQ(picture.pixel(0, 0), qRgb(1, 2, 3));
  EXPECT_EQ(picture.pixel(2, 1), qRgb('g', 'h', 'i'));
}

// The codes are those of the facsimile standard: a white row of 8 pixels, then 3 white, 5 black.
TEST_F(DwfFiles, AFacsimilePictureBecomesAFileOfItsKind) {
  // The length is given because the bytes contain a zero, at which a plain C string would end.
  const std::string rows("\x98\x30\x01\x00\x10", 5);  // 1; 001 1000 0011; the end
  W2dBuilder w;
  w << "{" << uint32_t(2 + 4 + 16 + 4 + 4 + rows.size() + 1) << uint16_t(WT_Raster::Group4);
  w << uint16_t(8) << uint16_t(2) << 0 << 0 << 80 << 20 << 1 << uint32_t(rows.size()) << rows
    << "}";
  ASSERT_EQ(import(w.done()), OdImporter::kSuccess);
  const auto* definition =
      only<OdDbRasterImage>(space("Model")).imageDefId().get<OdDbRasterImageDef>();
  EXPECT_EQ(definition->size(), OdGePoint2d(8, 2));
  QFile file(definition->sourceFileName());
  ASSERT_TRUE(file.open(QIODevice::ReadOnly));
  const QByteArray tiff = file.readAll();
  // "II*" begins a TIFF file with its low bytes first. The codes have to stand at its end just as
  // they came, so they are wrapped and not decoded.
  EXPECT_TRUE(tiff.startsWith("II*"));
  EXPECT_TRUE(tiff.endsWith(QByteArray(rows.data(), int(rows.size()))));
}

// A unit of the stream is 0.1 mm of the paper, and 10 units of the drawing.
TEST_F(DwfFiles, AnOverlayLiesOnThePaperAsTheGraphicsDo) {
  // The picture's corner lies at 7,9 mm, and its 40 columns of 0.5 mm are 20 mm wide. In the
  // stream that is a line from 70,90 to 270,90, so the line below runs along the picture's lower
  // edge.
  const std::string resources =
      "<GraphicResource role='2d streaming graphics' href='main.w2d' "
      "transform='0.1 0 0 0 0 0.1 0 0 0 0 1 0 0 0 0 1'/>"
      "<ImageResource role='raster overlay' href='s0/a.png' extents='0 0 40 30' "
      "transform='0.5 0 0 0 0 0.5 0 0 0 0 1 0 7 9 0 1'/>";
  W2dBuilder w;
  w << "(Units '' ((0.1 0 0 0)(0 0.1 0 0)(0 0 1 0)(0 0 0 1)))L 70,90 270,90 ";
  ASSERT_EQ(import(package({{"A", layoutName("Sheet"), kA4, resources}},
                           {{"main.w2d", text(w.done())}, {"s0/a.png", "pixels"}})),
            OdImporter::kSuccess);
  OdGePoint3d origin;
  OdGeVector3d u, v;
  only<OdDbRasterImage>(space("Sheet")).getOrientation(origin, u, v);
  const OdDbLine& line = only<OdDbLine>(space("Sheet"));
  EXPECT_EQ(at(origin), "700,900,0");
  EXPECT_EQ(at(origin), at(line.startPoint()));
  // 200 units of the stream are 2000 of the drawing, so both ends are expected at 2700,900.
  EXPECT_EQ(at(origin + u), at(line.endPoint()));
}

TEST_F(DwfFiles, WithoutUnitsASheetIsMeasuredOnItsPaper) {
  // With the first transform the line fits the paper: 70 * 0.1 + 5 = 12 and 2000 * 0.1 + 7 = 207.
  // With the second it would be 2000 mm high, so it is scaled to 95% of the height, 199.5, and 70
  // becomes 6.982.
  const char* const cases[][2] = {{"0.1 0 0 0 0 0.1 0 0 0 0 1 0 5 7 0 1", "12,207,0"},
                                  {"1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1", "6.982,199.5,0"}};
  for (const auto& [transform, end] : cases) {
    const std::string resource =
        "<GraphicResource role='2d streaming graphics' href='main.w2d' transform='" +
        std::string(transform) + "'/>";
    const std::string drawing = text((W2dBuilder() << "L 0,0 70,2000 ").done());
    db = OdDbDatabase::create();
    importer = createDwfImporter();
    importer->properties()->putAt("Database", db);
    import(package({{ "A", layoutName("A"), kA4, resource }}, {{ "main.w2d", drawing }}));
    EXPECT_EQ(at(only<OdDbLine>(space("A")).endPoint()), end);
  }
}

TEST_F(DwfFiles, AMarkupNumbersItsOwnPictures) {
  const auto dot = [](const std::string& pixel) {
    // Both streams use this one number for different pictures. Were the numbers shared within the
    // sheet, the markup would show the picture of the main stream.
    constexpr int kIdentifier = 5;
    W2dBuilder w;
    w << "{" << uint32_t(2 + 4 + 16 + 4 + 4 + pixel.size() + 1) << uint16_t(WT_Raster::RGB);
    w << uint16_t(1) << uint16_t(1) << 0 << 0 << 30 << 30 << kIdentifier << uint32_t(pixel.size())
      << pixel << "}";
    return text(w.done());
  };
  const std::string markup = "<GraphicResource role='2d vector markup' href='markup.w2d'/>";
  ASSERT_EQ(import(package({{"A", layoutName("Sheet"), kA4, kMain + markup}},
                           {{"main.w2d", dot("abc")}, {"markup.w2d", dot("xyz")}})),
            OdImporter::kSuccess);
  std::vector<QRgb> colors;
  space("Sheet").forEachEntity([&](OdDbEntity& e) {
    const OdDbObjectId definition = dynamic_cast<OdDbRasterImage&>(e).imageDefId();
    colors.push_back(QImage(definition.get<OdDbRasterImageDef>()->sourceFileName()).pixel(0, 0));
  });
  // The main stream is drawn first and the markup after it, and each keeps its own pixel.
  EXPECT_THAT(colors, ElementsAre(qRgb('a', 'b', 'c'), qRgb('x', 'y', 'z')));
}

TEST_F(DwfFiles, ViewportsCutTheirContentOff) {
  W2dBuilder w;
  w << "(Units '' ((10 0 0 0)(0 10 0 0)(0 0 1 0)(0 0 0 1)))"
    << "L 0,0 1000,1000 ";
  // What follows goes into a block of its own until the empty name ends the viewport, so the
  // circle after it lies in the model space again. The contour names its first point twice, and
  // the boundary below has four points.
  w << "(Viewport a (Contour 1 5 0,0 100,0 100,100 0,100 0,0))"
    << "L 10,10 900,10 "
    << "(Viewport '')";
  w << "R 5,5 5 ";
  ASSERT_EQ(import(w.done()), OdImporter::kSuccess);
  auto& reference = only<OdDbBlockReference>(space("Model"));
  only<OdDbCircle>(space("Model"));
  auto& block = *reference.blockTableRecord().get<OdDbBlockTableRecord>();
  // The line keeps its full length in the block, although the boundary ends at 10; it is the
  // filter on the reference that cuts it off.
  EXPECT_EQ(at(only<OdDbLine>(block).endPoint()), "90,1,0");
  const OdDbSpatialFilter* filter = OdDbSpatialFilter::of(&reference);
  ASSERT_TRUE(filter);
  EXPECT_EQ(filter->boundary, (OdGePoint2dArray{{0, 0}, {10, 0}, {10, 10}, {0, 10}}));
  // The importer lists the block it has made for the viewport by its handle.
  EXPECT_EQ(importer->borrowedBlocks, std::vector<uint64_t>{block.handle()});
}

TEST_F(DwfFiles, SheetsGetLayoutsOfTheirOwn) {
  const std::string drawing = text((W2dBuilder() << "L 0,0 10,10 ").done());
  const std::vector<uint8_t> file = package({{"A", layoutName("Sheet"), kA4, kMain},
                                             {"B", layoutName("SHEET"), kA4, kMain},
                                             {"C", layoutName("Model"), kA4, kMain}},
                                            {{"main.w2d", drawing}});
  ASSERT_EQ(import(file), OdImporter::kSuccess);
  // "SHEET" differs from "Sheet" by its case alone and counts as taken, so the second sheet is
  // called after its section, s1. The third one goes into the Model layout that the drawing
  // already has.
  for (const char* layout : {"Sheet", "s1", "Model"}) only<OdDbLine>(space(layout));
  // The paper's colour 17 34 51 is 11 22 33 in hexadecimal, and red stands in the lowest byte.
  EXPECT_EQ(importer->properties()->get<int32_t>("Background"), 0x332211);

  // Imports one sheet by its number into a new drawing and returns how many layouts were added to
  // the two that are there from the start, or the error code as a negative number.
  const auto drawn = [&](int layoutNumber) {
    db = OdDbDatabase::create();
    importer = createDwfImporter();
    importer->properties()->putAt("Database", db);
    importer->properties()->put("LayoutNumber", layoutNumber);
    const int result = import(file);
    return result ? -result : int(db->dictionaryNamed("ACAD_LAYOUT")->entries().size()) - 2;
  };
  EXPECT_EQ(drawn(1), 1);
  // The third sheet goes into the Model layout, so none is added. There is no fourth sheet, and
  // asking for it is an error.
  EXPECT_EQ(drawn(3), 0);
  EXPECT_EQ(drawn(4), -OdImporter::kUnknownError);
}

TEST_F(DwfFiles, APageOfADwfxPackage) {
  // The page counts 96 units to an inch, with y downwards from the top: 480 - 96 is 384, which is
  // 4 inches above the lower edge.
  const std::string page =
      "<FixedPage Width='960' Height='480'><Path Data='M 96,96 L 192,96' "
      "Stroke='#FF0000'/></FixedPage>";
  const auto file = package({{"A", layoutName("Page"), "<Paper units='in' width='10' height='5'/>",
                              "<GraphicResource role='2d streaming graphics' href='p.fpage'/>"}},
                            {{"p.fpage", page}}, "com.autodesk.dwf.ePlot", nullptr, "");
  ASSERT_EQ(import(file), OdImporter::kSuccess);
  const OdDbLine& line = only<OdDbLine>(space("Page"));
  EXPECT_EQ(at(line.startPoint()) + ' ' + at(line.endPoint()), "1,4,0 2,4,0");
  EXPECT_EQ(line.color(), OdCmColor::rgb(255, 0, 0));
}

TEST_F(DwfFiles, RefusesOrOpensWhatIsSound) {
  // The stream announces 200 points and ends there. Its bytes are taken without done(), so nothing
  // closes it, but the line before the cut is sound and has to be kept.
  W2dBuilder cut;
  cut << "L 0,0 10,10 "
      << "p" << uint8_t(200);
  W2dBuilder broken;
  broken << uint8_t(0xFE);
  const std::string secured =
      "<GraphicResource role='2d streaming graphics' mime='application/x-w2d-s' href='m'/>";
  const std::string outside =
      "<ImageResource role='raster overlay' mime='image/png' href='..\\..\\a.png' extents='0 0 4 "
      "2' "
      "transform='1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1'/>";
  // A sheet that is left out adds a message. The import fails when nothing else could be drawn,
  // and succeeds when another sheet or a part of this one is there. The last case has to stay
  // last, because its drawing is used after the loop.
  const struct {
    const char* what;
    std::vector<uint8_t> file;
    int result;
    const char* message;
  } cases[] = {
      {"too short", {'(', 'D'}, OdImporter::kCannotOpenFile, ""},
      {"something else", std::vector<uint8_t>(100, 'x'), OdImporter::kCannotOpenFile, ""},
      {"password",
       package({{"A", "", kA4, kMain}}, {{"main.w2d", text(cut.bytes)}}, "com.autodesk.dwf.ePlot",
               "x"),
       OdImporter::kInvalidPassword, "the package asks for another password"},
      {"secured", package({{"A", "", kA4, secured}}, {}), OdImporter::kDecryptionError,
       "A: left out, as it is encrypted"},
      {"secured beside a sound one",
       package({{"A", "", kA4, secured}, {"B", "", kA4, kMain}},
               {{"main.w2d", text((W2dBuilder() << "L 0,0 1,1 ").done())}}),
       OdImporter::kSuccess, "A: left out, as it is encrypted"},
      {"model without graphics", package({{"A", "", "", ""}}, {}, "com.autodesk.dwf.eModel"),
       OdImporter::kCannotOpenFile, "A: left out, as it has no graphics"},
      {"cut stream", package({{"A", "", kA4, kMain}}, {{"main.w2d", text(cut.bytes)}}),
       OdImporter::kSuccess, "A: damaged parts are missing"},
      {"unknown objects", (W2dBuilder() << "(Embed a)(Macro 1)(Macro 2)").done(),
       OdImporter::kSuccess, "the drawing: objects of the kind \"Macro\" are left out"},
      {"missing part", package({{"A", "", kA4, kMain}}, {}), OdImporter::kUnknownError,
       "A: damaged parts are missing"},
      {"unreadable", broken.bytes, OdImporter::kUnknownError,
       "the drawing: damaged parts are missing"},
      {"name that leads outside",
       package({{"A", layoutName("../../x"), kA4, outside}}, {{"../../a.png", "no"}}),
       OdImporter::kSuccess, ""},
  };
  for (const auto& c : cases) {
    db = OdDbDatabase::create();
    db->setAppServices(&pictures);
    importer = createDwfImporter();
    importer->properties()->putAt("Database", db);
    EXPECT_EQ(import(c.file), c.result) << c.what;
    // The first message is the one compared; a drawing without messages has to match the empty
    // string.
    const std::string message = db->messages.empty() ? "" : db->messages[0].toStdString();
    EXPECT_EQ(message, c.message) << c.what;
  }
  // The slashes of the layout's name become underscores, and its dots stay.
  EXPECT_TRUE(db->dictionaryNamed("ACAD_LAYOUT")->has(".._.._x"));

  // Saved as a drawing, the picture goes beside it and nowhere else.
  QTemporaryDir target;
  // The drawing's folder lies two levels down, so that a picture written to ../../a.png would land
  // in the target folder, where the last check looks for it.
  QDir(target.path()).mkpath("a/b");
  // The event is fired without a real save; it is what makes the importer's pictures move beside
  // the drawing. The file gets the drawing's name and the last part of the picture's own:
  // plan_a.png.
  odrxFireBeginSave(db, target.path() + "/a/b/plan.dwg");
  EXPECT_THAT(QDir(target.path() + "/a/b").entryList(QDir::Files), ElementsAre("plan_a.png"));
  EXPECT_TRUE(QDir(target.path()).entryList(QDir::Files).isEmpty());

  importer = createDwfImporter();
  EXPECT_EQ(importer->import(), OdImporter::kInvalidFile);  // no drawing to fill
}

TEST_F(DwfFiles, APackageOpensWithoutItsHeadAndItsManifest) {
  const std::string drawing = text((W2dBuilder() << "L 0,0 30,40 ").done());
  // Without a manifest, the folder's name, which begins with the type of a plot section, is what
  // is left to tell that the part is a sheet. The damage is reported, but the line still arrives
  // in the paper space.
  ASSERT_EQ(import(packDwf({{"com.autodesk.dwf.ePlot_7\\a.w2d", drawing}}, nullptr, "")),
            OdImporter::kSuccess);
  EXPECT_THAT(db->messages, testing::Contains("The table of contents of the file is damaged"));
  only<OdDbLine>(*db->getPaperSpaceId().get<OdDbBlockTableRecord>());
}

TEST(DwfOptions, HaveKindsAndDefaults) {
  // There is no fixture here, so the test brings up the libraries and the modules itself before it
  // asks for an importer.
  odInitialize();
  odDbInitialize();
  odrxAddStaticModules(kDwfImportModules);
  const OdRxDictionaryPtr options = createDwfImporter()->properties();
  EXPECT_EQ(options->numEntries(), 13u);
  EXPECT_EQ(options->get<double>("PaperWidth"), 297);
  EXPECT_EQ(options->get<int32_t>("LayoutNumber"), -1);
  EXPECT_TRUE(options->getAt("Database").isNull());
  // A bool is accepted for a whole number and becomes 1, but a whole number for ImportW3d throws.
  options->put("LayoutNumber", true);
  EXPECT_EQ(options->get<int32_t>("LayoutNumber"), 1);
  EXPECT_THROW(options->put("ImportW3d", int32_t(1)), OdError_InvalidVariantType);
  // An option that holds an object checks its class, so a drawing can't be put where a stream
  // belongs.
  EXPECT_THROW(options->putAt("Stream", OdDbDatabase::create()), OdError_NotThatKindOfClass);
  EXPECT_TRUE(odedRegCmds().lookupCommand("imports", "DWFIN"));
}

}  // namespace
