// Dimensions of circles: the first point is the centre, the second lies on the circle, the third
// says where the text goes.
#include "dgn/source/dimensions/OdDgDimSegmentDraw.h"

namespace {

constexpr double kOnCircle = 1e-9;  // of the radius

// Reads points 0 and 1 unchecked, so each caller tests the count first. center has to stay
// declared ahead of radius, which is measured from it.
struct Circle {
  explicit Circle(const OdDgDimension& d)
      : center(d.getPosition(0)), radius(center.distanceTo(d.getPosition(1))) {}
  OdGePoint3d center;
  double radius;
};

// The diameter like a linear dimension.
void drawDiameter(const OdDgDimDrawing& d, OdDgDimSegment s, double radius) {
  // The segment keeps a pointer to this local, which is enough because draw() finishes before it
  // goes away.
  const OdDgDimTextDraw text(d.dimension, 2 * radius, 0);
  s.text = &text;
  s.justification = d.dimension.getPoint(0).getModeCode();
  // Zero would mean a text placed by hand, at offsetAlong, so the centre stands in for it.
  if (!s.justification) s.justification = OdDgDimPoint::kCenter;
  OdDgDimSegmentDraw(d, s).draw();
}

// The points tell which extension lines there are.
void measureDiameter(const OdDgDimDrawing& d, const OdDgDimSegment& s, const OdGeVector3d& lift,
                     const OdGeVector3d& along, const OdGeVector3d& up, int first, int second) {
  OdDgDimDrawListener::Measure measure;
  measure.points[0] = first;
  measure.points[1] = second;
  // Taking lift off again leads from the dimension line back to the measured points on the circle.
  measure.from = s.start - lift;
  measure.to = s.end - lift;
  measure.lineStart = s.start;
  measure.lineEnd = s.end;
  measure.along = along;
  measure.up = up;
  measure.normal = s.reading.normal;
  d.listener.segmentMeasured(measure);
}

// Behind the leader's last leg, or above it. A leader without length leaves the text beside its
// end.
void drawLeaderText(const OdDgDimDrawing& d, const OdDgDimTextDraw& text, const OdGePoint3d& end,
                    const OdGeVector3d& leg, bool mayLieOnLeg) {
  const OdDgDimDrawing::Reading reading = d.readingIn(d.axes.axis(2));
  const bool isBackwards = reading.isBackwards(leg), isDouble = text.isDoubleUnit();
  const OdGeVector3d along = isBackwards ? -leg : leg, up = turnedLeft(along, reading.normal);
  const double width = text.getTextLength();
  const bool isAbove = d.dimension.getTextLocation(), isOnLeg = !isDouble && isAbove && mayLieOnLeg;
  const int margins = d.dimension.getFlag(kDimTextHorizontal) ? 2 : 1;
  OdGePoint3d origin = end + leg * (isOnLeg ? -width : margins * d.geometry.textMargin);
  // A text read against the leg begins at its far end: behind the leg, with a margin of 1 and a
  // width of 10, it starts 11 from the leader's end and runs back to 1.
  if (isBackwards) origin += leg * width;
  if (!isDouble) origin += up * (isAbove ? d.geometry.textLift : -text.getTextHeight() / 2);
  d.text(text, 0, origin, along, reading.normal);
  if (!isAbove && isDouble) d.separator(text, origin, along, up);
}

}  // namespace

void drawDimensionCenterMark(const OdDgDimDrawing& d) {
  if (d.dimension.getPointsCount() < 2) return;
  const Circle circle(d.dimension);
  const OdGeVector3d x = d.view.axis(0), y = d.view.axis(1);
  d.centerMark(circle.center, x, y);
  // With a radius of 10, an offset of 1, a mark of 2 and an extension of 3, the lines run from 3
  // to 13. If the start isn't inside the circle, there is just the mark.
  const double start = d.geometry.extensionOffset + d.geometry.centerMarkSize;
  if (start >= circle.radius) return;
  const std::pair<OdDgDimToolSetting, OdGeVector3d> sides[] = {{kDimCenterMarkLeftExtension, -x},
                                                               {kDimCenterMarkRightExtension, x},
                                                               {kDimCenterMarkTopExtension, y},
                                                               {kDimCenterMarkBottomExtension, -y}};
  for (const auto& [side, out] : sides)
    if (d.dimension.getToolSetting(side))
      d.line(circle.center + out * start,
             circle.center + out * (d.geometry.extensionExtension + circle.radius));
}

// The mode shapes the leader: 0 starts it on the circle, 2 brings a line right across with an
// arrow at each end, and the others start it at the centre, or at the far side for an opposite
// radius. A diameter with its text inside goes to drawDiameter instead.
void drawRadialDimension(const OdDgDimDrawing& d, bool isRadius) {
  const OdDgDimension& dimension = d.dimension;
  const int count = dimension.getPointsCount();
  if (count < 3) return;
  const auto [center, radius] = Circle(dimension);
  const OdGePoint3d textPoint = dimension.getPosition(2);
  const OdGeVector3d out = normalizeOrDefault(textPoint - center, d.axes.axis(0));
  const OdDgDimDrawing::Reading reading = d.readingIn(d.axes.axis(2));
  const OdGeVector3d& normal = reading.normal;
  const uint32_t mode = dimension.getRadialMode();
  const bool isOpposite = isRadius && dimension.getFlag(kDimOppositeSide);
  const bool isHorizontal = dimension.getFlag(kDimTextHorizontal);
  const OdGePoint3d nearSide = center + out * radius, farSide = center - out * radius;
  const OdGePoint3d textSide = isOpposite ? farSide : nearSide;
  OdDgDimDrawListener::Measure measure;
  measure.points[1] = 1;
  measure.from = measure.lineStart = isRadius ? center : farSide;
  measure.to = measure.lineEnd = textSide;  // where the arrow is
  measure.along = out;
  measure.normal = normal;
  d.listener.segmentMeasured(measure);

  std::vector<OdGePoint3d> leader{center, textPoint};
  for (int i = 3; i < count; ++i) leader.push_back(dimension.getPosition(i));
  // With three points the last leg runs from the circle to the text, so a text point on the
  // circle, at textSide, gives none.
  const OdGeVector3d lastStep = leader.back() - (count > 3 ? leader[leader.size() - 2] : textSide);
  const bool hasLeg = lastStep.length() > kOnCircle * radius;
  OdGeVector3d lastLeg = out.dot(reading.x) >= -kGeTol ? reading.x : -reading.x;
  if (hasLeg) lastLeg = normalizeOrDefault(lastStep, lastLeg);
  if (isHorizontal) {
    lastLeg = lastLeg.dot(reading.x) >= -kGeTol ? reading.x : -reading.x;
    leader.push_back(leader.back() + lastLeg * (2 * d.textInfo.textWidth));
  }
  if (mode == 0)
    leader[0] = textSide;
  else if (mode == 2)
    leader[0] = isOpposite ? nearSide : farSide;
  else if (isOpposite)
    leader[0] = farSide;

  // Negative inside: a radius of 10 and a text point 6 from the centre give -4. The tolerance
  // grows with the radius.
  const double beyond = center.distanceTo(textPoint) - radius;
  const bool isInside = beyond < -kOnCircle * radius;
  // A diameter's text on the circle itself is drawn as if inside, since a leader to it would have
  // no length.
  if (!isRadius && (isInside || (count == 3 && !hasLeg))) {
    OdDgDimSegment s;
    s.start = farSide;
    s.end = nearSide;
    s.reading = reading;
    s.extensionDirection = turnedLeft(out, normal);
    s.mayPushTerminatorsOut = false;
    drawDiameter(d, s, radius);
  } else {
    const auto terminator = [&](const OdGePoint3d& tip, const OdGeVector3d& direction) {
      d.terminator(dimension.getToolSetting(kDimRightTerminator), tip, direction, normal);
    };
    // A terminator's direction leads from its tip into its body, so this one puts the body inside
    // the circle.
    const OdGeVector3d inwards = isOpposite ? out : -out;
    if (mode == 2) {
      terminator(nearSide, -out);
      terminator(farSide, out);
    } else if (isInside || (mode == 3 && radius > d.geometry.terminatorWidth)) {
      terminator(textSide, inwards);
    } else if (mode || hasLeg || count > 3 || isHorizontal) {
      // In mode 3 the body lies outside the circle, otherwise along the leader. A mode 0 leader
      // without length gets no arrow.
      terminator(textSide, mode == 3 ? -inwards : out);
    }

    if (isInside && mode) {
      if (mode == 2)
        d.line(farSide, nearSide);
      else
        d.line(isOpposite ? textPoint : center, textSide);
      // The straight line already passes the text point, so the leader goes on from there. If that
      // leaves a single point, there is no polyline.
      leader.erase(leader.begin());
    }
    if (leader.size() > 1) d.polyline(leader);

    drawLeaderText(d, {dimension, isRadius ? radius : 2 * radius, 0}, leader.back(), lastLeg,
                   hasLeg && !isHorizontal);
  }
  if (dimension.getToolSetting(kDimCenterMark)) drawDimensionCenterMark(d);
}

void drawDiameterParallelDimension(const OdDgDimDrawing& d) {
  const OdDgDimension& dimension = d.dimension;
  if (dimension.getPointsCount() < 3) return;
  const auto [center, radius] = Circle(dimension);
  const OdGePoint3d place = dimension.getPosition(2);
  const OdGeVector3d toPlace = normalizeOrDefault(place - center, d.axes.axis(0));
  OdDgDimSegment s;
  s.reading = d.readingIn(d.axes.axis(2));
  const OdGeVector3d& normal = s.reading.normal;
  OdGeVector3d out = toPlace;  // to the dimension line
  // Below 2, the dimension line keeps to an axis of the chosen base. From 2 on, it passes through
  // the place itself, square to the way from the centre.
  if (const uint32_t alignment = dimension.getFlag(kDimAlignment); alignment < 2) {
    const bool isRelative = dimension.getPoint(2).flags[OdDgDimPoint::kRelative];
    const OdGeMatrix3d base = alignment == 0 && !isRelative ? d.view : OdGeMatrix3d();
    OdGeVector3d x = base.axis(0) - normal * normal.dot(base.axis(0)),
                 y = base.axis(1) - normal * normal.dot(base.axis(1));
    // An axis parallel to the normal has no length left once projected, and the dimension's own
    // axes replace both.
    if (!x.normalizeSafe() || !y.normalizeSafe()) {
      x = d.axes.axis(0);
      y = d.axes.axis(1);
    }
    const bool isAlongX = foldedAngle(toPlace, x) < foldedAngle(toPlace, y);
    // The second axis is turned from the chosen one, since two projected axes need not be square
    // to each other. A place 30 degrees from x and 60 from y takes x.
    s.reading.x = isAlongX ? x : -turnedLeft(y, normal);
    s.reading.y = isAlongX ? turnedLeft(x, normal) : y;
    out = isAlongX ? x : y;
    if (out.dot(toPlace) < 0) out = -out;
  }

  // With the centre at 0, a place at (3, 8), out along y and a radius of 5, up is (0, 8) and the
  // line runs from (-5, 8) to (5, 8).
  const OdGeVector3d along = -turnedLeft(out, normal), up = out * (place - center).dot(out);
  s.start = center - along * radius + up;
  s.end = center + along * radius + up;
  s.extensionDirection = out;
  // The first extension line is the left one, or the lower one.
  const double side = along.dot(s.reading.x);
  const bool isReversed = std::fabs(side) > kGeTol ? side < 0 : along.dot(s.reading.y) < 0;
  for (int i = 0; i < 2; ++i) {
    if (dimension.getPoint(i).flags[OdDgDimPoint::kNoExtensionLine]) continue;
    // Point 0 belongs to start unless isReversed. The numbers given to measureDiameter follow the
    // same rule, so change both together.
    const OdGePoint3d end = (i == 1) == isReversed ? s.start : s.end;
    d.line(end - up + out * d.geometry.extensionOffset, end + out * (d.textInfo.textHeight / 2));
  }
  measureDiameter(d, s, up, along, out, isReversed, !isReversed);
  drawDiameter(d, s, radius);
  if (dimension.getToolSetting(kDimCenterMark)) d.centerMark(center, s.reading.x, s.reading.y);
}

void drawDiameterPerpendicularDimension(const OdDgDimDrawing& d) {
  const OdDgDimension& dimension = d.dimension;
  if (dimension.getPointsCount() < 3) return;
  const auto [center, radius] = Circle(dimension);
  const OdGeVector3d normal = d.axes.axis(2), toPlace = dimension.getPosition(2) - center;
  // sign makes the offset and the extension point away from the circle's plane on either side; a
  // height of 0 counts as above.
  const double height = toPlace.dot(normal), sign = height < 0 ? -1 : 1;
  const OdGeVector3d across = normalizeOrDefault(toPlace - normal * height, normal) * radius;

  OdDgDimSegment s;
  s.reading = d.readingIn(normal);
  s.start = center + across + normal * height;
  s.end = center - across + normal * height;
  s.extensionDirection = turnedLeft(normalizeOrDefault(-across, OdGeVector3d::kXAxis), normal);
  for (int i = 1; i <= 2; ++i) {
    if (dimension.getPoint(i).flags[OdDgDimPoint::kNoExtensionLine]) continue;
    const OdGePoint3d end = i == 1 ? s.start : s.end;
    // With a height of -8, an offset of 1 and an extension of 3, this runs from -1 to -11 along
    // the normal.
    d.line(end - normal * (height - sign * d.geometry.extensionOffset),
           end + normal * (sign * d.geometry.extensionExtension));
  }
  measureDiameter(d, s, normal * height, -across, normal, 1, 2);
  drawDiameter(d, s, radius);
  if (dimension.getToolSetting(kDimCenterMark))
    d.centerMark(center, d.axes.axis(0), d.axes.axis(1));
}
