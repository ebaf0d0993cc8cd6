#include "kit/database/OdDbDimensionText.h"

#include <QRegularExpression>
#include <cmath>

#include "kit/geometry/OdGeValues.h"

namespace {

enum { kScientific = 1, kDecimal, kEngineering, kArchitectural, kFractional };  // DIMLUNIT

// A whole number of steps. Halves go up.
double inSteps(double value, double step) { return std::round(value / step); }

// A length that lies so near to a half is one: calculations leave some just below it.
constexpr double kNearHalf = 5e-10;
double liftedToHalf(double length) { return length + std::copysign(kNearHalf, length); }

// 1 leaves out a zero before the point, 2 zeros at the end; as DIMAZIN has them.
OdString decimal(double value, int places, int zeros, const OdDbDimVars& v) {
  const double parts = std::pow(10, places);
  OdString s = QString::number(inSteps(value, 1 / parts) / parts, 'f', places);
  if (zeros & 2 && s.contains('.')) {
    while (s.endsWith('0')) s.chop(1);
    if (s.endsWith('.')) s.chop(1);
  }
  if (zeros & 1) {
    if (s.startsWith("0.")) s.remove(0, 1);
    if (s.startsWith("-0.")) s.remove(1, 1);
  }
  return s.replace('.', QChar(v.DIMDSEP ? v.DIMDSEP : '.'));
}

// Fractions, tolerances and limits may be smaller than the rest.
OdString inSmallLetters(const OdString& text, const OdDbDimVars& v) {
  return v.DIMTFAC > 0 && v.DIMTFAC != 1 ? QStringLiteral("{\\H%1x;%2}").arg(v.DIMTFAC).arg(text)
                                         : text;
}

// Its two numbers stand one above the other, with a level or a slanting line between them, or in
// the line of the text. A whole 0 before them is shown on demand.
OdString fraction(double value, int places, bool withZero, const OdDbDimVars& v) {
  enum { kLevel, kSlanting };
  constexpr double kLargest = 1e12;  // beyond it there are no fractions
  if (!(value < kLargest)) return decimal(value, 0, 0, v);
  int64_t below = int64_t(1) << places;
  const int64_t n = int64_t(inSteps(value, 1 / double(below))), whole = n / below;
  int64_t above = n % below;
  if (!above) return QString::number(whole);
  while (above % 2 == 0) above /= 2, below /= 2;
  const OdString before = whole || withZero ? QString::number(whole) : OdString();
  if (v.DIMFRAC != kLevel && v.DIMFRAC != kSlanting)
    return QStringLiteral("%1 %2/%3").arg(before).arg(above).arg(below).trimmed();
  const char line = v.DIMFRAC == kLevel ? '/' : '#';
  return before + inSmallLetters(QStringLiteral("\\S%1%2%3;").arg(above).arg(line).arg(below), v);
}

// Zeros say which parts are shown though they are nothing: both for 1, feet for 2, inches for 3.
OdString feetAndInches(double value, bool isDecimal, int places, int zeros, const OdDbDimVars& v) {
  // Rounded first, so that no 12 inches are left over.
  const double parts = isDecimal ? std::pow(10, places) : std::pow(2, places);
  // Only the half above an even number of whole inches goes down.
  const bool staysEven = places == 0 && std::fmod(value, 2) <= 0.5 + 2 * kNearHalf;
  value = staysEven ? std::floor(value) : inSteps(value, 1 / parts) / parts;
  const double feet = std::floor(value / 12), inches = value - 12 * feet;
  const int shown = zeros & 3;
  const bool hasFeet = feet != 0 || shown == 1 || shown == 2;
  if (hasFeet && inches < 0.5 / parts && shown != 1 && shown != 3)
    return QStringLiteral("%1'").arg(feet, 0, 'f', 0);
  const OdString small =
      isDecimal ? decimal(inches, places, zeros >> 2 & 3, v) : fraction(inches, places, hasFeet, v);
  if (!hasFeet) return small + '"';
  return QStringLiteral("%1'-%2\"").arg(feet, 0, 'f', 0).arg(small);
}

OdString length(double value, const OdDbDimVars& v, int places, int zeros) {
  places = qBound(0, places, 8);
  const char* sign = value < 0 ? "-" : "";
  if (v.DIMLUNIT == kScientific) return QString::number(value, 'E', places);
  value = liftedToHalf(value);
  switch (v.DIMLUNIT) {
    case kEngineering:
    case kArchitectural:
      return sign + feetAndInches(std::fabs(value), v.DIMLUNIT == kEngineering, places, zeros, v);
    case kFractional:
      return sign + fraction(std::fabs(value), places, false, v);
    default:
      return decimal(value, places, zeros >> 2 & 3, v);
  }
}

// The first two places are those of the minutes, the next two those of the seconds.
OdString minutesAndSeconds(double degrees, int places, const OdDbDimVars& v) {
  const int small = std::max(0, places - 4);
  const double parts = places == 0 ? 1 : places <= 2 ? 60 : 3600 * std::pow(10, small);
  degrees = inSteps(degrees, 1 / parts) / parts;
  // The smallest part is whole by now, but for what the division left.
  const double nothing = 1e-3 / parts, whole = std::floor(degrees + nothing);
  OdString s = QStringLiteral("%1%%d").arg(whole, 0, 'f', 0);
  if (places == 0) return s;
  const double minutes = std::max(0.0, degrees - whole) * 60;
  const double wholeMinutes = std::floor(minutes + nothing * 60);
  s += QStringLiteral("%1'").arg(wholeMinutes, 0, 'f', 0);
  if (places <= 2) return s;
  return s + decimal(std::max(0.0, minutes - wholeMinutes) * 60, small, 0, v) + '"';
}

// With the words of the style around it, in which `place` stands for the value.
OdString inWords(const OdString& value, const OdString& words, const char* place) {
  return words.contains(place) ? OdString(words).replace(place, value) : value + words;
}

OdString secondLength(double length, const OdDbDimVars& v) {
  // Units above 5 are the fractions again, but not stacked, and what the system shows.
  constexpr int kUnits[] = {2, 1, 2, 3, 4, 5, 4, 5, 2};
  constexpr int kInLine = 2;
  OdDbDimVars other = v;
  other.DIMLFAC *= v.DIMALTF;
  other.DIMLUNIT = kUnits[qBound(0, v.DIMALTU, 8)];
  if (v.DIMALTU > 5) other.DIMFRAC = kInLine;
  other.DIMDEC = v.DIMALTD;
  other.DIMZIN = v.DIMALTZ;
  other.DIMTDEC = v.DIMALTTD;
  other.DIMTZIN = v.DIMALTTZ;
  other.DIMRND = v.DIMALTRND;
  other.DIMTP *= v.DIMALTF;
  other.DIMTM *= v.DIMALTF;
  const char* place = v.DIMAPOST.contains("[]") ? "[]" : "<>";
  return '[' + inWords(odDbFormatLength(length, other), v.DIMAPOST, place) + ']';
}

OdString angleAlone(double angle, const OdDbDimVars& v, int places) {
  enum { kMinutesAndSeconds = 1, kGradians, kRadians };
  places = qBound(0, places, 8);
  constexpr double kNearHalf = 1e-9;  // of the angle, as there are several units
  angle *= 1 + kNearHalf;
  switch (v.DIMAUNIT) {
    case kMinutesAndSeconds:
      return minutesAndSeconds(angle * 180 / kPi, places, v);
    case kGradians:
      return decimal(angle * 200 / kPi, places, v.DIMAZIN, v) + 'g';
    case kRadians:
      return decimal(angle, places, v.DIMAZIN, v) + 'r';
    default:
      return decimal(angle * 180 / kPi, places, v.DIMAZIN, v) + "%%d";
  }
}

OdString limits(const OdString& upper, const OdString& lower, const OdDbDimVars& v) {
  return inSmallLetters(QStringLiteral("\\S%1^%2;").arg(upper, lower), v);
}

// In degrees, whatever the unit.
double angleOf(double tolerance) { return tolerance * kPi / 180; }

}  // namespace

OdString odDbFormatTolerance(const OdDbDimVars& v, bool isAngle) {
  if (!v.DIMTOL || v.DIMLIM) return {};
  const auto tolerance = [&](double t) {
    return isAngle ? angleAlone(angleOf(t), v, v.DIMTDEC) : length(t, v, v.DIMTDEC, v.DIMTZIN);
  };
  if (v.DIMTP == v.DIMTM) return inSmallLetters("%%p" + tolerance(v.DIMTP), v);
  // Both may lie on one side. The lower one has its sign turned. A zero has none.
  const auto withSign = [&](double t) {
    return (t < 0 ? '-' : t > 0 ? '+' : ' ') + tolerance(std::fabs(t));
  };
  return inSmallLetters(QStringLiteral("\\S%1^%2;").arg(withSign(v.DIMTP), withSign(-v.DIMTM)), v);
}

OdString odDbFormatLength(double value, const OdDbDimVars& v) {
  value *= std::fabs(v.DIMLFAC);
  if (v.DIMRND > 0) value = inSteps(liftedToHalf(value), v.DIMRND) * v.DIMRND;
  if (v.DIMLIM)
    return limits(length(value + v.DIMTP, v, v.DIMDEC, v.DIMZIN),
                  length(value - v.DIMTM, v, v.DIMDEC, v.DIMZIN), v);
  return length(value, v, v.DIMDEC, v.DIMZIN) + odDbFormatTolerance(v);
}

OdString odDbFormatAngle(double angle, const OdDbDimVars& v) {
  const int places = v.DIMADEC >= 0 ? v.DIMADEC : v.DIMDEC;
  if (v.DIMLIM)
    return limits(angleAlone(angle + angleOf(v.DIMTP), v, places),
                  angleAlone(angle - angleOf(v.DIMTM), v, places), v);
  return angleAlone(angle, v, places) + odDbFormatTolerance(v, true);
}

OdString odDbWithStyleWords(const OdString& words, const OdDbDimVars& vars, bool isAngle) {
  OdString style = inWords("<>", vars.DIMPOST, "<>");
  if (vars.DIMALT && !isAngle && !words.contains("[]"))
    style += vars.DIMPOST.endsWith("\\X") ? "[]" : " []";  // which may stand below the line
  return words.isEmpty() ? style : OdString(words).replace("<>", style);
}

OdString odDbLengthText(const OdString& words, double length, const OdString& sign,
                        const OdDbDimVars& vars) {
  // What a style writes before the value takes the place of the sign.
  static const QRegularExpression formatCodes(R"(\\[^;]*;|[{}])");
  OdString before = vars.DIMPOST.section("<>", 0, 0);
  const bool hasOwnSign = vars.DIMPOST.contains("<>") && !before.remove(formatCodes).isEmpty();
  OdString text = odDbWithStyleWords(words, vars);
  if (text.contains("[]")) text.replace("[]", secondLength(length, vars));
  return text.replace("<>", (hasOwnSign ? "" : sign) + odDbFormatLength(length, vars));
}

OdString odDbAngleText(const OdString& words, double angle, const OdDbDimVars& vars) {
  return odDbWithStyleWords(words, vars, true).replace("<>", odDbFormatAngle(angle, vars));
}
