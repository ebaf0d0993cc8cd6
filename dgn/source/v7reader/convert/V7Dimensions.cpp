#include "dgn/source/dimensions/OdDgDimension.h"
#include "dgn/source/v7reader/convert/V7Elements.h"
#include "dgn/source/v7reader/records/CIsffDimension.h"
#include "dgn/source/v7reader/records/CIsffSettings.h"

namespace {

// Of a dimension's flags: its first bit and how many it has.
struct V7Flags {
  explicit V7Flags(const std::array<uint32_t, 2>& words)
      : bits(words[0] | uint64_t(words[1]) << 32) {}
  uint32_t operator()(int first, int count = 1) const {
    return uint32_t(bits >> first & ((1u << count) - 1));
  }
  uint64_t bits;
};

void convertV7DimensionTools(OdDgDimension& d, const V7Flags& flags, uint32_t textFlags) {
  const struct {
    OdDgDimTool tool;
    int from, count;
  } tools[] = {{kDimStacked, 47, 1},
               {kDimLeftExtensionLine, 49, 1},
               {kDimRightExtensionLine, 50, 1},
               {kDimCenterMark, 51, 1},
               {kDimCenterMarkLeftExtension, 53, 1},
               {kDimCenterMarkRightExtension, 54, 1},
               {kDimCenterMarkTopExtension, 55, 1},
               {kDimCenterMarkBottomExtension, 55, 1},
               {kDimArcSymbol, 48, 1},
               {kDimParallelExtensionLines, 56, 1},
               {kDimFirstTerminator, 29, 3},
               {kDimLeftTerminator, 32, 3},
               {kDimRightTerminator, 35, 3},
               {kDimJointTerminator, 38, 3},
               {kDimPrefixSymbol, 41, 3},
               {kDimSuffixSymbol, 44, 3}};
  for (const auto& t : tools) d.setTool(t.tool, flags(t.from, t.count));
  d.setTool(kDimFitOutsideMode, textFlags >> 12 & 3);
  if (d.hasTool(kDimCenterMark)) d.setRadialMode(flags(29, 3));
}

void convertV7DimensionPoints(const Dgn7Converter& c, const CIsffDimension& r, OdDgDimension& d) {
  const bool isAcross = d.getTool(kDimFitOutsideMode) == 1;
  for (int i = 0; i < r.getPointCount(); ++i) {
    OdDgDimPoint point;
    const uint32_t flags = r.getPointFlags(i), mode = flags & 3;
    if (mode == 3) throw OdError(eInvalidInput);
    point.position = mode == 1 ? resolveV7Point(c, r.getPoint(i)) : r.getPoint(i).point;
    point.flags.set(point.kRelative, mode == 2);
    point.flags.set(point.kAltSymbology, flags >> 8 & 1);
    point.setJustification(isAcross ? point.kRight : OdDgDimPoint::Justification(flags >> 10 & 7));
    const CIsffDimension::Texts texts = r.getPointTexts(i);
    for (size_t t = 0; t < texts.size(); ++t)
      if (!texts[t].isEmpty()) point.setText(OdDgDimPoint::Text(t), texts[t]);
    d.addPoint(point);

    constexpr double kNone = 2147483632;
    point.offset1 = r.getPointOffset(i);
    if (std::fabs(point.offset1) >= kNone)
      point.offset1 = i ? d.getPosition(i).distanceTo(d.getPosition(i - 1)) / 2 : 1;
    d.setPoint(i, point);
  }
}

// How many of the secondary units make one of the primary ones.
double secondaryFactor(bool isKnown, bool isMetric, uint32_t code) {
  if (isKnown)
    return isMetric    ? 1 / (code == 3 ? 0.3048 : 0.0254)
           : code == 7 ? 0.3048
           : code == 3 ? 30.48
                       : 304.8;
  return isMetric ? 1 / (code == 3 ? 304.8 : 25.4) : code == 7 ? 0.0254 : code == 3 ? 2.54 : 25.4;
}

void convertUnits(const Dgn7Converter& c, const CIsffDimension& r, const V7Flags& flags,
                  OdDgDimension& d, OdDgDimTextFormat& format) {
  const bool hasSecondary = flags(14), isMetric = flags(13), isKnown = flags(17);
  const uint32_t code = flags(2, 3);
  if (!code && !hasSecondary) return;
  const bool isFormat = code == 2 || code == 3 || code == 5 || code == 7;
  if (isKnown && isFormat) format.flags.set(format.kPrimaryFormat, code);

  const DimensionOptionData options = r.getOptions();
  const IsffWorkingUnits design =
      c.design() ? c.design()->getDesignHeader()->getWorkingUnits() : IsffWorkingUnits();
  IsffWorkingUnits units = design;
  if (options.flags & 0x200)
    units = {options.strings9[0], options.strings9[1], options.longs9[0], options.longs9[1]};
  const double subunits = units.subunitsPerMasterUnit, uors = subunits * units.uorsPerSubunit;
  if (uors > 0)
    d.setScaleFactor(d.getScaleFactor() *
                     (double(design.subunitsPerMasterUnit) * design.uorsPerSubunit / uors));

  const auto primary = odNew<OdDgDimOptionPrimaryUnits>();
  primary->masterUnit = convertV7Unit(units);
  primary->masterUnit.system = isMetric ? 2 : 1;
  primary->subUnit = primary->masterUnit;
  primary->subUnit.numerator *= subunits;
  primary->subUnit.label = units.subunitName;
  d.setOption(primary.get());

  if (!hasSecondary) return;
  format.flags.set(format.kSecondaryFormat, format.flags[format.kPrimaryFormat] & 2);
  const auto secondary = odNew<OdDgDimOptionSecondaryUnits>();
  OdDgModelUnitDescription& unit = secondary->masterUnit;
  unit = primary->masterUnit;
  unit.system = isMetric ? 1 : 2;
  unit.numerator *= secondaryFactor(isKnown, isMetric, flags(6, 3)) / unit.denominator;
  unit.denominator = 1;
  unit.label = r.getDimensionName();
  d.setOption(secondary.get());
}

void convertOptions(const DimensionOptionData& o, bool hasSecondary, OdDgDimension& d) {
  if (o.flags & 0x0001) {
    const auto t = odNew<OdDgDimOptionTolerance>();
    double* const values[] = {&t->textWidth,  &t->textHeight,           &t->lowerValue,
                              &t->upperValue, &t->horizontalSeparation, &t->verticalSeparation};
    for (size_t i = 0; i < o.values.size(); ++i) *values[i] = o.values[i];
    t->plusMinusChar = o.bytes[0];
    t->prefixChar = o.bytes[1];
    t->suffixChar = o.bytes[2];
    d.setOption(t.get());
  }
  if (o.flags & 0x0040) {
    const auto t = odNew<OdDgDimOptionPrefixSuffix>();
    t->prefixChar = o.block8[0];
    t->suffixChar = o.block8[1];
    if (hasSecondary) t->primaryPrefixChar = o.block8[2], t->primarySuffixChar = o.block8[3];
    d.setOption(t.get());
  }
  if (o.flags & 0x0080) {
    const auto t = odNew<OdDgDimOptionTerminatorSymbology>();
    t->symbology = {o.long11 & 7, o.long11 >> 3 & 31, o.long11 >> 8 & 0xFF};
    t->flags.set(t->kUseStyle, o.long11 >> 16);
    t->flags.set(t->kUseColor, o.long11 >> 17);
    t->flags.set(t->kUseWeight, o.long11 >> 18);
    d.setOption(t.get());
  }
  if (o.flags & 0x0100) {
    const auto t = odNew<OdDgDimOptionTerminators>();
    bool hasSymbol = false;
    for (size_t i = 0; i < o.terminators.size(); ++i) {
      if (o.terminators[i].kind != t->kSymbol) continue;
      const auto shape = OdDgDimTerminator(kDimArrow + int(i));
      t->setReplacement(shape, t->kSymbol);
      t->setSymbol(shape, o.terminators[i].bytes[0], o.terminators[i].bytes[1]);
      hasSymbol = true;
    }
    if (hasSymbol) d.setOption(t.get());
  }
}

// The one of a flat dimension may be damaged: one good row tells the other.
OdGeMatrix3d convertRotation(OdGeMatrix3d m, bool is3d) {
  if (is3d || std::fabs(m(0, 0) * m(1, 1) - m(0, 1) * m(1, 0)) > kGeTol) return m;
  const auto isGood = [&m](int row) {
    return std::fabs(m(row, 0) * m(row, 0) + m(row, 1) * m(row, 1) - 1) <= kGeTol;
  };
  if (isGood(1))
    m(0, 0) = m(1, 1), m(0, 1) = -m(1, 0);
  else if (isGood(0))
    m(1, 0) = -m(0, 1), m(1, 1) = m(0, 0);
  else
    m = {};
  return m;
}

}  // namespace

OdDgElementPtr convertV7Dimension(Dgn7Converter& c, const CIsffDimension& r) {
  const OdDgElementPtr element =
      ElementClassMap::createElement(OdDgType::kDimension, r.getDimensionType());
  if (!element) {
    c.warning(odFormat("A dimension of the unknown type %d was left out", r.getDimensionType()));
    return nullptr;
  }
  auto& d = static_cast<OdDgDimension&>(*element);
  d.set3dElement(r.is3D());
  const V7Flags flags(r.getFlags());
  const DimensionTextInfo text = r.getTextInfo();
  const auto textFlag = [&text](int bit) { return text.flags >> bit & 1; };

  convertV7DimensionTools(d, flags, text.flags);
  convertV7DimensionPoints(c, r, d);
  d.setScaleFactor(r.getDimensionDouble());

  OdDgDimTextFormat format;
  format.primaryAccuracy = r.getDimensionByte8();
  format.secondaryAccuracy = r.getDimensionByte9();
  if (d.isAngular() ? !flags(0) && flags(13) : flags(13))
    std::swap(format.primaryAccuracy, format.secondaryAccuracy);
  format.flags.set(format.kShowAngle, flags(0));
  format.flags.set(format.kAngleFormat1, flags(1));
  format.flags.set(format.kDecimalComma, flags(5));
  format.flags.set(format.kThousands, flags(9));
  convertUnits(c, r, flags, d, format);
  d.setTextFormat(format);
  convertOptions(r.getOptions(), flags(14), d);

  constexpr uint32_t kArrowheads[] = {2, 1, 0, 0};
  const std::pair<OdDgDimFlag, uint32_t> dimensionFlags[] = {
      {kDimLineBetween, flags(10)},
      {kDimLeadingZero, flags(11)},
      {kDimTrailingZeros, flags(12)},
      {kDimShowSecondaryUnits, flags(14)},
      {kDimShowTolerance, flags(15)},
      {kDimToleranceAsLimits, flags(16)},
      {kDimAlignment, flags(18, 2)},
      {kDimArrowheadMode, kArrowheads[flags(20, 2)]},
      {kDimFitOverride, flags(24, 2)},
      {kDimSecondaryLeadingZero, flags(26)},
      {kDimSecondaryTrailingZeros, flags(27)},
      {kDimOppositeSide, flags(52)},
      {kDimFractionInText, flags(57)},
      {kDimTextBox, (text.flags & 3) == 1},
      {kDimTextCapsule, (text.flags & 3) == 2},
      {kDimTextInLine, textFlag(2)},
      {kDimTextHorizontal, textFlag(3)},
      {kDimUnderlineText, textFlag(4)}};
  for (const auto& [flag, value] : dimensionFlags) d.setFlag(flag, value);

  const uint32_t look = r.getDimensionWord2();
  d.setAltSymbology({look & 7, look >> 3 & 31, look >> 8});
  d.setRotation(convertRotation(r.getRotation(), r.is3D()));
  OdDgDimGeometry geometry = d.getGeometry();
  for (size_t i = 0; i < r.getGeometry().size(); ++i) *geometry.distances()[i] = r.getGeometry()[i];
  d.setGeometry(geometry);

  OdDgDimTextInfo info;
  info.textWidth = text.value1;
  info.textHeight = text.value2;
  info.font = text.byte4;
  info.color = text.byte5;
  info.weight = text.flags >> 5 & 15;
  info.flags.set(info.kHasColor, textFlag(9));
  info.flags.set(info.kHasWeight, textFlag(10));
  d.setTextInfo(info);
  return element;
}
