// Colours, lengths and angles of designs, as text and as numbers.
#include <gtest/gtest.h>

#include "dgn/source/db/OdDgCmColor.h"
#include "dgn/source/db/OdDgUnitsFormatter.h"
#include "kit/geometry/OdGeValues.h"
#include "kit/runtime/OdError.h"

namespace {

// Runs lengths, angles and colours through one formatter, then takes one design colour through by
// level, by cell, palette index, RGB and names. The second test keeps a single colour object
// throughout, so each expectation depends on the setters above it.
TEST(DgnValues, AreWrittenShort) {
  const OdStaticRxObject<OdDgUnitsFormatter> formatter;
  // Values are radians for the angle column, which has whole degrees within one turn: 100 is about
  // 5729.6 degrees, less 15 turns 329.6, so "330". Just under a full turn rounds to 360 and reads
  // "0".
  const struct {
    double value;
    const char *distance, *angle;
  } cases[] = {{1.5, "1.5", "86"},           {2, "2", "115"},
               {100, "100", "330"},          {-0.00001, "0", "0"},
               {1.00005, "1.0001", "57"},    {kPi / 4, "0.7854", "45"},
               {-kPi / 2, "-1.5708", "270"}, {k2Pi - 1e-6, "6.2832", "0"}};
  for (const auto& c : cases) {
    EXPECT_EQ(formatter.distanceToText(c.value), c.distance) << c.value;
    EXPECT_EQ(formatter.angleToText(c.value), c.angle) << c.value;
  }
  EXPECT_EQ(formatter.colorToText(OdCmColor::rgb(1, 2, 3)), "");
  EXPECT_EQ(formatter.textToColor("red"), OdCmColor());
}

TEST(DgnValues, ColoursFollowTheirMethod) {
  OdDgCmColor c;
  EXPECT_TRUE(c.isByLevel());
  EXPECT_EQ(c.getColorIndex(), 256);
  EXPECT_EQ(c.getDisplayName(), "BYLEVEL");
  c.setColorIndex(0xFFFE);
  EXPECT_TRUE(c.isByCell());
  EXPECT_EQ(c.getColorIndex(), 0);
  EXPECT_EQ(c.getDisplayName(), "BYCELL");
  EXPECT_THROW(c.setColorIndex(0x8000), OdError);
  c.setColorIndex(5 + 256);  // beyond the palette its low byte counts
  EXPECT_TRUE(c.isByDgnIndex());
  EXPECT_EQ(c.getDisplayName(), "261");
  EXPECT_EQ(c.getBlue(), 255);
  EXPECT_THROW(c.setRed(1), OdError);

  // Among colours of drawings an index is one of theirs.
  c.setColorIndex(5);
  EXPECT_EQ(OdDgCmColor(c).method(), OdCmColor::kByDgnIndex);
  // The static type of the argument picks the constructor, so the cast alone turns the design
  // index into a drawing index.
  EXPECT_EQ(OdDgCmColor(static_cast<const OdCmColor&>(c)).method(), OdCmColor::kByIndex);
  // The low part is 0x12C, which is 300 and more than a byte holds.
  EXPECT_THROW(c.setRgbmValue(0xC700012C), OdError);
  // The low part is 0x100, the 256 that a colour by level gives as its index.
  c.setRgbmValue(0xC3000100);
  EXPECT_TRUE(c.isByLevel());
  c.setRgbmValue(0xC5000000);
  EXPECT_TRUE(c.isForeground());
  EXPECT_EQ(c.getDisplayName(), "INVALID");

  c.setRgb(10, 20, 30);
  // One channel can be set here because the colour already holds RGB; with an index, setRed threw
  // above.
  c.setGreen(200);
  EXPECT_EQ(c.getDisplayName(), "10,200,30");
  EXPECT_TRUE(c.setNames("Oak", "Woods"));
  EXPECT_EQ(c.getColorName(), "Oak");
  EXPECT_EQ(c.getBookName(), "Woods");
  EXPECT_EQ(c.getDisplayName(), "Oak");
  c.setNames("Oak", "Woods $5");
  EXPECT_EQ(OdDgCmColor(static_cast<const OdCmColor&>(c)).getBookName(), "Woods $5");
  c.setNames("Green $5", "");
  EXPECT_EQ(c.getColorName(), "Green $5");
  EXPECT_EQ(c.getBookName(), "");
  // A book needs a colour name beside it, and the refused call must leave the book empty.
  EXPECT_FALSE(c.setNames("", "Woods"));
  EXPECT_EQ(c.getBookName(), "");
}

}  // namespace
