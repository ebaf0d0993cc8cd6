// What pen tables hold, and the plot styles that are made of them.
#include <gtest/gtest.h>

#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/db/plotstyles/OdDgPsPlotStyle.h"
#include "tests/support/dgn.h"

namespace {

// Fills one pen table by key, by place or by text, and asks for its entries again in the same
// ways. The tests pin down the order of places, what a lookup yields when the entry is gone or the
// place is past the end, and that a plot style keeps a value while its flag is off.
struct PenTables : testing::Test {
  DgnModule module;
  OdDgPsPlotStylePtr table = odNew<OdDgPsPlotStyle>();
};

TEST_F(PenTables, ListTheirEntriesInTheOrderOfTheKeys) {
  for (const uint32_t key : {9, 2, 5}) {
    OdDgPsPen pen;
    pen.width = key;
    table->setPen(pen, key);
    table->setWeightWidth({double(key), 0}, key);
    table->setTextSubstitution(OdString::number(key), OdString::number(key * 10));
  }
  table->removePen(5);
  table->removeWeightWidth(5);
  table->removeTextSubstitution("5");

  uint32_t key = 0;
  OdDgPsPen pen;
  // Of the keys 9, 2 and 5 only 2 and 9 are left, at places 0 and 1, so place 2 is past the end.
  EXPECT_FALSE(table->getPen(5, pen) || table->getPenAt(2, pen, key));
  ASSERT_TRUE(table->getPenAt(1, pen, key));
  EXPECT_EQ(std::pair(key, pen.width), std::pair(9u, 9.0));
  OdDgPlotLineWidth width;
  ASSERT_TRUE(table->getWeightWidthAt(0, width, key));
  EXPECT_EQ(std::pair(key, width.width), std::pair(2u, 2.0));
  EXPECT_FALSE(table->getWeightWidth(5, false));
  // With true, a weight without an entry still gets a width. It isn't interpolated, as 2 and 9
  // would then give 5.
  EXPECT_DOUBLE_EQ(table->getWeightWidth(5, true)->width, 4.75);
  OdString text, substitute;
  ASSERT_TRUE(table->getTextSubstitutionAt(1, text, substitute));
  EXPECT_EQ(text + '>' + substitute, "9>90");
  EXPECT_EQ(table->substituteText("5"), "5");
}

TEST_F(PenTables, IgnoreSectionsThatArentThere) {
  for (const char* name : {"walls", "doors"}) table->appendSection({name, {}, {}});
  // Place 1 turns "doors" into "windows" and place 2 is ignored. Removing place 0 then moves
  // "windows" to the front.
  for (const uint32_t place : {1, 2}) table->setSectionAt(place, {"windows", {}, {}});
  for (const uint32_t place : {2, 0}) table->removeSectionAt(place);
  EXPECT_EQ(table->getSectionCount(), 1u);
  EXPECT_EQ(table->getSectionAt(0).name, "windows");
  EXPECT_TRUE(table->getSectionAt(1).criteria.inactive);
}

TEST_F(PenTables, AValueOfAPlotStyleRestsWhileItsFlagIsOff) {
  const auto style = odNew<OdDgInternalPlotStyle>();
  style->setLineWidth({0.7, 0});
  // Setting the width is enough to make the style count as not empty.
  EXPECT_FALSE(style->isEmpty());
  style->setLineWidthFlag(false);
  EXPECT_TRUE(style->isEmpty());
  style->setLineWidthFlag(true);
  EXPECT_EQ(style->getLineWidth().width, 0.7);
}

}  // namespace
