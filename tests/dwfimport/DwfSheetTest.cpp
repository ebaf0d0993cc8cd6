/*
 * Imports two-dimensional sheets, drawn as W2D text, laid out as DWFx pages or read from samples,
 * and checks the entities, styles and views they become. Most tests hand a few objects to the
 * drawing helper, which wraps them with a scale, imports them into a new database and returns its
 * model space. The others build a package of sections and resources and look into the layout that
 * bears the section's name. Settings such as the palette must be in place before the helper runs,
 * and what it returns belongs to a database that the next call replaces.
 */
#include <gmock/gmock.h>

#include <QBuffer>
#include <QFile>
#include <QImage>
#include <set>

#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbRasterImage.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbViewport.h"
#include "kit/graphics/OdFont.h"
#include "kit/runtime/OdEdCommand.h"
#include "tests/dwfimport/DwfFixture.h"
#include "tests/kit/dwf/W2dBuilder.h"
#include "tests/support/samples.h"

namespace {

using namespace TD_DWF_IMPORT;
using testing::ElementsAre;

// Ten units of the sheet make one of the drawing, so 30,40 arrives as 3,4.
const char kTenToOne[] = "(Units '' ((10 0 0 0)(0 10 0 0)(0 0 1 0)(0 0 0 1)))";

// Adds to the inherited importer and database a way to start afresh for each drawing, with
// settings that the test may change.
class DwfSheets : public DwfFiles {
 protected:
  // Into a new drawing; gives its model space.
  OdDbBlockTableRecord& draw(const std::string& objects, const char* units = kTenToOne) {
    // Both are replaced at every call, so tests can draw in a loop without finding what an earlier
    // round left. References into the previous drawing must not be used after this.
    db = OdDbDatabase::create();
    importer = createDwfImporter();
    importer->properties()->putAt("Database", db);
    importer->properties()->put("ProcessGradients", gradients);
    importer->properties()->putAt("DwgPalette", palette);
    EXPECT_EQ(import((W2dBuilder() << units << objects).done()), OdDwfImport::kSuccess);
    EXPECT_TRUE(db->messages.empty());
    return space("Model");
  }
  // Imports by path with the importer and the database that the fixture already holds. A failed
  // assertion leaves only this method, so the caller still runs on.
  void open(const QString& path) {
    importer->properties()->put("DwfPath", path);
    ASSERT_EQ(importer->import(), OdDwfImport::kSuccess);
    EXPECT_TRUE(db->messages.empty());
  }
  // Read when a drawing is made, so a change takes effect at the next call only.
  bool gradients = true;
  OdSmartPtr<DwfPalette> palette;
};

// Rounded to whole degrees, so angles can be compared without a tolerance.
double degrees(double radians) { return std::round(radians * 180 / kPi); }

TEST_F(DwfSheets, MarkupsHaveTheirWeightsAndLieOutsideTheViewports) {
  REQUIRE_SAMPLE(path, "two-sheets.dwf");
  open(path);
  for (const auto& [layout, count] : {std::pair("D-size Plot", 52), std::pair("ISO A1", 46)}) {
    int markups = 0;
    std::set<int> weights;
    // Goes through the layout's own block, so markups count only if they lie directly on the paper
    // and not inside a viewport's content.
    space(layout).forEachEntity([&](const OdDbEntity& e) {
      if (e.layer() != "_MARKUP") return;
      ++markups;
      weights.insert(e.lineWeight());
    });
    EXPECT_EQ(markups, count);
    // Line weights are in hundredths of a millimetre: 0.35 and 0.53 mm.
    EXPECT_THAT(weights, ElementsAre(35, 53));
  }
}

// The figures are those that the part beside the page states.
TEST_F(DwfSheets, ARealDwfxPage) {
  REQUIRE_SAMPLE(path, "dwf/page.dwfx");
  open(path);
  // Takes a point of the page back to the logical coordinates of the original plot, rounded to
  // whole units. Scale and offset differ between the axes.
  const auto logical = [](const OdGePoint3d& p) {
    return odFormat("%.0f,%.0f", p.x * 0.7364758698 + 2147102285, p.y * 0.7365079365 - 161609.746)
        .toStdString();
  };
  // The page has to arrive as a single block reference in model space, and its content is looked
  // up in the block behind it.
  auto& page =
      *only<OdDbBlockReference>(space("Model")).blockTableRecord().get<OdDbBlockTableRecord>();
  std::vector<const OdDbCircle*> round;
  std::set<int> weights;
  page.forEachEntity([&](const OdDbEntity& e) {
    if (auto* circle = dynamic_cast<const OdDbCircle*>(&e)) round.push_back(circle);
    weights.insert(e.lineWeight());
  });
  ASSERT_EQ(round.size(), 3208u);
  EXPECT_EQ(logical(round[0]->center()), "2147472804,2881");
  // Each width goes to the nearest standard weight: 5/1200 inch is 0.106 mm and becomes 0.09,
  // while 14/1200 is 0.296 mm and becomes 0.30.
  EXPECT_THAT(weights, ElementsAre(9, 20, 25, 30));  // 5, 9, 12 and 14 in 1200ths of an inch
  const auto& title = only<OdDbMText>(page);
  EXPECT_EQ(title.contents(), "CUTTING PLAN");
  EXPECT_EQ(title.textStyle().get<OdDbTextStyleTableRecord>()->font().typeface,
            QString::fromUtf16(u"HY\uD5E4\uB4DC\uB77C\uC778M"));
  OdGePoint3d origin;
  OdGeVector3d u, v;
  only<OdDbRasterImage>(page).getOrientation(origin, u, v);
  // The origin and the corner opposite to it settle both the place and the size of the picture.
  EXPECT_EQ(logical(origin) + ',' + logical(origin + u + v), "2147471026,8756,2147472237,8992");
}

// A TrueType font of two tables, "head" and "name", that calls itself "Ab" and is bold.
std::string boldFont() {
  // The offsets 0x50 and 0x80 in the directory are where the two writes below put the tables, so
  // they have to change together. The literals hold zeros, so their lengths of 32 and 22 are
  // passed along; without them each would end at its first zero.
  std::string font(160, '\0');
  font.replace(44, 32,
               std::string("head\0\0\0\0\0\0\0\x50\0\0\0\x30name\0\0\0\0\0\0\0\x80\0\0\0\x16", 32));
  font[0x50 + 45] = 1;
  font.replace(0x80, 22, std::string("\0\0\0\1\0\x12\0\3\0\1\0\0\0\1\0\4\0\0\0A\0b", 22));
  return font;
}

// Two resources point into one page part, each at a canvas named after the question mark. Layers
// and weights come from an extension that belongs to the first resource alone.
TEST_F(DwfSheets, ResourcesShareADwfxPage) {
  const std::string page =
      "<FixedPage Width='960' Height='480'>"
      "<Canvas Name='r1'><Path Name='A_1' Data='M96,96 h96' Stroke='#000'/><Path Name='A_10' "
      "Data='M96,192 h96' Stroke='#000'/></Canvas>"
      "<Canvas Name='r2'><Path Data='M96,288 h96' Stroke='#000' StrokeThickness='1.9'/>"
      "<Glyphs UnicodeString='x' FontUri='/f%20a.odttf' FontRenderingEmSize='9' "
      "Fill='#000'/></Canvas></FixedPage>";
  // The settings at A_2 hold from that number on: A_1 comes before it and stays on layer 0, and
  // A_10 comes after it. The numbers must be compared as numbers, since as text A_10 would sort
  // before A_2.
  const std::string extension =
      "<W2X NamePrefix='A_'><Units refName='A_0' Transform='100,0,0,0,0,100,0,0,0,0,1,0,0,0,0,1'/>"
      "<RenditionSync refName='A_2'><Layer Number='1' Name='Walls'/><Line_Weight "
      "Weight='14'/></RenditionSync></W2X>";
  const std::string resources =
      "<GraphicResource role='2d streaming graphics' href='/p.fpage?r1' transform='.001 0 0 0 0 "
      ".001 0 0 0 0 1 0 1 0 1 1'>"
      "<Relationship objectId='x' "
      "type='http://a/dwfx/2007/relationships/graphics2dextensionresource'/></GraphicResource>"
      "<GraphicResource role='2d vector overlay' href='/p.fpage?r2'/><Resource objectId='x' "
      "href='/x.xml'/><FontResource href='/f a.odttf'/>";
  ASSERT_EQ(import(package(
                {{"A", layoutName("Page"), "<Paper units='in' width='10' height='5'/>", resources}},
                {{"p.fpage", page}, {"x.xml", extension}, {"f%20a.odttf", boldFont()}},
                "com.autodesk.dwf.ePlot", nullptr, "")),
            OdDwfImport::kSuccess);
  EXPECT_TRUE(db->messages.empty());
  std::vector<std::string> lines;
  space("Page").forEachEntity([&](const OdDbEntity& e) {
    if (auto* line = dynamic_cast<const OdDbLine*>(&e))
      lines.push_back(at(line->endPoint()) + ' ' + e.layer().toStdString() + ' ' +
                      std::to_string(e.lineWeight()));
  });
  // The first line ends at 192,96 of 96 to the inch, so at 2 inches across and, counted from the
  // bottom, 4 up. Less the shift of 1 and divided by .001 and by 100, that is 10,40. The weight 14
  // is in thousandths of an inch, 0.356 mm, hence 35. The thickness 1.9 of 96 to the inch is 0.503
  // mm, hence 50.
  EXPECT_THAT(lines, ElementsAre("10,40,0 0 0", "10,30,0 Walls 35", "10,20,0 0 50"));
  // The page writes the font's address with %20 and the resource with a space, and the two must
  // still meet. Nothing but the font file itself gives the name Ab.
  const auto font =
      only<OdDbMText>(space("Page")).textStyle().get<OdDbTextStyleTableRecord>()->font();
  EXPECT_EQ(font.typeface, "Ab");
  EXPECT_TRUE(font.bold);
}

// A picture that is turned by its path's transform must keep its orientation, and a markup from
// another canvas of the same page must land at the same scale.
TEST_F(DwfSheets, APageHasTurnedPicturesAndMarkups) {
  QByteArray png;
  QBuffer buffer(&png);
  // Only the size matters: 4 by 2 pixels fit the viewbox of the brush below.
  QImage(4, 2, QImage::Format_RGB32).save(&buffer, "PNG");
  const std::string page =
      "<FixedPage Width='960' Height='480'>"
      "<Canvas Name='r1'><Path Data='M0,0 h96 v48 h-96 z' RenderTransform='0,-1,1,0,96,192'>"
      "<Path.Fill><ImageBrush ImageSource='a.png' Viewbox='0,0,4,2' Viewport='0,0,96,48'/>"
      "</Path.Fill></Path></Canvas>"
      "<Canvas Name='r2'><Path Data='M96,96 h96' Stroke='#000'/></Canvas></FixedPage>";
  const std::string resources =
      "<GraphicResource role='2d streaming graphics' href='/p.fpage?r1'/>"
      "<GraphicResource role='2d vector markup' href='/p.fpage?r2'/>"
      "<ImageResource role='raster reference' href='/a.png'/>";
  ASSERT_EQ(import(package(
                {{"A", layoutName("Page"), "<Paper units='in' width='10' height='5'/>", resources}},
                {{"p.fpage", page}, {"a.png", png.toStdString()}}, "com.autodesk.dwf.ePlot",
                nullptr, "")),
            OdDwfImport::kSuccess);
  EXPECT_TRUE(db->messages.empty());
  OdGePoint3d origin;
  OdGeVector3d u, v;
  only<OdDbRasterImage>(space("Page")).getOrientation(origin, u, v);
  // The transform takes x,y to y + 96, 192 - x. The picture's lower left corner 0,48 goes to
  // 144,192, which is 1.5 inches across and 3 up on a page 5 inches high. Its lower edge then runs
  // upwards and its left side to the left.
  EXPECT_EQ(at(origin) + ' ' + at(origin + u) + ' ' + at(origin + v), "1.5,3,0 1.5,4,0 1,3,0");
  EXPECT_EQ(at(only<OdDbLine>(space("Page")).endPoint()), "2,4,0");
}

// The single character that stands in for the font file can't be parsed, so the typeface has to
// fall back on the name.
TEST_F(DwfSheets, AFontThatCannotBeReadKeepsItsName) {
  const std::string drawing =
      text((W2dBuilder() << "(Font (Name Roman)(Height 9))(Text 0,0 a)").done());
  const std::string font = "<FontResource role='font' logfontName='Roman' href='f'/>";
  import(package({{ "A",
                    layoutName("A"),
                    kA4,
                    kMain + font }},
                 {{"main.w2d", drawing},
                  { "f",
                    "?" }}));
  EXPECT_EQ(
      only<OdDbMText>(space("A")).textStyle().get<OdDbTextStyleTableRecord>()->font().typeface,
      "Roman");
}

// What a style can't hold goes into the contents as formatting codes, while a rotation goes to the
// entity. Angles divide the full turn into 65536, so 16384 is 90 degrees and 2731 is 15. Widths
// and spacings count 1024 as one: 1536 gives 1.5. The spacing code is held between 0.75 and 4, so
// 512 and 8192 end at these limits.
TEST_F(DwfSheets, TextsCarryTheirFontAsCodes) {
  const struct {
    const char *font, *contents;
    double rotation;
  } cases[] = {
      {"(Rotation 16384)", "ab", 90},
      {"(Style underlined)(Flags 16)", "\\O\\Lab", 0},
      {"(Spacing 8192)", "\\T4;ab", 0},
      {"(Spacing 512)(Oblique 2731)(WidthScale 1536)", "\\W1.5;\\Q15;\\T0.75;ab", 0},
  };
  for (const auto& c : cases) {
    const auto& t =
        only<OdDbMText>(draw(std::string("(Font (Height 100)") + c.font + ")(Text 0,0 ab)"));
    EXPECT_EQ(t.contents(), c.contents);
    EXPECT_EQ(degrees(t.rotation()), c.rotation);
    // The font's height of 100 is 10 in the drawing, but the entity states the height of its
    // capitals, a fixed share of that.
    EXPECT_NEAR(t.textHeight(), 10 * OdFont::kCapital, 1e-9);
  }
}

// The bounds start at the text's foot and run 90 units up, with a depth of 10 to the left.
// Rotation, height and width all have to follow from them, as the font states neither an angle nor
// a height.
TEST_F(DwfSheets, ATextFillsItsQuadrilateral) {
  const auto& t = only<OdDbMText>(
      draw("(Font (Flags 8192)(Spacing 2048))(Text 0,0 ab (Bounds 0,0 0,900 -100,900 -100,0))"));
  EXPECT_EQ(degrees(t.rotation()), 90);
  EXPECT_NEAR(t.textHeight(), 10 * OdFont::kCapital / OdFont::kHeight, 1e-9);
  // Drops the backslash and the letter of the first code and reads the number up to the semicolon.
  // Times 2 for the spacing of 2048, and times the plain width of the letters, it must fill the 90
  // units.
  const double factor = t.contents().mid(2).section(';', 0, 0).toDouble();
  EXPECT_NEAR(factor * 2 * OdFont::textExtents("ab", t.textHeight()).max.x, 90, 1e-3);
}

// Backslashes and braces are formatting characters in the contents of an MText, so they must be
// escaped there to show as letters. The drawing's own string doubles each backslash as well.
TEST_F(DwfSheets, ATextShowsEveryLetterOfItsString) {
  const auto& t = only<OdDbMText>(draw(R"((Text 0,0 'C:\\Plans\\{A1}'))"));
  EXPECT_THAT(t.lines(), ElementsAre("C:\\Plans\\{A1}"));
}

// The first font fixes a style with width 2 and a slant of 15 degrees. The second shares that
// style, so its plain width and upright letters must be written out, or the text would take on the
// style's values.
TEST_F(DwfSheets, APlainTextDoesNotTakeWidthAndSlantFromItsStyle) {
  const auto& t = only<OdDbMText>(draw(
      "(Font (WidthScale 2048)(Oblique 2731))(Font (WidthScale 1024)(Oblique 0))(Text 0,0 a)"));
  EXPECT_EQ(t.contents(), "\\W1;\\Q0;a");
}

// Later fonts keep what they don't restate, so all three are of face A. The height is no part of a
// style, so 9 and 20 share one, while bold needs its own.
TEST_F(DwfSheets, FontsOfOneFaceShareAStyle) {
  std::vector<std::string> styles;
  draw(
      "(Font (Name A)(Height 9))(Text 0,0 a)(Font (Height 20))(Text 0,0 a)(Font (Style bold))(Text "
      "0,0 a)")
      .forEachEntity([&](OdDbEntity& e) {
        styles.push_back(dynamic_cast<OdDbMText&>(e)
                             .textStyle()
                             .get<OdDbTextStyleTableRecord>()
                             ->getName()
                             .toStdString());
      });
  EXPECT_THAT(styles, ElementsAre("style0", "style0", "style1"));
}

TEST_F(DwfSheets, AMarkerIsAPoint) {
  EXPECT_EQ(at(only<OdDbPoint>(draw("M 1 30,40 ")).position()), "3,4,0");
}

// Each hatch is written as its pattern, its angle and then its loops: the number of corners for a
// polyline, or axis and ratio for an ellipse. A contour of 2 points encloses nothing and is left
// out, so 4, 2, 3 becomes 4, 3. Radii of 20 and 40 give the longer axis 4 and the ratio 0.5. Equal
// colours at all corners give a plain fill, and differing ones a gradient.
TEST_F(DwfSheets, FillsBecomeHatches) {
  const struct {
    const char *objects, *hatch;
  } cases[] = {
      {"(FillPattern Slant_Left)T 3 0,0 9,0 0,9 ", "ANSI31 90 3"},
      {"(FillPattern Crosshatch)(Contour 3 4 2 3 0,0 9,0 9,9 0,9 5,5 6,6 1,1 2,1 1,2)",
       "NET 0 4 3"},
      {"FE 0,0 20,40 ", "SOLID 0 axis 4 ratio 0.5"},
      {"(Gouraud 3 0,0 1,2,3,255 9,0 1,2,3,255 0,9 1,2,3,255)", "SOLID 0 3"},
      {"(Gouraud 3 0,0 0,0,0,255 9,0 0,0,0,255 0,9 255,0,0,255)", "SOLID 0 3 towards 90 red"},
  };
  for (const auto& c : cases) {
    const auto& h = only<OdDbHatch>(draw(c.objects));
    OdString s = h.patternName() + odFormat(" %g", degrees(h.patternAngle()));
    for (int i = 0; i < int(h.numLoops()); ++i) {
      const OdDbHatch::Loop& loop = h.getLoopAt(i);
      s += loop.isPolyline()
               ? odFormat(" %d", int(loop.vertices.size()))
               : odFormat(" axis %.3g ratio %g", loop.edges[0].end.y, loop.edges[0].radius);
    }
    if (h.gradient.on)
      s += odFormat(" towards %g %s", degrees(h.gradient.angle),
                    h.gradient.colors[1].color == OdCmColor::rgb(255, 0, 0) ? "red" : "black");
    EXPECT_EQ(s.toStdString(), c.hatch);
  }
}

// A strip of four corners makes two triangles, the second of which reuses two corners of the
// first. Each is known by its last corner, the third and the fourth of the strip.
TEST_F(DwfSheets, EveryTriangleOfAShadedStripArrives) {
  const auto& block =
      draw("(Gouraud 4 0,0 9,0,0,255 90,0 9,0,0,255 0,90 9,0,0,255 90,90 9,0,0,255)");
  std::vector<std::string> corners;
  block.forEachEntity([&](OdDbEntity& e) {
    const OdGePoint2d p = dynamic_cast<OdDbHatch&>(e).getLoopAt(0).vertices.back().point;
    corners.push_back(at({p.x, p.y, 0}));
  });
  EXPECT_THAT(corners, ElementsAre("0,9,0", "9,9,0"));
}

// The colours sit on the vertices of one polyline, so they don't depend on whether gradients are
// processed.
TEST_F(DwfSheets, ShadedLinesArriveWithAndWithoutGradients) {
  for (bool with : {true, false}) {
    gradients = with;
    std::vector<OdCmColor> colors;
    only<OdDb2dPolyline>(draw("(GourLine 2 0,0 1,2,3,255 5,5 4,5,6,255)"))
        .forEachVertex<OdDb2dVertex>([&](const OdDb2dVertex& v) { colors.push_back(v.color()); });
    EXPECT_THAT(colors, ElementsAre(OdCmColor::rgb(1, 2, 3), OdCmColor::rgb(4, 5, 6)));
  }
}

// The matrix in the units turns the sheet by a quarter, and the import has to turn it back. The
// arc from 90 to 180 degrees then runs from 0 to 90, and the text that was written upwards reads
// along x.
TEST_F(DwfSheets, ASheetPlottedSidewaysIsTurnedBackWhole) {
  auto& sheet = draw("(Circle 0,0 10 16384,32768)(Font (Height 9)(Rotation 16384))(Text 0,0 a)",
                     "(Units '' ((0 10 0 0)(-10 0 0 0)(0 0 1 0)(0 0 0 1)))");
  EXPECT_EQ(degrees(only<OdDbArc>(sheet).endAngle()), 90);
  EXPECT_NEAR(only<OdDbMText>(sheet).direction().x, 1, 1e-9);
}

// A box becomes a centre and a size: 0,0 to 100,60 gives 5,3 and 10x6. Of two views with one name
// the later counts, so a_b is centred at 4,3. The slash is replaced because a table name can't
// hold it, and a view without width is dropped.
TEST_F(DwfSheets, ViewsShowTheirBoxes) {
  draw(
      "L 0,0 100,100 (View 0,0 100,60)(NamedView 0,0 5,5 a/b)(NamedView 20,20 60,40 a/b)(NamedView "
      "0,0 0,5 flat)");
  const auto window = [&](const OdDbAbstractViewTableRecord* v) {
    return odFormat("%g,%g %gx%g", v->centerPoint.x, v->centerPoint.y, v->width, v->height);
  };
  EXPECT_EQ(
      window(db->table(OdDbFields::kViewports)->getAt("*Active").get<OdDbViewportTableRecord>()),
      "5,3 10x6");
  EXPECT_EQ(window(db->table(OdDbFields::kViews)->getAt("a_b").get<OdDbViewTableRecord>()),
            "4,3 4x2");
  EXPECT_FALSE(db->table(OdDbFields::kViews)->has("flat"));
}

TEST_F(DwfSheets, APaletteGivesColoursTheirIndex) {
  palette = odNew<DwfPalette>();
  // Palette entries keep red in the lowest byte, so 0x302010 is the colour 16,32,48. Two entries
  // match, and the higher index is expected.
  palette->colors[3] = palette->colors[9] = 0x302010;
  EXPECT_EQ(only<OdDbLine>(draw("(Color 16,32,48,255)L 0,0 1,1 ")).color(), OdCmColor::index(9));
}

// Colour 7 is drawn black or white, whichever contrasts with the background, so a black line on
// empty paper gets it. Over a white fill the line has to be truly black, or it would vanish there
// on a dark screen.
TEST_F(DwfSheets, BlackShowsOnAnyBackground) {
  EXPECT_EQ(only<OdDbLine>(draw("(Color 0,0,0,255)L 0,0 1,1 ")).color(), OdCmColor::index(7));
  EXPECT_EQ(only<OdDbLine>(draw("(Color 255,255,255,255)T 4 0,0 0,9 9,0 9,9 "
                                "(Color 0,0,0,255)L 0,0 1,1 "))
                .color(),
            OdCmColor::rgb(0, 0, 0));
}

TEST_F(DwfSheets, TheCommandAsksAndImports) {
  // Answers the command's questions without a person: the path is set beforehand, and most other
  // questions get their default or an empty string.
  struct User : OdEdBaseUserIO {
    OdString path, told;
    OdString getFilePath(const OdString&, const OdString&, const OdString&, const OdString&,
                         const OdString&) override {
      return path;
    }
    OdString getString(const OdString&) override { return {}; }
    double getReal(const OdString&, double byDefault) override { return byDefault; }
    int getInt(const OdString&, int, const OdString& keywords) override {
      // Throwing the keyword is how a typed word reaches a command that asks for a number.
      throw OdEdKeyword{0, keywords};
    }
    int getKeyword(const OdString&, const OdString&, int byDefault) override { return byDefault; }
    // Keeps the latest message only.
    void putString(const OdString& text) override { told = text; }
  };
  struct Context : OdDbCommandContext {
    OdStaticRxObject<User> user;
    OdDbDatabasePtr drawing;
    OdEdBaseUserIO* userIO() override { return &user; }
    OdDbDatabase* database() override { return drawing; }
  };
  OdStaticRxObject<Context> context;
  context.drawing = db;
  context.user.path = folder.filePath("a.dwf");
  const std::string drawing = text((W2dBuilder() << "L 0,0 10,10 ").done());
  QFile file(context.user.path);
  ASSERT_TRUE(file.open(QIODevice::WriteOnly));
  file.write(QByteArray::fromStdString(
      text(package({{"A", layoutName("A"), kA4, kMain}, {"B", layoutName("B"), kA4, kMain}},
                   {{"main.w2d", drawing}}))));
  // Closed before the command runs, so that all bytes are on disk when it opens the path.
  file.close();
  odedRegCmds().lookupCommand("IMPORTS", "dwfIn")->execute(&context);
  // Called for its check alone: both sections use the same graphics, and each layout must get its
  // own single line.
  for (const char* layout : {"A", "B"}) only<OdDbLine>(space(layout));
  // This has to be the last thing that the command says, since earlier messages are overwritten.
  EXPECT_EQ(context.user.told, "Background = 332211");
}

}  // namespace
