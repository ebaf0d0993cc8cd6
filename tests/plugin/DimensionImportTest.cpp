// Dimensions and leaders with settings of their own, for a host that has one set for all.
#include "host/entities/RDimensionEntity.h"
#include "host/entities/RShapeEntities.h"
#include "tests/plugin/Import.h"

namespace {

// 12 units long, with variables of its own: "271 1070 1" for one decimal.
QString dimension(const QStringList& variables, const QString& text = {}) {
  // Each entry is cut at its first space into two groups: "271 1070 1" becomes "1070 271" and
  // "1070 1", the variable and then its value under the value's own group code. Later spaces stay,
  // so "3 1000 <> mm" keeps its text whole.
  QString own;
  for (const QString& v : variables)
    own += "1070 " + v.section(' ', 0, 0) + '\n' + v.section(' ', 1) + '\n';
  // It measures from (0, 0) to (12, 0), with its line at a height of 5. An empty text leaves the
  // measured number to be shown. The braces are written even without variables. Where a variable
  // is given twice the later value counts, and the tests below use that to override the usual
  // settings.
  return "0 DIMENSION\n8 0\n100 AcDbEntity\n100 AcDbDimension\n10 12\n20 5\n70 1\n1 " + text +
         "\n100 AcDbAlignedDimension\n13 0\n23 0\n14 12\n24 0\n"
         "1001 ACAD\n1000 DSTYLE\n1002 {\n" +
         own + "1002 }\n";
}

// The DIMDEC of 6 is what remains where no dimension brings decimals of its own. Both arguments
// must end in a line break, since the end of their section is appended directly behind them.
QSharedPointer<Imported> drawing(const QString& entities, const QString& blocks = {}) {
  return Imported::dxf(
      "0 SECTION\n2 HEADER\n9 $ACADVER\n1 AC1021\n9 $DIMDEC\n70 6\n0 ENDSEC\n"
      "0 SECTION\n2 BLOCKS\n" +
      blocks + "0 ENDSEC\n0 SECTION\n2 ENTITIES\n" + entities + "0 ENDSEC");
}

TEST(DimensionImport, TheSettingsOfMostDimensionsThatCanBeSeenHold) {
  const QString hidden = "0 BLOCK\n8 0\n2 Detail\n10 0\n20 0\n" +
                         dimension({"271 1070 3"}).repeated(4) + "0 ENDBLK\n8 0\n";
  const QString seen = dimension({"271 1070 1"}).repeated(2) + dimension({"271 1070 2"});
  const QString insert = "0 INSERT\n8 0\n2 Detail\n10 0\n20 0\n";
  const auto decimals = [](const Imported& d) {
    return d.document.getKnownVariable(KV::DIMDEC).toInt();
  };
  // Without an insert the four in the block do not count, and one decimal wins by two to one. With
  // it three decimals win by four to two. If no dimension can be seen, the hidden ones decide, and
  // without dimensions the 6 of the header stays.
  EXPECT_EQ(decimals(*drawing(seen, hidden)), 1);
  EXPECT_EQ(decimals(*drawing(seen + insert, hidden)), 3);
  EXPECT_EQ(decimals(*drawing({}, hidden)), 3);
  EXPECT_EQ(decimals(*drawing({})), 6);
}

TEST(DimensionImport, WhatOneOfThemAloneSaysIsInItsLabel) {
  const QString usual = "271 1070 0";
  // The label is what the dimension stores, empty for the plain number; shown is the result once
  // <> and [] are filled in. From a length of 12, the factor 25.4 makes 304.80, the factor 0.3
  // makes 3.6, and rounding to 5 makes 10. The lower tolerance is subtracted, so 1 is written as
  // -1 and -1 as +1.
  const struct {
    QStringList variables;
    const char *text, *label, *shown;
  } cases[] = {
      {{}, "", "", "12"},
      {{"3 1000 <> mm"}, "", "<> mm", "12 mm"},
      {{"3 1000 <> mm"}, "about <>", "about <> mm", "about 12 mm"},
      {{"170 1070 1", "143 1040 25.4"}, "", "<> []", "12 [304.80]"},
      {{"71 1070 1", "47 1040 0.5", "48 1040 0.5", "272 1070 1"}, "", "<>%%p0.5", u8"12±0.5"},
      // Both tolerances may lie on one side.
      {{"71 1070 1", "47 1040 2", "48 1040 -1", "272 1070 0", "146 1040 0.5"},
       "",
       "<>{\\H0.5x;\\S+2^+1;}",
       "12{\\H0.5x;\\S+2^+1;}"},
      {{"71 1070 1", "47 1040 0", "48 1040 1", "272 1070 0", "146 1040 1"},
       "",
       "<>\\S 0^-1;",
       "12\\S 0^-1;"},
      // The number itself where the host's would be coarser, or read as something else.
      {{"144 1040 0.3", "271 1070 1"}, "", "3.6", "3.6"},
      {{"45 1040 5"}, "", "10", "10"},
      {{"277 1070 4"}, "<> wide", "1' wide", "1' wide"},
  };
  QString all;
  for (const auto& c : cases) all += dimension(QStringList(usual) + c.variables, c.text);
  // The five plain dimensions make sure that what a single case sets stays an exception and does
  // not become the setting of the drawing. They come first, so mid(5) leaves exactly the cases, in
  // their order.
  const auto imported = drawing(dimension({usual}).repeated(5) + all);
  const auto dimensions = imported->all<RDimAlignedEntity>().mid(5);
  // The loop uses one index for dimensions and cases, so a lost or additional dimension has to end
  // the test here.
  ASSERT_EQ(dimensions.size(), int(std::size(cases)));
  for (int i = 0; i < dimensions.size(); ++i) {
    EXPECT_EQ(dimensions[i]->getData().getText(), cases[i].label);
    EXPECT_EQ(dimensions[i]->getData().getMeasurement(), cases[i].shown);
  }
}

TEST(DimensionImport, NoneSaysAnotherNumberThanItsOwn) {
  // 12 times 0.508125 is 6.0975, which four decimals would show in full, so 6.1 has to be written
  // out. 12 times 0.0625 is 0.75: with two decimals this equals 3/4 and the label stays empty, but
  // one decimal cannot show it, so the label says 3/4.
  const struct {
    QStringList usual, own;
    const char *label, *shown;
  } cases[] = {
      {{"271 1070 4"}, {"271 1070 1", "144 1040 0.508125"}, "6.1", "6.1"},
      // Zeros alone are no other number.
      {{"271 1070 1"}, {"271 1070 0"}, "", "12.0"},
      {{"271 1070 0"}, {"271 1070 1"}, "", "12"},
      // Nor is a fraction, unless it says more.
      {{"271 1070 2"}, {"277 1070 5", "271 1070 4", "144 1040 0.0625"}, "", "0.75"},
      {{"271 1070 1"}, {"277 1070 5", "276 1070 2", "271 1070 4", "144 1040 0.0625"}, "3/4", "3/4"},
      {{"277 1070 4", "271 1070 4"},
       {"277 1070 4", "271 1070 0", "144 1040 16.015625"},
       "16'",
       "16'"},
      // Nor does the second unit.
      {{"170 1070 1", "171 1070 2", "271 1070 0"}, {"171 1070 0"}, "12 [305]", "12 [305]"},
  };
  for (const auto& c : cases) {
    // Two dimensions with the usual settings outvote the third. Its own variables follow the usual
    // ones and so replace them; it is the one examined, at index 2.
    const auto imported = drawing(dimension(c.usual).repeated(2) + dimension(c.usual + c.own));
    const RDimAlignedData& data = imported->all<RDimAlignedEntity>().at(2)->getData();
    // In the last two cases the usual settings would show the rest of 16.015625 feet, and 304.80
    // in the brackets. The rounded 16' and [305] therefore have to stand in the label.
    EXPECT_EQ(data.getText(), c.label);
    EXPECT_EQ(data.getMeasurement(), c.shown);
  }
}

// What was drawn on a sheet may be a block by now; what its program measured tells.
TEST(DimensionImport, FactorsOfSheetsHoldWhereTheyWereMeasured) {
  // A negative factor is meant for sheets: 12 units times 7 are 84. Group 42 holds the length the
  // writing program measured, so 84 there tells that the factor was applied, and 12 that it was
  // not.
  const auto measured = [](const char* length) {
    // The pattern would also match the end of "1070 1", so no integer variable passed above may
    // have the value 1, or group 42 would land inside the list of variables too.
    return dimension({"144 1040 -7", "271 1070 0"})
        .replace("70 1\n", QString("70 1\n42 %1\n").arg(length));
  };
  const QString block =
      "0 BLOCK\n8 0\n2 Detail\n10 0\n20 0\n" + measured("84") + measured("12") + "0 ENDBLK\n8 0\n";
  const auto imported = drawing(measured("84"), block);
  QStringList shown;
  for (const char* place : {"Detail", "*Model_Space"})
    for (const RDimAlignedEntity* d : imported->all<RDimAlignedEntity>(place))
      shown << d->getData().getMeasurement();
  // The first two come from the block, where the stored length decides. The last lies in model
  // space and shows 12 although 84 is stored with it, because the factor does not hold there.
  EXPECT_EQ(shown, (QStringList{"84", "12", "12"}));
}

TEST(DimensionImport, AnglesHaveTheDecimalsOfAngles) {
  // The vertex is (0, 0) and the sides go through (4, 0) and (4, 3), so the angle is the arc
  // tangent of 3/4, about 36.870 degrees.
  const QString angle =
      "0 DIMENSION\n8 0\n100 AcDbEntity\n100 AcDbDimension\n10 4\n20 1\n70 5\n"
      "100 AcDb3PointAngularDimension\n13 4\n23 0\n14 4\n24 3\n15 0\n25 0\n"
      "1001 ACAD\n1000 DSTYLE\n1002 {\n1070 179\n1070 %1\n1002 }\n";
  // This fills the place of the value and goes on with a second variable, a text around the
  // number, as the list of variables is still open there.
  const QString words = "1\n1070 3\n1000 about <>";
  // The nine lengths outnumber the five angles but set nothing for angles, so they must not decide
  // their decimals. Among the angles one decimal prevails, by three against one with three
  // decimals and one with none.
  const auto imported = drawing(dimension({}).repeated(9) + angle.arg(1).repeated(2) +
                                angle.arg(3) + angle.arg(0) + angle.arg(words));
  QStringList shown;
  for (const RDimAngularEntity* d : imported->all<RDimAngularEntity>())
    shown << d->getData().getMeasurement();
  EXPECT_EQ(shown, (QStringList{u8"36.9°", u8"36.9°", u8"36.870°", u8"37°", u8"about 36.9°"}));

  // In degrees and minutes.
  const QString half = QString(angle).replace("24 3\n", "24 4\n"), minutes = "%1\n1070 275\n1070 1";
  // With (4, 4) as the second point the angle is 45 degrees. Two finer dimensions outvote the
  // third, which has no decimals of its own and is the one examined.
  const auto whole = drawing(half.arg(minutes.arg(2)).repeated(2) + half.arg(minutes.arg(0)));
  const RDimAngularData& coarse = whole->all<RDimAngularEntity>().at(2)->getData();
  EXPECT_EQ(coarse.getText(), "") << "zeros alone are no other number";
  EXPECT_EQ(coarse.getMeasurement(), u8"45°0'");
}

// The host measures along the axes, has one unit for angles and draws none beyond 180 degrees.
TEST(DimensionImport, WhatTheHostWouldMeasureOtherwiseStays) {
  // The point is (7, 3), but the axes are turned by 90 degrees, so the ordinate is 3 and not 7. It
  // is kept as text, with the six decimals of the header.
  const QString ordinate =
      "0 DIMENSION\n8 0\n100 AcDbEntity\n100 AcDbDimension\n10 0\n20 0\n70 70\n51 -90\n"
      "100 AcDbOrdinateDimension\n13 7\n23 3\n14 7\n24 9\n";
  // The arc passes through (-4, -4), on the far side of the lines to (4, 0) and (0, 4). That makes
  // 270 degrees, or 300 gradians.
  const QString angle =
      "0 DIMENSION\n8 0\n100 AcDbEntity\n100 AcDbDimension\n2 %1\n10 -4\n20 -4\n70 5\n"
      "100 AcDb3PointAngularDimension\n13 4\n23 0\n14 0\n24 4\n15 0\n25 0\n"
      "1001 ACAD\n1000 DSTYLE\n1002 {\n%2 1002 }\n";
  const QString jogged =
      "0 LARGE_RADIAL_DIMENSION\n8 0\n100 AcDbEntity\n100 AcDbDimension\n2 Drawn\n10 0\n20 0\n"
      "70 9\n100 AcDbRadialDimensionLarge\n15 50\n25 0\n13 9\n23 0\n14 20\n24 0\n40 3\n";
  const QString picture =
      "0 BLOCK\n8 0\n2 Drawn\n10 0\n20 0\n0 ARC\n8 0\n10 0\n20 0\n40 5\n50 90\n51 360\n"
      "0 ENDBLK\n8 0\n";
  // The first angle names no block, so there is no picture to take and it stays a dimension with a
  // written number. The second angle and the jogged radius both name one and arrive as its arc,
  // hence two arcs below.
  const auto imported = drawing(
      ordinate + angle.arg("", "1070 275\n1070 2\n") + angle.arg("Drawn", "") + jogged, picture);
  ASSERT_EQ(imported->all<RDimOrdinateEntity>().size(), 1);
  EXPECT_EQ(imported->all<RDimOrdinateEntity>()[0]->getData().getText(), "3.000000");
  ASSERT_EQ(imported->all<RDimAngularEntity>().size(), 1);
  EXPECT_EQ(imported->all<RDimAngularEntity>()[0]->getData().getText(), "300g");
  EXPECT_EQ(imported->all<RArcEntity>().size(), 2);
}

// As a line from a note to its place.
TEST(DimensionImport, WhatMeasuresNothingAndSaysNothingArrivesAsItWasDrawn) {
  // With 4 in the third place both measured points are (4, 5) and the length is zero; with 7 it is
  // 3.
  const QString dimension =
      "0 DIMENSION\n8 0\n100 AcDbEntity\n100 AcDbDimension\n2 %1\n10 4\n20 5\n70 1\n1 %2\n"
      "100 AcDbAlignedDimension\n13 4\n23 5\n14 %3\n24 5\n";
  const QString picture =
      "0 BLOCK\n8 0\n2 Drawn\n10 0\n20 0\n0 LINE\n8 0\n10 4\n20 5\n11 9\n21 9\n0 ENDBLK\n8 0\n"
      "0 BLOCK\n8 0\n2 Unseen\n10 0\n20 0\n0 POINT\n8 Defpoints\n10 4\n20 5\n0 ENDBLK\n8 0\n";
  // The picture is taken when three things meet: no length, a text that is blank apart from its
  // formatting, and a block with something to see. The later cases each break one of them. An
  // empty text does so because it stands for the number, unlike a space.
  const struct {
    const char *block, *text, *end;
    bool isDrawn;
  } cases[] = {{"Drawn", " ", "4", true},   {"Drawn", "{\\H0.5; }", "4", true},
               {"Unseen", " ", "4", false}, {"Drawn", " ", "7", false},
               {"Drawn", "", "4", false},   {"", " ", "4", false}};
  for (const auto& c : cases) {
    const auto imported = drawing(dimension.arg(c.block, c.text, c.end), picture);
    // The flag serves as a count: true means one line and no dimension, false the reverse.
    EXPECT_EQ(imported->all<RLineEntity>().size(), c.isDrawn) << c.block << c.text << c.end;
    EXPECT_EQ(imported->all<RDimAlignedEntity>().size(), !c.isDrawn) << c.block << c.text << c.end;
  }
}

TEST(DimensionImport, ColoursOfStylesAreSeen) {
  // These are the colours of three parts of a dimension. If they agree, the whole entity can have
  // that colour; if one is set alone, the entity stays by layer.
  const QStringList green{"176 1070 3", "177 1070 3", "178 1070 3"};
  const QString leader =
      "0 LEADER\n8 0\n62 %1\n100 AcDbEntity\n100 AcDbLeader\n76 2\n10 0\n20 0\n10 1\n20 1\n"
      "1001 ACAD\n1000 DSTYLE\n1002 {\n1070 176\n1070 %2\n1002 }\n";
  // Both leaders are red themselves. Colour 3 of the style goes before that and gives green, while
  // 0 means by block and leaves the red.
  const auto imported = drawing(dimension(green) + dimension({green[0]}) + leader.arg(1).arg(3) +
                                leader.arg(1).arg(0));
  const auto dimensions = imported->all<RDimAlignedEntity>();
  ASSERT_EQ(dimensions.size(), 2);
  EXPECT_EQ(dimensions[0]->getColor(), RColor(0, 255, 0));
  EXPECT_TRUE(dimensions[1]->getColor().isByLayer());
  const auto leaders = imported->all<RLeaderEntity>();
  ASSERT_EQ(leaders.size(), 2);
  EXPECT_EQ(leaders[0]->getColor(), RColor(0, 255, 0));
  EXPECT_EQ(leaders[1]->getColor(), RColor(255, 0, 0));
}

TEST(DimensionImport, NotesHaveTheirArrowAndALineUnderTheirText) {
  // The line goes from (0, 0) to (10, 5), and a landing of 3 leads on to (13, 5). The text begins
  // further right, at x = 14.
  const auto imported = drawing(
      "0 MULTILEADER\n100 AcDbEntity\n8 0\n100 AcDbMLeader\n300 CONTEXT_DATA{\n41 2\n140 9\n145 1\n"
      "174 6\n175 6\n290 1\n304 Oak\n12 14\n22 6\n13 1\n23 0\n296 0\n302 LEADER{\n290 1\n291 1\n"
      "10 10\n20 5\n11 1\n21 0\n90 0\n40 3\n304 LEADER_LINE{\n10 0\n20 0\n91 0\n305 }\n303 }\n"
      "301 }\n291 1\n172 2\n");
  const auto leaders = imported->all<RLeaderEntity>();
  ASSERT_EQ(leaders.size(), 1);
  const RLeaderData& data = leaders[0]->getData();
  // The arrow's size is the product of both values, so the test leaves open how the 9 is split
  // between them.
  EXPECT_EQ(data.getDimaszOverride() * data.getDimScale(), 9);
  ASSERT_EQ(data.countVertices(), 4);
  expectPoint(data.getVertexAt(2), 13, 5);
  // The last vertex keeps the height of the landing and lies beyond 16, so the line runs on below
  // the text instead of ending before it.
  EXPECT_GT(data.getEndPoint().x, 16);
  EXPECT_NEAR(data.getEndPoint().y, 5, 1e-9);
}

// Releases before R13 have no others.
TEST(DimensionImport, OldDrawingsWriteDimensionsInTheirOwnUnits) {
  const QString entities = "0 DIMENSION\n8 0\n10 9\n20 5\n70 1\n13 0\n23 0\n14 30.5\n24 0\n";
  const auto shown = [&](const QString& header) {
    const auto d = Imported::dxf(
        "0 SECTION\n2 HEADER\n9 $ACADVER\n1 AC1009\n9 $LUNITS\n70 4\n"
        "9 $LUPREC\n70 1\n" +
        header + "0 ENDSEC\n0 SECTION\n2 ENTITIES\n" + entities + "0 ENDSEC");
    return d->all<RDimAlignedEntity>().at(0)->getData().getMeasurement();
  };
  // 30.5 inches are 2 feet and 6 1/2 inches. Without DIMDEC the precision is that of LUPREC, where
  // 1 means halves; a DIMDEC of 0 goes before it and leaves whole inches.
  EXPECT_EQ(shown({}), "2'-6 1/2\"");
  EXPECT_EQ(shown("9 $DIMDEC\n70 0\n"), "2'-6\"");
}

// Though the drawing has a style "Standard".
TEST(DimensionImport, ThoseWithoutAStyleFollowTheirDrawing) {
  // The dimension names no style, and the entry "Standard" sets nothing. Were that entry used, its
  // defaults would hide the units of the header.
  const auto d = Imported::dxf(
      "0 SECTION\n2 HEADER\n9 $ACADVER\n1 AC1015\n9 $DIMLUNIT\n70 4\n9 $DIMFRAC\n70 2\n"
      "9 $DIMSCALE\n40 -4\n"
      "0 ENDSEC\n0 SECTION\n2 TABLES\n0 TABLE\n2 DIMSTYLE\n0 DIMSTYLE\n105 A\n2 Standard\n"
      "0 ENDTAB\n0 ENDSEC\n0 SECTION\n2 ENTITIES\n" +
      dimension({"144 1040 0.25", "271 1070 4"}).replace("14 12\n", "14 7\n") + "0 ENDSEC");
  const RDimAlignedData& data = d->only<RDimAlignedEntity>().getData();
  // The length is now 7, and 7 times 0.25 is 1.75. The fraction is written in a line, as DIMFRAC
  // asks.
  EXPECT_EQ(data.getMeasurement(), "1 3/4\"");
  EXPECT_EQ(data.getDimScale(), 1) << "no drawing can be saved with a negative one";
}

// From above it is a line, with nothing that leads away from it.
TEST(DimensionImport, TiltedDimensionsLieInTheirPlane) {
  // The normal is (0, -1, 0) and the dimension line passes through (12, 7, 5), so the plane is y =
  // 7. The measured points lie far from it, at y = 900 and 800.
  const auto imported = drawing(
      "0 DIMENSION\n8 0\n100 AcDbEntity\n100 AcDbDimension\n10 12\n20 7\n30 5\n70 1\n210 0\n220 "
      "-1\n"
      "230 0\n100 AcDbAlignedDimension\n13 0\n23 900\n33 1\n14 12\n24 800\n34 1\n");
  const RDimAlignedData& data = imported->only<RDimAlignedEntity>().getData();
  // Both points move along the normal into the plane: x and z stay, y becomes 7. Left where they
  // were, they would draw extension lines hundreds of units long when seen from above.
  expectPoint(data.getExtensionPoint1(), 0, 7, 1);
  expectPoint(data.getExtensionPoint2(), 12, 7, 1);
}

}  // namespace
