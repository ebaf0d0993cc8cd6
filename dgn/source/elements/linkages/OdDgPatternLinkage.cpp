/*
 * Moves a pattern between its members and a record that begins with a word of option bits, which
 * say what values follow. One fields() serves the kinds in both directions: on writing the members
 * give the bits, on reading the record's bits pick the values. createDgnPatternLinkage() looks at
 * the same bits beforehand to make the right kind, whose defaults remain where the record has no
 * value. Scaling and the change between 2D and 3D work on the same members.
 */
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"

#include "dgn/source/elements/OdDgReferenceVisitor.h"

ODRX_DEFINE(OdDgPatternLinkage)
ODRX_DEFINE(OdDgLinearPatternLinkage)
ODRX_DEFINE(OdDgCrossPatternLinkage)
ODRX_DEFINE(OdDgSymbolPatternLinkage)
ODRX_DEFINE(OdDgDWGPatternLinkage)
ODRX_DEFINE(OdDgProxyPatternLinkage)

void OdDgPatternLinkage::fields(OdDgFiler& f) {
  constexpr uint32_t kLaterOptions = 0xFFF00000;
  uint32_t options = laterOptions_;
  auto given = [&options](int bit, bool there) { options |= uint32_t(there) << bit; };
  OdDgPatternValue<double>* reals[] = {&space1_, &angle1_, &space2_,   &angle2_,
                                       &scale_,  nullptr,  &auxValue1_};
  OdDgPatternValue<uint32_t>* words[] = {&lineStyle_, &lineWeight_, &lineColor_};
  // Bit 5 has no value behind it: the symbol kind sets it, and createDgnPatternLinkage() knows
  // that kind by it.
  for (int i = 0; i < 7; ++i) given(i, reals[i] ? reals[i]->isGiven : getType() == kSymbolPattern);
  for (int i = 0; i < 3; ++i) given(7 + i, words[i]->isGiven);
  given(10, auxFlag1_);
  given(11, rotation_.isGiven);
  given(12, offset_.isGiven);
  given(13, auxWord1_.isGiven);
  given(14, hatchLines_.isGiven);
  given(15, multilineLines_.isGiven);
  given(17, auxValue2_.isGiven);
  given(18, auxWord2_.isGiven);
  given(19, auxFlag2_);
  // Reading replaces the bits gathered above by those of the record. In both directions they then
  // decide which values pass.
  f.u32(options);
  laterOptions_ = options & kLaterOptions;
  auxFlag1_ = options >> 10 & 1;
  auxFlag2_ = options >> 19 & 1;

  // A value that the record leaves out stays as the kind has it.
  auto value = [&](int bit, auto& v, auto each) {
    if (!(options >> bit & 1)) return;
    v.isGiven = true;
    each(v.value);
  };
  auto real = [&f](double& v) { f.real(v); };
  auto word = [&f](auto& v) { sizeof v == 2 ? f.u16(v) : f.u32(v); };
  for (int i = 0; i < 7; ++i)
    if (reals[i]) value(i, *reals[i], real);
  for (int i = 0; i < 3; ++i) value(7 + i, *words[i], word);
  value(11, rotation_,
        [&f](OdGeQuaternion& q) { f.real(q.w), f.real(q.x), f.real(q.y), f.real(q.z); });
  value(12, offset_, [&f](OdGePoint3d& p) { f.real(p.x), f.real(p.y), f.real(p.z); });
  // The order of the values isn't that of the bits: 15 comes before 13 and 14.
  value(15, multilineLines_, [&f](OdDgMultilineRange& l) { f.u32(l.low), f.u32(l.high); });
  value(13, auxWord1_, word);
  value(14, hatchLines_, [&f](std::vector<OdHatchPatternLine>& lines) {
    uint64_t count = lines.size();
    f.u16(count);
    // 42 bytes are a line without dashes: five reals of 8 and the dash count of 2.
    f.list(lines, count, 42, [&f](OdHatchPatternLine& l) {
      for (double* v : {&l.angle, &l.basePoint.x, &l.basePoint.y, &l.offset.x, &l.offset.y})
        f.real(*v);
      uint64_t dashes = l.dashes.size();
      f.u16(dashes);
      f.list(l.dashes, dashes, 8, [&f](double& dash) { f.real(dash); });
    });
  });
  value(17, auxValue2_, real);
  value(18, auxWord2_, word);
}

std::vector<OdHatchPatternLine> OdDgPatternLinkage::scaledHatchLines(double factor) const {
  std::vector<OdHatchPatternLine> lines = hatchLines_.value;
  for (OdHatchPatternLine& l : lines) {
    l.basePoint = OdGePoint2d() + l.basePoint.asVector() * factor;
    l.offset = l.offset * factor;
    for (double& dash : l.dashes) dash *= factor;
  }
  return lines;
}

OdGeMatrix3d OdDgPatternLinkage::getRotation2d() const {
  const OdGeQuaternion rows = getRotation();
  OdGeMatrix3d m;
  m(0, 0) = rows.w;
  m(0, 1) = rows.x;
  m(1, 0) = rows.y;
  m(1, 1) = rows.z;
  return m;
}

void OdDgPatternLinkage::setRotation2d(const OdGeMatrix3d& m) {
  setRotation({m(0, 0), m(0, 1), m(1, 0), m(1, 1)});
}

bool OdDgPatternLinkage::transformBy(const OdGeMatrix3d& m, const OdGeVector3d* normal) {
  const OdGeVector3d n = normal ? *normal : OdGeVector3d::kZAxis, x = n.perpVector();
  const double s = std::max((m * x).length(), (m * n.cross(x)).length());
  if (std::fabs(s - 1) <= kGeTol) return false;
  // These are scaled whether given or not, so that an offset that is switched off has the right
  // size when it is switched on again.
  for (OdDgPatternValue<double>* v : {&space1_, &space2_, &scale_}) v->value *= s;
  offset_.value = OdGePoint3d() + offset_.value.asVector() * s;
  hatchLines_.value = scaledHatchLines(s);
  return true;
}

// The four stored numbers change their meaning, so this must run once per change, while they still
// have the old form. In 2D only the turn within the plane remains. A quarter turn about Z takes x
// to (0, 1), which gives the angle pi / 2 and the rows 0, -1 and 1, 0.
bool OdDgPatternLinkage::convertTo(bool is3d) {
  if (!hasRotation()) return false;
  if (is3d) {
    setRotation(matrixToQuaternion(getRotation2d()));
    return true;
  }
  const OdGeMatrix3d m = quaternionToMatrix3d(getRotation());
  double angle = 0;
  // An axis that the plane keeps tells by how much the pattern turns in it.
  const OdGeVector2d x{m(0, 0), m(1, 0)}, y{m(0, 1), m(1, 1)};
  if (!x.isZeroLength())
    angle = x.angle();
  else if (!y.isZeroLength())
    angle = y.angle() - kPi / 2;
  setRotation2d(OdGeMatrix3d::rotation(angle, OdGeVector3d::kZAxis));
  return true;
}

void OdDgPatternLinkage::references(OdDgReferenceVisitor& v) {
  if (hasLineStyle()) v.lineStyle(lineStyle_.value);
  if (hasLineColor()) v.color(lineColor_.value);
}

OdDgAttributeLinkagePtr createDgnPatternLinkage(OdByteReader payload) {
  const uint32_t options = payload.u32();
  // This must come first. A new symbol pattern also has both spacings and angles and a scale, so
  // its options are 0x3F, and the test of bits 0 and 2 would make it a cross pattern.
  if (options & 0x20) return odNew<OdDgSymbolPatternLinkage>();
  if (options & 0x4000) return odNew<OdDgDWGPatternLinkage>();
  if (options & 1)
    return options & 4 ? OdDgAttributeLinkagePtr(odNew<OdDgCrossPatternLinkage>())
                       : OdDgAttributeLinkagePtr(odNew<OdDgLinearPatternLinkage>());
  // Both a rotation (bit 11) and an offset (bit 12) are needed here; one alone gives null.
  if ((options & 0x1800) == 0x1800) return odNew<OdDgProxyPatternLinkage>();
  return nullptr;
}
