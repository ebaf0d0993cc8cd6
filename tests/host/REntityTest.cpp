/*
 * Checks the data behind hatches, patterns, texts, dimensions and block references. Many tests are
 * tables of cases that run through one loop, which names the case when a check fails. The hatch
 * tests build their loops with the small helpers for lines and arcs and then walk round the
 * result, comparing each start with the end before it. The renderer test has to create a
 * QGuiApplication before it can lay out text.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QGuiApplication>

#include "host/document/RDocument.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "host/entities/RDimensionEntity.h"
#include "host/entities/RHatchEntity.h"
#include "host/entities/RTextEntity.h"
#include "host/entities/RTextRenderer.h"
#include "host/shapes/RArc.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RMath.h"

namespace {

constexpr double kPi = RMath::Pi;

MATCHER_P(IsNear, point, "") { return arg.equalsFuzzy(point, 1e-7); }

// newLoop comes before the shapes of each loop, so an empty list leaves an empty loop behind,
// which one of the cases below needs.
RHatchData hatchOf(const QList<RHatchData::Loop>& loops) {
  RHatchData hatch;
  for (const RHatchData::Loop& loop : loops) {
    hatch.newLoop();
    for (const auto& shape : loop) hatch.addBoundary(shape);
  }
  return hatch;
}

QSharedPointer<RShape> line(double x1, double y1, double x2, double y2) {
  return QSharedPointer<RShape>(new RLine(x1, y1, x2, y2));
}
QSharedPointer<RShape> arc(const RArc& arc) { return arc.clone(); }

// order() may rearrange and turn round the sides until each starts where the one before ends. It
// may also change the number of loops: a triangle and a circle given as one loop become two, and
// an empty loop disappears.
TEST(RHatchData, OrdersWhatDrawingsCallClosed) {
  const RArc circle({5, 5}, 1, 0, 2 * kPi);
  const struct {
    const char* name;
    QList<RHatchData::Loop> loops;
    int closedLoops;  // 0: refused
  } cases[] = {
      {"in order", {{line(0, 0, 9, 0), line(9, 0, 9, 9), line(9, 9, 0, 0)}}, 1},
      {"some turned round", {{line(9, 0, 0, 0), line(9, 0, 9, 9), line(0, 0, 9, 9)}}, 1},
      {"out of order",
       {{line(0, 0, 9, 0), line(9, 9, 0, 9), line(0, 9, 0, 0), line(9, 0, 9, 9)}},
       1},
      {"with small gaps", {{line(0, 0, 9, 0.01), line(9, 0, 9, 9), line(9, 9.02, 0, 0)}}, 1},
      {"line and arc", {{line(0, 0, 2, 0), arc(RArc({1, 0}, 1, 0, kPi))}}, 1},
      {"a circle", {{arc(circle)}}, 1},
      {"two outlines in one",
       {{line(0, 0, 9, 0), line(9, 0, 9, 9), line(9, 9, 0, 0), arc(circle)}},
       2},
      {"an empty loop beside it", {{}, {arc(circle)}}, 1},
      {"its first side once more at the end",
       {{line(0, 0, 9, 0), line(9, 0, 9, 9), line(9, 9, 0, 0), line(0, 0, 9, 0)}},
       1},
      {"a side there and back, another one with the same ends",
       {{arc(RArc({1, 0}, 1, 0, kPi)), arc(RArc({1, 0}, 1, kPi, 0, true)), line(0, 0, 2, 0)}},
       1},
      {"a missing side", {{line(0, 0, 9, 0), line(9, 0, 9, 9), line(9, 9, 0, 9)}}, 0},
      {"a single line", {{line(0, 0, 9, 0)}}, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    RHatchData hatch = hatchOf(c.loops);
    EXPECT_EQ(hatch.order(), c.closedLoops > 0);
    // A refused boundary isn't looked at any further, as nothing is promised about the state it is
    // left in.
    if (c.closedLoops == 0) continue;
    EXPECT_EQ(hatch.getLoopCount(), c.closedLoops);
    for (const RHatchData::Loop& loop : hatch.getBoundary()) {
      // Starting from the end of the last side makes the first comparison check that the loop
      // closes.
      RVector end = loop.last()->getEndPoint();
      for (const auto& shape : loop) {
        // The widest gap among the cases is 0.02, between 9,9 and 9,9.02. Ordering tolerates such
        // gaps and needn't close them, so the limit is above that.
        EXPECT_LT(end.getDistanceTo(shape->getStartPoint()), 0.05);
        end = shape->getEndPoint();
      }
    }
  }
}

// trimCorners cuts or lengthens sides to where they meet. It may also add sides: the two parallel
// lines of a strip get both ends and become four. A side that stops 3 short of its corner is too
// far off and the hatch stays refused.
TEST(RHatchData, LinesThatPassTheirCornersEndThere) {
  const struct {
    const char* name;
    RHatchData::Loop loop;
    int sides;  // 0: refused
  } cases[] = {
      {"two lines cross", {line(-0.5, 0, 9.5, 0), line(9, -0.5, 9, 9), line(9, 9, 0, 0)}, 3},
      {"they don't reach their corner",
       {line(0, 0, 8.5, 0), line(9, 0.5, 9, 9), line(9, 9, 0, 0)},
       3},
      {"a line and an arc", {line(-0.1, 0, 2.1, 0), arc(RArc({1, 0}, 1, 0, kPi))}, 2},
      {"a strip without its ends", {line(0, 0, 9, 0), line(0, 0.5, 9, 0.5)}, 4},
      {"one with its right end", {line(0, 0, 9, 0), line(0, 0.5, 9, 0.5), line(9, 0, 9, 0.5)}, 4},
      {"a curved one", {arc(RArc({9, 0}, 9, 0, kPi)), arc(RArc({9, 0}, 8.5, 0, kPi))}, 0},
      {"a line above the ends of an arc",
       {line(0, 0.5, 9, 0.5), arc(RArc({4.5, 0}, 4.5, kPi, 0))},
       4},
      {"much too short", {line(0, 0, 6, 0), line(9, 0, 9, 9), line(9, 9, 0, 0)}, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    RHatchData hatch = hatchOf({c.loop});
    // Each of these must be refused at first, or the test wouldn't show that the trimming makes
    // the difference.
    EXPECT_FALSE(hatch.order());
    hatch.trimCorners();
    // This one has to stop the case, because the lines below read loop 0.
    ASSERT_EQ(hatch.order(), c.sides > 0);
    if (c.sides == 0) continue;
    const RHatchData::Loop& loop = hatch.getLoopBoundary(0);
    EXPECT_EQ(loop.size(), c.sides);
    RVector end = loop.last()->getEndPoint();
    for (const auto& shape : loop) {
      // After trimming, the corners must really meet, to 1e-7, and not just roughly as in the test
      // above.
      EXPECT_THAT(end, IsNear(shape->getStartPoint()));
      // The accepted outlines lie at x = 0 and beyond. A side that kept its overhang, such as the
      // one from -0.5, would fail here.
      EXPECT_GE(shape->getStartPoint().x, -1e-9);
      end = shape->getEndPoint();
    }
  }
}

TEST(RHatchData, MirrorTakesThePatternAlong) {
  RHatchData hatch = hatchOf({{line(1, 0, 3, 0), line(3, 0, 3, 2), line(3, 2, 1, 0)}});
  RPatternLine family;
  family.angle = kPi / 4;
  family.offset = {-1, 1};
  family.basePoint = {1, 0};
  RPattern pattern;
  pattern.addPatternLine(family);
  hatch.setPattern(pattern);
  // The axis is the y axis, so x changes its sign: the corner 3,0 goes to -3,0, the angle of 45
  // degrees becomes 180 - 45 = 135, the offset -1,1 becomes 1,1 and the base point 1,0 becomes
  // -1,0.
  hatch.mirror(RLine(0, 0, 0, 1));
  EXPECT_THAT(hatch.getBoundingBox().c1, IsNear(RVector(-3, 0)));
  const RPatternLine mirrored = hatch.getCustomPattern().getPatternLines().first();
  EXPECT_NEAR(mirrored.angle, 3 * kPi / 4, 1e-12);
  EXPECT_THAT(mirrored.offset, IsNear(RVector(1, 1)));
  EXPECT_THAT(mirrored.basePoint, IsNear(RVector(-1, 0)));
}

TEST(RPattern, ListsKnowThePatternsThatDrawingsName) {
  // The name is in small letters here and in capitals below, and both must be found.
  const RPattern* metric = RPatternListMetric::get("ansi31");
  const RPattern* imperial = RPatternListImperial::get("ANSI31");
  ASSERT_TRUE(metric && imperial);
  // Lines at 45 degrees, an eighth of an inch apart.
  const RPatternLine inch = imperial->getPatternLines().first();
  EXPECT_NEAR(inch.angle, kPi / 4, 1e-12);
  EXPECT_NEAR(inch.offset.getMagnitude(), 0.125, 1e-9);
  // Equal parts of opposite sign put the offset at a right angle to lines at 45 degrees, so its
  // length is the distance between them.
  EXPECT_NEAR(inch.offset.x, -inch.offset.y, 1e-9);
  // An eighth of an inch in millimetres: 25.4 / 8 = 3.175.
  EXPECT_NEAR(metric->getPatternLines().first().offset.getMagnitude(), 3.175, 1e-9);
  EXPECT_EQ(RPatternListMetric::get("NO SUCH PATTERN"), nullptr);
}

TEST(RTextBasedData, PlainTextWithoutCodes) {
  const struct {
    // Simple text knows only the codes with two percent signs; backslashes and braces are ordinary
    // characters in it. Other text has the backslash codes and groups in braces.
    bool simple;
    const char *text, *plain;
  } cases[] = {
      {true, "90%%d %%p1 %%c20 %%uline%%u 50%% %%065", "90\u00b0 \u00b11 \u230020 line 50%% A"},
      {true, "C:\\Plans {1}", "C:\\Plans {1}"},
      {false, "first\\Psecond\\~line", "first\nsecond\u00a0line"},
      {false, "10^ \\Pnext", "10^\nnext"},
      {false, "{\\fArial|b1|i0;\\H2x;big} small", "big small"},
      {false, "\\A1;\\C1;red \\S1/2; \\{x\\} \\\\", "red 1/2 {x} \\"},
      {false, "\\U+00E9t\\U+00e9 }{", "\u00e9t\u00e9 "},
      {false, "cut short \\H2", "cut short "},
      {false, "\\", "\\"},
  };
  // Some cases show what is left of incomplete codes: "50%%" before a space stays as it is, %%065
  // is the character with number 65, "A", a height code without its semicolon is dropped, a brace
  // without partner disappears, and a lone backslash stays.
  for (const auto& c : cases) {
    RTextBasedData text;
    text.setSimple(c.simple);
    text.setText(QString::fromUtf8(c.text));
    EXPECT_EQ(text.getPlainText(), QString::fromUtf8(c.plain)) << c.text;
  }
  RTextBasedData text;
  text.setText(QString::fromUtf8("\u00e9t\u00e9 \\P"));
  EXPECT_EQ(text.getEscapedText(), QString::fromUtf8("\u00e9t\u00e9 \\P"));
  // Only with true are characters beyond ASCII written as codes. The \\P is a code already and
  // must not be escaped again.
  EXPECT_EQ(text.getEscapedText(true), "\\U+00E9t\\U+00E9 \\P");
}

TEST(RTextRenderer, PutsRunsWhereTheirAlignmentSays) {
  // Qt reads this when the application is created, so it has to come first. It lets the test run
  // without a display.
  qputenv("QT_QPA_PLATFORM", "offscreen");
  // QGuiApplication keeps a reference to argc, so the variable must live as long as the
  // application does.
  static int argc = 0;
  new QGuiApplication(argc,
                      nullptr);  // for the rest of the process; it leaks when it is taken apart
  RTextBasedData text;
  text.setFontName("DejaVu Sans");
  // Three runs: "HH" at height 10, then on the second line a red "H" at 0.5 times that, 5, and
  // after the group an "H" that is back at 10 and in the old colour.
  text.setText("HH\\P{\\H0.5x;\\C1;H}H");
  text.setTextHeight(10);
  text.setAlignmentPoint({100, 50});
  const QList<RTextLayout> layouts = RTextRenderer(text).getTextLayouts();
  ASSERT_EQ(layouts.size(), 3);
  EXPECT_EQ(layouts[1].color, RColor(255, 0, 0));
  EXPECT_DOUBLE_EQ(layouts[1].height, 5);
  EXPECT_NEAR(layouts[0].boundingBox.c2.y, 50, 0.1);  // the capitals hang from the point
  EXPECT_NEAR(layouts[0].boundingBox.getHeight(), 10, 0.1);
  // The lines are 5/3 of the text height apart: 10 * 5 / 3 is about 16.7.
  EXPECT_NEAR(layouts[0].boundingBox.c1.y - layouts[2].boundingBox.c1.y, 50.0 / 3, 0.1);
  EXPECT_GT(layouts[2].boundingBox.c1.x, layouts[1].boundingBox.c2.x);

  text.setSimple(true);
  text.setText("HH");
  text.setHAlign(KV::HAlignRight);
  text.setVAlign(KV::VAlignBase);
  // The text now runs upwards and ends at the point 100,50. Its own upward direction is to the
  // left, so the baseline is the right edge of the box, at x = 100, and the box is higher than
  // wide.
  text.setAngle(kPi / 2);
  const RBox turned = RTextRenderer(text).getBoundingBox();
  EXPECT_NEAR(turned.c2.x, 100, 0.1);
  EXPECT_LT(turned.c2.y, 50);
  EXPECT_GT(turned.getHeight(), turned.getWidth());

  text.setAngle(0);
  text.setHAlign(KV::HAlignLeft);
  // Tab stops are 4 text heights apart, here 40. Two tabs after one H, or a tab on each side of an
  // H, lead to 80. Five H are already wider than 40, so a single tab also goes on to 80.
  for (const char* tabs : {"H\t\tH", "\tH\tH", "HHHHH\tH"}) {
    text.setText(tabs);
    const RBox box = RTextRenderer(text).getBoundingBox();
    // From 8 text heights on, as wide as an H.
    EXPECT_NEAR(box.c2.x, 100 + 80 + turned.getHeight() / 2, 1) << tabs;
    EXPECT_NEAR(text.getBoundingBox().c2.x, box.c2.x, 2) << tabs;  // estimated
  }

  text.setText("HH");
  // Fitted text is stretched between its two points, 0,0 and 60,0, so its middle is at 30. Only
  // the width adapts, the height stays 10.
  text.setHAlign(KV::HAlignFit);
  text.setPosition({0, 0});
  text.setAlignmentPoint({60, 0});
  const RBox fitted = RTextRenderer(text).getBoundingBox();
  EXPECT_NEAR(fitted.getCenter().x, 30, 1);
  EXPECT_NEAR(fitted.getHeight(), 10, 0.1);
}

TEST(RDimension, MeasuresAndLabels) {
  RDocument document;
  document.setKnownVariable(KV::DIMDEC, 2);
  document.setKnownVariable(KV::DIMSCALE, 50.0);
  RDimRotatedData rotated(&document);
  rotated.setExtensionPoint1({0, 0});
  rotated.setExtensionPoint2({3, 4});
  // Without a rotation just the horizontal distance counts, so the points 0,0 and 3,4 give 3 and
  // not 5.
  EXPECT_EQ(rotated.getMeasurement(), "3");
  // With false the text set by hand is returned, which is empty so far.
  EXPECT_EQ(rotated.getMeasurement(false), "");
  // Turned by 90 degrees the distance is the vertical one, 4. Times 0.333 that is 1.332, and the
  // two decimals of DIMDEC make it 1.33, which replaces the <> in the text.
  rotated.setRotation(kPi / 2);
  rotated.setLinearFactor(0.333);
  rotated.setText("about <> m");
  EXPECT_EQ(rotated.getMeasurement(), "about 1.33 m");
  EXPECT_EQ(rotated.getMeasurement(false), "about <> m");
  EXPECT_EQ(rotated.getDimScale(), 50);
  // The dimension has no scale of its own yet, so 0 is returned when the document isn't asked. A
  // scale of its own goes before the 50 of the document.
  EXPECT_EQ(rotated.getDimScale(false), 0);
  rotated.setDimScale(2);
  EXPECT_EQ(rotated.getDimScale(), 2);
}

// The lines meet at the origin at 45 degrees and form four sectors. The arc's position selects
// one: 4,1 lies between 0 and 45 degrees, 0,4 between 45 and 180, which is 135 wide, and the other
// two are the sectors opposite these.
TEST(RDimension, AngularOneMeasuresTheSectorOfItsArc) {
  RDimAngularData angular;
  angular.setExtensionLine1Start({1, 0});
  angular.setExtensionLine1End({5, 0});
  angular.setExtensionLine2Start({1, 1});
  angular.setExtensionLine2End({3, 3});
  const struct {
    RVector arc;
    double degrees;
  } cases[] = {{{4, 1}, 45}, {{0, 4}, 135}, {{-4, -1}, 45}, {{0, -4}, 135}};
  for (const auto& c : cases) {
    angular.setDimArcPosition(c.arc);
    EXPECT_NEAR(angular.getMeasuredValue() * 180 / kPi, c.degrees, 1e-9);
    double a1 = 0, a2 = 0;
    bool reversed = false;
    RVector p1, p2;
    ASSERT_TRUE(angular.getAngles(a1, a2, reversed, p1, p2));
    // The angle of the position as a vector can be used directly because the centre is the origin.
    EXPECT_TRUE(RMath::isAngleBetween(c.arc.getAngle(), a1, a2, reversed));
  }
  angular.setExtensionLine2End({3, 1});  // parallel
  EXPECT_FALSE(angular.getCenter().valid);
}

TEST(RBlockReferenceData, MirrorsLikeItsContent) {
  // An upright, a level and a slanting axis. With different scales in x and y, a mistake in the
  // new rotation can't hide behind the symmetry of the block.
  for (const RLine& axis : {RLine(1, 0, 1, 1), RLine(0, 2, 1, 2), RLine(0, 0, 2, 1)}) {
    RBlockReferenceData reference;
    reference.setPosition({3, 1});
    reference.setRotation(0.4);
    reference.setScaleFactors({2, 1, 1});
    const RVector inside(5, 7);
    const RVector before = inside.getTransformed2D(reference.getTransform());
    reference.mirror(axis);
    // Placing a point by the mirrored reference must give the same as placing it by the old one
    // and mirroring it then. The vector is copied first because mirror changes it in place.
    EXPECT_THAT(inside.getTransformed2D(reference.getTransform()),
                IsNear(RVector(before).mirror(axis)));
  }
}

}  // namespace
