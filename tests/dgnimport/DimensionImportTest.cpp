// Dimensions of designs in drawings.
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/dimensions/OdDgDimensionLayout.h"
#include "dgn/source/dimensions/text/OdDgDimTextData.h"
#include "dgn/source/elements/linkages/OdDgDimensionTextLinkage.h"
#include "dgn/source/tables/OdDgDimStyleTable.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbDimensionText.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbText.h"
#include "kit/dwg/OdDwgFormat.h"
#include "tests/dgnimport/DimensionImport.h"
#include "tests/support/samples.h"

namespace {

// Its letters, without codes for their look.
OdString shownText(const OdDbDimension& d) {
  OdString text;
  d.dimBlockId().get<OdDbBlockTableRecord>()->forEachEntity([&text](const OdDbEntity& e) {
    // A picture may hold its text as single lines or as paragraphs, so both are gathered, in the
    // order of the block.
    if (const auto line = OdDbText::cast(&e)) text += line->textString();
    if (const auto lines = OdDbMText::cast(&e)) text += lines->contents();
  });
  return text;
}

// One dimension of a design may become several in the drawing. The table tells what each becomes,
// and the check runs twice: on the imported drawing and on the same drawing after it was written
// and read.
TEST_F(DimensionImport, EachKindStaysADimension) {
  struct Expected {
    const char* kind;
    // The bare measurement: angles are in radians here but in degrees in the text, and an arc of
    // 90 degrees with radius 30 has the length 15 * pi.
    double value;
    const char* text;
    // Their meaning depends on the kind: for a rotated dimension the two measured points and one
    // on the dimension line, for others center and chord. The list is empty where the points
    // aren't compared.
    Points points;
  };
  const struct {
    int type;
    Points points;
    // A size measures from point to point, so 0, 40, 90 give 40 and 50. A location measures from
    // the first point and gives 40 and 90. The same holds for the two kinds of angles.
    std::vector<Expected> dimensions;
  } cases[] = {
      {OdDgDimension::kSizeArrow,
       {{0, 0, 0}, {40, 5, 0}, {90, 0, 0}},
       {{"AcDbRotatedDimension", 40, "40", {{0, 0, 0}, {40, 5, 0}, {40, 20, 0}}},
        {"AcDbRotatedDimension", 50, "50", {{40, 5, 0}, {90, 0, 0}, {90, 20, 0}}}}},
      {OdDgDimension::kSingleLocation,
       {{0, 0, 0}, {40, 5, 0}, {90, 0, 0}},
       {{"AcDbRotatedDimension", 40, "40", {{0, 0, 0}, {40, 5, 0}, {40, 20, 0}}},
        {"AcDbRotatedDimension", 90, "90", {{0, 0, 0}, {90, 0, 0}, {90, 20, 0}}}}},
      {OdDgDimension::kDiameterParallel,
       {{10, 10, 0}, {50, 10, 0}, {10, 80, 0}},
       {{"AcDbRotatedDimension", 80, "80", {}}}},
      {OdDgDimension::kAngleSize,
       {{0, 0, 0}, {30, 0, 0}, {0, 30, 0}},
       {{"AcDb3PointAngularDimension", kPi / 2, "90", {{30, 0, 0}, {0, 30, 0}}}}},
      {OdDgDimension::kAngleLocation,
       {{0, 0, 0}, {30, 0, 0}, {30, 30, 0}, {0, 30, 0}},
       {{"AcDb3PointAngularDimension", kPi / 4, "45", {{30, 0, 0}, {30, 30, 0}}},
        {"AcDb3PointAngularDimension", kPi / 2, "90", {{30, 0, 0}, {0, 30, 0}}}}},
      {OdDgDimension::kArcSize,
       {{0, 0, 0}, {30, 0, 0}, {0, 30, 0}},
       {{"AcDbArcDimension", 15 * kPi, "", {{30, 0, 0}, {0, 30, 0}}}}},
      {OdDgDimension::kRadius,
       {{10, 10, 0}, {50, 10, 0}, {90, 10, 0}},
       {{"AcDbRadialDimension", 40, "40", {{10, 10, 0}, {50, 10, 0}}}}},
      {OdDgDimension::kDiameter,
       {{10, 10, 0}, {50, 10, 0}, {20, 10, 0}},
       {{"AcDbDiametricDimension", 80, "80", {{-30, 10, 0}, {50, 10, 0}}}}},
      {OdDgDimension::kOrdinate,
       {{0, 0, 0}, {5, 40, 0}, {0, -30, 0}},
       {{"AcDbOrdinateDimension", 0, "0", {{0, 0, 0}}},
        {"AcDbOrdinateDimension", 40, "40", {{5, 40, 0}}},
        {"AcDbOrdinateDimension", 30, "30", {{0, -30, 0}}}}},
  };
  // The extents of each dimension as the design draws it, in the order of the cases, to be
  // compared with what arrives.
  std::vector<OdGeExtents3d> pictures;
  for (const auto& c : cases) {
    const OdDgDimensionPtr d = dimension(c.type, c.points, 20);
    model->addElement(d);
    d->getGeomExtents(pictures.emplace_back());
  }
  EXPECT_EQ(import(), 0);
  EXPECT_TRUE(drawing->messages.empty());

  const auto check = [&] {
    const auto found = all<OdDbDimension>();
    // Runs on through the cases, because the dimensions arrive in the order in which they were
    // added. At the end it must equal the number found, so that none is left over.
    size_t n = 0;
    for (const auto& c : cases) {
      SCOPED_TRACE(c.type);
      // Joins the parts into one box, since the design had a single picture for what are now
      // several dimensions.
      OdGeExtents3d picture;
      for (const Expected& expected : c.dimensions) {
        // Guards the index below. It leaves the lambda and not the test, so the second check still
        // runs.
        ASSERT_LT(n, found.size());
        const OdDbDimension& d = *found[n++];
        EXPECT_EQ(d.isA()->name(), expected.kind);
        EXPECT_NEAR(d.measurement(), expected.value, 1e-9);
        EXPECT_THAT(shownText(d).toStdString(), testing::HasSubstr(expected.text));
        const OdDbDimVars vars = d.dimVars();
        // Text height and arrow size are each the product of a variable and DIMSCALE, so the
        // factors may vary. The products must be the 2 and 3 that dimension() sets.
        EXPECT_NEAR(vars.DIMTXT * vars.DIMSCALE, 2, 1e-9);
        EXPECT_NEAR(vars.DIMASZ * vars.DIMSCALE, 3, 1e-9);
        OdGeExtents3d e;
        EXPECT_EQ(d.getGeomExtents(e), eOk);
        EXPECT_TRUE(e.min.x <= d.textPosition().x && d.textPosition().x <= e.max.x);
        EXPECT_TRUE(e.min.y <= d.textPosition().y && d.textPosition().y <= e.max.y);
        picture.addPoint(e.min);
        picture.addPoint(e.max);
        if (const auto linear = OdDbRotatedDimension::cast(&d);
            linear && !expected.points.empty()) {
          expectNear(linear->xLine1Point(), expected.points[0]);
          expectNear(linear->xLine2Point(), expected.points[1]);
          expectNear(linear->dimLinePoint(), expected.points[2]);
        } else if (const auto angular = OdDb3PointAngularDimension::cast(&d)) {
          expectNear(angular->centerPoint(), {0, 0, 0});
          expectNear(angular->xLine1Point(), expected.points[0]);
          expectNear(angular->xLine2Point(), expected.points[1]);
          // The measured points are 30 from the vertex and the offset adds 20.
          EXPECT_NEAR(angular->arcPoint().distanceTo({0, 0, 0}), 50,
                      0.6);  // the second lies higher
        } else if (const auto radius = OdDbRadialDimension::cast(&d)) {
          expectNear(radius->center(), expected.points[0]);
          expectNear(radius->chordPoint(), expected.points[1]);
        } else if (const auto diameter = OdDbDiametricDimension::cast(&d)) {
          // The far end lies opposite the measured point: the center is at x = 10 and the radius
          // 40, so 10 - 40 = -30.
          expectNear(diameter->farChordPoint(), expected.points[0]);
          expectNear(diameter->chordPoint(), expected.points[1]);
        } else if (const auto ordinate = OdDbOrdinateDimension::cast(&d)) {
          expectNear(ordinate->definingPoint(), expected.points[0]);
          // The points differ from the first by 40 and -30 in y, and that is what the values 40
          // and 30 measure, not their x.
          EXPECT_FALSE(ordinate->isUsingXAxis());
        }
      }
      // The index follows from the address, so c must remain a reference into the array and not
      // become a copy.
      const OdGeExtents3d& before = pictures[size_t(&c - cases)];
      expectNear(picture.min, before.min, 0.5);
      expectNear(picture.max, before.max, 0.5);
    }
    EXPECT_EQ(n, found.size());
  };
  check();

  // What holds in memory must also survive the file, so the drawing is replaced by one that was
  // read from a DWG and checked against the same table.
  odDwgInitialize();
  OdMemoryStream file;
  drawing->writeFile(&file, OdDb::kDwg, OdDb::kR2013);
  drawing = odNew<OdDbDatabase>();
  drawing->readFile(&file);
  check();
}

// A drawing in inches became a design in feet, whose picture of the dimension still has the inches.
TEST_F(DimensionImport, ReadsAsItsStoredPictureDoes) {
  REQUIRE_SAMPLE(path, "dgn/dimension-odd-style.dgn");
  ASSERT_EQ(import(path), OdImporter::kSuccess);
  const auto found = all<OdDbDimension>();
  ASSERT_EQ(found.size(), 1u);
  // The text is a fixed number in place of the measured value, so it holds whatever the drawing
  // would measure.
  EXPECT_EQ(found[0]->dimensionText(), "9.8467");
  EXPECT_THAT(shownText(*found[0]).toStdString(), testing::HasSubstr("9.8467"));
}

// The picture of a dimension is a flat block that the dimension places in space. The block must
// therefore lie at z = 0 while the dimension itself stands upright, as it did in the design.
TEST_F(DimensionImport, APictureInATiltedPlaneLiesInThatPlane) {
  const OdGeMatrix3d tilt = OdGeMatrix3d::rotation(kPi / 2, {1, 0, 0});
  const OdDgDimensionPtr d =
      dimension(OdDgDimension::kSizeArrow, {{0, 5, 0}, {50, 5, 0}, {90, 5, 0}}, 10);
  d->set3dElement(true);
  d->setRotation(tilt);
  model->addElement(d);
  // The origin is far from 0 on each axis, so that a shift which is left out or applied twice
  // shows in the extents.
  model->setGlobalOrigin({100, 200, 300});
  OdGeExtents3d expected;
  d->getGeomExtents(expected);
  EXPECT_EQ(import(), 0);
  OdGeExtents3d arrived;
  // Three points give two dimensions, whose boxes together must match the one picture of the
  // design.
  for (const OdDbDimension* part : all<OdDbDimension>()) {
    OdGeExtents3d picture, own;
    // These extents are in the space of the drawing, whereas those of the block are in its own
    // plane.
    part->getGeomExtents(own);
    arrived.addExt(own);
    part->dimBlockId().get<OdDbBlockTableRecord>()->getGeomExtents(picture);
    EXPECT_NEAR(picture.min.z, 0, 1e-6);
    EXPECT_NEAR(picture.max.z, 0, 1e-6);
  }
  // The expected box was taken in the coordinates of the design, so the global origin is
  // subtracted.
  expectNear(arrived.min, expected.min - OdGeVector3d(100, 200, 300), 0.5);
  expectNear(arrived.max, expected.max - OdGeVector3d(100, 200, 300), 0.5);
}

// A style carries most of the values, and the dimension adds a few of its own. The test looks at
// the record of the style first, then at the variables of the dimension.
TEST_F(DimensionImport, StylesAndTextsArrive) {
  const auto style = OdDgDimStyleTableRecord::createObject();
  style->setName("Plan: details");
  style->setUseTextHeightFlag(true);
  // Lengths in a style are stored in UORs, so working units are converted before they are set.
  style->setTextHeight(model->convertWorkingUnitsToUORs(4));
  style->setUseTextWidthFlag(true);
  style->setTextWidth(model->convertWorkingUnitsToUORs(2));
  // The arrow is given in multiples of the text width: 2 * 2 makes the 4 that DIMASZ must have.
  style->setTerminatorWidth(2);
  style->setTerminatorHeight(0.5);
  style->setPrimaryAccuracy(130);
  style->setOptionBit7Flag(true);  // it has units of its own
  style->setPrimaryMasterUnit(initUnitDefinition(OdDgUnitCode::kCentimeters));
  style->setUnitScale(1);
  style->setPrefixChar('~');
  style->setArrowheadKind(1);
  style->setDimensionColor(3);  // red
  style->setOverrideExtensionColorFlag(true);
  style->setExtensionLineColor(1);  // blue
  style->setExtensionLinesOnFlag(false);
  style->setAngleMeasure(2);  // with minutes and seconds
  style->setAngleAccuracy(132);
  style->setCenterMarkSize(model->convertWorkingUnitsToUORs(1.5));
  style->setTemplateBit26Flag(OdDgDimension::kRadius, true);  // its centre mark
  // The two setters differ only in the side, so they are called through pointers to members.
  for (auto terminator :
       {&OdDgDimStyleTableRecord::setLeftTerminator, &OdDgDimStyleTableRecord::setRightTerminator})
    (*style.*terminator)(OdDgDimension::kSizeArrow, kDimArrow);
  design->getDimStyleTable(kOdDgForWrite)->add(style);
  const auto twoUnits = OdDgDimStyleTableRecord::createObject();
  twoUnits->setName("Two units");
  twoUnits->setOptionBit7Flag(true);
  twoUnits->setPrimaryMasterUnit(initUnitDefinition(OdDgUnitCode::kMeters));
  twoUnits->setPrimarySubUnit(initUnitDefinition(OdDgUnitCode::kMillimeters));
  twoUnits->setPrimaryFormat(OdDgDimLinearTextData::kMasterLabelSubLabel);
  twoUnits->setPrimaryAccuracy(0);
  design->getDimStyleTable(kOdDgForWrite)->add(twoUnits);

  const OdDgDimensionPtr d = dimension(OdDgDimension::kSizeArrow, {{0, 0, 0}, {50, 0, 0}}, 10);
  OdDgDimPoint end = d->getPoint(1);
  // The star stands for the measured value and becomes <> in the drawing.
  end.setText(end.kPrimary, "about *");
  d->setPoint(1, end);
  d->setFlag(kDimUnderlineText, true);
  // This is set on the dimension and not in a style, so it must show in the variables of the
  // dimension alone. The right end keeps its own arrow.
  d->setToolSetting(kDimLeftTerminator, kDimStroke);
  model->addElement(d);
  EXPECT_EQ(import(), 0);
  EXPECT_TRUE(drawing->messages.empty());

  const OdDbSymbolTable& styles = *drawing->table(OdDbFields::kDimStyles);
  // The name has a colon, which symbol names don't allow, so it is looked up in the form that the
  // drawing accepts.
  const auto* imported =
      styles.getAt(odDbValidName("Plan: details")).get<OdDbDimStyleTableRecord>();
  ASSERT_TRUE(imported);
  EXPECT_NEAR(imported->vars.DIMTXT, 4, 1e-9);
  EXPECT_NEAR(imported->vars.DIMASZ, 4, 1e-9);
  // The model is in millimetres and the style writes centimetres, so a measured length is
  // multiplied by 0.1.
  EXPECT_NEAR(imported->vars.DIMLFAC, 0.1, 1e-9);
  EXPECT_EQ(imported->vars.DIMDEC, 2);
  EXPECT_EQ(imported->vars.DIMPOST, "~<>");
  const auto nameOf = [](OdDbObjectId block) {
    return block.get<OdDbBlockTableRecord>()->getName();
  };
  const auto* decimal = styles.getAt("Two units").get<OdDbDimStyleTableRecord>();
  EXPECT_EQ(decimal->vars.DIMPOST, "<>m");
  EXPECT_EQ(decimal->vars.DIMDEC, 3);  // what the millimetres would tell
  EXPECT_EQ(nameOf(imported->vars.DIMBLK1), "_CLOSEDBLANK");
  EXPECT_EQ(imported->vars.DIMBLK2, imported->vars.DIMBLK1);
  // Color 3 of the design is red, 1 in the drawing, and color 1 is blue, 5 there. The text has no
  // color of its own in the style and follows the dimension.
  EXPECT_EQ(imported->vars.DIMCLRD, OdCmColor::index(1));
  EXPECT_EQ(imported->vars.DIMCLRT, OdCmColor::index(1));
  EXPECT_EQ(imported->vars.DIMCLRE, OdCmColor::index(5));
  EXPECT_TRUE(imported->vars.DIMSE1 && imported->vars.DIMSE2);
  EXPECT_EQ(imported->vars.DIMAUNIT, 1);
  EXPECT_EQ(imported->vars.DIMADEC, 3);
  EXPECT_NEAR(imported->vars.DIMCEN, 1.5, 1e-9);
  // The text is 2 wide and 4 high, which makes a width factor of 0.5.
  EXPECT_NEAR(imported->vars.DIMTXSTY.get<OdDbTextStyleTableRecord>()->xScale(), 0.5, 1e-9);

  const auto* entity = all<OdDbDimension>().at(0);
  // The code \L begins the underline, and the letters around the star are kept.
  EXPECT_EQ(entity->dimensionText(), "\\Labout <>");
  EXPECT_EQ(nameOf(entity->dimVars().DIMBLK1), "_OBLIQUE");
  EXPECT_TRUE(entity->dimVars().DIMBLK2.isNull());  // the filled arrow
}

// Dimensions that nobody changed since show what their style must say.
TEST_F(DimensionImport, StylesLookAsTheirDimensionsDo) {
  REQUIRE_SAMPLE(path, "dgn/detail/sheet.dgn");
  ASSERT_EQ(import(path), OdImporter::kSuccess);
  // Compares the form of fractions and zeros, the arc symbol, the arrows and the place of the
  // text. DIMTVP is computed and thus needs a tolerance.
  const auto agree = [](const OdDbDimVars& a, const OdDbDimVars& b) {
    return a.DIMZIN == b.DIMZIN && a.DIMFRAC == b.DIMFRAC && a.DIMARCSYM == b.DIMARCSYM &&
           std::fabs(a.DIMTVP - b.DIMTVP) < 1e-9 && a.DIMBLK1 == b.DIMBLK1 &&
           a.DIMBLK2 == b.DIMBLK2;
  };
  int count = 0;
  for (const OdDbDimension* dimension : all<OdDbDimension>()) {
    bool hasStyle = false;
    // It is enough that some style of the drawing agrees; which one the dimension names isn't
    // checked.
    drawing->table(OdDbFields::kDimStyles)
        ->forEach<OdDbDimStyleTableRecord>([&](const OdDbDimStyleTableRecord& style) {
          hasStyle = hasStyle || agree(style.vars, dimension->dimVars());
        });
    EXPECT_TRUE(hasStyle) << qPrintable(dimension->dimensionText());
    ++count;
  }
  // Without this, a sheet whose dimensions all got lost would pass.
  EXPECT_GT(count, 0);
}

// Whoever draws the dimension anew writes the same number.
TEST_F(DimensionImport, NumbersKeepTheirValueInWhateverUnitsTheyAreWritten) {
  // Short names that keep the table of cases readable.
  enum {
    kMetre = OdDgUnitCode::kMeters,
    kMillimetre = OdDgUnitCode::kMillimeters,
    kFoot = OdDgUnitCode::kFeet,
    kInch = OdDgUnitCode::kInches
  };
  // Bits of the format: write both units, put labels behind them, and join them with a dash.
  enum { kBothUnits = 1, kLabels = 2, kDash = 4 };
  const struct {
    int unit, sub;
    uint32_t format;
    // The whole length goes into the sub unit: 1460mm in place of 1m 460mm.
    bool isSubAlone;
    // Whole units for 0, two decimals for 130 and one for 129, which is why 1460 mm reads as 1.46m
    // in the fifth case.
    uint32_t accuracy;
    // 3911.6 mm are 154 inches, so 12 feet and 10 inches; 3924.3 mm are half an inch more. A
    // length below one master unit, such as 35 mm, drops the part for metres.
    double length;  // in millimetres
    // The first text is in the picture that the import made, the second in the one that the
    // drawing makes from the variables. They may differ in form, as 5m 0mm and 5m do, but not in
    // value.
    const char *shown, *drawnAnew;
  } cases[] = {
      {kMetre, kMillimetre, kBothUnits | kLabels, false, 0, 1460, "1m 460mm", "1m 460mm"},
      {kMetre, kMillimetre, kBothUnits | kLabels, false, 0, 35, "35mm", "35mm"},
      {kMetre, kMillimetre, kBothUnits | kLabels, false, 0, 5000.2, "5m 0mm", "5m"},
      {kMetre, kMillimetre, kBothUnits | kLabels, true, 0, 1460, "1460mm", "1460mm"},
      {kMetre, kMillimetre, kLabels, false, 130, 1460, "1.46m", "1.46m"},
      {kFoot, kInch, kBothUnits | kLabels | kDash, false, 4, 3911.6, "12'-10\"", "12'-10\""},
      {kFoot, kInch, kBothUnits | kDash, false, 129, 3924.3, "12-10.5", "12'-10.5\""},
  };
  for (const auto& c : cases) {
    const OdDgDimensionPtr d =
        dimension(OdDgDimension::kSizeArrow, {{0, 0, 0}, {c.length, 0, 0}}, 10);
    const auto units = odNew<OdDgDimOptionPrimaryUnits>();
    units->setMasterUnit(initUnitDefinition(c.unit));
    units->setSubUnit(initUnitDefinition(c.sub));
    d->setOption(units.get());
    OdDgDimTextFormat format = d->getTextFormat();
    format.primaryAccuracy = c.accuracy;
    format.flags.set(format.kPrimaryFormat, c.format);
    d->setTextFormat(format);
    OdDgDimTextInfo info = d->getTextInfo();
    // This bit lies in the flags of the text and not in those of the format above.
    info.flags.set(info.kPrimaryFormatBit, c.isSubAlone);
    d->setTextInfo(info);
    model->addElement(d);
  }
  EXPECT_EQ(import(), 0);
  const auto found = all<OdDbDimension>();
  ASSERT_EQ(found.size(), std::size(cases));
  for (size_t i = 0; i < found.size(); ++i) {
    // The picture may have something before the number, so the end is compared; the text that is
    // drawn anew must match in full.
    EXPECT_THAT(shownText(*found[i]).toStdString(), testing::EndsWith(cases[i].shown));
    // Throws the imported picture away and draws it from the variables. all() returns const
    // pointers, hence the cast.
    const_cast<OdDbDimension*>(found[i])->recomputeDimBlock();
    EXPECT_EQ(shownText(*found[i]), cases[i].drawnAnew);
  }
}

// Arrows, colors and weights must be in the variables and not merely in the imported picture,
// because a program that draws the dimension anew has nothing else to go by.
TEST_F(DimensionImport, LinesAndArrowsKeepTheirLookWhenTheyAreDrawnAnew) {
  const OdDgDimensionPtr d = dimension(OdDgDimension::kSizeArrow, {{0, 0, 0}, {50, 0, 0}}, 10);
  d->setColorIndex(3);  // red
  d->setAltLineWeight(4);
  OdDgDimPoint end = d->getPoint(1);
  // The second point uses the alternate symbology, so its extension line has another weight than
  // the dimension line. The color isn't alternate and stays red.
  end.setUseAltSymbology(true);
  d->setPoint(1, end);
  model->addElement(d);
  const OdDgDimensionPtr diameter =
      dimension(OdDgDimension::kDiameterExtended, {{0, 0, 0}, {50, 0, 0}, {80, 0, 0}});
  diameter->setRadialMode(2);
  model->addElement(diameter);
  const OdDgDimensionPtr angle =
      dimension(OdDgDimension::kAngleSize, {{0, 0, 0}, {30, 0, 0}, {0, 30, 0}}, 20);
  angle->setLeftExtensionLine(false);  // says nothing: points do
  end = angle->getPoint(2);
  // Point 0 is the vertex, so point 2 belongs to the second extension line. DIMSE2 must be set,
  // while DIMSE1 stays off despite the flag above.
  end.setNoExtensionLine(true);
  angle->setPoint(2, end);
  model->addElement(angle);
  EXPECT_EQ(import(), 0);
  const OdDbDimVars vars = all<OdDbDimension>().at(0)->dimVars(),
                    ofDiameter = all<OdDbDimension>().at(1)->dimVars(),
                    ofAngle = all<OdDbDimension>().at(2)->dimVars();
  EXPECT_FALSE(ofAngle.DIMSE1);
  EXPECT_TRUE(ofAngle.DIMSE2);
  EXPECT_EQ(vars.DIMCLRE, OdCmColor::index(1));
  EXPECT_NE(vars.DIMLWE, vars.DIMLWD);
  EXPECT_TRUE(ofDiameter.DIMBLK1.isNull() && ofDiameter.DIMBLK2.isNull());  // filled arrows
}

// Whatever the part before it has.
TEST_F(DimensionImport, APartOfATextWithoutAColorHasThatOfTheDimension) {
  const OdDgDimensionPtr d = dimension(OdDgDimension::kSizeArrow, {{0, 0, 0}, {50, 0, 0}}, 10);
  // Three parts make up the text, and the middle one alone has a color.
  for (const char* letters : {"about ", "*", " mm"}) {
    const auto item = odNew<OdDgDimensionTextItemLinkage>();
    item->setItemText(letters);
    item->setTextHeight(model->convertWorkingUnitsToUORs(2));
    if (item->getItemText() == "*") item->setTextColor(3);  // red
    d->addLinkage(item.get());
  }
  model->addElement(d);
  EXPECT_EQ(import(), 0);
  // A color code holds until the next one, so the part after the number needs \C7 to return to the
  // dimension's color. Without it the red would run on.
  EXPECT_EQ(all<OdDbDimension>().at(0)->dimensionText(), "about \\C1;<>\\C7; mm");
}

// Whatever height their records hold.
TEST_F(DimensionImport, FlatDimensionsLieInTheDrawing) {
  // The points are 7 high in a dimension that is marked as flat, so that height must not reach the
  // drawing.
  const OdDgDimensionPtr d = dimension(OdDgDimension::kSizeArrow, {{0, 0, 7}, {50, 0, 7}}, 10);
  d->set3dElement(false);
  model->addElement(d);
  EXPECT_EQ(import(), 0);
  // A size becomes a rotated dimension, which makes the cast right.
  const auto& arrived = static_cast<const OdDbRotatedDimension&>(*all<OdDbDimension>().at(0));
  expectNear(arrived.xLine1Point(), {0, 0, 0});
  expectNear(arrived.xLine2Point(), {50, 0, 0});
}

// Places that the design works out for its texts are noted before the import. The option then has
// the pictures drawn anew, and the texts must still be in those places.
TEST_F(DimensionImport, TextsKeepTheirPlaceWhenAllAreDrawnAnew) {
  const OdDgDimensionPtr line = dimension(OdDgDimension::kSizeArrow, {{0, 0, 0}}, 10),
                         radius = dimension(OdDgDimension::kRadius,
                                            {{0, 0, 0}, {40, 0, 0}, {50, 30, 0}});
  // Built by hand because dimension() gives each point a mode for the place of its text.
  OdDgDimPoint end;  // its text was never placed
  end.position = {50, 0, 0};
  line->addPoint(end);
  radius->setFlag(kDimTextHorizontal, true);
  std::vector<OdGePoint3d> places;
  for (const OdDgDimensionPtr& d : {line, radius}) {
    model->addElement(d);
    places.push_back(OdDgDimensionLayout(*d).getText(d == line).middle);
  }
  importer->properties()->put("RecomputeDimensionsAfterImport", true);
  EXPECT_EQ(import(), 0);
  const auto found = all<OdDbDimension>();
  ASSERT_EQ(found.size(), places.size());
  for (size_t i = 0; i < places.size(); ++i) {
    const auto texts = all<OdDbMText>(found[i]->dimBlockId());
    ASSERT_EQ(texts.size(), 1u);
    OdGeExtents3d shown;
    EXPECT_EQ(texts[0]->getGeomExtents(shown), eOk);
    // The middle of the text's box is compared, as its corners depend on how the letters are
    // measured.
    expectNear(shown.min + (shown.max - shown.min) / 2, places[i], 0.5);
  }
}

TEST_F(DimensionImport, FractionsKeepTheirForm) {
  const struct {
    bool isInText;
    // It matters when the fraction is stacked: inside the text, forms 0 and 1 both give 50 1/2,
    // while a stacked one has a slash or, with #, a slanted line.
    uint32_t form;
    const char* drawnAnew;
  } cases[] = {{true, 0, "50 1/2"}, {true, 1, "50 1/2"}, {false, 1, "1/2"}, {false, 2, "1#2"}};
  for (const auto& c : cases) {
    const OdDgDimensionPtr d = dimension(OdDgDimension::kSizeArrow, {{0, 0, 0}, {50.5, 0, 0}}, 10);
    d->setFlag(kDimFractionInText, c.isInText);
    OdDgDimTextInfo info = d->getTextInfo();
    info.flags.set(info.kFractionType, c.form);
    d->setTextInfo(info);
    OdDgDimTextFormat format = d->getTextFormat();
    // For a length, 1 means halves, so 50.5 is written as 50 1/2.
    format.primaryAccuracy = 1;
    d->setTextFormat(format);
    model->addElement(d);
  }
  EXPECT_EQ(import(), 0);
  const auto found = all<OdDbDimension>();
  ASSERT_EQ(found.size(), std::size(cases));
  for (size_t i = 0; i < found.size(); ++i) {
    // The variables are what is tested, so the picture of the import is replaced first.
    const_cast<OdDbDimension*>(found[i])->recomputeDimBlock();
    EXPECT_THAT(shownText(*found[i]).toStdString(), testing::HasSubstr(cases[i].drawnAnew));
  }
}

TEST_F(DimensionImport, FractionsInTextsAreStacked) {
  const OdDgDimensionPtr d = dimension(OdDgDimension::kSizeArrow, {{0, 0, 0}, {50, 0, 0}}, 10);
  // The second value is the part of the fraction: 0 is ordinary text, 1 the numerator and 2 the
  // denominator. Parts 1 and 2 are joined to \S3/4; and the inch mark follows after it.
  const std::pair<const char*, int> parts[] = {{"2", 0}, {"3", 1}, {"4", 2}, {"\"", 0}};
  for (const auto& [letters, section] : parts) {
    const auto item = odNew<OdDgDimensionTextItemLinkage>();
    item->setItemText(letters);
    item->setFractionSection(section);
    item->setTextHeight(model->convertWorkingUnitsToUORs(2));
    d->addLinkage(item.get());
  }
  model->addElement(d);
  EXPECT_EQ(import(), 0);
  EXPECT_EQ(all<OdDbDimension>().at(0)->dimensionText(), "2 \\S3/4;\"");
}

// These two kinds don't become dimensions: a center mark arrives as a block and a label as a
// paragraph of text.
TEST_F(DimensionImport, MarksAndLabelsKeepTheirLook) {
  model->addElement(dimension(OdDgDimension::kCenter, {{10, 5, 0}, {20, 5, 0}}));
  const OdDgDimensionPtr label =
      dimension(OdDgDimension::kLabelLine, {{0, 50, 0}, {40, 50, 0}}, 20);
  label->setLabelLineMode(0);
  OdDgDimTextInfo red = label->getTextInfo();
  red.flags.set(red.kHasColor, true);
  red.color = 3;
  label->setTextInfo(red);
  model->addElement(label);
  EXPECT_EQ(import(), 0);
  EXPECT_TRUE(drawing->messages.empty());

  const auto marks = all<OdDbBlockReference>();
  ASSERT_EQ(marks.size(), 1u);
  // The block is drawn around its own origin and the reference puts it at the center, so moving
  // the reference moves the mark as expected.
  expectNear(marks[0]->position(), {10, 5, 0});
  OdGeExtents3d mark, block;
  EXPECT_EQ(marks[0]->getGeomExtents(mark), eOk);
  expectNear(mark.min + (mark.max - mark.min) / 2, {10, 5, 0});
  EXPECT_EQ(marks[0]->blockTableRecord().get<OdDbBlockTableRecord>()->getGeomExtents(block), eOk);
  expectNear(block.min + (block.max - block.min) / 2, {0, 0, 0});

  const auto labels = all<OdDbMText>();
  ASSERT_EQ(labels.size(), 1u);
  // The length ends with a paragraph break, so more text follows on a second line.
  EXPECT_THAT(labels[0]->contents().toStdString(), testing::HasSubstr("40\\P"));
  // The label lies on the line between its points, not 20 above it, although an offset was given.
  EXPECT_NEAR(labels[0]->location().y, 50, 1e-6);
  EXPECT_EQ(labels[0]->color(), OdCmColor::index(1));
}

TEST_F(DimensionImport, AnglesFromAnAxisAndJointsOfAnglesArrive) {
  model->addElement(dimension(OdDgDimension::kAngleAxis, {{0, 0, 0}, {50, 0, 0}, {0, 50, 0}}));
  const OdDgDimensionPtr chain =
      dimension(OdDgDimension::kAngleSize, {{0, 0, 0}, {50, 0, 0}, {0, 50, 0}, {-50, 9, 0}});
  chain->setToolSetting(kDimJointTerminator, kDimStroke);
  model->addElement(chain);
  EXPECT_EQ(import(), 0);
  EXPECT_TRUE(drawing->messages.empty());

  const auto angles = all<OdDb3PointAngularDimension>();
  // The angle from the axis gives one dimension, and the chain of four points gives two, with the
  // vertex as its first point.
  ASSERT_EQ(angles.size(), 3u);
  // The two angles of the chain meet at a joint. The first draws nothing there and the second
  // draws the stroke, so the mark isn't drawn twice. The outer end keeps the filled arrow.
  EXPECT_EQ(angles[1]->dimVars().DIMBLK2.get<OdDbBlockTableRecord>()->getName(), "_NONE");
  EXPECT_EQ(angles[2]->dimVars().DIMBLK1.get<OdDbBlockTableRecord>()->getName(), "_OBLIQUE");
  EXPECT_TRUE(angles[2]->dimVars().DIMBLK2.isNull());
  // DIMTVP counts in text heights: 0.25 of 2 is 0.5.
  EXPECT_NEAR(angles[2]->dimVars().DIMTVP, 0.25, 1e-9);
}

// One point lies above the first and one below, at 30 and -20. Each ordinate must still name the
// first point as its origin, or its value would change when it is measured anew.
TEST_F(DimensionImport, OrdinatesOnBothSidesShareTheirOrigin) {
  model->addElement(dimension(OdDgDimension::kOrdinate, {{0, 10, 0}, {5, 30, 0}, {7, -20, 0}}, 40));
  EXPECT_EQ(import(), 0);
  const auto ordinates = all<OdDbOrdinateDimension>();
  ASSERT_EQ(ordinates.size(), 3u);
  for (const OdDbOrdinateDimension* ordinate : ordinates)
    expectNear(ordinate->origin(), {0, 10, 0});
}

TEST_F(DimensionImport, ASymbolDoesNotTakeTheBlockOfACell) {
  const auto cell = odNew<OdDgSharedCellDefinition>();
  // The name is the one that a symbol made of font Arial and letter A, code 65, would suggest for
  // its block.
  cell->setName("Arial65");
  design->addNonModelElement(cell);
  for (const double y : {0, 50}) {
    const OdDgDimensionPtr d = dimension(OdDgDimension::kSizeArrow, {{0, y, 0}, {50, y, 0}}, 10);
    const auto terminators = odNew<OdDgDimOptionTerminators>();
    terminators->setSymbol(kDimArrow, 'A', 1024);
    terminators->setReplacement(kDimArrow, terminators->kSymbol);
    d->setOption(terminators.get());
    model->addElement(d);
  }
  EXPECT_EQ(import(), 0);
  const OdDbObjectId arrow = all<OdDbDimension>().at(0)->dimVars().DIMBLK1;
  // The cell is empty, so a block with one text is that of the symbol.
  EXPECT_EQ(all<OdDbText>(arrow).size(), 1u);
  // Both dimensions use the same symbol and must share one block, at either end.
  EXPECT_EQ(all<OdDbDimension>().at(1)->dimVars().DIMBLK2, arrow);
}

// The dimension lies in a block that is drawn four times as large. Its number must not grow with
// the block, and its letters must be smaller inside it.
TEST_F(DimensionImport, OneInAScaledCellKeepsItsNumberAndTheSizeOfItsLetters) {
  const auto cell = add<OdDgCellHeader3d>();
  cell->setTransformation(OdGeMatrix3d::scaling(OdGeScale3d(4)), false);
  cell->add(dimension(OdDgDimension::kSizeArrow, {{0, 0, 0}, {30, 0, 0}}, 10));
  EXPECT_EQ(import(), 0);
  const auto& block = *all<OdDbBlockReference>().at(0);
  const auto& d = *all<OdDbRotatedDimension>(block.blockTableRecord()).at(0);
  const OdDbDimVars vars = d.dimVars();
  EXPECT_NEAR(d.measurement() * vars.DIMLFAC, 30, 1e-9);
  // In the block the letters are 0.5 high, and its scale of 4 brings them back to 2.
  EXPECT_NEAR(vars.DIMTXT * vars.DIMSCALE * block.blockTransform().scale(), 2, 1e-9);
}

TEST_F(DimensionImport, OneInASharedCellShowsWorkingUnitsThoughItsPointsAreUors) {
  const auto cell = odNew<OdDgSharedCellDefinition>();
  cell->setName("Grid");
  // Points in the shared cell are in UORs, so the length is converted here, while the number to be
  // shown is still 33.
  const double length = model->convertWorkingUnitsToUORs(33);
  cell->add(dimension(OdDgDimension::kSizeArrow, {{0, 0, 0}, {length, 0, 0}}, 10));
  design->addNonModelElement(cell);
  EXPECT_EQ(import(), 0);
  const auto& d =
      *all<OdDbRotatedDimension>(drawing->table(OdDbFields::kBlocks)->getAt("Grid")).at(0);
  // The distance in the block may be in whatever unit it arrived in; multiplied by DIMLFAC it must
  // give working units.
  EXPECT_NEAR(d.xLine1Point().distanceTo(d.xLine2Point()) * d.dimVars().DIMLFAC, 33, 1e-9);
}

TEST_F(DimensionImport, ATextThatWasPlacedByHandKeepsItsPlace) {
  // An offset of 0 along the line means that nobody moved the text; 70 puts it beyond the end at
  // 50.
  for (const double along : {0, 70}) {
    const OdDgDimensionPtr d = dimension(OdDgDimension::kSizeArrow, {{0, 0, 0}}, 10);
    OdDgDimPoint end;
    end.position = {50, 0, 0};
    end.offset1 = along;
    d->addPoint(end);
    model->addElement(d);
  }
  EXPECT_EQ(import(), 0);
  const auto dimensions = all<OdDbDimension>();
  EXPECT_TRUE(dimensions.at(0)->isUsingDefaultTextPosition());
  EXPECT_FALSE(dimensions.at(1)->isUsingDefaultTextPosition());
  // The tolerance leaves room for the width of the text, as the offset may refer to its side and
  // not its middle.
  EXPECT_NEAR(dimensions[1]->textPosition().x, 70, 3);
}

TEST_F(DimensionImport, SecondUnitsAndTolerancesBecomeVariables) {
  const OdDgDimensionPtr d = dimension(OdDgDimension::kSizeArrow, {{0, 0, 0}, {50, 0, 0}}, 10);
  const auto second = odNew<OdDgDimOptionSecondaryUnits>();
  second->setMasterUnit(initUnitDefinition(OdDgUnitCode::kCentimeters));
  second->setSubUnit(initUnitDefinition(OdDgUnitCode::kCentimeters));
  d->setOption(second.get());
  d->setFlag(kDimShowSecondaryUnits, true);
  const auto tolerance = odNew<OdDgDimOptionTolerance>();
  tolerance->setUpperValue(0.2);
  tolerance->setLowerValue(0.1);
  tolerance->setTextWidth(1);
  tolerance->setTextHeight(1);
  d->setOption(tolerance.get());
  d->setFlag(kDimShowTolerance, true);
  model->addElement(d);
  EXPECT_EQ(import(), 0);

  const OdDbDimVars vars = all<OdDbDimension>().at(0)->dimVars();
  // Tolerances and limits exclude each other in a drawing, so one of the two must be off.
  EXPECT_TRUE(vars.DIMALT && vars.DIMTOL && !vars.DIMLIM);
  // The second unit is the centimetre, so a length in millimetres is multiplied by 0.1.
  EXPECT_NEAR(vars.DIMALTF, 0.1, 1e-9);
  // The code \X puts what follows below the dimension line, here the second unit.
  EXPECT_EQ(vars.DIMPOST, "<>\\X");
  EXPECT_NEAR(vars.DIMTP, 0.2, 1e-9);
  EXPECT_NEAR(vars.DIMTM, 0.1, 1e-9);
  // The tolerance is 1 high and the main text 2, which makes 0.5.
  EXPECT_NEAR(vars.DIMTFAC, 0.5, 1e-9);
}

TEST_F(DimensionImport, ZeroTolerancesHaveASignWhereTheDesignShowsIt) {
  for (const bool hasSign : {false, true}) {
    const OdDgDimensionPtr d = dimension(OdDgDimension::kSizeArrow, {{0, 0, 0}, {50, 0, 0}}, 10);
    const auto tolerance = odNew<OdDgDimOptionTolerance>();
    // The upper value isn't set and stays 0, so the sign in question is that of the upper
    // tolerance.
    tolerance->setLowerValue(1);
    tolerance->setShowSignForZero(hasSign);
    d->setOption(tolerance.get());
    d->setFlag(kDimShowTolerance, true);
    model->addElement(d);
  }
  EXPECT_EQ(import(), 0);
  QStringList tolerances;
  for (const OdDbDimension* d : all<OdDbDimension>())
    tolerances << odDbFormatTolerance(d->dimVars()).section("\\S", 1).left(2);
  EXPECT_EQ(tolerances, (QStringList{" 0", "+0"}));
}

}  // namespace
