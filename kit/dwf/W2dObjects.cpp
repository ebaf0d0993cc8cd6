/*
 * Gives the W2D objects their names, their bounds and their effect on the drawing state. Each
 * bounds() starts from an empty WT_Logical_Box that grows point by point, and coordinates computed
 * in double return to int32_t through clampToInt(). Attributes copy themselves into a WT_Rendition
 * by applyTo(), so applying them in stream order leaves there what holds for the next drawn
 * object. The tables are indexed by enum value or pattern number and must keep the order of the
 * header.
 */
#include "kit/dwf/W2dObjects.h"

#include <algorithm>
#include <cmath>

#include "kit/geometry/OdGeValues.h"

namespace {

const char* const kNames[] = {"Polyline",
                              "Polygon",
                              "Polymarker",
                              "Polytriangle",
                              "Contour_Set",
                              "Outline_Ellipse",
                              "Filled_Ellipse",
                              "Gouraud_Polyline",
                              "Gouraud_Polytriangle",
                              "Text",
                              "Image",
                              "PNG_Group4_Image",
                              "Color",
                              "Color_Map",
                              "Layer",
                              "Line_Weight",
                              "Line_Pattern",
                              "Line_Style",
                              "Dash_Pattern",
                              "Fill",
                              "Fill_Pattern",
                              "Font",
                              "Visibility",
                              "URL",
                              "Object_Node",
                              "BlockRef",
                              "Viewport",
                              "Units",
                              "Plot_Info",
                              "View",
                              "Named_View",
                              "Background",
                              "Author",
                              "Creator",
                              "Keywords",
                              "Subject",
                              "Title",
                              "Comments",
                              "Modification_Time",
                              "Description",
                              "Source_Filename",
                              "Source_Creation_Time",
                              "Source_Modification_Time",
                              "Copyright",
                              "Creation_Time",
                              "Other"};
// Catches a name too many or too few, but not two that are swapped.
static_assert(std::size(kNames) == size_t(WT_ID::Count));

// Indexed by WT_Fill_Pattern::Pattern, which starts at 1; the empty entry fills place 0.
const char* const kFillPatterns[] = {
    "",           "Solid",       "Checkerboard", "Crosshatch",    "Diamonds",    "Horizontal Bars",
    "Slant Left", "Slant Right", "Square Dots",  "Vertical Bars", "User Defined"};

// fmax() returns its other argument for a NaN, so a NaN becomes INT32_MIN instead of reaching the
// cast, where it would be undefined. Fractions are cut off towards zero, so callers that want the
// nearest unit round first.
int32_t clampToInt(double v) { return int32_t(std::fmin(std::fmax(v, INT32_MIN), INT32_MAX)); }

}  // namespace

const char* w2dName(WT_ID id) { return kNames[size_t(id)]; }

WT_Logical_Point w2dNearestPoint(double x, double y) {
  return {clampToInt(std::round(x)), clampToInt(std::round(y))};
}

uint16_t w2dAngle(double radians) {
  // The narrowing to 16 bits wraps whole turns away: -pi/2 gives -16384 and so 49152, three
  // quarters of a turn, and a full turn gives 0. The step through int32_t is needed because
  // casting a negative double straight to uint16_t is undefined.
  return uint16_t(clampToInt(std::round(radians / k2Pi * kW2dTurn)));
}
double w2dRadians(uint16_t angle) { return angle * k2Pi / kW2dTurn; }

void WT_Logical_Box::add(WT_Logical_Point p) {
  // The first point sets both corners, as an empty box has its min at the largest value and its
  // max at the smallest.
  min = {std::min(min.x, p.x), std::min(min.y, p.y)};
  max = {std::max(max.x, p.x), std::max(max.y, p.y)};
}

void WT_Logical_Box::add(const WT_Logical_Box& b) {
  // The corners of an empty box are the extremes of int32_t; adding them would stretch this box
  // over the whole range.
  if (b.isEmpty()) return;
  add(b.min);
  add(b.max);
}

bool WT_Logical_Box::contains(const WT_Logical_Box& b) const {
  // Shared edges count as inside. A box to which nothing was added lies in every other box by this
  // test.
  return b.min.x >= min.x && b.min.y >= min.y && b.max.x <= max.x && b.max.y <= max.y;
}

WT_Logical_Box w2dBoundsOf(const WT_Point_Set& points) {
  WT_Logical_Box box;
  for (const WT_Logical_Point& p : points) box.add(p);
  return box;
}

bool w2dIsRectangle(const WT_Point_Set& points) {
  const WT_Logical_Box b = w2dBoundsOf(points);
  // Being on an edge isn't enough: in bounds from 0,0 to 10,10 the point 5,0 fails. A closing
  // point that repeats the first one does no harm.
  return points.size() >= 4 && std::all_of(points.begin(), points.end(), [&b](const auto& p) {
           return (p.x == b.min.x || p.x == b.max.x) && (p.y == b.min.y || p.y == b.max.y);
         });
}

WT_Logical_Box WT_Points::bounds() const { return w2dBoundsOf(points); }

WT_Logical_Box WT_Contour_Set::bounds() const {
  WT_Logical_Box box;
  for (const WT_Point_Set& contour : contours)
    for (const WT_Logical_Point& p : contour) box.add(p);
  return box;
}

// The box of an arc is spanned by its two ends and by those of its four extreme points that lie
// within the sweep. Angles here are parameters of the ellipse before its tilt, not directions from
// the centre.
WT_Logical_Box WT_Ellipse::bounds() const {
  const double t = w2dRadians(tilt), a = major, b = minor;
  const double first = w2dRadians(start);
  // The 16-bit difference wraps, so an arc may pass through 0: from 60000 to 5000 it sweeps 10536.
  const double sweep = start == end ? k2Pi : w2dRadians(uint16_t(end - start));
  WT_Logical_Box box;
  const auto add = [&](double u) {
    const double x = a * std::cos(u), y = b * std::sin(u);
    box.add(WT_Logical_Point{clampToInt(center.x + x * std::cos(t) - y * std::sin(t)),
                             clampToInt(center.y + x * std::sin(t) + y * std::cos(t))});
  };
  add(first);
  add(first + sweep);
  // Where the curve runs straight up or straight across.
  for (double turning : {std::atan2(-b * std::sin(t), a * std::cos(t)),
                         std::atan2(b * std::cos(t), a * std::sin(t))})
    for (double u : {turning, turning + kPi}) {
      // The distance from the start, going forward. u - first is at least -3 pi, so two added
      // turns keep fmod() from returning a negative value. For a quarter arc from 0 without tilt,
      // 0 and pi/2 are kept, pi and 3 pi/2 are not.
      const double from = std::fmod(u - first + 2 * k2Pi, k2Pi);
      if (from <= sweep) add(u);
    }
  return box;
}

WT_Logical_Box WT_Text::bounds() const {
  WT_Logical_Box box;
  // Without a quad the box is this single point, which says nothing about the size of the letters.
  box.add(position);
  if (quad)
    for (const WT_Logical_Point& p : *quad) box.add(p);
  return box;
}

WT_Logical_Box WT_Raster::bounds() const {
  WT_Logical_Box box;
  if (turned) {
    const auto& [origin, right, upper] = *turned;
    for (const WT_Logical_Point& corner : *turned) box.add(corner);
    // The fourth corner follows from the other three: 0,0 with 10,5 and -5,10 gives 5,15. The sum
    // is made in double because it could overflow int32_t.
    box.add(w2dNearestPoint(double(right.x) + upper.x - origin.x,
                            double(right.y) + upper.y - origin.y));
  } else {
    box.add(min);
    box.add(max);
  }
  return box;
}

// Ten system colours, a cube of six steps each in red, green and blue, greys, ten system colours.
WT_Color_Map::WT_Color_Map() {
  colors = {{0, 0, 0},     {128, 0, 0},   {0, 128, 0},     {128, 128, 0},   {0, 0, 128},
            {128, 0, 128}, {0, 128, 128}, {192, 192, 192}, {192, 220, 192}, {166, 202, 240}};
  // Blue runs fastest, so a colour is at 10 + 36 r + 6 g + b, counted in steps of 51; pure red is
  // at 10 + 36 * 5 = 190.
  for (int r = 0; r <= 255; r += 51)
    for (int g = 0; g <= 255; g += 51)
      for (int b = 0; b <= 255; b += 51) colors.push_back({uint8_t(r), uint8_t(g), uint8_t(b)});
  for (int i = 1; i <= 20; ++i) {
    // From 12 to 242; black and white are left out, as the cube has them. 10 + 216 + 20 + 10
    // entries make 256.
    const uint8_t grey = uint8_t(i * 255 / 21);
    colors.push_back({grey, grey, grey});
  }
  const WT_RGBA32 last[] = {{255, 251, 240}, {160, 160, 164}, {128, 128, 128}, {255, 0, 0},
                            {0, 255, 0},     {255, 255, 0},   {0, 0, 255},     {255, 0, 255},
                            {0, 255, 255},   {255, 255, 255}};
  colors.insert(colors.end(), std::begin(last), std::end(last));
}

const WT_Line_Pattern::Predefined& WT_Line_Pattern::predefined(int pattern) {
  // The place in the table is the pattern number, so rows can't be moved. Leaving one out would
  // still compile, with a null name in the last place. A length of 0 in a line position is a dot.
  static const std::array<Predefined, kPredefined> kPatterns = {{
      {"", {}},
      {"CONTINUOUS", {}},
      {"Dashed", {47, 12}},
      {"Dotted", {0, 24}},
      {"Dash_Dot", {36, 12, 0, 12}},
      {"Short_Dash", {36, 72}},
      {"Medium_Dash", {48, 48}},
      {"Long_Dash", {72, 12}},
      {"Short_Dash_X2", {36, 144}},
      {"Medium_Dash_X2", {48, 72}},
      {"Long_Dash_X2", {72, 24}},
      {"Medium_Long_Dash", {64, 24}},
      {"Medium_Dash_Short_Dash_Short_Dash", {36, 12, 24, 12, 24, 12}},
      {"Long_Dash_Short_Dash", {72, 12, 24, 12}},
      {"Long_Dash_Dot_Dot", {72, 12, 0, 12, 0, 12}},
      {"Long_Dash_Dot", {72, 12, 0, 12}},
      {"Medium_Dash_Dot_Short_Dash_Dot", {48, 12, 0, 12, 24, 12, 0, 12}},
      {"Sparse_Dot", {0, 72}},
      {"ISO_Dash", {47, 12}},
      {"ISO_Dash_Space", {47, 71}},
      {"ISO_Long_Dash_Dot", {94, 12, 0, 12}},
      {"ISO_Long_Dash_Double_Dot", {94, 12, 0, 12, 0, 12}},
      {"ISO_Long_Dash_Triple_Dot", {94, 12, 0, 12, 0, 12, 0, 12}},
      {"ISO_Dot", {0, 79}},
      {"ISO_Long_Dash_Short_Dash", {94, 12, 24, 12}},
      {"ISO_Long_Dash_Double_Short_Dash", {94, 12, 24, 12, 24, 12}},
      {"ISO_Dash_Dot", {47, 12, 0, 12}},
      {"ISO_Double_Dash_Dot", {47, 12, 47, 12, 0, 12}},
      {"ISO_Dash_Double_Dot", {47, 12, 0, 12, 0, 12}},
      {"ISO_Double_Dash_Double_Dot", {47, 12, 47, 12, 0, 12, 0, 12}},
      {"ISO_Dash_Triple_Dot", {47, 12, 0, 12, 0, 12, 0, 12}},
      {"ISO_Double_Dash_Triple_Dot", {47, 12, 47, 12, 0, 12, 0, 12, 0, 12}},
  }};
  // at() throws std::out_of_range above 31 and for negative numbers too, which become huge as
  // size_t.
  return kPatterns.at(size_t(pattern));
}

int WT_Fill_Pattern::byName(const OdString& name) {
  // Names match with underscores or spaces and in either case: "slant_left" gives 6, Slant_Left.
  const OdString spaced = OdString(name).replace('_', ' ');
  for (int i = Solid; i <= User_Defined; ++i)
    if (odEqualNoCase(spaced, kFillPatterns[i])) return i;
  return 0;
}

void WT_Color::applyTo(WT_Rendition& r) const {
  r.color = *this;
  // The default colour is black as well, so only this flag tells a black set by the stream from
  // none at all.
  r.colorSet = true;
}
// Only the map changes: the current colour keeps the rgba it already has. Like the others below,
// this replaces the whole attribute, so a field left at its default also overwrites the earlier
// value.
void WT_Color_Map::applyTo(WT_Rendition& r) const { r.colorMap = *this; }
void WT_Layer::applyTo(WT_Rendition& r) const { r.layer = *this; }
void WT_Line_Weight::applyTo(WT_Rendition& r) const { r.lineWeight = *this; }
void WT_Line_Pattern::applyTo(WT_Rendition& r) const {
  r.linePattern = *this;
  r.dashPattern = {};  // whichever came last holds
}
void WT_Line_Style::applyTo(WT_Rendition& r) const { r.lineStyle = *this; }
// linePattern stays as it was, so look at dashPattern.number first and use the line pattern only
// when it is -1.
void WT_Dash_Pattern::applyTo(WT_Rendition& r) const { r.dashPattern = *this; }
void WT_Fill::applyTo(WT_Rendition& r) const { r.fill = *this; }
void WT_Fill_Pattern::applyTo(WT_Rendition& r) const { r.fillPattern = *this; }
void WT_Font::applyTo(WT_Rendition& r) const { r.font = *this; }
void WT_Visibility::applyTo(WT_Rendition& r) const { r.visibility = *this; }
void WT_URL::applyTo(WT_Rendition& r) const { r.url = *this; }
void WT_Object_Node::applyTo(WT_Rendition& r) const { r.objectNode = *this; }
void WT_BlockRef::applyTo(WT_Rendition& r) const { r.blockRef = *this; }
void WT_Viewport::applyTo(WT_Rendition& r) const { r.viewport = *this; }
