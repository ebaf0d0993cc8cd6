// Meshes as other programs store them, and as they are edited.
#include <gtest/gtest.h>

#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/solids/OdDgMesh.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgMatrix.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"

namespace {

// Puts meshes together from matrices of numbers, as a file would have them, and checks the faces,
// points and colours that are read from them. A matrix is told apart by its role and by the kind
// that uses it, and its values may be spread over several data parts. Tests fill the fixture's
// mesh through its helpers, edit it, then look at the result directly, in a clone, in another
// design or exploded.
struct Meshes : testing::Test {
  // Each vector becomes a data part of its own, so a test can cut the values anywhere.
  template <class Data, class T>
  void put(int role, int entrySize, int rowLength, int usedBy, std::vector<std::vector<T>> pieces) {
    const auto matrix = OdDgMatrixHeader::createObject();
    matrix->setKind(role);
    matrix->setValuesPerEntry(entrySize);
    matrix->setEntriesPerRow(rowLength);
    matrix->setUsedByKind(usedBy);
    for (const std::vector<T>& values : pieces) {
      const auto piece = odNew<Data>();
      piece->getValuesForWrite() = values;
      matrix->components()->append(piece);
    }
    mesh->components()->append(matrix);
  }
  void integers(int role, int rowLength, std::vector<int32_t> values, int usedBy = 0) {
    put<OdDgMatrixIntegerData, int32_t>(role, 1, rowLength, usedBy, {values});
  }
  // Four, with a cut inside of the second.
  void points() {
    // A square with sides of 10. Its points count from 1 in the matrices of faces, but from 0 in
    // getPoint and in a Face.
    put<OdDgMatrixDoubleData, double>(2, 3, 1, 1, {{0, 0, 0, 10}, {0, 0, 10, 10, 0, 0, 10, 0}});
  }

  DgnModule module;
  OdSmartPtr<OdDgMeshFaceLoops> mesh = OdDgMeshFaceLoops::createObject();
};

TEST_F(Meshes, FacesMayStandInRowsOfOneLength) {
  points();
  integers(1, 1, {4, 4, 4}, 7);  // something points into it: these are not the faces
  // Rows of three need no 0 at their end. The sign in -3 hides the edge, and the corner is still
  // point 2 counted from 0.
  integers(1, 3, {1, 2, -3, 1, 3, 4});
  integers(12, 1, {5, 6}, 11);
  // One entry for each face, counted from 1: 2 picks the colour 6, while 9 is beyond the two
  // colours and ends at 5.
  integers(27, 1, {2, 9});
  ASSERT_EQ(mesh->getNumberOfFaces(), 2u);
  EXPECT_EQ(mesh->getFace(0)[2].pointIndex, 2);
  EXPECT_FALSE(mesh->getFace(0)[2].edgeVisible);
  EXPECT_EQ(mesh->getFace(0)[1].colorIndex, 6);
  EXPECT_EQ(mesh->getFace(1)[1].colorIndex, 5);
  EXPECT_THROW(mesh->getFace(2), OdError);

  EXPECT_EQ(mesh->getPoint(1), OdGePoint3d(10, 0, 0));
  // Point 1 lies across the cut between the parts, so both must be changed as one: 10 * 0.5 + 1 =
  // 6.
  mesh->scale(0.5);
  mesh->transformBy(OdGeMatrix3d::translation({1, 0, 0}));
  EXPECT_EQ(mesh->getPoint(1), OdGePoint3d(6, 0, 0));
  EXPECT_EQ(mesh->getPoint(3), OdGePoint3d(1, 5, 0));
}

TEST_F(Meshes, EditingKeepsWhatIsUnknownAndReachesCopies) {
  points();
  integers(1, 1, {1, 2, 3, 0});
  integers(99, 1, {42});
  mesh->setColorIndex(7);
  OdDgMeshFaceLoops::Face face = mesh->getFace(0);
  // Four points end at index 3, so this face is refused until addPoint has made number 4.
  face[0].pointIndex = 4;
  EXPECT_THROW(mesh->addFace(face), OdError);
  EXPECT_EQ(mesh->addPoint({5, 5, 9}), 4u);
  EXPECT_EQ(mesh->addFace(face), 1u);
  mesh->setUseColorIndices(true);

  const OdSmartPtr<OdDgMeshFaceLoops> copy = mesh->clone();
  EXPECT_EQ(copy->getPoint(uint32_t(copy->getFace(1)[0].pointIndex)), OdGePoint3d(5, 5, 9));
  EXPECT_EQ(copy->getFace(1)[0].colorIndex, 7);
  // The unknown matrix was added last and now comes first: the known ones have been written anew
  // behind it.
  EXPECT_EQ(copy->components()->ids()[0].open<OdDgMatrixHeader>()->getKind(), 99);
}

TEST_F(Meshes, FacesKeepTheirColoursInAnotherDesign) {
  const OdDgDatabasePtr source = OdDgDatabase::createObject(),
                        target = OdDgDatabase::createObject();
  source->initializeNewDatabase(true);
  target->initializeNewDatabase(true);
  const OdCmColor orange = OdCmColor::rgb(250, 120, 3);
  // Takes up a colour in the target beforehand, so that an index carried over unchanged would not
  // do for orange.
  getColorIndexByRgb(target, OdCmColor::rgb(9, 8, 7));
  points();
  integers(1, 1, {1, 2, 3, 0});
  integers(12, 1, {int32_t(getColorIndexByRgb(source, orange))}, 11);
  integers(27, 1, {1});
  source->getActiveModelId().open<OdDgModel>(kOdDgForWrite)->addElement(mesh);
  // The fixture lives longer than the local designs, so its hold on the mesh ends here; the old
  // pointer lasts until the id is read.
  const OdDgElementId original = std::exchange(mesh, nullptr)->elementId();

  const OdDgIdMappingPtr mapping = OdDgIdMapping::createObject();
  source->cloneElementsToOwnerId({original}, target->getActiveModelId(), *mapping);
  const auto model = target->getActiveModelId().open<OdDgModel>();
  const auto copy = model->graphicElements().at(0).open<OdDgMeshFaceLoops>();
  EXPECT_EQ(getColorByIndex(target, uint32_t(copy->getFace(0)[0].colorIndex)), orange);
}

TEST_F(Meshes, ADamagedOneIsEmptyAndIsNotWrittenOver) {
  // Points of two numbers can't be read, so editing is refused and both matrices stay for the
  // copy.
  put<OdDgMatrixDoubleData, double>(2, 2, 1, 1, {{0, 0, 1, 1}});
  integers(1, 1, {1, 2, 3, 0});
  EXPECT_EQ(mesh->getNumberOfFaces(), 0u);
  EXPECT_THROW(mesh->addPoint({}), OdError);
  EXPECT_EQ(OdDgElementPtr(mesh->clone())->components()->ids().size(), 2u);
}

TEST_F(Meshes, NumbersBehindTheDeclaredCountAreNoPoints) {
  put<OdDgMatrixDoubleData, double>(2, 3, 1, 1, {{0, 0, 0, 9, 9, 9}, {1, 0, 0, 1, 1, 0}});
  integers(1, 1, {1, 2, 3, 0});
  const auto matrix = mesh->components()->ids()[0].open<OdDgMatrixHeader>();
  // Three numbers, that is one point, count in the first part; the 9s are skipped and the second
  // part follows on.
  matrix->components()->ids()[0].open<OdDgMatrixDoubleData>(kOdDgForWrite)->setDeclaredCount(3);
  EXPECT_EQ(mesh->getFaces().points, (OdGePoint3dArray{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}));
}

TEST_F(Meshes, ExplodeIntoTheirFaces) {
  points();
  // The second face has just two corners, and explode makes no part of it.
  integers(1, 1, {1, 2, 3, 0, 1, 2, 0});
  OdDgMeshFaceLoops::Face face = mesh->getFace(0);
  // Corner (10, 0, 0) gives way to (0, 10, 0), which makes the face the same triangle as the one
  // in the list below.
  face[1].pointIndex = 3;
  EXPECT_THROW(mesh->setFace(2, face), OdError);
  mesh->setFace(0, face);
  const auto triangles = OdDgMeshTriangleList::createObject();
  triangles->setRows({{{0, 0, 0}, {0, 10, 0}, {10, 10, 0}}});
  for (const OdDgMesh* m : std::initializer_list<OdDgMesh*>{mesh.get(), triangles.get()}) {
    std::vector<OdDgElementPtr> parts;
    ASSERT_EQ(m->explode(parts), eOk);
    ASSERT_EQ(parts.size(), 1u);
    EXPECT_TRUE(
        isNear(drawn(*parts[0]).at(0).points, {{0, 0, 0}, {0, 10, 0}, {10, 10, 0}, {0, 0, 0}}));
  }

  const auto cloud = OdDgMeshPointCloud::createObject();
  EXPECT_THROW(cloud->getPoint(0), OdError);
  cloud->setRows({{{1, 0, 0}, {2, 0, 0}}, {{3, 0, 0}, {4, 0, 0}}});
  EXPECT_EQ(cloud->getNumberOfPoints(), 4u);
  // Points count on through the rows, so 2 is the first of the second row.
  EXPECT_EQ(cloud->getPoint(2), OdGePoint3d(3, 0, 0));
  EXPECT_THROW(cloud->getPoint(4), OdError);
}

TEST_F(Meshes, TrueColoursOfFacesStartAsTheElements) {
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->initializeNewDatabase(true);
  points();
  integers(1, 1, {1, 2, 3, 0});
  database->getActiveModelId().open<OdDgModel>(kOdDgForWrite)->addElement(mesh);
  mesh->setColorIndex(getColorIndexByRgb(database, OdCmColor::rgb(255, 51, 0)));
  mesh->setUseColorIndices(true);
  // True colours take the place of indices and start from the element's own: 51 / 255 = 0.2 for
  // green.
  mesh->setUseDoubleColors(true);
  const OdSmartPtr<OdDgMeshFaceLoops> copy = std::exchange(mesh, nullptr)->clone();
  EXPECT_FALSE(copy->getUseColorIndices());
  EXPECT_TRUE(copy->getFace(0)[2].doubleColor.isEqualTo({1, 0.2, 0}));
}

}  // namespace
