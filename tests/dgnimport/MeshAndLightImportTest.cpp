// What 3D designs hold beside curves: meshes, solids and lights.
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/lights/OdDgLight.h"
#include "dgn/source/solids/OdDgMesh.h"
#include "dgn/source/solids/OdDgSurface.h"
#include "kit/database/OdDbLight.h"
#include "kit/database/OdDbMeshes.h"
#include "tests/dgnimport/ElementImport.h"

namespace {

using MeshImport = ElementImport;

// Meshes, solids and lights are put into a design, imported and compared with what the drawing
// holds. Faces are turned into text here, so that a whole mesh is compared at once: corners are
// vertex numbers from 1, negative where an edge is hidden, and the last blank of a face becomes a
// semicolon. A face needs at least one corner for that.
std::string facesOf(const OdDbPolyFaceMesh& mesh) {
  std::string text;
  mesh.forEachLoop([&text](const OdDbPolyFaceMesh::Loop& loop) {
    for (int i = 0; i < loop.size; ++i) text += std::to_string(loop.corners[i]) + ' ';
    text.back() = ';';
  });
  return text;
}

TEST_F(MeshImport, EachKindKeepsItsVerticesInOrder) {
  const std::vector<OdGePoint3dArray> rows{{{0, 0, 0}, {1, 0, 0}, {2, 0, 1}},
                                           {{0, 1, 0}, {1, 1, 0}, {2, 1, 1}}};
  add<OdDgMeshTriangleList>()->setRows(rows);
  add<OdDgMeshTriangleGrid>()->setRows(rows);
  add<OdDgMeshQuadGrid>()->setRows(rows);
  // Six meshes are added and five arrive, as the point cloud leaves no entity.
  add<OdDgMeshPointCloud>()->setRows(rows);
  OdDgMeshFaceLoops::Faces faces;
  faces.points = {{0, 0, 0}, {2, 0, 0}, {3, 1, 0}, {2, 2, 0}, {0, 2, 0}};
  auto& loop = faces.loops.emplace_back(4);
  // The corners get the points 4, 3, 2, 1 counted from 0, which are 5 4 3 2 in the drawing; the
  // hidden edge makes the second one -4.
  for (size_t i = 0; i < loop.size(); ++i) loop[i].pointIndex = 4 - int(i);
  loop[1].edgeVisible = false;
  add<OdDgMeshFaceLoops>()->setFaces(faces);
  loop.emplace_back();
  add<OdDgMeshFaceLoops>()->setFaces(faces);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  ASSERT_THAT(kinds(), testing::ElementsAre("PolyFaceMesh", "PolyFaceMesh", "PolygonMesh",
                                            "PolyFaceMesh", "PolyFaceMesh"));

  const auto meshes = all<OdDbPolyFaceMesh>();
  EXPECT_EQ(facesOf(*meshes[0]), "1 2 3;4 5 6;");
  // Vertices are numbered across the rows: 1 is (0, 0), 2 is (0, 1) and 3 is (1, 0). The first
  // quad is split along the line from 1 to 4.
  EXPECT_EQ(facesOf(*meshes[1]), "1 3 4;1 4 2;3 5 6;3 6 4;");
  EXPECT_EQ(facesOf(*meshes[2]), "5 -4 3 2;");
  // The loop of five corners is numbered anew in its own order, so the hidden edge is now at 2.
  EXPECT_EQ(facesOf(*meshes[3]), "1 -2 3 4 5;");
  const OdDbPolygonMesh& grid = *all<OdDbPolygonMesh>()[0];
  EXPECT_EQ(std::pair(grid.mSize, grid.nSize), std::pair(3, 2));
  EXPECT_TRUE(grid.points.at(1).isEqualTo({0, 1, 0}, 1e-9));
}

TEST_F(MeshImport, ASurfaceIsLeftOutWithItsOwnLevel) {
  const auto frozen = addLevel("Frozen");
  frozen->setIsFrozenFlag(true);
  for (const bool isProfileFrozen : {false, true}) {
    const auto solid = add<OdDgSolid>();
    solid->setLevelEntryId(isProfileFrozen ? kDgDefaultLevel : frozen->getEntryId());
    solid->setBoundaryElementCount(1);
    for (const double z : {0, 1}) {
      const auto profile = OdDgShape3d::createObject();
      // The solid on the frozen level lies at 0 and the one with frozen profiles at 100. A
      // smallest x of 100 shows that the first is gone and the second has stayed.
      const double x = isProfileFrozen ? 100 : 0;
      profile->setVertices({{x, 0, z}, {x + 1, 0, z}, {x, 1, z}, {x, 0, z}});
      solid->components()->append(profile);
      profile->setLevelEntryId(isProfileFrozen ? frozen->getEntryId() : kDgDefaultLevel);
    }
  }
  importer->properties()->put("DontImportInvisibleElements", true);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  OdGeExtents3d extents;
  ASSERT_EQ(drawing->getModelSpaceId().get<OdDbBlockTableRecord>()->getGeomExtents(extents), eOk);
  EXPECT_NEAR(extents.min.x, 100, 1e-9);
}

class LightImport : public ElementImport {
 protected:
  template <class Light>
  OdSmartPtr<Light> addLight(bool withGlyph = false) {
    const auto light = add<Light>();
    light->initialize(withGlyph, 2);
    light->setOrigin({1, 2, 3});
    // The turn takes the x axis to y, and the scaling by 3 must not lengthen the direction: the
    // target of the distant light is 1 away from its origin, at (1, 3, 3).
    light->setTransformation(
        OdGeMatrix3d::rotation(kPi / 2, {0, 0, 1}) * OdGeMatrix3d::scaling({3, 3, 3}), false);
    return light;
  }
};

TEST_F(LightImport, LightsShineAsTheyDid) {
  const auto point = addLight<OdDgLightPoint>(true);
  point->setRed(1.5);
  point->setGreen(0.999);
  point->setBlue(0);
  point->setShadowResolution(100);
  const auto spot = addLight<OdDgLightSpot>();
  spot->setConeAngle(30);
  spot->setDeltaAngle(15);
  spot->setShadowResolution(512);
  spot->setAttenuateFlag(true);
  spot->setAttenuationDistance(25);
  addLight<OdDgLightDistant>();
  const auto shape = OdDgShape3d::createObject();
  shape->setVertices({{0, 0, 0}, {2, 0, 0}, {2, 3, 0}, {0, 3, 0}, {0, 0, 0}});
  shape->setColorIndex(3);
  addLight<OdDgLightArea>()->add(shape);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  ASSERT_THAT(kinds(), testing::ElementsAre("Light", "Light", "Light", "Face", "Light"));

  const auto lights = all<OdDbLight>();
  // 1.5 is cut to full red, while 0.999 * 255 = 254.7 loses its fraction and becomes 0xFE.
  EXPECT_EQ(lights[0]->lightColor.rgbValue(), 0xFFFE00u);
  EXPECT_EQ(lights[0]->shadows.mapSize, 256);
  EXPECT_EQ(lights[1]->shadows.mapSize, 512);
  // Half angles in degrees become full ones in radians: 2 * 30 degrees is pi / 3, and 2 * (30 +
  // 15) is pi / 2.
  EXPECT_NEAR(lights[1]->hotspot, kPi / 3, 1e-9);
  EXPECT_NEAR(lights[1]->falloff, kPi / 2, 1e-9);
  EXPECT_NEAR(lights[1]->attenuation.endLimit, 25, 1e-9);
  EXPECT_EQ(lights[2]->type, OdDbLight::kDistant);
  EXPECT_TRUE(lights[2]->target.isEqualTo({1, 3, 3}, 1e-9));
  EXPECT_TRUE(lights[3]->target.isEqualTo({1, 2, 4}, 1e-9));
  EXPECT_NEAR(lights[3]->lamp.length, 3, 1e-9);
  EXPECT_EQ(lights[3]->color().rgbValue(), 0xFF0000u);
}

}  // namespace
