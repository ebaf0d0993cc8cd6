/*
 * Splits a line into the dashes, dots and symbols of the current line type and sends them to the
 * geometry of the attached target. applyLinetype comes first: it finds or loads the style and sets
 * the scale and flags that the rest reads. draw then works in two steps. layOut turns the
 * components into parts with one or more runs, and refuses the whole line if a pattern doesn't
 * fit; only then does drawPart walk the strokes of each run. Dashes are split where segments have
 * markers and end in emitDash, as a plain polyline or as an outline.
 */
#include "kit/graphics/OdGiDgLinetyper.h"

#include "kit/graphics/OdGiDgLineLayout.h"
#include "kit/graphics/OdGiDgWideDash.h"
#include "kit/runtime/OdLimits.h"

ODRX_DEFINE(OdGiDgLinetyper)

static OdGePoint3dArray lineOf(const OdGePoint3d& start, const OdGePoint3d& end) {
  OdGePoint3dArray line;
  line.append(start);
  line.append(end);
  return line;
}

// --- the current line type

void OdGiDgLinetyper::switchCache(bool on) {
  // A real change in either direction also drops the current line type, so applyLinetype has to be
  // called again before drawing; setting the same state twice changes nothing.
  if (std::exchange(isCacheOn_, on) != on) clearCache();
}

void OdGiDgLinetyper::clearCache() {
  cache_.clear();
  current_ = std::make_shared<Style>();
  // The id and scale are reset together with the style, because applyLinetype compares against
  // them. With the old id left here, asking for that line type again would keep the empty style.
  linetype_ = nullptr;
  flags_ = current_->flags;
  scale_ = 1;
}

std::shared_ptr<const OdGiDgLinetyper::Style> OdGiDgLinetyper::load(OdGiId linetype,
                                                                    double scale) const {
  const auto style = std::make_shared<Style>();
  OdGiContext* context = target_ ? target_->context() : nullptr;
  const OdGiDrawablePtr drawable = context && linetype ? context->openDrawable(linetype) : nullptr;
  // Without a target, context, id or drawable the style keeps its defaults: continuous, with a
  // ratio of 1.
  if (!drawable) return style;
  style->traits = OdGiDgLinetypeTraits(context);
  style->traits.setScale(scale);
  style->flags = drawable->setAttributes(style->traits);
  if (!(style->flags & kOdGiDgnLineStyle)) drawable->setAttributes(style->plainTraits);
  // The traits may end up with another scale than the one asked for. Asked for 2 and left with 3,
  // the ratio is 1.5, and a cached style applies it to later scales too. A scale near 0 isn't
  // divided by.
  if (std::fabs(scale) > kGeTol) style->scaleRatio = style->traits.getScale() / scale;
  if (style->traits.getComponents().empty() && !(style->flags & kOdGiNoLinetyping))
    style->flags |= kOdGiLinetypeContinuous;

  for (const Component& c : style->traits.getComponents())
    for (const Stroke& s : c.strokes) {
      // The entry goes in as null first. So a symbol that several strokes use is opened once, and
      // one that fails stays null, which drawSymbol skips.
      if (!s.symbol.id || !style->symbols.emplace(s.symbol.id, nullptr).second) continue;
      try {
        if (const OdGiDrawablePtr symbol = context->openDrawable(s.symbol.id))
          style->symbols[s.symbol.id] = std::make_shared<OdGiDgLineSymbol>(*symbol, context);
      } catch (const OdError&) {
        // A damaged symbol is left out.
      }
    }
  return style;
}

uint32_t OdGiDgLinetyper::applyLinetype(OdGiId linetype, double scale, double criterion) {
  modelScale_ = target_ ? target_->geometry().getModelToWorldTransform().scale() : 1;
  scale *= modelScale_;
  if (linetype != linetype_ || scale != scale_) {
    // With the cache on, styles are found by id alone and a new scale only changes scale_. With it
    // off, the map is emptied so that the drawable is asked again.
    if (!isCacheOn_) cache_.clear();
    std::shared_ptr<const Style>& known = cache_[linetype];
    if (!known) known = load(linetype, scale);
    current_ = known;
    linetype_ = linetype;
    scale_ = scale;
  }
  // The flags start again from the style on each call, since the criterion can change while the
  // line type stays. A pattern of length 0.5 at scale 2 and ratio 1 measures 1, too short for a
  // criterion of 1.5.
  flags_ = current_->flags;
  const double length = std::fabs(current_->traits.getPatternLength());
  if (flags_ & kOdGiLinetypeContinuous ||
      (length > kGeTol && length * scale_ * current_->scaleRatio < criterion))
    flags_ |= kOdGiLinetypeTooShort;
  return flags_;
}

// --- lines

double OdGiDgLinetyper::componentScale(const Component& c) const {
  const double scale = scale_ * current_->scaleRatio;
  const bool isByField = c.flags & c.kSizedByField;
  const bool isOfDevice =
      c.flags & c.kIgnoreModifiers &&
      (dgLinetypeTraits().getComponents().size() > 1 || (isByField && c.strokes.size() > 1));
  if (!isOfDevice) return scale;
  // applyLinetype has multiplied the model's scale into scale_, so it is divided out again here.
  if (!viewport) return std::fabs(scale / modelScale_);
  if (!isByField || viewport->deviceWidth == 0) return std::fabs(viewport->linetypeScale);
  // World units per pixel: a field of 200 by 100 on 1000 pixels gives 0.2.
  return std::fabs(std::max(viewport->fieldWidth, viewport->fieldHeight) / viewport->deviceWidth);
}

// What one component of the line type draws on a line.
struct OdGiDgLinetyper::Part {
  const Component& component;
  Run whole;
  std::vector<double> corners;  // behind the start of the line
  std::vector<std::pair<Run, OdGiDgLineLayout>> runs;
};

// Where the segments of a line end on the path that runs beside it.
static std::vector<double> segmentEndsOn(const OdGiDgLinePath& beside,
                                         const OdGiDgLinetyper::Line& line) {
  const std::vector<double>& places = beside.places();
  // The first place is the start of the line, which ends no segment.
  if (!line.segmentEnds) return {places.begin() + 1, places.end()};
  std::vector<double> ends;
  int at = 0;
  size_t distinct = 0;
  for (int end : *line.segmentEnds) {
    // Only steps with a length count as places. For points A, A, B, C and ends 2 and 3 the counts
    // are 1 and 2. The ends have to ascend, as the walk never goes back.
    for (; at < end; ++at) distinct += line.points[at].distanceTo(line.points[at + 1]) > kGeTol;
    ends.push_back(places[std::min(distinct, places.size() - 1)]);
  }
  return ends;
}

OdGiGeometry* OdGiDgLinetyper::activeGeometry() const {
  return target_ && isOn_ && !(flags_ & kOdGiNoLinetyping) ? &target_->geometry() : nullptr;
}

double OdGiDgLinetyper::deviation(const OdGePoint3d& at) const {
  // A list counts only if it reaches the entry for curves, at index 1; a shorter one is passed
  // over.
  if (deviations_.size() > kOdGiCurveDeviation) return deviations_[kOdGiCurveDeviation];
  return (deviation_ ? deviation_ : target_)->deviation(kOdGiCurveDeviation, at);
}

bool OdGiDgLinetyper::draw(const Line& line) {
  // The negated comparison refuses NaN as well as zero and negative scales.
  if (!activeGeometry() || !(scale_ * current_->scaleRatio > kGeTol)) return false;
  const OdGiSavedTraits saved(target_->subEntityTraits());
  const OdGiTraits traits = target_->subEntityTraits().get();
  std::vector<Part> parts;
  // Everything is laid out before the first stroke is drawn, so a refusal leaves nothing half
  // drawn on the target.
  if (!layOut(line, traits, parts)) return false;
  for (const Part& part : parts) drawPart(part);
  return true;
}

bool OdGiDgLinetyper::layOut(const Line& given, const OdGiTraits& traits,
                             std::vector<Part>& parts) const {
  OdGeVector3d normal = given.normal;
  if (!normal.normalizeSafe()) normal = OdGeVector3d::kZAxis;
  // A normal that points down is turned over, so lines that differ only in its sign get the same
  // sides.
  if (normal.z < -kGeTol) normal = -normal;
  const OdGiDgLinePath line(given.points, given.hasCorners, normal);
  if (line.length() <= kGeTol) return false;
  const OdGiDgLineStyleModifiers* modifiers =
      OdGiDgLineStyleModifiers::cast(traits.lineStyleModifiers).get();
  const bool turnsAtCorners =
      given.hasCorners && !(traits.drawFlags & traits.kOneLinetypeForPolyline);
  const bool hasMarkers =
      given.segmentEnds && target_->context() && target_->context()->marksSegments();

  double strokes = 0;
  for (const Component& c : dgLinetypeTraits().getComponents()) {
    const OdGiDgLinePath own =
        std::fabs(c.offset) > kGeTol ? line.offset(c.offset * scale_ * current_->scaleRatio) : line;
    if (c.strokes.empty() || own.length() <= kGeTol) continue;
    const std::vector<double> ends = segmentEndsOn(own, given);
    const Run whole{
        own,          c.flags & c.kIgnoreModifiers ? nullptr : modifiers, componentScale(c), 0,
        own.length(), hasMarkers ? ends : std::vector<double>()};
    Part& part = parts.emplace_back(Part{c, whole, {0}, {}});
    // Only ends that advance and lie inside the line become corners. On a length of 10, ends at 4,
    // 4 and 10 give the corners 0 and 4.
    for (double end : ends)
      if (turnsAtCorners && end > part.corners.back() && end < own.length())
        part.corners.push_back(end);
    // One run that doesn't fit, or one that takes the strokes of all components together over the
    // limit, makes the whole line continuous.
    const auto addRun = [&part, &c, &strokes](const Run& run) {
      OdGiDgLineLayout layout(c, run.modifiers, run.scale);
      if (layout.hasLength() && !layout.fit(run.line.length())) return false;
      part.runs.emplace_back(run, layout);
      strokes += layout.strokesOn(run.line.length());
      return strokes <= OdLimits::kLinetypeStrokes;
    };
    const bool isRestarted =
        c.flags & c.kRestartAtVertices && !(whole.modifiers && whole.modifiers->cornerMode == 2);
    if (!isRestarted || part.corners.size() == 1) {
      if (!addRun(whole)) return false;
      continue;
    }
    // Each piece starts its pattern afresh but keeps the length before it and the whole length, so
    // that widths and segment borders still refer to the whole line. Corners 0 and 4 on a length
    // of 10 give pieces from 0 to 4 and from 4 to 10.
    for (size_t i = 0; i < part.corners.size(); ++i) {
      const double from = part.corners[i];
      const double to = i + 1 < part.corners.size() ? part.corners[i + 1] : own.length();
      if (!addRun({{own.part(from, to), true, normal},
                   whole.modifiers,
                   whole.scale,
                   from,
                   whole.whole,
                   whole.borders}))
        return false;
    }
  }
  return true;
}

void OdGiDgLinetyper::drawPart(const Part& part) const {
  for (const auto& [run, layout] : part.runs) drawPattern(run, part.component, layout);
  const double length = part.whole.line.length();
  // These symbols belong to the whole line and not to its runs, so a pattern that restarts at
  // corners doesn't repeat them. The corner at index 0 is the start and gets no vertex symbol.
  for (const Stroke& s : part.component.strokes) {
    if (s.symbol.flags & Stroke::kAtOrigin)
      drawSymbol(part.whole, s, 0, 0);
    else if (s.symbol.flags & Stroke::kAtEnd)
      drawSymbol(part.whole, s, length, length);
    else if (s.symbol.flags & Stroke::kAtVertices)
      for (size_t i = 1; i < part.corners.size(); ++i)
        drawSymbol(part.whole, s, part.corners[i], part.corners[i]);
  }
}

void OdGiDgLinetyper::drawPattern(const Run& run, const Component& component,
                                  const OdGiDgLineLayout& layout) const {
  const std::vector<Stroke>& strokes = component.strokes;
  const double length = run.line.length();
  if (!layout.hasLength()) {
    const auto hasSymbol = [](const Stroke& s) { return s.symbol.id; };
    if (std::none_of(strokes.begin(), strokes.end(), hasSymbol))
      drawDash(run, strokes[0], 0, length);
    return;
  }
  constexpr double kRounding = 1e-9;
  // The pattern may begin before the line. A stroke from -3 to -1 is only stepped over, one from
  // -1 to 2 is drawn, and so is a dot at 0.
  double at = layout.start();
  for (int pattern = 0; pattern <= OdLimits::kLinetypePatterns; ++pattern)
    for (size_t i = 0; i < strokes.size(); ++i) {
      if (target_->regenAbort()) return;
      const Stroke& s = strokes[i];
      const OdGiDgLineLayout::Place place = layout.place(pattern, i);
      const bool hasLength = place.length > kGeTol;
      const double end =
          hasLength && s.flags & s.kChord ? run.line.chordEnd(at, place.length) : at + place.length;
      if (end > kGeTol || at > -kGeTol) {
        if (s.flags & s.kDash) hasLength ? drawDash(run, s, at, end) : drawDot(run, at);
        if (s.symbol.strokeMode && hasLength) drawSymbol(run, s, at, end, place.isOwn);
      }
      // The place advances even for strokes that draw nothing; gaps come about this way.
      at = end;
      if (at >= length * (1 - kRounding) || place.isLast) return;
    }
}

// The modifiers must have a start width, which callers check. With widths 2 and 6, 4 before this
// run and a whole of 10, place 1 is halfway and gives 4, then scaled unless widths are absolute.
double OdGiDgLinetyper::Run::widthAt(double place) const {
  const double first = *modifiers->startWidth, last = modifiers->endWidth.value_or(first);
  return (first + (last - first) * (before + place) / whole) *
         (modifiers->absoluteWidths ? 1 : scale);
}

void OdGiDgLinetyper::drawDash(const Run& run, const Stroke& stroke, double from, double to) const {
  const double seenFrom = std::max(from, 0.0), seenTo = std::min(to, run.line.length());
  if (seenTo - seenFrom <= kGeTol) return;
  OdGiDgWideDash wide{from,
                      to,
                      stroke.startWidth * run.scale,
                      stroke.endWidth * run.scale,
                      stroke.widthMode,
                      stroke.capMode};
  if (run.modifiers && run.modifiers->startWidth) {
    wide.startWidth = run.widthAt(from);
    wide.endWidth = run.widthAt(to);
  } else {
    // A stroke that may not change in this direction keeps its start width throughout: 1 to 3
    // without kMayGrow is 1 everywhere.
    const uint32_t change = wide.endWidth > wide.startWidth ? Stroke::kMayGrow : Stroke::kMayShrink;
    if (!(stroke.flags & change)) wide.endWidth = wide.startWidth;
  }

  if (!(stroke.flags & stroke.kChord)) return emitSplit(run, stroke, wide);
  const OdGiDgLinePath chord(lineOf(run.line.point(seenFrom), run.line.point(seenTo)), true,
                             run.line.normal());
  if (chord.length() <= kGeTol) return;
  // Places are moved onto the chord, keeping what overhangs. A dash from -1 to 5 whose chord
  // measures 4.5 becomes -1 to 4.5, so its hidden start still gets no cap.
  wide.from -= seenFrom;
  wide.to += chord.length() - seenTo;
  markSegment(run, seenFrom);
  emitDash(chord, stroke, wide);
}

size_t OdGiDgLinetyper::markSegment(const Run& run, double at) const {
  if (run.borders.empty()) return 0;
  // The first border beyond the place ends its segment. With borders 4 and 10, place 4 is already
  // in segment 1, with marker 2; place 10 is held in the last one.
  const auto end =
      std::upper_bound(run.borders.begin(), run.borders.end(), run.before + at + kGeTol);
  const size_t segment = std::min(size_t(end - run.borders.begin()), run.borders.size() - 1);
  target_->subEntityTraits().set(&OdGiTraits::selectionMarker, intptr_t(segment + 1));
  return segment;
}

// A piece for each segment with a marker that the dash lies on.
void OdGiDgLinetyper::emitSplit(const Run& run, const Stroke& stroke,
                                const OdGiDgWideDash& dash) const {
  if (run.borders.empty()) return emitDash(run.line, stroke, dash);
  const double last = std::min(dash.to, run.line.length());
  for (double from = std::max(dash.from, 0.0); from < last - kGeTol;) {
    const double border = run.borders[markSegment(run, from)] - run.before;
    const double to = border > from + kGeTol ? std::min(border, last) : last;
    OdGiDgWideDash piece = dash;
    // The piece keeps the full extent of the dash, seen from its own start. A dash from 3 to 6
    // over a border at 4 gives 0 to 3 on a line of length 1, then -1 to 2 on one of length 2:
    // widths run on and no caps appear at the border.
    piece.from -= from;
    piece.to -= from;
    emitDash({run.line.part(from, to), run.line.hasCorners(), run.line.normal()}, stroke, piece);
    from = to;
  }
}

void OdGiDgLinetyper::emitDash(const OdGiDgLinePath& line, const Stroke& stroke,
                               const OdGiDgWideDash& dash) const {
  constexpr int kOpenCap = 1;
  if (line.length() <= kGeTol) return;
  OdGiGeometry& out = target_->geometry();
  const double from = std::max(dash.from, 0.0);
  const bool isWide = std::fabs(dash.startWidth) > kGeTol || std::fabs(dash.endWidth) > kGeTol;
  if (!isWide || !stroke.widthMode) {
    const OdGePoint3dArray points = line.part(from, std::min(dash.to, line.length()));
    return out.polyline(points.size(), points.getPtr());
  }
  const OdGePoint3dArray outline = dash.outline(line, deviation(line.point(from)));
  if (stroke.capMode != kOpenCap) {
    const OdGiSavedTraits saved(target_->subEntityTraits());
    target_->subEntityTraits().set(&OdGiTraits::fillType, kOdGiFillAlways);
    return out.polygon(outline.size(), outline.getPtr());
  }
  // Both sides, and nothing at the ends.
  const int half = outline.size() / 2;
  // An open end adds no points, so the outline is half left side and half right side, the latter
  // running backwards.
  out.polyline(half, outline.getPtr());
  out.polyline(half, outline.getPtr() + half);
}

void OdGiDgLinetyper::drawDot(const Run& run, double at) const {
  const OdGePoint3d place = run.line.point(at);
  const bool isWide = run.modifiers && run.modifiers->startWidth;
  // A width makes the dot longer along the line, not across it; without one both ends coincide.
  const OdGeVector3d half = run.line.direction(at) * (isWide ? run.widthAt(at) / 2 : 0);
  const OdGePoint3d ends[] = {place - half, place + half};
  markSegment(run, at);
  target_->geometry().polyline(2, ends);
}

void OdGiDgLinetyper::drawSymbol(const Run& run, const Stroke& stroke, double from, double to,
                                 bool isOwnLength) const {
  const auto symbol = current_->symbols.find(stroke.symbol.id);
  if (symbol == current_->symbols.end() || !symbol->second) return;
  // The middle of the visible part decides which segment the symbol belongs to.
  markSegment(run, (std::max(from, 0.0) + std::min(to, run.line.length())) / 2);
  OdGiDgLineSymbol::Place place{run.line, stroke, from, to, run.scale};
  place.isOwnLength = isOwnLength;
  if (run.modifiers && stroke.flags & stroke.kStretchable) {
    const bool isDash = stroke.flags & (stroke.kDash | stroke.kBaseDash);
    const double scale = (isDash ? run.modifiers->dashScale : run.modifiers->gapScale).value_or(1);
    // A scale of zero or less is ignored, and the stretch keeps its default.
    if (scale > kGeTol) place.stretch = scale;
  }
  symbol->second->draw(*target_, place);
}
