/*
 * Walks markup elements and queues the W2D objects that show them; take() hands these out in the
 * order they were made. draw() derives an element's state from its surroundings, writes what
 * differs from told_, lets in the extension's records that are due, and then puts text, or fill
 * and stroke. Points are transformed before they are queued, so no matrix goes into the output. A
 * pattern calls draw() again for each tile, starting from told_. Resources must be added before
 * the elements that name them are drawn.
 */
#include "kit/dwf/XamlPainter.h"

#include <QBuffer>
#include <QImageReader>
#include <algorithm>
#include <cmath>
#include <numeric>

#include "kit/dwf/XamlFile.h"
#include "kit/dwf/XamlShapes.h"
#include "kit/geometry/OdGePolygon.h"
#include "kit/runtime/OdLimits.h"

namespace {

constexpr double kPictureTolerance = 0.05;  // of a picture's size

const char kNoPatterns[] = "fills with a pattern that can't be read are left out";

// Held within 0 and `most`, also where it is no number.
int32_t whole(double v, double most = INT32_MAX) {
  // fmax returns the other operand for a NaN, which makes it 0. The limits come before lround,
  // whose result is unspecified for a value that doesn't fit.
  return int32_t(std::lround(std::fmin(std::fmax(v, 0), most)));
}

// In order round the box, so that they can serve as a clip outline too.
WT_Point_Set corners(const WT_Logical_Box& b) {
  return {b.min, {b.max.x, b.min.y}, b.max, {b.min.x, b.max.y}};
}

OdArray<OdGePoint2dArray> loopsOf(const std::vector<WT_Point_Set>& contours) {
  OdArray<OdGePoint2dArray> loops;
  for (const WT_Point_Set& contour : contours) {
    OdGePoint2dArray loop;
    for (const WT_Logical_Point& p : contour) loop.append(OdGePoint2d(p.x, p.y));
    loops.append(loop);
  }
  return loops;
}

}  // namespace

std::unique_ptr<WT_Object> XamlPainter::take() {
  if (ready_.empty()) return nullptr;
  std::unique_ptr<WT_Object> object = std::move(ready_.front());
  ready_.pop_front();
  return object;
}

void XamlPainter::addResources(const XamlNode& dictionary) {
  resources_.add(dictionary);
  if (dictionary["Source"].isEmpty()) return;
  // The bytes must stay until the reading is done, as xamlText doesn't copy them. A missing part
  // has no start element and adds nothing. Where a key is in both places, the part's resource wins
  // because it is added last.
  const std::vector<uint8_t> bytes = part(dictionary["Source"]);
  QXmlStreamReader xml(xamlText(bytes));
  if (xml.readNextStartElement()) resources_.add(XamlNode::read(xml));
}

XamlState XamlPainter::stateOf(const XamlNode& element, XamlState state) {
  // The element's own matrix stands on the right and acts first, then those around it. The clip
  // below needs the finished product, because clips are kept in logical units.
  state.toLogical = state.toLogical * resources_.matrix(element, "RenderTransform");
  if (const QStringRef link = element["FixedPage.NavigateUri"]; !link.isEmpty())
    state.link = link.toString();
  // Opacity only shows or hides: 0.5 changes nothing, while 0 hides the element and its content,
  // and nothing inside can turn visible again.
  if (const QStringRef opacity = element["Opacity"]; !opacity.isEmpty() && opacity.toDouble() <= 0)
    state.isVisible = false;
  XamlOutline clip = resources_.outline(element, "Clip");
  clip.transformBy(state.toLogical);
  clipTo(xamlContours(clip), state);
  return state;
}

// A viewport has one outline. Where that doesn't do, it shows too much rather than too little.
void XamlPainter::clipTo(const WT_Contour_Set& outline, XamlState& state) {
  if (outline.contours.empty() || state.isCutAway) return;
  WT_Point_Set clip = outline.contours[0];
  const WT_Logical_Box box = outline.bounds(),
                       outer = state.clip ? w2dBoundsOf(*state.clip) : WT_Logical_Box();
  state.isCutAway = state.clip && (box.max.x < outer.min.x || box.min.x > outer.max.x ||
                                   box.max.y < outer.min.y || box.min.y > outer.max.y);
  if (state.isCutAway) return;
  // An outline may replace the old clip as it is only when it lies wholly within it, which the
  // boxes can prove where the old clip is a rectangle.
  const bool isInside = !state.clip || (w2dIsRectangle(*state.clip) && outer.contains(box));
  if (outline.contours.size() > 1 || !isInside) {
    // The reverse case: a rectangle around the whole old clip cuts nothing off, so the old one
    // stays.
    if (outline.contours.size() == 1 && w2dIsRectangle(clip) && box.contains(outer)) return;
    OdGeArea common(loopsOf(outline.contours));
    if (state.clip) common = common.intersection(OdGeArea(loopsOf({*state.clip})));
    const OdArray<OdGeArea::Contour> contours = common.contours();
    state.isCutAway = contours.isEmpty();
    if (state.isCutAway) return;
    clip.clear();
    // The points of several contours run together here and form no outline; they then only serve
    // to find the box that replaces them.
    for (const OdGeArea::Contour& c : contours)
      for (const OdGePoint2d& p : c.points) clip.push_back(w2dNearestPoint(p.x, p.y));
    if (contours.size() > 1) {
      clip = corners(w2dBoundsOf(clip));
      file_.addLoss("graphics that are cut off by several outlines may show in part beyond them");
    }
  }
  // Copies of the state share this clip by pointer, so putState can often tell without comparing
  // points that it is unchanged.
  state.clip = std::make_shared<const WT_Point_Set>(std::move(clip));
}

// Fonts wait for the text that gives them their size.
void XamlPainter::putRecords(XamlExtension::Objects records) {
  for (std::unique_ptr<WT_Object>& record : records) {
    if (record->id() != WT_ID::Font) {
      ready_.push_back(std::move(record));
    } else if (const auto& font = static_cast<const WT_Font&>(*record); !font.name.isEmpty()) {
      // Stays in force for later texts until another named font comes; a font without a name is
      // dropped.
      namedFont_ = font;
    }
  }
}

void XamlPainter::putState(const XamlState& state) {
  // Equal clips may be separate objects, so their points are compared where the pointers differ.
  // When a clip ends, a viewport without a contour is put.
  if (state.clip != told_.clip && !(state.clip && told_.clip && *state.clip == *told_.clip)) {
    WT_Viewport viewport;
    if (state.clip) viewport.contour.emplace().contours = {*state.clip};
    put(std::move(viewport));
  }
  if (state.link != told_.link) {
    WT_URL url;
    if (!state.link.isEmpty()) url.items.push_back({-1, state.link, {}});
    put(url);
  }
  if (state.isVisible != told_.isVisible) {
    WT_Visibility visibility;
    visibility.on = state.isVisible;
    put(visibility);
  }
  told_ = state;
}

std::vector<uint8_t> XamlPainter::part(const QStringRef& uri) const {
  OdString path = uri.toString().section('#', 0, 0);
  // Paths are asked for from the root of the package: "../../Resources/a.png" loses "../" twice
  // and becomes "./Resources/a.png".
  while (path.startsWith('/') || path.startsWith("./") || path.startsWith("../"))
    path.remove(0, path.indexOf('/') + 1);
  DWFInputStreamPtr stream;
  if (parts_.getPartInputStream("./" + path, &stream) != WT_OpcResourceMaterializer::kSuccess ||
      !stream)
    return {};
  return dwfReadAll(*stream);
}

// --- what an element shows

void XamlPainter::draw(const XamlNode& element, const XamlState& around) {
  const XamlState state = stateOf(element, around);
  if (state.isCutAway) return;
  if (element.name == "Canvas") {  // of a pattern; those of the page are read piece by piece
    for (const XamlNode& child : element.children)
      if (!child.name.startsWith("Canvas.")) draw(child, state);
    return;
  }
  // From here told_ is this element's state, which drawPattern relies on.
  putState(state);
  putRecords(extension_.takeUpTo(element["Name"]));
  if (element.name == "Glyphs") return drawGlyphs(element, state.toLogical);
  XamlOutline shape = resources_.outline(element, "Data");
  shape.transformBy(state.toLogical);
  fillPath(element, shape, state.toLogical);
  putState(state);  // a pattern is cut off at the shape
  strokePath(element, shape, state.toLogical);
}

void XamlPainter::fillPath(const XamlNode& path, const XamlOutline& shape, const OdGeMatrix2d& m) {
  const XamlBrush fill = resources_.brush(path, "Fill");
  // A colour that is painted through a picture is that picture, not the whole shape.
  for (const XamlNode* brush : {fill.node, resources_.brush(path, "OpacityMask").node})
    if (brush && brush->name == "ImageBrush")
      return drawImage(*brush, xamlContours(shape).bounds(), m);
  if (fill.node && fill.node->name == "VisualBrush") drawPattern(*fill.node, shape, m);
  if (!fill.color) return;
  if (std::unique_ptr<WT_Object> area = xamlFill(shape)) {
    // The colour applies to what follows it, so it is put just before the area, and not at all
    // where there is no area.
    putColor(*fill.color);
    ready_.push_back(std::move(area));
  }
}

// What the brush shows of its picture's `Viewbox` fills its `Viewport`, and all tiles beside that.
void XamlPainter::drawPattern(const XamlNode& brush, const XamlOutline& shape,
                              const OdGeMatrix2d& m) {
  const std::vector<double> from = xamlNumbers(brush["Viewbox"]),
                            to = xamlNumbers(brush["Viewport"]);
  const XamlNode* visual = nullptr;
  for (const XamlNode& property : brush.children)
    if (property.name == "VisualBrush.Visual" && !property.children.empty())
      visual = &property.children[0];
  const WT_Contour_Set outline = xamlContours(shape);
  const auto isArea = [](const std::vector<double>& box) {
    return box.size() == 4 && box[2] > 0 && box[3] > 0;
  };
  const OdGeMatrix2d brushToLogical = m * resources_.matrix(brush, "Transform");
  if (outline.contours.empty()) return;
  // Refusing a pattern within a pattern also keeps a brush whose visual names that same brush from
  // recursing without end. The positive sizes and the determinant are needed for the divisions and
  // the inverse below.
  if (told_.isPattern || !visual || !isArea(from) || !isArea(to) ||
      std::fabs(brushToLogical.det()) < kGeTol)
    return file_.addLoss(kNoPatterns);

  // The tiles that the shape needs, counted from the stated one.
  OdGeExtents3d needed({0, 0, 0}, {1, 1, 0});
  const QStringRef tiling = brush["TileMode"];
  if (!tiling.isEmpty() && tiling != QLatin1String("None")) {
    needed = {};
    for (const WT_Logical_Point& corner : corners(outline.bounds())) {
      // Takes a corner of the shape back to brush units and counts it in tiles; the stated tile
      // spans 0 to 1.
      const OdGePoint2d p = brushToLogical.inverse() * OdGePoint2d(corner.x, corner.y);
      needed.addPoint({(p.x - to[0]) / to[2], (p.y - to[1]) / to[3], 0});
    }
  }
  constexpr double kTouching = 1e-3;  // of a tile
  // A shape that only touches the next tile by rounding must not call for it: 0.0004 to 2.0006
  // gives left 0 and 2 columns, where a plain ceil would give 3.
  const double left = std::floor(needed.min.x + kTouching),
               top = std::floor(needed.min.y + kTouching);
  const double columns = std::ceil(needed.max.x - kTouching) - left,
               rows = std::ceil(needed.max.y - kTouching) - top;
  // The negation also turns away NaN, and the test is made in double before the casts to int.
  // tiles_ adds up over the patterns of this painter, so they share one limit.
  if (!(columns >= 1 && rows >= 1 && columns * rows <= OdLimits::kXamlTiles - tiles_))
    return file_.addLoss("fills with too fine a pattern are left out");
  tiles_ += int(columns * rows);
  // The tiles inherit the shape's link, visibility and clip, and the clip is then narrowed to the
  // outline.
  XamlState state = told_;
  state.isPattern = true;
  clipTo(outline, state);
  for (int row = 0; row < int(rows); ++row)
    for (int column = 0; column < int(columns); ++column) {
      const double offset[2] = {left + column, top + row};
      OdGeMatrix2d tile;
      for (int i : {0, 1}) {
        // Scales Viewbox to Viewport and moves it to its tile. With x 5 and width 10 going to x 20
        // and width 40, the scale is 4; for offset 2 the shift is 20 + 80 - 20 = 80, so 5 lands on
        // 100, the left edge of that tile.
        tile.entry[i][i] = to[size_t(2 + i)] / from[size_t(2 + i)];
        tile.entry[i][2] =
            to[size_t(i)] + offset[i] * to[size_t(2 + i)] - from[size_t(i)] * tile.entry[i][i];
      }
      state.toLogical = brushToLogical * tile;
      draw(*visual, state);
    }
}

void XamlPainter::strokePath(const XamlNode& path, const XamlOutline& shape,
                             const OdGeMatrix2d& m) {
  const XamlBrush stroke = resources_.brush(path, "Stroke");
  if (!stroke.color) return;
  putColor(*stroke.color);
  const QStringRef stated = path["StrokeThickness"];
  // The root of the determinant is the mean scale: stretching by 2 and 8 gives 16, so a thickness
  // of 3 becomes 12.
  const double thickness =
      (stated.isEmpty() ? 1 : stated.toDouble()) * std::sqrt(std::fabs(m.det()));
  // With line weights in the extension none is put here, but the dashes still follow the markup's
  // thickness.
  if (!extension_.hasLineWeights()) {
    WT_Line_Weight weight;
    weight.weight = whole(thickness);
    put(weight);
  }
  putDashes(xamlNumbers(path["StrokeDashArray"]), thickness);
  for (const XamlFigure& figure : shape.figures)
    for (std::unique_ptr<WT_Object>& piece : xamlStroke(figure)) ready_.push_back(std::move(piece));
}

// Dashes and gaps take turns, in multiples of the line's thickness.
void XamlPainter::putDashes(std::vector<double> dashes, double thickness) {
  if (dashes.size() % 2) {
    // An odd list is doubled so that dashes and gaps alternate: 4,1,2 becomes 4,1,2,4,1,2. The
    // copy is needed because a vector can't insert a range of its own.
    const std::vector<double> again = dashes;
    dashes.insert(dashes.end(), again.begin(), again.end());
  }
  const double sum = std::accumulate(dashes.begin(), dashes.end(), 0.0);
  // An empty or all-zero list puts the default pattern, which also keeps the division by sum below
  // from meeting 0.
  if (!(sum > 0)) return put(WT_Line_Pattern());
  WT_Line_Style style;
  style.patternScale = sum * thickness;
  put(style);
  WT_Dash_Pattern pattern;
  pattern.number = WT_Dash_Pattern::kFirstUser;
  // Each part is stored as its share of the sum, and patternScale holds the length: 3,1 at
  // thickness 2 gives scale 8 and parts 24575 and 8192.
  for (double d : dashes) pattern.dashes.push_back(int16_t(whole(d / sum * INT16_MAX, INT16_MAX)));
  put(pattern);
}

void XamlPainter::drawImage(const XamlNode& brush, const WT_Logical_Box& filled,
                            const OdGeMatrix2d& matrix) {
  const std::vector<double> box = xamlNumbers(brush["Viewport"]);
  const std::vector<uint8_t> data = part(brush["ImageSource"]);
  QByteArray bytes = xamlText(data);
  QBuffer buffer(&bytes);
  // The reader is asked only for size and format; the picture is passed on in its encoded bytes.
  QImageReader reader(&buffer);
  const QSize size = reader.size();
  if (box.size() != 4 || size.isEmpty())
    return file_.addLoss("the picture " + brush["ImageSource"].toString() + " can't be read");

  const OdGeMatrix2d m = matrix * resources_.matrix(brush, "Transform");
  const OdGeVector2d across = m * OdGeVector2d(box[2], 0), down = m * OdGeVector2d(0, box[3]);
  // Logical y grows upwards, so an upright picture has across.x above 0 and down.y below 0. An
  // across of (100, 4) still passes, (100, 6) doesn't, and a mirrored picture fails by its sign.
  const bool isUpright = std::fabs(across.y) <= kPictureTolerance * across.x &&
                         std::fabs(down.x) <= kPictureTolerance * -down.y;
  const OdGePoint2d corner = m * OdGePoint2d(box[0], box[1]), opposite = corner + across + down;
  const auto at = [](const OdGePoint2d& p) { return w2dNearestPoint(p.x, p.y); };
  WT_Logical_Box area;
  area.add(at(corner));
  area.add(at(opposite));
  // A brush that repeats may state any of its tiles.
  const QStringRef tiling = brush["TileMode"];
  if (!tiling.isEmpty() && tiling != QLatin1String("None") && !filled.isEmpty() && isUpright) {
    const OdGeVector2d tile = opposite - corner;
    const double most = 1 + kPictureTolerance;
    // For a tile 100 wide, a shape of 104 counts as one tile and one of 106 as repetition. The
    // cast to double comes first because the difference may not fit an int32_t.
    if (double(filled.max.x) - filled.min.x > most * std::fabs(tile.x) ||
        double(filled.max.y) - filled.min.y > most * std::fabs(tile.y))
      return file_.addLoss("fills with a repeated picture are left out");
    // The stated tile may lie elsewhere, so the picture goes where the shape is.
    area = filled;
  }

  const auto putAs = [&](auto image, int format) {
    image.format = format;
    image.columns = size.width();
    image.rows = size.height();
    image.min = area.min;
    image.max = area.max;
    // Two opposite corners can't describe a turned picture, so three are given: lower left, lower
    // right and upper left, as the picture itself has them.
    if (!isUpright) image.turned = {at(corner + down), at(opposite), at(corner)};
    image.data = data;
    put(std::move(image));
  };
  if (reader.format() == "jpeg")
    putAs(WT_Image(), WT_Raster::JPEG);
  else
    putAs(WT_PNG_Group4_Image(), reader.format() == "png" ? WT_Raster::PNG : WT_Raster::Group4);
}

// The name is that of the drawing's author where it is told, else that of the font that came along.
WT_Font XamlPainter::fontOf(const XamlNode& glyphs) {
  const OdString uri = glyphs["FontUri"].toString();
  // Each URI is read once, and a missing part is remembered too.
  if (!faces_.contains(uri)) faces_[uri] = dwfFontFace(part(glyphs["FontUri"]));
  const DWFFontFace& face = faces_[uri];
  WT_Font font = namedFont_.value_or(WT_Font());
  if (!namedFont_ && !face.family.isEmpty()) font.name = face.family;
  const QStringRef simulated = glyphs["StyleSimulations"];
  font.bold = face.bold || simulated.contains(QLatin1String("Bold"));
  font.italic = face.italic || simulated.contains(QLatin1String("Italic"));
  return font;
}

void XamlPainter::drawGlyphs(const XamlNode& glyphs, const OdGeMatrix2d& m) {
  QStringRef text = glyphs["UnicodeString"];
  if (text.startsWith(QLatin1String("{}"))) text = text.mid(2);  // protects a leading brace
  const XamlBrush fill = resources_.brush(glyphs, "Fill");
  const OdGeVector2d along = m * OdGeVector2d(1, 0), up = m * OdGeVector2d(0, -1);
  // The height of a unit square across the baseline: scales of 2 along and 3 up give 6 / 2 = 3. A
  // matrix without extent gives 0 or NaN, and both fail the test below.
  const double rise = std::fabs(m.det()) / along.length();
  if (!fill.color || !(rise > 0)) return;
  if (text.isEmpty()) {
    if (!glyphs["Indices"].isEmpty())
      file_.addLoss("texts that name the shapes of their letters, not the letters, are left out");
    return;
  }
  putColor(*fill.color);
  WT_Font font = fontOf(glyphs);
  font.height = whole(glyphs["FontRenderingEmSize"].toDouble() * rise);
  font.rotation = w2dAngle(along.angle());
  // The height already carries rise, so the width takes only the ratio, 2 / 3 in that example.
  font.widthScale = uint16_t(whole(font.widthScale * along.length() / rise, UINT16_MAX));
  // The lean is the part of up that runs along the baseline, set against rise; equal parts give 45
  // degrees.
  font.oblique = w2dAngle(std::atan2(up.dot(along) / along.length(), rise));
  put(font);
  WT_Text t;
  t.string = text.toString();
  const OdGePoint2d at =
      m * OdGePoint2d(glyphs["OriginX"].toDouble(), glyphs["OriginY"].toDouble());
  t.position = w2dNearestPoint(at.x, at.y);
  put(std::move(t));
}
