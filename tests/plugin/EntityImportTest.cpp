/*
 * Sends small DXF texts, written as pairs of group code and value, through the import and checks
 * the entities and messages that come out. entities() wraps pairs in an ENTITIES section; tests
 * that need a header, blocks, tables or objects pass whole sections to Imported::dxf, and Picture
 * builds the binary calls of a proxy entity and imports them the same way. The expected numbers
 * can be worked out from the pairs: angles are degrees in the text and radians in the result, and
 * a normal of (0, 0, -1) turns the signs of x and z. One test changes a global setting and has to
 * put it back for the others.
 */
#include <QScopeGuard>

#include "host/core/RSettings.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "host/entities/RDimensionEntity.h"
#include "host/entities/RHatchEntity.h"
#include "host/entities/RShapeEntities.h"
#include "host/entities/RTextEntity.h"
#include "kit/runtime/OdBytes.h"
#include "tests/plugin/Import.h"

namespace {

// The pairs need no newline at their end, since one is added before ENDSEC. No header is written,
// so a test that depends on a version or a header variable can't use this.
QSharedPointer<Imported> entities(const char* pairs) {
  return Imported::dxf("0 SECTION\n2 ENTITIES\n" + QString(pairs) + "\n0 ENDSEC");
}

TEST(EntityImport, ImpossibleCoordinatesAreLeftOut) {
  const auto drawing = entities(
      "0 CIRCLE\n8 0\n10 1e99\n20 0\n40 1\n"
      "0 CIRCLE\n8 0\n10 0\n20 0\n40 1e30\n"
      "0 RAY\n8 0\n10 1\n20 2\n11 0\n21 1\n"
      "0 CIRCLE\n8 0\n10 5\n20 0\n40 1\n");
  // The ray and the last circle stand behind the bad ones, so they also show that the import goes
  // on after leaving something out. A centre of 1e99 and a radius of 1e30 are counted in the same
  // message.
  EXPECT_EQ(drawing->all<RRayEntity>().size(), 1);
  expectPoint(drawing->only<RCircleEntity>().getData().getCenter(), 5, 0);
  EXPECT_EQ(drawing->messages.texts,
            QStringList("2 circles with impossible coordinates NOT imported"));
}

TEST(EntityImport, AnEndlessHeightIsNotSeenFromAbove) {
  const auto drawing = Imported::dxf(
      "0 SECTION\n2 BLOCKS\n0 BLOCK\n8 0\n2 Flag\n"
      "0 LINE\n8 0\n10 1\n20 2\n30 -1e20\n11 3\n21 4\n31 5\n0 ENDBLK\n0 ENDSEC\n"
      "0 SECTION\n2 ENTITIES\n"
      "0 INSERT\n8 0\n2 Flag\n10 1\n20 2\n30 -1e20\n"
      "0 TEXT\n8 0\n10 3\n20 4\n30 -1e20\n40 1\n1 12 m2\n"
      "0 MTEXT\n8 0\n100 AcDbMText\n10 5\n20 6\n30 1e20\n40 1\n1 13 m2\n"
      "0 TEXT\n8 0\n10 -1e20\n20 4\n30 -1e20\n40 1\n1 nowhere\n0 ENDSEC");
  // A height of 1e20 in either direction is dropped while x and y stay; the ordinary height of 5
  // at the line's other end must survive. The last text has such a number in x as well, which
  // can't be dropped without moving it, so that one is left out and told.
  const RLineData& line = drawing->only<RLineEntity>("Flag").getData();
  expectPoint(line.getStartPoint(), 1, 2);
  expectPoint(line.getEndPoint(), 3, 4, 5);
  expectPoint(drawing->only<RBlockReferenceEntity>().getData().getPosition(), 1, 2);
  const auto texts = drawing->all<RTextEntity>();
  ASSERT_EQ(texts.size(), 2);
  expectPoint(texts[0]->getData().getPosition(), 3, 4);
  expectPoint(texts[1]->getData().getPosition(), 5, 6);
  EXPECT_EQ(drawing->messages.texts,
            QStringList("1 text with impossible coordinates NOT imported"));
}

TEST(EntityImport, ReferencesFromBehindAreMirrored) {
  const auto drawing = Imported::dxf(R"(
      0 SECTION
      2 BLOCKS
      0 BLOCK
      8 0
      2 Flag
      70 0
      10 0
      20 0
      0 LINE
      8 0
      10 0
      20 0
      11 1
      21 0
      0 ENDBLK
      0 ENDSEC
      0 SECTION
      2 ENTITIES
      0 INSERT
      8 0
      2 Flag
      66 1
      10 10
      20 5
      41 2
      42 3
      50 30
      70 3
      71 2
      44 20
      45 15
      210 0
      220 0
      230 -1
      0 ATTRIB
      8 0
      10 1
      20 1
      40 2
      1 Hello
      2 TAG
      70 1
      0 SEQEND
      8 0
      0 INSERT
      8 0
      2 Missing
      10 1
      20 2
      0 ENDSEC)");
  const auto references = drawing->all<RBlockReferenceEntity>();
  // The reference to the block that doesn't exist is kept too, which makes two.
  ASSERT_EQ(references.size(), 2);
  const RBlockReferenceData& flag = references[0]->getData();
  // The normal points down, so x changes its sign: 10 becomes -10, and y stays 5.
  expectPoint(flag.getPosition(), -10, 5);
  EXPECT_EQ(flag.getColumnCount(), 3);
  EXPECT_EQ(flag.getRowCount(), 2);
  // The end of the line, and the next column: 30 degrees up, but to the left.
  const QPointF end = flag.getTransform().map(QPointF(1, 0));
  EXPECT_NEAR(end.x(), -10 - 2 * std::cos(RMath::Pi / 6), 1e-9);
  EXPECT_NEAR(end.y(), 5 + 2 * std::sin(RMath::Pi / 6), 1e-9);
  // Spacing and rotation are checked together, because either may carry the mirroring: a negative
  // spacing and a turned angle can give the same step. Here 20 at 30 degrees, mirrored, is about
  // (-17.32, 10).
  const RVector column = RVector::createPolar(flag.getColumnSpacing(), flag.getRotation());
  expectPoint(column, -20 * std::cos(RMath::Pi / 6), 20 * std::sin(RMath::Pi / 6));

  const RAttributeEntity& attribute = drawing->only<RAttributeEntity>();
  // The attribute follows its INSERT in the file and ends with SEQEND; the link between the two
  // has to come out as the parent's id.
  EXPECT_EQ(attribute.getParentId(), references[0]->getId());
  EXPECT_EQ(attribute.getData().getTag(), "TAG");
  EXPECT_EQ(attribute.getData().getText(), "Hello");
  EXPECT_TRUE(attribute.getData().isInvisible());
}

TEST(EntityImport, TextsStandWhereTheirAlignmentSays) {
  // Each case gives the groups that place one text and the alignment, x and angle expected.
  // Without 72 or 73 the point of group 10 counts, otherwise that of group 11. Mirrored texts
  // can't be kept as such, so the reader swaps the alignment instead: the letters are readable and
  // still cover the same place. Half a turn and upside down together equal backwards, which is why
  // "50 180, 71 4" ends like "71 2". Backwards and from behind cancel out, leaving just the
  // mirrored x.
  const struct {
    const char* groups;
    KV::HAlign horizontal;
    KV::VAlign vertical;
    double x, angle;
  } cases[] = {
      {"10 1\n20 0\n50 90", KV::HAlignLeft, KV::VAlignBase, 1, RMath::Pi / 2},
      {"10 1\n20 0\n11 5\n21 0\n72 1", KV::HAlignCenter, KV::VAlignBase, 5, 0},
      {"10 1\n20 0\n11 5\n21 0\n72 4", KV::HAlignMid, KV::VAlignMiddle, 5, 0},
      {"10 1\n20 0\n11 5\n21 0\n72 2\n73 3", KV::HAlignRight, KV::VAlignTop, 5, 0},
      // The origin may stand for a point that is missing, but not right beside the text.
      {"10 -2\n20 0\n11 0\n21 0\n72 1", KV::HAlignCenter, KV::VAlignBase, 0, 0},
      {"10 99\n20 0\n11 0\n21 0\n72 1", KV::HAlignCenter, KV::VAlignBase, 99, 0},
      {"10 -13\n20 0\n11 0\n21 0\n72 2", KV::HAlignRight, KV::VAlignBase, 0, 0},  // wide letters
      // From behind: it runs to the left, 30 degrees up.
      {"10 1\n20 0\n50 30\n210 0\n220 0\n230 -1", KV::HAlignRight, KV::VAlignBase, -1,
       RMath::TwoPi - RMath::Pi / 6},
      // Backwards: it runs to the left. Upside down: it hangs from its line. Both: half a turn.
      {"10 1\n20 0\n71 2", KV::HAlignRight, KV::VAlignBase, 1, 0},
      {"10 1\n20 0\n71 4", KV::HAlignLeft, KV::VAlignTop, 1, 0},
      {"10 1\n20 0\n71 6", KV::HAlignLeft, KV::VAlignBase, 1, RMath::Pi},
      {"10 1\n20 0\n11 5\n21 0\n72 2\n73 3\n71 4", KV::HAlignRight, KV::VAlignBase, 5, 0},
      {"10 1\n20 0\n50 180\n71 4", KV::HAlignRight, KV::VAlignBase, 1, 0},
      {"10 1\n20 0\n71 2\n210 0\n220 0\n230 -1", KV::HAlignLeft, KV::VAlignBase, -1, 0},
      {"10 1\n20 0\n11 5\n21 0\n50 0\n72 5\n71 2", KV::HAlignFit, KV::VAlignBase, 5, 0},
      {"10 5\n20 0\n11 1\n21 0\n50 180\n72 5\n71 4", KV::HAlignFit, KV::VAlignBase, 5, 0},
  };
  for (const auto& c : cases) {
    // The text is three letters of height 2 once %%d is read as one sign. So a start at -2 goes
    // well with a centre at the origin, while a start at 99 doesn't, and the first point is taken.
    // The code itself has to arrive unchanged, as the check of the text shows.
    const auto drawing =
        entities((QByteArray("0 TEXT\n8 0\n40 2\n1 A%%dB\n") + c.groups).constData());
    const RTextData& text = drawing->only<RTextEntity>().getData();
    EXPECT_EQ(text.getText(), "A%%dB");
    EXPECT_EQ(text.getHAlign(), c.horizontal) << c.groups;
    EXPECT_EQ(text.getVAlign(), c.vertical) << c.groups;
    EXPECT_NEAR(text.getAlignmentPoint().x, c.x, 1e-9) << c.groups;
    EXPECT_NEAR(text.getAngle(), c.angle, 1e-9) << c.groups;
  }
  // A definition is as long as its tag.
  const auto drawing =
      entities("0 ATTDEF\n8 0\n40 2\n1\n2 REVISION\n10 -8\n20 0\n11 0\n21 0\n72 1");
  expectPoint(drawing->only<RAttributeDefinitionEntity>().getData().getAlignmentPoint(), 0, 0);
}

TEST(EntityImport, WhatTextsAndReferencesLoseIsTold) {
  // Each case mixes entities that lose something with ones that don't, and the whole list of
  // messages must match. A slant of 360 degrees or \Q0 is upright, 16 in group 90 is no mask but
  // 1, 2 and 3 are. Names of missing blocks are compared without regard to case, so DOOR and Door
  // are named once but counted twice; EMPTY exists and isn't told.
  const struct {
    const char *entities, *told;
  } cases[] = {
      {"0 TEXT\n40 2\n1 A\n51 15\n0 TEXT\n40 2\n1 A\n51 -15\n0 TEXT\n40 2\n1 A\n51 360",
       "2 slanted texts arrive upright"},
      {"0 MTEXT\n40 2\n1 A\n90 1\n63 2\n45 1.5\n0 MTEXT\n40 2\n1 A\n90 16",
       "1 text arrives without the mask behind it"},
      {"0 MTEXT\n40 2\n1 {\\Q15;A}\n0 MTEXT\n40 2\n1 \\Q0;A", "1 slanted text arrives upright"},
      {"0 DIMENSION\n2 *D1\n14 5\n24 0\n0 MTEXT\n40 2\n1 A\n90 2",
       "2 texts arrive without the mask behind them"},
      {"0 INSERT\n2 DOOR\n0 INSERT\n2 Door\n0 INSERT\n2 EMPTY",
       "2 references to missing blocks are empty: \"DOOR\""},
  };
  for (const auto& c : cases) {
    // The block *D1 holds a masked text. It is counted in the case with the dimension, which draws
    // itself with that block, and adds the second of the "2 texts" there. In the other cases no
    // entity uses it and nothing is told about it.
    const auto drawing = Imported::dxf(
        QString("0 SECTION\n2 HEADER\n9 $ACADVER\n1 AC1021\n0 ENDSEC\n0 SECTION\n2 BLOCKS\n"
                "0 BLOCK\n2 EMPTY\n0 ENDBLK\n0 BLOCK\n2 *D1\n0 MTEXT\n40 2\n1 5\n90 3\n0 ENDBLK\n"
                "0 ENDSEC\n0 SECTION\n2 ENTITIES\n%1\n0 ENDSEC")
            .arg(c.entities));
    EXPECT_EQ(drawing->messages.texts, QStringList(c.told));
  }
}

TEST(EntityImport, HatchLoopsOfAllEdgeKinds) {
  // A half disc: a clockwise arc over the top, then the line back.
  const QByteArray halfDisc =
      "0 HATCH\n8 0\n10 0\n20 0\n30 0\n210 0\n220 0\n230 %1\n2 ansi31\n70 0\n71 0\n91 1\n92 1\n93 "
      "2\n"
      "72 2\n10 5\n20 0\n40 2\n50 180\n51 360\n73 0\n"
      "72 1\n10 7\n20 0\n11 3\n21 0\n97 0\n75 0\n76 1\n52 0\n41 1\n77 0\n78 1\n"
      "53 45\n43 0\n44 0\n45 -2\n46 2\n79 0\n98 0";
  // The edge runs clockwise, where the angles are counted the other way: 180 to 360 goes from (3,
  // 0) over (5, 2) to (7, 0). Read anticlockwise it would hang below the line and the box would
  // reach down to -2. From behind, 3 to 7 becomes -7 to -3, and the height stays.
  for (const int side : {1, -1}) {
    const auto drawing = entities(QString(halfDisc).arg(side).toUtf8().constData());
    const RHatchData& hatch = drawing->only<RHatchEntity>().getData();
    EXPECT_EQ(hatch.getPatternName(), "ANSI31");
    EXPECT_EQ(hatch.getCustomPattern().getPatternLines().size(), 1);
    ASSERT_EQ(hatch.getLoopCount(), 1);
    const RBox box = hatch.getBoundingBox();
    expectPoint(box.c1, side > 0 ? 3 : -7, 0);
    expectPoint(box.c2, side > 0 ? 7 : -3, 2);
  }
  const auto polyline = entities(
      "0 HATCH\n8 0\n10 0\n20 0\n30 0\n210 0\n220 0\n230 1\n2 SOLID\n70 1\n71 0\n91 1\n92 3\n72 1\n"
      "73 1\n93 2\n10 0\n20 0\n42 1\n10 4\n20 0\n42 0\n97 0\n75 0\n76 1\n98 0");
  const RHatchData& hatch = polyline->only<RHatchEntity>().getData();
  EXPECT_TRUE(hatch.isSolid());
  // A bulge of 1 is an anticlockwise half circle. From (0, 0) to (4, 0) that runs below the line
  // with radius 2, so the lowest point has y = -2.
  expectPoint(hatch.getBoundingBox().c1, 0, -2);
}

TEST(EntityImport, OldPolylinesLoseTheFrameOfTheirSpline) {
  const auto drawing = entities(
      "0 POLYLINE\n8 0\n66 1\n70 5\n210 0\n220 0\n230 -1\n10 0\n20 0\n30 7\n"
      "0 VERTEX\n8 0\n10 1\n20 0\n42 0.5\n70 8\n0 VERTEX\n8 0\n10 9\n20 9\n70 16\n"
      "0 VERTEX\n8 0\n10 3\n20 1\n70 8\n0 SEQEND\n8 0");
  const RPolyline& line = drawing->only<RPolylineEntity>().getData();
  // Vertices with flag 8 lie on the drawn curve, the one with flag 16 belongs to the spline's
  // frame and is dropped. Flags 5 of the polyline are 1 for closed and 4 for a fitted spline.
  ASSERT_EQ(line.countVertices(), 2);
  EXPECT_TRUE(line.isClosed());
  expectPoint(line.getVertexAt(0), -1, 0, -7);
  // Mirroring turns the direction of an arc, so the bulge changes its sign along with x; with 0.5
  // kept, the arc would curve to the other side.
  EXPECT_EQ(line.getBulgeAt(0), -0.5);
}

TEST(EntityImport, FitPointsOfAClosedSplineCountOnce) {
  const QByteArray spline =
      "0 SPLINE\n8 0\n100 AcDbSpline\n210 0\n220 0\n230 1\n70 0\n71 3\n72 0\n73 0\n74 4\n%1\n"
      "11 0\n21 0\n11 4\n21 0\n11 2\n21 3\n11 0\n21 0";
  // The last fit point repeats the first. With the same tangent at both ends the curve closes
  // smoothly, so it becomes periodic and the repeated point goes, 4 to 3. Without tangents there
  // may be a corner at the join; the spline stays open in kind and keeps its four points.
  for (const bool smooth : {true, false}) {
    const QString tangents = smooth ? "12 1\n22 0\n13 1\n23 0\n" : "";
    const auto drawing = entities(QString(spline).arg(tangents).toUtf8().constData());
    const RSplineData& found = drawing->only<RSplineEntity>().getData();
    EXPECT_EQ(found.isPeriodic(), smooth);
    EXPECT_EQ(found.getFitPoints().size(), smooth ? 3 : 4);
  }
}

TEST(EntityImport, WeightedSplinesKeepTheirShape) {
  // A quarter of a circle.
  const auto drawing = entities(
      "0 SPLINE\n8 0\n100 AcDbSpline\n70 4\n71 2\n72 6\n73 3\n74 0\n40 0\n40 0\n40 0\n40 1\n40 1\n"
      "40 1\n41 1\n41 0.7071067811865476\n41 1\n10 10\n20 0\n10 10\n20 10\n10 0\n20 10");
  const RSplineData& spline = drawing->only<RSplineEntity>().getData();
  const QList<RVector>& points = spline.getFitPoints();
  ASSERT_GT(points.size(), 5);
  // Control points (10, 0), (10, 10), (0, 10) with a middle weight of the root of one half
  // describe an exact circle of radius 10. The weights must have gone into the points found: with
  // equal weights the middle of the curve would lie at (7.5, 7.5), about 10.6 from the centre.
  for (const RVector& p : points) EXPECT_NEAR(p.getMagnitude(), 10, 1e-9);
  expectPoint(spline.getTangentAtStart(), 0, 1);
}

TEST(EntityImport, WeightedSplinesMayBeginWithTheSamePointTwice) {
  const auto drawing = entities(
      "0 SPLINE\n8 0\n100 AcDbSpline\n70 4\n71 2\n72 7\n73 4\n74 0\n40 0\n40 0\n40 0\n40 1\n40 2\n"
      "40 2\n40 2\n41 1\n41 0.5\n41 1\n41 1\n10 5\n20 0\n10 5\n20 0\n10 5\n20 9\n10 0\n20 9\n"
      "0 SPLINE\n8 0\n100 AcDbSpline\n70 4\n71 2\n72 6\n73 3\n74 0\n40 0\n40 0\n40 0\n40 1\n40 1\n"
      "40 1\n41 1\n41 0.5\n41 1\n10 0\n20 0\n10 8\n20 0\n10 8\n20 0");
  const auto splines = drawing->all<RSplineEntity>();
  ASSERT_EQ(splines.size(), 2);
  // The first two control points coincide, so their difference gives no direction; it has to come
  // from the next point that differs, (5, 9), straight up. The second spline has the same at its
  // end, where the direction is that from (0, 0) to (8, 0).
  expectPoint(splines[0]->getData().getTangentAtStart(), 0, 1);
  expectPoint(splines[1]->getData().getTangentAtEnd(), 1, 0);
  for (const RVector& p : splines[1]->getData().getFitPoints()) EXPECT_NEAR(p.y, 0, 1e-9);
}

// Its style has the size of the document and leaves the rest to the scale of annotations.
TEST(EntityImport, DimensionsAreAsLargeAsTheyWereDrawn) {
  const auto drawing = Imported::dxf(
      "0 SECTION\n2 HEADER\n9 $ACADVER\n1 AC1021\n9 $DIMTXT\n40 0.2\n0 ENDSEC\n"
      "0 SECTION\n2 BLOCKS\n0 BLOCK\n8 0\n2 *D1\n10 0\n20 0\n"
      "0 MTEXT\n8 0\n100 AcDbEntity\n100 AcDbMText\n10 5\n20 5\n40 10\n1 12\n"
      "0 ENDBLK\n0 ENDSEC\n"
      "0 SECTION\n2 ENTITIES\n0 DIMENSION\n8 0\n100 AcDbEntity\n100 AcDbDimension\n2 *D1\n"
      "10 12\n20 5\n70 1\n100 AcDbAlignedDimension\n13 0\n23 0\n14 12\n24 0\n"
      "1001 ACAD\n1000 DSTYLE\n1002 {\n1070 40\n1040 0\n1070 3\n1000 <> all around\n1002 }\n"
      "0 ENDSEC");
  const RDimAlignedData& dimension = drawing->only<RDimAlignedEntity>().getData();
  const double textHeight = drawing->document.getKnownVariable(KV::DIMTXT).toDouble();
  // The override of the scale is 0, so the size can't be read from the style. It is found from the
  // drawn block, whose text is 10 high: scale times text height must give 10, which for a height
  // of 0.2 is a scale of 50.
  EXPECT_NEAR(dimension.getDimScale() * textHeight, 10, 1e-9);
  // The override of the text pattern takes effect too: <> stands for the measured 12, from (0, 0)
  // to (12, 0).
  EXPECT_EQ(dimension.getMeasurement(), "12.0000 all around");
}

TEST(EntityImport, DimensionsTakeTheirPointsAndOverrides) {
  const auto drawing = entities(
      // Rotated by 90 degrees, twice as large as the document's, with a text moved by the user.
      "0 DIMENSION\n8 0\n100 AcDbEntity\n100 AcDbDimension\n10 7\n20 3\n11 8\n21 2\n70 128\n"
      "1 <> mm\n3 Standard\n100 AcDbAlignedDimension\n13 1\n23 0\n14 5\n24 3\n50 90\n"
      "100 AcDbRotatedDimension\n"
      "1001 ACAD\n1000 DSTYLE\n1002 {\n1070 40\n1040 2.0\n1070 144\n1040 25.4\n1002 }\n"
      "0 DIMENSION\n8 0\n100 AcDbEntity\n100 AcDbDimension\n10 2\n20 2\n70 5\n3 Standard\n"
      "100 AcDb3PointAngularDimension\n13 4\n23 0\n14 0\n24 4\n15 0\n25 0");
  const RDimRotatedData& d = drawing->only<RDimRotatedEntity>().getData();
  EXPECT_NEAR(d.getRotation(), RMath::Pi / 2, 1e-9);
  expectPoint(d.getExtensionPoint1(), 1, 0);
  expectPoint(d.getExtensionPoint2(), 5, 3);
  expectPoint(d.getDefinitionPoint(), 7, 3);
  EXPECT_TRUE(d.hasCustomTextPosition());
  EXPECT_EQ(d.getText(), "<> mm");
  // The overrides sit in the extended data as pairs of variable number and value: 40 is the scale,
  // 144 the factor for lengths. The angular dimension has none, and its own scale is 0, not 1.
  EXPECT_EQ(d.getDimScale(false), 2);
  EXPECT_EQ(d.getLinearFactor(), 25.4);
  const RDimAngularData& angular = drawing->only<RDimAngularEntity>().getData();
  // The vertex is the origin, with the sides towards (4, 0) and (0, 4).
  EXPECT_NEAR(angular.getMeasuredValue(), RMath::Pi / 2, 1e-9);
  EXPECT_EQ(angular.getDimScale(false), 0);
}

TEST(EntityImport, MirroredDimensionsMeasureTheSame) {
  const QByteArray behind = "210 0\n220 0\n230 -1\n";
  const auto drawing = entities(
      // 30 degrees up to the left, between points that lie 5 apart that way.
      ("0 DIMENSION\n8 0\n10 0\n20 9\n70 0\n50 30\n13 0\n23 0\n14 -4.330127018922193\n24 2.5\n" +
       behind +
       // Between the axes; the point on the arc is the only one that is mirrored in the file.
       "0 DIMENSION\n8 0\n10 0\n20 9\n70 2\n13 0\n23 0\n14 -9\n24 0\n15 0\n25 0\n16 3\n26 3\n" +
       behind)
          .constData());
  // The measured points are in world coordinates and must not be mirrored, but the rotation of 30
  // degrees is, to 150. The distance along that direction is 5; along an unmirrored 30 degrees it
  // would be 2.5.
  EXPECT_NEAR(drawing->only<RDimRotatedEntity>().getData().getMeasuredValue(), 5, 1e-9);
  // Group 16 is given in the plane of the dimension, so (3, 3) arrives at (-3, 3). The point in
  // group 10 has x = 0, and mirroring wouldn't show there.
  expectPoint(drawing->only<RDimAngularEntity>().getData().getDimArcPosition(), -3, 3);
}

TEST(EntityImport, DimensionsOfHeightsKeepTheirValue) {
  const auto drawing = entities(
      "0 DIMENSION\n8 0\n10 5\n20 0\n30 23\n70 0\n1 H=<>\n3 Standard\n13 0\n23 7\n33 0\n14 0\n24 "
      "7\n"
      "34 23\n50 90\n210 0\n220 -1\n230 0\n1001 ACAD\n1000 DSTYLE\n1002 {\n1070 271\n1070 0\n1002 "
      "}");
  // The two points differ in z alone, 0 and 23, and fall together when seen from above, where the
  // distance is 0. The value therefore has to be worked out before the drawing is flattened and
  // kept in the text. The override 271 asks for no decimals, hence 23 without a point.
  EXPECT_EQ(drawing->only<RDimRotatedEntity>().getData().getMeasurement(), "H=23");
}

TEST(EntityImport, NegativeFactorsOfDimensionsHoldOnSheetsOnly) {
  const QByteArray dimension =
      "0 DIMENSION\n8 0\n67 %1\n10 7\n20 3\n70 1\n3 Standard\n13 1\n23 0\n14 5\n24 0\n"
      "1001 ACAD\n1000 DSTYLE\n1002 {\n1070 144\n1040 -48\n1002 }\n";
  const auto drawing = entities((QString(dimension).arg(0) + QString(dimension).arg(1)).toUtf8());
  // Both dimensions carry the factor -48 and differ in group 67, which puts the second on the
  // sheet. In the model the negative factor is ignored and 1 holds; on the sheet its size without
  // the sign counts.
  for (const auto& [block, factor] : {std::pair("*Model_Space", 1.0), {"*Paper_Space", 48.0}}) {
    EXPECT_EQ(drawing->only<RDimAlignedEntity>(block).getData().getLinearFactor(), factor);
  }
}

// The block of a dimension is drawn in the dimension's own plane.
TEST(EntityImport, LengthsOfArcsArriveWhereTheyAreSeen) {
  const auto drawing = Imported::dxf(
      "0 SECTION\n2 BLOCKS\n0 BLOCK\n8 0\n2 *D1\n70 1\n0 LINE\n8 0\n10 1\n20 2\n11 3\n21 4\n"
      "0 ENDBLK\n0 ENDSEC\n0 SECTION\n2 ENTITIES\n0 ARC_DIMENSION\n8 0\n100 AcDbEntity\n"
      "100 AcDbDimension\n2 *D1\n10 -2\n20 2\n11 1\n21 1\n31 -5\n70 5\n210 0\n220 0\n230 -1\n"
      "100 AcDbArcDimension\n13 -4\n23 0\n14 0\n24 4\n15 0\n25 0\n0 ENDSEC");
  const RLineData& line = drawing->only<RLineEntity>().getData();
  // The length of an arc arrives as the line drawn in its block. Seen from behind, x changes its
  // sign, and the elevation of -5, found in the dimension's text point, becomes a height of 5.
  expectPoint(line.getStartPoint(), -1, 2, 5);
  expectPoint(line.getEndPoint(), -3, 4, 5);
}

// Some programs give the drawn forms of dimensions ordinary names, or let two dimensions share one;
// others insert a block with such a name.
TEST(EntityImport, OnlyDrawnFormsOfDimensionsAreTreatedAsSuch) {
  const QString block =
      "0 BLOCK\n8 0\n2 %1\n70 0\n10 0\n20 0\n0 LINE\n8 0\n10 0\n20 0\n11 1\n21 0\n"
      "0 ENDBLK\n8 0\n";
  const QString dimension = "0 DIMENSION\n8 0\n2 %1\n10 7\n20 3\n70 1\n13 1\n23 0\n14 5\n24 3\n";
  // *D3 is inserted like an ordinary block, *D1 serves two dimensions and *D4 none. The groups 210
  // to 230 at the end belong to the last dimension, which makes it the one seen from behind.
  const QString pairs = "0 SECTION\n2 BLOCKS\n" + block.arg("Drawn") + block.arg("*D1") +
                        block.arg("*D2") + block.arg("*D3") + block.arg("*D4") +
                        "0 ENDSEC\n0 SECTION\n2 ENTITIES\n0 INSERT\n8 0\n2 *D3\n10 0\n20 0\n" +
                        dimension.arg("Drawn") + dimension.arg("*D1") + dimension.arg("*D1") +
                        dimension.arg("*D2") + "210 0\n220 0\n230 -1\n0 ENDSEC";
  // The guard also runs when an ASSERT leaves the test early; otherwise the setting would stay on
  // for the tests that follow.
  const auto restore =
      qScopeGuard([] { RSettings::setValue("DxfDwg/ImportRecomputedDimBlocks", false); });
  for (const bool withDrawnForms : {false, true}) {
    RSettings::setValue("DxfDwg/ImportRecomputedDimBlocks", withDrawnForms);
    const auto drawing = Imported::dxf(pairs);
    const RBlockReferenceData& reference = drawing->only<RBlockReferenceEntity>().getData();
    const QString ordinary = drawing->document.getBlockName(reference.getReferencedBlockId());
    // The inserted block needs a new name, since *D marks the drawn form of a dimension. Its line
    // must have come with it, whatever the setting says.
    EXPECT_EQ(ordinary.left(2), "*U");
    EXPECT_EQ(drawing->all<RLineEntity>(ordinary).size(), 1);
    EXPECT_EQ(drawing->document.getBlockId("Drawn"), RObject::INVALID_ID);

    const auto dimensions = drawing->all<RDimAlignedEntity>();
    ASSERT_EQ(dimensions.size(), 4);
    for (const RDimAlignedEntity* d : dimensions) {
      const QString drawn = d->getData().getDimBlockName();
      EXPECT_EQ(drawn.startsWith("*D"), withDrawnForms);
      if (!withDrawnForms) continue;
      const RLineData& line = drawing->only<RLineEntity>(drawn).getData();
      // One is seen from behind.
      expectPoint(line.getEndPoint(), d == dimensions.last() ? -1 : 1, 0);
    }
  }
}

TEST(EntityImport, ConstantAttributesAreTextsOfTheirBlock) {
  QString definitions;
  // Bit 1 hides an attribute and bit 2 makes it constant. Only the value with flag 2 becomes a
  // text; 3 is constant but hidden, and as a text it would be seen, so it remains a definition
  // like 0 and 1.
  for (const char* flags : {"0", "1", "2", "3"})
    definitions +=
        QString("0 ATTDEF\n8 0\n10 4\n20 1\n40 1\n1 value %1\n2 TAG%1\n70 %1\n").arg(flags);
  const auto drawing =
      Imported::dxf("0 SECTION\n2 BLOCKS\n0 BLOCK\n8 0\n2 Lamp\n70 2\n10 0\n20 0\n" + definitions +
                    "0 ENDBLK\n8 0\n0 ENDSEC");
  const auto texts = drawing->all<RTextEntity>("Lamp");
  ASSERT_EQ(texts.size(), 1);
  EXPECT_EQ(texts[0]->getData().getText(), "value 2");
  EXPECT_EQ(drawing->all<RAttributeDefinitionEntity>("Lamp").size(), 3);
}

TEST(EntityImport, MultileadersBecomeALeaderForEachLineAndAText) {
  const auto drawing = Imported::dxf(
      "0 SECTION\n2 HEADER\n9 $ACADVER\n1 AC1021\n0 ENDSEC\n0 SECTION\n2 ENTITIES\n"
      "0 MULTILEADER\n5 B7\n100 AcDbEntity\n8 Notes\n100 AcDbMLeader\n300 CONTEXT_DATA{\n41 2\n290 "
      "1\n304 Oak\n"
      "12 14\n22 6\n32 0\n90 -1023410175\n296 0\n302 LEADER{\n290 1\n291 1\n10 10\n20 5\n30 0\n11 "
      "1\n21 0\n31 0\n90 0\n40 3\n"
      "304 LEADER_LINE{\n10 0\n20 0\n30 0\n91 0\n305 }\n304 LEADER_LINE{\n10 0\n20 9\n30 0\n91 "
      "1\n305 }\n"
      "303 }\n301 }\n291 1\n172 2\n292 1\n0 ENDSEC");
  EXPECT_EQ(drawing->all<RPolylineEntity>().size(), 1) << "the frame of the text";
  const auto leaders = drawing->all<RLeaderEntity>();
  ASSERT_EQ(leaders.size(), 2);
  expectPoint(leaders[1]->getData().getVertexAt(0), 0, 9);
  // The leader line itself ends at (10, 5), and the dogleg goes on 3 to the right, giving (13, 5).
  // Both lines share that end but start at their own points, (0, 0) and (0, 9).
  expectPoint(leaders[1]->getData().getEndPoint(), 13, 5);  // behind the dogleg
  const RTextEntity& text = drawing->only<RTextEntity>();
  EXPECT_EQ(text.getData().getText(), "Oak");
  EXPECT_EQ(text.getColor(), RColor(255, 0, 0));  // its own
  EXPECT_EQ(text.getHandle(), 0xB7u);
  EXPECT_EQ(drawing->document.getLayerName(text.getLayerId()), "Notes");
}

TEST(EntityImport, BalloonsOfMultileadersAreBlockReferencesWithTheirNumber) {
  // The place holders are the handle, the block, the colour and the second attribute's definition.
  // The first call of arg fills %1 and %2 at once, and each later one fills the lowest number
  // left, so the order of the calls matters.
  const QString balloon =
      "0 MULTILEADER\n5 %1\n100 AcDbEntity\n8 Notes\n62 3\n100 AcDbMLeader\n300 CONTEXT_DATA{\n"
      "290 0\n296 1\n341 %2\n14 0\n24 0\n34 1\n15 10\n25 20\n35 0\n16 2\n26 2\n36 2\n"
      "46 1.5707963267948966\n93 %3\n301 }\n172 1\n"
      "330 A2\n177 1\n44 0\n302 7\n330 %4\n177 2\n44 0\n302 8\n";
  // The highest byte tells the kind of colour and the lowest the index: red is 0xC3000001, byLayer
  // 0xC0000000 and byBlock 0xC1000000.
  const int red = -1023410175, byLayer = -1073741824, byBlock = -1056964608;
  const auto drawing = Imported::dxf(
      "0 SECTION\n2 HEADER\n9 $ACADVER\n1 AC1021\n0 ENDSEC\n0 SECTION\n2 TABLES\n"
      "0 TABLE\n2 BLOCK_RECORD\n0 BLOCK_RECORD\n5 B1\n2 Balloon\n0 ENDTAB\n0 ENDSEC\n"
      "0 SECTION\n2 BLOCKS\n0 BLOCK\n8 0\n2 Balloon\n70 2\n10 1\n20 1\n"
      "0 CIRCLE\n8 0\n10 1\n20 1\n40 5\n"
      "0 ATTDEF\n5 A2\n8 0\n62 0\n10 4\n20 1\n40 0.5\n1 ?\n72 1\n11 4\n21 1\n2 ITEM\n70 0\n"
      "0 ATTDEF\n5 A3\n8 0\n62 5\n10 1\n20 1\n40 0.5\n1 ?\n2 SHEET\n70 1\n"
      "0 ENDBLK\n8 0\n0 ENDSEC\n0 SECTION\n2 ENTITIES\n" +
      balloon.arg("C1", "B1").arg(red).arg("A3") + balloon.arg("C2", "B1").arg(byLayer).arg("EE") +
      balloon.arg("C3", "B1").arg(byBlock).arg("A3") + balloon.arg("C4", "EE").arg(red).arg("A3") +
      "0 ENDSEC");
  EXPECT_EQ(drawing->messages.texts, QStringList({"attribute of MULTILEADER NOT imported",
                                                  "block of MULTILEADER NOT imported"}));
  const auto references = drawing->all<RBlockReferenceEntity>();
  // C4 names a block EE that isn't there and gives no reference at all. C2 has a good block but a
  // missing definition, so it loses one attribute: 2 + 1 + 2 are the five counted below.
  ASSERT_EQ(references.size(), 3);
  const RBlockReferenceData& data = references[0]->getData();
  EXPECT_EQ(data.getReferencedBlockName(), "Balloon");
  expectPoint(data.getPosition(), 10, 20);
  expectPoint(data.getScaleFactors(), 2, 2, 2);
  EXPECT_NEAR(data.getRotation(), RMath::Pi / 2, 1e-9);
  EXPECT_EQ(references[0]->getHandle(), 0xC1u);
  EXPECT_EQ(drawing->document.getLayerName(references[0]->getLayerId()), "Notes");
  EXPECT_EQ(references[0]->getColor(), RColor(255, 0, 0));
  EXPECT_EQ(references[1]->getColor(), RColor(RColor::ByLayer));
  // By block means the colour of the multileader itself, which is 3, green.
  EXPECT_EQ(references[2]->getColor(), RColor(0, 255, 0));

  const auto attributes = drawing->all<RAttributeEntity>();
  ASSERT_EQ(attributes.size(), 5);
  const RAttributeData& item = attributes[0]->getData();
  EXPECT_EQ(attributes[0]->getParentId(), references[0]->getId());
  EXPECT_EQ(item.getTag(), "ITEM");
  EXPECT_EQ(item.getText(), "7");
  // The definition stands at (4, 1) and the block's base at (1, 1). The 3 between them become 6 by
  // the scale of 2 and point upwards after a quarter turn, so (10, 20) leads to (10, 26).
  expectPoint(item.getAlignmentPoint(), 10, 26);  // 3 beside the base point
  EXPECT_NEAR(item.getAngle(), RMath::Pi / 2, 1e-9);
  EXPECT_NEAR(item.getTextHeight(), 1, 1e-9);
  EXPECT_EQ(attributes[0]->getColor(), RColor(255, 0, 0));  // as the block
  EXPECT_EQ(attributes[1]->getColor(), RColor(0, 0, 255));  // its own
  EXPECT_EQ(attributes[1]->getData().getText(), "8");
  EXPECT_TRUE(attributes[1]->getData().isInvisible());
}

TEST(EntityImport, ImagesHaveThePixelAsUnit) {
  const QString pairs = R"(
      0 SECTION
      2 HEADER
      9 $ACADVER
      1 AC1015
      0 ENDSEC
      0 SECTION
      2 ENTITIES
      0 IMAGE
      5 A1
      8 0
      100 AcDbEntity
      100 AcDbRasterImage
      10 1
      20 2
      30 0
      11 0.1
      21 0
      31 0
      12 0
      22 0.2
      32 0
      13 200
      23 100
      340 B1
      280 1
      281 60
      282 40
      283 10
      71 1
      91 2
      14 -0.5
      24 -0.5
      14 %1
      24 99.5
      0 IMAGE
      5 A2
      8 0
      100 AcDbEntity
      100 AcDbRasterImage
      10 1
      20 2
      30 0
      13 0
      23 0
      340 B1
      0 ENDSEC
      0 SECTION
      2 OBJECTS
      0 IMAGEDEF
      5 B1
      100 AcDbRasterImageDef
      1 site.png
      10 200
      20 100
      0 ENDSEC)";
  const QString missing =
      "1 picture is missing or can't be read, only the place is kept: \"site.png\"";
  const QString noPixels = "1 picture without pixels NOT imported";
  // Pixels are counted from their centres, so a clip that covers the whole picture of 200 by 100
  // goes from -0.5 to 199.5 and 99.5. Ending at 150 it cuts something off and is told; ending at
  // 199.5 it is no clip. The second picture has a size of zero and is left out both times.
  EXPECT_EQ(Imported::dxf(pairs.arg(150))->messages.texts,
            QStringList({missing, "1 clipped picture arrives whole", noPixels}));
  const auto drawing = Imported::dxf(pairs.arg(199.5));
  EXPECT_EQ(drawing->messages.texts, QStringList({missing, noPixels}));
  const RImageData& image = drawing->only<RImageEntity>().getData();
  EXPECT_EQ(image.getFileName(), "site.png");
  expectPoint(image.getInsertionPoint(), 1, 2);
  expectPoint(image.getUVector(), 0.1, 0);
  expectPoint(image.getVVector(), 0, 0.2);
  EXPECT_EQ(image.getBrightness(), 60);
  // From (1, 2), 200 pixels of 0.1 and 100 pixels of 0.2 lead to (21, 22). The vectors are for one
  // pixel, not for the whole picture.
  expectPoint(image.getBoundingBox().c2, 21, 22);
}

// The recorded calls that show an entity of an unknown class.
class Picture {
 public:
  // The 8 bytes stand before the first call. They stay zero, so the reader can't depend on a size
  // or a number of calls given there.
  Picture() { bytes_.zeros(8); }
  // Appends one call: its size, its kind and its data. The data are an optional count, then the
  // numbers as doubles, then closing words. A count of -1 writes none, since 0 could be a real
  // count. The size includes the 8 bytes of size and kind, so three points with their count give 4
  // + 72 + 8 = 84.
  void call(uint32_t kind, std::initializer_list<double> numbers, int count = -1,
            std::initializer_list<uint32_t> end = {}) {
    OdByteWriter data;
    if (count >= 0) data.u32(uint32_t(count));
    for (double d : numbers) data.f64(d);
    for (uint32_t word : end) data.u32(word);
    bytes_.u32(uint32_t(data.bytes.size()) + 8);
    bytes_.u32(kind);
    bytes_.put(data.bytes.data(), data.bytes.size());
  }
  QSharedPointer<Imported> import() const {
    const QByteArray bytes(reinterpret_cast<const char*>(bytes_.bytes.data()),
                           int(bytes_.bytes.size()));
    // The calls travel as hexadecimal digits in group 310, while group 92 gives their number of
    // bytes, not of digits. Layer and colour of the entity are set here, as the parts of the
    // picture are expected to take them over.
    return Imported::dxf(
        QString("0 SECTION\n2 HEADER\n9 $ACADVER\n1 AC1015\n0 ENDSEC\n0 SECTION\n2 ENTITIES\n"
                "0 ACAD_PROXY_ENTITY\n5 77\n100 AcDbEntity\n8 Far\n62 1\n92 %1\n310 %2\n100 "
                "AcDbForeign\n0 ENDSEC")
            .arg(bytes.size())
            .arg(QString(bytes.toHex())));
  }

 private:
  OdByteWriter bytes_;
};

TEST(EntityImport, PicturesOfUnknownEntities) {
  Picture p;
  p.call(29, {1, 0, 0, 5, 0, 1, 0, 5, 0, 0, 1, 0, 0, 0, 0, 1});  // push: moved by (5, 5)
  p.call(6, {0, 0, 0, 10, 0, 0, 10, 10, 0}, 3);                  // polyline
  p.call(31, {});                                                // pop
  p.call(7, {0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0}, 4);            // polygon
  p.call(7, {0, 0, 0, 1, 0, 0, 2, 1, 0, 1, 2, 0, 0, 1, 0}, 5);
  p.call(4, {0, 0, 0, 2, 0, 0, -1, 1, 0, 0, RMath::Pi / 2}, -1, {0});      // arc from below
  p.call(10, {0, 0, 0, 0, 0, 1, 1, 0, 0, 1, 1, 0}, -1, {'h' | 'i' << 8});  // text
  const auto drawing = p.import();
  const RPolylineEntity& line = drawing->only<RPolylineEntity>();
  // The matrix is written row by row with the shift at the end of each row, so (10, 10) arrives at
  // (15, 15). The polygons come after the pop and must stand unmoved.
  expectPoint(line.getData().getVertexAt(2), 15, 15);
  EXPECT_EQ(line.getColor(), RColor(255, 0, 0));
  EXPECT_EQ(drawing->document.getLayerName(line.getLayerId()), "Far");
  // A solid stores its last two corners crosswise: the polygon's fourth corner (0, 1) is found at
  // index 2, and (1, 1) at 3. Polygons with more than four corners, like the next one, become a
  // hatch.
  expectPoint(drawing->only<RSolidEntity>().getData().getVertexAt(2), 0, 1);
  EXPECT_EQ(drawing->all<RHatchEntity>().size(), 1);
  // The normal of the arc points down, so its quarter turn runs clockwise when seen from above.
  EXPECT_NEAR(drawing->only<RArcEntity>().getData().getSweep(), -RMath::Pi / 2, 1e-9);
  EXPECT_EQ(drawing->messages.texts,
            QStringList("1 text in objects of other programs NOT imported"));
}

TEST(EntityImport, CurvesAndFacesOfSuchPicturesFollowTheirMatrix) {
  Picture p;
  p.call(29, {0, -2, 0, 10, 2, 0, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1});  // (x, y) to (10 - 2 y, 2 x)
  p.call(2, {1, 1, 0, 3, 0, 0, 1});                                // circle by centre and radius
  p.call(3, {4, 1, 0, 1, 4, 0, -2, 1, 0});                         // the same by three points
  p.call(5, {4, 1, 0, 1, 4, 0, -2, 1, 0}, -1, {0});                // its upper half
  p.call(9, {0, 0, 0, 1, 0, 0, 1, 1, 0}, 3, {4, 3, 0, 1, 2});      // shell of one triangle
  p.call(12, {1, 1, 0, 2, 1, 0});                                  // construction line
  p.call(13, {1, 1, 0, 2, 1, 0});                                  // ray
  const auto drawing = p.import();
  EXPECT_EQ(drawing->messages.texts, QStringList());
  ASSERT_EQ(drawing->all<RCircleEntity>().size(), 2);
  for (const RCircleEntity* circle : drawing->all<RCircleEntity>()) {
    // The centre (1, 1) goes to (10 - 2, 2) = (8, 2), and the radius of 3 doubles. The three
    // points (4, 1), (1, 4) and (-2, 1) lie on the same circle, so both calls must agree.
    expectPoint(circle->getData().getCenter(), 8, 2);
    EXPECT_NEAR(circle->getData().getRadius(), 6, 1e-9);
  }
  // The arc's second point (1, 4) lies halfway and arrives at (2, 2). This also tells the right
  // half of the circle from the other one, whose middle would be (14, 2).
  expectPoint(drawing->only<RArcEntity>().getData().getMiddlePoint(), 2, 2);
  expectPoint(drawing->only<RSolidEntity>().getData().getVertexAt(2), 8, 2);
  // The points (1, 1) and (2, 1) become (8, 2) and (8, 4), a line straight up. The construction
  // line goes both ways and passes (8, -50); the ray starts at (8, 2), so it is tested at a point
  // above.
  EXPECT_NEAR(drawing->only<RXLineEntity>().getData().getDistanceTo({8, -50}), 0, 1e-9);
  EXPECT_NEAR(drawing->only<RRayEntity>().getData().getDistanceTo({8, 50}), 0, 1e-9);
}

TEST(EntityImport, TurnedViewsKeepTheirMiddle) {
  const QString pairs =
      "0 SECTION\n2 HEADER\n9 $ACADVER\n1 AC1015\n0 ENDSEC\n0 SECTION\n2 ENTITIES\n"
      "0 VIEWPORT\n5 A1\n100 AcDbEntity\n67 1\n8 0\n100 AcDbViewport\n10 5\n20 4\n40 3\n41 2\n"
      "69 2\n12 10\n22 20\n16 0\n26 0\n36 1\n17 100\n27 0\n37 0\n45 40\n51 %1\n0 ENDSEC";
  for (const int degrees : {0, 90}) {
    const auto drawing = Imported::dxf(pairs.arg(degrees));
    const RViewportData& viewport = drawing->only<RViewportEntity>("*Paper_Space").getData();
    // The middle is given in the turned view. A twist of 90 degrees takes (10, 20) to (20, -10),
    // while the target stays as it is. The turned view gives one message, the straight one none.
    expectPoint(viewport.viewCenter, degrees ? 20 : 10, degrees ? -10 : 20);
    expectPoint(viewport.viewTarget, 100, 0);
    EXPECT_EQ(drawing->messages.texts.size(), degrees ? 1 : 0);
  }
}

TEST(EntityImport, WhatAViewOnASheetHidesOfTheModelIsTold) {
  const auto viewport = [](int status, const char* frozenLayer) {
    return QString(
               "0 VIEWPORT\n100 AcDbEntity\n67 1\n8 0\n100 AcDbViewport\n40 3\n41 2\n69 2\n"
               "45 2\n%1\n90 %2\n")
        .arg(frozenLayer, QString::number(status));
  };
  const auto drawing = Imported::dxf(
      "0 SECTION\n2 HEADER\n9 $ACADVER\n1 AC1015\n0 ENDSEC\n0 SECTION\n2 TABLES\n0 TABLE\n2 LAYER\n"
      "0 LAYER\n5 A1\n100 AcDbSymbolTableRecord\n100 AcDbLayerTableRecord\n2 Walls\n62 1\n"
      "0 LAYER\n5 A2\n100 AcDbSymbolTableRecord\n100 AcDbLayerTableRecord\n2 Empty\n62 1\n"
      "0 ENDTAB\n0 ENDSEC\n0 SECTION\n2 ENTITIES\n0 LINE\n8 Walls\n11 1\n" +
      viewport(0, "331 A1") + viewport(0x20000, "331 A2") + "0 ENDSEC");
  // The first view hides the layer Walls, which has a line in the model, so something shows that
  // shouldn't, and it is told. The second hides a layer with nothing on it and is switched off
  // itself, so it doesn't count.
  const auto viewports = drawing->all<RViewportEntity>("*Paper_Space");
  ASSERT_EQ(viewports.size(), 2);
  EXPECT_FALSE(viewports[0]->getData().isHidden());
  EXPECT_TRUE(viewports[1]->getData().isHidden()) << "it is switched off";
  EXPECT_EQ(drawing->messages.texts,
            QStringList("1 view on a sheet shows layers that are hidden there"));
}

TEST(EntityImport, OnlyTheViewportOfTheSheetItselfIsLeftOut) {
  // Reads a sheet with two viewports and returns how many arrive. Group 69 of the first varies,
  // and number 1 marks the sheet's own view, which is no entity to draw. The decision rests on
  // that number, not on being first: with 2 both are kept.
  const auto viewports = [](const QString& number) {
    return Imported::dxf("0 SECTION\n2 ENTITIES\n0 VIEWPORT\n67 1\n40 9\n41 6\n69 " + number +
                         "\n0 VIEWPORT\n67 1\n40 3\n41 2\n69 3\n0 ENDSEC\n")
        ->all<RViewportEntity>("*Paper_Space")
        .size();
  };
  EXPECT_EQ(viewports("1"), 1);
  EXPECT_EQ(viewports("2"), 2);  // other programs write none
}

}  // namespace
