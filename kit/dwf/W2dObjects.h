// What a W2D stream is made of. Coordinates are whole logical units, angles 65536ths of a turn.
// An attribute holds for everything drawn after it: WT_Rendition keeps the ones in force.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "kit/runtime/OdString.h"

struct WT_Logical_Point {
  int32_t x = 0, y = 0;
  bool operator==(const WT_Logical_Point& p) const { return x == p.x && y == p.y; }
  bool operator!=(const WT_Logical_Point& p) const { return !(*this == p); }
};
using WT_Point_Set = std::vector<WT_Logical_Point>;

WT_Logical_Point w2dNearestPoint(double x, double y);

constexpr double kW2dTurn = 65536;
uint16_t w2dAngle(double radians);
double w2dRadians(uint16_t angle);

// Empty until something is added.
struct WT_Logical_Box {
  WT_Logical_Point min{INT32_MAX, INT32_MAX}, max{INT32_MIN, INT32_MIN};
  bool isEmpty() const { return min.x > max.x || min.y > max.y; }
  void add(WT_Logical_Point p);
  void add(const WT_Logical_Box& b);
  bool contains(const WT_Logical_Box& b) const;
};

WT_Logical_Box w2dBoundsOf(const WT_Point_Set& points);
// Whether all points are corners of their bounds; a way across isn't thought of.
bool w2dIsRectangle(const WT_Point_Set& points);

enum class WT_ID : uint8_t {
  // Drawn
  Polyline,
  Polygon,
  Polymarker,
  Polytriangle,
  Contour_Set,
  Outline_Ellipse,
  Filled_Ellipse,
  Gouraud_Polyline,
  Gouraud_Polytriangle,
  Text,
  Image,
  PNG_Group4_Image,
  // In force from now on
  Color,
  Color_Map,
  Layer,
  Line_Weight,
  Line_Pattern,
  Line_Style,
  Dash_Pattern,
  Fill,
  Fill_Pattern,
  Font,
  Visibility,
  URL,
  Object_Node,
  BlockRef,
  Viewport,
  // About the drawing
  Units,
  Plot_Info,
  View,
  Named_View,
  Background,
  Author,
  Creator,
  Keywords,
  Subject,
  Title,
  Comments,
  Modification_Time,
  Description,
  Source_Filename,
  Source_Creation_Time,
  Source_Modification_Time,
  Copyright,
  Creation_Time,
  Other,  // read past
  Count
};
const char* w2dName(WT_ID id);

struct WT_Rendition;

struct WT_Object {
  virtual ~WT_Object() = default;
  virtual WT_ID id() const = 0;
  virtual void applyTo(WT_Rendition&) const {}
};
struct WT_Drawable : WT_Object {
  virtual WT_Logical_Box bounds() const = 0;
};
template <WT_ID Id, class Base = WT_Object>
struct WT_With_ID : Base {
  static constexpr WT_ID kId = Id;
  WT_ID id() const override { return Id; }
};

// --- Drawn objects ---------------------------------------------------------------------------

struct WT_Points : WT_Drawable {
  WT_Point_Set points;
  WT_Logical_Box bounds() const override;
};
struct WT_Polyline : WT_With_ID<WT_ID::Polyline, WT_Points> {};
struct WT_Polygon : WT_With_ID<WT_ID::Polygon, WT_Points> {};
struct WT_Polymarker : WT_With_ID<WT_ID::Polymarker, WT_Points> {};
struct WT_Polytriangle : WT_With_ID<WT_ID::Polytriangle, WT_Points> {};  // a strip

struct WT_Contour_Set : WT_With_ID<WT_ID::Contour_Set, WT_Drawable> {
  std::vector<WT_Point_Set> contours;
  WT_Logical_Box bounds() const override;
};

struct WT_RGBA32 {
  uint8_t r = 0, g = 0, b = 0, a = 255;
  uint32_t value() const { return uint32_t(a) << 24 | r << 16 | g << 8 | b; }
  bool operator==(const WT_RGBA32& o) const { return value() == o.value(); }
};

struct WT_Gouraud_Points : WT_Points {
  std::vector<WT_RGBA32> colors;  // one for each point
};
struct WT_Gouraud_Polyline : WT_With_ID<WT_ID::Gouraud_Polyline, WT_Gouraud_Points> {};
struct WT_Gouraud_Polytriangle : WT_With_ID<WT_ID::Gouraud_Polytriangle, WT_Gouraud_Points> {};

// Equal start and end mean the whole ellipse.
struct WT_Ellipse : WT_Drawable {
  WT_Logical_Point center;
  int32_t major = 0, minor = 0;
  uint16_t start = 0, end = 0, tilt = 0;
  WT_Logical_Box bounds() const override;
};
struct WT_Outline_Ellipse : WT_With_ID<WT_ID::Outline_Ellipse, WT_Ellipse> {};
struct WT_Filled_Ellipse : WT_With_ID<WT_ID::Filled_Ellipse, WT_Ellipse> {};

struct WT_Text : WT_With_ID<WT_ID::Text, WT_Drawable> {
  OdString string;
  WT_Logical_Point position;
  // The corners of the quadrilateral that the text fills, from the start of its baseline.
  std::optional<std::array<WT_Logical_Point, 4>> quad;
  WT_Logical_Box bounds() const override;
};

struct WT_Raster : WT_Drawable {
  // The numbers are those of the stream.
  enum Format {
    Bitonal_Mapped = 2,
    Group3X_Mapped,
    Indexed,
    Mapped,
    RGB,
    RGBA,
    JPEG,
    Group4,
    PNG = 12,
    Group4X_Mapped
  };
  int format = 0;
  int columns = 0, rows = 0;
  WT_Logical_Point min, max;
  // In place of them for a picture that doesn't stand upright: its lower left, lower right and
  // upper left corner. Only pages of markup have such.
  std::optional<std::array<WT_Logical_Point, 3>> turned;
  int32_t identifier = 0;
  std::vector<WT_RGBA32> colorMap;
  std::vector<uint8_t> data;
  WT_Logical_Box bounds() const override;
};
struct WT_Image : WT_With_ID<WT_ID::Image, WT_Raster> {};
struct WT_PNG_Group4_Image : WT_With_ID<WT_ID::PNG_Group4_Image, WT_Raster> {};

// --- Attributes ------------------------------------------------------------------------------

struct WT_Color : WT_With_ID<WT_ID::Color> {
  WT_RGBA32 rgba;
  int index = -1;  // in the colour map
  void applyTo(WT_Rendition& r) const override;
};
struct WT_Color_Map : WT_With_ID<WT_ID::Color_Map> {
  WT_Color_Map();  // the 256 colours that hold until a stream brings its own
  std::vector<WT_RGBA32> colors;
  void applyTo(WT_Rendition& r) const override;
};
struct WT_Layer : WT_With_ID<WT_ID::Layer> {
  int32_t number = 0;
  OdString name;  // later uses of the number repeat it
  void applyTo(WT_Rendition& r) const override;
};
struct WT_Line_Weight : WT_With_ID<WT_ID::Line_Weight> {
  int32_t weight = 0;
  void applyTo(WT_Rendition& r) const override;
};
struct WT_Line_Pattern : WT_With_ID<WT_ID::Line_Pattern> {
  static constexpr int kPredefined = 32;  // 1 is the continuous line
  int32_t pattern = 1;
  struct Predefined {
    const char* name;
    std::vector<int16_t> dashes;  // relative lengths: line, gap, line, ...
  };
  static const Predefined& predefined(int pattern);  // 0 to 31
  void applyTo(WT_Rendition& r) const override;
};
struct WT_Line_Style : WT_With_ID<WT_ID::Line_Style> {
  double patternScale = 1;
  void applyTo(WT_Rendition& r) const override;
};
struct WT_Dash_Pattern : WT_With_ID<WT_ID::Dash_Pattern> {
  static constexpr int kFirstUser = 36;  // lower numbers are those of the line patterns
  int32_t number = -1;                   // -1: none in force
  std::vector<int16_t> dashes;
  void applyTo(WT_Rendition& r) const override;
};
struct WT_Fill : WT_With_ID<WT_ID::Fill> {
  bool on = false;
  void applyTo(WT_Rendition& r) const override;
};
struct WT_Fill_Pattern : WT_With_ID<WT_ID::Fill_Pattern> {
  enum Pattern {
    Solid = 1,
    Checkerboard,
    Crosshatch,
    Diamonds,
    Horizontal_Bars,
    Slant_Left,
    Slant_Right,
    Square_Dots,
    Vertical_Bars,
    User_Defined
  };
  int pattern = Solid;
  static int byName(const OdString& name);  // 0 when there is none
  void applyTo(WT_Rendition& r) const override;
};
struct WT_Font : WT_With_ID<WT_ID::Font> {
  enum Flags : uint32_t {
    Vertical = 1,
    Mirrored_X = 2,
    Mirrored_Y = 4,
    Underscore = 8,
    Overscore = 0x10,
    In_Bounds = 0x2000,  // the text fills its quadrilateral
    Strikethrough = 0x4000
  };
  OdString name = "Arial";
  uint8_t charset = 0, pitch = 0, family = 0;
  bool bold = false, italic = false, underlined = false;
  int32_t height = 0;
  uint16_t rotation = 0, oblique = 0;
  uint16_t widthScale = 1024, spacing = 1024;  // 1024 is 1
  uint32_t flags = 0;
  void applyTo(WT_Rendition& r) const override;
};
struct WT_Visibility : WT_With_ID<WT_ID::Visibility> {
  bool on = true;
  void applyTo(WT_Rendition& r) const override;
};
struct WT_URL : WT_With_ID<WT_ID::URL> {
  struct Item {
    int32_t index = -1;
    OdString address, friendlyName;
  };
  std::vector<Item> items;  // none: links end here
  void applyTo(WT_Rendition& r) const override;
};
struct WT_Object_Node : WT_With_ID<WT_ID::Object_Node> {
  int32_t number = -1;  // -1: none
  OdString name;
  void applyTo(WT_Rendition& r) const override;
};
struct WT_BlockRef : WT_With_ID<WT_ID::BlockRef> {
  OdString format;  // such as "Thumbnail"; empty for the drawing itself
  void applyTo(WT_Rendition& r) const override;
};

struct WT_Units : WT_With_ID<WT_ID::Units> {
  OdString name;
  // Units to logical coordinates: rows of a 4 x 4 matrix, the translation in the last one.
  std::array<double, 16> transform{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
};
struct WT_Viewport : WT_With_ID<WT_ID::Viewport> {
  OdString name;
  std::optional<WT_Contour_Set> contour;
  WT_Units units;
  void applyTo(WT_Rendition& r) const override;
};

// --- About the drawing -----------------------------------------------------------------------

struct WT_Plot_Info : WT_With_ID<WT_ID::Plot_Info> {
  bool show = false, millimeters = false;
  int32_t rotation = 0;
  double width = 0, height = 0;
};
struct WT_View : WT_With_ID<WT_ID::View> {
  WT_Logical_Box box;
};
struct WT_Named_View : WT_With_ID<WT_ID::Named_View> {
  WT_Logical_Box box;
  OdString name;
};
struct WT_Background : WT_With_ID<WT_ID::Background> {
  WT_RGBA32 color;
};

struct WT_Information : WT_Object {
  OdString text;
};
using WT_Author = WT_With_ID<WT_ID::Author, WT_Information>;
using WT_Creator = WT_With_ID<WT_ID::Creator, WT_Information>;
using WT_Keywords = WT_With_ID<WT_ID::Keywords, WT_Information>;
using WT_Subject = WT_With_ID<WT_ID::Subject, WT_Information>;
using WT_Title = WT_With_ID<WT_ID::Title, WT_Information>;
using WT_Comments = WT_With_ID<WT_ID::Comments, WT_Information>;
using WT_Modification_Time = WT_With_ID<WT_ID::Modification_Time, WT_Information>;
using WT_Description = WT_With_ID<WT_ID::Description, WT_Information>;
using WT_Source_Filename = WT_With_ID<WT_ID::Source_Filename, WT_Information>;
using WT_Source_Creation_Time = WT_With_ID<WT_ID::Source_Creation_Time, WT_Information>;
using WT_Source_Modification_Time = WT_With_ID<WT_ID::Source_Modification_Time, WT_Information>;
using WT_Copyright = WT_With_ID<WT_ID::Copyright, WT_Information>;
using WT_Creation_Time = WT_With_ID<WT_ID::Creation_Time, WT_Information>;

struct WT_Other : WT_With_ID<WT_ID::Other> {
  OdString name;  // as the stream calls it
};

struct WT_Rendition {
  WT_Color color;
  bool colorSet = false;  // false until the stream sets a colour
  WT_Color_Map colorMap;
  WT_Layer layer;
  WT_Line_Weight lineWeight;
  WT_Line_Pattern linePattern;
  WT_Line_Style lineStyle;
  WT_Dash_Pattern dashPattern;
  WT_Fill fill;
  WT_Fill_Pattern fillPattern;
  WT_Font font;
  WT_Visibility visibility;
  WT_URL url;
  WT_Object_Node objectNode;
  WT_BlockRef blockRef;
  WT_Viewport viewport;
};
