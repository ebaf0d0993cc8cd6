// The look of elements in drawings.
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDgnLSDraw.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbLSObject.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdGiContextForDbDatabase.h"
#include "kit/dwg/OdDwgFormat.h"
#include "kit/dxf/DxfFile.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/dgn/symbology/LineStyles.h"
#include "tests/dgnimport/DgnImported.h"

namespace {

// Gives line styles, colours, weights and transparency to lines, levels, views and cells of a
// design, imports it and checks the linetypes, scales and colours that the drawing gets. Where the
// database alone doesn't tell enough, the model space is drawn into a list and its strokes are
// looked at. Tests that import more than once clear the importer's database in between. The last
// test needs no import and works on the line style changes of a single entity.
struct SymbologyImport : DgnImport {
  const OdDbLinetypeTableRecord& linetypeOf(const OdDbEntity& e) {
    return *e.linetypeId().get<OdDbLinetypeTableRecord>();
  }
};

TEST_F(SymbologyImport, LineStylesArriveWithTheirDashes) {
  // The fence is defined in UORs, so that its dashes come out in working units: a pattern of 6
  // with gaps of 1.
  const uint32_t fence = LineStyles(*design).addFence(model->convertWorkingUnitsToUORs(1));
  const auto level = addLevel("Garden");
  level->setElementLineStyleEntryId(fence);
  level->setElementColorIndex(3);
  level->setTransparencyFraction(0.5);
  OdDgLineStyleModificationLinkage large;
  large.setScale(1.5);
  large.setHasMultilineTarget(true);
  large.setMultilineTarget(2);
  level->addLinkage(&large);
  const auto own = addLine({0, 0, 0}, {10, 0, 0}), byLevel = addLine({0, 1, 0}, {10, 1, 0});
  own->setLineStyleEntryId(fence);
  own->setLineWeight(3);
  OdDgLineStyleModificationLinkage twice;
  twice.setScale(2);
  own->addLinkage(&twice);
  byLevel->setLevelEntryId(level->getEntryId());
  // This line takes its style and colour from the level, so it shows what becomes of the level's
  // settings, while the other line carries its own.
  byLevel->setLineStyleEntryId(kDgLineStyleByLevel);
  byLevel->setColorIndex(kDgByLevel);
  byLevel->setTransparency(0.5);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(drawing->messages, testing::IsEmpty());

  const auto lines = all<OdDbLine>();
  ASSERT_EQ(lines.size(), 2u);
  const OdDbLinetypeTableRecord& linetype = linetypeOf(*lines[0]);
  EXPECT_EQ(linetype.getName(), "Fence");
  EXPECT_NEAR(linetype.patternLength(), 6, 1e-9);
  ASSERT_EQ(linetype.dashes().size(), 4u);
  // A negative length is a gap in a linetype.
  EXPECT_NEAR(linetype.dashes()[1].length, -1, 1e-9);
  EXPECT_NEAR(lines[0]->linetypeScale(), 2, 1e-9);
  EXPECT_TRUE(lines[0]->xData("ACAD_DGNLS")) << "a scale alone is a change too";
  EXPECT_EQ(linetypeOf(*lines[1]).getName(), "ByLayer");
  // Layers have no linetype scale of their own, so the level's 1.5 has to go to the entity.
  EXPECT_DOUBLE_EQ(lines[1]->linetypeScale(), 1.5);
  EXPECT_TRUE(lines[1]->color().isByLayer());
  const auto& layer = *lines[1]->layerId().get<OdDbLayerTableRecord>();
  // Level and line use the same style and must share one linetype record.
  EXPECT_EQ(layer.linetypeObjectId(), lines[0]->linetypeId());
  // Half of the level's and half of the line's leave 0.5 * 0.5 = 0.25 of the opacity, and 255 *
  // 0.25 = 63.75 is cut to 63.
  EXPECT_EQ(lines[1]->transparency() & 255, 63u);
}

// Index 7 would be black on white paper.
TEST_F(SymbologyImport, Color255IsThatOfThePage) {
  constexpr uint32_t kPage = 255;
  addLine({0, 0, 0}, {10, 0, 0})->setColorIndex(kPage);
  // The background has its red in the lowest byte: 0xC86455 is red 0x55, green 0x64 and blue 0xC8.
  // White alone keeps the index here; the other page gives its own colour.
  const std::pair<uint32_t, OdCmColor> cases[] = {{0xFFFFFF, OdCmColor::index(255)},
                                                  {0xC86455, OdCmColor::rgb(0x55, 0x64, 0xC8)}};
  for (const auto& [background, shown] : cases) {
    model->setBackgroundColor(background);
    // Makes the next import begin a new drawing, so that the first line found is the one of this
    // round.
    importer->properties()->putAt("Database", nullptr);
    ASSERT_EQ(import(), OdImporter::kSuccess);
    EXPECT_EQ(all<OdDbLine>().at(0)->color(), shown);
  }
}

TEST_F(SymbologyImport, DashesAreAsLongAsInTheFirstOpenView) {
  addLine({}, {1e7, 1, 0});  // how large the model is doesn't matter
  // Opens one view, closes the others and imports anew. View 0 shows 80000 across 400 pixels, or
  // 200 for each; the others show 500 across 1000, or 0.5. The dash is expected to be four pixels
  // long.
  const auto dashWhenOpen = [this](int open) {
    design->getActiveViewGroupId().open<OdDgViewGroup>()->forEachView(
        kOdDgForWrite, [open](OdDgView& view) {
          view.setDelta({view.getIndex() ? 500.0 : 80000.0, 1, 1});
          view.setWindowRectangle({0, 0, uint16_t(view.getIndex() ? 1000 : 400), 9});
          view.setVisibleFlag(view.getIndex() == open);
        });
    importer->properties()->putAt("Database", nullptr);
    EXPECT_EQ(import(), OdImporter::kSuccess);
    const OdDbObjectId id = drawing->table(OdDbFields::kLinetypes)->getAt("DGN2");
    return id.get<OdDbLinetypeTableRecord>()->dashes().at(0).length;
  };
  EXPECT_DOUBLE_EQ(dashWhenOpen(0), 4 * 200);
  EXPECT_DOUBLE_EQ(dashWhenOpen(1), 4 * 0.5);
}

TEST_F(SymbologyImport, ModelsScaleTheirOwnLineStylesAlone) {
  const uint32_t fence = LineStyles(*design).addFence(1);
  model->setLineStyleScale(100);
  const auto dashed = addLevel("Dashed"), fenced = addLevel("Fenced");
  dashed->setElementLineStyleEntryId(3);
  fenced->setElementLineStyleEntryId(fence);
  // Lines are added in the order in which the scales are expected: the fence and style 3 set
  // directly, then the same two by level. The model's 100 reaches the fence both ways and style 3
  // in neither.
  for (uint32_t style : {fence, 3u}) addLine({}, {1, 0, 0})->setLineStyleEntryId(style);
  for (const auto& level : {fenced, dashed}) {
    const auto line = addLine({}, {1, 0, 0});
    line->setLevelId(level->elementId());
    line->setLineStyleEntryId(kDgLineStyleByLevel);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  std::vector<double> scales;
  for (const OdDbLine* line : all<OdDbLine>()) scales.push_back(line->linetypeScale());
  EXPECT_THAT(scales, testing::ElementsAre(100, 1, 100, 1));
}

TEST_F(SymbologyImport, DrawingsKeepLineStylesWhole) {
  odDwgInitialize();
  dxfInitialize();
  LineStyles own(*design);
  // The line is as long as one pattern of the fence, so it shows the pattern just once.
  addLine({0, 0, 0}, {6, 0, 0})
      ->setLineStyleEntryId(own.addFence(model->convertWorkingUnitsToUORs(1)));
  ASSERT_EQ(import(), OdImporter::kSuccess);
  // Asked of the imported drawing and of the one read back from DWG, so both must give the same
  // traits and the same strokes.
  const auto expectFence = [](const OdDbDatabase& d) {
    const auto& linetypes = *d.table(OdDbFields::kLinetypes);
    const auto ask = [&linetypes](const char* name, OdGiDgLinetypeTraits& traits) {
      return OdGiContextForDbDatabase()
          .openDrawable(linetypes.getAt(name).stub())
          ->setAttributes(traits);
    };
    OdGiDgLinetypeTraits traits;
    EXPECT_EQ(ask("Continuous", traits), kOdGiLinetypeContinuous);
    ASSERT_EQ(ask("DGN4", traits), kOdGiDgnLineStyle | kOdGiLinetypeFilledTraits);
    EXPECT_EQ(traits.getComponents()[0].strokes.size(), 4u);
    EXPECT_EQ(traits.getComponents()[0].flags, 0x30u);

    // Two dashes, and on the second a cross as large as a master unit.
    DrawnList list;
    OdGiContextForDbDatabase context;
    OdGiBaseVectorizer(list, &context).draw(*context.openDrawable(d.getModelSpaceId().stub()));
    ASSERT_EQ(list.all.size(), 4u);
    // The second dash runs from 3 to 5, and the cross sits on its middle at x = 4, reaching half a
    // unit to each side.
    EXPECT_TRUE(isNear(list.all[1].points, {{3, 0, 0}, {5, 0, 0}}));
    EXPECT_TRUE(isNear(list.all[2].points, {{3.5, -0.5, 0}, {4.5, 0.5, 0}}));
  };
  expectFence(*drawing);
  const auto saved = [this](OdDb::SaveType type) {
    OdMemoryStream file;
    drawing->writeFile(&file, type, OdDb::kR2013);
    const OdDbDatabasePtr again = odNew<OdDbDatabase>();
    again->readFile(&file);
    return again;
  };
  expectFence(*saved(OdDb::kDwg));
  // DXF keeps the four plain dashes but not the line style behind them, so the full check would
  // fail on this drawing.
  const OdDbDatabasePtr dxf = saved(OdDb::kDxf);
  const auto* fence =
      dxf->table(OdDbFields::kLinetypes)->getAt("Fence").get<OdDbLinetypeTableRecord>();
  EXPECT_EQ(fence->dashes().size(), 4u);
  EXPECT_FALSE(OdDbDgnLSPE::cast(fence)->hasDgnLineStyle(*fence));
  expectFence(*drawing);  // still there
}

// Its code begins anew at each vertex, of which a circle has none.
TEST_F(SymbologyImport, CirclesHaveAsManyDashesAsInTheDesign) {
  LineStyles own(*design);
  const double unit = model->convertWorkingUnitsToUORs(1);
  const auto code = lineCode({unit, -unit});
  // The bit is set in the written form of the code: its fields go out to bytes, byte 192 is
  // changed, and they are read back into the same object before the style is defined from it.
  OdByteWriter bytes;
  OdDgFiler out(bytes);
  code->fields(out);
  bytes.bytes[192] |= code->kRestartAtVertices;
  OdDgFiler in{OdByteReader(bytes.bytes)};
  code->fields(in);
  const auto circle = OdDgEllipse3d::createObject();
  circle->setPrimaryAxis(5);
  circle->setSecondaryAxis(5);
  circle->setLineStyleEntryId(
      own.addStyle("Ring", own.define("", code, OdDgResourceLink::kLineCode)));
  model->addElement(circle);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  DrawnList list;
  list.deviation = 1e-3;
  OdGiContextForDbDatabase context;
  OdGiBaseVectorizer(list, &context).draw(*context.openDrawable(drawing->getModelSpaceId().stub()));
  // The circle is 2 * pi * 5 = 31.4 long and a dash with its gap takes 2, so dashes begin at 0, 2
  // and so on up to 30, which makes 16.
  EXPECT_EQ(list.all.size(), 16u);
}

// Whoever shows a block scales its dashes as well.
TEST_F(SymbologyImport, DashesKeepTheirLengthInCellsOfAnyScale) {
  for (double scale : {0.01, 5.0}) {
    const auto cell = OdDgCellHeader3d::createObject();
    cell->setTransformation(OdGeMatrix3d::scaling(OdGeScale3d(scale)), false);
    const auto line = OdDgLine3d::createObject();
    line->setEndPoint({9, 0, 0});
    line->setLineStyleEntryId(3);
    cell->add(line);
    model->addElement(cell);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  std::vector<double> scales;
  for (const auto* cell : all<OdDbBlockReference>())
    for (const auto* line : all<OdDbLine>(cell->blockTableRecord()))
      scales.push_back(line->linetypeScale() * cell->blockTransform().scale());
  EXPECT_THAT(scales, testing::ElementsAre(testing::DoubleEq(1), testing::DoubleEq(1)));
}

// Its elements are in UORs.
TEST_F(SymbologyImport, DashesKeepTheirLengthInSharedCells) {
  const double unit = model->convertWorkingUnitsToUORs(1);
  const auto definition = OdDgSharedCellDefinition::createObject();
  definition->setName("Post");
  design->getSharedCellDefinitionTable(kOdDgForWrite)->add(definition);
  // One standard style and one of the design's own, as the two needn't come by their scales in the
  // same way.
  for (uint32_t style : {3u, LineStyles(*design).addFence(unit)}) {
    const auto line = OdDgLine3d::createObject();
    line->setEndPoint({9 * unit, 0, 0});
    line->setLineStyleEntryId(style);
    definition->add(line);
  }
  for (const bool isDrawn : {false, true}) {
    const auto cell = OdDgSharedCellReference::createObject();
    cell->setDefinitionName("Post");
    // Brings the definition back from UORs to the units of the model, so a line of 9 * unit is
    // shown 9 long.
    cell->setTransformation(OdGeMatrix3d::scaling(OdGeScale3d(1 / unit)));
    // The second reference overrides the colour, and its lines must keep their dashes just the
    // same.
    cell->setColorOverride(isDrawn);
    model->addElement(cell);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  std::vector<double> scales;
  for (const auto* cell : all<OdDbBlockReference>())
    for (const auto* line : all<OdDbLine>(cell->blockTableRecord()))
      scales.push_back(line->linetypeScale() * cell->blockTransform().scale());
  // Two references with two lines each make four scales; the size is checked because a test of
  // each would also pass on an empty list.
  EXPECT_THAT(scales, testing::AllOf(testing::SizeIs(4), testing::Each(testing::DoubleEq(1))));
}

TEST_F(SymbologyImport, EntitiesKeepTheirChangesToLineStyles) {
  const auto line = odNew<OdDbLine>();
  const auto styles = OdDbDgnLSModifiersPE::cast(line);
  const auto changes = odNew<OdGiDgLineStyleModifiers>();
  // Without a change there is nothing to store, and the call says so by returning false.
  EXPECT_FALSE(styles->setModifiers(*line, *changes));
  changes->endWidth = 3;
  EXPECT_FALSE(styles->setModifiers(*line, *changes));  // a start is missing
  EXPECT_FALSE(styles->hasModifiers(*line));
  changes->startWidth = 1;
  changes->gapScale = 4;
  changes->shiftMode = changes->kFraction;
  changes->shift = 0.25;
  changes->cornerMode = 2;
  // The scale is handed over beside the changes and comes back through the second argument of the
  // reading call.
  ASSERT_TRUE(styles->setModifiers(*line, *changes, 2));
  EXPECT_EQ(line->xData("ACAD_DGNLS")->last()->getDouble(), 0.25);
  double scale = 0;
  const auto read = styles->getModifiers(*line, &scale);
  ASSERT_TRUE(read);
  EXPECT_EQ(scale, 2);
  EXPECT_EQ(read->startWidth, 1);
  EXPECT_EQ(read->endWidth, 3);
  EXPECT_EQ(read->gapScale, 4);
  // What was never set must come back as unset, not as a scale of 0 or 1 that somebody chose.
  EXPECT_FALSE(read->dashScale);
  EXPECT_EQ(read->shift, 0.25);
  EXPECT_EQ(read->cornerMode, 2);
  const OdResBufPtr damaged = line->xData("ACAD_DGNLS");
  damaged->next()->set(0x60);  // two kinds of shift
  line->setXData(damaged);
  // Data that contradicts itself is refused as a whole, but it is still on the entity, so removing
  // it afterwards succeeds.
  EXPECT_FALSE(styles->getModifiers(*line));
  EXPECT_TRUE(styles->removeModifiers(*line));
  EXPECT_FALSE(styles->hasModifiers(*line));
}

}  // namespace
