// Curves of designs in drawings: by their converters, and drawn where these don't apply.
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/curves/OdDgComplexCurve.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/database/OdDbSolid.h"
#include "kit/database/OdDbSpline.h"
#include "tests/dgnimport/DgnImported.h"

namespace {

class CurveImport : public DgnImport {
 protected:
  template <class T>
  OdSmartPtr<T> add() {
    const auto e = odNew<T>();
    e->setLevelEntryId(kDgDefaultLevel);
    model->addElement(e);
    return e;
  }
  template <class T>
  OdSmartPtr<T> add(const OdGePoint3dArray& vertices) {
    const auto e = add<T>();
    e->setVertices(vertices);
    return e;
  }
  // Of the entities alone, in their order.
  std::vector<OdString> kinds() const {
    std::vector<OdString> names;
    for (const OdDbEntity* e : all<OdDbEntity>()) names.push_back(e->isA()->name().mid(4));
    return names;
  }
};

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
  EXPECT_EQ(polylines[1]->numVerts(), 4);
  EXPECT_TRUE(polylines[1]->isClosed());
  EXPECT_EQ(all<OdDbHatch>()[0]->color().rgbValue(), 0xFF0000u);
  EXPECT_NEAR(all<OdDbArc>()[0]->startAngle(), k2Pi - 0.5, 1e-9);
  EXPECT_NEAR(all<OdDbArc>()[0]->endAngle(), 0.5, 1e-9);
}

TEST_F(CurveImport, PatternsOfLinesBecomeHatches) {
  const OdGePoint3dArray square{{100, 100, 0}, {104, 100, 0}, {104, 104, 0}, {100, 104, 0}};
  OdDgLinearPatternLinkage linear;
  linear.space1 = model->convertWorkingUnitsToUORs(0.5);
  linear.angle1 = 0.25;
  linear.lineColor = 3;
  add<OdDgShape2d>(square)->addLinkage(&linear);
  OdDgCrossPatternLinkage cross;
  cross.space1 = cross.space2 = model->convertWorkingUnitsToUORs(2);
  cross.angle2 = kPi / 2;
  cross.offset = {model->convertWorkingUnitsToUORs(5), 0, 0};
  add<OdDgShape3d>(square)->addLinkage(&cross);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(kinds(), testing::ElementsAre("Hatch", "Polyline", "Hatch", "Polyline"));
  const auto hatches = all<OdDbHatch>();
  EXPECT_EQ(hatches[0]->patternName(), "_USER");
  EXPECT_NEAR(hatches[0]->patternAngle(), 0.25, 1e-9);
  EXPECT_EQ(hatches[0]->color().rgbValue(), 0xFF0000u);
  ASSERT_EQ(hatches[0]->patternLines().size(), 1u);
  EXPECT_NEAR(hatches[0]->patternLines()[0].offset.y, 0.5, 1e-9);
  const auto lines = hatches[1]->patternLines();
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_TRUE(lines[0].offset.isEqualTo({0, 2}, 1e-9));
  EXPECT_TRUE(lines[1].offset.isEqualTo({-2, 0}, 1e-9));
  EXPECT_TRUE(hatches[1]->originPoint().isEqualTo({105, 100}, 1e-6));
}

TEST_F(CurveImport, GradientsAndAreasWithHolesBecomeHatches) {
  const OdGePoint3dArray square{{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}, {0, 0, 0}},
      inner{{3, 3, 0}, {6, 3, 0}, {6, 6, 0}, {3, 6, 0}, {3, 3, 0}};
  OdDgGradientFill gradient;
  gradient.mode = gradient.kSphere;
  gradient.invert = true;
  gradient.setKeys({{0, 0x0000FF}, {0.5, 0}, {1, 0xFF0000}});
  add<OdDgShape3d>(square)->setGradientFillLinkage(gradient);
  const auto region = add<OdDgCellHeader3d>();
  region->setName("Pond");
  for (const auto& loop : {square, inner}) {
    const auto shape = OdDgShape3d::createObject();
    shape->setVertices(loop);
    shape->setPropertyBit15(loop[0] == inner[0]);
    region->add(shape);
  }
  OdDgLinearPatternLinkage pattern;
  pattern.space1 = model->convertWorkingUnitsToUORs(0.5);
  region->addLinkage(&pattern);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(kinds(), testing::ElementsAre("Hatch", "Polyline", "BlockReference"));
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
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const auto polylines = all<OdDbPolyline>();
  ASSERT_EQ(all<OdDbEntity>().size(), 1u);
  ASSERT_EQ(polylines.size(), 1u);
  const OdDbPolyline& p = *polylines[0];
  EXPECT_EQ(p.numVerts(), 5);
  EXPECT_TRUE(p.isClosed());
  EXPECT_NEAR(p.getBulgeAt(2), 1, 1e-9);
  EXPECT_EQ(p.getBulgeAt(3), 0);
  EXPECT_TRUE(p.getPointAt(3).isEqualTo({4, 2, 5}, 1e-9));
}

}  // namespace
