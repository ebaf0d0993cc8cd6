// Where the lines of a multiline run, where they have gaps, and how they end.
#include <gtest/gtest.h>

#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/curves/OdDgMultiline.h"
#include "dgn/source/tables/OdDgMultilineStyleTable.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"
#include "tests/support/samples.h"

namespace {

// Every test starts with a fresh multiline, fills it through set() and cap(), and compares what
// drawn() collects from it. The module is declared before the line because members are built in
// that order and destroyed in reverse, so the line never outlives it.
struct Multiline : testing::Test {
  DgnModule module;
  OdSmartPtr<OdDgMultiline> line = OdDgMultiline::createObject();

  // Replaces points and profiles but nothing else: the closed flag, caps, justification and Z
  // vector stay as an earlier step left them. The points carry neither breaks nor other extras.
  void set(const std::vector<double>& offsets, const Points& points) {
    line->removeAllPoints();
    line->removeAllProfiles();
    for (double offset : offsets) {
      OdDgMultilineProfile p;
      p.offset = offset;
      line->addProfile(p);
    }
    for (const OdGePoint3d& p : points) line->addPoint({p, {}, {}});
  }
  void cap(OdDgMultiline::Cap which, uint32_t flags) {
    OdDgMultilineSymbology s;
    s.set(flags);
    if (which == line->kStartCap) line->setStartCap(s);
    if (which == line->kEndCap) line->setEndCap(s);
    if (which == line->kJointCap) line->setJointCap(s);
  }
  // The order counts too: lines come in the order of their profiles. The sizes are asserted first,
  // since the loop indexes the drawn lines by the expected ones.
  void expect(const std::vector<Points>& lines) {
    const std::vector<Drawn> got = drawn(*line);
    ASSERT_EQ(got.size(), lines.size());
    for (size_t i = 0; i < lines.size(); ++i) EXPECT_TRUE(isNear(got[i].points, lines[i])) << i;
  }
};

TEST_F(Multiline, LinesKeepTheirDistanceAroundCorners) {
  set({-1, 1}, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}});
  // A positive offset lies to the left of the way along the points. The path turns left at (10,
  // 0), so the line at -1 runs outside and reaches x = 11, while the line at 1 runs inside and
  // stops at x = 9.
  expect({{{0, -1, 0}, {11, -1, 0}, {11, 10, 0}}, {{0, 1, 0}, {9, 1, 0}, {9, 10, 0}}});
  EXPECT_EQ(line->getPatternBoundary(0, 0, 0).size(), 7);

  // In a mirror each line stays where it was seen.
  line->transformBy(OdGeMatrix3d::mirroring({}, {0, 1, 0}));
  expect({{{0, 1, 0}, {11, 1, 0}, {11, -10, 0}}, {{0, -1, 0}, {9, -1, 0}, {9, -10, 0}}});

  set({0, 4}, {{0, 0, 0}, {10, 0, 0}});
  line->setZVector({0, 0, 1});
  line->setApplyJustificationFlag(true);
  line->setJustification(1);
  // With justification 1 the points run midway between the outer offsets: the middle of 0 and 4 is
  // 2, so the lines lie at -2 and 2.
  expect({{{0, -2, 0}, {10, -2, 0}}, {{0, 2, 0}, {10, 2, 0}}});
  // Without a Z vector there is no direction to measure offsets in, so nothing is drawn.
  line->setZVector({});
  EXPECT_TRUE(drawn(*line).empty());
}

TEST_F(Multiline, ClosedOnesAreWholeWithAndWithoutTheFirstPointAtTheEnd) {
  const Points square = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}};
  const Points inner = {{1, 1, 0}, {9, 1, 0}, {9, 9, 0}, {1, 9, 0}, {1, 1, 0}};
  line->setClosedFlag(true);
  set({1}, square);
  expect({inner});
  Points again = square;
  // The repeated point must not count as a fifth corner, or the closing edge would have no length
  // and no direction for its offset.
  again.push_back(square[0]);
  set({1}, again);
  expect({inner});
}

TEST_F(Multiline, BreaksOpenTheirLinesAlone) {
  set({0, 1, 2}, {{0, 0, 0}, {10, 0, 0}});
  OdDgMultilinePoint first = line->points()[0];
  // A break names its profiles by bits, then gives flags, a start and a length. The first two
  // overlap, 2 to 5 and 4 to 6, and must merge into one gap from 2 to 6. Flag 0x4000 overrides the
  // length 1, and 0x8000 the start: 1 + 2 still ends at 3. Bit 20 matches none of the three
  // profiles, so its length of 10 removes nothing.
  first.breaks = {{1, 0, 2, 3, 0},       // the first line from 2 to 5
                  {1, 0, 4, 2, 0},       // to 6
                  {2, 0x4000, 7, 1, 0},  // the second from 7 to the end
                  {4, 0x8000, 1, 2, 0},  // the third from the start to 3
                  {1u << 20, 0, 0, 10, 0}};
  line->removeAllPoints();
  line->addPoint(first);
  line->addPoint({{10, 0, 0}, {}, {}});
  expect({{{0, 0, 0}, {2, 0, 0}},
          {{6, 0, 0}, {10, 0, 0}},
          {{0, 1, 0}, {7, 1, 0}},
          {{3, 2, 0}, {10, 2, 0}}});
}

TEST_F(Multiline, CapsAndJoints) {
  using S = OdDgMultilineSymbology;
  set({-1, 1}, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}});
  cap(line->kStartCap, S::kCapOuterArc);
  cap(line->kEndCap, S::kCapLine);
  // Both flags are set at the joint, yet it adds the straight line alone: the five drawn things
  // are two lines, the joint, the start arc and the end line.
  cap(line->kJointCap, S::kCapLine | S::kCapOuterArc);
  // At 45 degrees the end is slanted: each line stops as far from x = 20 as its offset, at 19 for
  // -1 and at 21 for 1.
  line->setEndCapAngle(kPi / 4);
  const std::vector<Drawn> got = drawn(*line);
  ASSERT_EQ(got.size(), 5u);
  EXPECT_TRUE(isNear(got[0].points, {{0, -1, 0}, {10, -1, 0}, {19, -1, 0}}));
  EXPECT_TRUE(isNear(got[1].points, {{0, 1, 0}, {10, 1, 0}, {21, 1, 0}}));
  EXPECT_TRUE(isNear(got[2].points, {{10, -1, 0}, {10, 1, 0}}));
  EXPECT_EQ(got[3].kind, Drawn::kCurve);
  // The arc spans the two lines, so its radius is 1 and it bulges to x = -1, away from the
  // multiline.
  EXPECT_TRUE(got[3].points[4].isEqualTo({-1, 0, 0}));
  EXPECT_TRUE(isNear(got[4].points, {{19, -1, 0}, {21, 1, 0}}));

  std::vector<OdDgElementPtr> parts;
  EXPECT_EQ(line->explode(parts), eOk);
  ASSERT_EQ(parts.size(), 5u);
  EXPECT_EQ(parts[0]->isA(), OdDgLineString2d::rxClass());
  EXPECT_EQ(parts[3]->isA(), OdDgArc2d::rxClass());
  // The parts come in the order of drawing, which lets them be compared by index.
  for (size_t i = 0; i < parts.size(); ++i)
    EXPECT_TRUE(isNear(drawn(*parts[i])[0].points, got[i].points)) << i;
}

TEST_F(Multiline, HasItsLimits) {
  set(std::vector<double>(15), {});
  // Fifteen profiles are accepted and the sixteenth throws.
  EXPECT_THROW(line->addProfile({}), OdError);
  EXPECT_EQ(line->profiles()[0].symbology.level, line->getLevelEntryId());
  line->setOriginCapAngle(7);
  // An angle beyond a full turn is brought back into range, 7 to about 0.717, but exactly one turn
  // is still in range and stays as it is.
  EXPECT_DOUBLE_EQ(line->getOriginCapAngle(), 7 - k2Pi);
  line->setOriginCapAngle(-k2Pi);
  EXPECT_DOUBLE_EQ(line->getOriginCapAngle(), -k2Pi);

  // Gaps that are cut off cost the gaps alone.
  line->addPoint({{1, 2, 0}, {{1, 0, 2, 3, 0}}, {}});
  std::vector<uint8_t> record = recordOf(*line);
  // Both size fields count words of two bytes after the first four bytes. The record loses 16
  // bytes below, so each must shrink by 8 words to agree with what is left.
  const uint32_t words = uint32_t((record.size() - 4) / 2 - 8);
  std::memcpy(&record[8], &words, 4);
  std::memcpy(&record[12], &words, 4);
  const OdDgElementPtr again = readElementRecord({record.data(), record.size() - 16}, nullptr);
  const auto& points = static_cast<OdDgMultiline&>(*again).points();
  // The point itself has to survive, with its list of breaks empty.
  ASSERT_EQ(points.size(), 1u);
  EXPECT_TRUE(points[0].breaks.empty());
}

TEST_F(Multiline, StylesOfARealDesign) {
  REQUIRE_SAMPLE(path, "v8.dgn");
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->readFile(path);
  int styles = 0;
  database->getMultilineStyleTable()->forEachRecord(
      kOdDgForRead, [&](OdDgMultilineStyleTableRecord& style) {
        ++styles;
        EXPECT_EQ(style.getOriginCapAngle(), 90);
        EXPECT_EQ(style.getEndCapAngle(), 90);
        std::vector<double> offsets;
        for (const OdDgMultilineProfile& p : style.getProfiles()) offsets.push_back(p.offset);
        // The offsets keep the order of the style and are not sorted.
        EXPECT_EQ(offsets, (std::vector<double>{0, -1250, 1250}));
      });
  // The checks above run inside the callback, so without this count an empty table would pass.
  EXPECT_EQ(styles, 1);
}

}  // namespace
