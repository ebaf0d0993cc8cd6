// The faces of a trimmed surface, or the curves that show it: its outlines and its rules.
#include "dgn/source/OdDgLimits.h"
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/solids/SolidDrawing.h"
#include "dgn/source/solids/SurfaceParameters.h"
#include "dgn/source/solids/toFlatCell.h"
#include "kit/geometry/OdGePolygon.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"

using namespace NURBSTools2;

namespace {

constexpr int kDrawnStepsPerEdge = 100, kExplodedStepsPerEdge = 4;

// What shows the surface without faces. The outlines are merged first, because the rules are
// spread over their box and clipped by them.
struct Wireframe {
  std::vector<OdGeNurbCurve3d> rules;
  // Declared ahead of isHole, which takes its size from it during construction.
  TrimLoops outlines;  // they have a point at each end of a rule
  std::vector<bool> isHole;
  bool isOneOutline = true;  // by itself, or by the merging of several

  Wireframe(const OdDgBSplineSurface& element, const OdGeNurbSurface& surface)
      : outlines(collectTrimLoops(element)), isHole(size_t(outlines.size())) {
    if (outlines.size() > 1) merge();
    const OdGeExtents2d box = boxOf(outlines);
    // Lines of constant u run along v, hence the number of V rules here and of U rules below.
    addRules(surface, true, {box.min.x, box.max.x}, element.getNumberOfVRules());
    addRules(surface, false, {box.min.y, box.max.y}, element.getNumberOfURules());
  }

 private:
  void merge() {
    const OdArray<OdGeArea::Contour> contours = OdGeArea(outlines).contours();
    if (contours.isEmpty()) return;
    // Two overlapping loops that merge into one contour set this; two that stay apart, or a loop
    // with a hole in it, give 2 contours for 2 loops and clear it.
    isOneOutline = contours.size() < outlines.size();
    outlines.clear();
    isHole.clear();
    for (const OdGeArea::Contour& c : contours) {
      outlines.append(c.points);
      isHole.push_back(c.isHole);
    }
  }

  // The outer two of the lines are the edges.
  void addRules(const OdGeNurbSurface& surface, bool constantU, OdGeInterval range,
                uint32_t lines) {
    lines = std::min(lines, OdDgLimits::kSurfaceRules);
    OdGeDoubleArray params;
    // Five lines over 0 to 1 give 0.25, 0.5 and 0.75. The test adds to i, as lines - 1 would wrap
    // round for an unsigned 0; up to two lines give no inner rule.
    for (uint32_t i = 1; i + 1 < lines; ++i)
      params.append(range.lower + range.length() * i / (lines - 1));
    for (const RulePiece& piece :
         splitAtCreaseKnots(surface, clipIsoLines(outlines, params, constantU), constantU)) {
      // The curve spans the whole surface at first; the interval cuts it down to the piece inside
      // the outlines.
      rules.push_back(constantU ? surface.curveAtU(piece.at) : surface.curveAtV(piece.at));
      rules.back().setInterval(piece.along);
    }
  }
};

// Each edge with both of its ends, or the whole loop with each point once and the first again.
OdGePoint3dArray onSurface(const OdGeNurbSurface& s, const OdGePoint2dArray& loop, int steps,
                           bool repeatsCorners) {
  OdGePoint3dArray points;
  for (int i = 0; i < loop.size(); ++i) {
    const OdGePoint2d a = loop[i], b = loop[(i + 1) % loop.size()];
    // Passes over edges without length, such as the one from a repeated closing point to the
    // first.
    if (a.isEqualTo(b)) continue;
    // A square in 4 steps gives 20 points with its corners repeated, 5 for each edge. Without that
    // it gives 17, where the last is the first again.
    for (int k = repeatsCorners || points.isEmpty() ? 0 : 1; k <= steps; ++k) {
      // The edge is straight in the parameters, but each step is put on the surface, so the result
      // follows its curvature.
      const OdGePoint2d p = a + (b - a) * (double(k) / steps);
      points.append(s.evalPoint(p.x, p.y));
    }
  }
  return points;
}

void drawRuleLines(const OdDgBSplineSurface& element, const OdGeNurbSurface& surface,
                   OdGiGeometry& out) {
  const Wireframe wires(element, surface);
  for (const OdGeNurbCurve3d& rule : wires.rules) out.nurbs(rule);
  for (const OdGePoint2dArray& loop : wires.outlines) {
    const OdGePoint3dArray points = onSurface(surface, loop, kDrawnStepsPerEdge, false);
    if (points.size() > 2) out.polyline(points.size(), points.getPtr());
  }
}

// Where to ask for each point's normal. At a crease the surface has two, at a pole none: there it
// is taken a little within the first triangle that has the point.
OdGePoint2dArray placesOfNormals(const Triangulation& t) {
  OdGePoint2dArray places = t.points;
  std::vector<bool> isToMove = t.mayBeOnCrease;
  // Each triangle takes four entries: a leading one, which is skipped here, and its three corners.
  for (auto corners = t.triangles.begin(); corners != t.triangles.end(); corners += 4)
    for (int i = 0; i < 3; ++i) {
      const int point = corners[1 + i];
      if (!isToMove[size_t(point)]) continue;
      // The first triangle that has the point settles its place; later ones leave it alone.
      isToMove[size_t(point)] = false;
      const OdGePoint2d& p = t.points[point];
      const OdGeVector2d toNext = t.points[corners[1 + (i + 1) % 3]] - p;
      const OdGeVector2d toLast = t.points[corners[1 + (i + 2) % 3]] - p;
      // For a corner at (0, 0) with the others at (1, 0) and (0, 1) this is (0.01, 0.01), inside
      // the triangle.
      places[point] = p + (toNext + toLast) / 100;
    }
  return places;
}

OdSmartPtr<OdGiMapper> setMapper(const OdDgBSplineSurface& element, const OdGeNurbSurface& surface,
                                 OdGiWorldDraw& draw) {
  const OdGePoint3dArray& net = surface.controlPoints();
  // The net runs fastest in v, so this entry is the second pole in u and the difference points
  // along u. If the two poles coincide, the frame keeps its defaults.
  OdGeVector3d along = net[surface.v().controlPoints] - net[0];
  OdDgMaterialMapperInput frame;
  if (along.normalizeSafe()) {
    frame.xAxis = along;
    frame.yAxis = along.perpVector();
    frame.zAxis = -along.cross(frame.yAxis);
  }
  return setCentredMapper(element, draw, frame);
}

void drawFaces(const OdDgBSplineSurface& element, const OdGeNurbSurface& surface,
               OdGiWorldDraw& draw) {
  const Triangulation t = triangulateSurface(element, surface);
  if (t.triangles.empty()) return;
  OdGePoint3dArray points;
  OdGiVertexData data;
  const OdGePoint2dArray normalsAt = placesOfNormals(t);
  for (int i = 0; i < t.points.size(); ++i) {
    const OdGePoint2d &p = t.points.at(i), &at = normalsAt.at(i);
    OdGeVector3d& normal = data.normals.emplace_back();
    // The point itself is not moved. Only where its normal is taken elsewhere does that need a
    // second evaluation, and each point still adds exactly one normal, as the shell matches them
    // by index.
    points.append(surface.evalPoint(p.x, p.y, at == p ? &normal : nullptr));
    if (at != p) surface.evalPoint(at.x, at.y, &normal);
  }
  if (const auto mapper = setMapper(element, surface, draw); wantsCoordinates(mapper)) {
    // The edge at v = 0 sets one factor for both directions, so the texture is not stretched
    // separately along v.
    const double length = surface.curveAtV(0).length();
    const double factor = length / textureUnit(*mapper, {length, length}).x;
    for (const OdGePoint2d& p : t.points)
      data.textureCoords.emplace_back(p.x * factor, -p.y * factor, 0);
  }
  draw.geometry().shell(points.size(), points.getPtr(), int(t.triangles.size()), t.triangles.data(),
                        nullptr, nullptr, &data);
}

}  // namespace

// The surface is built before the style is chosen, so damage is reported in wireframe and shaded
// views alike.
bool OdDgBSplineSurface::worldDrawOwn(OdGiWorldDraw& draw) const {
  OdGeNurbSurface surface;
  if (!getNurbSurface(surface))
    warnOfDamage(*this,
                 "A B-spline surface is damaged and left out: its poles, weights and knots "
                 "don't fit together");
  else if (showsWireframe(*this, draw))
    drawRuleLines(*this, surface, draw.geometry());
  else
    drawFaces(*this, surface, draw);
  return true;
}

OdResult OdDgBSplineSurface::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  // Calls worldDrawOwn directly, so the extents come from what would be drawn, trimming included,
  // and not from the poles.
  struct Shown : OdGiDrawable {
    const OdDgBSplineSurface& surface;
    explicit Shown(const OdDgBSplineSurface& s) : surface(s) {}
    bool worldDraw(OdGiWorldDraw& draw) const override { return surface.worldDrawOwn(draw); }
  };
  OdGiContextForDgDatabase context(database());
  return odgiDrawnExtents(OdStaticRxObject<Shown>(*this), extents, &context);
}

OdResult OdDgBSplineSurface::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  OdGeNurbSurface surface;
  // A damaged surface explodes into nothing, without an error.
  if (!getNurbSurface(surface)) return eOk;
  const auto add = [&](const OdDgGraphicsElementPtr& e) {
    e->copySymbologyFrom(*this);
    e->setElementClass(getElementClass());
    into.push_back(e.get());
  };
  const Wireframe wires(*this, surface);
  for (const OdGeNurbCurve3d& rule : wires.rules) {
    const auto curve = OdDgBSplineCurve3d::createObject();
    // A rule that can't be made into a curve element is left out, and the others still go in.
    if (curve->setFromNurbCurve(rule) == eOk) add(curve.get());
  }
  for (int i = 0; i < wires.outlines.size(); ++i) {
    // Holes are always kept. An outer outline is kept only if it is the first and isOneOutline
    // holds, as for a surface with a single loop.
    if (!wires.isHole[size_t(i)] && (i > 0 || !wires.isOneOutline)) continue;
    const auto line = OdDgLineString3d::createObject();
    line->setVertices(onSurface(surface, wires.outlines[i], kExplodedStepsPerEdge, true));
    // A loop whose points all coincide gives no vertices and no element.
    if (line->getVerticesCount()) add(line.get());
  }
  return eOk;
}

OdDgElementPtr OdDgBSplineSurface::convertTo(bool is3d) const {
  // In 3D the element itself is handed back, not a copy.
  return is3d ? OdDgElementPtr(this) : toFlatCell(*this);
}
