#include "kit/dwf/W2dFile.h"

#include <map>

#include "kit/dwf/W2dGroup3.h"
#include "kit/dwf/W2dList.h"

namespace {

using ObjectPtr = std::unique_ptr<WT_Object>;

// Binary objects: {size, number, ...}. 2 to 13 are the images.
enum : uint16_t { kColorMap = 0x01, kLzPacked = 0x10, kZlibPacked = 0x11 };

bool hasColorMap(int format) {
  switch (format) {
    case WT_Raster::Bitonal_Mapped:
    case WT_Raster::Group3X_Mapped:
    case WT_Raster::Mapped:
    case WT_Raster::Group4X_Mapped:
      return true;
    default:
      return false;
  }
}

template <class T>
ObjectPtr makeInformation(W2dArguments& a) {
  auto o = std::make_unique<T>();
  o->text = a.string();
  return o;
}
// Times come as a number of seconds and the text of it.
template <class T>
ObjectPtr makeTime(W2dArguments& a) {
  const OdString seconds = a.string();
  auto o = std::make_unique<T>();
  o->text = a.atEnd() ? seconds : a.string();
  return o;
}

}  // namespace

class WT_File::Parser {
 public:
  Parser(WT_File& file, DWFInputStream& stream) : file_(file), in_(stream) {}
  ObjectPtr next();

 private:
  ObjectPtr readByteCode(uint8_t code);
  ObjectPtr readBinary();
  ObjectPtr readList();
  ObjectPtr makeObject(const QByteArray& name, W2dArguments a);
  ObjectPtr makeImage(int format, OdByteReader r);

  int32_t count() {
    const uint8_t n = in_.u8();
    return n ? n : 256 + in_.take(2).u16();
  }
  // Binary coordinates are relative to the point before them, whatever object that was in.
  template <class T>
  WT_Logical_Point relative(OdByteReader r) {
    T d[2];
    std::memcpy(d, r.data(), sizeof d);
    at_.x = int32_t(uint32_t(at_.x) + uint32_t(d[0]));
    at_.y = int32_t(uint32_t(at_.y) + uint32_t(d[1]));
    return at_;
  }
  template <class T>
  WT_Logical_Point point() {
    return relative<T>(in_.take(2 * sizeof(T)));
  }
  template <class T>
  WT_Point_Set points(int32_t n) {
    OdByteReader r = in_.take(uint64_t(n) * 2 * sizeof(T));
    WT_Point_Set points;
    points.reserve(size_t(n));
    while (!r.atEnd()) points.push_back(relative<T>(r.part(2 * sizeof(T))));
    return points;
  }
  // Textual coordinates are absolute.
  WT_Logical_Point textPoint() {
    const int32_t x = textInteger();
    return {x, textInteger()};
  }
  WT_Point_Set textPoints() {
    WT_Point_Set points;
    for (int32_t n = textInteger(); n > 0; --n) points.push_back(textPoint());
    return points;
  }
  int32_t textInteger() {
    W2dItem item;
    item.word = w2dWord(in_);
    return item.integer();
  }

  template <class T>
  ObjectPtr shape(WT_Point_Set points) {
    auto o = std::make_unique<T>();
    o->points = std::move(points);
    return o;
  }
  ObjectPtr line(WT_Point_Set points) {
    return fill_ ? shape<WT_Polygon>(std::move(points)) : shape<WT_Polyline>(std::move(points));
  }
  template <class T, class Unit>
  ObjectPtr shaded() {
    auto o = std::make_unique<T>();
    for (int32_t n = count(); n > 0; --n) {
      o->points.push_back(point<Unit>());
      o->colors.push_back(color(in_.take(4)));
    }
    return o;
  }
  template <class Unit>
  ObjectPtr contours() {
    auto o = std::make_unique<WT_Contour_Set>();
    std::vector<int32_t> counts;
    counts.resize(size_t(count()));
    for (int32_t& n : counts) n = count();
    for (int32_t n : counts) o->contours.push_back(points<Unit>(n));
    return o;
  }
  ObjectPtr ellipse(WT_Logical_Point center, int32_t major, int32_t minor, uint16_t start = 0,
                    uint16_t end = 0, uint16_t tilt = 0) {
    const auto make = [&](auto o) -> ObjectPtr {
      o->center = center;
      o->major = major;
      o->minor = minor;
      o->start = start;
      o->end = end;
      o->tilt = tilt;
      return o;
    };
    return fill_ ? make(std::make_unique<WT_Filled_Ellipse>())
                 : make(std::make_unique<WT_Outline_Ellipse>());
  }
  ObjectPtr text(bool withOptions);
  ObjectPtr font();

  static WT_RGBA32 color(OdByteReader r) {
    WT_RGBA32 c;
    for (uint8_t* part : {&c.r, &c.g, &c.b, &c.a}) *part = r.u8();
    return c;
  }
  std::vector<WT_RGBA32> colors(OdByteReader& r) {
    const int n = r.u8();
    std::vector<WT_RGBA32> colors;
    for (int i = 0; i < (n ? n : 256); ++i) colors.push_back(color(r.part(4)));
    return colors;
  }
  ObjectPtr indexedColor(int index) {
    auto o = std::make_unique<WT_Color>();
    o->index = index;
    if (index >= 0 && size_t(index) < colorMap_.colors.size())
      o->rgba = colorMap_.colors[size_t(index)];
    return o;
  }
  ObjectPtr fill(bool on) {
    fill_ = on;
    auto o = std::make_unique<WT_Fill>();
    o->on = on;
    return o;
  }
  ObjectPtr visibility(bool on) {
    auto o = std::make_unique<WT_Visibility>();
    o->on = on;
    return o;
  }
  ObjectPtr layer(int32_t number) {
    auto o = std::make_unique<WT_Layer>();
    o->number = number;
    o->name = layerNames_[number];
    return o;
  }
  ObjectPtr node(int32_t number) {
    node_ = number;
    auto o = std::make_unique<WT_Object_Node>();
    o->number = number;
    o->name = nodeNames_[number];
    return o;
  }
  static ObjectPtr other(const OdString& name) {
    auto o = std::make_unique<WT_Other>();
    o->name = name;
    return o;
  }

  WT_File& file_;
  W2dInput in_;
  WT_Logical_Point at_;
  bool fill_ = false;
  WT_Color_Map colorMap_;
  WT_Font font_;  // a stream tells only what changes
  int32_t node_ = -1;
  std::map<int32_t, OdString> layerNames_, nodeNames_;
  std::map<int32_t, WT_URL::Item> links_;
};

ObjectPtr WT_File::Parser::next() {
  for (;;) {
    const int c = in_.peek();
    if (c < 0) throw OdError("the stream ends before the drawing does");
    in_.u8();
    switch (c) {
      case ' ':
      case '\t':
      case '\r':
      case '\n':
      case '}':  // behind packed objects
        continue;
      case '(':
        return readList();
      case '{':
        if (ObjectPtr o = readBinary()) return o;
        continue;
      default:
        return readByteCode(uint8_t(c));
    }
  }
}

ObjectPtr WT_File::Parser::readByteCode(uint8_t code) {
  switch (code) {
    case 0x0C:
      return shape<WT_Polyline>(points<int16_t>(2));
    case 'l':
      return shape<WT_Polyline>(points<int32_t>(2));
    case 'L': {
      const WT_Logical_Point from = textPoint();
      return shape<WT_Polyline>({from, textPoint()});
    }
    case 0x10:
      return line(points<int16_t>(count()));
    case 'p':
      return line(points<int32_t>(count()));
    case 'P':
      return line(textPoints());
    case 0x14:
      return shape<WT_Polytriangle>(points<int16_t>(count()));
    case 't':
      return shape<WT_Polytriangle>(points<int32_t>(count()));
    case 'T':
      return shape<WT_Polytriangle>(textPoints());
    case 0x8D:
      return shape<WT_Polymarker>(points<int16_t>(count()));
    case 'm':
      return shape<WT_Polymarker>(points<int32_t>(count()));
    case 'M':
      return shape<WT_Polymarker>(textPoints());
    case 0x07:
      return shaded<WT_Gouraud_Polytriangle, int16_t>();
    case 'g':
      return shaded<WT_Gouraud_Polytriangle, int32_t>();
    case 0x11:
      return shaded<WT_Gouraud_Polyline, int16_t>();
    case 'q':
      return shaded<WT_Gouraud_Polyline, int32_t>();
    case 0x0B:
      return contours<int16_t>();
    case 'k':
      return contours<int32_t>();

    case 0x12: {
      const WT_Logical_Point center = point<int16_t>();
      const int32_t radius = in_.take(2).u16();
      return ellipse(center, radius, radius);
    }
    case 'r': {
      const WT_Logical_Point center = point<int32_t>();
      const int32_t radius = in_.take(4).i32();
      return ellipse(center, radius, radius);
    }
    case 'R': {
      const WT_Logical_Point center = textPoint();
      const int32_t radius = textInteger();
      return ellipse(center, radius, radius);
    }
    case 0x92: {
      const WT_Logical_Point center = point<int32_t>();
      OdByteReader r = in_.take(8);
      const int32_t radius = r.i32();
      const uint16_t start = r.u16();
      return ellipse(center, radius, radius, start, r.u16());
    }
    case 0x05:
    case 'e': {
      const WT_Logical_Point center = code == 'e' ? point<int32_t>() : point<int16_t>();
      OdByteReader r = in_.take(code == 'e' ? 14 : 10);
      const int32_t major = code == 'e' ? r.i32() : r.u16();
      const int32_t minor = code == 'e' ? r.i32() : r.u16();
      const uint16_t start = r.u16(), end = r.u16();
      return ellipse(center, major, minor, start, end, r.u16());
    }
    case 'E': {
      const WT_Logical_Point center = textPoint();
      const int32_t major = textInteger();
      return ellipse(center, major, textInteger());
    }

    case 'x':
      return text(false);
    case 0x18:
      return text(true);
    case 0x06:
      return font();

    case 0x03: {
      auto o = std::make_unique<WT_Color>();
      o->rgba = color(in_.take(4));
      return o;
    }
    case 'c':
      return indexedColor(in_.u8());
    case 'C':
      return indexedColor(textInteger());
    case 'F':
      return fill(true);
    case 'f':
      return fill(false);
    case 'V':
      return visibility(true);
    case 'v':
      return visibility(false);
    case 0xAC:
      return layer(count());
    case 0x17: {
      auto o = std::make_unique<WT_Line_Weight>();
      o->weight = in_.take(4).i32();
      return o;
    }
    case 0xCC: {
      auto o = std::make_unique<WT_Line_Pattern>();
      o->pattern = count();
      return o;
    }
    case 'N':
      return node(in_.take(4).i32());
    case 'n':
      return node(int32_t(uint32_t(node_) + uint32_t(in_.take(2).i16())));
    case 0x0E:
      return node(int32_t(uint32_t(node_) + 1));

    case 'O': {
      OdByteReader r = in_.take(8);
      at_.x = r.i32();
      at_.y = r.i32();
      return other("Origin");
    }
    case 's':
      in_.take(4);
      return other("Marker size");
    case 'S':
      textInteger();
      return other("Marker size");
    case 0x87:
      count();
      return other("Marker");
    case 'G':
      textInteger();
      return other("Marker");
    default:
      throw OdError(odFormat("no object begins with 0x%02X", code));
  }
}

ObjectPtr WT_File::Parser::text(bool withOptions) {
  auto o = std::make_unique<WT_Text>();
  o->position = point<int32_t>();
  o->string = w2dString(in_);
  if (!withOptions) return o;
  // Over- and underscored places; all counts here are one too high, as 0 leads to a larger count.
  for (int list = 0; list < 2; ++list)
    for (int32_t n = count(); n > 1; --n) count();
  o->quad.emplace();
  for (WT_Logical_Point& corner : *o->quad) corner = point<int32_t>();
  in_.skip(uint64_t(count() - 1));
  return o;
}

ObjectPtr WT_File::Parser::font() {
  const uint16_t fields = in_.take(2).u16();
  if (fields & 0x001) font_.name = w2dString(in_);
  if (fields & 0x002) font_.charset = in_.u8();
  if (fields & 0x004) font_.pitch = in_.u8();
  if (fields & 0x008) font_.family = in_.u8();
  if (fields & 0x010) {
    const uint8_t style = in_.u8();
    font_.bold = style & 1;
    font_.italic = style & 2;
    font_.underlined = style & 4;
  }
  if (fields & 0x020) font_.height = in_.take(4).i32();
  if (fields & 0x040) font_.rotation = in_.take(2).u16();
  if (fields & 0x080) font_.widthScale = in_.take(2).u16();
  if (fields & 0x100) font_.spacing = in_.take(2).u16();
  if (fields & 0x200) font_.oblique = in_.take(2).u16();
  if (fields & 0x400) font_.flags = in_.take(4).u32();
  return std::make_unique<WT_Font>(font_);
}

ObjectPtr WT_File::Parser::readBinary() {
  const uint32_t size = in_.take(4).u32();
  const uint16_t number = in_.take(2).u16();
  if (number == kZlibPacked) {
    in_.unpack();
    return nullptr;
  }
  if (number == kLzPacked) throw OdError("packed in a way that is no longer in use");
  if (size < 2) throw OdError("a binary object without size");
  const int format = number;
  const bool image = (format >= WT_Raster::Bitonal_Mapped && format <= WT_Raster::Group4) ||
                     format == WT_Raster::PNG || format == WT_Raster::Group4X_Mapped;
  if (image) {
    const OdByteReader content = in_.take(size - 2);
    try {
      return makeImage(format, content);
    } catch (const OdError& e) {
      file_.addLoss("a damaged image: " + e.description());
      return nullptr;
    }
  }
  if (number == kColorMap) {
    OdByteReader r = in_.take(size - 2);
    colorMap_.colors = colors(r);
    return std::make_unique<WT_Color_Map>(colorMap_);
  }
  in_.skip(size - 2);
  return other(odFormat("Binary object %d", number));
}

ObjectPtr WT_File::Parser::makeImage(int format, OdByteReader r) {
  const auto make = [&](auto o) -> ObjectPtr {
    o->format = format;
    o->columns = r.u16();
    o->rows = r.u16();
    for (WT_Logical_Point* corner : {&o->min, &o->max}) {
      corner->x = r.i32();
      corner->y = r.i32();
    }
    o->identifier = r.i32();
    if (hasColorMap(format)) o->colorMap = colors(r);
    OdByteReader data = r.part(r.u32());
    o->data.assign(data.data(), data.data() + data.size());
    if (format == WT_Raster::Indexed) o->colorMap = colorMap_.colors;
    if (format == WT_Raster::Group3X_Mapped) {
      o->data = w2dUnpackGroup3(o->data, o->columns, o->rows);
      o->format = WT_Raster::Bitonal_Mapped;
    }
    return o;
  };
  return format <= WT_Raster::JPEG ? make(std::make_unique<WT_Image>())
                                   : make(std::make_unique<WT_PNG_Group4_Image>());
}

ObjectPtr WT_File::Parser::readList() {
  const W2dItem object = w2dList(in_);
  if (object.list.empty()) return other({});
  const QByteArray& name = object.list[0].word;
  if (name == "EndOfDWF") return nullptr;
  return makeObject(name, W2dArguments(object.list, 1));
}

ObjectPtr WT_File::Parser::makeObject(const QByteArray& name, W2dArguments a) {
  using Make = ObjectPtr (*)(W2dArguments&);
  static const std::map<QByteArray, Make> information = {
      {"Author", makeInformation<WT_Author>},
      {"Creator", makeInformation<WT_Creator>},
      {"Keywords", makeInformation<WT_Keywords>},
      {"Subject", makeInformation<WT_Subject>},
      {"Title", makeInformation<WT_Title>},
      {"Comments", makeInformation<WT_Comments>},
      {"Description", makeInformation<WT_Description>},
      {"Copyright", makeInformation<WT_Copyright>},
      {"SourceFilename", makeInformation<WT_Source_Filename>},
      {"Created", makeTime<WT_Creation_Time>},
      {"Modified", makeTime<WT_Modification_Time>},
      {"SourceCreated", makeTime<WT_Source_Creation_Time>},
      {"SourceModified", makeTime<WT_Source_Modification_Time>},
  };
  if (const auto i = information.find(name); i != information.end()) return i->second(a);

  const auto contour = [](W2dArguments a) {
    WT_Contour_Set set;
    std::vector<int32_t> counts;
    for (int32_t n = a.integer(); n > 0 && !a.atEnd(); --n) counts.push_back(a.integer());
    for (int32_t n : counts) {
      set.contours.emplace_back();
      for (; n > 0 && a.left() >= 2; --n) set.contours.back().push_back(a.point());
    }
    return set;
  };
  const auto units = [](W2dArguments a) {
    WT_Units u;
    u.name = a.string();
    if (a.atEnd()) return u;
    size_t row = 0;
    for (const W2dItem& r : a.item().list) {
      for (size_t i = 0; row < 4 && i < 4 && i < r.list.size(); ++i)
        u.transform[4 * row + i] = r.list[i].number();
      ++row;
    }
    return u;
  };
  const auto box = [&a] {
    WT_Logical_Box b;
    b.add(a.point());
    b.add(a.point());
    return b;
  };

  if (name == "Layer") {
    const int32_t number = a.integer();
    if (!a.atEnd()) layerNames_[number] = a.string();
    return layer(number);
  }
  if (name == "Node") {
    const int32_t number = a.integer();
    if (!a.atEnd()) nodeNames_[number] = a.string();
    return node(number);
  }
  if (name == "Units") return std::make_unique<WT_Units>(units(a));
  if (name == "Viewport") {
    auto o = std::make_unique<WT_Viewport>();
    if (const auto* c = a.named("Contour")) o->contour = contour(W2dArguments(*c, 1));
    if (const auto* u = a.named("Units")) o->units = units(W2dArguments(*u, 1));
    o->name = a.string();
    return o;
  }
  if (name == "Contour") return std::make_unique<WT_Contour_Set>(contour(a));
  if (name == "PlotInfo") {
    auto o = std::make_unique<WT_Plot_Info>();
    o->show = a.string() == "show";
    o->rotation = a.integer();
    o->millimeters = a.string() == "mm";
    o->width = a.number();
    o->height = a.number();
    return o;
  }
  if (name == "View") {
    if (a.left() < 4) return other("View");  // by the name of one that the stream has told
    auto o = std::make_unique<WT_View>();
    o->box = box();
    return o;
  }
  if (name == "NamedView") {
    auto o = std::make_unique<WT_Named_View>();
    o->box = box();
    o->name = a.string();
    return o;
  }
  if (name == "Background" || name == "Color") {
    WT_RGBA32 c;
    int index = -1;
    if (a.left() == 1) {
      index = a.integer();
      if (index >= 0 && size_t(index) < colorMap_.colors.size())
        c = colorMap_.colors[size_t(index)];
    } else {
      c = a.color();
    }
    if (name == "Background") {
      auto o = std::make_unique<WT_Background>();
      o->color = c;
      return o;
    }
    auto o = std::make_unique<WT_Color>();
    o->rgba = c;
    o->index = index;
    return o;
  }
  if (name == "ColorMap") {
    colorMap_.colors.clear();
    for (int32_t n = a.integer(); n > 0 && a.left() >= 4; --n)
      colorMap_.colors.push_back(a.color());
    return std::make_unique<WT_Color_Map>(colorMap_);
  }
  if (name == "LineWeight") {
    auto o = std::make_unique<WT_Line_Weight>();
    o->weight = a.integer();
    return o;
  }
  if (name == "LinePattern") {
    auto o = std::make_unique<WT_Line_Pattern>();
    const OdString pattern = a.string();
    for (int i = 2; i < WT_Line_Pattern::kPredefined; ++i)
      if (odEqualNoCase(pattern, WT_Line_Pattern::name(i))) o->pattern = i;
    return o;
  }
  if (name == "LineStyle") {
    auto o = std::make_unique<WT_Line_Style>();
    if (const auto* scale = a.named("LinePatternScale"))
      o->patternScale = W2dArguments(*scale, 1).number();
    return o;
  }
  if (name == "DashPattern") {
    auto o = std::make_unique<WT_Dash_Pattern>();
    o->number = a.integer();
    for (int32_t n = a.integer(); n > 0 && !a.atEnd(); --n)
      o->dashes.push_back(int16_t(a.integer()));
    return o;
  }
  if (name == "FillPattern") {
    auto o = std::make_unique<WT_Fill_Pattern>();
    o->pattern = WT_Fill_Pattern::byName(a.string());
    return o;
  }
  if (name == "Font") {
    const auto value = [&a](const char* option) {
      const auto* o = a.named(option);
      return o ? std::optional(W2dArguments(*o, 1)) : std::nullopt;
    };
    if (auto v = value("Name")) font_.name = v->string();
    if (auto v = value("Charset")) font_.charset = uint8_t(v->integer());
    if (auto v = value("Pitch")) font_.pitch = uint8_t(v->integer());
    if (auto v = value("Family")) font_.family = uint8_t(v->integer());
    if (auto v = value("Style")) {
      font_.bold = font_.italic = font_.underlined = false;
      while (!v->atEnd()) {
        const OdString style = v->string();
        font_.bold |= odEqualNoCase(style, "bold");
        font_.italic |= odEqualNoCase(style, "italic");
        font_.underlined |= odEqualNoCase(style, "underlined");
      }
    }
    if (auto v = value("Height")) font_.height = v->integer();
    if (auto v = value("Rotation")) font_.rotation = v->angle();
    if (auto v = value("WidthScale")) font_.widthScale = uint16_t(v->integer());
    if (auto v = value("Spacing")) font_.spacing = uint16_t(v->integer());
    if (auto v = value("Oblique")) font_.oblique = v->angle();
    if (auto v = value("Flags")) font_.flags = uint32_t(v->integer());
    return std::make_unique<WT_Font>(font_);
  }
  if (name == "URL") {
    auto o = std::make_unique<WT_URL>();
    while (!a.atEnd()) {
      const W2dItem& item = a.item();
      WT_URL::Item link;
      if (item.kind == W2dItem::kList) {
        W2dArguments parts(item.list);
        link.index = parts.integer();
        link.address = parts.string();
        link.friendlyName = parts.string();
        links_[link.index] = link;
      } else if (item.kind == W2dItem::kWord && links_.count(item.integer())) {
        link = links_[item.integer()];  // told before
      } else {
        link.address = item.string();
      }
      o->items.push_back(std::move(link));
    }
    return o;
  }
  if (name == "BlockRef") {
    auto o = std::make_unique<WT_BlockRef>();
    o->format = a.string();
    return o;
  }
  if (name == "Circle") {
    const WT_Logical_Point center = a.point();
    const int32_t radius = a.integer();
    const uint16_t start = a.angle();
    return ellipse(center, radius, radius, start, a.angle());
  }
  if (name == "Ellipse") {
    const WT_Logical_Point center = a.point();
    const int32_t major = a.integer(), minor = a.integer();
    const uint16_t start = a.angle(), end = a.angle();
    return ellipse(center, major, minor, start, end, a.angle());
  }
  if (name == "Text") {
    auto o = std::make_unique<WT_Text>();
    o->position = a.point();
    o->string = a.string();
    if (const auto* bounds = a.named("Bounds")) {
      W2dArguments corners(*bounds, 1);
      o->quad.emplace();
      for (WT_Logical_Point& corner : *o->quad) corner = corners.point();
    }
    return o;
  }
  return other(OdString::fromLatin1(name));
}

WT_File::WT_File() = default;
WT_File::WT_File(DWFInputStream& stream) : parser_(std::make_unique<Parser>(*this, stream)) {}
WT_File::~WT_File() = default;

std::unique_ptr<WT_Object> WT_File::readNext() { return parser_->next(); }

bool WT_File::processNext() {
  std::unique_ptr<WT_Object> object;
  try {
    object = readNext();
  } catch (const OdError& e) {
    error_ = e.description();
  }
  if (!object) return false;
  if (const auto& action = actions_[size_t(object->id())])
    action(*object);
  else
    applyDefault(*object);
  return true;
}
