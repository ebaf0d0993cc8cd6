// Elements of other applications arrive as they were drawn when they were saved.
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgProxyElement.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/xattributes/cache/OdDgGeometryCacheXAttribute.h"
#include "dgnimport/OdDgnImportPE.h"
#include "kit/database/OdDbMeshes.h"
#include "kit/database/OdDbPolyline.h"
#include "tests/dgn/elements/Bytes.h"
#include "tests/dgnimport/ElementImport.h"
#include "tests/support/samples.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Builds recordings of drawing steps byte by byte, hangs them on proxy elements as their geometry
// cache, imports the model and checks the entities and messages that result. The helper puts the
// element into the model at once and returns it, so links, parts or display flags are added
// afterwards but before the import. Lengths that a test checks are multiplied by the UORs in a
// working unit, which the import divides out again. The last test takes real designs instead and
// compares what is drawn with the range stored in each element.
class StoredDrawing : public ElementImport {
 protected:
  // The steps are in the file's units.
  OdSmartPtr<OdDgProxyElement> addRecorded(
      const std::vector<std::pair<uint16_t, Bytes>>& steps,
      const OdSmartPtr<OdDgProxyElement>& e = odNew<OdDgProxyElement>()) {
    Bytes recording;
    recording.u16({0x0901});
    for (const auto& [code, bytes] : steps) {
      // A step is its code, a length and its bytes, and the length is four more than the number of
      // bytes. A line of two points has 4 + 6 * 8 = 52 bytes and so states 56; a step without
      // bytes states 4.
      recording.u16({code}).u32({uint32_t(bytes.size() + 4)});
      recording.insert(recording.end(), bytes.begin(), bytes.end());
    }
    const auto x = odNew<OdDgProxyXAttribute>(OdDgGeometryCacheXAttribute::kHandlerId);
    x->setData(recording);
    e->editHeader().type = OdDgType::kExtendedGraphics;
    e->editHeader().createDisplayBlock();
    e->editHeader().levelEntryId = kDgDefaultLevel;
    // The range must not be empty: an element without a picture is reported only if it would take
    // up room, which one of the tests relies on.
    e->editHeader().display.setRange({{0, 0, 0}, {9, 9, 9}});
    e->addXAttribute(x);
    model->addElement(e);
    return e;
  }
};

TEST_F(StoredDrawing, ArrivesStepByStep) {
  const double mm = model->convertWorkingUnitsToUORs(1);
  const Bytes line = Bytes().u32({2}).f64({0, 0, 0, 3 * mm, 4 * mm, 0});
  // A quaternion with its scalar first. It stands for a turn by -90 degrees about z, yet the arc
  // is expected to begin at +90, so the recorded turn is the inverse of the one the entity shows.
  const Bytes quarterTurn = Bytes().f64({std::sqrt(.5), 0, 0, -std::sqrt(.5)});
  // Arc and ellipse share their beginning, a centre at x = 1 and then the turn; their radii are
  // appended separately where the steps are listed.
  Bytes arc = Bytes().f64({mm, 0, 0}), ellipse = arc;
  for (Bytes* e : {&arc, &ellipse}) e->insert(e->end(), quarterTurn.begin(), quarterTurn.end());
  // The order matters. Step 28 comes after the line and colours what follows it, and step 13
  // brings a matrix that moves the polyline after it by 7 in x. The ellipse has equal radii and so
  // arrives as a circle. Code 99 carries the bytes of a good line, but is passed over without an
  // entity or a message.
  addRecorded({{1, line},
               {28, Bytes().u16({0x80}).u32({3})},
               {5, arc.f64({2 * mm, 2 * mm, 0, kPi / 2})},
               {7, ellipse.f64({5 * mm, 5 * mm}).u8({1})},
               {13, Bytes().f64({1, 0, 0, 7 * mm, 0, 1, 0, 0, 0, 0, 1, 0})},
               {10, Bytes().u8({1}).f64({0}).u32({3}).f64({0, 0, mm, 0, 0, mm})},
               {14, {}},
               {99, line}});
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(messages(), IsEmpty());
  EXPECT_THAT(kinds(), ElementsAre("Line", "Arc", "Circle", "Polyline"));
  EXPECT_TRUE(all<OdDbLine>().at(0)->endPoint().isEqualTo({3, 4, 0}));
  const auto* quarter = all<OdDbArc>().at(0);
  EXPECT_EQ(quarter->color().colorIndex(), 1) << "the design's red";
  EXPECT_NEAR(quarter->radius(), 2, 1e-9);
  EXPECT_NEAR(quarter->startAngle(), kPi / 2, 1e-9);
  OdGeExtents3d moved;
  all<OdDbPolyline>().at(0)->getGeomExtents(moved);
  // The triangle's corners are (0, 0), (1, 0) and (0, 1), so with the move its greatest x is 1 + 7
  // = 8.
  EXPECT_TRUE(moved.max.isEqualTo({8, 1, 0}));
}

// Their numbers of inner knots are told as 0 when the knots are even, which are there all the same.
TEST_F(StoredDrawing, HasSplineSurfaces) {
  const double mm = model->convertWorkingUnitsToUORs(1);
  // Three by two poles of order 2 need 3 + 2 = 5 and 2 + 2 = 4 knots, the nine numbers of the last
  // row of doubles. The first five hold an inner knot at 0.5 although the count given for inner
  // knots is 0; a reader that trusted the count would take the second set of knots from the wrong
  // place.
  addRecorded({{27, Bytes()
                        .u32({0})
                        .u16({0, 1})
                        .u32({2})
                        .u8({0})
                        .u32({3, 0, 2, 2})
                        .u8({0})
                        .u32({2, 0, 2})
                        .f64({0, 0, 0, mm, 0, mm, 2 * mm, 0, 0})
                        .f64({0, 5 * mm, 0, mm, 5 * mm, mm, 2 * mm, 5 * mm, 0})
                        .f64({0, 0, .5, 1, 1, 0, 0, 1, 1})
                        .u32({0})
                        .u8({0})}});
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(messages(), IsEmpty());
  ASSERT_EQ(all<OdDbPolyFaceMesh>().size(), 1u);
  OdGeExtents3d extents;
  all<OdDbPolyFaceMesh>().at(0)->getGeomExtents(extents);
  // A surface of order 2 in both directions passes through its poles, so its extents are theirs:
  // the middle poles give z = 1, the last ones x = 2 and y = 5.
  EXPECT_TRUE(extents.max.isEqualTo({2, 5, 1}));
}

// Faces of one mesh may have any number of corners: rows are filled up with zeros, and where there
// are no rows a zero ends each face.
TEST_F(StoredDrawing, HasMeshesOfUnlikeFaces) {
  const double mm = model->convertWorkingUnitsToUORs(1);
  // Corners are numbers of points counted from 1, which leaves 0 free as filler or as the end of a
  // face. Five points follow, enough for a square and a triangle on top of it.
  const auto mesh = [mm](uint32_t perFace, std::initializer_list<int32_t> vertices) {
    return Bytes()
        .u32({perFace, 0, uint32_t(vertices.size())})
        .add(vertices)
        .f64({0})
        .u32({5})
        .f64({0, 0, 0, mm, 0, 0, mm, mm, 0, 0, mm, 0, mm, 2 * mm, 0})
        .f64({0, 0})
        .u32({0});
  };
  // The same two faces in three spellings: rows of four, faces ended by zeros, and faces whose
  // last zero is left out, where the end of the list has to close the triangle.
  for (const Bytes& each : {mesh(4, {1, 2, 3, 4, 3, 5, 4, 0}), mesh(0, {1, 2, 3, 4, 0, 3, 5, 4, 0}),
                            mesh(1, {1, 2, 3, 4, 0, 3, 5, 4})})
    addRecorded({{25, each}});
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(messages(), IsEmpty());
  const auto meshes = all<OdDbPolyFaceMesh>();
  ASSERT_EQ(meshes.size(), 3u);
  for (const OdDbPolyFaceMesh* each : meshes) {
    std::vector<int> corners;
    each->forEachPiece([&corners](const OdDbPolyFaceMesh::Piece& face, const OdDbEntity&) {
      corners.insert(corners.end(), face.begin(), face.end());
    });
    // Whatever the spelling, the triangle comes back with 0 as its fourth corner.
    EXPECT_THAT(corners, ElementsAre(1, 2, 3, 4, 3, 5, 4, 0));
  }
}

TEST_F(StoredDrawing, HasCylindersAndClosedSplines) {
  const double mm = model->convertWorkingUnitsToUORs(1);
  // The axis runs from the origin to a height of 9, with radii of 2 and 1 at its ends, so the
  // larger radius decides the extents in x and y.
  addRecorded({{11, Bytes().f64({1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 9 * mm, 2 * mm, mm}).u8({1})}});
  // Of order 3 around a square; it touches the middles of the sides.
  addRecorded({{26, Bytes()
                        .u8({0})
                        .u32({3})
                        .u16({0, 1})
                        .u32({3})
                        .u8({1})
                        .u32({4, 3, 0})
                        .f64({0, 0, 0, 4 * mm, 0, 0, 4 * mm, 4 * mm, 0, 0, 4 * mm, 0})
                        .f64({-.5, -.25, 0, .25, .5, .75, 1, 1.25, 1.5})}});
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(messages(), IsEmpty());
  ASSERT_THAT(kinds(), ElementsAre("PolygonMesh", "Polyline", "Polyline", "Polyline"))
      << "the side and the ends of the cylinder, and the spline";
  OdGeExtents3d cylinder, spline;
  all<OdDbPolygonMesh>().at(0)->getGeomExtents(cylinder);
  // The tolerance is wide because meshes and polylines only come near to round shapes.
  EXPECT_TRUE(cylinder.max.isEqualTo({2, 2, 9}, 0.01));
  // The first two polylines are the ends of the cylinder, so the spline is the third.
  all<OdDbPolyline>().at(2)->getGeomExtents(spline);
  EXPECT_TRUE(spline.min.isEqualTo({0, 0, 0}, 0.01));
  EXPECT_TRUE(spline.max.isEqualTo({4, 4, 0}, 0.01));
}

TEST_F(StoredDrawing, TellsWhatItLeavesOut) {
  const Bytes line = Bytes().u32({2}).f64({0, 0, 0, 3, 4, 0});
  addRecorded({{1, line}, {24, {}}});
  // This step breaks off after its first byte. The line before it has to arrive all the same.
  addRecorded({{1, line}, {26, Bytes().u8({0})}});
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(kinds(), ElementsAre("Line", "Line"));
  // The message counts elements, and both are told of in one line.
  EXPECT_THAT(messages(), ElementsAre("2 objects of another program arrive only in part"));
}

TEST_F(StoredDrawing, MayBeThatOfAnotherElement) {
  const double mm = model->convertWorkingUnitsToUORs(1);
  // This element is in the model before its handle is asked for, as the link below needs it. It
  // also draws its own line, which is why the borrowed one is found at index 1.
  const auto shared = addRecorded({{1, Bytes().u32({2}).f64({0, 0, 0, 3e3 * mm, 4e3 * mm, 0})}});
  const auto link = odNew<OdDgDepLinkageElementId>();
  link->setApplicationKey(10000);
  link->setApplicationValue(17);
  link->appendRoot(shared->elementId().getHandle());
  // The matrix shrinks the other element's drawing to a thousandth and moves it by 2 in x: 3000 /
  // 1000 + 2 = 5 and 4000 / 1000 = 4.
  addRecorded({{34, Bytes().u32({0}).f64({1e-3, 0, 0, 2 * mm, 0, 1e-3, 0, 0, 0, 0, 1e-3, 0})}})
      ->addLinkage(link);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_TRUE(all<OdDbLine>().at(1)->endPoint().isEqualTo({5, 4, 0}));
}

TEST_F(StoredDrawing, GivesWayToPartsWhereThereIsNone) {
  // The recording has its opening word but no steps, so there is nothing to draw from it and the
  // two lines inside the element are taken instead.
  const auto whole = addRecorded({}, odNew<OdDgComplexProxyElement>());
  for (double x : {1, 2}) {
    const auto part = OdDgLine3d::createObject();
    part->setEndPoint({x, 0, 0});
    part->setLevelEntryId(kDgDefaultLevel);
    whole->components()->append(part);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(messages(), IsEmpty());
  EXPECT_THAT(kinds(), ElementsAre("Line", "Line"));
}

TEST_F(StoredDrawing, IsMissedOnlyWhereSomethingWouldBeSeen) {
  // None of the three has a step to draw. The second is invisible and the third has an empty
  // range, so only the first is told of.
  addRecorded({});
  addRecorded({})->editHeader().display.properties |= DisplayBlock::kInvisible;
  addRecorded({})->editHeader().display.setRange({{}, {}});
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(messages(),
              ElementsAre("1 object of another program has no picture and is NOT imported"));
}

// The programs that saved the designs stored a box around each element.
TEST_F(StoredDrawing, OfRealElementsFillsTheirPlaces) {
  // Elements are converted one at a time here, without an importer, so this object is kept alive
  // for as long as the conversions go on.
  const TD_DGN_IMPORT::OdDgnImportPEs converters;
  for (const char* name : {"dgn/terrains.dgn", "dgn/solids.dgn", "dgn/station/Ventilation.dgn"}) {
    REQUIRE_SAMPLE(path, name);
    const auto real = OdDgDatabase::createObject();
    real->readFile(path);
    const auto shown = odNew<OdDbDatabase>();
    shown->initialize(OdDbDatabase::kMetric);
    const auto& into = *shown->getModelSpaceId().get<OdDbBlockTableRecord>();
    int compared = 0;
    const std::function<void(const OdDgElement&)> compare = [&](const OdDgElement& e) {
      if (e.components()) e.components()->forEach(kOdDgForRead, compare);
      // Taken after the parts have been gone through, so that their entities aren't added to the
      // extents of the element that holds them.
      const size_t before = into.entities().size();
      if (!OdDgProxyElement::cast(&e)) return;
      TD_DGN_IMPORT::OdDgnImportPE::importElement(e, const_cast<OdDbBlockTableRecord&>(into));
      OdGeExtents3d drawn, stored;
      for (size_t i = before; i < into.entities().size(); ++i) {
        OdGeExtents3d one;
        into.entities()[i].get<OdDbEntity>()->getGeomExtents(one);
        drawn.addExt(one);
      }
      // Elements that drew nothing or have no stored range can't be compared. The count at the end
      // makes sure that enough others were.
      if (!drawn.isValidExtents() || e.getElementRange(stored) != eOk) return;
      // The drawing is in working units and the stored range in UORs. If a UOR is 0.001 of a unit,
      // the matrix scales by 1000 and a drawn 5 becomes 5000.
      const double unit = odDgModelOf(e)->convertUORsToWorkingUnits(1);
      const OdGeMatrix3d toFile = OdGeMatrix3d::scaling(OdGeScale3d(1 / unit));
      const OdGePoint3d low = toFile * drawn.min, high = toFile * drawn.max;
      // The stored box is widened by the drawn one. Where the drawing lies inside, nothing changes
      // and both distances are 0; otherwise they tell how far it sticks out, in UORs.
      OdGeExtents3d both = stored;
      for (const OdGePoint3d& corner : {low, high}) both.addPoint(corner);
      constexpr double kRounding = 4;
      EXPECT_LT(both.min.distanceTo(stored.min), kRounding) << e.elementId().getHandle();
      EXPECT_LT(both.max.distanceTo(stored.max), kRounding) << e.elementId().getHandle();
      // A drawing that is far too small would pass the two checks above, so its diagonal must also
      // be more than half of the stored one.
      EXPECT_GT(low.distanceTo(high), stored.min.distanceTo(stored.max) / 2);
      ++compared;
    };
    real->getModelTable()->forEach(kOdDgForRead, [&](const OdDgModel& m) {
      for (OdDgElementId id : m.graphicElements()) compare(*id.openElement());
    });
    EXPECT_GT(compared, 15);
  }
}

}  // namespace
