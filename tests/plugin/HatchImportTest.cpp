/*
 * Writes small hatches as DXF text, imports them and checks which boundary loops arrive and where
 * their geometry lies. line() and loop() build the group code pairs of an edge and of a boundary
 * path, and hatch() puts the paths into a hatch entity that Imported::dxf() saves and reads back.
 * The tests then compare the hatch data in the model space and the messages. The last test reads
 * sample drawings instead.
 */
#include "host/entities/RHatchEntity.h"
#include "host/entities/RShapeEntities.h"
#include "tests/plugin/Import.h"
#include "tests/support/samples.h"

namespace {

QString line(double x1, double y1, double x2, double y2) {
  return QString("72 1\n10 %1\n20 %2\n11 %3\n21 %4\n").arg(x1).arg(y1).arg(x2).arg(y2);
}

// Group 93 is the size of the list, so each string in edges must hold exactly one edge and end
// with a line break. The blank before 97 does no harm, as Imported::dxf() trims the start of a
// pair.
QString loop(const QStringList& edges, int type = 1) {
  return QString("92 %1\n93 %2\n%3 97 0\n").arg(type).arg(edges.size()).arg(edges.join(""));
}

// With one family of lines along x, 2 apart, of dashes 1 long.
QSharedPointer<Imported> hatch(const QStringList& loops,
                               const QString& plane = "30 0\n210 0\n220 0\n230 1") {
  return Imported::dxf(
      QString(
          "0 SECTION\n2 ENTITIES\n0 HATCH\n8 0\n10 0\n20 0\n%1\n2 LINES\n70 0\n71 0\n91 %2\n%3"
          "75 0\n76 1\n52 0\n41 1\n77 0\n78 1\n53 0\n43 0\n44 0\n45 0\n46 2\n79 2\n49 1\n49 -1\n"
          "98 0\n0 ENDSEC")
          .arg(plane)
          .arg(loops.size())
          .arg(loops.join("")));
}

const QString kCircle = "72 2\n10 0\n20 0\n40 2\n50 0\n51 360\n73 1\n";

TEST(HatchImport, WhatADrawingCallsClosedArrives) {
  const QStringList corner{line(0, 0, 4, 0), line(4, 0, 4, 3)};
  const struct {
    const char* name;
    QStringList loops;
    int arriving;
  } cases[] = {
      {"an arc that all but closes",
       {loop({"72 2\n10 0\n20 0\n40 2\n50 0\n51 359.9999\n73 1\n"})},
       1},
      {"one border in two loops", {loop(corner), loop({line(0, 0, 4, 3)})}, 1},
      {"a stray line", {loop({kCircle}), loop({line(5, 5, 6, 6)})}, 1},
      {"a loop that is marked as open", {loop({kCircle}), loop(corner, 32)}, 1},
      {"lines drawn past their corners",
       {loop({line(-0.1, 0, 4, 0), line(4, -0.2, 4, 3), line(4, 3, 0, 0)}, 33)},
       1},
      {"a side that stands there twice",
       {loop(corner + QStringList{line(4, 3, 0, 0), corner[0]}, 33)},
       1},
      {"an open loop", {loop({kCircle}), loop(corner)}, 0},
      {"a line alone", {loop({line(5, 5, 6, 6)})}, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto drawing = hatch(c.loops);
    const auto hatches = drawing->all<RHatchEntity>();
    // A hatch that is missing altogether counts as 0 loops, and then the message must say so. A
    // loop left out beside a closed one passes without a word: the circle with the stray line
    // gives 1 and no message.
    EXPECT_EQ(hatches.isEmpty() ? 0 : hatches[0]->getData().getLoopCount(), c.arriving);
    EXPECT_EQ(drawing->messages.texts.join(""),
              c.arriving ? "" : "1 fill NOT imported: it has no closed outline");
  }
}

TEST(HatchImport, EllipticalEdgesEndAtTrueAngles) {
  // Half as high as wide: the ray at 45 degrees meets it at x = y = 2 / sqrt(5).
  const double at = 2 / std::sqrt(5.0);
  for (const int side : {1, -1}) {
    // Side -1 writes 0 for group 73, so the arc runs clockwise and ends below the x axis. Were 45
    // taken as the ellipse's parameter, the arc would end at (1.414, 0.707) instead of (0.894,
    // 0.894).
    const QString arc =
        QString("72 3\n10 0\n20 0\n11 2\n21 0\n40 0.5\n50 0\n51 45\n73 %1\n").arg(side > 0);
    const auto drawing = hatch({loop({line(0, 0, 2, 0), arc, line(at, side * at, 0, 0)})});
    const auto hatches = drawing->all<RHatchEntity>();
    ASSERT_EQ(hatches.size(), 1);
    expectPoint(hatches[0]->getData().getLoopBoundary(0)[1]->getEndPoint(), at, side * at);
  }
}

TEST(HatchImport, TiltedOnesAreSeenFromAbove) {
  // The plane's x axis is the world's y axis, its y axis (-0.6, 0, 0.8), and it lies 5 along its
  // normal.
  const auto tilted = hatch({loop({kCircle})}, "30 5\n210 0.8\n220 0\n230 0.6");
  ASSERT_EQ(tilted->all<RHatchEntity>().size(), 1);
  const RHatchData& data = tilted->all<RHatchEntity>()[0]->getData();
  // The normal is (0.8, 0, 0.6), so 5 along it moves the centre to x = 4. The radius of 2 along
  // the plane's y axis shrinks to 2 * 0.6 = 1.2 in x, while along the world's y axis it stays 2.
  expectPoint(data.getBoundingBox().c1, 4 - 1.2, -2);
  expectPoint(data.getBoundingBox().c2, 4 + 1.2, 2);
  const RPatternLine family = data.getCustomPattern().getPatternLines().value(0);
  // Lines along the plane's x axis run along the world's y axis, and their distance of 2 becomes 2
  // * -0.6 = -1.2 in x.
  EXPECT_NEAR(family.angle, RMath::Pi / 2, 1e-9);
  expectPoint(family.offset, -1.2, 0);

  // This plane stands on its edge, so the circle shrinks to a line at x = 5, but the hatch must
  // still arrive.
  const auto upright = hatch({loop({kCircle})}, "30 5\n210 1\n220 0\n230 0");
  ASSERT_EQ(upright->all<RHatchEntity>().size(), 1);
  expectPoint(upright->all<RHatchEntity>()[0]->getBoundingBox().c1, 5, -2);
  expectPoint(upright->all<RHatchEntity>()[0]->getBoundingBox().c2, 5, 2);
}

TEST(HatchImport, NoneOfRealDrawingsIsDropped) {
  for (const char* name :
       {"dwg/r2004-hatches.dwg", "dxf/ocs2wcs3.dxf", "dxf/elliptical-arc-hatch-min.dxf"}) {
    REQUIRE_SAMPLE(path, name);
    const Imported drawing(path);
    EXPECT_TRUE(drawing.ok);
    EXPECT_EQ(drawing.messages.texts.filter("hatch").join(""), "") << name;
  }
}

}  // namespace
