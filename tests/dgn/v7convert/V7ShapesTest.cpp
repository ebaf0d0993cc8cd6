// Curves, surfaces and solids of V7 designs.
#include <gmock/gmock.h>

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/curves/OdDgComplexCurve.h"
#include "dgn/source/curves/OdDgCurve.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiline.h"
#include "dgn/source/curves/OdDgPointString.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/solids/OdDgBSplineSurface.h"
#include "dgn/source/solids/OdDgCone.h"
#include "dgn/source/solids/OdDgSurface.h"
#include "dgn/source/text/OdDgText.h"
#include "dgn/source/v7reader/records/CIsffBSplineCurve.h"
#include "dgn/source/v7reader/records/CIsffCellInst.h"
#include "dgn/source/v7reader/records/CIsffMultiLine.h"
#include "dgn/source/v7reader/records/CIsffShape.h"
#include "dgn/source/v7reader/records/CIsffSurface3D.h"
#include "dgn/source/v7reader/records/CIsffText.h"
#include "tests/dgn/v7convert/V7Convert.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Coordinates go in as the file's integer units and come back divided by 10000, so 40000 is
// expected as 4. Each record type must convert without a warning, in a 2D and in a 3D design.
TEST_P(V7Elements, CurvesKeepPlaceAndLook) {
  const OdGePoint3d points[] = {{10000, 20000, 30000}, {40000, 20000, 30000},
                                {40000, 50000, 30000}, {70000, 50000, 30000},
                                {70000, 80000, 30000}, {90000, 80000, 30000}};
  // The order here fixes the order checked further down: the line is fetched by itself, then line
  // string, shape and curve come back as entries 0, 1 and 2 of the multi-vertex elements.
  for (int type : {3, 4, 6, 11}) {
    auto& r = add<CIsffShape>(*design, type);
    // A line has two vertices. The others take all six, so their last vertex is (90000, 80000,
    // 30000), which is expected as (9, 8, 3).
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
    // The ellipse is a full turn and takes no angles; only the arc of type 16 goes on.
    if (type == 15) continue;
    // With the quarter turn the long axis points along +y and the short one along -x. Starting at
    // 90 degrees puts the start at (1 - 1, 2), and sweeping back by 90 degrees ends at (1, 2 + 2).
    r.setStartAngle(kPi / 2);
    r.setSweepAngle(-kPi / 2);
  }
  auto& spline = add<CIsffBSplineCurve>(*design, 27);
  spline.setOrder(3);
  spline.setPoleCount(4);
  for (int i = 0; i < 4; ++i) spline.setPole(i, points[i]);
  // Only inner knots are stored. Four poles of order 3 need seven knots, three at each end are
  // implied, and one is left.
  spline.setKnotCount(1);
  spline.setKnot(0, 0.25);
  auto& chain = add<CIsffComplexShape>(*design, 14);
  auto& side = add<CIsffLine>(*chain.getComponents(), 3);
  side.setVertex(1, points[1]);
  open(*design);

  EXPECT_THAT(services.warnings, IsEmpty());
  EXPECT_EQ(model->is3d(), is3d);
  // Four vertex elements, two round ones, the spline and the complex shape make eight. The line
  // inside the complex shape is not counted, as it belongs to its parent.
  const auto elements = all<OdDgGraphicsElement>(*model);
  ASSERT_EQ(elements.size(), 8u);
  for (const auto& e : elements) {
    // The lowest bit of the subtype tells 3D elements apart, and complex curves go without it even
    // in a 3D design.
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
  // Knots 0 to 2 are the repeated start knots, so the stored inner knot is found at index 3.
  EXPECT_NEAR(nurbs.knots()[3], 0.25, 1e-9);

  const auto shape = all<OdDgComplexShape>(*model).at(0);
  EXPECT_EQ(all<OdDgLine>(*shape).at(0)->getEndPoint(), at(4, 2, 3));
}

TEST_P(V7Elements, PointStringsAndMultilines) {
  const OdGeMatrix3d quarter = OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis);
  // The first word of an element has the type in its high byte and the level in its low byte.
  constexpr uint16_t kPoints = 22 << 8 | 5;
  // The two kinds of design need different records: an orientation is a quaternion in 3D and a 2x2
  // matrix in 2D. Both must come out as the same quarter turn.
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
  // The packed look is taken apart in the check below: the top byte gives level 1, 0x0A gives
  // colour 10, and 0x1B, which is 3 << 3 | 3, gives weight 3 and style 3.
  r.setProfile(0, 0x01070A1B, 0);
  r.setProfile(1, 0, 5000);
  r.setEndCapSymbology(0x00200000);
  r.setPointCount(2);
  r.setPoint(0, {{10000, 20000, 30000}}, 0);
  r.setPoint(1, {{30000, 0, 0}}, 2);  // from the first one on
  // The break belongs to the first point, and its count is set before the entry is filled in.
  r.setBreakCount(0, 1);
  r.getBreak(0, 0) = {0x8000, 2, 0, 10000};
  r.setClosed(true);
  r.setPatternCount(1);
  // The options name spacing and angle as present, though only the spacing gets a value here.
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
  // The stored offset is added to the first point: 1 + 3 gives x = 4, while y and z stay at 2 and
  // 3.
  EXPECT_EQ(multiline->points()[1].position, at(4, 2, 3));
  const OdDgMultilineBreak& gap = multiline->points()[0].breaks.at(0);
  EXPECT_EQ(gap.lines, 2u);
  EXPECT_EQ(gap.flags, uint32_t(gap.kFromStart));
  EXPECT_NEAR(gap.length, 1, 1e-9);
  EXPECT_TRUE(multiline->getClosedFlag());
  const auto hatch = multiline->findLinkage<OdDgPatternLinkage>();
  ASSERT_TRUE(hatch);
  // Unlike the coordinates, the spacing of the pattern comes back unscaled.
  EXPECT_NEAR(hatch->getSpace1(), 2000, 1e-9);
  EXPECT_EQ(hatch->getMultilineHighLine(), 1u);
}

// The solid's cell refers to its edges through a shared cell instance. After conversion the cell
// must hold the line itself as its one child, with no instance in between.
TEST_F(V7Convert, SolidsOwnTheirEdges) {
  const auto design = newDesign(true);
  auto& definition = add<CIsffSharedCellDef>(*design, 34);
  // Instance and definition are tied together by this name alone, so both must use the same one.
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

TEST_F(V7Convert, SplineSurfacesKeepPolesAndOutlines) {
  const auto design = newDesign(true);
  auto& r = add<CIsffBSplineSurface>(*design, 24);
  r.setFlags(2 | 2 << 5 | 0x400);
  r.setPoleCounts(2, 3);
  for (int u : {0, 1})
    for (int v : {0, 1, 2}) r.setPole(u, v, {10000.0 * u, 10000.0 * v, 0});
  r.setBoundaryCount(2);
  r.setBoundaryVertexCount(1, 2);  // which trims nothing
  // Vertex 0 is left unset; with the two vertices below, the outline becomes a triangle that
  // encloses an area.
  r.setBoundaryVertexCount(0, 3);
  r.setBoundaryVertex(0, 1, {0.5, 0});
  r.setBoundaryVertex(0, 2, {0.5, 0.5});
  open(*design);

  EXPECT_THAT(services.warnings, IsEmpty());
  const auto surface = all<OdDgBSplineSurface>(*model).at(0);
  OdGeNurbSurface nurbs;
  ASSERT_TRUE(surface->getNurbSurface(nurbs));
  EXPECT_TRUE(nurbs.evalPoint(1, 1).isEqualTo({1, 2, 0}, 1e-9));
  // Of the two outlines only the triangle is left, because two vertices enclose nothing.
  EXPECT_EQ(surface->getBoundaries().size(), 1);
}

// Three arcs of a third each, as programs write circles and cylinders.
TEST_F(V7Convert, ClosedRationalSplinesAreRound) {
  // Divided by 10000 this gives a radius of 100, which the checks below expect.
  constexpr double kRadius = 1e6;
  const auto design = newDesign(true);
  auto& circle = add<CIsffBSplineCurve>(*design, 27);
  circle.setOrder(3);
  circle.setClosed(true);
  circle.setRational(true);
  // Seven poles of order 3 need ten knots: three at each end are implied, and the four inner ones
  // are stored. The last pole repeats the first one, at 360 degrees.
  circle.setPoleCount(7);
  circle.setWeightCount(7);
  circle.setKnotCount(4);
  auto& cylinder = add<CIsffBSplineSurface>(*design, 24);
  cylinder.setFlags(3 | 2 << 5 | cylinder.kRational | cylinder.kClosedU);
  cylinder.setPoleCounts(7, 2);
  // Across the axis the surface is as simple as can be, with two poles and no inner knots to
  // store.
  cylinder.setKnotCounts(4, 0);
  for (int i = 0; i < 7; ++i) {
    // Even poles lie on the circle. Odd ones lie where the tangents of a 120 degree arc meet, at
    // radius / cos 60 = twice the radius, and have the weight cos 60 = 0.5.
    const double weight = i % 2 ? 0.5 : 1, distance = kRadius / weight;
    const OdGePoint3d pole(std::cos(i * kPi / 3) * distance, std::sin(i * kPi / 3) * distance, 0);
    circle.setPole(i, pole);
    circle.setWeight(i, weight);
    // Both rows have the same weights and differ in height alone, so every section across the axis
    // is the same circle.
    for (int v : {0, 1}) {
      cylinder.setPole(i, v, pole + OdGeVector3d(0, 0, v * kRadius));
      cylinder.setWeight(i, v, weight);
    }
  }
  for (int i = 0; i < 4; ++i) {
    // Integer division gives 1, 1, 2, 2, so the knots are 1/3, 1/3, 2/3, 2/3. Each is doubled so
    // that the curve passes through the pole where two arcs meet.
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
    // Samples run from 0 to 1 with both ends included, so the seam of the closed curve is checked
    // too.
    for (int i = 0; i <= 20; ++i)
      EXPECT_NEAR(around.evalPoint(i / 20.0).asVector().length(), 100, 1e-3) << i;
  }
}

TEST_F(V7Convert, SolidsKeepTheirCurvesAlone) {
  const auto design = newDesign(true);
  auto& solid = add<CIsffSurface3D>(*design, 19);
  solid.setSurfaceType(8);
  // Both lines get class 4. The one inside the solid keeps it, the one directly in the design is
  // expected with class 0.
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
  // Just the line stays inside the solid. The text that was stored with it is expected in the
  // model itself, checked below.
  const auto rules = all<OdDgGraphicsElement>(*converted);
  ASSERT_EQ(rules.size(), 1u);
  EXPECT_EQ(rules[0]->getElementClass(), 4);  // which means nothing outside
  EXPECT_EQ(all<OdDgLine>(*model).at(0)->getElementClass(), 0);
  EXPECT_EQ(all<OdDgText>(*model).size(), 1u);
  const auto shape = all<OdDgCone>(*model).at(0);
  EXPECT_EQ(shape->getCenter2(), OdGePoint3d(1, 0, 5));
  // Centre and radius are scaled alike, so 20000 is 2. The flag bit 15 set above comes back as a
  // cone without caps.
  EXPECT_EQ(shape->getRadius1(), 2);
  EXPECT_FALSE(shape->isCapped());
}

}  // namespace
