/*
 * Lays out plain geometry in file order, for reading and writing alike, and converts the angles of
 * arcs. Start angles are stored as signed numbers, sweeps as a magnitude with a sign bit.
 */
#include "dgn/source/v7reader/records/CIsffShape.h"

void CIsffShape::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.count<int16_t>(vertices_, s.pointSize());
  refined(s, vertices_, &CIsffStream::point);
}

void CIsffLine::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  // A line stores no vertex count, so exactly two points are laid out, and reading replaces the
  // list with them.
  OdGePoint3dArray ends{getVertex(0), getVertex(1)};
  refined(s, ends, &CIsffStream::point);
  if (s.isReading()) vertices_ = ends;
}

void CIsffArc::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  if (getType() == OdDgType::kArc) {
    s.longInt(startAngle_);
    s.longInt(sweepAngle_);
  }
  s.vaxDouble(primaryAxis_);
  s.vaxDouble(secondaryAxis_);
  s.rotation(rotation_);
  refined(s, origin_, &CIsffStream::vaxPoint);
}

static int32_t storedAngle(double radians) {
  // The small nudge away from zero keeps a value such as 89.9999999, short of 90 only by rounding,
  // from being cut to 89.
  const double v = std::trunc(radians * kIsffAnglesPerRadian + std::copysign(1e-6, radians));
  // Written as a negation so that NaN is refused as well.
  if (!(std::fabs(v) <= INT32_MAX)) throw OdError(eInvalidInput);
  return int32_t(v);
}

void CIsffArc::setStartAngle(double radians) { startAngle_ = storedAngle(radians); }

double CIsffArc::getSweepAngle() const {
  double v = (sweepAngle_ & 0x7FFFFFFF) / kIsffAnglesPerRadian;
  if (v > 0) v = std::max(v, 1e-7);
  return sweepAngle_ >> 31 ? -v : v;
}

void CIsffArc::setSweepAngle(double radians) {
  const int32_t v = storedAngle(radians);
  // Not two's complement: -5 is stored as 0x80000005. Negating v can't overflow, because
  // storedAngle admits no less than -INT32_MAX.
  sweepAngle_ = v < 0 ? 0x80000000 | uint32_t(-v) : uint32_t(v);
}

OdGePoint3d CIsffArc::getPointAt(double angle) const {
  // Turns the angle of the ray into the parameter of the ellipse. With axes 2 and 1 and 45
  // degrees, t is about 63.4 degrees and the point about (0.894, 0.894), which lies on the ray.
  const double t = std::atan2(primaryAxis_ * std::sin(angle), secondaryAxis_ * std::cos(angle));
  return origin_ + rotation_.axis(0) * (primaryAxis_ * std::cos(t)) +
         rotation_.axis(1) * (secondaryAxis_ * std::sin(t));
}

void CIsffPointString2d::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.count<int16_t>(points, 8 + 16);
  for (OdGePoint2d& p : points) {
    s.scaledLong(p.x);
    s.scaledLong(p.y);
  }
  // Keeps one orientation for each point: when writing, missing ones are added and surplus ones
  // dropped.
  orientations.resize(points.size());
  for (OdGeMatrix2d& m : orientations)
    for (double* v : {&m.entry[0][0], &m.entry[0][1], &m.entry[1][0], &m.entry[1][1]})
      s.scaledLong(*v, kIsffWhole);
}

void CIsffPointString3d::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.count<int16_t>(points, 12 + 16);
  for (OdGePoint3d& p : points) s.point3d(p);
  orientations.resize(points.size());
  for (IsffQuaternion& q : orientations)
    for (double* v : {&q.z, &q.y, &q.x, &q.w}) s.scaledLong(*v, kIsffWhole);
}
