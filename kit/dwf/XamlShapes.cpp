/*
 * Turns outlines into W2D objects in whole logical units. xamlStroke gives polylines and
 * elliptical arcs, xamlContours gives polygons, and xamlFill gives one filled ellipse or such
 * polygons. joinArcs, with byAxes, finds arcs that can be kept as ellipses; for other arcs, and
 * for polygons, addWayTo uses chords. Points are rounded by the same function throughout, so that
 * neighbouring pieces meet.
 */
#include "kit/dwf/XamlShapes.h"

#include <algorithm>
#include <cmath>

#include "kit/runtime/OdLimits.h"

namespace {

constexpr double kChordTolerance = 0.5;  // what whole coordinates are off by anyway

WT_Logical_Point nearest(const OdGePoint2d& p) { return w2dNearestPoint(p.x, p.y); }

// An arc by the axes of its ellipse. Angles count anticlockwise from the major axis.
struct Arc {
  WT_Logical_Point center;
  int32_t major = 0, minor = 0;
  double tilt = 0, start = 0, sweep = 0;

  bool continues(const Arc& before) const {
    // An ellipse turned by half is the same ellipse, so tilts are compared doubled: half a turn
    // apart becomes a full turn.
    return center == before.center && major == before.major && minor == before.minor &&
           w2dAngle(2 * (tilt - before.tilt)) == 0 && sweep * before.sweep > 0;
  }
};

// None where whole logical units can't hold it.
std::optional<Arc> byAxes(const XamlArc& a) {
  // The radius is longest where tan 2t = 2 u.v / (u.u - v.v). For u = (3, 0) and v = (0, 5),
  // atan2(0, -16) / 2 is a quarter turn, which makes v the major axis.
  const double toMajor = std::atan2(2 * a.u.dot(a.v), a.u.lengthSqrd() - a.v.lengthSqrd()) / 2;
  const OdGeVector2d major = a.at(toMajor) - a.center;
  const OdGeVector2d minor = a.at(toMajor + kPi / 2) - a.center;
  // The negated tests also refuse NaN, before the rounding to int32_t.
  for (double v : {a.center.x, a.center.y, major.length()})
    if (!(std::fabs(v) < INT32_MAX)) return {};
  if (!(minor.length() >= 1) || !(std::fabs(a.sweep) >= k2Pi / kW2dTurn)) return {};

  Arc arc;
  arc.center = nearest(a.center);
  arc.major = int32_t(std::lround(major.length()));
  arc.minor = int32_t(std::lround(minor.length()));
  // Where the minor axis lies clockwise of the major one, angles run the other way and change
  // sign.
  const double sense = major.perpVector().dot(minor) > 0 ? 1 : -1;
  arc.start = sense * (a.start - toMajor);
  arc.sweep = sense * a.sweep;
  // A circle has no major axis to tell, so its tilt stays 0 and moves into start; halves of one
  // circle then match in continues().
  if (arc.major == arc.minor)
    arc.start += major.angle();
  else
    arc.tilt = major.angle();
  return arc;
}

// Markup needs two arcs for a whole ellipse. Takes all that go on from one another, and leaves
// `next` behind them.
std::optional<Arc> joinArcs(const XamlFigure& figure, size_t& next) {
  // `next` must be at least 1, as the point before it is read; it stays unchanged where no arc is
  // found.
  const auto arcAt = [&](size_t i) {
    const auto found = figure.arcs.find(i);
    return found == figure.arcs.end() ? std::nullopt : byAxes(found->second);
  };
  std::optional<Arc> whole = arcAt(next);
  if (!whole) return {};
  const WT_Logical_Point from = nearest(figure.points[next - 1]);
  for (++next;; ++next) {
    const std::optional<Arc> more = arcAt(next);
    if (!more || !more->continues(*whole)) break;
    whole->sweep += more->sweep;
  }
  // Sums may miss a full turn slightly, while callers compare with k2Pi exactly. The sweep is
  // tested too, because a tiny arc can also round to its own starting point.
  if (std::fabs(whole->sweep) > kPi * 1.5 && nearest(figure.points[next - 1]) == from)
    whole->sweep = k2Pi;
  return whole;
}

template <class T>
std::unique_ptr<WT_Object> ellipse(const Arc& arc) {
  auto o = std::make_unique<T>();
  o->center = arc.center;
  o->major = arc.major;
  o->minor = arc.minor;
  o->tilt = w2dAngle(arc.tilt);
  if (std::fabs(arc.sweep) < k2Pi) {
    // start to end runs anticlockwise, so a negative sweep swaps them: 90 degrees with sweep -30
    // becomes 60 to 90.
    o->start = w2dAngle(arc.start + std::min(arc.sweep, 0.0));
    o->end = w2dAngle(arc.start + std::max(arc.sweep, 0.0));
  }
  return o;
}

// The way to a point of the figure, an arc by its chords.
void addWayTo(const XamlFigure& figure, size_t i, WT_Point_Set& points) {
  const auto found = figure.arcs.find(i);
  if (found != figure.arcs.end()) {
    const XamlArc& a = found->second;
    const double radius = std::max(a.u.length(), a.v.length());
    // A chord strays by about radius * angle^2 / 8. For radius 100 and a quarter turn, needed is
    // 7.85, so 8 chords stay within half a unit.
    const double needed = std::fabs(a.sweep) * std::sqrt(radius / (8 * kChordTolerance));
    const int chords = int(std::fmin(needed, OdLimits::kXamlArcChords)) + 1;
    for (int k = 1; k < chords; ++k)
      points.push_back(nearest(a.at(a.start + a.sweep * k / chords)));
  }
  points.push_back(nearest(figure.points[i]));
}

}  // namespace

std::vector<std::unique_ptr<WT_Object>> xamlStroke(const XamlFigure& figure) {
  std::vector<std::unique_ptr<WT_Object>> objects;
  const WT_Logical_Point first = nearest(figure.points[0]);
  WT_Polyline line;
  line.points = {first};
  const auto endLine = [&] {
    if (line.points.size() > 1) objects.push_back(std::make_unique<WT_Polyline>(line));
  };
  for (size_t i = 1; i < figure.points.size();) {
    if (const std::optional<Arc> arc = joinArcs(figure, i)) {
      endLine();
      objects.push_back(ellipse<WT_Outline_Ellipse>(*arc));
      // The next line starts at the arc's end; if nothing follows, endLine drops the single point.
      line.points = {nearest(figure.points[i - 1])};
    } else {
      addWayTo(figure, i++, line.points);
    }
  }
  if (figure.closed && line.points.back() != first) line.points.push_back(first);
  endLine();
  return objects;
}

WT_Contour_Set xamlContours(const XamlOutline& outline) {
  WT_Contour_Set set;
  for (const XamlFigure& figure : outline.figures) {
    WT_Point_Set points;
    for (size_t i = 0; i < figure.points.size(); ++i) addWayTo(figure, i, points);
    // Fewer than three points enclose no area.
    if (points.size() > 2) set.contours.push_back(std::move(points));
  }
  return set;
}

std::unique_ptr<WT_Object> xamlFill(const XamlOutline& outline) {
  if (outline.figures.size() == 1) {
    size_t next = 1;
    const std::optional<Arc> arc = joinArcs(outline.figures[0], next);
    // The ellipse must be the entire figure, with no segment left after it.
    if (arc && arc->sweep == k2Pi && next == outline.figures[0].points.size())
      return ellipse<WT_Filled_Ellipse>(*arc);
  }
  auto area = std::make_unique<WT_Contour_Set>(xamlContours(outline));
  if (area->contours.empty()) return nullptr;
  return area;
}
