// The faces of surfaces, solids and cones.
#include <gtest/gtest.h>

#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgBSplineData.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgOverrules.h"
#include "dgn/source/solids/OdDgBSplineSurface.h"
#include "dgn/source/solids/OdDgCone.h"
#include "dgn/source/solids/OdDgMesh.h"
#include "dgn/source/solids/OdDgSurface.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/dgn/curves/EachKind.h"
#include "tests/support/dgn.h"

namespace {

// Adds up what shells enclose.
struct Volume : OdGiGeometrySimplifier {
  // The volume is signed by the direction of the faces, so callers compare its absolute value. It
  // means something only when the shells together close off a space.
  double volume = 0, area = 0;
  int shells = 0, lines = 0;

 protected:
  void shellOut(int, const OdGePoint3d* points, int size, const int* list, const OdGiEdgeData*,
                const OdGiFaceData*, const OdGiVertexData*) override {
    ++shells;
    // The list holds a count and then that many indices for each loop: 4, 0, 1, 2, 3 takes five
    // entries. The sign of a count is not part of its size, hence the absolute value.
    for (int i = 0; i < size; i += 1 + std::abs(list[i])) {
      // Splits the loop into a fan from its first point: four corners give the triangles 1-2-3 and
      // 1-3-4.
      for (int k = 2; k < std::abs(list[i]); ++k) {
        const OdGeVector3d a = points[list[i + 1]].asVector(), b = points[list[i + k]].asVector(),
                           c = points[list[i + k + 1]].asVector();
        // The triangle and the origin span a tetrahedron of this signed volume. Over a closed
        // surface the parts outside cancel, so the place of the origin doesn't matter.
        volume += a.dot(b.cross(c)) / 6;
        area += (b - a).cross(c - a).length() / 2;
      }
    }
  }
  void polylineOut(int, const OdGePoint3d*) override { ++lines; }
};

// The deviation must be set before drawing, as it limits how far facets may stray from curved
// faces. Flat faces come out exact whatever its value.
Volume measure(const OdDgElement& e, double deviation = 1e-4) {
  Volume v;
  v.deviation = deviation;
  OdGiBaseVectorizer(v).draw(e);
  return v;
}

// A solid is put together from components in order: profiles of class 0 and the rules that join
// them, of class 4.
struct Solids : testing::Test {
  DgnModule module;
  OdSmartPtr<OdDgSolid> solid = OdDgSolid::createObject();

  // The class is set before the part is appended, so the solid receives it complete.
  void add(const OdDgGraphicsElementPtr& part, int elementClass) {
    part->setElementClass(elementClass);
    solid->components()->append(part.get());
  }
  void addShape(const OdGePoint3dArray& points) {
    const auto shape = OdDgShape3d::createObject();
    shape->setVertices(points);
    add(shape, 0);
  }
  void addLine(const OdGePoint3d& from, const OdGePoint3d& to, int elementClass = 4) {
    const auto line = OdDgLine3d::createObject();
    line->setStartPoint(from);
    line->setEndPoint(to);
    add(line, elementClass);
  }
};

TEST_F(Solids, EncloseTheirVolume) {
  addShape({{0, 0, 0}, {2, 0, 0}, {2, 3, 0}, {0, 3, 0}});
  addShape({{0, 0, 4}, {2, 0, 4}, {2, 3, 4}, {0, 3, 4}});
  addLine({0, 0, 0}, {0, 0, 4});
  const Volume box = measure(*solid);
  // The two profiles close the ends, and the walls between them make the third shell.
  EXPECT_EQ(box.shells, 3);
  EXPECT_NEAR(std::fabs(box.volume), 24, 1e-9);
  // Opposite faces in pairs: 2 * 3, 2 * 4 and 3 * 4.
  EXPECT_NEAR(box.area, 2 * (6 + 8 + 12), 1e-9);
  EXPECT_EQ(recordOf(*solid)[112], 0);  // a profile of one element, less one

  // Where the classes don't tell rules from profiles, their types do.
  solid->components()->forEach(kOdDgForWrite, [](OdDgElement& e) {
    static_cast<OdDgGraphicsElement&>(e).setElementClass(0);
  });
  EXPECT_NEAR(std::fabs(measure(*solid).volume), 24, 1e-9);
}

TEST_F(Solids, TurnProfilesAroundAnAxis) {
  // A section in the XZ plane, at distances from 3 to 5 from the Z axis. The second one is the
  // same section after half a turn, which is the sweep of the arc between them.
  const OdGePoint3dArray square = {{3, 0, 0}, {5, 0, 0}, {5, 0, 1}, {3, 0, 1}};
  addShape(square);
  addShape({{-3, 0, 0}, {-5, 0, 0}, {-5, 0, 1}, {-3, 0, 1}});
  const auto arc = OdDgArc3d::createObject();
  arc->setPrimaryAxis(3);
  arc->setSecondaryAxis(3);
  arc->setSweepAngle(kPi);
  add(arc, 4);
  // The section has an area of 2 and its middle travels pi * 4 on its half turn. Facets cut the
  // curve short, hence the wide tolerance.
  EXPECT_NEAR(std::fabs(measure(*solid).volume), kPi * 4 * 2, 0.01);
}

TEST_F(Solids, WithoutAShapeShowTheirCurves) {
  addShape({{0, 0, 0}, {2, 0, 0}, {2, 3, 0}, {0, 3, 0}});
  // One corner less than the other profile, so the corners can't be paired into walls.
  addShape({{0, 0, 4}, {2, 0, 4}, {2, 3, 4}});
  addLine({0, 0, 0}, {0, 0, 4});
  const Volume v = measure(*solid);
  EXPECT_EQ(v.shells, 0);
  // What is left to draw is the two profiles and the rule, as lines.
  EXPECT_EQ(v.lines, 3);
}

TEST_F(Solids, ConesAreClosedAndExplode) {
  const auto cone = OdDgCone::createObject();
  cone->setCenter2({0, 0, 5});
  cone->setRadius1(2);
  cone->setRadius2(1);
  std::vector<OdDgElementPtr> parts;
  EXPECT_EQ(cone->explode(parts), eOk);
  ASSERT_EQ(parts.size(), 6u);
  // A side line: it runs from radius 2 at the base to radius 1 at the height of 5.
  const auto& line = static_cast<OdDgLine3d&>(*parts[3]);
  EXPECT_TRUE(line.getStartPoint().isEqualTo({0, 2, 0}));
  EXPECT_TRUE(line.getEndPoint().isEqualTo({0, 1, 5}));
  // The side and its two caps; without caps the side alone remains.
  EXPECT_EQ(drawn(*cone).size(), 3u);
  cone->setCapped(false);
  EXPECT_EQ(drawn(*cone).size(), 1u);

  // Half a turn about X, and twice as large.
  cone->transformBy(OdGeMatrix3d::rotation(kPi, OdGeVector3d::kXAxis) *
                    OdGeMatrix3d::scaling(OdGeScale3d(2)));
  // Doubling moves the centre from 5 to 10, and the half turn then puts it below the origin.
  EXPECT_TRUE(cone->getCenter2().isEqualTo({0, 0, -10}));
  EXPECT_DOUBLE_EQ(cone->getRadius1(), 4);
  // The rotation has to turn along with the centres, or the axis would still point up.
  EXPECT_TRUE(rotateVectorByQuaternion(cone->getRotation(), {0, 0, 1}).isEqualTo({0, 0, -1}));
}

// A flat patch with even poles, so that parameters are lengths over 4.
OdSmartPtr<OdDgBSplineSurface> flatPatch() {
  // Poles are listed with u running fastest. Both directions have order 2, so the patch is flat
  // between its poles and measures 4 by 4.
  OdGePoint3dArray poles;
  for (int v = 0; v < 5; ++v)
    for (int u = 0; u < 2; ++u) poles.append({4.0 * u, double(v), 0});
  const auto e = OdDgBSplineSurface::createObject();
  EXPECT_EQ(e->setNurbsData({2, 2, false, {}}, {2, 5, false, {}}, poles, {}), eOk);
  return e;
}

TEST_F(Solids, SplineSurfacesAreTrimmed) {
  const auto e = flatPatch();
  EXPECT_NEAR(measure(*e).area, 16, 1e-9);
  // A round hole of more points than one component holds.
  OdGePoint2dArray hole;
  // The boundary is given in parameters: a radius of 0.25 is 1 on the surface, so the hole has an
  // area of pi.
  for (int i = 0; i < 304; ++i)
    hole.append({0.5 + 0.25 * std::cos(i * k2Pi / 304), 0.5 + 0.25 * std::sin(i * k2Pi / 304)});
  EXPECT_EQ(e->addBoundary(hole), eOk);
  // Two points enclose nothing. The refused boundary must leave no trace, which the count below
  // confirms.
  EXPECT_EQ(e->addBoundary({{0, 0}, {1, 1}}), eInvalidInput);
  ASSERT_EQ(e->getBoundaries().size(), 1);
  EXPECT_EQ(e->getBoundaries()[0].size(), 304);
  EXPECT_NEAR(measure(*e).area, 16 - kPi, 0.001);
  // Some programs fill each component, so that the last one may have a single point.
  for (const auto& [number, point] : {std::pair(1u, hole[0]), std::pair(2u, OdGePoint2d(0, 0))}) {
    // Number 1 continues the existing boundary, which grows to 305 points by repeating its first.
    // Number 2 would open another boundary, but a single point is too few and it must not be
    // listed.
    const auto rest = OdDgBSplineBoundary::createObject();
    rest->setBoundaryNumber(number);
    rest->setVertices({point});
    e->components()->append(rest);
  }
  ASSERT_EQ(e->getBoundaries().size(), 1);
  EXPECT_EQ(e->getBoundaries()[0].size(), 305);
  e->setBoundariesEncloseFlag(true);
  // The same boundary now keeps its inside and drops the rest.
  EXPECT_NEAR(measure(*e).area, kPi, 0.001);

  // Three rules leave one in the middle of each direction.
  e->setBoundariesEncloseFlag(false);
  e->setNumberOfURules(3);
  e->setNumberOfVRules(3);
  std::vector<OdDgElementPtr> parts;
  EXPECT_EQ(e->explode(parts), eOk);
  ASSERT_EQ(parts.size(), 5u);  // both cut in two by the hole, and the hole
  // The rule at x = 2 starts at y = 0 and meets the hole, whose centre is (2, 2) and radius 1, at
  // y = 1.
  EXPECT_TRUE(isNear({drawn(*parts[0])[0].points.back()}, {{2, 1, 0}}, 1e-3));
}

TEST_F(Solids, HiddenSplineSurfacesHaveASize) {
  const auto e = flatPatch();
  e->setInvisible(true);
  OdGeExtents3d extents;
  EXPECT_EQ(e->getGeomExtents(extents), eOk);
  EXPECT_LT(extents.max.distanceTo({4, 4, 0}), 1e-6);
}

TEST_F(Solids, AConeThatMayNotBeExplodedIsAnEmptyCellIn2d) {
  // Vetoes exploding, which the conversion of a cone to two dimensions builds on.
  struct Refusal : OdDgTransformOverrule {
    OdResult explode(const OdDgElement&, std::vector<OdDgElementPtr>&) const override {
      return eCannotExplodeEntity;
    }
  };
  const auto refusal = odNew<Refusal>();
  // Registered for the class and not for one object, so it has to be removed at the end, or cones
  // in later tests would be refused too.
  OdRxOverrule::add(OdDgCone::rxClass(), refusal);
  // The refusal must not come out as null or an exception: the conversion still returns a cell,
  // without components.
  EXPECT_TRUE(OdDgCone::createObject()->convertTo2d()->components()->ids().empty());
  OdRxOverrule::remove(OdDgCone::rxClass(), refusal);
}

TEST_F(Solids, ClosedSplineSurfacesGoAllTheWayRound) {
  OdGePoint3dArray poles;
  for (int v = 0; v < 2; ++v)
    for (int u = 0; u < 12; ++u)
      poles.append({std::cos(u * k2Pi / 12), std::sin(u * k2Pi / 12), 3.0 * v});
  const auto e = OdDgBSplineSurface::createObject();
  // The twelve poles don't repeat the first one; the closed flag joins the ends.
  ASSERT_EQ(e->setNurbsData({4, 12, true, {}}, {2, 2, false, {}}, poles, {}), eOk);
  OdGeNurbSurface s;
  ASSERT_TRUE(e->getNurbSurface(s));
  EXPECT_TRUE(s.evalPoint(0, 0.5).isEqualTo(s.evalPoint(1, 0.5)));
  // The spline runs inside the circle of its poles, whose radius is 1, so the true radius is taken
  // from the surface itself.
  const double radius = s.evalPoint(0, 0).asVector().length();
  EXPECT_NEAR(measure(*e).area, k2Pi * radius * 3, 0.1);
  // Order 4 needs at least four poles, and the list doesn't fit 3 by 2 either. The refused call
  // must leave the earlier surface in place, as the next line checks.
  EXPECT_EQ(e->setNurbsData({4, 3, true, {}}, {2, 2, false, {}}, poles, {}), eInvalidInput);
  EXPECT_TRUE(e->getNurbSurface(s));
}

TEST_F(Solids, BecomeFlatInTwoDimensions) {
  for (const Kind& kind : oneOfEachKind(true)) {
    // Kinds that exist in two dimensions as well are left out; these have to turn into something
    // else.
    if (kind.is2dAsWell) continue;
    SCOPED_TRACE(kind.name);
    const OdDgElementPtr flat = kind.element->convertTo2d();
    EXPECT_FALSE(static_cast<OdDgGraphicsElement&>(*flat).is3dElement());
    OdGeExtents3d was, is;
    kind.element->getGeomExtents(was);
    EXPECT_EQ(flat->getGeomExtents(is), eOk);
    // The flat element keeps the outline in X and Y and loses its height. The tolerance leaves
    // room for curves that are approximated.
    EXPECT_TRUE(is.min.isEqualTo({was.min.x, was.min.y, 0}, 0.01));
    EXPECT_TRUE(is.max.isEqualTo({was.max.x, was.max.y, 0}, 0.01));
  }
}

TEST_F(Solids, MeshesOfRowsHaveTheirCells) {
  const auto grid = OdDgMeshTriangleGrid::createObject();
  grid->setRows({{{0, 0, 0}, {0, 1, 0}, {0, 2, 0}}, {{3, 0, 0}, {3, 1, 0}, {3, 2, 0}}});
  // Two rows of three points make two cells of 3 by 1. Each is split into two triangles, hence the
  // four parts below.
  EXPECT_NEAR(measure(*grid).area, 6, 1e-12);
  std::vector<OdDgElementPtr> parts;
  EXPECT_EQ(grid->explode(parts), eOk);
  EXPECT_EQ(parts.size(), 4u);
  // Rows of different lengths don't form a grid, and one point in the next line is not a quad.
  EXPECT_THROW(grid->setRows({{{0, 0, 0}}, {}}), OdError);
  EXPECT_THROW(OdDgMeshQuadList::createObject()->setRows({{{0, 0, 0}}}), OdError);

  // More points than one component holds.
  const auto cloud = OdDgMeshPointCloud::createObject();
  OdGePoint3dArray points;
  for (int i = 0; i < 40000; ++i) points.append({double(i), 1, 2});
  cloud->setRows({points});
  EXPECT_EQ(cloud->components()->countComponents(), 9u);
  ASSERT_EQ(cloud->getRows().size(), 1u);
  // Splitting the points over components must not show: they come back as one row, in order.
  EXPECT_EQ(cloud->getRows()[0], points);
}

TEST_F(Solids, FacesKeepWhatTheirVerticesTell) {
  const auto e = OdDgMeshFaceLoops::createObject();
  OdDgMeshFaceLoops::Faces f;
  f.points = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
  f.loops = {std::vector<OdDgMeshFaceLoops::VertexRecord>(4),
             std::vector<OdDgMeshFaceLoops::VertexRecord>(3)};
  // Sets values that differ by vertex and by loop, so that a mix-up shows. The loop of four has
  // the colour index -1 and the loop of three has 5.
  for (auto& loop : f.loops)
    for (size_t i = 0; i < loop.size(); ++i) {
      loop[i].pointIndex = int(i);
      loop[i].edgeVisible = i != 1;
      loop[i].colorIndex = loop.size() == 3 ? 5 : -1;
      loop[i].normal = {0, double(i), 1};
      loop[i].textureParam = {double(i), 7};
    }
  f.useColorIndices = f.useNormals = f.useTextureParams = true;
  e->setColorIndex(3);
  e->setFaces(f);
  const OdDgMeshFaceLoops::Faces got = e->getFaces();
  EXPECT_EQ(got.points, f.points);
  EXPECT_TRUE(got.useColorIndices && got.useNormals && got.useTextureParams);
  EXPECT_FALSE(got.useDoubleColors);
  ASSERT_EQ(got.loops.size(), 2u);
  for (size_t k = 0; k < 2; ++k) {
    ASSERT_EQ(got.loops[k].size(), f.loops[k].size());
    for (size_t i = 0; i < got.loops[k].size(); ++i) {
      EXPECT_EQ(got.loops[k][i].pointIndex, int(i));
      EXPECT_EQ(got.loops[k][i].edgeVisible, i != 1);
      // The index -1 stands for no colour of its own, so the first loop reads back with 3, the
      // colour of the element.
      EXPECT_EQ(got.loops[k][i].colorIndex, k ? 5 : 3);
      EXPECT_EQ(got.loops[k][i].normal, f.loops[k][i].normal);
      EXPECT_EQ(got.loops[k][i].textureParam, f.loops[k][i].textureParam);
    }
  }
  // Four points have the indices 0 to 3, so this one points past the end and the faces are
  // refused.
  f.loops[0][0].pointIndex = 4;
  EXPECT_THROW(e->setFaces(f), OdError);
}

}  // namespace
