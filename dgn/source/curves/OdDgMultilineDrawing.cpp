// What a multiline looks like: its lines with their gaps, its caps and joints. Drawing and
// exploding both go through the same pieces.
#include <map>

#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/curves/OdDgMultiline.h"
#include "dgn/source/curves/OdDgPatternStroker.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/tables/OdDgLevelTable.h"

namespace {

constexpr uint32_t kMostLines = 32;  // that gaps and scales can name: a bit for each

// A point that the multiline goes through.
struct Corner {
  OdGePoint3d position;
  // These point into the element's own points, which have to stay unchanged as long as the layout
  // is used.
  std::vector<const OdDgMultilineBreak*> breaks;  // behind it
  // Usually not of unit length at a bend or a slanted end: multiplied by a line's offset, it gives
  // that line's place at the corner.
  OdGeVector3d across;                            // square to the way through it

  OdGePoint3d at(double offset) const { return position + across * offset; }
};

// The geometry that drawing, exploding and pattern boundaries share. With no corners there is
// nothing to draw, and callers must test that first: segments() would wrap below zero and next()
// would divide by zero.
struct Layout {
  OdGeVector3d normal;
  std::vector<double> offsets;
  // Indexes into the offsets, the least first: offsets 2, -1, 0 give 1, 2, 0. The offsets
  // themselves stay in the order of the profiles, since gaps and scales name lines by it.
  std::vector<size_t> order;  // by offset
  std::vector<Corner> corners;
  bool closed = false;
  // The distance near a point below which two places count as one.
  std::function<double(const OdGePoint3d&)> deviation;

  size_t lowest() const { return order.front(); }
  size_t highest() const { return order.back(); }
  size_t segments() const { return corners.size() - (closed ? 0 : 1); }
  const Corner& next(size_t i) const { return corners[(i + 1) % corners.size()]; }
  OdGePoint3d at(const Corner& c, size_t line) const { return c.at(offsets[line]); }
};

// Square to the line's way through a corner, as long as keeps the lines at their distance.
OdGeVector3d jointDirection(const OdGePoint3d& at, const OdGePoint3d& next,
                            const OdGePoint3d& previous, const OdGeVector3d& normal) {
  // At the end of an open multiline the corner stands in for its missing neighbour, so one of the
  // two directions is zero and is replaced by the other.
  OdGeVector3d arriving = at - previous, leaving = next - at;
  if (arriving.isZeroLength()) arriving = leaving;
  if (leaving.isZeroLength()) leaving = arriving;
  arriving.normalizeSafe();
  leaving.normalizeSafe();
  OdGeVector3d along = (arriving + leaving) / 2;
  if (along.length() < 0.001) along = arriving.cross(normal);  // it turns back on itself
  OdGeVector3d across = normal.cross(along);
  across.normalizeSafe();
  // Stretched so that the lines keep their distance from both legs. For a left turn from (1,0,0)
  // to (0,1,0) about +Z, the unit vector (-0.707, 0.707, 0) is divided by 0.707 to give (-1, 1,
  // 0), and a line at offset 2 passes the corner at (-2, 2, 0), which is 2 from each leg. The
  // floor of 0.01 keeps the result at most 100 long where the way nearly turns back.
  return across / std::max(across.dot(normal.cross(arriving)), 0.01);
}

// Without corners when there is nothing to draw.
Layout layOut(const OdDgMultiline& e, const std::function<double(const OdGePoint3d&)>& deviation) {
  Layout l;
  l.deviation = deviation;
  l.normal = e.getZVector();
  if (!l.normal.normalizeSafe() || e.profiles().empty()) return l;
  for (const OdDgMultilineProfile& p : e.profiles()) {
    l.order.push_back(l.offsets.size());
    l.offsets.push_back(p.offset);
  }
  // Stable, so that lines with equal offsets stay in the order of their profiles.
  std::stable_sort(l.order.begin(), l.order.end(),
                   [&l](size_t a, size_t b) { return l.offsets[a] < l.offsets[b]; });
  if (e.getApplyJustificationFlag()) {
    const double low = l.offsets[l.lowest()], high = l.offsets[l.highest()];
    // Offsets -1, 0, 3 are moved by 1, 3 or -1 for the values 1, 2 and 3; the middle case gives
    // -2, -1, 2. A value above 3 moves nothing. All lines move alike, so the order found above
    // still holds.
    const double shifts[] = {0, (low + high) / 2, high, low};
    const double shift = e.getJustification() < 4 ? shifts[e.getJustification()] : 0;
    for (double& offset : l.offsets) offset -= shift;
  }

  const auto apart = [&](const OdGePoint3d& a, const OdGePoint3d& b) {
    // The cross product with the unit normal drops any height along it, so points straight above
    // one another count as the same.
    return l.normal.cross(b - a).length() > std::max(deviation(b), kGeTol);
  };
  std::vector<Corner>& corners = l.corners;
  for (const OdDgMultilinePoint& p : e.points()) {
    // A point too near to the last corner makes none of its own, but its breaks are kept and then
    // count from that corner.
    if (corners.empty() || apart(corners.back().position, p.position))
      corners.push_back({p.position, {}, {}});
    for (const OdDgMultilineBreak& b : p.breaks) corners.back().breaks.push_back(&b);
  }
  // Two corners enclose nothing, so the flag is ignored for them.
  l.closed = e.getClosedFlag() && corners.size() > 2;
  if (l.closed && !apart(corners.back().position, corners.front().position)) {
    // The first point once more.
    const std::vector<const OdDgMultilineBreak*> breaks = corners.back().breaks;
    corners.front().breaks.insert(corners.front().breaks.end(), breaks.begin(), breaks.end());
    corners.pop_back();
  }
  const size_t n = corners.size();
  // A single place has no direction to draw lines in.
  if (n < 2) corners.clear();
  for (size_t i = 0; i < corners.size(); ++i) {
    Corner& c = corners[i];
    const OdGePoint3d previous = i || l.closed ? corners[(i + n - 1) % n].position : c.position;
    const OdGePoint3d next = i + 1 < n || l.closed ? corners[(i + 1) % n].position : c.position;
    c.across = jointDirection(c.position, next, previous, l.normal);
  }
  return l;
}

// One stroke with one look, the unit in which drawing and exploding receive the multiline. When
// handed out, an arc has exactly three points and a line has two or more.
struct Piece {
  OdDgMultilineSymbology symbology;
  double lineStyleScale = 1;
  bool isArc = false;  // through its three points
  OdGePoint3dArray points;
};

using EachPiece = std::function<void(const Piece&)>;

// Lets the lines of a layout end where slanted caps are, and makes the pieces.
class Pieces {
 public:
  // Changes the layout that it is given: the end corners of an open multiline are slanted by the
  // cap angles. Whoever reads the layout afterwards sees the slanted ends. The element and the
  // layout are held by reference and must outlive this object, and the layout needs its corners.
  Pieces(const OdDgMultiline& element, Layout& layout, EachPiece each)
      : element_(element), layout_(layout), each_(std::move(each)) {
    readLineStyleScales();
    if (layout.closed) return;
    skew(0, element.getOriginCapAngle());
    skew(layout.corners.size() - 1, element.getEndCapAngle());
  }

  void make() {
    for (size_t i = 0; i < layout_.offsets.size(); ++i) line(i);
    const std::vector<Corner>& corners = layout_.corners;
    const size_t last = corners.size() - 1;
    // A closed multiline has a joint at every corner, an open one only between its ends: of four
    // corners, all four or just the middle two.
    for (size_t i = layout_.closed ? 0 : 1; i < last + layout_.closed; ++i)
      cap(OdDgMultiline::kJointCap, corners[i], {});
    if (layout_.closed) return;
    // The last argument points away from the multiline, so that the arcs bulge outwards.
    cap(OdDgMultiline::kStartCap, corners[0], corners[0].position - corners[1].position);
    cap(OdDgMultiline::kEndCap, corners[last], corners[last].position - corners[last - 1].position);
  }

 private:
  // Of the lines, then of the caps in their order.
  void readLineStyleScales() {
    for (const OdDgAttributeLinkagePtr& l :
         element_.getLinkages(OdDgLineStyleModificationLinkage::kPrimaryId)) {
      if (!l->isKindOf(OdDgLineStyleModificationLinkage::rxClass())) continue;
      const auto& change = static_cast<OdDgLineStyleModificationLinkage&>(*l);
      if (!change.hasMultilineTarget()) continue;
      // Zero stands for a set of lines, named by their bits. Other values number the caps from 1,
      // so 1 lands on entry 32, which cap() looks up for the start cap.
      if (const uint32_t cap = change.getMultilineTarget())
        scales_[kMostLines + cap - 1] = change.getScale();
      else
        for (uint32_t i : change.getMultilineLines()) scales_[i] = change.getScale();
    }
  }
  double scale(uint32_t entry) const {
    const auto it = scales_.find(entry);
    return it == scales_.end() ? 1 : it->second;
  }

  // Whether there is room for a cap.
  bool isSeen(const Corner& c) const {
    // Measured between the outermost lines: a single line, or lines closer than the deviation,
    // leave no room.
    const OdGePoint3d low = layout_.at(c, layout_.lowest());
    return layout_.offsets.size() > 1 &&
           low.distanceTo(layout_.at(c, layout_.highest())) >= layout_.deviation(low);
  }

  void skew(size_t corner, double angle) {
    if (!isSeen(layout_.corners[corner])) return;
    // An angle near zero would send the ends off to infinity, and a right angle needs no slant.
    if (std::fabs(std::sin(angle)) <= kGeTol || angle == kPi / 2) return;
    // The segment that touches this end: the first one for corner 0, otherwise the one before the
    // corner.
    const size_t from = corner ? corner - 1 : 0;
    const OdGeVector3d along =
        (layout_.corners[from + 1].position - layout_.corners[from].position).normal();
    // Moves each line's end along its own direction in proportion to its offset, so the distance
    // between lines doesn't change. At 45 degrees a line at offset 2 shifts by 2 along the
    // segment, and one at -2 shifts by 2 the other way.
    layout_.corners[corner].across += along / std::tan(angle);
  }

  // Where breaks leave a line between two corners, from 0 at the first of them.
  std::vector<OdGeInterval> visible(size_t segment, size_t line, const OdGeInterval& whole) const {
    // The gaps are cut out of the whole in one sweep. From a whole of 0 to 10, gaps of 2 to 5 and
    // 4 to 6 leave 0 to 2 and 6 to 10.
    std::vector<OdGeInterval> gaps, parts;
    for (const OdDgMultilineBreak* b : layout_.corners[segment].breaks)
      if (line < kMostLines && b->lines >> line & 1)
        gaps.push_back({b->flags == b->kFromStart ? -1e100 : b->offset,
                        b->flags == b->kToEnd ? 1e100 : b->offset + b->length});
    // The sweep below relies on this order, as it never goes back.
    std::sort(gaps.begin(), gaps.end(),
              [](const OdGeInterval& a, const OdGeInterval& b) { return a.lower < b.lower; });
    double from = whole.lower;
    for (const OdGeInterval& gap : gaps) {
      if (gap.lower > from) parts.push_back({from, std::min(gap.lower, whole.upper)});
      // Only ever grows, so a gap inside or overlapping an earlier one can't bring back what that
      // one removed.
      from = std::max(from, gap.upper);
      if (from >= whole.upper) return parts;
    }
    parts.push_back({from, whole.upper});
    return parts;
  }

  // Follows one line through all segments and collects it in a single polyline for as long as each
  // part starts where the last one ended. A gap hands out what has been gathered and starts anew,
  // so a line style runs on around corners but not across gaps.
  void line(size_t i) {
    Piece piece;
    piece.symbology = element_.profiles()[i].symbology;
    piece.lineStyleScale = i < kMostLines ? scale(uint32_t(i)) : 1;
    const auto finish = [&] {
      if (piece.points.size() > 1) each_(piece);
      piece.points.clear();
    };
    for (size_t s = 0; s < layout_.segments(); ++s) {
      const Corner &from = layout_.corners[s], &to = layout_.next(s);
      const OdGeVector3d along = (to.position - from.position).normal();
      const OdGePoint3d start = layout_.at(from, i), end = layout_.at(to, i);
      // On the inside of a sharp corner a line may run backwards.
      const double a = (start - from.position).dot(along), b = (end - from.position).dot(along);
      // The way along the line for each unit along the segment, which is the measure that breaks
      // use. A line with no extent along the segment gets a zero step instead of a division by
      // zero.
      const OdGeVector3d step =
          std::fabs(b - a) > kGeTol ? (end - start) / (b - a) : OdGeVector3d();
      for (const OdGeInterval& part : visible(s, i, {std::min(a, b), std::max(a, b)})) {
        // The intervals run upwards even when the line runs backwards. With a = 6 and b = 4 the
        // part from 4 to 6 is taken from its upper end, which gives the start first and then the
        // end.
        const OdGePoint3d first = start + step * ((a <= b ? part.lower : part.upper) - a),
                          last = start + step * ((a <= b ? part.upper : part.lower) - a);
        if (piece.points.isEmpty() || !piece.points.last().isEqualTo(first)) {
          finish();
          piece.points.append(first);
        }
        piece.points.append(last);
      }
    }
    finish();
  }

  // The points are given for both halves, as each may have the colour of the line that it meets.
  void halves(Piece cap, size_t low, size_t high) {
    // Takes an odd number of points, three for a straight cap and five for an arc, so that both
    // halves share the middle one. Five points split into two arcs of three points each.
    const OdGePoint3dArray p = cap.points;
    const int middle = p.size() / 2;
    if (!cap.symbology.has(OdDgMultilineSymbology::kCapColorFromProfiles)) {
      cap.points = {p.first(), p.last()};
      if (cap.isArc) cap.points.insertAt(1, p.at(middle));
      return each_(cap);
    }
    for (const size_t profile : {low, high}) {
      const OdDgMultilineSymbology& line = element_.profiles()[profile].symbology;
      // The flag is copied along with the colour: if the line has no colour of its own, its half
      // falls back to the element's, just as the line does.
      cap.symbology.set(line.kUseColor, line.has(line.kUseColor));
      cap.symbology.color = line.color;
      cap.points.clear();
      for (int i = 0; i <= middle; ++i) cap.points.append(p.at(profile == low ? i : middle + i));
      each_(cap);
    }
  }

  void cap(OdDgMultiline::Cap which, const Corner& at, const OdGeVector3d& outwards) {
    const OdDgMultilineSymbology& s = which == OdDgMultiline::kStartCap ? element_.getStartCap()
                                      : which == OdDgMultiline::kEndCap ? element_.getEndCap()
                                                                        : element_.getJointCap();
    // Joints are drawn without this test of the width.
    if (which != OdDgMultiline::kJointCap && !isSeen(at)) return;
    const double lineStyleScale = scale(kMostLines + uint32_t(which));
    const size_t n = layout_.order.size();
    // Pairs the lines from the outside in: of four, the first with the last and then the inner
    // two. With an odd number the middle line has no partner and gets no arc.
    for (size_t i = 0; i < n / 2; ++i) {
      const size_t low = layout_.order[i], high = layout_.order[n - 1 - i];
      const OdGePoint3d a = layout_.at(at, low), b = layout_.at(at, high);
      const OdGeVector3d half = (b - a) / 2;
      // Only the outermost pair gets the straight cap, which thus crosses all the lines.
      if (!i && s.has(s.kCapLine)) halves({s, lineStyleScale, false, {a, a + half, b}}, low, high);

      if (which == OdDgMultiline::kJointCap || !s.has(i ? s.kCapInnerArcs : s.kCapOuterArc))
        continue;
      OdGeVector3d out = layout_.normal.cross(half);
      if (!out.normalizeSafe()) continue;
      // Turned to the outer side and given the radius as its length. With a normal of +Z and half
      // = (0,1,0) the cross product is (-1,0,0): right for a start cap that faces -X, and reversed
      // for an end cap that faces +X.
      out *= out.dot(outwards) < 0 ? -half.length() : half.length();
      const OdGePoint3d middle = a + half;
      // Puts the two points in between on the circle at 45 degrees: out and half are square to
      // each other and of equal length, so their sum is longer by the root of 2, which this factor
      // takes back.
      const double quarter = std::sqrt(0.5);
      halves(
          {s,
           lineStyleScale,
           true,
           {a, middle + (out - half) * quarter, middle + out, middle + (out + half) * quarter, b}},
          low, high);
    }
  }

  const OdDgMultiline& element_;
  Layout& layout_;
  const EachPiece each_;
  // By entry: below 32 the line's index, from 32 on the caps in the order of the Cap enum. An
  // entry that is missing means a scale of 1.
  std::map<uint32_t, double> scales_;
};

// Level 0, an element outside a database and an entry that the level table doesn't know all lead
// to the element's own level.
OdDgElementId levelOf(const OdDgMultiline& e, const OdDgMultilineSymbology& s) {
  if (!e.database() || !s.level) return e.getLevelId();
  const OdDgElementId id = e.database()->getLevelTable()->getRecordIdByEntryId(s.level);
  return id.isNull() ? e.getLevelId() : id;
}

// A plot style with a fixed line style brings its own scale, which then replaces that of the
// piece.
double multilineLineTypeScale(double own, const OdGiSubEntityTraits& traits) {
  const auto* plot = plotStyleContextFromTraits(traits);
  return plot && plot->getFixedLineStyleFlag() ? plot->getFixedLineStyle().scale : own;
}

// Whatever the piece doesn't claim by a flag comes from the element. toElement follows the same
// rule when it explodes, so a change here belongs there too.
void setTraits(const OdDgMultiline& e, const Piece& piece, OdGiSubEntityTraits& traits) {
  const OdDgMultilineSymbology& s = piece.symbology;
  const OdDgElementId level = levelOf(e, s);
  traits.set(&OdGiTraits::layer, OdGiId(level));
  e.setPartTraits({s.has(s.kUseColor) ? s.color : e.getColorIndex(),
                   s.has(s.kUseStyle) ? s.style : e.getLineStyleEntryId(),
                   s.has(s.kUseWeight) ? s.weight : e.getLineWeight(),
                   multilineLineTypeScale(piece.lineStyleScale, traits)},
                  level.open<OdDgLevelTableRecord>(), traits);
}

}  // namespace

static OdDgElementPtr toElement(const OdDgMultiline& e, const Piece& piece) {
  const OdGePoint3dArray& p = piece.points;
  const bool is3d = e.is3dElement();
  OdGeCircArc3d arc;
  OdSmartPtr<OdDgCurveElement> part;
  // If the three points make no arc, the piece goes on to the cases below and, having three
  // points, becomes a line string.
  if (piece.isArc && arc.set(p.at(0), p.at(1), p.at(2))) {
    part = odNewInForm<OdDgArc>(is3d).get();
    part->setFromGeCurve(arc);
  } else if (p.size() == 2) {
    part = odNewInForm<OdDgLine>(is3d).get();
    part->setFromGeCurve(OdGeLineSeg3d(p.at(0), p.at(1)));
  } else {
    part = odNewInForm<OdDgLineString>(is3d).get();
    part->setFromGeCurve(OdGePolyline3d(p));
  }
  const OdDgMultilineSymbology& s = piece.symbology;
  // Copies the element's look first; the lines below then replace what the piece sets for itself.
  part->copySymbologyFrom(e);
  part->setLevelId(levelOf(e, s));
  if (s.has(s.kUseColor)) part->setColorIndex(s.color);
  if (s.has(s.kUseWeight)) part->setLineWeight(s.weight);
  if (s.has(s.kUseStyle)) part->setLineStyleEntryId(s.style);
  // Asks the new element for its style, so this has to come after the style has been set, whether
  // from the multiline or from the piece.
  if (std::fabs(piece.lineStyleScale - 1) > kGeTol && part->getLineStyleEntryId() > 7) {
    OdDgLineStyleModificationLinkage change;
    change.setScale(piece.lineStyleScale);
    part->replaceLinkage(&change);
  }
  return part.get();
}

bool OdDgMultiline::worldDrawOwn(OdGiWorldDraw& draw) const {
  Layout layout = layOut(*this, [&draw](const OdGePoint3d& at) {
    return scaledDrawDeviation(draw, kOdGiCurveDeviation, at);
  });
  if (layout.corners.empty()) return true;
  const OdDgContextSymbologyFix fix(draw.subEntityTraits());
  OdGiSubEntityTraits& traits = draw.subEntityTraits();
  OdGiGeometry& out = draw.geometry();
  OdGiSavedTraits saved(traits);
  const size_t low = layout.lowest(), high = layout.highest();
  // Made before the fill and the thickness, because the constructor slants the ends in the layout
  // that both of them read. The pieces themselves are drawn last, after the fill.
  Pieces pieces(*this, layout, [&](const Piece& piece) {
    setTraits(*this, piece, traits);
    const OdGePoint3dArray& p = piece.points;
    if (piece.isArc)
      out.circularArc(p.at(0), p.at(1), p.at(2));
    else
      out.polyline(p.size(), p.getPtr());
  });

  if (traits.get().drawFlags & OdGiTraits::kFillInSecondaryColor && showsFill(draw)) {
    OdGiSavedTraits beforeFill(traits);
    traits.set(&OdGiTraits::fillType, kOdGiFillAlways);
    traits.set(&OdGiTraits::color, traits.get().secondaryColor);
    // Each piece would be outlined otherwise.
    traits.set(&OdGiTraits::drawFlags, traits.get().drawFlags & ~OdGiTraits::kFillInSecondaryColor);
    // Every segment is filled as a four-sided area of its own between the outermost lines, so gaps
    // in the lines don't show in the fill.
    for (size_t i = 0; i < layout.segments(); ++i) {
      const Corner &a = layout.corners[i], &b = layout.next(i);
      const OdGePoint3d area[] = {layout.at(a, low), layout.at(a, high), layout.at(b, high),
                                  layout.at(b, low)};
      out.polygon(4, area);
    }
  }

  // Thickness goes to the outermost lines and, when open, to the two ends, each extruded along the
  // normal; the lines between get none.
  if (std::fabs(getThickness()) > kGeTol) {
    for (const size_t line : {low, high}) {
      OdGePoint3dArray points;
      for (const Corner& c : layout.corners) points.append(layout.at(c, line));
      // Copied first, as appending may move the storage that the reference points into.
      if (layout.closed) points.append(OdGePoint3d(points.first()));
      out.polyline(points.size(), points.getPtr(), &layout.normal);
    }
    for (const Corner* c : {&layout.corners.front(), &layout.corners.back()}) {
      const OdGePoint3d end[] = {layout.at(*c, low), layout.at(*c, high)};
      if (!layout.closed) out.polyline(2, end, &layout.normal);
    }
  }

  pieces.make();
  drawElementPatterns(*this, draw);
  return true;
}

OdResult OdDgMultiline::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  const size_t before = into.size();
  // Exploding has no view to take a deviation from, so only points that practically coincide are
  // merged.
  Layout layout = layOut(*this, [](const OdGePoint3d&) { return kGeTol; });
  if (!layout.corners.empty())
    Pieces(*this, layout, [&](const Piece& piece) {
      into.push_back(toElement(*this, piece));
    }).make();
  // The list may already hold elements from the caller, hence the comparison with its former size.
  return into.size() > before ? eOk : eCannotExplodeEntity;
}

// Runs along one line and back along the other, then closes the loop with its first point. No
// Pieces object is made here, so the cap angles have no influence on the ends.
OdGePoint3dArray OdDgMultiline::getPatternBoundary(double deviation, int line,
                                                   int otherLine) const {
  const Layout layout = layOut(*this, [=](const OdGePoint3d&) { return deviation; });
  OdGePoint3dArray loop, back;
  const int n = int(layout.offsets.size());
  if (layout.corners.empty() || n < 2) return loop;
  // The range is checked only for two different lines: two equal numbers select the outermost
  // lines, whether or not such a line exists.
  if (line != otherLine && (std::max(line, otherLine) >= n || std::min(line, otherLine) < 0))
    return loop;
  size_t low = size_t(line), high = size_t(otherLine);
  if (line == otherLine) low = layout.lowest(), high = layout.highest();
  // Ordered by offset, so the loop runs the same way round whichever line is named first, and the
  // width tested next can't be negative.
  if (layout.offsets[low] > layout.offsets[high]) std::swap(low, high);
  if (layout.offsets[high] - layout.offsets[low] <= kGeTol) return loop;
  // A closed multiline visits its first corner twice, which makes both sides full rings joined at
  // a seam. Four corners then give 5 + 5 + 1 = 11 points; an open one with three corners gives 3 +
  // 3 + 1 = 7.
  for (size_t i = 0; i < layout.corners.size() + layout.closed; ++i) {
    const Corner& c = layout.corners[i % layout.corners.size()];
    loop.append(layout.at(c, low));
    back.append(layout.at(c, high));
  }
  std::reverse(back.begin(), back.end());
  loop.append(back);
  loop.append(OdGePoint3d(loop.first()));
  return loop;
}

OdGePoint3dArray OdDgMultiline::getAreaBoundary(double deviation,
                                                OdDgMultilineRange between) const {
  return getPatternBoundary(deviation, int(between.low), int(between.high));
}
