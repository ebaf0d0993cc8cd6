/*
 * Builds small model streams in memory, or reads sample files, runs the DWF importer on them and
 * checks the drawing that results. A stream is packed as the one graphics resource of an eModel
 * section and imported into a new database. The checks then walk from model space down through
 * block references, multiplying the transforms on the way, so that they can compare places in
 * model space as well as in a block. Free functions measure the meshes by their points, their area
 * and the edges that are seen. A test has to import before it looks at the drawing, and a further
 * import replaces that drawing.
 */
#include <gmock/gmock.h>

#include <set>

#include "dwfimport/DwfImport.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbMeshes.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbSolid.h"
#include "kit/database/OdDbSpline.h"
#include "kit/database/OdDbText.h"
#include "kit/geometry/OdGeCurve3d.h"
#include "kit/runtime/OdRxSystemServices.h"
#include "tests/kit/dwf/HsfBuilder.h"
#include "tests/kit/dwf/PackageBuilder.h"
#include "tests/support/samples.h"

namespace {

using testing::ElementsAre;

// Holds the drawing of the latest import. The pointer is null before the first one, so the
// collecting methods need an import ahead of them.
class DwfModels : public testing::Test {
 protected:
  // Takes the bytes of a whole DWF file. Some tests call this in a loop, so the initialising calls
  // are repeated and each round gets a new database. A result other than 0 is recorded as a
  // failure, but the test goes on with what has arrived.
  void import(std::vector<uint8_t> file) {
    odInitialize();
    odDbInitialize();
    odrxAddStaticModules(TD_DWF_IMPORT::kDwfImportModules);
    db = OdDbDatabase::create(OdDbDatabase::kEnglish);
    const auto importer = TD_DWF_IMPORT::createDwfImporter();
    importer->properties()->putAt("Database", db);
    importer->properties()->putAt("Stream", odNew<OdMemoryStream>(std::move(file)));
    EXPECT_EQ(importer->import(), 0);
  }
  // Wraps a model stream in the smallest package used here: manifest.xml names the descriptor
  // d.xml, and that names m.w3d as the 3d graphics. The href values must match the names of the
  // entries.
  void import(const HsfBuilder& model) {
    // Kept in a local because begin and end below must come from one and the same vector.
    const std::vector<uint8_t> stream = model.stream();
    import(packDwf(
        {{"manifest.xml",
          "<Manifest><Section type='com.autodesk.dwf.eModel' name='m' title='M'>"
          "<Resource role='descriptor' href='d.xml'/></Section></Manifest>"},
         {"d.xml", "<Page><GraphicResource role='3d streaming graphics' href='m.w3d'/></Page>"},
         { "m.w3d",
           { stream.begin(),
             stream.end() } }}));
  }

  // An entity with the product of the block transforms above it. The pointer belongs to the
  // drawing in db, so it must not be used after the next import.
  template <class T>
  struct Placed {
    const T* entity;
    OdGeMatrix3d place;  // in the model space
    std::string block;
  };
  // Goes depth first, in the order in which the blocks list their entities. An entity in a block
  // that is referenced twice is found twice, with a different place each time.
  template <class T>
  std::vector<Placed<T>> all() const {
    std::vector<Placed<T>> found;
    collect(db->getModelSpaceId(), {}, found);
    return found;
  }
  // Records a failure unless there is exactly one T. With none, at(0) throws and ends the test;
  // with several, the first is returned. The reference stays good after the vector is gone, as the
  // entity lives in the drawing.
  template <class T>
  const T& only() const {
    EXPECT_EQ(all<T>().size(), 1u);
    return *all<T>().at(0).entity;
  }

  OdDbDatabasePtr db;

 private:
  // Block references are followed and never collected themselves. The recursion ends only because
  // no block contains itself.
  template <class T>
  static void collect(OdDbObjectId id, const OdGeMatrix3d& place, std::vector<Placed<T>>& found) {
    const auto& block = *id.get<OdDbBlockTableRecord>();
    block.forEachEntity([&](const OdDbEntity& e) {
      if (auto* reference = dynamic_cast<const OdDbBlockReference*>(&e))
        collect(reference->blockTableRecord(), place * reference->blockTransform(), found);
      else if (auto* t = dynamic_cast<const T*>(&e))
        found.push_back({t, place, block.getName().toStdString()});
    });
  }
};

std::string at(const OdGePoint3d& p) {
  // Adding 0.0 turns a negative zero into a plain one: -0.0004 rounds to -0, which %g would print
  // as "-0" and so spoil a comparison of strings.
  const auto rounded = [](double v) { return std::round(v * 1000) / 1000 + 0.0; };
  return odFormat("%g,%g,%g", rounded(p.x), rounded(p.y), rounded(p.z)).toStdString();
}

std::vector<OdGePoint3d> pointsOf(const OdDbPolyFaceMesh& mesh, const OdGeMatrix3d& place) {
  std::vector<OdGePoint3d> points;
  for (const OdGePoint3d& p : mesh.points) points.push_back(place * p);
  return points;
}

// Splits each face into a fan around its first corner: corners 0, 1, 2 and, for a quadrilateral,
// 0, 2, 3. The lengths have no sign, so the sum is right for convex faces only. The identity
// matrix will do, because the area is wanted in the mesh's own units.
double areaOf(const OdDbPolyFaceMesh& mesh) {
  const std::vector<OdGePoint3d> points = pointsOf(mesh, {});
  double area = 0;
  mesh.forEachPiece([&](const OdDbPolyFaceMesh::Piece& face, const OdDbEntity&) {
    // Corner numbers count from 1, and a minus sign marks a hidden edge, so the sign goes before
    // the 1 is taken off.
    const auto corner = [&](size_t i) { return points.at(size_t(std::abs(face[i]) - 1)); };
    // A fourth number of 0 means a triangle and ends the fan after one round.
    for (size_t i = 2; i < 4 && face[i]; ++i)
      area += (corner(i - 1) - corner(0)).cross(corner(i) - corner(0)).length() / 2;
  });
  return area;
}

// Counts each edge once, however many faces share it: 2-3 and 3-2 become the same ordered pair. An
// edge is seen as soon as one face shows it.
size_t seenEdgesOf(const OdDbPolyFaceMesh& mesh) {
  std::set<std::pair<int, int>> edges;
  mesh.forEachPiece([&](const OdDbPolyFaceMesh::Piece& piece, const OdDbEntity&) {
    const size_t corners = piece[3] ? 4 : 3;
    for (size_t i = 0; i < corners; ++i) {
      const int from = piece[i], to = std::abs(piece[(i + 1) % corners]);
      // The sign of a corner speaks for the edge that starts there. In the piece 1, 2, -3, 0 the
      // edges 1-2 and 2-3 are seen and 3-1 is not.
      if (from > 0) edges.insert(std::minmax(from, to));
    }
  });
  return edges.size();
}

// The boxes are those that the streams state, with y up; some are wider than their models.
TEST_F(DwfModels, RealOnesAreWholeInTheirBoundingBoxes) {
  struct Content {
    size_t meshes, edges, lines, arcs, texts;
    bool operator==(const Content& o) const {
      return meshes == o.meshes && edges == o.edges && lines == o.lines && arcs == o.arcs &&
             texts == o.texts;
    }
  };
  // The two corners may be any opposite ones of the box. The slack is how far, in the stream's
  // units, each extreme corner of the import may lie from the stated one.
  const struct {
    const char* name;
    OdGePoint3d corner, opposite;
    double slack;
    Content content;
    int units;
  } samples[] = {
      {"dwf/model-small.dwf", {0, 0, 0}, {151.34, 95.39, -151.92}, 0.01, {1, 24, 5, 0, 0}, 1},
      {"dwf/model.dwf", {2778, -4, -774}, {4292, 59, -1336}, 1200, {40, 2279, 0, 1, 0}, 4},
      {"dwf/plan.dwf", {9578, 0, -1240}, {29984, 0, -18929}, 1000, {4, 32, 850, 18, 23}, 4},
      {"dwf/lathe.dwf", {17, 0, 1028}, {4454, 1375, -346}, 20, {125, 82425, 12, 0, 0}, 1},
  };
  for (const auto& sample : samples) {
    SCOPED_TRACE(sample.name);
    REQUIRE_SAMPLE(path, sample.name);
    const QByteArray file = readFile(path);
    import({file.begin(), file.end()});
    EXPECT_TRUE(db->messages.empty());
    EXPECT_EQ(db->header().INSUNITS, sample.units);
    OdGeExtents3d box, stated;
    // Turns the drawing's z-up points back to the y-up of the streams: 1,2,3 in the drawing is
    // 1,3,-2 there.
    const auto add = [&](const OdGePoint3d& p) { box.addPoint({p.x, p.z, -p.y}); };
    Content content{all<OdDbPolyFaceMesh>().size(), 0, all<OdDbLine>().size(),
                    all<OdDbArc>().size(), all<OdDbText>().size()};
    for (const auto& mesh : all<OdDbPolyFaceMesh>()) {
      for (const OdGePoint3d& p : pointsOf(*mesh.entity, mesh.place)) add(p);
      content.edges += seenEdgesOf(*mesh.entity);
    }
    // Lines widen the box as meshes do. Arcs and texts are counted but add nothing to it.
    for (const auto& line : all<OdDbLine>()) {
      add(line.place * line.entity->startPoint());
      add(line.place * line.entity->endPoint());
    }
    // Adding the corners one by one sorts their coordinates, so a z that runs from 0 to -151.92
    // gives a minimum of -151.92.
    stated.addPoint(sample.corner);
    stated.addPoint(sample.opposite);
    EXPECT_LT(box.minPoint().distanceTo(stated.minPoint()), sample.slack);
    EXPECT_LT(box.maxPoint().distanceTo(stated.maxPoint()), sample.slack);
    EXPECT_TRUE(content == sample.content) << testing::PrintToString(content);
  }
}

// Nested segments have to become nested blocks that keep their names, with colour, font and matrix
// reaching just what they apply to.
TEST_F(DwfModels, SegmentsBecomeBlocks) {
  HsfBuilder b;
  b.open("House").op(TKE_Color_RGB).data({TKO_Geo_Face, 255, 0, 0}).open("Wall");
  // A square with a square hole, 2 units up; its matrix follows the geometry.
  b.shell({{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}, {1, 1, 0}, {2, 1, 0}, {2, 2, 0}, {1, 2, 0}},
          {4, 0, 1, 2, 3, -4, 4, 5, 6, 7});
  // The reopened segment is closed at once, and Wall must then be the open one again: the text
  // that follows is expected in Wall.
  b.op(TKE_Reopen_Segment).count(0).close();
  b.op(TKE_Text_Font).data({3, 3}).name("Courier").floats({5}).data({0});
  b.op(TKE_Text).floats({1, 0, 0}).name("Door");
  // A font set after the text must not reach back to it, so the typeface stays Courier. The matrix
  // below also comes late, yet it applies to the whole segment.
  b.op(TKE_Text_Font).data({1, 1}).name("Times");
  b.op(TKE_Modelling_Matrix).floats({1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 2, 0});
  import(b.close().close());
  EXPECT_TRUE(db->messages.empty());

  const auto text = all<OdDbText>().at(0);
  EXPECT_EQ(text.block, "Wall");
  // The matrix lifts 1,0,0 to 1,2,0 with y up, which is 1,0,2 with z up.
  EXPECT_EQ(at(text.place * text.entity->position()), "1,0,2");
  EXPECT_EQ(text.entity->height(), 5);
  EXPECT_EQ(text.entity->textStyle().get<OdDbTextStyleTableRecord>()->font().typeface, "Courier");
  // Red was set for faces only, so the text keeps the colour of a new text.
  EXPECT_EQ(text.entity->color(), OdDbText().color());

  const auto& mesh = only<OdDbPolyFaceMesh>();
  EXPECT_EQ(mesh.color(), OdCmColor::rgb(255, 0, 0));
  // The mesh lies in the same block as the text, so the text's place serves for both.
  const std::vector<OdGePoint3d> points = pointsOf(mesh, text.place);
  ASSERT_EQ(points.size(), 8u);
  EXPECT_EQ(at(points[2]), "3,0,5");
  // The square of 3 by 3 less the hole of 1 by 1 leaves 8. A filled hole would give 9 or more.
  EXPECT_NEAR(areaOf(mesh), 8, 1e-9);
}

// The library segment stands inside Root but must draw nothing by itself: its line is expected
// twice, once for each include.
TEST_F(DwfModels, ALibrarySegmentAppearsWhereItIsIncluded) {
  HsfBuilder b;
  b.open("Root").op(TKE_Modelling_Matrix).floats({1, 0, 0, 0, 1, 0, 0, 0, 1, 10, 0, 0});
  b.open("?Include Library/1").op(TKE_Line).floats({0, 0, 0, 1, 1, 0}).close();
  b.open("Moved").op(TKE_Color_RGB).data({TKO_Geo_Face, 9, 8, 7});
  b.op(TKE_Include_Segment).name("?Include Library/1").close();
  b.open("Skewed").op(TKE_Modelling_Matrix).floats({1, 0, 0, 1, 1, 0, 0, 0, 1, 0, 0, 0});
  b.op(TKE_Include_Segment).name("?Include Library/1").close();
  import(b.close());
  std::vector<std::string> ends;
  for (const auto& line : all<OdDbLine>()) ends.push_back(at(line.place * line.entity->endPoint()));
  // The line ends at 1,1,0. Root moves it by 10 to 11,1,0, and the skew first adds y to x, which
  // gives 12,1,0. Turned to z up these are 11,0,1 and 12,0,1.
  EXPECT_THAT(ends, ElementsAre("11,0,1", "12,0,1"));
  // The line is shared by both includes, so it has to take its colour from the reference. Moved
  // therefore carries its colour on what it holds, as checked next.
  EXPECT_TRUE(all<OdDbLine>()[0].entity->color().isByBlock());
  const auto moved = db->table(OdDbFields::kBlocks)->getAt("Moved").get<OdDbBlockTableRecord>();
  moved->forEachEntity([](const OdDbEntity& e) { EXPECT_EQ(e.color(), OdCmColor::rgb(9, 8, 7)); });
}

// The curves are read in their block's own coordinates, so the segment's matrix shows in them but
// y is still up. A half circle stays an arc when mirrored and becomes an ellipse when stretched
// along one axis. A circle through three points in a row becomes a line. The ellipse with the axes
// 2,2 and -1,1 is stretched to 6,2 and -3,1, which are no longer at right angles, and its course
// must hold all the same.
TEST_F(DwfModels, CurvesKeepTheirCourseUnderAMatrix) {
  const auto with = [](TK_Opcode opcode) { return HsfBuilder().op(opcode); };
  const HsfBuilder halfCircle =
      with(TKE_Circular_Arc).floats({0, 1, 0, -1, 0, 0, 0, -1, 0}).data({0});
  const struct {
    HsfBuilder curve;
    double xScale;
    const char* kind;
    const char* course;  // its start, its middle and its end
  } cases[] = {
      {halfCircle, 1, "AcDbArc", "0,1,0 -1,0,0 0,-1,0"},
      {halfCircle, -1, "AcDbArc", "0,1,0 1,0,0 0,-1,0"},
      {halfCircle, 3, "AcDbEllipse", "0,1,0 -3,0,0 0,-1,0"},
      {with(TKE_Circle).floats({1, 0, 0, 0, 1, 0, -1, 0, 0}).data({0}), 3, "AcDbEllipse",
       "3,0,0 -3,0,0 3,0,0"},
      {with(TKE_Circle).floats({0, 0, 0, 1, 0, 0, 2, 0, 0}).data({0}), 2, "AcDbLine",
       "0,0,0 2,0,0 4,0,0"},
      {with(TKE_Elliptical_Arc).floats({5, 0, 0, 6, 0, 0, 5, 3, 0, 0, 0.5}), 1, "AcDbEllipse",
       "6,0,0 5,3,0 4,0,0"},
      {with(TKE_Elliptical_Arc).floats({0, 0, 0, 2, 2, 0, -1, 1, 0, 0, 0.5}), 3, "AcDbEllipse",
       "6,2,0 -3,1,0 -6,-2,0"},
      {with(TKE_NURBS_Curve).data({0, 2}).count(3).floats({0, 0, 0, 1, 2, 0, 2, 0, 0}), 2,
       "AcDbSpline", "0,0,0 2,1,0 4,0,0"},
  };
  for (const auto& c : cases) {
    HsfBuilder b;
    b.open("A").op(TKE_Modelling_Matrix).floats({c.xScale, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0});
    b.put(c.curve.bytes.data(), c.curve.bytes.size());
    import(b.close());
    const auto& entity = only<OdDbCurve>();
    EXPECT_EQ(entity.isA()->name(), c.kind) << c.course;
    const auto curve = entity.getGeCurve();
    // The middle is taken by parameter, not by length. For the spline that is a quarter of each
    // end and half of 1,2,0, so 1,1,0, and 2,1,0 after the stretch.
    const double from = curve->interval().lower, to = curve->interval().upper;
    EXPECT_EQ(at(curve->evalPoint(from)) + ' ' + at(curve->evalPoint((from + to) / 2)) + ' ' +
                  at(curve->evalPoint(to)),
              c.course);
  }
}

// One opcode gives both an outline and a fill. The stream states the shorter axis first, but the
// ratio of an ellipse is at most 1, so the axes have to change places. The axis may point either
// way, hence the absolute values.
TEST_F(DwfModels, AWholeEllipseIsFilledAlongItsLongerAxis) {
  import(HsfBuilder().open("A").op(TKE_Ellipse).floats({0, 0, 0, 1, 0, 0, 0, 3, 0}).close());
  EXPECT_NEAR(std::fabs(only<OdDbEllipse>().majorAxis().y), 3, 1e-9);
  const OdDbHatch::Edge& edge = only<OdDbHatch>().getLoopAt(0).edges.at(0);
  EXPECT_NEAR(std::fabs(edge.end.y), 3, 1e-9);
  EXPECT_NEAR(edge.radius, 1 / 3., 1e-9);
}

TEST_F(DwfModels, ATriangleHasAnOutlineAndAFaceThatAreHiddenApart) {
  HsfBuilder model;
  // The first byte says which kinds are meant and the second which of them are shown: faces and
  // lines are both named, and only lines are on.
  model.open("part").op(TKE_Visibility).data({TKO_Geo_Face | TKO_Geo_Line, TKO_Geo_Line});
  import(model.op(TKE_Polygon).count(3).floats({0, 0, 0, 4, 0, 0, 0, 3, 0}).close());
  EXPECT_TRUE(only<OdDb3dPolyline>().isVisible());
  EXPECT_FALSE(only<OdDbFace>().isVisible());
  // A face has four corners, so the triangle repeats its third one.
  EXPECT_EQ(at(only<OdDbFace>().getVertexAt(3)), "0,3,0");
}

TEST_F(DwfModels, EveryKindOfGeometryHasItsOwnColour) {
  constexpr uint8_t kDiffuse = 1, kFirstPass = 0x10, kBothCaps = 3;
  HsfBuilder b;
  b.open("A").op(TKE_Color).data({TKO_Geo_Face, kDiffuse, 0, 200, 100, 50});
  b.op(TKE_Color_RGB).data({TKO_Geo_Marker, 0, 0, 255});
  // Two rows of three points span 2 by 3 units, the first of the areas expected below.
  b.op(TKE_Mesh).data({kFirstPass, 0}).count(2).count(3);
  b.floats({0, 0, 0, 1, 0, 0, 2, 0, 0, 0, 3, 0, 1, 3, 0, 2, 3, 0});
  b.op(TKE_Marker).floats({1, 2, 3});
  import(b.op(TKE_Cylinder).floats({0, 0, 0, 0, 0, 5, 2}).data({kBothCaps}).close());
  EXPECT_TRUE(db->messages.empty());
  EXPECT_EQ(at(only<OdDbPoint>().position()), "1,2,3");
  EXPECT_EQ(only<OdDbPoint>().color(), OdCmColor::rgb(0, 0, 255));

  const auto meshes = all<OdDbPolyFaceMesh>();
  ASSERT_EQ(meshes.size(), 2u);
  // The closed cylinder of radius 2 and length 5 has 2πr(r + h), about 88. Flat facets stay a
  // little below the round surface, so one percent is allowed.
  const double areas[] = {2 * 3, 2 * kPi * 2 * (2 + 5)};
  for (size_t i = 0; i < 2; ++i) {
    EXPECT_EQ(meshes[i].entity->color(), OdCmColor::rgb(200, 100, 50));
    EXPECT_NEAR(areaOf(*meshes[i].entity), areas[i], areas[i] * 0.01);
  }
}

// A shell whose faces differ in colour is split into one mesh per colour. The texture values come
// first and must be stepped over exactly, or the colours and edges after them would be misread.
TEST_F(DwfModels, SurfacesShowTheirOwnEdgesInTheirOwnColours) {
  constexpr uint8_t kColors = 33, kTextures = 28, kEdges = 77, kAttributes = 8;
  HsfBuilder b;
  b.open("A").shell({{0, 0, 0}, {2, 0, 0}, {3, 1, 0}, {2, 2, 0}, {0, 2, 0}, {0, 0, 5}},
                    {5, 0, 1, 2, 3, 4, 3, 0, 1, 5}, kAttributes);
  b.data({kTextures, 1}).floats({1, 2, 3, 4, 5, 6});
  b.data({kColors, 1, 8}).count(6).data({254, 254, 254, 9, 8, 7});
  // 0-1 and 1-5 are hidden.
  import(b.data({kEdges, 1, 0, 1, 1, 1, 0, 1, 1, 0}).close());
  const auto meshes = all<OdDbPolyFaceMesh>();
  ASSERT_EQ(meshes.size(), 2u);
  EXPECT_EQ(meshes[0].entity->color(), OdCmColor::index(7));
  // The seven edge flags fit the order 0-1, 0-4, 0-5, 1-2, 1-5, 2-3, 3-4, so the zeros fall on the
  // first and the fifth. The pentagon keeps 4 of its 5 edges, and the triangle only 0-5.
  EXPECT_EQ(seenEdgesOf(*meshes[0].entity), 4u);
  EXPECT_NEAR(areaOf(*meshes[0].entity), 5, 1e-9);
  EXPECT_EQ(meshes[1].entity->color(), OdCmColor::rgb(9, 8, 7));
  EXPECT_EQ(seenEdgesOf(*meshes[1].entity), 1u);
}

// Two triangles that make up a flat face of one colour must not show the diagonal between them.
// The square's shared corners are stated twice, as points 0 and 3 and as 2 and 4, so the triangles
// can be matched by position only. A diagonal that stays is counted once for each triangle, which
// makes 6 instead of 4.
TEST_F(DwfModels, AFlatFaceIsNoNetOfTriangles) {
  constexpr uint8_t kColors = 33, kEdges = 77, kAttributes = 8;
  const HsfBuilder red = HsfBuilder().data({kColors, 1, 8}).count(6).data({9, 0, 0, 9, 0, 0, 0});
  const HsfBuilder redAndBlue =
      HsfBuilder().data({kColors, 1, 8}).count(6).data({9, 0, 0, 0, 0, 9, 0});
  const HsfBuilder allEdges = HsfBuilder().data({kEdges, 1, 1, 1, 1, 1, 1, 1, 0});
  // Obeying the zeros would hide nearly everything. The 2 is no valid flag, so the whole statement
  // is dropped and the plain square's 4 edges are left.
  const HsfBuilder damagedEdges = HsfBuilder().data({kEdges, 1, 0, 0, 0, 0, 0, 2, 0});
  const struct {
    const char* name;
    std::vector<int8_t> second;  // triangle; the first one is 0, 1, 2
    double height;               // of the square's last corner
    HsfBuilder attributes;
    size_t edges;  // that are seen, of both
  } cases[] = {
      {"a square", {3, 4, 5}, 0, {}, 4},
      {"turned against each other", {5, 4, 3}, 0, {}, 4},
      {"all but flat", {3, 4, 5}, 0.005, {}, 4},
      {"folded a little", {3, 4, 5}, 0.05, {}, 6},
      {"both sides of a plate", {2, 1, 0}, 0, {}, 3},
      {"of one colour", {3, 4, 5}, 0, red, 4},
      {"of two colours", {3, 4, 5}, 0, redAndBlue, 6},
      {"with edges that the shell states", {3, 4, 5}, 0, allEdges, 6},
      {"with damaged statements", {3, 4, 5}, 0, damagedEdges, 4},
      {"with a line beside it", {3, 5, 5}, 0, {}, 5},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    HsfBuilder b;
    b.open("A").shell({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0, 0}, {1, 1, 0}, {0, 1, c.height}},
                      {3, 0, 1, 2, 3, c.second[0], c.second[1], c.second[2]},
                      c.attributes.bytes.empty() ? 0 : kAttributes);
    b.put(c.attributes.bytes.data(), c.attributes.bytes.size());
    import(b.close());
    size_t edges = 0;
    // Summed over the meshes because two colours give two of them, with 3 edges each.
    for (const auto& mesh : all<OdDbPolyFaceMesh>()) edges += seenEdgesOf(*mesh.entity);
    EXPECT_EQ(edges, c.edges);
  }
}

TEST_F(DwfModels, TextsLieAboveOrBelowTheirPosition) {
  const auto add = [](HsfBuilder& b, uint8_t alignment) {
    b.open("").op(TKE_Text_Alignment).data({alignment});
    // This second alignment is the same for both texts while their positions differ, so it must
    // not override the one before it.
    b.op(TKE_Geometry_Attributes).op(TKE_Text_Alignment).data({1, 0});
    b.op(TKE_Text_Font).data({0xFB, 0xFB, 0, 0}).name("Arial").floats({100}).data({0, 1});
    // The length of 5 takes in the closing zero, which must not end up in the text.
    b.floats({0, 0, 1}).op(TKE_Text).floats({5, 6, 0}).name({"Hall\0", 5}).close();
  };
  HsfBuilder b;
  b.open("A");
  for (uint8_t alignment : {0, 1}) add(b, alignment);
  import(b.close());
  EXPECT_TRUE(db->messages.empty());
  const auto texts = all<OdDbText>();
  ASSERT_EQ(texts.size(), 2u);
  EXPECT_EQ(at(texts[0].entity->position()), "5,6,0");
  // Alignment 1 hangs the text below its point: 6 less the font size of 100 is -94.
  EXPECT_EQ(at(texts[1].entity->position()), "5,-94,0");
  for (const auto& text : texts) EXPECT_EQ(text.entity->textString(), "Hall");
}

// The library's line has no length and B has no content, so A, which holds only these two, must
// vanish with them. A line of real length in C is what remains.
TEST_F(DwfModels, NothingStandsForWhatIsEmpty) {
  HsfBuilder b;
  b.open("?Include Library/1").op(TKE_Line).floats({1, 2, 3, 1, 2, 3}).close();
  b.open("A").open("B").close().op(TKE_Include_Segment).name("?Include Library/1").close();
  import(b.open("C").op(TKE_Line).floats({0, 0, 0, 1, 0, 0}).close());
  const auto& space = *db->getModelSpaceId().get<OdDbBlockTableRecord>();
  ASSERT_EQ(space.entities().size(), 1u);
  EXPECT_EQ(all<OdDbLine>().at(0).block, "C");
}

// The view is stated as camera 0,5,9 and target 0,5,0 with y up. The drawing keeps the direction
// from the target to the camera, 0,0,9, which is 0,-9,0 with z up. Of the two cameras, which share
// one name, the later is kept.
TEST_F(DwfModels, CamerasBecomeViews) {
  HsfBuilder b;
  b.op(TKE_View).data({1}).floats({0, 5, 9, 0, 5, 0, 0, 1, 0, 40, 30}).name("default").open("A");
  for (double x : {5, 7}) b.op(TKE_Camera).data({0}).floats({x, 0, 0, 1, 0, 0, 0, 0, 1, 4, 3});
  import(b.close());
  const auto& active =
      *db->table(OdDbFields::kViewports)->getAt("*Active").get<OdDbAbstractViewTableRecord>();
  EXPECT_EQ(at(OdGePoint3d() + active.viewDirection), "0,-9,0");
  EXPECT_EQ(at(active.target), "0,0,5");
  EXPECT_EQ(active.height, 30);
  EXPECT_TRUE(active.viewMode & 1);
  const auto& camera =
      *db->table(OdDbFields::kViews)->getAt("Camera").get<OdDbAbstractViewTableRecord>();
  EXPECT_EQ(at(camera.target + camera.viewDirection), "7,0,0");
}

TEST_F(DwfModels, ShellsThatCannotBeUnpackedAreCounted) {
  HsfBuilder b;
  // The stated count of 100 equals the bytes that follow, so the reader can pass over each shell
  // and find the end of its segment. The three failures are joined in one message, and the shell
  // after them still arrives.
  for (int i = 0; i < 3; ++i)
    b.open("").op(TKE_Shell).data({0x50, 0, 5}).count(100).text(std::string(100, '\x99')).close();
  import(b.open("Rest").shell({{0, 0, 0}, {1, 0, 0}, { 0, 1, 0 }}, {3, 0, 1, 2}).close());
  EXPECT_THAT(db->messages,
              ElementsAre("M: left out of the model: shells in a packing that can't be read (3)"));
  EXPECT_EQ(all<OdDbPolyFaceMesh>().at(0).block, "Rest");
}

}  // namespace
