#include "kit/graphics/OdGiDgLinetyper.h"

#include "kit/graphics/OdGiDgLineLayout.h"
#include "kit/graphics/OdGiDgWideDash.h"

static OdGePoint3dArray lineOf(const OdGePoint3d& start, const OdGePoint3d& end) {
  OdGePoint3dArray line;
  line.append(start);
  line.append(end);
  return line;
}

const OdGiDgLinetyper::Style& OdGiDgLinetyper::styleOf(OdGiId linetype) {
  const auto known = styles_.find(linetype);
  if (known != styles_.end()) return known->second;
  Style& style = styles_[linetype];
  OdGiContext* context = target_.context();
  const OdGiDrawablePtr drawable = context && linetype ? context->openDrawable(linetype) : nullptr;
  if (!drawable) return style;
  OdGiDgLinetypeTraits traits(context);
  drawable->setAttributes(traits);
  style.components = traits.components;
  for (const Component& c : style.components)
    for (const Stroke& s : c.strokes)
      if (s.symbol.id && !style.symbols.count(s.symbol.id))
        if (const OdGiDrawablePtr symbol = context->openDrawable(s.symbol.id))
          style.symbols[s.symbol.id] = std::make_shared<OdGiDgLineSymbol>(*symbol, context);
  return style;
}

bool OdGiDgLinetyper::draw(const OdGePoint3dArray& points, bool hasCorners, OdGeVector3d normal,
                           double modelScale) {
  const OdGiTraits traits = target_.subEntityTraits().get();
  const Style& style = styleOf(traits.linetype);
  const double scale = traits.linetypeScale * modelScale;
  if (style.components.empty() || !(scale > kGeTol)) return false;
  if (!normal.normalizeSafe()) normal = OdGeVector3d::kZAxis;
  if (normal.z < -kGeTol) normal = -normal;
  const OdGiDgLinePath line(points, hasCorners, normal);
  if (line.length() <= kGeTol) return false;
  const auto modifiers = OdGiDgLineStyleModifiers::cast(traits.lineStyleModifiers);
  const bool turnsAtCorners = hasCorners && !(traits.drawFlags & traits.kOneLinetypeForPolyline);

  // Nothing is drawn before it is clear that everything can be.
  struct Part {
    const Component& component;
    Run whole;
    std::vector<std::pair<Run, OdGiDgLineLayout>> runs;
  };
  std::vector<Part> parts;
  for (const Component& c : style.components) {
    const bool isFixed = c.flags & c.kIgnoreModifiers;
    const OdGiDgLinePath own = std::fabs(c.offset) > kGeTol ? line.offset(c.offset * scale) : line;
    if (c.strokes.empty() || own.length() <= kGeTol) continue;
    const double ownScale = isFixed && style.components.size() > 1 ? traits.linetypeScale : scale;
    Part& part = parts.emplace_back(
        Part{c, {own, style, isFixed ? nullptr : modifiers.get(), ownScale, 0, own.length()}, {}});
    const auto addRun = [&part, &c](const Run& run) {
      OdGiDgLineLayout layout(c, run.modifiers, run.scale);
      if (layout.hasLength() && !layout.fit(run.line.length())) return false;
      part.runs.emplace_back(run, layout);
      return true;
    };
    if (!turnsAtCorners || !(c.flags & c.kRestartAtVertices) ||
        (part.whole.modifiers && part.whole.modifiers->cornerMode == 2)) {
      if (!addRun(part.whole)) return false;
      continue;
    }
    for (size_t i = 1; i < own.points().size(); ++i) {
      const OdGePoint3dArray ends = lineOf(own.points()[i - 1], own.points()[i]);
      if (!addRun({{ends, true, normal},
                   style,
                   part.whole.modifiers,
                   ownScale,
                   own.places()[i - 1],
                   own.length()}))
        return false;
    }
  }

  for (const Part& part : parts) {
    for (const auto& [run, layout] : part.runs) drawPattern(run, part.component, layout);
    const std::vector<double>& places = part.whole.line.places();
    for (const Stroke& s : part.component.strokes) {
      if (s.symbol.flags & Stroke::kAtOrigin)
        drawSymbol(part.whole, s, 0, 0);
      else if (s.symbol.flags & Stroke::kAtEnd)
        drawSymbol(part.whole, s, places.back(), places.back());
      else if (s.symbol.flags & Stroke::kAtVertices && turnsAtCorners)
        for (size_t i = 1; i + 1 < places.size(); ++i)
          drawSymbol(part.whole, s, places[i], places[i]);
    }
  }
  return true;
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
  double at = layout.start();
  for (int pattern = 0; pattern <= layout.kMostPatterns; ++pattern)
    for (size_t i = 0; i < strokes.size(); ++i) {
      if (target_.regenAbort()) return;
      const Stroke& s = strokes[i];
      const OdGiDgLineLayout::Place place = layout.place(pattern, i);
      const bool hasLength = place.length > kGeTol;
      const double end =
          hasLength && s.flags & s.kChord ? run.line.chordEnd(at, place.length) : at + place.length;
      if (end > kGeTol || at > -kGeTol) {
        if (s.flags & s.kDash) hasLength ? drawDash(run, s, at, end) : drawDot(run, at);
        if (s.symbol.strokeMode && hasLength) drawSymbol(run, s, at, end, place.isOwn);
      }
      at = end;
      if (at >= length * (1 - kRounding) || place.isLast) return;
    }
}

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
    const uint32_t change = wide.endWidth > wide.startWidth ? Stroke::kMayGrow : Stroke::kMayShrink;
    if (!(stroke.flags & change)) wide.endWidth = wide.startWidth;
  }

  std::optional<OdGiDgLinePath> chord;
  if (stroke.flags & stroke.kChord) {
    chord.emplace(lineOf(run.line.point(seenFrom), run.line.point(seenTo)), true,
                  run.line.normal());
    if (chord->length() <= kGeTol) return;
    wide.from -= seenFrom;
    wide.to += chord->length() - seenTo;
  }
  const OdGiDgLinePath& line = chord ? *chord : run.line;
  const bool isWide = std::fabs(wide.startWidth) > kGeTol || std::fabs(wide.endWidth) > kGeTol;
  if (!isWide || !stroke.widthMode)
    return drawLine(chord ? line.part(0, line.length()) : line.part(seenFrom, seenTo));
  const OdGePoint3dArray outline =
      wide.outline(line, target_.deviation(kOdGiCurveDeviation, line.point(seenFrom)));
  if (stroke.capMode != 1) return target_.geometry().polygon(outline.size(), outline.getPtr());
  // Both sides, and nothing at the ends.
  const int half = outline.size() / 2;
  target_.geometry().polyline(half, outline.getPtr());
  target_.geometry().polyline(half, outline.getPtr() + half);
}

void OdGiDgLinetyper::drawDot(const Run& run, double at) const {
  const OdGePoint3d place = run.line.point(at);
  const bool isWide = run.modifiers && run.modifiers->startWidth;
  const OdGeVector3d half = run.line.direction(at) * (isWide ? run.widthAt(at) / 2 : 0);
  const OdGePoint3d ends[] = {place - half, place + half};
  target_.geometry().polyline(2, ends);
}

void OdGiDgLinetyper::drawSymbol(const Run& run, const Stroke& stroke, double from, double to,
                                 bool isOwnLength) const {
  const auto symbol = run.style.symbols.find(stroke.symbol.id);
  if (symbol == run.style.symbols.end()) return;
  OdGiDgLineSymbol::Place place{run.line, stroke, from, to, run.scale};
  place.isOwnLength = isOwnLength;
  if (run.modifiers && stroke.flags & stroke.kStretchable) {
    const bool isDash = stroke.flags & (stroke.kDash | stroke.kBaseDash);
    const double scale = (isDash ? run.modifiers->dashScale : run.modifiers->gapScale).value_or(1);
    if (scale > kGeTol) place.stretch = scale;
  }
  symbol->second->draw(target_, place);
}
