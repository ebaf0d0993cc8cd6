// V7 designs, a real one and some of our own, become elements, levels and views of a database.
#include <gmock/gmock.h>

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/cells/OdDgTagElement.h"
#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/curves/OdDgComplexCurve.h"
#include "dgn/source/curves/OdDgCurve.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiline.h"
#include "dgn/source/curves/OdDgPointString.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdDgn7IOModule.h"
#include "dgn/source/dimensions/OdDgDimension.h"
#include "dgn/source/elements/linkages/OdDgDBLinkage.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/elements/linkages/OdDgFillLinkage.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/ole/OdDgOle2Frame.h"
#include "dgn/source/raster/OdDgRaster.h"
#include "dgn/source/raster/OdDgRasterAttachmentHeader.h"
#include "dgn/source/solids/OdDgBSplineSurface.h"
#include "dgn/source/solids/OdDgCone.h"
#include "dgn/source/solids/OdDgSurface.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgDgnStoreComponent.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgn/source/text/OdDgTextNode.h"
#include "dgn/source/v7reader/isff/I_dgLibraryImpl.h"
#include "dgn/source/v7reader/isff/IsffRecords.h"
#include "dgn/source/v7reader/records/CIsffBSplineCurve.h"
#include "dgn/source/v7reader/records/CIsffCellInst.h"
#include "dgn/source/v7reader/records/CIsffDimension.h"
#include "dgn/source/v7reader/records/CIsffMultiLine.h"
#include "dgn/source/v7reader/records/CIsffRasterHeader.h"
#include "dgn/source/v7reader/records/CIsffReference.h"
#include "dgn/source/v7reader/records/CIsffSettings.h"
#include "dgn/source/v7reader/records/CIsffShape.h"
#include "dgn/source/v7reader/records/CIsffSurface3D.h"
#include "dgn/source/v7reader/records/CIsffTables.h"
#include "dgn/source/v7reader/records/CIsffTag.h"
#include "dgn/source/v7reader/records/CIsffText.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/dgn/symbology/LineStyles.h"
#include "tests/dgn/v7convert/V7Convert.h"
#include "tests/support/samples.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

TEST_F(V7Convert, DesignsOfOthersArriveWhole) {
  REQUIRE_SAMPLE(path, "v7.dgn");
  open(path);
  EXPECT_FALSE(model->is3d());
  EXPECT_EQ(model->getName(), "Default");
  EXPECT_EQ(model->getMasterUnit().label, "ft");
  EXPECT_EQ(all<OdDgText>(*model).size(), 49u);
  const auto nodes = all<OdDgTextNode>(*model);
  ASSERT_EQ(nodes.size(), 1u);
  EXPECT_EQ(all<OdDgText>(*nodes[0]).size(), 3u);
  const auto cells = all<OdDgCellHeader>(*model);
  ASSERT_EQ(cells.size(), 24u);
  for (const auto& cell : cells) {
    EXPECT_EQ(cell->getName(), "DIVIOF");
    EXPECT_EQ(cell->getTransformation(), OdGeMatrix3d());
    EXPECT_EQ(all<OdDgLine>(*cell).size(), 7u);
  }

  // What the other program noted of its lines and cells: their box in UORs, level, colour, weight.
  const auto design = I_dgLibraryImpl::readFile(path);
  const auto references = all<OdDgReferenceAttachmentHeader>(*model);
  ASSERT_EQ(references.size(), 10u);
  EXPECT_EQ(references[0]->components()->ids().size(), 8u);  // a level mask for each view
  auto elements = all<OdDgGraphicsElement>(*model);
  elements.erase(std::remove_if(elements.begin(), elements.end(),
                                [](const auto& e) {
                                  return e->getElementType() == OdDgType::kReferenceAttachment;
                                }),
                 elements.end());
  size_t i = 0;
  for (const auto& record : *design) {
    const auto* const r = dynamic_cast<const CDispHeader*>(record.get());
    if (!r || r->getType() > 17 || r->getType() == 5) continue;
    const OdDgGraphicsElement& e = *elements.at(i++);
    EXPECT_EQ(e.getElementType(), r->getType());
    EXPECT_EQ(e.getLevelEntryId(), r->getLevel() ? uint32_t(r->getLevel()) : kDgDefaultLevel);
    EXPECT_EQ(e.getColorIndex(), uint32_t(r->getSymbology() >> 8));
    EXPECT_EQ(e.getLineWeight(), uint32_t(r->getSymbology() >> 3 & 31));
    EXPECT_EQ(e.header().display.range().max, r->getRange().max);
    if (r->getType() > 3) continue;  // texts are wider in one font than in another
    OdGeExtents3d box;
    ASSERT_EQ(e.getGeomExtents(box), eOk);
    const auto inUors = [](const OdGePoint3d& p) { return OdGePoint2d(p.x * 100, p.y * 100); };
    EXPECT_TRUE(inUors(box.min).isEqualTo(r->getRange().min.convert2d(), 1));
    EXPECT_TRUE(inUors(box.max).isEqualTo(r->getRange().max.convert2d(), 1));
  }
  EXPECT_EQ(i, elements.size());
}

// They are centred, and only their range says how long their own program drew them.
TEST_F(V7Convert, TextsOfOthersLieWhereTheyWereDrawn) {
  for (const char* name : {"dgn/v7-2d.dgn", "dgn/v7-3d.dgn"}) {
    REQUIRE_SAMPLE(path, name);
    open(path);
    const double uor = model->convertUORsToWorkingUnits(1);
    int found = 0;
    for (const auto& text : all<OdDgText>(*model)) {
      if (text->getHeightMultiplier() == 0 || text->getLengthMultiplier() == 0) continue;
      const OdGeExtents3d range = text->header().display.range();
      const OdGeVector3d middle = (range.min.asVector() + range.max.asVector()) * (uor / 2);
      EXPECT_TRUE(text->getPosition().isEqualTo(OdGePoint3d() + middle, 2 * uor)) << name << found;
      ++found;
    }
    EXPECT_GE(found, 4) << name;
  }
}

// Of all elements of a model, components included.
std::vector<std::vector<uint8_t>> records(const OdDgModel& model) {
  std::vector<std::vector<uint8_t>> all;
  const std::function<void(OdDgElement&)> add = [&](OdDgElement& e) {
    OdByteWriter record;
    e.writeToFiler(record, OdDgFiler::kCopy);
    all.push_back(record.bytes);
    if (e.components()) e.components()->forEach(kOdDgForRead, add);
  };
  model.forEachElement(kOdDgForRead, add);
  return all;
}

TEST_F(V7Convert, DesignsOfOthersAreTheSameAsV8Files) {
  REQUIRE_SAMPLE(path, "v7.dgn");
  open(path);
  const std::vector<Drawn> before = drawn(*model, database);
  database->writeFile(folder.filePath("again.dgn"));
  const OdDgDatabasePtr again = OdDgDatabase::createObject();
  again->readFile(folder.filePath("again.dgn"));
  const std::vector<Drawn> after = drawn(*again->getActiveModelId().open<OdDgModel>(), again);
  EXPECT_EQ(records(*again->getActiveModelId().open<OdDgModel>()), records(*model));
  EXPECT_GT(before.size(), 240u);
  EXPECT_TRUE(isNear(after, before, 1e-6));
  for (size_t i = 0; i < std::min(before.size(), after.size()); ++i) {
    EXPECT_NEAR(after[i].style.textSize, before[i].style.textSize, 1e-9);
    EXPECT_EQ(after[i].style.typeface + after[i].style.fileName,
              before[i].style.typeface + before[i].style.fileName);
  }
}

class V7Elements : public V7Convert, public testing::WithParamInterface<bool> {
 protected:
  const bool is3d = GetParam();
  // In metres, as the design has them after opening.
  OdGePoint3d at(double x, double y, double z) const { return {x, y, is3d ? z : 0}; }
  std::unique_ptr<CIsffDesign> design = newDesign(is3d);
};
INSTANTIATE_TEST_SUITE_P(Designs, V7Elements, testing::Bool(),
                         [](const auto& p) { return std::string(p.param ? "3d" : "2d"); });

TEST_P(V7Elements, CurvesKeepPlaceAndLook) {
  const OdGePoint3d points[] = {{10000, 20000, 30000}, {40000, 20000, 30000},
                                {40000, 50000, 30000}, {70000, 50000, 30000},
                                {70000, 80000, 30000}, {90000, 80000, 30000}};
  for (int type : {3, 4, 6, 11}) {
    auto& r = add<CIsffShape>(*design, type);
    r.setVertexCount(type == 3 ? 2 : 6);
    for (int i = 0; i < r.getVertexCount(); ++i) r.setVertex(i, points[i]);
  }
  const OdGeMatrix3d quarter = OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis);
  for (int type : {15, 16}) {
    auto& r = add<CIsffArc>(*design, type);
    r.setOrigin(points[0]);
    r.setPrimaryAxis(20000);
    r.setSecondaryAxis(10000);
    r.setRotation(quarter);
    if (type == 15) continue;
    r.setStartAngle(kPi / 2);
    r.setSweepAngle(-kPi / 2);
  }
  auto& spline = add<CIsffBSplineCurve>(*design, 27);
  spline.setOrder(3);
  spline.setPoleCount(4);
  for (int i = 0; i < 4; ++i) spline.setPole(i, points[i]);
  spline.setKnotCount(1);
  spline.setKnot(0, 0.25);
  auto& chain = add<CIsffComplexShape>(*design, 14);
  auto& side = add<CIsffLine>(*chain.getComponents(), 3);
  side.setVertex(1, points[1]);
  open(*design);

  EXPECT_THAT(services.warnings, IsEmpty());
  EXPECT_EQ(model->is3d(), is3d);
  const auto elements = all<OdDgGraphicsElement>(*model);
  ASSERT_EQ(elements.size(), 8u);
  for (const auto& e : elements) {
    EXPECT_EQ(e->getElementSubType() & 1, is3d && !e->isKindOf(OdDgComplexCurve::rxClass()));
    EXPECT_EQ(e->getLevelEntryId(), 5u);
    EXPECT_EQ(e->getColorIndex(), 10u);
    EXPECT_EQ(e->getLineStyleEntryId(), 3u);
    EXPECT_EQ(e->getLineWeight(), 3u);
  }
  const auto line = all<OdDgLine>(*model).at(0);
  EXPECT_EQ(line->getStartPoint(), at(1, 2, 3));
  EXPECT_EQ(line->getEndPoint(), at(4, 2, 3));
  const auto strings = all<OdDgMultiVertex>(*model);
  ASSERT_EQ(strings.size(), 3u);
  EXPECT_TRUE(strings[0]->isKindOf(OdDgLineString::rxClass()));
  EXPECT_TRUE(strings[1]->isKindOf(OdDgShape::rxClass()));
  EXPECT_TRUE(strings[2]->isKindOf(OdDgCurve::rxClass()));
  for (const auto& e : strings) EXPECT_EQ(e->vertices().last(), at(9, 8, 3));

  const auto ellipse = all<OdDgEllipse>(*model).at(0);
  EXPECT_EQ(ellipse->getOrigin(), at(1, 2, 3));
  EXPECT_NEAR(ellipse->getPrimaryAxis(), 2, 1e-9);
  OdGePoint3d start, end;  // of an arc from the short axis back to the long one
  const auto arc = all<OdDgArc>(*model).at(0);
  ASSERT_EQ(arc->getStartPoint(start), eOk);
  ASSERT_EQ(arc->getEndPoint(end), eOk);
  EXPECT_TRUE(start.isEqualTo(at(0, 2, 3), 1e-6));
  EXPECT_TRUE(end.isEqualTo(at(1, 4, 3), 1e-6));

  OdGeNurbCurve3d nurbs;
  const auto curve = all<OdDgBSplineCurve>(*model).at(0);
  ASSERT_TRUE(curve->getNurbCurve(nurbs));
  EXPECT_EQ(curve->getOrder(), 3);
  EXPECT_EQ(curve->getPoles().last(), at(7, 5, 3));
  EXPECT_NEAR(nurbs.knots()[3], 0.25, 1e-9);

  const auto shape = all<OdDgComplexShape>(*model).at(0);
  EXPECT_EQ(all<OdDgLine>(*shape).at(0)->getEndPoint(), at(4, 2, 3));
}

TEST_P(V7Elements, PointStringsAndMultilines) {
  const OdGeMatrix3d quarter = OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis);
  constexpr uint16_t kPoints = 22 << 8 | 5;
  if (is3d) {
    auto points = std::make_unique<CIsffPointString3d>(kPoints);
    points->points.append({10000, 20000, 30000});
    points->orientations.append(matrixToIsffQuaternion(quarter));
    design->append(std::move(points));
  } else {
    auto points = std::make_unique<CIsffPointString2d>(kPoints);
    points->points.append({10000, 20000});
    points->orientations.append(OdGeMatrix2d::rotation(kPi / 2));
    design->append(std::move(points));
  }
  auto& r = add<CIsffMultiLine>(*design, 36);
  r.setProfileCount(2);
  r.setProfile(0, 0x01070A1B, 0);
  r.setProfile(1, 0, 5000);
  r.setEndCapSymbology(0x00200000);
  r.setPointCount(2);
  r.setPoint(0, {{10000, 20000, 30000}}, 0);
  r.setPoint(1, {{30000, 0, 0}}, 2);  // from the first one on
  r.setBreakCount(0, 1);
  r.getBreak(0, 0) = {0x8000, 2, 0, 10000};
  r.setClosed(true);
  r.setPatternCount(1);
  r.getPattern(0).setOptions(CPatternAttrib::kSpacing1 | CPatternAttrib::kAngle1);
  r.getPattern(0).setSpacing1(2000);
  r.getPattern(0).setIdWord(0x0001);
  open(*design);

  EXPECT_THAT(services.warnings, IsEmpty());
  const auto points = all<OdDgPointString>(*model).at(0);
  EXPECT_EQ(points->getVertexAt(0), at(1, 2, 3));
  EXPECT_TRUE(points->getOrientationAt(0).isEqualTo(quarter, 1e-6));

  const auto multiline = all<OdDgMultiline>(*model).at(0);
  ASSERT_EQ(multiline->profiles().size(), 2u);
  EXPECT_NEAR(multiline->profiles()[1].offset, 0.5, 1e-9);
  const OdDgMultilineSymbology& look = multiline->profiles()[0].symbology;
  EXPECT_THAT((std::vector{look.style, look.weight, look.color, look.level, look.flags}),
              ElementsAre(3u, 3u, 10u, 1u, look.kUseStyle | look.kUseWeight | look.kUseColor));
  EXPECT_TRUE(multiline->getEndCap().has(look.kCapLine));
  ASSERT_EQ(multiline->points().size(), 2u);
  EXPECT_EQ(multiline->points()[1].position, at(4, 2, 3));
  const OdDgMultilineBreak& gap = multiline->points()[0].breaks.at(0);
  EXPECT_EQ(gap.lines, 2u);
  EXPECT_EQ(gap.flags, uint32_t(gap.kFromStart));
  EXPECT_NEAR(gap.length, 1, 1e-9);
  EXPECT_TRUE(multiline->getClosedFlag());
  const auto hatch = multiline->findLinkage<OdDgPatternLinkage>();
  ASSERT_TRUE(hatch);
  EXPECT_NEAR(*hatch->space1, 2000, 1e-9);
  EXPECT_EQ(hatch->multilineLines.value().high, 1u);
}

TEST_P(V7Elements, DimensionsKeepPointsAndSettings) {
  enum : uint32_t { kStacked = 1 << 15, kArrows = 1 | 1 << 3 };  // from bit 32 on
  for (const int type : {1, 11, 20}) {
    auto& r = add<CIsffDimension>(*design, 33);
    r.setDimensionType(uint8_t(type));
    r.setPointCount(3);
    r.setPoint(0, {{10000, 20000, 0}}, 2 << 10);
    r.setPointOffset(0, 5000);
    r.setPoint(1, {{30000, 0, 0}}, 2 | 2 << 10);  // from the first one on
    r.setPointOffset(1, 2147483647);
    AssocPointData onLine;
    onLine.assocType = 4;
    onLine.assocId = 7;
    r.setPoint(2, onLine, 1 | 1 << 2);  // with the first text
    r.setPointTexts(2, {"=*"});
    // Metric, with inches besides: written as millimetres, filled arrows.
    r.setFlags({2u << 2 | 1u << 13 | 1u << 14 | 1u << 17, kStacked | kArrows});
    r.setPrimaryAccuracy(130);
    r.setDimensionName("in");
    r.setGeometry({0, 0, 0, 0, 0, 20000, 10000, 0, 0});
    r.setTextInfo({3000, 4000, 1, 5, 1 << 3 | 1 << 9});
    DimensionOptionData options;
    options.flags = 1;
    options.values = {1, 2, 3, 4, 5, 6};
    r.setOptions(options);
  }
  auto& line = add<CIsffLine>(*design, 3);
  line.setVertex(0, {60000, 20000, 0});
  line.setVertex(1, {80000, 20000, 0});
  line.setAssocId(7);
  open(*design);

  const auto found = all<OdDgDimension>(*model);
  ASSERT_EQ(found.size(), 2u);  // no dimension is of type 20
  EXPECT_EQ(services.warnings.size(), 1);
  for (const OdDgDimensionPtr& d : found) {
    EXPECT_EQ(d->is3dElement(), is3d);
    EXPECT_TRUE(d->getPosition(0).isEqualTo({1, 2, 0}));
    EXPECT_TRUE(d->getPosition(1).isEqualTo({4, 2, 0}));
    EXPECT_TRUE(d->getPosition(2).isEqualTo({7, 2, 0}));
    EXPECT_NEAR(d->getPoint(0).offset1, 0.5, 1e-9);
    EXPECT_NEAR(d->getPoint(1).offset1, 1.5, 1e-9);
    EXPECT_EQ(d->getPoint(1).getModeCode(), OdDgDimPoint::kCenter);
    EXPECT_EQ(d->getPoint(2).getText(OdDgDimPoint::kPrimary), "=*");
    EXPECT_EQ(d->getToolSetting(kDimStacked), 1u);
    EXPECT_EQ(d->getTool(kDimLeftTerminator), d->getDimensionType() == 1 ? 1u : 0u);
    EXPECT_EQ(d->getFlag(kDimArrowheadMode), 2u);
    EXPECT_EQ(d->getFlag(kDimTextHorizontal), 1u);
    EXPECT_NEAR(d->getGeometry().terminatorWidth, 2, 1e-9);
    EXPECT_NEAR(d->getTextInfo().textHeight, 0.4, 1e-9);
    EXPECT_EQ(d->getTextInfo().color, 5u);
    EXPECT_NEAR(d->getScaleFactor(), 1, 1e-12);
    EXPECT_EQ(d->getTextFormat().secondaryAccuracy, 130u);
    EXPECT_EQ(d->getOption<OdDgDimOptionPrimaryUnits>()->getSubUnit().label, "dm");
    const OdDgModelUnitDescription inch =
        d->getOption<OdDgDimOptionSecondaryUnits>()->getMasterUnit();
    EXPECT_EQ(inch.label, "in");
    EXPECT_NEAR(inch.numerator, 1 / 0.0254, 1e-9);
    EXPECT_EQ(d->getOption<OdDgDimOptionTolerance>()->getToleranceFlags(), 0u);
  }
}

TEST_P(V7Elements, TextsKeepSizeAndManners) {
  const auto fill = [](CIsffTextBase& r) {
    r.setOrigin({10000, 20000, 30000});
    r.setRotation(OdGeMatrix3d::rotation(kPi / 6, OdGeVector3d::kZAxis));
    r.setHeightMultiplier(1e6);
    r.setLengthMultiplier(5e5);
    r.setFontNumber(3);
    r.setJustification(7);
  };
  auto& r = add<CIsffText>(*design, 17);
  fill(r);
  r.setText("Height #1");
  // Its range: 20000 long, on a slope.
  const OdGePoint3d middle = r.getOrigin() + r.getRotation() * OdGeVector3d(10000, 3000, 0);
  r.setRange({middle - OdGeVector3d(15000, 12000, 0), middle + OdGeVector3d(15000, 12000, 0)});
  r.setEnterDataFieldCount(1);
  r.setEnterDataField(0, {8, 2, 1});
  r.setTextAttributes({1 | 4 | 8, 2000, 0, 1000, 30});
  auto& block = add<CIsffTextNode>(*design, 7);
  fill(block);
  block.setLineSpacing(5000);
  block.setNodeNumber(12);
  fill(add<CIsffText>(*block.getComponents(), 17));
  open(*design);

  EXPECT_THAT(services.warnings, IsEmpty());
  const auto text = all<OdDgText>(*model).at(0);
  const auto node = all<OdDgTextNode>(*model).at(0);
  for (const OdDgTextBase* t :
       {static_cast<OdDgTextBase*>(text.get()), static_cast<OdDgTextBase*>(node.get())}) {
    EXPECT_EQ(t->getOrigin(), at(1, 2, 3));
    EXPECT_NEAR(t->getHeightMultiplier(), 0.6, 1e-9);
    EXPECT_NEAR(t->getLengthMultiplier(), 0.3, 1e-9);
    EXPECT_NEAR(t->getAxes()(1, 0), 0.5, 1e-6);
    EXPECT_EQ(t->getFontEntryId(), 3u);
    EXPECT_EQ(t->getJustification(), 7u);
  }
  EXPECT_EQ(text->getText(), "Height #1");
  EXPECT_NEAR(text->getTextWidth(), 2, 1e-3);
  EXPECT_TRUE(text->getPosition().isEqualTo(at(1.71603, 2.75981, 3), 1e-3));
  EXPECT_EQ(text->getEnterDataField(0).start, 8);
  int spacing = 0;
  EXPECT_NEAR(text->getCharacterSpacing(&spacing), 0.2, 1e-6);
  EXPECT_EQ(spacing, text->kAbsolute);
  EXPECT_TRUE(text->getUnderlineFlag());
  EXPECT_NEAR(text->getSlant(), kPi / 6, 1e-6);
  EXPECT_EQ(node->getTextNodeNumber(), 12u);
  EXPECT_NEAR(node->getLineSpacing(), 0.5, 1e-9);
  EXPECT_EQ(all<OdDgText>(*node).size(), 1u);
}

TEST_P(V7Elements, CellsAndSharedCells) {
  const OdGeMatrix3d quarter = OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis);
  auto& cell = add<CIsffCellInst>(*design, 2);
  cell.setName("DOOR");
  cell.setOrigin({10000, 20000, 30000});
  const OdGeMatrix3d turned = OdGeMatrix3d::rotation(kPi / 6, OdGeVector3d::kZAxis);
  cell.setTransformation(turned);
  add<CIsffLine>(*cell.getComponents(), 3).setVertex(1, {10000, 0, 0});
  auto& definition = add<CIsffSharedCellDef>(*design, 34);
  definition.setName("Window left");
  add<CIsffLine>(*definition.getComponents(), 3).setVertex(1, {10000, 0, 0});
  auto& instance = add<CIsffSharedCellInst>(*design, 35);
  instance.setName("Window left");
  instance.setTransformation(quarter);
  AssocPointData place;
  place.point = {50000, 0, 0};
  instance.setOrigin(place, false);
  instance.setColorOverride(true);
  auto& shape = add<CIsffShape>(*design, 6);
  CPatternAttrib pattern;
  pattern.setOptions(0x31);
  pattern.setSpacing1(2000);
  pattern.setScale(1);
  pattern.setCellName("WINDOW");
  shape.getAttributes().push_back(std::make_unique<CPatternAttrib>(pattern));
  shape.setProperties(CDispHeader::kHasAttributes);
  auto& symbol = add<CIsffSharedCellDef>(*design, 34);
  symbol.setName("WINDOW");
  open(*design);

  EXPECT_THAT(services.warnings, IsEmpty());
  const auto door = all<OdDgCellHeader>(*model).at(0);
  EXPECT_EQ(door->getName(), "DOOR");
  EXPECT_EQ(door->getOrigin(), at(1, 2, 3));
  EXPECT_TRUE(door->getTransformation().isEqualTo(turned, 1e-5));
  EXPECT_NEAR(door->getTransformation().axis(0).length(), 1, 1e-12);  // though the file is rougher
  EXPECT_EQ(all<OdDgLine>(*door).at(0)->getEndPoint(), OdGePoint3d(1, 0, 0));

  const auto window = all<OdDgSharedCellReference>(*model).at(0);
  EXPECT_TRUE(window->getColorOverride());
  EXPECT_FALSE(window->getWeightOverride());
  ASSERT_TRUE(window->findDefinition());
  OdGeExtents3d box;  // of the definition's line, where the instance puts it
  ASSERT_EQ(window->getGeomExtents(box), eOk);
  EXPECT_TRUE(box.min.isEqualTo({5, 0, 0}, 1e-4));
  EXPECT_TRUE(box.max.isEqualTo({5, 1, 0}, 1e-4));

  const auto area = all<OdDgShape>(*model).at(0);
  const auto hatch = area->findLinkage<OdDgSymbolPatternLinkage>();
  ASSERT_TRUE(hatch);
  EXPECT_NEAR(*hatch->space1, 2000, 1e-9);  // linkages stay in UORs
  const auto link = findDependencyLinkage(*area, 10004);
  ASSERT_TRUE(link);
  EXPECT_EQ(database->getElementId(link->getElementIds().at(0)).openElement()->getStringLinkage(1),
            "WINDOW");
}

TEST_F(V7Convert, SolidsOwnTheirEdges) {
  const auto design = newDesign(true);
  auto& definition = add<CIsffSharedCellDef>(*design, 34);
  definition.setName("EDGES");
  add<CIsffLine>(*definition.getComponents(), 3).setVertex(1, {10000, 0, 0});
  auto& solid = add<CIsffCellInst>(*design, 2);
  solid.setName("SMSLD");
  add<CIsffSharedCellInst>(*solid.getComponents(), 35).setName("EDGES");
  open(*design);
  const auto cell = all<OdDgCellHeader>(*model).at(0);
  const auto edges = all<OdDgElement>(*cell);
  ASSERT_EQ(edges.size(), 1u);
  EXPECT_EQ(all<OdDgLine>(*cell).at(0)->getEndPoint(), OdGePoint3d(1, 0, 0));
}

TEST_F(V7Convert, AttachedDesignsKeepPlaceAndLevels) {
  const auto attached = newDesign(false);
  add<CIsffLine>(*attached, 3).setVertex(1, {10000, 0, 0});
  I_dgLibraryImpl::writeToPath(folder.filePath("plan.dgn"), *attached);

  const auto design = newDesign(false);
  const auto attach = [&design](const char* file, int number) {
    auto& r = dynamic_cast<CIsffReference&>(*design->Create(5, 9));
    r.setFileSpecification(file);
    r.setReferenceNumber(uint8_t(number));
    r.setMasterOrigin({50000, 0, 0});
    r.setScale(2);
    r.setLogicalName("PLAN");
    r.setClipPointCount(3);
    r.setClipPoint(1, {10000, 0});
    r.setClipPoint(2, {10000, 10000});
    r.setLevelMask(1, 0x5);
    r.setLevelSymbology(4, 0x0A1B);
    r.setSymbologyOverrideFlags({true, false, false});
  };
  auto order = std::make_unique<CIsffReferenceOrder>(uint16_t(66 << 8 | 25));
  for (uint8_t number : {2, 0, 1, 9}) order->appendEntry(number);
  design->append(std::move(order));
  attach("c:\\dgn\\plan.dgn", 1);
  attach("missing.dgn", 2);
  open(*design);

  const auto found = all<OdDgReferenceAttachmentHeader>(*model);
  ASSERT_EQ(found.size(), 2u);
  const OdDgReferenceAttachmentHeader& plan = *found[0];
  EXPECT_EQ(plan.getFileName(), "plan.dgn");
  EXPECT_EQ(plan.getFullFileName(), "c:\\dgn\\plan.dgn");
  EXPECT_EQ(found[1]->getFullFileName(), "");
  EXPECT_EQ(plan.getString4(), "PLAN");
  EXPECT_EQ(plan.getClipPointsCount(), 3);
  EXPECT_EQ(plan.getPlacement() * OdGePoint3d(1, 0, 0), OdGePoint3d(7, 0, 0));
  ASSERT_TRUE(plan.getReferencedModel());
  EXPECT_EQ(all<OdDgLine>(*plan.getReferencedModel()).size(), 1u);
  const auto levels = plan.getLevelTable();
  ASSERT_TRUE(levels);
  const auto level = levels->getLevelIdByNumber(5).open<OdDgLevelTableRecord>();
  ASSERT_TRUE(level);
  EXPECT_EQ(level->getOverrideColorIndex(), 10u);
  EXPECT_TRUE(level->getUseOverrideColorFlag());
  const auto masks = all<OdDgLevelMask>(plan);
  ASSERT_EQ(masks.size(), 8u);
  for (const auto& [number, visible] : {std::pair(1u, true), {2u, false}, {3u, true}})
    EXPECT_EQ(masks[1]->getLevelIsVisible(number), visible) << number;

  OdSmartPtr<OdDgReferenceOrder> drawn;
  model->forEachElement(kOdDgForRead, [&drawn](OdDgElement& e) {
    if (e.isKindOf(OdDgReferenceOrder::rxClass())) drawn = static_cast<OdDgReferenceOrder*>(&e);
  });
  ASSERT_TRUE(drawn);
  EXPECT_THAT(drawn->getAttachments(), ElementsAre(found[1]->elementId().getHandle(), 0,
                                                   found[0]->elementId().getHandle(), 0));
}

TEST_F(V7Convert, AttachedImagesKeepPlaceAndViews) {
  const auto design = newDesign(false);
  for (uint16_t flags : {0x8001, 0x0001}) {
    auto& r = dynamic_cast<CIsffRasterReference&>(*design->Create(90, 0));
    r.setOrigin({10000, 20000, 0});
    r.setExtent1(40000);
    r.setExtent2(30000);
    r.setFileName("map.tif");
    r.setLogicalName("MAP");
    r.setFlagWord(flags);
    r.setComponentColor(3);
    r.setByte3(5);
  }
  open(*design);
  EXPECT_THAT(services.warnings, IsEmpty());
  const auto found = all<OdDgRasterAttachmentHeader>(*model);
  ASSERT_EQ(found.size(), 2u);
  for (const auto& e : found) {
    const bool isEverywhere = e == found[1];
    OdGePoint3d origin;
    OdGeVector3d u, v;
    e->getOrientation(origin, u, v);
    EXPECT_EQ(origin, OdGePoint3d(1, 2, 0));
    EXPECT_EQ(e->getExtent(), OdGePoint2d(4, 3));
    EXPECT_EQ(e->getFileName(), "map.tif");
    EXPECT_EQ(e->getAttachmentName(), "MAP");
    EXPECT_TRUE(e->getViewFlag(1));
    EXPECT_EQ(e->getViewFlag(2), isEverywhere);
    EXPECT_EQ(e->getFlag22(), isEverywhere);
    const auto rgb = [this](uint32_t index) {
      const OdCmColor c = getColorByIndex(database, index);
      return uint32_t(c.red() | c.green() << 8 | c.blue() << 16);
    };
    EXPECT_EQ(e->render()->getForegroundColor(), rgb(2));
    EXPECT_EQ(e->render()->getBackgroundColor(), rgb(5));
  }
}

TEST_P(V7Elements, StoredPicturesAndEmbeddedDocumentsArrive) {
  const auto design = newDesign(GetParam());
  constexpr uint16_t kLinesOfBytes = 4 | 2 << 3;
  auto& header = add<CIsffRasterHeader>(*design, 87);
  header.setFlagWord(kLinesOfBytes);
  header.setForeground(3);
  header.setWidth(2);
  header.setHeight(1);
  header.setScale(10000);
  header.setOrigin({50000, 60000, 0});
  auto& pixels = add<CIsffRasterData>(*header.getComponents(), 88);
  pixels.setFlagWord(kLinesOfBytes);
  pixels.setDataLength(2);
  pixels.setData({7, 9});

  constexpr uint16_t kLinesOfBits = 4 | 1 << 3;
  auto& scan = add<CIsffRasterHeader>(*design, 87);
  scan.setFlagWord(kLinesOfBits);
  scan.setWidth(9);
  scan.setHeight(1);
  auto& bits = add<CIsffRasterData>(*scan.getComponents(), 88);
  bits.setFlagWord(kLinesOfBits);
  bits.setDataLength(9);
  bits.setData({0x81, 1});

  auto& cell = add<CIsffCellInst>(*design, 2);
  auto settings = std::make_unique<CUnknownAttrib>(0xB01E);
  settings->data.resize(68);
  cell.setProperties(cell.kHasAttributes);
  cell.getAttributes().push_back(std::move(settings));
  auto& outline = add<CIsffShape>(*cell.getComponents(), 6);
  const OdGePoint3d corners[] = {
      {10000, 0, 0}, {30000, 0, 0}, {30000, 10000, 0}, {10000, 10000, 0}};
  outline.setVertexCount(5);
  for (int i = 0; i < 5; ++i) outline.setVertex(i, corners[i % 4]);
  auto& piece = static_cast<CIsffDgnStoreComponent&>(*cell.getComponents()->Create(38, 0));
  piece.setPieceSize(4);
  piece.setTotalSize(4);
  piece.setFirstPieceSize(0xFFFFFFFF);  // only a number
  piece.setChecksum(77);
  piece.setData({1, 2, 3, 4});
  open(*design);

  EXPECT_THAT(services.warnings, IsEmpty());
  const auto picture = all<OdDgRasterHeader>(*model).at(0);
  EXPECT_EQ(picture->getForegroundColor(), 3);
  EXPECT_TRUE(picture->getPicture(false));
  EXPECT_THAT(all<OdDgRasterComponent>(*picture).at(0)->data(), ElementsAre(7, 9));
  EXPECT_THAT(all<OdDgRasterComponent>(*all<OdDgRasterHeader>(*model).at(1)).at(0)->data(),
              ElementsAre(0x81, 1));
  OdGeExtents3d extents;
  picture->getGeomExtents(extents);
  EXPECT_TRUE(extents.min.isEqualTo({5, 5, 0}) && extents.max.isEqualTo({7, 6, 0}));

  const auto frame = all<OdDgOle2Frame>(*model).at(0);
  EXPECT_EQ(frame->getOleDataSize(), 4u);
  EXPECT_EQ(all<OdDgDgnStoreComponent>(*frame).at(0)->getChecksum(), 77u);
  frame->getGeomExtents(extents);
  EXPECT_TRUE(extents.min.isEqualTo({1, 0, 0}) && extents.max.isEqualTo({3, 1, 0}));
}

TEST_F(V7Convert, AttributeDataGoAlong) {
  const auto design = newDesign(false);
  auto& r = add<CIsffShape>(*design, 6);
  r.setVertexCount(3);
  auto row = std::make_unique<CDMRSAttrib>();
  row->words = {1, 0x0305};
  auto old = std::make_unique<CUnknownAttrib>(uint16_t(21038));
  for (uint8_t i = 0; i < 12; ++i) old->data.append(i);
  auto other = std::make_unique<CUnknownAttrib>(uint16_t(45086));
  other->data = {1, 2, 3, 4};
  auto tooLong = std::make_unique<CUnknownAttrib>(uint16_t(0));  // for a row of a database
  tooLong->data.resize(28);
  r.getAttributes().push_back(std::move(tooLong));
  r.getAttributes().push_back(std::move(row));
  r.getAttributes().push_back(std::move(old));
  r.getAttributes().push_back(std::move(other));
  r.setProperties(CDispHeader::kHasAttributes);
  r.setFillColor(7);
  open(*design);

  EXPECT_EQ(services.warnings.size(), 1);
  const auto shape = all<OdDgShape>(*model).at(0);
  EXPECT_EQ(shape->getClosedFillColorIndex(), 7u);
  const auto link = shape->findLinkage<OdDgDMRSLinkage>();
  ASSERT_TRUE(link);
  EXPECT_EQ(link->getRowId(), 0x050001u);
  EXPECT_EQ(link->getLinkType(), 3);
  const auto payload = [&shape](uint16_t id) {
    const OdByteReader bytes =
        shape->linkages().all()[shape->linkages().equalRange(id).first].payload();
    return std::vector<int>(bytes.data(), bytes.data() + bytes.size());
  };
  EXPECT_THAT(payload(21038), ElementsAre(8, 9, 10, 11));  // without what only V7 files have
  EXPECT_THAT(payload(45086), ElementsAre(1, 2, 3, 4));
}

TEST_F(V7Convert, DesignsMayBeAttachedToEachOther) {
  for (const auto& [name, other] : {std::pair("a.dgn", "b.dgn"), {"b.dgn", "a.dgn"}}) {
    const auto design = newDesign(false);
    for (const char* file : {name, other})
      dynamic_cast<CIsffReference&>(*design->Create(5, 9)).setFileSpecification(file);
    I_dgLibraryImpl::writeToPath(folder.filePath(name), *design);
  }
  open(folder.filePath("a.dgn"));
  EXPECT_EQ(all<OdDgReferenceAttachmentHeader>(*model).size(), 2u);
}

TEST_P(V7Elements, TagsFindTheirElements) {
  const auto set = [&](uint32_t id, std::initializer_list<std::pair<int, const char*>> names) {
    auto& r = static_cast<CIsffTagSet&>(*design->Create(66, 24));
    r.setName("Door");
    r.setAssocId(id);
    for (const auto& [number, name] : names) {
      TagDefinition definition;
      definition.setId(uint16_t(number));
      definition.setName(name);
      definition.setLongDefault(1);
      r.setDefinitionCount(r.getDefinitionCount() + 1);
      r.setDefinition(r.getDefinitionCount() - 1, definition);
    }
  };
  set(100, {{1, "Width"}, {2, "Width"}, {3, ""}});
  set(101, {{4, "Height"}});
  const auto tag = [&](uint32_t setId, int number, uint32_t host) -> CIsffTag& {
    auto& r = add<CIsffTag>(*design, 37);
    r.setTagSetSignature(setId);
    r.setTagId(uint16_t(number));
    r.setLongValue(42);
    r.setTextHeight(5000);
    r.setTextLength(5000);
    AssocPointData place;
    place.assocType = 7;
    place.assocId = host;
    r.setOriginAssociation(place);
    r.setOrigin({1000, 0, 0});
    return r;
  };
  constexpr uint32_t kText = 7, kMissing = 8;
  tag(100, 2, kText);  // before its element
  tag(100, 4, kText);
  auto& text = add<CIsffText>(*design, 17);
  text.setOrigin({10000, 20000, 30000});
  text.setAssocId(kText);
  tag(100, 9, kText);  // a definition that there isn't
  tag(100, 1, kMissing);
  tag(100, 1, kText).setStringValue("wide");  // for a whole number
  open(*design);

  EXPECT_EQ(services.warnings.size(), 5) << services.warnings.join("\n").toStdString();
  const auto tags = all<OdDgTagElement>(*model);
  ASSERT_EQ(tags.size(), 3u);
  EXPECT_EQ(tags[0]->getOrigin(), at(1, 2, 3));
  EXPECT_NEAR(tags[0]->getOffset().x, 0.1, 1e-9);
  EXPECT_NEAR(tags[0]->getHeight(), 0.5, 1e-6);
  EXPECT_EQ(tags[0]->getDisplayText(), "42");
  EXPECT_EQ(tags[0]->getAssociatedElementId(), all<OdDgText>(*model).at(0)->elementId());
  EXPECT_TRUE(tags[2]->isInvisibleOverridable());
  const auto definitions = tags[1]->getTagDefinitionSet();
  std::vector<std::string> names;
  for (uint32_t i = 0; i < definitions->getDefinitionsCount(); ++i)
    names.push_back(OdDgTagDefinitionPtr(definitions->getDefinition(i))->getName().toStdString());
  EXPECT_THAT(names, ElementsAre("Width", "Width #1 (duplicate name)", "Unnamed #1", "Height"));
  EXPECT_EQ(definitions->getDefinitionById(tags[1]->getTagDefinitionId())->getName(), "Height");
}

TEST_F(V7Convert, SplineSurfacesKeepPolesAndOutlines) {
  const auto design = newDesign(true);
  auto& r = add<CIsffBSplineSurface>(*design, 24);
  r.setFlags(2 | 2 << 5 | 0x400);
  r.setPoleCounts(2, 3);
  for (int u : {0, 1})
    for (int v : {0, 1, 2}) r.setPole(u, v, {10000.0 * u, 10000.0 * v, 0});
  r.setBoundaryCount(2);
  r.setBoundaryVertexCount(1, 2);  // which trims nothing
  r.setBoundaryVertexCount(0, 3);
  r.setBoundaryVertex(0, 1, {0.5, 0});
  r.setBoundaryVertex(0, 2, {0.5, 0.5});
  open(*design);

  EXPECT_THAT(services.warnings, IsEmpty());
  const auto surface = all<OdDgBSplineSurface>(*model).at(0);
  OdGeNurbSurface nurbs;
  ASSERT_TRUE(surface->getNurbSurface(nurbs));
  EXPECT_TRUE(nurbs.evalPoint(1, 1).isEqualTo({1, 2, 0}, 1e-9));
  EXPECT_EQ(surface->getBoundaries().size(), 1);
}

// Three arcs of a third each, as programs write circles and cylinders.
TEST_F(V7Convert, ClosedRationalSplinesAreRound) {
  constexpr double kRadius = 1e6;
  const auto design = newDesign(true);
  auto& circle = add<CIsffBSplineCurve>(*design, 27);
  circle.setOrder(3);
  circle.setClosed(true);
  circle.setRational(true);
  circle.setPoleCount(7);
  circle.setWeightCount(7);
  circle.setKnotCount(4);
  auto& cylinder = add<CIsffBSplineSurface>(*design, 24);
  cylinder.setFlags(3 | 2 << 5 | cylinder.kRational | cylinder.kClosedU);
  cylinder.setPoleCounts(7, 2);
  cylinder.setKnotCounts(4, 0);
  for (int i = 0; i < 7; ++i) {
    const double weight = i % 2 ? 0.5 : 1, distance = kRadius / weight;
    const OdGePoint3d pole(std::cos(i * kPi / 3) * distance, std::sin(i * kPi / 3) * distance, 0);
    circle.setPole(i, pole);
    circle.setWeight(i, weight);
    for (int v : {0, 1}) {
      cylinder.setPole(i, v, pole + OdGeVector3d(0, 0, v * kRadius));
      cylinder.setWeight(i, v, weight);
    }
  }
  for (int i = 0; i < 4; ++i) {
    circle.setKnot(i, (1 + i / 2) / 3.0);
    cylinder.setKnotU(i, (1 + i / 2) / 3.0);
  }
  open(*design);

  EXPECT_THAT(services.warnings, IsEmpty());
  OdGeNurbCurve3d curve;
  OdGeNurbSurface surface;
  ASSERT_TRUE(all<OdDgBSplineCurve>(*model).at(0)->getNurbCurve(curve));
  ASSERT_TRUE(all<OdDgBSplineSurface>(*model).at(0)->getNurbSurface(surface));
  for (const OdGeNurbCurve3d& around : {curve, surface.curveAtV(0)}) {
    EXPECT_NEAR(around.length(), 100 * k2Pi, 1e-3);
    for (int i = 0; i <= 20; ++i)
      EXPECT_NEAR(around.evalPoint(i / 20.0).asVector().length(), 100, 1e-3) << i;
  }
}

TEST_F(V7Convert, TagsKeepValuesOfEachType) {
  const auto design = newDesign(false);
  auto& set = static_cast<CIsffTagSet&>(*design->Create(66, 24));
  set.setName("Pipe");
  set.setAssocId(100);
  set.setDefinitionCount(4);
  TagDefinition definitions[4];
  definitions[0].setStringDefault("steel");
  definitions[1].setShortDefault(-3);
  definitions[2].setDoubleDefault(0.25);
  definitions[3].setBinaryDefault({});
  CIsffTag* tags[4];
  for (uint16_t i = 0; i < 4; ++i) {
    definitions[i].setId(i + 1);
    definitions[i].setName(OdString::number(i));
    set.setDefinition(i, definitions[i]);
    tags[i] = &add<CIsffTag>(*design, 37);
    tags[i]->setTagSetSignature(100);
    tags[i]->setTagId(i + 1);
  }
  tags[0]->setStringValue("copper");
  tags[0]->setTextAttributes({DG_TEXT_OPTIONS::kSlanted, 0, 0, 0, 30});
  tags[1]->setShortValue(-7);
  tags[1]->setVisible(false);
  tags[2]->setDoubleValue(1.5);
  tags[3]->setBinaryValue({1, 2});
  open(*design);

  EXPECT_THAT(services.warnings, IsEmpty());
  const auto found = all<OdDgTagElement>(*model);
  ASSERT_EQ(found.size(), 4u);
  EXPECT_EQ(found[0]->getStringValue(), "copper");
  EXPECT_NEAR(found[0]->getSlant(), kPi / 6, 1e-6);
  EXPECT_FALSE(found[0]->isInvisibleOverridable());
  EXPECT_EQ(found[1]->getShortValue(), -7);
  EXPECT_TRUE(found[1]->isInvisibleOverridable());
  EXPECT_EQ(found[2]->getDoubleValue(), 1.5);
  const auto usual = [&](size_t i) {
    return found[i]
        ->getTagDefinitionSet()
        ->getDefinitionById(found[i]->getTagDefinitionId())
        ->defaultValue();
  };
  EXPECT_EQ(usual(0).get<OdString>(), "steel");
  EXPECT_EQ(usual(1).get<int16_t>(), -3);
  EXPECT_EQ(usual(2).get<double>(), 0.25);
}

TEST_F(V7Convert, CellsOfALibraryAreModels) {
  const auto design = newDesign(false);
  auto& cell = static_cast<CIsffCellHeader&>(*design->Create(1, 0));
  cell.setName("DOOR");
  cell.setDescription("OPENS");
  add<CIsffLine>(*cell.getComponents(), 3).setVertex(1, {10000, 0, 0});
  open(*design);
  const auto door = database->getModelTable()->getAt(OdString("DOOR")).open<OdDgModel>();
  ASSERT_TRUE(door);
  EXPECT_EQ(door->elementId(), model->elementId());  // the active one
  EXPECT_EQ(door->getDescription(), "OPENS");
  EXPECT_EQ(all<OdDgLine>(*door).at(0)->getEndPoint(), OdGePoint3d(1, 0, 0));

  add<CIsffLine>(*design, 3);  // so it isn't a library
  open(*design);
  EXPECT_EQ(model->getName(), "Default");
}

TEST_F(V7Convert, SolidsKeepTheirCurvesAlone) {
  const auto design = newDesign(true);
  auto& solid = add<CIsffSurface3D>(*design, 19);
  solid.setSurfaceType(8);
  add<CIsffLine>(*solid.getComponents(), 3).setProperties(4);
  add<CIsffText>(*solid.getComponents(), 17);
  add<CIsffLine>(*design, 3).setProperties(4);
  auto& cone = add<CIsffCone3D>(*design, 23);
  cone.setFirstCenter({10000, 0, 0});
  cone.setSecondCenter({10000, 0, 50000});
  cone.setFirstRadius(20000);
  cone.setFlagBit15(true);
  open(*design);

  EXPECT_THAT(services.warnings, IsEmpty());
  const auto converted = all<OdDgSolid>(*model).at(0);
  EXPECT_EQ(converted->getType(), 1);
  const auto rules = all<OdDgGraphicsElement>(*converted);
  ASSERT_EQ(rules.size(), 1u);
  EXPECT_EQ(rules[0]->getElementClass(), 4);  // which means nothing outside
  EXPECT_EQ(all<OdDgLine>(*model).at(0)->getElementClass(), 0);
  EXPECT_EQ(all<OdDgText>(*model).size(), 1u);
  const auto shape = all<OdDgCone>(*model).at(0);
  EXPECT_EQ(shape->getCenter2(), OdGePoint3d(1, 0, 5));
  EXPECT_EQ(shape->getRadius1(), 2);
  EXPECT_FALSE(shape->isCapped());
}

TEST_F(V7Convert, LineStylesAreFoundByTheirNames) {
  QFile resources(folder.filePath("styles.rsc"));
  ASSERT_TRUE(resources.open(QIODevice::WriteOnly));
  resources.write(resourceFile(10));
  resources.close();
  services.setSymbolResourceFiles(QStringList{resources.fileName()});

  // Each name has a list of its own, and the linkages turn the highest bit of its number over.
  constexpr uint32_t kHedge = 0x7FFFFFFF, kUndefined = 0x7FFFFFFE, kUnnamed = 0x7FFFFFFD;
  const auto design = newDesign(false);
  for (const CustLineStyleEntry& entry : {CustLineStyleEntry{~1u, "Wall"}, {~0u, "Hedge"}}) {
    auto& names = static_cast<CIsffCustLineStyleDef&>(*design->Create(66, 23));
    names.setStyleCount(1);
    names.setStyle(0, entry);
  }
  const auto widen = [](CCustStyleAttrib& style, uint32_t number) {
    style.setStyleNumber(number);
    style.setModifiers(1 << 3);
    style.setModifierValue3(5000);
  };
  for (uint32_t number : {kHedge, kUndefined, kUnnamed}) {
    auto style = std::make_unique<CCustStyleAttrib>();
    widen(*style, number);
    auto& line = add<CIsffLine>(*design, 3);
    line.setProperties(line.kHasAttributes);
    line.getAttributes().push_back(std::move(style));
  }
  auto& wall = add<CIsffMultiLine>(*design, 36);
  wall.setPointCount(2);
  wall.setProfileCount(2);
  wall.setFillColor(7);
  widen(wall.createLineStyleAttribute(1), kHedge);
  open(*design);

  EXPECT_THAT(services.warnings, IsEmpty());
  const auto lines = all<OdDgLine>(*model);
  ASSERT_EQ(lines.size(), 3u);
  const uint32_t hedge = lines[0]->getLineStyleEntryId();
  const auto style = database->getLineStyleId(hedge).open<OdDgLineStyleTableRecord>();
  ASSERT_TRUE(style);
  EXPECT_EQ(style->getPlainDashes(), (std::vector<double>{4, -2}));
  EXPECT_EQ(lines[1]->getLineStyleEntryId(), 3u);  // the plain one
  EXPECT_TRUE(lines[1]->peekLinkage<OdDgLineStyleModificationLinkage>());
  EXPECT_EQ(lines[2]->getLineStyleEntryId(), 3u);
  EXPECT_FALSE(lines[2]->peekLinkage<OdDgLineStyleModificationLinkage>());

  const auto multiline = all<OdDgMultiline>(*model).at(0);
  EXPECT_EQ(multiline->profiles()[0].symbology.style, 0u);
  EXPECT_EQ(multiline->profiles()[1].symbology.style, hedge);
  EXPECT_TRUE(multiline->peekLinkage<OdDgLineStyleModificationLinkage>());
  ASSERT_TRUE(multiline->peekLinkage<OdDgFillColorLinkage>());
  EXPECT_EQ(multiline->peekLinkage<OdDgFillColorLinkage>()->color, 7u);
}

TEST_F(V7Convert, NamesOfLineStylesInDesignsOfOthersCostNothing) {
  for (const char* name : {"dgn/v7-2d.dgn", "dgn/v7-3d.dgn"}) {
    REQUIRE_SAMPLE(path, name);
    open(path);
    EXPECT_THAT(services.warnings, IsEmpty()) << name;
    EXPECT_FALSE(database->getLineStyleTable()->createIterator()->done()) << name;
  }
}

TEST_F(V7Convert, LevelsViewsAndColours) {
  const auto design = newDesign(true);
  auto& header = *design->getDesignHeader();
  header.setWorkingUnits({"FT", "in", 12, 8000});
  CIsffViewInfo& info = header.getViewInfo(1);
  info.setFlags(0x0088);
  info.setLevelMask(0x5);
  info.setOrigin({96000, 0, 0});
  info.setDelta({192000, 96000, 0});
  auto& names = static_cast<CIsffNamedLevel&>(*design->Create(66, 6));
  const std::pair<uint16_t, const char*> named[] = {{5, "Walls"}, {7, "Walls"}, {3, "Default"}};
  names.setLevelCount(3);
  for (int i = 0; i < 3; ++i) {
    names.setLevelNumber(i, named[i].first);
    names.setLevelName(i, named[i].second);
  }
  auto& symbology = *design->getLevelSymbology();
  symbology.setSymbology(3, 0x0A1B);
  symbology.setUseOverrideColor(true);
  auto& colors = static_cast<CIsffColorMap&>(*design->Create(5, 1));
  colors.setValid(true);
  const CIsffColorMap::Rgb first[] = {{1, 2, 3}, {255, 0, 0}};
  colors.setColors(0, 2, first);
  open(*design);

  EXPECT_EQ(model->getUorsPerStorageUnit(), 96000);
  EXPECT_EQ(database->openDesignFileHeader()->getDesignPoint2(), OdGePoint3d(96000, 96000, 96000));
  EXPECT_NEAR(model->getMasterUnit().numerator / model->getMasterUnit().denominator, 1 / 0.3048,
              1e-9);
  const auto levels = database->getLevelTable();
  const auto name = [&](uint32_t n) { return levels->openRecord(n)->getName().toStdString(); };
  EXPECT_THAT((std::vector{name(3), name(5), name(6), name(7), name(63), name(64)}),
              ElementsAre("Default-0", "Walls", "Level 6", "Walls-0", "Level 63", "Default"));
  EXPECT_EQ(levels->openRecord(3)->getOverrideColorIndex(), 10u);
  EXPECT_TRUE(levels->openRecord(3)->getUseOverrideColorFlag());
  EXPECT_EQ(getColorPalette(database.get())[0], 0x0000FFu);
  EXPECT_EQ(getColorPalette(database.get())[255], 0x030201u);

  OdDgViewPtr view;
  database->forEachNonModelElement<OdDgViewGroup>(kOdDgForRead, [&](OdDgViewGroup& group) {
    group.forEachView(kOdDgForRead, [&](OdDgView& v) {
      if (v.getIndex() == 1) view = &v;
    });
  });
  ASSERT_TRUE(view);
  EXPECT_TRUE(view->getVisibleFlag());
  EXPECT_TRUE(view->getShowLineWeightsFlag());
  EXPECT_FALSE(view->getShowPatternsFlag());
  EXPECT_TRUE(view->getExtents().max.convert2d().isEqualTo({3, 1}, 1e-6));
  for (const auto& [level, visible] : {std::pair(1u, true), {2u, false}, {3u, true}, {4u, false}})
    EXPECT_EQ(view->isLevelVisible(*levels->openRecord(level)), visible) << level;
}

TEST_F(V7Convert, WhatIsDamagedCostsOnlyItself) {
  const auto design = newDesign(false);
  add<CIsffBSplineCurve>(*design, 27).setPoleCount(1);  // no curve
  add<CIsffLine>(*design, 3);
  open(*design);
  EXPECT_EQ(services.warnings.size(), 1);
  EXPECT_EQ(all<OdDgElement>(*model).size(), 1u);

  // The reader's losses are told as well: the file ends inside the line.
  ASSERT_TRUE(QFile::resize(folder.filePath("design.dgn"),
                            qint64(I_dgLibraryImpl::countListLength(*design)) - 8));
  open(folder.filePath("design.dgn"));
  EXPECT_THAT(services.warnings, testing::Contains("damaged lines NOT imported: 1"));
}

// As line styles keep their symbols.
TEST_F(V7Convert, ElementsWithoutADesign) {
  CIsffRecordsList records;
  add<CIsffLine>(records, 3).setVertex(1, {10, 20, 0});
  add<CIsffMultiLine>(records, 36).setPointCount(1);
  // What only a design can hold.
  auto order = std::make_unique<CIsffReferenceOrder>(uint16_t(66 << 8 | 25));
  order->appendEntry(1);
  records.append(std::move(order));
  records.Create(1, 0);
  CIsffOutStream bytes;
  writeIsffRecords(bytes, records);

  const OdDgDatabasePtr target = OdDgDatabase::createObject();
  target->initializeNewDatabase(true);
  const auto cell = OdDgCellHeader3d::createObject();
  target->addNonModelElement(cell);
  const OdRxModulePtr module = odrxLoadModule("DA_Dov7EV");
  auto& reader = static_cast<OdDgn7IOModule&>(*module);
  reader.convertV7ElementData(*cell, OdByteReader(bytes.bytes.bytes));
  const auto line = all<OdDgLine>(*cell).at(0);
  EXPECT_EQ(line->getEndPoint(), OdGePoint3d(10, 20, 0));
  EXPECT_TRUE(line->is3dElement());
  EXPECT_EQ(all<OdDgElement>(*cell).size(), 2u);
  EXPECT_EQ(target->getActiveModelId(), target->getDefaultModelId());
  reader.convertV7ElementData(*line, OdByteReader(bytes.bytes.bytes));  // has no components
  EXPECT_EQ(all<OdDgMultiline>(*cell).size(), 1u);
}

TEST_F(V7Convert, DesignsAreReadFromStreamsToo) {
  const auto design = newDesign(true);
  add<CIsffLine>(*design, 3);
  OdStaticRxObject<OdMemoryStream> stream(I_dgLibraryImpl::writeBytes(*design));
  database = OdDgDatabase::createObject();
  const OdRxModulePtr reader = odrxLoadModule("DA_Dov7EV");
  static_cast<OdDgn7IOModule&>(*reader).readDesignStream(*database, stream);
  EXPECT_EQ(all<OdDgLine>(*database->getActiveModelId().open<OdDgModel>()).size(), 1u);
  EXPECT_THROW(static_cast<OdDgn7IOModule&>(*reader).writeDesignFile(*database, "a.dgn"), OdError);
}

TEST_F(V7Convert, TextsAreInTheCodePageOfTheHost) {
  const OdCodePageId cyrillic = odCodePageFromWindows(1251);
  const auto design = newDesign(false);
  add<CIsffText>(*design, 17).setText(QString::fromUtf8("Дом"));
  const OdString path = folder.filePath("design.dgn");
  I_dgLibraryImpl::writeToPath(path, *design, cyrillic);
  const OdCodePageId before = odSystemServices()->systemCodePage();
  odSystemServices()->setSystemCodePage(cyrillic);
  open(path);
  odSystemServices()->setSystemCodePage(before);
  EXPECT_EQ(all<OdDgText>(*model).at(0)->getText(), QString::fromUtf8("Дом"));
}

TEST_F(V7Convert, OtherFilesAreRefused) {
  const OdString path = folder.filePath("other.dgn");
  QFile file(path);
  ASSERT_TRUE(file.open(QIODevice::WriteOnly));
  file.write("no design at all");
  file.close();
  EXPECT_THROW(OdDgDatabase::createObject()->readFile(path), OdError);
  const uint8_t deletedAndCutOff[] = {0, 0x83, 0xFF, 0, 0, 0, 0, 0};
  try {
    I_dgLibraryImpl::readBytes(OdByteReader(deletedAndCutOff, sizeof deletedAndCutOff));
    ADD_FAILURE();
  } catch (const OdError& e) {
    EXPECT_EQ(e.code(), eInvalidInput);
  }
}

}  // namespace
