// Tables, regions, associations and embedded documents: as imports make them, and as real files
// have them.
#include "kit/database/OdDbDimAssoc.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbMeshes.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/database/OdDbOle2Frame.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/database/OdDbSolid.h"
#include "kit/database/OdDbTable.h"
#include "tests/kit/dwg/SavedDrawing.h"

namespace {

// Fixture for entities built by hand. A test puts them into db, saves and reopens them through
// SavedDrawing, then compares what the new database holds with what was made.
class MadeEntities : public SavedDrawing {
 protected:
  // Rows are 2 high and columns 10 wide, so the corner above and left of a cell lies at x = 10 *
  // column, y = -2 * row. The coordinates expected in the tests rest on these sizes.
  OdSmartPtr<OdDbTable> addTable(int rows, int columns) {
    const auto table = add<OdDbTable>();
    table->setSize(rows, columns);
    for (int row = 0; row < rows; ++row) table->setRowHeight(row, 2);
    for (int column = 0; column < columns; ++column) table->setColumnWidth(column, 10);
    return table;
  }
  // Writes each line as "x,y x,y" without z, in the order in which it is found, so that one
  // comparison covers the number, the place and the order of lines.
  QStringList lines() const {
    QStringList texts;
    for (const OdDbLine* l : all<OdDbLine>(*db))
      texts << QString::asprintf("%g,%g %g,%g", l->startPoint().x, l->startPoint().y,
                                 l->endPoint().x, l->endPoint().y);
    return texts;
  }
  // The polyline isn't put into db. It only serves as input for createFromCurves.
  static OdSmartPtr<OdDbPolyline> polyline(const OdGePoint2dArray& points, bool closed) {
    const auto line = odNew<OdDbPolyline>();
    for (const OdGePoint2d& p : points) line->addVertexAt(line->numVerts(), p);
    line->setClosed(closed);
    return line;
  }
};

TEST_F(MadeEntities, ATableDrawsNoLinesInsideOfMergedCells) {
  const auto table = addTable(3, 2);
  // A range is first row, last row, first column, last column: here rows 1 and 2 over both
  // columns.
  EXPECT_TRUE(table->mergeCells({1, 2, 0, 1}));
  // This range would share cell (1, 0) with the merged one, which is refused with false. The next
  // one names column 2 of a table that has only 0 and 1, which throws.
  EXPECT_FALSE(table->mergeCells({0, 1, 0, 0}));
  EXPECT_THROW(table->mergeCells({0, 0, 1, 2}), OdError);
  EXPECT_THROW(table->setRowHeight(0, 0), OdError);
  table->cell(0, 1).gridLines[OdDbTable::kTop].visible = false;
  OdDbTable::Cell& merged = table->cell(1, 0);
  merged.text = "sum";
  merged.alignment = OdDbMText::kBottomRight;
  // The second margin is the right one and the third the lower one. From the corner at (20, -6)
  // they move the text to 20 - 1 = 19 and -6 + 0.5 = -5.5.
  merged.margins = {0, 1, 0.5, 0};
  // The fill is still expected to reach (20, -6), the corner of the whole merged range, though
  // this cell alone would end at x = 10.
  table->cell(2, 0).background = OdCmColor::index(3);  // in one of its rows
  table->cell(0, 0).text = "up";
  table->cell(0, 0).rotation = kPi / 2;
  table->recomputeTableBlock();

  // The top line stops at x = 10 because the top of cell (0, 1) is hidden. There is no line at y =
  // -4, and the one at x = 10 ends at y = -2, since both would run through the merged cells.
  EXPECT_EQ(lines(), QStringList({"0,0 10,0", "0,-2 20,-2", "0,-6 20,-6", "0,0 0,-6", "10,0 10,-2",
                                  "20,0 20,-6"}));
  const auto texts = all<OdDbMText>(*db);
  ASSERT_EQ(texts.size(), 2u);
  EXPECT_EQ(texts[0]->attachment(), OdDbMText::kTopRight);  // it ends in the upper left corner
  EXPECT_EQ(texts[1]->location(), OdGePoint3d(19, -5.5, 0));
  EXPECT_EQ(all<OdDbSolid>(*db).at(0)->getPointAt(3), OdGePoint3d(20, -6, 0));

  for (const OdDb::SaveType type : {OdDb::kDwg, OdDb::kDxf}) {
    const OdDbDatabasePtr again = reopened(type);
    EXPECT_EQ(db->messages, std::vector<OdString>{"1 ACAD_TABLE saved as INSERT"});
    // The block holds six lines, two texts and one solid.
    EXPECT_EQ(all<OdDbBlockReference>(*again)
                  .at(0)
                  ->blockTableRecord()
                  .get<OdDbBlockTableRecord>()
                  ->entities()
                  .size(),
              9u);
  }
}

TEST_F(MadeEntities, ABrokenTableRepeatsItsHeadAndKeepsMergedRowsTogether) {
  const auto table = addTable(5, 1);
  for (int row = 0; row < 5; ++row) table->cell(row, 0).text = QString::number(row);
  table->mergeCells({2, 3, 0, 0});
  // Pieces are at most 6 high and stand 1 apart, each to the left of the one before: 10 + 1 gives
  // x = 0, -11 and -22.
  table->breaks = {true, OdDbTable::Breaks::kToLeft, 6, 1, 1, 0};
  table->recomputeTableBlock();
  QStringList texts;
  for (const OdDbMText* t : all<OdDbMText>(*db))
    texts << t->contents() + QString::asprintf(" %g,%g", t->location().x, t->location().y);
  // Head and row 1 take 4 of the 6 units, and the merged rows 2 and 3 need 4 more, so they move on
  // together. With the head they fill the second piece exactly, and row 4 starts a third. Text "3"
  // is missing because its cell is covered by the merged one.
  EXPECT_EQ(texts, QStringList({"0 0,0", "1 0,-2", "0 -11,0", "2 -11,-2", "0 -22,0", "4 -22,-2"}));
}

TEST_F(MadeEntities, RegionsAreMadeOfClosedCurvesAndSavedAsThem) {
  std::vector<OdSmartPtr<OdDbRegion>> regions;
  // An open polyline bounds nothing, even with three corners.
  EXPECT_EQ(OdDbRegion::createFromCurves({polyline({{0, 0}, {4, 0}, {4, 3}}, false)}, regions),
            eInvalidInput);
  // This one is closed, but its points lie on one line and enclose no area.
  EXPECT_EQ(OdDbRegion::createFromCurves({polyline({{0, 0}, {2, 0}, {4, 0}}, true)}, regions),
            eInvalidInput);
  const auto circle = odNew<OdDbCircle>();
  circle->setRadius(1);
  ASSERT_EQ(
      OdDbRegion::createFromCurves({polyline({{0, 0}, {4, 0}, {4, 3}}, true), circle}, regions),
      eOk);
  // Two in all also means that the refused calls above left nothing in the list.
  ASSERT_EQ(regions.size(), 2u);
  for (const auto& region : regions) {
    // Stretching only x turns the circle into an ellipse and moves the corner (4, 3) to (8, 3),
    // which the reopened polyline has to show.
    EXPECT_EQ(region->transformBy(OdGeMatrix3d::scaling({2, 1, 1})), eOk);
    modelOf(*db).appendOdDbEntity(region);
  }
  for (const OdDb::SaveType type : {OdDb::kDwg, OdDb::kDxf}) {
    const OdDbDatabasePtr again = reopened(type);
    EXPECT_EQ(db->messages,
              std::vector<OdString>({"1 REGION saved as ELLIPSE", "1 REGION saved as LWPOLYLINE"}));
    EXPECT_EQ(all<OdDbPolyline>(*again).at(0)->getPointAt(2), OdGePoint3d(8, 3, 0));
  }
  // R12 knows neither ELLIPSE nor LWPOLYLINE, so both outlines must arrive as curves that it does
  // have.
  EXPECT_EQ(all<OdDbCurve>(*reopened(OdDb::kDxf, OdDb::kR12)).size(), 2u);
}

// The objects of a file exist while it is written. Behind a face's first hidden edge, a red one
// with a hole is cut into triangles.
TEST_F(MadeEntities, MeshesAreSavedInPiecesOfUpToFourCorners) {
  const auto mesh = add<OdDbPolyFaceMesh>();
  // The first four points are a square of 9 by 9, the last three a triangle of area 4.5 inside it.
  mesh->points = {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}, {3, 3, 0}, {6, 3, 0}, {3, 6, 0}};
  // Corners count from 1, and a negative one hides the edge that starts there. The 0 ends the
  // loop, so the 7 behind it must not show up in the piece.
  mesh->appendLoop(std::array{1, -2, 3, 4, 0, 7}.data(), 6);
  mesh->appendLoop(std::array{1, 2, 3, 4, 99}.data(), 5);  // names a point that isn't there
  const auto red = odNew<OdDbFaceRecord>();
  red->setColor(OdCmColor::index(1));
  // The look holds for the loops appended after it: the first face keeps its own colour and stays
  // out of the sums below.
  mesh->setFaceLook(*red);
  mesh->appendLoop(std::array{1, 2, 3, 4}.data(), 4);
  // The last argument makes this loop a hole in the face before it.
  mesh->appendLoop(std::array{5, 6, 7}.data(), 3, true);
  const auto grid = add<OdDbPolygonMesh>();
  grid->mSize = 2;
  grid->nSize = 3;
  // The column runs fastest. Each point has its own z, so points that change places would be
  // noticed.
  for (int i = 0; i < 6; ++i) grid->points.append({i % 3 * 1.0, i / 3 * 1.0, i * 1.0});

  for (const OdDb::SaveType type : {OdDb::kDwg, OdDb::kDxf})
    for (const OdDb::DwgVersion version : {OdDb::kR2000, OdDb::kR2018}) {
      const OdDbDatabasePtr again = reopened(type, version);
      EXPECT_EQ(all<OdDbPolygonMesh>(*again).at(0)->points, grid->points);
      const OdDbPolyFaceMesh& read = *all<OdDbPolyFaceMesh>(*again).at(0);
      EXPECT_EQ(read.points, mesh->points);
      std::vector<OdDbPolyFaceMesh::Piece> pieces;
      double area = 0;
      int seen = 0;
      read.forEachPiece([&](const OdDbPolyFaceMesh::Piece& piece, const OdDbEntity& look) {
        pieces.push_back(piece);
        if (look.color() != red->color()) return;
        // The sign only tells whether an edge is visible, so it is dropped before the number,
        // which counts from 1, becomes an index.
        const auto corner = [&](size_t i) { return read.points.at(std::abs(piece[i]) - 1); };
        // Half the cross product is the area of a triangle. It takes the first three corners only,
        // so a red piece with four would make the sum too small.
        area += (corner(1) - corner(0)).cross(corner(2) - corner(0)).length() / 2;
        // Edges made by cutting the face are hidden and so negative. What remains positive are the
        // four sides of the square and the three of the hole.
        seen += int(std::count_if(piece.begin(), piece.end(), [](int i) { return i > 0; }));
      });
      EXPECT_EQ(pieces.at(0), (OdDbPolyFaceMesh::Piece{1, -2, 3, 4}));
      // The face that names point 99 gives no piece, so the red triangles follow the first face
      // directly.
      EXPECT_EQ(pieces.at(1)[3], 0) << "a triangle of the red one";
      EXPECT_EQ(area, 81 - 4.5);
      EXPECT_EQ(seen, 4 + 3) << "the face's own edges";
    }
  EXPECT_TRUE(all<OdDbVertex>(*db).empty());
}

TEST_F(MadeEntities, ARealSolidIsSavedAsAMeshForOldReleases) {
  REQUIRE_SAMPLE(path, "dwg/r2018-joint.dwg");
  db = open(path);
  OdGeExtents3d solid, mesh;
  // The extents of the exact solid are the measure for the mesh that replaces it in an R12 file.
  ASSERT_EQ(all<OdDb3dSolid>(*db).at(0)->getGeomExtents(solid), eOk);
  ASSERT_EQ(all<OdDbPolyFaceMesh>(*reopened(OdDb::kDxf, OdDb::kR12)).at(0)->getGeomExtents(mesh),
            eOk);
  EXPECT_LT(mesh.max.distanceTo(solid.max), 0.1) << "its curves become chords";
}

TEST_F(MadeEntities, AssociationsKeepTheirPointsAndPaths) {
  const auto line = add<OdDbLine>(), other = add<OdDbLine>();
  const auto dimension = add<OdDbRotatedDimension>();
  const auto association = odNew<OdDbDimAssoc>();
  OdDbOsnapPointRef& end = association->pointRefs[0].emplace();
  end.osnap = end.kEnd;
  // Ids from the outermost object to the innermost. Both must come back, which the path's size of
  // 2 shows.
  end.main.path = {other->objectId(), line->objectId()};
  OdDbOsnapPointRef& crossing = association->pointRefs[2].emplace();
  crossing.osnap = crossing.kIntersection;
  crossing.main.path = {line->objectId()};
  crossing.intersecting = {{other->objectId()}, OdDbOsnapPointRef::Entity::kEdge, 3, {}};
  const OdDbObjectId id = association->post(*dimension);
  // Two references name this line, yet the association is entered among its reactors only once.
  EXPECT_EQ(other->persistentReactors(), std::vector<OdDbObjectId>{id});

  for (const OdDb::SaveType type : {OdDb::kDwg, OdDb::kDxf}) {
    const OdDbDatabasePtr again = reopened(type);
    const OdDbDimAssoc* read = OdDbDimAssoc::of(*all<OdDbDimension>(*again).at(0));
    // The place in pointRefs has a meaning of its own, so the empty slot between the two used ones
    // must stay empty.
    ASSERT_TRUE(read && read->pointRefs[0] && !read->pointRefs[1] && read->pointRefs[2]);
    EXPECT_EQ(read->pointRefs[0]->main.path.size(), 2u);
    // The reopened drawing is another database, so objects are matched by handle and not by id.
    EXPECT_EQ(read->pointRefs[2]->intersecting.path.at(0).handle(), other->handle());
    EXPECT_EQ(read->pointRefs[2]->intersecting.index, 3);
  }
}

TEST_F(MadeEntities, RealAssociationsNameThePointsThatAreMeasured) {
  REQUIRE_SAMPLE(path, "dwg/r2013-solids.dwg");
  db = open(path);
  const auto associations = all<OdDbDimAssoc>(*db);
  ASSERT_EQ(associations.size(), 2u);
  for (const OdDbDimAssoc* a : associations) {
    const auto* dimension = a->dimension.get<OdDbRotatedDimension>();
    ASSERT_TRUE(dimension && a->pointRefs[1]);
    EXPECT_EQ(OdDbDimAssoc::of(*dimension), a);
    // Slot 1 belongs to the second extension line: its stored point must be where the dimension
    // measures.
    EXPECT_TRUE(a->pointRefs[1]->point.isEqualTo(dimension->xLine2Point(), 1e-6));
    EXPECT_TRUE(a->pointRefs[1]->main.path.at(0).get<OdDbPolyline>());
  }
}

// Some of them lie in upright planes, and two were turned with their block.
TEST_F(MadeEntities, RealDimensionsAreDrawnAroundTheirText) {
  REQUIRE_SAMPLE(path, "dwg/r2018-sparse-section.dwg");
  db = open(path);
  int texts = 0;
  for (const OdDbDimension* d : all<OdDbDimension>(*db)) {
    std::vector<OdDbEntityPtr> pieces;
    EXPECT_EQ(d->explode(pieces), eOk);
    for (const OdDbEntityPtr& piece : pieces)
      if (const auto text = OdDbMText::cast(piece)) {
        ++texts;
        // A text that was put into the wrong plane, or not turned with its block, would land far
        // from the position that the dimension stores.
        EXPECT_LT(text->location().distanceTo(d->textPosition()), 2);
      }
  }
  // The count keeps the test from passing when no dimension gives any text.
  EXPECT_EQ(texts, 26);
}

TEST_F(MadeEntities, ARealFrameTellsItsCornersAndItsDocument) {
  REQUIRE_SAMPLE(path, "dwg/star-layer.dwg");
  db = open(path);
  const OdDbOle2Frame& frame = *all<OdDbOle2Frame>(*db).at(0);
  // The expected numbers have five decimals, so a closer tolerance would ask for more than they
  // tell.
  EXPECT_TRUE(frame.position.lowerRight.isEqualTo({8.43464, -7.06913, 0}, 1e-4));
  EXPECT_EQ(frame.rotation(), 0);
  EXPECT_EQ(frame.compoundDocument[0], 0xD0);  // as every compound file begins
}

}  // namespace
