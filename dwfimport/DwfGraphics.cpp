/*
 * Turns the drawn objects of a stream into lines, polylines, hatches, circles, ellipses and points
 * of the drawing. Points and lengths go through the page mapper, and setProperties appends each
 * entity with the rendition the file holds at that moment, so objects must be drawn in stream
 * order. White rectangles are also noted as they are filled, and isOnWhite tests later objects
 * against them.
 */
#include "dwfimport/DwfGraphics.h"

#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/geometry/OdGeCurve2d.h"

namespace TD_DWF_IMPORT {

namespace {

// Compares with the last point kept, so only neighbours count as repeated: A A B A becomes A B A,
// and a closing point equal to the first stays.
void removeRepeatedPoints(OdGePoint2dArray& points) {
  OdGePoint2dArray kept;
  for (const OdGePoint2d& p : points)
    if (kept.isEmpty() || !kept.last().isEqualTo(p)) kept.append(p);
  points = kept;
}

OdCmColor toColor(const WT_RGBA32& c) { return OdCmColor::rgb(c.r, c.g, c.b); }

}  // namespace

void DwfGraphics::addPointSet(const WT_Point_Set& points) {
  if (points.empty()) return;
  // A single point is both front and back here and becomes a line of no length.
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

OdGePoint2dArray DwfGraphics::outline(const WT_Point_Set& points) const {
  OdGePoint2dArray mapped;
  for (const WT_Logical_Point& p : points) mapped.append(page().toDrawingPoint2d(p));
  // Done after mapping, since points that differ in the stream can coincide within the tolerance
  // of the drawing.
  removeRepeatedPoints(mapped);
  return mapped;
}

// The hatch is already in the drawing when it is returned, so callers that may have nothing to
// fill check that first, or an empty hatch would stay behind.
OdSmartPtr<OdDbHatch> DwfGraphics::fillHatch() {
  struct Pattern {
    const char* name;
    double angle;
  };
  static constexpr Pattern kPatterns[] = {{"SOLID", 0},        {"SOLID", 0},  {"SQUARE", 0},
                                          {"NET", 0},          {"ANSI37", 0}, {"LINE", 0},
                                          {"ANSI31", kPi / 2}, {"ANSI31", 0}, {"DOTS", 0},
                                          {"LINE", kPi / 2},   {"SOLID", 0}};
  const int pattern = file_.rendition().fillPattern.pattern;
  // Numbers outside of the table count as 0. So 9 gives LINE turned by a quarter, while -1 and 11
  // give SOLID.
  const Pattern& p = kPatterns[pattern >= 0 && pattern < int(std::size(kPatterns)) ? pattern : 0];
  const OdSmartPtr<OdDbHatch> hatch = odNew<OdDbHatch>();
  setProperties(*hatch);
  hatch->setPattern(OdDbHatch::kPreDefined, p.name);
  hatch->setPatternAngle(p.angle);
  return hatch;
}

void DwfGraphics::addLoop(OdDbHatch& hatch, const OdGePoint2dArray& points) {
  OdDbHatch::Loop loop;
  loop.type = OdDbHatch::kExternal | OdDbHatch::kPolyline;
  for (const OdGePoint2d& p : points) loop.vertices.push_back({p, 0});
  hatch.appendLoop(std::move(loop));
}

void DwfGraphics::fill(const WT_Point_Set& points) {
  constexpr size_t kMostNoted = 1000;  // each is compared with all that follows
  const OdGePoint2dArray loop = outline(points);
  // Fewer than three different points in a row enclose nothing.
  if (loop.size() < 3) return;
  addLoop(*fillHatch(), loop);
  const WT_RGBA32& color = file_.rendition().color.rgba;
  // The smallest channel is 255 only if all three are. Only for a rectangle can the bounds stand
  // for the filled area. Fills beyond the limit are still drawn, but objects on them don't count
  // as on white.
  if (std::min({color.r, color.g, color.b}) == UINT8_MAX && w2dIsRectangle(points) &&
      whiteFills_.size() < kMostNoted)
    whiteFills_.push_back(w2dBoundsOf(points));
}

bool DwfGraphics::isOnWhite(const WT_Drawable& o) const {
  // One fill has to hold the whole box; an object that lies across two adjoining fills is not on
  // white. Both boxes are in stream units.
  return std::any_of(whiteFills_.begin(), whiteFills_.end(),
                     [box = o.bounds()](const auto& fill) { return fill.contains(box); });
}

void DwfGraphics::draw(const WT_Polygon& o) {
  if (o.points.size() < 3 || !file_.rendition().fill.on) return addPointSet(o.points);
  fill(o.points);
}

// The outline of a strip leads along its even points and back along the odd ones.
void DwfGraphics::draw(const WT_Polytriangle& o) {
  WT_Point_Set around;
  for (size_t i = 0; i < o.points.size(); i += 2) around.push_back(o.points[i]);
  // Five points give the order 0, 2, 4, 3, 1. The index is unsigned, so it is tested before it is
  // decremented and the loop ends after 0.
  for (size_t i = o.points.size() / 2; i-- > 0;) around.push_back(o.points[2 * i + 1]);
  fill(around);
}

void DwfGraphics::draw(const WT_Contour_Set& o) {
  // One hatch takes all contours, so that a contour inside another can cut a hole; a hatch for
  // each would cover it.
  const OdSmartPtr<OdDbHatch> hatch = fillHatch();
  for (const WT_Point_Set& contour : o.contours) {
    const OdGePoint2dArray points = outline(contour);
    if (points.size() > 2) addLoop(*hatch, points);
  }
}

void DwfGraphics::draw(const WT_Polymarker& o) {
  for (const WT_Logical_Point& p : o.points) {
    const OdSmartPtr<OdDbPoint> point = odNew<OdDbPoint>();
    point->setPosition(page().toDrawingPoint(p));
    setProperties(*point);
  }
}

void DwfGraphics::draw(const WT_Outline_Ellipse& o) {
  if (o.major == 0) return addPointSet({o.center, o.center});
  // Without a second axis the ellipse is a line through its centre along the tilt: major 100 and
  // tilt 0 lead from 100 left of the centre to 100 right of it.
  if (o.minor == 0) {
    const int32_t dx = int32_t(std::cos(w2dRadians(o.tilt)) * o.major),
                  dy = int32_t(std::sin(w2dRadians(o.tilt)) * o.major);
    const auto at = [&](int64_t sign) {
      return WT_Logical_Point{int32_t(o.center.x + sign * dx), int32_t(o.center.y + sign * dy)};
    };
    return addPointSet({at(-1), at(1)});
  }
  const OdGePoint3d center = page().toDrawingPoint(o.center);
  double major = page().toDrawingLength(o.major), minor = page().toDrawingLength(o.minor);
  double turn = page().toDrawingAngle(o.tilt), start = 0, end = k2Pi;
  // Equal angles mean the whole ellipse, which keeps 0 to a full turn. Other angles count from the
  // ellipse's own axis, so they are only converted to radians and the turn of the page goes into
  // the tilt alone.
  const bool isClosed = o.start == o.end;
  if (!isClosed) {
    start = w2dRadians(o.start);
    end = w2dRadians(o.end);
  }
  if (o.major == o.minor) {
    const OdSmartPtr<OdDbCircle> circle =
        isClosed ? odNew<OdDbCircle>() : OdSmartPtr<OdDbCircle>(odNew<OdDbArc>());
    circle->setCenter(center);
    circle->setRadius(major);
    if (!isClosed) {
      // The cast holds because the same condition chose an arc above. An arc has no axis of its
      // own, so the tilt is added to both ends: with a turn of 30 degrees, 0 to 90 becomes 30 to
      // 120.
      auto& arc = static_cast<OdDbArc&>(*circle);
      arc.setStartAngle(start + turn);
      arc.setEndAngle(end + turn);
    }
    setProperties(*circle);
    return;
  }
  // The ratio of an ellipse may not exceed 1, so the longer axis has to be the major one. Axes 2
  // and 5 with an arc from 90 to 180 degrees become 5 and 2, turned by 90 more, with an arc from 0
  // to 90: the same points.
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

void DwfGraphics::draw(const WT_Filled_Ellipse& o) {
  double t = page().toDrawingAngle(o.tilt);
  double major = std::fabs(page().toDrawingLength(o.major));
  double minor = std::fabs(page().toDrawingLength(o.minor));
  if (major == 0 || minor == 0) return;
  if (minor > major) {
    std::swap(major, minor);
    t += kPi / 2;
  }
  const OdSmartPtr<OdDbHatch> hatch = fillHatch();
  OdDbHatch::Loop loop;
  OdDbHatch::Edge edge;
  edge.type = OdDbHatch::Edge::kEllipArc;
  edge.start = page().toDrawingPoint2d(o.center);
  // For an elliptic edge, start is the centre, end is the major axis as a vector from it, and
  // radius is the ratio of the axes: 5 and 2 give 0.4.
  edge.end = {std::cos(t) * major, std::sin(t) * major};
  edge.radius = minor / major;
  edge.endAngle = k2Pi;
  loop.edges.push_back(edge);
  hatch->appendLoop(std::move(loop));
}

void DwfGraphics::draw(const WT_Gouraud_Polyline& o) {
  if (o.points.empty()) return;
  const OdSmartPtr<OdDb2dPolyline> line = odNew<OdDb2dPolyline>();
  setProperties(*line);
  // Needs a colour for each point. The vertices are entities of their own here, so each can carry
  // its colour.
  for (size_t i = 0; i < o.points.size(); ++i) {
    const OdSmartPtr<OdDb2dVertex> vertex = odNew<OdDb2dVertex>();
    vertex->setPosition(page().toDrawingPoint(o.points[i]));
    line->appendVertex(vertex);
    vertex->setColor(toColor(o.colors[i]));
  }
}

void DwfGraphics::draw(const WT_Gouraud_Polytriangle& o) {
  if (!importer_.options().processGradients) return;
  // A strip of n points has n - 2 triangles. Adding 2 to i, instead of taking it from the unsigned
  // size, keeps strips of less than two points from wrapping round.
  for (size_t i = 0; i + 2 < o.points.size(); ++i) shadeTriangle(o, i);
}

void DwfGraphics::shadeTriangle(const WT_Gouraud_Polytriangle& o, size_t first) {
  struct Corner {
    OdGePoint2d at;
    WT_RGBA32 color;
    uint32_t rgb() const { return color.value() & 0xFFFFFF; }
  };
  Corner c[3];
  for (size_t i = 0; i < 3; ++i)
    c[i] = {page().toDrawingPoint2d(o.points[first + i]), o.colors[first + i]};
  // Puts equal colours side by side, so the first and last being equal means that all three are.
  // Alpha plays no part.
  std::stable_sort(c, c + 3, [](const Corner& a, const Corner& b) { return a.rgb() < b.rgb(); });

  const OdSmartPtr<OdDbHatch> hatch = odNew<OdDbHatch>();
  OdDbHatch::Loop loop;
  loop.type = OdDbHatch::kPolyline;
  for (const Corner& corner : c) loop.vertices.push_back({corner.at, 0});
  hatch->appendLoop(std::move(loop));
  setProperties(*hatch);
  if (c[0].rgb() == c[2].rgb()) {
    hatch->setPattern(OdDbHatch::kPreDefined, "SOLID");
    // Replaces the colour that setProperties took from the rendition.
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
    // The last two corners differ in at least one channel, so one is found; skipping equal ones
    // avoids dividing by 0.
    for (int shift : {16, 8, 0}) {
      const auto channel = [&](int i) { return int(c[i].rgb() >> shift & 255); };
      if (channel(2) == channel(1)) continue;
      // Going k times v from the last corner changes the channel as much as going u, so u - k * v
      // runs along one colour, and the angle is square to it. Channels 0, 100 and 200 give k = 2:
      // the line through the middle corner then meets the opposite side halfway.
      const double k = double(channel(2) - channel(0)) / (channel(2) - channel(1));
      const OdGeVector2d u = c[2].at - c[0].at, v = c[2].at - c[1].at;
      angle = std::atan2(u.x - k * v.x, k * v.y - u.y);
      break;
    }
  }
  const OdGeVector2d along(std::cos(angle), std::sin(angle));
  OdCmColor from = toColor(c[2].color), to = toColor(c[0].color);
  // The first colour belongs to the corner that lies lowest along the gradient. The middle corner
  // counts only through the angle.
  if (c[0].at.asVector().dot(along) < c[2].at.asVector().dot(along)) std::swap(from, to);
  hatch->gradient.on = true;
  hatch->gradient.name = "LINEAR";
  hatch->gradient.angle = angle;
  hatch->gradient.colors = {{0, from}, {1, to}};
}

}  // namespace TD_DWF_IMPORT
