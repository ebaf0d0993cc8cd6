#include "dgnimport/fills/OdDgnImportSymbolToHatchConverter.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>

#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "kit/geometry/OdGeCurve3d.h"

namespace TD_DGN_IMPORT {

namespace {

constexpr double kSmallestCell = 1e-8;
constexpr double kStraight = 0.01;  // radians beside an axis that count as along it
constexpr double kMiss = 0.01;      // cells by which a line may pass a point of the grid
constexpr double kSearchNumerator = 300, kMinimumSearch = 5;
constexpr double kSteepest = 1e6;  // cells along for one across
constexpr int kArcSamples = 12;
constexpr size_t kMaxLines = 2000;  // more make a hatch that no program likes to draw

// From one point of the grid to another, in cells.
struct Step {
  int64_t columns, rows;
};

// Two numbers without a common divisor whose ratio is near to one of at least 1: the first that is
// near enough, or else the best.
std::pair<int64_t, int64_t> nearRatio(double ratio) {
  const auto miss = [ratio](int64_t i) {
    return std::fabs(double(i) * ratio - std::round(double(i) * ratio));
  };
  const auto limit = int64_t(std::max(std::round(kSearchNumerator / ratio), kMinimumSearch));
  int64_t best = 1;
  for (int64_t i = 2; i < limit && miss(best) >= kMiss; ++i)
    if (miss(i) < miss(best)) best = i;
  const int64_t many = std::llround(double(best) * ratio), divisor = std::gcd(many, best);
  return {many / divisor, best / divisor};
}

// For a direction that leads to the right or straight up. None: the grid has no point near it.
std::optional<Step> stepAlong(const OdGeVector2d& direction, const OdGeVector2d& cell) {
  const double angle = std::atan2(std::fabs(direction.y), direction.x);
  if (angle < kStraight) return Step{1, 0};
  if (angle > kPi / 2 - kStraight) return Step{0, 1};
  const double rowsPerColumn = std::tan(angle) * cell.x / cell.y;
  const bool isSteep = rowsPerColumn > 1;
  const double ratio = isSteep ? rowsPerColumn : 1 / rowsPerColumn;
  if (!(ratio < kSteepest)) return {};
  const auto [many, few] = nearRatio(ratio);
  const int64_t up = direction.y < 0 ? -1 : 1;
  return isSteep ? Step{few, many * up} : Step{many, few * up};
}

// To a point of the grid on the next parallel line to the left.
Step stepAside(const Step& along) {
  if (along.rows == 0) return {0, along.columns};
  if (along.columns == 0) return {-along.rows, 0};
  // Euclid's way: the cross product of the two steps must be 1.
  const int64_t times = along.columns / along.rows;
  const Step other = stepAside({along.rows, along.columns - times * along.rows});
  return {-other.rows - times * other.columns, -other.columns};
}

// Of a symbol with one or two.
std::optional<uint32_t> mainColor(const std::map<uint32_t, int>& counts) {
  if (counts.empty() || counts.size() > 2) return {};
  const auto isRarer = [](const auto& a, const auto& b) { return a.second < b.second; };
  return std::max_element(counts.begin(), counts.end(), isRarer)->first;
}

}  // namespace

OdDgnImportSymbolToHatchConverter::OdDgnImportSymbolToHatchConverter(const OdGePoint3d& corner,
                                                                     const OdGeVector2d& cell)
    : corner_(corner), size_(std::max(cell.x, cell.y)), cell_(cell / size_) {}

SymbolHatchPattern OdDgnImportSymbolToHatchConverter::convertSymbol(
    const OdDgSharedCellDefinition& symbol, const OdGeVector2d& gaps) {
  SymbolHatchPattern pattern;
  pattern.gaps = gaps;
  OdGeExtents3d extents;
  if (symbol.getGeomExtents(extents) != eOk || !extents.isValidExtents()) return pattern;
  const OdGeVector2d cell = (extents.max - extents.min).convert2d() + gaps;
  if (!(cell.x > kSmallestCell && cell.y > kSmallestCell && std::isfinite(cell.length())))
    return pattern;

  OdDgnImportSymbolToHatchConverter converter(extents.min, cell);
  OdGiContextForDgDatabase context(symbol.database(), OdDgElementId());
  OdGiBaseVectorizer vectorizer(converter, &context);
  std::map<uint32_t, int> colors;
  symbol.forEachElement([&](const OdDgElement& element) {
    const auto component = OdDgGraphicsElement::cast(&element);
    if (!component) return;
    ++colors[component->getColorIndex()];
    vectorizer.draw(*component);
  });
  if (converter.isComplete_) pattern.lines = std::move(converter.lines_);
  pattern.size = converter.size_;
  pattern.color = mainColor(colors);
  return pattern;
}

void OdDgnImportSymbolToHatchConverter::curveOut(const OdGeCurve3d& curve) {
  if (curve.type() != OdGe::kCircArc3d && curve.type() != OdGe::kEllipArc3d)
    return OdGiGeometrySimplifier::curveOut(curve);
  const OdGeInterval range = curve.interval();
  OdGePoint3d points[kArcSamples];
  for (int i = 0; i < kArcSamples; ++i)
    points[i] = curve.evalPoint(range.lower + range.length() * i / (kArcSamples - 1));
  addPolyline(points, kArcSamples);
}

// Each piece begins where the one before it has come to end.
void OdDgnImportSymbolToHatchConverter::addPolyline(const OdGePoint3d* points, int count) {
  const auto inCell = [&](int i) {
    return OdGePoint2d() + (points[i] - corner_).convert2d() / size_;
  };
  OdGePoint2d at = count ? inCell(0) : OdGePoint2d();
  for (int i = 1; i < count && isComplete_; ++i) at = addSegment(at, inCell(i));
}

OdGePoint2d OdDgnImportSymbolToHatchConverter::addSegment(const OdGePoint2d& start,
                                                          const OdGePoint2d& end) {
  const double length = start.distanceTo(end);
  const OdGeVector2d direction = end - start;
  const bool isUpright = std::fabs(direction.x) < kStraight * std::fabs(direction.y);
  const bool isBackwards = (isUpright ? direction.y : direction.x) < 0;
  const OdGeVector2d forwards = isBackwards ? -direction : direction;
  // One without length is a dot.
  const std::optional<Step> step = length <= kGeTol ? Step{1, 0} : stepAlong(forwards, cell_);
  if (!step || !std::isfinite(length) || lines_.size() == kMaxLines) {
    isComplete_ = false;
    return end;
  }

  const auto inLengths = [this](const Step& s) {
    return OdGeVector2d(double(s.columns) * cell_.x, double(s.rows) * cell_.y);
  };
  const OdGeVector2d period = inLengths(*step);
  const OdGePoint2d reached = start + period * ((isBackwards ? -length : length) / period.length());
  OdHatchPatternLine& line = lines_.emplace_back();
  line.angle = period.angle();
  line.basePoint = isBackwards ? reached : start;
  line.offset = inLengths(stepAside(*step));
  line.dashes = {length};
  if (const double gap = period.length() - length; gap > kSmallestCell) line.dashes.append(-gap);
  return reached;
}

}  // namespace TD_DGN_IMPORT
