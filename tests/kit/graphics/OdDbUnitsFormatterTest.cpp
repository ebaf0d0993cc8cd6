/*
 * Checks how text is read as a distance or an angle, in decimals, fractions, feet and inches,
 * degrees, grads, radians and compass bearings. One formatter without special settings serves both
 * tests, and each ends with texts that must throw.
 */
#include "kit/graphics/OdDbUnitsFormatter.h"

#include <gtest/gtest.h>

#include "kit/geometry/OdGeValues.h"

namespace {

const OdStaticRxObject<OdDbBaseUnitsFormatter> formatter;

TEST(UnitsFormatter, ReadsDistancesInEveryFormat) {
  const struct {
    const char* text;
    // In inches, so 5' is 60. A leading minus covers the whole text: -5'-6-1/2" is -(60 + 6.5). A
    // space or dash parts whole from fraction; without it, 11/2 is 5.5.
    double value;
  } cases[] = {{"1.5", 1.5},
               {"-2", -2},
               {".25", 0.25},
               {"5.", 5},
               {"1.55E+01", 15.5},
               {"+1e-2", 0.01},
               {" 7 ", 7},
               {"3/4", 0.75},
               {"1 1/2", 1.5},
               {"1-1/2", 1.5},
               {"11/2", 5.5},
               {"6\"", 6},
               {"5'", 60},
               {"5'-6\"", 66},
               {"5'6.5\"", 66.5},
               {"5'-6 1/2\"", 66.5},
               {"-5'-6-1/2\"", -66.5},
               {"1.5'", 18},
               {"5' 1/4", 60.25}};
  for (const auto& c : cases) EXPECT_DOUBLE_EQ(formatter.textToDistance(c.text), c.value) << c.text;
  for (const char* text : {"", "-", "\"", "'", "x", "1,5", "1.2.3", "1/0", "5'6'", "1e999", "nan"})
    EXPECT_THROW(formatter.textToDistance(text), OdError) << text;
}

TEST(UnitsFormatter, ReadsAnglesInEveryFormat) {
  const struct {
    const char* text;
    // Brought into 0 up to 360. Bearings start at north or south and turn towards the second
    // letter: S 30d15' E is 270 + 30.25 = 300.25, and s10w is 270 - 10 = 260. In -0d30' the sign
    // counts despite the 0.
    double degrees;
  } cases[] = {{"45", 45},
               {"370", 10},
               {"-90", 270},
               {"12.5", 12.5},
               {"45d", 45},
               {"45d30'", 45.5},
               {"45d30'36\"", 45.51},
               {u8"45° 30' 36\"", 45.51},
               {"-0d30'", 359.5},
               {"30'", 0.5},
               {"50g", 45},
               {"3.14159265358979r", 180},
               {"N", 90},
               {"w", 180},
               {"N 45d E", 45},
               {"N45W", 135},
               {"S 30d15' E", 300.25},
               {"s10w", 260}};
  // The result is in radians, the table in degrees.
  for (const auto& c : cases)
    EXPECT_NEAR(formatter.textToAngle(c.text) * 180 / kPi, c.degrees, 1e-9) << c.text;
  for (const char* text : {"", "d", "N45", "45x", "E45N", "1d2d", "inf"})
    EXPECT_THROW(formatter.textToAngle(text), OdError) << text;
}

}  // namespace
