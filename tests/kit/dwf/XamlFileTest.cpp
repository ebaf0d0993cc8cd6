/*
 * Feeds small fixed pages to the XAML reader and compares what it reports with short strings.
 * drawn() wraps the markup in a page, lets callbacks turn the reported objects into letters with
 * points, and adds the beginnings of the losses at the end. The string keeps the order of the
 * callbacks, which is how the tests see that a clip is set before and lifted after what it covers.
 */
#include "kit/dwf/XamlFile.h"

#include <gmock/gmock.h>

namespace {

// Refuses every request, so a picture that a brush names can't be loaded and has to end up among
// the losses.
struct NoParts : WT_OpcResourceMaterializer {
  Result getPartInputStream(const OdString&, DWFInputStreamPtr*) override { return kNoSuchPart; }
};

// What a page of 960 x 480 units draws on a sheet of 10 x 5 inches, in hundredths of an inch.
std::string drawn(const std::string& content, std::string* error = nullptr) {
  // Page units run down from the top and 96 of them make an inch; the sheet runs up from the
  // bottom, so the page point 96,96 comes out as 100,400.
  const std::string page = "<FixedPage Width='960' Height='480'>" + content + "</FixedPage>";
  DWFBufferInputStream stream({page.begin(), page.end()});
  NoParts parts;
  WT_XAML_Page sheet;
  sheet.paperWidth = 10;
  sheet.paperHeight = 5;
  WT_XAML_File file(stream, sheet, parts);
  std::string out;
  const auto add = [&](char kind, const WT_Point_Set& points) {
    out += kind;
    for (const WT_Logical_Point& p : points)
      out += ' ' + std::to_string(std::lround(p.x / 960.)) + ',' +
             std::to_string(std::lround(p.y / 960.));
    out += ";";
  };
  file.on<WT_Polyline>([&](const WT_Polyline& o) { add('L', o.points); });
  const auto addEllipse = [&](char kind, const WT_Ellipse& o) {
    // Angles are parts of a turn in 16 bits. A full turn wraps to 0, so a whole ellipse prints as
    // 0-0.
    const auto degrees = [](uint16_t a) { return a * 360 / kW2dTurn; };
    out += odFormat("%c %.0f %.0f %.0f %.0f-%.0f", kind, o.major / 960., o.minor / 960.,
                    degrees(o.tilt), degrees(o.start), degrees(o.end))
               .toStdString();
    add(':', {o.center});
  };
  file.on<WT_Outline_Ellipse>([&](const WT_Outline_Ellipse& o) { addEllipse('A', o); });
  file.on<WT_Filled_Ellipse>([&](const WT_Filled_Ellipse& o) { addEllipse('E', o); });
  // No contour means that the clip is lifted, which prints as a bare "V;". Only the first outline
  // is printed, so further ones wouldn't show here.
  file.on<WT_Viewport>(
      [&](const WT_Viewport& o) { add('V', o.contour ? o.contour->contours[0] : WT_Point_Set()); });
  file.on<WT_Contour_Set>([&](const WT_Contour_Set& o) {
    for (const WT_Point_Set& c : o.contours) add('F', c);
  });
  // Size and direction come from the rendition, so they are read inside the callback, before the
  // reader goes on to the next object.
  file.on<WT_Text>([&](const WT_Text& o) {
    const WT_Font& f = file.rendition().font;
    out += "T " + o.string.toStdString() + ' ' + std::to_string(std::lround(f.height / 960.)) +
           ' ' + std::to_string(f.rotation);
    add(' ', {o.position});
  });
  // The callbacks do the work. The loop ends with the page or at an error, so errors and losses
  // are only asked for afterwards.
  while (file.processNext()) {
  }
  if (error) *error = file.error().toStdString();
  for (const OdString& loss : file.losses())
    out += "lost: " + loss.section(' ', 0, 2).toStdString();
  return out;
}

TEST(XamlFile, PlacesWhatAPageDraws) {
  // In the nested canvases the inner one moves 0,0 to 0,48, the outer one doubles this and adds
  // 96, which makes 96,96 or 100,400 on the sheet. In the third clip case the path's two outlines
  // leave one corner by the even-odd rule, the canvas cuts this to a triangle, and the second path
  // falls wholly outside and draws nothing.
  const struct {
    const char *content, *expected;
  } cases[] = {
      {"<Path Data='M 96,96 L 192,96 192,192 Z' Stroke='#000000'/>",
       "L 100,400 200,400 200,300 100,400;"},
      {"<Path Data='m 96,96 h 96 v 96' Fill='#FFFF0000'/>", "F 100,400 200,400 200,300;"},
      {"<Path Data='M 0,0 L 96,0' Stroke='#00FFFFFF'/>", ""},
      {"<Canvas RenderTransform='2,0,0,2,96,0'><Canvas><Canvas.RenderTransform><MatrixTransform "
       "Matrix='1,0,0,1,0,48'/></Canvas.RenderTransform><Path Data='M 0,0 L 48,0' "
       "Stroke='#000'/></Canvas>"
       "<Path Data='M 0,0 L 48,0' Stroke='#000'/></Canvas>",
       "L 100,400 200,400;L 100,500 200,500;"},
      {"<Path Stroke='#000'><Path.Data><PathGeometry Transform='1,0,0,1,96,0'><PathFigure "
       "StartPoint='0,0' "
       "IsClosed='true'><PolyLineSegment Points='96,0 "
       "96,96'/></PathFigure></PathGeometry></Path.Data></Path>",
       "L 100,500 200,500 200,400 100,500;"},
      {"<Glyphs UnicodeString='{}{A}' OriginX='96' OriginY='96' FontRenderingEmSize='48' "
       "Fill='#000' "
       "RenderTransform='0,-1,1,0,0,480'/>",
       "T {A} 50 16384  100,100;"},
      {"<FixedPage.Resources><ResourceDictionary><SolidColorBrush Key='b' "
       "Color='#112233'/></ResourceDictionary>"
       "</FixedPage.Resources><Path Data='M 0,0 96,0 96,96' Fill='{StaticResource b}'/>",
       "F 0,500 100,500 100,400;"},
      // Arcs: axes, tilt, angles and centre.
      {"<Path Data='M0,288 h96 a96,96 0 0 1 192,0 v96 m5,5 m5,5' Stroke='#000'/>",
       "L 0,200 100,200;A 100 100 0 0-180: 200,200;L 300,200 300,100;"},
      {"<Path Data='M96,288 a96,96 -90 1 0 96,-96' Stroke='#000'/>",
       "A 100 100 0 180-90: 200,200;"},
      {"<Path Data='M96,288 a96,96 0 1 1 192,0 m-192,0 a96,96 0 0 0 192,0' Stroke='#000'/>",
       "A 100 100 0 0-0: 200,200;"},
      {"<Path Data='M96,288 a96,96 0 1 1 192,0 a96,96 0 1 1 -192,0 z' Fill='#000'/>",
       "E 100 100 0 0-0: 200,200;"},
      {"<Path Data='M96,0 A96,96 0 0 1 0,96' RenderTransform='1,0,0,2,0,0' Stroke='#000'/>",
       "A 200 100 270 0-90: 0,500;"},
      // Clips
      {"<Canvas RenderTransform='2,0,0,2,0,0' Clip='M0,0 h48 v48'><Path Data='M0,0 h96' "
       "Stroke='#000'/></Canvas><Path Data='M0,0 h96' Stroke='#000'/>",
       "V 0,500 100,500 100,400;L 0,500 200,500;V;L 0,500 100,500;"},
      {"<Path Stroke='#000' Data='M0,0 h96'><Path.Clip><PathGeometry Figures='M0,0 h96 v96 z "
       "M96,96 h96 v96 z'/></Path.Clip></Path>",
       "V 0,300 200,300 200,500 0,500;L 0,500 100,500;lost: graphics that are"},
      {"<Canvas Clip='M0,0 h96 v96 z'><Path Stroke='#000' Data='M0,0 h96' Clip='M0,0 h96 v96 h-96 "
       "z M96,0 v96 h-96 z'/><Path Stroke='#000' Data='M0,0 h9' Clip='M0,96 v-48 h9 z'/></Canvas>",
       "V 100,500 0,500 50,450;L 0,500 100,500;"},
      // A pattern of two tiles, cut off at the shape
      {"<Path Data='M0,0 h96 v48 h-96 z' Stroke='#000'><Path.Fill><VisualBrush Viewbox='0,0,10,10' "
       "Viewport='0,0,48,48' TileMode='Tile'><VisualBrush.Visual><Canvas><Path Data='M0,0 L10,10' "
       "Stroke='#000'/></Canvas></VisualBrush.Visual></VisualBrush></Path.Fill></Path>",
       "V 0,500 100,500 100,450 0,450;L 0,500 50,450;L 50,500 100,450;V;"
       "L 0,500 100,500 100,450 0,450 0,500;"},
      // What can't arrive is told.
      {"<Glyphs Indices='5;6' Fill='#000'/><Glyphs Indices='7' Fill='#000'/>",
       "lost: texts that name"},
      {"<Path Data='M0,0 h96 v96'><Path.Fill><VisualBrush/></Path.Fill></Path>",
       "lost: fills with a"},
      {"<Path Data='M0,0 h96 v96'><Path.Fill><ImageBrush ImageSource='a.png'/></Path.Fill></Path>",
       "lost: the picture a.png"},
  };
  for (const auto& c : cases) EXPECT_EQ(drawn(c.content), c.expected) << c.content;
}

TEST(XamlFile, CurvesStayOnTheirWay) {
  // A half circle of radius 1 inch around (2, 2), over the top of the page.
  const std::string arc = drawn("<Path Data='M 96,288 A 96,96 0 0 1 288,288' Fill='#000'/>");
  EXPECT_THAT(arc, testing::StartsWith("F 100,200 "));
  // The summit is at 200,300. The outline is a chain of points, and one of them lies just beside
  // it.
  EXPECT_THAT(arc, testing::HasSubstr(" 201,300 "));
  EXPECT_THAT(arc, testing::EndsWith(" 300,200;"));
  // Halfway, the first curve is at page height (480 + 3*352 + 3*352 + 480) / 8 = 384, an inch
  // above the bottom. S mirrors the last control point to 96,608, so the second curve swings as
  // far below the page, hence -100.
  const std::string bezier =
      drawn("<Path Data='M 0,480 C 0,352 96,352 96,480 S 192,608 192,480' Stroke='#000'/>");
  EXPECT_THAT(bezier, testing::HasSubstr(" 50,100 "));
  EXPECT_THAT(bezier, testing::HasSubstr(" 150,-100 "));
  EXPECT_THAT(drawn("<Path Data='M 0,480 Q 96,288 192,480' Stroke='#000'/>"),
              testing::HasSubstr(" 100,100 "));
}

// Unreadable path data costs that path alone and is told as a loss. Broken nesting ends the
// reading: what came before stays and the error is set.
TEST(XamlFile, DamageCostsTheObjectOrTheRest) {
  std::string error;
  const std::string good = "<Path Data='M 0,0 96,0' Stroke='#000'/>";
  EXPECT_EQ(drawn(good + "<Path Data='M 0,0 ?' Stroke='#000'/>" + good, &error),
            "L 0,500 100,500;L 0,500 100,500;lost: damaged graphics are");
  EXPECT_EQ(error, "");
  EXPECT_EQ(drawn(good + "</Oops>" + good, &error), "L 0,500 100,500;");
  EXPECT_NE(error, "");
}

}  // namespace
