#include "kit/dwf/XamlFile.h"

#include <QBuffer>
#include <QHash>
#include <QImageReader>
#include <QXmlStreamReader>

#include "kit/dwf/DWFFont.h"
#include "kit/dwf/XamlGeometry.h"

namespace {

constexpr int kMaxDepth = 64;
constexpr int kMaxNodes = 1 << 20;
constexpr double kPerInch = 96;  // units of a page
constexpr double kLineWeightsPerInch = 1200;

struct Node {
  OdString name;
  QXmlStreamAttributes attributes;
  std::vector<Node> children;

  QStringRef operator[](const char* attribute) const {
    return attributes.value(QLatin1String(attribute));
  }
  const Node* child(const char* childName) const {
    for (const Node& n : children)
      if (n.name == QLatin1String(childName)) return &n;
    return nullptr;
  }
};

// The element that the reader stands on, with all below it.
Node readNode(QXmlStreamReader& xml, int depth, int& budget) {
  if (depth == kMaxDepth || --budget < 0) throw OdError("page markup nested too deep or too large");
  Node node{xml.name().toString(), xml.attributes(), {}};
  while (xml.readNextStartElement()) node.children.push_back(readNode(xml, depth + 1, budget));
  return node;
}

// "#RRGGBB", "#AARRGGBB" or "sc#[a,]r,g,b" with parts of 1.
WT_RGBA32 parseColor(const QStringRef& text) {
  WT_RGBA32 c;
  if (text.startsWith(QLatin1String("sc#"))) {
    std::vector<double> parts = xamlNumbers(text.mid(3));
    if (parts.size() == 3) parts.insert(parts.begin(), 1);
    if (parts.size() == 4) {
      uint8_t* to[] = {&c.a, &c.r, &c.g, &c.b};
      for (int i = 0; i < 4; ++i)
        *to[i] = uint8_t(std::lround(std::clamp(parts[size_t(i)], 0.0, 1.0) * 255));
    }
    return c;
  }
  uint32_t v = text.mid(1).toUInt(nullptr, 16);
  if (text.size() <= 7) v |= 0xFF000000;
  c.a = uint8_t(v >> 24);
  c.r = uint8_t(v >> 16);
  c.g = uint8_t(v >> 8);
  c.b = uint8_t(v);
  return c;
}

}  // namespace

class WT_XAML_File::Reader {
 public:
  Reader(WT_XAML_File& file, DWFInputStream& page, const WT_XAML_Page& sheet,
         WT_OpcResourceMaterializer& parts)
      : file_(file),
        text_(dwfReadAll(page)),
        xml_(QByteArray::fromRawData(reinterpret_cast<const char*>(text_.data()),
                                     int(text_.size()))),
        sheet_(sheet),
        parts_(parts) {}

  std::unique_ptr<WT_Object> next() {
    while (ready_.empty())
      if (!advance()) return nullptr;
    std::unique_ptr<WT_Object> o = std::move(ready_.front());
    ready_.pop_front();
    return o;
  }

 private:
  struct State {
    OdGeMatrix2d matrix;
    OdString link;
  };

  bool advance();
  void startPage();
  void drawPath(const Node& path);
  void drawGlyphs(const Node& glyphs);
  void drawImage(const Node& brush, const OdGeMatrix2d& matrix);
  XamlOutline outline(const Node& path) const;

  const Node* resource(const QStringRef& reference) const {
    static const QLatin1String kPrefix("{StaticResource ");
    if (!reference.startsWith(kPrefix) || !reference.endsWith('}')) return nullptr;
    const auto found =
        resources_.constFind(reference.mid(kPrefix.size()).chopped(1).trimmed().toString());
    return found == resources_.constEnd() ? nullptr : &*found;
  }
  struct Brush {
    const Node* node = nullptr;
    WT_RGBA32 color;
    bool paints = false;
  };
  Brush brush(const Node& owner, const char* attribute) const;
  std::vector<uint8_t> part(const QStringRef& uri) const;

  template <class T>
  void put(T object) {
    ready_.push_back(std::make_unique<T>(std::move(object)));
  }
  void setColor(const WT_RGBA32& color) {
    WT_Color c;
    c.rgba = color;
    put(c);
  }
  void setLink(const Node& element) {
    const QStringRef own = element["FixedPage.NavigateUri"];
    const OdString address = own.isEmpty() ? states_.back().link : own.toString();
    if (address == link_) return;
    link_ = address;
    WT_URL url;
    if (!address.isEmpty()) url.items.push_back({-1, address, {}});
    put(url);
  }
  OdGeMatrix2d matrixOf(const Node& element) const {
    OdGeMatrix2d m = states_.back().matrix * xamlMatrix(element["RenderTransform"]);
    if (const Node* own = element.child((element.name + ".RenderTransform").toLatin1().constData()))
      if (const Node* matrix = own->child("MatrixTransform"))
        m = m * xamlMatrix((*matrix)["Matrix"]);
    return m;
  }
  WT_Logical_Point logical(const OdGeMatrix2d& m, const OdGePoint2d& p) const {
    const OdGePoint2d at = toLogical_ * (m * p);
    const auto whole = [](double v) { return int32_t(std::lround(std::clamp(v, -2e9, 2e9))); };
    return {whole(at.x), whole(at.y)};
  }

  WT_XAML_File& file_;
  std::vector<uint8_t> text_;
  QXmlStreamReader xml_;
  WT_XAML_Page sheet_;
  WT_OpcResourceMaterializer& parts_;
  std::deque<std::unique_ptr<WT_Object>> ready_;
  std::vector<State> states_;
  QHash<OdString, Node> resources_;
  QHash<OdString, OdString> families_;
  OdGeMatrix2d toLogical_;
  OdString link_;
  int dashPatterns_ = 0;
};

bool WT_XAML_File::Reader::advance() {
  int budget = kMaxNodes;
  switch (xml_.readNext()) {
    case QXmlStreamReader::StartElement: {
      const OdString name = xml_.name().toString();
      if (states_.empty()) {
        if (name != "FixedPage") throw OdError("not a page");
        startPage();
      } else if (name == "Canvas") {
        if (states_.size() > 10000) throw OdError("page markup nested too deep or too large");
        State s = states_.back();
        const QXmlStreamAttributes a = xml_.attributes();
        s.matrix = s.matrix * xamlMatrix(a.value("RenderTransform"));
        if (a.hasAttribute("FixedPage.NavigateUri"))
          s.link = a.value("FixedPage.NavigateUri").toString();
        states_.push_back(s);
      } else {
        const Node node = readNode(xml_, 0, budget);
        if (name == "Path" || name == "Glyphs") {
          try {
            name == "Path" ? drawPath(node) : drawGlyphs(node);
          } catch (const OdError& e) {
            file_.addLoss(e.description());
          }
        } else if (name == "Canvas.RenderTransform") {
          if (const Node* m = node.child("MatrixTransform"))
            states_.back().matrix = states_.back().matrix * xamlMatrix((*m)["Matrix"]);
        } else if (name.endsWith(".Resources")) {
          for (const Node& dictionary : node.children)
            for (const Node& r : dictionary.children)
              for (const QXmlStreamAttribute& a : r.attributes)
                if (a.name() == QLatin1String("Key")) resources_.insert(a.value().toString(), r);
        }
      }
      return true;
    }
    case QXmlStreamReader::EndElement:
      if (!states_.empty()) states_.pop_back();
      return true;
    case QXmlStreamReader::EndDocument:
      return false;
    case QXmlStreamReader::Invalid:
      throw OdError(xml_.errorString());
    default:
      return true;
  }
}

void WT_XAML_File::Reader::startPage() {
  const double width = std::max(xml_.attributes().value("Width").toDouble(), 1.0);
  const double height = std::max(xml_.attributes().value("Height").toDouble(), 1.0);
  // On the paper, with a tenth of it to spare?
  const auto fits = [&](const OdGeMatrix2d& m) {
    for (const OdGePoint2d& corner : {OdGePoint2d(), OdGePoint2d(width, height)}) {
      const OdGePoint2d p = m * corner;
      if (!(p.x > -0.1 * sheet_.paperWidth && p.x < 1.1 * sheet_.paperWidth &&
            p.y > -0.1 * sheet_.paperHeight && p.y < 1.1 * sheet_.paperHeight))
        return false;
    }
    return std::fabs(m.det()) * width * height > 0.1 * sheet_.paperWidth * sheet_.paperHeight;
  };
  OdGeMatrix2d toPaper = sheet_.transform;
  if (!fits(toPaper)) {
    toPaper = {};
    toPaper.entry[0][0] = sheet_.paperWidth / width;
    toPaper.entry[1][1] = -sheet_.paperHeight / height;
    toPaper.entry[1][2] = sheet_.paperHeight;
  }
  toLogical_ = OdGeMatrix2d::scaling(sheet_.logicalPerUnit) * toPaper;
  states_.push_back({});
  WT_Units units;
  units.transform[0] = units.transform[5] = sheet_.logicalPerUnit;
  put(units);
}

std::vector<uint8_t> WT_XAML_File::Reader::part(const QStringRef& uri) const {
  OdString path = uri.toString().section('#', 0, 0);
  while (path.startsWith('/') || path.startsWith("../"))
    path.remove(0, path.startsWith('/') ? 1 : 3);
  DWFInputStreamPtr stream;
  if (parts_.getPartInputStream("./" + path, &stream) != WT_OpcResourceMaterializer::kSuccess ||
      !stream)
    return {};
  return dwfReadAll(*stream);
}

WT_XAML_File::Reader::Brush WT_XAML_File::Reader::brush(const Node& owner,
                                                        const char* attribute) const {
  Brush b;
  const QStringRef value = owner[attribute];
  if (const Node* own = owner.child((owner.name + '.' + attribute).toLatin1().constData()))
    b.node = own->children.empty() ? nullptr : &own->children[0];
  else
    b.node = resource(value);
  if (!b.node) {
    b.paints = !value.isEmpty() && value != QLatin1String("Transparent") && !value.startsWith('{');
    if (b.paints) b.color = parseColor(value);
  } else if (b.node->name == "SolidColorBrush") {
    b.color = parseColor((*b.node)["Color"]);
    b.paints = true;
  } else if (b.node->name.endsWith("GradientBrush")) {
    for (const Node& stops : b.node->children)
      for (const Node& stop : stops.children) {
        b.color = parseColor(stop["Color"]);
        b.paints = true;
      }
  }
  b.paints = b.paints && b.color.a > 0;
  return b;
}

XamlOutline WT_XAML_File::Reader::outline(const Node& path) const {
  XamlOutline o;
  const QStringRef data = path["Data"];
  const Node* geometry = resource(data);
  if (!geometry && !data.isEmpty()) {
    o.addPath(data);
    return o;
  }
  if (!geometry)
    if (const Node* own = path.child("Path.Data")) geometry = own->child("PathGeometry");
  if (!geometry) return o;
  o.addPath((*geometry)["Figures"]);
  const auto isTrue = [](const QStringRef& v) {
    return v.compare(QLatin1String("true"), Qt::CaseInsensitive) == 0;
  };
  const auto pointAt = [](const std::vector<double>& n, size_t i) {
    return OdGePoint2d(n[i], n[i + 1]);
  };
  for (const Node& figure : geometry->children) {
    if (figure.name != "PathFigure") continue;
    const std::vector<double> start = xamlNumbers(figure["StartPoint"]);
    if (start.size() < 2) continue;
    o.moveTo(pointAt(start, 0));
    for (const Node& segment : figure.children) {
      const std::vector<double> n =
          xamlNumbers(segment[segment.name == "ArcSegment" ? "Point" : "Points"]);
      if (segment.name == "PolyLineSegment")
        for (size_t i = 0; i + 1 < n.size(); i += 2) o.lineTo(pointAt(n, i));
      if (segment.name == "PolyBezierSegment")
        for (size_t i = 0; i + 5 < n.size(); i += 6)
          o.cubicTo(pointAt(n, i), pointAt(n, i + 2), pointAt(n, i + 4));
      if (segment.name == "PolyQuadraticBezierSegment")
        for (size_t i = 0; i + 3 < n.size(); i += 4)
          o.quadraticTo(pointAt(n, i), pointAt(n, i + 2));
      if (segment.name == "ArcSegment" && n.size() >= 2) {
        const std::vector<double> size = xamlNumbers(segment["Size"]);
        if (size.size() >= 2)
          o.arcTo(size[0], size[1], segment["RotationAngle"].toDouble(),
                  isTrue(segment["IsLargeArc"]),
                  segment["SweepDirection"] == QLatin1String("Clockwise"), pointAt(n, 0));
      }
    }
    if (isTrue(figure["IsClosed"])) o.close();
  }
  const OdGeMatrix2d own = xamlMatrix((*geometry)["Transform"]);
  for (XamlFigure& f : o.figures)
    for (OdGePoint2d& p : f.points) p = own * p;
  return o;
}

void WT_XAML_File::Reader::drawPath(const Node& path) {
  const OdGeMatrix2d m = matrixOf(path);
  const XamlOutline shape = outline(path);
  setLink(path);
  const Brush fill = brush(path, "Fill"), stroke = brush(path, "Stroke");
  if (fill.node && fill.node->name == "ImageBrush") drawImage(*fill.node, m);
  if (fill.paints) {
    WT_Contour_Set area;
    for (const XamlFigure& f : shape.figures) {
      if (f.points.size() < 3) continue;
      area.contours.emplace_back();
      for (const OdGePoint2d& p : f.points) area.contours.back().push_back(logical(m, p));
    }
    if (!area.contours.empty()) {
      setColor(fill.color);
      put(std::move(area));
    }
  }
  if (!stroke.paints) return;
  setColor(stroke.color);
  const QStringRef thicknessText = path["StrokeThickness"];
  const double thickness = thicknessText.isEmpty() ? 1 : thicknessText.toDouble();
  const double scale = std::sqrt(std::fabs(m.det()));
  WT_Line_Weight weight;
  weight.weight = int32_t(std::clamp(thickness * scale * kLineWeightsPerInch / kPerInch, 0.0, 1e6));
  put(weight);
  const std::vector<double> dashes = xamlNumbers(path["StrokeDashArray"]);
  if (dashes.empty()) {
    put(WT_Line_Pattern());
  } else {
    WT_Dash_Pattern pattern;
    pattern.number = WT_Dash_Pattern::kFirstUser + dashPatterns_++;
    double sum = 0;
    for (double d : dashes) {
      pattern.dashes.push_back(int16_t(std::clamp(d * 100, 0.0, 32767.0)));
      sum += d;
    }
    WT_Line_Style style;
    style.patternScale = sum * thickness * scale * std::sqrt(std::fabs(toLogical_.det()));
    put(style);
    put(pattern);
  }
  for (const XamlFigure& f : shape.figures) {
    WT_Polyline line;
    for (const OdGePoint2d& p : f.points) line.points.push_back(logical(m, p));
    if (f.closed) line.points.push_back(line.points.front());
    put(std::move(line));
  }
}

void WT_XAML_File::Reader::drawImage(const Node& brush, const OdGeMatrix2d& matrix) {
  const std::vector<double> box = xamlNumbers(brush["Viewport"]);
  const std::vector<uint8_t> data = part(brush["ImageSource"]);
  if (box.size() != 4 || data.empty()) return;
  QByteArray bytes =
      QByteArray::fromRawData(reinterpret_cast<const char*>(data.data()), int(data.size()));
  QBuffer buffer(&bytes);
  QImageReader reader(&buffer);
  const QSize size = reader.size();
  if (size.isEmpty()) return;
  const OdGeMatrix2d m = matrix * xamlMatrix(brush["Transform"]);
  WT_Logical_Box area;
  area.add(logical(m, {box[0], box[1]}));
  area.add(logical(m, {box[0] + box[2], box[1] + box[3]}));
  const auto fill = [&](auto image, int format) {
    image.format = format;
    image.columns = size.width();
    image.rows = size.height();
    image.min = area.min;
    image.max = area.max;
    image.data = data;
    put(std::move(image));
  };
  if (reader.format() == "jpeg")
    fill(WT_Image(), WT_Raster::JPEG);
  else
    fill(WT_PNG_Group4_Image(), reader.format() == "png" ? WT_Raster::PNG : WT_Raster::Group4);
}

void WT_XAML_File::Reader::drawGlyphs(const Node& glyphs) {
  QStringRef text = glyphs["UnicodeString"];
  if (text.startsWith(QLatin1String("{}"))) text = text.mid(2);  // protects a leading brace
  const Brush fill = brush(glyphs, "Fill");
  if (text.isEmpty() || !fill.paints) return;
  setLink(glyphs);
  setColor(fill.color);
  const OdGeMatrix2d m = toLogical_ * matrixOf(glyphs);
  const OdGeVector2d along = m * OdGeVector2d(1, 0);
  WT_Font font;
  const OdString uri = glyphs["FontUri"].toString();
  if (!families_.contains(uri)) families_[uri] = dwfFontFamily(part(glyphs["FontUri"]));
  if (!families_[uri].isEmpty()) font.name = families_[uri];
  const QStringRef style = glyphs["StyleSimulations"];
  font.bold = style.contains(QLatin1String("Bold"));
  font.italic = style.contains(QLatin1String("Italic"));
  font.height = int32_t(std::clamp(
      glyphs["FontRenderingEmSize"].toDouble() * std::sqrt(std::fabs(m.det())), 0.0, 2e9));
  font.rotation = uint16_t(std::lround(along.angle() / k2Pi * 65536));
  put(font);
  WT_Text t;
  t.string = text.toString();
  t.position =
      logical(matrixOf(glyphs), {glyphs["OriginX"].toDouble(), glyphs["OriginY"].toDouble()});
  put(std::move(t));
}

WT_XAML_File::WT_XAML_File(DWFInputStream& page, const WT_XAML_Page& sheet,
                           WT_OpcResourceMaterializer& parts)
    : reader_(std::make_unique<Reader>(*this, page, sheet, parts)) {}
WT_XAML_File::~WT_XAML_File() = default;

std::unique_ptr<WT_Object> WT_XAML_File::readNext() { return reader_->next(); }
