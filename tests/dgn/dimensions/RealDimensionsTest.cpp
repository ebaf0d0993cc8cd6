// Dimensions by other programs, against what those have stored with them.
#include <gtest/gtest.h>

#include "dgn/source/dimensions/OdDgDimensionLayout.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"
#include "tests/support/samples.h"

namespace {

// Reads dimensions from sample files and compares them with what is stored beside them. read()
// collects them from the models and nested cells of a file, and the fixture keeps the database
// that they belong to until the next read. One test draws them anew and compares their extents
// with the stored range. The other applies their style again and compares the settings.
struct RealDimensions : testing::Test {
  DgnModule module;
  OdDgDatabasePtr database;

  std::vector<OdDgDimensionPtr> read(const QString& path) {
    database = OdDgDatabase::createObject();
    database->readFile(path);
    std::vector<OdDgDimensionPtr> all;
    // Named as a std::function because it passes itself on for the contents of cells, which a
    // lambda held by auto couldn't do.
    const std::function<void(OdDgElement&)> add = [&](OdDgElement& e) {
      if (const auto d = OdDgDimension::cast(&e)) all.push_back(d);
      if (e.getElementType() == OdDgType::kCell) e.components()->forEach(kOdDgForRead, add);
    };
    for (auto it = database->getModelTable()->createIterator(); !it->done(); it->step())
      it->item().open<OdDgModel>()->forEachElement(kOdDgForRead, add);
    return all;
  }
};

// Without a stored picture.
struct Anew : OdGiDrawable {
  explicit Anew(const OdDgDimension& dimension) : dimension_(dimension) {}
  bool worldDraw(OdGiWorldDraw& draw) const override {
    OdDgDimDrawListener nobody;
    // Calls drawTo directly with a listener that nothing is asked of afterwards. The dimension is
    // held by reference, so it must outlive this object.
    dimension_.drawTo(draw, nobody);
    return true;
  }
  const OdDgDimension& dimension_;
};

// Stored ranges leave half a letter's height around texts, and their fonts aren't quite ours.
bool fillsItsRange(const OdDgDimension& d) {
  OdGeExtents3d stored, ours;
  OdGiContextForDgDatabase context(d.database());
  // A dimension without a stored range, or one that can't be measured, counts as not agreeing.
  if (d.getElementRange(stored) || odgiDrawnExtents(Anew(d), ours, &context)) return false;
  // The stored range is in UORs and the drawn one in working units, so the stored one is scaled
  // before they are compared.
  stored.transformBy(
      OdGeMatrix3d::scaling(OdGeScale3d(odDgModelOf(d)->convertUORsToWorkingUnits(1))));
  const OdGeVector3d low = ours.min - stored.min, high = ours.max - stored.max;
  // The four sides are compared apart from Z, and the worst one decides. For letters 1 high it may
  // be off by less than 0.7.
  return std::max({std::fabs(low.x), std::fabs(low.y), std::fabs(high.x), std::fabs(high.y)}) <
         0.7 * d.getTextInfo().textHeight;
}

TEST_F(RealDimensions, FillTheirStoredRange) {
  const std::pair<const char*, int> files[] = {
      {"dgn/dimensions-74.dgn", 70},        {"dgn/dimensions-and-tags.dgn", 115},
      {"dgn/dimension-fractions.dgn", 107}, {"dgn/stored-image.dgn", 35},
      {"dgn/dimension-own-text.dgn", 1},    {"dgn/plot-plan.dgn", 3},
      {"dgn/radius-note.dgn", 1},           {"dgn/plant/BSI700-S0501-Steel Details.dgn", 21}};
  // The numbers are lower limits, so a file may agree in more dimensions than that.
  for (const auto& [name, agreeing] : files) {
    REQUIRE_SAMPLE(path, name);
    const auto all = read(path);
    EXPECT_GE(
        std::count_if(all.begin(), all.end(), [](const auto& d) { return fillsItsRange(*d); }),
        agreeing)
        << name;
  }
}

TEST_F(RealDimensions, AreAsTheirStyleMakesThem) {
  // In the last one the style's sizes were changed later.
  for (const char* name : {"dgn/detail/sheet.dgn", "dgn/dimensions-74.dgn",
                           "dgn/station/ArchitecturalSheets.dgn", "dgn/dimensions-and-tags.dgn"}) {
    SCOPED_TRACE(name);
    REQUIRE_SAMPLE(path, name);
    const bool hasItsSizes = !path.endsWith("and-tags.dgn");
    int count = 0;
    for (const OdDgDimensionPtr& styled : read(path)) {
      // Dimensions whose style can't be opened have nothing to be compared with and aren't
      // counted.
      if (!database->getElementId(styled->getDimStyleHandle()).openElement()) continue;
      const OdDgDimensionPtr real = styled->clone();
      const OdDgDimTextFormat format = real->getTextFormat();
      OdDgDimTextFormat blank;  // but for what no style tells
      blank.flags.set(blank.kAngleFormat30, format.flags[format.kAngleFormat30]);
      styled->reopenForWrite();
      // The format is emptied first, so that an equal one afterwards must have come from the
      // style.
      styled->setTextFormat(blank);
      ASSERT_TRUE(styled->applyDimStyle(styled->getDimStyleEntryId()));
      EXPECT_EQ(styled->getTextFormat().flags.word, format.flags.word);
      const uint32_t accuracy = format.primaryAccuracy;
      const bool hasFractions = accuracy && accuracy <= 32 && !real->isAngular();
      EXPECT_TRUE(!hasFractions ||
                  styled->getFlag(kDimFractionInText) == real->getFlag(kDimFractionInText));
      for (int type : {OdDgDimOptionTolerance::kType, OdDgDimOptionDiameterSymbol::kType,
                       OdDgDimOptionPrimaryUnits::kType})
        EXPECT_EQ(bool(styled->getOption(type)), bool(real->getOption(type))) << type;
      OdDgDimGeometry ours = styled->getGeometry(), theirs = real->getGeometry();
      for (size_t i = 0; i < ours.distances().size() && hasItsSizes; ++i)
        EXPECT_NEAR(*ours.distances()[i], *theirs.distances()[i], 1e-6 * *theirs.distances()[i])
            << i;
      ++count;
    }
    // Without this the test would pass for a file in which no dimension has a style.
    EXPECT_GT(count, 0);
  }
}

}  // namespace
