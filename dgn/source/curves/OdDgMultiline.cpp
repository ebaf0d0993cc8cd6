/*
 * Holds what a multiline is made of, its profiles, points with gaps and three caps, and reads,
 * writes and transforms it. The add methods check their limits before they append, so a refused
 * item leaves the lists as they were. One routine, fields, serves both directions: the order of
 * its calls is the file layout, with the counts ahead of the lists that they size.
 */
#include "dgn/source/curves/OdDgMultiline.h"

ODRX_DEFINE(OdDgMultiline)

// The flags that an element keeps.
constexpr uint32_t kOfProfiles = 0x81C70000, kOfCaps = 0x81FF0000;

OdDgMultilineProfile OdDgMultiline::getProfile(size_t index) const {
  if (index >= profiles_.size()) throw OdError(eInvalidInput);
  // The mask is applied to a copy; the stored flags stay whole, and profiles() hands them out that
  // way.
  OdDgMultilineProfile profile = profiles_[index];
  profile.symbology.flags &= kOfProfiles;
  return profile;
}

const OdDgMultilinePoint& OdDgMultiline::getPoint(size_t index) const {
  if (index >= points_.size()) throw OdError(eInvalidIndex);
  return points_[index];
}

void OdDgMultiline::addProfile(const OdDgMultilineProfile& profile) {
  prepareWrite();
  // Refuses at 15 but not at 16, so a multiline that was read with 16 profiles can grow to 31.
  if (profiles_.size() % 16 == 15) throw OdError(eInvalidInput);
  profiles_.push_back(profile);
  profiles_.back().symbology.flags &= kOfProfiles;
  uint32_t& level = profiles_.back().symbology.level;
  if (level == UINT32_MAX) level = getLevelEntryId();
}

void OdDgMultiline::removeAllProfiles() {
  prepareWrite();
  profiles_.clear();
}

void OdDgMultiline::addPoint(const OdDgMultilinePoint& point) {
  prepareWrite();
  // Only a count of exactly 255 is refused here. An element read with 256 or more goes on to
  // 65535, the most that the 16-bit count can hold.
  if (points_.size() == UINT8_MAX || points_.size() >= UINT16_MAX) throw OdError(eInvalidIndex);
  if (point.breaks.size() > 0xFFFF) throw OdError(eInvalidInput);
  points_.push_back(point);
}

void OdDgMultiline::removeAllPoints() {
  prepareWrite();
  points_.clear();
}

void OdDgMultiline::storeCap(Cap which, const OdDgMultilineSymbology& cap) {
  prepareWrite();
  // Taken before the cap is overwritten, so that bits outside the mask survive. Old flags
  // 0x00000005 and new ones 0x80000003 give 0x80000005.
  const uint32_t others = caps_[which].flags & ~kOfCaps;
  caps_[which] = cap;
  caps_[which].flags = others | (cap.flags & kOfCaps);
  if (cap.level == UINT32_MAX) caps_[which].level = getLevelEntryId();
}

void OdDgMultiline::setAngle(int which, double angle) {
  prepareWrite();
  // Angles within a full turn either way keep their value and sign; only larger ones are
  // normalized.
  angles_[which] = std::fabs(angle) <= k2Pi ? angle : normalizeAngle(angle);
}

void OdDgMultiline::fields(OdDgFiler& f) {
  auto pointCount = uint32_t(points_.size()), profileCount = uint32_t(profiles_.size());
  // The total of the breaks matters for writing only; reading goes by the count at each point.
  uint32_t version = 3, breakCount = 0;
  for (const OdDgMultilinePoint& p : points_) breakCount += uint32_t(p.breaks.size());

  for (double& angle : angles_) f.real(angle);
  f.u32(behindAngles_);
  f.u16(pointCount);
  f.u8(version);
  f.u8(profileCount);
  f.u8(behindCount_);
  f.u8(breakCount);
  f.u16(flags_);
  f.kept(behindFlags_);
  f.u8(justification_);
  f.real(beforeStyle_);
  f.u64(styleId_);
  f.real(behindStyle_);
  for (OdDgMultilineSymbology& cap : caps_) cap.fields(f);
  f.kept(behindCaps_);
  for (double* v : {&normal_.x, &normal_.y, &normal_.z}) f.real(*v);  // three in 2D as well
  f.list(profiles_, profileCount, 32, [&f](OdDgMultilineProfile& p) { p.fields(f); });

  // How many breaks the earlier points have: points with 2, 0 and 1 breaks write 0, 2 and 2. The
  // breaks themselves follow after the last point, so the counts are gathered here for the second
  // pass.
  uint32_t before = 0;
  std::vector<uint32_t> counts;
  f.list(points_, pointCount, 32, [&](OdDgMultilinePoint& p) {
    auto count = uint32_t(p.breaks.size());
    f.point3d(p.position);
    if (f.reading() && !is3dElement()) p.position.z = 0;
    f.u32(p.words[0]);
    f.u16(before);
    f.u16(count);
    f.u32(p.words[1]);
    f.u32(p.words[2]);
    before += count;
    counts.push_back(count);
  });
  try {
    for (size_t i = 0; i < points_.size(); ++i)
      f.list(points_[i].breaks, counts[i], 32, [&f](OdDgMultilineBreak& b) {
        f.u32(b.lines);
        f.u32(b.flags);
        f.real(b.offset);
        f.real(b.length);
        f.real(b.value);
      });
  } catch (const OdError&) {
    // The lines are worth more than their gaps.
    for (OdDgMultilinePoint& p : points_) p.breaks.clear();
  }
}

OdResult OdDgMultiline::transformByOwn(const OdGeMatrix3d& m) {
  const double scale = m.scale();
  for (OdDgMultilineProfile& p : profiles_) p.offset *= scale;
  for (OdDgMultilinePoint& p : points_) {
    p.position = m * p.position;
    if (!is3dElement()) p.position.z = 0;
    for (OdDgMultilineBreak& b : p.breaks) {
      b.offset *= scale;
      b.length *= scale;
    }
  }
  // Each line stays on its side, also in a mirror.
  if (!normal_.isZeroLength()) {
    // Transforms two directions that span the plane and takes the cross product of the results.
    // Mirroring X turns (1,0,0) and (0,1,0) into (-1,0,0) and (0,1,0), whose product points down,
    // so a normal of +Z becomes -Z. If the matrix flattens the plane, the old normal stays.
    const OdGeVector3d x = normal_.perpVector();
    OdGeVector3d turned = (m * x).cross(m * normal_.normal().cross(x));
    if (!is3dElement()) turned.x = turned.y = 0;
    if (turned.normalizeSafe()) normal_ = turned;
  }
  return eOk;
}

// Besides what the base class reports, the visitor sees the style, if there is one, and the level
// and other references of every cap and profile.
void OdDgMultiline::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgGraphicsElement::copySymbologyTo(v);
  if (styleId_) v.element(styleId_);
  const auto visit = [&v](OdDgMultilineSymbology& s) {
    s.references(v);
    v.level(s.level);
  };
  for (OdDgMultilineSymbology& cap : caps_) visit(cap);
  for (OdDgMultilineProfile& p : profiles_) visit(p.symbology);
}
