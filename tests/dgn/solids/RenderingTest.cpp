// What display styles, environments, materials and lights tell a renderer.
#include <gtest/gtest.h>

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/lights/OdDgLight.h"
#include "dgn/source/materials/OdDgMaterialMapping.h"
#include "dgn/source/materials/OdDgMaterialTable.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/rendering/OdDgEnvironmentMapTable.h"
#include "dgn/source/rendering/OdDgImageBackground.h"
#include "dgn/source/solids/OdDgBSplineSurface.h"
#include "dgn/source/solids/OdDgCone.h"
#include "dgn/source/solids/OdDgSurface.h"
#include "dgn/source/tables/OdDgACS.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"
#include "kit/graphics/OdGiBackgroundTraits.h"
#include "kit/graphics/OdGiLightTraits.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"

namespace {

// Sets up display styles, environments, materials, lights and surfaces, and checks what they hand
// to a renderer through traits, texture coordinates, normals or wires. Most tests work on a new
// design that the fixture prepares, and add records to its tables before anything looks them up by
// name or id. Two sinks gather the measures of shells while a vectorizer draws into them. Settings
// that come as XML are also written back, to see that unknown attributes survive.
struct Rendering : testing::Test {
  Rendering() { database->initializeNewDatabase(true); }
  DgnModule module;
  OdDgDatabasePtr database = OdDgDatabase::createObject();
};

TEST_F(Rendering, ADisplayStyleHasItsDefaultsAndKeepsWhatIsUnknown) {
  const auto style = OdDgDisplayStyleTableRecord::createObject();
  EXPECT_FALSE(style->getHLineTransparencyFlag());
  OdDgDisplayStyleExtXAttribute xml;
  // Own and More are attributes that the style doesn't know. The values of the flags differ in
  // case on purpose of the test, and both count as true.
  xml.setXmlString(R"(<DisplayStyle Name="A" Usages="1-0" Own="x">)"
                   R"(<Flags FillColor="TRUE" ApplyEdgeStyleToLines="true"/>)"
                   R"(<Overrides DisplayMode="4" Material="-1" More="2"/></DisplayStyle>)");
  style->readSettings(xml, 5);
  EXPECT_TRUE(style->getHLineTransparencyFlag() && style->getUsage1Flag());
  EXPECT_TRUE(style->getApplyEdgeStyleToLineFlag());
  // The -1 is kept in an unsigned number and is written as -1 again.
  EXPECT_EQ(style->getMaterialId(), 0xFFFFFFFFu);
  EXPECT_EQ(style->getVisualStyle().faces->colorMode, 3);

  // Taking the flag back removes its attribute, so the Flags tag is left with a single one below.
  // The ground colour wasn't in the text that was read and is written with its default.
  style->setFillColorOverrideFlag(false);
  style->writeSettings(xml);
  for (const char* part :
       {R"(Own="x")", R"(More="2")", R"(Material="-1")", R"(Usages="0-1")",
        R"(GroundPlaneColor.G="0.740000")", R"(<Flags ApplyEdgeStyleToLines="true" />)"})
    EXPECT_TRUE(xml.getXmlString().contains(part)) << part;
}

TEST_F(Rendering, ATakenEntryIdGivesWayToAFreeOne) {
  const OdDgDisplayStyleTablePtr table = database->getDisplayStyleTable(kOdDgForWrite);
  std::vector<uint32_t> given;
  // 3 and the first 1 are free and are kept. The second 1 is taken and becomes 4, one above the
  // highest, and 0 asks for any number and becomes 5.
  for (const uint32_t wanted : {3, 1, 1, 0}) {
    const auto style = OdDgDisplayStyleTableRecord::createObject();
    style->setName(OdString::number(given.size()));
    style->setEntryId(wanted);
    table->add(style);
    given.push_back(style->getEntryId());
  }
  EXPECT_EQ(given, (std::vector<uint32_t>{3, 1, 4, 5}));
  const OdDgDisplayStyleTablePtr copy = table->clone();
  // Names count from 0, so the style with the id 5 is the fourth one, "3".
  EXPECT_EQ(copy->getAt(5u).open<OdDgDisplayStyleTableRecord>()->getName(), "3");
  // The twin has the name of a style in the table. A taken id would give way, as above, but a
  // taken name is refused.
  const OdDgDisplayStyleTableRecordPtr twin = table->getAt(3u).openElement()->clone();
  EXPECT_THROW(table->add(twin), OdError);
}

TEST_F(Rendering, AGradientEnvironmentIsTheBackground) {
  OdDgEnvironmentSettings sky;
  ASSERT_TRUE(sky.readEnvironmentXml(
      R"(<Environment Name="Sky" BackgroundMode="1" Index="4" Own="x"><Gradient Grad2="True" ZenithColor.B="1.5")"
      R"( NadirColor.R="1" NadirColor.G="1" NadirColor.B="1" More="2"/></Environment>)"));
  EXPECT_TRUE(sky.writeEnvironmentXml().contains(R"(More="2")"));
  const OdDgEnvironmentMapTablePtr table = database->getEnvironmentMapTable(kOdDgForWrite);
  table->addEnvironment(sky);
  // Environments are found by their names, so a second "Sky" is refused.
  EXPECT_THROW(table->addEnvironment(sky), OdError);
  EXPECT_TRUE(OdDgEnvironmentMapTablePtr(table->clone())->hasEnvironment("Sky"));

  const auto background = OdDgImageBackground::createObject();
  background->setDatabase(database);
  background->setEnvironmentFlag(true);
  // The flag alone isn't enough: without a name there is no environment to take a gradient from.
  EXPECT_EQ(background->drawableType(), OdGiDrawable::kSolidBackground);
  background->setEnvironmentName("Sky");
  EXPECT_EQ(background->drawableType(), OdGiDrawable::kGradientBackground);
  OdGiGradientBackgroundTraits traits;
  background->setAttributes(traits);
  // Zenith is blue, its 1.5 held to full strength, and nadir is white. Halfway, red and green are
  // 255 / 2, cut to 127, and blue stays 255.
  EXPECT_EQ(traits.middle, OdCmColor::rgb(127, 127, 255));
}

// What each shell covers of an image.
struct TextureSpans : OdGiGeometrySimplifier {
  // One entry for each shell; it stays without a valid extent if the shell has no texture
  // coordinates.
  std::vector<OdGeExtents3d> spans;
  void shellOut(int, const OdGePoint3d*, int, const int*, const OdGiEdgeData*, const OdGiFaceData*,
                const OdGiVertexData* data) override {
    spans.emplace_back();
    for (size_t i = 0; data && i < data->textureCoords.size(); ++i)
      spans.back().addPoint(data->textureCoords[i]);
  }
};

TEST_F(Rendering, AnImageOfRelativeSizeGoesOnceAroundACylinder) {
  OdDgMaterialMapSettings wood;
  wood.units = OdDgMaterialPlacement::kRelative;
  wood.projectionDirection = OdGeVector3d(1, 2, 2) / 3;
  wood.materialMap.fileName = "wood.jpg";
  // Scaling, turning and shifting together, so that a factor lost or swapped on the way through
  // the record shows. The direction is divided by 3, the length of (1, 2, 2), to be a unit vector.
  wood.materialMap.mapper.transform = OdGeMatrix3d::scaling({2, 4, 4}) *
                                      OdGeMatrix3d::rotation(-0.5, OdGeVector3d::kZAxis) *
                                      OdGeMatrix3d::translation({3, 1, 0});
  const auto material = OdDgMaterialTableRecord::createObject();
  material->setName("Wood");
  material->setDiffuse({}, wood);
  database->getMaterialTable(kOdDgForWrite)->add(material);
  const OdDgMaterialMapSettings back = material->getMapSettings(OdDgMaterialPattern::kPatternMap);
  EXPECT_TRUE(back.materialMap.mapper.transform.isEqualTo(wood.materialMap.mapper.transform));
  EXPECT_TRUE(back.projectionDirection.isEqualTo(wood.projectionDirection));

  TextureSpans sink;
  const auto cone = OdDgCone::createObject();
  cone->setCenter2({0, 0, 7});
  cone->setRadius1(2);
  cone->setRadius2(2);
  // Rendering is asked for, since the texture coordinates come with shells of faces.
  OdGiBaseVectorizer draw(sink, nullptr, kOdGiRender);
  draw.subEntityTraits().set(&OdGiTraits::material, OdGiId(material->elementId()));
  cone->worldDraw(draw);
  // The side and the two caps. Whatever their sizes, an image of relative size spans each from 0
  // to 1 both ways.
  ASSERT_EQ(sink.spans.size(), 3u);
  for (const OdGeExtents3d& span : sink.spans)
    EXPECT_TRUE((span.max - span.min).isEqualTo({1, 1, 0}));

  // It covers a shape once as well.
  const auto shape = OdDgShape3d::createObject();
  shape->setVertices({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {0, 3, 0}, {0, 0, 0}});
  shape->worldDraw(draw);
  // The sink is still the same, so the shape is its fourth shell: 4 by 3 is covered by one image.
  ASSERT_EQ(sink.spans.size(), 4u);
  EXPECT_TRUE((sink.spans[3].max - sink.spans[3].min).isEqualTo({1, 1, 0}));
}

TEST_F(Rendering, AnImageIsWrappedAroundASweptProfile) {
  const auto wall = OdDgSurface::createObject();
  for (const double z : {0, 4}) {
    const auto profile = OdDgLineString3d::createObject();
    // The profile is 2 + 3 = 5 long and is swept 4 high, which are the sizes expected with master
    // units.
    profile->setVertices({{0, 0, z}, {2, 0, z}, {2, 3, z}});
    wall->components()->append(profile);
  }
  const auto rule = OdDgLine3d::createObject();
  rule->setEndPoint({0, 0, 4});
  rule->setElementClass(4);
  wall->components()->append(rule);
  const auto material = OdDgMaterialTableRecord::createObject();
  material->setName("Bricks");
  database->getMaterialTable(kOdDgForWrite)->add(material);
  // Gives the material new settings, draws the wall with it and returns how much of the image all
  // shells cover together.
  const auto covered = [&](int units, bool isOn) {
    OdDgMaterialMapSettings bricks;
    bricks.units = units;
    bricks.materialMap.fileName = "bricks.jpg";
    material->setDiffuse({}, bricks);
    material->setPatternMapOnFlag(isOn);
    TextureSpans sink;
    OdGiBaseVectorizer draw(sink, nullptr, kOdGiRender);
    draw.subEntityTraits().set(&OdGiTraits::material, OdGiId(material->elementId()));
    wall->worldDraw(draw);
    OdGeExtents3d all;
    for (const OdGeExtents3d& span : sink.spans) all.addExt(span);
    // With the map off no shell has texture coordinates, the extent stays invalid, and the zero
    // vector stands for that.
    return all.isValidExtents() ? all.max - all.min : OdGeVector3d();
  };
  EXPECT_TRUE(covered(OdDgMaterialPlacement::kMaster, true).isEqualTo({5, 4, 0}));
  EXPECT_TRUE(covered(OdDgMaterialPlacement::kRelative, true).isEqualTo({1, 1, 0}));
  EXPECT_TRUE(covered(OdDgMaterialPlacement::kMaster, false).isZeroLength());
}

// The least that the normal at a corner has of its face's own.
struct NormalsOfFaces : OdGiGeometrySimplifier {
  // Starts at the highest value that two unit vectors can give, so any worse corner lowers it.
  double least = 1;
  void shellOut(int, const OdGePoint3d* points, int size, const int* faces, const OdGiEdgeData*,
                const OdGiFaceData*, const OdGiVertexData* data) override {
    // Each face is a count and three indices, so the step of 4 holds for shells of triangles
    // alone.
    for (const int* face = faces; face < faces + size; face += 4) {
      const OdGePoint3d& first = points[face[1]];
      // The order of the corners decides which way this normal points, so a normal turned to the
      // other side gives a negative product.
      const OdGeVector3d own = (points[face[2]] - first).cross(points[face[3]] - first).normal();
      for (int i = 1; i < 4; ++i) least = std::min(least, own.dot(data->normals[size_t(face[i])]));
    }
  }
};

TEST_F(Rendering, BothSidesOfAFoldHaveTheirOwnNormals) {
  const auto roof = OdDgBSplineSurface::createObject();
  const OdGePoint3dArray poles{{0, 0, 0}, {1, 0, 1}, {2, 0, 0}, {0, 1, 0}, {1, 1, 1}, {2, 1, 0}};
  // At order 2 the middle poles make a sharp fold, with slopes of 45 degrees on both sides. A
  // normal shared across it would be off by 45 degrees and give about 0.71, far below 0.99.
  ASSERT_EQ(roof->setNurbsData({2, 3, false, {}}, {2, 2, false, {}}, poles, {}), eOk);
  for (const bool isTrimmed : {false, true}) {
    // The loop goes from 0.3 to 0.7 and so crosses the fold at 0.5.
    if (isTrimmed) roof->addBoundary({{0.3, 0.2}, {0.7, 0.3}, {0.6, 0.8}});
    NormalsOfFaces sink;
    OdGiBaseVectorizer(sink).draw(*roof);
    EXPECT_GT(sink.least, 0.99);
  }
}

TEST_F(Rendering, AMaterialTellsTheMapsThatAreOn) {
  const auto material = OdDgMaterialTableRecord::createObject();
  OdDgMaterialMapSettings map;
  map.materialMap.fileName = "oak.jpg";
  material->setDiffuse({true, 0.5, OdCmColor::rgb(255, 0, 0)}, map);
  map.materialMap.fileName = "grain.jpg";
  material->setBump(map, false);
  material->setOpacity(0.25);
  // Joins the names of both maps, and checks each time that the colour and the opacity haven't
  // changed with them.
  const auto told = [&material] {
    OdGiMaterialTraits traits;
    material->setAttributes(traits);
    EXPECT_EQ(traits.diffuse.color, OdCmColor::rgb(255, 0, 0));
    EXPECT_EQ(traits.opacity, 0.25);
    return traits.diffuseMap.fileName + '|' + traits.bumpMap.fileName;
  };
  EXPECT_EQ(told(), "oak.jpg|grain.jpg");
  // Switched off, the map is no longer told but stays in the material, and is the one still
  // counted at the end.
  material->setBumpMapOnFlag(false);
  EXPECT_EQ(told(), "oak.jpg|");
  material->removeMap(OdDgMaterialPattern::kPatternMap);
  // Removing a map that is gone already does nothing.
  material->removeMap(OdDgMaterialPattern::kPatternMap);
  EXPECT_EQ(told(), "|");
  EXPECT_EQ(material->getMapCount(), 1u);
}

TEST_F(Rendering, EnvironmentsAreReplacedAndRemoved) {
  const OdDgEnvironmentMapTablePtr table = database->getEnvironmentMapTable(kOdDgForWrite);
  const auto named = [](const OdString& name) {
    OdDgEnvironmentSettings environment;
    environment.readEnvironmentXml("<Environment Name=\"" + name + "\"/>");
    return environment;
  };
  for (const char* name : {"Dawn", "Noon", "Dusk"}) table->addEnvironment(named(name));
  // "Dusk" is the name of number 2, so number 0 can't take it.
  EXPECT_THROW(table->setEnvironmentAt(0, named("Dusk")), OdError);
  // Nothing has been removed yet, so 2 is still "Dusk"; the removal of "Dawn" would move the
  // others up.
  table->setEnvironmentAt(2, named("Night"));
  table->removeEnvironment("Dawn");
  const OdDgEnvironmentMapTablePtr copy = table->clone();
  EXPECT_EQ(copy->getEnvironmentCount(), 2u);
  EXPECT_TRUE(copy->hasEnvironment("Noon") && copy->hasEnvironment("Night"));
}

TEST_F(Rendering, HostsMayWantWiresInPlaceOfFaces) {
  const auto services = odNew<OdDgHostAppServices>();
  // Asks for wires; the last check shows that rendering gives faces all the same.
  services->setSolidDrawingFlag(true);
  database->setHostAppServices(services);
  const auto cone = OdDgCone::createObject();
  cone->setCenter2({7, 0, 0});
  cone->setRadius1(2);
  cone->setRadius2(1);
  // The second centre lies along x, so the circles are turned from facing z to facing x.
  cone->setRotation(matrixToQuaternion(OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kYAxis)));
  const auto patch = OdDgBSplineSurface::createObject();
  patch->setNurbsData({2, 2, false, {}}, {2, 2, false, {}},
                      {{0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {4, 4, 0}}, {});
  // Of three rules each way the outer two fall on the edge, which leaves one through the middle.
  patch->setNumberOfURules(3);
  patch->setNumberOfVRules(3);
  const auto model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  model->addElement(cone);
  model->addElement(patch);

  const std::vector<Drawn> outline = drawn(*cone, database);  // seen from above
  ASSERT_EQ(outline.size(), 4u);
  // After the two circles come the sides of the silhouette, which narrow from a half width of 2 to
  // 1.
  EXPECT_TRUE(isNear(outline[2].points, {{0, -2, 0}, {7, -1, 0}}));
  EXPECT_TRUE(isNear(outline[3].points, {{0, 2, 0}, {7, 1, 0}}));
  const std::vector<Drawn> wires = drawn(*patch, database);
  ASSERT_EQ(wires.size(), 3u);  // two rules through the middle, and the edge
  for (size_t i : {0, 1}) EXPECT_TRUE(wires[i].points.at(4).isEqualTo({2, 2, 0}));
  EXPECT_EQ(drawn(*patch, database, kOdGiRender).at(0).kind, Drawn::kFace);
}

TEST_F(Rendering, ASpotLightTellsItsCone) {
  const auto light = OdDgLightSpot::createObject();
  light->initialize();
  light->setOrigin({1, 2, 3});
  light->setGreen(0.5);
  // Too low a value is held to 0, while green, 0.5, becomes 127 and red keeps its full default.
  light->setBlue(-3);
  light->setShadowResolution(100);
  light->OdDgCellHeader::setName("Lamp");
  EXPECT_EQ(light->getSpecialSubType(), OdDgKind::kSpotLight);
  EXPECT_EQ(light->drawableType(), OdGiDrawable::kSpotLight);
  OdGiSpotLightTraits traits;
  light->setAttributes(traits);
  EXPECT_EQ(traits.lightColor, OdCmColor::rgb(255, 127, 0));
  // One unit along x from the origin, the direction of a light that hasn't been turned.
  EXPECT_EQ(traits.target, OdGePoint3d(2, 2, 3));
  EXPECT_EQ(traits.shadows.mapSize, 256);
  EXPECT_NEAR(traits.falloff, 70 * kPi / 180, 1e-12);
  // Traits of another kind of light are refused with an exception.
  OdGiPointLightTraits wrong;
  EXPECT_THROW(light->setAttributes(wrong), OdError_NotThatKindOfClass);
}

TEST_F(Rendering, ACoordinateSystemFollowsTheUnitsAlone) {
  OdByteWriter bytes;
  // Nine numbers of the matrix, row by row, then the origin (1, 2, 3). The first column is (0, 1,
  // 0), so the x axis of the system points along y.
  for (const double v : {0, -1, 0, 1, 0, 0, 0, 0, 1, 1, 2, 3}) bytes.f64(v);
  bytes.u32(0xF9);
  bytes.u32(0);
  OdDgFiler filer{OdByteReader(bytes.bytes)};
  const auto acs = OdDgACS::createObject();
  acs->readFieldsOnly(filer);
  acs->scale(2);
  // A change of units doubles the origin to (2, 4, 6), but this shift must leave it there.
  acs->transformBy(OdGeMatrix3d::translation({9, 9, 9}));
  EXPECT_EQ(acs->getType(), 0);
  EXPECT_EQ(acs->getOrigin(), OdGePoint3d(2, 4, 6));
  EXPECT_EQ(acs->getRotation().axis(0), OdGeVector3d::kYAxis);
}

}  // namespace
