/*
 * Draws one contour as a polyline, a smooth curve or stretches with its elevation written between
 * them. The contour is first turned into a curve if its options ask for that; without labels the
 * curve or the bare points go straight to the geometry. With labels the curve is sampled into
 * points, split cuts these into pieces by length, and drawLabelled writes a label into each gap.
 * The caller's labelsLeft goes down by each label, so one budget can serve many contours.
 */
#include "dgn/source/terrain/OdDgTerrainContourDrawing.h"

#include <algorithm>
#include <optional>

#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/terrain/OdDgTerrainText.h"
#include "kit/geometry/OdGeNurbCurve3d.h"

namespace {

using Options = OdDgTerrainContourOptions;

constexpr int kMostDecimals = 15;  // a double has no more

bool isClosed(const OdGePoint3dArray& line) { return line.first().isEqualTo(line.last()); }

// The length up to each point.
std::vector<double> lengthsOf(const OdGePoint3dArray& line) {
  // One entry for each point, beginning with 0 for the first, so the last entry is the whole
  // length. Points at 0, 3 and 7 on an axis give 0, 3, 7.
  std::vector<double> lengths{0};
  for (int i = 1; i < line.size(); ++i)
    lengths.push_back(lengths.back() + line[i].distanceTo(line[i - 1]));
  return lengths;
}

// --- smoothing

// The points are its control points.
OdGeNurbCurve3d curveByChords(OdGePoint3dArray points, int factor) {
  // The degree is the factor plus 2, but at most one less than the number of points, as a curve of
  // degree n needs n + 1 control points.
  const int last = points.size() - 1, degree = std::min(factor + 2, last);
  const std::vector<double> lengths = lengthsOf(points);
  const auto param = [&lengths](int i) { return lengths[size_t(i)] / lengths.back(); };
  OdGeKnotVector knots;
  if (isClosed(points)) {
    // Knots of a periodic curve: the chord parameters from 0 to 1, with the last ones repeated a
    // period earlier and the first ones a period later. A square of 5 points with degree 2 gets
    // -0.5, -0.25, 0, 0.25, 0.5, 0.75, 1, 1.25, 1.5.
    for (int i = last - degree; i < last; ++i) knots.append(param(i) - 1);
    for (int i = 0; i <= last; ++i) knots.append(param(i));
    for (int i = 1; i <= degree; ++i) knots.append(param(i) + 1);
    // The last point repeats the first already, so wrapping goes on from point 1. The square ends
    // with 6 control points, matching its 9 knots. Each point is copied before append can move the
    // array it lies in.
    for (int i = 1; i < degree; ++i) points.append(OdGePoint3d(points[i]));
    return {degree, knots, points, {}, true};
  }
  // The end knots are repeated degree + 1 times, which makes an open curve start and end at its
  // end points.
  for (int i = 0; i <= degree; ++i) knots.append(0);
  // Each inner knot is the mean of as many neighbouring parameters as the degree. Four evenly
  // spaced points with degree 2 have one, (1/3 + 2/3) / 2 = 0.5.
  for (int i = 1; i <= last - degree; ++i) {
    double sum = 0;
    for (int j = i; j < i + degree; ++j) sum += param(j);
    knots.append(sum / degree);
  }
  for (int i = 0; i <= degree; ++i) knots.append(1);
  return {degree, knots, points};
}

// Through the points; sharp turns get short tangents.
OdGeNurbCurve3d curveByTangents(const OdGePoint3dArray& points, int factor) {
  const double usual = 0.08 * factor + 0.2;
  const int last = points.size() - 1;
  // The unit direction of the stretch that ends at point i, so i starts at 1.
  const auto into = [&points](int i) { return (points[i] - points[i - 1]).normal(); };
  OdGeVector3d start = into(1) / usual, end = into(last) * usual;
  if (isClosed(points)) {
    // The angle between the two stretches at the joint: pi where the line runs straight on, near 0
    // where it turns back. Both ends get the same tangent, so the closed curve has no kink there.
    const double corner = kPi - into(1).angleTo(into(last));
    start = end =
        (into(1) + into(last)).normal() * usual * (corner < kPi / 2 ? std::sin(corner) : 1);
  }
  OdGeNurbCurve3d::FitData fit;
  fit.points = points;
  fit.tangents.append(start);
  for (int i = 1; i < last; ++i) {
    // Corners of 90 degrees or more keep the usual length. Sharper ones shrink with the cube: 45
    // degrees leaves 0.5 cubed, an eighth of it.
    const double corner = kPi - into(i).angleTo(into(i + 1));
    fit.tangents.append((into(i) + into(i + 1)).normal() * usual *
                        std::pow(std::min(1.0, corner / (kPi / 2)), 3));
  }
  fit.tangents.append(end);
  return OdGeNurbCurve3d(fit);
}

// None for a contour that stays as it is, or has no room for a curve.
std::optional<OdGeNurbCurve3d> smoothed(const OdGePoint3dArray& contour,
                                        const Options& options) try {
  if (options.getSmoothingType() == Options::kNone) return {};
  const auto factor = int(options.getSmoothingFactor());
  return options.getSmoothingType() == Options::kByChords ? curveByChords(contour, factor)
                                                          : curveByTangents(contour, factor);
} catch (const OdError&) {
  // The caller then draws the points themselves, so a curve that can't be made doesn't lose the
  // contour.
  return {};
}

// --- labels

OdString labelOf(double elevation, uint32_t precision) {
  // The signed cast makes a precision of 0xFFFFFFFF into -1, which the clamp raises to 0 decimals.
  const OdString text =
      OdString::number(elevation, 'f', std::clamp(int32_t(precision), 0, kMostDecimals));
  // A leading zero is dropped, so 0.50 reads .50, but a lone 0 stays.
  return text.size() > 1 && text.startsWith('0') ? text.mid(1) : text;
}

// Stretches of a line, with gaps between them. A gap follows the last one too, where that ends
// before the line does.
struct Pieces {
  std::vector<OdGePoint3dArray> lines;
  size_t gaps = 0;
  bool needsMoreGaps = false;  // than it may have, and so is in one piece
};

Pieces split(const OdGePoint3dArray& line, double stretch, double gap, size_t mostGaps) {
  const std::vector<double> lengths = lengthsOf(line);
  const double total = lengths.back();
  // Written as a negation so that NaN also leaves the line whole.
  if (!(stretch > 0 && gap >= 0) || total <= stretch) return {{line}};
  // The quotient is never below what the loop needs when rounded up to whole gaps. A line of 100
  // with stretches of 30 and gaps of 10 gives 2.5 and so asks for room for 3, though it ends up
  // with 2.
  if (!(total / (stretch + gap) <= double(mostGaps))) return {{line}, 0, true};

  // Index of the point that ends the current segment. It only moves forward, so pointAt may be
  // asked only for lengths within that segment.
  int next = 1;
  const auto pointAt = [&](double length) {
    const double from = lengths[size_t(next - 1)], to = lengths[size_t(next)];
    return line[next - 1] +
           (line[next] - line[next - 1]) * (to > from ? (length - from) / (to - from) : 0);
  };
  Pieces pieces;
  // Since start stays below the total, the search for the next point stops inside the line. In the
  // example the pieces are 0 to 30, 40 to 70 and 80 to 100.
  for (double start = 0; start < total; start += stretch + gap) {
    const double end = std::min(start + stretch, total);
    while (lengths[size_t(next)] <= start) ++next;
    OdGePoint3dArray& piece = pieces.lines.emplace_back();
    piece.append(pointAt(start));
    while (lengths[size_t(next)] < end) piece.append(line[next++]);
    piece.append(pointAt(end));
    pieces.gaps += end < total;
  }
  return pieces;
}

bool drawLabelled(const OdDgTerrain& terrain, const Options& options, const OdGePoint3dArray& line,
                  const OdDgLevelTableRecord* level, OdGiWorldDraw& draw, size_t& labelsLeft) {
  const OdString label = labelOf(line.first().z, options.getLabelPrecision());
  const double unit = terrain.getTextStyleUnit();
  const double width =
      odDgTerrainTextStyle(*terrain.database(), options.getTextStyleEntryId())->getWidth() * unit;
  // One character more than the label has, which leaves half a width free on either side before
  // the style's offset is added.
  const double gap = width * (label.size() + 1);
  const Pieces pieces = split(line, options.getTextInterval(), gap, labelsLeft);
  labelsLeft -= std::min(labelsLeft, pieces.gaps);
  for (const OdGePoint3dArray& piece : pieces.lines)
    draw.geometry().polyline(piece.size(), piece.getPtr());

  const OdDgTerrainText text(terrain, draw, options.getTextStyleEntryId(), level, unit);
  for (size_t i = 0; i < pieces.gaps; ++i) {
    const OdGePoint3dArray& piece = pieces.lines[i];
    OdGePoint3d at = piece.last();
    // The label points across the gap to the next piece. After the last piece there is none, so
    // the direction of its final segment serves; each piece has at least its two end points.
    OdGeVector3d along = i + 1 < pieces.lines.size() ? pieces.lines[i + 1].first() - at
                                                     : at - piece[piece.size() - 2];
    along = along.isZeroLength() ? OdGeVector3d::kXAxis : along.normal();
    if (along.x < 0) {  // so that it reads from left to right
      // The label then starts from the far end of the same gap.
      at += along * gap;
      along = -along;
    }
    const OdGeVector3d across = OdGeVector3d::kZAxis.cross(along);
    text.draw(
        label,
        at + along * (text.offset().x + width / 2) + across * (text.offset().y - text.height() / 2),
        along);
  }
  return !pieces.needsMoreGaps;
}

}  // namespace

bool odDgDrawContour(const OdDgTerrain& terrain, const Options& options,
                     const OdGePoint3dArray& contour, bool isDepression, OdGiWorldDraw& draw,
                     size_t& labelsLeft) {
  OdGiSubEntityTraits& traits = draw.subEntityTraits();
  const OdGiSavedTraits saved(traits);
  // The level is looked up once and serves both the look of a depression and the text.
  const OdDgLevelTableRecordPtr level = terrain.openLevelIn(dgContextFromTraits(traits));
  if (isDepression)
    odDgApplyTerrainLook(terrain,
                         {options.getDepressionLineStyle(), options.getDepressionLineWeight(),
                          options.getDepressionColor()},
                         level, traits);

  const std::optional<OdGeNurbCurve3d> curve = smoothed(contour, options);
  if (!options.getTextFlag()) {
    curve ? draw.geometry().nurbs(*curve)
          : draw.geometry().polyline(contour.size(), contour.getPtr());
    return true;
  }
  // split measures along points, so a curve has to be sampled before it can be cut. If that yields
  // fewer than two points, the unsmoothed contour is used.
  OdGePoint3dArray line;
  if (curve)
    curve->samplePoints(scaledDrawDeviation(draw, kOdGiCurveDeviation, curve->startPoint()), line);
  return drawLabelled(terrain, options, line.size() > 1 ? line : contour, level, draw, labelsLeft);
}
