/*
 * Rounds values and writes them as text, for lengths and for angles. For a length, formatValue()
 * clears the results, lets format() choose the units for the absolute value, and puts sign,
 * template and affixes around what comes back. Number does the rounding and splits the result into
 * parts, which formatNumber() appends to the texts. The answer whether zero is shown travels back
 * up, because the sign depends on the rounded value. Angles follow the same idea in a single
 * method.
 */
#include "dgn/source/dimensions/text/OdDgDimTextData.h"

#include <charconv>
#include <cmath>

#include "kit/geometry/OdGeValues.h"

namespace {

constexpr double kTie = 1e-10;  // halves go up, also those that arithmetic left a little smaller

// A unit left at 0 / 0 counts as 1 / 1.
double factor(const OdDgModelUnitDescription& u) {
  return (u.numerator ? u.numerator : 1) / (u.denominator ? u.denominator : 1);
}

// to_chars ignores the locale, so the point is always '.', which the splitting of these texts
// relies on.
OdString print(double value, std::chars_format format, int decimals) {
  char digits[512];  // the greatest double has 309 before its point
  const auto end = std::to_chars(digits, std::end(digits), value, format, decimals).ptr;
  return OdString::fromLatin1(digits, int(end - digits));
}

// 64 to 71 stand for one to eight decimals.
bool isScientific(uint32_t accuracy) { return accuracy >= 64 && accuracy <= 71; }
// Powers of two from 1 to 32, each half the denominator it stands for: 8 means sixteenths.
bool isFraction(uint32_t accuracy) {
  return accuracy && accuracy <= 32 && !(accuracy & (accuracy - 1));
}
// One bit above 128 gives the number: 129 is 1, 130 is 2, 132 is 3, up to 192 for 7. A bare 128 is
// 8.
int decimalsOf(uint32_t accuracy) {  // -1 for what are no decimals
  if (accuracy == 0) return 0;
  if (accuracy == 128) return 8;
  for (int i = 1; i <= 7; ++i)
    if (accuracy == 128u + (1u << (i - 1))) return i;
  return -1;
}

void stripZeros(OdString& decimals) {
  while (decimals.endsWith('0')) decimals.chop(1);
}

OdString withSeparators(const OdString& digits, const OdString& separator) {
  OdString text = digits;
  // Going from the right keeps the remaining positions valid: 1234567 becomes 1234,567 and then
  // 1,234,567.
  for (int i = text.size() - 3; i > 0; i -= 3) text.insert(i, separator);
  return text;
}

// Whole units, and what is left, rounded to a number of decimals.
OdString printDecimals(double value, int decimals, bool trailingZeros) {
  // With two decimals, 0.125 becomes 0.13. Whole numbers get no such push and follow the rounding
  // of to_chars, so 2.5 gives 2.
  OdString text = print(value + (decimals ? kTie : 0), std::chars_format::fixed, decimals);
  // Zeros may be stripped only behind a point; without this condition 10 would become 1.
  if (decimals && !trailingZeros) {
    stripZeros(text);
    if (text.endsWith('.')) text.chop(1);
  }
  return text;
}

bool isZeroText(const OdString& text) {
  return std::none_of(text.begin(), text.end(), [](QChar c) { return c >= '1' && c <= '9'; });
}

}  // namespace

// A value that isn't negative, as it is shown.
struct OdDgDimLinearTextData::Number {
  // These texts hold digits only, without point or separators. The rounded value is what callers
  // test for zero and for a carry into the next unit.
  OdString whole = "0", decimals, exponent;
  int numerator = 0, denominator = 1;
  double rounded = 0;

  Number(double value, const OdDgDimLinearTextData& settings) {
    const uint32_t accuracy = settings.accuracy;
    const int places = decimalsOf(accuracy);
    if (isScientific(accuracy)) {
      // Accuracy 65 writes 1234.5 as 1.23E+03, split into 1, 23 and E+03. Upper case comes first,
      // as the split looks for an E.
      const OdString text =
          print(value, std::chars_format::scientific, int(accuracy) - 63).toUpper();
      whole = text.section('.', 0, 0);
      decimals = text.section('.', 1).section('E', 0, 0);
      exponent = "E" + text.section('E', 1);
      rounded = value;
    } else if (places >= 0) {
      const OdString text = printDecimals(value, places, settings.trailingZeros);
      whole = text.section('.', 0, 0);
      decimals = text.section('.', 1);
      // Read back from the text, so that tests see the value as it is shown.
      rounded = text.toDouble();
    } else {
      // With accuracy 8, 2.40625 is 38.5 sixteenths; the half goes down to 38, which is 2 6/16 and
      // then 2 3/8. The 0.0 stands first in max because ceil can give -0.0, which would print as
      // "-0". An accuracy that is neither decimal nor fraction cuts to whole units.
      denominator = isFraction(accuracy) ? int(2 * accuracy) : 1;
      // Halves go down.
      const double parts = denominator == 1
                               ? std::floor(value + kTie)
                               : std::max(0.0, std::ceil(value * denominator - 0.5 - kTie));
      rounded = parts / denominator;
      whole = print(std::floor(rounded), std::chars_format::fixed, 0);
      // Infinity and NaN can't be converted to int, so they keep a numerator of 0.
      if (std::isfinite(parts)) numerator = int(std::fmod(parts, denominator));
      // The denominator is a power of two, so halving is enough to reduce fully.
      while (numerator && !settings.noFractionReduction && numerator % 2 == 0)
        numerator /= 2, denominator /= 2;
    }
  }
};

// Appends to valueText, so whatever is to stand in front must already be there. With a stacked
// fraction the label moves behind it, into afterFractionText.
void OdDgDimLinearTextData::formatNumber(const Number& n, bool isMetric, const OdString& label,
                                         bool zeroWhole) {
  const bool hasComma = isMetric && decimalComma;
  // A whole part of 0 may vanish, as in .5 or 1/2, but not before an exponent. If nothing at all
  // is left, the last branch writes the 0 after all.
  OdString text = n.whole == "0" && !zeroWhole && n.exponent.isEmpty() ? OdString() : n.whole;
  if (isMetric && thousandsSeparator)
    text = withSeparators(text, thousandsSeparator == kSpace ? " " : decimalComma ? "." : ",");
  if (!n.decimals.isEmpty()) text += (hasComma ? "," : ".") + n.decimals;
  text += n.exponent;
  if (n.numerator && stackedFraction) {
    numeratorText = OdString::number(n.numerator);
    denominatorText = OdString::number(n.denominator);
    afterFractionText = label;
  } else if (n.numerator) {
    if (!text.isEmpty()) text += ' ';
    text += OdString("%1/%2").arg(n.numerator).arg(n.denominator);
    if (!label.isEmpty() && spaceBeforeLabel) text += ' ';
    text += label;
  } else {
    text = (text.isEmpty() ? OdString("0") : text) + label;
  }
  valueText += text;
}

// Answers whether both parts are shown as zero. The sub units must already be less than one master
// unit after rounding; format() sees to that.
bool OdDgDimLinearTextData::formatMasterSubUnits(double master, double sub,
                                                 const OdString& masterLabel,
                                                 const OdString& subLabel,
                                                 const OdString& separator) {
  const Number number(sub, *this);
  const bool isMetric = masterUnit.system == 2;
  if (master == 0 && !showZeroMaster) {
    formatNumber(number, false, subLabel, leadingZero);
    return number.rounded == 0;
  }
  // A copy with accuracy 0 writes the master units, so that they get neither decimals nor a
  // fraction.
  OdDgDimLinearTextData whole = *this;
  whole.accuracy = 0;
  whole.formatNumber(Number(master, whole), isMetric, masterLabel, true);
  valueText = whole.valueText;
  if (number.rounded == 0 && !showZeroSub) return master == 0;
  valueText += separator;
  // Before a fraction, a whole 0 is written only on request: 0 1/2 or 1/2. Sub units that are zero
  // altogether keep their 0.
  const bool zeroWhole = number.numerator ? showZeroSub : number.rounded == 0 ? true : leadingZero;
  formatNumber(number, isMetric, subLabel, zeroWhole);
  return master == 0 && number.rounded == 0;
}

bool OdDgDimLinearTextData::format(double value) {
  const double perMaster = factor(masterUnit), perSub = factor(subUnit);
  int mode = formatMode;
  // Two units make no sense if both are the same size or the number has an exponent, so one is
  // used, with its label unless the mode has none.
  if (mode == kMasterLabelSubLabel || mode == kMasterDashSub || mode == kMasterLabelDashSubLabel) {
    const bool isOneUnit =
        masterUnit.numerator == subUnit.numerator && masterUnit.denominator == subUnit.denominator;
    if (isOneUnit || isScientific(accuracy)) mode = mode == kMasterDashSub ? kMaster : kMasterLabel;
  }
  switch (mode) {
    case kMaster:
    case kMasterLabel: {
      const Number number(value * perMaster, *this);
      formatNumber(number, masterUnit.system == 2,
                   mode == kMasterLabel ? masterUnit.label : OdString(), leadingZero);
      return number.rounded == 0;
    }
    case kSub:
    case kSubLabel: {
      const Number number(value * perSub, *this);
      const bool hasLabel = mode == kSubLabel;
      // Must come before formatNumber(), which appends to it.
      if (showZeroMaster) valueText = "0" + (hasLabel ? masterUnit.label : OdString()) + " ";
      formatNumber(number, subUnit.system == 2, hasLabel ? subUnit.label : OdString(), leadingZero);
      return number.rounded == 0;
    }
    case kMasterLabelSubLabel:
    case kMasterDashSub:
    case kMasterLabelDashSubLabel: {
      const double subsInMaster = perSub / perMaster;
      double master = std::floor(value * perMaster + kTie);
      // The tie in the line above can lift the master units slightly past the value, which would
      // leave a tiny negative rest.
      double sub = std::max(0.0, value * perSub - master * subsInMaster);
      // With 12 sub units to a master and no decimals, 5.9999 splits into 5 and 11.9988. That
      // rounds to 12, so it becomes 6 and 0 instead of 5 and 12.
      if (Number(sub, *this).rounded >= subsInMaster - kTie) ++master, sub = 0;
      const bool hasLabels = mode != kMasterDashSub;
      return formatMasterSubUnits(master, sub, hasLabels ? masterUnit.label : OdString(),
                                  hasLabels ? subUnit.label : OdString(),
                                  mode == kMasterLabelSubLabel ? " " : "-");
    }
    default:
      // An unknown mode writes no number and counts as zero.
      return true;
  }
}

void OdDgDimLinearTextData::formatValue(double value) {
  for (OdString* text : {&valueText, &numeratorText, &denominatorText, &afterFractionText})
    text->clear();
  const int star = templateText.indexOf('*');
  if (star < 0) {
    valueText = prefix + templateText + suffix;
    return;
  }
  const bool isZero = std::fabs(value) <= kGeTol;
  const bool showsZero = format(std::fabs(value));
  // A value of 0 gets a minus only if signs are shown and zeroSign is below 1.
  const bool isNegative = isZero ? showSign && zeroSign < 1 : value < 0;
  // With two decimals, -0.001 is shown as zero and loses its minus, unless signs are asked for.
  const OdString sign = isNegative && (showSign || !showsZero) ? "-" : showSign ? "+" : "";
  // The right side still reads the bare number that format() left in valueText. What follows the
  // star goes behind the fraction if that is stacked, since afterFractionText is then the last
  // part.
  valueText = prefix + valuePrefix + templateText.left(star) + sign + valueText;
  (numeratorText.isEmpty() ? valueText : afterFractionText) +=
      templateText.mid(star + 1) + valueSuffix + suffix;
}

void OdDgDimAngularTextData::formatValue(double radians) {
  const int star = templateText.indexOf('*');
  if (star < 0) {
    valueText = templateText;
    return;
  }
  const int places = decimalsOf(accuracy);
  const auto decimals = [&](double value) {
    return places < 0 ? OdString("0") : printDecimals(value, places, trailingZeros);
  };
  const auto whole = [&](double value) {
    const OdString text = print(value, std::chars_format::fixed, 0);
    return leadingZero ? text.rightJustified(2, '0') : text;
  };
  const double degrees = std::fabs(radians) * 180 / kPi;
  OdString text;
  if (angleMode == kDegreesMinutes) {
    // Rounded as a total before it is split, so 29.9999 degrees become 1800 minutes and thus 30
    // degrees 0, not 29 degrees 60.
    const double minutes = std::round(degrees * 60 + kTie);
    text = whole(std::floor(minutes / 60)) + "%%d" + whole(std::fmod(minutes, 60)) + "'";
  } else if (angleMode == kDegreesMinutesSeconds) {
    const double step = std::pow(10, std::max(places, 0));
    const double seconds = std::round(degrees * 3600 * step + kTie) / step;
    // The small addition keeps a quotient just below a whole number from losing a minute. 10.5125
    // degrees are 37845 seconds, hence 630 minutes and 45 seconds, shown as 10, 30 and 45.
    const double minutes = std::floor(seconds / 60 + 1e-12);
    text = whole(std::floor(minutes / 60)) + "%%d" + whole(std::fmod(minutes, 60)) + "'" +
           decimals(std::max(0.0, seconds - minutes * 60)) + "\"";
  } else if (angleMode == kDegrees || angleMode == kCentesimal || angleMode == kRadians) {
    text = decimals(angleMode == kRadians      ? std::fabs(radians)
                    : angleMode == kCentesimal ? degrees / 0.9
                                               : degrees);
    // Looks for "0." so that a plain 0 stays.
    if (!leadingZero && text.startsWith("0.")) text.remove(0, 1);
    text += angleMode == kRadians ? "r" : angleMode == kCentesimal ? "g" : "%%d";
  }
  // Judged by the finished text, so an angle that rounds to zero has no minus. The unit marks
  // contain no digits and don't disturb this.
  if (radians < 0 && !isZeroText(text)) text.prepend('-');
  valueText = templateText.left(star) + text + templateText.mid(star + 1);
}

uint32_t odDgAccuracyOfDecimals(int decimals) {
  if (decimals == 0) return 0;
  // The reverse of decimalsOf() for 0 to 6: two decimals give 130. The fallback 136 means four.
  return decimals >= 1 && decimals <= 6 ? 128u + (1u << (decimals - 1)) : 136;
}

// Kinds past the end of the table give an empty text. The diameter code and the square are the two
// symbols for which measure() leaves spaces.
OdString makeSymbolText(uint32_t kind) {
  static const OdString symbols[] = {"", "%%c", "R", OdString(QChar(kDimSquare)), "SR", "S%%c"};
  return kind < std::size(symbols) ? symbols[kind] : OdString();
}
