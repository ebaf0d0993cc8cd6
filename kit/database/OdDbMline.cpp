/*
 * Reads and writes multilines and their styles with one list of fields for both directions, works
 * out the joints of a multiline and breaks it up into simple entities. A vertex holds its point,
 * its direction, the miter on which the lines meet there, and a place on that miter for each
 * element of the style. Adding or transforming points marks the joints as stale; layOut() derives
 * them again from points and style before the object is written. Exploding needs them too and,
 * being const, works them out in a copy.
 */
#include "kit/database/OdDbMline.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbSolid.h"
#include "kit/database/OdDbSymbolTable.h"

ODRX_DEFINE(OdDbMlineStyle)
ODRX_DEFINE(OdDbMline)

void OdDbMlineStyle::fields(OdDbFields& f) {
  f.subclass("AcDbMlineStyle");
  f.text(2, name);
  // The description stands before the flags in DWG and behind them in DXF, so the order of these
  // lines is the order in the file.
  if (f.dwg()) f.text(3, description);
  f.int16(70, flags);
  if (f.dxf()) f.text(3, description);
  f.color(62, fillColor);
  f.angle(51, startAngle);
  f.angle(52, endAngle);
  int64_t n = int64_t(elements.size());
  if (f.dxf())
    f.int16(71, n);
  else
    f.byte(71, n);
  f.listItems(49, n, elements, [&](Element& e) {
    f.real(49, e.offset);
    f.color(62, e.color);
    // This changes the style itself: an element whose line type the file won't hold is by layer
    // from then on.
    if (!f.reading() && !f.holds(e.linetype)) e.linetype = f.database()->getLinetypeByLayerId();
    if (f.dxf()) {
      f.record(6, e.linetype, OdDbFields::kLinetypes);
    } else if (f.since(OdDb::kR2018)) {
      f.ref(6, e.linetype, OdDbFields::kHardPointer);
    } else {
      // The place in the table of line types; 32767 is by layer, 32766 by block.
      constexpr int kByLayer = 32767, kByBlock = 32766;
      const OdDbDatabase& db = *f.database();
      const OdDbSymbolTable* linetypes = db.table(OdDbFields::kLinetypes);
      const std::vector<OdDbObjectId> all =
          linetypes ? linetypes->records() : std::vector<OdDbObjectId>();
      // When writing, the loop replaces only kByLayer, so by block stays and the first match wins:
      // the third record of the table gives 2. When reading, the loop is skipped and the number
      // comes from the file; one outside the table, 32767 among them, ends as by layer.
      int index = e.linetype == db.getLinetypeByBlockId() ? kByBlock : kByLayer;
      for (size_t i = 0; !f.reading() && i < all.size(); ++i)
        if (all[i] == e.linetype && index == kByLayer && e.linetype != db.getLinetypeByLayerId())
          index = int(i);
      f.int16(6, index);
      if (f.reading())
        e.linetype = index == kByBlock                          ? db.getLinetypeByBlockId()
                     : index >= 0 && size_t(index) < all.size() ? all[size_t(index)]
                                                                : db.getLinetypeByLayerId();
    }
  });
}

const OdGePoint3d& OdDbMline::vertexAt(int index) const {
  if (index < 0 || index >= numVertices()) throw OdError_InvalidIndex();
  return vertices_[size_t(index)].point;
}

void OdDbMline::appendSeg(const OdGePoint3d& vertex) {
  vertices_.push_back({vertex, {}, {}, {}});
  isLaidOut_ = false;
}

void OdDbMline::layOut() {
  // Set even when there is too little to lay out. explode() calls itself on a laid-out copy and
  // would never end if the mark stayed off.
  isLaidOut_ = true;
  const auto* style = style_.get<OdDbMlineStyle>();
  const size_t n = vertices_.size();
  if (!style || n < 2) return;
  for (size_t i = 0; i < n; ++i) {
    // The last vertex of an open multiline points to itself. That gives no direction, as do two
    // equal points in a row, so the one before is taken over, or the X axis at the start.
    const size_t next = i + 1 < n ? i + 1 : isClosed() ? 0 : i;
    vertices_[i].direction = vertices_[next].point - vertices_[i].point;
    if (!vertices_[i].direction.normalizeSafe())
      vertices_[i].direction = i > 0 ? vertices_[i - 1].direction : OdGeVector3d::kXAxis;
  }
  double highest = -1e100, lowest = 1e100;
  for (const OdDbMlineStyle::Element& e : style->elements) {
    highest = std::max(highest, e.offset);
    lowest = std::min(lowest, e.offset);
  }
  // Moves all lines so that the chosen edge runs through the points. Offsets 0.5 and -0.5 become 0
  // and -1 for kTop, 1 and 0 for kBottom.
  const double shift = justification_ == kTop ? -highest : justification_ == kBottom ? -lowest : 0;
  for (size_t i = 0; i < n; ++i) {
    const OdGeVector3d& after = vertices_[i].direction;
    const bool hasBefore = i > 0 || isClosed();
    // The first vertex of a closed multiline comes after the last: with four vertices, 0 takes the
    // direction of 3.
    const OdGeVector3d before = hasBefore ? vertices_[(i + n - 1) % n].direction : after;
    const OdGeVector3d side = normal_.cross(after);
    // The sum of the perpendiculars of both segments halves the corner. Where the path turns
    // straight back they cancel out, and the perpendicular of the outgoing segment serves.
    OdGeVector3d miter = side + normal_.cross(i + 1 == n && !isClosed() ? after : before);
    if (!miter.normalizeSafe()) miter = side;
    // At the ends the caps may be slanted.
    if (!isClosed() && i == 0) miter = after.rotateBy(style->startAngle, normal_);
    // An angle of 90 degrees, the default of a style, turns the direction into its perpendicular
    // and gives a straight end.
    if (!isClosed() && i + 1 == n) miter = after.rotateBy(style->endAngle, normal_);
    vertices_[i].miter = miter;
    // The miter is longer than the perpendicular distance it spans. At a right angle the factor is
    // 0.707, so an offset of 0.5 lies 0.707 along the miter and the line keeps its distance. The
    // lower bound prevents a division by zero.
    const double slant = std::max(1e-6, std::fabs(miter.dot(side)));
    vertices_[i].cuts.clear();
    for (const OdDbMlineStyle::Element& e : style->elements)
      vertices_[i].cuts.push_back({{(e.offset + shift) * scale_ / slant, 0.0}, {}});
  }
}

void OdDbMline::fields(OdDbFields& f) {
  f.subclass("AcDbMline");
  // Must come before the counts below, which are taken from the cuts of the first vertex.
  if (!f.reading() && !isLaidOut_) layOut();
  OdGePoint3d start = vertices_.empty() ? OdGePoint3d() : vertices_.front().point;
  int64_t vertices = numVertices(),
          lines = vertices_.empty() ? 0 : int64_t(vertices_.front().cuts.size());
  if (f.dxf()) {
    const auto* style = style_.get<OdDbMlineStyle>();
    // Name and start point are derived when writing and dropped when reading: the reference under
    // 340 sets the style, and the vertices bring their own points.
    OdString styleName = style ? style->name : OdString("Standard");
    f.text(2, styleName);
    f.ref(340, style_, OdDbFields::kHardPointer);
    f.real(40, scale_);
    f.int16(70, justification_);
    f.int16(71, flags_);
    f.int16(72, vertices);
    f.int16(73, lines);
    f.point(10, start);
    f.vector(210, normal_);
  } else {
    f.real(40, scale_);
    f.byte(70, justification_);
    f.point(10, start);
    f.vector(210, normal_);
    f.int16(71, flags_);
    f.byte(73, lines);
    f.int16(72, vertices);
  }
  f.listItems(11, vertices, vertices_, [&](Vertex& v) {
    f.point(11, v.point);
    f.vector(12, v.direction);
    f.vector(13, v.miter);
    f.listItems(74, lines, v.cuts, [&](Vertex::Cuts& c) {
      int64_t n = c.lines.size(), fills = c.fill.size();
      f.int16(74, n);
      f.listItems(41, n, c.lines, [&](double& d) { f.real(41, d); });
      f.int16(75, fills);
      f.listItems(42, fills, c.fill, [&](double& d) { f.real(42, d); });
    });
  });
  if (f.dwg()) f.ref(340, style_, OdDbFields::kHardPointer);
}

OdResult OdDbMline::getGeomExtents(OdGeExtents3d& e) const {
  e = {};
  for (const Vertex& v : vertices_) {
    e.addPoint(v.point);
    // The first number of a cut is the line's place on the miter; the breaks behind it add nothing
    // to the extents.
    for (const Vertex::Cuts& c : v.cuts)
      if (!c.lines.isEmpty()) e.addPoint(v.point + v.miter * c.lines[0]);
  }
  return e.isValidExtents() ? eOk : eInvalidExtents;
}

OdResult OdDbMline::transformBy(const OdGeMatrix3d& m) {
  const OdGeVector3d x = normal_.perpVector();
  // Built from two transformed directions of the plane, so it stays perpendicular under uneven
  // scaling. A mirroring in X turns (0,0,1) into (0,0,-1), which keeps each line on its mirrored
  // side.
  OdGeVector3d normal = (m * x).cross(m * normal_.cross(x));
  // Nothing has been changed yet, so a failure leaves the multiline as it was.
  if (!normal.normalizeSafe()) return eDegenerateGeometry;
  for (Vertex& v : vertices_) v.point = m * v.point;
  scale_ *= (m * x).length();
  normal_ = normal;
  isLaidOut_ = false;
  return eOk;
}

OdResult OdDbMline::explode(std::vector<OdDbEntityPtr>& into) const {
  if (!isLaidOut_) {
    OdDbMline laidOut(*this);
    laidOut.layOut();
    return laidOut.explode(into);
  }
  const auto* style = style_.get<OdDbMlineStyle>();
  const size_t n = vertices_.size();
  if (n < 2) return eCannotExplodeEntity;
  // Four vertices make three pieces when open and four when closed; at() then wraps vertex 4 round
  // to 0.
  const size_t lines = vertices_[0].cuts.size(), pieces = n - !isClosed();
  const auto at = [this, n](size_t vertex, size_t line) {
    const Vertex& v = vertices_[vertex % n];
    const bool has = line < v.cuts.size() && !v.cuts[line].lines.isEmpty();
    return v.point + v.miter * (has ? v.cuts[line].lines[0] : 0);
  };
  const auto add = [&](const OdDbEntityPtr& piece, size_t line) {
    piece->setPropertiesFrom(this);
    if (style && line < style->elements.size()) {
      const OdDbMlineStyle::Element& e = style->elements[line];
      // By layer leaves the colour that the piece just got from the multiline.
      if (!e.color.isByLayer()) piece->setColor(e.color);
      if (e.linetype) piece->setLinetype(e.linetype);
    }
    into.push_back(piece);
  };
  const auto addLine = [&](const OdGePoint3d& from, const OdGePoint3d& to, size_t line) {
    const OdSmartPtr<OdDbLine> piece = odNew<OdDbLine>();
    piece->setStartPoint(from);
    piece->setEndPoint(to);
    add(piece, line);
  };

  // Fill, miters and caps span the outermost lines, so fewer than two lines, or no style, turn
  // them all off here.
  const int flags = style && lines > 1 ? style->flags : 0;
  for (size_t i = 0; i < pieces && flags & OdDbMlineStyle::kFillOn; ++i) {
    const OdSmartPtr<OdDbSolid> area = odNew<OdDbSolid>();
    area->setNormal(normal_);
    // A solid takes its corners in zigzag: the second pair runs the same way as the first, not
    // round the outline.
    const OdGePoint3d corners[] = {at(i, 0), at(i, lines - 1), at(i + 1, 0), at(i + 1, lines - 1)};
    for (int k = 0; k < 4; ++k) area->setPointAt(k, corners[k]);
    add(area, 0);
    // After add(), which may have set the colour of the first element.
    area->setColor(style->fillColor);
  }
  for (size_t line = 0; line < lines; ++line)
    for (size_t i = 0; i < pieces; ++i) addLine(at(i, line), at(i + 1, line), line);
  if (flags & OdDbMlineStyle::kShowMiters)
    for (size_t i = !isClosed(); i < pieces; ++i) addLine(at(i, 0), at(i, lines - 1), 0);
  if (isClosed()) return eOk;

  const auto cap = [&](size_t vertex, const OdGeVector3d& outwards, int line, int innerArcs,
                       int outerArc) {
    if (flags & line) addLine(at(vertex, 0), at(vertex, lines - 1), 0);
    // Pairs lines from the outside in: five lines give 0 with 4 and 1 with 3, and the middle one
    // gets no arc.
    for (size_t i = 0; i < lines / 2; ++i) {
      const OdGePoint3d from = at(vertex, i), to = at(vertex, lines - 1 - i);
      const OdGeVector3d half = (to - from) / 2;
      // As long as half the distance and perpendicular to it, so the arc through its tip is a half
      // circle; the sign is then chosen to bulge away from the multiline.
      OdGeVector3d out = normal_.cross(half);
      if (out.dot(outwards) < 0) out = -out;
      OdGeCircArc3d arc;
      if (flags & (i ? innerArcs : outerArc) && arc.set(from, from + half + out, to))
        add(odDbCurveOf(arc), i);
    }
  };
  using Style = OdDbMlineStyle;
  if (!(flags_ & kNoStartCaps))
    cap(0, -vertices_[0].direction, Style::kStartSquareCap, Style::kStartInnerArcs,
        Style::kStartRoundCap);
  if (!(flags_ & kNoEndCaps))
    cap(n - 1, vertices_[n - 1].direction, Style::kEndSquareCap, Style::kEndInnerArcs,
        Style::kEndRoundCap);
  return eOk;
}
