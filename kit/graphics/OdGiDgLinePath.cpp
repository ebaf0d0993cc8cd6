/*
 * Measures a polyline by the length from its start and answers questions about places on it. The
 * constructor fills points_ and at_ side by side, and segmentAt finds the segment that point,
 * direction and chordEnd work on, which takes at least two points. offset builds a new path from
 * what aside says and leaves this one as it is.
 */
#include "kit/graphics/OdGiDgLinePath.h"

OdGiDgLinePath::OdGiDgLinePath(const OdGePoint3dArray& points, bool hasCorners,
                               const OdGeVector3d& normal)
    : normal_(normal), hasCorners_(hasCorners) {
  for (const OdGePoint3d& p : points) {
    const double step = points_.empty() ? 0 : p.distanceTo(points_.back());
    if (!points_.empty() && !(step > kGeTol)) continue;
    at_.push_back(length() + step);
    points_.push_back(p);
  }
}

size_t OdGiDgLinePath::segmentAt(double at) const {
  // Searching only the inner points keeps the answer a real segment: with places 0, 3 and 7, -2
  // gives the first, and both 3 and 9 give the second.
  const auto next = std::upper_bound(at_.begin() + 1, at_.end() - 1, at);
  return size_t(next - at_.begin()) - 1;
}

OdGePoint3d OdGiDgLinePath::point(double at) const {
  const size_t i = segmentAt(at);
  return points_[i] + segment(i) * (at - at_[i]);
}

OdGeVector3d OdGiDgLinePath::direction(double at) const {
  const size_t i = segmentAt(at);
  const OdGeVector3d chord = segment(i);
  if (hasCorners_ || points_.size() < 3) return chord;
  // Between the directions at both points, as the curve bends.
  const auto atPoint = [this, i, &chord](size_t p) {
    const size_t other = p == i ? i - 1 : i + 1;
    return other + 1 < points_.size() ? (chord + segment(other)) / 2 : chord;
  };
  // Reflects a direction in the chord, as if the outer segment were part of a circle: chord (1,0)
  // and direction (0.6,0.8) give (0.6,-0.8).
  const auto mirrored = [&chord](const OdGeVector3d& v) { return chord * (2 * chord.dot(v)) - v; };
  OdGeVector3d start = i ? atPoint(i) : mirrored(atPoint(1));
  const OdGeVector3d end = i + 2 < points_.size() ? atPoint(i + 1) : mirrored(start);
  const double t = std::clamp((at - at_[i]) / (at_[i + 1] - at_[i]), 0.0, 1.0);
  OdGeVector3d d = start * (1 - t) + end * t;
  return d.normalizeSafe() ? d : chord;
}

double OdGiDgLinePath::chordEnd(double from, double length) const {
  const OdGePoint3d center = point(from);
  size_t i = segmentAt(from);
  while (i + 2 < points_.size() && points_[i + 1].distanceTo(center) < length) ++i;
  // Where the segment leaves the sphere.
  const OdGeVector3d d = segment(i), toStart = points_[i] - center;
  const double along = d.dot(toStart);
  // On (0,0), (3,0), (3,4), from 0 with length 5, the second segment starts 3 away at a right
  // angle, so the square is 25 - 9 = 16 and the answer 3 + 4 = 7.
  const double square = along * along - toStart.lengthSqrd() + length * length;
  return std::max(from, at_[i] - along + std::sqrt(std::max(square, 0.0)));
}

OdGePoint3dArray OdGiDgLinePath::part(double from, double to) const {
  OdGePoint3dArray part;
  part.append(point(from));
  // The tolerance keeps a point that coincides with either end from being there twice.
  const auto first = std::upper_bound(at_.begin(), at_.end(), from + kGeTol);
  for (size_t i = size_t(first - at_.begin()); i < at_.size() && at_[i] < to - kGeTol; ++i)
    part.append(points_[i]);
  part.append(point(to));
  return part;
}

OdGeVector3d OdGiDgLinePath::sideOf(const OdGeVector3d& direction) const {
  OdGeVector3d side = normal_.cross(direction);
  return side.normalizeSafe() ? side : normal_.perpVector();
}

OdGeVector3d OdGiDgLinePath::aside(size_t i) const {
  const size_t last = points_.size() - 1;
  const bool isEnd = i == 0 || i == last;
  if (isEnd && !isClosed()) return sideOf(segment(i ? last - 1 : 0));
  const OdGeVector3d in = segment(isEnd ? last - 1 : i - 1), out = segment(isEnd ? 0 : i);
  OdGeVector3d middle = sideOf(in) + sideOf(out);
  if (!middle.normalizeSafe()) return {};
  // Corners that would fly far away stay where they are.
  constexpr double kSharpest = 0.05;
  const double sine = in.cross(middle).length();
  // Lengthened so that both neighbouring segments move by 1: at a right angle the sine is 0.707
  // and the point moves 1.414.
  return sine < kSharpest ? OdGeVector3d() : middle / sine;
}

OdGiDgLinePath OdGiDgLinePath::offset(double toLeft) const {
  OdGePoint3dArray moved;
  for (size_t i = 0; i < points_.size(); ++i) moved.append(points_[i] + aside(i) * toLeft);
  if (hasCorners_) return {moved, true, normal_};
  // What a bend is too narrow for would run backwards.
  OdGePoint3dArray left;
  for (int i = 0; i < moved.size(); ++i) {
    // A point stays if the segment on either side of it still runs its old way.
    const bool fromHere =
        i + 1 < moved.size() && segment(size_t(i)).dot(moved[i + 1] - moved[i]) > 0;
    const bool toHere = i > 0 && segment(size_t(i - 1)).dot(moved[i] - moved[i - 1]) > 0;
    if (fromHere || toHere) left.append(moved[i]);
  }
  return {left, false, normal_};
}
