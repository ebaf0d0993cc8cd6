// Terrains of other programs, and made-up ones whose contours a formula tells.
#include <gmock/gmock.h>

#include <QTemporaryDir>
#include <algorithm>
#include <set>
#include <tuple>

#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/materials/OdDgMaterialTable.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/xattributes/OdDgTerrainMeshXAttributes.h"
#include "dgn/source/xattributes/OdDgTerrainXAttributes.h"
#include "kit/graphics/OdGiMaterial.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/dgn/terrain/Terrains.h"
#include "tests/support/dgn.h"
#include "tests/support/samples.h"

namespace {

using Type = OdDgTerrainFeatureType;
using Corners = std::set<std::array<double, 2>>;

// The surfaces as functions of the plan. The contours of pit and hill are circles about the origin
// whose radius is the elevation, up to its sign; those of the saddle are hyperbolas, those of the
// ramp straight lines across x.
double pit(double x, double y) { return std::hypot(x, y); }
double hill(double x, double y) { return -std::hypot(x, y); }
double saddle(double x, double y) { return x * y; }
double ramp(double x, double) { return x / 2; }

// Collects what would be told to the user, so that tests can check both that damage is reported
// and that sound files cause no word.
struct Services : OdDgHostAppServices {
  void warning(const OdString& text) override { warnings += text; }
  QStringList warnings;
};

OdDgTerrainFeature feature(Type type, const OdDgVertexIndices& indices) {
  OdDgTerrainFeature f;
  f.setFeatureType(type);
  f.setVertexIndices(indices);
  return f;
}

// A feature may hold points of its own or indices into the vertices of its surface. Both are
// gathered, so callers need not know which form it has after loading.
Points pointsOf(const OdDgTerrainControlElement& control, uint32_t feature) {
  const OdDgTerrainFeature f = control.getFeature(feature);
  Points points;
  for (const OdGePoint3d& p : f.getPoints()) points.push_back(p);
  for (uint32_t v : f.getVertexIndices()) points.push_back(control.getVertexArray()[int(v)]);
  return points;
}

// By their corners, whatever their numbers are.
std::set<Corners> visibleTriangles(const OdDgTerrainControlElement& control) {
  std::set<Corners> all;
  for (uint32_t i = 0; i < control.getTriangleCount(); ++i) {
    Corners corners;
    // Only x and y count, and a set has no order, so neither height nor winding matters. Two
    // corners in one place become one.
    for (uint32_t v : control.getTriangle(i).vertices)
      corners.insert({control.getVertexArray()[int(v)].x, control.getVertexArray()[int(v)].y});
    if (control.getTriangle(i).visible) all.insert(corners);
  }
  return all;
}

// The raw bytes of the attributes, for comparing elements without interpreting them.
std::vector<OdBinaryData> payloadsOf(const OdDgElement& element) {
  std::vector<OdBinaryData> all;
  for (const XAttributeSetEntry& e : element.xAttributes()->entries()) all.push_back(e.payload);
  return all;
}

// As the XAttributes hold them.
std::vector<TerrainFeatureDescriptionRecord> descriptionsOf(const OdDgElement& control) {
  using Descriptions = OdDgTerrainFeatureDescriptionXAttribute;
  std::vector<TerrainFeatureDescriptionRecord> all;
  for (const auto& x : control.getXAttributes(Descriptions::kHandlerId))
    for (const auto& entry : static_cast<Descriptions&>(*x).entries()) all.push_back(entry);
  return all;
}

// Tests build a terrain in database, or open one from a file, and send it through saveAndOpen to
// compare what comes back. The services are shared by the designs, so their warnings end up in one
// list.
class Terrain : public testing::Test {
 protected:
  Terrain() {
    // Set before the design is initialized, so the services are there for that work as well.
    database->setHostAppServices(&services);
    database->initializeNewDatabase(true);
    model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  }
  std::vector<OdDgTerrainPtr> open(const OdString& path) {
    // The design is kept in opened, because the terrains that are returned still ask it for their
    // controls and ids.
    const OdDgDatabasePtr design = opened.emplace_back(OdDgDatabase::createObject());
    design->setHostAppServices(&services);
    design->readFile(path);
    std::vector<OdDgTerrainPtr> found;
    design->getModelTable()->forEach(kOdDgForRead, [&](OdDgModel& m) {
      m.forEachElement(kOdDgForRead, [&](OdDgElement& e) {
        if (e.isKindOf(OdDgTerrain::rxClass())) found.push_back(static_cast<OdDgTerrain*>(&e));
      });
    });
    return found;
  }
  // The same file is written over again by each call. What is returned belongs to a newly loaded
  // design and not to the one that was saved, so changes to one do not reach the other.
  std::vector<OdDgTerrainPtr> saveAndOpen(OdDgDatabase& design) {
    design.writeFile(folder.filePath("terrain.dgn"));
    return open(folder.filePath("terrain.dgn"));
  }
  // With this part alone.
  template <class Options>
  Options& show(OdDgTerrain& terrain) {
    // The types count from 1. Besides the wanted one, each is switched off, so what is drawn
    // afterwards comes from it alone.
    for (uint32_t type = 1; type <= Options::kTypeCount; ++type)
      terrain.getOptions(type)->setOnFlag(type == Options::kType);
    return terrain.getOptions<Options>();
  }
  OdDgTextStyleTableRecordPtr addTextStyle() {
    const auto style = OdDgTextStyleTableRecord::createObject();
    style->setName("Labels");
    // Elements hold their sizes in UORs. What is drawn comes in working units, so there the text
    // is 0.2 high and 0.1 wide.
    style->setHeight(model->convertWorkingUnitsToUORs(0.2));
    style->setWidth(model->convertWorkingUnitsToUORs(0.1));
    database->getTextStyleTable(kOdDgForWrite)->add(style);
    return style;
  }

  // Members are destroyed from the last to the first: the designs go before the services that they
  // call, and the module, which was there first, goes last.
  DgnModule module;
  OdStaticRxObject<Services> services;
  QTemporaryDir folder;
  OdDgDatabasePtr database = OdDgDatabase::createObject();
  std::vector<OdDgDatabasePtr> opened;
  OdDgModelPtr model;
};

TEST_F(Terrain, ThoseOfOthersAgreeWithTheirSummariesAndRanges) {
  REQUIRE_SAMPLE(path, "dgn/terrains.dgn");
  const auto terrains = open(path);
  ASSERT_EQ(terrains.size(), 9u);
  for (const OdDgTerrainPtr& terrain : terrains) {
    const auto control = terrain->openControl();
    ASSERT_TRUE(control);
    EXPECT_EQ(control->getTerrainId(), terrain->elementId());
    const auto summary = control->findXAttribute<OdDgTerrainInfoXAttribute>();
    // The third info word holds the number of triangles as the writing program counted them.
    EXPECT_EQ(control->getTriangleCount(), summary->getInfoWord(3));
    for (const XAttributeSetEntry& e : control->xAttributes()->entries()) {
      if (e.handlerId != summary->kHandlerId) continue;
      // The attribute is read and written again, and must give the very bytes that it came from.
      OdByteWriter written;
      summary->writeData(written);
      EXPECT_EQ(written.bytes, std::vector<uint8_t>(e.payload.begin(), e.payload.end()));
    }
    // Counts along with the descriptions: the features of a control stand in the order of their
    // records.
    uint32_t feature = 0;
    for (const auto& stored : descriptionsOf(*control)) {
      // The hull has no segments: it is the boundary.
      const bool isHull = Type(stored.featureType) == Type::kOther && !stored.stateFlag;
      EXPECT_EQ(int(pointsOf(*control, feature++).size()), isHull ? 0 : stored.count);
    }

    const std::vector<Drawn> boundary = drawn(*terrain, terrain->database());
    ASSERT_EQ(boundary.size(), 1u);
    OdGeExtents3d range, inPlan;
    terrain->getElementRange(range);
    // What is drawn is larger than the element's range by the unit factor, which has to be divided
    // out before they can be compared.
    for (const OdGePoint3d& p : boundary[0].points)
      inPlan.addPoint(OdGePoint3d() + p.asVector() / terrain->getUnitFactor());
    EXPECT_TRUE(inPlan.min.convert2d().isEqualTo(range.min.convert2d(), 3));
    EXPECT_TRUE(inPlan.max.convert2d().isEqualTo(range.max.convert2d(), 3));
  }
}

TEST_F(Terrain, ThoseOfOthersKeepTheirBytesUntilTheyChangeAndTheirContentAfterwards) {
  REQUIRE_SAMPLE(path, "dgn/terrains.dgn");
  // Loaded twice: one to change, the other to compare with.
  const auto original = open(path), changed = open(path);
  // Saved before anything is changed, so the bytes have to be the same as in the file.
  const auto untouched = saveAndOpen(*changed.at(0)->database());
  ASSERT_EQ(untouched.size(), original.size());
  for (size_t i = 0; i < original.size(); ++i) {
    EXPECT_TRUE(payloadsOf(*untouched[i]) == payloadsOf(*original[i]));
    EXPECT_TRUE(payloadsOf(*untouched[i]->openControl()) ==
                payloadsOf(*original[i]->openControl()));
    const auto control = changed[i]->openControl(kOdDgForWrite);
    // Puts back what is there. The surface stays the same but counts as changed, so it is written
    // anew instead of being passed through.
    control->setTriangle(0, control->getTriangle(0));
    control->addFeature(feature(Type::kBreakLine, {0, 1}));
    changed[i]
        ->elementId()
        .openElement(kOdDgForWrite)
        ->transformBy(OdGeMatrix3d::translation({1, 0, 0}));
  }
  const auto rewritten = saveAndOpen(*changed[0]->database());
  for (size_t i = 0; i < original.size(); ++i) {
    const auto before = original[i]->openControl(), after = rewritten.at(i)->openControl();
    EXPECT_TRUE(visibleTriangles(*after) == visibleTriangles(*before));
    // A move changes the transformation and nothing else.
    const auto was = payloadsOf(*original[i]), is = payloadsOf(*rewritten[i]);
    const auto isGone = [&](const OdBinaryData& p) { return !std::count(is.begin(), is.end(), p); };
    // Exactly one payload of the terrain may be missing from the new list, the one with the
    // transformation.
    EXPECT_EQ(std::count_if(was.begin(), was.end(), isGone), 1);
    ASSERT_EQ(after->getFeatureCount(), before->getFeatureCount() + 1);
    const auto theirs = descriptionsOf(*before), ours = descriptionsOf(*after);
    // The added break line comes last, so the former features keep their numbers and can be
    // compared one by one.
    for (uint32_t f = 0; f < before->getFeatureCount(); ++f) {
      EXPECT_EQ(pointsOf(*after, f).size(), pointsOf(*before, f).size());
      const auto told = [](const TerrainFeatureDescriptionRecord& d) {
        return std::tuple(d.storedState, d.storedType, d.count, d.id, d.userTag);
      };
      EXPECT_EQ(told(ours.at(f)), told(theirs.at(f)));
    }
  }
  // Neither loading nor saving these terrains gave a reason for a warning.
  EXPECT_THAT(services.warnings, testing::IsEmpty());
}

TEST_F(Terrain, SurfacesFeaturesAndOptionsSurviveASave) {
  const auto terrain = addTerrain(*model, 2, pit);
  {
    const auto control = terrain->openControl(kOdDgForWrite);
    control->setName("Quarry");
    // The higher number goes first, so that 6 still names the triangle that is meant.
    control->removeTriangle(20);  // a gap within
    control->removeTriangle(6);   // and the only triangle of a corner
    const auto [a, b, c] = control->getTriangle(0).vertices;
    // Swaps two corners and so turns the triangle over. Its corners must come back all the same.
    control->setTriangle(0, {{a, c, b}});
    control->addFeature(feature(Type::kBreakLine, {10, 11, 16}));
    // Vertex 4, at (2, -2), has just lost its only triangle. It must be kept because the feature
    // names it.
    control->addFeature(feature(Type::kOther, {4}));
    // Runs clockwise around the square from (-2, 1) to (-1, 2), closed by its first vertex.
    control->addFeature(feature(Type::kHole, {15, 20, 21, 16, 15}));
    OdDgTerrainFeature own = feature(Type::kContour, {1, 2});
    // The vertices go in along with the mark, and the points at (-1, -2) and (0, -2) must still be
    // told after loading.
    own.setCorrupted(true, control->getVertexArray());
    control->addFeature(own);
  }
  auto& minor = terrain->getOptions<OdDgTerrainOptionsMinorContour>();
  minor.setInterval(0.25);
  // Beyond the limit: it comes back as 5.
  minor.setSmoothingFactor(11);
  terrain->getOptions<OdDgTerrainOptionsSourceVertices>().setPrefix("H");
  std::set<Corners> expected = visibleTriangles(*terrain->openControl());
  // The hole hides the two triangles of its square after loading. Erasing them here also proves,
  // by the count of 2, that they were visible before.
  ASSERT_EQ(
      expected.erase({{-2, 1}, {-1, 1}, {-1, 2}}) + expected.erase({{-2, 1}, {-1, 2}, {-2, 2}}),
      2u);

  const auto back = saveAndOpen(*database).at(0);
  const auto control = back->openControl();
  EXPECT_EQ(control->getName(), "Quarry");
  EXPECT_EQ(visibleTriangles(*control), expected);
  EXPECT_TRUE(isNear(pointsOf(*control, 0), {{-2, 0, 2}, {-1, 0, 1}, {-1, 1, pit(1, 1)}}));
  EXPECT_TRUE(isNear(pointsOf(*control, 1), {{2, -2, pit(2, 2)}}));
  // The second point is now (-1, 1) where it was (-2, 2), so the hole runs the other way round.
  EXPECT_EQ(pointsOf(*control, 2).at(1).x, -1);  // counter-clockwise now
  EXPECT_TRUE(control->getFeature(3).isCorrupted());
  EXPECT_TRUE(isNear(pointsOf(*control, 3), {{-1, -2, pit(1, 2)}, {0, -2, 2}}));
  EXPECT_DOUBLE_EQ(back->getOptions<OdDgTerrainOptionsMinorContour>().getInterval(), 0.25);
  EXPECT_EQ(back->getOptions<OdDgTerrainOptionsMinorContour>().getSmoothingFactor(), 5u);
  EXPECT_EQ(back->getOptions<OdDgTerrainOptionsSourceVertices>().getPrefix(), "H");
  // The prefix belongs to the source vertices alone and must not turn up in options that have a
  // field of the same kind.
  EXPECT_EQ(back->getOptions<OdDgTerrainOptionsTriangleVertices>().getPrefix(), "");
}

TEST_F(Terrain, AGapOfThreeSidesBecomesAVoid) {
  const auto control = addTerrain(*model, 2, pit)->openControl(kOdDgForWrite);
  // An inner triangle, so that the gap has three edges just like a triangle that is there.
  // Something has to tell them apart in the file, and that is a void.
  control->removeTriangle(10);
  const std::set<Corners> expected = visibleTriangles(*control);
  const auto back = saveAndOpen(*database).at(0)->openControl();
  EXPECT_EQ(visibleTriangles(*back), expected);
  EXPECT_EQ(back->getFeature(0).getFeatureType(), Type::kVoid);
}

// Whichever triangles of a grid are left: lone ones, fans, parts that touch at a corner.
TEST_F(Terrain, EveryPartOfAGridComesBackAsItWas) {
  // The bits of left say which of the 8 triangles stay: 5, with bits 0 and 2, keeps the triangles
  // 0 and 2. It starts at 1 because 0 would leave no surface.
  for (int left = 1; left < 256; ++left) {
    const auto terrain = addTerrain(*model, 1, pit);
    const auto control = terrain->openControl(kOdDgForWrite);
    // Counts from 7 down to 0. Removing a triangle moves those behind it, so the numbers still to
    // come have to be the lower ones.
    for (uint32_t i = 8; i--;)
      if (!(left >> i & 1)) control->removeTriangle(i);
    const auto back = saveAndOpen(*database).at(0)->openControl();
    EXPECT_EQ(visibleTriangles(*back), visibleTriangles(*control)) << left;
    // A gap of three sides comes back as a hidden triangle with a void around it, so the count
    // grows by one for each feature.
    EXPECT_EQ(back->getTriangleCount(), control->getTriangleCount() + back->getFeatureCount());
    // Both elements have to go, or the next round would find this terrain first in the file.
    terrain->erase();
    control->erase();
  }
}

TEST_F(Terrain, CopiesAndSavesLeaveTheSurfaceAsItIs) {
  const auto control = addTerrain(*model, 1, pit)->openControl(kOdDgForWrite);
  // The triangle uses the first three. The fourth and fifth belong to nothing.
  const OdGePoint3dArray vertices{{3, 0, 0}, {2, 1, 0}, {1, 0, 0}, {0, 1, 0}, {9, 9, 9}};
  control->setVertices(vertices);
  control->addTriangle({{0, 1, 2}});
  EXPECT_EQ(OdDgTerrainControlElementPtr(control->clone())->getVertexArray(), vertices);
  saveAndOpen(*database);
  // Saving may leave out the unused vertices in the file, but not in the surface at hand: its
  // numbers must still hold for the feature that is added next.
  EXPECT_EQ(control->getVertexArray(), vertices);
  // What comes afterwards still names the vertices that it means.
  control->addFeature(feature(Type::kBreakLine, {0, 1}));
  const auto back = saveAndOpen(*database).at(0)->openControl();
  // In the file the two unused vertices are gone, and the indices of the feature fit those that
  // are left.
  EXPECT_EQ(back->getVertexArray().size(), 3);
  EXPECT_TRUE(isNear(pointsOf(*back, 0), {{3, 0, 0}, {2, 1, 0}}));
}

TEST_F(Terrain, CornersInOnePlaceCostNothingElse) {
  const auto terrain = addTerrain(*model, 1, pit);
  const auto control = terrain->openControl(kOdDgForWrite);
  OdGePoint3dArray vertices = control->getVertexArray();
  const uint32_t count = control->getTriangleCount();
  std::vector<OdDgTerrainTriangle> triangles;
  // Noted down because setVertices discards the triangles, which are added again below.
  for (uint32_t i = 0; i < count; ++i) triangles.push_back(control->getTriangle(i));
  // The grid has the vertices 0 to 8, so this is number 9, in the same place as 0.
  vertices.append(vertices.first());
  control->setVertices(vertices);
  for (const OdDgTerrainTriangle& t : triangles) control->addTriangle(t);
  // Two of its corners coincide, so it has no area.
  control->addTriangle({{0, 9, 1}});
  // With a height of 0 the surface is squeezed into a plane; it still has to be drawn as one
  // piece.
  for (double height : {1.0, 0.0}) {  // and flattened
    terrain->setTransformation(OdGeMatrix3d::scaling(OdGeScale3d(1, 1, height)));
    EXPECT_EQ(drawn(*terrain, database).size(), 1u);
  }
}

TEST_F(Terrain, AVoidHidesNothingBesideItself) {
  const auto control = addTerrain(*model, 1, pit)->openControl(kOdDgForWrite);
  // Three of the four squares; across the inner corner lies a triangle of the fourth.
  control->addFeature(feature(Type::kVoid, {0, 1, 2, 5, 4, 7, 6, 3, 0}));
  // Divides the last square along the other diagonal, from 5 to 7, where the grid has it from 4 to
  // 8.
  control->setTriangle(6, {{4, 5, 7}});
  control->setTriangle(7, {{5, 8, 7}});
  const auto back = saveAndOpen(*database).at(0)->openControl();
  // Hidden triangles are kept: eight are there, and two of them are seen.
  EXPECT_EQ(back->getTriangleCount(), 8u);
  EXPECT_EQ(visibleTriangles(*back),
            (std::set<Corners>{{{0, 0}, {1, 0}, {0, 1}}, {{1, 0}, {1, 1}, {0, 1}}}));
}

TEST_F(Terrain, TheOutsideOfThreeSidesIsNoTriangle) {
  // Both surfaces have an outline of three edges, the fan around vertex 3 in its middle. Followed
  // from outside, that outline looks like one more triangle, which would raise the count and face
  // downwards.
  const std::vector<OdDgTerrainTriangle> lone{{{0, 1, 2}}},
      fan{{{0, 1, 3}}, {{1, 2, 3}}, {{2, 0, 3}}};
  const auto terrain = addTerrain(*model, 1, pit);
  for (const auto& triangles : {lone, fan}) {
    const auto control = terrain->openControl(kOdDgForWrite);
    // Also discards the triangles of the round before, so the fan does not come on top of the lone
    // one.
    control->setVertices({{0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {1, 1, 1}});
    for (const OdDgTerrainTriangle& t : triangles) control->addTriangle(t);
    // Four vertices have the numbers 0 to 3, so 4 is refused.
    EXPECT_THROW(control->addTriangle({{0, 1, 4}}), OdError);
    const auto back = saveAndOpen(*database).at(0)->openControl();
    EXPECT_EQ(back->getTriangleCount(), triangles.size());
    EXPECT_EQ(visibleTriangles(*back), visibleTriangles(*control));
    for (const OdGeVector3d& normal : back->getVertexNormals()) EXPECT_GT(normal.z, 0);
  }
}

TEST_F(Terrain, AnUprightTriangleComesBackOnce) {
  const auto control = addTerrain(*model, 1, pit)->openControl(kOdDgForWrite);
  // The vertices 3 and 5 differ in height alone: seen from above, their triangle is a mere line
  // and has no inside.
  control->setVertices({{0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {9, 0, 0}, {9, 4, 0}, {9, 0, 5}});
  control->addTriangle({{0, 1, 2}});
  control->addTriangle({{3, 4, 5}});
  EXPECT_EQ(saveAndOpen(*database).at(0)->openControl()->getTriangleCount(), 2u);
}

TEST_F(Terrain, DamagedLinksCostTheirTrianglesAndAreTold) {
  addTerrain(*model, 2, pit)->openControl(kOdDgForWrite)->setName("Quarry");
  const auto control = saveAndOpen(*database).at(0)->openControl(kOdDgForWrite);
  const auto edges = control->findXAttribute<OdDgTerrainEdgesXAttribute>();
  // The first edge gets a link to 1000000, far beyond the edges of a grid of 32 triangles.
  // Following it unchecked would leave the table.
  edges->setAt(0, {{0, 1000000, 0}, {1, 1, 1}});
  control->replaceXAttribute(edges);
  const auto back = saveAndOpen(*control->database()).at(0)->openControl();
  // Some triangles are lost, but fewer than 8 of the 32: the damage stays near the broken edge.
  EXPECT_THAT(back->getTriangleCount(), testing::AllOf(testing::Lt(32u), testing::Gt(24u)));
  EXPECT_THAT(services.warnings,
              testing::ElementsAre("The terrain \"Quarry\" is damaged: parts of it are missing"));
}

TEST_F(Terrain, ACloneBringsItsSurfaceAlongAndMovesWithoutTheOriginal) {
  const auto terrain = addTerrain(*model, 2, pit);
  const OdDgDatabasePtr other = OdDgDatabase::createObject();
  other->initializeNewDatabase(true);
  const auto mapping = OdDgIdMapping::createObject();
  // Only the terrain is named. Its surface is an element of its own and has to be brought along by
  // the cloning, or openControl would find nothing.
  database->cloneElementsToOwnerId({terrain->elementId()}, other->getActiveModelId(), *mapping);
  const auto clone = saveAndOpen(*other).at(0)->elementId().open<OdDgTerrain>(kOdDgForWrite);
  ASSERT_TRUE(clone->openControl());
  clone->transformBy(OdGeMatrix3d::translation({10, 0, 0}));
  OdGeExtents3d extents;
  clone->getGeomExtents(extents);
  // The grid reaches from -2 to 2 and is moved by 10, so it begins at 8. The original still begins
  // at -2.
  EXPECT_TRUE(extents.min.isEqualTo({8, -2, 0}, 1e-9));
  terrain->getGeomExtents(extents);
  EXPECT_TRUE(extents.min.isEqualTo({-2, -2, 0}, 1e-9));
}

TEST_F(Terrain, TheSurfaceFollowsItsTerrainButNoCopyOfThat) {
  const auto terrain = addTerrain(*model, 1, pit);
  const OdGeMatrix3d way = OdGeMatrix3d::translation({10, 0, 0});
  // Where the surface puts its origin, times the unit factor, to compare it with the distance of
  // the move.
  const auto placeOfSurface = [&] {
    return (terrain->openControl()->getTransformation() * OdGePoint3d()).x *
           terrain->getUnitFactor();
  };
  // The clone still refers to the same surface. If moving it moved the surface too, the original
  // would be torn away from its place.
  OdDgElementPtr(terrain->clone())->transformBy(way);
  EXPECT_NEAR(placeOfSurface(), 0, 1e-9);
  terrain->transformBy(way);
  EXPECT_NEAR(placeOfSurface(), 10, 1e-9);
  // It works in the other direction as well: a transformation that is set on the surface reaches
  // its terrain.
  terrain->openControl(kOdDgForWrite)->setTransformation({});
  EXPECT_TRUE(terrain->getTransformation().isIdentity());
}

TEST_F(Terrain, ACopyOfASurfaceReplacesAllOfTheFormerOne) {
  const auto small = addTerrain(*model, 1, pit)->openControl(kOdDgForWrite);
  small->setIntegerSetting(7);
  small->setRealSetting(2.5);
  const auto large = addTerrain(*model, 3, hill)->openControl(kOdDgForWrite);
  // Something that the small surface lacks: after the copy no feature may be left over.
  large->addFeature(feature(Type::kBreakLine, {40, 41}));
  recordOf(*large);
  large->copyFrom(small);
  // The second terrain in the file is the one whose surface was copied over.
  const auto back = saveAndOpen(*database).at(1)->openControl();
  EXPECT_EQ(visibleTriangles(*back), visibleTriangles(*small));
  EXPECT_EQ(back->getFeatureCount(), 0u);
  EXPECT_EQ(back->getIntegerSetting(), 7);
  EXPECT_EQ(back->getRealSetting(), 2.5);
}

TEST_F(Terrain, OptionsAreCopiedWhole) {
  const auto from = addTerrain(*model, 1, pit), to = addTerrain(*model, 1, pit);
  from->getOptions<OdDgTerrainOptionsTriangles>().setMaterialId(77);
  from->getOptions<OdDgTerrainOptionsFlowArrows>().setCellName("Arrow");
  from->getOptions<OdDgTerrainOptionsLowPoints>().setSuffix("m");
  from->getOptions<OdDgTerrainOptionsLowPoints>().setLowPointThreshold(2);
  from->getOptions<OdDgTerrainOptionsMajorContour>().setDepressionColor(4);
  for (uint32_t type = 1; type <= OdDgTerrainOptions::kTypeCount; ++type) {
    // A different weight for each type, so that options copied to the wrong place would show. The
    // bytes of the whole payload are compared, including the values set above.
    from->getOptions(type)->setLineWeight(type);
    to->setOptions(from->getOptions(type));
    EXPECT_TRUE(to->getOptions(type)->store()->getPayload() ==
                from->getOptions(type)->store()->getPayload())
        << type;
  }
}

TEST_F(Terrain, TrianglesHaveTheirMaterialAndDisplayStyle) {
  const auto grass = OdDgMaterialTableRecord::createObject();
  grass->setName("Grass");
  OdDgMaterialPattern& map = grass->editParameters().maps.emplace_back();
  map.mapType = map.kPatternMap;
  map.fileName = "grass.jpg";
  // With an active pattern map the material needs a mapper, which is looked for among the traits
  // at the end.
  map.isOn = true;
  database->getMaterialTable(kOdDgForWrite)->add(grass);
  const auto style = OdDgDisplayStyleTableRecord::createObject();
  style->setName("Smooth");
  style->setEntryId(4);
  database->addNonModelElement(style);
  auto& triangles = show<OdDgTerrainOptionsTriangles>(*addTerrain(*model, 1, pit));
  // The material is told by its handle, but the display style by its entry number, which is why
  // that was set to 4 above.
  triangles.setMaterialId(grass->elementId().getHandle());
  triangles.setDisplayStyleEntryId(4);

  // Both come along into another design.
  const OdDgDatabasePtr other = OdDgDatabase::createObject();
  other->initializeNewDatabase(true);
  OdDgIdMapping mapping;
  // The clone is made from a terrain that was loaded, so its links are those that came through a
  // file.
  const auto first = saveAndOpen(*database).at(0);
  first->database()->cloneElementsToOwnerId({first->elementId()}, other->getActiveModelId(),
                                            mapping);
  // First the terrain in its own design, then its clone after a save. Each looks its material and
  // style up in the design it is in, so the clone passes only if both were cloned and its links
  // lead to them.
  for (const auto& terrain : {first, saveAndOpen(*other).at(0)}) {
    const std::vector<Drawn> all = drawn(*terrain, terrain->database(), kOdGiRender);
    ASSERT_EQ(all.size(), 1u);
    const auto material =
        OdDgElementId::from(all[0].traits.material).open<OdDgMaterialTableRecord>();
    const auto look =
        OdDgElementId::from(all[0].traits.visualStyle).open<OdDgDisplayStyleTableRecord>();
    ASSERT_TRUE(material && look);
    EXPECT_EQ(material->getName(), "Grass");
    EXPECT_EQ(look->getName(), "Smooth");
    EXPECT_TRUE(OdGiMapper::cast(all[0].traits.mapper));
  }
}

TEST_F(Terrain, EachKindOfFeatureIsShownByItsOwnOptions) {
  const auto terrain = addTerrain(*model, 2, ramp);
  const auto control = terrain->openControl(kOdDgForWrite);
  const std::pair<Type, uint32_t> kinds[] = {
      {Type::kBreakLine, OdDgTerrainOptions::kSourceBreakLine},
      {Type::kHole, OdDgTerrainOptions::kSourceHole},
      {Type::kVoid, OdDgTerrainOptions::kSourceVoid},
      {Type::kIsland, OdDgTerrainOptions::kSourceIsland},
      {Type::kContour, OdDgTerrainOptions::kSourceContour}};
  // A feature of each kind across one row of the grid, from its first vertex to its fifth. The
  // ramp raises it from -1 at x = -2 to 1 at x = 2.
  for (uint32_t row = 0; row < 5; ++row)
    control->addFeature(feature(kinds[row].first, {5 * row, 5 * row + 4}));
  for (uint32_t row = 0; row < 5; ++row) {
    // Switches off the other options first and then the triangles as well, so nothing is on but
    // what the next line adds.
    show<OdDgTerrainOptionsTriangles>(*terrain).setOnFlag(false);
    terrain->getOptions(kinds[row].second)->setOnFlag(true);
    const std::vector<Drawn> all = drawn(*terrain, database);
    ASSERT_EQ(all.size(), 1u);
    EXPECT_TRUE(isNear(all[0].points, {{-2, row - 2.0, -1}, {2, row - 2.0, 1}})) << row;
  }

  // Source vertices are those that no line has, unless they are given as points too.
  EXPECT_EQ(control->getSourceVertexPoints().size(), 25 - 10);
  // Vertex 5 also begins the line of the second row. Given as a point it counts nevertheless: the
  // three lines left use 6 of the 25 vertices, and 1 comes back, which makes 20.
  control->setFeature(0, feature(Type::kPoints, {5}));
  control->removeFeature(4);
  EXPECT_EQ(control->getSourceVertexPoints().size(), 25 - 6 + 1);
}

TEST_F(Terrain, ContoursLieWhereTheFormulaPutsThem) {
  const struct {
    double (*elevation)(double, double);
    double interval, tolerance;
    int closed, depressions;
  } cases[] = {{pit, 3, 0.1, 3, 3}, {hill, 3, 0.1, 3, 0}, {saddle, 7.5, 0.26, 0, 0}};
  for (const auto& c : cases) {
    const auto control = addTerrain(*model, 10, c.elevation)->openControl();
    OdArray<uint8_t> depressions;
    const auto contours =
        control->getMajorContours(control->getVertexArray(), depressions, c.interval);
    ASSERT_GT(contours.size(), 3);
    int closed = 0;
    for (const OdGePoint3dArray& line : contours) {
      OdGePoint2dArray plan;
      for (const OdGePoint3d& p : line) {
        EXPECT_NEAR(c.elevation(p.x, p.y), p.z, c.tolerance);
        EXPECT_EQ(std::remainder(p.z, c.interval), 0);
        plan.append(p.convert2d());
      }
      // Open contours run from left to right.
      EXPECT_LE(line.first().x, line.last().x);
      if (line.first() != line.last() || c.elevation == saddle) continue;
      ++closed;
      // Twice the area of a circle is 2 * pi * r * r, and r is the elevation, up to its sign. The
      // ratio is negative for clockwise lines, and not quite -1 because the chords cut the circle
      // short.
      EXPECT_NEAR(odDgDoubleArea(plan) / (k2Pi * line[0].z * line[0].z), -1, 0.06);  // clockwise
    }
    EXPECT_EQ(closed, c.closed);
    EXPECT_EQ(std::count(depressions.begin(), depressions.end(), 1), c.depressions);
    EXPECT_EQ(control->getLowPoints(0.5).contains({0, 0, 0}), c.elevation == pit);
    // The nearest neighbours of the pit's lowest point are 1 higher. That is more than a threshold
    // of 0.5 but not more than 1.
    EXPECT_FALSE(control->getLowPoints(1).contains({0, 0, 0}));
    EXPECT_EQ(control->getHighPoints().contains({0, 0, 0}), c.elevation == hill);
  }
}

TEST_F(Terrain, MinorContoursLeaveOutTheMajorOnes) {
  const auto terrain = addTerrain(*model, 6, ramp);
  terrain->getOptions<OdDgTerrainOptionsMajorContour>().setInterval(3);
  show<OdDgTerrainOptionsMinorContour>(*terrain);
  std::vector<double> elevations;
  for (const Drawn& d : drawn(*terrain, database)) {
    // On this ramp a whole elevation z lies at x = 2 * z, right on a column of 13 vertices, where
    // both triangles beside an edge find the same piece.
    EXPECT_EQ(d.points.size(), 13u);  // each edge once, though two triangles have it
    elevations.push_back(d.points[0].z);
  }
  // From -3 to 3, with -3, 0 and 3 left out as major contours.
  EXPECT_THAT(elevations, testing::ElementsAre(-2, -1, 1, 2));
}

TEST_F(Terrain, SmoothedContoursStayNearTheirCircles) {
  const auto terrain = addTerrain(*model, 10, pit);
  auto& major = show<OdDgTerrainOptionsMajorContour>(*terrain);
  // The next multiple, 15.4, is beyond the corners of the grid at 14.1, so a single circle is
  // drawn.
  major.setInterval(7.7);
  major.setDepressionColor(5);
  for (uint32_t smoothing : {major.kByChords, major.kByTangents}) {
    major.setSmoothingType(smoothing);
    const std::vector<Drawn> all = drawn(*terrain, database);
    ASSERT_EQ(all.size(), 1u);
    EXPECT_EQ(all[0].kind, Drawn::kCurve);
    // The circle runs around the bottom of the pit and therefore takes the colour of depressions.
    EXPECT_EQ(all[0].traits.color, odDgColor(database, 5));
    EXPECT_TRUE(all[0].points.front().isEqualTo(all[0].points.back(), 1e-9));
    for (const OdGePoint3d& p : all[0].points) EXPECT_NEAR(pit(p.x, p.y), 7.7, 0.1);
  }
  // A type that is neither of the two draws no contour at all.
  major.setSmoothingType(4);
  EXPECT_TRUE(drawn(*terrain, database).empty());
}

TEST_F(Terrain, LabelsStandInGapsOfTheirContour) {
  // Elevations run from 0.25 to 0.75, so the one contour is that of 0.5, along y = 0 from x = -2
  // to 2.
  const auto terrain = addTerrain(*model, 2, [](double, double y) { return y / 8 + 0.5; });
  auto& major = show<OdDgTerrainOptionsMajorContour>(*terrain);
  major.setInterval(0.5);
  major.setTextFlag(true);
  major.setTextInterval(2);
  major.setTextStyleEntryId(addTextStyle()->getEntryId());
  const std::vector<Drawn> all = drawn(*terrain, database);
  ASSERT_EQ(all.size(), 3u);
  EXPECT_TRUE(all[0].points.back().isEqualTo({0, 0, 0.5}, 1e-9));
  // The label comes after 2 units of line, at x = 0. Three characters of 0.1 and a margin of 0.05
  // on either side leave a gap of 0.4.
  EXPECT_TRUE(all[1].points.front().isEqualTo({0.4, 0, 0.5}, 1e-9));
  EXPECT_EQ(all[2].text, ".50");
  // The second point lies one unit along the direction of writing. The text begins after its
  // margin and half its height of 0.2 below the line, so the contour runs through its middle.
  EXPECT_TRUE(isNear(all[2].points, {{0.05, -0.1, 0.5}, {1.05, -0.1, 0.5}}));
}

TEST_F(Terrain, PointsShowLabelsAndCells) {
  const auto terrain = addTerrain(*model, 2, [](double x, double y) { return hill(x, y) + 12.5; });
  const auto style = addTextStyle();
  // Adds a filled polygon behind the text, the second of the three pieces expected below.
  style->setBackground(true);
  const auto cell = OdDgSharedCellDefinition::createObject();
  const auto line = OdDgLine3d::createObject();
  line->setEndPoint({model->convertWorkingUnitsToUORs(1), 0, 0});
  cell->setName("Summit");
  database->addNonModelElement(cell);
  cell->add(line);
  auto& high = show<OdDgTerrainOptionsHighPoints>(*terrain);
  high.setDisplayMode(high.kCell);
  high.setCellName("Summit");
  high.setScale({2, 1, 1});
  high.setTextFlag(true);
  high.setPrefix("H");
  high.setTextStyleEntryId(style->getEntryId());
  const std::vector<Drawn> all = drawn(*terrain, database);
  ASSERT_EQ(all.size(), 3u);
  // The cell's line of 1 is doubled by the first number of the scale and starts on the summit.
  EXPECT_TRUE(isNear(all[0].points, {{0, 0, 12.5}, {2, 0, 12.5}}));
  EXPECT_EQ(all[1].kind, Drawn::kPolygon);
  EXPECT_EQ(all[2].text, "H12.50000");
  // The style's height of 0.2, doubled like the cell.
  EXPECT_NEAR(all[2].style.textSize, 0.4, 1e-9);
  database->getSharedCellDefinitionTable()->scale(0.25);
  // The cell is still drawn 2 long, although the definitions of the design were scaled in between.
  EXPECT_TRUE(isNear(drawn(*terrain, database).at(0).points, {{0, 0, 12.5}, {2, 0, 12.5}}));

  // A letter has its middle on the point.
  high.setDisplayMode(high.kCharacter);
  high.setSymbolCharacter('X');
  high.setTextFlag(false);
  const Drawn letter = drawn(*terrain, database).back();
  EXPECT_EQ(letter.text, "X");
  // Half of the doubled size to the left and below: 0.1 of a width of 0.2, and 0.2 of a height of
  // 0.4. The tolerance across is wider than the one upwards.
  EXPECT_NEAR(letter.points[0].x, -0.1, 0.05);
  EXPECT_NEAR(letter.points[0].y, -0.2, 1e-9);

  const auto level = OdDgLevelTableRecord::createObject();
  level->setName("Frozen");
  level->setIsFrozenFlag(true);
  // Added before its number is asked for, as the table gives it.
  database->getLevelTable(kOdDgForWrite)->add(level);
  high.setLevelEntryId(level->getEntryId());
  EXPECT_TRUE(drawn(*terrain, database).empty());
}

TEST_F(Terrain, FlowArrowsPointDownhill) {
  // Flat for x below 0 and rising by 1 in 1 beyond, so four of the eight triangles slope.
  const auto terrain = addTerrain(*model, 1, [](double x, double) { return std::max(x, 0.0); });
  auto& arrows = show<OdDgTerrainOptionsFlowArrows>(*terrain);
  const std::vector<Drawn> all = drawn(*terrain, database);
  // Each arrow is drawn in three pieces.
  ASSERT_EQ(all.size(), 4u * 3);  // none on the flat half
  // The first piece is the shaft, of length 1, pointing towards smaller x and down the slope.
  EXPECT_TRUE(
      (all[0].points[1] - all[0].points[0]).isEqualTo(OdGeVector3d(-1, 0, -1).normal(), 1e-9));
  arrows.setDisplayMode(arrows.kCharacter);
  arrows.setSymbolCharacter('>');
  // As characters the arrows are one piece each, so the fourth belongs to the last sloping
  // triangle.
  EXPECT_EQ(drawn(*terrain, database).at(3).text, ">");
}

}  // namespace
