// What a level tells those who draw its elements.
#include "dgn/source/materials/OdDgMaterialTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "tests/support/newDesign.h"

namespace {

// Sets transparency, colours, materials and visibility on a level and reads them back, partly
// after a trip through a file. The level exists before the constructor's body runs, which names it
// and then adds it to the table; levelOf() relies on that name to find it in a loaded design.
struct Levels : NewDesign {
  OdDgLevelTableRecordPtr level = OdDgLevelTableRecord::createObject();
  Levels() {
    level->setName("Walls");
    database->getLevelTable(kOdDgForWrite)->add(level);
  }
  OdDgLevelTableRecordPtr levelOf(const OdDgDatabasePtr& design) const {
    return design->getLevelTable()->getAt("Walls").open<OdDgLevelTableRecord>();
  }
};

TEST_F(Levels, EveryStepOfTransparencyComesBack) {
  constexpr uint32_t kByAlpha = 0x02000000;
  level->setTransparencyFraction(0.25);
  // A quarter transparent leaves 0.75 * 255 = 191.25, cut to 191 or 0xBF.
  EXPECT_EQ(level->getTransparency(), kByAlpha | 0xBF);
  // The counter is wider than a byte, which could not get past 255 to end the loop.
  for (uint32_t alpha = 0; alpha <= 255; ++alpha) {
    level->setTransparency(kByAlpha | alpha);
    EXPECT_EQ(level->getTransparency(), kByAlpha | alpha);
    EXPECT_EQ(level->getHasTransparencyFlag(), alpha < 255);
  }
  // What is not given by alpha comes back as full opacity.
  level->setTransparency(0x01000010);  // by block
  EXPECT_EQ(level->getTransparency(), kByAlpha | 255);
}

TEST_F(Levels, ColoursBeyondThePaletteGoThroughAFile) {
  const OdCmColor odd = OdCmColor::rgb(12, 34, 56);
  // Pure red is in the palette, at index 3, and so needs no extended colour, unlike the odd one.
  level->setElementColor(OdCmColor::rgb(255, 0, 0));
  EXPECT_FALSE(level->getOverrideColorIsExtended());
  level->setOverrideColor(odd);
  const OdDgDatabasePtr again = throughFile();
  const auto loaded = levelOf(again);
  EXPECT_EQ(loaded->getElementColorIndex(), 3u);
  EXPECT_TRUE(loaded->getOverrideColorIsExtended());
  EXPECT_EQ(loaded->getOverrideColor(), odd);
  EXPECT_EQ(loaded->getOverrideExtendedColor(), odd);
  // The same colour is refused by a level that has not been added to a design.
  EXPECT_THROW(OdDgLevelTableRecord::createObject()->setElementColor(odd), OdError);
}

TEST_F(Levels, TheirTwoMaterialsLeaveEachOtherAlone) {
  const auto oak = OdDgMaterialTableRecord::createObject();
  oak->setName("Oak");
  database->getTable<OdDgMaterialTable>(kOdDgForWrite)->add(oak);
  level->setFirstMaterialId(oak->elementId());
  level->setSecondMaterialId(oak->elementId());
  // Both referred to Oak, so clearing the first shows whether the second has a place of its own.
  level->setFirstMaterialId({});
  // A level is no material; the attempt must leave Oak in place.
  EXPECT_THROW(level->setSecondMaterialId(level->elementId()), OdError);

  const OdDgDatabasePtr again = throughFile();
  const auto loaded = levelOf(again);
  EXPECT_TRUE(loaded->getFirstMaterialId().isNull());
  EXPECT_EQ(loaded->getFirstMaterialName(), "");
  EXPECT_EQ(loaded->getSecondMaterialId().getHandle(), oak->elementId().getHandle());
  EXPECT_EQ(loaded->getSecondMaterialName(), "Oak");
}

TEST_F(Levels, TellWhetherTheyAreShownAndPlotted) {
  using Level = OdDgLevelTableRecord;
  const struct {
    bool displayed, frozen, plot;
    uint32_t flags;
  } cases[] = {{true, false, false, 0},
               {true, false, true, Level::kIsPlotted},
               {false, false, false, Level::kIsOff},
               {true, true, false, Level::kIsFrozen}};
  // One level serves all cases in turn, so the three flags are set anew for each.
  for (const auto& c : cases) {
    level->setIsDisplayedFlag(c.displayed);
    level->setIsFrozenFlag(c.frozen);
    level->setIsPlotFlag(c.plot);
    level->setElementColorIndex(3);
    OdGiSubEntityTraits traits;
    EXPECT_EQ(level->setAttributes(traits) & (Level::kIsPlotted | Level::kIsOff | Level::kIsFrozen),
              c.flags);
    EXPECT_EQ(traits.get().color, OdCmColor::rgb(255, 0, 0));
  }
}

}  // namespace
