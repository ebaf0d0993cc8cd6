/*
 * Draws one arc of a dimension with its text, its terminators and, for a text that was moved away,
 * a leader. Text along the arc and horizontal text take separate paths, but both first decide what
 * fits, then settle the leader, which may change the justification, and only then place the text
 * and draw the arc around it. Places on the arc are angles from the segment's start about its
 * normal, so lengths are divided by the radius, which must not be zero.
 */
#include "dgn/source/dimensions/OdDgDimArcSegmentDraw.h"

#include "kit/geometry/OdGeIntersect.h"

using Point = OdDgDimPoint;

static double sweepOf(const OdDgDimArcSegment& s) {
  const double angle = s.start.angleTo(s.end, s.normal);
  return angle <= kGeTol && s.isFullCircle ? k2Pi : angle;
}

OdDgDimArcSegmentDraw::OdDgDimArcSegmentDraw(const OdDgDimDrawing& drawing,
                                             const OdDgDimArcSegment& segment)
    : d_(drawing),
      s_(segment),
      radius_(segment.start.length()),
      start_(segment.start.normal()),
      sweep_(sweepOf(segment)),
      length_(sweep_ * radius_),
      textWidth_(segment.text->getTextLength()),
      textHeight_(segment.text->getTextHeight()),
      margin_(drawing.geometry.textMargin),
      lift_(drawing.geometry.textLift),
      minimumLeader_(drawing.geometry.getMinimumLeader()),
      textLocation_(drawing.dimension.getTextLocation()),
      isDouble_(segment.text->isDoubleUnit()),
      hasLineBetween_(drawing.dimension.getFlag(kDimLineBetween)),
      justification_(segment.justification) {}

void OdDgDimArcSegmentDraw::draw() {
  if (d_.dimension.getFlag(kDimTextHorizontal))
    drawHorizontalText();
  else
    drawAlignedText();
}

void OdDgDimArcSegmentDraw::decideFit(double text) {
  const double leaders = 2 * minimumLeader_, framed = text + 2 * margin_, both = framed + leaders;
  const double straight = textWidth_ + 2 * margin_;
  struct Rule {
    double forText, forTerminators;  // the least length of arc that keeps them inside
  };
  const Rule plain{straight, straight + minimumLeader_}, textFirst{both, leaders};
  // The table is indexed by the fit mode, so its order has to follow that enumeration. With width
  // 10, text arc 10, margin 1 and leader 3, an arc of 15 keeps both inside by the plain rule (12
  // and 15), while textFirst (18 and 6) moves the text out and leaves the terminators in.
  const Rule rules[kDimFitModeCount] = {
      plain,     plain,     plain,        plain,
      {0, both}, textFirst, {both, both}, leaders > framed ? textFirst : Rule{framed, both}};
  const Rule& rule = rules[d_.dimension.getFitMode()];
  isTextInside_ = length_ >= rule.forText;
  areTerminatorsInside_ = length_ >= rule.forTerminators;
}

// What becomes of a text that was moved.
void OdDgDimArcSegmentDraw::settleLeader(OdDgDimLeader& leader) {
  if (!leader.isActive || !leader.wasTextMoved) return;
  // A justified text that has room, or one that wasn't moved across the arc, needs no leader.
  // Otherwise the justification gives way, and the place comes from the offsets. This reads
  // isTextInside_, so the fit has to be decided before.
  if ((justification_ && isTextInside_) || std::fabs(s_.offsetAcross) <= kGeTol)
    leader.isActive = false;
  else
    justification_ = Point::kManual;
}

// --- parts

OdDgDimArcSegmentDraw::Frame OdDgDimArcSegmentDraw::readable(const OdGePoint3d& origin,
                                                             const OdGeVector3d& x) const {
  const OdGeVector3d y = turnedLeft(x, s_.reading.normal);
  // A backwards text is turned by half a turn and starts at its other end: width 10 along -X from
  // 0 becomes +X from -10. Its height now rises to the other side of the line, so the placing code
  // shifts along the frame's y only after this.
  if (!s_.reading.isBackwards(x)) return {origin, x, y};
  return {origin + x * textWidth_, -x, -y, true};
}

void OdDgDimArcSegmentDraw::drawText(const Frame& f) {
  d_.text(*s_.text, s_.textNumber, f.origin, f.x, s_.reading.normal, isTextInside_);
  if (isDouble_ && !textLocation_) d_.separator(*s_.text, f.origin, f.x, f.y);
}

void OdDgDimArcSegmentDraw::drawArc(double from, double to) const {
  d_.arc(s_.center, radius_, s_.normal, direction(from), to - from);
}

void OdDgDimArcSegmentDraw::drawOuterArcs() const {
  // On a very small circle the arc is held to one full turn: a leader of 3 at a radius of 0.4
  // would give 7.5 radians.
  const double angle = std::min(minimumLeader_ / radius_, k2Pi);
  drawArc(-angle, 0);
  drawArc(sweep_, sweep_ + angle);
}

void OdDgDimArcSegmentDraw::drawTerminators(Side side) const {
  const OdDgDimension& dimension = d_.dimension;
  const uint32_t first = s_.isFirst ? dimension.getToolSetting(kDimFirstTerminator) : 0;
  // The back of an arrow lies on the arc as well.
  const double chord = 1 - std::pow(d_.geometry.terminatorWidth / radius_, 2) / 2;
  const double tilt = side == kStraight || std::fabs(chord) >= 1 ? 0 : std::acos(chord) / 2;
  const double sign = side == kOutside ? -1 : 1;
  const auto tip = [&](uint32_t kind, double angle, double into) {
    const OdGeVector3d body = tangent(angle).rotateBy(tilt * into, s_.normal) * into;
    d_.terminator(kind, at(angle), body, s_.normal);
  };
  tip(first ? first : dimension.getToolSetting(kDimLeftTerminator), 0, sign);
  tip(dimension.getToolSetting(kDimRightTerminator), sweep_, -sign);
}

void OdDgDimArcSegmentDraw::drawLeader(const OdDgDimLeader& leader, const Frame& f) {
  drawText(f);
  // A turned frame has its start and end exchanged, so the side has to be exchanged too. With the
  // text on the start side and not turned, the leader leaves a margin beyond the text's end.
  const bool onStart = leader.isTextOnStartSide != f.isTurned;
  const OdGePoint3d from = f.origin + f.y * (isDouble_ ? 0 : textHeight_ / 2) +
                           f.x * (onStart ? textWidth_ + margin_ : -margin_);
  const OdGePoint3d to = at(sweep_ / 2);
  // Up, as far as the plane of the leader goes.
  OdGeVector3d across = (to - from).cross(f.x), up = s_.reading.y;
  if (across.normalizeSafe()) up = normalizeOrDefault(up - across * across.dot(up), up);
  leader.draw(d_, from, onStart ? f.x : -f.x, up, to, s_.normal);
  drawArc(0, sweep_);
  drawTerminators(kStraight);
}

// --- text along the arc

void OdDgDimArcSegmentDraw::drawAlignedText() {
  const bool fitsOnCircle = textWidth_ <= 2 * radius_;
  // The text is a chord, and the arc above it is longer: width 10 at radius 10 takes 10.47. A text
  // wider than the circle has no such arc, and its plain width keeps asin within its range.
  const double textArc =
      fitsOnCircle ? 2 * radius_ * std::asin(textWidth_ / 2 / radius_) : textWidth_;
  isTextInside_ = fitsOnCircle;
  decideFit(textArc);
  OdDgDimLeader leader(d_, s_.offsetAcross);
  settleLeader(leader);
  if (leader.isActive)
    drawTextWithLeader(leader, textArc);
  else if (isTextInside_)
    drawTextInArc(textArc);
  else
    drawTextBeyondArc(textArc);
}

void OdDgDimArcSegmentDraw::drawTextInArc(double textArc) {
  const double indent = std::max(0.0, 3 * d_.textInfo.textHeight - margin_) + margin_ + textArc / 2;
  // Indexed by the justification, these are places of the text's middle. With text height 2,
  // margin 1 and a text arc of 10 the indent is 11, so an arc of 40 has its ends' texts at 11 and
  // 29.
  const double places[] = {margin_ + s_.offsetAlong, indent, length_ / 2, length_ / 2,
                           length_ - indent};
  const double angle = places[justification_] / radius_, half = (textArc / 2 + margin_) / radius_;
  const OdGeVector3d x = tangent(angle);
  Frame f = readable(at(angle) - x * (textWidth_ / 2), x);
  // How far the chord below the text lies inside of the arc.
  const double sag = 2 * radius_ > textWidth_
                         ? radius_ - std::sqrt(radius_ * radius_ - textWidth_ * textWidth_ / 4)
                         : 0;
  const bool isOutwards = direction(angle).dot(f.y) > kGeTol;
  double up = textHeight_ / 2 + (isOutwards ? 0 : sag);
  if (textLocation_ == 0) up = (isOutwards ? -sag : sag) - (isDouble_ ? 0 : textHeight_ / 2);
  // Both factors put the text outside of the arc: for a height of 4 it spans 2 to 6 beyond it,
  // whether its up points outwards or to the centre.
  if (textLocation_ == 2) up = textHeight_ * (isOutwards ? 0.5 : -1.5);
  f.origin += f.y * up;
  drawText(f);

  const double from = angle - half, to = angle + half;
  // A text moved so far that it or its margins pass an end of the arc sends the terminators
  // outside, even if the lengths alone would fit.
  const bool inside = areTerminatorsInside_ && from >= 0 && to <= sweep_;
  if (!inside) drawOuterArcs();
  if (inside || hasLineBetween_) textLocation_ ? drawArc(0, sweep_) : drawArcAround(from, to);
  drawTerminators(inside ? kInside : kOutside);
}

void OdDgDimArcSegmentDraw::drawTextBeyondArc(double textArc) {
  const double along = s_.offsetAlong, outside = margin_ + minimumLeader_;
  double place = 0;
  bool isForwards = justification_ > Point::kCenter;
  if (justification_) {
    // Justifications up to kCenter go before the start, later ones past the end, clear of the
    // outer arcs by a margin. A manual text goes to the side its offset points to.
    place = isForwards ? length_ + outside : -outside;
  } else {
    isForwards = along > 0;
    place = along + (isForwards ? margin_ - textArc / 2 : textArc / 2 - margin_);
  }
  const double angle = place / radius_;
  // The direction leads away from the arc on both sides, so the text grows outwards before it is
  // made readable.
  const OdGeVector3d x = tangent(angle) * (isForwards ? 1 : -1);
  Frame f = readable(at(angle) + x * margin_, x);
  double up = isDouble_ ? 0 : -textHeight_ / 2;
  if (textLocation_) {
    const double turn = std::fmod((2 * margin_ + textWidth_) / radius_, k2Pi);
    // The straight text touches the arc's tangent, and the rise of the arc over half its framed
    // width is added: width 8, margin 1 and radius 10 turn by 1 radian and give 1.22. Turns past
    // half a circle count from the other side.
    up = (1 - std::cos(std::min(turn, k2Pi - turn) / 2)) * radius_;
    if (textLocation_ == 2 && (f.origin - s_.center).dot(f.y) < 0) up = -up;
  }
  f.origin += f.y * up;
  drawText(f);

  if (areTerminatorsInside_) {
    // With its terminators inside, the arc is carried on to the text, before the start as a second
    // piece.
    drawArc(0, angle > 0 ? angle : sweep_);
    if (angle < 0) drawArc(angle, 0);
  } else {
    drawOuterArcs();
    if (hasLineBetween_) drawArc(0, sweep_);
  }
  drawTerminators(areTerminatorsInside_ ? kInside : kOutside);
}

void OdDgDimArcSegmentDraw::drawTextWithLeader(OdDgDimLeader& leader, double textArc) {
  const OdGeVector3d middle = direction(sweep_ / 2);
  const OdGePoint3d onArc = at(sweep_ / 2);
  const double height = d_.textInfo.textHeight;
  OdGePoint3d origin;
  OdGeVector3d x;
  double up = isDouble_ ? 0 : -textHeight_ / 2;

  if (!justification_) {
    const double angle = s_.offsetAlong / radius_;
    x = tangent(angle + textArc / (2 * radius_));
    origin = at(angle, s_.offsetAcross) - x * margin_;
    const bool isLeft = x.dot(s_.reading.x) < -kGeTol;
    if (leader.side) {
      origin += x * (leader.chooseSide(false) != isLeft ? -textWidth_ : textWidth_);
    } else {
      const OdGePoint3d edge = origin - x * margin_;
      // The line from the centre through the arc's middle decides the side. A text before it
      // counts as on the start side and is pushed back by its width, one past it forwards. Beyond
      // the centre the sign turns both choices round.
      const double ahead = (edge - s_.center).dot(middle), sign = ahead < 0 ? -1 : 1;
      const OdGeVector3d away = edge - (s_.center + middle * ahead);
      const bool isBehind = away.dot(x) < -kGeTol;
      leader.isTextOnStartSide = isBehind == (sign > 0);
      origin += x * (isBehind ? -sign * textWidth_ : sign * textWidth_);
    }
  } else {
    // Where the middle points down, a readable text grows back towards the arc and needs one more
    // height of distance.
    const double below = middle.dot(s_.reading.y) < -kGeTol ? height : 0;
    x = turnedLeft(middle, s_.normal);
    // An angle's text stands straight over the arc's middle on a short radial line. As drawLeader
    // isn't used here, this branch draws the arc and the terminators itself.
    if (d_.dimension.showsAngle()) {
      const double extension = d_.geometry.extensionExtension;
      drawText(
          readable(onArc + middle * (2 * lift_ + extension + below) - x * (textWidth_ / 2), x));
      d_.line(onArc, onArc + middle * (extension + lift_));
      d_.terminator(leader.terminator, onArc, middle, s_.normal);
      drawArc(0, sweep_);
      return drawTerminators(kStraight);
    }
    const double away = 2 * lift_ + height + below + up;
    const bool isLeft = x.dot(s_.reading.x) <= kGeTol;
    double shift = (2 * away + margin_) * (isLeft ? 1 : -1);
    leader.chooseSide(!isLeft);
    if (leader.isTextOnStartSide == isLeft) shift += (2 * margin_ + textWidth_) * (isLeft ? -1 : 1);
    origin = onArc + middle * away + x * shift;
    // The distance from the arc already contains this shift, which would otherwise be added again
    // below.
    up = 0;
  }
  Frame f = readable(origin, x);
  f.origin += f.y * up;
  drawLeader(leader, f);
}

// --- horizontal text

// Where the arc leaves the box of a text whose middle lies on it.
std::optional<OdDgDimArcSegmentDraw::Gap> OdDgDimArcSegmentDraw::findTextGap(double angle) const {
  const OdGeVector3d t = direction(angle);
  const OdGePoint3d middle = at(angle);
  const OdGeEllipArc3d circle(s_.center, t, turnedLeft(t, s_.normal), radius_, radius_);
  const OdGeVector3d x = s_.reading.x, y = s_.reading.y;
  double before = k2Pi, behind = k2Pi;
  for (const int sign : {-1, 1})
    for (const OdGeLineSeg3d& side : {OdGeLineSeg3d(middle + y * (sign * textHeight_ / 2), x),
                                      OdGeLineSeg3d(middle + x * (sign * textWidth_ / 2), y)})
      for (const OdGePoint3d& p : OdGe::intersect(side, circle)) {
        // Turns count one way round, so a hit at 6.1 lies 0.18 before the text's middle, and one
        // at 0.2 lies behind it. The nearest on each side bound the gap.
        const double turn = t.angleTo(p - s_.center, s_.normal);
        behind = std::min(behind, turn);
        before = std::min(before, k2Pi - turn);
      }
  // A single hit is found from both sides, and its two turns add up to a full circle. That is no
  // gap, just as no hit at all.
  if (behind >= k2Pi || before + behind >= k2Pi - kGeTol) return {};
  return Gap{angle - before, angle + behind};
}

// The place on the arc of a text whose nearest corner is to lie at an angle.
std::optional<double> OdDgDimArcSegmentDraw::findTextExit(double corner, bool forwards) const {
  const OdGeVector3d ahead = tangent(corner) * (forwards ? 1 : -1);
  const OdGeVector3d x = s_.reading.x, y = s_.reading.y;
  // Both axes are turned to point ahead, so the text's box extends from the corner in the
  // direction of travel. Its middle lies half a height and half a width away, on the lines tried
  // below.
  const OdGeVector3d right = x.dot(ahead) < 0 ? -x : x, up = y.dot(ahead) < 0 ? -y : y;
  const OdGePoint3d p = at(corner);
  const OdGeEllipArc3d arc(s_.center, start_, turnedLeft(start_, s_.normal), radius_, radius_, 0,
                           sweep_);
  std::optional<double> best;
  for (const OdGeLineSeg3d& side : {OdGeLineSeg3d(p + up * (textHeight_ / 2), x),
                                    OdGeLineSeg3d(p + right * (textWidth_ / 2), y)})
    for (const OdGePoint3d& hit : OdGe::intersect(side, arc)) {
      const double turn = direction(corner).angleTo(hit - s_.center, s_.normal);
      // Going backwards the nearest hit has the largest turn: from a corner at 2.0, a turn of 5.9
      // is 0.38 back, and the sum wraps to 1.62.
      if (!best || (forwards ? turn < *best : turn > *best)) best = turn;
    }
  if (!best) return {};
  return std::fmod(corner + *best, k2Pi);
}

// Answers the place of the text on the arc, and finds out whether it has room there.
double OdDgDimArcSegmentDraw::placeHorizontalText(std::optional<Gap>& gap) {
  const double indent = 3 * d_.textInfo.textHeight;
  double angle = justification_ ? sweep_ / 2 : s_.offsetAlong / radius_;
  // The nearest corner stays three text heights from its end of the arc. If the arc offers no such
  // place, the text goes outside, and neither the gap nor the fit is worked out.
  if (justification_ == Point::kLeft || justification_ == Point::kRight) {
    const bool isLeft = justification_ == Point::kLeft;
    const auto exit = findTextExit((isLeft ? indent : length_ - indent) / radius_, isLeft);
    isTextInside_ = exit.has_value();
    angle = exit.value_or(0);
  }
  if (!isTextInside_) return angle;

  gap = findTextGap(angle);
  if (!gap) {
    isTextInside_ = !s_.normal.isParallelTo(d_.view.axis(2)) && sweep_ > angle;
    return angle;
  }
  const double textArc = (gap->to - gap->from) * radius_;
  decideFit(textArc);
  // In this mode a justified text too long for the arc stays on it but moves to the middle, so the
  // gap has to be found anew there.
  const bool staysInside = d_.dimension.getFitMode() == kDimFitTextInside && justification_;
  if (!staysInside || length_ >= textArc) return angle;
  justification_ = Point::kCenter;
  gap = findTextGap(sweep_ / 2);
  return sweep_ / 2;
}

OdGePoint3d OdDgDimArcSegmentDraw::horizontalTextOrigin(double angle) const {
  const OdGeVector3d &x = s_.reading.x, &y = s_.reading.y;
  const bool isBeyond = !isTextInside_ && justification_;
  const bool isBehind = justification_ == Point::kRight;
  if (isBeyond) {
    const double away = (margin_ + minimumLeader_) / radius_;
    angle = isBehind ? sweep_ + away : -away;
  }
  const OdGePoint3d place = at(angle);
  OdGePoint3d origin = place - x * (textWidth_ / 2);
  if (textLocation_ > 1) {
    // The more the text leans against the tangent, the more of its half width must clear the arc.
    // Width 10, margin 1 and lift 2 give 2 with no lean and 6 at a right angle.
    const double lean = foldedAngle(x, tangent(angle));
    return origin + direction(angle) *
                        ((textWidth_ / 2 + margin_) * std::sin(lean) + lift_ * std::cos(lean));
  }
  if (isBeyond) {  // away from the arc
    const bool toLeft = tangent(angle).dot(x) * (isBehind ? 1 : -1) < -kGeTol;
    const double slope = foldedAngle(direction(angle), x) + margin_ / radius_;
    origin = place + x * margin_;
    // Going left, the text ends a margin before the place. If the radius runs nearly along the
    // text, it starts a margin after it instead.
    if (toLeft) origin = place - x * (slope > 0.1 * kPi ? margin_ + textWidth_ : -margin_);
  }
  return isDouble_ ? origin : origin - y * (textHeight_ / 2);
}

void OdDgDimArcSegmentDraw::drawHorizontalText() {
  std::optional<Gap> gap;
  const double angle = placeHorizontalText(gap);
  OdDgDimLeader leader(d_, s_.offsetAcross);
  settleLeader(leader);
  if (leader.isActive) return drawHorizontalTextWithLeader(leader, angle);
  drawText({horizontalTextOrigin(angle), s_.reading.x, s_.reading.y});

  const int mode = d_.dimension.getFitMode();
  // For a text outside, two fit modes still keep the terminators inside if the arc is longer than
  // two leaders. For one inside, its gap must lie within the arc as well.
  const bool inside =
      isTextInside_
          ? areTerminatorsInside_ && (!gap || (gap->from >= 0 && gap->to <= sweep_))
          : (mode == kDimFitTextFirst || mode == kDimFitEither) && 2 * minimumLeader_ < length_;
  if (!inside) drawOuterArcs();
  if (inside || hasLineBetween_) {
    const double margin = margin_ / radius_;
    if (isTextInside_ && gap && textLocation_ < 2)
      drawArcAround(gap->from - margin, gap->to + margin);
    else
      drawArc(0, sweep_);
  }
  drawTerminators(inside ? kInside : kOutside);
}

void OdDgDimArcSegmentDraw::drawHorizontalTextWithLeader(OdDgDimLeader& leader, double angle) {
  const OdGeVector3d &x = s_.reading.x, &y = s_.reading.y;
  const double whole = textWidth_ + 2 * margin_;
  OdGePoint3d origin;
  if (!justification_) {
    origin = at(angle, s_.offsetAcross) + x * margin_;
    const bool isLeft = (origin - at(angle)).dot(x) < -kGeTol;
    if (leader.chooseSide(isLeft && leader.chainType)) origin -= x * whole;
  } else {
    const double step = 2 * d_.textInfo.textHeight;
    const OdGeVector3d middle = direction(sweep_ / 2), along = tangent(sweep_ / 2);
    const bool isLeft = middle.dot(x) < -kGeTol, isBackwards = along.dot(x) < -kGeTol;
    leader.chooseSide(isLeft);
    // With elbow 3, margin 1 and width 10 the origin goes to 4 on the right or -14 on the left, so
    // the text keeps 4 from the bend either way.
    double shift = isLeft ? -leader.elbow - textWidth_ - margin_ : leader.elbow + margin_;
    if (leader.isTextOnStartSide != isLeft) shift += isLeft ? whole : -whole;
    origin = at(sweep_ / 2, 0.98 * step) +
             along * (isLeft == isBackwards ? 0.2 * step : -0.2 * step) + x * shift;
  }
  // A text of one unit is lowered by half its height, and drawLeader goes up by the same half, so
  // the leader meets its middle.
  if (!isDouble_) origin -= y * (textHeight_ / 2);
  drawLeader(leader, {origin, x, y});
}
