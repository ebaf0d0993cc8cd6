/*
 * Turns a hatch's stored boundary and pattern into geometry and back, and passes both through one
 * set of field routines. fields() runs the same code for reading and writing, so the order of its
 * calls is the order in the file; loops come before the pattern, whose fields depend on them.
 * lines_ holds pattern lines with angle, scale and origin already applied: setPattern() applies
 * these and patternLines() takes them off again, so a change to one of them goes through both.
 */
#include "kit/database/OdDbHatch.h"

#include <algorithm>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbOwnPlane.h"
#include "kit/database/OdDbSpline.h"
#include "kit/database/OdDbWeightedPoints.h"

ODRX_DEFINE(OdDbHatch)

// --- loops

OdGeCurve2dPtr OdDbHatch::Edge::curve() const {
  const double endAngle = odWithinOneTurn(startAngle, this->endAngle);
  switch (type) {
    case kLine:
      return std::make_shared<OdGeLineSeg2d>(start, end);
    case kCircArc:
      return std::make_shared<OdGeCircArc2d>(start, radius, startAngle, endAngle,
                                             !counterClockwise);
    case kEllipArc: {
      // Here end is a vector from the centre, not a point. Its length is the major radius, and
      // radius is only a ratio: end (4, 0) with radius 0.5 gives radii 4 and 2. A zero vector has
      // no direction, so it is refused before the division.
      const OdGeVector2d major = end.asVector();
      const double length = major.length();
      if (length == 0) throw OdError(eGeneralModelingFailure);
      const OdGeVector2d axis = major / length;
      return std::make_shared<OdGeEllipArc2d>(
          start, axis, counterClockwise ? axis.perpVector() : -axis.perpVector(), length,
          length * radius, startAngle, endAngle);
    }
    case kSpline:
      return std::make_shared<OdGeNurbCurve2d>(degree, knots, points, weights, periodic);
  }
  throw OdError(eGeneralModelingFailure);
}

OdDbHatch::Edge OdDbHatch::Edge::of(const OdGeCurve2d& curve) {
  Edge e;
  switch (curve.type()) {
    case OdGe::kLineSeg2d:
      e.start = curve.startPoint();
      e.end = curve.endPoint();
      return e;
    case OdGe::kCircArc2d: {
      const auto& arc = static_cast<const OdGeCircArc2d&>(curve);
      e.type = kCircArc;
      e.start = arc.center();
      e.radius = arc.radius();
      e.counterClockwise = !arc.isClockWise();
      // An edge has no reference vector, so its angle is added to both ends. Clockwise angles grow
      // the other way, hence the sign: a reference at 90° and a start of 0 give 90°
      // counterclockwise, but -90° clockwise.
      const double turn = arc.isClockWise() ? -arc.refVec().angle() : arc.refVec().angle();
      e.startAngle = arc.startAng() + turn;
      e.endAngle = arc.endAng() + turn;
      return e;
    }
    case OdGe::kEllipArc2d: {
      const auto& arc = static_cast<const OdGeEllipArc2d&>(curve);
      e.type = kEllipArc;
      e.start = arc.center();
      e.end = OdGePoint2d() + arc.majorAxis() * arc.majorRadius();
      e.radius = arc.minorRadius() / arc.majorRadius();
      e.counterClockwise = !arc.isClockWise();
      e.startAngle = arc.startAng();
      e.endAngle = arc.endAng();
      return e;
    }
    case OdGe::kNurbCurve2d: {
      const auto& spline = static_cast<const OdGeNurbCurve2d&>(curve);
      e.type = kSpline;
      e.degree = spline.degree();
      e.rational = spline.isRational();
      e.periodic = spline.isPeriodic();
      e.knots = spline.knots();
      e.points = spline.controlPoints();
      e.weights = spline.weights();
      return e;
    }
    default:
      throw OdError(eIllegalEntityType);
  }
}

bool OdDbHatch::Loop::hasBulges() const {
  return std::any_of(vertices.begin(), vertices.end(),
                     [](const Vertex& v) { return v.bulge != 0; });
}

OdGeCurve2dArray OdDbHatch::Loop::curves() const {
  OdGeCurve2dArray all;
  if (!isPolyline()) {
    for (const Edge& e : edges) all.append(e.curve());
    return all;
  }
  // The segment from the last vertex back to the first is left out for an open loop, and also when
  // the last vertex repeats the first. A closed square gives four segments whether it has four
  // vertices or a fifth equal to the first.
  for (size_t i = 0; i < vertices.size(); ++i) {
    const Vertex &a = vertices[i], &b = vertices[(i + 1) % vertices.size()];
    if (i + 1 == vertices.size() && (!closed || a.point == b.point)) break;
    all.append(odGeSegment(a.point, b.point, a.bulge));
  }
  return all;
}

const OdDbHatch::Loop& OdDbHatch::getLoopAt(int index) const {
  if (index < 0 || index >= numLoops()) throw OdError_InvalidIndex();
  return loops_[size_t(index)];
}

void OdDbHatch::removeLoopAt(int index) {
  // Called only for its range check, which raises before erase() could get a bad iterator.
  getLoopAt(index);
  loops_.erase(loops_.begin() + index);
}

void OdDbHatch::appendLoop(int type, const OdGeCurve2dArray& edges) {
  Loop loop;
  // The loop holds edges, so the polyline bit must go, or isPolyline() would send curves() to the
  // empty vertices: type 3 becomes 1.
  loop.type = type & ~kPolyline;
  for (const OdGeCurve2dPtr& e : edges) loop.edges.push_back(Edge::of(*e));
  loops_.push_back(std::move(loop));
}

// --- patterns

static OdGePoint2d turned(const OdGePoint2d& p, double angle) {
  const double c = std::cos(angle), s = std::sin(angle);
  return {p.x * c - p.y * s, p.x * s + p.y * c};
}

// Undoes setPattern(): origin off, then scale, then angle. With origin (1, 0), scale 2 and angle
// 0, a base point (3, 0) comes back as (1, 0). Offsets are directions and have no origin to lose.
std::vector<OdHatchPatternLine> OdDbHatch::patternLines() const {
  std::vector<OdHatchPatternLine> lines = lines_;
  const OdGePoint2d origin = originPoint();
  for (OdHatchPatternLine& l : lines) {
    l.angle -= angle_;
    l.basePoint = turned(OdGePoint2d() + (l.basePoint - origin) / scale_, -angle_);
    l.offset = turned(OdGePoint2d() + l.offset / scale_, -angle_).asVector();
    for (double& d : l.dashes) d /= scale_;
  }
  return lines;
}

void OdDbHatch::setPattern(PatternType type, const OdString& name, double angle, double scale,
                           const std::vector<OdHatchPatternLine>& lines,
                           const OdGePoint2d& origin) {
  // Written this way round, the test refuses NaN as well as zero and negative scales, by which
  // patternLines() would later divide.
  if (!(scale > 0)) throw OdError(eInvalidInput);
  patternType_ = type;
  patternName_ = name;
  solid_ = odEqualNoCase(name, "SOLID");
  gradient.on = false;
  angle_ = angle;
  scale_ = scale;
  // Extended data is touched only when the origin changes, so a hatch that has none and stays at
  // (0, 0) gets none.
  if (origin != originPoint()) {
    OdResBufPtr chain = OdResBuf::make(1001, "ACAD");
    chain->setNext(OdResBuf::make(1010, OdGePoint3d(origin)));
    setXData(chain);
  }
  lines_ = lines;
  // Turn, scale, then move: base (1, 0) with angle 90°, scale 2 and origin (5, 0) goes to (0, 1),
  // (0, 2) and (5, 2).
  for (OdHatchPatternLine& l : lines_) {
    l.angle += angle;
    l.basePoint = turned(l.basePoint, angle);
    l.basePoint = {l.basePoint.x * scale + origin.x, l.basePoint.y * scale + origin.y};
    l.offset = turned(OdGePoint2d() + l.offset * scale, angle).asVector();
    for (double& d : l.dashes) d *= scale;
  }
}

void OdDbHatch::setPattern(PatternType type, const OdString& name) {
  setPattern(type, name, angle_, scale_, {}, originPoint());
}
// patternLines() is evaluated before setPattern() changes anything, so it strips the old angle;
// setPattern() then applies the new one to the plain lines.
void OdDbHatch::setPatternAngle(double angle) {
  setPattern(patternType_, patternName_, angle, scale_, patternLines(), originPoint());
}
void OdDbHatch::setOriginPoint(const OdGePoint2d& origin) {
  setPattern(patternType_, patternName_, angle_, scale_, patternLines(), origin);
}

OdGePoint2d OdDbHatch::originPoint() const {
  for (OdResBufPtr item = xData("ACAD"); item; item = item->next())
    if (item->restype() == 1010) return item->getPoint3d().convert2d();
  return {};
}

// --- files

// The direction of an angle once heights are multiplied by a factor, within the same turn.
static double stretched(double angle, double factor) {
  // atan2() yields an angle within one turn only; remainder() reduces the difference to at most
  // half a turn, which keeps full turns in the result. With factor 0.5, 45° becomes about 26.57°
  // and 405° about 386.57°.
  return angle +
         std::remainder(std::atan2(factor * std::sin(angle), std::cos(angle)) - angle, k2Pi);
}

// An end of an arc. For elliptical ones DXF files hold the true angle in place of the curve's
// parameter.
static void endFields(OdDbFields& f, int code, const OdDbHatch::Edge& e, double& parameter) {
  // Needs the edge's type and ratio to be there already, so edgeFields() takes them first. A ratio
  // of zero or less passes unconverted, since its inverse is of no use below.
  if (f.dwg() || e.type != OdDbHatch::Edge::kEllipArc || !(e.radius > 0))
    return f.angle(code, parameter);
  double angle = stretched(parameter, e.radius);
  f.angle(code, angle);
  if (f.reading()) parameter = stretched(angle, 1 / e.radius);
}

// How far the ends of neighbouring edges lie apart, all in all.
static double gapsBetween(const std::vector<OdDbHatch::Edge>& edges) {
  std::vector<std::pair<OdGePoint2d, OdGePoint2d>> ends;
  for (const OdDbHatch::Edge& e : edges) {
    const OdGeCurve2dPtr curve = e.curve();
    ends.emplace_back(curve->startPoint(), curve->endPoint());
  }
  double sum = 0;
  // Wraps from the last edge to the first. The closest of the four pairings counts, so it doesn't
  // matter which way an edge runs.
  for (size_t i = 0; i < ends.size(); ++i) {
    const auto& [a, b] = ends[i];
    const auto& [c, d] = ends[(i + 1) % ends.size()];
    sum += std::min({a.distanceTo(c), a.distanceTo(d), b.distanceTo(c), b.distanceTo(d)});
  }
  return sum;
}

// Some files hold the other kind of ends of elliptical arcs. Right are those that meet the edges
// beside them.
static void mendEllipticalArcs(std::vector<OdDbHatch::Edge>& edges, bool isDwg) {
  const auto isElliptical = [](const OdDbHatch::Edge& e) {
    return e.type == OdDbHatch::Edge::kEllipArc && e.radius > 0 && e.radius != 1;
  };
  if (edges.size() < 2 || std::none_of(edges.begin(), edges.end(), isElliptical)) return;
  std::vector<OdDbHatch::Edge> others(edges);
  for (OdDbHatch::Edge& e : others) {
    if (!isElliptical(e)) continue;
    // endFields() has already turned DXF angles into parameters, so the other reading undoes that
    // with the ratio; DWG values were taken as they stand, so the other reading treats them as
    // angles.
    const double factor = isDwg ? 1 / e.radius : e.radius;
    e.startAngle = stretched(e.startAngle, factor);
    e.endAngle = stretched(e.endAngle, factor);
  }
  try {
    constexpr double kMuch = 100;
    // The other reading must fit more than a hundred times better: gaps of 0.5 against 0.001 swap
    // the edges, 0.5 against 0.01 leave them. An edge without a curve ends the comparison and
    // leaves them too.
    if (gapsBetween(edges) > kMuch * gapsBetween(others)) edges = std::move(others);
  } catch (const OdError&) {  // some edge is none
  }
}

void OdDbHatch::edgeFields(OdDbFields& f, Edge& e) {
  f.byte(72, e.type);
  if (e.type != Edge::kSpline) {
    f.rawPoint2d(10, e.start);
    if (e.type != Edge::kCircArc) f.rawPoint2d(11, e.end);
    if (e.type == Edge::kLine) return;
    f.real(40, e.radius);
    endFields(f, 50, e, e.startAngle);
    endFields(f, 51, e, e.endAngle);
    // A whole turn is often rounded up.
    if (f.reading()) e.endAngle = std::min(e.endAngle, e.startAngle + k2Pi);
    f.flag(73, e.counterClockwise);
    return;
  }
  f.int32(94, e.degree);
  f.flag(73, e.rational);
  f.flag(74, e.periodic);
  // When writing, these counts come from the arrays; when reading, the fields overwrite them
  // before the lists use them.
  int64_t knots = e.knots.size(), controls = e.points.size();
  f.int32(95, knots);
  f.int32(96, controls);
  f.listItems(40, knots, e.knots, [&](double& k) { f.real(40, k); });
  odDbWeightedPointFields(f, controls, e.points, 42, e.weights, e.rational,
                          [&f](OdGePoint2d& p) { f.rawPoint2d(10, p); });
  if (f.reading()) e.knots = odMendedKnots(e.knots, e.degree, e.points.size());
  if (!f.since(OdDb::kR2010)) return;
  f.list(97, 11, e.fitPoints, [&](OdGePoint2d& p) { f.rawPoint2d(11, p); });
  const bool hasTangents = !e.fitPoints.isEmpty() || f.variant(2) == 1;
  if (!hasTangents) return;
  OdGePoint2d start = OdGePoint2d() + e.startTangent, end = OdGePoint2d() + e.endTangent;
  f.rawPoint2d(12, start);
  f.rawPoint2d(13, end);
  e.startTangent = start.asVector();
  e.endTangent = end.asVector();
}

void OdDbHatch::loopFields(OdDbFields& f, Loop& loop) {
  f.int32(92, loop.type);
  if (!loop.isPolyline()) {
    f.list(93, 72, loop.edges, [&](Edge& e) { edgeFields(f, e); });
    // Only possible once the whole list is in, because an arc is judged by its neighbours.
    if (f.reading()) mendEllipticalArcs(loop.edges, f.dwg());
  } else {
    // Found from the vertices when writing, replaced by the file's flag when reading. If it is
    // false, the vertices have no bulge field at all.
    bool bulges = loop.hasBulges();
    f.flag(72, bulges);
    f.flag(73, loop.closed);
    f.list(93, 10, loop.vertices, [&](Vertex& v) {
      f.rawPoint2d(10, v.point);
      if (bulges) f.real(42, v.bulge);
    });
  }
  f.refs(97, 330, loop.sources, OdDbFields::kSoftPointer);
}

void OdDbHatch::patternFields(OdDbFields& f) {
  f.int16(75, style_);
  f.int16(76, patternType_);
  if (!solid_) {
    f.angle(52, angle_);
    f.real(41, scale_);
    f.flag(77, double_);
    // patternLines() divides by the scale, so a useless one from a file, NaN included, becomes 1.
    if (f.reading() && !(scale_ > 0)) scale_ = 1;
    const auto count = [&f](int64_t stated) { return f.dxf() ? OdDbFields::kAnyCount : stated; };
    int64_t n = int64_t(lines_.size());
    f.int16(78, n);
    f.listItems(53, count(n), lines_, [&](OdHatchPatternLine& l) {
      f.angle(53, l.angle);
      f.real(43, l.basePoint.x);
      f.real(44, l.basePoint.y);
      f.real(45, l.offset.x);
      f.real(46, l.offset.y);
      int64_t dashes = l.dashes.size();
      f.int16(79, dashes);
      f.listItems(49, count(dashes), l.dashes, [&](double& d) { f.real(49, d); });
    });
  }
  // Needs loops_ filled already. A DXF reader asks for the pixel size whatever the loops say.
  const bool derived =
      std::any_of(loops_.begin(), loops_.end(), [](const Loop& l) { return l.type & kDerived; });
  if (derived || (f.dxf() && f.reading())) f.real(47, pixelSize_);
  f.list(98, 10, seedPoints, [&](OdGePoint2d& p) { f.rawPoint2d(10, p); });
}

void OdDbHatch::gradientFields(OdDbFields& f) {
  // Leaves the gradient out of DXF output when it is off and has no colours; DWG output carries it
  // even then.
  if (f.dxf() && !f.reading() && !gradient.on && gradient.colors.empty()) return;
  f.int32(450, gradient.on);
  f.constant(451, 0, OdDbFields::kBitInt32);
  f.real(460, gradient.angle);
  f.real(461, gradient.shift);
  f.int32(452, gradient.oneColor);
  f.real(462, gradient.tint);
  f.list(453, 463, gradient.colors, [&](Gradient::Key& key) {
    f.real(463, key.value);
    f.color(63, key.color);
  });
  f.text(470, gradient.name);
}

void OdDbHatch::fields(OdDbFields& f) {
  f.subclass("AcDbHatch");
  if (f.dwg() && f.since(OdDb::kR2004)) gradientFields(f);
  // In DXF files the height is that of a point, which some lack. Its x and y mean nothing and are
  // taken last, so that no point of the boundary is taken for them.
  OdGePoint2d base;
  if (f.dxf() && !f.reading()) f.point2d(10, base);
  f.real(30, elevation_);
  f.vector(210, normal_);
  if (f.reading() && !normal_.normalizeSafe()) normal_ = OdGeVector3d::kZAxis;
  f.text(2, patternName_);
  f.flag(70, solid_);
  f.flag(71, associative_);
  f.list(91, 92, loops_, [&](Loop& loop) { loopFields(f, loop); });
  f.details();
  patternFields(f);
  if (f.dxf() && f.since(OdDb::kR2004)) gradientFields(f);
  if (f.dxf() && f.reading()) f.point2d(10, base);
}

OdResult OdDbHatch::getGeomExtents(OdGeExtents3d& e) const {
  e = {};
  const OdGeMatrix3d toWorld = OdGeMatrix3d::planeToWorld(normal_);
  for (const Loop& loop : loops_)
    for (const OdGeCurve2dPtr& c : loop.curves()) {
      // The curve's box is flat in the hatch's plane; it gets the elevation and is then turned to
      // world axes as a box, so for a tilted normal the result may be larger than the curve.
      OdGeExtents3d own = c->in3d().extents();
      own.min.z = own.max.z = elevation_;
      own.transformBy(toWorld);
      e.addExt(own);
    }
  return e.isValidExtents() ? eOk : eInvalidExtents;
}
