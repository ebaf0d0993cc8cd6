/*
 * Records what a drawable draws and replays it at places along a line. The constructor runs the
 * drawable through a Recorder, which fills shapes_ and extents_. draw then finds a Stand with
 * onStroke or onLine, builds the matrix to the world, asks cut for a stroke how much of the symbol
 * lies on the line, and lets show replay the shapes under that matrix and clip. Drawing changes
 * nothing in the symbol, so one can serve many places.
 */
#include "kit/graphics/OdGiDgLineSymbol.h"

#include "kit/graphics/OdGiDgLinetyper.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"
#include "kit/graphics/OdGiTextStyle.h"

using Symbol = OdGiDgLinetypeStroke::Symbol;
using Stroke = OdGiDgLinetypeStroke;

struct OdGiDgLineSymbol::Recorder : OdGiGeometrySimplifier {
  explicit Recorder(OdGiDgLineSymbol& symbol) : symbol(symbol) {}
  void add(int count, const OdGePoint3d* points, std::function<void(OdGiGeometry&)> draw) {
    for (int i = 0; i < count; ++i) symbol.extents_.addPoint(points[i]);
    symbol.shapes_.push_back({traits(), std::move(draw)});
  }

  void polylineOut(int count, const OdGePoint3d* points) override {
    // The points are copied because the closure runs long after this call, when the caller's array
    // may be gone.
    add(count, points, [line = std::vector<OdGePoint3d>(points, points + count)](OdGiGeometry& g) {
      g.polyline(int(line.size()), line.data());
    });
  }
  void polygonOut(int count, const OdGePoint3d* points) override {
    add(count, points, [area = std::vector<OdGePoint3d>(points, points + count)](OdGiGeometry& g) {
      g.polygon(int(area.size()), area.data());
    });
  }
  void shellOut(int count, const OdGePoint3d* points, int faceListSize, const int* faceList,
                const OdGiEdgeData* edges, const OdGiFaceData* faces,
                const OdGiVertexData*) override {
    add(count, points,
        [all = std::vector<OdGePoint3d>(points, points + count),
         list = std::vector<int>(faceList, faceList + faceListSize),
         edges = edges ? *edges : OdGiEdgeData(),
         faces = faces ? *faces : OdGiFaceData()](OdGiGeometry& g) {
          g.shell(int(all.size()), all.data(), int(list.size()), list.data(), &edges, &faces);
        });
  }
  void textOut(const OdGePoint3d& position, const OdGeVector3d& normal,
               const OdGeVector3d& direction, const OdString& text, bool raw,
               const OdGiTextStyle* style) override {
    // Only the position counts for the extents, so the width of a text plays no part in clipping.
    add(1, &position, [=, style = style ? *style : OdGiTextStyle()](OdGiGeometry& g) {
      g.text(position, normal, direction, text, raw, &style);
    });
  }

  OdGiDgLineSymbol& symbol;
};

OdGiDgLineSymbol::OdGiDgLineSymbol(const OdGiDrawable& drawable, OdGiContext* context) {
  Recorder recorder(*this);
  OdGiBaseVectorizer vectorizer(recorder, context);
  vectorizer.linetyper().turnOff();  // a symbol may be drawn in the very style that it is a part of
  vectorizer.draw(drawable);
}

void OdGiDgLineSymbol::show(const OdGiCommonDraw& target, uint32_t flags) const {
  OdGiSubEntityTraits& current = target.subEntityTraits();
  const OdGiSavedTraits saved(current);
  const OdGiTraits line = current.get(), untouched;
  for (const Shape& shape : shapes_) {
    OdGiTraits traits = line;
    traits.linetype = nullptr;
    traits.fillType = shape.traits.fillType;
    traits.drawFlags = shape.traits.drawFlags;
    if (flags & Stroke::kOwnColor) {
      // What says nothing about its colour has that of the line.
      if (shape.traits.color != untouched.color) traits.color = shape.traits.color;
      traits.secondaryColor = shape.traits.secondaryColor;
    } else {
      // The secondary colour is not taken over here, so a fill in it would show that of the line.
      traits.drawFlags &= ~uint32_t(OdGiTraits::kFillInSecondaryColor);
    }
    if (flags & Stroke::kOwnWeight) traits.lineWeight = shape.traits.lineWeight;
    current.setAll(traits);
    shape.draw(target.geometry());
  }
}

static OdGeVector3d directionAtCorner(const OdGiDgLinePath& line, double at) {
  // The tolerance steps past the corner itself, so i is its index: with places 0, 3 and 7, at 3
  // gives 1. The place must be that of an inner point, or p[i - 1] or p[i + 1] would not exist.
  const auto next = std::upper_bound(line.places().begin(), line.places().end(), at + kGeTol);
  const size_t i = size_t(next - line.places().begin()) - 1;
  const std::vector<OdGePoint3d>& p = line.points();
  OdGeVector3d middle = (p[i] - p[i - 1]).normal() + (p[i + 1] - p[i]).normal();
  return middle.normalizeSafe() ? middle : line.direction(at);
}

// The way that a symbol's X axis points.
static OdGeVector3d turned(const OdGeVector3d& along, const OdGeVector3d& normal, uint32_t flags) {
  if (flags & Stroke::kNotTurned) return normal.perpVector();
  // The first part that isn't 0 decides: (-1,0,0) is turned to (1,0,0), and (0,-1,0) to (0,1,0).
  if (flags & Stroke::kUpright)
    for (double part : {along.x, along.y, along.z})
      if (std::fabs(part) > kGeTol) return part < 0 ? -along : along;
  return along;
}

// Where a symbol stands, and how it is stretched along the line.
struct OdGiDgLineSymbol::Stand {
  OdGePoint3d origin;
  OdGeVector3d along;
  double stretch = 1;
};

OdGiDgLineSymbol::Stand OdGiDgLineSymbol::onLine(const Place& place, double size) {
  const uint32_t flags = place.stroke.symbol.flags;
  Stand stand{place.line.point(place.from), place.line.direction(place.from)};
  if (flags & Stroke::kAtOrigin) return stand;
  // Moves back by one unit of the symbol, so that one drawn from 0 to 1 ends where the line does.
  if (flags & Stroke::kAtEnd)
    stand.origin -= stand.along * size;
  else if (flags & Stroke::kAtVertices)
    stand.along = directionAtCorner(place.line, place.from);
  return stand;
}

std::optional<OdGiDgLineSymbol::Stand> OdGiDgLineSymbol::onStroke(const Place& place) {
  const OdGiDgLinePath& line = place.line;
  const Stroke& stroke = place.stroke;
  const bool isInMiddle = stroke.symbol.strokeMode == Symbol::kAtStrokeMiddle;
  const double part = isInMiddle ? 0.5 : stroke.symbol.strokeMode == Symbol::kAtStrokeEnd ? 1 : 0;
  const double at = place.from + (place.to - place.from) * part;
  // A stroke may stick out of the line while its symbol is still on it: from -2 to 4, a symbol at
  // the start is left out and one in the middle stands at 1.
  if (at < -kGeTol || at > line.length() + kGeTol) return {};
  Stand stand{line.point(at), line.direction(at)};
  const OdGePoint3d start = line.point(place.from);
  const OdGeVector3d chord = line.point(place.to) - start;
  // Only a symbol in the middle of an ordinary stroke follows the curve; the others stand on the
  // straight line between the stroke's ends.
  if (!isInMiddle || stroke.flags & Stroke::kChord) {
    stand.origin = start + chord * part;
    if (chord.length() > kGeTol) stand.along = chord.normal();
  }
  const double own = stroke.length * place.scale;
  // A stroke of 4 that was laid out 3 long shrinks its symbol to 0.75.
  if (!(stroke.symbol.flags & Stroke::kNotStretched))
    stand.stretch = place.isOwnLength || own <= kGeTol ? place.stretch : chord.length() / own;
  return stand;
}

void OdGiDgLineSymbol::draw(const OdGiCommonDraw& target, const Place& place) const {
  const Symbol& symbol = place.stroke.symbol;
  if (!extents_.isValidExtents()) return;
  // The symbol's scale divides: 2 for the style and 4 for the symbol give 0.5. One near 0 counts
  // as 1.
  const double size = place.scale / (std::fabs(symbol.scale) > kGeTol ? symbol.scale : 1);
  const bool isOnStroke = place.to > place.from;
  const std::optional<Stand> stand = isOnStroke ? onStroke(place) : onLine(place, size);
  if (!stand) return;

  const OdGeVector3d& normal = place.line.normal();
  OdGeVector3d x = turned(stand->along, normal, symbol.flags), y = normal.cross(x);
  // A direction along the normal leaves no y, so an x across the normal is taken instead.
  if (y.length() <= kGeTol) y = normal.cross(x = normal.perpVector());
  // Applied from the last factor to the first: scaled, moved by the offset, turned, then set on
  // the line. So the offset turns with the angle, and it follows the style's scale but not the
  // symbol's own.
  const OdGeMatrix3d toWorld =
      OdGeMatrix3d::coordSystem(stand->origin, x, y, normal) *
      OdGeMatrix3d::rotation(symbol.angle, OdGeVector3d::kZAxis) *
      OdGeMatrix3d::translation(OdGeVector3d(symbol.offset.x, symbol.offset.y, 0) * place.scale) *
      OdGeMatrix3d::scaling({size * stand->stretch, size, 1});
  OdGiClipBoundary boundary;
  const Seen seen = isOnStroke ? cut(place, stand->origin, stand->along, toWorld, boundary) : kAll;
  if (seen == kNothing) return;
  const OdGiPushedTransform placed(target.geometry(), toWorld);
  const OdGiPushedClip clipped(target.geometry(), seen == kPart ? &boundary : nullptr);
  show(target, symbol.flags);
}

// At the ends of the line, where the symbol stands over them.
OdGiDgLineSymbol::Seen OdGiDgLineSymbol::cut(const Place& place, const OdGePoint3d& origin,
                                             const OdGeVector3d& along, const OdGeMatrix3d& toWorld,
                                             OdGiClipBoundary& boundary) const {
  const OdGiDgLinePath& line = place.line;
  const OdGeMatrix3d fromLine =
      OdGeMatrix3d::coordSystem(origin, along, line.normal().cross(along), line.normal());
  OdGeMatrix3d toLine, toSymbol;
  if (!fromLine.inverse(toLine) || !toWorld.inverse(toSymbol)) return kAll;
  OdGeExtents3d box = extents_;
  box.transformBy(toLine * toWorld);
  // A margin of half the box keeps the sides that aren't cut clear of the symbol. With a box from
  // 0 to 4 and a line that starts at 1 under the stroke, left is 1 and right 6.
  const OdGeVector3d rim = (box.max - box.min) / 2;
  double left = box.min.x - rim.x, right = box.max.x + rim.x;
  if (place.from < -kGeTol) left = std::max(left, (toLine * line.point(0)).x);
  if (place.to > line.length() - kGeTol)
    right = std::min(right, (toLine * line.point(line.length())).x);
  // First, for a tick across the line has no width.
  if (left <= box.min.x + kGeTol && right >= box.max.x - kGeTol) return kAll;
  if (left >= box.max.x || right <= box.min.x) return kNothing;
  // Comes after the test above, so a symbol wholly off the line is dropped even with this flag.
  if (place.stroke.symbol.flags & Stroke::kNotClipped) return kAll;

  // The extra 1 gives the rectangle a height even where the box has none.
  const double low = box.min.y - rim.y - 1, high = box.max.y + rim.y + 1;
  for (const OdGePoint3d& corner : {OdGePoint3d(left, low, 0), OdGePoint3d(right, low, 0),
                                    OdGePoint3d(right, high, 0), OdGePoint3d(left, high, 0)})
    boundary.points.append((toSymbol * (fromLine * corner)).convert2d());
  return kPart;
}
