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
  std::optional<double>* reals[] = {&space1, &angle1, &space2,   &angle2,
                                    &scale,  nullptr, &auxValue1};
  std::optional<uint32_t>* words[] = {&lineStyle, &lineWeight, &lineColor};
  for (int i = 0; i < 7; ++i)
    given(i, reals[i] ? reals[i]->has_value() : getType() == kSymbolPattern);
  for (int i = 0; i < 3; ++i) given(7 + i, words[i]->has_value());
  given(10, auxFlag1_);
  given(11, rotation.has_value());
  given(12, offset.has_value());
  given(13, auxWord1.has_value());
  given(14, hatchLines.has_value());
  given(15, multilineLines.has_value());
  given(17, auxValue2.has_value());
  given(18, auxWord2.has_value());
  given(19, auxFlag2_);
  f.u32(options);
  laterOptions_ = options & kLaterOptions;
  auxFlag1_ = options >> 10 & 1;
  auxFlag2_ = options >> 19 & 1;

  // A value that the record leaves out stays as the kind has it.
  auto value = [&](int bit, auto& v, auto each) {
    if (!(options >> bit & 1)) return;
    if (!v) v.emplace();
    each(*v);
  };
  auto real = [&f](double& v) { f.real(v); };
  auto word = [&f](auto& v) { sizeof v == 2 ? f.u16(v) : f.u32(v); };
  for (int i = 0; i < 7; ++i)
    if (reals[i]) value(i, *reals[i], real);
  for (int i = 0; i < 3; ++i) value(7 + i, *words[i], word);
  value(11, rotation,
        [&f](OdGeQuaternion& q) { f.real(q.w), f.real(q.x), f.real(q.y), f.real(q.z); });
  value(12, offset, [&f](OdGePoint3d& p) { f.real(p.x), f.real(p.y), f.real(p.z); });
  value(15, multilineLines, [&f](OdDgMultilineRange& l) { f.u32(l.low), f.u32(l.high); });
  value(13, auxWord1, word);
  value(14, hatchLines, [&f](std::vector<OdHatchPatternLine>& lines) {
    uint64_t count = lines.size();
    f.u16(count);
    f.list(lines, count, 42, [&f](OdHatchPatternLine& l) {
      for (double* v : {&l.angle, &l.basePoint.x, &l.basePoint.y, &l.offset.x, &l.offset.y})
        f.real(*v);
      uint64_t dashes = l.dashes.size();
      f.u16(dashes);
      f.list(l.dashes, dashes, 8, [&f](double& dash) { f.real(dash); });
    });
  });
  value(17, auxValue2, real);
  value(18, auxWord2, word);
}

std::vector<OdHatchPatternLine> OdDgPatternLinkage::scaledHatchLines(double factor) const {
  if (!hatchLines) return {};
  std::vector<OdHatchPatternLine> lines = *hatchLines;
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
  rotation = OdGeQuaternion{m(0, 0), m(0, 1), m(1, 0), m(1, 1)};
}

bool OdDgPatternLinkage::transformBy(const OdGeMatrix3d& m, const OdGeVector3d* normal) {
  const OdGeVector3d n = normal ? *normal : OdGeVector3d::kZAxis, x = n.perpVector();
  const double s = std::max((m * x).length(), (m * n.cross(x)).length());
  if (std::fabs(s - 1) <= kGeTol) return false;
  for (std::optional<double>* v : {&space1, &space2, &scale})
    if (*v) **v *= s;
  if (offset) offset = OdGePoint3d{offset->x * s, offset->y * s, offset->z * s};
  if (hatchLines) hatchLines = scaledHatchLines(s);
  return true;
}

bool OdDgPatternLinkage::convertTo(bool is3d) {
  if (!rotation) return false;
  if (is3d) {
    rotation = matrixToQuaternion(getRotation2d());
    return true;
  }
  const OdGeMatrix3d m = quaternionToMatrix3d(*rotation);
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
  if (lineStyle) v.lineStyle(*lineStyle);
  if (lineColor) v.color(*lineColor);
}

OdDgAttributeLinkagePtr createDgnPatternLinkage(OdByteReader payload) {
  const uint32_t options = payload.u32();
  if (options & 0x20) return odNew<OdDgSymbolPatternLinkage>();
  if (options & 0x4000) return odNew<OdDgDWGPatternLinkage>();
  if (options & 1)
    return options & 4 ? OdDgAttributeLinkagePtr(odNew<OdDgCrossPatternLinkage>())
                       : OdDgAttributeLinkagePtr(odNew<OdDgLinearPatternLinkage>());
  if ((options & 0x1800) == 0x1800) return odNew<OdDgProxyPatternLinkage>();
  return nullptr;
}
