// Dimensions of circles: the first point is the centre, the second lies on the circle, the third
// says where the text goes.
#include "dgn/source/dimensions/OdDgDimSegmentDraw.h"

namespace {

struct Circle {
  explicit Circle(const OdDgDimension& d)
      : center(d.getPosition(0)), radius(center.distanceTo(d.getPosition(1))) {}
  OdGePoint3d center;
  double radius;
};

// The diameter like a linear dimension.
void drawDiameter(const OdDgDimDrawing& d, OdDgDimSegment s, double radius) {
  s.text = d.createText(2 * radius, 0);
  if (!s.text) return;
  s.justification = d.dimension.getPoint(0).getJustification();
  if (!s.justification) s.justification = OdDgDimPoint::kCenter;
  OdDgDimSegmentDraw(d, s).draw();
}

}  // namespace

void drawDimensionCenterMark(const OdDgDimDrawing& d) {
  if (d.dimension.getPointsCount() < 2) return;
  const Circle circle(d.dimension);
  const OdGeVector3d x = d.view.axis(0), y = d.view.axis(1);
  d.centerMark(circle.center, x, y);
  const double start = d.geometry.extensionOffset + d.geometry.centerMarkSize;
  if (start >= circle.radius) return;
  const std::pair<OdDgDimTool, OdGeVector3d> sides[] = {{kDimCenterMarkLeftExtension, -x},
                                                        {kDimCenterMarkRightExtension, x},
                                                        {kDimCenterMarkTopExtension, y},
                                                        {kDimCenterMarkBottomExtension, -y}};
  for (const auto& [side, out] : sides)
    if (d.dimension.getToolSetting(side))
      d.line(circle.center + out * start,
             circle.center + out * (d.geometry.extensionExtension + circle.radius));
}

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
  d.listener.segmentMeasured({0,
                              0,
                              0,
                              {0, 1},
                              isRadius ? center : farSide,
                              nearSide,
                              isRadius ? center : farSide,
                              nearSide,
                              {},
                              out,
                              {},
                              normal});

  std::vector<OdGePoint3d> leader{center, textPoint};
  for (int i = 3; i < count; ++i) leader.push_back(dimension.getPosition(i));
  OdGeVector3d lastLeg = normalizeOrDefault(
      leader.back() - (count > 3 ? leader[leader.size() - 2] : textSide), reading.x);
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

  if (const bool isInside = center.distanceTo(textPoint) < radius; isInside && !isRadius) {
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
    const OdGeVector3d inwards = isOpposite ? out : -out;
    if (mode == 2) {
      terminator(nearSide, -out);
      terminator(farSide, out);
    } else if (isInside || (mode == 3 && radius > d.geometry.terminatorWidth)) {
      terminator(textSide, inwards);
    } else {
      terminator(textSide, mode == 3 ? -inwards : out);
    }

    if (isInside && mode) {
      if (mode == 2)
        d.line(farSide, nearSide);
      else
        d.line(isOpposite ? textPoint : center, textSide);
      leader.erase(leader.begin());
    }
    if (leader.size() > 1) d.polyline(leader);

    if (const OdDgDimTextDrawPtr text = d.createText(isRadius ? radius : 2 * radius, 0)) {
      const OdGeVector3d leg = lastLeg;
      const bool isBackwards = reading.isBackwards(leg), isDouble = text->isDoubleUnit();
      const OdGeVector3d along = isBackwards ? -leg : leg, up = turnedLeft(along, normal);
      const double width = text->getTextLength();
      const bool isAbove = dimension.getTextLocation();
      OdGePoint3d origin =
          leader.back() + leg * (d.geometry.textMargin + (isBackwards ? width : 0));
      if (!isDouble) origin += up * (isAbove ? d.geometry.textLift : -text->getTextHeight() / 2);
      if (!isDouble && isAbove && !isHorizontal) origin -= leg * width;
      d.text(*text, 0, origin, along, normal);
      if (!isAbove && isDouble) d.separator(*text, origin, along, up);
    }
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
  if (const uint32_t alignment = dimension.getFlag(kDimAlignment); alignment < 2) {
    const bool isRelative = dimension.getPoint(2).flags[OdDgDimPoint::kRelative];
    const OdGeMatrix3d base = alignment == 0 && !isRelative ? d.view : OdGeMatrix3d();
    OdGeVector3d x = base.axis(0) - normal * normal.dot(base.axis(0)),
                 y = base.axis(1) - normal * normal.dot(base.axis(1));
    if (!x.normalizeSafe() || !y.normalizeSafe()) x = d.axes.axis(0), y = d.axes.axis(1);
    const bool isAlongX = foldedAngle(toPlace, x) < foldedAngle(toPlace, y);
    s.reading.x = isAlongX ? x : -turnedLeft(y, normal);
    s.reading.y = isAlongX ? turnedLeft(x, normal) : y;
    out = isAlongX ? x : y;
    if (out.dot(toPlace) < 0) out = -out;
  }

  const OdGeVector3d along = -turnedLeft(out, normal), up = out * (place - center).dot(out);
  s.start = center - along * radius + up;
  s.end = center + along * radius + up;
  s.extensionDirection = out;
  // The first extension line is the left one, or the lower one.
  const double side = along.dot(s.reading.x);
  const bool isReversed = std::fabs(side) > kGeTol ? side < 0 : along.dot(s.reading.y) < 0;
  for (int i = 0; i < 2; ++i) {
    if (dimension.getPoint(i).flags[OdDgDimPoint::kNoExtensionLine]) continue;
    const OdGePoint3d end = (i == 1) == isReversed ? s.start : s.end;
    d.line(end - up, end + out * (d.textInfo.textHeight / 2));
  }
  d.listener.segmentMeasured(
      {0, 0, 0, {0, 1}, s.start - up, s.end - up, s.start, s.end, {}, along, out, normal});
  drawDiameter(d, s, radius);
  if (dimension.getToolSetting(kDimCenterMark)) d.centerMark(center, s.reading.x, s.reading.y);
}

void drawDiameterPerpendicularDimension(const OdDgDimDrawing& d) {
  const OdDgDimension& dimension = d.dimension;
  if (dimension.getPointsCount() < 3) return;
  const auto [center, radius] = Circle(dimension);
  const OdGeVector3d normal = d.axes.axis(2), toPlace = dimension.getPosition(2) - center;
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
    d.line(end - normal * (height - sign * d.geometry.extensionOffset),
           end + normal * (sign * d.geometry.extensionExtension));
  }
  d.listener.segmentMeasured({0,
                              0,
                              0,
                              {0, 1},
                              center + across,
                              center - across,
                              s.start,
                              s.end,
                              {},
                              -across,
                              normal,
                              s.reading.normal});
  drawDiameter(d, s, radius);
  if (dimension.getToolSetting(kDimCenterMark))
    d.centerMark(center, d.axes.axis(0), d.axes.axis(1));
}
