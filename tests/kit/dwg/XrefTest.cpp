// Drawings inside of others.
#include "kit/database/OdDbXref.h"

#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbIdMapping.h"
#include "kit/database/OdDbMeshes.h"
#include "kit/database/OdDbRecords.h"
#include "tests/kit/dwg/SavedDrawing.h"

namespace {

using Xref = SavedDrawing;

TEST_F(Xref, OnlyThePathIsSaved) {
  const OdDbDatabasePtr source = OdDbDatabase::create();
  for (const char* layer : {"Walls", "0"}) {
    const auto line = odNew<OdDbLine>();
    line->setLayer(source->recordNamed(OdDbFields::kLayers, layer));
    modelOf(*source).appendOdDbEntity(line);
  }
  auto& xref = *odDbAttachXref(*db, "../plan.dwg", "plan").get<OdDbBlockTableRecord>();
  // Names of blocks don't depend on case, so "PLAN" is already taken by "plan" although the path
  // is another one.
  EXPECT_THROW(odDbAttachXref(*db, "other.dwg", "PLAN"), OdError);
  odDbLoadXref(xref, *source);
  add<OdDbBlockReference>()->setBlockTableRecord(xref.objectId());

  // The loaded lines must stay out of both kinds of file. What comes back is the block with its
  // path, and the reference still has to point to it.
  for (const OdDb::SaveType type : {OdDb::kDwg, OdDb::kDxf}) {
    const OdDbDatabasePtr again = reopened(type);
    EXPECT_TRUE(all<OdDbLine>(*again).empty());
    EXPECT_EQ(odDbFindXref(*again, "../plan.dwg"),
              all<OdDbBlockReference>(*again).at(0)->blockTableRecord());
  }
  // Saving must not unload the drawing in memory, so the two lines are counted after both saves.
  ASSERT_EQ(xref.entities().size(), 2u);
  // Layers of the other drawing get its name in front, so that they can't clash with ours. Layer 0
  // is the exception and becomes our own layer 0.
  EXPECT_EQ(xref.entities()[0].get<OdDbLine>()->layer(), "plan$0$Walls");
  EXPECT_EQ(xref.entities()[1].get<OdDbLine>()->layerId(), db->getLayerZeroId());
}

TEST_F(Xref, AMeshComesWithItsPointsAndFaces) {
  const OdDbDatabasePtr source = OdDbDatabase::create();
  const auto mesh = odNew<OdDbPolyFaceMesh>();
  modelOf(*source).appendOdDbEntity(mesh);
  mesh->points = {{0, 0, 0}, {4, 0, 0}, {0, 3, 0}};
  const auto look = odNew<OdDbFaceRecord>();
  look->setLayer(source->recordNamed(OdDbFields::kLayers, "Walls"));
  // The look has to be set before the loop is appended, as it is given to the mesh and not to the
  // single face.
  mesh->setFaceLook(*look);
  mesh->appendLoop(std::array{1, 2, -3}.data(), 3);

  OdDbIdMapping(*db, "x$0$").cloneEntities(modelOf(*source).entities(), modelOf(*db));
  const OdDbPolyFaceMesh& copy = *all<OdDbPolyFaceMesh>(*db).at(0);
  EXPECT_EQ(copy.points, mesh->points);
  copy.forEachLoop([](const OdDbPolyFaceMesh::Loop& face) {
    // Corners are counted from 1, and the minus sign marks an edge that isn't drawn. A copy that
    // lost the sign would show the edge.
    EXPECT_EQ(std::vector<int>(face.corners, face.corners + face.size),
              (std::vector<int>{1, 2, -3}));
    // The layer of a face has to be carried over like that of an entity, with the prefix in front.
    EXPECT_EQ(face.look.layer(), "x$0$Walls");
  });
}

// Blocks with attributes, dimensions, hatches, multileaders, solids, a block that holds itself.
TEST_F(Xref, CopiesOfRealDrawingsOutliveTheirSourceAndCoverTheSame) {
  for (const char* name : {"r2013.dwg", "dwg/multileaders.dwg", "dwg/r2013-solids.dwg",
                           "dxf/leader-mleader.dxf", "dxf/insert-recursive-pair.dxf"}) {
    SCOPED_TRACE(name);
    REQUIRE_SAMPLE(path, name);
    db = OdDbDatabase::create();
    OdDbDatabasePtr source = open(path);
    const std::vector<OdDbObjectId> entities = modelOf(*source).entities();
    OdDbIdMapping(*db, "x$0$").cloneEntities(entities, modelOf(*db));
    EXPECT_EQ(db->messages, std::vector<OdString>());
    OdGeExtents3d before, after;
    modelOf(*source).getGeomExtents(before);
    // The source is let go before the copies are measured. A copy that still leaned on a block or
    // style over there would now have nothing to take its size from.
    source = nullptr;
    modelOf(*db).getGeomExtents(after);
    EXPECT_TRUE(after.min.isEqualTo(before.min, 1e-6) && after.max.isEqualTo(before.max, 1e-6));
    // Saving the copies shows what measuring can't: reopened() also fails when the written file
    // gives rise to messages.
    EXPECT_EQ(modelOf(*reopened(OdDb::kDwg)).entities().size(), entities.size());
  }
}

}  // namespace
