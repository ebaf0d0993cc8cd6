/*
 * Reads page markup into a tree of XamlNode and finds what an element's property stands for.
 * XamlNode::read takes an element with its descendants, within limits of depth and count.
 * XamlResources keeps nodes by key, and its element() resolves a property; brush(), outline() and
 * matrix() call it first and read the owner's plain attribute where it returns null. Resources
 * must be added before an element that names them is looked up, or element() throws.
 */
#include "kit/dwf/XamlMarkup.h"

#include <algorithm>
#include <cmath>

#include "kit/runtime/OdError.h"
#include "kit/runtime/OdLimits.h"

namespace {

// The recursion shares one budget, so it limits the nodes of the whole tree. Each call ends at its
// own end tag, where readNextStartElement returns false; damaged XML gives the same false, so the
// tree read so far is returned without an error.
XamlNode readNode(QXmlStreamReader& xml, int depth, int& budget) {
  if (depth == OdLimits::kXamlDepth || --budget < 0)
    throw OdError("page markup nested too deep or too large");
  XamlNode node{xml.name().toString(), xml.attributes(), {}};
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
  // Six digits carry no alpha and become opaque: "#FF8000" gives 0xFFFF8000, so a is 255, r 255, g
  // 128 and b 0.
  if (text.size() <= 7) v |= 0xFF000000;
  c.a = uint8_t(v >> 24);
  c.r = uint8_t(v >> 16);
  c.g = uint8_t(v >> 8);
  c.b = uint8_t(v);
  return c;
}

bool isTrue(const QStringRef& v) {
  return v.compare(QLatin1String("true"), Qt::CaseInsensitive) == 0;
}

void addSegment(const XamlNode& segment, XamlOutline& o) {
  const std::vector<double> n =
      xamlNumbers(segment[segment.name == "ArcSegment" ? "Point" : "Points"]);
  const auto at = [&](size_t i) { return OdGePoint2d(n[i], n[i + 1]); };
  if (segment.name == "PolyLineSegment") {
    for (size_t i = 0; i + 1 < n.size(); i += 2) o.lineTo(at(i));
  } else if (segment.name == "PolyBezierSegment") {
    // An incomplete last group is dropped: of 8 numbers, i = 0 uses six, and i = 6 stops because
    // 11 is not below 8.
    for (size_t i = 0; i + 5 < n.size(); i += 6) o.cubicTo(at(i), at(i + 2), at(i + 4));
  } else if (segment.name == "PolyQuadraticBezierSegment") {
    for (size_t i = 0; i + 3 < n.size(); i += 4) o.quadraticTo(at(i), at(i + 2));
  } else if (segment.name == "ArcSegment") {
    const std::vector<double> size = xamlNumbers(segment["Size"]);
    if (n.size() < 2 || size.size() < 2) return;
    o.arcTo(size[0], size[1], segment["RotationAngle"].toDouble(), isTrue(segment["IsLargeArc"]),
            segment["SweepDirection"] == QLatin1String("Clockwise"), at(0));
  }
}

}  // namespace

XamlNode XamlNode::read(QXmlStreamReader& xml) {
  int budget = OdLimits::kXamlNodes;
  return readNode(xml, 0, budget);
}

QByteArray xamlText(const std::vector<uint8_t>& bytes) {
  return QByteArray::fromRawData(reinterpret_cast<const char*>(bytes.data()), int(bytes.size()));
}

void XamlResources::add(const XamlNode& dictionary) {
  // A later resource with the same key replaces the earlier one.
  for (const XamlNode& resource : dictionary.children)
    for (const QXmlStreamAttribute& a : resource.attributes)
      if (a.name() == QLatin1String("Key")) byKey_.insert(a.value().toString(), resource);
}

const XamlNode* XamlResources::element(const XamlNode& owner, const char* property) const {
  for (const XamlNode& own : owner.children)
    if (own.name == owner.name + '.' + property && !own.children.empty()) return &own.children[0];
  static const QLatin1String kPrefix("{StaticResource ");
  const QStringRef value = owner[property];
  if (!value.startsWith(kPrefix) || !value.endsWith('}')) return nullptr;
  // "{StaticResource b7}" is looked up as "b7".
  const auto found = byKey_.constFind(value.mid(kPrefix.size()).chopped(1).trimmed().toString());
  if (found == byKey_.constEnd()) throw OdError("the page lacks a brush or shape that it names");
  // This points into the shared resources, as the return above points into the owner, so neither
  // may change while a caller holds the result.
  return &*found;
}

XamlBrush XamlResources::brush(const XamlNode& owner, const char* property) const {
  XamlBrush b;
  b.node = element(owner, property);
  if (!b.node) {
    const QStringRef value = owner[property];
    if (!value.isEmpty() && value != QLatin1String("Transparent")) b.color = parseColor(value);
  } else if (b.node->name == "SolidColorBrush") {
    b.color = parseColor((*b.node)["Color"]);
  } else if (b.node->name.endsWith("GradientBrush")) {
    // Each stop overwrites the one before, so a gradient is reduced to the colour of its last
    // stop.
    for (const XamlNode& stops : b.node->children)
      for (const XamlNode& stop : stops.children) b.color = parseColor(stop["Color"]);
  }
  // Alpha 0 counts as no colour, so callers need only test whether there is one.
  if (b.color && b.color->a == 0) b.color.reset();
  return b;
}

XamlOutline XamlResources::outline(const XamlNode& owner, const char* property) const {
  XamlOutline o;
  const XamlNode* geometry = element(owner, property);
  // A geometry may have a Figures attribute and PathFigure children together; both go into o
  // before its transform is applied once to the whole.
  o.addPath(geometry ? (*geometry)["Figures"] : owner[property]);
  if (!geometry) return o;
  for (const XamlNode& figure : geometry->children) {
    const std::vector<double> start = xamlNumbers(figure["StartPoint"]);
    if (figure.name != "PathFigure" || start.size() < 2) continue;
    o.moveTo({start[0], start[1]});
    for (const XamlNode& segment : figure.children) addSegment(segment, o);
    if (isTrue(figure["IsClosed"])) o.close();
  }
  o.transformBy(matrix(*geometry, "Transform"));
  return o;
}

OdGeMatrix2d XamlResources::matrix(const XamlNode& owner, const char* property) const {
  const XamlNode* transform = element(owner, property);
  return xamlMatrix(transform ? (*transform)["Matrix"] : owner[property]);
}
