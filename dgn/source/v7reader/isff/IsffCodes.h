// Encodings that only V7 design files use.
#pragma once

#include "kit/geometry/OdGeValues.h"

// The unit of fractions that fill a 32-bit number: 1.0 is stored as 2147483647.
constexpr double kIsffWhole = 2147483647.0;
// Angles count 1/360000 of a degree.
constexpr double kIsffAnglesPerRadian = 360000.0 * 180.0 / kPi;

// VAX D-float, eight bytes. Magnitudes up to 1e-7 are stored as zero; from 2^127 on: eInvalidInput.
double decodeVaxDouble(const uint8_t* bytes);
void encodeVaxDouble(double value, uint8_t* bytes);

// Radix-50: three characters of "A" to "Z", "0" to "9", "$", "." and "_" in each half, the first
// three in the high one. Decoding always gives six characters, padded with blanks. Encoding turns
// other characters into blanks; a name of more than six leaves the pair as it is and answers false.
OdString decodeRadix50(uint32_t pair);
bool encodeRadix50(const OdString& name, uint32_t& pair);

// These turn the opposite way of the usual convention, and are each other's inverse (z >= 0).
struct IsffQuaternion {
  double w = 1, x = 0, y = 0, z = 0;
};
OdGeMatrix3d quaternionToMatrix(const IsffQuaternion& q);
IsffQuaternion matrixToIsffQuaternion(const OdGeMatrix3d& m);
