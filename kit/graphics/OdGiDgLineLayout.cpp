/*
 * Works out how long each stroke of a pattern gets on a line of a given length. The constructor
 * adds up the lengths and settles how the pattern is shifted. fit has to run before start,
 * strokesOn and place are asked, for it sets the start, the stretch and the centred layout that
 * they read. The component and the modifiers are not copied and must outlive the layout.
 */
#include "kit/graphics/OdGiDgLineLayout.h"

#include "kit/runtime/OdLimits.h"

using Modifiers = OdGiDgLineStyleModifiers;
using Stroke = OdGiDgLinetypeStroke;

OdGiDgLineLayout::OdGiDgLineLayout(const OdGiDgLinetypeComponent& component,
                                   const Modifiers* modifiers, double scale)
    : component_(component), modifiers_(modifiers), scale_(scale) {
  bool hasChords = false;
  for (const Stroke& s : component.strokes) {
    pattern_ += lengthOf(s);
    if (s.flags & s.kStretchable) stretchable_ += lengthOf(s);
    hasChords = hasChords || s.flags & s.kChord;
  }
  // The object's shift replaces that of the style as a whole. Without one, a fraction goes before
  // a distance, and a distance before centring.
  if (modifiers && modifiers->shiftMode) {
    shiftMode_ = modifiers->shiftMode;
    shift_ = modifiers->shift;
  } else {
    shift_ = component.phase;
    shiftMode_ = component.flags & component.kPhaseIsFraction ? Modifiers::kFraction
                 : std::fabs(shift_) > kGeTol                 ? Modifiers::kDistance
                 : component.flags & component.kCentered      ? Modifiers::kCentered
                                                              : Modifiers::kNoShift;
  }
  // Nobody knows beforehand how many chords a curve takes.
  if (!hasChords) return;
  stretchable_ = 0;
  if (shiftMode_ == Modifiers::kDistance) shiftMode_ = Modifiers::kNoShift;
}

double OdGiDgLineLayout::lengthOf(const Stroke& s) const {
  double length = s.length * scale_;
  if (modifiers_ && s.flags & s.kStretchable)
    length *= (s.flags & (s.kDash | s.kBaseDash) ? modifiers_->dashScale : modifiers_->gapScale)
                  .value_or(1);
  return length > 0 ? length : 0;
}

bool OdGiDgLineLayout::fit(double lineLength) {
  const Stroke& first = component_.strokes[0];
  if (shiftMode_ == Modifiers::kCentered) {
    // Negated so that 0 / 0, which compares false, is refused too.
    if (!(lineLength / pattern_ <= OdLimits::kLinetypePatterns)) return false;
    const bool isPlain = component_.strokes.size() == 1 && first.flags & first.kDash &&
                         !first.symbol.id && (!first.widthMode || !first.startWidth);
    lastPattern_ = isPlain ? 0 : int(lineLength / pattern_ + kGeTol);
    // The first and the last dash share what whole patterns leave over: strokes of 4 and 2 on a
    // line of 20 give three patterns and (20 - 18 + 4) / 2 = 3 for each.
    outermost_ =
        lastPattern_ ? (lineLength - lastPattern_ * pattern_ + lengthOf(first)) / 2 : lineLength;
    return true;
  }
  const bool isLimited = component_.flags & component_.kLimitIterations;
  if (stretchable_ > kGeTol && (isLimited || shiftMode_ == Modifiers::kFraction))
    stretchOver(lineLength, isLimited);
  const double pattern = pattern_ + (stretch_ - 1) * stretchable_;
  if (shiftMode_ == Modifiers::kDistance) {
    // Starts less than one pattern before the line, never after its start: with a pattern of 6, a
    // shift of 8 starts at -2 and one of -2 at -4.
    start_ = -std::fmod(shift_ * scale_, pattern);
    if (start_ > 0) start_ -= pattern;
  }
  return lineLength / pattern <= OdLimits::kLinetypePatterns;
}

double OdGiDgLineLayout::strokesOn(double lineLength) const {
  const double patterns = hasLength() ? lineLength / (pattern_ + (stretch_ - 1) * stretchable_) : 0;
  return (patterns + 1) * double(component_.strokes.size());
}

// So that the patterns end where the line does. With a fraction, the line begins and ends with that
// much of the first stroke.
void OdGiDgLineLayout::stretchOver(double lineLength, bool isLimited) {
  constexpr double kLeast = 0.7;
  const bool byFraction = shiftMode_ == Modifiers::kFraction;
  const double fixed = pattern_ - stretchable_, first = lengthOf(component_.strokes[0]);
  const bool firstStretches = component_.strokes[0].flags & Stroke::kStretchable;
  const double beyond = byFraction ? (1 - 2 * shift_) * first : 0;
  const int limit = component_.maxIterations || byFraction ? component_.maxIterations : 1;
  // Without a limit, as many patterns as fit at the least stretch. A stretchable dash of 4, a
  // fixed gap of 2 and a shift of 0.5 on a line of 20 give floor(20 / 4.8) = 4, then a stretch of
  // (20 / 4 - 2) / 4 = 0.75 and a start of -1.5.
  const double count =
      isLimited ? limit
                : std::floor((lineLength + beyond) / (fixed + kLeast * stretchable_) - kGeTol);
  if (count >= 1)
    stretch_ = firstStretches ? (lineLength / count - fixed) / (stretchable_ - beyond / count)
                              : ((lineLength + beyond) / count - fixed) / stretchable_;
  // Only a limit together with a fraction may shrink the strokes further, down to 0 below.
  if (count < 1 || !std::isfinite(stretch_) || (stretch_ < kLeast && !(byFraction && isLimited)))
    stretch_ = kLeast;
  stretch_ = std::max(stretch_, 0.0);
  if (byFraction) start_ = -std::max(1 - shift_, 0.0) * first * (firstStretches ? stretch_ : 1);
}

OdGiDgLineLayout::Place OdGiDgLineLayout::place(int pattern, size_t i) const {
  if (lastPattern_ >= 0 && i == 0 && (pattern == 0 || pattern == lastPattern_))
    return {outermost_, false, pattern == lastPattern_};
  const Stroke& stroke = component_.strokes[i];
  const bool stretches = stretchable_ > 0 && stroke.flags & stroke.kStretchable;
  return {lengthOf(stroke) * (stretches ? stretch_ : 1),
          !(stretches && shiftMode_ == Modifiers::kFraction)};
}
