// The contours of polylines with widths.
#include "host/shapes/RArc.h"
#include "host/shapes/RLine.h"
#include "proxies/PolylineParts.h"
#include "proxies/RDwgPolylineProxy.h"

namespace {
// A piece of a contour, as it stands in a polyline.
struct Piece {
  RVector start, end;
  double bulge = 0;
  bool isLine() const { return bulge == 0; }
  Piece reversed() const { return {end, start, -bulge}; }
};

// Whether the contours of two lines would meet so far outside their corner that each is better off
// with an end of its own. The widths are those at the corner.
bool isSharpWidthCorner(const RShape& previous, const RShape& next, double startWidth,
                        double endWidth) {
  const double angle = RMath::getAngleDifference180(previous.getDirection2(), next.getDirection1());
  // A line that folds back on itself has no angle to divide by.
  const double step = startWidth == endWidth ? 0 : (startWidth - endWidth) / std::sin(angle);
  const double reach =
      std::sqrt(step * step + 2 * startWidth * endWidth / (1 - std::cos(angle))) / 2;
  return reach > 2 * endWidth && reach > 2 * startWidth;
}

bool isLine(const QSharedPointer<RShape>& segment) {
  return segment->getShapeType() == RShape::Line;
}

// Parts that can be drawn as one contour each: single arcs, and lines between sharp corners and
// changes from no width to some. closed: whether the one part left closes smoothly.
QList<RPolyline> splitIntoParts(const RPolyline& polyline, bool& closed) {
  RPolyline line = opened(polyline);
  line.normalize();
  const QList<QSharedPointer<RShape>> segments = line.getExploded();
  const auto isZero = [&](int i) {
    return line.getStartWidthAt(i) <= 0 && line.getEndWidthAt(i) <= 0;
  };
  const auto isSmooth = [&](int before, int after) {
    return isLine(segments[before]) && isLine(segments[after]) && isZero(before) == isZero(after) &&
           !isSharpWidthCorner(*segments[before], *segments[after], line.getStartWidthAt(after),
                               line.getEndWidthAt(before));
  };
  QList<RPolyline> parts;
  for (int i = 0; i < segments.size(); ++i) {
    if (i == 0 || !isSmooth(i - 1, i)) parts.append(RPolyline());
    appendSegment(parts.last(), line, i);
  }
  closed = false;
  const int last = segments.size() - 1;
  if (!polyline.isClosed() || last < 1 || isZero(0) || !isSmooth(last, 0)) return parts;
  if (parts.size() == 1) {
    closed = true;
  } else {
    // The vertex where the polyline closes lies within one part.
    RPolyline joined = parts.takeLast();
    const RPolyline first = parts.takeFirst();
    for (int i = 0; i < first.countSegments(); ++i) appendSegment(joined, first, i);
    parts.prepend(joined);
  }
  return parts;
}

void addLineSides(const RShape& line, double startWidth, double endWidth, QList<Piece>& left,
                  QList<Piece>& right) {
  const RVector aside = RVector::createPolar(0.5, line.getDirection1() + RMath::Pi / 2);
  const RVector start = line.getStartPoint(), end = line.getEndPoint();
  left.append({start + aside * startWidth, end + aside * endWidth});
  right.append({start - aside * startWidth, end - aside * endWidth});
}

void addArcSides(const RArc& arc, double startWidth, double endWidth, QList<Piece>& left,
                 QList<Piece>& right) {
  constexpr double kSamePoint = 0.0001, kLargestPiece = RMath::Pi / 4;
  const double sweep = arc.getSweep();
  const int count = startWidth == endWidth ? 1 : std::max(1, int(std::fabs(sweep) / kLargestPiece));
  const auto offsetPoint = [&](double share, double side) {
    const double width = startWidth + (endWidth - startWidth) * share;
    const double angle = arc.getStartAngle() + sweep * share;
    return arc.getCenter() + RVector::createPolar(arc.getRadius() + side * width / 2, angle);
  };
  for (int k = 0; k < count; ++k) {
    for (int side : {1, -1}) {
      const RVector start = offsetPoint(double(k) / count, side),
                    middle = offsetPoint((k + 0.5) / count, side),
                    end = offsetPoint((k + 1.0) / count, side);
      if (start.equalsFuzzy(middle, kSamePoint) || middle.equalsFuzzy(end, kSamePoint) ||
          start.equalsFuzzy(end, kSamePoint))
        continue;  // the radius is used up
      // Outwards lies to the right of an arc that turns left.
      const bool onLeft = (side > 0) == arc.isReversed();
      (onLeft ? left : right)
          .append({start, end, RArc::createFrom3Points(start, middle, end).getBulge()});
    }
  }
}

// Lengthens or shortens neighbouring lines to where they meet, unless one would turn round.
void joinOffsetShapes(QList<Piece>& side, bool closed) {
  const auto direction = [](const Piece& piece) { return piece.end - piece.start; };
  for (int i = closed ? 0 : 1; i < side.size(); ++i) {
    Piece &next = side[i], &previous = side[i > 0 ? i - 1 : side.size() - 1];
    if (!next.isLine() || !previous.isLine() || previous.end.equalsFuzzy(next.start)) continue;
    const RVector a = direction(previous), b = direction(next), gap = next.start - previous.start;
    const double across = a.x * b.y - a.y * b.x;
    if (std::fabs(across) <= 1e-12 * a.getMagnitude2D() * b.getMagnitude2D()) continue;
    const RVector meeting = previous.start + a * ((gap.x * b.y - gap.y * b.x) / across);
    const bool turnsRound = RVector::getDotProduct(meeting - previous.start, a) <= 0 ||
                            RVector::getDotProduct(next.end - meeting, b) <= 0;
    if (!turnsRound) previous.end = next.start = meeting;
  }
}

RPolyline buildWidthOutline(const RPolyline& part, bool closed) {
  QList<Piece> left, right;
  for (int i = 0; i < part.countSegments(); ++i) {
    const double startWidth = std::max(0.0, part.getStartWidthAt(i)),
                 endWidth = std::max(0.0, part.getEndWidthAt(i));
    const QSharedPointer<RShape> segment = part.getSegmentAt(i);
    if (isLine(segment))
      addLineSides(*segment, startWidth, endWidth, left, right);
    else
      addArcSides(static_cast<const RArc&>(*segment), startWidth, endWidth, left, right);
  }
  joinOffsetShapes(left, closed);
  joinOffsetShapes(right, closed);

  RPolyline outline;
  const auto append = [&outline](const Piece& piece) {
    if (!outline.isEmpty() &&
        outline.getVertexAt(outline.countVertices() - 1).equalsFuzzy(piece.start))
      outline.removeLastVertex();
    outline.appendVertex(piece.start, piece.bulge);
    outline.appendVertex(piece.end);
  };
  for (const Piece& piece : left) append(piece);
  for (int i = right.size() - 1; i >= 0; --i) append(right[i].reversed());
  outline.toLogicallyClosed();
  outline.setClosed(true);
  return outline;
}
}  // namespace

QList<RPolyline> RDwgPolylineProxy::getOutline(const RPolyline& polyline) try {
  bool closed = false;
  QList<RPolyline> contours = splitIntoParts(polyline, closed);
  for (RPolyline& part : contours)
    if (part.hasWidths()) part = buildWidthOutline(part, closed);
  return contours;
} catch (...) {
  return {};
}
