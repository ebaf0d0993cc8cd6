/*
 * Turns a V7 dimension record into an OdDgDimension of the matching kind. The order of the steps
 * matters: the tool settings come first because the points read one of them, and the stored scale
 * has to be set before convertUnits() multiplies it. convertUnits() also amends the text format,
 * which is therefore handed to the dimension only afterwards.
 */
#include "dgn/source/dimensions/OdDgDimension.h"
#include "dgn/source/v7reader/convert/V7Elements.h"
#include "dgn/source/v7reader/records/CIsffDimension.h"
#include "dgn/source/v7reader/records/CIsffSettings.h"

namespace {

using Flags = OdDgDimBits<OdDgDimFlag>;
using TextFormat = OdDgDimBits<OdDgDimTextFormat::Flag>;

// These V8 designs don't have, or have elsewhere.
constexpr auto kMetric = OdDgDimFlag(odDgBits(5)), kKnownFormat = OdDgDimFlag(odDgBits(11));
constexpr auto kSecondaryFormat = OdDgDimTextFormat::Flag(odDgBits(12, 3));

void convertV7DimensionTools(const CIsffDimension& r, OdDgDimension& d) {
  // The second flag word holds the settings of the tools. The list included below expands TOOL to
  // one setTool() call for each of its entries.
  const OdDgDimBits<OdDgDimToolSetting> tools{r.getFlags()[1]};
#define TOOL(Type, Name, setting) d.setTool(setting, tools[setting]);
#include "dgn/source/dimensions/OdDgDimTools.def"
#undef TOOL
  d.setRadialMode(tools[kDimFirstTerminator]);
}

void convertFlags(const Flags& flags, OdDgDimension& d) {
  for (OdDgDimFlag f :
       {kDimLineBetween, kDimLeadingZero, kDimTrailingZeros, kDimShowSecondaryUnits,
        kDimShowTolerance, kDimToleranceAsLimits, kDimTextInLine, kDimTextHorizontal, kDimAlignment,
        kDimKeepsLine, kDimOppositeSide, kDimUnderlineText, kDimFractionInText,
        kDimSecondaryLeadingZero, kDimSecondaryTrailingZeros})
    d.setFlag(f, flags[f]);
  // Indexed by the stored mode: 0 and 1 give 0, 2 stays 2 and 3 becomes 1.
  constexpr uint32_t kArrowheads[] = {0, 0, 2, 1};  // here 1 is open, too
  d.setFlag(kDimArrowheadMode, kArrowheads[flags[kDimArrowheadMode]]);
  // Only the bit worth 2 counts, so a stored 1 comes out as off.
  d.setFlag(kDimFitOverride, flags[kDimFitOverride] & 2);
  // Box and capsule exclude each other: if both are set, neither is kept.
  const bool hasFrame = flags[kDimTextBox] != flags[kDimTextCapsule];
  for (OdDgDimFlag f : {kDimTextBox, kDimTextCapsule}) d.setFlag(f, hasFrame && flags[f]);
}

void convertV7DimensionPoints(const Dgn7Converter& c, const CIsffDimension& r, OdDgDimension& d) {
  const bool isAcross = d.getTool(kDimFitOutsideMode) == 1;
  for (int i = 0; i < r.getPointCount(); ++i) {
    OdDgDimPoint point;
    const int mode = r.getPointMode(i);
    if (mode > AssocPointData::kFromFirstPoint) throw OdError(eInvalidInput);
    // Points measured from the first one keep their offset and are marked kRelative below, while
    // Resolver::pointOf() would add the first point to them.
    point.position = mode == AssocPointData::kAssociated ? resolveV7Point(c, r.getPoint(i))
                                                         : r.getPoint(i).point;
    const OdDgDimBits<OdDgDimPoint::Flag> flags{r.getPointFlags(i)};
    for (auto f : {point.kAltSymbology, point.kJustification, point.kPastEnd})
      point.flags.set(f, flags[f]);
    point.flags.set(point.kRelative, mode == AssocPointData::kFromFirstPoint);
    if (isAcross) point.setModeCode(point.kRight);
    const CIsffDimension::Texts texts = r.getPointTexts(i);
    for (size_t t = 0; t < texts.size(); ++t)
      if (!texts[t].isEmpty()) point.setText(OdDgDimPoint::Text(t), texts[t]);
    // Has to be added before its offset is known, since getPosition() is asked for this very point
    // below. setPoint() then stores it again with the offset.
    d.addPoint(point);

    constexpr double kNone = 2147483632;
    point.offset1 = r.getPointOffset(i);
    // An offset this large stands for none. It becomes half the distance to the previous point, so
    // 5 between (0, 0) and (10, 0), or 1 for the first point, which has no previous one.
    if (std::fabs(point.offset1) >= kNone)
      point.offset1 = i ? d.getPosition(i).distanceTo(d.getPosition(i - 1)) / 2 : 1;
    d.setPoint(i, point);
  }
}

// How many of the secondary units make one of the primary ones.
double secondaryFactor(bool isKnown, bool isMetric, uint32_t code) {
  // Codes that are not named take the last value of their row. A known metric format with code 0
  // gives 1 / 0.0254, about 39.37; an unknown one that isn't metric gives 25.4 for the same code.
  if (isKnown)
    return isMetric    ? 1 / (code == 3 ? 0.3048 : 0.0254)
           : code == 7 ? 0.3048
           : code == 3 ? 30.48
                       : 304.8;
  return isMetric ? 1 / (code == 3 ? 304.8 : 25.4) : code == 7 ? 0.0254 : code == 3 ? 2.54 : 25.4;
}

void convertUnits(const Dgn7Converter& c, const CIsffDimension& r, const Flags& flags,
                  OdDgDimension& d, OdDgDimTextFormat& format) {
  const bool hasSecondary = flags[kDimShowSecondaryUnits], isMetric = flags[kMetric],
             isKnown = flags[kKnownFormat];
  const TextFormat stored{r.getTextFormat()};
  const uint32_t code = stored[format.kPrimaryFormat];
  // With neither a format code nor secondary units, the dimension gets no unit options, and its
  // scale stays as stored.
  if (!code && !hasSecondary) return;
  const bool isFormat = code == 2 || code == 3 || code == 5 || code == 7;
  // Any other code, or a record without the kKnownFormat flag, leaves the default format in place.
  if (isKnown && isFormat) format.flags.set(format.kPrimaryFormat, code);

  const DimensionOptionData options = r.getOptions();
  const IsffWorkingUnits design = withDefaultCounts(
      c.design() ? c.design()->getDesignHeader()->getWorkingUnits() : IsffWorkingUnits());
  IsffWorkingUnits units = design;
  // Units stored with the dimension itself take precedence over those of the design.
  if (options.flags & options.kUnits)
    units = withDefaultCounts(
        {options.unitNames[0], options.unitNames[1], options.unitCounts[0], options.unitCounts[1]});
  const double subunits = units.subunitsPerMasterUnit, uors = subunits * units.uorsPerSubunit;
  // Makes up for units that differ from the design's: with 1000 UORs to the design's master unit
  // and 100 to the dimension's own, the scale grows tenfold. If the dimension has no units of its
  // own, the factor is 1.
  d.setScaleFactor(d.getScaleFactor() *
                   (double(design.subunitsPerMasterUnit) * design.uorsPerSubunit / uors));

  const auto primary = odNew<OdDgDimOptionPrimaryUnits>();
  OdDgModelUnitDescription unit = convertV7Unit(units);
  unit.system = isMetric ? 2 : 1;
  primary->setMasterUnit(unit);
  // The subunit is derived from the master unit: with 12 of them in one, a numerator of 1 becomes
  // 12.
  unit.numerator *= subunits;
  unit.label = units.subunitName;
  primary->setSubUnit(unit);
  d.setOption(primary.get());

  if (!hasSecondary) return;
  // Keeps only the bit worth 2 of the primary code: 2, 3 and 7 give 2, while 5 gives 0.
  format.flags.set(format.kSecondaryFormat, format.flags[format.kPrimaryFormat] & 2);
  const auto secondary = odNew<OdDgDimOptionSecondaryUnits>();
  // Starts again from the master unit, because the variable describes the subunit by now.
  unit = primary->getMasterUnit();
  unit.system = isMetric ? 1 : 2;
  // The old denominator is worked into the numerator, so that it can be 1 afterwards: 3 / 2 with a
  // factor of 25.4 becomes 38.1 / 1.
  unit.numerator *= secondaryFactor(isKnown, isMetric, stored[kSecondaryFormat]) / unit.denominator;
  unit.denominator = 1;
  unit.label = r.getDimensionName();
  secondary->setMasterUnit(unit);
  d.setOption(secondary.get());
}

void convertOptions(const DimensionOptionData& o, bool hasSecondary, OdDgDimension& d) {
  if (o.flags & o.kTolerance) {
    const auto t = odNew<OdDgDimOptionTolerance>();
    t->setTextWidth(o.values[0]);
    t->setTextHeight(o.values[1]);
    t->setLowerValue(o.values[2]);
    t->setUpperValue(o.values[3]);
    t->setHorizontalSeparation(o.values[4]);
    t->setVerticalSeparation(o.values[5]);
    t->setPlusMinusChar(o.bytes[0]);
    t->setPrefixChar(o.bytes[1]);
    t->setSuffixChar(o.bytes[2]);
    d.setOption(t.get());
  }
  if (o.flags & o.kPrefixesAndSuffixes) {
    const auto t = odNew<OdDgDimOptionPrefixSuffix>();
    t->setPrefixChar(o.prefixesAndSuffixes[0]);
    t->setSuffixChar(o.prefixesAndSuffixes[1]);
    // The second pair of characters is taken only if secondary units are shown.
    if (hasSecondary)
      t->setPrimaryPrefixChar(o.prefixesAndSuffixes[2]),
          t->setPrimarySuffixChar(o.prefixesAndSuffixes[3]);
    d.setOption(t.get());
  }
  if (o.flags & o.kTerminatorSymbology) {
    const auto t = odNew<OdDgDimOptionTerminatorSymbology>();
    const IsffSymbology look(o.terminatorSymbology);
    t->setStyle(look.style);
    t->setWeight(look.weight);
    t->setColor(look.color);
    // Bits 16 to 18 tell whether style, color and weight apply; the values themselves are set in
    // any case.
    t->setUseStyle(o.terminatorSymbology >> 16 & 1);
    t->setUseColor(o.terminatorSymbology >> 17 & 1);
    t->setUseWeight(o.terminatorSymbology >> 18 & 1);
    d.setOption(t.get());
  }
  if (o.flags & o.kTerminators) {
    const auto t = odNew<OdDgDimOptionTerminators>();
    bool hasSymbol = false;
    for (size_t i = 0; i < o.terminators.size(); ++i) {
      // Only terminators replaced by a symbol are carried over. If there are none, the dimension
      // gets no such option.
      if (o.terminators[i].kind != t->kSymbol) continue;
      // The position in the list is the offset from kDimArrow, so the list and the enum have to
      // keep the same order.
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
  // The rows of a flat rotation span an area of 1. Close to 0, at least one of them is unusable.
  if (is3d || std::fabs(m(0, 0) * m(1, 1) - m(0, 1) * m(1, 0)) > kGeTol) return m;
  const auto isGood = [&m](int row) {
    return std::fabs(m(row, 0) * m(row, 0) + m(row, 1) * m(row, 1) - 1) <= kGeTol;
  };
  // A row is good if its length is 1; the other is then perpendicular to it. From a second row of
  // (0.6, 0.8) the first becomes (0.8, -0.6). If neither is good, the dimension is not rotated.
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
  if (!element) throw OdError("Their kind is unknown");
  auto& d = static_cast<OdDgDimension&>(*element);
  d.set3dElement(r.is3D());
  const Flags flags{r.getFlags()[0]};

  convertV7DimensionTools(r, d);
  convertV7DimensionPoints(c, r, d);
  d.setScaleFactor(r.getScale());

  OdDgDimTextFormat format;
  const TextFormat stored{r.getTextFormat()};
  for (auto f : {format.kShowAngle, format.kAngleFormat1, format.kDecimalComma, format.kThousands})
    format.flags.set(f, stored[f]);
  format.primaryAccuracy = r.getPrimaryAccuracy();
  format.secondaryAccuracy = r.getSecondaryAccuracy();
  // Metric records hold the two accuracies the other way round, except for angular dimensions that
  // show the angle.
  if (flags[kMetric] && !(d.isAngular() && stored[format.kShowAngle]))
    std::swap(format.primaryAccuracy, format.secondaryAccuracy);
  convertUnits(c, r, flags, d, format);
  d.setTextFormat(format);
  convertOptions(r.getOptions(), flags[kDimShowSecondaryUnits], d);
  convertFlags(flags, d);

  const IsffSymbology look(r.getAltSymbology());
  d.setAltLineStyle(look.style);
  d.setAltLineWeight(look.weight);
  d.setAltColor(look.color);
  d.setRotation(convertRotation(r.getRotation(), r.is3D()));
  OdDgDimGeometry geometry = d.getGeometry();
  // distances() points into the local geometry, so the values reach the dimension only with
  // setGeometry(). Distances the record doesn't have keep the dimension's own values.
  for (size_t i = 0; i < r.getGeometry().size(); ++i) *geometry.distances()[i] = r.getGeometry()[i];
  d.setGeometry(geometry);

  const DimensionTextInfo text = r.getTextInfo();
  OdDgDimTextInfo info;
  info.textWidth = text.width;
  info.textHeight = text.height;
  info.font = text.font;
  info.color = text.color;
  // The weight shares its word with the flags tested below and has to be masked out.
  info.weight = text.flags & text.kWeight;
  info.flags.set(info.kHasColor, bool(text.flags & text.kHasColor));
  info.flags.set(info.kHasWeight, bool(text.flags & text.kHasWeight));
  d.setTextInfo(info);
  return element;
}
