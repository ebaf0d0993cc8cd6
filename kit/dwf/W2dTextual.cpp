// The textual objects of a W2D stream, by their names.
#include <set>

#include "kit/dwf/W2dParser.h"

namespace {

using ObjectPtr = W2dParser::ObjectPtr;

// The signature is that of Make in readList(), so its table can hold the instances directly.
template <class T>
ObjectPtr information(W2dParser&, W2dArguments& a) {
  auto o = std::make_unique<T>();
  o->text = a.string();
  return o;
}
// Times come as a number of seconds and the text of it.
template <class T>
ObjectPtr time(W2dParser& p, W2dArguments& a) {
  // The number is passed over where a second argument follows; a lone argument is taken as the
  // text.
  if (a.left() > 1) a.item();
  return information<T>(p, a);
}

template <class T>
ObjectPtr shadedPoints(W2dParser&, W2dArguments& a) {
  auto o = std::make_unique<T>();
  // Ends at the count or at the last argument, whichever comes first, so a count that is too high
  // just runs out. Points and colours stay paired.
  for (int32_t n = a.integer(); n > 0 && !a.atEnd(); --n) {
    o->points.push_back(a.point());
    o->colors.push_back(a.color());
  }
  return o;
}

// Objects that draw nothing and change nothing in a drawing.
bool isHarmless(const QByteArray& name) {
  // Consulted after the table in readList(), to spare these names the note of a loss; they become
  // WT_Other as unknown ones do.
  static const std::set<QByteArray> kNames = {
      "W2D",           "DWF",           "Comment",    "Embed",         "EmbedFile",
      "FontExtension", "PlotOptimized", "InkedArea",  "Projection",    "LinesOverwrite",
      "Guid",          "GuidList",      "UserData",   "ContrastColor", "MergeControl",
      "PenPattern",    "Delineate",     "GroupBegin", "GroupEnd",      "FileTime",
      "Preload"};
  return kNames.count(name);
}

WT_Contour_Set contourSet(W2dArguments a) {
  WT_Contour_Set set;
  std::vector<int32_t> counts;
  // The sizes come first, then the points of the contours in one run: 2 4 3 is followed by 4
  // points and then 3.
  for (int32_t n = a.integer(); n > 0 && !a.atEnd(); --n) counts.push_back(a.integer());
  for (int32_t n : counts) {
    // Added before its points are read, so a contour keeps its place even if the arguments have
    // run out. The check below asks for two, an x and a y.
    set.contours.emplace_back();
    for (; n > 0 && a.left() >= 2; --n) set.contours.back().push_back(a.point());
  }
  return set;
}

WT_Units units(W2dArguments a) {
  WT_Units u;
  u.name = a.string();
  if (a.atEnd()) return u;
  size_t row = 0;
  for (const W2dItem& r : a.item().list) {
    // At most four rows of four are kept. The index comes from row and column, so a short row
    // doesn't shift the next: row 1, column 2 is element 6.
    for (size_t i = 0; row < 4 && i < 4 && i < r.list.size(); ++i)
      u.transform[4 * row + i] = r.list[i].number();
    ++row;
  }
  return u;
}

WT_Logical_Box box(W2dArguments& a) {
  WT_Logical_Box b;
  b.add(a.point());
  b.add(a.point());
  return b;
}

}  // namespace

W2dParser::ObjectPtr W2dParser::readList() {
  using Make = ObjectPtr (*)(W2dParser&, W2dArguments&);
  // Built once, at the first call. The lambdas capture nothing, as they have to turn into plain
  // function pointers; the parser comes as an argument instead.
  static const std::map<QByteArray, Make> kObjects = {
      {"Author", information<WT_Author>},
      {"Creator", information<WT_Creator>},
      {"Keywords", information<WT_Keywords>},
      {"Subject", information<WT_Subject>},
      {"Title", information<WT_Title>},
      {"Comments", information<WT_Comments>},
      {"Description", information<WT_Description>},
      {"Copyright", information<WT_Copyright>},
      {"SourceFilename", information<WT_Source_Filename>},
      {"Created", time<WT_Creation_Time>},
      {"Modified", time<WT_Modification_Time>},
      {"SourceCreated", time<WT_Source_Creation_Time>},
      {"SourceModified", time<WT_Source_Modification_Time>},
      {"Layer",
       [](W2dParser& p, W2dArguments& a) {
         const int32_t number = a.integer();
         // Stored first, since layer() looks the name up. (Layer 3 'Walls') names it, and a later
         // (Layer 3) gets 'Walls' again.
         if (!a.atEnd()) p.layerNames_[number] = a.string();
         return p.layer(number);
       }},
      {"Node",
       [](W2dParser& p, W2dArguments& a) {
         const int32_t number = a.integer();
         if (!a.atEnd()) p.nodeNames_[number] = a.string();
         return p.node(number);
       }},
      {"Units", [](W2dParser&, W2dArguments& a) { return ObjectPtr(new WT_Units(units(a))); }},
      {"Viewport",
       [](W2dParser&, W2dArguments& a) {
         return make<WT_Viewport>([&](WT_Viewport& o) {
           // Both parts are found by name, so their order doesn't matter. The 1 steps over the
           // name at the front of each.
           if (const auto* c = a.named("Contour")) o.contour = contourSet(W2dArguments(*c, 1));
           if (const auto* u = a.named("Units")) o.units = units(W2dArguments(*u, 1));
           o.name = a.string();
         });
       }},
      {"Contour",
       [](W2dParser&, W2dArguments& a) { return ObjectPtr(new WT_Contour_Set(contourSet(a))); }},
      {"PlotInfo",
       [](W2dParser&, W2dArguments& a) {
         return make<WT_Plot_Info>([&](WT_Plot_Info& o) {
           o.show = a.string() == "show";
           o.rotation = a.integer();
           o.millimeters = a.string() == "mm";
           o.width = a.number();
           o.height = a.number();
         });
       }},
      {"View",
       [](W2dParser&, W2dArguments& a) {
         // Or by the name of one that the stream has told.
         return a.left() < 4 ? other("View") : make<WT_View>([&](WT_View& o) { o.box = box(a); });
       }},
      {"NamedView",
       [](W2dParser&, W2dArguments& a) {
         return make<WT_Named_View>([&](WT_Named_View& o) {
           o.box = box(a);
           o.name = a.string();
         });
       }},
      {"Background",
       [](W2dParser& p, W2dArguments& a) {
         return make<WT_Background>([&](WT_Background& o) {
           o.color = a.left() == 1 ? p.mapped(a.integer()) : a.color();
         });
       }},
      {"Color",
       [](W2dParser& p, W2dArguments& a) {
         // One argument is an index into the colour map, more are the colour itself. The map is
         // consulted now, so a later ColorMap doesn't change colours already handed out.
         if (a.left() != 1) return color(a.color());
         const int index = a.integer();
         return color(p.mapped(index), index);
       }},
      {"ColorMap",
       [](W2dParser& p, W2dArguments& a) {
         // A new map replaces the old one instead of adding to it. A colour takes four numbers; a
         // shorter rest is dropped.
         p.colorMap_.colors.clear();
         for (int32_t n = a.integer(); n > 0 && a.left() >= 4; --n)
           p.colorMap_.colors.push_back(a.color());
         return ObjectPtr(new WT_Color_Map(p.colorMap_));
       }},
      {"LineWeight", [](W2dParser&, W2dArguments& a) { return lineWeight(a.integer()); }},
      {"LinePattern",
       [](W2dParser&, W2dArguments& a) {
         const OdString name = a.string();
         int pattern = WT_Line_Pattern::kPredefined;
         // Searches downward from the last predefined pattern and stops at 1 without comparing, so
         // an unknown name ends as pattern 1. Were kPredefined 5, it would try 4, 3 and 2.
         while (--pattern > 1 && !odEqualNoCase(name, WT_Line_Pattern::predefined(pattern).name)) {
         }
         return linePattern(pattern);
       }},
      {"LineStyle",
       [](W2dParser& p, W2dArguments& a) {
         // Kept in the parser: without a scale of its own, a LineStyle repeats the one told
         // before.
         if (const auto* scale = a.named("LinePatternScale"))
           p.lineStyle_.patternScale = W2dArguments(*scale, 1).number();
         return ObjectPtr(new WT_Line_Style(p.lineStyle_));
       }},
      {"Visible",
       [](W2dParser&, W2dArguments& a) { return visibility(!odEqualNoCase(a.string(), "off")); }},
      {"Gouraud", shadedPoints<WT_Gouraud_Polytriangle>},
      {"GourLine", shadedPoints<WT_Gouraud_Polyline>},
      {"DashPattern",
       [](W2dParser&, W2dArguments& a) {
         return make<WT_Dash_Pattern>([&](WT_Dash_Pattern& o) {
           o.number = a.integer();
           for (int32_t n = a.integer(); n > 0 && !a.atEnd(); --n)
             o.dashes.push_back(int16_t(a.integer()));
         });
       }},
      {"FillPattern",
       [](W2dParser&, W2dArguments& a) {
         return make<WT_Fill_Pattern>(
             [&](WT_Fill_Pattern& o) { o.pattern = WT_Fill_Pattern::byName(a.string()); });
       }},
      {"Font", [](W2dParser& p, W2dArguments& a) { return p.font(a); }},
      {"URL", [](W2dParser& p, W2dArguments& a) { return p.links(a); }},
      {"BlockRef",
       [](W2dParser&, W2dArguments& a) {
         return make<WT_BlockRef>([&](WT_BlockRef& o) { o.format = a.string(); });
       }},
      {"Circle",
       [](W2dParser& p, W2dArguments& a) {
         const WT_Logical_Point center = a.point();
         const int32_t radius = a.integer();
         // Read ahead of the call because the order in which C++ evaluates arguments is
         // unspecified; no more than one read may stay inside it.
         const uint16_t start = a.angle();
         return p.ellipse(center, radius, radius, start, a.angle());
       }},
      {"Ellipse",
       [](W2dParser& p, W2dArguments& a) {
         const WT_Logical_Point center = a.point();
         const int32_t major = a.integer(), minor = a.integer();
         const uint16_t start = a.angle(), end = a.angle();
         return p.ellipse(center, major, minor, start, end, a.angle());
       }},
      {"Text",
       [](W2dParser&, W2dArguments& a) {
         return make<WT_Text>([&](WT_Text& o) {
           o.position = a.point();
           o.string = a.string();
           const auto* bounds = a.named("Bounds");
           // Without bounds quad stays empty, rather than holding four zero corners.
           if (!bounds) return;
           W2dArguments corners(*bounds, 1);
           o.quad.emplace();
           for (WT_Logical_Point& corner : *o.quad) corner = corners.point();
         });
       }},
  };

  // The list is read whole before its name is judged, so an object that is left out needs no
  // skipping.
  const W2dItem object = w2dList(in_);
  // Not nullptr, which would end the drawing here.
  if (object.list.empty()) return other({});
  const QByteArray& name = object.list[0].word;
  if (name == "EndOfDWF") return nullptr;
  const auto known = kObjects.find(name);
  W2dArguments arguments(object.list, 1);
  if (known != kObjects.end()) return known->second(*this, arguments);
  return isHarmless(name) ? other(OdString::fromLatin1(name)) : unknown(OdString::fromLatin1(name));
}

// Changes font_ just where an option is given and hands out a copy of the whole: after Height
// alone, the object still carries the name told earlier.
W2dParser::ObjectPtr W2dParser::font(const W2dArguments& options) {
  const auto value = [&](const char* option) {
    const auto* o = options.named(option);
    return o ? std::optional(W2dArguments(*o, 1)) : std::nullopt;
  };
  if (auto v = value("Name")) font_.name = v->string();
  if (auto v = value("Charset")) font_.charset = uint8_t(v->integer());
  if (auto v = value("Pitch")) font_.pitch = uint8_t(v->integer());
  if (auto v = value("Family")) font_.family = uint8_t(v->integer());
  if (auto v = value("Style")) {
    // Style states the full set, so the old flags go first: 'bold' after bold italic leaves bold
    // alone.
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

// Each as (number 'address' 'name'), or by the number of one that the stream has told.
W2dParser::ObjectPtr W2dParser::links(W2dArguments items) {
  auto o = std::make_unique<WT_URL>();
  while (!items.atEnd()) {
    const W2dItem& item = items.item();
    WT_URL::Item link;
    if (item.kind == W2dItem::kList) {
      W2dArguments parts(item.list);
      link.index = parts.integer();
      link.address = parts.string();
      link.friendlyName = parts.string();
      // A copy stays here for later mentions by number; the link itself is moved away below.
      links_[link.index] = link;
    } else if (item.kind == W2dItem::kWord && links_.count(item.integer())) {
      link = links_[item.integer()];
    } else {
      // Also reached by a word that matches no known number: its text is then the address.
      link.address = item.string();
    }
    o->items.push_back(std::move(link));
  }
  return o;
}
