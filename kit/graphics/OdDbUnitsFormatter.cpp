/*
 * Writes distances and angles as text and reads typed ones back with regular expressions. Reading
 * tidies the spaces, matches the whole text, adds up the captured parts and then applies the sign;
 * what fits no pattern raises eInvalidInput. Angles are worked out in degrees and wrapped into one
 * turn in both directions.
 */
#include "kit/graphics/OdDbUnitsFormatter.h"

#include <QRegularExpression>
#include <cmath>

#include "kit/geometry/OdGeValues.h"

ODRX_DEFINE(OdDbBaseUnitsFormatter)

namespace {

// Has no sign and one capturing group, so each %1 in a pattern moves the part numbers below by
// one.
constexpr char kNumber[] = "((?:\\d+\\.?\\d*|\\.\\d+)(?:[eE][+-]?\\d+)?)";

// The parts in brackets; raises eInvalidInput when the whole text isn't like that.
QRegularExpressionMatch match(const QRegularExpression& pattern, const OdString& text) {
  const auto found = pattern.match(text);
  if (!found.hasMatch()) throw OdError(eInvalidInput);
  return found;
}

double withinATurn(double angle) {
  if (!std::isfinite(angle)) return 0;
  // fmod keeps the sign, so a quarter turn backwards needs the full turn added to become three
  // quarters.
  const double rest = std::fmod(angle, k2Pi);
  return rest < 0 ? rest + k2Pi : rest;
}

// Expects capitals without spaces. 50G gives 45, and 45D30'15" gives 45 + 30 / 60 + 15 / 3600. The
// lookahead refuses a text where all three parts are missing.
double degrees(const OdString& text) {
  static const QRegularExpression plain(OdString("^([+-]?)%1([GR]?)$").arg(kNumber)),
      sexagesimal(OdString("^([+-]?)(?=[\\d.])(?:%1[D°])?(?:%1')?(?:%1\")?$").arg(kNumber));
  const auto simple = plain.match(text);
  const auto parts = simple.hasMatch() ? simple : match(sexagesimal, text);
  auto part = [&](int i) { return parts.captured(i).toDouble(); };
  double value = part(2) + (simple.hasMatch() ? 0 : part(3) / 60 + part(4) / 3600);
  if (parts.captured(3) == "G") value *= 0.9;
  if (parts.captured(3) == "R") value *= 180 / kPi;
  return parts.captured(1) == "-" ? -value : value;
}

}  // namespace

OdString OdDbBaseUnitsFormatter::colorToText(const OdCmColor&) const {
  throw OdError(eNotImplementedYet);
}
OdCmColor OdDbBaseUnitsFormatter::textToColor(const OdString&) const {
  throw OdError(eNotImplementedYet);
}

OdString OdDbBaseUnitsFormatter::distanceToText(double distance) const {
  return OdString::number(distance, 'f', 4);
}

double OdDbBaseUnitsFormatter::textToDistance(const OdString& text) const {
  // The lookahead behind the inches keeps 13/4 from being read as 1 and 3/4. 5'-6 1/2" gives 12 *
  // 5 + 6 + 0.5 = 66.5.
  static const QRegularExpression pattern(
      OdString("^([+-]?)(?=[\\d.])(?:%1'[- ]?)?(?:%1(?![\\d/]))?(?:[- ]?(\\d+)/(\\d+))?\"?$")
          .arg(kNumber));
  const auto parts = match(pattern, text.simplified());
  auto part = [&](int i) { return parts.captured(i).toDouble(); };
  double value = 12 * part(2) + part(3);
  if (!parts.captured(5).isEmpty()) value += part(4) / part(5);
  // Catches a fraction with denominator 0.
  if (!std::isfinite(value)) throw OdError(eInvalidInput);
  return parts.captured(1) == "-" ? -value : value;
}

OdString OdDbBaseUnitsFormatter::angleToText(double angle) const {
  // 359.7 degrees round to 360, which the remainder turns into 0.
  return OdString::number(std::llround(withinATurn(angle) * 180 / kPi) % 360);
}

double OdDbBaseUnitsFormatter::textToAngle(const OdString& text) const {
  const OdString s = text.toUpper().remove(QRegularExpression("\\s"));
  // Bearings are told from north or south; east is where angles begin.
  static const QRegularExpression bearing("^([NS])(.*)([EW])$");
  const auto parts = bearing.match(s);
  // The place in ENWS counts quarter turns from east. The length test keeps out NW, which would be
  // found at 1 and pass for north.
  const int direction = s.size() == 1 ? OdString("ENWS").indexOf(s) : -1;
  double value = 0;
  if (direction >= 0) {
    value = 90 * direction;
  } else if (parts.hasMatch()) {
    const bool south = parts.captured(1) == "S", east = parts.captured(3) == "E";
    const double turn = degrees(parts.captured(2));
    // N45E gives 90 - 45 = 45, S30W gives 270 - 30 = 240.
    value = (south ? 270 : 90) + (south == east ? turn : -turn);
  } else {
    value = degrees(s);
  }
  return withinATurn(value * kPi / 180);
}
