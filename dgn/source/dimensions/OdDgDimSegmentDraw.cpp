/*
 * Lays out and draws one segment of a dimension: its line, terminators, text and, where needed, a
 * leader. The constructor measures, and draw() then runs the text along the extension lines or
 * goes through the in-line layout. There the order is fixed: decideFit settles what stays inside,
 * placeText turns that into a position, and then the text's frame is computed and the line cut
 * around it. These steps change the object's own fields, so it serves for one draw(). Positions
 * along the line count from its start and are negative before it.
 */
#include "dgn/source/dimensions/OdDgDimSegmentDraw.h"

#include <cmath>

using Point = OdDgDimPoint;

// segment.text is read here and has to be set. A segment without length, or without an extension
// direction, falls back on the X or Y axis, so that later steps have a direction to work with.
OdDgDimSegmentDraw::OdDgDimSegmentDraw(const OdDgDimDrawing& drawing, const OdDgDimSegment& segment)
    : d_(drawing),
      s_(segment),
      reading_(segment.reading),
      length_(segment.start.distanceTo(segment.end)),
      u_(normalizeOrDefault(segment.end - segment.start, OdGeVector3d::kXAxis)),
      up_(normalizeOrDefault(segment.extensionDirection, OdGeVector3d::kYAxis)),
      textWidth_(segment.text->getTextLength()),
      textHeight_(segment.text->getTextHeight()),
      margin_(drawing.geometry.textMargin),
      lift_(drawing.geometry.textLift),
      minimumLeader_(drawing.geometry.getMinimumLeader()),
      isHorizontal_(drawing.dimension.getFlag(kDimTextHorizontal)),
      textLocation_(drawing.dimension.getTextLocation()),
      fitMode_(drawing.dimension.getFitMode()),
      inlineOffset_(drawing.dimension.getInfoValue(kDimInlineTextLift) * textHeight_),
      neededLength_(textWidth_ + 2 * margin_),
      marginAlong_(margin_),
      thirdLength_(margin_) {
  if (isHorizontal_) measureHorizontalText();
  const uint32_t mode = drawing.dimension.getTool(kDimFitOutsideMode);
  isVertical_ = mode == 1 || (mode == 2 && length_ < neededLength_);
  fit_.hasLineBetween = drawing.dimension.getFlag(kDimLineBetween);
}

void OdDgDimSegmentDraw::draw() {
  if (isVertical_)
    drawVerticalText();
  else
    drawWithTextInLine();
}

// --- how much room there is

// The line runs through the middle of the text's box, and leaves it at the sides or above and
// below.
void OdDgDimSegmentDraw::measureHorizontalText() {
  const double angle = foldedAngle(reading_.x, u_), c = std::cos(angle), s = std::sin(angle);
  // At an angle of 0, a width of 8, a height of 2 and margins of 1 need 10; an upright line
  // crosses the height and needs 4. The tolerances keep the divisions away from a cosine or sine
  // near zero.
  if ((s * textWidth_ <= c * textHeight_ && c > kGeTol) || s <= kGeTol) {
    neededLength_ = (textWidth_ + 2 * margin_) / c;
    marginAlong_ = margin_ / c;
  } else {
    neededLength_ = (textHeight_ + 2 * margin_) / s;
    marginAlong_ = d_.textInfo.textWidth / 2 / s;
    thirdLength_ = margin_ / s;
  }
}

void OdDgDimSegmentDraw::decideFit(bool isInLine, bool isHorizontal) {
  const uint32_t forced = d_.dimension.getFlag(kDimFitOverride);
  if (forced) {
    fitMode_ = int(forced);
    fit_.extendsToText = false;
  }
  const bool isExplicit = d_.geometry.hasMinimumLeader;
  const double text = neededLength_;
  const double leaders = isExplicit ? 2 * minimumLeader_ : 2 * margin_ + minimumLeader_;
  const double both = text + leaders, spare = 2 * (margin_ - thirdLength_);
  const double inner = text - 2 * thirdLength_ + 2 * marginAlong_;
  // These two flags keep all inside for as long as the text alone has room.
  const bool isTight = d_.dimension.getInfoFlag(kDimFitFlagB) && text < length_;
  const bool isSqueezed = isTight || (d_.dimension.getInfoFlag(kDimFitFlagA) && text < length_);
  constexpr double kNever = HUGE_VAL;
  // The rows follow the values of fitMode_, which picks one unchecked. With a text of 10, margins
  // of 1 and a minimum leader of 4 that isn't explicit, leaders is 6 and both is 16. At a length
  // of 12, the first row keeps the text inside and sends the terminators out; the text-first row
  // does the opposite.
  const struct {
    double forText, forTerminators;  // the least length of line that keeps them inside
    bool isWaived;
  } rules[kDimFitModeCount] = {
      {isExplicit ? text + 2 * marginAlong_ : text, isExplicit ? both + spare : both, isSqueezed},
      {0, kNever, false},                // reverse terminators
      {0, isInLine ? inner : 0, false},  // terminators inside
      {0, kNever, false},                // terminators outside
      {0, both, isSqueezed},             // text inside
      {both, leaders, isTight},          // text first
      {both, both, isTight},             // both
      {text, leaders, isSqueezed || length_ >= (isExplicit ? both : both + spare)}};
  const auto& rule = rules[fitMode_];
  // A waived rule leaves fit_ as it stood and also skips the adjustments for single modes below.
  if (rule.isWaived) return;
  bool& textInside = fit_.isTextInside;
  bool& terminatorsInside = fit_.areTerminatorsInside;
  textInside = length_ >= rule.forText;
  terminatorsInside = length_ >= rule.forTerminators;

  if (fitMode_ == kDimFitTerminatorsThenText && !textInside && !isInLine)
    fit_.extendsToText = false;
  if (fitMode_ == kDimFitReverseTerminators) {
    fit_.hasLineBetween = true;
    // The table has just sent the terminators out. A line no longer than inner, with its text in
    // line, gets them back, on stubs that drawBeyondEnds draws in place of the line.
    fit_.hasStubsOnly = terminatorsInside = isInLine && length_ <= inner;
    fit_.textPushesTerminators = isInLine && !terminatorsInside;
  }
  if (fitMode_ == kDimFitTerminatorsInside) fit_.hasStubs = terminatorsInside;
  // There is no room for both together, as that length was waived above. The text stays, unless it
  // is horizontal and shorter than explicit leaders.
  if (fitMode_ == kDimFitEither && textInside && terminatorsInside) {  // each has room alone
    terminatorsInside = text < leaders && isExplicit && isHorizontal;
    textInside = !terminatorsInside;
  }
}

// --- where the text goes

double OdDgDimSegmentDraw::computeTextPosition(int justification) const {
  // The result is where the text begins, margin included. With a length of 30 and a needed length
  // of 10, a centred text begins at 10. Outside, a gap of 4 gives -14 or 34.
  const bool inside = fit_.isTextInside;
  const double indent = 3 * d_.textInfo.textWidth;
  const bool isNear = !inside && fit_.areTerminatorsInside && !d_.geometry.hasMinimumLeader;
  const double gap = isNear ? minimumLeader_ / 2 : minimumLeader_;
  switch (justification) {
    case Point::kLeft:
      return inside ? indent : -gap - neededLength_;
    case Point::kCenter:
      return inside ? (length_ - neededLength_) / 2 : -gap - neededLength_;
    case Point::kCenterOrEnd:
      return inside ? (length_ - neededLength_) / 2 : length_ + gap;
    case Point::kRight:
      return inside ? length_ - indent - neededLength_ : length_ + gap;
    default:
      return s_.offsetAlong;
  }
}

OdDgDimSegmentDraw::Frame OdDgDimSegmentDraw::computeTextFrame() const {
  Frame f;
  const bool isBackwards = reading_.isBackwards(u_);
  f.x = isBackwards ? -u_ : u_;
  f.y = turnedLeft(f.x, reading_.normal);
  // The origin is where reading begins. For a text read against u_ that is its far end, hence the
  // added width.
  f.origin = s_.start + u_ * (margin_ + along_ + (isBackwards ? textWidth_ : 0)) + up_ * across_;
  if (s_.text->isDoubleUnit()) return f;
  double lift = lift_;
  if (textLocation_ == 0) lift = inlineOffset_ - textHeight_ / 2;
  // Location 2 keeps to the side of up_ even if the text's own up points the other way: a height
  // of 4 and a lift of 1 give -5, which covers 1 to 5 along up_.
  if (textLocation_ == 2 && f.y.dot(up_) < -kGeTol) lift = -lift_ - textHeight_;
  f.origin += f.y * lift;
  return f;
}

OdDgDimSegmentDraw::Frame OdDgDimSegmentDraw::computeHorizontalTextFrame(bool isParallel) const {
  const bool isDouble = s_.text->isDoubleUnit();
  if (isParallel) {
    Frame f = computeTextFrame();
    if (isDouble && textLocation_ < 2) f.origin += f.y * inlineOffset_;
    f.origin += f.x * shift_;
    return f;
  }
  Frame f{s_.start + u_ * (neededLength_ / 2 + along_), reading_.x, reading_.y};
  if (isDouble || textLocation_ < 2) {
    if (!isDouble) f.origin -= f.y * (textHeight_ / 2);
  } else {
    // Beside a level line just the lift counts. Beside an upright one it is half the width plus
    // the margin: a width of 8 and a margin of 1 move the middle by 5, which leaves a gap of 1.
    const double angle = foldedAngle(reading_.x, u_), s = std::sin(angle), c = std::cos(angle);
    const double slip = s * textHeight_ / 2;
    f.origin += u_ * (u_.isPerpendicularTo(f.y) ? slip : -slip);
    const bool isTurned = textLocation_ > 2 && up_.angleTo(reading_.y) - kPi / 2 > 1e-4;
    f.origin += (isTurned ? -up_ : up_) * (c * lift_ + (textWidth_ / 2 + margin_) * s);
  }
  f.origin += f.x * (shift_ - textWidth_ / 2) + up_ * across_;
  return f;
}

// In the line or beside it. A text that was moved far enough away has a leader.
void OdDgDimSegmentDraw::placeText(OdDgDimLeader& leader, bool isParallel) {
  const bool isDouble = s_.text->isDoubleUnit();
  // A text put by hand keeps its place, a moved one that fits inside drops its leader, and one
  // that doesn't fit is set beside the line with a leader.
  int justification = s_.justification;
  along_ = s_.offsetAlong;
  across_ = leader.isActive ? s_.offsetAcross : 0;
  if (leader.isActive && !justification) {
    placeMovedText(leader);
  } else if (leader.wasTextMoved && fit_.isTextInside) {
    leader.isActive = false;
  } else if (leader.isActive && leader.wasTextMoved) {
    justification = Point::kManual;
    if (isHorizontal_)
      placeHorizontalTextWithLeader(leader, isParallel);
    else
      placeTextWithLeader(leader);
  }
  // Asked again because the branches above may have dropped the leader. With one, the text is
  // centred on the leader's end, so its own location no longer counts.
  if (leader.isActive) {
    textLocation_ = 0;
    if (isHorizontal_ && !(isDouble && isParallel)) inlineOffset_ = 0;
  }
  if (justification) {
    along_ = computeTextPosition(justification);
    return;
  }
  fit_.extendsToText = !leader.isActive;
  if (leader.isActive && !isHorizontal_) inlineOffset_ = 0;
}

void OdDgDimSegmentDraw::placeMovedText(OdDgDimLeader& leader) {
  if (std::fabs(across_) < textHeight_) {
    // Too near for a leader: the text stays on the line, where it was put.
    across_ = 0;
    leader.isActive = false;
  } else if (isHorizontal_) {
    const OdGeVector3d away = u_ * (along_ - length_ / 2) + up_ * across_;
    const bool isLeft = away.angleTo(reading_.x) > kPi / 2;
    along_ -= neededLength_ / 2;
    shift_ = (textWidth_ / 2 + margin_) * (isLeft ? -1 : 1);
    leader.chooseSide(isLeft);
  } else if (leader.chainType && leader.chooseSide(along_ < length_ / 2)) {
    along_ -= neededLength_;
  }
}

// Of a text that doesn't fit, from the line to its middle.
double OdDgDimSegmentDraw::distanceWithLeader() const {
  // With a lift of 1, an extension of 2 and both text heights 4, the distance is 6, or 10 if the
  // text lies below the line as it reads.
  const OdGeVector3d x = reading_.isBackwards(u_) ? -u_ : u_;
  const bool isBelow = turnedLeft(x, reading_.normal).dot(up_) < 0;
  return lift_ + d_.geometry.extensionExtension + d_.textInfo.textHeight * (isBelow ? 1.25 : 0.25) +
         textHeight_ / 2;
}

// Beside the middle of the line.
void OdDgDimSegmentDraw::placeTextWithLeader(OdDgDimLeader& leader) {
  const bool isBackwards = reading_.isBackwards(u_);
  const bool toEnd = (s_.justification > Point::kCenter) != isBackwards;
  across_ = distanceWithLeader();
  // A distance of 10 on a line of 20 gives 13 or 7. Away from the middle, a needed length of 10
  // and an elbow of 2 then make it 15 or -5.
  along_ = length_ / 2 + (toEnd ? 0.3 : -0.3) * across_;
  if (leader.side == leader.kOverTheMiddle) return;
  leader.chooseSide(!toEnd);
  along_ += leader.isTextOnStartSide ? -neededLength_ - leader.elbow : leader.elbow;
}

void OdDgDimSegmentDraw::placeHorizontalTextWithLeader(OdDgDimLeader& leader, bool isParallel) {
  const double whole = textWidth_ + 2 * margin_;
  const bool isBackwards = reading_.isBackwards(u_);
  across_ = distanceWithLeader();
  if (isParallel) {
    const bool hasElbow = std::fabs(leader.elbow) > kGeTol;
    along_ = length_ / 2;
    // Read backwards, the frame's origin is at the far end, 9 past the middle for a width of 8 and
    // margins of 1. Going back by 10 puts it a margin beyond the middle in reading direction, as
    // for a text read forwards.
    shift_ = (hasElbow ? -leader.elbow - whole : 0) + (isBackwards ? whole : 0);
    leader.chooseSide(hasElbow);
    return;
  }
  const bool isLeft = up_.angleTo(reading_.x) > kPi / 2;
  along_ = length_ / 2 - neededLength_ / 2;
  shift_ = (textWidth_ / 2 + leader.elbow + margin_) * (isLeft ? -1 : 1);
  leader.chooseSide(isLeft);
  if (leader.isTextOnStartSide != isLeft) shift_ += isLeft ? whole : -whole;
}

// --- parts

void OdDgDimSegmentDraw::drawText(const Frame& f, bool isInside, bool hasSeparator) const {
  d_.text(*s_.text, s_.textNumber, f.origin, f.x, reading_.normal, isInside);
  if (hasSeparator && s_.text->isDoubleUnit()) d_.separator(*s_.text, f.origin, f.x, f.y);
}

void OdDgDimSegmentDraw::drawLine(const Frame* around) const {
  // Without a box the line is one piece. A box from 10 to 20 on a line of 30, with a gap of 1,
  // leaves 0 to 9 and 21 to 30.
  double from = length_, to = length_;  // where the line runs through the text's box
  if (around) {
    // Along the line, the box is the part that both pairs of its sides have in common.
    const double bottom = s_.text->isDoubleUnit() ? -textHeight_ / 2 : 0;
    const OdGeVector3d start = s_.start - around->origin;
    const double tolerance = textHeight_ / 1e7;
    double enter = -1e100, leave = 1e100;
    const auto cut = [&](const OdGeVector3d& axis, double low, double high) {
      const double at = start.dot(axis), step = u_.dot(axis);
      // A line parallel to these two sides lies between them all along or misses the box, which
      // the tiny leave records. Touching counts as a miss.
      if (std::fabs(step) <= kGeTol) {
        if (at <= low + tolerance || at >= high - tolerance) leave = -1e100;
        return;
      }
      const double a = (low - at) / step, b = (high - at) / step;
      enter = std::max(enter, std::min(a, b));
      leave = std::min(leave, std::max(a, b));
    };
    cut(around->x, 0, textWidth_);
    cut(around->y, bottom, bottom + textHeight_);
    if (enter < leave - tolerance && enter < length_ && leave > 0) {
      from = enter - marginAlong_;
      to = leave + marginAlong_;
    }
  }
  if (from > kGeTol) stretch(s_.start, std::min(from, length_));
  if (length_ - to > kGeTol) d_.line(s_.end, s_.start + u_ * std::max(to, 0.0));
}

void OdDgDimSegmentDraw::drawStubs() const {
  stretch(s_.start, -minimumLeader_);
  stretch(s_.end, minimumLeader_);
}

void OdDgDimSegmentDraw::drawTerminators(bool inside) const {
  const auto [start, end] = segmentTerminators(d_.dimension, s_.isFirst, s_.isLast);
  const OdGeVector3d body = inside ? u_ : -u_;
  d_.terminator(start, s_.start, body, reading_.normal);
  d_.terminator(end, s_.end, -body, reading_.normal);
}

// --- the layouts

void OdDgDimSegmentDraw::drawWithTextInLine() {
  const bool isDouble = s_.text->isDoubleUnit(), hasTwoLines = s_.text->hasSecondaryPart();
  const bool isParallel =
      isHorizontal_ && reading_.x.isParallelTo(u_) && (!isDouble || !hasTwoLines);
  // Has to run before placeText, which may set textLocation_ to 0 for a leader: the fit goes by
  // the location the dimension asks for.
  decideFit(textLocation_ == 0 || (isParallel && textLocation_ == 1), isHorizontal_);
  OdDgDimLeader leader(d_, s_.offsetAcross);
  placeText(leader, isParallel);
  const Frame frame = isHorizontal_ ? computeHorizontalTextFrame(isParallel) : computeTextFrame();
  drawText(frame, fit_.isTextInside,
           isHorizontal_ ? textLocation_ < 2 : !textLocation_ && (hasTwoLines || leader.isActive));

  const double behind = isHorizontal_ && !isParallel ? marginAlong_ + neededLength_ - thirdLength_
                                                     : marginAlong_ + textWidth_;
  if ((along_ < 0 || along_ > length_) && fit_.textPushesTerminators)
    fit_.areTerminatorsInside = false;
  const bool inside = fit_.areTerminatorsInside;
  if ((along_ < 0 || length_ < along_ + behind) && !leader.isActive) {
    drawBeyondEnds(frame, isParallel);
  } else {
    const bool isBroken = isHorizontal_ ? !(isDouble && isParallel) : !isDouble || hasTwoLines;
    // With kDimFitFlagA, a line too short for the text and two minimum leaders is left out: below
    // 18 for a needed length of 10 and leaders of 4.
    const bool hasLine = inside ? length_ >= 2 * minimumLeader_ + neededLength_ ||
                                      !d_.dimension.getInfoFlag(kDimFitFlagA)
                                : leader.isActive || fit_.hasLineBetween;
    if (hasLine) drawLine(isBroken ? &frame : nullptr);
    if (!inside) drawStubs();
  }
  drawTerminators(inside);
  if (leader.isActive) drawLeader(leader, frame);
}

// With a text beyond an end, the line goes on below it, or up to one that lies in line.
void OdDgDimSegmentDraw::drawBeyondEnds(const Frame& text, bool isParallel) const {
  const bool inside = fit_.areTerminatorsInside, isBefore = along_ < 0;
  if ((inside || fit_.hasLineBetween) && !fit_.hasStubsOnly) drawLine(&text);
  if (inside && fit_.hasStubsOnly) {
    stretch(s_.start, minimumLeader_);
    stretch(s_.end, -minimumLeader_);
  }
  const bool isSingle = !s_.text->isDoubleUnit() || !s_.text->hasSecondaryPart();
  const bool isAbove = !isHorizontal_ ? textLocation_ && isSingle
                       : isParallel   ? textLocation_ != 0
                                      : textLocation_ > 1;
  double before = 0, after = 0;
  // Lengthens whichever end the position lies beyond. On a line of 30, -5 makes before 5 and 35
  // makes after 5; one in between changes nothing.
  const auto reach = [&](double to) {
    before = std::max(before, -to);
    after = std::max(after, to - length_);
  };
  const double textEnd = along_ + marginAlong_ + textWidth_;
  if (!inside && (fit_.hasStubs || (fit_.extendsToText && !(isHorizontal_ && isBefore))))
    before = after = minimumLeader_;
  if (!inside && fit_.hasStubs && !isHorizontal_ && textLocation_ && !fit_.isTextInside) {
    if (along_ < -minimumLeader_) reach(along_ + marginAlong_);
    if (textEnd > length_) reach(textEnd);
  }
  // The line stops at the near side of a text in line but runs on below one above it. For a text
  // along the line that begins at -14, with a width of 8 and gaps of 1, it reaches -4 or -13.
  if (fit_.extendsToText) {
    if (!isAbove && isBefore)
      reach(isHorizontal_ ? along_ + neededLength_ : along_ + textWidth_ + 2 * marginAlong_);
    else if (!isAbove)
      reach(along_);
    else if (!isHorizontal_)
      reach(isBefore ? along_ + marginAlong_ : textEnd);
    else if (isBefore ? inside : isParallel)
      reach(along_ + neededLength_ - thirdLength_);
    else
      reach(along_ + thirdLength_);
  }
  if (before > kGeTol) stretch(s_.start, -before);
  if (after > kGeTol) stretch(s_.end, after);
}

void OdDgDimSegmentDraw::drawLeader(const OdDgDimLeader& leader, const Frame& f) const {
  const bool onStart = leader.isTextOnStartSide, isDouble = s_.text->isDoubleUnit();
  const OdGeVector3d& along = isHorizontal_ ? f.x : u_;
  const double up = !isDouble ? textHeight_ / 2 : isHorizontal_ ? -inlineOffset_ : 0;
  // The leader ends a margin off the text. On the start side, a text of width 8 that reads along
  // the line is met past its end, at 9 for a margin of 1.
  const double side = (f.x.dot(along) > 0) == onStart ? margin_ + textWidth_ : -margin_;
  leader.draw(d_, f.origin + f.y * up + f.x * side, onStart ? along : -along,
              isHorizontal_ ? f.y : up_, s_.start + u_ * (length_ / 2), reading_.normal);
}

// The text runs along the extension lines, beyond the dimension line.
void OdDgDimSegmentDraw::drawVerticalText() {
  const bool inside = fitMode_ != kDimFitReverseTerminators || !s_.mayPushTerminatorsOut;
  const bool isDouble = s_.text->isDoubleUnit();
  // Indexed by the justification, with the place set by hand first, so the order has to match
  // those values and a new one needs an entry.
  const double positions[] = {s_.offsetAlong, 0, length_ / 2, length_ / 2, length_};
  const double along = positions[s_.justification];
  const bool isBackwards = reading_.isBackwards(up_);
  const OdGeVector3d x = isBackwards ? -up_ : up_, y = turnedLeft(x, reading_.normal);
  // Read away from the line, the text begins just beyond the extension. Read towards it, it begins
  // a whole width farther out and ends at that same spot.
  double up =
      (isBackwards ? textWidth_ : 0) + d_.geometry.extensionExtension + d_.textInfo.textWidth / 2;
  OdGePoint3d origin = s_.start + u_ * along;
  if (textLocation_ == 0 || textLocation_ == 2) {
    if (isDouble) origin -= u_ * (textHeight_ / 2);
    if (textLocation_ == 2) up += textHeight_ / 2 + lift_;
  } else {
    origin += y * (isDouble ? lift_ + textHeight_ / 2 : lift_);
  }
  drawText({origin + up_ * up, x, y}, true, textLocation_ == 0);

  const bool isOutside = along < 0 || length_ < marginAlong_ + textWidth_ + along;
  const bool hasLine = !inside || isOutside || length_ >= 2 * minimumLeader_ + neededLength_ ||
                       !d_.dimension.getInfoFlag(kDimFitFlagA);
  if (hasLine) drawLine();
  if (!inside) drawStubs();
  drawTerminators(inside);
}
