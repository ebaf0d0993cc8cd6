// Dimensions that are mostly text: ordinates, labels of lines, and notes.
#include "dgn/source/dimensions/OdDgDimensionLayout.h"
#include "dgn/source/models/OdDgModel.h"

using Point = OdDgDimPoint;

// --- ordinates: how far each point lies from the first, written at the end of a line

namespace {

struct Ordinate {
  int point;
  double distance, jog;
};

}  // namespace

// Works in two passes: the first collects distances and shifts and, for stacked ordinates, sorts
// and spreads them; the second draws each line with its text and reports it to the listener.
// Without points it returns early, since the datum is taken from ordinates[0].
void drawOrdinateDimension(const OdDgDimDrawing& d) {
  const OdDgDimension& dimension = d.dimension;
  const int count = dimension.getPointsCount();
  if (!count) return;
  const OdDgDimGeometry& g = d.geometry;
  const bool isStacked = dimension.getTool(kDimStacked);
  const OdGeVector3d x = d.axes.axis(0), z = d.axes.axis(2);
  OdGeVector3d up = turnedLeft(x, z);
  const bool isMirrored = up.dot(d.axes.axis(1)) < -kGeTol;
  if (!isStacked) up = d.axes.axis(1);
  const OdDgDimDrawing::Reading reading = d.readingIn(z.dot(d.view.axis(2)) < -kGeTol ? -z : z);

  double first = dimension.getOrdinateValue();
  if (const auto value = dimension.findLinkage<OdDgDimensionRefValueLinkage>()) {
    const OdDgModelPtr model = odDgModelOf(dimension);
    // The linkage holds UORs, which are added unconverted when no model is found.
    first += model ? model->convertUORsToWorkingUnits(value->getValue()) : value->getValue();
  }

  const auto distance = [&](int from, int to) {
    return (dimension.getPosition(to) - dimension.getPosition(from)).dot(up);
  };
  std::vector<Ordinate> ordinates;
  for (int i = 0; i < count; ++i)
    ordinates.push_back({i, distance(0, i), dimension.getPoint(i).offset2});
  if (isStacked)
    std::stable_sort(ordinates.begin(), ordinates.end(), [=](const Ordinate& a, const Ordinate& b) {
      return isMirrored ? a.distance > b.distance : a.distance < b.distance;
    });
  // After sorting, the datum is the first in order and not always point 0: distances 0, -5 and 10
  // become 0, 5 and 15.
  const double datum = ordinates[0].distance;
  for (Ordinate& o : ordinates) o.distance -= datum;

  // Texts that would overlap give way to both sides of the first one.
  if (isStacked && !dimension.getInfoFlag(kDimOrdinateFlagB)) {
    const double spacing = std::fabs(g.textMargin) + d.textInfo.textHeight;
    // Bounds for the next text on either side; they only move outwards, which needs the sorted
    // order. With a spacing of 3 and no shifts of their own, texts at 0, 1 and 2 get jogs 0, 2 and
    // 4 and so stand at 0, 3 and 6. A text beyond the bound keeps the shift from its offset2.
    double low = 0, high = 0;
    for (Ordinate& o : ordinates) {
      const double h = o.distance;
      if (h < 0) {
        if (h > low) o.jog = low - h;
        low = h + o.jog - spacing;
      } else if (h > 0) {
        if (h < high) o.jog = high - h;
        high = h + o.jog + spacing;
      } else if (low == 0 && high == 0) {
        low = -spacing;
        high = spacing;
      }
    }
  }

  for (int k = 0; k < count; ++k) {
    const Ordinate& o = ordinates[size_t(k)];
    const Point& point = dimension.getPoint(o.point);
    if (point.flags[point.kNoExtensionLine] || !d.listener.wantsSegment(k)) continue;
    // The sign is dropped before the first value is added: -5 with a first value of 100 shows 105,
    // or 95 if signed.
    const bool isSigned = dimension.getInfoFlag(kDimOrdinateFlagA);
    const OdDgDimTextDraw text(dimension, (isSigned ? o.distance : std::fabs(o.distance)) + first,
                               o.point);
    const double width = text.getTextLength(), height = text.getTextHeight();

    const OdGePoint3d p = dimension.getPosition(o.point);
    const double length = std::fabs(point.offset1), sign = point.offset1 > 0 ? 1 : -1;
    const OdGeVector3d out = x * sign;
    const double slope = x.dot(reading.x);
    // Where x is nearly square to the reading direction, reading.y decides instead.
    const bool isReadOutwards =
        (std::fabs(slope) > kGeTol ? slope > 0 : x.dot(reading.y) > 0) == (sign > 0);
    const bool isJogged = std::fabs(o.jog) > kGeTol;
    // Texts on the left stand over the line and end where it does, all others behind it.
    const bool isOverLine = point.getModeCode() == point.kLeft;
    OdGeVector3d along = out;
    OdGePoint3d origin = p, lineEnd = p;
    if (length <= kGeTol && !isJogged) {
      along = reading.x;
    } else {
      // The margin parts line and text either way. With length 10 and margin 1, text read outwards
      // starts at 10 and its line ends at 9; text read inwards lies beyond 11 and its line ends at
      // 10.
      const double end = isReadOutwards && !isOverLine ? length - g.textMargin : length;
      const OdGePoint3d start = p + out * g.extensionOffset;
      const OdGeVector3d aside = up * o.jog;
      // With an end at 10 and a minimum leader of 2, the line leaves its course at 6 and runs
      // parallel again from 8.
      if (isJogged)
        d.polyline({start, p + out * (end - 2 * g.getMinimumLeader()),
                    p + aside + out * (end - g.getMinimumLeader()), p + aside + out * end});
      else if (end > std::fabs(g.extensionOffset))
        d.line(start, p + out * end);
      origin = p + aside +
               out * (isOverLine       ? length - width
                      : isReadOutwards ? length
                                       : length + g.textMargin);
      lineEnd = p + aside + out * end;
    }
    OdDgDimDrawListener::Measure measure;
    measure.segment = measure.textNumber = k;
    measure.textPoint = o.point;
    measure.points[0] = ordinates[0].point;
    measure.points[1] = o.point;
    // Set back by the first value, so that the way from here to the point along up is the signed
    // distance plus that value.
    measure.from = dimension.getPosition(ordinates[0].point) - up * first;
    measure.to = measure.lineStart = p;
    measure.lineEnd = lineEnd;
    measure.along = x;
    measure.up = up;
    measure.normal = reading.normal;
    d.listener.segmentMeasured(measure);

    const bool isBackwards = reading.isBackwards(along);
    // The text keeps its stretch but starts from the other end. This comes before the lift, which
    // must go to the upper side of the text as it is read.
    if (isBackwards) {
      origin += along * width;
      along = -along;
    }
    const double lift = dimension.getFlag(kDimTextInLine) ? -height / 2 : g.textLift;
    if (!text.isDoubleUnit()) origin += turnedLeft(along, reading.normal) * lift;
    d.text(text, k, origin, along, reading.normal);
  }
}

// --- labels: the length and the direction of the line between the first two points

void drawLabelLineDimension(const OdDgDimDrawing& d) {
  const OdDgDimension& dimension = d.dimension;
  if (dimension.getPointsCount() < 2) return;
  const OdDgDimDrawing::Reading reading = d.readingIn(d.axes.axis(2));
  const OdGePoint3d start = dimension.getPosition(0);
  const OdGeVector3d line = dimension.getPosition(1) - start;
  // Two points in one place give no direction, so the reading direction stands in.
  const OdGeVector3d along = normalizeOrDefault(line, reading.x);
  const OdDgDimTextDraw angle(dimension, reading.x.angleTo(along, reading.normal), 0,
                              OdDgDimTextDraw::kLabelLineAngle);
  const OdDgDimTextDraw length(dimension, line.length(), 0, OdDgDimTextDraw::kLabelLineLength);

  const bool isBackwards = reading.isBackwards(along);
  const OdGeVector3d read = isBackwards ? -along : along, up = turnedLeft(read, reading.normal);
  const OdGePoint3d middle = start + along * dimension.getPoint(0).offset1;
  // The baseline leaves room for the letters: a lift of 2 and a height of 5 give -7, so the text
  // fills -7 to -2.
  const double lift = d.geometry.textLift, below = -lift - d.textInfo.textHeight;
  const auto write = [&](const OdDgDimTextDraw& text, double from, bool isAbove) {
    d.text(text, -1, middle + read * from + up * (isAbove ? lift : below), read, reading.normal);
  };
  const int mode = dimension.getLabelLineMode();
  const double lengthWidth = length.getTextLength(), angleWidth = angle.getTextLength();
  // Both texts share one row, length first, above the line for 6 and below it otherwise. Widths of
  // 30 and 20 with a gap of 10 start at -30 and at 10 from the middle.
  if (mode >= 6) {
    const double gap = 2 * d.textInfo.textWidth, from = -(lengthWidth + angleWidth + gap) / 2;
    write(length, from, mode == 6);
    write(angle, from + lengthWidth + gap, mode == 6);
    return;
  }
  // Mode 0 writes the length above and the angle below, mode 1 the reverse. Modes 2 and 4 write
  // the length alone, above and below, and modes 3 and 5 the angle alone in the same way.
  if (mode != 3 && mode != 5) write(length, -lengthWidth / 2, mode == 0 || mode == 2);
  if (mode != 2 && mode != 4) write(angle, -angleWidth / 2, mode == 1 || mode == 3);
}

// --- notes: a leader from the first point to the text behind the last

void drawNoteDimension(const OdDgDimDrawing& d) {
  const OdDgDimension& dimension = d.dimension;
  const int count = dimension.getPointsCount();
  if (count < 2) return;
  const OdDgDimDrawing::Reading reading = d.readingIn(d.axes.axis(2));
  const bool hasElbow = dimension.getFlag(kDimTextHorizontal);
  // What its settings say of level text behind an elbow is meant for notes that end elsewhere.
  const bool isAlongLeader = hasTextAlongLeader(dimension);
  // 0 runs along reading.x, 1 along reading.y and 2 along the last leg of the leader.
  const int orientation = hasElbow ? 0 : isAlongLeader ? 2 : dimension.getNoteSetting2();
  const double width = d.textInfo.textWidth;
  // Lengths that notes have of their own are told in letters.
  double margin = d.geometry.textMargin, elbow = hasElbow ? 2 * width : 0;
  if (dimension.hasInfoValue(kDimNoteTextMargin))
    margin = dimension.getInfoValue(kDimNoteTextMargin) * d.textInfo.textHeight;
  if (dimension.hasInfoValue(kDimNoteElbowLength))
    elbow = dimension.getInfoValue(kDimNoteElbowLength) * width;
  // Comes last, so that it also cancels a length set for the note.
  if (dimension.getExtraFlag(kDimNoNoteElbow) || isAlongLeader) elbow = 0;

  std::vector<OdGePoint3d> points;
  for (int i = 0; i < count; ++i) points.push_back(dimension.getPosition(i));
  const OdGePoint3d end = points.back();
  const OdGeVector3d leg = normalizeOrDefault(end - points[points.size() - 2], d.axes.axis(0));
  OdGeVector3d out = leg;  // behind the last point
  // Text that does not follow the leader still goes on the way the leader went: a leg to the left
  // makes out point left, though the text reads to the right.
  if (orientation < 2) {
    out = orientation ? reading.y : reading.x;
    if (leg.dot(out) < -kGeTol) out = -out;
  }
  // The first point away from points[0] gives the curve its starting direction; if there is none,
  // a polyline is drawn.
  OdGeVector3d start;
  for (const OdGePoint3d& p : points)
    if (start.isZeroLength()) start = p - points[0];
  if (dimension.getInfoFlag(kDimNoteCurvedLeader) && !start.isZeroLength())
    d.curve(points, start.normal(), out);
  else
    d.polyline(points);
  d.terminator(uint32_t(dimension.getNoteSetting()), points[0], points[1] - points[0],
               reading.normal);
  d.listener.elbowMeasured(out, elbow);

  const int last = dimension.getTextItems(0).empty() ? count - 1 : 0;
  const OdDgDimTextDraw text(dimension, 0, last, OdDgDimTextDraw::kNote);
  // A note without text gets no elbow line either, though the listener has been told of the elbow.
  if (text.getTextLength() <= kGeTol) return;
  const double length = text.getTextLength();
  OdGePoint3d origin = end + out * (elbow + margin);
  OdGeVector3d along = orientation == 1 ? reading.y : orientation == 0 ? reading.x : leg;
  if (orientation == 2 && reading.isBackwards(leg)) along = -leg;
  // Text that reads against out would run back over the leader, so it starts from its far end:
  // with a length of 20 and 5 for elbow and margin, it goes from 25 to 5.
  if (along.dot(out) < 0) origin += out * length;
  const OdGeVector3d up = turnedLeft(along, reading.normal);
  // In line, half the height down centres the text. Otherwise the step back takes off length and
  // margin, so that the text stands above and ends where the elbow does.
  if (dimension.getFlag(kDimTextInLine))
    origin -= up * (text.getTextHeight() / 2);
  else
    origin += up * d.geometry.textLift - out * (length + margin);
  if (elbow > kGeTol) d.line(end, end + out * elbow);
  d.text(text, last, origin, along, reading.normal, false);
}
