// Dimensions that measure along a line: from point to point, or from the first point to each.
#include "dgn/source/dimensions/OdDgDimSegmentDraw.h"
#include "kit/geometry/OdGeIntersect.h"

namespace {

// Lays out the segments in the plane through the first point. The two public methods choose for
// each segment the point it is measured from and how far out its line lies; drawSegment then
// reports it, draws its extension lines and leaves the line and text to OdDgDimSegmentDraw.
class Linear {
 public:
  // An overall angle of 90 degrees leaves up on the y axis; 60 degrees leans it to 60 degrees from
  // x. The reading normal is turned round when the plane faces away from the view. Point 0 must
  // exist.
  explicit Linear(const OdDgDimDrawing& drawing)
      : d(drawing),
        x(d.axes.axis(0)),
        z(d.axes.axis(2)),
        up(d.axes.axis(1).rotateBy(d.dimension.getOverallAngle() - kPi / 2, z)),
        plane(d.dimension.getPosition(0), z),
        reading(d.readingIn(z.dot(d.view.axis(2)) < -kGeTol ? -z : z)),
        isHorizontal(d.dimension.getFlag(kDimTextHorizontal)) {}

  void drawFromPointToPoint(bool fromFirst);
  void drawStacked();

 private:
  struct Segment {
    int number;  // that of the point where it ends
    int from;    // the point that it is measured from
    int previous;
    double offset;  // of the dimension line, from the previous point
  };
  OdDgDimTextDraw textBetween(int from, int to) const;
  void drawSegment(const Segment& segment, const OdDgDimTextDraw& text) const;
  OdGePoint3d flat(int point) const { return plane.closestPointTo(d.dimension.getPosition(point)); }
  // Where the extension line through a point meets the dimension line.
  std::optional<OdGePoint3d> onLine(const OdGePoint3d& line, const OdGePoint3d& point) const;
  void extensionLine(int point, const OdGePoint3d& from, const OdGePoint3d& to) const;

  const OdDgDimDrawing& d;
  // Members are initialised in this order, and up is rotated about z.
  const OdGeVector3d x, z, up;
  const OdGePlane plane;
  const OdDgDimDrawing::Reading reading;
  const bool isHorizontal;
};

// Solves line + x * t = point + up * s for t; the cross product with up removes s. There is no
// answer when the extension lines run along the dimension line.
std::optional<OdGePoint3d> Linear::onLine(const OdGePoint3d& line, const OdGePoint3d& point) const {
  // Both lie in the plane.
  const double area = x.cross(up).dot(z);
  if (std::fabs(area) <= kGeTol) return {};
  return line + x * ((point - line).cross(up).dot(z) / area);
}

void Linear::extensionLine(int point, const OdGePoint3d& from, const OdGePoint3d& to) const {
  const OdDgDimPoint& p = d.dimension.getPoint(point);
  if (p.flags[p.kNoExtensionLine]) return;
  const OdGeVector3d along = normalizeOrDefault(to - from, up);
  const double gap = d.geometry.extensionOffset;
  // A negative gap counts from the dimension line.
  const OdGePoint3d start = (gap >= 0 ? from : to) + along * gap,
                    end = to + along * d.geometry.extensionExtension;
  if (!start.isEqualTo(end)) d.extensionLine(start, end, p.flags[p.kAltSymbology]);
}

// The value is the distance along x between the two extension lines, so it does not depend on how
// far out the dimension line lies.
OdDgDimTextDraw Linear::textBetween(int from, int to) const {
  const auto end = onLine(flat(from), flat(to));
  return {d.dimension, end ? end->distanceTo(flat(from)) : 0, to};
}

void Linear::drawSegment(const Segment& segment, const OdDgDimTextDraw& text) const {
  const OdDgDimPoint& end = d.dimension.getPoint(segment.number);
  const OdGePoint3d from = flat(segment.previous);
  OdGePoint3d to = flat(segment.number);
  const OdGePoint3d d1 = from + up * segment.offset;
  // The drawn line starts at the previous point, but the reported one at the point measured from;
  // they differ when later segments measure from the first point.
  const auto measured = onLine(d1, flat(segment.from));
  auto d2 = onLine(d1, to);
  if (!measured || !d2) return;
  if (!d.listener.wantsSegment(segment.number - 1)) return;
  const OdGePoint3d place = d.dimension.getPosition(segment.number);
  if (!place.isEqualTo(to, 1e-6) && d.dimension.getTool(kDimStacked) &&
      d.dimension.getFlag(kDimAlignment) == 3)
    d2 = to = place;
  OdDgDimDrawListener::Measure measure;
  measure.segment = segment.number - 1;
  measure.textNumber = measure.textPoint = segment.number;
  measure.points[0] = segment.from;
  measure.points[1] = segment.number;
  measure.from = flat(segment.from);
  measure.to = to;
  measure.lineStart = *measured;
  measure.lineEnd = *d2;
  measure.along = x;
  measure.up = up;
  measure.normal = reading.normal;
  d.listener.segmentMeasured(measure);
  // A point between two segments gets its extension line from both, since their lines may lie at
  // different offsets.
  extensionLine(segment.previous, from, d1);
  extensionLine(segment.number, to, *d2);

  OdDgDimSegment s;
  s.start = d1;
  s.end = *d2;
  s.reading = reading;
  s.extensionDirection = up;
  s.text = &text;
  s.textNumber = segment.number;
  s.justification = end.getModeCode();
  s.offsetAlong = end.offset1;
  s.offsetAcross = end.offset2;
  s.isFirst = segment.number == 1;
  s.isLast = segment.number == d.dimension.getPointsCount() - 1;
  OdDgDimSegmentDraw(d, s).draw();
}

// Texts that don't fit move their dimension line outwards.
void Linear::drawFromPointToPoint(bool fromFirst) {
  const OdDgDimension& dimension = d.dimension;
  const OdDgDimGeometry& g = d.geometry;
  const double textHeight = d.textInfo.textHeight;
  const uint32_t fitOverride = dimension.getFlag(kDimFitOverride);
  const int fitMode = dimension.getFitMode();
  bool isForced = fitOverride || dimension.getFlag(kDimKeepsLine) || (fitMode >= 1 && fitMode <= 4);
  double step = g.stackOffset;
  if (std::fabs(step) <= kGeTol) {
    step = std::fabs(g.textMargin) + textHeight * (isHorizontal ? 1.5 : 1);
    if (dimension.getTextLocation()) step += textHeight;
    if (dimension.getOption<OdDgDimOptionSecondaryUnits>()) step += 2 * textHeight;
  }
  if (fitOverride == 1 || fitOverride == 2) step = 0;

  const OdGePoint3d line = flat(0) + up * dimension.getPoint(0).offset1;
  double angle = 0;
  for (int i = 1; i < dimension.getPointsCount(); ++i) {
    const OdDgDimPoint& end = dimension.getPoint(i);
    // Once set, this holds for the following segments too.
    if (dimension.getOption<OdDgDimOptionOffset>())
      isForced |= dimension.getInfoFlag(kDimTextMoved) ||
                  (std::fabs(end.offset2) > kGeTol && !end.getModeCode());
    const auto from = onLine(line, flat(i - 1)), to = onLine(line, flat(i));
    if (!from || !to) continue;
    // Counted afresh from the common line, so a segment that was moved out does not push the next
    // one further.
    double offset = (*from - flat(i - 1)).dot(up);
    if (i == 1) angle = foldedAngle(*to - *from, reading.x);

    const double length = from->distanceTo(*to);
    const OdDgDimTextDraw text = textBetween(fromFirst ? 0 : i - 1, i);
    // The first segment stays on the line whatever its length.
    if (!isForced && i > 1) {
      const double height = text.getTextHeight();
      const double whole = 2 * g.textMargin + text.getTextLength();
      double needed = whole;
      if (!isHorizontal) {
        // For a text that was placed by hand it is enough to have room itself.
        if (end.getModeCode() != end.kManual)
          needed += g.hasMinimumLeader ? 2 * g.minimumLeader : 4 * g.terminatorWidth;
      } else if (angle > kGeTol) {
        // This is how much of a slanted line an upright text box covers. With whole 10 and high 4
        // the diagonal is at about 22 degrees: at 30 degrees the line leaves through the top and
        // needs 4 / sin = 8, at 10 degrees through the side and needs 10 / cos = 10.2.
        const double high = g.textMargin + height + d.textInfo.textWidth / 2;
        needed = angle > std::atan2(high, whole) ? high / std::sin(angle) : whole / std::cos(angle);
      }
      if (needed > length) {
        // A horizontal text reaches this far across a slanted line. The larger step is kept for
        // later segments.
        if (step > 0 && isHorizontal) step = std::max(step, std::sin(angle) * whole);
        if (step < height && !(fromFirst && step <= 0)) step = height + textHeight;
        // Moves away from the points: with a step of 7, 20 becomes 27 and -20 becomes -27. On the
        // points themselves, dimensions from the first point go down and the others up.
        const bool isUp = fromFirst ? offset > 0 : offset >= 0;
        offset += isUp ? step : -step;
      }
    }
    drawSegment({i, fromFirst ? 0 : i - 1, i - 1, offset}, text);
  }
}

// Each line lies beyond the former one.
void Linear::drawStacked() {
  const OdDgDimGeometry& g = d.geometry;
  const bool isAutomatic = std::fabs(g.stackOffset) <= kGeTol;
  double offset = d.dimension.getPoint(0).offset1;
  for (int i = 1; i < d.dimension.getPointsCount(); ++i) {
    const OdDgDimTextDraw text = textBetween(0, i);
    drawSegment({i, 0, 0, offset}, text);
    // The text just drawn decides where the next line lies. With a margin of 1 and a text height
    // of 4, texts along the line give 1 + 4 + 4 = 9, so lines at 20, 29, 38.
    double step = g.stackOffset;
    if (isAutomatic) {
      // Horizontal texts lie across the lines, and need room for their length there.
      const double textHeight = d.textInfo.textHeight;
      step = std::fabs(g.textMargin) + textHeight * (isHorizontal ? 1.5 : 1);
      if (isHorizontal)
        step = std::max(
            step, std::sin(foldedAngle(x, reading.x)) * (2 * g.textMargin + text.getTextLength()));
      step += textHeight;
    }
    if (isAutomatic && text.isDoubleUnit()) {
      const bool isFramed =
          d.dimension.getFlag(kDimTextBox) || d.dimension.getFlag(kDimTextCapsule);
      // Two units can be taller than the usual step, so their whole height counts, with a margin
      // on both sides.
      step = std::max(step, text.getTextHeight() + (isFramed ? d.textInfo.textWidth : 0) +
                                std::fabs(2 * g.textMargin));
    }
    offset += step;
  }
}

}  // namespace

void drawLinearDimension(const OdDgDimDrawing& d) {
  // Must come first, as the constructor reads point 0.
  if (d.dimension.getPointsCount() < 2) return;
  Linear linear(d);
  if (d.dimension.getTool(kDimStacked))
    linear.drawStacked();
  else
    linear.drawFromPointToPoint(d.dimension.getDimensionType() == OdDgDimension::kSingleLocation ||
                                d.dimension.getDimensionType() == OdDgDimension::kStackedLocation);
}
