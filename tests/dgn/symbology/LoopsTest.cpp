// The loops around areas, and the linkages that say what is in them.
#include "dgn/source/elements/OdDgBoundaryLoopSet.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "tests/dgn/elements/Bytes.h"
#include "tests/dgn/symbology/Symbology.h"

namespace {

using Loops = Symbology;

// Checks which planes an area accepts, how holes are joined to the outline around them, and what
// linkages look like after a read and a write. The area tests fill a loop set through an init
// call, or through collectLoops and then appendLoop, before mergeHoles works on what was
// collected. Refusals arrive as a thrown OdError, which statusOf turns into a code to compare; any
// other exception passes through it and fails the test.
template <class Call>
OdResult statusOf(Call call) try {
  call();
  return eOk;
} catch (const OdError& e) {
  return e.code();
}

TEST_F(Loops, NeedAnAreaAndAxesAtRightAngles) {
  const auto square = addSquare(1);
  const auto open = add<OdDgLineString3d>(1);
  // The line string gets the same closed points as the square, so it is refused for its kind and
  // not for its geometry.
  open->setVertices(square->vertices());
  OdDgBoundaryLoopSet area;
  const auto inPlane = [&](const OdDgGraphicsElement& e, const OdGeVector3d& axisB) {
    return statusOf([&] { area.initInPlane(e, 0, {}, {0, 0, -1}, axisB); });
  };
  EXPECT_EQ(inPlane(*open, {0, 1, 0}), eNotThatKindOfClass);
  EXPECT_EQ(inPlane(*square, {}), eNotThatKindOfClass);
  // The second axis isn't at right angles to the first: the dot product of (0, 0, -1) and (0, 1,
  // 1) is -1, not 0.
  EXPECT_EQ(inPlane(*square, {0, 1, 1}), eInvalidInput);
  ASSERT_EQ(inPlane(*square, {0, 1, 0}), eOk);
  EXPECT_EQ(area.extents.max, OdGePoint3d(10, 10, 0));
  // Three points on one line don't fix a plane, so the shape has none of its own to offer.
  square->setVertices({{0, 0, 0}, {1, 1, 1}, {2, 2, 2}});
  EXPECT_EQ(statusOf([&] { area.initInOwnPlane(*square, 0); }), eInvalidInput);
}

TEST_F(Loops, AHoleIsReachedOverABridge) {
  OdDgBoundaryLoopSet area;
  area.collectLoops(*addSquare(1), 0);
  area.appendLoop({{7, 8, 0}, {8, 8, 0}, {8, 7, 0}, {7, 8, 0}});
  area.mergeHoles();
  ASSERT_EQ(area.loops.size(), 1u);
  const OdGePoint3dArray& all = area.loops[0].points;
  // The bridge runs from (10, 10) to (8, 8) and back, so both ends appear twice: 5 points of the
  // square, 4 of the hole and 1 for the return make 10.
  EXPECT_EQ(Points(all.begin(), all.end()), (Points{{0, 0, 0},
                                                    {10, 0, 0},
                                                    {10, 10, 0},
                                                    {8, 8, 0},
                                                    {8, 7, 0},
                                                    {7, 8, 0},
                                                    {8, 8, 0},
                                                    {10, 10, 0},
                                                    {0, 10, 0},
                                                    {0, 0, 0}}));
}

TEST_F(Loops, SeveralHolesGetBridgesOfTheirOwn) {
  OdDgBoundaryLoopSet area;
  area.collectLoops(*addSquare(1), 0);
  area.appendLoop({{1, 1, 0}, {1, 2, 0}, {2, 1, 0}, {1, 1, 0}});
  area.appendLoop({{3, 1, 0}, {3, 2, 0}, {4, 1, 0}, {3, 1, 0}});
  area.mergeHoles();
  const OdGePoint3dArray& all = area.loops.at(0).points;
  const auto second = std::find(all.begin(), all.end(), OdGePoint3d(3, 1, 0));
  ASSERT_NE(second, all.end());
  // The point before the second hole is no corner of the square: it lies a third of the way along
  // the bottom side, so a bridge can add a vertex to the outline.
  EXPECT_TRUE(second[-1].isEqualTo({10 / 3.0, 0, 0}));  // not from the corner, across the first
}

TEST_F(Loops, APatternKeepsAValueThatIsSwitchedOff) {
  OdDgLinearPatternLinkage pattern;
  pattern.setLineStyle(3);
  pattern.setHasLineStyle(false);
  EXPECT_EQ(statusOf([&] { pattern.getLineStyle(); }), eNotApplicable);
  pattern.setHasLineStyle(true);
  EXPECT_EQ(pattern.getLineStyle(), 3u);
}

TEST_F(Loops, LinkagesAreWrittenInTheirFullForm) {
  // The linkage is taken by value, and the same fields call first reads and then writes it,
  // depending on how the filer was made.
  const auto rewritten = [](auto linkage, const Bytes& bytes) {
    OdDgFiler in{OdByteReader(bytes)};
    linkage.fields(in);
    OdByteWriter out;
    OdDgFiler f(out);
    linkage.fields(f);
    return out.bytes;
  };
  EXPECT_EQ(rewritten(OdDgLineStyleModificationLinkage(), Bytes().u32({0x800, 6})),
            Bytes().u32({0x800, 2, 2}));
  // The short form has one double and the full form two: the 2 is kept and a 0 follows it. The
  // leading word changes as well, from 0x110001 to 0x100003.
  EXPECT_EQ(rewritten(OdDgLinearPatternLinkage(), Bytes().u32({0x110001}).f64({2})),
            Bytes().u32({0x100003}).f64({2, 0}));
}

}  // namespace
