// What becomes of each kind of object of a W2D stream.
#include <QStringList>

#include "dwfimport/DwfImporter.h"
#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/geometry/OdGeCurve2d.h"
#include "kit/graphics/OdFont.h"

namespace TD_DWF_IMPORT {

namespace {

double radians(uint16_t angle) { return angle * k2Pi / 65536; }

void removeRepeatedPoints(OdGePoint2dArray& points) {
  OdGePoint2dArray kept;
  for (const OdGePoint2d& p : points)
    if (kept.isEmpty() || !kept.last().isEqualTo(p)) kept.append(p);
  points = kept;
}

OdCmColor toColor(const WT_RGBA32& c) { return OdCmColor::rgb(c.r, c.g, c.b); }

// Draws the objects of one stream.
class Drawing {
 public:
  Drawing(DwfImporter& importer, WT_File& file) : importer_(importer), file_(file) {}

  void draw(const WT_Polyline& o) { addPointSet(o.points); }
  void draw(const WT_Polygon& o);
  void draw(const WT_Polytriangle& o);
  void draw(const WT_Contour_Set& o);
  void draw(const WT_Polymarker& o);
  void draw(const WT_Outline_Ellipse& o);
  void draw(const WT_Filled_Ellipse& o);
  void draw(const WT_Gouraud_Polyline& o);
  void draw(const WT_Gouraud_Polytriangle& o);
  void draw(const WT_Text& o);
  void draw(const WT_Image& o) { importer_.imageTable.importImage(o, file_.rendition()); }
  void draw(const WT_PNG_Group4_Image& o) {
    importer_.imageTable.importImage(o, file_.rendition());
  }

 private:
  const DwfPageMapper& page() const { return importer_.pageMapper; }
  void setProperties(OdDbEntity& entity) {
    const WT_Rendition& r = file_.rendition();
    importer_.entityWriter.setEntityProperties(entity, r, importer_.linetypeTable.linetypeFor(r));
  }
  void addPointSet(const WT_Point_Set& points);
  OdGePoint2dArray outline(const WT_Point_Set& points) const;
  OdSmartPtr<OdDbHatch> fillHatch();
  static void addLoop(OdDbHatch& hatch, const OdGePoint2dArray& points);

  DwfImporter& importer_;
  WT_File& file_;
};

void Drawing::addPointSet(const WT_Point_Set& points) {
  if (points.empty()) return;
  if (points.size() < 3) {
    const OdSmartPtr<OdDbLine> line = odNew<OdDbLine>();
    line->setStartPoint(page().toDrawingPoint(points.front()));
    line->setEndPoint(page().toDrawingPoint(points.back()));
    setProperties(*line);
    return;
  }
  const OdSmartPtr<OdDbPolyline> line = odNew<OdDbPolyline>();
  for (const WT_Logical_Point& p : points)
    line->addVertexAt(line->numVerts(), page().toDrawingPoint2d(p));
  setProperties(*line);
}

OdGePoint2dArray Drawing::outline(const WT_Point_Set& points) const {
  OdGePoint2dArray mapped;
  for (const WT_Logical_Point& p : points) mapped.append(page().toDrawingPoint2d(p));
  removeRepeatedPoints(mapped);
  return mapped;
}

OdSmartPtr<OdDbHatch> Drawing::fillHatch() {
  struct Pattern {
    const char* name;
    double angle;
  };
  static constexpr Pattern kPatterns[] = {{"SOLID", 0},        {"SOLID", 0},  {"SQUARE", 0},
                                          {"NET", 0},          {"ANSI37", 0}, {"LINE", 0},
                                          {"ANSI31", kPi / 2}, {"ANSI31", 0}, {"DOTS", 0},
                                          {"LINE", kPi / 2},   {"SOLID", 0}};
  const int pattern = file_.rendition().fillPattern.pattern;
  const Pattern& p = kPatterns[pattern >= 0 && pattern < int(std::size(kPatterns)) ? pattern : 0];
  const OdSmartPtr<OdDbHatch> hatch = odNew<OdDbHatch>();
  setProperties(*hatch);
  hatch->setPattern(OdDbHatch::kPreDefined, p.name);
  hatch->setPatternAngle(p.angle);
  return hatch;
}

void Drawing::addLoop(OdDbHatch& hatch, const OdGePoint2dArray& points) {
  OdDbHatch::Loop loop;
  loop.type = OdDbHatch::kExternal | OdDbHatch::kPolyline;
  for (const OdGePoint2d& p : points) loop.vertices.push_back({p, 0});
  hatch.appendLoop(std::move(loop));
}

void Drawing::draw(const WT_Polygon& o) {
  if (o.points.size() < 3 || !file_.rendition().fill.on) return addPointSet(o.points);
  const OdGePoint2dArray points = outline(o.points);
  if (points.size() > 2) addLoop(*fillHatch(), points);
}

// The outline of a strip leads along its even points and back along the odd ones.
void Drawing::draw(const WT_Polytriangle& o) {
  WT_Point_Set around;
  for (size_t i = 0; i < o.points.size(); i += 2) around.push_back(o.points[i]);
  for (size_t i = o.points.size() / 2; i-- > 0;) around.push_back(o.points[2 * i + 1]);
  const OdGePoint2dArray points = outline(around);
  if (points.size() > 2) addLoop(*fillHatch(), points);
}

void Drawing::draw(const WT_Contour_Set& o) {
  const OdSmartPtr<OdDbHatch> hatch = fillHatch();
  for (const WT_Point_Set& contour : o.contours) {
    const OdGePoint2dArray points = outline(contour);
    if (points.size() > 2) addLoop(*hatch, points);
  }
}

void Drawing::draw(const WT_Polymarker& o) {
  for (const WT_Logical_Point& p : o.points) {
    const OdSmartPtr<OdDbPoint> point = odNew<OdDbPoint>();
    point->setPosition(page().toDrawingPoint(p));
    setProperties(*point);
  }
}

void Drawing::draw(const WT_Outline_Ellipse& o) {
  if (o.major == 0) return addPointSet({o.center, o.center});
  if (o.minor == 0) {
    const int32_t dx = int32_t(std::cos(radians(o.tilt)) * o.major),
                  dy = int32_t(std::sin(radians(o.tilt)) * o.major);
    const auto at = [&](int64_t sign) {
      return WT_Logical_Point{int32_t(o.center.x + sign * dx), int32_t(o.center.y + sign * dy)};
    };
    return addPointSet({at(-1), at(1)});
  }
  const OdGePoint3d center = page().toDrawingPoint(o.center);
  double major = page().toDrawingLength(o.major), minor = page().toDrawingLength(o.minor);
  double turn = radians(o.tilt), start = 0, end = k2Pi;
  const bool isClosed = o.start == o.end;
  if (!isClosed) {
    start = radians(o.start);
    end = radians(o.end);
  }
  if (o.major == o.minor) {
    const OdSmartPtr<OdDbCircle> circle =
        isClosed ? odNew<OdDbCircle>() : OdSmartPtr<OdDbCircle>(odNew<OdDbArc>());
    circle->setCenter(center);
    circle->setRadius(major);
    if (!isClosed) {
      auto& arc = static_cast<OdDbArc&>(*circle);
      arc.setStartAngle(start + turn);
      arc.setEndAngle(end + turn);
    }
    setProperties(*circle);
    return;
  }
  if (std::fabs(minor) > std::fabs(major)) {
    std::swap(major, minor);
    turn += kPi / 2;
    if (!isClosed) {
      start -= kPi / 2;
      end -= kPi / 2;
    }
  }
  const OdSmartPtr<OdDbEllipse> ellipse = odNew<OdDbEllipse>();
  ellipse->set(center, OdGeVector3d::kZAxis,
               OdGeVector3d(std::cos(turn), std::sin(turn), 0) * major, std::fabs(minor / major),
               start, end);
  setProperties(*ellipse);
}

void Drawing::draw(const WT_Filled_Ellipse& o) {
  const double t = radians(o.tilt);
  const double major = page().toDrawingLength(o.major), minor = page().toDrawingLength(o.minor);
  if (major == 0 || minor == 0) return;
  const OdSmartPtr<OdDbHatch> hatch = fillHatch();
  OdDbHatch::Loop loop;
  OdDbHatch::Edge edge;
  edge.type = OdDbHatch::Edge::kEllipArc;
  edge.start = page().toDrawingPoint2d(o.center);
  edge.end = {std::cos(t) * major, std::sin(t) * major};
  edge.radius = minor / major;
  edge.endAngle = k2Pi;
  loop.edges.push_back(edge);
  hatch->appendLoop(std::move(loop));
}

void Drawing::draw(const WT_Gouraud_Polyline& o) {
  if (importer_.options().processGradients || o.points.empty()) return;
  const OdSmartPtr<OdDb2dPolyline> line = odNew<OdDb2dPolyline>();
  setProperties(*line);
  for (size_t i = 0; i < o.points.size(); ++i) {
    const OdSmartPtr<OdDb2dVertex> vertex = odNew<OdDb2dVertex>();
    vertex->setPosition(page().toDrawingPoint(o.points[i]));
    line->appendVertex(vertex);
    vertex->setColor(toColor(o.colors[i]));
  }
}

void Drawing::draw(const WT_Gouraud_Polytriangle& o) {
  if (!importer_.options().processGradients || o.points.size() != 3) return;
  struct Corner {
    OdGePoint2d at;
    WT_RGBA32 color;
    uint32_t rgb() const { return color.value() & 0xFFFFFF; }
  };
  Corner c[3];
  for (int i = 0; i < 3; ++i)
    c[i] = {page().toDrawingPoint2d(o.points[size_t(i)]), o.colors[size_t(i)]};
  std::stable_sort(c, c + 3, [](const Corner& a, const Corner& b) { return a.rgb() < b.rgb(); });

  const OdSmartPtr<OdDbHatch> hatch = odNew<OdDbHatch>();
  OdDbHatch::Loop loop;
  loop.type = OdDbHatch::kPolyline;
  for (const Corner& corner : c) loop.vertices.push_back({corner.at, 0});
  hatch->appendLoop(std::move(loop));
  setProperties(*hatch);
  if (c[0].rgb() == c[2].rgb()) {
    hatch->setPattern(OdDbHatch::kPreDefined, "SOLID");
    hatch->setColor(toColor(c[0].color));
    return;
  }
  // Across the lines of one colour: one of them leads from the middle corner to the opposite side.
  double angle = 0;
  if (c[0].rgb() == c[1].rgb()) {
    angle = (c[1].at - c[0].at).angle() + kPi / 2;
  } else if (c[2].rgb() == c[1].rgb()) {
    angle = (c[2].at - c[1].at).angle() + kPi / 2;
  } else {
    for (int shift : {16, 8, 0}) {
      const auto channel = [&](int i) { return int(c[i].rgb() >> shift & 255); };
      if (channel(2) == channel(1)) continue;
      const double k = double(channel(2) - channel(0)) / (channel(2) - channel(1));
      const OdGeVector2d u = c[2].at - c[0].at, v = c[2].at - c[1].at;
      angle = std::atan2(u.x - k * v.x, k * v.y - u.y);
      break;
    }
  }
  const OdGeVector2d along(std::cos(angle), std::sin(angle));
  OdCmColor first = toColor(c[2].color), second = toColor(c[0].color);
  if (c[0].at.asVector().dot(along) < c[2].at.asVector().dot(along)) std::swap(first, second);
  hatch->gradient.on = true;
  hatch->gradient.name = "LINEAR";
  hatch->gradient.angle = angle;
  hatch->gradient.colors = {{0, first}, {1, second}};
}

// --- text

// Codes of formatted text; each goes before those that are there.
void textOverlineUnderline(OdString& text, const WT_Font& font) {
  if (font.underlined || font.flags & WT_Font::Underscore) text.prepend("\\L");
  if (font.flags & WT_Font::Overscore) text.prepend("\\O");
}
void textTracking(OdString& text, const WT_Font& font) {
  if (font.spacing == 1024) return;
  text.prepend(odFormat("\\T%.3g;", std::clamp(font.spacing / 1024.0, 0.75, 4.0)));
}
void textOblique(OdString& text, const WT_Font& font) {
  if (font.oblique) text.prepend(odFormat("\\Q%d;", font.oblique * 360 / 65536));
}
void textWidth(OdString& text, const WT_Font& font) {
  if (font.widthScale != 1024) text.prepend(odFormat("\\W%.3g;", font.widthScale / 1024.0));
}

void Drawing::draw(const WT_Text& o) {
  const WT_Font& font = file_.rendition().font;
  const auto usable = [](double height) { return std::isfinite(height) && height > kGeTol; };
  const OdSmartPtr<OdDbMText> text = odNew<OdDbMText>();
  text->setAttachment(OdDbMText::kBottomLeft);
  double height = std::fabs(importer_.fontTable.textHeight(font.height));
  if (usable(height)) text->setTextHeight(height);
  text->setTextStyle(importer_.database().header().TEXTSTYLE);
  OdString contents = o.string;
  textOverlineUnderline(contents, font);
  textTracking(contents, font);

  double rotation = 0;
  const bool isFitted = font.flags & WT_Font::In_Bounds && o.quad && (*o.quad)[0] != (*o.quad)[1] &&
                        (*o.quad)[0] != (*o.quad)[3];
  if (isFitted) {
    const auto corner = [&](size_t i) { return OdGePoint2d((*o.quad)[i].x, (*o.quad)[i].y); };
    const OdGeVector2d base = corner(1) - corner(0), side = corner(3) - corner(0);
    const double between = side.angle() - base.angle();
    rotation = base.angle();
    double oblique = std::remainder(kPi / 2 - between, k2Pi);
    if (std::fabs(oblique) > kPi / 2) {  // the text stands on its head
      rotation += kPi;
      oblique += oblique > 0 ? -kPi : kPi;
    }
    const double fitted =
        std::fabs(importer_.fontTable.textHeight(std::sin(between) * side.length()));
    if (usable(fitted)) text->setTextHeight(height = fitted);
    contents.prepend(odFormat("\\Q%g;", oblique * 180 / kPi));
    const double own = OdFont::textExtents(o.string, text->textHeight()).max.x;
    if (own > kGeTol)
      contents.prepend(odFormat("\\W%g;", page().toDrawingLength(base.length()) / own));
  } else {
    if (!(font.flags & WT_Font::In_Bounds)) rotation = radians(font.rotation);
    textOblique(contents, font);
    textWidth(contents, font);
  }
  text->setContents(contents);
  text->setRotation(rotation);
  // Streams place the base line, drawings the lowest point.
  const double lowest = OdFont::textExtents(o.string, text->textHeight()).min.y;
  text->setLocation(page().toDrawingPoint(o.position) +
                    OdGeVector3d(-std::sin(rotation), std::cos(rotation), 0) * lowest);
  setProperties(*text);
}

}  // namespace

void DwfImporter::processW2dStream(WT_File& file, bool measuringPass, const OdString& name) {
  Drawing drawing(*this, file);
  // One object that can't be converted costs that object.
  const auto guarded = [&](const char* kind, auto action) {
    try {
      action();
    } catch (const OdError& e) {
      if (!measuringPass)
        addMessage(odFormat("%ls: %s: ", qUtf16Printable(name), kind) + e.description());
    }
  };
  const auto onDrawable = [&](auto type) {
    using T = decltype(type);
    file.on<T>([&, measuringPass](const T& o) {
      readSomething_ = true;
      if (measuringPass)
        pageMapper.updateExtents(o, file.rendition());
      else
        guarded(w2dName(T::kId), [&] { drawing.draw(o); });
    });
  };
  onDrawable(WT_Polyline());
  onDrawable(WT_Polygon());
  onDrawable(WT_Polymarker());
  onDrawable(WT_Polytriangle());
  onDrawable(WT_Contour_Set());
  onDrawable(WT_Outline_Ellipse());
  onDrawable(WT_Filled_Ellipse());
  onDrawable(WT_Gouraud_Polyline());
  onDrawable(WT_Gouraud_Polytriangle());
  onDrawable(WT_Text());
  onDrawable(WT_Image());
  onDrawable(WT_PNG_Group4_Image());

  file.on<WT_Units>([&](const WT_Units& o) {
    pageMapper.setUnits(o);
    if (measuringPass) return;
    static const QStringList kNames = {"",
                                       "Inches",
                                       "Feet",
                                       "Miles",
                                       "Millimeters",
                                       "Centimeters",
                                       "Meters",
                                       "Kilometers",
                                       "Microinches",
                                       "Mils",
                                       "Yards",
                                       "Angstroms",
                                       "Nanometers",
                                       "Microns",
                                       "Decimeters",
                                       "Decameters",
                                       "Hectometers",
                                       "Gigameters",
                                       "Astronomical Units",
                                       "Light Years",
                                       "Parsecs"};
    database().set(&OdDbHeader::INSUNITS, std::max(0, kNames.indexOf(o.name)));
  });
  if (measuringPass) {
    file.on<WT_Plot_Info>([&](const WT_Plot_Info& o) {
      pageMapper.setPaper(o.width, o.height,
                          o.millimeters ? DwfPageMapper::kMillimeters : DwfPageMapper::kInches);
    });
    file.on<WT_Viewport>([&](const WT_Viewport& o) {
      file.applyDefault(o);
      if (!o.contour) return;
      pageMapper.updateExtents(*o.contour, file.rendition());
      pageMapper.setClipBox(o.contour->bounds());
    });
  } else {
    entityWriter.startStream();
    file.on<WT_Layer>([&](const WT_Layer& o) {
      file.applyDefault(o);
      entityWriter.setCurrentLayer(o);
    });
    file.on<WT_Object_Node>([&](const WT_Object_Node& o) {
      file.applyDefault(o);
      entityWriter.setCurrentNode(o.number, o.name);
    });
    file.on<WT_Font>([&](const WT_Font& o) {
      file.applyDefault(o);
      fontTable.setCurrentFont(o);
    });
    describeSheet(file);
  }

  while (file.processNext()) {
  }
  pageMapper.setClipBox({});
  if (measuringPass) return;
  for (const OdString& loss : file.losses()) addMessage(name + ": " + loss);
  if (!file.error().isEmpty()) {
    addMessage(name + ": " + file.error());
    lostSomething_ = true;
  }
}

}  // namespace TD_DWF_IMPORT
