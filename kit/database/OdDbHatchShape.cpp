// How a hatch looks: moved, and taken apart into lines and areas.
#include <algorithm>
#include <map>

#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbOwnPlane.h"
#include "kit/database/OdDbSolid.h"
#include "kit/geometry/OdGePolygon.h"
#include "kit/runtime/OdLimits.h"

// --- moving

namespace {

OdDbHatch::Edge turned(const OdDbHatch::Edge& edge, const OdDbOwnPlane& plane, double elevation) {
  const auto point = [&](const OdGePoint2d& p) {
    return (plane.toOwn * OdGePoint3d(p, elevation)).convert2d();
  };
  const auto vector = [&](const OdGeVector2d& v) {
    return (plane.toOwn * OdGeVector3d(v.x, v.y, 0)).convert2d();
  };
  using Edge = OdDbHatch::Edge;
  Edge e = edge;
  switch (e.type) {
    case Edge::kLine:
      e.start = point(e.start);
      e.end = point(e.end);
      return e;
    case Edge::kSpline:
      for (OdGePoint2d& p : e.points) p = point(p);
      for (OdGePoint2d& p : e.fitPoints) p = point(p);
      e.startTangent = vector(e.startTangent);
      e.endTangent = vector(e.endTangent);
      return e;
    default:
      break;
  }
  // Arcs are transformed as 3D ellipses, circles too, since uneven scaling can make an ellipse of
  // one. The axes may then no longer be perpendicular, so orthogonalizeAxes() has to come before
  // centre, angles and radii are read.
  const auto curve = edge.curve();
  OdGeEllipArc3d arc = static_cast<const OdGeEllipArc3d&>(curve->in3d());
  arc.transformBy(plane.toOwn);
  if (!arc.orthogonalizeAxes()) throw OdError(eDegenerateGeometry);
  e.start = arc.center().convert2d();
  e.counterClockwise = arc.normal().z > 0;
  e.startAngle = arc.startAng();
  e.endAngle = arc.endAng();
  // A circular edge has no axis to store, so the turn of the major axis goes into the angles, as
  // in Edge::of().
  if (e.type == Edge::kCircArc && plane.isUniform()) {
    e.radius = std::fabs(arc.majorRadius());
    const double turn = arc.majorAxis().convert2d().angle();
    e.startAngle += e.counterClockwise ? turn : -turn;
    e.endAngle += e.counterClockwise ? turn : -turn;
    return e;
  }
  e.type = Edge::kEllipArc;
  e.end = OdGePoint2d() + arc.majorAxis().convert2d() * arc.majorRadius();
  e.radius = arc.minorRadius() / arc.majorRadius();
  return e;
}

}  // namespace

OdResult OdDbHatch::transformBy(const OdGeMatrix3d& m) {
  OdDbOwnPlane plane;
  if (!plane.set(normal_, m)) return eDegenerateGeometry;
  const auto point = [&](const OdGePoint2d& p) {
    return (plane.toOwn * OdGePoint3d(p, elevation_)).convert2d();
  };
  // Works on a copy, so that a failing edge returns an error with the hatch unchanged.
  std::vector<Loop> loops = loops_;
  try {
    for (Loop& loop : loops) {
      if (loop.isPolyline() && loop.hasBulges() && !plane.isUniform()) {
        // Its arcs become ellipses, which a polyline can't have.
        for (const OdGeCurve2dPtr& c : loop.curves()) loop.edges.push_back(Edge::of(*c));
        loop.vertices.clear();
        loop.type &= ~kPolyline;
      }
      for (Vertex& v : loop.vertices) v.point = point(v.point);
      for (Edge& e : loop.edges) e = turned(e, plane, elevation_);
    }
  } catch (const OdError& e) {
    return e.code();
  }
  loops_ = std::move(loops);
  const OdGePoint2d origin = point(originPoint());
  // Taken with the old angle, scale and origin, which setPattern() overwrites below.
  const std::vector<OdHatchPatternLine> lines = patternLines();
  for (OdGePoint2d& p : seedPoints) p = point(p);
  gradient.angle = plane.turned(gradient.angle);
  const double elevation = (plane.toOwn * OdGePoint3d(0, 0, elevation_)).z;
  // setPattern() switches a gradient off, so a gradient hatch skips it. A hatch with no lines and
  // its origin at (0, 0) keeps that origin, which spares it needless extended data.
  if (!gradient.on)
    setPattern(patternType_, patternName_, plane.turned(angle_), scale_ * plane.scale, lines,
               originPoint() == OdGePoint2d() && lines.empty() ? OdGePoint2d() : origin);
  // These come last because point() reads elevation_ at each call, and the points above are still
  // in the old plane.
  normal_ = plane.normal;
  elevation_ = elevation;
  return eOk;
}

// --- taking apart

namespace {

constexpr double kMaxNumber = 1e15;  // of a line; beyond it, adding 1 soon changes nothing

// The parts of a family of parallel lines that lie inside an odd number of loops, cut into dashes.
class PatternLines {
 public:
  PatternLines(const OdArray<OdGePoint2dArray>& loops, const OdHatchPatternLine& line)
      : loops_(loops), line_(line), along_(std::cos(line.angle), std::sin(line.angle)) {}

  // False: there would be too many.
  template <class Draw>
  bool draw(size_t& budget, Draw draw) const {
    const double distance = along_.cross(line_.offset);
    if (std::fabs(distance) < 1e-9) return true;
    // Where each line meets the loops, by its number.
    std::map<int64_t, std::vector<double>> crossings;
    for (const OdGePoint2dArray& loop : loops_)
      for (int i = 0; i < loop.size(); ++i) {
        const OdGeVector2d a = loop[i] - line_.basePoint,
                           b = loop[(i + 1) % loop.size()] - line_.basePoint;
        const double from = along_.cross(a) / distance, to = along_.cross(b) / distance;
        // Stated as a negated test so that NaN fails too. It must precede the loop, which could
        // otherwise run far too long or leave the range of the integer key.
        if (!(std::fabs(from - to) <= double(OdLimits::kHatchLines) &&
              std::fabs(from) <= kMaxNumber))
          return false;
        // The lower end counts and the upper doesn't, so a line through a vertex shared by two
        // rising segments is crossed once. A segment lying along a line has equal ends and adds
        // nothing, which also avoids dividing by zero.
        for (double n = std::ceil(std::min(from, to)); n < std::max(from, to); ++n) {
          const double part = (n - from) / (to - from);
          crossings[int64_t(n)].push_back(along_.dot(a) + (along_.dot(b) - along_.dot(a)) * part);
        }
        if (crossings.size() > OdLimits::kHatchLines) return false;
      }
    for (auto& [number, at] : crossings) {
      std::sort(at.begin(), at.end());
      const OdGePoint2d base = line_.basePoint + along_.perpVector() * (double(number) * distance);
      const double shift = double(number) * along_.dot(line_.offset);
      // Sorted crossings pair up as in and out: 0, 2, 5, 9 draws 0 to 2 and 5 to 9 and leaves the
      // island between.
      for (size_t i = 0; i + 1 < at.size(); i += 2)
        if (!drawDashes(base, shift, at[i], at[i + 1], budget, draw)) return false;
    }
    return true;
  }

 private:
  template <class Draw>
  bool drawDashes(const OdGePoint2d& base, double shift, double from, double to, size_t& budget,
                  Draw& draw) const {
    const auto put = [&](double a, double b) {
      if (budget == 0) return false;
      --budget;
      draw(base + along_ * a, base + along_ * b);
      return true;
    };
    double period = 0;
    for (double d : line_.dashes) period += std::fabs(d);
    if (!(period > 1e-9)) return put(from, to);
    if (*std::max_element(line_.dashes.begin(), line_.dashes.end()) < 0) return true;  // only gaps
    // Goes back to the last start of the pattern at or before the span. With dashes 2, -1, shift
    // 0.5 and a span from 10 to 14, start is 9.5; the dashes 9.5 to 11.5 and 12.5 to 14.5 are cut
    // to 10 to 11.5 and 12.5 to 14.
    const double start = shift + std::floor((from - shift) / period) * period;
    const double periods = (to - start) / period;
    if (!(periods <= double(OdLimits::kHatchLines))) return false;
    for (int i = 0; i < periods; ++i) {
      double at = start + i * period;
      for (double d : line_.dashes) {
        const double end = at + std::fabs(d);
        // A zero is a dot and is drawn with no length; negative entries are gaps and only move the
        // position on.
        if (d >= 0 && end >= from && at <= to && !put(std::max(at, from), std::min(end, to)))
          return false;
        at = end;
      }
    }
    return true;
  }

  const OdArray<OdGePoint2dArray>& loops_;
  const OdHatchPatternLine& line_;
  OdGeVector2d along_;
};

}  // namespace

OdResult OdDbHatch::explode(std::vector<OdDbEntityPtr>& into) const {
  OdArray<OdGePoint2dArray> loops;
  try {
    for (const Loop& loop : loops_) {
      OdGePoint2dArray points;
      for (const OdGeCurve2dPtr& c : loop.curves()) {
        c->samplePoints(0, points);
        points.removeLast();  // the next curve begins there
      }
      loops.append(points);
    }
  } catch (const OdError&) {
    return eCannotExplodeEntity;
  }
  const OdGeMatrix3d toWorld =
      OdGeMatrix3d::planeToWorld(normal_) * OdGeMatrix3d::translation({0, 0, elevation_});
  const size_t before = into.size();
  if (solid_ || gradient.on) {
    const OdGePoint2dArray triangles = OdGeArea(loops).triangles();
    // Three points make a triangle; the solid's fourth corner repeats the third.
    for (int i = 0; i + 2 < triangles.size(); i += 3) {
      OdSmartPtr<OdDbSolid> solid = odNew<OdDbSolid>();
      solid->setPropertiesFrom(this);
      solid->setNormal(normal_);
      for (int k = 0; k < 4; ++k)
        solid->setPointAt(k, toWorld * OdGePoint3d(triangles[i + std::min(k, 2)]));
      into.push_back(solid);
    }
    return eOk;
  }
  size_t budget = OdLimits::kHatchLines;
  for (const OdHatchPatternLine& l : lines_) {
    const bool all =
        PatternLines(loops, l).draw(budget, [&](const OdGePoint2d& a, const OdGePoint2d& b) {
          OdSmartPtr<OdDbLine> line = odNew<OdDbLine>();
          line->setPropertiesFrom(this);
          line->setStartPoint(toWorld * OdGePoint3d(a));
          line->setEndPoint(toWorld * OdGePoint3d(b));
          into.push_back(line);
        });
    if (all) continue;
    // Drops what this call added; entities that the caller already had in the vector stay.
    into.resize(before);
    return eCannotExplodeEntity;
  }
  return eOk;
}
