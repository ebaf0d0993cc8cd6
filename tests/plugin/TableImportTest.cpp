/*
 * Feeds small DXF texts to the import and checks what the document then holds: layers, line types,
 * header variables, the visible part, sheet limits, drawing order and blocks. A text has little
 * more than the sections its test needs. Two tests share one text, and the second of them changes
 * global settings, which it has to take back because the first relies on their defaults.
 */
#include "host/core/RSettings.h"
#include "host/document/RBlock.h"
#include "host/document/RLayer.h"
#include "host/document/RLinetype.h"
#include "host/entities/RShapeEntities.h"
#include "tests/plugin/Import.h"

namespace {

// In a layer's record, 70 holds the flags (1 frozen, 4 locked), and a negative colour in 62 means
// that the layer is off. The header names the current layer before the table that defines it, so
// the name can't be resolved on the spot.
const char kLayers[] = R"(
    0 SECTION
    2 HEADER
    9 $CLAYER
    8 Locked
    9 $MEASUREMENT
    70 1
    9 $DIMSCALE
    40 0
    9 $INSUNITS
    70 4
    0 ENDSEC
    0 SECTION
    2 TABLES
    0 TABLE
    2 LTYPE
    70 1
    0 LTYPE
    2 GAPS
    70 0
    3 long __ gap
    72 65
    73 2
    40 3
    49 2
    49 -1
    0 ENDTAB
    0 TABLE
    2 LAYER
    70 3
    0 LAYER
    2 Locked
    70 4
    62 1
    6 GAPS
    0 LAYER
    2 Frozen
    70 1
    62 3
    6 CONTINUOUS
    0 LAYER
    2 Off
    70 0
    62 -5
    6 UNKNOWN
    0 ENDTAB
    0 ENDSEC
    0 SECTION
    2 ENTITIES
    0 LINE
    8 Locked
    10 0
    20 0
    11 1
    21 1
    0 ENDSEC)";

TEST(TableImport, LayersAndLineTypes) {
  const auto drawing = Imported::dxf(kLayers);
  ASSERT_TRUE(drawing->ok);
  const RDocument& d = drawing->document;
  const auto layer = [&](const char* name) { return d.queryLayer(QString(name)); };
  ASSERT_TRUE(layer("Locked") && layer("Frozen") && layer("Off"));
  EXPECT_TRUE(layer("Locked")->isLocked());
  EXPECT_EQ(drawing->all<RLineEntity>().size(), 1);
  EXPECT_EQ(layer("Locked")->getColor(), RColor(255, 0, 0));
  EXPECT_EQ(d.getLinetypeName(layer("Locked")->getLinetypeId()), "GAPS");
  // Without settings the layers arrive as in the second case of the next test: both are frozen and
  // off.
  EXPECT_TRUE(layer("Frozen")->isFrozen() && layer("Frozen")->isOff());
  EXPECT_TRUE(layer("Off")->isFrozen() && layer("Off")->isOff());
  EXPECT_EQ(d.getCurrentLayerId(), d.getLayerId("Locked"));
  // The name is found in spite of its different case.
  const auto* gaps = d.queryLinetypeDirect(d.getLinetypeId("gaps"));
  ASSERT_TRUE(gaps);
  EXPECT_EQ(gaps->getPattern().getNumDashes(), 2);
  EXPECT_EQ(gaps->getPattern().getDashLengthAt(1), -1);
  EXPECT_EQ(d.getKnownVariable(KV::DIMSCALE), QVariant(1.0));
  EXPECT_EQ(d.getUnit(), KV::Millimeter);
}

TEST(TableImport, SettingsDecideHowHiddenLayersArrive) {
  // With ShowFrozen false, the layer Frozen is also off. With FreezeLayer false, not even Frozen
  // stays frozen. Off is off in every row.
  const struct {
    bool showFrozen, freeze, frozenIsFrozen, frozenIsOff, offIsFrozen, offIsOff;
  } cases[] = {{true, true, true, false, false, true},
               {false, true, true, true, true, true},
               {false, false, false, true, false, true}};
  for (const auto& c : cases) {
    RSettings::setValue("LayerListZor/ShowFrozen", c.showFrozen);
    RSettings::setValue("LayerListZor/FreezeLayer", c.freeze);
    const auto drawing = Imported::dxf(kLayers);
    const auto frozen = drawing->document.queryLayer("Frozen"),
               off = drawing->document.queryLayer("Off");
    EXPECT_EQ(frozen->isFrozen(), c.frozenIsFrozen);
    EXPECT_EQ(frozen->isOff(), c.frozenIsOff);
    EXPECT_EQ(off->isFrozen(), c.offIsFrozen);
    EXPECT_EQ(off->isOff(), c.offIsOff);
  }
  // The settings outlive the test, and LayersAndLineTypes needs their defaults. The loop has only
  // EXPECTs, so a failed comparison doesn't keep it from getting here.
  RSettings::removeValue("LayerListZor/ShowFrozen");
  RSettings::removeValue("LayerListZor/FreezeLayer");
}

TEST(TableImport, TheMiddleOfTheActiveViewIsAPlaceOfTheDrawing) {
  // The view's centre (3, 4) is measured along the axes of the view, from its target. A twist of
  // 270 makes it (-4, 3), which with the target (10, 20) gives (6, 23). Seen along the y axis, the
  // view's vertical is the drawing's z, so only the 3 counts: (13, 20).
  const struct {
    const char* view;
    double x, y;
  } cases[] = {{"17 0\n27 0\n37 0\n16 0\n26 0\n36 1\n51 0", 3, 4},
               {"17 10\n27 20\n37 0\n16 0\n26 0\n36 1\n51 270", 6, 23},
               {"17 10\n27 20\n37 0\n16 0\n26 -1\n36 0\n51 0", 13, 20}};
  const auto drawingSeenFrom = [](const char* view) {
    return Imported::dxf(
        QString("0 SECTION\n2 TABLES\n0 TABLE\n2 VPORT\n70 1\n0 VPORT\n2 *ACTIVE\n12 3\n22 4\n"
                "40 50\n41 2\n%1\n0 ENDTAB\n0 ENDSEC")
            .arg(view));
  };
  for (const auto& c : cases) {
    const auto drawing = drawingSeenFrom(c.view);
    SCOPED_TRACE(c.view);
    expectPoint(drawing->document.getVariable("ViewportCenter").value<RVector>(), c.x, c.y);
    // The height 50 times the aspect ratio 2.
    EXPECT_EQ(drawing->document.getVariable("ViewportWidth"), QVariant(100.0));
  }
  // With a target this far away the variable stays unset.
  const auto lost = drawingSeenFrom("17 1e99\n27 0\n37 0\n16 0\n26 0\n36 1\n51 0");
  EXPECT_FALSE(lost->document.getVariable("ViewportWidth").isValid());
}

TEST(TableImport, TheSheetOfOldDrawingsHasTheLimitsOfTheHeader) {
  const auto drawing = Imported::dxf(
      "0 SECTION\n2 HEADER\n9 $PLIMMIN\n10 1\n20 2\n9 $PLIMMAX\n10 24\n20 36\n0 ENDSEC");
  const RDocument& d = drawing->document;
  const RBlock* sheet = d.queryBlockDirect(d.getBlockId("*Paper_Space"));
  ASSERT_TRUE(sheet);
  expectPoint(d.queryLayoutDirect(sheet->getLayoutId())->minLimits, 1, 2);
  expectPoint(d.queryLayoutDirect(sheet->getLayoutId())->maxLimits, 24, 36);
}

TEST(TableImport, EntitiesLieAboveEachOtherAsTheirDrawingSays) {
  const QString circle =
      "0 CIRCLE\n5 %1\n330 1F\n100 AcDbEntity\n8 0\n100 AcDbCircle\n10 0\n40 %2\n";
  QString entities;
  // The handles are hexadecimal, 101 to 104 for the radii 1 to 4.
  for (int radius = 1; radius <= 4; ++radius)
    entities += circle.arg(0x100 + radius, 0, 16).arg(radius);
  // The order is found by way of the block record 1F, its dictionary 50 and the table 51 named
  // there.
  const auto drawing = Imported::dxf(
      "0 SECTION\n2 HEADER\n9 $ACADVER\n1 AC1015\n0 ENDSEC\n0 SECTION\n2 TABLES\n"
      "0 TABLE\n2 BLOCK_RECORD\n5 1\n70 1\n0 BLOCK_RECORD\n5 1F\n102 {ACAD_XDICTIONARY\n360 50\n"
      "102 }\n330 1\n100 AcDbSymbolTableRecord\n100 AcDbBlockTableRecord\n2 *Model_Space\n"
      "0 ENDTAB\n0 ENDSEC\n0 SECTION\n2 ENTITIES\n" +
      entities +
      "0 ENDSEC\n0 SECTION\n2 OBJECTS\n0 DICTIONARY\n5 C\n100 AcDbDictionary\n"
      "0 DICTIONARY\n5 50\n330 1F\n100 AcDbDictionary\n3 ACAD_SORTENTS\n350 51\n"
      "0 SORTENTSTABLE\n5 51\n330 50\n100 AcDbSortentsTable\n330 1F\n"
      "331 101\n5 104\n331 104\n5 101\n0 ENDSEC");
  QList<double> radii;
  for (const RCircleEntity* c : drawing->all<RCircleEntity>()) radii << c->getData().getRadius();
  // The table gives circle 101 the sort handle 104 and circle 104 the handle 101, so the radii 1
  // and 4 change places while 2 and 3 keep theirs.
  EXPECT_EQ(radii, (QList<double>{4, 2, 3, 1}));
}

TEST(TableImport, BlocksAreFilledUnderTheirNames) {
  const auto drawing = Imported::dxf(R"(
      0 SECTION
      2 BLOCKS
      0 BLOCK
      8 0
      2 *MODEL_SPACE
      0 ENDBLK
      0 BLOCK
      8 0
      2 Door
      70 0
      10 1
      20 2
      0 LINE
      8 0
      10 0
      20 0
      11 5
      21 0
      0 ENDBLK
      0 BLOCK
      8 0
      2 *D7
      70 1
      10 0
      20 0
      0 LINE
      8 0
      10 0
      20 0
      11 5
      21 0
      0 ENDBLK
      0 BLOCK
      8 0
      2 Site
      70 4
      1 ../site.dwg
      0 ENDBLK
      0 ENDSEC
      0 SECTION
      2 ENTITIES
      0 LINE
      8 0
      10 0
      20 0
      11 1
      21 0
      0 ENDSEC)");
  const RDocument& d = drawing->document;
  ASSERT_NE(d.getBlockId("Door"), RObject::INVALID_ID);
  // The anonymous block isn't made, and its line must not end up in model space either, where just
  // one is expected below.
  EXPECT_EQ(d.getBlockId("*D7"), RObject::INVALID_ID);
  expectPoint(d.queryBlock(QString("Door"))->getOrigin(), 1, 2);
  EXPECT_EQ(drawing->all<RLineEntity>("Door").size(), 1);
  EXPECT_EQ(drawing->all<RLineEntity>().size(), 1);
  // The file's *MODEL_SPACE is taken for the document's own block, whose spelling stays.
  EXPECT_EQ(d.queryBlock(d.getModelSpaceBlockId())->getName(), "*Model_Space");
  EXPECT_EQ(drawing->messages.texts,
            QStringList("1 external reference NOT imported: \"site.dwg\""));
}

}  // namespace
