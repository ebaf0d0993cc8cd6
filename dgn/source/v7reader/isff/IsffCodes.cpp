/*
 * Converts numbers, names and rotations between their V7 form and the usual one. The functions
 * come in pairs, and the two of a pair must agree on byte order, character table and direction of
 * rotation, so a change to one needs the same in the other.
 */
#include "dgn/source/v7reader/isff/IsffCodes.h"

#include <cstring>

double decodeVaxDouble(const uint8_t* b) {
  // The exponent has seven bits in the second byte and its lowest one on top of the first. For 1.0
  // the bytes begin with 0x80 0x40: the exponent is 129, the mantissa 2^55, and the result 2^55 *
  // 2^(129 - 128 - 56) = 1.
  const int exponent = (b[1] & 0x7F) << 1 | b[0] >> 7;
  const bool negative = b[1] & 0x80;
  if (!exponent && !negative) return 0;
  // The leading mantissa bit is always 1 and isn't stored; the exponent's lowest bit has its
  // place, so it is set here.
  uint64_t mantissa = b[0] | 0x80;
  for (int i : {3, 2, 5, 4, 7, 6}) mantissa = mantissa << 8 | b[i];
  const double value = std::ldexp(double(mantissa), exponent - 128 - 56);
  return negative ? -value : value;
}

void encodeVaxDouble(double value, uint8_t* b) {
  std::fill(b, b + 8, uint8_t(0));
  if (std::fabs(value) <= 1e-7) return;
  int exponent = 0;
  // The fraction is at least 0.5 and below 1, which puts the leading bit of the mantissa at bit
  // 55. NaN passes the comparison above and is refused here, like infinity.
  const double fraction = std::frexp(std::fabs(value), &exponent);
  if (!std::isfinite(value) || exponent > 127) throw OdError(eInvalidInput);
  exponent += 128;
  uint64_t mantissa = uint64_t(std::ldexp(fraction, 56));
  for (int i : {6, 7, 4, 5, 2, 3}) {
    b[i] = uint8_t(mantissa);
    mantissa >>= 8;
  }
  // The mask removes the leading bit that decodeVaxDouble puts back.
  b[0] = uint8_t((mantissa & 0x7F) | (exponent & 1) << 7);
  b[1] = uint8_t((value < 0 ? 0x80 : 0) | exponent >> 1);
}

static const char kRadix50[] = " ABCDEFGHIJKLMNOPQRSTUVWXYZ$._0123456789";

// Each half is a number of three digits to the base 40: "ABC" is 1 * 1600 + 2 * 40 + 3 = 1683.
// From 64000 on the first digit exceeds the table and is read as a blank.
OdString decodeRadix50(uint32_t pair) {
  OdString name;
  for (uint32_t half : {pair >> 16, pair & 0xFFFF})
    for (uint32_t code : {half / 1600, half % 1600 / 40, half % 40})
      name += QLatin1Char(kRadix50[code < 40 ? code : 0]);
  return name;
}

bool encodeRadix50(const OdString& name, uint32_t& pair) {
  if (name.size() > 6) return false;
  uint32_t halves[2] = {0, 0};
  for (int i = 0; i < 6; ++i) {
    const char c = i < name.size() ? name[i].toUpper().toLatin1() : ' ';
    // A character outside Latin-1 becomes 0, for which strchr would find the end of the table and
    // give the code 40.
    const char* code = c ? std::strchr(kRadix50, c) : nullptr;
    halves[i / 3] = halves[i / 3] * 40 + (code ? uint32_t(code - kRadix50) : 0);
  }
  pair = halves[0] << 16 | halves[1];
  return true;
}

OdGeMatrix3d quaternionToMatrix(const IsffQuaternion& q) {
  const auto [w, x, y, z] = q;
  OdGeMatrix3d m;
  const double entries[3][3] = {
      {w * w + x * x - y * y - z * z, 2 * (x * y + w * z), 2 * (x * z - w * y)},
      {2 * (x * y - w * z), w * w - x * x + y * y - z * z, 2 * (y * z + w * x)},
      {2 * (x * z + w * y), 2 * (y * z - w * x), w * w - x * x - y * y + z * z}};
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column) {
      double v = entries[row][column];
      // Removes rounding noise, so that rotations by right angles give exact entries.
      for (double exact : {0.0, 1.0, -1.0})
        if (std::fabs(v - exact) <= 1e-9) v = exact;
      m(row, column) = v;
    }
  return m;
}

IsffQuaternion matrixToIsffQuaternion(const OdGeMatrix3d& m) {
  const double xx = m(0, 0), yy = m(1, 1), zz = m(2, 2);
  // Four times the square of each part: the largest one is the safe divisor.
  const double x4 = xx - yy - zz + 1, y4 = yy - xx - zz + 1, z4 = zz - xx - yy + 1,
               w4 = xx + yy + zz + 1;
  // The four add up to 4 for any matrix, so the largest is at least 1 and the divisor 4 * part at
  // least 2.
  const double largest = std::max({x4, y4, z4, w4});
  if (largest <= 1e-7) return {};
  const double part = std::sqrt(largest / 4), f = 1 / (4 * part);
  IsffQuaternion q;
  if (x4 == largest)
    q = {(m(1, 2) - m(2, 1)) * f, part, (m(1, 0) + m(0, 1)) * f, (m(2, 0) + m(0, 2)) * f};
  else if (y4 == largest)
    q = {(m(2, 0) - m(0, 2)) * f, (m(1, 0) + m(0, 1)) * f, part, (m(2, 1) + m(1, 2)) * f};
  else if (z4 == largest)
    q = {(m(0, 1) - m(1, 0)) * f, (m(2, 0) + m(0, 2)) * f, (m(2, 1) + m(1, 2)) * f, part};
  else
    q = {part, (m(1, 2) - m(2, 1)) * f, (m(2, 0) - m(0, 2)) * f, (m(0, 1) - m(1, 0)) * f};
  // A quaternion and its negative are the same rotation; the one with z >= 0 is chosen.
  return q.z < 0 ? IsffQuaternion{-q.w, -q.x, -q.y, -q.z} : q;
}
