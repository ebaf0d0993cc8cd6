#include "dgn/source/curves/OdDgComplexCurve.h"

#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "kit/geometry/OdGeCompositeCurve3d.h"

ODRX_DEFINE(OdDgComplexCurve)
ODRX_DEFINE(OdDgComplexString)
ODRX_DEFINE(OdDgComplexShape)

OdGeCurve3dPtr OdDgComplexCurve::getGeCurve() const {
  std::vector<OdGeCurve3dPtr> parts;
  OdGePoint3d first, last;
  bool any = false, whole = true;
  const auto bridge = [&](const OdGePoint3d& to) {
    if (any && !last.isEqualTo(to)) parts.push_back(std::make_shared<OdGeLineSeg3d>(last, to));
  };
  components()->forEachOf<OdDgCurveElement>(kOdDgForRead, [&](OdDgCurveElement& e) {
    const OdGeCurve3dPtr curve = e.getGeCurve();
    OdGePoint3d start, end;
    const bool placed = e.getStartPoint(start) == eOk && e.getEndPoint(end) == eOk;
    if (!placed || (!curve && !start.isEqualTo(end))) whole = false;
    if (!whole) return;
    bridge(start);
    if (curve) parts.push_back(curve);
    if (!any) first = start;
    any = true;
    last = end;
  });
  if (isClosed()) bridge(first);
  if (!whole || parts.empty()) return nullptr;
  return std::make_shared<OdGeCompositeCurve3d>(parts);
}

OdResult OdDgComplexCurve::setFromGeCurve(const OdGeCurve3d& curve) {
  prepareWrite();
  if (curve.type() != OdGe::kCompositeCurve3d) return eWrongObjectType;
  std::vector<OdDgElementPtr> parts;
  for (const OdGeCurve3dPtr& c : static_cast<const OdGeCompositeCurve3d&>(curve).components()) {
    const auto part = createFromGeCurve(*c);
    if (!part) return eNotImplementedYet;
    part->copySymbologyFrom(*this);
    parts.push_back(part->convertTo(is3dForm()));
  }
  components()->eraseAll(OdDgElement::rxClass());
  for (const OdDgElementPtr& part : parts) components()->append(part);
  return eOk;
}

void OdDgComplexCurve::reverse() {
  components()->forEachOf<OdDgCurveElement>(kOdDgForWrite,
                                            [](OdDgCurveElement& e) { e.reverse(); });
  components()->reverse();
}

bool OdDgComplexCurve::collectStrokes(OdGePoint3dArray& points, double deviation,
                                      bool keepOrientation) const {
  OdGePoint3dArray all;
  int pieces = 0;
  components()->forEachOf<OdDgCurveElement>(kOdDgForRead, [&](OdDgCurveElement& e) {
    OdGePoint3dArray piece;
    if (!e.getStrokePoints(piece, deviation) || piece.isEmpty()) return;
    const auto turn = [](OdGePoint3dArray& p) { std::reverse(p.begin(), p.end()); };
    if (!keepOrientation && ++pieces == 2) {
      // The first piece may run either way: the ends that are closest to each other meet.
      const double apart[] = {
          all.first().distanceTo(piece.first()), all.first().distanceTo(piece.last()),
          all.last().distanceTo(piece.first()), all.last().distanceTo(piece.last())};
      const long nearest = std::min_element(apart, apart + 4) - apart;
      if (nearest < 2) turn(all);
      if (nearest % 2) turn(piece);
    } else if (!keepOrientation && pieces > 2 &&
               all.last().distanceTo(piece.last()) <= all.last().distanceTo(piece.first())) {
      turn(piece);
    }
    for (const OdGePoint3d& p : piece)
      if (all.isEmpty() || !all.last().isEqualTo(p)) all.append(p);
  });
  points.append(all);
  return !all.isEmpty();
}

OdResult OdDgComplexCurve::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  components()->forEachOf<OdDgGraphicsElement>(
      kOdDgForRead, [&into](OdDgGraphicsElement& e) { into.push_back(OdDgElementPtr(e.clone())); });
  return eOk;
}

OdResult OdDgComplexCurve::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  extents = components()->getExtents();
  return eOk;
}

double OdDgComplexCurve::toGeParam(const OdGeCurve3d& curve, double param) const {
  const auto& chain = static_cast<const OdGeCompositeCurve3d&>(curve);
  const int n = int(chain.components().size());
  if (isClosed()) param -= std::floor(param / n) * n;
  const int i = int(std::clamp<double>(std::floor(param), 0, n - 1));
  const OdGeCurve3d& part = *chain.components()[size_t(i)];
  return chain.globalParam(part.paramAtLength(part.interval().lower, (param - i) * part.length()),
                           i);
}

double OdDgComplexCurve::fromGeParam(const OdGeCurve3d& curve, double param) const {
  const auto& chain = static_cast<const OdGeCompositeCurve3d&>(curve);
  int i = 0;
  const double local = chain.localParam(param, i);
  const OdGeCurve3d& part = *chain.components()[size_t(i)];
  return i + part.length(part.interval().lower, local) / part.length();
}

bool OdDgComplexString::worldDrawOwn(OdGiWorldDraw& draw) const {
  const OdDgContextSymbologyFix fix(draw.subEntityTraits());
  OdGePoint3d end;
  bool any = false;
  components()->forEachOf<OdDgGraphicsElement>(kOdDgForRead, [&](OdDgGraphicsElement& e) {
    OdGePoint3d line[] = {end, end};
    const auto curve = OdDgCurveElement::cast(&e);
    const bool placed = curve && curve->getStartPoint(line[1]) == eOk;
    const double tol = scaledDrawDeviation(draw, kOdGiCurveDeviation, line[1]);
    if (any && placed && !line[0].isEqualTo(line[1], std::max(tol, kGeTol)))
      draw.geometry().polyline(2, line);
    draw.geometry().draw(&e);
    if (placed) any = curve->getEndPoint(end) == eOk;
  });
  return true;
}

bool OdDgComplexShape::worldDrawOwn(OdGiWorldDraw& draw) const {
  OdGeExtents3d box;
  getGeomExtents(box);
  OdGePoint3dArray outline;
  if (collectStrokes(outline, scaledDrawDeviation(draw, kOdGiCurveDeviation, box.center()), true))
    drawArea(draw, [&] { drawFace(draw.geometry(), outline); });
  return true;
}
