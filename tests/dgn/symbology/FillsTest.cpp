// What is drawn inside of closed elements.
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiline.h"
#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/elements/OdDgGradientTriangulator.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/materials/OdDgMaterialTable.h"
#include "tests/dgn/symbology/Symbology.h"

namespace {

// Draws closed elements with fills, gradients, patterns or materials and checks the primitives
// that come out. A test puts a linkage on an element, draws it, and looks at the kinds, colours
// and lengths of the Drawn items. drawInView() makes a new context for each drawing, so a flag
// changed on the view counts from the next call on. Linkages take lengths in UORs, while drawn
// points are in working units. lengthOf() counts lines of two points, so a closed outline adds
// nothing to the length of a pattern.
struct Fills : Symbology {
  double uors() const { return model->convertWorkingUnitsToUORs(1); }
  double lengthOf(const std::vector<Drawn>& all) const {
    double length = 0;
    for (const Drawn& d : all)
      if (d.kind == Drawn::kLine && d.points.size() == 2)
        length += d.points[0].distanceTo(d.points[1]);
    return length;
  }
  std::vector<Drawn> drawInView(const OdGiDrawable& object) {
    OdGiContextForDgDatabase context(database, view->elementId());
    return draw(object, context);
  }
};

TEST_F(Fills, GradientsAreTrianglesOfManyColours) {
  struct Case {
    OdDgGradientFill::Mode mode;
    double angle, u, v;
    int grey;
  };
  OdDgGradientFill gradient;  // from black to white
  // From black to white, red is the place along the gradient times 255. Linear at u = 0.5 gives
  // 127.5, rounded to 128; turned by a quarter it follows v, and v = 1 gives 255. The cylinder is
  // brightest in the middle of u, even at v = 0.9, and the sphere is black in the corner.
  for (const Case& c :
       {Case{gradient.kLinear, 0, 0.5, 0, 128}, Case{gradient.kLinear, kPi / 2, 0, 1, 255},
        Case{gradient.kCylinder, 0, 0.5, 0.9, 255}, Case{gradient.kSphere, 0, 0, 0, 0},
        Case{gradient.kCurved, 0, 0.5, 0, 255}}) {
    gradient.setMode(c.mode);
    gradient.setAngle(c.angle);
    EXPECT_EQ(gradientColorAt(gradient, c.u, c.v).red(), c.grey) << c.mode;
  }

  // The loop leaves the curved mode behind, but the checks below need red to grow evenly with x.
  gradient = {};
  const auto square = addSquare(3);
  square->setGradientFillLinkage(gradient);
  EXPECT_EQ(drawInView(*square)[0].kind, Drawn::kFace);
  OdDgGradientShell shell;
  ASSERT_TRUE(buildGradientShell(gradient, *square, 0, 0.001, shell));
  double area = 0;
  // A triangle takes four entries of the face list, and the last three are indices into the
  // vertices.
  for (size_t i = 0; i < shell.faces.size(); i += 4) {
    const OdGePoint3d corners[] = {shell.vertices[shell.faces[i + 1]],
                                   shell.vertices[shell.faces[i + 2]],
                                   shell.vertices[shell.faces[i + 3]]};
    // Half the length of the cross product is the triangle's area. Gaps would make the sum less
    // than the 100 of the square, overlaps more.
    area += (corners[1] - corners[0]).cross(corners[2] - corners[0]).length() / 2;
    EXPECT_LE(corners[0].distanceTo(corners[1]), 10 / 30.0 + 1e-9);
  }
  EXPECT_NEAR(area, 100, 1e-6);
  // Red gains 25.5 for each unit of x, so it is 102 at x = 4. The tolerance of 1 is for rounding
  // to whole values.
  for (int i = 0; i < shell.vertices.size(); ++i)
    EXPECT_NEAR(OdCmColor::fromValue(shell.colors[size_t(i)]).red(), shell.vertices[i].x * 25.5, 1);

  view->setShowFillsFlag(false);
  EXPECT_EQ(drawInView(*square)[0].kind, Drawn::kLine);
}

TEST_F(Fills, AnAreaIsFilledOnlyIfItHasAFill) {
  const auto flat = add<OdDgShape2d>(3);
  flat->setVertices({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 0, 0}});
  EXPECT_EQ(drawInView(*flat).at(0).traits.fillType, kOdGiFillNever);
  flat->setFillColorLinkage(4);
  EXPECT_EQ(drawInView(*flat).at(0).traits.fillType, kOdGiFillAlways);
  view->setShowFillsFlag(false);
  EXPECT_EQ(drawInView(*flat).at(0).traits.fillType, kOdGiFillNever);
}

TEST_F(Fills, TheGradientOfACellLeavesItsHoleOpen) {
  const auto cell = OdDgCellHeader2d::createObject();
  for (double r : {4.0, 1.0}) {
    const auto shape = OdDgShape2d::createObject();
    shape->setVertices({{-r, -r, 0}, {r, -r, 0}, {r, r, 0}, {-r, r, 0}, {-r, -r, 0}});
    shape->setIsHole(r == 1);
    cell->add(shape);
  }
  OdDgGradientFillLinkage gradient;
  cell->addLinkage(&gradient);
  model->addElement(cell);
  const std::vector<Drawn> all = drawInView(*cell);
  ASSERT_EQ(all.size(), 1u);
  EXPECT_TRUE(all[0].traits.drawFlags & OdGiTraits::kGradientShell);
  // The larger of |x| and |y| is below 1 inside the hole and 1 on its edge, so 0.999 lets the
  // vertices on the edge pass.
  for (const OdGePoint3d& p : all[0].points)
    EXPECT_GT(std::max(std::fabs(p.x), std::fabs(p.y)), 0.999);
}

TEST_F(Fills, PatternsOfLinesAreCutToTheArea) {
  OdDgLinearPatternLinkage linear;
  linear.setSpace1(2 * uors());
  linear.setAngle1(0);
  linear.setOffset({0, uors(), 0});
  linear.setLineColor(7);
  OdDgCrossPatternLinkage cross;
  cross.setSpace1(2 * uors());
  cross.setSpace2(2 * uors());
  cross.setAngle2(kPi / 2);
  cross.setOffset({uors(), uors(), 0});
  OdDgDWGPatternLinkage dashed;
  dashed.setHatchLines({{0, {0, uors()}, {0, 2 * uors()}, {1.0 * uors(), -1.0 * uors()}}});
  struct Case {
    const char* what;
    OdDgPatternLinkage& pattern;
    double length;
  };
  // The lines lie at y = 1, 3, 5, 7 and 9: five times 10 is 50. The cross pattern has five upright
  // ones as well, and equal dashes and gaps leave half of 50.
  for (const Case& c :
       {Case{"linear", linear, 50}, Case{"cross", cross, 100}, Case{"dashed", dashed, 25}}) {
    SCOPED_TRACE(c.what);
    const auto square = addSquare(3);
    square->addLinkage(&c.pattern);
    const std::vector<Drawn> all = drawInView(*square);
    EXPECT_NEAR(lengthOf(all), c.length, 1e-6);
    for (const Drawn& d : all)
      for (const OdGePoint3d& p : d.points) EXPECT_TRUE(p.x > -1e-6 && p.x < 10 + 1e-6);
    // The pattern comes after the outline, so the last item is one of its lines. It has the
    // linkage's own colour, as the 7 of the first case, or else the 3 of the square.
    EXPECT_EQ(all.back().traits.color.value() & 0xFF, c.pattern.findLineColor().value_or(3));
  }
  // More lines than anybody could tell apart.
  dashed.setHatchLines({{0, {}, {0, uors() / 2000}, {}}});
  const auto black = addSquare(3);
  black->addLinkage(&dashed);
  // Steps of 1/2000 unit over a height of 10 would be 20000 lines; the pattern is left out
  // instead.
  EXPECT_EQ(lengthOf(drawInView(*black)), 0);
}

TEST_F(Fills, HolesOfACellHaveNoPattern) {
  const auto region = add<OdDgCellHeader3d>(0);
  const auto outline = OdDgShape3d::createObject(), hole = OdDgShape3d::createObject();
  outline->setVertices({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}});
  hole->setVertices({{2, 2, 0}, {8, 2, 0}, {8, 8, 0}, {2, 8, 0}, {2, 2, 0}});
  hole->setIsHole(true);
  outline->setColorIndex(12);
  region->add(outline);
  region->add(hole);
  OdDgLinearPatternLinkage pattern;
  pattern.setSpace1(2 * uors());
  pattern.setOffset({0, uors(), 0});
  region->addLinkage(&pattern);
  const std::vector<Drawn> all = drawInView(*region);
  // The lines at y = 1 and 9 keep their full 10, while those at 3, 5 and 7 lose the 6 inside the
  // hole: 32 in all.
  EXPECT_NEAR(lengthOf(all), 50 - 3 * 6, 1e-6);
  // The cell was added with colour 0 and the linkage has none set, so the 12 is that of the
  // outline.
  EXPECT_EQ(all.back().traits.color.value() & 0xFF, 12u);
  view->setShowPatternsFlag(false);
  EXPECT_EQ(lengthOf(drawInView(*region)), 0);
}

TEST_F(Fills, SymbolsAreRepeated) {
  const auto symbol = OdDgSharedCellDefinition::createObject();
  database->addNonModelElement(symbol);
  const auto stroke = OdDgLine3d::createObject();
  stroke->setStartPoint({uors(), 0, 0});
  stroke->setEndPoint({2 * uors(), uors(), 0});
  stroke->setColorIndex(kDgByCell);
  symbol->add(stroke);
  const auto square = addSquare(3);
  OdDgSymbolPatternLinkage pattern;
  pattern.setSpace1(uors());
  pattern.setSpace2(uors());
  square->addLinkage(&pattern);
  // The pattern linkage holds the spacing; the symbol is named here, as a root of a second
  // linkage.
  OdDgDepLinkageElementId link;
  link.setApplicationKey(10004);
  link.appendRoot(symbol->elementId().getHandle());
  square->addLinkage(&link);
  const std::vector<Drawn> all = drawInView(*square);
  // The spaces are gaps between symbols, not steps. A symbol one unit wide and a gap of one make a
  // step of 2, so 5 by 5 symbols fit into the square.
  EXPECT_NEAR(lengthOf(all), 25 * std::sqrt(2), 1e-6);
  // The stroke starts at x = 1 in the definition but is drawn from 0: a symbol is placed by the
  // corner of its extents, not by its origin.
  EXPECT_TRUE(isNear(all[1].points, {{0, 0, 0}, {1, 1, 0}}, 1e-6));
  EXPECT_EQ(all.back().traits.color.value() & 0xFF, 3u);

  // What a pen table says about the shape holds for its symbols, and for nothing behind them.
  stroke->setColorIndex(9);
  add<OdDgLine3d>(5)->setEndPoint({1, 0, 0});
  OdDgPsPlotStyleSection shapes;
  shapes.criteria.inactive = false;
  shapes.criteria.elementTypes = {OdDgType::kShape};
  // The bytes are in the reverse order of rgbValue(), which gives 0xFF0000 below.
  shapes.entry.color = OdDgPlotColor{OdDgPlotColor::kByRgb, 0, 0x0000FF};
  shapes.entry.lineWeight = OdDgPlotLineWeight{0, 3, 0};
  const auto table = odNew<OdDgPsPlotStyle>();
  table->appendSection(shapes);
  OdGiContextForDgDatabaseToPlotStyleSupport context(database, view->elementId());
  context.setPlotStyleTable(table);
  context.setPlotGeneration(true);
  const std::vector<Drawn> plotted = draw(*model, context);
  ASSERT_EQ(plotted.size(), all.size() + 1);
  EXPECT_EQ(plotted[1].traits.color.rgbValue(), 0xFF0000u);
  EXPECT_EQ(plotted[1].traits.lineWeight, plotted[0].traits.lineWeight);
  EXPECT_EQ(plotted.back().traits.color.value() & 0xFF, 5u);
}

TEST_F(Fills, AMultilineHasItsPatternBetweenTwoOfItsLines) {
  const auto wall = add<OdDgMultiline>(3);
  for (double offset : {0, 1, 4}) {
    OdDgMultilineProfile profile;
    profile.offset = offset;
    wall->addProfile(profile);
  }
  // The rungs stand at x = 1 to 10. Ends at halves keep clear of them, so that rounding cannot
  // change their number.
  for (double x : {0.5, 10.5}) wall->addPoint({{x, 0, 0}, {}, {}});
  const double plain = lengthOf(drawInView(*wall));
  OdDgLinearPatternLinkage rungs;
  rungs.setSpace1(uors());
  rungs.setAngle1(kPi / 2);
  // Lines count from 0, so these are the ones at offsets 1 and 4, and a rung is 3 long.
  rungs.setMultilineLines({1, 2});
  wall->addLinkage(&rungs);
  EXPECT_NEAR(lengthOf(drawInView(*wall)) - plain, 10 * 3, 1e-6);
}

TEST_F(Fills, ImagesLieOnThickShapesAndOnEllipses) {
  OdDgMaterialMapSettings wood;
  wood.units = OdDgMaterialPlacement::kRelative;
  wood.materialMap.fileName = "wood.jpg";
  const auto material = OdDgMaterialTableRecord::createObject();
  material->setName("Wood");
  material->setDiffuse({}, wood);
  database->getMaterialTable(kOdDgForWrite)->add(material);
  const auto rendered = [&material](const OdDgElement& e, bool withMaterial) {
    DrawnList list;
    OdGiBaseVectorizer draw(list, nullptr, kOdGiRender);
    draw.subEntityTraits().set(&OdGiTraits::thickness, 2.0);
    if (withMaterial)
      draw.subEntityTraits().set(&OdGiTraits::material, OdGiId(material->elementId()));
    e.worldDraw(draw);
    return list.all.at(0);
  };

  const auto slab = addSquare(3);
  slab->setThickness(2);
  EXPECT_FALSE(rendered(*slab, false).traits.mapper);
  const Drawn face = rendered(*slab, true);
  EXPECT_EQ(face.kind, Drawn::kFace);
  EXPECT_TRUE(face.traits.mapper);

  // One that is seen from below has its image as the others do.
  const auto oval = add<OdDgEllipse3d>(3);
  oval->setPrimaryAxis(3);
  oval->setSecondaryAxis(2);
  oval->setOrigin({10, 20, 0});
  const auto placement = [&] {
    return OdSmartPtr<OdGiMapper>(rendered(*oval, true).traits.mapper)->value.transform;
  };
  const OdGeMatrix3d fromAbove = placement();
  // Half a turn about x points the normal downwards; the mapper's transform has to stay what it
  // was.
  oval->setAxes(OdGeMatrix3d::rotation(kPi, OdGeVector3d::kXAxis));
  EXPECT_TRUE(placement().isEqualTo(fromAbove));
}

}  // namespace
