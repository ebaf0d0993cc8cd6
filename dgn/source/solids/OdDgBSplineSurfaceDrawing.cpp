// The faces of a trimmed surface, or the curves that show it: its outlines and its rules, which are
// curves of one constant parameter.
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/solids/OdDgBSplineSurface.h"
#include "dgn/source/solids/toFlatCell.h"
#include "kit/geometry/OdGePolygon.h"

namespace {
constexpr int kMostLines = 100;  // of each direction of the faces
constexpr uint32_t kMostRules = 1000;

// Parameters between which the surface is smooth and not too long, from 0 to 1.
OdGeDoubleArray gridLines(const OdGeNurbSurface::Direction& d, int density) {
  OdGeDoubleArray knots{0};
  for (double k : d.knots)
    if (k > knots.last() + 1e-7 && k < 1 - 1e-7) knots.append(k);
  knots.append(1);
  if (knots.size() > kMostLines) {
    knots.clear();
    for (int i = 0; i <= kMostLines; ++i) knots.append(double(i) / kMostLines);
  }
  const int each =
      std::max(d.degree > 1 ? 2 : 1, std::min(density, kMostLines) / (knots.size() - 1));
  OdGeDoubleArray lines{0};
  for (int i = 1; i < knots.size(); ++i)
    for (int k = 1; k <= each; ++k)
      lines.append(knots[i - 1] + (knots[i] - knots[i - 1]) * k / each);
  return lines;
}

// Where a line of one constant parameter lies within the loops.
std::vector<OdGeInterval> inside(const OdArray<OdGePoint2dArray>& loops, bool constantU,
                                 double at) {
  std::vector<double> hits;
  for (const OdGePoint2dArray& loop : loops)
    for (int i = 0; i < loop.size(); ++i) {
      OdGePoint2d a = loop[i], b = loop[(i + 1) % loop.size()];
      if (!constantU) a = {a.y, a.x}, b = {b.y, b.x};
      if ((a.x > at) != (b.x > at)) hits.push_back(a.y + (b.y - a.y) * (at - a.x) / (b.x - a.x));
    }
  std::sort(hits.begin(), hits.end());
  std::vector<OdGeInterval> parts;
  for (size_t i = 0; i + 1 < hits.size(); i += 2) {
    const OdGeInterval part{std::max(hits[i], 0.0), std::min(hits[i + 1], 1.0)};
    if (part.length() > 1e-9) parts.push_back(part);
  }
  return parts;
}

OdGePoint3dArray onSurface(const OdGeNurbSurface& s, const OdGePoint2dArray& loop, int steps) {
  OdGePoint3dArray points;
  for (int i = 0; i < loop.size(); ++i) {
    const OdGePoint2d a = loop[i], b = loop[(i + 1) % loop.size()];
    for (int k = 0; k < steps; ++k) {
      const OdGePoint2d p = a + (b - a) * (double(k) / steps);
      points.append(s.evalPoint(p.x, p.y));
    }
  }
  if (!points.isEmpty()) points.append(OdGePoint3d(points.first()));
  return points;
}

void drawFaces(OdGiGeometry& out, const OdGeNurbSurface& s, const OdArray<OdGePoint2dArray>& loops,
               bool isTrimmed, int density) {
  const OdGeDoubleArray us = gridLines(s.u(), density), vs = gridLines(s.v(), density);
  OdGePoint3dArray points;
  OdGiVertexData data;
  std::vector<int> faces;
  const auto addTriangles = [&](const OdGePoint2dArray& corners) {
    for (int i = 0; i + 2 < corners.size(); i += 3) {
      const OdGePoint2d a = corners[i], b = corners[i + 1], c = corners[i + 2];
      const OdGePoint2d center{(a.x + b.x + c.x) / 3, (a.y + b.y + c.y) / 3};
      faces.push_back(3);
      for (const OdGePoint2d& p : {a, b, c}) {
        faces.push_back(points.size());
        points.append(s.evalPoint(p.x, p.y));
        // Taken a little within the face: at a crease the surface has two normals, at a pole none.
        const OdGePoint2d beside = p + (center - p) / 50;
        data.normals.emplace_back();
        s.evalPoint(beside.x, beside.y, &data.normals.back());
      }
    }
  };
  const OdGeArea area = isTrimmed ? OdGeArea(loops) : OdGeArea();
  for (int i = 1; i < us.size(); ++i) {
    const double u0 = us[i - 1], u1 = us[i];
    const OdGeArea strip =
        isTrimmed ? area.intersection(OdGeArea({{{u0, 0}, {u1, 0}, {u1, 1}, {u0, 1}}})) : area;
    if (isTrimmed && strip.isEmpty()) continue;
    for (int j = 1; j < vs.size(); ++j) {
      const OdGePoint2d a{u0, vs[j - 1]}, b{u1, vs[j - 1]}, c{u1, vs[j]}, d{u0, vs[j]};
      addTriangles(isTrimmed ? strip.intersection(OdGeArea({{a, b, c, d}})).triangles()
                             : OdGePoint2dArray{a, b, c, a, c, d});
    }
  }
  if (!faces.empty())
    out.shell(points.size(), points.getPtr(), int(faces.size()), faces.data(), nullptr, nullptr,
              &data);
}
}  // namespace

// What lies within an odd number of these loops is the surface.
OdArray<OdGePoint2dArray> OdDgBSplineSurface::outlines() const {
  OdArray<OdGePoint2dArray> loops = getBoundaries();
  if (!getBoundariesEncloseFlag() || loops.isEmpty())
    loops.insertAt(0, {{0, 0}, {1, 0}, {1, 1}, {0, 1}});
  return loops;
}

std::vector<OdGeNurbCurve3d> OdDgBSplineSurface::rules(const OdGeNurbSurface& surface) const {
  const OdArray<OdGePoint2dArray> loops = outlines();
  OdGeExtents2d box;
  for (const OdGePoint2dArray& loop : loops)
    for (const OdGePoint2d& p : loop) box.addPoint(p);
  std::vector<OdGeNurbCurve3d> curves;
  for (const bool constantU : {true, false}) {
    // The outer two are the edges.
    const uint32_t lines = std::min(constantU ? vRules_ : uRules_, kMostRules);
    const double from = constantU ? box.min.x : box.min.y, to = constantU ? box.max.x : box.max.y;
    for (uint32_t i = 1; i + 1 < lines; ++i) {
      const double at = from + (to - from) * i / (lines - 1);
      for (const OdGeInterval& part : inside(loops, constantU, at)) {
        OdGeNurbCurve3d curve = constantU ? surface.curveAtU(at) : surface.curveAtV(at);
        curve.setInterval(part);
        curves.push_back(curve);
      }
    }
  }
  return curves;
}

bool OdDgBSplineSurface::worldDrawOwn(OdGiWorldDraw& draw) const {
  OdGeNurbSurface surface;
  if (!getNurbSurface(surface)) return true;
  const OdDgDatabase* db = database();
  if (draw.regenType() == kOdGiStandardDisplay && db &&
      db->getHostAppServices().getSolidDrawingFlag()) {
    for (const OdGeNurbCurve3d& rule : rules(surface)) draw.geometry().nurbs(rule);
    for (const OdGePoint2dArray& loop : outlines()) {
      const OdGePoint3dArray points = onSurface(surface, loop, 20);
      draw.geometry().polyline(points.size(), points.getPtr());
    }
    return true;
  }
  const OdArray<OdGePoint2dArray> loops = outlines();
  const bool isTrimmed = loops.size() > 1 || getBoundariesEncloseFlag();
  drawFaces(draw.geometry(), surface, loops, isTrimmed,
            db ? db->getHostAppServices().getSurfaceRuleLines() : 10);
  return true;
}

OdResult OdDgBSplineSurface::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  OdGeNurbSurface surface;
  if (!getNurbSurface(surface)) return eOk;
  const auto add = [&](const OdDgGraphicsElementPtr& e) {
    e->copySymbologyFrom(*this);
    e->setElementClass(getElementClass());
    into.push_back(e.get());
  };
  for (const OdGeNurbCurve3d& rule : rules(surface)) {
    const auto curve = OdDgBSplineCurve3d::createObject();
    if (curve->setNurbCurve(rule) == eOk) add(curve.get());
  }
  for (const OdGeArea::Contour& outline : OdGeArea(outlines()).contours()) {
    const auto line = OdDgLineString3d::createObject();
    line->setVertices(onSurface(surface, outline.points, 20));
    add(line.get());
  }
  return eOk;
}

OdDgElementPtr OdDgBSplineSurface::convertTo(bool is3d) const {
  return is3d ? OdDgElementPtr(this) : toFlatCell(*this);
}
