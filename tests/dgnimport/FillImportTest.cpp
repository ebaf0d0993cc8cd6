// Colours, gradients and patterns inside of closed elements.
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/curves/OdDgComplexCurve.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbHatch.h"
#include "tests/dgnimport/ElementImport.h"

namespace {

// Closed shapes, curves and cells are built in a design, imported, and the hatches that come out
// are compared with worked numbers. The helpers fill the model, import() turns it into a drawing,
// and kinds() and all() read that drawing in the order its entities arrived. Elements may still be
// changed until import() runs, so tests go on setting fills, levels and linkages after adding a
// shape. Pattern spacings are converted to UORs first, while results are compared in working
// units.
class FillImport : public ElementImport {
 protected:
  static OdGePoint3dArray square(double from, double to) {
    return {{from, from, 0}, {to, from, 0}, {to, to, 0}, {from, to, 0}, {from, from, 0}};
  }
  static OdSmartPtr<OdDgShape3d> addTo(OdDgCellHeader& cell, const OdGePoint3dArray& corners) {
    const auto shape = OdDgShape3d::createObject();
    shape->setVertices(corners);
    cell.add(shape);
    return shape;
  }
  void hatch(OdDgElement& element, double space) {
    OdDgLinearPatternLinkage pattern;
    pattern.setSpace1(model->convertWorkingUnitsToUORs(space));
    element.addLinkage(&pattern);
  }
  // A square of 40 with symbols of one line string, which is given in the model's units.
  OdDgSharedCellDefinitionPtr addSymbolArea(const OdGePoint3dArray& points, double columnGap,
                                            double rowGap) {
    // The points and both gaps come in working units and are multiplied by this factor, so that
    // the symbol and its grid keep the same scale.
    const double uors = model->convertWorkingUnitsToUORs(1);
    const auto symbol = OdDgSharedCellDefinition::createObject();
    symbol->setName("Symbol");
    design->getSharedCellDefinitionTable(kOdDgForWrite)->add(symbol);
    const auto line = OdDgLineString3d::createObject();
    for (const OdGePoint3d& p : points) line->addVertex(OdGePoint3d() + p.asVector() * uors);
    line->setColorIndex(3);
    symbol->add(line);
    const auto area = add<OdDgShape2d>(square(0, 40));
    OdDgSymbolPatternLinkage pattern;
    // The first spacing lies between rows and the second between columns. With a symbol of 6 by 4,
    // a row gap of 1 and a column gap of 4, a cell of the grid is 10 wide and 5 high.
    pattern.setSpace1(rowGap * uors);
    pattern.setSpace2(columnGap * uors);
    area->addLinkage(&pattern);
    // The pattern linkage is given the spacings alone; which symbol to repeat is told by the
    // handle in this second linkage. The definition is already in its table when the handle is
    // read.
    OdDgDepLinkageElementId link;
    link.setApplicationKey(10004);
    link.appendRoot(symbol->elementId().getHandle());
    area->addLinkage(&link);
    return symbol;
  }
  OdDbObjectId blockOf(size_t reference) const {
    return all<OdDbBlockReference>().at(reference)->blockTableRecord();
  }
};

TEST_F(FillImport, HatchesFollowTheCurvesOfTheirOutlines) {
  const auto ellipse = add<OdDgEllipse3d>();
  ellipse->setPrimaryAxis(2);
  ellipse->setSecondaryAxis(5);
  // The axis of the rotation is oblique, so the ellipse lies in a tilted plane, and a hatch with
  // the wrong normal or elevation would miss the curve.
  ellipse->setAxes(OdGeMatrix3d::rotation(0.5, OdGeVector3d(1, 2, 3).normal()));
  ellipse->setOrigin({7, 8, 9});
  ellipse->setFillColorLinkage(3);
  const auto spline = add<OdDgBSplineCurve2d>();
  spline->setNurbsData(3, false, true, {{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {1, 5, 0}}, {}, {});
  spline->setFillColorLinkage(2);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  ASSERT_THAT(kinds(), testing::ElementsAre("Hatch", "Ellipse", "Hatch", "Spline"));
  for (size_t i = 0; i < 2; ++i) {
    const OdDbHatch& hatch = *all<OdDbHatch>()[i];
    const OdDbCurve& outline = *all<OdDbCurve>()[i];
    EXPECT_TRUE(hatch.associative());
    EXPECT_EQ(hatch.getLoopAt(0).sources, std::vector<OdDbObjectId>{outline.objectId()});
    ASSERT_EQ(hatch.getLoopAt(0).edges.size(), 1u);
    OdGePoint2dArray points;
    hatch.getLoopAt(0).curves()[0]->samplePoints(0, points);
    for (const OdGePoint2d& p : points)
      EXPECT_TRUE(outline.getGeCurve()->isOn(
          odPlaneToWorld(hatch.normal(), OdGePoint3d(p, hatch.elevation())), 1e-6));
  }
}

// No polyline holds an outline that isn't flat, so it arrives as it is drawn.
// The last colour of a palette is the page, whatever the palette has for it.
TEST_F(FillImport, AFillInTheColourOfThePageStaysInIt) {
  const auto shape = add<OdDgShape2d>({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {0, 0, 0}});
  OdDgFillColorLinkage page;
  page.setColor(255);
  shape->addLinkage(&page);
  // The white page keeps index 255. The other background turns into a true colour with red in the
  // lowest byte: 0x030201 gives red 1, green 2 and blue 3.
  for (const auto& [background, expected] : {std::pair(0xFFFFFFu, OdCmColor::index(255)),
                                             std::pair(0x030201u, OdCmColor::rgb(1, 2, 3))}) {
    model->setBackgroundColor(background);
    importer->properties()->putAt("Database", nullptr);
    ASSERT_EQ(import(), OdImporter::kSuccess);
    ASSERT_EQ(all<OdDbHatch>().size(), 1u);
    EXPECT_EQ(all<OdDbHatch>()[0]->color(), expected);
  }
}

TEST_F(FillImport, TheOutlineOfARegionIsFreeOfPatternLines) {
  const auto region = add<OdDgCellHeader3d>();
  region->setName("ASSOCIATIVE REGION");
  const auto outline = OdDgComplexShape::createObject();
  region->add(outline);
  const auto line = OdDgLineString3d::createObject();
  line->setVertices({{0, 0, 0}, {9, 0, 0}, {9, 9, 1}, {0, 9, 0}, {0, 0, 0}});
  outline->add(line);
  hatch(*outline, 0.5);
  hatch(*region, 1);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  // What its own pattern draws is seen, and is no outline for that of the region.
  EXPECT_THAT(kinds(blockOf(0)), testing::Contains("Line"));
  for (const OdDbLine* drawn : all<OdDbLine>(blockOf(0))) EXPECT_TRUE(drawn->isVisible());
}

TEST_F(FillImport, PatternsOfLinesBecomeHatches) {
  const OdGePoint3dArray square{{100, 100, 0}, {104, 100, 0}, {104, 104, 0}, {100, 104, 0}};
  OdDgLinearPatternLinkage linear;
  linear.setSpace1(model->convertWorkingUnitsToUORs(0.5));
  linear.setAngle1(0.25);
  linear.setLineColor(3);
  add<OdDgShape2d>(square)->addLinkage(&linear);
  OdDgCrossPatternLinkage cross;
  cross.setSpace1(model->convertWorkingUnitsToUORs(2));
  cross.setSpace2(cross.getSpace1());
  cross.setAngle2(kPi / 2);
  // The offset moves the origin of the pattern away from the first corner: 100 + 5 gives the 105
  // expected below.
  cross.setOffset({model->convertWorkingUnitsToUORs(5), 0, 0});
  add<OdDgShape3d>(square)->addLinkage(&cross);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(kinds(), testing::ElementsAre("Hatch", "Polyline", "Hatch", "Face"));
  const auto hatches = all<OdDbHatch>();
  EXPECT_EQ(hatches[0]->patternName(), "_USER");
  EXPECT_NEAR(hatches[0]->patternAngle(), 0.25, 1e-9);
  EXPECT_EQ(hatches[0]->color().rgbValue(), 0xFF0000u);
  ASSERT_EQ(hatches[0]->patternLines().size(), 1u);
  // The spacing is measured across the lines before the pattern is turned by its angle. If it were
  // turned by 0.25 as well, y would be 0.5 * cos(0.25), about 0.484.
  EXPECT_NEAR(hatches[0]->patternLines()[0].offset.y, 0.5, 1e-9);
  const auto lines = hatches[1]->patternLines();
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_TRUE(lines[0].offset.isEqualTo({0, 2}, 1e-9));
  // For the second family the step is turned with its lines: (0, 2) rotated by a quarter turn is
  // (-2, 0).
  EXPECT_TRUE(lines[1].offset.isEqualTo({-2, 0}, 1e-9));
  EXPECT_TRUE(hatches[1]->originPoint().isEqualTo({105, 100}, 1e-6));
}

TEST_F(FillImport, GradientsAndAreasWithHolesBecomeHatches) {
  const OdGePoint3dArray square{{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}, {0, 0, 0}},
      inner{{3, 3, 0}, {6, 3, 0}, {6, 6, 0}, {3, 6, 0}, {3, 3, 0}};
  OdDgGradientFill gradient;
  gradient.setMode(gradient.kSphere);
  gradient.setInvert(true);
  gradient.setKeys({{0, 0x0000FF}, {0.5, 0}, {1, 0xFF0000}});
  add<OdDgShape3d>(square)->setGradientFillLinkage(gradient);
  const auto region = add<OdDgCellHeader3d>();
  // The name is not that of an associative region, so what joins the two loops into one hatch is
  // the flag of the hole.
  region->setName("Pond");
  for (const auto& loop : {square, inner}) {
    const auto shape = OdDgShape3d::createObject();
    shape->setVertices(loop);
    shape->setIsHole(loop[0] == inner[0]);
    region->add(shape);
  }
  OdDgLinearPatternLinkage pattern;
  pattern.setSpace1(model->convertWorkingUnitsToUORs(0.5));
  region->addLinkage(&pattern);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(kinds(), testing::ElementsAre("Hatch", "Face", "BlockReference"));
  const OdDbHatch::Gradient& g = all<OdDbHatch>()[0]->gradient;
  EXPECT_TRUE(g.on);
  EXPECT_EQ(g.name, "INVSPHERICAL");
  ASSERT_EQ(g.colors.size(), 2u);
  EXPECT_EQ(g.colors[1].color.rgbValue(), 0x0000FFu);
  const auto ponds = all<OdDbHatch>(all<OdDbBlockReference>()[0]->blockTableRecord());
  ASSERT_EQ(ponds.size(), 1u);
  EXPECT_EQ(ponds[0]->numLoops(), 2);
  EXPECT_EQ(ponds[0]->patternLines().size(), 1u);
}

TEST_F(FillImport, AGradientOfOneColorOrNoneRunsToTheGreyOfItsTint) {
  for (const int keys : {1, 0}) {
    OdByteWriter bytes;
    bytes.u32(0x10008);
    // The middle value is the tint: 0.5 * 255 = 127.5, cut to 127, is the grey 0x7F7F7F expected
    // as the second colour.
    for (double angleTintAndMore : {0.0, 0.5, 0.0}) bytes.f64(angleTintAndMore);
    bytes.u16(uint16_t(keys));
    bytes.u16(OdDgGradientFill::kCurved);
    bytes.u32(0);
    // With a count of 1 these are the position and the colour of the key: 0xFF has its red in the
    // lowest byte and arrives as 0xFF0000. With a count of 0 the colour of the element, index 2,
    // is taken instead and arrives as 0x00FF00.
    bytes.f64(0);
    bytes.u64(0xFF);
    OdDgGradientFillLinkage linkage;
    OdDgFiler filer{OdByteReader(bytes.bytes)};
    linkage.fields(filer);
    const auto shape = add<OdDgShape2d>(square(0, 1));
    shape->setColorIndex(2);
    shape->addLinkage(&linkage);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  ASSERT_EQ(all<OdDbHatch>().size(), 2u);
  for (size_t i = 0; i < 2; ++i) {
    const OdDbHatch::Gradient& g = all<OdDbHatch>()[i]->gradient;
    EXPECT_TRUE(g.oneColor);
    EXPECT_EQ(g.colors.at(0).color.rgbValue(), i ? 0x00FF00u : 0xFF0000u);
    EXPECT_EQ(g.colors.at(1).color.rgbValue(), 0x7F7F7Fu);
  }
}

TEST_F(FillImport, ThePatternOfACellWinsAndARegionGetsItOnce) {
  for (const char* name : {"Group", "ASSOCIATIVE REGION"}) {
    const auto cell = add<OdDgCellHeader3d>();
    cell->setName(name);
    // The outer square has a pattern of its own with a spacing of 1, which must give way to the 2
    // of the cell.
    hatch(*addTo(*cell, square(0, 9)), 1);
    addTo(*cell, square(3, 6));
    hatch(*cell, 2);
  }
  const auto withHole = add<OdDgCellHeader3d>();
  addTo(*withHole, square(0, 9))->setFillColorLinkage(3);
  addTo(*withHole, square(3, 6))->setIsHole(true);
  ASSERT_EQ(import(), OdImporter::kSuccess);

  const auto each = all<OdDbHatch>(blockOf(0)), together = all<OdDbHatch>(blockOf(1));
  ASSERT_EQ(each.size(), 2u);
  EXPECT_NEAR(each[0]->patternLines().at(0).offset.y, 2, 1e-9);
  // In the plain group the two squares are hatched separately. In the region they are two loops of
  // one hatch, although neither is flagged as a hole.
  ASSERT_EQ(together.size(), 1u);
  EXPECT_EQ(together[0]->numLoops(), 2);
  EXPECT_THAT(kinds(blockOf(2)), testing::ElementsAre("Hatch", "Polyline", "Polyline"));
  EXPECT_EQ(all<OdDbHatch>(blockOf(2)).at(0)->color().rgbValue(), 0xFF0000u);
  EXPECT_TRUE(all<OdDbCurve>(blockOf(2)).at(0)->isVisible());
}

TEST_F(FillImport, ThePatternOfARegionLiesOnTheLevelOfItsOutline) {
  const auto region = add<OdDgCellHeader3d>();
  region->setName("ASSOCIATIVE REGION");
  addTo(*region, square(0, 9))->setLevelEntryId(addLevel("Walls")->getEntryId());
  hatch(*region, 2);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_EQ(all<OdDbHatch>(blockOf(0)).at(0)->layer(), "Walls");
}

TEST_F(FillImport, SymbolsKeepTheirSizeWhateverTheScaleOfTheDefinitions) {
  addSymbolArea({{0, 0, 0}, {6, 0, 0}, {6, 4, 0}}, 4, 1);
  // The table is scaled to a hundredth after the area was made, yet the symbol must still be drawn
  // 6 wide.
  ASSERT_EQ(design->getSharedCellDefinitionTable()->scale(0.01), eOk);
  drawing = OdDbDatabase::create();
  auto& space = *drawing->getModelSpaceId().get<OdDbBlockTableRecord>();
  const OdDgElementPtr area = model->graphicElements().at(0).openElement();
  // The conversion is called directly here, so converters and context are set up by hand. Neither
  // is read again; they are locals so that they last until both calls below are done.
  const TD_DGN_IMPORT::OdDgnImportPEs attached;
  const TD_DGN_IMPORT::OdDgnImportContext::Scope scope(nullptr);
  TD_DGN_IMPORT::explodeTransformedGeometry(*area, space);
  OdGeExtents3d drawn;
  all<OdDbEntity>().at(0)->getGeomExtents(drawn);
  EXPECT_NEAR(drawn.max.x - drawn.min.x, 6, 1e-6);
  TD_DGN_IMPORT::OdDgnImportPE::importElement(*area, space);
  EXPECT_NEAR(all<OdDbHatch>().at(0)->patternScale(), 10, 1e-9);
}

// Level, upright, shallow and steep pieces, running both ways.
TEST_F(FillImport, EveryPieceOfASymbolComesBackInEveryCellOfTheGrid) {
  const OdGePoint3dArray points{{0, 0, 0}, {6, 0, 0},   {6, 4, 0},    {2, 3, 0},
                                {1, 1, 0}, {5, 0.5, 0}, {4.3, 3.7, 0}};
  addSymbolArea(points, 4, 1);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  ASSERT_THAT(kinds(), testing::ElementsAre("Hatch", "Polyline"));
  const OdDbHatch& hatch = *all<OdDbHatch>()[0];
  EXPECT_EQ(hatch.color().rgbValue(), 0xFF0000u);
  EXPECT_NEAR(hatch.patternScale(), 10, 1e-9);

  std::vector<OdDbEntityPtr> dashes;
  ASSERT_EQ(hatch.explode(dashes), eOk);
  int inside = 0;
  for (const OdDbEntityPtr& dash : dashes) {
    const OdGePoint3d middle = static_cast<const OdDbLine&>(*dash).getGeCurve()->evalPoint(0.5);
    // Rows are 5 high with the symbol in the lower 4, so 4.5 and 34.5 fall into gaps. That leaves
    // out the lowest and the highest of eight rows and keeps six.
    if (middle.y < 4.5 || middle.y > 34.5) continue;
    // The middle is folded back into the first cell. The shift by 0.25 keeps level pieces near 0:
    // a middle at y = 9.9999 becomes -0.0001 and not 4.9999. Across, no shift is needed, as the
    // middles lie between 1.5 and 6.
    const OdGePoint3d inCell(std::fmod(middle.x, 10), std::fmod(middle.y + 0.25, 5) - 0.25, 0);
    EXPECT_LT(OdGePolyline3d(points).distanceTo(inCell), 0.05);
    ++inside;
  }
  // 6 pieces in 4 columns and 6 rows give 144 dashes, so a piece that is missing, split or drawn
  // twice changes the count.
  EXPECT_EQ(inside, 6 * 4 * 6);
}

TEST_F(FillImport, AnArcOfASymbolBecomesElevenDashes) {
  const auto arc = odNew<OdDgArc3d>();
  arc->setPrimaryAxis(model->convertWorkingUnitsToUORs(2));
  arc->setSecondaryAxis(model->convertWorkingUnitsToUORs(2));
  arc->setSweepAngle(kPi);
  addSymbolArea({{0, 0, 0}, {1, 0, 0}}, 4, 4)->add(arc);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const OdDbHatch& hatch = *all<OdDbHatch>().at(0);
  ASSERT_EQ(hatch.patternLines().size(), 1u + 11);
  // Eleven chords of a half circle with radius 2 span pi / 11 each, so one is 2 * 2 * sin(pi / 22)
  // long, about 0.57. Dashes are stored relative to the scale of the pattern, hence the product.
  EXPECT_NEAR(hatch.patternLines()[5].dashes[0] * hatch.patternScale(), 4 * std::sin(kPi / 22),
              0.05);
}

TEST_F(FillImport, ASymbolThatLinesCannotShowIsDrawnIntoABlock) {
  OdGePoint3dArray zigzag;
  for (int i = 0; i < 2100; ++i) zigzag.append({i / 100.0, 20.0 * (i % 2), 0});
  // The zigzag is 20.99 wide, so with a gap of 30 the next column would start at 50.99, outside
  // the square of 40. One symbol is drawn, and its extents end at (20.99, 20).
  addSymbolArea(zigzag, 30, 30);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  ASSERT_THAT(kinds(), testing::ElementsAre("BlockReference", "Polyline"));
  EXPECT_EQ(blockOf(0).get<OdDbBlockTableRecord>()->getName(), "SymbolPattern_1");
  OdGeExtents3d extents;
  all<OdDbBlockReference>()[0]->getGeomExtents(extents);
  EXPECT_TRUE(extents.max.isEqualTo({20.99, 20, 0}, 1e-6));
}

}  // namespace
