/*
 * Builds the closed outline of a wide dash by walking the visible part of the line along the left
 * side and returning along the right. Widths are interpolated over the full dash, including what
 * overhangs the line, and a cap is added only at an end that lies on the line. The caller relies
 * on this order of points to separate the two sides.
 */
#include "kit/graphics/OdGiDgWideDash.h"

OdGePoint3dArray OdGiDgWideDash::outline(const OdGiDgLinePath& line, double deviation) const {
  const double seenFrom = std::max(from, 0.0), seenTo = std::min(to, line.length());
  const OdGiDgLinePath middle(line.part(seenFrom, seenTo), line.hasCorners(), line.normal());
  const bool isLeft = widthMode & 1, isRight = widthMode & 2;
  const std::vector<OdGePoint3d>& points = middle.points();
  OdGePoint3dArray outline, right;
  if (points.size() < 2) return outline;
  const auto sideAt = [&](size_t i) {
    // Requires a dash with length. From -1 to 3 with widths 2 and 4, the start of the line is a
    // quarter of the way: width 2.5, so 1.25 to each side.
    const double along = (seenFrom + middle.places()[i] - from) / (to - from);
    return middle.aside(i) * ((startWidth + along * (endWidth - startWidth)) / 2);
  };
  for (size_t i = 0; i < points.size(); ++i) {
    const OdGeVector3d side = sideAt(i);
    outline.append(isLeft ? points[i] + side : points[i]);
    right.append(isRight ? points[i] - side : points[i]);
  }
  if (to <= line.length() + kGeTol)
    appendCap(outline, points.back(), middle.direction(middle.length()), sideAt(points.size() - 1),
              isLeft, isRight, deviation);
  std::reverse(right.begin(), right.end());
  outline.append(right);
  // Seen backwards, right and left change places, so direction, side and flags are all swapped.
  if (from >= -kGeTol)
    appendCap(outline, points.front(), -middle.direction(0), -sideAt(0), isRight, isLeft,
              deviation);
  return outline;
}

// From the side that the vector points to, around the end, to the other one.
void OdGiDgWideDash::appendCap(OdGePoint3dArray& outline, const OdGePoint3d& end,
                               const OdGeVector3d& forward, const OdGeVector3d& side, bool isOnSide,
                               bool isOpposite, double deviation) const {
  const double radius = side.length();
  if (radius <= kGeTol) return;
  const OdGeVector3d ahead = forward * radius;
  int count = 0;
  switch (capMode) {
    case 2:
      outline.append(end + ahead + (isOnSide ? side : OdGeVector3d()));
      outline.append(end + ahead - (isOpposite ? side : OdGeVector3d()));
      return;
    case 3:
      count = 16;
      break;
    case 4:
      count = 8;
      break;
    case 5:
      count = 10;
      break;
    case 30:
      count = 16;
      // A chord over twice this angle strays from the arc by just the deviation. Radius 1 and
      // deviation 0.01 give 13 points, so 12 chords for the half circle.
      if (deviation > 0 && deviation < radius)
        count = int(std::clamp(kPi / (2 * std::acos(1 - deviation / radius)) + 2, 4.0, 200.0));
      break;
    default:
      return;
  }
  const double first = isOnSide ? 0 : kPi / 2, last = isOpposite ? kPi : kPi / 2;
  // The sides have their points already.
  for (int i = isOnSide; i < count - isOpposite; ++i) {
    // A side without width has its cap start or end straight ahead, which leaves a quarter circle.
    const double angle = first + (last - first) * i / (count - 1);
    outline.append(end + side * std::cos(angle) + ahead * std::sin(angle));
  }
}
