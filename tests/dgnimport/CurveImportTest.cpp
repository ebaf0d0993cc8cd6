// Curves of designs in drawings: by their converters, and drawn where these don't apply.
#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/curves/OdDgComplexCurve.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/database/OdDbSolid.h"
#include "kit/database/OdDbSpline.h"
#include "tests/dgnimport/ElementImport.h"

namespace {

using CurveImport = ElementImport;

// Adds curves to a design, imports it, and compares the kinds of the resulting entities, in order,
// and then their geometry. The order of the add calls matters, because kinds() and all() are read
// by position and an element may yield more than one entity, as a filled shape does. The tests
// cover the choice of entity by shape, flatness, roundness and import mode, and the edges of that
// choice: negative axes, single points, coordinates beyond bounds, and chains far from the origin.
TEST_F(CurveImport, EachKindArrivesAsWhatItIs) {
  const OdGePoint3dArray flat{{0, 0, 2}, {4, 0, 2}, {4, 3, 2}, {1, 5, 2}, {-1, 3, 2}};
  const OdGePoint3dArray square{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {0, 0, 0}};
  const auto arc = [](const OdDgArc3dPtr& a, double x, double y) {
    a->setPrimaryAxis(x);
    a->setSecondaryAxis(y);
    a->setOrigin({1, 2, 3});
    a->setStartAngle(0.5);
    a->setSweepAngle(-1);
  };
  add<OdDgLineString3d>(flat);
  add<OdDgLineString3d>({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {1, 1, 1}});
  arc(add<OdDgArc3d>(), 5, 5);
  arc(add<OdDgArc3d>(), 5, 2);
  add<OdDgShape2d>(square);
  add<OdDgShape3d>(square);
  add<OdDgShape2d>(square)->setFillColorLinkage(3);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(drawing->messages, testing::IsEmpty());
  EXPECT_THAT(kinds(), testing::ElementsAre("Polyline", "3dPolyline", "Arc", "Ellipse", "Polyline",
                                            "Face", "Hatch", "Polyline"));
  const auto polylines = all<OdDbPolyline>();
  EXPECT_NEAR(polylines[0]->elevation(), 2, 1e-9);
  EXPECT_FALSE(polylines[0]->isClosed());
  // The square is given with five points, the last repeating the first; closing the polyline makes
  // that one needless.
  EXPECT_EQ(polylines[1]->numVerts(), 4);
  EXPECT_TRUE(polylines[1]->isClosed());
  EXPECT_EQ(all<OdDbHatch>()[0]->color().rgbValue(), 0xFF0000u);
  // The design's arc runs backwards from 0.5 to -0.5. Drawing arcs run counterclockwise, so the
  // ends swap, and -0.5 becomes 2 pi - 0.5.
  EXPECT_NEAR(all<OdDbArc>()[0]->startAngle(), k2Pi - 0.5, 1e-9);
  EXPECT_NEAR(all<OdDbArc>()[0]->endAngle(), 0.5, 1e-9);
}

TEST_F(CurveImport, ArcsWithNegativeAxesStayInPlace) {
  const OdGePoint2d axes[] = {{-5, 5}, {-5, 2}, {5, -2}, {-2, -5}, {-2, 5}};
  for (const OdGePoint2d& a : axes) {
    const auto arc = add<OdDgArc3d>();
    arc->setPrimaryAxis(a.x);
    arc->setSecondaryAxis(a.y);
    arc->setStartAngle(0.2);
    arc->setSweepAngle(1);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const auto curves = all<OdDbCurve>();
  ASSERT_EQ(curves.size(), std::size(axes));
  for (size_t i = 0; i < curves.size(); ++i) {
    const auto curve = curves[i]->getGeCurve();
    const OdGeInterval range = curve->interval();
    // The sweep from 0.2 to 1.2 has its middle at 0.7; for axes of -5 and 5 that is about {-3.82,
    // 3.22}. The middle is the point to compare, as it stays the same when the converted curve
    // runs the other way or counts from another axis.
    const OdGePoint3d middle(axes[i].x * std::cos(0.7), axes[i].y * std::sin(0.7), 0);
    EXPECT_TRUE(curve->evalPoint((range.lower + range.upper) / 2).isEqualTo(middle, 1e-9)) << i;
  }
}

TEST_F(CurveImport, WhatNoDesignCanHoldIsToldAndLeftOut) {
  // The first arc shows that one bad element doesn't take its neighbours along.
  for (const double place : {4.0, 1e62}) {
    const auto arc = add<OdDgArc3d>();
    arc->setPrimaryAxis(5);
    arc->setSecondaryAxis(5);
    arc->setSweepAngle(1);
    arc->setOrigin({place, 0, 0});
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  ASSERT_THAT(kinds(), testing::ElementsAre("Arc"));
  EXPECT_EQ(all<OdDbArc>().at(0)->center().x, 4);
  EXPECT_THAT(drawing->messages,
              testing::ElementsAre(OdString("1 arc outside of any design NOT imported")));
}

TEST_F(CurveImport, ShortAndStraightLineStringsKeepTheirPointsAndThickness) {
  add<OdDgLineString2d>({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}})->setThickness(2);
  add<OdDgLineString2d>({{7, 7, 0}});
  // These points differ in height, so the polyline's plane has to stand upright; a flat one would
  // merge them.
  add<OdDgLineString3d>({{0, 0, 1}, {0, 0, 2}, {0, 0, 4}});
  // A single point becomes a line of no length, with both ends there.
  add<OdDgLineString3d>({{1, 2, 3}});
  add<OdDgLineString3d>({{1, 2, 3}, {4, 5, 6}});
  ASSERT_EQ(import(), OdImporter::kSuccess);
  ASSERT_THAT(kinds(), testing::ElementsAre("Polyline", "Polyline", "Polyline", "Line", "Line"));
  EXPECT_NEAR(all<OdDbPolyline>()[0]->thickness(), 2, 1e-9);
  EXPECT_TRUE(all<OdDbPolyline>()[2]->getPointAt(2).isEqualTo({0, 0, 4}, 1e-9));
  EXPECT_TRUE(all<OdDbLine>()[0]->endPoint().isEqualTo({1, 2, 3}, 1e-9));
}

TEST_F(CurveImport, EachModeChangesItsOwnClosedElements) {
  const OdGePoint3dArray five{{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {1, 5, 0}, {-1, 3, 0}};
  // A braced list is evaluated from left to right, so the 2d ellipse is added before the 3d one,
  // as the options below expect.
  for (const OdSmartPtr<OdDgEllipse>& e :
       std::vector<OdSmartPtr<OdDgEllipse>>{add<OdDgEllipse2d>(), add<OdDgEllipse3d>()}) {
    e->setPrimaryAxis(2);
    e->setSecondaryAxis(2);
  }
  add<OdDgShape2d>(five);
  add<OdDgShape3d>(five);
  add<OdDgBSplineCurve2d>()->setNurbsData(3, false, true, five, {}, {});
  add<OdDgBSplineCurve3d>()->setNurbsData(3, false, true, five, {}, {});
  const char* const options[] = {"2dEllipseImportMode",
                                 "3dEllipseImportMode",
                                 "2dShapeImportMode",
                                 "3dShapeImportMode",
                                 "2dClosedBSplineCurveImportMode",
                                 "3dClosedBSplineCurveImportMode"};
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(kinds(),
              testing::ElementsAre("Circle", "Circle", "Polyline", "Region", "Spline", "Region"));
  for (size_t on = 0; on < std::size(options); ++on) {
    // Every mode is set in each pass, one to 1 and the rest to 0, so neither the defaults nor the
    // pass before have a say. Options and elements have the same order, so the index of the option
    // is also that of the region.
    for (const char* option : options)
      importer->properties()->put(option, int8_t(option == options[on]));
    importer->properties()->putAt("Database", OdDbDatabase::create());
    ASSERT_EQ(import(), OdImporter::kSuccess);
    std::vector<OdString> expected{"Circle", "Circle", "Polyline", "Polyline", "Spline", "Spline"};
    expected[on] = "Region";
    EXPECT_EQ(kinds(), expected) << options[on];
  }
}

TEST_F(CurveImport, ChainsBecomeOnePolyline) {
  const auto chain = OdDgComplexShape::createObject();
  chain->setLevelEntryId(kDgDefaultLevel);
  const auto bottom = OdDgLineString3d::createObject(), top = OdDgLineString3d::createObject();
  bottom->setVertices({{0, 0, 5}, {2, 0, 5}, {4, 0, 5}});
  top->setVertices({{4, 2, 5}, {0, 2, 5}, {0, 0, 5}});
  const auto turn = OdDgArc3d::createObject();
  turn->setPrimaryAxis(1);
  turn->setSecondaryAxis(1);
  turn->setOrigin({4, 1, 5});
  turn->setStartAngle(-kPi / 2);
  turn->setSweepAngle(kPi);
  for (OdDgElement* part :
       {OdDgElementPtr(bottom).get(), OdDgElementPtr(turn).get(), OdDgElementPtr(top).get()})
    chain->components()->append(part);
  model->addElement(chain);
  // At map coordinates the ends of an arc miss their neighbours by more than near the origin.
  const OdGeMatrix3d far =
      OdGeMatrix3d::translation({5.4e6, 5.4e6, 0}) * OdGeMatrix3d::rotation(0.3, {0, 0, 1});
  chain->transformBy(far);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  ASSERT_THAT(kinds(), testing::ElementsAre("Region"));
  const auto& p = dynamic_cast<const OdDbPolyline&>(*all<OdDbRegion>()[0]->outline());
  // Three points of the bottom and two of the top: the arc's ends fall on {4, 0, 5} and {4, 2, 5},
  // which are there already, and the last point closes the outline.
  EXPECT_EQ(p.numVerts(), 5);
  EXPECT_TRUE(p.isClosed());
  // A bulge is the tangent of a quarter of the angle, and for a half circle that is tan(pi / 4) =
  // 1.
  EXPECT_NEAR(p.getBulgeAt(2), 1, 1e-6);
  EXPECT_EQ(p.getBulgeAt(3), 0);
  EXPECT_TRUE(p.getPointAt(3).isEqualTo(far * OdGePoint3d(4, 2, 5), 1e-6));
}

// Programs round the radii of what is round.
TEST_F(CurveImport, WhatIsNearlyRoundIsRound) {
  // The middle value lies between two tolerances: 1e-4 off, a lone arc is already an ellipse,
  // while within a chain it still counts as round. At 2.1 neither does.
  for (const double other : {2 + 1e-5, 2 + 1e-4, 2.1}) {
    const auto whole = add<OdDgArc3d>();
    const auto chain = OdDgComplexString::createObject();
    chain->setLevelEntryId(kDgDefaultLevel);
    const auto part = OdDgArc3d::createObject();
    for (const auto& arc : {whole, part}) {
      arc->setPrimaryAxis(2);
      arc->setSecondaryAxis(other);
      arc->setSweepAngle(k2Pi);
    }
    chain->components()->append(part);
    model->addElement(chain);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(kinds(), testing::ElementsAre("Circle", "Polyline", "Ellipse", "Polyline", "Ellipse",
                                            "Polyline"));
  const auto chains = all<OdDbPolyline>();
  for (int i : {0, 1}) {
    // One bulge can't describe a full turn, so it takes two halves.
    ASSERT_EQ(chains[i]->numVerts(), 2) << "two half circles";
    EXPECT_TRUE(chains[i]->isClosed());
    EXPECT_NEAR(chains[i]->getBulgeAt(0), 1, 1e-3);
    EXPECT_NEAR(chains[i]->getBulgeAt(1), 1, 1e-3);
  }
  // A real ellipse has no single bulge, so it is followed by many short pieces.
  EXPECT_GT(chains[2]->numVerts(), 9);
}

}  // namespace
