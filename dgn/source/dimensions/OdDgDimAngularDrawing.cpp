// Dimensions of angles: the first point is the vertex, each of the others ends a ray from it.
#include "dgn/source/dimensions/OdDgDimArcSegmentDraw.h"

// Draws one arc for each point from the third on. In a chain with the vertex and A, B, C these are
// A-B and B-C. The location types measure each angle from A, but unless stacked their arcs still
// begin at the previous point.
void drawAngularDimension(const OdDgDimDrawing& d) {
  constexpr double kOnArc = 1 - 1e-9;  // of the radius
  const OdDgDimension& dimension = d.dimension;
  const OdDgDimension::Type type = dimension.getDimensionType();
  const int count = dimension.getPointsCount();
  if (count < 3) return;
  const OdDgDimGeometry& g = d.geometry;
  const OdGePoint3d vertex = dimension.getPosition(0);
  const auto ray = [&](int point) {
    return normalizeOrDefault(dimension.getPosition(point) - vertex, d.axes.axis(0));
  };
  const bool isStacked = dimension.getTool(kDimStacked);
  const bool isFromFirst = type == d.dimension.kAngleLocation || type == d.dimension.kArcLocation;
  const double offset = dimension.getPoint(1).offset1;
  double step = isStacked ? g.stackOffset : 0;
  // A stack without an offset of its own grows by two text heights, or four with the arc symbol:
  // 10 or 20 for a height of 5.
  if (isStacked && std::fabs(step) <= kGeTol)
    step = std::fabs((dimension.getTool(kDimArcSymbol) ? 4 : 2) * d.textInfo.textHeight);

  double radius = std::fabs(vertex.distanceTo(dimension.getPosition(1)) + offset);
  OdGeVector3d normal = d.axes.axis(2);
  // The radius grows in the loop's head, so a segment that is skipped still keeps its place in the
  // stack.
  for (int i = 2; i < count; ++i, radius += step) {
    double angle = ray(isFromFirst ? 1 : i - 1).angleTo(ray(i), normal);
    int from = isStacked ? 1 : i - 1, to = i;
    if (i == 2) {
      // Beyond half a turn the cross product would point away from the dimension's Z axis. Turning
      // the second ray round keeps the normal on that side: 270 degrees from X ends at -Y, and X
      // with Y gives Z.
      normal = normalizeOrDefault(ray(1).cross(angle > kPi ? -ray(2) : ray(2)), normal);
    }
    if (dimension.getExtraFlag(kDimOtherAngle)) {
      std::swap(from, to);
      angle = k2Pi - angle;
    }
    OdDgDimArcSegment s;
    // An arc's length is taken at the measured point and not at the drawn radius, so an offset
    // doesn't change the text: an angle of 0.5 at a distance of 20 tells 10.
    const double measured = vertex.distanceTo(dimension.getPosition(isStacked ? 1 : i - 1));
    if (!d.listener.wantsSegment(i - 2)) continue;
    const OdDgDimTextDraw text(dimension, dimension.showsAngle() ? angle : angle * measured, i);
    s.text = &text;
    s.center = vertex;
    s.start = ray(from) * radius;
    s.end = ray(to) * radius;
    s.normal = normal;
    s.reading = d.readingIn(normal.dot(d.view.axis(2)) < -kGeTol ? -normal : normal);

    // Of an arc's length, the extension lines may run side by side, and the arc moves along them.
    const bool isParallel = type == d.dimension.kArcSize && count == 3 && !dimension.showsAngle() &&
                            angle < kPi && dimension.getTool(kDimParallelExtensionLines);
    const OdGeVector3d bisector = ray(from).rotateBy(angle / 2, normal);
    // The arc keeps the measured radius, and its centre moves along the bisector instead, so both
    // extension lines run parallel to it.
    if (isParallel) {
      s.start = ray(from) * measured;
      s.end = ray(to) * measured;
      s.center += bisector * offset;
    }
    // What the text tells may begin at another ray than the arc.
    int first = isFromFirst ? 1 : i - 1, last = i;
    if (dimension.getExtraFlag(kDimOtherAngle)) std::swap(first, last);
    OdDgDimDrawListener::Measure measure;
    measure.segment = measure.textNumber = i - 2;
    measure.textPoint = i;
    measure.points[0] = first;
    measure.points[1] = last;
    measure.from = dimension.getPosition(first);
    measure.to = dimension.getPosition(last);
    measure.lineStart = s.center + (first == from ? s.start : ray(first) * radius);
    measure.lineEnd = s.center + (last == to ? s.end : ray(last) * radius);
    measure.center = s.center;
    measure.normal = normal;
    d.listener.segmentMeasured(measure);
    for (const int point : {from, to}) {
      if (dimension.getPoint(point).flags[OdDgDimPoint::kNoExtensionLine]) continue;
      const OdGePoint3d onArc = s.center + (point == from ? s.start : s.end),
                        start =
                            isParallel ? onArc - bisector * offset : dimension.getPosition(point);
      // Extension lines run from the point towards the arc: outwards from a point inside of it,
      // else inwards. The small margin in kOnArc counts a point on the arc as not inside.
      const OdGeVector3d out = isParallel ? bisector * (offset < 0 ? -1 : 1)
                               : vertex.distanceTo(start) < radius * kOnArc ? ray(point)
                                                                            : -ray(point);
      d.extensionLine(start + out * g.extensionOffset, onArc + out * g.extensionExtension,
                      dimension.getPoint(0).flags[OdDgDimPoint::kAltSymbology]);
    }
    // Without a radius there is no direction to draw an arc from, and the drawing class divides by
    // the radius.
    if (s.start.isZeroLength() || s.end.isZeroLength()) continue;

    const OdDgDimPoint& end = dimension.getPoint(i);
    s.textNumber = i - 2;
    s.justification = end.getModeCode();
    s.offsetAlong = end.offset1;
    s.offsetAcross = end.offset2;
    s.isFirst = i == 2;
    // Start and end coincide for no angle and for a full turn alike. This flag lets sweepOf tell
    // them apart.
    s.isFullCircle = angle > kGeTol;
    OdDgDimArcSegmentDraw(d, s).draw();
  }
}
