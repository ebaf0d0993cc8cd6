/*
 * Turns the places and directions of a dimension into lines, arcs, curves, texts and leaders on
 * the world draw, with axes and settings that are fetched once at construction. Texts are also
 * reported to the listener, with their size and middle, right after they are drawn. A leader takes
 * its settings from the dimension's offset option when it is constructed; drawing it adds an
 * elbow, a line, curve or quarter ellipse, and last a terminator.
 */
#include "dgn/source/dimensions/OdDgDimDrawing.h"

#include "kit/geometry/OdGeIntersect.h"
#include "kit/geometry/OdGeNurbCurve3d.h"

OdDgDimDrawing::OdDgDimDrawing(const OdDgDimension& aDimension, OdGiWorldDraw& aDraw,
                               OdDgDimDrawListener& aListener)
    : dimension(aDimension),
      draw(aDraw),
      listener(aListener),
      geometry(aDimension.getGeometry()),
      textInfo(aDimension.getTextInfo()),
      axes(aDimension.getRotation()),
      view(aDimension.getViewRotation()) {}

// The view's x axis is flattened into the plane. Where it stands upright on the plane nothing is
// left of it, so the view's y axis takes over and x is y turned to the right. The normal must have
// unit length.
OdDgDimDrawing::Reading OdDgDimDrawing::readingIn(const OdGeVector3d& normal) const {
  const auto inPlane = [&](const OdGeVector3d& v) { return v - normal * v.dot(normal); };
  OdGeVector3d x = inPlane(view.axis(0));
  if (x.normalizeSafe()) return {x, turnedLeft(x, normal), normal};
  const OdGeVector3d y = normalizeOrDefault(inPlane(view.axis(1)), normal.perpVector());
  return {-turnedLeft(y, normal), y, normal};
}

bool OdDgDimDrawing::Reading::isBackwards(const OdGeVector3d& along) const {
  const double angle = along.angleTo(x);
  // At a right angle rounding would decide; within the tolerance the cross product does, so that
  // -y is backwards and +y is not.
  if (std::fabs(angle - kPi / 2) > kGeTol) return angle > kPi / 2;
  return along.cross(x).dot(normal) > 0;  // downwards
}

void OdDgDimDrawing::polyline(const std::vector<OdGePoint3d>& points) const {
  draw.geometry().polyline(int(points.size()), points.data());
}

void OdDgDimDrawing::arc(const OdGePoint3d& center, double radius, const OdGeVector3d& normal,
                         const OdGeVector3d& start, double sweep) const {
  // Negative sweeps are dropped too, so a stretch may end before it starts.
  if (sweep > kGeTol) draw.geometry().circularArc(center, radius, normal, start, sweep);
}

void OdDgDimDrawing::curve(const std::vector<OdGePoint3d>& points, const OdGeVector3d& start,
                           const OdGeVector3d& end) const {
  OdGeNurbCurve3d::FitData fit;
  // Skips points that repeat their predecessor; with fewer than two left nothing is drawn.
  for (const OdGePoint3d& p : points)
    if (fit.points.isEmpty() || !fit.points.last().isEqualTo(p)) fit.points.append(p);
  if (fit.points.size() < 2) return;
  fit.startTangent = start;
  fit.endTangent = end;
  draw.geometry().nurbs(OdGeNurbCurve3d(fit));
}

void OdDgDimDrawing::extensionLine(const OdGePoint3d& from, const OdGePoint3d& to,
                                   bool isAlternate) const {
  const OdGiSavedTraits saved(draw.subEntityTraits());
  const auto ifSet = [](uint32_t v) { return v ? std::optional(v) : std::nullopt; };
  const SymbologyRecord& s = dimension.getAltSymbology();
  if (isAlternate)
    resolveTextSymbology(draw, dimension, ifSet(s.color), ifSet(s.lineWeight), ifSet(s.lineStyle));
  line(from, to);
}

void OdDgDimDrawing::centerMark(const OdGePoint3d& center, const OdGeVector3d& x,
                                const OdGeVector3d& y) const {
  const double size = geometry.centerMarkSize;
  line(center - x * size, center + x * size);
  line(center - y * size, center + y * size);
}

// --- texts

void OdDgDimDrawing::text(const OdDgDimTextDraw& text, int number, const OdGePoint3d& origin,
                          const OdGeVector3d& direction, const OdGeVector3d& normal,
                          bool isInside) const {
  listener.textBegins(origin);
  text.draw(dimension, draw, origin, direction, normal);
  listener.textEnds();
  const OdGeExtents3d box = text.getTextExtents();
  // With a length of 10 and a box from -1 to 3 the middle is 5 along and 1 up.
  const OdGePoint3d middle = origin + direction * (text.getTextLength() / 2) +
                             turnedLeft(direction, normal) * ((box.min.y + box.max.y) / 2);
  listener.textDrawn({number, origin, direction, isInside, text.getTextLength(),
                      text.getTextHeight(), text.getTextLength(true), middle});
}

void OdDgDimDrawing::separator(const OdDgDimTextDraw& text, const OdGePoint3d& origin,
                               const OdGeVector3d& x, const OdGeVector3d& y) const {
  OdGePoint3d from, to;
  if (text.getSecondaryPlacement(origin, x, y, from, to)) line(from, to);
}

// --- leaders

OdDgDimLeader::OdDgDimLeader(const OdDgDimDrawing& d, double offsetAcross) {
  const auto option = d.dimension.getOption<OdDgDimOptionOffset>();
  // Without the option the leader stays inactive, with all its defaults.
  if (!option) return;
  wasTextMoved = d.dimension.getInfoFlag(kDimTextMoved);
  isActive = wasTextMoved || std::fabs(offsetAcross) > kGeTol;
  chainType = option->getChainType();
  terminator = option->getTerminator();
  if (chainType == OdDgDimOptionOffset::kLine) side = Side(option->getAlignment());
  if (!option->getElbow()) return;
  elbow = d.dimension.getLeaderElbowLength();
  // A length of 0 stands for the minimum leader, not for no elbow.
  if (elbow == 0) elbow = d.geometry.getMinimumLeader();
}

void OdDgDimLeader::draw(const OdDgDimDrawing& d, OdGePoint3d from, const OdGeVector3d& outwards,
                         const OdGeVector3d& up, const OdGePoint3d& to,
                         const OdGeVector3d& normal) const {
  if (std::fabs(elbow) > kGeTol) {
    d.line(from, from + outwards * elbow);
    from += outwards * elbow;
  }
  OdGeVector3d arrival = normalizeOrDefault(to - from, up);
  OdGePoint3d corner;
  if (chainType == OdDgDimOptionOffset::kLine) {
    d.line(from, to);
  } else if (chainType == OdDgDimOptionOffset::kCurve) {
    d.curve({from, to}, outwards, arrival);
  } else if (chainType == OdDgDimOptionOffset::kArc &&
             OdGe::intersect(OdGeLineSeg3d(to, outwards), OdGeLineSeg3d(from, up), OdGe::kUnbounded,
                             corner, 1e-6 * (1 + to.distanceTo(from)))) {
    // The corner is the centre of a quarter ellipse that leaves outwards and arrives along up.
    // From (0, 0) to (4, 3), with outwards along x and up along y, it is (0, 3), so a is (4, 0)
    // and b is (0, -3).
    const OdGeVector3d a = to - corner, b = from - corner;
    if (a.isZeroLength() || b.isZeroLength()) {
      d.line(from, to);
    } else {
      d.draw.geometry().ellipArc(
          OdGeEllipArc3d(corner, a.normal(), b.normal(), a.length(), b.length(), 0, kPi / 2));
      // The ellipse is built from the target back to the start and sets out along b; the leader
      // arrives the other way, in the example along (0, 1).
      arrival = -b.normal();
    }
  }
  d.terminator(terminator, to, -arrival, normal);
}
