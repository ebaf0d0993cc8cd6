// What the contexts of a design make of colours, weights and line styles.
#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "tests/support/newDesign.h"

namespace {

// Asks the plot and export contexts how an element with index 3 for colour, weight and style would
// come out while fixed values, display style overrides and pens take turns. The fixture keeps one
// plot context for a whole test, so settings pile up from line to line and the order of the calls
// matters. resolved() puts the three answers into one list.
struct Contexts : NewDesign {
  OdGiContextForDgDatabaseToPlotStyleSupport plot{database};

  // Of an element that has 3 for each; weights in 1/100 mm.
  std::vector<uint32_t> resolved() const {
    OdCmColor color;
    uint32_t weight = 0, style = 0;
    EXPECT_TRUE(plot.resolveColor(3, color, nullptr));
    EXPECT_TRUE(plot.resolveLineWeight(3, weight, nullptr));
    EXPECT_TRUE(plot.resolveLineStyle(3, style, nullptr));
    return {color.value() & 255, weight, style};
  }
};
using Values = std::vector<uint32_t>;

TEST_F(Contexts, FixedValuesHoldWhileTheyAreOnAndYieldToADisplayStyle) {
  plot.setFixedColor({OdDgPlotColor::kByIndex, 4, 0});
  plot.setFixedWeight({0, 5, 0});
  plot.setFixedLineStyle({"6", 2.5, 0});
  // Weight index 5 stands for 84 hundredths of a millimetre, and the style named "6" is read as
  // number 6.
  EXPECT_EQ(resolved(), (Values{4, 84, 6}));
  EXPECT_EQ(plot.getFixedLineStyle().scale, 1);
  // A name that is not known leaves the earlier style 6 in force, as the next two results show.
  plot.setFixedLineStyle({"Unheard of", 1, 0});
  plot.setFixedColorFlag(false);
  plot.setFixedWeightFlag(false);
  EXPECT_EQ(resolved(), (Values{3, 56, 6}));
  plot.setFixedColorFlag(true);
  EXPECT_EQ(resolved(), (Values{4, 56, 6}));

  plot.displayStyleData().setColorOverride(9);
  plot.displayStyleData().setLineWeightOverride(8);
  plot.displayStyleData().setLineStyleOverride(7);
  // The overrides win although the fixed colour is still switched on.
  EXPECT_EQ(resolved(), (Values{9, 126, 7}));
}

TEST_F(Contexts, AColourAndAMaterialExcludeEachOther) {
  OdDgElementId material;
  plot.displayStyleData().setColorOverride(9);
  plot.displayStyleData().setMaterialOverride(database->getActiveModelId());
  EXPECT_TRUE(plot.getMaterialOverride(material));
  EXPECT_EQ(resolved()[0], 3u);
  plot.displayStyleData().setColorOverride(9);
  EXPECT_FALSE(plot.getMaterialOverride(material));
  EXPECT_THROW(plot.applyDisplayStyle(database->getActiveModelId()), OdError);
}

TEST_F(Contexts, OtherProgramsGetNoWeightOfADisplayStyle) {
  OdGiContextForDgDatabaseToExport exporting(database);
  exporting.displayStyleData().setLineWeightOverride(8);
  uint32_t weight = 0;
  ASSERT_TRUE(exporting.resolveLineWeight(3, weight, nullptr));
  EXPECT_EQ(weight, 56u);
  // The contexts do not keep the design alive, so nothing can be resolved once the fixture lets go
  // of it.
  database = nullptr;
  EXPECT_FALSE(exporting.resolveLineWeight(3, weight, nullptr));
}

TEST_F(Contexts, PensDecideAboutTheColoursThatTheyAreFor) {
  OdDgPsPen pen;
  pen.isUsable = true;
  pen.color = OdCmColor::rgb(255, 255, 255);
  pen.screening = 62.9;
  pen.width = 0.02;
  pen.widthKind = 1;  // inches
  plot.setPlotStyleTable(odNew<OdDgPsPlotStyle>());
  plot.getPlotStyleTable()->setPen(pen, 4);
  EXPECT_EQ(plot.plotStyleType(), 0);
  plot.setPlotGeneration(true);
  EXPECT_EQ(plot.plotStyleType(), 3);

  OdPsPlotStyleData data;
  plot.getPlotStyleData(4u, data);
  EXPECT_EQ(data.color.rgbValue(), 0xFEFEFEu);  // white would mean none
  EXPECT_EQ(data.screening, 62);
  // 0.02 inches times 25.4 are 0.508 millimetres.
  EXPECT_NEAR(data.lineWeight, 0.508, 1e-12);
  // A null id answers as the colour asked for last did: with the pen after 4, without one after 5.
  plot.getPlotStyleData(OdGiId(), data);
  EXPECT_TRUE(data.colorPolicy & data.kOwnColor);
  plot.getPlotStyleData(5u, data);
  plot.getPlotStyleData(OdGiId(), data);
  EXPECT_FALSE(data.colorPolicy & data.kOwnColor);
  EXPECT_EQ(data.screening, 100);
}

TEST_F(Contexts, SettingsOutOfTheirRangesAreIgnored) {
  // The rows run in order on one context: the third expects the 4 that the second has set.
  const struct {
    int kind, value, answer, kept;
  } cases[] = {{0, 7, 0, 1}, {1, 4, 4, 4}, {1, 5, 5, 4}, {2, 4, 4, 3}, {2, 5, 5, 5}, {7, 1, 5, 0}};
  for (const auto& c : cases) {
    EXPECT_EQ(plot.setContextSetting(c.kind, c.value), c.answer);
    EXPECT_EQ(plot.getContextSetting(c.kind), c.kept);
  }
}

}  // namespace
